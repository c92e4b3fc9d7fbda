#include "modules/school_health/classes/mentordialogs.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "core/facade/address.h"

using namespace school;

namespace {
void SaveMentor(Recordset row, PatientID pupil, int person, DateTime start, DateTime end, const QString &comment = {})
{
    row.Edit();
    row.Set("PatientID", pupil);
    row.Set("PersonID", person);
    row.Set("StartDate", start);
    row.Set("EndDate", end);
    row.Set("Comment", comment);
    row.Post();
    Ask(&IClassAdmin::SavePupilMentor, row);
}

void DeletePupilMentor(PatientID pupil, int person, DateTime start)
{
    if (const Recordset row = Ask(&IClassAdmin::GetPupilMentor, pupil, person, start); !row.IsEmpty())
        Ask(&IClassAdmin::DeletePupilMentor, WithRowDeleted(row));
}
}

TSchoolFormTeacherNew::TSchoolFormTeacherNew(QWidget *owner, SchoolClassID schoolClass, AddressID school, DateTime day, DateTime yearStart, DateTime yearEnd,
                                             int person)
    : TZVStoredPosForm(owner, "SchoolFormTeacherNew"), class_(schoolClass), day_(day), start_(yearStart), end_(yearEnd), cboPerson(Choice("cboPerson", ui::Wide::Name)),
      txtDescription(ui::MakeField<QLineEdit>("txtDescription")), memComment(ui::MakeField<QPlainTextEdit>("memComment")), lstViewStudents(new TZVTreeList)
{
    using namespace ui;
    setWindowTitle(tr("Add contact/mentor"));
    helpContext = HelpContext(121010);
    SetFieldSize(txtDescription, 50);
    lstViewStudents->setObjectName("lstViewStudents");
    lstViewStudents->SetOptions(tgoChecked);
    lstViewStudents->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    lstViewStudents->AddColumn(tr("Codenumber"), 120);
    const auto store = [this] { return person_ ? (Save(), true) : Refuse(cboPerson, tr("Please choose contact person."), mtInformation); };
    setLayout(column(line(tr("Contact/mentor:"), cboPerson), line(tr("Description:"), txtDescription), line(tr("Comment:"), memComment),
                     new QLabel(tr("Mentor for:")), lstViewStudents, ButtonRow({.onOK = store, .cancelCaption = tr("Close")})));
    if (!PositionRestored())
        resize(520, 560);

    for (Recordset one = Ask(&IAddress::GetChildAddresses, school); !one.Eof(); one.Next())
        if (one.Bool("Active") || one.Int("PersonID") == person)
            cboPerson->addItem(one.Text("Name"), one.Int("PersonID"));
    Choose(cboPerson, person);
    if (HasChoice(cboPerson))
        ShowContactPupils();
    on(ChoiceBox::Of(cboPerson), &ChoiceBox::Settled, this, [this] { ChangePerson(); });
}

QStringList TSchoolFormTeacherNew::Entered() const
{
    QStringList ticks;
    for (const TZVTreeListRow *const row : lstViewStudents->GetCheckedRows())
        ticks << QString::number(row->GetData());
    ticks.sort();           // the user may have sorted the list
    return QStringList{txtDescription->text(), memComment->toPlainText()} + ticks;
}

void TSchoolFormTeacherNew::ChangePerson()
{
    const auto name = qScopeGuard([this] { Choose(cboPerson, person_); });      // after a failure: whose the fields still are
    if (person_ && Entered() != shown_)
        Save();
    ShowContactPupils();
}

void TSchoolFormTeacherNew::LoadPupils()
{
    const UpdateLock lock(lstViewStudents);
    for (Recordset pupil = Ask(&IClassAdmin::GetClassPupils, class_, day_, false); !pupil.Eof(); pupil.Next()) {
        TZVTreeListRow *const row = lstViewStudents->AddRow(0, false, pupil.Text("Name"));
        row->SetData(pupil.Int("PatientID"));
        row->GetCell(1)->SetText(CodeNumberText(pupil));
    }
}

