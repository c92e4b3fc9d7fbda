#include "modules/national_billing/bills/economydk_utils.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/address.h"
#include "core/facade/errors.h"
#include "framework/modulesettings.h"
#include "modules/national_billing/bills/economydk_data.h"

namespace {
void FillCombo(QComboBox *combo, Recordset rows, const std::function<std::pair<QString, QVariant>(const Recordset &)> &item)
{
    const QSignalBlocker quiet(combo);
    combo->clear();
    for (rows.First(); !rows.Eof(); rows.Next()) {
        const auto [text, key] = item(rows);
        combo->addItem(text, key);
    }
    combo->setCurrentIndex(-1);
}

void FillCombo(QComboBox *combo, const Recordset &rows, const char *text, const char *key)
{
    FillCombo(combo, rows, [&](const Recordset &row) { return std::pair(row.Text(text), row.Value(key)); });
}

// The code stands before its text.
void FillCodeCombo(QComboBox *combo, const Recordset &rows, const char *code, const char *between, const char *text)
{
    FillCombo(combo, rows, [&](const Recordset &row) { return std::pair(row.Text(code) + between + row.Text(text), row.Value(code)); });
}

QList<std::pair<FieldDef, QVariant>> AgreementPrintFields(const DkAgreement &agreement, const TZVUnit &unit)
{
    const auto text = [](const char *name, int size) { return FieldDef{name, FieldType::String, size}; };
    return {{text("AgreementName", 100), agreement.name}, {text("AgreementShortName", 10), agreement.CutName()},
            {text("AgreementNr", 6), agreement.agreementNr}, {text("AgreementAddress1", 50), unit.address1},
            {text("AgreementAddress2", 50), unit.address2}, {text("AgreementZipCode", 10), unit.zipCode}, {text("AgreementCity", 50), unit.city},
            {text("AgreementPhoneNumber", 100), unit.phoneNumber}, {text("AgreementAccountNumber", 20), agreement.accountNr},
            {text("AgreementPaymentNumber", 20), agreement.paymentNr}, {{"AgreementCreditorNumber", FieldType::Integer}, agreement.creditorNumber},
            {text("AgreementOrganizationType", 8), agreement.organizationType}, {text("AgreementOrganizationNumber", 20), agreement.organizationNumber},
            {text("AgreementInvoiceType", 2), agreement.invoiceType}};
}

QString ArticleKeyValue(const QString &name, const QString &item)
{
    return item.startsWith(name + '|', Qt::CaseInsensitive) ? item.mid(name.size() + 1, 255) : QString();
}
}

int TEconomyDkSettings::GetDefaultAgreement()
{
    return ModuleSettings(miEconomyDk).ReadInteger("DefaultAgreement", -1);
}

void TEconomyDkSettings::SetDefaultAgreement(int agreement)
{
    ModuleSettings(miEconomyDk).WriteInteger("DefaultAgreement", agreement);
}

const ImageList &EconomyDk_Images()
{
    static const ImageList *const images = [] {
        auto *const list = new ImageList;
        for (const char *const name : {"invoice", "collectivebill", "billcompleted", "transfer", "cardaccepted", "cardmissing", "cardunknown",
                                       "cardreader", "dash", "pending", "print", "outbox"})
            list->Add(Icon(name));
        return list;
    }();
    return *images;
}

DkImage PatientCardImage(PatientCardStatus status)
{
    return IsSetByProgram(status) ? diCardAccepted : status == pcsUnknown ? diCardUnknown : diCardMissing;
}

DkImage InvoiceStateImage(const DkInvoice &invoice)
{
    if (invoice.printDate.IsEmpty() && invoice.sentDate.IsEmpty())
        return diToDo;
    return invoice.printDate > invoice.sentDate ? diPrinted : diSent;
}

void FillPatientCardMenu(QMenu *menu, std::function<void(PatientCardStatus)> choose)
{
    for (const PatientCardStatus status : {pcsUnknown, pcsOutOfOrder, pcsUnreadable, pcsForgotten, pcsNoCard})
        on(menu->addAction(EconomyDk_Images().Get(PatientCardImage(status)), PatientCardStatusText(status)), &QAction::triggered, menu,
           [=] { choose(status); });
}

QString YesNoText(bool yes)
{
    return yes ? TEconomyDk::tr("Yes") : TEconomyDk::tr("No");
}

