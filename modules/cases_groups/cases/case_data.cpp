#include "modules/cases_groups/cases/case_data.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/navigator.h"
#include "controls/sethead.h"
#include "controls/style.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "framework/modulemenus.h"
#include "modules/cases_groups/cases/case_edit.h"
#include "modules/cases_groups/cases/case_mywork.h"
#include "modules/cases_groups/cases/case_overview.h"
#include "modules/cases_groups/cases/case_settings.h"
#include "modules/cases_groups/cases/case_view.h"
#include "modules/record/previews.h"
#include "shell/printing/reportmanager.h"

namespace {
bool IsOfTemplate(const Recordset &steps)
{
    return steps.HasField(u"OccasionTemplateID");
}

const char *DateField(bool isActivity)
{
    return isActivity ? "DateOfActivity" : "DateOfOccasion";
}

CaseStep ReadStep(const Recordset &row, bool isActivity)
{
    CaseStep step{.name = row.Text("Name"), .command = isActivity ? row.Text("Module") : QString(), .sortOrder = row.Int("SortOrder")};
    if (IsOfTemplate(row)) {
        step.comment = row.Text("Description");
        return step;
    }
    step.comment = row.Text("Comment");
    step.status = row.Int("Status");
    step.deviation = row.Bool("Deviation");
    step.date = row.Date(DateField(isActivity));
    return step;
}

void AppendStep(Recordset &rows, const CaseStep &step, int place, bool isActivity)
{
    rows.Append();
    rows.Set("SortOrder", place);
    rows.Set("Name", step.name);
    if (isActivity)
        rows.Set("Module", step.command);
    if (IsOfTemplate(rows))
        return rows.Set("Description", step.comment);
    rows.Set("Comment", step.comment);
    rows.Set("Status", step.status);
    rows.Set("Deviation", step.deviation);
    rows.Set(DateField(isActivity), step.date);
}

QString ProviderNames(Recordset providers, const QString &caseId)
{
    QStringList names;
    for (providers.First(); !providers.Eof(); providers.Next())
        if (providers.Text("CaseId") == caseId)
            names << FrameData()->GetUser(providers.Get<UserDataID>("UserDataID")).name;
    return names.join(", ");
}
}

QHash<QString, Occasions> ReadPlans(const Recordset &occasions, const Recordset &activities)
{
    QHash<QString, Occasions> plans;
    const auto planOf = [&](const Recordset &row) -> Occasions & { return plans[IsOfTemplate(row) ? QString() : row.Text("CaseId")]; };
    Recordset row = occasions;
    for (row.SetSort("SortOrder"); !row.Eof(); row.Next())
        planOf(row).push_back({ReadStep(row, false)});
    row = activities;
    for (row.SetSort("SortOrder"); !row.Eof(); row.Next()) {
        Occasions &plan = planOf(row);
        if (const auto occasion = std::ranges::find(plan, row.Int("SortOrderOcc"), &TOccasion::sortOrder); occasion != plan.end())
            occasion->activities.push_back(ReadStep(row, true));
    }
    return plans;
}

void WritePlan(const Occasions &plan, Recordset &occasions, Recordset &activities)
{
    DeleteAllRecords(occasions);
    DeleteAllRecords(activities);
    for (int place = 0; place < std::ssize(plan); ++place) {
        AppendStep(occasions, plan[place], place, false);
        for (int inner = 0; const TActivity &activity : plan[place].activities) {
            AppendStep(activities, activity, inner++, true);
            activities.Set("SortOrderOcc", place);
        }
    }
    occasions.Post();
    activities.Post();
}

CaseItem CaseItem::Of(const TZVModuleParamCommand &command)
{
    const auto number = [&](const char *name, int standard) {
        const QString text = command.params.GetValue(name).trimmed();
        return text.isEmpty() ? standard : VarToInt(text);
    };
    return {command.params.GetValue("IPGUID").trimmed(), number("CaseType", cikCase), number("SortOrder", -1), number("SortOrderOcc", -1)};
}

QString CaseItem::ViewCommand() const
{
    TZVParamList params;
    params.Add("IPGUID", caseId);
    params.Add("CaseType", QString::number(kind));
    params.Add("SortOrder", QString::number(sortOrder));
    if (kind == cikActivity)
        params.Add("SortOrderOcc", QString::number(sortOrderOcc));
    return OpenFrameText(miCasePlan, mcView, vsView, DataRowID(-1), params.GetText());
}

