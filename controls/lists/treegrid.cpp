#include "controls/crossedout.h"
#include "controls/findtyped.h"
#include "controls/lists/celltext.h"
#include "controls/lists/treelist.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/momenttext.h"
#include "core/base/readingorder.h"

namespace {
constexpr int step = 16, pad = 4, tickPlace = 20, settle = 200;
const char rowsFormat[] = "application/x-zrk-rows";         // says only that rows are dragged: patients' names stay inside
}

// Where the parts of a cell stand.
struct TZVCustomcxTreeList::Cell {
    QRect all, tick, image, text;
    int records = 0, ticked = 0;        // the numbers behind a heading
};

static int NumberRoom(const QFontMetrics &metrics, int number)
{
    return number ? metrics.horizontalAdvance(QString::number(number)) + 12 : 0;
}

TZVCustomcxTreeList::TZVCustomcxTreeList(TZVCustomTreeList *list) : QTreeView(list), list_(list)
{
    setObjectName("SubTreeList");
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    setItemsExpandable(false);          // Open does it: children may have to be loaded first
    setExpandsOnDoubleClick(false);
    setEditTriggers(NoEditTriggers);
    setSelectionBehavior(SelectRows);
    setAllColumnsShowFocus(true);       // else only one cell of the row that the focus leaves is painted anew, and the others look selected
    setSelectionMode(SingleSelection);
    setFrameShape(NoFrame);
    setIndentation(step);
    setRootIsDecorated(false);
    timer_.setSingleShot(true);
    timer_.setInterval(settle);
    on(&timer_, &QTimer::timeout, this, &TZVCustomcxTreeList::Report);
    on(header(), &QHeaderView::sectionResized, this, [this] {
        if (!uniformRowHeights())
            scheduleDelayedItemsLayout();
    });
}

void TZVCustomcxTreeList::SetSelectRowTimer(bool on)
{
    timerOn_ = on;
    if (!on)
        timer_.stop();
}

void TZVCustomcxTreeList::SetSelectRowKeyColumn(int column)
{
    keyColumn_ = column;
}

void TZVCustomcxTreeList::ResetSelectRow()
{
    reported_.reset();
}

void TZVCustomcxTreeList::Report()
{
    const TZVTreeListRow *row = list_->focus_;
    const QString key = !row ? "none" : keyColumn_ >= 0 ? '=' + row->GetText(keyColumn_) : list_->source_ ? '=' + list_->source_->Key(*row) : QString::number(row->GetIndex());
    if (reported_ == key)
        return;
    reported_ = key;
    emit SelectRow();
}

void TZVCustomcxTreeList::SetIncSearch(int column, bool expand)
{
    searchColumn_ = column;
    searchExpands_ = expand;
}

void TZVCustomcxTreeList::SetMultiSelect(bool on)
{
    setSelectionMode(on ? ExtendedSelection : SingleSelection);
}

void TZVCustomcxTreeList::SetRowHeight(int height)
{
    rowHeight_ = height;
    scheduleDelayedItemsLayout();
}

void TZVCustomcxTreeList::SetDragMode(bool drag, bool drop)
{
    setDragEnabled(drag);
    setAcceptDrops(drop);
    setDragDropMode(drag && drop ? QTreeView::DragDrop : drag ? DragOnly : drop ? DropOnly : NoDragDrop);
}

// For a text that is a date of this desk.
static QString WithYearFirst(const QString &text)
{
    const auto day = [](DateTime date) { return DateToDisplayString(false, date); };
    DateTime date;
    if (TryParseDateTime(text, date))
        for (QString (*const write)(DateTime) : {+day, &DateTimeToShortString, &MomentText})
            if (write(date) == text) {
                const YearFirstDates forms;
                return write(date);
            }
    return text;
}

// 11/2/2026 is another day at the next desk. Lists of records write their dates anew; a cell with a text of its own has "11/2/2026 - 11/6/2026".
static QString CopiedText(const TZVTreeListRow &row, int column, const QString &ownText)
{
    QStringList parts = ownText.split(" - ");
    std::ranges::transform(parts, parts.begin(), WithYearFirst);
    const YearFirstDates forms;
    return ownText.isNull() ? row.GetText(column) : parts.join(" - ");
}

