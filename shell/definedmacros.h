#pragma once
#include "framework/macrocommand.h"

// Commands that many modules need, so that none of them puts the text together itself:
//     TZVURLMacroCommand page;
//     page.URL = "https://janusinfo.se/";
//     ExecuteCommand(page.GetCommandText());
class TZVCustomDefinedMacroCommand {
public:
    virtual ~TZVCustomDefinedMacroCommand() = default;
    virtual QString GetCommandText() { return step_.GetText(); }

protected:
    TZVMacroCommand step_;
};

// Shows a web page.
class TZVURLMacroCommand : public TZVCustomDefinedMacroCommand {
public:
    QString URL, Caption;
    bool HideURLPath = true, Silent = false;
    QString GetCommandText() override;
};

// Shows what is known of a patient, in his casebook that is open or without one. Empty without a patient.
class TZVViewPatientInfoMacroCommand : public TZVCustomDefinedMacroCommand {
public:
    PatientID patientID{-1};
    QString GetCommandText() override;
};

// Edits the patient's data on the page of a module.
class TZVEditPatientInfoMacroCommand : public TZVCustomDefinedMacroCommand {
public:
    PatientID patientID{-1};            // -1: whose casebook runs the command
    TZVEditPatientInfoMacroCommand();
    TZVParamList &Params() { return step_.module.param.params; }        // the caller adds his own
    void SetModuleID(TModuleID module) { Params().SetValue("ModuleID", ModuleIDToName(module)); }
    QString GetCommandText() override;
};

// Runs a report plug-in.
class TZVRunReportMacroCommand : public TZVCustomDefinedMacroCommand {
public:
    void SetDllID(const QUuid &id) { dllID_ = id; }
    void SetRunParam(int param) { runParam_ = param; }          // -1: none
    void SetButtonState(const QString &state) { buttonState_ = state; }
    QString GetCommandText() override;

private:
    QUuid dllID_;
    int runParam_ = -1;
    QString buttonState_;
};
