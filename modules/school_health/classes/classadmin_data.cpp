#include "modules/school_health/classes/classadmin_data.h"
#include "controls/imagelists.h"
#include "controls/navigator.h"
#include "core/base/clinicforms.h"
#include "modules/school_health/classes/classadmin_edit.h"
#include "modules/school_health/classes/classadmin_minis.h"
#include "modules/school_health/classes/classadmin_overview.h"
#include "modules/school_health/classes/classnotes.h"
#include "modules/school_health/classes/pupil_overview.h"
#include "modules/school_health/classes/pupilpage.h"
#include "shell/patients/patientpreview.h"
#include "shell/printing/reportmanager.h"

using namespace school;

namespace {
QString WithNote(const QString &name, const QString &note) { return note.isEmpty() ? name : name + " (" + note + ')'; }
}

ClassNoteParams ClassNoteParams::Of(const TZVParamList &params)
{
    const auto number = [&](int index) { return params.GetItemValue(index).toInt(); };
    return {AddressID(number(0)), SchoolYearID(number(1)), SchoolClassID(number(2)), params.GetItemValue(3), number(4)};
}

QString ClassNoteParams::Text() const
{
    TZVParamList params;
    for (const int id : {school.value, year.value, schoolClass.value})
        params.AddRaw(QString::number(id));
    params.AddRaw(note);
    params.AddRaw(note.isEmpty() ? QString() : QString::number(version));
    return params.GetText();
}

TZVClassAdminData::TZVClassAdminData(QObject *container) : TZVdaModule(container, module), MainMenu1(new ModuleMenu(this))
{
    SetCaption(tr("Class administration"));
    SetImage(Icon("school"));
    act0BNewClassAdmin = AddAction("act0BNewClassAdmin", "catNew", tr("Class Administration"), tr("Class Administration"), Icon("school", "newoverlay"),
                                   [this] { OpenFrame(mcNew, vsNew); });
    act0BViewClassAdmin = AddAction("act0BViewClassAdmin", "catOverView", tr("School classes"), tr("School classes"), Icon("school"),
                                    [this] { OpenFrame(mcOverView); });
    act0BNewClassNote = AddAction("act0BNewClassNote", "catNew", tr("Class Note"), {}, Icon("note", "newoverlay"), [this] { OpenFrame(mcCustom1, vsNew); });
    act0BViewAttendance = AddAction("act0BViewAttendance", "catOverView", tr("School attendance"), {}, Icon("school"), [this] { OpenFrame(mcOverView); });
    MainMenu->mnuCreate->addActions({act0BNewClassAdmin, act0BNewClassNote});
    MainMenu->mnuVisa->addAction(act0BViewClassAdmin);
    MainMenu1->mnuVisa->addAction(act0BViewAttendance);
}

QList<QAction *> TZVClassAdminData::GetActionManager(int containerKind)
{
    if (containerKind == ckMyWork)
        return {act0BNewClassAdmin, act0BViewClassAdmin, act0BNewClassNote};
    return {act0BViewAttendance};
}

ModuleMenu *TZVClassAdminData::GetMainMenu(int containerKind)
{
    return containerKind == ckMyWork ? MainMenu : MainMenu1;
}

void TZVClassAdminData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngAdministration, GetModuleID(), act0BNewClassAdmin, 0, act0BViewClassAdmin);
    else
        navigator.AddModuleItem(ngPatient, GetModuleID(), nullptr, -1, act0BViewClassAdmin, tr("School attendance"));
}

void TZVClassAdminData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    const bool ofUnit = containerKind == ckMyWork;
    info.caption = ofUnit ? tr("Class Admin: School activities") : tr("Class Admin: School attendance");
    info.options = ofUnit ? QStringList("MMActivity") : QStringList{"MMCurrent;" + tr("Current attendance"), "MMAll;" + tr("All attendances")};
}

QSize TZVClassAdminData::GetMiniSize(const QString &parameters) const
{
    return {parameters.contains("MMActivity") ? 780 : 401, 100};
}

void TZVClassAdminData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
    if (containerKind == ckMyWork)
        AddModuleMenuCommand(commands, tr("New"), mcNew);
}