void TZVCustomcxTreeList::Copy()
{
    QStringList lines;
    for (const TZVTreeListRow *row : list_->GetSelectedRows()) {
        QStringList texts;
        for (int i = 0; i < list_->GetColCount(); ++i) {
            // GetFont would give the cell a font of its own, and what is discontinued later would not be crossed out in it.
            const TZVTreeListCell *const own = i < int(row->cells_.size()) ? row->cells_[i].get() : nullptr;
            const ListFont *const font = own && own->font_ ? own->font_.get() : row->font_.get();
            // On one line, as it is shown: pasted into a note, the rest of a drug's comment became a line of its own, and a tab in it moved its date.
            if (const QString text = CopiedText(*row, i, own ? own->text_ : QString()).remove('\r').replace('\n', ' ').replace('\t', ' '); list_->GetColumn(i)->GetVisible())
                texts << (!text.isEmpty() && font && font->strikeOut ? CrossedOut(text) : text);
        }
        lines << texts.join('\t');
    }
    if (!lines.isEmpty())
        QGuiApplication::clipboard()->setText(lines.join('\n'));
    if (list_->onCopy_)
        guarded(this, list_->onCopy_);
}

void TZVCustomcxTreeList::Paste()
{
    if (list_->onPaste_)
        guarded(this, list_->onPaste_);
}

// What the user does

TZVTreeListRow *TZVCustomcxTreeList::RowAt(QPoint at) const
{
    const QModelIndex index = indexAt(at);
    return index.isValid() ? static_cast<TZVTreeListRow *>(index.internalPointer()) : nullptr;
}

bool TZVCustomcxTreeList::HasButton(const TZVTreeListRow *row) const
{
    return row->HasChildren() && (row->GetRowKind() == rkGroup || !(list_->options_ & tgoKeepOpen));
}

bool TZVCustomcxTreeList::OnButton(const TZVTreeListRow *row, QPoint at) const
{
    const int left = columnViewportPosition(treePosition()) + row->GetLevel() * step;
    return HasButton(row) && at.x() >= left && at.x() < left + step + pad;
}

bool TZVCustomcxTreeList::OnTick(const TZVTreeListRow *row, QPoint at) const
{
    const QRect line = visualRect(list_->ShownIndexOf(row));
    return row->GetCanCheck() && Layout(row, treePosition(), line).tick.adjusted(-3, -line.height(), 3, line.height()).contains(at);
}

// Commands act on the focused row, so it always counts and looks as selected, also after Ctrl with a click or an arrow.
bool TZVCustomcxTreeList::IsSelected(const TZVTreeListRow *row) const
{
    return row->selected_ || row == list_->focus_;
}

void TZVCustomcxTreeList::mousePressEvent(QMouseEvent *event)
{
    list_->CommitCell();
    emit MouseDown(event);
    pressedTick_ = nullptr;
    pressedCell_ = false;
    TZVTreeListRow *row = RowAt(event->pos());
    if (!row)       // beside the rows: the view would drop the selection but keep the current row, and Delete would act on it unseen
        return;
    if (event->button() == Qt::LeftButton && OnButton(row, event->pos()))
        return Open(row, !isExpanded(list_->IndexOf(row)));
    if (event->button() == Qt::LeftButton && OnTick(row, event->pos()))
        pressedTick_ = row;
    pressedCell_ = !pressedTick_;
    QTreeView::mousePressEvent(event);
}

void TZVCustomcxTreeList::mouseReleaseEvent(QMouseEvent *event)
{
    QTreeView::mouseReleaseEvent(event);
    TZVTreeListRow *row = RowAt(event->pos());
    if (!row || event->button() != Qt::LeftButton)
        return;
    const QPointer<QObject> alive = this;
    if (row == pressedTick_ && OnTick(row, event->pos()))
        Tick(row, !row->GetChecked());
    else if (editors_ && std::exchange(pressedCell_, false) && !(event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier)))
        ClickCell(row, columnAt(event->pos().x()));
    if (alive)
        emit Click();
}

