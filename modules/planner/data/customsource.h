#pragma once
#include "modules/planner/data/planitem.h"

class ImageList;

// Whole days that have been asked for; both ends count.
class TSPRequests {
public:
    struct TSPRequest {
        DateTime from, to;
        bool operator==(const TSPRequest &) const = default;
    };
    const QList<TSPRequest> &Ranges() const { return ranges_; }
    QList<TSPRequest> Missing(DateTime from, DateTime to) const;
    void Add(DateTime from, DateTime to);
    void Remove(DateTime from, DateTime to);

private:
    QList<TSPRequest> ranges_;      // in order, none touching another
};

// Owns the items that planners show, and knows which days of which column it has loaded.
class TSPCustomSource : public QObject {
    Q_OBJECT

public:
    // Holds back the change signal for as long as it lives: const TSPCustomSource::Update update(source);
    class Update {
    public:
        explicit Update(TSPCustomSource *source) : source_(source) { source_->BeginUpdate(); }
        ~Update() { source_->EndUpdate(); }
        Q_DISABLE_COPY_MOVE(Update)

    private:
        TSPCustomSource *source_;
    };

    using QObject::QObject;
    ~TSPCustomSource() override;

    const ImageList *images = nullptr;
    bool readOnly = false;
    std::function<void(TSPPlanItem *item)> OnPostItem;      // stores it

    bool CanEdit() const { return !readOnly; }
    bool IsShown() const { return isSignalConnected(QMetaMethod::fromSignal(&TSPCustomSource::OnChange)); }         // by an open planner
    TSPPlanItem *NewItem();
    void DeleteItem(TSPPlanItem *item) { DeleteItems([item](const TSPPlanItem *other) { return other == item; }); }
    void DeleteItems(const std::function<bool(const TSPPlanItem *)> &goes);
    const QList<TSPPlanItem *> &Items() const;              // by time; walk through a copy when you change them
    int Count() const { return int(items_.size()); }
    void SaveStates();

    void BeginUpdate() { ++updates_; }
    void EndUpdate(bool notify = true);
    bool IsUpdating() const { return updates_ > 0; }
    void Changed();                                         // inside an update: at its end

    void RequestRange(int key, DateTime from, DateTime to); // loads the days that are not there yet
    bool HasLoaded(int key, DateTime from, DateTime to) const { return requests_.value(key).Missing(from, to).isEmpty(); }
    void RequestResourceRange(const TSPPlannerResource &resource, DateTime from, DateTime to) { RequestRange(resource.resourceID, from, to); }

signals:
    void OnChange();
    void OnItemChanged(TSPPlanItem *item);                  // every change, also while loading: never store on this
    void OnDeleteItem(TSPPlanItem *item);

protected:
    virtual void DoRequest(int key, DateTime from, DateTime to) {}
    virtual void DoItemChanged(TSPPlanItem *item) {}
    virtual void BeforeChange() {}

    QHash<int, TSPRequests> requests_;

private:
    mutable QList<TSPPlanItem *> items_;
    mutable bool sorted_ = true;
    int updates_ = 0;
    bool pending_ = false;
    friend class TSPPlanItem;
};
