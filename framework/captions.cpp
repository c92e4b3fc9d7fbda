#include "framework/captions.h"
#include "core/base/error.h"

namespace {
QString Translated(const char *text)
{
    return QCoreApplication::translate("Captions", text);
}

constexpr const char *modules[] = {         // from number 1
    QT_TRANSLATE_NOOP("Captions", "Prescription (SV)"), QT_TRANSLATE_NOOP("Captions", "Diagnosis"),
    QT_TRANSLATE_NOOP("Captions", "Warning"), QT_TRANSLATE_NOOP("Captions", "Lab"),
    QT_TRANSLATE_NOOP("Captions", "Casebook note"), QT_TRANSLATE_NOOP("Captions", "Contact"),
    QT_TRANSLATE_NOOP("Captions", "Procedure"), QT_TRANSLATE_NOOP("Captions", "Document"),
    QT_TRANSLATE_NOOP("Captions", "Attention"), QT_TRANSLATE_NOOP("Captions", "Summary"), QT_TRANSLATE_NOOP("Captions", "Symbol"),
    QT_TRANSLATE_NOOP("Captions", "Dictation"), QT_TRANSLATE_NOOP("Captions", "Measurement"),
    QT_TRANSLATE_NOOP("Captions", "Sickleave"), QT_TRANSLATE_NOOP("Captions", "Growth"),
    QT_TRANSLATE_NOOP("Captions", "Prescription"), QT_TRANSLATE_NOOP("Captions", "Drawing"),
    QT_TRANSLATE_NOOP("Captions", "Vaccination"), QT_TRANSLATE_NOOP("Captions", "Audiometry"),
    QT_TRANSLATE_NOOP("Captions", "Status check"), QT_TRANSLATE_NOOP("Captions", "Accident"),
    QT_TRANSLATE_NOOP("Captions", "Health issue"), QT_TRANSLATE_NOOP("Captions", "Optometry"),
    QT_TRANSLATE_NOOP("Captions", "Medical advice"), QT_TRANSLATE_NOOP("Captions", "Child development"),
    QT_TRANSLATE_NOOP("Captions", "Heredity"), QT_TRANSLATE_NOOP("Captions", "Prescription (DK)"),
    QT_TRANSLATE_NOOP("Captions", "Aid/Provisions (SV)"), QT_TRANSLATE_NOOP("Captions", "SickLeave (LV)"),
    QT_TRANSLATE_NOOP("Captions", "Nutrition"), QT_TRANSLATE_NOOP("Captions", "Ophthalmology"),
};
constexpr const char *usages[] = {
    QT_TRANSLATE_NOOP("Captions", "Laboratory"), QT_TRANSLATE_NOOP("Captions", "Pharmacy"),
    QT_TRANSLATE_NOOP("Captions", "School"), QT_TRANSLATE_NOOP("Captions", "Child care central"),
    QT_TRANSLATE_NOOP("Captions", "Child care"), QT_TRANSLATE_NOOP("Captions", "Radiology lab"),
    QT_TRANSLATE_NOOP("Captions", "Debtor"), QT_TRANSLATE_NOOP("Captions", "Creditor"),
};
constexpr std::pair<const char *, const char *> messageTypes[] = {
    {"CPSAddPatient", QT_TRANSLATE_NOOP("Captions", "CPS Add patient")},
    {"ZRKAddress", QT_TRANSLATE_NOOP("Captions", "Address")},
    {"ZRKAppointmentReminder", QT_TRANSLATE_NOOP("Captions", "Appointment reminder")},
    {"ZRKCasebook", QT_TRANSLATE_NOOP("Captions", "eCaseBook")},
    {"ZRKDocument", QT_TRANSLATE_NOOP("Captions", "Document")},
    {"ZRKEconomyDkCollectiveBill", QT_TRANSLATE_NOOP("Captions", "Collective Bill (DK)")},
    {"ZRKEconomyDkInvoice", QT_TRANSLATE_NOOP("Captions", "Invoice (DK)")},
    {"ZRKGeneralReferral", QT_TRANSLATE_NOOP("Captions", "General referral")},
    {"ZRKGeneralReferralAnswer", QT_TRANSLATE_NOOP("Captions", "General referral, answer")},
    {"ZRKLabOrder", QT_TRANSLATE_NOOP("Captions", "Lab order")},
    {"ZRKLabResult", QT_TRANSLATE_NOOP("Captions", "Lab result")},
    {"ZRKPrescriptionDk", QT_TRANSLATE_NOOP("Captions", "Prescription (DK)")},
    {"ZRKPrescriptionSv", QT_TRANSLATE_NOOP("Captions", "Prescription (SV)")},
    {"ZRKRadiologyOrder", QT_TRANSLATE_NOOP("Captions", "Radiology order")},
    {"ZRKRadiologyResult", QT_TRANSLATE_NOOP("Captions", "Radiology result")},
    {"ZRKReceipt", QT_TRANSLATE_NOOP("Captions", "Receipt")},
    {"ZRKSickLeaveSv", QT_TRANSLATE_NOOP("Captions", "Sickleave (SV)")},
    {"ZRKTalonLvReport", QT_TRANSLATE_NOOP("Captions", "Talon report (LV)")},
    {"ZRKAuthentTicket", QT_TRANSLATE_NOOP("Captions", "Authentication ticket")},
    {"ZRKPrescriptionInt", QT_TRANSLATE_NOOP("Captions", "Prescription (Int)")},
    {"ZRKWebPlanner", QT_TRANSLATE_NOOP("Captions", "eBooking")},
    {"ZRKSMS", QT_TRANSLATE_NOOP("Captions", "SMS")},
    {"ZRKReport", QT_TRANSLATE_NOOP("Captions", "Report")},
    {"ZRKPatientOverview", QT_TRANSLATE_NOOP("Captions", "Patient overview")},
};
constexpr std::pair<char, const char *> warningTypes[] = {
    {'A', QT_TRANSLATE_NOOP("Captions", "Hypersensitivity")},
    {'B', QT_TRANSLATE_NOOP("Captions", "Contagious blood")},
    {'I', QT_TRANSLATE_NOOP("Captions", "Contamination")},
    {'L', QT_TRANSLATE_NOOP("Captions", "Breast-feeding")},
    {'N', QT_TRANSLATE_NOOP("Captions", "Unspecified")},
    {'P', QT_TRANSLATE_NOOP("Captions", "Pregnancy")},
};
}

QString CaseBookModuleNames(int module)
{
    if (module < 1 || module > int(std::size(modules)))
        throw Error(Translated(QT_TRANSLATE_NOOP("Captions", "ModuleID %d not found")).replace("%d", QString::number(module)));
    return Translated(modules[module - 1]);
}

QString MessageTypeCaption(const QString &type)
{
    for (const auto &[name, caption] : messageTypes)
        if (type == QLatin1String(name))
            return Translated(caption);
    return type.isEmpty() ? Translated(QT_TRANSLATE_NOOP("Captions", "Unreadable")) : '[' + type + ']';
}

QString AddressUsageName(int usage)
{
    if (usage < 0 || usage >= int(std::size(usages)))
        throw Error(Translated(QT_TRANSLATE_NOOP("Captions", "AddressUsageID %d not found")).replace("%d", QString::number(usage)));
    return Translated(usages[usage]);
}

QString WarningTypeCaption(QChar letter)
{
    for (const auto &[type, caption] : warningTypes)
        if (letter == QLatin1Char(type))
            return Translated(caption);
    return {};
}
