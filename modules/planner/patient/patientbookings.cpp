#include "modules/planner/patient/patientbookings.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "frames/rowstext.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/planner_data.h"

namespace {
QString Joined(QStringList texts)
{
    texts.removeAll(QString());
    return texts.join(", ");
}
}

QList<Column<TPlannerPatientOverViewFrame::TItemInfo>> TPlannerPatientOverViewFrame::Columns()
{
    using C = Column<TItemInfo>;
    const ImageList *const images = &ImageModule2().Common_Images16;
    const auto none = [](const TItemInfo &) { return QString(); };
    return {{"type", {}, 65, &TItemInfo::isWaiting, none},
            {"when", tr("Time/waitinglist"), 130, &TItemInfo::id, [](const TItemInfo &item) { return item.isWaiting ? item.when : item.listed.When(); }},
            C("links", {}, 20, &TItemInfo::hasLinks, none).Images(images, [](const TItemInfo &item) { return item.hasLinks ? piAttachment : -1; }),
            C("state", {}, 20, &TItemInfo::image, none).Images(images, &TItemInfo::image),
            C("description", tr("Description"), 220, &TItemInfo::who, [](const TItemInfo &item) { return item.description(); }).AutoWidth(),
            C("reason", tr("Reason, Planned measures"), 160, &TItemInfo::reason).AutoWidth()};
}

TPlannerPatientOverViewFrame::TPlannerPatientOverViewFrame(QWidget *parent)
    : QWidget(parent), ZVTreeList1(new TZVTreeList), lblOthers_(ui::MakeField<QLabel>("lblOthers")), rows_(ZVTreeList1, Columns(), &TItemInfo::id), preview_(new TfrmPreViewRich),
      ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    ZVTreeList1->setObjectName("ZVTreeList1");
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    lblOthers_->setContentsMargins(8, 4, 8, 4);
    lblOthers_->hide();
    setLayout(ui::areas(lblOthers_, ZVTreeList1, ZVPreViewSlide1));
    ZVPreViewSlide1->hide();
    setFocusProxy(ZVTreeList1);
    SetShowHistory(false);
    rows_.group = [](const TItemInfo &item) { return Heading(item.group, item.isWaiting); };
    rows_.look = [](const TItemInfo &item, TZVTreeListRow &row) {
        row.GetCell(0)->SetColor(item.color);
        row.GetFont().strikeOut = item.cancelled;
        row.SetCanCheck(item.group != Deleted && !item.listed.meeting);         // a meeting is there for the others too
        if (item.isToday)
            row.GetFont().color = Look().warning;
    };

    TZVCustomcxTreeList *const list = ZVTreeList1->SubTreeList;
    list->SetSortByHeader(false);
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (!loading_)
            emit OnItemClick();
    });
    OnPicked(ZVTreeList1, this, [this] { emit OnItemDblClick(); });
    on(list, &TZVCustomcxTreeList::SelectRow, this, &TPlannerPatientOverViewFrame::ShowPreview);
    on(list, &TZVCustomcxTreeList::Expanded, this, [this](TZVTreeListRow *row) {
        // Later: the list still works on this row.
        if (!loading_ && !row->GetParent() && row->GetText(0) != Heading(Current))
            QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { LoadData(); }); }, Qt::QueuedConnection);
    });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this, list] {
        list->SetSelectRowTimer(IsPreviewOpen());
        ShowPreview();
    });
}

QString TPlannerPatientOverViewFrame::Heading(Group group)
{
    return group == Current ? tr("Current - appointments from today and forward, and place on waitinglist") : group == Previous ? tr("Previous") : tr("Deleted");
}

QString TPlannerPatientOverViewFrame::Heading(Group group, bool isWaiting)
{
    return Heading(group) + '\n' + (isWaiting ? tr("Waitinglist") : tr("Appointments"));
}

void TPlannerPatientOverViewFrame::SetParty(TZVParty *party)
{
    party_ = party;
    SetPatientID(party ? party->GetPatient().patientID : PatientID());
}

void TPlannerPatientOverViewFrame::SetPatientID(PatientID patient)
{
    if (std::exchange(patient_, patient) != patient)
        ClearList();
}

void TPlannerPatientOverViewFrame::SetShowHistory(bool on)
{
    showHistory_ = on;
    rows_.headings.clear();
    for (const Group group : on ? QList{Current, Previous, Deleted} : QList{Current})
        rows_.headings.insert(rows_.headings.end(), {{Heading(group), group == Current, true}, {Heading(group, false), true, true},
                                                     {Heading(group, true), true, true}});
    ClearList();
}

