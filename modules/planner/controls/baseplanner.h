#pragma once
#include "modules/planner/controls/displayitems.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"

class TzvDragObject;

enum TSPWeekStart { wsSunday, wsMonday };
enum TSPSelectionFlow { sfHorizontal, sfVertical };
enum TSPFilterKind { flNormal = 1, flAllDay = 2, flPrivate = 4 };
enum PlanItemPart { hpNothing, hpLeftEdge, hpTopEdge, hpRightEdge, hpBottomEdge, hpGrip, hpBody };

// The grid under every view of the book: areas, rows and columns, selection, mouse, keys and dragging. What a cell means is left to
// the views. A cell is a QPoint of column and row; points are those of viewport().
class TSPBasePlanner : public QAbstractScrollArea {
    Q_OBJECT

public:
    static constexpr int allDayRow = -1, noRow = -2;

    struct ItemPlace {
        QRect rect;
        bool extendsBefore = false, extendsAfter = false;
    };
    struct CellDates {
        DateTime start, end;    // empty outside the grid
    };

    bool allowItemEdit = true, allowCellSelect = true, copyOnDrop = false;
    std::function<void(const TSPPlanItem *item, QString &text)> OnItemHint;
    std::function<void(const TSPPlannerResource &resource, QString &text, DateTime date)> OnHeaderHint;
    std::function<bool(const TSPPlanItem *item, QPainter &painter, const ItemPlace &place, bool selected, bool hot)> OnDrawItem;   // true: drawn
    std::function<bool(TSPBasePlanner *from, const TzvDragObject *object, QPoint at)> OnDragOver;       // one of the two; false refuses
    std::function<bool(QKeyEvent *event)> OnKeyDown;            // true: taken
    std::function<bool(QWheelEvent *event)> OnMouseWheel;

    TZVPlannerSource *Source() const { return source_; }
    void SetSource(TZVPlannerSource *source);
    const QList<TSPPlannerResource> &Resources() const { return resources_; }
    void SetResources(const QList<TSPPlannerResource> &resources);      // RequestData loads what they need
    void AddResource(const TSPPlannerResource &resource) { SetResources(resources_ + QList{resource}); }
    int IndexOfResource(UnitID unit, int key) const;
    TSPGroupBy GroupBy() const { return groupBy_; }
    void SetGroupBy(TSPGroupBy groupBy);
    void SetWeekStart(TSPWeekStart start);
    void SetFilter(int kinds);
    void SetBackgroundColor(const QColor &color);
    bool Active() const { return active_; }
    void SetActive(bool active);
    void SetOtherUnitShowGrayed(bool grayed);
    bool CanEdit() const { return source_ && source_->CanEdit() && allowItemEdit; }
    virtual void RequestData() = 0;
    virtual CellDates ShownDays() const = 0;                    // the first and the last
    bool IsRead() const;                                        // false while a day is shown of which the server has not told what is taken or free

    // Rows and cells
    int ColumnCount() const { return int(columns_.size()); }
    int RowCount() const { return rowCount_; }
    int TopRow() const { return topRow_; }
    void SetTopRow(int row);
    int VisibleRows() const;
    virtual bool IsValidCell(int col, int row) const;
    virtual QPoint CellFromPoint(QPoint at) const;              // column -1 and noRow outside
    virtual QRect CellRect(int col, int row) const;
    virtual CellDates GetCellDates(int col, int row) const = 0;
    virtual const TSPPlannerResource *GetCellResource(int col, int row) const = 0;
    virtual DateTime DateAtPos(QPoint at) const;
    virtual const TSPPlannerResource *ResourceAtPos(QPoint at) const;
    virtual TSPPlanItem *ItemAt(QPoint at) const = 0;
    virtual const TSPDisplayItem *FindDisplayItem(const TSPPlanItem *item, int col, int row) const = 0;     // column below 0: anywhere
    ItemPlace GetItemRect(const TSPPlanItem *item, int col, int row) const;
    virtual PlanItemPart HitPart(const TSPPlanItem *item, QPoint at) const { return hpNothing; }
    virtual QString HintAt(QPoint at) const;
    static QString TimeSpanText(const TSPPlanItem *item);

    // Selected cells
    int FocusCol() const { return focus_.x(); }
    int FocusRow() const { return focus_.y(); }
    DateTime FocusCellStart() const { return GetCellDates(FocusCol(), FocusRow()).start; }
    const TSPPlannerResource *FocusCellResource() const;
    QPoint SelStart() const { return selStart_; }
    QPoint SelEnd() const { return selEnd_; }
    void SetSelection(QPoint start, QPoint end);
    void FocusCell(int col, int row);                           // and selects it alone
    virtual void FocusFirstCell() { FocusCell(0, topRow_); }
    bool IsCellSelected(int col, int row) const;
    bool HasCellSelection() const { return hasCellSelection_; }
    void ClearCellSelection();
    void MoveFocus(Qt::Key key, bool extend);

