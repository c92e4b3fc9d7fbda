#include "modules/school_health/classes/classadmin_edit.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/slidepanel.h"
#include "controls/uihelpers.h"
#include "modules/school_health/classes/classadminframe.h"

using namespace school;

TfrmClassAdminEdit::TfrmClassAdminEdit(QWidget *parent)
    : TZVToolFrame(parent), ddViewDate(ui::DayField("ddViewDate")), ZVSlidePanel1(new TZVSlidePanel(Qt::LeftEdge)),
      frmClassAdmin1(new TfrmClassAdmin(*this, false)), frmClassAdmin2(new TfrmClassAdmin(*this, true)), btnMove(ui::button("btnMove", ">")),
      btnMoveAll(ui::button("btnMoveAll", ">>"))
{
    using namespace ui;
    setWindowTitle(tr("Class administration"));
    helpContext = 121002;
    frmClassAdmin1->setObjectName("frmClassAdmin1");
    frmClassAdmin2->setObjectName("frmClassAdmin2");
    btnMove->setToolTip(tr("Move the selected pupils"));
    btnMoveAll->setToolTip(tr("Move all pupils"));
    ZVSlidePanel1->SetCaption(tr("Move pupils from"));
    static_cast<QBoxLayout *>(frmClassAdmin2->layout())->addLayout(buttons(btnMove, btnMoveAll));
    ZVSlidePanel1->SetContents(areas(frmClassAdmin2));
    ZVSlidePanel1->SetOpenWidth(400);
    ZVSlidePanel1->SetTimer(500000, 350);           // opening takes over the choice, which a passing mouse must not do
    ZVSlidePanel1->SetPanelState(spSlide);

    QAction *const close = action("btnAvbryt", tr("Close"), "close");
    auto *const caption = new QLabel(tr("View date:"));
    caption->setBuddy(ddViewDate);
    caption->setMargin(4);
    auto *const workSpace = new QHBoxLayout;
    workSpace->setSpacing(0);
    workSpace->addWidget(ZVSlidePanel1);
    workSpace->addWidget(frmClassAdmin1, 1);
    setLayout(areas(toolBar({close, nullptr, caption, ddViewDate}), workSpace));

    on(close, &QAction::triggered, this, [this] {
        PostDataRowUpdated({});
        CloseFrame();
    });
    on(btnMove, &QPushButton::clicked, this, [this] { MovePupils(false); });
    on(btnMoveAll, &QPushButton::clicked, this, [this] { MovePupils(true); });
    on(ddViewDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { frmClassAdmin1->LoadPupils(); });
    on(ZVSlidePanel1, &TZVSlidePanel::ButtonClick, this, [this] { PanelPinned(); });
}

void TfrmClassAdminEdit::InitFrame()
{
    TZVToolFrame::InitFrame();
    if (viewState == vsEdit)
        return;
    const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
    const auto number = [&](int index) { return params.Count() == 2 || params.Count() == 3 ? params.GetItemValue(index).toInt() : 0; };
    frmClassAdmin1->Initialize(SchoolYearID(number(1)), AddressID(number(0)), SchoolClassID(number(2)));
    frmClassAdmin1->setFocus();
}

DateTime TfrmClassAdminEdit::ViewDate() const
{
    return DateOrEmpty(ddViewDate);
}

void TfrmClassAdminEdit::ToggleSlidePanel()
{
    ZVSlidePanel1->SetPanelState(ZVSlidePanel1->GetPanelState() == spFixed ? spSlide : spFixed);
    PanelPinned();
}

// The class that the user was looking at goes into the panel and leaves room for the target; it comes back when the panel closes.
void TfrmClassAdminEdit::PanelPinned()
{
    const bool isOpen = ZVSlidePanel1->GetPanelState() == spFixed;
    TfrmClassAdmin *const from = isOpen ? frmClassAdmin1 : frmClassAdmin2, *const to = isOpen ? frmClassAdmin2 : frmClassAdmin1;
    to->Initialize(from->Year(), from->School(), from->Class());
    from->Initialize({}, {}, {});
}

bool TfrmClassAdminEdit::AddPupilToClass(PatientID pupil, SchoolClassID schoolClass)
{
    if (!Ask(&IClassAdmin::GetAttendancesOfPupil, pupil, frmClassAdmin1->Year()).IsEmpty())
        return frmClassAdmin1->EditAttendance(pupil, true);
    AppendAttendance(pupil, schoolClass);
    return true;
}

void TfrmClassAdminEdit::AppendAttendance(PatientID pupil, SchoolClassID schoolClass)
{
    const DateTime day = ViewDate(), start = frmClassAdmin1->YearStart(), end = frmClassAdmin1->YearEnd();
    Recordset attendance = Ask(&IClassAdmin::NewSchoolAttendance);
    attendance.Append();
    attendance.Set("ClassID", schoolClass);
    attendance.Set("PatientID", pupil);
    attendance.Set("StartDate", start < day && day < end ? day : start);
    attendance.Set("EndDate", end);
    attendance.Post();
    Ask(&IClassAdmin::SaveSchoolTransfer, attendance);
}

void TfrmClassAdminEdit::MovePupils(bool all)
{
    if (!frmClassAdmin2->ShowsPupils())
        return;
    const SchoolClassID target = frmClassAdmin1->Class();
    const QList<int> attendances = frmClassAdmin2->Attendances(all);
    if (!target || attendances.isEmpty())
        return void(Tell(!target ? tr("Choose class to move pupils to.") : all ? tr("No pupils to move.") : tr("Choose pupils to move.")));

    const auto moved = qScopeGuard([this] {         // as far as it went
        guarded(this, [this] { frmClassAdmin1->LoadPupils(); });
        PostDataRowUpdated({});
    });
    for (const int attendance : attendances) {
        if (const auto pupil = Ask(&IClassAdmin::GetPupilAttendance, attendance).Get<PatientID>("PatientID"); pupil && !AddPupilToClass(pupil, target))
            return;
        frmClassAdmin2->TakeOut(attendance);        // or ">>" would take her along into the next class that is chosen
    }
}

#include "moc_classadmin_edit.cpp"