void TPlannerPatientOverViewFrame::SetPreviewVisible(bool on)
{
    ZVPreViewSlide1->setVisible(on);
}

bool TPlannerPatientOverViewFrame::IsPreviewOpen() const
{
    return !ZVPreViewSlide1->PreViewButton->GetMiniMized();
}

void TPlannerPatientOverViewFrame::SetPreviewOpen(bool on)
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!on);
}

void TPlannerPatientOverViewFrame::UpdateRichView()
{
    preview_->RichView1->Format();
}

void TPlannerPatientOverViewFrame::ClearList()
{
    ZVTreeList1->Clear();
    preview_->ClearPreview();
}

bool TPlannerPatientOverViewFrame::IsOpen(Group group) const
{
    const TZVTreeListRow *const heading = ZVTreeList1->GetRow(ZVTreeList1->FindRow(0, Heading(group)));
    return group == Current || (showHistory_ && heading && heading->GetExpanded());
}

void TPlannerPatientOverViewFrame::LoadData()
{
    if (!party_ || loading_)
        return;
    {
        const WaitCursor wait;
        const QScopedValueRollback loading(loading_, true);
        std::vector<TItemInfo> items;
        for (const Group group : {Current, Previous, Deleted})
            if (patient_ && IsOpen(group)) {
                LoadAppointments(items, group);
                LoadWaitItems(items, group);
            }
        const QString others = patient_ ? OtherAppointments(patient_) : QString();
        lblOthers_->setText(others);
        lblOthers_->setVisible(!others.isEmpty());
        const bool wasEmpty = !ZVTreeList1->HasRecords();
        const TZVTreeListRow *const heading = rows_.Current() ? nullptr : ZVTreeList1->GetFocusedRow();
        const QString opened = heading ? heading->GetText(0) : QString();
        rows_.Load(std::move(items));
        if (wasEmpty)
            ZVTreeList1->SelectFirstRow();
        else if (!opened.isEmpty())         // by the keyboard, which goes on from there
            ZVTreeList1->SetSelectedRow(ZVTreeList1->FindRow(0, opened));
        ZVTreeList1->FitColumns();
    }
    ZVTreeList1->SubTreeList->ResetSelectRow();
    ShowPreview();
    emit OnItemClick();
}

void TPlannerPatientOverViewFrame::LoadAppointments(std::vector<TItemInfo> &items, Group group) const
{
    std::vector<ListedAppointment> all;
    for (const bool previous : {false, true})
        if (group == Deleted || previous == (group == Previous))
            std::ranges::move(FromRows<ListedAppointment>(Ask(&ITmClient::GetPatientAppointments, patient_, previous, 0, group == Deleted)),
                              std::back_inserter(all));
    std::erase_if(all, [this](const ListedAppointment &one) { return CurrentUnitOnly && one.unit != FrameData()->unitID; });
    std::ranges::stable_sort(all, [this](const auto &a, const auto &b) { return SortAscending ? a.start < b.start : a.start > b.start; });
    for (const ListedAppointment &one : OncePerLink(std::move(all))) {
        const bool isToday = one.start.Day() == Today();
        items.push_back({.id = one.id, .patientCount = one.patientCount, .cancelled = one.cancelType.has_value(), .group = group,
                         .when = one.When(),
                         .description = [text = Joined({one.TypeName(), CurrentUnitOnly ? QString() : FrameData()->GetUnit(one.unit).name,
                                                        one.Participant()})] { return text; },
                         .who = one.Participant(), .reason = JoinReason(one.why, one.todo), .listed = one, .color = one.TypeColor(), .isToday = isToday,
                         .hasLinks = one.dataRowCount > 0, .image = one.arrived ? piArrived : -1});
    }
}

void TPlannerPatientOverViewFrame::LoadWaitItems(std::vector<TItemInfo> &items, Group group) const
{
    for (const bool previous : {false, true}) {
        if (group != Deleted && previous != (group == Previous))
            continue;
        Recordset place = Ask(&ITmWaitList::GetPatientWaitings, patient_, FrameData()->unitID, previous, group == Deleted);
        place.SetSort(SortAscending ? "WaitedSince ASC" : "WaitedSince DESC");
        for (place.First(); !place.Eof(); place.Next()) {
            const QString category = place.IsNull("CategoryID") ? QString() : FrameData()->GetTerm(place.Get<TermID>("CategoryID")).termName;
            const auto text = [category, group, bookBefore = place.Date("BookBefore"), called = !place.IsNull("Called")] {
                const QString lastDay = DateToDisplayString(false, bookBefore);
                return Joined({category, group == Previous ? tr("Booked") : lastDay.isEmpty() ? QString() : tr("Book before") + ' ' + lastDay,
                               group == Previous || !called ? QString() : tr("Called")});
            };
            items.push_back({.id = place.Text("TmWItemID"), .version = place.Int("TmWItemVersion"),
                             .patientCount = place.Int("PatientCount"), .isWaiting = true, .group = group,
                             .when = place.Text("TmWaitListName"), .description = text, .who = category,
                             .reason = JoinReason(place.Text("Why"), place.Text("Todo")),
                             .hasLinks = place.Int("DataRowCount") > 0, .image = PriorityImage(place.Text("Priority"))});
        }
    }
}

