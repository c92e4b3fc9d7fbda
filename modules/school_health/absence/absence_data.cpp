#include "modules/school_health/absence/absence_data.h"
#include "controls/navigator.h"
#include "framework/modulemenus.h"
#include "modules/school_health/absence/absence_edit.h"
#include "modules/school_health/absence/absence_overview.h"
#include "modules/school_health/absence/absence_pupil.h"
#include "shell/printing/reportmanager.h"

using namespace school;

TZVAbsenceData::TZVAbsenceData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Absence"));
    SetImage(Icon("absence"));
    act0FNewAbsence = AddAction("act0FNewAbsence", "catNew", tr("Absence"), tr("New absence"), Icon("absence", "newoverlay"),
                                [this] { OpenFrame(mcNew, vsNew); });
    act0FViewAbsence = AddAction("act0FViewAbsence", "catOverView", tr("Absence"), tr("Absence overview"), Icon("absence"), [this] { OpenFrame(mcOverView); });
    MainMenu->mnuCreate->addAction(act0FNewAbsence);
    MainMenu->mnuVisa->addAction(act0FViewAbsence);
}

ModuleMenu *TZVAbsenceData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook)
        for (QAction *const action : {act0FNewAbsence, act0FViewAbsence})
            MoveMenuItemToCategory(action, mcaPatAdm);
    return MainMenu;
}

void TZVAbsenceData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(GetParty()->GetContainerKind() == ckMyWork ? ngAdministration : ngPatient, GetModuleID(), act0FNewAbsence, -1, act0FViewAbsence);
}

void TZVAbsenceData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    info.visible = containerKind != ckMyWork;
    if (info.visible)
        info.options = {"MMYear;" + tr(" by schoolyear"), "MMAll;" + tr(" All")};
}

void TZVAbsenceData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
    if (containerKind == ckMyWork)
        AddModuleMenuCommand(commands, tr("New"), mcNew);
}

QWidget *TZVAbsenceData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const bool ofUnit = GetParty()->GetContainerKind() == ckMyWork;
    switch (command.GetFrameKind()) {
    case mcMini:
        if (!ofUnit && command.param.GetText() == "MMYear")
            return new TfrmAbsenceMiniYear(parent);
        return !ofUnit && command.param.GetText() == "MMAll" ? new TfrmAbsenceMini(parent) : nullptr;
    case mcOverView: return ofUnit ? static_cast<QWidget *>(new TfrmPupilAbsenceOverView(parent)) : new TfrmPupilAbsencePatientOverView(parent);
    case mcNew: case mcEdit: return new TfrmPupilAbsenceEdit(parent);
    case mcView: return new TfrmAbsenceView(parent);
    default: return nullptr;
    }
}

Recordset TZVAbsenceData::FillPreview(TfrmPreViewRich &preview, int absence, const QString &yearLabel)
{
    const WaitCursor wait;
    const Recordset row = Ask(&IAbsence::GetAbsence, absence);
    if (row.IsEmpty())
        return preview.ClearPreview(), row;
    preview.BeginUpdate();
    SetHead(preview, "absence", tr("Absence"));
    preview.Head->GetColumn(1)->SetCaption(row.Text("Name"));      // in "My work" nothing else says whose it is
    preview.Head->GetColumn(2)->SetCaption(CodeNumberText(row));
    preview.AddTextRow(tr("From-To:"), PeriodText(row));
    preview.AddTextRow(tr("Cause:"), row.Text("CauseText"));
    preview.AddTextRow(tr("Reported by:"), row.Text("ReportedByText"));
    preview.AddTextRow(yearLabel, row.Text("SchoolYear"));
    preview.AddTextRow(tr("Class/School"), row.Text("Class") + ' ' + row.Text("School"));
    preview.AddTextRow(tr("Comment"), row.Text("Comment"));
    preview.EndUpdate();
    return row;
}

void TZVAbsenceData::DeleteAbsence(int absence, int version)
{
    Ask(&IAbsence::DeleteAbsence, WithRowDeleted(Ask(&IAbsence::GetAbsence, absence), version));
}

bool TZVAbsenceData::PrintSchoolAbsence(const QString &reportName, const QList<Recordset> &absences, bool direct, DateTime day) const
{
    return Print(reportName, absences, true, direct, day);
}

bool TZVAbsenceData::PrintPupilAbsence(const QString &reportName, const Recordset &absences) const
{
    return Print(reportName, {absences}, false, false);
}

bool TZVAbsenceData::Print(const QString &reportName, const QList<Recordset> &absences, bool withPupil, bool direct, DateTime day) const
{
    using enum FieldType;
    QList<FieldDef> fields;
    if (withPupil)
        fields = {{"PatientName", String, 50}, {"PatientId", String, 20}};
    Recordset printed = PrintDataSet(fields + QList<FieldDef>{
        {"CauseText", String, 100}, {"SchoolYearName", String, 50}, {"SchoolName", String, 50}, {"ClassName", String, 50}, {"ReportedByText", String, 100},
        {"StartDate", DateTime}, {"EndDate", DateTime}, {"Hours", Integer}, {"Comment", Memo}});
    TZVReportManager manager(GetParty(), reportName);
    const bool isCard = reportName.contains("_Card");
    for (Recordset row : absences)
        for (row.First(); !row.Eof(); row.Next()) {
            printed.Append();
            printed.Set("DataDate", day);
            if (withPupil) {
                printed.Set("PatientName", row.Text("Name"));
                printed.Set("PatientId", CodeNumberText(row));
            }
            CopyFields(printed, row, {{"CauseText", "CauseText"}, {"SchoolYearName", "SchoolYear"}, {"SchoolName", "School"}, {"ClassName", "Class"},
                                      {"ReportedByText", "ReportedByText"}, {"StartDate", "StartDate"}, {"EndDate", "EndDate"},
                                      {"Hours", "Hours"}, {"Comment", "Comment"}});
            printed.Post();
            if (isCard && GetParty()->GetContainerKind() == ckMyWork)
                manager.SetPatientID(row.Get<PatientID>("PatientID"));
        }
    printed.First();
    manager.AddMainDataSet("Absence", printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(isCard);
    return manager.Execute();
}

#include "moc_absence_data.cpp"
