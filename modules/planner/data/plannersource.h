#pragma once
#include "core/base/templateslots.h"
#include "frames/shownrows.h"
#include "modules/planner/data/customsource.h"
#include "modules/planner/data/freeslots.h"
#include "modules/planner/data/templateperiod.h"

// An appointment type.
struct TzvSlotCode {
    int tmCodeID = -1;
    QString name, description;
    QColor color;
    bool active = false;
    int defLength = 0;          // minutes
};

// The numbers of a source's pictures.
enum PlanIcon {
    piPatient = 0, piAttachment = 1, piPrivate = 38, piLinked = 39, piNotNotified = 40, piHidden = 41, piArrived = 42, piRepetition = 43,
    piOverride = 44, piInterpreter = 53, piTentative = 59, piSeries = 61, piOtherUnit = 62, piGroup = 66
};

// The appointments, working times and free slots of the server, as planners show them.
class TZVPlannerSource : public TSPCustomSource {
    Q_OBJECT

public:
    explicit TZVPlannerSource(QObject *parent = nullptr);       // with the book's pictures: leave images as they are
    ~TZVPlannerSource() override;

    std::function<void(const TSPPlanItem *item, QString &text)> OnGetItemUnitName;
    std::function<void(TSPPlanItem *item, const Recordset &row)> OnFillItem;        // title and details

    // The source of an editor. Its own items are those that it made with NewItem and those of the edited id; the rest is foreign.
    bool editMode = false;
    QString editedItemID, reservationID;
    // A refresh leaves the own ones alone.
    std::function<bool(const TSPPlanItem *item)> OnIsForeign;       // in place of that rule
    bool IsForeign(const TSPPlanItem *item) const;

    // Appointments
    void ForgetResource(int key, DateTime from, DateTime to);       // so that they are read when somebody asks for them
    void RefreshResource(int key, DateTime from, DateTime to);      // reads these days anew and forgets their free slots
    TSPPlanItem *FindItemByID(const QString &id) const;
    void ClearItems();
    bool IsTimeFree(const QString &excludeID, int key, DateTime start, DateTime end) const;     // by what is loaded

    // Types
    const QList<TzvSlotCode> &SlotCodes();
    const TzvSlotCode *FindSlotCode(int code);
    QColor SlotCodeColor(int code);                     // none for an unknown type
    QString SlotCodeName(int code);

    // Free slots
    const TzvEmptySlotsCache &FreeSlots() const { return freeSlots_; }
    void RequestFreeSlots(const TSPPlannerResource &resource, DateTime from, DateTime to);

    // Template cycles (templates.cpp)
    const QList<TzvTemplatePeriod *> &TemplatePeriods() const { return periods_; }      // the deleted ones too
    TzvTemplatePeriod *AddTemplatePeriod(UnitID unit, int key);
    void DeleteTemplatePeriod(TzvTemplatePeriod *period);
    TzvTemplatePeriod *FindTemplatePeriod(int id) const;
    void SortTemplatePeriods();
    void LoadTemplatePeriods(const TSPPlannerResource &resource, bool reload);          // a reload frees the former ones
    void SaveTemplatePeriods(UnitID unit, int key);     // may be repeated after a failure
    void ClearTemplates();                              // cycles, ranges, slots and free slots of all columns; planners must request anew
    TzvTemplatePeriod *GetDayOverride(const TSPPlannerResource &resource, DateTime day);
    void ClearDayOverride(const TSPPlannerResource &resource, DateTime day);
    bool IsDayOverridden(const TSPPlannerResource &resource, DateTime day) const;
    QList<TSPPlanItem *> ShownTemplateItems() const;    // of the cycles that are shown

    // Their blocks on the days that were requested. They are made anew whenever a cycle or one of its items has changed.
    void RequestTemplates(const TSPPlannerResource &resource, bool reload, DateTime from, DateTime to);
    void ReleaseTemplateRanges(UnitID unit, int key);
    const QList<TSPPlanItem *> &TemplateItems() const { return templateItems_; }
    TSPPlanItem *FindTemplateItem(UnitID unit, int key, DateTime time) const;
    TSPPlanItem *FindTemplateItemAt(const TSPPlannerResource &resource, DateTime time) const;

    struct FreeSlot {
        DateTime start, end;
        int code = noCode;
    };
    bool HasWorkingTimes(const TSPPlannerResource &resource, int code);
    // Slots in the working times of those who have any for this type, free for all, earliest first. Searches week by week until it has more than 15.
    QList<FreeSlot> FindFreeTemplateSlots(const QString &excludeID, const QList<TSPPlannerResource> &resources, bool forward, int code,
                                          int minutes, DateTime startDate);

private:
    using Column = std::pair<UnitID, int>;

    void DoRequest(int key, DateTime from, DateTime to) override { LoadAppointments(key, from, to); }
    void DoItemChanged(TSPPlanItem *item) override;
    void BeforeChange() override;
    void LoadAppointments(int key, DateTime from, DateTime to);
    void FillItem(TSPPlanItem *item, int key, const Recordset &row);
    QList<TzvEmptySlotsCache::Slot> FetchFreeSlots(UnitID unit, int key, DateTime from, DateTime to);
    void PeriodChanged(const TzvTemplatePeriod *period);
    void GenerateTemplateItems(Column column, DateTime from, DateTime to);
    QList<TzvTemplatePeriod *> PeriodsOf(Column column) const;
    QList<TemplateCycle> CyclesFor(const TSPPlannerResource &resource, int code);

    std::optional<QList<TzvSlotCode>> slotCodes_;
    TzvEmptySlotsCache freeSlots_;
    QSet<const TSPPlanItem *> loaded_;                  // what came from the server
    QList<TzvTemplatePeriod *> periods_;
    QList<TSPPlanItem *> templateItems_;
    std::map<Column, TSPRequests> templateRequests_;
    std::set<Column> periodsRead_, stale_;
    std::map<Column, std::array<ShownRows, 2>> shownPeriods_;       // as they were read; until they are saved
    friend class TzvTemplatePeriod;
};
