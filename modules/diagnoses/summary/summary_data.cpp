#include "modules/diagnoses/summary/summary_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/diagnoses/summary/summary_edit.h"
#include "modules/diagnoses/summary/summary_overview.h"

TZVSummaryData::TZVSummaryData(QObject *container)
    : RecordModule(container, module, {.name = "Summary", .classID = "{17991670-FC8A-4C3D-9427-7C16F07744B0}", .icon = "summary", .dataSet = "Casebook_Summary",
                                       .caption = tr("Summary"), .newHint = tr("New summary of important medical data"), .overview = tr("Summary"),
                                       .overviewHint = tr("Summary of important medical data"),
                                       .overviewFrame = Make<TfrmSummaryOverView>, .editFrame = Make<TfrmSummaryEdit>, .viewFrame = Make<TfrmSummaryView>,
                                       .miniFrame = Make<TfrmSummaryMini>})
{
}

bool TZVSummaryData::IsOfUnit(const DataRow &summary) const
{
    return GetParty() && summary.patientID == GetParty()->GetPatient().patientID && summary.caseBookID == GetParty()->GetCaseBookID()
           && summary.unitID == GetParty()->GetFrameData()->unitID;
}

void TZVSummaryData::Preview(const Summary &summary, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Text:"), summary.text);
}

void TZVSummaryData::Entry(const Summary &summary, IDataRow &entry)
{
    entry.AddText(tr("Summary"), false, summary.text);
}

#include "moc_summary_data.cpp"
