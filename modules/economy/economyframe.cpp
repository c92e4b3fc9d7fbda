#include "modules/economy/economyframe.h"
#include "controls/layout.h"
#include "controls/lists/onpicked.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/settings/ecsettings.h"
#include "shell/definedmacros.h"

EconomyFrame::EconomyFrame(QWidget *parent, const QString &caption, int help) : TZVSlideFrame(parent)
{
    setWindowTitle(caption);
    helpContext = help;
    SetCanRefresh(true);
}

void EconomyFrame::SetContents(QLayout *contents)
{
    auto *const workSpace = new QWidget;
    workSpace->setLayout(contents);
    SetWorkSpace(ui::toolBar({}), workSpace);
    AddTool("btnAvbryt", tr("Close"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] {
        TZVParamList params;
        params.Add("EcModuleID", QString::number(session.ecModuleID));
        params.Add("EcModuleName", session.ecModuleName.trimmed());
        params.Add("ReqAdminLevel", QString::number(LoadEcModuleCommonSettings(session.ecModuleID).AdminLevelForConfigureMode()));
        ShowSettings(params.GetText());
    });
}

QPushButton *EconomyFrame::UpdateButton()
{
    QPushButton *const button = ui::button("ButtonUpdate", tr("Update"));
    on(button, &QPushButton::clicked, this, &EconomyFrame::Refresh);
    return button;
}

void EconomyFrame::OnChoose(TZVTreeList *list, const std::function<void()> &handler)
{
    setFocusProxy(list);
    OnPicked(list, this, handler);
}

void EconomyFrame::InitFrame()
{
    TZVSlideFrame::InitFrame();
    session.ecModuleID = Param("EcModuleID").toInt();
    session.ecModuleName = Param("EcModuleName");
    if (session.ecModuleID > 0 && session.ecModuleName.isEmpty())
        session.ecModuleName = Ask(&IEcClient::GetEcModule, session.ecModuleID).Text("Name");
    ReadAndTell([this] { begun_ = Begin(); });
    if (!begun_)
        CloseFrame();
}

void EconomyFrame::Refresh()
{
    if (!begun_)        // messages come in while it still asks what to show
        return;
    const WaitCursor wait;
    ReadAndTell([this] { Load(); });
}

QString EconomyFrame::Param(const char *name) const
{
    return TZVModuleParamCommand(GetCommandParams()).params.GetValue(name).trimmed();
}

void EconomyFrame::Open(const QString &name, const Parameters &parameters, TModuleClass kind, TViewState state)
{
    const Parameters module{{"EcModuleID", QString::number(session.ecModuleID)}, {"EcModuleName", session.ecModuleName}};
    ExecuteCommand(EconomyCommand(name, module + parameters, kind, state));
}

void EconomyFrame::OpenEditor(const QString &command)
{
    if (command.isEmpty())
        return;
    LoadOnReturn();
    ExecuteCommand(command);
}

void EconomyFrame::showEvent(QShowEvent *event)
{
    TZVSlideFrame::showEvent(event);
    if (std::exchange(wasShown_, true) && loadsOnReturn_)
        guarded(this, [this] { Refresh(); });
}

void EconomyFrame::OpenSessionReport(const TZVTreeListRow *row)
{
    if (row && row->GetRowKind() != rkGroup)
        Open("SessionReport", {{"EcCashRegID", row->GetText(stcCashRegID)}, {"EcCashRegName", row->GetText(stcCashRegName)},
                               {"SessionID", row->GetText(stcSession)}});
}

void EconomyFrame::RunFileExports(int number, const QString &buttonState)
{
    for (Recordset exports = Ask(&IEcClient::GetFileExports, session.ecModuleID); !exports.Eof(); exports.Next()) {
        TZVRunReportMacroCommand command;
        command.SetDllID(QUuid(exports.Text("PluginReportID")));
        command.SetRunParam(number);
        command.SetButtonState(buttonState);
        ExecuteCommand(command.GetCommandText());
    }
}

void EconomyFrame::Tell(const QString &caption, const QString &text, TMsgDlgType type)
{
    MessageDlgCaption(caption, text, type, mbOK, {}, mbOK);
}

bool EconomyFrame::Confirm(const QString &caption, const QString &question, TMsgDlgButton usual)
{
    return MessageDlgCaption(caption, question, mtConfirmation, mbYes | mbNo, {}, usual) == mrYes;
}

TZVDropDownMonthCalendar *EconomyFrame::DayField(const char *name, int daysAgo)
{
    auto *const field = ui::MakeField<TZVDropDownMonthCalendar>(name);
    field->SetDate(Today().AddDays(-daysAgo));
    // What is summed or claimed goes by the last whole day: the field must show no other.
    field->OnValidate = [field](DateTime &date, QString &text) {
        if (field->IsDateEmpty())
            text = DateToDisplayString(false, date);
    };
    return field;
}

TRichView *FiguresView(const char *name)
{
    auto *const view = new TRichView;
    view->setObjectName(name);
    view->setFrameShape(QFrame::NoFrame);
    view->setFocusPolicy(Qt::ClickFocus);
    view->setWordWrapMode(QTextOption::WordWrap);       // no number goes on in the next line
    on(view->Document().documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, view, [view](const QSizeF &size) {
        view->setFixedHeight(std::min({int(size.height()) + 4, 18 * view->fontMetrics().lineSpacing(), view->screen()->availableSize().height() * 2 / 5}));
    });
    return view;
}

RichTable NewFigures(TRichView &view)
{
    view.Clear();
    const RichTable table = view.Writer().AddTable(2, 3);
    QTextTableFormat format = table.Table()->format();
    format.setWidth(QTextLength());
    table.Table()->setFormat(format);
    table.SetSpacing(6, 4);
    return table;
}

void AddFigureHeading(const RichTable &table, int row, int column, const QString &text)
{
    table.Cell(row, column).AddText(text, rtTitle10Bold);
    table.SetColor(row, column, Look().heading);
}

void AddFigureLines(RichWriter cell, const QList<FigureLine> &lines, int valuePara)
{
    const RichTable table = cell.AddTable(int(lines.size()), 2);
    for (int row = 0; const FigureLine &line : lines) {
        table.Cell(row, 0).AddText(line.label, line.style);
        table.Cell(row++, 1).AddText(line.value, line.style, valuePara);
    }
}

#include "moc_economyframe.cpp"
