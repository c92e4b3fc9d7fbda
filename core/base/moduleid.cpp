#include "core/base/moduleid.h"

namespace {
template<class T> struct Named {
    T value;
    const char *name;
};
#define NAMED(value) {value, #value}

constexpr Named<TModuleID> modules[] = {
    NAMED(miNone), NAMED(miPrescription), NAMED(miDiagnose), NAMED(miWarning), NAMED(miLab), NAMED(miBookMemo), NAMED(miContact),
    NAMED(miMeasure), NAMED(miDocument), NAMED(miAttention), NAMED(miSummary), NAMED(miSymbol), NAMED(miDictate),
    NAMED(miMeasurement), NAMED(miSickList), NAMED(miGrowth), NAMED(miPresc), NAMED(miDraw), NAMED(miVaccination),
    NAMED(miAudiometry), NAMED(miStatus), NAMED(miAccident), NAMED(miHealthIssue), NAMED(miOptometry), NAMED(miMedicalAdvice),
    NAMED(miChildDevelop), NAMED(miHeredity), NAMED(miPrescriptionDk), NAMED(miAidProvisions), NAMED(miSickLeaveLv),
    NAMED(miNutrition), NAMED(miOphthalmology), NAMED(miOverView), NAMED(miAttestation), NAMED(miToDo), NAMED(miPatAttributes),
    NAMED(miWebBrowser), NAMED(miYellowNote), NAMED(miMail), NAMED(miJournalAccessLog), NAMED(miJournal), NAMED(miTest),
    NAMED(miAddress), NAMED(miCommunication), NAMED(miEconomy), NAMED(miDocWatch), NAMED(miPrescWatch), NAMED(miPlanner),
    NAMED(miReport), NAMED(miCPS), NAMED(miTimeSerie), NAMED(miClassAdmin), NAMED(miAbsence), NAMED(miChildCare),
    NAMED(miCasePlan), NAMED(miEconomyDk), NAMED(miPatAttribContainer), NAMED(miCardReader), NAMED(miWaitingList),
    NAMED(miDraft), NAMED(miTalon), NAMED(miEconomyZA), NAMED(miSMS), NAMED(miGroups), NAMED(miAll)};

constexpr Named<TModuleClass> classes[] = {
    NAMED(mcNone), NAMED(mcMini), NAMED(mcSettings), NAMED(mcOverView), NAMED(mcNew), NAMED(mcEdit), NAMED(mcView),
    NAMED(mcPopUp), NAMED(mcPreView), NAMED(mcGetPatient), NAMED(mcPatientPreView), NAMED(mcPatAttributes),
    NAMED(mcPatAttribPrint), NAMED(mcPatientCard), NAMED(mcCustom1), NAMED(mcCustom2)};

constexpr Named<TViewState> states[] = {
    NAMED(vsNone), NAMED(vsView), NAMED(vsEdit), NAMED(vsNew), NAMED(vsCustom1), NAMED(vsCustom2)};

// The first entry stands for whatever is not listed.
template<class T, size_t N> QString NameOf(const Named<T> (&list)[N], int value)
{
    const auto *found = std::find_if(list, list + N, [&](const Named<T> &n) { return n.value == value; });
    return QString::fromLatin1(found == list + N ? list->name : found->name);
}

template<class T, size_t N> T ValueOf(const Named<T> (&list)[N], const QString &name)
{
    const auto *found = std::find_if(list, list + N, [&](const Named<T> &n) {
        return name.compare(QLatin1String(n.name), Qt::CaseInsensitive) == 0;
    });
    return found == list + N ? list->value : found->value;
}
}

TModuleID IntToModuleID(int number)
{
    const bool isReserved = number > 100 && number <= 150;      // for modules outside of casebooks, also those of other programs
    return isReserved || std::ranges::any_of(modules, [&](const auto &each) { return each.value == number; }) ? TModuleID(number) : miNone;
}

QString ModuleIDToName(TModuleID id) { return NameOf(modules, id); }
QString ModuleIDIntToName(int number) { return NameOf(modules, number); }
TModuleID ModuleIDFromName(const QString &name) { return ValueOf(modules, name); }
QString ModuleClassToName(TModuleClass kind) { return NameOf(classes, kind); }
TModuleClass ModuleClassFromName(const QString &name) { return ValueOf(classes, name); }
QString ViewStateToName(TViewState state) { return NameOf(states, state); }
TViewState ViewStateFromName(const QString &name) { return ValueOf(states, name); }
