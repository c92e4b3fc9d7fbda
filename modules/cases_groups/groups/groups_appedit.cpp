#include "modules/cases_groups/groups/groups_appedit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/imagelists.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "formats/xml/grappointmentdata.h"
#include "frames/overlapquestion.h"
#include "modules/cases_groups/formparts.h"

using namespace ui;

namespace {
enum { colDate, colTime, colMark };
enum { ofGroups, ofBooked, ofPatients };
constexpr int imageBooked = 60;

const char *BookedField(GroupMember::Kind kind)
{
    return kind == GroupMember::User ? "UserId" : "TMResourceId";
}

// Touching ends count. By the minute, since the users of a meeting begin a millisecond late.
bool OccurrenceOverlaps(const TGrAppRec &occurrence, DateTime start, DateTime stop)
{
    return stop >= occurrence.start && start < occurrence.End().AddMinutes(1);
}

DateTime AtMinute(DateTime day, QTime time)
{
    return DateTime(day.ToQDate(), QTime(time.hour(), time.minute()));
}
}

TfrmGroupsAppEdit::TfrmGroupsAppEdit(QWidget *parent)
    : EditFrame(parent, {tr("New group appointment"), tr("Edit group appointment"), tr("Edit group appointment")}, meetingCommand),
      edtAppDescr(MakeField<QLineEdit>("edtAppDescr", {}, Wide::Page)), dpStartDate(MakeField<TZVDropDownMonthCalendar>("dpStartDate")),
      tpStartTime(new TZVTimePicker), spDuration(MakeField<QSpinBox>("spDuration")), memAppMemo(MakeField<QPlainTextEdit>("memAppMemo")),
      cxRepeats(MakePlainList("cxRepeats")), lbGroups(new QListWidget)
{
    helpContext = 133003;
    tpStartTime->setObjectName("tpStartTime");
    lbGroups->setObjectName("lbGroups");
    dpStartDate->SetAllowEmpty(false);
    spDuration->setRange(5, 99995);
    spDuration->setSingleStep(5);
    spDuration->findChild<QLineEdit *>()->setReadOnly(true);
    LimitToLines(memAppMemo, 2);
    cxRepeats->SetImages(&ImageModule2().Common_Images16);
    cxRepeats->GetColumn(colDate)->SetAutoWidth(false);
    cxRepeats->AddColumn({}, 70);
    cxRepeats->AddColumn({}, 30);

    BtnRemoveRep = MakeButton("BtnRemoveRep", tr("Remove"), this, [this] {
        occurrences_.erase(occurrences_.begin() + shown_);
        SecondClickGuard::CommandDone();
        ListOccurrences(std::min(shown_, int(occurrences_.size()) - 1));
        Changed();
    });
    btnRemove = MakeButton("btnRemove", tr("Remove"), this, [this] {
        members_.RemoveFocused();
        Changed();
    });
    btnRemoveGroup = MakeButton("btnRemoveGroup", tr("Remove"), this, [this] {
        const int place = lbGroups->currentRow();
        delete lbGroups->takeItem(place);
        SecondClickGuard::CommandDone();
        lbGroups->setCurrentRow(std::max(place - 1, 0));
        lbGroups->setFocus();
        DataChanged();
    });
    const auto addPatient = [this] {
        if (members_.AddChosenPatient())
            Changed();
    };
    Item repeats = WithButtons(cxRepeats, {BtnRemoveRep});
    repeats.caption = tr("Repeats:");
    box_ = group({}, line(tr("Description:"), edtAppDescr), row(line(tr("Date:"), dpStartDate), line(tr("Start time:"), tpStartTime), stretch()),
                 line(tr("Duration:"), spDuration, new QLabel(tr("minutes"))), line(tr("Comment:"), memAppMemo), repeats);
    participants_ = group(tr("Participants"), WithButtons(members_.cxMembers, {MakeButton("btnPatients", tr("Patients"), this, addPatient),
                                                  MakeButton("btnUsers", tr("Users/Resources"), this, [this] { SelectUsers(); }), btnRemove}));
    participants_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    LimitToLines(cxRepeats, 4);
    QGroupBox *const others = group(tr("Additional groups"),
                                    WithButtons(lbGroups, {MakeButton("btnAddGroup", tr("Add group"), this, [this] { AddGroup(); }), btnRemoveGroup}));
    for (QGroupBox *const box : {box_, others})
        box->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    SetForm(page(box_, participants_, others));
    AddTool("btnRepeat", tr("Repeat"), "repeat", [this] { Repeat(); });

    const auto moved = [this] {
        if (!IsIdle())
            return;
        const TGrAppRec before = occurrences_[shown_];
        StoreOccurrence();
        const TGrAppRec &now = occurrences_[shown_];
        if (now.start != before.start || now.duration != before.duration)
            Changed();
    };
    on(dpStartDate, &QLineEdit::textChanged, this, moved);
    on(tpStartTime, &TZVTimePicker::Change, this, moved);
    on(spDuration, &QSpinBox::valueChanged, this, moved);
    on(edtAppDescr, &QLineEdit::textChanged, this, [this] { DataChanged(); });
    on(memAppMemo, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    TypedField::KeepRow(cxRepeats->SubTreeList, this);
    on(cxRepeats->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (!IsIdle() || cxRepeats->GetSelectedRow() < 0)
            return;
        StoreOccurrence();
        shown_ = cxRepeats->GetSelectedRow();
        ShowOccurrence();
        MarkBooked();
    });
}

