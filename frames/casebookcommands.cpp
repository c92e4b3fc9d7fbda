#include "frames/casebookcommands.h"
#include "framework/macrocommand.h"
#include "framework/moduleframe.h"

QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind)
{
    TZVMacroCommand step({caseBook, patient});
    step.journal.SetShowPopUps(false);
    if (row)
        step.module = TZVOpenModuleCommand(OpenFrameText(module, kind, kind == mcEdit ? vsEdit : vsView, row));
    return step.GetText();
}

QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook, bool runMacro)
{
    TZVOpenJournalCommand journal(caseBook, patient);
    journal.SetRunMacro(runMacro);
    return TZVMacroCommand(journal).GetText();
}