TPlannerPatientOverViewFrame::TItemInfo TPlannerPatientOverViewFrame::GetSelectedItem() const
{
    return rows_.Current() ? *rows_.Current() : TItemInfo();
}

bool TPlannerPatientOverViewFrame::ContainsItem(const QString &id) const
{
    return ZVTreeList1->GetRowCount() && std::ranges::find(rows_.Records(), id, &TItemInfo::id) != rows_.Records().end();
}

void TPlannerPatientOverViewFrame::ShowPreview()
{
    const TItemInfo item = GetSelectedItem();
    if (!IsPreviewOpen() || !module_ || item.id.isEmpty())
        return preview_->ClearPreview();
    const bool withLinks = isSignalConnected(QMetaMethod::fromSignal(&TPlannerPatientOverViewFrame::OnPreviewCommand));
    if (!item.isWaiting) {
        module_->ShowAppointmentPreview(*preview_, item.id, pmOfPatient);
        return;
    }
    module_->ShowWaitingItemPreview(*preview_, item.id, withLinks);
    preview_->OnJump = [this](TRichView *, int, const QString &command) { emit OnPreviewCommand(QString(command)); };
}

std::vector<TPlannerPatientOverViewFrame::TItemInfo> TPlannerPatientOverViewFrame::GetChosenItems() const
{
    std::vector<TItemInfo> chosen;
    for (const TItemInfo *const item : rows_.Chosen())
        chosen.push_back(*item);
    return chosen;
}

QString TPlannerPatientOverViewFrame::TextOf(const std::vector<TItemInfo> &items) const
{
    const QString text = TextOfRows(*ZVTreeList1, [&](const TZVTreeListRow &row) {
        const TItemInfo *const listed = rows_.Get(&row);
        return listed && std::ranges::find(items, listed->id, &TItemInfo::id) != items.end();
    });
    QStringList others;
    for (const TItemInfo &item : items) {
        if (item.patientCount < 2)
            continue;
        const PlannerRows rows = item.isWaiting ? GetWaitingItem(item.id, item.version) : GetAppointment(item.id);
        for (Recordset patients = rows.patients; !patients.Eof(); patients.Next())
            if (const auto patient = patients.Get<PatientID>("PatientID"); patient != patient_)
                others << item.when + "  " + TZVplannerData::GetPatientText(FrameData()->LoadPatient(patient));
    }
    return others.isEmpty() ? text : text + "\r\n\r\n" + tr("These patients lose it, too:") + "\r\n" + others.join("\r\n");
}

void TPlannerPatientOverViewFrame::DeleteItems()
{
    const std::vector<TItemInfo> chosen = GetChosenItems();
    if (chosen.empty())
        return;
    const int ticks = ZVTreeList1->GetCheckedCount();
    const QString question = ticks ? tr("Do you want to delete %s registrations?").replace("%s", QString::number(ticks))
                                   : tr("Do you want to delete selected registration?");
    if (MessageDlgHelp(question + "\r\n\r\n" + TextOf(chosen), mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    Change(chosen, [](const TItemInfo &item) { item.isWaiting ? DeleteWaitingItem(item.id, item.version) : TZVplannerData::DeleteAppointment(item.id); });
}

void TPlannerPatientOverViewFrame::Change(const std::vector<TItemInfo> &items, const std::function<void(const TItemInfo &)> &change)
{
    size_t done = 0;
    const auto reload = qScopeGuard([&] {
        guarded(this, [&] {
            ZVTreeList1->UncheckAll();
            if (done < items.size())
                ZVTreeList1->SubTreeList->selectionModel()->clear();
            LoadData();
            if (done == items.size())
                ZVTreeList1->GoOn();
        });
    });
    for (const TItemInfo &item : items)
        if (item.isWaiting || item.listed.StandsAsListed()) {
            change(item);
            ++done;
        }
}

#include "moc_patientbookings.cpp"
