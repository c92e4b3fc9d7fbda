#include "modules/measurements/statuscheck/status_data.h"
#include "controls/navigator.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richpreview.h"
#include "core/base/rowvalues.h"
#include "core/facade/statuscheck.h"
#include "modules/measurements/statuscheck/status_edit.h"
#include "modules/measurements/statuscheck/status_overview.h"
#include "modules/measurements/statuscheck/status_table.h"
#include "modules/record/ownrecords.h"
#include "modules/record/printedrows.h"

namespace {
QString OnOneLine(QString text)
{
    return text.remove('\r').replace('\n', ' ');
}

void BuildItemsTable(RichWriter writer, const std::vector<StatusItem> &items, bool isDeleted)
{
    if (items.empty())
        return;
    const RichTable table = writer.AddTable(int(items.size()), 3);
    const LaidOutOnce once(table.Table()->document());
    table.SetSpacing(3, 0);
    table.SetBorder(1, Look().grid);
    for (int row = 0; const StatusItem &item : items) {
        for (int column = 0; const QString &text : {(item.isRemark ? "*" : "") + item.name, item.value, OnOneLine(item.comment)})
            table.Cell(row, column++).AddText(text, isDeleted ? rtStrikeOut : item.isRemark ? rtHighLight : rtText);
        ++row;
    }
}

template<class Item> std::vector<Item> Shown(std::vector<Item> items)
{
    for (Item &item : items)
        item.value = FrameData()->GetTerm(item.term).ShownValue(item.value);
    return items;
}

QString TemplateName(CaseBookID caseBook, TermID form)
{
    Recordset forms = Ask(&IStatusCheck::GetTemplates, caseBook);
    return forms.Locate("TermID", form) ? forms.Text("TermName") : QString();
}
}

// A stored layout gives "¤23" back as "#".
StatusMiniParams StatusMiniParams::Split(QString text)
{
    if (!text.contains(u'¤') && text.contains('#'))
        text.replace(text.lastIndexOf('#'), 1, "¤23");
    static const QRegularExpression parts("^[^-]*-([^:]*):([^+]*)\\+([^¤]*)¤(.*)$");
    const QRegularExpressionMatch found = parts.match(text);
    bool isNumber = false;
    const int caseBook = found.captured(4).toInt(&isNumber);
    return {TermID(found.captured(1).toInt()), found.captured(2).trimmed(), found.captured(3).trimmed(), CaseBookID(isNumber ? caseBook : -1)};
}

QString StatusMiniParams::Text() const
{
    return QString("Mini-%1:").arg(form.value) + option + '+' + formName + u'¤' + QString::number(caseBook.value);
}

TZVStatusData::TZVStatusData(QObject *container)
    : RecordModule(container, module, {.name = "Status",
                                       .records = RecordsOf(&IStatusCheck::NewStatusCheck, &IStatusCheck::GetStatusChecks,
                                                            &IStatusCheck::GetStatusCheckVersion, &IStatusCheck::SignStatusCheck,
                                                            &IStatusCheck::SaveStatusCheck),
                                       .icon = "statuscheck", .dataSet = "StatusCheck", .caption = tr("Status check"),
                                       .newHint = tr("New status check"), .overview = tr("Overview"), .overviewHint = tr("Status check overview"),
                                       .overviewMenu = tr("Status check"), .overviewFrame = Make<TfrmStatusOverView>, .editFrame = Make<TfrmStatusEdit1>,
                                       .viewFrame = Make<TfrmStatusView>, .miniFrame = Make<TfrmStatusMini1>, .settingsFrame = Make<TZVStatusSettingsFrame>})
{
    QAction *const table = AddAction("act07StatusTable", "catOverView", tr("Table"), tr("Status check table"), Icon("timeseries"),
                                     [this] { OpenFrame(mcCustom1, vsCustom1); });
    overviewMenu->addAction(table);
    PopupNavigatorMenu->addAction(table);
}

std::vector<StatusCheck> TZVStatusData::Read(const RecordRows &rows) const
{
    std::vector<StatusCheck> checks = FromRows<StatusCheck>(rows);
    if (checks.size() == 1 && !rows.children.isEmpty())
        checks[0].items = Shown(FromRows<StatusItem>(rows.children[0]));
    return checks;
}

std::vector<StatusValue> TZVStatusData::GetValues() const
{
    return Shown(FromRows<StatusValue>(OfPatient(&IStatusCheck::GetPatientItemValues)));
}

