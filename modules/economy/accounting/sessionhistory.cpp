#include "modules/economy/accounting/sessionhistory.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

TfrmEconomySessionHistoryView::TfrmEconomySessionHistoryView(QWidget *parent)
    : TZVSlideFrame(parent), TreeList(new TZVTreeList), CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")),
      RadioButtonEvents(MakeField<QRadioButton>("RadioButtonEvents", tr("Event list")))
{
    setWindowTitle(tr("Session overview "));
    helpContext = 113008;
    TreeList->setObjectName("TreeList");
    SetWorkSpace(toolBar({}), TreeList);
    setFocusProxy(TreeList);
    AddTool("btnAvbryt", tr("Close"), "close", [this] { CloseFrame(); });
    AddTool("btnViewSession", tr("View session"), "view", [this] { ViewSession(); });
    AddSettingsTool();
    auto *const sessions = MakeField<QRadioButton>("RadioButtonSessions", tr("Session list"));
    sessions->setChecked(true);
    CalendarFrom->SetAllowEmpty(false);
    CalendarFrom->SetDate(Today().AddDays(-180));
    QPushButton *const update = button("ButtonUpdate", tr("Update"));
    ShowSlidePanel(column(group(tr("Period"), line(tr("From:"), CalendarFrom), sessions, RadioButtonEvents, row(update)), stretch()));
    on(update, &QPushButton::clicked, this, &TfrmEconomySessionHistoryView::Fill);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, &TfrmEconomySessionHistoryView::ViewSession);
}

void TfrmEconomySessionHistoryView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    if (!session_.LoadFromCommand(TZVModuleParamCommand(GetCommandParams())) && !SelectEcModule(session_))
        return CloseFrame();
    setWindowTitle(tr("Session overview") + " (" + session_.ecModuleName.trimmed() + ')');
    ADOCashRegList = Ask(&IEcClient::GetCashRegisters, session_.ecModuleID);
    Fill();
}

void TfrmEconomySessionHistoryView::Fill()
{
    const WaitCursor wait;
    TreeList->Clear();
    TreeList->SetColCount(0);
    ReadAndTell([this] {
        if (RadioButtonEvents->isChecked())
            FillEvents();
        else
            FillSessionTree(TreeList, 0, session_.ecModuleID, session_.ecCashRegID, CalendarFrom->GetDate(), false, {}, 0);
    });
    TreeList->FitColumns();
}

void TfrmEconomySessionHistoryView::FillEvents()
{
    TreeList->AddColumn(tr("SessionID"), 80);
    TreeList->AddColumn(tr("When"), 130);
    TreeList->AddColumn(tr("Description"), 250);
    TreeList->AddColumn(tr("Amount"), 80).SetAlignment(1);
    TreeList->AddColumn(tr("User"), 150).SetAutoWidth(true);
    TreeList->AddColumn({}, 0).SetVisible(false);
    const UpdateLock lock(TreeList);
    for (ADOCashRegList.First(); !ADOCashRegList.Eof(); ADOCashRegList.Next()) {
        const int cashRegister = ADOCashRegList.Int("EcCashRegID");
        Recordset events = Ask(&IEcClient::GetCashRegisterEvents, cashRegister, CalendarFrom->GetDate());
        if (events.IsEmpty())
            continue;
        TZVTreeListRow *const heading = TreeList->AddRow(0, cashRegister == session_.ecCashRegID, ADOCashRegList.Text("Name"));
        heading->SetRowKind(rkGroup);
        for (events.First(); !events.Eof(); events.Next()) {
            TZVTreeListRow *const row = heading->AddChild(events.Text("TrSessionID"));
            int column = 1;
            for (const QString &text : {DateTimeToShortString(events.Date("EventDate")), SessionEventText(events.Int("EventType")),
                                        FixedText(events.Get<Amount>("Amount")),
                                        FrameData()->GetUserByUserID(events.Get<UserID>("UserID")).name, QString::number(cashRegister)})
                row->GetCell(column++)->SetText(text);
        }
    }
}

void TfrmEconomySessionHistoryView::ViewSession()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    if (row && row->GetParent())
        ExecuteCommand(EconomyCommand("SessionReport", {
            {"EcModuleID", QString::number(session_.ecModuleID)}, {"EcCashRegID", row->GetText(stcCashRegID)}, {"EcCashRegName", row->GetParent()->GetText(0)},
            {"SessionID", row->GetText(stcSession)}, {"EcModuleName", session_.ecModuleName}}));
}

#include "moc_sessionhistory.cpp"