void TZVCustomcxTreeList::mouseDoubleClickEvent(QMouseEvent *event)
{
    TZVTreeListRow *row = RowAt(event->pos());
    if (!row || event->button() != Qt::LeftButton || OnButton(row, event->pos()) || OnTick(row, event->pos()) || CanEdit(row, columnAt(event->pos().x())))
        return mousePressEvent(event);          // two quick clicks
    const TZVTreeListRow *const above = row->GetParent();
    const bool ofRecord = above && above->GetRowKind() != rkGroup;          // a heading below a record, as the images of a drawing
    if (row->GetRowKind() == rkGroup && !ofRecord)
        return Open(row, !isExpanded(list_->IndexOf(row)));
    const QPointer<QObject> alive = this;
    emit DblClick();
    if (alive && row == RowAt(event->pos()))
        emit RowDblClick(row);
}

void TZVCustomcxTreeList::mouseMoveEvent(QMouseEvent *event)
{
    QTreeView::mouseMoveEvent(event);
    emit MouseMove(event);
}

void TZVCustomcxTreeList::keyPressEvent(QKeyEvent *event)
{
    const QPointer<QObject> alive = this;
    if (Editor()) {             // a key that the cell has no use for: Enter only ends the edit, and none is a command for the row
        event->setAccepted(event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter);
        return;
    }
    if (tabKeyNavigation() && (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab)) {
        event->accept();
        if (justTyped_ == Behind) {             // what was refused was the name of the next value, which does not belong into the next cell either
            justTyped_ = InCell;
            return QApplication::beep();
        }
        return closeEditor(nullptr, event->key() == Qt::Key_Tab ? QAbstractItemDelegate::EditNextItem : QAbstractItemDelegate::EditPreviousItem);
    }
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)        // takes the row that was found; what is typed next looks for another one
        if (!std::exchange(search_, {}).isEmpty() && !list_->focus_)
            return QApplication::beep();
    event->ignore();
    emit KeyDown(event);
    if (!alive || event->isAccepted())
        return;
    TZVTreeListRow *row = list_->focus_;
    if (event->matches(QKeySequence::Copy)) {
        Copy();
    } else if (event->matches(QKeySequence::Paste)) {
        Paste();
    } else if (KeyInCell(event)) {
    } else if (!(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) && Search(event->text())) {
    } else if (event->key() == Qt::Key_Space) {
        ToggleTicks();
    } else if (row && event->key() == Qt::Key_Right && HasButton(row) && !isExpanded(list_->IndexOf(row))) {
        Open(row, true);
    } else if (row && event->key() == Qt::Key_Left && HasButton(row) && isExpanded(list_->IndexOf(row))) {
        Open(row, false);
    } else if (!row && list_->place_ >= 0 && (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)) {
        list_->GoOn();
    } else {
        return QTreeView::keyPressEvent(event);
    }
    event->accept();
}

void TZVCustomcxTreeList::keyReleaseEvent(QKeyEvent *event)
{
    QTreeView::keyReleaseEvent(event);
    emit KeyUp(event);
}

bool TZVCustomcxTreeList::Search(const QString &text)
{
    // Who types in a dialog means one of its rows: by the column that takes the spare width, as that of the names does, or else by a code or number.
    std::vector<int> columns;
    if (searchColumn_ >= 0)
        columns = {searchColumn_};
    else if (window()->windowType() == Qt::Dialog)
        for (const bool isWide : {true, false})
            for (const auto &shown : list_->columns_)
                if (shown->visible_ && shown->autoWidth_ == isWide)
                    columns.push_back(shown->index_);
    const bool going = !search_.isEmpty() && searched_.isValid() && searched_.elapsed() < 1000;
    if (columns.empty() || text.isEmpty() || !text[0].isPrint() || (text == " " && !going))
        return false;
    search_ = going ? search_ + text : text;
    searched_.start();
    // A patient's number is typed with its dash and without.
    const auto plain = [isNumber = search_[0].isDigit()](QString shown) { return isNumber ? shown.remove('-') : shown; };
    const QString typed = plain(search_);
    int found = -1;
    bool goesOn = false;                // a name, behind the blank
    for (int i = 0; i < int(columns.size()) && found < 0; ++i)
        found = FindTyped(typed, list_->GetSelectedRow() + !going, list_->GetRowCount(), [&](int index) {
            const TZVTreeListRow *const row = list_->GetRow(index), *above = row->GetParent();
            while (above && (searchExpands_ || isExpanded(list_->IndexOf(above))))
                above = above->GetParent();
            const QString shown = above ? QString() : plain(row->GetText(columns[i]));
            goesOn |= shown.startsWith(typed, Qt::CaseInsensitive);
            return shown;
        });
    if (text == " " && !goesOn) {       // meant for the tick where names are ticked; a patient's name or number goes on behind it
        if (property("blankTicks").toBool())
            search_.clear();
        return !search_.isEmpty();
    }
    list_->Focus(list_->GetRow(found)); // or none: Enter must not take a row that only began like the typed text, another patient's number perhaps
    return true;
}

