#include "modules/school_health/classes/classadminframe.h"
#include "controls/imagelists.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/errors.h"
#include "frames/addresses/addressformlist.h"
#include "frames/patientcards.h"
#include "modules/school_health/classes/attendancedialog.h"
#include "modules/school_health/classes/classadmin_data.h"
#include "modules/school_health/classes/classadmin_edit.h"
#include "modules/school_health/classes/classdialogs.h"
#include "modules/school_health/classes/mentordialogs.h"

using namespace school;

namespace {
bool Confirm(const QString &question) { return MessageDlgHelp(question, mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes; }

// A row's data is its attendance or its person, its tag the patient.
int FocusedID(const TZVTreeList *list) { return list->GetFocusedRow() ? list->GetFocusedRow()->GetData() : -1; }

QList<int> SelectedIDs(const TZVTreeList *list)
{
    QList<int> ids;
    for (const TZVTreeListRow *const row : list->GetSelectedRows())
        ids << row->GetData();
    return ids;
}
}

TfrmClassAdmin::TfrmClassAdmin(TfrmClassAdminEdit &owner, bool isSource)
    : owner_(owner), isSource_(isSource), lblSchoolYear(new QLabel(tr("School year:"))), cboSchoolYear(Choice("cboSchoolYear", ui::Wide::Name)),
      cboSchool(Choice("cboSchool", ui::Wide::Name)), cboClass(Choice("cboClass", ui::Wide::Name)), pages_(new QTabWidget), lstPupils(new TZVTreeList),
      lstContacts(new TZVTreeList), preview_(new TfrmPreViewRich), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    using namespace ui;
    lblSchoolYear->setObjectName("lblSchoolYear");
    pages_->setObjectName("PageControl");
    lstPupils->setObjectName("lstPupils");
    lstPupils->AddColumn(tr("PatientID"), 100);
    lstPupils->AddColumn({}, 25).SetImages(&ImageModule2().Common_Images16).SetAlignment(2);
    lstPupils->AddColumn(tr("Name"), 110).SetAutoWidth(true);
    lstPupils->AddColumn({}, 36).SetAlignment(2);
    lstContacts->setObjectName("lstContacts");
    lstContacts->AddColumn(tr("Name"), 180).SetAutoWidth(true);
    lstContacts->AddColumn(tr("Title"), 140);
    auto *const pupils = new QWidget;
    pupils->setLayout(areas(lstPupils, ZVPreViewSlide1));
    pages_->addTab(pupils, tr("Pupils"));
    pages_->addTab(lstContacts, tr("Contact persons/mentors"));

    QPushButton *const mentors = Button("btnMentors", tr("Mentors..."), [this] {
        TSchoolPupilMentorNew(this, SelectedPatientID(), School(), ViewDate(), end_).ShowModal();
        UpdatePreview();
    });
    setLayout(column(
        lblSchoolYear,
        row(cboSchoolYear, Button("btnNewSchoolYear", tr("New..."), [this] { NewSchoolYear(); }),
            Button("btnDeleteSchoolYear", tr("Delete"), [this] { DeleteSchoolYear(); }), stretch()).layout,
        new QLabel(tr("School:")),
        row(cboSchool, Button("btnNewSchool", tr("New..."), [this] { NewSchool(); }),
            Button("btnDeleteSchool", tr("Delete"), [this] { DeleteSchool(); }), stretch()).layout,
        new QLabel(tr("Classes:")),
        row(cboClass, Button("btnNewClass", tr("New..."), [this] { EditClass({}); }), Button("btnDeleteClass", tr("Delete"), [this] { DeleteClass(); }),
            Button("btnEditClass", tr("Edit..."), [this] { EditClass(Class()); }), stretch()).layout,
        pages_,
        row(Button("btnNewStudent", tr("Add..."), [this] { ShowsPupils() ? AddPupil() : EditContactPerson(0); }),
            Button("btnDeleteStudent", tr("Remove"), [this] { ShowsPupils() ? DeletePupils() : DeleteContactPersons(); }),
            Button("btnEditSchoolAddendance", tr("Edit..."), [this] { EditSelected(); }), mentors, stretch()).layout));
    mentors->hide();
    setFocusProxy(cboSchoolYear);

    on(cboSchoolYear, &QComboBox::activated, this, [this] { ShowSchoolYear(), LoadClasses(); });
    on(cboSchool, &QComboBox::activated, this, [this] { LoadClasses(); });
    on(cboClass, &QComboBox::activated, this, [this] { ShowClass(); });
    on(pages_, &QTabWidget::currentChanged, this, [this] { UpdateButtons(); });
    for (TZVTreeList *const list : {lstPupils, lstContacts}) {
        list->SubTreeList->SetMultiSelect(true);
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
        if (!isSource)
            on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { EditSelected(); });
    }
    on(lstPupils->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdatePreview(); });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] { UpdatePreview(); });
    UpdateButtons();
}

