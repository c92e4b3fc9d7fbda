#include "modules/journal/journalaccesslog.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/journalaccesslog.h"
#include "core/session/party.h"
#include "framework/modulemenus.h"

TZVJournalAccessLogData::TZVJournalAccessLogData(QObject *container)
    : TZVdaModule(container, module), viewAction_(AddAction("act0FViewJournalAccessLog", "catOverView", tr("Logs"),
                                                            tr("Log of casebook accesses- and printing"),
                                                            Icon("accesslog"), [this] { OpenFrame(mcOverView); }))
{
    SetCaption(tr("Logs"));
    SetImage(Icon("accesslog"));
    MainMenu->mnuVisa->addAction(viewAction_);
}

QWidget *TZVJournalAccessLogData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    return command.GetFrameKind() == mcOverView ? new TfrmJournalAccessLogOverView(parent) : nullptr;
}

ModuleMenu *TZVJournalAccessLogData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook)
        MoveMenuItemToCategory(viewAction_, mcaOther);
    return MainMenu;
}

void TZVJournalAccessLogData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngOther, GetModuleID(), nullptr, -1, viewAction_);
}

void TZVJournalAccessLogData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
}

struct TfrmJournalAccessLogOverView::Log {
    struct Column {
        const char *field;
        QString caption;
        int width;
    };
    const char *button;
    QString choice, caption;            // on the button, and of the frame
    QList<Column> columns;              // the last one takes the spare width
    std::function<Recordset(IJournalAccessLog &log, const Ticket &ticket, CaseBookID caseBook, PatientID patient)> read;
};

QList<TfrmJournalAccessLogOverView::Log> TfrmJournalAccessLogOverView::CaseBookLogs()
{
    return {{"rdoAccess", tr("Casebook accesses"), tr("Logs"),
             {{"AccessDateTime", tr("Opened"), 120}, {"CloseDateTime", tr("Closed"), 120}, {"UserName", tr("User"), 190}, {"UnitName", tr("Unit"), 190}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetAccessLog(ticket, caseBook, patient); }},
            {"rdoPrintouts", tr("Printouts"), tr("Printouts"),
             {{"Created", tr("Date"), 120}, {"ReportName", tr("ReportName"), 90}, {"ReportDefName", tr("ReportDefName"), 120}, {"UserName", tr("User"), 140},
              {"UnitName", tr("Unit"), 140}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetPrintouts(ticket, caseBook, patient); }},
            {"rdoJournalExport", tr("Exported casebooks"), tr("Sent casebooks"),
             {{"Exported", tr("Date"), 120}, {"UnitName", tr("Sent from"), 150}, {"ExportedByName", tr("Sent by"), 150}, {"ExportedTo", tr("Sent to"), 120},
              {"Comment", tr("Comment"), 150}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetExportLog(ticket, patient, caseBook); }},
            {"rdoJournalImport", tr("Imported casebooks"), tr("Recieved casebooks"),
             {{"Imported", tr("Date"), 120}, {"UnitName", tr("Received on"), 150}, {"ImportedByName", tr("Recieved by"), 150},
              {"ImportedFrom", tr("Recieved from"), 220}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetImportLog(ticket, patient, caseBook); }},
            {"rdoDropRedList", tr("Consent log"), tr("Consent log"),
             {{"Created", tr("Date"), 120}, {"CreatedByName", tr("User"), 120}, {"PrivateAccessType", tr("Reason"), 70},
              {"Description", tr("Description"), 275}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetConsentLog(ticket, patient, caseBook); }},
            {"rdoSelectUnits", tr("Unit access log"), tr("Unit access log"),
             {{"Created", tr("Date"), 120}, {"CreatedByName", tr("User"), 120}, {"UnitName", tr("Unit"), 120}, {"Private", tr("Private"), 50},
              {"PrivateAccessType", tr("Reason"), 70}, {"Description", tr("Description"), 265}},
             [](auto &log, auto &ticket, auto caseBook, auto patient) { return log.GetUnitAccessLog(ticket, patient, caseBook); }}};
}

TfrmJournalAccessLogOverView::Log TfrmJournalAccessLogOverView::UnitPrintouts() const
{
    return {"", {}, tr("Printouts"),
            {{"Created", tr("Date"), 120}, {"ReportName", tr("ReportName"), 80}, {"ReportDefName", tr("ReportDefName"), 95},
             {"PatientName", tr("Patient"), 120},
             {"UserName", tr("User"), 95}, {"UnitName", tr("Unit"), 95}},
            [this](auto &log, auto &ticket, auto, auto) { return log.GetUnitPrintouts(ticket, FrameData()->unitID, ZVDropDownFrom->GetDate(), ZVDropDownTo->GetDate()); }};
}