void TZVCustomcxTreeList::Open(TZVTreeListRow *row, bool on)
{
    const QModelIndex index = list_->IndexOf(row);
    if (on == isExpanded(index) && !row->children_.empty())
        return;
    if (!on) {
        for (const TZVTreeListRow *above = list_->focus_; above; above = above->GetParent())
            if (above->GetParent() == row) {
                list_->Focus(row);              // the focus must not vanish with the rows
                break;
            }
        collapse(index);
        row->expanded_ = false;
        emit Collapsed(row);
        return;
    }
    bool allow = true;
    emit Expanding(row, allow);
    if (!allow)
        return;
    row->expanded_ = !row->children_.empty();
    row->hasChildren_ = false;                  // nothing found: no button any more
    viewport()->update();
    if (row->expanded_) {
        expand(list_->IndexOf(row));
        emit Expanded(row);
    }
}

void TZVCustomcxTreeList::Tick(TZVTreeListRow *row, bool on)
{
    bool allow = row->GetCanCheck();
    if (allow && OnCanCheck)
        guarded(this, [&] { OnCanCheck(row, allow); });
    if (!allow)
        return;
    if (list_->options_ & tgoCheckParent && !row->children_.empty())
        for (const auto &child : row->children_)
            Tick(child.get(), on);              // each is asked for itself
    else
        row->SetChecked(on);
    emit RowCheck(row);
}

void TZVCustomcxTreeList::ToggleTicks()
{
    if (!(list_->options_ & tgoChecked) || !list_->focus_)
        return;
    const bool on = !list_->focus_->GetChecked();
    const std::vector<TZVTreeListRow *> selected = list_->GetSelectedRows();
    if (selected.size() < 2)
        return Tick(list_->focus_, on);
    for (TZVTreeListRow *row : selected)
        Tick(row, on);
}

void TZVCustomcxTreeList::focusInEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusInEvent(event);           // QTreeView would make the first row the current one, unasked
    // Whoever comes by Tab types at once, and has to see in which row: without one the keys would be lost.
    const bool types = editors_ && (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason);
    for (QModelIndex line = model()->index(0, 0); types && !list_->focus_ && line.isValid(); line = indexBelow(line))
        if (auto *const row = static_cast<TZVTreeListRow *>(line.internalPointer()); NextEditable(row, -1, 1) >= 0)
            list_->Focus(row);
    viewport()->update();
    emit Enter();
}

void TZVCustomcxTreeList::focusOutEvent(QFocusEvent *event)
{
    QTreeView::focusOutEvent(event);
    setTabKeyNavigation(false);
    justTyped_ = Nothing;
    viewport()->update();
    emit Exit();
}

void TZVCustomcxTreeList::contextMenuEvent(QContextMenuEvent *event)
{
    event->setAccepted(isSignalConnected(QMetaMethod::fromSignal(&TZVCustomcxTreeList::ContextPopup)));        // else the frame has the menu
    const bool mouse = event->reason() == QContextMenuEvent::Mouse;
    emit ContextPopup(mouse || !list_->focus_ ? event->pos() : visualRect(list_->ShownIndexOf(list_->focus_)).bottomLeft());
}

void TZVCustomcxTreeList::startDrag(Qt::DropActions)
{
    bool allow = true;
    emit StartDrag(allow);
    if (!allow)
        return;
    auto *data = new QMimeData;
    data->setData(rowsFormat, {});
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->exec(Qt::MoveAction | Qt::CopyAction);
}

void TZVCustomcxTreeList::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(event->mimeData()->hasFormat(rowsFormat));
}

void TZVCustomcxTreeList::dragMoveEvent(QDragMoveEvent *event)
{
    bool accept = false;
    emit DragOver(event, RowAt(event->position().toPoint()), accept);
    event->setAccepted(accept);
}