void TfrmGroupsAppEdit::FillChoices()
{
    resources_ = Ask(&IGroup::GetResources, FrameData()->unitID);
}

Recordsets TfrmGroupsAppEdit::NewRows()
{
    const MeetingRows made = Ask(&IGroup::NewGrAppointment);
    return {made.begin(), made.end()};
}

Recordsets TfrmGroupsAppEdit::LoadRows()
{
    const MeetingRows stored = Ask(&IGroup::GetAppointment, key.Number());
    return {stored.begin(), stored.end()};
}

void TfrmGroupsAppEdit::ShowRows()
{
    QString groupName;
    if (IsNew()) {
        creator_ = dataRowID.value;
        const GroupRows group = Ask(&IGroup::GetGroup, creator_);
        groupName = group[0].Text("Name");
        members_.Show(MembersOf(group, creator_));
        const QTime now = Now().ToQTime();
        const DateTime day = GetParty()->GetDate().IsEmpty() ? Today() : GetParty()->GetDate();
        occurrences_ = {{AtMinute(day, QTime(now.hour(), now.minute() / 10 * 10).addSecs(10 * 60))}};
    } else {
        const GroupMeeting meeting({rows[ofGroups], rows[ofBooked], rows[ofPatients]});
        creator_ = meeting.creator;
        groupName = meeting.creatorName;
        members_.Show(meeting.Members(resources_));
        occurrences_ = {{AtMinute(meeting.start, meeting.start.ToQTime()), meeting.minutes, meeting.description, meeting.comment}};
        for (const auto &[id, name] : meeting.otherGroups)
            ListGroup(id, name);
        Tool("btnRepeat")->setVisible(false);
        cxRepeats->hide();
        BtnRemoveRep->hide();
    }
    box_->setTitle(groupName.replace('&', "&&"));
    SetFieldSize(edtAppDescr, rows[ofBooked], "Description");
    ListOccurrences(0);
    CheckBookings();
    dpStartDate->setFocus();
}

void TfrmGroupsAppEdit::UpdateButtons()
{
    EditFrame::UpdateButtons();
    BtnRemoveRep->setEnabled(occurrences_.size() > 1);
    participants_->setTitle(occurrences_.size() > 1 ? tr("Participants on all dates") : tr("Participants"));
    btnRemove->setEnabled(!members_.All().isEmpty());
    btnRemoveGroup->setEnabled(lbGroups->count());
}

void TfrmGroupsAppEdit::ListOccurrences(int focus)
{
    const Busy busy(this);
    {
        const UpdateLock lock(cxRepeats);
        cxRepeats->Clear();
        for (const TGrAppRec &occurrence : occurrences_)
            cxRepeats->AddRow(0, false, DateToDisplayString(false, occurrence.start))->GetCell(colTime)->SetText(TimeToShortString(occurrence.start));
        cxRepeats->SetSelectedRow(shown_ = focus);
    }
    ShowOccurrence();
}

void TfrmGroupsAppEdit::ShowOccurrence()
{
    const Busy busy(this);
    const TGrAppRec &occurrence = occurrences_[shown_];
    dpStartDate->SetDate(occurrence.start.Day());
    tpStartTime->SetTime(occurrence.start.ToQTime());
    SetFieldValue(spDuration, occurrence.duration);
    SetFieldValue(edtAppDescr, occurrence.description);
    SetFieldValue(memAppMemo, occurrence.comment);
}

void TfrmGroupsAppEdit::StoreOccurrence()
{
    // Half a date or time is none yet.
    TGrAppRec &occurrence = occurrences_[shown_];
    occurrence = {AtMinute(dpStartDate->IsDateEmpty() ? occurrence.start : dpStartDate->GetDate(),
                           tpStartTime->GetIsEmpty() ? occurrence.start.ToQTime() : tpStartTime->GetTime()),
                  spDuration->value(), edtAppDescr->text(), FieldText(memAppMemo)};
    cxRepeats->GetCell(colDate, shown_)->SetText(DateToDisplayString(false, occurrence.start));
    cxRepeats->GetCell(colTime, shown_)->SetText(TimeToShortString(occurrence.start));
}

