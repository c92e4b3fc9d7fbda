#pragma once

// The numbers by which modules are known in commands, messages, settings paths, rights and on the server. Below 100 stand the
// casebook modules: their records belong to a casebook, their rights are granted for each casebook type.
enum TModuleID : quint8 {
    miNone = 0,
    miPrescription = 1, miDiagnose, miWarning, miLab, miBookMemo, miContact, miMeasure, miDocument, miAttention, miSummary,
    miSymbol, miDictate, miMeasurement, miSickList, miGrowth, miPresc, miDraw, miVaccination, miAudiometry, miStatus,
    miAccident, miHealthIssue, miOptometry, miMedicalAdvice, miChildDevelop, miHeredity, miPrescriptionDk, miAidProvisions,
    miSickLeaveLv, miNutrition, miOphthalmology,
    miOverView = 101, miAttestation, miToDo, miPatAttributes, miWebBrowser, miYellowNote, miMail, miJournalAccessLog, miJournal,
    miTest, miAddress, miCommunication, miEconomy, miDocWatch, miPrescWatch, miPlanner, miReport, miCPS,
    miTimeSerie = 120, miClassAdmin, miAbsence, miChildCare, miCasePlan, miEconomyDk, miPatAttribContainer, miCardReader,
    miWaitingList, miDraft, miTalon, miEconomyZA, miSMS, miGroups,
    miAll = 200,        // every module; the shell sends with it
};

// What kind of frame a module is asked for.
enum TModuleClass {
    mcNone = 0, mcMini, mcSettings, mcOverView, mcNew, mcEdit, mcView, mcPopUp, mcPreView, mcGetPatient, mcPatientPreView,
    mcPatAttributes, mcPatAttribPrint,
    mcPatientCard = 14, mcCustom1, mcCustom2,
};

enum TViewState { vsNone = 0, vsView = 2, vsEdit, vsNew, vsCustom1, vsCustom2 };

constexpr int ModuleIDToInt(TModuleID id) { return id; }
TModuleID IntToModuleID(int number);                    // miNone for a number that no module can have
constexpr bool IsCaseBookModule(int number) { return number < 100; }

// The text names stand in commands and settings paths; they are read in any case.
QString ModuleIDToName(TModuleID id);
QString ModuleIDIntToName(int number);                  // "miNone" for a number without a name
TModuleID ModuleIDFromName(const QString &name);
QString ModuleClassToName(TModuleClass kind);
TModuleClass ModuleClassFromName(const QString &name);
QString ViewStateToName(TViewState state);
TViewState ViewStateFromName(const QString &name);