void TZVCustomcxTreeList::dropEvent(QDropEvent *event)
{
    event->accept();
    emit DragDrop(event, RowAt(event->position().toPoint()));
}

// What the view tells

void TZVCustomcxTreeList::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTreeView::currentChanged(current, previous);
    if (list_->restoring_)
        return;
    justTyped_ = Nothing;
    auto *const row = static_cast<TZVTreeListRow *>(current.isValid() ? current.internalPointer() : nullptr);
    if (std::exchange(list_->focus_, row) == row && editors_)
        return viewport()->update();                    // only another cell of the row
    if (timerOn_)
        timer_.start();
    if (row && row->selected_)          // by a key: it was selected first, while the row that is left still counted
        emit SelectionChanged();
    emit FocusedNodeChanged(list_->focus_);
}

void TZVCustomcxTreeList::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (list_->restoring_)
        return;
    auto mark = [this](const QItemSelection &ranges, bool on) {
        for (const QItemSelectionRange &range : ranges) {
            const TZVTreeListRow *parent = range.parent().isValid() ? static_cast<const TZVTreeListRow *>(range.parent().internalPointer())
                : list_->root_.get();
            for (int i = range.top(); i <= range.bottom(); ++i)
                parent->GetChild(i)->selected_ = on;
        }
    };
    mark(deselected, false);
    mark(selected, true);
    emit SelectionChanged();
}

void TZVCustomcxTreeList::resizeEvent(QResizeEvent *event)
{
    QTreeView::resizeEvent(event);
    list_->FitColumns();
}

// How it looks

TZVCustomcxTreeList::Cell TZVCustomcxTreeList::Layout(const TZVTreeListRow *row, int column, const QRect &line) const
{
    Cell cell;
    if (row->GetRowKind() == rkGroup) {
        // Where other headings stand below it, the records beside them are not all that it has.
        if (std::ranges::none_of(row->children_, [](const auto &child) { return child->kind_ == rkGroup; }))
            cell.records = row->GetChildCount();
        // The next command takes the rows that are ticked below a closed heading, and not the selected one: a long text is cut in front of their number.
        for (const TZVTreeListRow *below = isExpanded(list_->IndexOf(row)) ? nullptr : row->GetNext(); below && below->GetLevel() > row->GetLevel(); below = below->GetNext())
            cell.ticked += below->GetChecked();
        cell.all = CellInSight(viewport(), QRect(0, line.y(), viewport()->width(), line.height()));
        const int left = pad + std::max(cell.all.left(), columnViewportPosition(treePosition()) + (row->GetLevel() + rootIsDecorated()) * step);
        const int numbers = NumberRoom(fontMetrics(), cell.records) + NumberRoom(fontMetrics(), cell.ticked) + (cell.ticked ? tickPlace : 0);
        cell.text = QRect(left, line.y(), std::max(0, cell.all.right() - pad - left + 1 - numbers), line.height());
        return cell;
    }
    cell.all = QRect(columnViewportPosition(column), line.y(), columnWidth(column), line.height());
    int left = cell.all.left() + pad;
    if (column == treePosition()) {
        left += (row->GetLevel() + rootIsDecorated()) * step + (rootIsDecorated() ? 0 : pad);        // clear of the bar of the selected row
        if (list_->options_ & tgoChecked && row->GetRowKind() != rkGroup) {     // rows without a box keep its place: dates stay in line
            cell.tick = QRect(left, line.y() + (line.height() - 13) / 2, 13, 13);
            left += tickPlace;
        }
    }
    const TZVTreeListCell *own = column < int(row->cells_.size()) ? row->cells_[column].get() : nullptr;
    const int image = own && own->image_ != -1 ? own->image_ : list_->source_ && row->data_ >= 0 ? list_->source_->ImageIndex(*row, column) : -1;
    const ImageList *images = list_->columns_[column]->images_ ? list_->columns_[column]->images_ : list_->images_;
    if (image >= 0 && images && !images->Get(image).isNull()) {
        const int size = images->Size();
        const bool alone = row->GetText(column).isEmpty() && column != treePosition();
        cell.image = QRect(alone ? cell.all.center().x() - size / 2 : left, line.y() + (line.height() - size) / 2, size, size);
        left += size + 5;
    }
    cell.text = QRect(left, line.y(), cell.all.right() - pad - left + 1, line.height());
    return cell;
}

