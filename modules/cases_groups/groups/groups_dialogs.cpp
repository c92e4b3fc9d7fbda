#include "modules/cases_groups/groups/groups_dialogs.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "frames/contactlist.h"
#include "frames/patientcards.h"
#include "modules/cases_groups/formparts.h"

using namespace ui;

GroupMemberList::GroupMemberList() : cxMembers(MakePlainList("cxMembers"))
{
    cxMembers->SetImages(&ImageModule2().Common_Images16);
}

GroupMembers GroupMemberList::OfKind(GroupMember::Kind kind) const
{
    GroupMembers some = members_;
    some.removeIf([kind](const GroupMember &member) { return member.kind != kind; });
    return some;
}

QList<std::pair<QString, UserID>> GroupMemberList::Users() const
{
    QList<std::pair<QString, UserID>> users;
    for (const GroupMember &user : OfKind(GroupMember::User))
        users.emplace_back(user.name, UserID(user.id));
    return users;
}

bool GroupMemberList::Has(const GroupMember &member) const
{
    return std::ranges::any_of(members_, [&](const GroupMember &own) { return own.Is(member); });
}

void GroupMemberList::Show(const GroupMembers &members)
{
    members_ = members;
    const UpdateLock lock(cxMembers);
    cxMembers->Clear();
    for (const GroupMember &member : std::as_const(members_))
        cxMembers->AddRow(0, false, member.name)->GetCell(0)->SetImageIndex(member.kind);
}

bool GroupMemberList::AddChosenPatient()
{
    const PatientID patient = ChoosePatient();
    if (patient && !Has({GroupMember::Patient, patient.value}))
        Show(members_ + GroupMembers{GroupMember::OfPatient(patient)});
    return bool(patient);
}

void GroupMemberList::RemoveFocused()
{
    const int place = cxMembers->GetSelectedRow();
    if (place < 0)
        return;
    members_.removeAt(place);
    cxMembers->DeleteRow(place);
    cxMembers->SetSelectedRow(std::min(place, int(members_.size()) - 1));
}

TZVGroupContact::TZVGroupContact(QWidget *owner, CaseBookID caseBook, TermID selected)
    : TZVStoredPosForm(owner, "ZVGroupContact"), ZvFrameContacts1(new TZvFrameContacts), memComment(MakeField<QPlainTextEdit>("memComment"))
{
    setWindowTitle(tr("Contact"));
    helpContext = HelpContext(6006);
    ZvFrameContacts1->cbxRemember->hide();
    LimitToLines(memComment, 4);
    QVBoxLayout *const all = column(ZvFrameContacts1, above(tr("Comment:"), memComment), ButtonRow());
    all->setStretch(0, 1);
    setLayout(all);
    if (!PositionRestored())
        resize(420, 460);
    const auto update = [this] { OKButton()->setEnabled(bool(ZvFrameContacts1->GetSelectedTermID())); };
    on(ZvFrameContacts1->cxTLContacts->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, update);
    on(ZvFrameContacts1->cxTLContacts->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { OKButton()->click(); });
    ZvFrameContacts1->SetDataSet(Ask(&IGroup::GetContactTypes, caseBook));
    ZvFrameContacts1->FillList();
    ZvFrameContacts1->SelectTerm(selected);
    ZvFrameContacts1->setFocus();
    update();
}