void TSchoolFormTeacherNew::ShowContactPupils()
{
    if (!lstViewStudents->GetRowCount())
        LoadPupils();
    const Recordset contact = Ask(&IClassAdmin::GetContactPerson, class_, Chosen(cboPerson));
    Recordset pupils = Ask(&IClassAdmin::GetContactPersonPupils, Chosen(cboPerson), class_);
    const QStringList typedFirst = person_ ? QStringList() : Entered();
    person_ = Chosen(cboPerson);
    for (int row = 0; row < lstViewStudents->GetRowCount(); ++row)
        lstViewStudents->GetRow(row)->SetChecked(pupils.Locate("PatientID", lstViewStudents->GetRow(row)->GetData()));
    ui::SetFieldValue(txtDescription, contact.Text("Description"));
    ui::SetFieldValue(memComment, contact.Text("Comment"));
    shown_ = Entered();
    // Who writes first and then says about whom keeps his words.
    if (!typedFirst.value(0).isEmpty())
        ui::SetFieldValue(txtDescription, typedFirst[0]);
    if (!typedFirst.value(1).isEmpty())
        ui::SetFieldValue(memComment, typedFirst[1]);
}

void TSchoolFormTeacherNew::Save() const
{
    // Only what was changed here: a colleague may have written another comment meanwhile, or ticked another pupil.
    Recordset contact = Ask(&IClassAdmin::GetContactPerson, class_, person_);
    const bool isNew = contact.IsEmpty();
    if (isNew) {
        contact = Ask(&IClassAdmin::GetClasses);
        contact.Append();
        contact.Set("ClassID", class_);
        contact.Set("PersonID", person_);
    }
    if (isNew || txtDescription->text() != shown_[0])
        contact.Set("Description", txtDescription->text());
    if (isNew || memComment->toPlainText() != shown_[1])
        contact.Set("Comment", memComment->toPlainText());
    contact.Post();
    Ask(&IClassAdmin::SaveContactPerson, contact);

    Recordset pupils = Ask(&IClassAdmin::GetContactPersonPupils, person_, class_);
    for (int index = 0; index < lstViewStudents->GetRowCount(); ++index) {
        const TZVTreeListRow *const row = lstViewStudents->GetRow(index);
        const PatientID pupil(row->GetData());
        if (row->GetChecked() == shown_.mid(2).contains(QString::number(pupil.value)) || row->GetChecked() == pupils.Locate("PatientID", pupil))
            continue;
        if (row->GetChecked())
            SaveMentor(Ask(&IClassAdmin::NewPupilMentor), pupil, person_, start_, end_);
        else
            DeletePupilMentor(pupil, person_, start_);
    }
}

TSchoolPupilMentorNew::TSchoolPupilMentorNew(QWidget *owner, PatientID pupil, AddressID school, DateTime viewDate, DateTime yearEnd)
    : TZVStoredPosForm(owner, "SchoolPupilMentorNew"), pupil_(pupil), lvwPupilMentors(new TZVTreeList), cboMentor(Choice("cboMentor", ui::Wide::Name)),
      ddStart(ui::DayField("ddStart")), ddEnd(ui::DayField("ddEnd")),
      memComment(ui::MakeField<QPlainTextEdit>("memComment"))
{
    using namespace ui;
    setWindowTitle(tr("Add mentor"));
    helpContext = HelpContext(121011);
    lvwPupilMentors->setObjectName("lvwPupilMentors");
    lvwPupilMentors->AddColumn(tr("Name"), 140).SetAutoWidth(true);
    lvwPupilMentors->AddColumn(tr("Start"), 90);
    lvwPupilMentors->AddColumn(tr("End"), 90);
    lvwPupilMentors->SubTreeList->SetSortByHeader(false);
    QPushButton *const add = button("btnNew", tr("New")), *const remove = button("btnDelete", tr("Delete"));
    setLayout(column(new QLabel(tr("Pupil mentors:")), lvwPupilMentors, row(add, remove, stretch()).layout, line(tr("Mentor:"), cboMentor),
                     line(tr("Start date:"), ddStart), line(tr("End date:"), ddEnd), line(tr("Comment:"), memComment),
                     ButtonRow({.onOK = [this] { return Store(); }})));

    FillChoice(cboMentor, Ask(&IClassAdmin::GetSchoolPersons, school), "PersonID");
    Recordset row = Ask(&IClassAdmin::GetPupilMentors, pupil);
    for (row.SetSort("StartDate ASC,EndDate ASC"); !row.Eof(); row.Next())
        mentors_.append({row.Int("PersonID"), row.Text("Name"), row.Date("StartDate"), row.Date("EndDate"), row.Text("Comment"),
                         row.Int("SchoolPupilMentorID"), row.Int("PersonID"), row.Date("StartDate")});
    ShowMentors(0);

    on(add, &QPushButton::clicked, this, [this, viewDate, yearEnd] {
        mentors_.append({0, tr("New"), viewDate, yearEnd});
        ShowMentors(int(mentors_.size()) - 1);
        cboMentor->setFocus();
    });
    on(remove, &QPushButton::clicked, this, [this] {
        if (!Current())
            return;
        if (const TSchoolMentors mentor = mentors_.takeAt(lvwPupilMentors->GetSelectedRow()); mentor.id)
            deleted_ << mentor;
        ShowMentors(0);
    });
    on(lvwPupilMentors->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowFields(); });
    on(cboMentor, &QComboBox::activated, this, [this] { MoveData(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { MoveData(); });
    for (TZVDropDownMonthCalendar *const field : {ddStart, ddEnd})
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { MoveData(); });
}

