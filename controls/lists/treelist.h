#pragma once
#include "controls/imagelist.h"
#include "controls/style.h"
#include "core/base/guarded.h"

// The list of every overview and of many dialogs: rows in a tree, cells in columns, ticks, group headings. It takes its colours from
// the look of the program. Lists of records are filled through a RowModel (rowmodel.h), all others row by row:
//
//     list->AddColumn(tr("Name"), 200).SetAutoWidth(true);
//     UpdateLock lock(list);
//     TZVTreeListRow *group = list->AddRow(0, true, tr("Units"));
//     group->SetRowKind(rkGroup);
//     group->AddChild(unit.name)->SetData(unit.id.value);
//
// A column with an input (termeditors.h) is edited in place: by a click, by F2, or by typing.
//
//     list->AddColumn(tr("Quantity"), 60).SetInput(CellInput::Masked("\\d{1,3}"));
//     on(list, &TZVTreeList::Modified, this, &Frame::DataChanged);
//     on(list, &TZVTreeList::CellEdited, this, &Frame::UpdateCost);

struct CellInput;
class TZVTermEditor;
class TZVCustomTreeList;
class TZVTreeListCell;
class TZVTreeListRow;

enum TreeRowKind { rkOrdinary, rkGroup };
constexpr int imageToSign = -2;         // in place of an image: an amber cell with a bar, for what the user could sign
enum TTreeListOption {
    tgoChecked = 1,
    tgoCheckParent = 2,         // parents are ticked with their children
    tgoColorParent = 4,         // and have the tab colour
    tgoKeepOpen = 8,            // only headings can be closed: what stands below a record always shows
};

class TZVTreeListColumn {
public:
    TZVTreeListColumn &SetCaption(const QString &caption);
    TZVTreeListColumn &SetWidth(int width);             // for the program's usual font; never less than the caption needs
    TZVTreeListColumn &SetMinWidth(int width);
    TZVTreeListColumn &SetVisible(bool on);             // hidden columns carry keys
    TZVTreeListColumn &SetAlignment(int alignment);     // 0 left, 1 right, 2 centred
    TZVTreeListColumn &SetAutoWidth(bool on);           // takes a share of the spare width
    TZVTreeListColumn &SetSingleLine(bool on);          // line breaks become blanks
    TZVTreeListColumn &SetImages(const ImageList *images);
    TZVTreeListColumn &SetGlyph(const QIcon &glyph);    // in the heading
    TZVTreeListColumn &SetTag(int tag);                 // 1 also stands for single-line
    TZVTreeListColumn &SetInput(const CellInput &input);
    const QString &GetCaption() const { return caption_; }
    int GetWidth() const;                               // as it stands on the screen
    bool GetVisible() const { return visible_; }
    int GetTag() const { return tag_; }

private:
    friend TZVCustomTreeList;
    friend TZVTreeListCell;
    friend class TZVCustomcxTreeList;
    friend class TreeListModel;
    TZVTreeListColumn(TZVCustomTreeList *list, int index) : list_(list), index_(index) {}
    TZVCustomTreeList *list_;
    QString caption_;
    QIcon glyph_;
    std::shared_ptr<CellInput> input_;
    const ImageList *images_ = nullptr;
    int index_, width_ = 80, minWidth_ = 0, alignment_ = 0, tag_ = 0;
    bool visible_ = true, autoWidth_ = false, singleLine_ = false;
};

class TZVTreeListCell {
public:
    void SetText(const QString &text);
    const QString &GetText() const { return text_; }
    void SetImageIndex(int index);                      // -1: none
    int GetImageIndex() const { return image_; }
    void SetColor(const QColor &color);
    ListFont &GetFont();                                // its own from now on, at first that of the row

private:
    friend TZVTreeListRow;
    friend class TZVCustomcxTreeList;
    TZVTreeListCell(TZVTreeListRow *row, int column) : row_(row), column_(column) {}
    TZVTreeListRow *row_;
    QString text_;
    std::unique_ptr<ListFont> font_;
    QColor color_;
    int column_, image_ = -1;
};

