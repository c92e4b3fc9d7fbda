#include "modules/school_health/classes/attendancedialog.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/secondclick.h"
#include "core/facade/errors.h"
#include "modules/school_health/classes/classadminframe.h"

using namespace school;

TfrmEditAddendance::TfrmEditAddendance(TfrmClassAdmin &owner, PatientID pupil)
    : TZVStoredPosForm(&owner, "frmEditAddendance"), owner_(owner), pupil_(pupil), lblName(ui::MakeField<QLabel>("lblName")), lvwAddendance(new TZVTreeList),
      ddStart(ui::DayField("ddStart")), ddEnd(ui::DayField("ddEnd")),
      txtGrade(ui::MakeField<QLineEdit>("txtGrade", {}, ui::Wide::Number))
{
    using namespace ui;
    setWindowTitle(tr("School attendance:"));
    helpContext = HelpContext(121004);
    SetFieldSize(txtGrade, 3);
    lvwAddendance->setObjectName("lvwAddendance");
    lvwAddendance->AddColumn(tr("School"), 100).SetAutoWidth(true);
    for (const auto &[caption, width] : {std::pair(tr("Class"), 45), {tr("Start"), 75}, {tr("End"), 75}, {tr("Grade:"), 45}})
        lvwAddendance->AddColumn(caption, width);
    lvwAddendance->SubTreeList->SetSortByHeader(false);
    QPushButton *const add = button("btnNew", tr("New")), *const remove = button("btnDelete", tr("Delete"));
    setLayout(column(line(tr("School attendance:"), lblName), lvwAddendance, row(add, remove, stretch()).layout,
                     line(tr("Start date:"), ddStart), line(tr("End date:"), ddEnd), line(tr("Grade:"), txtGrade),
                     ButtonRow({.onOK = [this] { return Validate() && (Store(), true); }})));
    if (!PositionRestored())
        resize(540, 400);

    on(add, &QPushButton::clicked, this, [this] {
        AddPeriod();
        SetMoveDates();
        ShowPeriods(int(periods_.size()) - 1);
        ddStart->setFocus();
    });
    on(remove, &QPushButton::clicked, this, [this] { DeletePeriod(); });
    on(lvwAddendance->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowFields(); });
    for (TZVDropDownMonthCalendar *const field : {ddStart, ddEnd})
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { CopyFields(); });
    on(txtGrade, &QLineEdit::textChanged, this, [this] { CopyFields(); });
}

bool TfrmEditAddendance::Setup(bool moveMode)
{
    int current = 0;
    Recordset row = Ask(&IClassAdmin::GetAttendancesOfPupil, pupil_, owner_.Year());
    for (row.SetSort("StartDate ASC,EndDate ASC"); !row.Eof(); row.Next()) {
        if (!moveMode && row.Int("SAID") == owner_.SelectedSAID())
            current = int(periods_.size());
        const Period period{row.Date("StartDate"), row.Date("EndDate"), row.Text("Grade").trimmed()};
        periods_.append({period, row.Int("SAID"), row.Text("AddressName"), row.Text("Name"), period});
        lblName->setText(row.Text("PatientName"));
    }
    if (moveMode) {
        AddPeriod();
        if (SetMoveDates() && Validate())
            return Store(), true;
    }
    ShowPeriods(current);
    return false;
}

TfrmEditAddendance::TSchoolAddendance *TfrmEditAddendance::Current()
{
    const int row = lvwAddendance->GetSelectedRow();
    return row >= 0 && row < periods_.size() ? &periods_[row] : nullptr;
}

bool TfrmEditAddendance::IsInYear(DateTime day) const
{
    return owner_.YearStart() <= day && day <= owner_.YearEnd();
}

void TfrmEditAddendance::ShowPeriods(int current)
{
    {
        const UpdateLock lock(lvwAddendance);
        lvwAddendance->Clear();
        for (const TSchoolAddendance &period : std::as_const(periods_)) {
            TZVTreeListRow *const row = lvwAddendance->AddRow();
            int column = 0;
            for (const QString &text : {period.schoolName, period.className, DayText(period.start), DayText(period.end), period.grade})
                row->GetCell(column++)->SetText(text);
        }
        lvwAddendance->SetSelectedRow(current);
    }
    ShowFields();
}