TSchoolPupilMentorNew::TSchoolMentors *TSchoolPupilMentorNew::Current()
{
    const int row = lvwPupilMentors->GetSelectedRow();
    return row >= 0 && row < mentors_.size() ? &mentors_[row] : nullptr;
}

void TSchoolPupilMentorNew::ShowMentors(int current)
{
    {
        const UpdateLock lock(lvwPupilMentors);
        lvwPupilMentors->Clear();
        for (const TSchoolMentors &mentor : std::as_const(mentors_)) {
            TZVTreeListRow *const row = lvwPupilMentors->AddRow(0, false, mentor.name);
            row->GetCell(1)->SetText(DayText(mentor.start));
            row->GetCell(2)->SetText(DayText(mentor.end));
        }
        lvwPupilMentors->SetSelectedRow(current);
    }
    ShowFields();
}

void TSchoolPupilMentorNew::ShowFields()
{
    const QScopedValueRollback showing(isShowing_, true);
    const TSchoolMentors mentor = Current() ? *Current() : TSchoolMentors();
    Choose(cboMentor, mentor.person);
    ddStart->SetDate(mentor.start);
    ddEnd->SetDate(mentor.end);
    ui::SetFieldValue(memComment, mentor.comment);
    for (QWidget *const field : std::initializer_list<QWidget *>{cboMentor, ddStart, ddEnd, memComment})
        field->setEnabled(Current());
}

void TSchoolPupilMentorNew::MoveData()
{
    TSchoolMentors *const mentor = Current();
    if (isShowing_ || !mentor)
        return;
    if (HasChoice(cboMentor)) {         // one of a former school is not in the list
        mentor->person = Chosen(cboMentor);
        mentor->name = cboMentor->currentText();
    }
    if (!ddStart->IsDateEmpty())
        mentor->start = ddStart->GetDate();
    if (!ddEnd->IsDateEmpty())
        mentor->end = ddEnd->GetDate();
    mentor->comment = memComment->toPlainText().trimmed();
    mentor->isChanged = true;
    int column = 0;
    for (const QString &text : {mentor->name, DayText(mentor->start), DayText(mentor->end)})
        lvwPupilMentors->GetFocusedRow()->GetCell(column++)->SetText(text);
}

bool TSchoolPupilMentorNew::Store()
{
    for (int row = 0; row < mentors_.size(); ++row)
        if (mentors_[row].end < mentors_[row].start) {
            lvwPupilMentors->SetSelectedRow(row);
            return ui::Refuse(ddEnd, tr("Wrong end date. Please enter a date later then start date."), mtInformation);
        }
    // Each step is noted when it is done: after a failure OK goes on from there.
    for (; !deleted_.isEmpty(); deleted_.removeFirst())
        DeletePupilMentor(pupil_, deleted_.first().loadedPerson, deleted_.first().loadedStart);
    for (TSchoolMentors &mentor : mentors_) {
        if (!mentor.person || (mentor.id && !mentor.isChanged))        // what a colleague has made of the others stays
            continue;
        const Recordset taken = Ask(&IClassAdmin::GetPupilMentor, pupil_, mentor.person, mentor.start);
        if (!taken.IsEmpty() && taken.Int("SchoolPupilMentorID") != mentor.id)
            continue;
        const Recordset row = mentor.id ? Ask(&IClassAdmin::GetPupilMentor, pupil_, mentor.loadedPerson, mentor.loadedStart)
            : Ask(&IClassAdmin::NewPupilMentor);
        if (mentor.id && row.IsEmpty())         // a colleague has deleted it
            continue;
        SaveMentor(row, pupil_, mentor.person, mentor.start, mentor.end, mentor.comment);
        mentor.loadedPerson = mentor.person;
        mentor.loadedStart = mentor.start;
    }
    return true;
}

#include "moc_mentordialogs.cpp"
