#include "frames/casebookcommands.h"
#include "framework/macrocommand.h"
#include "framework/moduleframe.h"

QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind)
{
    TZVMacroCommand step;
    step.journal.SetJournalTypeID(caseBook);
    step.journal.SetPatientID(patient);
    step.journal.SetShowPopUps(false);
    if (row)
        step.module = TZVOpenModuleCommand(OpenFrameText(module, kind, kind == mcEdit ? vsEdit : vsView, row));
    return step.GetText();
}

QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook, bool runMacro)
{
    TZVOpenJournalCommand journal;
    journal.SetJournalTypeID(caseBook);
    journal.SetPatientID(patient);
    journal.SetRunMacro(runMacro);
    return TZVMacroCommand(journal).GetText();
}