// Stays valid until it is deleted. It is the grid's node as well.
class TZVTreeListRow {
public:
    TZVTreeListCell *GetCell(int column);               // nullptr past the last column
    QString GetText(int column) const;                  // also of a record that has no cells
    TZVTreeListRow *AddChild(const QString &text = {});
    void SetRowKind(int kind);                          // rkGroup: painted as a heading across the row, never ticked
    int GetRowKind() const { return kind_; }
    void SetChecked(bool on);                           // does not ask OnCanCheck
    bool GetChecked() const { return checked_; }
    void SetTicked(int column, bool on);                // a cell of the kind Tick; "checked" is the box of the whole row
    bool GetTicked(int column) const;
    void SetCanCheck(bool on);
    bool GetCanCheck() const { return canCheck_ && enabled_ && kind_ != rkGroup; }
    void SetEnabled(bool on);
    bool GetEnabled() const { return enabled_; }
    void SetExpanded(bool on);                          // applied by ExpandRows and at the end of an update
    bool GetExpanded() const { return expanded_; }
    void SetHasChildren(bool on);                       // the button to expand it, before there are children
    bool HasChildren() const { return hasChildren_ || !children_.empty(); }
    void SetColor(const QColor &color);
    ListFont &GetFont();

    int GetLevel() const;
    int GetIndex() const;                               // over all levels, whether expanded or not
    TZVTreeListRow *GetParent() const;                  // nullptr for a top row
    TZVTreeListRow *GetNext() const;                    // in the order of the indexes
    int GetChildCount() const { return int(children_.size()); }
    TZVTreeListRow *GetChild(int index) const { return children_[index].get(); }

    void SetTag(int tag) { tag_ = tag; }
    int GetTag() const { return tag_; }
    void SetData(int data) { data_ = data; }            // of a record: its place in the row model
    int GetData() const { return data_; }
    void SetObject(std::any object) { object_ = std::move(object); }
    const std::any &GetObject() const { return object_; }

private:
    friend TZVCustomTreeList;
    friend TZVTreeListCell;
    friend class TZVCustomcxTreeList;
    friend class TreeListModel;
    explicit TZVTreeListRow(TZVCustomTreeList *list) : list_(list) {}
    TZVCustomTreeList *list_;
    TZVTreeListRow *parent_ = nullptr;                  // a top row hangs below the list's root
    std::vector<std::unique_ptr<TZVTreeListRow>> children_;
    std::vector<std::unique_ptr<TZVTreeListCell>> cells_;
    std::unique_ptr<ListFont> font_;
    std::any object_;
    QColor color_;
    int place_ = 0, index_ = -1, tag_ = 0, data_ = -1;
    signed char kind_ = rkOrdinary;
    bool checked_ = false, canCheck_ = true, enabled_ = true, expanded_ = false, hasChildren_ = false, selected_ = false;
};

// Records behind the rows: their texts are asked for when they are painted, nothing is copied into cells.
class RowSource {
public:
    virtual ~RowSource() = default;
    virtual QString Text(const TZVTreeListRow &row, int column) const = 0;
    virtual QString Key(const TZVTreeListRow &row) const = 0;           // tells one record from another, also after a reload
    virtual int ImageIndex(const TZVTreeListRow &row, int column) const = 0;
    virtual std::vector<int> Order(const std::vector<const TZVTreeListRow *> &rows, int column) const = 0;       // places in ascending order
};

