#include "modules/cases_groups/cases/case_view.h"
#include "core/session/ask.h"

TfrmCaseView::TfrmCaseView(QWidget *parent) : OfModule(parent, tr("View Case"), {"IPGUID"})
{
    helpContext = 124003;
    SetCanPrint(true);
    OfferVersions([this] { return Ask(&ICasePlan::GetCaseVersions, key.Text()); });
}

Recordset TfrmCaseView::ShowRow(int version)
{
    return Module().FillCasePreview(*PreView, CaseItem::Of(TZVModuleParamCommand(GetCommandParams())), version);
}

void TfrmCaseView::Edit()
{
    ReplaceFrame(*this, caseCommand.Text(GetModuleID(), mcEdit, vsEdit, key));
}

void TfrmCaseView::Print()
{
    Module().PrintCases("Case_Card1", Ask(&ICasePlan::GetCaseVersion, key.Text(), VersionInfo->GetVersion())[cpCase]);
}

TfrmCaseMini::TfrmCaseMini(QWidget *parent) : GridMini(parent, tr("Case"))
{
    SetAllowsNew(true);
    SetMessageFlags(hfAnyParty);
}

QList<MiniGroup> TfrmCaseMini::Load(int)
{
    Recordset count = GetParty()->GetContainerKind() == ckMyWork ? Ask(&ICasePlan::GetUnitCaseCounts, FrameData()->unitID)
                                                                 : AskOfPatient(*GetParty(), &ICasePlan::GetPatientCaseCounts);
    MiniGroup counts{.widths = {100, 80}, .rows = {{QString(), QString()}}};
    for (; !count.Eof(); count.Next())
        counts.rows << QStringList{count.Text("Name"), count.Text("NrOfCase")};
    return {counts};
}

#include "moc_case_view.cpp"