QPushButton *TfrmClassAdmin::Button(const char *name, const QString &caption, std::function<void()> work)
{
    QPushButton *const button = ui::button(name, caption);
    on(button, &QPushButton::clicked, this, std::move(work));
    if (isSource_)
        button->hide();
    return button;
}

DateTime TfrmClassAdmin::ViewDate() const { return owner_.ViewDate(); }
int TfrmClassAdmin::SelectedSAID() const { return FocusedID(lstPupils); }
int TfrmClassAdmin::SelectedPersonID() const { return FocusedID(lstContacts); }
PatientID TfrmClassAdmin::SelectedPatientID() const { return PatientID(lstPupils->GetFocusedRow() ? lstPupils->GetFocusedRow()->GetTag() : -1); }
void TfrmClassAdmin::Announce() { owner_.PostDataRowUpdated({}); }

QList<int> TfrmClassAdmin::Attendances(bool all) const
{
    if (!all)
        return SelectedIDs(lstPupils);
    QList<int> ids;
    for (int row = 0; row < lstPupils->GetRowCount(); ++row)
        ids << lstPupils->GetRow(row)->GetData();
    return ids;
}

void TfrmClassAdmin::TakeOut(int attendance)
{
    for (int row = 0; row < lstPupils->GetRowCount(); ++row)
        if (lstPupils->GetRow(row)->GetData() == attendance)
            return lstPupils->DeleteRow(row);
}

