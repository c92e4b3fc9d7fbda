#pragma once
#include "controls/imagelist.h"
#include "controls/layout.h"
#include "modules/national_billing/bills/economydk_facade.h"

class TZVApplicationEvents;

// The pictures that tell the state of bills and invoices.
enum DkImage {
    diInvoiced, diCollectivelyBilled, diToBeCollectivelyBilled, diReferral, diCardAccepted, diCardMissing, diCardUnknown, diCard,
    diNothingToDo, diToDo, diPrinted, diSent,
};
const ImageList &EconomyDk_Images();
DkImage PatientCardImage(PatientCardStatus status);
DkImage InvoiceStateImage(const DkInvoice &invoice);            // what happened to it last
void FillPatientCardMenu(QMenu *menu, std::function<void(PatientCardStatus)> choose);       // the statuses that a user may set

QString YesNoText(bool yes);
bool HasWildcard(const QString &text);
int ReadWholeNumber(const QString &text);                       // throws ConvertError
QString AppendIfNotEmpty(const QString &text, const QString &suffix);
QString MonthName(int month, QLocale::FormatType length);       // with a capital first letter
int WeeksInYear(int year);
std::pair<DateTime, DateTime> WeekDates(int year, int week);    // Monday and Sunday
QString WeekDatesText(int year, int week);
std::pair<DateTime, DateTime> MonthDates(int year, int month);
// The name of a whole month, week or year; empty for any other period.
QString PeriodText(bool withYear, bool longMonthNames, bool longWeekWord, DateTime from, DateTime to);

// Drop-down lists whose items carry their rows. Filling and selecting send no signal; after filling nothing is selected.
template<class R, class Text> void FillDataSetCombo(QComboBox *combo, const std::vector<R> &rows, Text text)
{
    const QSignalBlocker quiet(combo);
    combo->clear();
    for (const R &row : rows)
        combo->addItem(std::invoke(text, row), QVariant::fromValue(row));
    combo->setCurrentIndex(-1);
}
template<class R> std::optional<R> GetDataSetComboRow(const QComboBox *combo)
{
    return combo->currentIndex() < 0 ? std::nullopt : std::optional(combo->currentData().value<R>());
}
// Selects none, and answers false, when no row has the key.
template<class R, class Key> bool SelectDataSetComboRow(QComboBox *combo, Key R::*member, const std::type_identity_t<Key> &key)
{
    int index = combo->count() - 1;
    while (index >= 0 && combo->itemData(index).value<R>().*member != key)
        --index;
    const QSignalBlocker quiet(combo);
    combo->setCurrentIndex(index);
    return index >= 0;
}

void FillAgreementCombo(QComboBox *combo);                      // those of the session's user
inline std::optional<DkAgreement> GetAgreementRow(const QComboBox *combo) { return GetDataSetComboRow<DkAgreement>(combo); }
inline bool SelectAgreement(QComboBox *combo, int id) { return SelectDataSetComboRow(combo, &DkAgreement::id, id); }
void SelectDefaultAgreement(QComboBox *combo);                  // the user's default, else the only one
void FillAgreementUserCombo(QComboBox *combo, int agreement);
inline std::optional<DkUser> GetAgreementUserRow(const QComboBox *combo) { return GetDataSetComboRow<DkUser>(combo); }
inline bool SelectAgreementUser(QComboBox *combo, UserID user) { return SelectDataSetComboRow(combo, &DkUser::userID, user); }
void FillReferralTypeCombo(QComboBox *combo, const QString &speciality);
inline std::optional<DkReferralType> GetReferralTypeRow(const QComboBox *combo) { return GetDataSetComboRow<DkReferralType>(combo); }
inline bool SelectReferralType(QComboBox *combo, int id) { return SelectDataSetComboRow(combo, &DkReferralType::id, id); }

// The items of these carry their id as a number: currentData().toInt() is 0 while nothing is selected.
void FillAddressCombo(QComboBox *combo);                        // those that take invoices
void FillAddressPersonCombo(QComboBox *combo, AddressID address);       // the active ones

// The items of these carry their code; that of a speciality is its text.
void FillInconvenienceCodeCombo(QComboBox *combo);
void FillSpecialityCombo(QComboBox *combo, bool withArticlesOnly);
void FillArticleGroupCombo(QComboBox *combo);
void FillPatientGroupCombo(QComboBox *combo);
void FillHealthInsuranceGroupCombo(QComboBox *combo);
inline QString SelectedCode(const QComboBox *combo) { return combo->currentData().toString(); }
bool SelectCode(QComboBox *combo, const QString &code);         // in any case; none, and false, when it is not there
inline QString SelectedSpecialityType(const QComboBox *combo) { return SpecialityTypeOfText(SelectedCode(combo)); }
inline QString SelectedSpecialityNr(const QComboBox *combo) { return SpecialityNrOfText(SelectedCode(combo)); }
bool SelectSpeciality(QComboBox *combo, const QString &text);

// "AgreementName" to "AgreementInvoiceType", in rows that are to be printed.
void AddAgreementPrintFields(Recordset &printed);
void CopyAgreementPrintFields(Recordset &printed, const DkAgreement &agreement);        // into the current row

// "ArticleNr|2101:InconvenienceCode|000:SpecialityType|SPC:SpecialityNr|58", as in the parameters of a command.
QString ArticleKeyText(const DkArticleKey &key);
DkArticleKey ParseArticleKeyText(const QString &text);          // the number is -1 when it is no such text
QString ArticleKeyOfParams(const QString &parameters);          // what stands behind "Module|Articles"
void PostArticleChange(TZVApplicationEvents &events, int count, const QString &action, const QString &keyText = {});

bool AddressHasEID(AddressID address);
bool AddressReceivesMessageType(AddressID address, const QString &messageType);
PatientID PatientOfCardRead(const QString &news);               // of what the card reader posts; none when it cannot be read
std::pair<QString, QString> SplitPatientName(const QString &name, const QString &nameMark);     // first names, last name

// Runs a change of bills. When the server refuses it because a colleague was faster, the user is told and the answer is false.
bool UnlessOvertaken(const std::function<void()> &change);
