#include "modules/prescriptions/common.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/lists/rowmodel.h"
#include "core/base/msgdialogs.h"
#include "core/facade/errors.h"
#include "core/facade/prescriptions/presc.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include "shell/printing/reportmanager.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Prescriptions)
};
const QStringList periodLetters{"", "D", "W", "M"};
}

PeriodUnit PeriodUnitOf(const QString &letter)
{
    return PeriodUnit(std::max(qsizetype(0), periodLetters.indexOf(letter)));
}

QString PeriodUnitLetter(int unit)
{
    return periodLetters.value(unit);
}

QString PeriodUnitText(const QString &letter, int count)
{
    switch (PeriodUnitOf(letter)) {
    case perDay: return count < 2 ? Texts::tr("day") : Texts::tr("days");
    case perWeek: return count < 2 ? Texts::tr("week") : Texts::tr("weeks");
    case perMonth: return count < 2 ? Texts::tr("month") : Texts::tr("months");
    default: return {};
    }
}

void FillPeriodUnitCombo(QComboBox *combo, int count)
{
    const int chosen = std::max(combo->currentIndex(), 0);
    const QSignalBlocker quiet(combo);
    combo->clear();
    for (const int unit : {perDay, perWeek, perMonth})
        combo->addItem(PeriodUnitText(PeriodUnitLetter(unit), count), unit);
    combo->setCurrentIndex(chosen);
}

void SetPeriodMaxValue(const QComboBox *unit, QSpinBox *interval)
{
    const int chosen = unit->currentData().toInt();
    ui::SetMaximum(interval, chosen == perMonth ? 12 : chosen == perWeek ? 52 : 366);
}

bool CheckDispenseWithinYear(int dispensings, int interval, int unit, QDate first)
{
    if (dispensings < 2 || interval < 2)
        return true;
    const int span = interval * (dispensings - 1);
    const QDate last = unit == perMonth ? first.addMonths(span) : first.addDays(unit == perDay ? span : unit == perWeek ? 7 * span : 0);
    return first.addYears(1) >= last;
}

QString DispensesText(int dispensings, int interval, const QString &letter)
{
    const QString text = QString::number(dispensings);
    return interval <= 0 ? text : QString("%1, %2 %3 %4").arg(text, Texts::tr("interval:"), QString::number(interval), PeriodUnitText(letter, interval));
}

QString NumberToWord(int number)
{
    return QStringList{Texts::tr("One"), Texts::tr("Two"), Texts::tr("Three"), Texts::tr("Four"), Texts::tr("Five"), Texts::tr("Six"),
                       Texts::tr("Seven"), Texts::tr("Eight"), Texts::tr("Nine"), Texts::tr("Ten"), Texts::tr("Eleven"), Texts::tr("Twelve")}
        .value(number - 1, QString::number(number));
}

bool IsOnPurpose(const QStringList &question)
{
    return MessageDlgHelp(question.join("\r\n"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

bool MayPrescribeFormer(const QString &drug, const std::optional<TakenDrug> &now, const TakenDrug &next, const QString &why)
{
    // The drug may have been stopped or changed, but it may also be taken, and kept private by another unit.
    QStringList question{!why.isEmpty() ? why : Texts::tr("%1 is not on the medication list as a current drug with this strength and dosage.").arg(drug)};
    const auto text = [](const TakenDrug &taken) {
        return taken.DisplayName() + ", " + DosageInList({}, taken.dosage, taken.whenNecessary);
    };
    if (now)
        question << Texts::tr("The patient takes this now, which then ends:") << text(*now) << Texts::tr("In its place comes:") << text(next);
    return IsOnPurpose(question << Texts::tr("Despite this, do you want to prescribe it with this strength and dosage?"));
}

bool IsInPharmacyList(const QString &list, AddressID address)
{
    return std::ranges::any_of(list.split('\n'), [&](const QString &line) { return line.trimmed() == QString::number(address.value); });
}

bool IsFertileAgeWoman(const QString &sex, DateTime birthDate)
{
    if (sex == "M" || birthDate.IsEmpty())
        return sex != "M";              // what nobody has registered is no answer
    const int age = int((Now() - birthDate) / 30.4375) / 12;
    return age >= 11 && age <= 50;
}

bool EndsBeforeStart(const TZVDropDownMonthCalendar *from, const TZVDropDownMonthCalendar *to)
{
    return !from->IsDateEmpty() && !to->IsDateEmpty() && to->GetDate().Day() < from->GetDate().Day();
}

bool MayStartLater(QDate start, QDate formerStart)
{
    return start <= std::max(Today().ToQDate(), formerStart)
           || IsOnPurpose({Texts::tr("The former dosage leaves the medication list today, but the new one begins %1.").arg(ShownText(start)),
                           Texts::tr("Do you want to save all the same?")});
}

QStringList Untold(const QString &drug, QDate start, const QString &dosage)
{
    const QString told = start.toString(Qt::ISODate);       // the pharmacy may have other dates than this desk
    QStringList untold;
    if (dosage.trimmed().isEmpty())
        untold << Texts::tr("The pharmacy is told no dosage of %1.").arg(drug);
    if (start > Today().ToQDate() && !dosage.contains(told))
        untold << Texts::tr("The pharmacy is not told that %1 begins %2: the date has to stand in the dosage.").arg(drug, told);
    return untold;
}

QString DosageInOneLine(const QString &dosage)
{
    static const QRegularExpression lineEnd(R"((?<![.,;:\s])\s*[\r\n]\s*)");         // without a mark of the user's own
    return dosage.trimmed().replace(lineEnd, "; ").simplified();
}

QString DosageInList(const QString &shortDosage, const QString &dosage, bool isWhenNecessary)
{
    const bool isCode = !shortDosage.trimmed().isEmpty();
    return TellWhenNecessary(isCode ? shortDosage : DosageInOneLine(dosage), isWhenNecessary || SaysWhenNecessary(dosage));
}

QString DosageInMini(const QString &dosage, QDate start, bool isWhenNecessary)
{
    return (start > Today().ToQDate() ? Texts::tr("from %1: ").arg(ShownText(start)) : QString())
           + (isWhenNecessary || IsOnlyWhenNeeded(dosage) ? Texts::tr("when necessary: ") : QString()) + DosageInOneLine(dosage);
}

bool MaySendFor(UserDataID prescriber)
{
    try {
        Ask(&IPrescSV::NeedMaySign, prescriber);
    } catch (const FacadeError &error) {
        if (error.Number() != erMayNotSign)
            throw;
        return false;
    }
    return true;
}

bool PrintReminder(TZVParty *party, UserDataID prescriber, const QString &reportItem, const Recordset &rows)
{
    TZVReportManager manager(party, reportItem);
    manager.careliableID = prescriber;
    manager.AddMainDataSet(reportItem, rows);
    return manager.Execute();
}

void FillPrescRegisterCombo(QComboBox *combo, bool withNone)
{
    combo->clear();
    if (withNone)
        combo->addItem(Texts::tr("[No register selected]"), 0);
    for (Recordset registers = Ask(&IPresc::GetPrescRegisters); !registers.Eof(); registers.Next())
        combo->addItem(registers.Text("Name"), registers.Int("PrescRegID"));
    combo->setCurrentIndex(0);
}
