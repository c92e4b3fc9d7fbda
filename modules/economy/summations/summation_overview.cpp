#include "modules/economy/summations/summation_overview.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/session/economyfunctions.h"

namespace {
constexpr int oneRegisterEach = 1;      // the mode of a summation type
}

TfrmEcPeriodSummationOverView::TfrmEcPeriodSummationOverView(QWidget *parent)
    : EconomyFrame(parent, tr("Period summation overview"), 113013),
      list_(new DataGrid("ZVTreeList1", {{"TrSummationID", "#", 60},
                                         {"Created", tr("Date"), 132},
                                         {"CreatedBy", tr("Created by"), 150,
                                          [](const Recordset &row) { return GetUserName(row.Get<UserDataID>("CreatedBy")); }},
                                         {"EcCashRegID", tr("Included cashregisters"), 150,
                                          [this](const Recordset &row) {
                                              const int cashReg = row.Int("EcCashRegID");
                                              return cashReg < 1 ? tr("All") : cashRegisters_.Locate("EcCashRegID", cashReg) ? cashRegisters_.Text("Name") : QString();
                                          }},
                                         {"Comment", tr("Comment"), 0}})),
      ZVDropDownMonthCalendarFrom(DayField("ZVDropDownMonthCalendarFrom", 180)), PopupMenu1(new QMenu(this))
{
    SetContents(ui::areas(list_));
    AddTool("btnNew", tr("New"), "new", [this] { NewSummation(); });
    on(PopupMenu1->addAction(tr("New summation")), &QAction::triggered, this, &TfrmEcPeriodSummationOverView::NewSummation);
    PopupMenu1->addAction(AddTool("btnView", tr("View summation"), "view", [this] { ViewSummation(); }));
    ShowSlidePanel(ui::column(ui::group(tr("Period"), ui::line(tr("From:"), ZVDropDownMonthCalendarFrom)), UpdateButton(), ui::stretch()));
    OnChoose(list_, [this] { ViewSummation(); });
}

bool TfrmEcPeriodSummationOverView::Begin()
{
    if (int mode = 0; !NeedModule() || !SelectSummationType(session.ecModuleID, type_, typeName_, mode))
        return false;
    cashRegisters_ = Ask(&IEcClient::GetCashRegisters, session.ecModuleID);
    usersCashRegisters_ = Ask(&IEcClient::GetUnitCashRegisters, FrameData()->unitID);
    setWindowTitle(QString("%1/%2 (%3)").arg(tr("Period summation overview"), typeName_, session.ecModuleName.trimmed()));
    Load();
    return true;
}

void TfrmEcPeriodSummationOverView::Load()
{
    Recordset summations = Ask(&IEcClient::GetSummations, session.ecModuleID, ZVDropDownMonthCalendarFrom->GetDate(), type_);
    summations.SetOnFilterRecord([this](const Recordset &row) { return row.Int("EcCashRegID") < 1 || usersCashRegisters_.Locate("EcCashRegID", row.Int("EcCashRegID")); });
    summations.SetFiltered(true);
    list_->Show(summations);
}

void TfrmEcPeriodSummationOverView::NewSummation()
{
    Open("PeriodSummationNew", {{"EcSummationTypeID", QString::number(type_)}}, mcNew, vsNew);
}

void TfrmEcPeriodSummationOverView::ViewSummation()
{
    if (list_->GetFocusedRow())
        Open("PeriodSummationView", {{"TrSummationID", list_->Current().Text("TrSummationID")}, {"EcSummationTypeName", typeName_}});
}