bool CaseItem::Locate(CaseRows &rows) const
{
    switch (kind) {
    case cikCase: return !rows[cpCase].IsEmpty();
    case cikOccasion: return rows[cpOccasions].Locate("SortOrder", sortOrder);
    case cikActivity: return rows[cpActivities].Locate("SortOrderOcc;SortOrder", QVariantList{sortOrderOcc, sortOrder});
    default: return false;
    }
}

TZVCaseData::TZVCaseData(QObject *container) : TZVdaModule(container, module)
{
    const QString caption = tr("Case");
    SetCaption(caption);
    SetImage(Icon("case"));
    const auto overview = [this] { OpenFrame(mcOverView); };
    act0FNewCase = AddAction("act0FNewCase", "catNew", caption, caption, Icon("case", "newoverlay"), [this] { OpenFrame(mcNew, vsNew); });
    act0FViewCase = AddAction("act0FViewCase", "catOverView", caption, caption, Icon("case"), overview);
    act0BViewCaseOverview = AddAction("act0BViewCaseOverview", "catOverView", caption, {}, Icon("case"), overview);
    act4CSendTo_Case = AddAction("act4CSendTo_Case", {}, tr("New Case"), {}, Icon("case"), [this] { OpenNewCase(SentLinks()); });
    MainMenu->mnuCreate->addAction(act0FNewCase);
    MainMenu->mnuVisa->addAction(act0FViewCase);
}

QString TZVCaseData::StatusText(int status)
{
    return status == caseActive ? tr("Active") : status == casePending ? tr("Pending") : status == caseEnded ? tr("Ended")
           : status == caseDeviation ? tr("Deviation") : QString();
}

int TZVCaseData::StatusImage(int status)
{
    return status == caseEnded ? 0 : status == casePending ? 1 : -1;
}

int TZVCaseData::DeviationImage(const CaseStep &step)
{
    return step.deviation || step.status == caseDeviation ? 2 : -1;
}

void TZVCaseData::OpenNewCase(const QString &parameters)
{
    OpenFrame(mcEdit, vsNew, DataRowID(-1), parameters);
}

Recordset TZVCaseData::FillCasePreview(TfrmPreViewRich &preview, const CaseItem &item, int version) const
{
    const WaitCursor wait;
    CaseRows rows = version < 0 ? Ask(&ICasePlan::GetCase, item.caseId) : Ask(&ICasePlan::GetCaseVersion, item.caseId, version);
    const Recordset head = rows[cpCase];
    if (head.IsEmpty())
        return preview.ClearPreview(), head;
    preview.BeginUpdate();
    preview.Deleted = head.Bool("Deleted");
    SetHead(*preview.Head, Icon("case"), {tr("Case"), ShownText(head.Value("Created")), FrameData()->GetUser(head.Get<UserDataID>("CreatedBy")).initial});
    const auto add = [&](const QString &label, const QString &text) {
        if (!text.isEmpty())
            preview.AddTextRow(label, text);
    };
    if (item.kind == cikCase) {
        add(tr("Case type"), FrameData()->GetTerm(head.Get<TermID>("Type")).termName);
        add(tr("Case"), head.Text("Name"));
        add(tr("Care providers"), ProviderNames(rows[cpCareProviders], head.Text("CaseId")));
        add(tr("Status"), StatusText(head.Int("Status")));
        add(tr("Comment"), head.Text("Comment"));
    } else if (item.Locate(rows)) {
        const bool isActivity = item.kind == cikActivity;
        const CaseStep step = ReadStep(rows[item.kind], isActivity);
        add(isActivity ? tr("Activity") : tr("Occasion"), step.name);
        add(tr("Status"), StatusText(step.status));
        add(isActivity ? tr("Activity date") : tr("Occasion date"), DateToDisplayString(false, step.date));
        add(tr("Comment"), step.comment);
    }
    if (GetParty()->GetContainerKind() == ckMyWork)
        AddPersonLine(preview, head.Get<PatientID>("PatientID"), true);
    AddAttachmentLinks(preview, ImageModule2().Common_Images16.Get(1), rows[cpLinks], GetParty()->GetModules(), true, head);
    preview.EndUpdate();
    return head;
}