// A row for each item; a check without items has one too, or it would be missing on paper.
bool TZVStatusData::PrintStatusChecks(const QString &reportName, const QList<RecordRows> &checks, bool direct)
{
    Recordset heads(checks.isEmpty() ? QList<FieldDef>() : checks.first().Fields());
    Recordset fields(QList<FieldDef>{{"Date", FieldType::DateTime}, {"Template", FieldType::String, 100}, {"Rowcomment", FieldType::Memo},
                                     {"ItemName", FieldType::String, 100}, {"ItemValue", FieldType::String, 250}, {"ItemComment", FieldType::Memo},
                                     {"RemarkItem", FieldType::Boolean}, {"RowID", FieldType::Integer}, {"SortOrder", FieldType::Integer}});
    for (const RecordRows &rows : checks)
        for (const StatusCheck &check : Read(rows))
            for (const StatusItem &item : check.items.empty() ? std::vector<StatusItem>(1) : check.items) {
                heads.AddRow(ValuesOfRow(rows));
                fields.AddRow({QVariant::fromValue(check.dataDate), check.formName, check.comment, item.name, item.value, item.comment, item.isRemark,
                               check.id.value, item.sortOrder});
            }
    TZVReportManager manager(GetParty(), reportName);
    Recordset printed = PrintedRows(manager, fields, heads);
    printed.SetSort("RowID ASC, SortOrder ASC");
    manager.AddMainDataSet(Info().dataSet, printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(reportName == Info().card);
    return manager.Execute();
}

void TZVStatusData::Preview(const StatusCheck &check, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Template:"), check.formName);
    preview.AddTextRow(tr("Comment:"), OnOneLine(check.comment));
    BuildItemsTable(preview.AddTableRow({}), check.items, false);
}

void TZVStatusData::Entry(const StatusCheck &check, IDataRow &entry)
{
    TRichView text;
    text.Writer().AddText(check.formName, check.deleted ? rtStrikeOut : rtTitle);
    if (!check.comment.isEmpty())
        text.Writer().AddText(OnOneLine(check.comment), check.deleted ? rtStrikeOut : rtText);
    entry.AddRichText(tr("Status check"), false, text);
    text.Clear();
    BuildItemsTable(text.Writer(), check.items, check.deleted);
    if (!check.items.empty())
        entry.AddRichText({}, true, text);
}

QWidget *TZVStatusData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    return command.GetFrameKind() == mcCustom1 ? new TfrmStatusTable(parent) : RecordModule::CreateFrame(parent, command, target);
}

QString TZVStatusData::GetCaption(const QString &commandText) const
{
    if (commandText.startsWith("Mini")) {
        const auto mini = StatusMiniParams::Split(commandText);
        const QString name = TemplateName(mini.caseBook, mini.form);
        return !name.isEmpty() ? name : !mini.formName.isEmpty() ? mini.formName : Info().caption;
    }
    const TZVParamList params = commandText.contains(';') ? TZVOpenModuleCommand(commandText).param.params : TZVParamList();
    const CaseBookID caseBook(params.GetValue("JTypeid").toInt());
    const QString name = caseBook ? TemplateName(caseBook, TermID(params.GetValue("Templateid").toInt())) : QString();
    return Info().caption + (name.isEmpty() ? name : " - " + name);
}

void TZVStatusData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1;" + tr("Template"), "2;" + tr("Template only remark")};
}

TMiniModuleParam TZVStatusData::GetMiniModuleParams(int, const TMiniModuleParam &chosen)
{
    TfrmStatusCheck_MiniDia dialog(QApplication::activeWindow());
    if (dialog.ShowModal() != mrOk)
        return {};
    StatusMiniParams mini = dialog.Chosen();
    mini.option = chosen.parameters;
    return {mini.formName, mini.Text()};
}

void TZVStatusData::GetModuleCommands(int, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
    AddModuleMenuCommand(commands, TZVdaModule::tr("New"), mcNew, vsNew);
    AddModuleMenuCommand(commands, tr("Table"), mcCustom1, vsCustom1);
    if (!caseBook)
        return;
    for (Recordset forms = Ask(&IStatusCheck::GetTemplates, caseBook); !forms.Eof(); forms.Next()) {
        TZVParamList &params = commands.GetItem(AddModuleMenuCommand(commands, forms.Text("TermName"), mcNew, vsNew)).command.param.params;
        params.SetValue("TermName", forms.Text("TermName"));
        params.SetValue("Templateid", forms.Text("TermID"));
        params.SetValue("JTypeid", QString::number(caseBook.value));
    }
}

void TZVStatusData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngCasebook, GetModuleID(), newAction, -1, overviewAction, Info().caption);
}

#include "moc_status_data.cpp"
