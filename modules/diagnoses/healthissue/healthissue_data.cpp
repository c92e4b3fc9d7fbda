#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "controls/lists/rowmodel.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/facade/healthissue.h"
#include "core/session/codenumber.h"
#include "framework/modulemenus.h"
#include "modules/diagnoses/healthissue/healthissue_edit.h"
#include "modules/diagnoses/healthissue/healthissue_overview.h"
#include "modules/diagnoses/healthissue/healthissue_tracking.h"

TZVHealthIssuesData::TZVHealthIssuesData(QObject *container)
    : RecordModule(container, module, {.name = "HealthIssues", .classID = "{5A37C0A4-FE1C-4EE1-AA9F-D103BD92A25C}", .icon = "healthissue",
                                       .caption = tr("Health issue"), .newHint = tr("New health issue"), .overview = tr("Health issue"),
                                       .overviewHint = tr("Health issue"),
                                       .overviewFrame = Make<TfrmHealthIssuesOverView>, .editFrame = Make<TfrmHealthIssuesEdit>,
                                       .viewFrame = Make<TfrmHealthIssuesView>,
                                       .miniFrame = Make<TfrmHealthIssuesMini>}),
      trackingAction_(AddAction("act0BViewHealthIssueTracking", "catOverView", tr("Health issue"), {}, Icon("healthissue"), [this] { OpenFrame(mcOverView); }))
{
    OfferBarButton();
}

// "My work" has no patient for whom one could be written.
QWidget *TZVHealthIssuesData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const bool isMyWork = GetParty() && GetParty()->GetContainerKind() == ckMyWork;
    if (isMyWork && command.GetFrameKind() == mcOverView)
        return new TfrmHealthIssueTrackingOverView(parent);
    return isMyWork && (command.GetFrameKind() == mcNew || command.GetFrameKind() == mcEdit) ? nullptr : RecordModule::CreateFrame(parent, command, target);
}

QList<QAction *> TZVHealthIssuesData::GetActionManager(int containerKind)
{
    return containerKind == ckMyWork ? QList<QAction *>{trackingAction_} : containerKind == ckCaseBook ? QList<QAction *>{newAction, overviewAction} : QList<QAction *>();
}

ModuleMenu *TZVHealthIssuesData::GetMainMenu(int containerKind)
{
    if (containerKind == ckMyWork) {
        MainMenu->mnuCreate->removeAction(newAction);
        MainMenu->mnuVisa->removeAction(overviewAction);
        MainMenu->mnuVisa->addAction(trackingAction_);
        MoveMenuItemToCategory(trackingAction_, mcaTracking);
    }
    return MainMenu;
}

void TZVHealthIssuesData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngTracking, GetModuleID(), nullptr, -1, trackingAction_);
    else
        RecordModule::AddNavigatorNode(navigator);
}

void TZVHealthIssuesData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
    if (containerKind != ckMyWork)
        AddModuleMenuCommand(commands, tr("New"), mcNew, vsNew);
}

bool TZVHealthIssuesData::HasCurrentRecords()
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        return false;
    return std::ranges::any_of(FromRows<HealthIssue>(OfPatient(&IHealthIssue::GetPatientHealthIssues)), &HealthIssue::IsCurrent);
}

void TZVHealthIssuesData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate)
{
    Ask(&IHealthIssue::DiscontinueHealthIssue, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment, endDate);
}

std::vector<HealthIssue> TZVHealthIssuesData::Read(const RecordRows &rows) const
{
    if (rows.IsEmpty())
        return {};
    QHash<int, QString> names;
    for (Recordset registers = Ask(&IAdminHealthIssues::GetRegisters, GetParty()->GetCaseBookID()); !registers.Eof(); registers.Next())
        names[registers.Int("HealthIssuesListID")] = registers.Text("Name");
    std::vector<HealthIssue> issues = FromRows<HealthIssue>(rows);
    for (HealthIssue &issue : issues)
        issue.registerName = names.value(issue.listID);
    return issues;
}

void TZVHealthIssuesData::Preview(const HealthIssue &issue, TfrmDataRowPreViewRich &preview)
{
    AddUnlessEmpty(preview, tr("Register"), issue.registerName);
    preview.AddTextRow(tr("Name"), issue.name);
    preview.AddTextRow(tr("Debut"), issue.startDate);
    preview.AddTextRow(tr("Ended"), issue.endDate);
    preview.AddTextRow(tr("Tracking"), issue.isPublic ? tr("Public") : tr("Not on tracking"));
    preview.AddTextRow(tr("Comment"), issue.comment);
    if (issue.IsDiscontinued())
        preview.AddTextRow(tr("Discontinued"), DiscontinuedText(issue));
}

void TZVHealthIssuesData::Entry(const HealthIssue &issue, IDataRow &entry)
{
    QString text = issue.name;
    if (!issue.startDate.isEmpty())
        text += ' ' + tr("Debut") + ' ' + issue.startDate;
    if (!issue.endDate.isEmpty())
        text += ' ' + tr("Ended") + ' ' + issue.endDate;
    entry.AddText(tr("Health issue"), false, text);
    for (const QString &more : {issue.issueTypeText, issue.comment})
        if (!more.isEmpty())
            entry.AddText({}, true, more);
    if (issue.IsDiscontinued())
        entry.AddText(tr("Discontinued"), true, DiscontinuedText(issue));
}

Recordset TZVHealthIssuesData::PrintFields(const RecordRows &records) const
{
    using H = HealthIssue;
    using T = TrackedHealthIssue;
    if (records.HasField(u"PatientName"))               // of a unit; there the issue itself stands for its type
        return PrintTable<T>(FromRows<T>(records), {
            {"Codenumber", FieldType::String, 50, [](const T &t) { return t.PersonID(); }},
            {"Name", FieldType::String, 50, [](const T &t) { return t.patientName; }},
            {"Register", FieldType::String, 50, [](const T &t) { return t.registerName; }},
            {"Issue type", FieldType::String, 50, [](const T &t) { return t.name; }},
            {"Debut", FieldType::String, 50, [](const T &t) { return t.startDate; }},
            {"Comment", FieldType::Memo, 300, [](const T &t) { return t.comment; }}});
    return PrintTable<H>(Read(records), {
        {"Name", FieldType::String, 50, [](const H &h) { return h.name; }},
        {"Register", FieldType::String, 50, [](const H &h) { return h.registerName; }},
        {"Issue type", FieldType::String, 50, [](const H &h) { return h.issueTypeText; }},
        {"Debut", FieldType::String, 50, [](const H &h) { return h.startDate; }},
        {"Ended", FieldType::String, 50, [](const H &h) { return h.endDate; }},
        {"Tracking", FieldType::String, 50, [](const H &h) { return h.isPublic ? tr("Common") : tr("Not on tracking"); }},
        {"Comment", FieldType::Memo, 300, [](const H &h) { return h.comment; }},
        {"Discontinued", FieldType::String, 50, [](const H &h) { return ShownText(h.canceledDate.ToQDate()); }},
        {"Sort", FieldType::Integer, 0, [](const H &h) { return h.IsCurrent() ? 1 : 2; }}});
}

// What goes on stands first.
std::unique_ptr<QWidget> TZVHealthIssuesData::PrintOptions(Recordset &printed)
{
    if (printed.HasField(u"Sort"))
        printed.SetSort("Sort");
    return nullptr;
}

QString TrackedHealthIssue::PersonID() const
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate);
}

#include "moc_healthissue_data.cpp"