QWidget *TZVClassAdminData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const bool ofUnit = GetParty()->GetContainerKind() == ckMyWork;
    switch (command.GetFrameKind()) {
    case mcMini: {
        const QString key = command.param.GetText();
        if (ofUnit)
            return key == "MMActivity" ? new TfrmClassAdminMiniActivity(parent) : nullptr;
        if (key == "MMCurrent")
            return new TfrmClassAdminMiniCurrAtt(parent);
        return key == "MMAll" ? new TfrmClassAdminMiniAtt(parent) : nullptr;
    }
    case mcOverView: return ofUnit ? static_cast<QWidget *>(new TfrmClassAdminOverView(parent)) : new TfrmPupilOverview(parent);
    case mcNew: case mcEdit: return new TfrmClassAdminEdit(parent);
    case mcView: return new TfrmClassAdminView(parent);
    case mcCustom1: return new TfrmEditNotes(parent);
    case mcGetPatient: return new TfrmClassAdminPlugIn(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        PreviewPupil(*preview, command.param.GetDataRowID().value);
        return preview.release();
    }
    default: return nullptr;
    }
}

Recordset TZVClassAdminData::PreviewPupil(TfrmPreViewRich &preview, int attendance)
{
    const WaitCursor wait;
    const Recordset row = Ask(&IClassAdmin::GetPupilAttendance, attendance);
    if (row.IsEmpty())
        return preview.ClearPreview(), row;
    const auto pupil = row.Get<PatientID>("PatientID");
    QStringList mentors;
    for (Recordset mentor = Ask(&IClassAdmin::GetPupilMentors, pupil); !mentor.Eof(); mentor.Next())
        if (mentor.Date("StartDate") == row.Date("StartDate") && mentor.Date("EndDate") == row.Date("EndDate"))
            mentors << mentor.Text("Name");
    const QString number = FrameData()->LoadPerson(pupil).GetCodeNumberText();

    preview.BeginUpdate();
    SetHead(preview, "school", tr("Pupil"));
    preview.AddTextRow(tr("Mentor"), mentors.join(','));
    preview.AddTextRow(tr("Patient ID:"), number);
    preview.AddTextRow(tr("Name:"), row.Text("PatientName"));
    if (const int image = SexImage(row.Text("Sex")); image >= 0)
        preview.AddGraphicRow(tr("Gender:"), CopyImageToPicture(ImageModule2().Common_Images16, image));
    else
        preview.AddTextRow(tr("Gender:"), {});
    preview.AddTextRow(tr("Birthdate:"), DayText(row.Date("BirthDate")));
    preview.AddTextRow(tr("Period:"), PeriodText(row, "  "));
    preview.AddTextRow(tr("School:"), row.Text("SchoolName"));
    preview.AddTextRow(tr("School year:"), row.Text("SchoolYearName"));
    preview.AddTextRow(tr("Class:"), row.Text("ClassName"));
    AddPatientPhoto(preview, pupil, 9);
    preview.EndUpdate();
    return row;
}

Recordset TZVClassAdminData::PreviewContactPerson(TfrmPreViewRich &preview, int person, SchoolClassID schoolClass)
{
    const WaitCursor wait;
    const Recordset row = Ask(&IClassAdmin::GetContactPerson, schoolClass, person);
    preview.BeginUpdate();
    SetHead(preview, "school", tr("Contact person"));
    preview.AddTextRow(tr("Name:"), WithNote(row.Text("Name"), row.Text("Title")));
    preview.AddTextRow(tr("Description:"), row.Text("Description"));
    preview.AddTextRow(tr("Comment:"), row.Text("Comment"));
    preview.EndUpdate();
    return row;
}

Recordset TZVClassAdminData::PreviewClassNote(TfrmPreViewRich &preview, const QString &note, int version)
{
    const WaitCursor wait;
    const Recordset row = Ask(&IClassAdmin::GetClassNote, note, version);
    preview.BeginUpdate();
    SetHead(preview, "school", tr("Class note"));
    preview.AddTextRow(tr("Header:"), row.Text("Title"));
    preview.AddTextRow(tr("Note:"), row.Text("Note"));
    preview.EndUpdate();
    return row;
}