bool TZVCaseData::PrintCases(const QString &reportName, const Recordset &cases, bool direct) const
{
    const bool isCard = reportName == "Case_Card1", hasPatients = reportName == "Case_List1";
    Recordset printed(QList<FieldDef>{{"CaseName", FieldType::String, 50}}), row = cases;
    QStringList copied{"StartDate", "EndDate", "Status", "Comment"};
    if (isCard)
        copied << "Version" << "Deleted";
    if (hasPatients)
        copied << "CodeNumber" << "PatientName" << "BirthDate" << "Careliable";
    CopyFieldDefs(printed, row, copied);
    if (isCard)
        printed.AddField({"LastVersion", FieldType::Integer});
    for (row.First(); !row.Eof(); row.Next()) {
        printed.Append();
        printed.Set("CaseName", row.Text("Name"));
        if (isCard)     // on paper a former version would pass for what holds now
            printed.Set("LastVersion", Ask(&ICasePlan::GetCase, row.Text("CaseId"))[cpCase].Int("Version"));
        CopyFieldValues(printed, row, copied);
        if (hasPatients)
            printed.Set("CodeNumber", FormatCodeNumber(row.Text("CodeNumber"), row.Text("CodeNumberType"), row.Date("BirthDate")));
    }
    printed.First();
    row.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("Case", printed);
    if (isCard) {
        manager.SetPatientID(row.Get<PatientID>("PatientID"));
        manager.SetDirectPrint(direct);
        manager.SetKeepLastReport(true);
    }
    return manager.Execute();
}

bool TZVCaseData::PrintCard(const QString &caseId, bool direct) const
{
    return PrintCases("Case_Card1", Ask(&ICasePlan::GetCase, caseId)[cpCase], direct);
}

void TZVCaseData::PrintUnitCases() const
{
    PrintCases("Case_List1", Ask(&ICasePlan::GetUnitCases, FrameData()->unitID, 0));
}

// A printout from a casebook is about its patient alone, and holds what the list there shows.
void TZVCaseData::PrintPatientCases() const
{
    const CaseRows rows = AskOfPatient(*GetParty(), &ICasePlan::GetPatientCases);
    const TZVPatient &patient = GetParty()->GetPatient();
    const QStringList ofCase{"Name", "StartDate", "EndDate", "Status", "Comment"};
    Recordset listed(QList<FieldDef>{{"CodeNumber", FieldType::String, 50}, {"CodeNumberType", FieldType::String, 50}, {"BirthDate", FieldType::DateTime},
                                     {"PatientName", FieldType::String, 250}, {"Careliable", FieldType::Memo}});
    CopyFieldDefs(listed, rows[cpCase], ofCase);
    for (Recordset one = rows[cpCase]; !one.Eof(); one.Next()) {
        listed.Append();
        CopyFieldValues(listed, one, ofCase);
        listed.Set("CodeNumber", patient.codeNumber);
        listed.Set("CodeNumberType", patient.codeNumberType);
        listed.Set("BirthDate", patient.birthDate);
        listed.Set("PatientName", patient.name);
        listed.Set("Careliable", ProviderNames(rows[cpCareProviders], one.Text("CaseId")));
    }
    listed.Post();
    PrintCases("Case_List1", listed);
}

void TZVCaseData::DeleteCase(const QString &caseId, int version, ModuleListener &from)
{
    CaseRows rows = Ask(&ICasePlan::GetCaseVersion, caseId, version);
    rows[cpCase].Set("Deleted", true);
    rows[cpCase].Post();
    Ask(&ICasePlan::SaveCase, rows);
    from.PostDataRowDeleted({});
}

QWidget *TZVCaseData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmCaseMini(parent);
    case mcSettings: return new TZVCaseSettingsFrame(parent);
    case mcOverView:
        if (GetParty()->GetContainerKind() == ckMyWork)
            return new TfrmCaseMyWorkOverView(parent);
        return GetParty()->GetContainerKind() == ckCaseBook ? new TfrmCaseOverView(parent) : nullptr;
    case mcNew: case mcEdit: return new TfrmCaseEdit(parent);
    case mcView: return new TfrmCaseView(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        FillCasePreview(*preview, CaseItem::Of(command.param));
        return preview.release();
    }
    default: return nullptr;
    }
}

ModuleMenu *TZVCaseData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook)
        for (QAction *const action : {act0FNewCase, act0FViewCase})
            MoveMenuItemToCategory(action, mcaPatAdm);
    return MainMenu;
}

void TZVCaseData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngAdministration, GetModuleID(), act0FNewCase, -1, act0BViewCaseOverview);
    else
        navigator.AddModuleItem(ngPatient, GetModuleID(), act0FNewCase, -1, act0FViewCase, tr("Case"));
}

#include "moc_case_data.cpp"
