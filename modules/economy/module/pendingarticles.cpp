#include "modules/economy/module/pendingarticles.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/module/economy_data.h"

TfrmEconomyPendingArticleOverview::TfrmEconomyPendingArticleOverview(QWidget *parent)
    : ListFrame(parent, tr("Patients having pending articles"), new QWidget), PopupMenu1(new QMenu(this))
{
    helpContext = 113007;
    TreeList->SetOptions(0);
    TreeList->SubTreeList->SetMultiSelect(false);
    TreeList->AddColumn(tr("Code number"), 150);
    TreeList->AddColumn(tr("Name"), 250);
    TreeList->AddColumn(tr("Cnt"), 40).SetAlignment(1);
    TreeList->AddColumn({}, 40).SetAutoWidth(true);
    AddTool("btnGotoCashRegister", tr("&Goto cash register"), "economy", [this] { View(); });
    AddSettingsTool();
    on(PopupMenu1->addAction(tr("Goto cash register")), &QAction::triggered, this, &TfrmEconomyPendingArticleOverview::View);
}

void TfrmEconomyPendingArticleOverview::InitFrame()
{
    if (!session_.LoadFromCommand(TZVModuleParamCommand(GetCommandParams())) && !SelectEcModule(session_))
        return CloseFrame();
    ShowCaption();
    ListFrame::InitFrame();
}

// The user comes back from the register, where he has taken the payment.
void TfrmEconomyPendingArticleOverview::showEvent(QShowEvent *event)
{
    ListFrame::showEvent(event);
    if (session_.ecCashRegID)
        ReloadSoon();
}

void TfrmEconomyPendingArticleOverview::ShowCaption()
{
    const QString cashRegister = session_.ecCashRegID ? '/' + session_.ecCashRegName.trimmed() : QString();
    setWindowTitle(tr("Patients having pending articles") + " (" + session_.ecModuleName.trimmed() + cashRegister + ')');
}

void TfrmEconomyPendingArticleOverview::Fill()
{
    Recordset patients = Ask(&IEcClient::GetPatientsWithPendingArticles, session_.ecModuleID);
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    TZVTreeListRow *const heading = TreeList->AddRow(0, true, tr("Patients having pending articles"));
    heading->SetRowKind(rkGroup);
    for (patients.First(); !patients.Eof(); patients.Next()) {
        TZVTreeListRow *const row = heading->AddChild(patients.Text("CodeNumber"));
        row->GetCell(1)->SetText(patients.Text("Name"));
        row->GetCell(2)->SetText(patients.Text("ArticleCount"));
        row->SetTag(patients.Int("PatientID"));
    }
    TreeList->Sort();
}

void TfrmEconomyPendingArticleOverview::View()
{
    const PatientID patient(TreeList->GetFocusedRow() ? TreeList->GetFocusedRow()->GetTag() : 0);
    if (!patient || (!session_.ecCashRegID && !SelectCashRegister(session_)))
        return;
    ShowCaption();
    ExecuteCommand(TZVEconomyData::CashRegisterCommand({session_.ecCashRegID, session_.ecModuleID, session_.ecCashRegName, session_.ecModuleName}, patient));
}

#include "moc_pendingarticles.cpp"