void TfrmGroupsAppEdit::Repeat()
{
    TypedField::Require(this);
    StoreOccurrence();
    TGrAppRec model = occurrences_[shown_];
    TAppRepeats dialog(this, model.start.Day());
    if (dialog.ShowModal() != mrOk)
        return;
    for (const DateTime day : dialog.Dates())
        if (std::ranges::none_of(occurrences_, [&](const TGrAppRec &listed) { return listed.start.Day() == day; })) {
            model.start = AtMinute(day, model.start.ToQTime());
            occurrences_.push_back(model);
        }
    ListOccurrences(shown_);
    Changed();
}

void TfrmGroupsAppEdit::SelectUsers()
{
    AddUsersDialog dialog(this, members_.Users(), false, tr("&Selected users:"));
    const int image = dialog.AddImage(ImageModule2().Common_Images16.Get(GroupMember::Resource).pixmap(16));
    dialog.SetOnFillUsers([this, image](TframeSelectUsers &frame) {
        for (resources_.First(); !resources_.Eof(); resources_.Next())
            if (resources_.Bool("Active"))
                frame.AddExtraItem(resources_.Text("Name"), resources_.Int("TMResourceId")).imageIndex = image;
    });
    for (const GroupMember &room : members_.OfKind(GroupMember::Resource))
        dialog.AddSelectedItem(room.name, room.id).imageIndex = image;
    if (dialog.ShowModal() != mrOk)
        return;
    GroupMembers users, rooms;
    for (const TZVSelectItem &item : dialog.GetSelectedUsers())
        if (item.kind == TZVSelectItem::User)
            users << GroupMember{GroupMember::User, item.value, item.name};
        else
            rooms << GroupMember{GroupMember::Resource, item.value, item.name};
    members_.Show(users + rooms + members_.OfKind(GroupMember::Patient));
    Changed();
}

void TfrmGroupsAppEdit::AddGroup()
{
    TAddGroup dialog(this, creator_);
    if (dialog.ShowModal() != mrOk || !dialog.GroupID())
        return;
    ListGroup(dialog.GroupID(), dialog.GroupName());
    GroupMembers all = members_.All();
    for (const GroupMember &member : dialog.Members())
        if (!members_.Has(member))
            all.insert(member.kind == GroupMember::User ? 0 : all.size(), member);
    members_.Show(all);
    Changed();
}

void TfrmGroupsAppEdit::ListGroup(int id, const QString &name)
{
    if (lbGroups->model()->match(lbGroups->model()->index(0, 0), Qt::UserRole, id, 1, Qt::MatchExactly).isEmpty())
        (new QListWidgetItem(name, lbGroups))->setData(Qt::UserRole, id);
    lbGroups->setCurrentRow(lbGroups->count() - 1);
}

void TfrmGroupsAppEdit::Changed()
{
    DataChanged();
    CheckBookings();
}

QString TfrmGroupsAppEdit::BuildBookingQuery() const
{
    const auto question = NewGrAppointments();
    question.OwnerDocument().SetEncoding("UTF-8");
    for (const GroupMember &member : members_.All())
        for (const TGrAppRec &occurrence : occurrences_)
            if (member.kind != GroupMember::Patient) {
                const auto one = (member.kind == GroupMember::User ? question.User() : question.Resource()).Add();
                one.SetID(member.id);
                one.Occasion().SetAppStart(DateTimeToXML(occurrence.start));
                one.Occasion().SetDuration(occurrence.duration);
            }
    return question.XML();
}

void TfrmGroupsAppEdit::CheckBookings()
{
    taken_ = Ask(&IGroup::GetBookedAppointments, BuildBookingQuery());
    MarkBooked();
}

void TfrmGroupsAppEdit::MarkBooked()
{
    const GroupMembers &members = members_.All();
    std::vector<bool> busyDates(occurrences_.size()), busyMembers(members.size());
    for (taken_.First(); !taken_.Eof(); taken_.Next()) {
        if (!IsNew() && taken_.Int("GrAppointmentId") == key.Number())
            continue;
        const DateTime start = taken_.Date("AppStart"), stop = taken_.Date("AppStop");
        for (size_t i = 0; i < occurrences_.size(); ++i)
            busyDates[i] = busyDates[i] || OccurrenceOverlaps(occurrences_[i], start, stop);
        if (OccurrenceOverlaps(occurrences_[shown_], start, stop))
            for (int i = 0; i < members.size(); ++i)
                busyMembers[i] = busyMembers[i] || (members[i].kind != GroupMember::Patient && members[i].id == taken_.Int(BookedField(members[i].kind)));
    }
    for (int i = 0; i < std::ssize(occurrences_); ++i)
        cxRepeats->GetCell(colMark, i)->SetImageIndex(busyDates[i] ? imageBooked : -1);
    for (int i = 0; i < members.size(); ++i)
        members_.cxMembers->GetCell(0, i)->SetImageIndex(busyMembers[i] ? imageBooked : members[i].kind);
}

