#include "modules/planner/data/plannersource.h"
#include "controls/imagelist.h"
#include "controls/style.h"
#include "core/session/colours.h"
#include "modules/planner/data/plannercalls.h"

namespace {
const ImageList &PlanImages()
{
    static const ImageList *images = [] {
        const QHash<int, QString> names{
            {piPatient, "patient"}, {piAttachment, "clip"}, {piPrivate, "lock"}, {piLinked, "link"}, {piNotNotified, "notnotified"},
            {piHidden, "hide"}, {piArrived, "arrived"}, {piRepetition, "calendar"}, {piOverride, "template"}, {piInterpreter, "interpreter"},
            {piTentative, "clock"}, {piSeries, "repeat"}, {piOtherUnit, "units"}, {piGroup, "people"}};
        auto *list = new ImageList;
        for (int number = 0; number <= piGroup; ++number)
            list->Add(names.contains(number) ? Icon(names[number]) : QIcon());
        return list;
    }();
    return *images;
}

bool Overlaps(const TSPPlanItem *item, DateTime start, DateTime end)
{
    constexpr double second = 1.0 / 86400;
    return item->StartTime() <= DateTime(end.Value() - second) && item->EndTime() >= DateTime(start.Value() + second);
}

void MarkItem(TSPPlanItem *item, const Recordset &row)
{
    if (item->ContentHidden()) {
        item->icons << piHidden;
        item->SetColor(Qt::darkGray);
        item->SetText(TZVPlannerSource::tr("Hidden content"));
        return;
    }
    const auto mark = [item](bool wanted, PlanIcon icon) {
        if (wanted)
            item->icons << icon;
    };
    mark(item->Private(), piPrivate);
    if (row.Bool("Pending")) {
        item->icons << piTentative;
        item->SetKind(pkTentative);
        item->title = TZVPlannerSource::tr("Tentative");
        item->details = TZVPlannerSource::tr("This timeslot is beeing Edited");
        item->codeID = fixedCode;
    } else if (!row.IsNull("GrAppointmentID")) {
        item->icons << piGroup;
        item->SetKind(pkGroupMeeting);
        item->title = TZVPlannerSource::tr("Group Meeting");
        item->groupID = row.Int("GrAppointmentID");
        item->codeID = fixedCode;
    } else {
        mark(!item->serialID.isEmpty(), piSeries);
        mark(!item->linkID.isEmpty(), piLinked);
        if (row.Int("PatientCount") > 0) {
            mark(item->Arrived(), piArrived);
            item->icons << piPatient;
            mark(!item->Arrived() && !item->Notified(), piNotNotified);
            mark(row.Bool("InterpreterNeeded"), piInterpreter);
            mark(row.Int("DataRowCount") > 0, piAttachment);
        }
        mark(row.Bool("RepetitionLink"), piRepetition);
    }
}
}

TZVPlannerSource::TZVPlannerSource(QObject *parent)
    : TSPCustomSource(parent), freeSlots_(std::bind_front(&TZVPlannerSource::FetchFreeSlots, this))
{
    images = &PlanImages();
    connect(this, &TSPCustomSource::OnDeleteItem, this, [this](TSPPlanItem *item) { loaded_.remove(item); });
}

TZVPlannerSource::~TZVPlannerSource()
{
    qDeleteAll(templateItems_);
    qDeleteAll(periods_);
}

bool TZVPlannerSource::IsForeign(const TSPPlanItem *item) const
{
    if (!editMode)
        return false;
    return OnIsForeign ? OnIsForeign(item) : loaded_.contains(item) && item->id != editedItemID;
}

void TZVPlannerSource::LoadAppointments(int key, DateTime from, DateTime to)
{
    Recordset rows = GetAppointments(key, from, to);
    // One that lasts over midnight comes with each of its days.
    QHash<QString, TSPPlanItem *> known;
    for (TSPPlanItem *item : Items())
        if (item->ResourceID() == key || (editMode && !IsForeign(item)))
            known.insert(item->id, item);

    QSet<const TSPPlanItem *> added;
    try {
        for (rows.First(); !rows.Eof(); rows.Next()) {
            const QString id = rows.Text("TmItemID");
            if (editMode && !rows.IsNull("CancelType"))         // the time is free for the appointment that is edited
                continue;
            // The editor shows its own reservation, and the other participants, through the item that it edits.
            if (editMode && IsPlannerID(reservationID) && id != editedItemID
                && (rows.Text("TmItemLinkID") == reservationID || (rows.Bool("Pending") && id == reservationID)))
                continue;
            TSPPlanItem *item = known.value(id);
            if (item && editMode && !IsForeign(item))
                continue;
            if (!item) {
                item = NewItem();
                added << item;
                loaded_ << item;
            }
            FillItem(item, key, rows);
        }
    } catch (...) {
        DeleteItems([&added](const TSPPlanItem *item) { return added.contains(item); });
        throw;
    }
}