void TfrmClassAdmin::Initialize(SchoolYearID year, AddressID school, SchoolClassID schoolClass)
{
    FillChoice(cboSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    FillSchools(cboSchool, Ask(&IClassAdmin::GetSchools));
    Choose(cboSchoolYear, year.value);
    Choose(cboSchool, school.value);
    ShowSchoolYear();
    LoadClasses(schoolClass);
}

void TfrmClassAdmin::ShowSchoolYear()
{
    if (!Year())
        return lblSchoolYear->setText(tr("School year:"));
    const Recordset year = Ask(&IClassAdmin::GetSchoolYear, Year());
    if (year.IsEmpty())
        return lblSchoolYear->setText(tr("This schoolyear is deleted"));
    start_ = year.Date("StartDate");
    end_ = year.Date("EndDate");
    lblSchoolYear->setText(tr("School year:") + " (" + PeriodText(year) + ')');
}

void TfrmClassAdmin::LoadClasses(SchoolClassID toChoose)
{
    FillClasses(cboClass, Year(), School());
    Choose(cboClass, toChoose.value);
    ShowClass();
}

void TfrmClassAdmin::ShowClass()
{
    lstContacts->Clear();
    LoadPupils();
    LoadContactPersons();
}

void TfrmClassAdmin::LoadPupils()
{
    {
        const UpdateLock lock(lstPupils);
        lstPupils->Clear();
        for (Recordset pupil = Ask(&IClassAdmin::GetClassPupils, Class(), ViewDate(), false); !pupil.Eof(); pupil.Next()) {
            TZVTreeListRow *const row = lstPupils->AddRow(0, false, CodeNumberText(pupil));
            row->SetData(pupil.Int("SAID"));
            row->SetTag(pupil.Int("PatientID"));
            row->GetCell(1)->SetImageIndex(SexImage(pupil.Text("Sex")));
            row->GetCell(2)->SetText(pupil.Text("Name"));
            row->GetCell(3)->SetText(pupil.Text("Grade"));
        }
    }
    UpdateButtons();
}

void TfrmClassAdmin::LoadContactPersons()
{
    {
        const UpdateLock lock(lstContacts);
        lstContacts->Clear();
        for (Recordset person = Ask(&IClassAdmin::GetClassMembers, Class()); !person.Eof(); person.Next()) {
            TZVTreeListRow *const row = lstContacts->AddRow(0, false, person.Text("Name"));
            row->SetData(person.Int("PersonID"));
            row->GetCell(1)->SetText(person.Text("Title"));
        }
    }
    UpdateButtons();
}

void TfrmClassAdmin::UpdateButtons()
{
    const bool isAdministrator = FrameData()->adminLevel > 0, hasRow = (ShowsPupils() ? SelectedSAID() : SelectedPersonID()) >= 0;
    for (const auto &[name, on] : {std::pair("btnDeleteSchoolYear", bool(Year())), {"btnNewSchool", isAdministrator},
                                   {"btnDeleteSchool", isAdministrator && School()},
                                   {"btnNewClass", Year() && School()}, {"btnEditClass", bool(Class())}, {"btnDeleteClass", bool(Class())},
                                   {"btnNewStudent", bool(Class())}, {"btnDeleteStudent", hasRow}, {"btnEditSchoolAddendance", hasRow},
                                   {"btnMentors", hasRow && ShowsPupils()}})
        findChild<QPushButton *>(name)->setEnabled(on);
}

void TfrmClassAdmin::UpdatePreview()
{
    if (ZVPreViewSlide1->PreViewButton->GetMiniMized() || SelectedSAID() < 0)
        preview_->ClearPreview();
    else
        TZVClassAdminData::PreviewPupil(*preview_, SelectedSAID());
}

void TfrmClassAdmin::NewSchoolYear()
{
    TfrmSchoolYear dialog(this);
    dialog.ShowModal();
    if (!dialog.Stored())
        return;
    Initialize(dialog.Stored(), School(), {});
    Announce();
}

void TfrmClassAdmin::DeleteSchoolYear()
{
    if (!Confirm(tr("Do you want to delete selected school year?")))
        return;
    if (!Ask(&IClassAdmin::GetSchoolClasses, Year(), {}, false).IsEmpty())
        return void(Tell(tr("School year contains classes, delete operation will be aborted.")));
    Ask(&IClassAdmin::DeleteSchoolYear, WithRowDeleted(Ask(&IClassAdmin::GetSchoolYear, Year())));
    Initialize({}, School(), {});
    Announce();
}

void TfrmClassAdmin::NewSchool()
{
    TZVAddressFormList addresses(this);
    if (addresses.ShowModal() != mrOk)
        return;
    Ask(&IClassAdmin::SetSchoolActive, addresses.ChosenAddressID, true);
    Initialize(Year(), addresses.ChosenAddressID, {});
    Announce();
}

void TfrmClassAdmin::DeleteSchool()
{
    if (!Confirm(tr("Do you want to delete selected school?")))
        return;
    if (!Ask(&IClassAdmin::GetSchoolClasses, {}, School(), false).IsEmpty())
        return void(Tell(tr("School contains classes, delete operation will be aborted.")));
    Ask(&IClassAdmin::SetSchoolActive, School(), false);
    Initialize(Year(), {}, {});
    Announce();
}

void TfrmClassAdmin::EditClass(SchoolClassID schoolClass)
{
    TfrmSchoolClass dialog(this, Year(), School(), schoolClass);
    if (dialog.ShowModal() != mrOk)
        return;
    LoadClasses(dialog.Stored());
    Announce();
}

void TfrmClassAdmin::DeleteClass()
{
    if (!Confirm(tr("Do you want to delete selected class?")))
        return;
    const QString hasPupils = tr("School class contains pupils, delete operation will be aborted.");
    if (!Ask(&IClassAdmin::GetClassPupils, Class(), ViewDate(), false).IsEmpty())
        return void(Tell(hasPupils));
    if (!Ask(&IClassAdmin::GetClassMembers, Class()).IsEmpty())
        return void(Tell(tr("School class contains contact persons, delete operation will be aborted.")));
    if (!Ask(&IClassAdmin::GetClassNotes, Class()).IsEmpty())
        return void(Tell(tr("School class contains notes, delete operation will be aborted")));
    try {
        Ask(&IClassAdmin::DeleteClass, WithRowDeleted(Ask(&IClassAdmin::GetClass, Class())));
    } catch (const FacadeError &error) {
        if (error.Number() != erNoRecordAffected)
            throw;
        return void(Tell(hasPupils));       // on other days
    }
    LoadClasses();
    Announce();
}

void TfrmClassAdmin::AddPupil()
{
    const PatientID pupil = ChoosePatient();
    if (!pupil || !owner_.AddPupilToClass(pupil, Class()))
        return;
    LoadPupils();
    Announce();
}

void TfrmClassAdmin::EditSelected()
{
    if (!ShowsPupils())
        return EditContactPerson(SelectedPersonID());
    if (!SelectedPatientID() || !EditAttendance(SelectedPatientID(), false))
        return;
    LoadPupils();
    Announce();
}

bool TfrmClassAdmin::EditAttendance(PatientID pupil, bool moveMode)
{
    TfrmEditAddendance dialog(*this, pupil);
    return dialog.Setup(moveMode) || dialog.ShowModal() == mrOk;
}

void TfrmClassAdmin::DeletePupils()
{
    const QList<int> attendances = Attendances(false);
    if (!attendances.isEmpty() && !Confirm(tr("Do you want to delete selected pupils?")))
        return;
    const auto show = qScopeGuard([this] {      // also those that went before a refusal
        guarded(this, [this] { LoadPupils(); });
        Announce();
    });
    for (const int attendance : attendances)
        Ask(&IClassAdmin::DeleteSchoolAttendance, WithRowDeleted(Ask(&IClassAdmin::GetPupilAttendance, attendance)));
}

void TfrmClassAdmin::EditContactPerson(int person)
{
    TSchoolFormTeacherNew(this, Class(), School(), ViewDate(), start_, end_, person).ShowModal();
    LoadContactPersons();           // persons before the last one are stored whatever the answer
    Announce();
}

void TfrmClassAdmin::DeleteContactPersons()
{
    const QList<int> persons = SelectedIDs(lstContacts);
    if (persons.isEmpty() || !Confirm(tr("Do you want to delete selected contact persons?")))
        return;
    for (const int person : persons)
        Ask(&IClassAdmin::DeleteContactPerson, WithRowDeleted(Ask(&IClassAdmin::GetContactPerson, Class(), person)));
    LoadContactPersons();
    Announce();
}

#include "moc_classadminframe.cpp"