Recordset TZVClassAdminData::PreviewSchoolAttendance(TfrmPreViewRich &preview, int attendance)
{
    const WaitCursor wait;
    QList<std::pair<QString, QString>> lines;
    const Recordset row = Ask(&IClassAdmin::GetPupilAttendance, attendance);
    if (attendance <= 0) {
        lines.append({{}, tr("This schoolattendance is imported from another system and can not be displayed in the preview")});
    } else if (!row.IsEmpty()) {
        const Recordset summary = Ask(&IClassAdmin::GetSchoolAttendanceSummary, attendance);
        lines.append({tr("Period:"), PeriodText(summary, "  ")});
        lines.append({tr("Class/School:"), summary.Text("Class") + ' ' + summary.Text("School")});
        const QString district = summary.Text("District"), city = row.Text("City").isEmpty() ? QString() : row.Text("ZipCode") + ' ' + row.Text("City");
        for (const QString &place : district.isEmpty() ? QStringList{row.Text("Address1"), city} : QStringList{district})
            if (!place.isEmpty())
                lines.append({{}, place});

        QString label = tr("Contact persons:");
        for (Recordset person = Ask(&IClassAdmin::GetClassMembers, row.Get<SchoolClassID>("ClassID")); !person.Eof(); person.Next())
            lines.append({std::exchange(label, {}), WithNote(person.Text("Name"), person.Text("Description"))});
        label = tr("Mentors:");
        for (Recordset mentor = Ask(&IClassAdmin::GetPupilMentors, row.Get<PatientID>("PatientID")); !mentor.Eof(); mentor.Next())
            if (Overlaps(mentor, row))
                lines.append({std::exchange(label, {}), mentor.Text("Name") + "  (" + PeriodText(mentor) + ')'});
    }
    preview.BeginUpdate();
    SetHead(preview, "school", tr("School attendance"));
    for (const auto &[label, text] : lines)
        preview.AddTextRow(label, text);
    preview.EndUpdate();
    return row;
}

void TZVClassAdminData::PrintClassList(const QString &reportName, DateTime day, SchoolClassID schoolClass, SchoolYearID year, AddressID school,
                                       const GenderChoice *gender) const
{
    using enum FieldType;
    Recordset printed = PrintDataSet({{"PatientName", String, 50}, {"PatientId", String, 50}, {"Sex", String, 1}, {"SchoolYearName", String, 50},
                                      {"SchoolName", String, 50}, {"ClassName", String, 50}, {"StartDate", DateTime}, {"EndDate", DateTime},
                                      {"Grade", String, 3},
                                      {"Selection", String, 50}});
    const auto add = [&](const Recordset &pupil, const char *pupilName, const Recordset &where, const char *schoolName) {
        const ClinicForms forms;
        printed.Append();
        CopyFields(printed, pupil, {{"PatientName", pupilName}, {"Sex", "Sex"}, {"StartDate", "StartDate"}, {"EndDate", "EndDate"}, {"Grade", "Grade"}});
        printed.Set("PatientId", CodeNumberText(pupil));
        CopyFields(printed, where, {{"SchoolYearName", "SchoolYearName"}, {"ClassName", "Name"}, {"SchoolName", schoolName}});
        printed.Set("Selection", gender ? QString(DayText(day) + "  " + gender->Text()).trimmed() : QString());
        printed.Post();
    };
    if (reportName == "ClassAdmin_List1") {
        const WaitCursor wait;
        for (Recordset one = Ask(&IClassAdmin::GetSchoolClasses, year, school, false); !one.Eof(); one.Next())
            if (const auto id = one.Get<SchoolClassID>("ClassID"); !schoolClass || id == schoolClass)
                for (Recordset pupil = Ask(&IClassAdmin::GetClassPupils, id, day, false); !pupil.Eof(); pupil.Next())
                    if (!gender || gender->Shows(pupil.Text("Sex")))
                        add(pupil, "Name", one, "SchoolName");
    } else {
        for (Recordset one = Ask(&IClassAdmin::GetAttendancesOfPupil, GetParty()->GetPatient().patientID, {}); !one.Eof(); one.Next())
            add(one, "PatientName", one, "AddressName");
    }
    printed.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("ClassAdmin", printed);
    manager.Execute();
}

#include "moc_classadmin_data.cpp"
