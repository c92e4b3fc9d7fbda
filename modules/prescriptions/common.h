#pragma once
#include "core/base/record.h"
#include "core/base/textprefix.h"
#include "core/facade/drmsgout.h"
#include "core/facade/prescriptions/drug.h"

// What the prescriptions of all countries, and the aids, have in common.

// What a module's private update says when the patient's page has been saved, and not the settings
constexpr int puPatientInfo = 69;

// What an overview hands to a new form.
struct TPrescCopyRec {
    DataRowID dataRowID;
    int sortOrder = -1;         // the line of a form; -1: the whole record
    QString kind;               // "A" current, "E" expired, "F" line of a form
};
using TCopyPrescList = QList<TPrescCopyRec>;

// The interval between dispensings. The items of a combo box carry the unit as their data.
enum PeriodUnit { perNone = 0, perDay, perWeek, perMonth };
PeriodUnit PeriodUnitOf(const QString &letter);             // "D", "W", "M"
QString PeriodUnitLetter(int unit);                         // empty for none
QString PeriodUnitText(const QString &letter, int count);   // "day", "weeks"; empty for another letter
void FillPeriodUnitCombo(QComboBox *combo, int count);      // keeps the choice, also while the interval passes 0
void SetPeriodMaxValue(const QComboBox *unit, QSpinBox *interval);
bool CheckDispenseWithinYear(int dispensings, int interval, int unit, QDate first);
QString DispensesText(int dispensings, int interval, const QString &letter);        // "3, interval: 2 weeks"
QString NumberToWord(int number);                           // of 1 to 12; else in digits, for paper must not be silent about it

bool IsOnPurpose(const QStringList &question);              // its lines. Enter answers No
// Asks when it is copied from a form that was written before; "now" ends then, and "next" comes in its place. "why": what is known of its present dosage
bool MayPrescribeFormer(const QString &drug, const std::optional<TakenDrug> &now = {}, const TakenDrug &next = {}, const QString &why = {});

// A list of the send settings: address ids, one a line.
bool IsInPharmacyList(const QString &list, AddressID address);

bool IsFertileAgeWoman(const QString &sex, DateTime birthDate);

class TZVDropDownMonthCalendar;
// A new dosage ends the former one at once. False: the user would rather not leave the days until its start without any.
bool MayStartLater(QDate start, QDate formerStart);
// What the pharmacy is not told of a drug, as sentences. An electronic prescription has no start of its own: of a course in several steps the patient would
// take all from today.
QStringList Untold(const QString &drug, QDate start, const QString &dosage);
// Such a period would take the drug off the medication list at once.
bool EndsBeforeStart(const TZVDropDownMonthCalendar *from, const TZVDropDownMonthCalendar *to);

// For lists, and for the pharmacy's label, which have no lines: "Mon and Fri 2" above "1 tablet otherwise" would be 21 tablets.
QString DosageInOneLine(const QString &dosage);
// For a list. Without a short dosage the words, in one line: an empty cell would be no dose. "1x3" alone would be a dose for every day, on a
// form and wherever the row is copied to: no heading tells it there.
QString DosageInList(const QString &shortDosage, const QString &dosage, bool isWhenNecessary = false);
// For a mini, which shows no period and cuts off what is long: the next steps of a course would pass for doses of today, and what is taken
// when necessary for a dose of every day.
QString DosageInMini(const QString &dosage, QDate start, bool isWhenNecessary = false);

bool MaySendFor(UserDataID prescriber);         // else the form waits for him, and a reminder would say that he has prescribed

// A page that is printed by itself, beside the forms: its rows are known by the name of the report item.
class TZVParty;
bool PrintReminder(TZVParty *party, UserDataID prescriber, const QString &reportItem, const Recordset &rows);

// The imported drug registers of the international prescriptions
void FillPrescRegisterCombo(QComboBox *combo, bool withNone);