// Spare width goes first to the columns whose texts are cut, and what is left to those that take it anyway.
void TZVCustomTreeList::FitColumns()
{
    constexpr int rowsLookedAt = 100;
    QHeaderView *const header = SubTreeList->header();
    QVariantList fitted = header->property("fitted").toList();      // a column that has another width by now has it from the user
    fitted.resize(GetColCount());
    std::vector<int> growing;
    std::vector<std::pair<int, int>> lacking;
    int spare = SubTreeList->viewport()->width();
    const auto widen = [&](int column, int by) {
        header->resizeSection(column, header->sectionSize(column) + by);
        fitted[column] = header->sectionSize(column);
        spare -= by;
    };
    for (const auto &column : columns_) {
        const int index = column->index_;
        if (!column->visible_)
            continue;
        if (column->autoWidth_)
            growing.push_back(index);
        if (column->autoWidth_ || std::exchange(fitted[index], {}) == header->sectionSize(index))
            ShowColumn(*column);
        spare -= header->sectionSize(index);
        int lack = 0;
        for (int i = 0; i < std::min(GetRowCount(), rowsLookedAt) && !updates_; ++i)
            if (const TZVTreeListRow *const row = GetRow(i); row->GetRowKind() != rkGroup && !row->GetText(index).isEmpty()) {
                const QFontMetrics metrics(row->font_ ? Apply(*row->font_, SubTreeList->font()) : SubTreeList->font());
                lack = std::max(lack, metrics.horizontalAdvance(row->GetText(index).left(200)) + 2 - SubTreeList->Layout(row, index, {}).text.width());
            }
        if (lack && column->alignment_ == 1)            // a number, which the user has rather to scroll to
            widen(index, lack);
        else if (lack)
            lacking.emplace_back(lack, index);
    }
    std::ranges::sort(lacking, std::greater());
    for (int left = int(lacking.size()); left > 0 && spare > 0; --left)
        widen(lacking[left - 1].second, std::min(lacking[left - 1].first, spare / left));
    for (int left = int(growing.size()); left > 0 && spare > 0; --left)
        widen(growing[left - 1], spare / left);
    header->setProperty("fitted", fitted);
}

void TZVCustomcxTreeList::PaintCell(QPainter *painter, const TZVTreeListRow *row, int column, const QRect &line) const
{
    const ColourScheme &look = Look();
    const TZVTreeListColumn &settings = *list_->columns_[column];
    const TZVTreeListCell *own = column < int(row->cells_.size()) ? row->cells_[column].get() : nullptr;
    const Cell cell = Layout(row, column, line);
    const int image = own && own->image_ != -1 ? own->image_ : list_->source_ && row->data_ >= 0 ? list_->source_->ImageIndex(*row, column) : -1;
    if (own && own->color_.isValid())
        painter->fillRect(cell.all, own->color_);
    if (image == imageToSign) {
        painter->fillRect(cell.all, look.dueFill);
        painter->fillRect(QRect(cell.all.topLeft(), QSize(3, cell.all.height())), look.dueLine);
    }
    painter->fillRect(QRect(cell.all.right(), line.y(), 1, line.height()), look.grid);
    const bool isTick = PaintInput(painter, row, column, cell.all, cell.text);
    if (!cell.tick.isEmpty() && (row->GetCanCheck() || row->GetChecked()))
        PaintTick(painter, cell.tick, row->GetChecked() ? Qt::Checked : Qt::Unchecked, true);
    if (!cell.image.isEmpty()) {
        const ImageList *images = settings.images_ ? settings.images_ : list_->images_;
        images->Get(image).paint(painter, cell.image, Qt::AlignCenter, row->GetEnabled() ? QIcon::Normal : QIcon::Disabled);
    }
    const QString text = ReadByLine(row->GetText(column));
    if (text.isEmpty() || isTick)
        return;
    static const ListFont usual;
    const ListFont &font = own && own->font_ ? *own->font_ : row->font_ ? *row->font_ : usual;
    painter->setFont(Apply(font, this->font()));
    // A warning stays red in a ticked row.
    painter->setPen(own && own->font_ && font.color.isValid() ? font.color : row->GetChecked() ? look.accent : font.color.isValid() ? font.color : row->GetEnabled() ? look.text : look.quiet);
    PaintCellText(painter, viewport(), cell.text, settings.alignment_ == 1 ? Qt::AlignRight : settings.alignment_ == 2 ? Qt::AlignHCenter : Qt::AlignLeft, text);
}