bool HasWildcard(const QString &text)
{
    return text.contains('%') || text.contains('_');
}

QString AppendIfNotEmpty(const QString &text, const QString &suffix)
{
    return text.isEmpty() ? text : text + suffix;
}

QString MonthName(int month, QLocale::FormatType length)
{
    const QString name = QLocale().standaloneMonthName(month, length);
    return name.left(1).toUpper() + name.mid(1).toLower();
}

int WeeksInYear(int year)
{
    return QDate(year, 12, 28).weekNumber();
}

std::pair<DateTime, DateTime> WeekDates(int year, int week)
{
    const QDate inFirstWeek(year, 1, 4);
    const QDate monday = inFirstWeek.addDays(7 * (week - 1) + 1 - inFirstWeek.dayOfWeek());
    return {monday, monday.addDays(6)};
}

QString WeekDatesText(int year, int week)
{
    const auto [monday, sunday] = WeekDates(year, week);
    return DateToDisplayString(false, monday) + " - " + DateToDisplayString(false, sunday);
}

std::pair<DateTime, DateTime> MonthDates(int year, int month)
{
    const QDate first(year, month, 1);
    return {first, first.addMonths(1).addDays(-1)};
}

QString PeriodText(bool withYear, bool longMonthNames, bool longWeekWord, DateTime from, DateTime to)
{
    const QDate first = from.ToQDate(), last = to.ToQDate();
    const auto year = [&](QDate of) { return withYear ? ' ' + QString::number(of.year()) : QString(); };
    if (first.day() == 1 && last == first.addMonths(1).addDays(-1))
        return MonthName(first.month(), longMonthNames ? QLocale::LongFormat : QLocale::ShortFormat) + year(first);
    if (first.dayOfWeek() == Qt::Monday && last == first.addDays(6))
        return (longWeekWord ? TEconomyDk::tr("Week ") : TEconomyDk::tr("w")) + QString::number(first.weekNumber()) + year(first.weekNumber() == 1 ? last : first);
    return first.dayOfYear() == 1 && last == QDate(first.year(), 12, 31) ? QString::number(first.year()) : QString();
}

void FillAgreementCombo(QComboBox *combo)
{
    FillDataSetCombo(combo, TEconomyDk::GetUserAgreements(FrameData()->user.userID), &DkAgreement::DisplayName);
}

void SelectDefaultAgreement(QComboBox *combo)
{
    const QSignalBlocker quiet(combo);
    if (!SelectAgreement(combo, TEconomyDkSettings::GetDefaultAgreement()) && combo->count() == 1)
        combo->setCurrentIndex(0);
}

void FillAgreementUserCombo(QComboBox *combo, int agreement)
{
    FillDataSetCombo(combo, FromRows<DkUser>(Ask(&IEDkClient::GetAgreementUsers, agreement)), &DkUser::name);
}

void FillReferralTypeCombo(QComboBox *combo, const QString &speciality)
{
    FillDataSetCombo(combo, TEconomyDk::GetReferralTypes(speciality), [](const DkReferralType &type) { return type.type + ", " + type.description; });
}

void FillAddressCombo(QComboBox *combo)
{
    FillCombo(combo, Ask(&IAddress::GetReceivers, dkInvoiceMessage), "Name", "AddressID");
}

void FillAddressPersonCombo(QComboBox *combo, AddressID address)
{
    Recordset persons = Ask(&IEDkClient::GetAddressPersons, address);
    persons.SetOnFilterRecord([](const Recordset &person) { return person.Bool("Active"); });
    persons.SetFiltered(true);
    FillCombo(combo, persons, "Name", "PersonID");
}

void FillInconvenienceCodeCombo(QComboBox *combo)
{
    FillCodeCombo(combo, Ask(&IEDkClient::GetInconvenienceCodes), "InconvenienceCode", " ", "InconvenienceText");
}

void FillSpecialityCombo(QComboBox *combo, bool withArticlesOnly)
{
    FillCombo(combo, Ask(&IEDkClient::GetSpecialities, withArticlesOnly ? -1 : 0), [](const Recordset &row) {
        const QString speciality = SpecialityText(row.Text("SpecialityType"), row.Text("SpecialityNr"));
        return std::pair(speciality + ", " + row.Text("Name"), QVariant(speciality));
    });
}