// The grid inside the list. Frames bind its events: on(list->SubTreeList, &TZVCustomcxTreeList::SelectRow, this, &Frame::TreeListSubTreeListSelectRow).
class TZVCustomcxTreeList : public QTreeView {
    Q_OBJECT
public:
    // Reports a selection only when it has settled for 200 ms and its key differs from the last reported one.
    void SetSelectRowTimer(bool on);
    void SetSelectRowKeyColumn(int column);             // -1: the row's index is the key
    void ResetSelectRow();                              // the next selection is reported even when it is the same row
    void SetIncSearch(int column, bool expand = false); // typed letters find the next row that begins with them; -1: off
    void SetMultiSelect(bool on);
    void SetRowHeight(int height);
    void SetSortByHeader(bool on) { sortByHeader_ = on; }       // at first on
    void SetDragMode(bool drag, bool drop);             // rows can be dragged away; other rows can be dropped here
    std::function<void(TZVTreeListRow *row, bool &allow)> OnCanCheck;       // asked before the user sets a tick
    std::function<QString()> WhyEmpty;                  // stands in the list while it has no rows: what has to be chosen, and where
    void Copy();                                        // the selected rows' visible texts, parted by tabs
    void Paste();

signals:
    void Click();
    void DblClick();
    void RowDblClick(TZVTreeListRow *row);
    void ContextPopup(const QPoint &at);                // in the coordinates of the grid
    void KeyDown(QKeyEvent *event);                     // an accepted event goes no further
    void KeyUp(QKeyEvent *event);
    void Enter();
    void Exit();
    void MouseDown(QMouseEvent *event);
    void MouseMove(QMouseEvent *event);
    void FocusedNodeChanged(TZVTreeListRow *row);
    void SelectionChanged();
    void Expanding(TZVTreeListRow *row, bool &allow);   // children are loaded here when the row has none
    void Expanded(TZVTreeListRow *row);
    void Collapsed(TZVTreeListRow *row);
    void ColumnHeaderClick(int column);
    void StartDrag(bool &allow);                        // of the selected rows
    void DragOver(QDropEvent *event, TZVTreeListRow *target, bool &accept);
    void DragDrop(QDropEvent *event, TZVTreeListRow *target);
    void SelectRow();
    void RowCheck(TZVTreeListRow *row);                 // after its tick changed

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void drawRow(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paintEvent(QPaintEvent *event) override;
    void keyboardSearch(const QString &) override {}    // ours is Search
    bool viewportEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    bool edit(const QModelIndex &, EditTrigger, QEvent *) override { return false; }        // ours is OpenCell
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    bool event(QEvent *event) override;

private:
    friend TZVCustomTreeList;
    friend TZVTreeListColumn;
    friend class TreeListModel;
    explicit TZVCustomcxTreeList(TZVCustomTreeList *list);
    struct Cell;
    Cell Layout(const TZVTreeListRow *row, int column, const QRect &line) const;
    void PaintCell(QPainter *painter, const TZVTreeListRow *row, int column, const QRect &line) const;
    bool OnTick(const TZVTreeListRow *row, QPoint at) const;
    bool IsSelected(const TZVTreeListRow *row) const;
    TZVTreeListRow *RowAt(QPoint at) const;
    bool HasButton(const TZVTreeListRow *row) const;
    bool OnButton(const TZVTreeListRow *row, QPoint at) const;
    void Open(TZVTreeListRow *row, bool on);
    void Tick(TZVTreeListRow *row, bool on);
    void ToggleTicks();
    bool Search(const QString &text);
    void Report();
    void UseEditors();
    QWidget *Editor() const;
    std::optional<CellInput> InputOf(const TZVTreeListRow *row, int column) const;
    bool CanEdit(const TZVTreeListRow *row, int column) const;
    bool IsTickCell(const TZVTreeListRow *row, int column) const;
    int NextEditable(const TZVTreeListRow *row, int column, int step) const;
    int EditColumn() const;
    void GoToColumn(int column);
    bool OpenCell(int column);
    void ToggleCell(int column);
    void ClickCell(TZVTreeListRow *row, int column);
    bool KeyInCell(QKeyEvent *event);
    void GoOnInCell();
    bool PaintInput(QPainter *painter, const TZVTreeListRow *row, int column, const QRect &all, const QRect &text) const;
    TZVCustomTreeList *list_;
    TZVTermEditor *editors_ = nullptr;
    QTimer timer_;
    std::optional<QString> reported_;
    QString search_;
    QElapsedTimer searched_;
    TZVTreeListRow *pressedTick_ = nullptr;
    int keyColumn_ = -1, searchColumn_ = -1, rowHeight_ = 0;
    bool timerOn_ = false, searchExpands_ = false, sortByHeader_ = true, pressedCell_ = false;
    enum { Nothing, InCell, Behind } justTyped_ = Nothing;      // in a cell that Enter has closed; on behind it, which was refused
    QPersistentModelIndex left_;                        // the cell in which the user was typing when another window came to the front
    int leftAt_ = 0;                                    // the place of the caret in it
};

class TZVCustomTreeList : public QWidget {
    Q_OBJECT
public:
    explicit TZVCustomTreeList(QWidget *parent = nullptr);
    ~TZVCustomTreeList() override;
    TZVCustomcxTreeList *const SubTreeList;

    void SetColCount(int count);
    int GetColCount() const { return int(columns_.size()); }
    TZVTreeListColumn &AddColumn(const QString &caption, int width);
    TZVTreeListColumn *GetColumn(int index) const;      // nullptr outside
    void FitColumns();                                  // again by itself when the list is resized