TAddGroup::TAddGroup(QWidget *owner, int leftOut)
    : TZVStoredPosForm(owner, "AddGroup"), cxTLGroups(MakePlainList("cxTLGroups")), groups_(Ask(&IGroup::GetGroups, FrameData()->unitID, Now()))
{
    setWindowTitle(tr("Select Group"));
    helpContext = HelpContext(133008);
    setLayout(column(cxTLGroups, ButtonRow()));
    if (!PositionRestored())
        resize(420, 400);
    cxTLGroups->SetImages(&ImageModule2().Common_Images16);
    cxTLGroups->SubTreeList->SetIncSearch(0);
    on(cxTLGroups->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { OKButton()->click(); });
    on(cxTLGroups->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row, bool &) {
        if (!row->GetChildCount())
            for (const GroupMember &member : MembersOf(groups_, row->GetData()))
                row->AddChild(member.name)->GetCell(0)->SetImageIndex(member.kind);
    });
    const UpdateLock lock(cxTLGroups);
    for (const TreatmentGroup &group : FromRows<TreatmentGroup>(groups_[0]))
        if (group.id != leftOut) {
            TZVTreeListRow *const row = cxTLGroups->AddRow(0, false, group.Title());      // the same course can run twice
            row->SetData(group.id);
            row->SetHasChildren(true);
        }
    cxTLGroups->SetSelectedRow(0);
    OKButton()->setEnabled(cxTLGroups->GetRowCount());
}

const TZVTreeListRow *TAddGroup::GroupRow() const
{
    const TZVTreeListRow *const row = cxTLGroups->GetFocusedRow();
    return row && row->GetParent() ? row->GetParent() : row;
}

int TAddGroup::GroupID() const
{
    return GroupRow() ? GroupRow()->GetData() : 0;
}

QString TAddGroup::GroupName() const
{
    return GroupRow() ? GroupRow()->GetText(0) : QString();
}

TAppRepeats::TAppRepeats(QWidget *owner, DateTime start)
    : TZVStoredPosForm(owner, "AppRepeats"), cbType(MakeField<QComboBox>("cbType")), spRepeats(MakeField<QSpinBox>("spRepeats")),
      dpStartDate(MakeField<TZVDropDownMonthCalendar>("dpStartDate")), lbDates(new QListWidget)
{
    setWindowTitle(tr("Repeats"));
    helpContext = HelpContext(133006);
    cbType->addItems({tr("Daily"), tr("Weekly"), tr("Monthly"), tr("Yearly")});
    spRepeats->setRange(1, 99);
    dpStartDate->SetAllowEmpty(false);
    dpStartDate->SetDate(start);
    lbDates->setObjectName("lbDates");
    btnDel = MakeButton("btnDel", tr("Delete date"), this, [this] {
        const int place = lbDates->currentRow();
        dates_.removeAt(place);
        SecondClickGuard::CommandDone();
        ShowDates(std::max(place - 1, 0));
        lbDates->setFocus();
    });
    Item dates = WithButtons(lbDates, {MakeButton("btnAdd", tr("Add dates"), this, [this] { AddDates(); }), btnDel});
    dates.caption = tr("Dates:");
    lbDates->setMinimumHeight(8 * fontMetrics().height());
    setLayout(column(line(tr("Interval:"), cbType), line(tr("Number of repeats:"), spRepeats), line(tr("Start date:"), dpStartDate), dates, ButtonRow()));
    ShowDates(0);
}

void TAppRepeats::AddDates()
{
    enum { Daily, Weekly, Monthly, Yearly };
    if (dpStartDate->IsDateEmpty())
        return Refuse(dpStartDate);
    const int interval = cbType->currentIndex();
    DateTime day = dpStartDate->GetDate();
    for (int i = 0; i <= spRepeats->value(); ++i) {
        if (!dates_.contains(day))
            dates_ << day;
        day = interval <= Weekly ? day.AddDays(interval == Daily ? 1 : 7) : day.AddMonths(interval == Monthly ? 1 : 12);
    }
    ShowDates(int(dates_.size()) - 1);
}

void TAppRepeats::ShowDates(int selected)
{
    lbDates->clear();
    for (const DateTime day : std::as_const(dates_))
        lbDates->addItem(DateToDisplayString(false, day));
    lbDates->setCurrentRow(selected);
    btnDel->setEnabled(!dates_.isEmpty());
    OKButton()->setEnabled(!dates_.isEmpty());
}

#include "moc_groups_dialogs.cpp"