void TfrmEditAddendance::ShowFields()
{
    const QScopedValueRollback showing(isShowing_, true);
    const Period period = Current() ? Period(*Current()) : Period();
    ddStart->SetDate(period.start);
    ddEnd->SetDate(period.end);
    ui::SetFieldValue(txtGrade, period.grade);
    for (QWidget *const field : std::initializer_list<QWidget *>{ddStart, ddEnd, txtGrade})
        field->setEnabled(Current());
}

void TfrmEditAddendance::CopyFields()
{
    TSchoolAddendance *const period = Current();
    if (isShowing_ || !period)
        return;
    if (!ddStart->IsDateEmpty())
        period->start = ddStart->GetDate();
    if (!ddEnd->IsDateEmpty())
        period->end = ddEnd->GetDate();
    period->grade = txtGrade->text().trimmed();
    int column = 2;
    for (const QString &text : {DayText(period->start), DayText(period->end), period->grade})
        lvwAddendance->GetFocusedRow()->GetCell(column++)->SetText(text);
}

void TfrmEditAddendance::AddPeriod()
{
    const Recordset target = Ask(&IClassAdmin::GetClass, owner_.Class());
    periods_.append({{owner_.YearStart(), owner_.YearEnd()}, 0, target.Text("SchoolName"), target.Text("Name")});
}

// The last period begins on the view date, and the one before it ends the day before.
bool TfrmEditAddendance::SetMoveDates()
{
    TSchoolAddendance &added = periods_.last();
    const DateTime day = owner_.ViewDate(), dayBefore = day.AddDays(-1);
    if (periods_.size() == 1) {
        added.start = std::max(day, owner_.YearStart());
        return true;
    }
    TSchoolAddendance &previous = periods_[periods_.size() - 2];
    if (!previous.said)
        return false;
    if (!IsInYear(previous.start) || !IsInYear(dayBefore) || previous.start > dayBefore) {
        added.start = previous.start;
        return false;
    }
    previous.end = std::min(previous.end, dayBefore);
    added.start = day;
    return true;
}

void TfrmEditAddendance::DeletePeriod()
{
    if (!Current())
        return;
    if (const int said = periods_.takeAt(lvwAddendance->GetSelectedRow()).said)
        deleted_ << said;
    SecondClickGuard::CommandDone();
    ShowPeriods(0);
}

bool TfrmEditAddendance::Validate() const
{
    const auto isBlank = [this](const Period &period) { return period.start == owner_.YearStart() && period.end == owner_.YearStart(); };
    for (const Period &period : periods_) {
        if (!isBlank(period) && period.start >= period.end)
            return Tell(tr("Start date can not be equal or later then end date."));
        if (!IsInYear(period.start))
            return Tell(tr("Start date must be within schoolyear"));
        if (!IsInYear(period.end))
            return Tell(tr("End date must be within schoolyear"));
    }
    for (const Period &one : periods_)
        for (const Period &other : periods_)
            if (&one != &other && !isBlank(one) && !isBlank(other) && one.start <= other.end && other.start <= one.end)
                return Tell(tr("You have entered overlapping dates"));
    return true;
}

void TfrmEditAddendance::Store() const
{
    Recordset rows = Ask(&IClassAdmin::GetAttendancesOfPupil, pupil_, owner_.Year());
    for (const int said : deleted_)
        if (rows.Locate("SAID", said))
            rows.Delete();
    for (const TSchoolAddendance &period : periods_) {
        if (!period.said) {
            rows.Append();
            rows.Set("PatientID", pupil_);
            rows.Set("ClassID", owner_.Class());
        } else if (Period(period) == period.loaded) {
            continue;
        } else if (!rows.Locate("SAID", period.said)) {
            throw ServerError(erNoRecordAffected, tr("somebody else has deleted the period in %1").arg(period.className));
        }
        // What a colleague has made of the rest meanwhile stays.
        if (period.start != period.loaded.start)
            rows.Set("StartDate", period.start);
        if (period.end != period.loaded.end)
            rows.Set("EndDate", period.end);
        if (period.grade != period.loaded.grade)
            rows.Set("Grade", period.grade);
        rows.Post();
    }
    Ask(&IClassAdmin::SaveSchoolTransfer, rows);
}

#include "moc_attendancedialog.cpp"