TfrmEcPeriodSummationNew::TfrmEcPeriodSummationNew(QWidget *parent)
    : EconomyFrame(parent, tr("New period summation"), 113012), list_(new TZVTreeList),
      ZVDropDownMonthCalendarToDate(DayField("ZVDropDownMonthCalendarToDate", 0)),
      CheckBoxCreateFile(ui::MakeField<QCheckBox>("CheckBoxCreateFile", tr("Create file(s)"))), LabelSettings(ui::title(tr("Summation settings"))),
      LabelSummationCreated(ui::MakeField<QLabel>("LabelSummationCreated"))
{
    list_->setObjectName("ZVTreeList1");
    LabelSettings->setObjectName("LabelSettings");
    LabelSettings->setTextFormat(Qt::PlainText);
    auto *const panel = new QWidget;
    panel->setLayout(ui::column(LabelSettings, ui::line(tr("Include up to:"), ZVDropDownMonthCalendarToDate, CheckBoxCreateFile), LabelSummationCreated));
    LabelSummationCreated->hide();
    SetContents(ui::areas(panel, list_));
    LoadOnReturn();         // whoever closes his register first means that session, too
    AddTool("ToolButtonConfirmSummation", tr("Confirm summation"), "done", [this] { ConfirmSummation(); });
    on(ZVDropDownMonthCalendarToDate, &TZVDropDownMonthCalendar::EditValueChanged, this, &EconomyFrame::Refresh);
    OnChoose(list_, [this] { OpenSessionReport(list_->GetFocusedRow()); });
}

bool TfrmEcPeriodSummationNew::Begin()
{
    if (!NeedModule())
        return false;
    int mode = 0;
    if (Recordset types = Ask(&IEcClient::GetSummationTypes, session.ecModuleID); types.Locate("EcSummationTypeID", Param("EcSummationTypeID").toInt())) {
        type_ = types.Int("EcSummationTypeID");
        typeName_ = types.Text("Name");
        mode = types.Int("Mode");
    } else if (!SelectSummationType(session.ecModuleID, type_, typeName_, mode)) {
        return false;
    }
    if (mode == oneRegisterEach && !SelectCashRegister(session))
        return false;
    setWindowTitle(QString("%1/%2 (%3)").arg(tr("New period summation"), typeName_, session.ecModuleName.trimmed()));
    LabelSettings->setText(tr("Summation settings") + ", " + typeName_.trimmed());
    Load();
    if (!list_->HasRecords())
        Tell(tr("Confirm summation"), tr("No new sessions found"), mtError);
    return list_->HasRecords();
}

void TfrmEcPeriodSummationNew::Load()
{
    FillAnew(*list_, [](const TZVTreeListRow &row) { return RowKey(row.GetText(stcSession)); }, [this] {
        FillSessionTree(list_, 0, session.ecModuleID, session.ecCashRegID, {}, true, ZVDropDownMonthCalendarToDate->GetDate(), type_);
    });
}

void TfrmEcPeriodSummationNew::ConfirmSummation()
{
    const DateTime to = ZVDropDownMonthCalendarToDate->GetDate();
    if (!Confirm(tr("Confirm summation"), tr("Creating summation %1, including sessions up to %2. Do you want to proceed?").arg(typeName_, DateToDisplayString(false, to)),
                 mbNo))     // it cannot be taken back
        return;
    {
        const WaitCursor wait;
        QList<int> sessions;        // what is closed meanwhile waits for the next summation
        for (int row = 0; row < list_->GetRowCount(); ++row)
            if (list_->GetRow(row)->GetRowKind() != rkGroup)
                sessions << list_->GetRow(row)->GetText(stcSession).toInt();
        summation_ = session.ecCashRegID > 0 ? Ask(&IEcClient::CreateCashRegisterSummation, session.ecCashRegID, to, type_, sessions)
                                             : Ask(&IEcClient::CreateModuleSummation, session.ecModuleID, to, type_, sessions);
    }
    if (summation_ < 1) {       // a colleague has taken them
        Refresh();
        return Tell(tr("Confirm summation"), tr("No new sessions found"), mtError);
    }
    Tool("ToolButtonConfirmSummation")->setEnabled(false);
    LabelSummationCreated->setText(tr("Summation created: #") + ' ' + QString::number(summation_));
    LabelSummationCreated->show();
    if (CheckBoxCreateFile->isChecked()) {
        RunFileExports(summation_);
    } else if (Confirm(tr("New summation"), tr("New summation created. Do you want to view the summation report?"))) {
        Open("PeriodSummationView", {{"TrSummationID", QString::number(summation_)}, {"EcSummationTypeName", typeName_}});
        CloseFrame();
    }
}

#include "moc_summation_overview.cpp"