    // Selected items
    QList<TSPPlanItem *> SelectedItems() const;
    int SelectedCount() const { return int(SelectedItems().size()); }
    TSPPlanItem *SelectedItem(int index = 0) const { return SelectedItems().value(index); }
    bool IsSelected(const TSPPlanItem *item) const;
    void ClearSelectedItems();
    bool SelectItem(TSPPlanItem *item);                         // adds it; false when it is not shown
    bool SelectItemAt(TSPPlanItem *item, int col, int row);
    bool SelectItemByID(const QString &id);
    TSPPlanItem *HotItem() const { return hot_; }

    // What a drag of a planner's selected items does at a point of this one
    bool DragOver(TSPBasePlanner *from, QPoint at);
    void Drop(TSPBasePlanner *from, QPoint at);

signals:
    void OnMouseDown(Qt::MouseButton button, QPoint at);        // after the selection has followed
    void OnMouseUp(Qt::MouseButton button, QPoint at);
    void OnEnter();
    void OnClick();
    void OnDblClick();
    void OnSelectionChanged();                                  // of cells or items, by whatever means
    void OnItemUpdated(TSPBasePlanner *from, TSPPlanItem *item);        // moved or resized; a drop that nobody hears of is posted
    void OnDragDrop(const TzvDragObject &object, QPoint at);
    void OnCopy();
    void OnCut();
    void OnPaste();

protected:
    struct TSPPlannerColumn {
        int left = 0, right = 0;
        QColor backColor;
    };
    struct Shown {              // an item with the column and time at which it is drawn
        TSPPlanItem *item;
        UnitID unit;
        int key;
        double offset;
    };

    explicit TSPBasePlanner(QWidget *parent);

    virtual void LayoutChanged() = 0;                           // columns and lists anew, then the items
    virtual void SourceChanged() { BuildItems(); }
    virtual void BuildItems() = 0;
    virtual void CalcLayout();
    virtual void ShowColumn(int col) {}                         // where not all have room
    virtual void Paint(QPainter &painter) = 0;
    virtual bool HasLoaded(const TSPPlannerResource &resource, DateTime from, DateTime to) const { return source_->HasLoaded(resource.resourceID, from, to); }
    virtual ItemPlace GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const = 0;
    virtual bool IsInItemArea(QPoint at) const { return true; }

    bool Grouped() const { return groupBy_ != grNone && !resources_.isEmpty(); }
    bool IsItemVisible(const TSPPlanItem *item) const;          // by the filter
    QList<Shown> WithDragged(const QList<TSPPlanItem *> &items, DateTime from, DateTime to) const;
    void SpreadColumns(int left, int right);
    int LineHeight() const { return fontMetrics().height(); }
    int CharWidth() const { return fontMetrics().averageCharWidth(); }
    int RowTop(int row) const;                                  // on the screen
    QDate WeekStartOf(QDate day) const;
    bool ShowsCellSelection() const { return hasCellSelection_ && SelectedCount() == 0; }
    QColor CellColor(const QColor &own) const;
    void RequestAndShow(const std::function<void(const TSPPlannerResource &)> &request);
    bool DoDrawItem(const TSPPlanItem *item, QPainter &painter, const ItemPlace &place) const;
    void InvalidateItems() { viewport()->update(); }

    bool event(QEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    QPointer<TZVPlannerSource> source_;
    QList<TSPPlannerResource> resources_;
    QList<TSPPlannerColumn> columns_;
    int rowCount_ = 1, headerRows_ = 1, subHeaderRows_ = 0, timeBarChars_ = 0;
    bool fitRows_ = false;
    QRect header_, subHeader_, corner_, timeBar_, grid_;
    TSPSelectionFlow selectionFlow_ = sfVertical;
    TSPWeekStart weekStart_ = wsMonday;
    QColor backgroundColor_;
    bool otherUnitShowGrayed_ = false;
    bool requesting_ = false;

private:
    enum class Edge { None, Start, End };
    struct Target {             // of a drag
        QPointer<TSPBasePlanner> from;
        double offset = 0;
        UnitID unit{-1};
        int key = -1;
        bool operator==(const Target &) const = default;
    };

    int IndexOf(QPoint cell) const;
    bool MayChange(const TSPPlanItem *item) const;
    void SetSelectedItems(const QList<TSPPlanItem *> &items);
    void Resize(QPoint cell);
    void Hover(QPoint at);
    void BeginDrag();
    std::optional<Target> TargetAt(TSPBasePlanner *from, QPoint at) const;
    void ShowTarget(const Target &target);

    TSPGroupBy groupBy_ = grResource;
    int filter_ = flNormal | flAllDay | flPrivate;
    bool active_ = true, hasCellSelection_ = false;
    int topRow_ = 0, wantedTopRow_ = 0, wheelRest_ = 0;
    QList<int> rowTops_;        // one more than rows
    QPoint selStart_, selEnd_, anchor_, focus_, pressedAt_;
    QList<QPointer<TSPPlanItem>> selected_;
    QPointer<TSPPlanItem> hot_;
    Edge resizing_ = Edge::None;
    bool pressed_ = false, moved_ = false, layingOut_ = false;
    Target target_;
};