TfrmJournalAccessLogOverView::TfrmJournalAccessLogOverView(QWidget *parent)
    : TZVSlideFrame(parent), DBGrid1(new TZVTreeList), logs_(new QButtonGroup(this))
{
    setWindowTitle(tr("Logs"));
    helpContext = 108001;
    SetCanRefresh(true);
    DBGrid1->setObjectName("DBGrid1");
    DBGrid1->SubTreeList->SetSortByHeader(false);
    QAction *const close = ui::action("btnAvbryt", tr("Close"), "close");
    SetWorkSpace(ui::toolBar({close}), DBGrid1);
    on(close, &QAction::triggered, this, &TfrmJournalAccessLogOverView::CloseFrame);
}

void TfrmJournalAccessLogOverView::InitFrame()
{
    using namespace ui;
    TZVSlideFrame::InitFrame();
    if (GetParty()->GetContainerKind() == ckMyWork) {
        ZVDropDownFrom = new TZVDropDownMonthCalendar;
        ZVDropDownTo = new TZVDropDownMonthCalendar;
        ZVDropDownFrom->setObjectName("ZVDropDownFrom");
        ZVDropDownTo->setObjectName("ZVDropDownTo");
        ZVDropDownFrom->SetDate(Today().AddDays(-60));
        ShowSlidePanel(column(group(tr("Interval"), above(tr("From:"), ZVDropDownFrom), above(tr("To:"), ZVDropDownTo)), stretch()));
    } else if (GetParty()->GetContainerKind() == ckCaseBook) {
        auto *const choices = new QVBoxLayout;
        for (const Log &log : CaseBookLogs()) {
            auto *const choice = new QRadioButton(log.choice);
            choice->setObjectName(log.button);
            choice->setChecked(!logs_->buttons().size());
            logs_->addButton(choice, int(logs_->buttons().size()));
            choices->addWidget(choice);
        }
        on(logs_, &QButtonGroup::idClicked, this, [this] { Refresh(); });
        ShowSlidePanel(column(group(tr("View"), choices), stretch()));
    }
    Refresh();
    DBGrid1->setFocus();
}

void TfrmJournalAccessLogOverView::Refresh()
{
    TZVSlideFrame::Refresh();
    // In patient administration no casebook is open whose log it could be, and an empty list would say that nobody had been there.
    if (const int kind = GetParty()->GetContainerKind(); kind == ckMyWork)
        ReadAndTell([this] { Show(UnitPrintouts()); });
    else if (kind == ckCaseBook)
        ReadAndTell([this] { Show(CaseBookLogs().at(logs_->checkedId())); });
}

void TfrmJournalAccessLogOverView::Show(const Log &log)
{
    const UpdateLock lock(DBGrid1);
    DBGrid1->Clear();
    DBGrid1->SetColCount(0);
    setWindowTitle(log.caption);
    for (const Log::Column &column : log.columns)
        DBGrid1->AddColumn(column.caption, column.width).SetSingleLine(true).SetAutoWidth(&column == &log.columns.last());
    const TZVFrameData &session = *GetParty()->GetFrameData();
    const auto server = CoJournalAccessLog::CreateRemote(session.host);
    for (Recordset rows = log.read(*server, session.ticket, GetParty()->GetCaseBookID(), GetParty()->GetPatient().patientID); !rows.Eof(); rows.Next()) {
        TZVTreeListRow *const row = DBGrid1->AddRow();
        for (int i = 0; i < log.columns.size(); ++i) {
            const QString field = log.columns[i].field;
            QString text = rows.Fields()[rows.Field(field)].type == FieldType::DateTime ? DateTimeToShortString(rows.Date(field)) : rows.Text(field);
            if (field == "PrivateAccessType")
                text = text == "C" ? tr("Consent") : text == "E" ? tr("Emergency") : QString();
            else if (field == "Private")
                text = rows.Bool(field) ? tr("Private") : QString();
            row->GetCell(i)->SetText(text);
        }
    }
    DBGrid1->FitColumns();
}

#include "moc_journalaccesslog.cpp"