bool TfrmGroupsAppEdit::MayBeSaved()
{
    StoreOccurrence();
    if (members_.OfKind(GroupMember::Patient).size() == members_.All().size()) {
        MessageDlgDefault(tr("At least one User/Res. must participate !"), mtError, mbOK);
        return false;
    }
    if (IsNew())
        return true;
    const DateTime day = occurrences_[0].start.Day();
    const bool isMoved = rows[ofBooked].Date("AppStart").Day() != day;
    if (isMoved && day > Today() && rows[ofBooked].Date("AppStart").Day() <= Today())       // "Attendance" of a coming one does not open
        if (const auto [patients, users] = Ask(&IGroup::GetAttendance, key.Number()); !patients.IsEmpty() || !users.IsEmpty())
            return Refuse(dpStartDate, tr("Attendance is registered for this appointment, so it cannot be moved to a coming day.\n"
                                          "Create a new appointment, or unmark the attendance first."), mtInformation);
    GroupMembers changed;
    for (const GroupMember &patient : PatientMembers(rows[ofPatients]))
        if (isMoved || !members_.Has(patient))
            changed << patient;
    const QString stays = StaysWritten(key.Number(), changed);
    return stays.isEmpty() || MessageDlgDefault(stays, mtWarning, mbOK | mbCancel) == mrOk;
}

void TfrmGroupsAppEdit::WriteRows(Recordsets &copies)
{
    const auto add = [&](int part, const char *field, int id) {
        copies[part].Append();
        copies[part].Set(field, id);
    };
    DeleteAllRecords(copies[ofGroups]);
    add(ofGroups, "GrGroupId", creator_);
    for (int i = 0; i < lbGroups->count(); ++i)
        add(ofGroups, "GrGroupId", lbGroups->item(i)->data(Qt::UserRole).toInt());
    DeleteAllRecords(copies[ofPatients]);
    for (const GroupMember &patient : members_.OfKind(GroupMember::Patient))
        add(ofPatients, "PatientId", patient.id);
}

// Who stays keeps his row of the appointment book, also when he was removed and chosen again.
Recordset TfrmGroupsAppEdit::BookedRows(Recordset booked) const
{
    for (booked.First(); !booked.Eof(); booked.Next())
        booked.Set("Deleted", true);
    int meeting = IsNew() ? 1 - int(occurrences_.size()) : key.Number();
    for (const TGrAppRec &occurrence : occurrences_) {
        for (const GroupMember &member : members_.All()) {
            if (member.kind == GroupMember::Patient)
                continue;
            if (IsNew() || !booked.Locate(BookedField(member.kind), member.id)) {
                booked.Append();
                booked.Set(BookedField(member.kind), member.id);
                booked.Set("GrAppointmentId", meeting);
                booked.Set("UnitId", FrameData()->unitID);
            }
            const bool isLate = IsNew() && member.kind == GroupMember::User;
            booked.Set("AppStart", DateTime(occurrence.start.ToQDate(), occurrence.start.ToQTime().addMSecs(isLate ? 1 : 0)));
            booked.Set("AppStop", occurrence.End());
            booked.Set("Description", occurrence.description);
            booked.Set("Todo", occurrence.comment);
            booked.Set("Deleted", false);
            booked.Post();
        }
        ++meeting;
    }
    return booked;
}

std::optional<RowKey> TfrmGroupsAppEdit::StoreRows(const Recordsets &copies)
{
    const OverlapQuestion overlaps{
        [](const Recordset &items, const QStringList &accepted) { return Ask(&IGroup::GetOverlaps, items, accepted); },
        [this](const Recordset &item) {
            CheckBookings();
            const GroupMembers &members = members_.All();
            const auto found = std::ranges::find_if(members, [&](const GroupMember &member) {
                return member.kind != GroupMember::Patient && member.id == item.Int(BookedField(member.kind));
            });
            return found == members.end() ? QString() : found->name;
        }};
    const Recordset booked = BookedRows(copies[ofBooked].Clone());
    return overlaps.Save(booked, {}, [&](const QStringList &accepted) {
        const WaitCursor wait;
        Ask(&IGroup::SaveGrAppointment, {copies[ofGroups], booked, copies[ofPatients]}, creator_, accepted);
        return RowKey();
    });
}

void TfrmGroupsAppEdit::Announce(bool isNew)
{
    isNew ? PostDataRowNew() : PostDataRowUpdated({});
    PostPrivateUpdateAllParties(-1);
    PostAppMessage({.number = amDataRowUpdated, .sender = miPlanner});          // the reception and the patients' appointments show it too
}

#include "moc_groups_appedit.cpp"
