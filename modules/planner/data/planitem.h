#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"

class TSPCustomSource;
class TzvTemplatePeriod;

// The key of a column of the book: the UserID of a user, or the id of a room plus this number. Such a key is no AnyUserID.
constexpr int firstRoomKey = 100000;
constexpr bool IsRoomKey(int key) { return key >= firstRoomKey; }
constexpr UserID UserOfKey(int key) { return UserID(IsRoomKey(key) ? 0 : key); }
constexpr int RoomOfKey(int key) { return IsRoomKey(key) ? key - firstRoomKey : 0; }

// Whose column it is.
class TSPPlannerResource {
public:
    UnitID unitID{-1};
    int resourceID = -1;        // the key
    int resourceType = 0;       // 0 user, 1 room
    QColor color;               // none: that of the planner
    QString name, shortName;
    int imageIndex = -1;

    bool Is(UnitID unit, int key) const { return unitID == unit && resourceID == key; }
    QString HeaderTitle(const QFontMetrics &font, int width, const QList<TSPPlannerResource> &all) const;
};

enum PlanItemKind { pkTentative = 1, pkAppointment = 2, pkSlot = 4, pkInactiveSlot = 5, pkGroupMeeting = 6 };
constexpr int noCode = -1, fixedCode = -3;      // in place of an appointment type; a fixed item is neither moved nor resized
inline constexpr char templateItemID[] = "TemplateItem";

// An appointment in one column, or a block of template slots. Every refresh frees items: hold them by QPointer, above all across a question.
class TSPPlanItem : public QObject {
public:
    struct Values {             // what SaveState keeps
        DateTime startTime{0.0}, endTime{0.0};
        bool allDay = false, isPrivate = false, notified = false;
        QString text, resourceKey;
        QColor color;
        PlanItemKind kind = pkAppointment;
        int resourceID = 0;
        UnitID unitID;
        int slotLength = 0, slotCount = 0;
    };

    explicit TSPPlanItem(TSPCustomSource *source = nullptr);        // reports to it, but is not in its list
    ~TSPPlanItem() override;

    // Carried for the owner; writing them signals nothing.
    QString id, linkID, serialID;
    int version = 0;
    QString title, details;
    int codeID = noCode;
    int groupID = 0;            // of a template slot its type, of a meeting its group appointment
    QList<int> icons;           // in the source's images
    TzvTemplatePeriod *templatePeriod = nullptr;
    std::function<void(const TSPPlanItem *item, QString &text)> OnGetDisplayText;

    TSPCustomSource *Source() const;
    DateTime StartTime() const { return now_.startTime; }
    DateTime EndTime() const { return now_.endTime; }
    double Duration() const { return now_.endTime - now_.startTime; }       // days
    DateTime LastDay() const;                           // an end at midnight belongs to the day before
    bool AllDay() const { return now_.allDay; }
    bool Private() const { return now_.isPrivate; }
    bool Notified() const { return now_.notified; }
    const QString &Text() const { return now_.text; }
    const QString &ResourceKey() const { return now_.resourceKey; }
    const QColor &Color() const { return now_.color; }
    PlanItemKind Kind() const { return now_.kind; }
    int ResourceID() const { return now_.resourceID; }
    UnitID GetUnitID() const { return now_.unitID; }
    int SlotLength() const { return now_.slotLength; }
    int SlotCount() const { return now_.slotCount; }
    bool Cancelled() const { return cancelled_; }
    bool Arrived() const { return arrived_; }
    bool IsExpected() const { return !arrived_ && !cancelled_ && now_.startTime.Day() == Today(); }
    bool ContentHidden() const { return contentHidden_; }
    bool IsFixed() const { return contentHidden_ || codeID == fixedCode; }
    const Values &Saved() const { return saved_; }
    QString GetDisplayText() const;                     // the name of its unit

    void SetStartTime(DateTime start);                  // takes the end along when it passes it
    void SetEndTime(DateTime end);                      // throws for an end before the start
    void SetTimes(DateTime start, DateTime end);        // the same for both, with one signal
    void MoveBy(double days);
    void SetSlotLength(int minutes);                    // with a count, either sets the end
    void SetSlotCount(int count);
    void SetAllDay(bool value) { Set(now_.allDay, value); }
    void SetPrivate(bool value) { Set(now_.isPrivate, value); }
    void SetNotified(bool value) { Set(now_.notified, value); }
    void SetText(const QString &value) { Set(now_.text, value); }
    void SetResourceKey(const QString &value) { Set(now_.resourceKey, value); }
    void SetColor(const QColor &value) { Set(now_.color, value); }
    void SetKind(PlanItemKind value) { Set(now_.kind, value); }
    void SetResourceID(int value) { Set(now_.resourceID, value); }
    void SetUnitID(UnitID value) { Set(now_.unitID, value); }
    void SetCancelled(bool value) { Set(cancelled_, value); }
    void SetArrived(bool value) { Set(arrived_, value); }
    void SetContentHidden(bool value) { Set(contentHidden_, value); }

    void Assign(const TSPPlanItem &other);              // not source, ids, icons and period
    void SaveState() { saved_ = now_; }
    void RestoreState();
    void Post();                                        // has the source store it
    void Changed();

private:
    template<class T> void Set(T &member, const T &value)
    {
        if (std::exchange(member, value) != value)
            Changed();
    }
    void FitEndToSlots();

    QPointer<TSPCustomSource> source_;
    Values now_, saved_;
    bool cancelled_ = false, arrived_ = false, contentHidden_ = false;
    bool listed_ = false;
    friend class TSPCustomSource;
};