void TZVPlannerSource::FillItem(TSPPlanItem *item, int key, const Recordset &row)
{
    const DateTime start = row.Date("AppStart"), end = std::max(start, row.Date("AppStop"));
    item->id = row.Text("TmItemID");
    item->version = row.Int("TmItemVersion");
    item->linkID = row.Text("TmItemLinkID");
    item->serialID = row.Text("TmItemSerialID");
    item->codeID = row.IsNull("TmCodeID") ? noCode : row.Int("TmCodeID");
    item->OnGetDisplayText = OnGetItemUnitName;
    item->icons.clear();
    item->title.clear();
    item->details.clear();
    item->SetKind(pkAppointment);
    item->SetText(row.Text("Description"));
    item->SetTimes(start, end);
    item->SetAllDay(start.ToQTime() < QTime(0, 0, 7) && end.ToQTime() < QTime(0, 0, 17));
    item->SetContentHidden(row.IsNull("Description"));
    item->SetColor(item->AllDay() ? Look().base : SlotCodeColor(item->codeID));
    item->SetResourceKey(QString::number(key));
    item->SetResourceID(key);
    item->SetUnitID(row.Get<UnitID>("UnitID"));
    item->SetPrivate(row.Bool("Private"));
    item->SetNotified(row.Bool("Notified"));
    item->SetArrived(row.Bool("Arrived"));
    item->SetCancelled(!row.IsNull("CancelType"));
    if (OnFillItem) {
        OnFillItem(item, row);
    } else if (const int patients = row.Int("PatientCount")) {
        item->title = patients == 1 ? row.Text("PatientName") + ' ' + row.Text("CodeNumber") : QString::number(patients) + ' ' + tr("Patients");
        item->details = row.Text("Why");
    } else {
        item->title = row.Text("Why");
    }
    if (!editMode)
        MarkItem(item, row);
    item->SaveState();
}

void TZVPlannerSource::ForgetResource(int key, DateTime from, DateTime to)
{
    const DateTime first = from.Day(), last = std::max(from, to).Day();
    const Update update(this);
    DeleteItems([&](const TSPPlanItem *item) {
        return item->ResourceID() == key && item->StartTime() < last.AddDays(1) && item->LastDay() >= first && (!editMode || IsForeign(item));
    });
    requests_[key].Remove(first, last);
    freeSlots_.Invalidate(key, first, last);
    Changed();
}

void TZVPlannerSource::RefreshResource(int key, DateTime from, DateTime to)
{
    const Update update(this);
    ForgetResource(key, from, to);
    RequestRange(key, from, std::max(from, to));
}

TSPPlanItem *TZVPlannerSource::FindItemByID(const QString &id) const
{
    const auto found = std::ranges::find(Items(), id, &TSPPlanItem::id);
    return found == Items().end() ? nullptr : *found;
}

void TZVPlannerSource::ClearItems()
{
    const Update update(this);
    DeleteItems([](const TSPPlanItem *) { return true; });
    requests_.clear();
    Changed();
}

bool TZVPlannerSource::IsTimeFree(const QString &excludeID, int key, DateTime start, DateTime end) const
{
    return std::ranges::none_of(Items(), [&](const TSPPlanItem *item) {
        return item->ResourceID() == key && !item->AllDay() && !item->Cancelled() && Overlaps(item, start, end) && item->id != excludeID;
    });
}

const QList<TzvSlotCode> &TZVPlannerSource::SlotCodes()
{
    if (!slotCodes_) {
        QList<TzvSlotCode> codes;
        for (Recordset rows = Ask(&ITmClient::GetCodes); !rows.Eof(); rows.Next())
            codes << TzvSlotCode{rows.Int("TmCodeID"), rows.Text("Name"), rows.Text("Description"), IntToColor(rows.Int("Color")),
                                 rows.Bool("Active"), rows.Int("DefLength")};
        std::ranges::sort(codes, {}, &TzvSlotCode::tmCodeID);
        slotCodes_ = std::move(codes);
    }
    return *slotCodes_;
}

const TzvSlotCode *TZVPlannerSource::FindSlotCode(int code)
{
    const auto found = std::ranges::find(SlotCodes(), code, &TzvSlotCode::tmCodeID);
    return found == SlotCodes().end() ? nullptr : &*found;
}

QColor TZVPlannerSource::SlotCodeColor(int code)
{
    const TzvSlotCode *found = FindSlotCode(code);
    return found ? found->color : QColor();
}

QString TZVPlannerSource::SlotCodeName(int code)
{
    const TzvSlotCode *found = FindSlotCode(code);
    return found ? found->name : QString();
}

void TZVPlannerSource::RequestFreeSlots(const TSPPlannerResource &resource, DateTime from, DateTime to)
{
    freeSlots_.FillPeriod(resource.unitID, resource.resourceID, from, to);
}

QList<TzvEmptySlotsCache::Slot> TZVPlannerSource::FetchFreeSlots(UnitID unit, int key, DateTime from, DateTime to)
{
    QList<TzvEmptySlotsCache::Slot> found;
    for (Recordset rows = Ask(&ITmClient::GetFreeSlots, unit, RoomOfKey(key), UserOfKey(key), from, to); !rows.Eof(); rows.Next()) {
        const int code = rows.Int("TmCodeID");
        found << TzvEmptySlotsCache::Slot{rows.Date("Start"), code, SlotCodeName(code), SlotCodeColor(code)};
    }
    return found;
}