    // Level 0 appends a top row, a higher level a child of the last row of the level above.
    TZVTreeListRow *AddRow(int level = 0, bool expand = false, const QString &text = {});
    TZVTreeListRow *AddRowAtLevel(int level, const QString &text) { return AddRow(level, false, text); }
    void DeleteRow(int index);                          // with its children
    void Clear();
    int GetRowCount() const;                            // of all levels
    TZVTreeListRow *GetRow(int index) const;            // nullptr outside
    TZVTreeListCell *GetCell(int column, int row) const;
    int GetSelectedRow() const;                         // the focused row, -1 for none
    TZVTreeListRow *GetFocusedRow() const;
    std::vector<TZVTreeListRow *> GetSelectedRows() const;      // in the order of the list
    void SetSelectedRow(int index);                     // nothing for an index outside
    int FindRow(int column, const QString &text) const; // also below closed rows and in hidden columns; -1 for none
    void SelectFirstRow();                              // that is no heading
    void GoOn();                                        // to what stands now where the selected row has gone, as the arrow keys do
    bool HasRecords() const;                            // rows that are no headings
    int GetCheckedCount() const;
    std::vector<TZVTreeListRow *> GetCheckedRows() const;
    void UncheckAll();
    void ExpandRows();
    void FullExpand();
    void FullExpand(TZVTreeListRow *row);

    void BeginUpdate();                                 // better UpdateLock: an exception then leaves no frozen list
    void EndUpdate();
    void SetImages(const ImageList *images) { images_ = images; }
    const ImageList *GetImages() const { return images_; }
    void SetOptions(int options);                       // TTreeListOption
    int GetOptions() const { return options_; }
    void SortBy(int column, Qt::SortOrder order = Qt::AscendingOrder);      // within each group
    void Sort();                                        // again, after rows have changed
    void SetOnCopy(std::function<void()> handler) { onCopy_ = std::move(handler); }
    void SetOnPaste(std::function<void()> handler) { onPaste_ = std::move(handler); }

    // Asked for each cell of a column with an input, also when it is painted. It may change the input (the choices of this row); false
    // refuses the cell, and a refused tick is not drawn.
    std::function<bool(const TZVTreeListRow *row, int column, CellInput &input)> OnCanEdit;
    void SetReadOnly(bool on);                          // all cells; their ticks are still drawn
    bool GetReadOnly() const { return readOnly_; }
    bool EditCell(TZVTreeListRow *row, int column);     // gives it the focus and opens it; false when it cannot be edited
    void CommitCell();                                  // the open one; saving a frame and OK of a dialog do that by themselves
    void CancelCell();

    void SetSource(const RowSource *source);            // for RowModel

signals:
    void Modified();                                    // already at the first key in a cell, so that Save can be pressed
    // The cell has its new text. With a RowModel, write it into the record here: the next Load shows the records again.
    void CellEdited(TZVTreeListRow *row, int column, const QString &before);

private:
    friend TZVTreeListRow;
    friend TZVTreeListCell;
    friend TZVTreeListColumn;
    friend TZVCustomcxTreeList;
    friend class TreeListModel;
    void Repaint();
    void Number() const;
    void ShowColumn(const TZVTreeListColumn &column);
    TZVTreeListRow *Append(TZVTreeListRow *parent);
    QModelIndex IndexOf(const TZVTreeListRow *row) const;
    QModelIndex ShownIndexOf(const TZVTreeListRow *row) const;          // in the first column that is not hidden
    void Focus(TZVTreeListRow *row);
    void TakeEdit(TZVTreeListRow *row, int column, const QString &text);
    void TellEdit();
    struct Edit {
        TZVTreeListRow *row = nullptr;
        int column = 0;
        QString before;
    } edit_;
    std::vector<std::unique_ptr<TZVTreeListColumn>> columns_;
    std::unique_ptr<TZVTreeListRow> root_;
    TZVTreeListRow *focus_ = nullptr;
    mutable std::vector<TZVTreeListRow *> order_;       // by index; made anew when rows have moved
    mutable bool numbered_ = true;
    const ImageList *images_ = nullptr;
    const RowSource *source_ = nullptr;
    class TreeListModel *model_;
    std::function<void()> onCopy_, onPaste_;
    int options_ = 0, place_ = -1, updates_ = 0, sortColumn_ = -1, editColumn_ = -1;
    bool restoring_ = false, focusMoved_ = false, readOnly_ = false, holdsEdit_ = false;
    Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
};

class TZVTreeList : public TZVCustomTreeList {
    Q_OBJECT
public:
    using TZVCustomTreeList::TZVCustomTreeList;
};

// An update that also ends when an exception leaves it.
class UpdateLock {
public:
    explicit UpdateLock(TZVCustomTreeList *list) : list_(list) { list->BeginUpdate(); }
    ~UpdateLock() { list_->EndUpdate(); }
    UpdateLock(const UpdateLock &) = delete;
    UpdateLock &operator=(const UpdateLock &) = delete;

private:
    TZVCustomTreeList *list_;
};