void TZVCustomcxTreeList::paintEvent(QPaintEvent *event)
{
    QTreeView::paintEvent(event);
    if (!WhyEmpty || model()->rowCount())
        return;
    QPainter painter(viewport());
    painter.setPen(Look().quiet);
    painter.drawText(viewport()->rect().adjusted(8, 8, -8, -8), Qt::AlignTop | Qt::AlignHCenter | Qt::TextWordWrap, WhyEmpty());
}

void TZVCustomcxTreeList::drawRow(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ColourScheme &look = Look();
    const auto *row = static_cast<const TZVTreeListRow *>(index.internalPointer());
    const QRect line = option.rect;
    const bool heading = row->GetRowKind() == rkGroup, parent = list_->options_ & tgoColorParent && row->HasChildren();
    const QColor ground = IsSelected(row) ? hasFocus() ? look.selection : look.idleSelection
                        : row->color_.isValid() ? row->color_
                        : heading || parent ? look.heading
                        : look.stripes && (uniformRowHeights() ? (line.y() + verticalOffset()) / line.height() : index.row()) % 2 ? look.stripe : look.base;
    painter->fillRect(line, ground);
    painter->setLayoutDirection(Qt::LayoutDirectionAuto);       // Arabic and Hebrew are read as in their field, though they stand at the left
    if (heading) {
        painter->fillRect(QRect(line.x(), line.bottom(), line.width(), 1), look.hairline);
        const Cell cell = Layout(row, 0, line);
        const QString text = row->GetText(0);
        painter->setFont(TextFont(TextStyle::Bold));
        painter->setPen(row->font_ && row->font_->color.isValid() ? row->font_->color : look.text);
        PaintCellText(painter, viewport(), cell.text, Qt::AlignLeft, text);
        int left = std::min(cell.text.left() + painter->fontMetrics().horizontalAdvance(text), cell.text.right()) + 8;
        painter->setFont(font());
        const auto drawNumber = [&](int number, const QColor &color) {
            painter->setPen(color);
            PaintCellText(painter, viewport(), QRect(left, line.y(), line.right() - left, line.height()), Qt::AlignLeft, QString::number(number));
            left += NumberRoom(fontMetrics(), number);
        };
        if (cell.records)
            drawNumber(cell.records, look.quiet);
        if (cell.ticked) {
            PaintTick(painter, QRect(left, line.y() + (line.height() - 13) / 2, 13, 13), Qt::Checked, true);
            left += tickPlace;
            drawNumber(cell.ticked, look.accent);
        }
    } else {
        for (int i = 0; i < list_->GetColCount(); ++i)
            if (!isColumnHidden(i))
                PaintCell(painter, row, i, line);
    }
    if (HasButton(row)) {
        const int left = columnViewportPosition(treePosition()) + row->GetLevel() * step;
        PaintChevron(painter, QRect(left, line.y(), step, line.height()), isExpanded(index) ? Way::Down : Way::Right, look.quiet);
    }
    if (IsSelected(row))
        painter->fillRect(QRect(line.x(), line.y(), 3, line.height()), look.accent);
    if (row == list_->focus_ && hasFocus()) {
        painter->setPen(look.accent);
        painter->drawRect(line.adjusted(0, 0, -1, -1));
    }
}

bool TZVCustomcxTreeList::viewportEvent(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QTreeView::viewportEvent(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const TZVTreeListRow *row = RowAt(help->pos());
    const bool isHeading = row && row->GetRowKind() == rkGroup;
    const int column = isHeading ? 0 : columnAt(help->pos().x());
    QString hint;
    if (row && column >= 0) {
        const QString text = row->GetText(column);
        const QRect place = CellInSight(viewport(), Layout(row, column, visualRect(list_->ShownIndexOf(row))).text);
        const QFontMetrics metrics(isHeading ? TextFont(TextStyle::Bold) : font());
        if (metrics.size(0, text).width() > place.width() || text.count('\n') >= std::max(1, place.height() / metrics.lineSpacing()))
            hint = text;
    }
    QToolTip::showText(help->globalPos(), HintText(hint), viewport());
    return true;
}
