#include "modules/worklists/common.h"
#include "core/session/colours.h"
#include "core/session/framedata.h"
#include "framework/macrocommand.h"
#include "framework/moduleframe.h"

int DaysLeft(DateTime due)
{
    return due.IsEmpty() ? 0 : int(Today().ToQDate().daysTo(due.ToQDate()));
}

int UrgencyImage(const QString &priority)
{
    return priority == "H" ? 2 : priority == "L" ? 3 : -1;
}

QColor OverdueColor()
{
    return FrameData()->Colors().Div().GetHighLightTextColor();
}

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