void FillArticleGroupCombo(QComboBox *combo)
{
    FillCodeCombo(combo, Ask(&IEDkClient::GetArticleGroups), "ArticleGroup", ", ", "Description");
}

void FillPatientGroupCombo(QComboBox *combo)
{
    FillCombo(combo, Ask(&IEDkClient::GetPatientGroups), "Description", "PatientGroup");
}

void FillHealthInsuranceGroupCombo(QComboBox *combo)
{
    FillCombo(combo, Ask(&IEDkClient::GetHealthInsuranceGroups), "Description", "HealthInsuranceGroup");
}

bool SelectCode(QComboBox *combo, const QString &code)
{
    const QSignalBlocker quiet(combo);
    combo->setCurrentIndex(combo->findData(code, Qt::UserRole, Qt::MatchFixedString));
    return combo->currentIndex() >= 0;
}

bool SelectSpeciality(QComboBox *combo, const QString &text)
{
    return SelectCode(combo, SpecialityText(SpecialityTypeOfText(text), SpecialityNrOfText(text)));
}

void AddAgreementPrintFields(Recordset &printed)
{
    for (const auto &[field, value] : AgreementPrintFields({}, {}))
        printed.AddField(field);
}

void CopyAgreementPrintFields(Recordset &printed, const DkAgreement &agreement)
{
    for (const auto &[field, value] : AgreementPrintFields(agreement, FrameData()->GetUnit(agreement.unitID)))
        printed.Set(field.name, value);
}

QString ArticleKeyText(const DkArticleKey &key)
{
    return QString("ArticleNr|%1:InconvenienceCode|%2:SpecialityType|%3:SpecialityNr|%4")
        .arg(QString::number(key.nr), key.inconvenienceCode, key.specialityType, key.specialityNr);
}

DkArticleKey ParseArticleKeyText(const QString &text)
{
    const QStringList items = text.split(':');
    if (items.size() != 4)
        return {};
    return {ReadWholeNumber(ArticleKeyValue("ArticleNr", items[0])), ArticleKeyValue("InconvenienceCode", items[1]),
            ArticleKeyValue("SpecialityType", items[2]), ArticleKeyValue("SpecialityNr", items[3])};
}

QString ArticleKeyOfParams(const QString &parameters)
{
    const QStringList items = parameters.split(':');
    return items.size() == 5 && items[0].compare("Module|Articles", Qt::CaseInsensitive) == 0 ? items.mid(1).join(':') : QString();
}

void PostArticleChange(TZVApplicationEvents &events, int count, const QString &action, const QString &keyText)
{
    events.PostString("Module|EconomyDk:Part|Articles:Action|" + action + ":Count|" + QString::number(count)
                      + (count == 1 && !keyText.isEmpty() ? ':' + keyText : QString()));
}

int ReadWholeNumber(const QString &text)
{
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    if (!isNumber)
        throw ConvertError(TEconomyDk::tr("'%1' is not a valid integer value").arg(text));
    return number;
}

bool AddressHasEID(AddressID address)
{
    return !Ask(&IAddress::GetAddress, address).Text("EID").trimmed().isEmpty();
}

bool AddressReceivesMessageType(AddressID address, const QString &messageType)
{
    return Ask(&IAddress::GetReceivers, messageType).Locate("AddressID", address);
}

PatientID PatientOfCardRead(const QString &news)
{
    try {
        for (const auto &detail : GetZRKModuleDataExchange(LoadXMLText(news)).Appointment().AppointmentDetail())
            for (const auto &patient : detail.Patient())
                return PatientID(patient.ID());
    } catch (const Error &) {
    }
    return {};
}

std::pair<QString, QString> SplitPatientName(const QString &name, const QString &nameMark)
{
    TZVPatient patient;
    patient.nameMark = nameMark;
    patient.SetName(name);
    return {patient.firstName, patient.surname};
}

bool UnlessOvertaken(const std::function<void()> &change)
{
    try {
        change();
        return true;
    } catch (const FacadeError &error) {
        if (error.Number() != erNoRecordAffected)
            throw;
    }
    MessageDlgDefault(TEconomyDk::tr("This could not be done: meanwhile somebody else has changed, invoiced, collectively billed or deleted the bill."),
                      mtError, mbOK);
    return false;
}
