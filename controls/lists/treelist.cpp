#include "controls/lists/treelist.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/secondclick.h"

// Shows the rows to the view. The rows themselves belong to the list and never move in memory.
class TreeListModel : public QAbstractItemModel {
public:
    explicit TreeListModel(TZVCustomTreeList *list) : QAbstractItemModel(list), list_(list) {}
    using QAbstractItemModel::beginInsertRows;
    using QAbstractItemModel::beginRemoveRows;
    using QAbstractItemModel::beginResetModel;
    using QAbstractItemModel::endInsertRows;
    using QAbstractItemModel::endRemoveRows;
    using QAbstractItemModel::endResetModel;

    const TZVTreeListRow *At(const QModelIndex &index) const
    {
        return index.isValid() ? static_cast<const TZVTreeListRow *>(index.internalPointer()) : list_->root_.get();
    }
    QModelIndex IndexOf(const TZVTreeListRow *row) const { return row && row != list_->root_.get() ? createIndex(row->place_, 0, row) : QModelIndex(); }

    QModelIndex index(int row, int column, const QModelIndex &parent) const override
    {
        const TZVTreeListRow *above = At(parent);
        return row >= 0 && row < above->GetChildCount() && column >= 0 && column < columnCount(parent)
            ? createIndex(row, column, above->GetChild(row)) : QModelIndex();
    }
    QModelIndex parent(const QModelIndex &index) const override { return index.isValid() ? IndexOf(At(index)->parent_) : QModelIndex(); }
    int rowCount(const QModelIndex &parent) const override { return parent.column() > 0 ? 0 : At(parent)->GetChildCount(); }
    int columnCount(const QModelIndex &) const override { return list_->GetColCount(); }
    bool hasChildren(const QModelIndex &parent) const override { return parent.column() <= 0 && At(parent)->HasChildren(); }
    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        if (!index.isValid())
            return Qt::NoItemFlags;
        const TZVTreeListColumn *column = list_->GetColumn(index.column());
        return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | (column && column->input_ ? Qt::ItemIsEditable : Qt::NoItemFlags);
    }
    bool setData(const QModelIndex &index, const QVariant &value, int role) override
    {
        if (role != Qt::EditRole || !index.isValid())
            return false;
        list_->TakeEdit(static_cast<TZVTreeListRow *>(index.internalPointer()), index.column(), value.toString());
        return true;
    }
    // The grid paints by itself; this is for cell editors and screen readers.
    QVariant data(const QModelIndex &index, int role) const override
    {
        const TZVTreeListRow *row = At(index);
        if (role == Qt::DisplayRole || role == Qt::EditRole)
            return row->GetText(index.column());
        if (role == Qt::AccessibleTextRole)
            return (SignIn(*row, index.column()) + ' ' + row->GetText(index.column())).trimmed();
        if (role == Qt::CheckStateRole && index.column() == 0 && list_->options_ & tgoChecked && row->GetCanCheck())
            return row->GetChecked() ? Qt::Checked : Qt::Unchecked;
        if (role == Qt::SizeHintRole) {
            const int usual = list_->SubTreeList->rowHeight_ ? list_->SubTreeList->rowHeight_ : std::max(20, list_->SubTreeList->fontMetrics().height() + 2);
            return QSize(0, list_->SubTreeList->uniformRowHeights() ? usual : std::max(usual, HeightFor(*row, index.column())));
        }
        return {};
    }
    QVariant headerData(int section, Qt::Orientation, int role) const override
    {
        const TZVTreeListColumn *column = list_->GetColumn(section);
        if (!column)
            return {};
        if (role == Qt::DisplayRole || role == Qt::ToolTipRole)
            return column->caption_;
        if (role == Qt::DecorationRole && !column->glyph_.isNull())
            return column->glyph_;
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignVCenter | (column->alignment_ == 1 ? Qt::AlignRight : column->alignment_ == 2 ? Qt::AlignHCenter : Qt::AlignLeft));
        return {};
    }

private:
    // Where not all rows are equally high, a text is shown whole, but for those of a single line, such as comments.
    int HeightFor(const TZVTreeListRow &row, int column) const
    {
        const TZVCustomcxTreeList &grid = *list_->SubTreeList;
        if (row.GetRowKind() == rkGroup || list_->columns_[column]->singleLine_)
            return 0;
        const int before = column == grid.treePosition() ? (row.GetLevel() + 1 + bool(list_->options_ & tgoChecked)) * grid.indentation() + 8 : 0;
        const QFontMetrics metrics(row.font_ ? Apply(*row.font_, grid.font()) : grid.font());
        const QRect room(0, 0, grid.columnWidth(column) - before - 10, QWIDGETSIZE_MAX);
        return metrics.boundingRect(room, Qt::TextWordWrap, row.GetText(column)).height() + 4;
    }
    // In the words that the record itself has for it, else what the picture shows.
    QString SignIn(const TZVTreeListRow &row, int column) const
    {
        const TZVTreeListCell *const cell = column < int(row.cells_.size()) ? row.cells_[column].get() : nullptr;
        const int image = cell && cell->GetImageIndex() != -1 ? cell->GetImageIndex()
                        : list_->source_ && row.data_ >= 0 ? list_->source_->ImageIndex(row, column) : -1;
        const ImageList *const images = list_->columns_[column]->images_ ? list_->columns_[column]->images_ : list_->images_;
        if (image == imageToSign)
            return QCoreApplication::translate("SignState", "To be signed");
        return images == &ImageModule2().Common_Sign14 ? SignStateText(image) : images ? images->Get(image).name() : QString();
    }

    TZVCustomTreeList *list_;
};

// Columns

TZVTreeListColumn &TZVTreeListColumn::SetCaption(const QString &caption)
{
    caption_ = caption;
    list_->ShowColumn(*this);
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetWidth(int width)
{
    width_ = width;
    list_->ShowColumn(*this);
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetMinWidth(int width)
{
    minWidth_ = width;
    list_->ShowColumn(*this);
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetVisible(bool on)
{
    visible_ = on;
    list_->ShowColumn(*this);
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetAlignment(int alignment)
{
    alignment_ = alignment;
    list_->Repaint();
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetAutoWidth(bool on)
{
    autoWidth_ = on;
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetSingleLine(bool on)
{
    singleLine_ = on;
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetImages(const ImageList *images)
{
    images_ = images;
    list_->Repaint();
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetGlyph(const QIcon &glyph)
{
    glyph_ = glyph;
    list_->ShowColumn(*this);
    return *this;
}

TZVTreeListColumn &TZVTreeListColumn::SetTag(int tag)
{
    tag_ = tag;
    return *this;
}

int TZVTreeListColumn::GetWidth() const
{
    return list_->SubTreeList->columnWidth(index_);
}

// Cells

void TZVTreeListCell::SetText(const QString &text)
{
    text_ = text;
    const TZVTreeListColumn *column = row_->list_->GetColumn(column_);
    if (column && (column->singleLine_ || column->tag_ == 1))
        text_.remove('\r').replace('\n', ' ');
    row_->list_->Repaint();
}

void TZVTreeListCell::SetImageIndex(int index)
{
    image_ = index;
    row_->list_->Repaint();
}

void TZVTreeListCell::SetColor(const QColor &color)
{
    color_ = color;
    row_->list_->Repaint();
}

ListFont &TZVTreeListCell::GetFont()
{
    if (!font_)
        font_ = std::make_unique<ListFont>(row_->font_ ? *row_->font_ : ListFont());
    row_->list_->Repaint();
    return *font_;
}

// Rows

TZVTreeListCell *TZVTreeListRow::GetCell(int column)
{
    if (column < 0 || column >= list_->GetColCount())
        return nullptr;
    if (column >= int(cells_.size()))
        cells_.resize(list_->GetColCount());
    if (!cells_[column])
        cells_[column].reset(new TZVTreeListCell(this, column));
    return cells_[column].get();
}

QString TZVTreeListRow::GetText(int column) const
{
    if (column >= 0 && column < int(cells_.size()) && cells_[column] && !cells_[column]->text_.isNull())
        return cells_[column]->text_;
    return list_->source_ && data_ >= 0 && column >= 0 && column < list_->GetColCount() ? list_->source_->Text(*this, column) : QString();
}

TZVTreeListRow *TZVTreeListRow::AddChild(const QString &text)
{
    TZVTreeListRow *row = list_->Append(this);
    if (!text.isNull())
        row->GetCell(0)->SetText(text);
    return row;
}

void TZVTreeListRow::SetRowKind(int kind)
{
    kind_ = char(kind);
    checked_ = checked_ && GetCanCheck();
    list_->Repaint();
}

void TZVTreeListRow::SetChecked(bool on)
{
    if (!on || GetCanCheck())
        checked_ = on;
    if (list_->options_ & tgoCheckParent && kind_ != rkGroup) {
        for (const auto &child : children_)
            child->SetChecked(on);
        for (TZVTreeListRow *above = parent_; above && above != list_->root_.get(); above = above->parent_)
            above->checked_ = above->GetCanCheck() && std::all_of(above->children_.begin(), above->children_.end(), [](const auto &child) { return child->checked_ || !child->GetCanCheck(); });
    }
    list_->Repaint();
}

void TZVTreeListRow::SetCanCheck(bool on)
{
    canCheck_ = on;
    checked_ = checked_ && on;
    list_->Repaint();
}

void TZVTreeListRow::SetEnabled(bool on)
{
    enabled_ = on;
    checked_ = checked_ && on;
    list_->Repaint();
}

void TZVTreeListRow::SetExpanded(bool on)
{
    expanded_ = on;
}

void TZVTreeListRow::SetHasChildren(bool on)
{
    hasChildren_ = on;
    list_->Repaint();
}

void TZVTreeListRow::SetColor(const QColor &color)
{
    color_ = color;
    list_->Repaint();
}

ListFont &TZVTreeListRow::GetFont()
{
    if (!font_)
        font_ = std::make_unique<ListFont>();
    list_->Repaint();
    return *font_;
}

int TZVTreeListRow::GetLevel() const
{
    int level = -1;
    for (const TZVTreeListRow *above = parent_; above; above = above->parent_)
        ++level;
    return level;
}

int TZVTreeListRow::GetIndex() const
{
    list_->Number();
    return index_;
}

TZVTreeListRow *TZVTreeListRow::GetParent() const
{
    return parent_ == list_->root_.get() ? nullptr : parent_;
}

TZVTreeListRow *TZVTreeListRow::GetNext() const
{
    return list_->GetRow(GetIndex() + 1);
}

// List

TZVCustomTreeList::TZVCustomTreeList(QWidget *parent)
    : QWidget(parent), SubTreeList(new TZVCustomcxTreeList(this)), root_(new TZVTreeListRow(this)), model_(new TreeListModel(this))
{
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->addWidget(SubTreeList);
    setFocusProxy(SubTreeList);
    setFocusPolicy(Qt::StrongFocus);                    // or the letter of its caption would not lead to it
    SubTreeList->setModel(model_);
    QHeaderView *header = SubTreeList->header();
    header->setStretchLastSection(false);
    header->setSectionsMovable(false);
    header->setSectionsClickable(true);
    on(header, &QHeaderView::sectionClicked, this, [this](int column) {
        if (SubTreeList->sortByHeader_)
            SortBy(column, sortColumn_ == column && sortOrder_ == Qt::AscendingOrder ? Qt::DescendingOrder : Qt::AscendingOrder);
        emit SubTreeList->ColumnHeaderClick(column);
    });
}

TZVCustomTreeList::~TZVCustomTreeList()
{
    holdsEdit_ = true;          // an open cell loses the focus now, and the frame that would hear of it is gone
    delete SubTreeList;         // the grid asks for rows until its end
}

void TZVCustomTreeList::SetColCount(int count)
{
    const UpdateLock lock(this);
    while (GetColCount() > count)
        columns_.pop_back();
    while (GetColCount() < count)
        columns_.emplace_back(new TZVTreeListColumn(this, GetColCount()));
    Number();
    for (TZVTreeListRow *row : order_)
        if (int(row->cells_.size()) > count)
            row->cells_.resize(count);
}

TZVTreeListColumn &TZVCustomTreeList::AddColumn(const QString &caption, int width)
{
    SetColCount(GetColCount() + 1);
    return columns_.back()->SetCaption(caption).SetWidth(width);
}

TZVTreeListColumn *TZVCustomTreeList::GetColumn(int index) const
{
    return index >= 0 && index < GetColCount() ? columns_[index].get() : nullptr;
}

void TZVCustomTreeList::ShowColumn(const TZVTreeListColumn &column)
{
    if (updates_)
        return;                 // the end of the update shows all columns
    QHeaderView *header = SubTreeList->header();
    header->setSectionHidden(column.index_, !column.visible_);
    // Callers give widths for a smaller font than ours, and no heading may be cut.
    const int width = std::max({column.width_ * SubTreeList->fontMetrics().averageCharWidth() / 6, column.minWidth_,
                                column.visible_ ? header->sectionSizeHint(column.index_) : 0});
    if (column.visible_)
        header->resizeSection(column.index_, width);
    for (const auto &first : columns_)
        if (first->visible_) {
            SubTreeList->setTreePosition(first->index_);
            break;
        }
}

void TZVCustomTreeList::Repaint()
{
    if (!updates_)
        SubTreeList->viewport()->update();
}

QModelIndex TZVCustomTreeList::IndexOf(const TZVTreeListRow *row) const
{
    return model_->IndexOf(row);
}

QModelIndex TZVCustomTreeList::ShownIndexOf(const TZVTreeListRow *row) const
{
    return model_->IndexOf(row).siblingAtColumn(std::max(0, SubTreeList->treePosition()));
}

TZVTreeListRow *TZVCustomTreeList::Append(TZVTreeListRow *parent)
{
    const int place = parent->GetChildCount();
    if (!updates_)
        model_->beginInsertRows(IndexOf(parent), place, place);
    // A list is mostly filled from top to bottom: the new row is then simply the next one.
    bool last = true;
    for (const TZVTreeListRow *above = parent; last && above->parent_; above = above->parent_)
        last = above->place_ + 1 == above->parent_->GetChildCount();
    auto *const added = new TZVTreeListRow(this);
    parent->children_.emplace_back(added);
    added->parent_ = parent;
    added->place_ = place;
    if (numbered_ && last) {
        added->index_ = int(order_.size());
        order_.push_back(added);
    } else {
        numbered_ = false;
    }
    if (!updates_) {
        model_->endInsertRows();
        if (parent != root_.get() && SubTreeList->HasButton(parent))
            SubTreeList->setRootIsDecorated(true);
    }
    return added;
}

TZVTreeListRow *TZVCustomTreeList::AddRow(int level, bool expand, const QString &text)
{
    TZVTreeListRow *parent = root_.get();
    while (level-- > 0 && parent->GetChildCount())
        parent = parent->children_.back().get();
    TZVTreeListRow *row = parent->AddChild(text);
    row->expanded_ = expand;
    return row;
}

void TZVCustomTreeList::DeleteRow(int index)
{
    TZVTreeListRow *row = GetRow(index);
    if (!row)
        return;
    const auto goes = [row](const TZVTreeListRow *other) {
        while (other && other != row)
            other = other->parent_;
        return other != nullptr;
    };
    if (goes(edit_.row))
        edit_ = {};
    if (goes(focus_)) {
        place_ = row->GetIndex();
        CancelCell();
        Focus(nullptr);
        SecondClickGuard::CommandDone();
    }
    if (!updates_)
        model_->beginRemoveRows(IndexOf(row->parent_), row->place_, row->place_);
    auto &siblings = row->parent_->children_;
    const auto taken = std::move(siblings[row->place_]);
    siblings.erase(siblings.begin() + row->place_);
    for (int i = row->place_; i < int(siblings.size()); ++i)
        siblings[i]->place_ = i;
    numbered_ = false;
    if (!updates_)
        model_->endRemoveRows();
}

void TZVCustomTreeList::Clear()
{
    const UpdateLock lock(this);
    place_ = focus_ ? focus_->GetIndex() : place_;
    Focus(nullptr);
    edit_ = {};
    root_->children_.clear();
    order_.clear();
    numbered_ = true;
    // Callers who fill their lists by hand count on their own order.
    if (!source_)
        sortColumn_ = -1;
}

void TZVCustomTreeList::Number() const
{
    if (numbered_)
        return;
    order_.clear();
    auto add = [this](auto &add, const TZVTreeListRow &parent) -> void {
        for (const auto &row : parent.children_) {
            row->index_ = int(order_.size());
            order_.push_back(row.get());
            add(add, *row);
        }
    };
    add(add, *root_);
    numbered_ = true;
}

int TZVCustomTreeList::GetRowCount() const
{
    Number();
    return int(order_.size());
}

TZVTreeListRow *TZVCustomTreeList::GetRow(int index) const
{
    Number();
    return index >= 0 && index < int(order_.size()) ? order_[index] : nullptr;
}

TZVTreeListCell *TZVCustomTreeList::GetCell(int column, int row) const
{
    TZVTreeListRow *found = GetRow(row);
    return found ? found->GetCell(column) : nullptr;
}

int TZVCustomTreeList::GetSelectedRow() const
{
    return focus_ ? focus_->GetIndex() : -1;
}

TZVTreeListRow *TZVCustomTreeList::GetFocusedRow() const
{
    return focus_;
}

std::vector<TZVTreeListRow *> TZVCustomTreeList::GetSelectedRows() const
{
    Number();
    std::vector<TZVTreeListRow *> rows;
    std::copy_if(order_.begin(), order_.end(), std::back_inserter(rows), [this](const TZVTreeListRow *row) { return SubTreeList->IsSelected(row); });
    return rows;
}

void TZVCustomTreeList::SetSelectedRow(int index)
{
    CommitCell();               // first, because a listener may fill the list anew
    if (TZVTreeListRow *row = GetRow(index))
        Focus(row);
}

void TZVCustomTreeList::Focus(TZVTreeListRow *row)
{
    if (updates_) {             // the end of the update shows the row
        Number();
        for (TZVTreeListRow *other : order_)
            other->selected_ = false;
        focusMoved_ |= focus_ != row;
        focus_ = row;
        if (row)
            row->selected_ = true;
        return;
    }
    if (!row) {
        SubTreeList->selectionModel()->clear();
        return;
    }
    for (TZVTreeListRow *above = row->GetParent(); above; above = above->GetParent())
        SubTreeList->Open(above, true);
    const QModelIndex index = ShownIndexOf(row);
    SubTreeList->selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    SubTreeList->scrollTo(index);
}

int TZVCustomTreeList::FindRow(int column, const QString &text) const
{
    Number();
    const auto found = std::find_if(order_.begin(), order_.end(), [&](const TZVTreeListRow *row) { return row->GetText(column) == text; });
    return found == order_.end() ? -1 : (*found)->index_;
}

void TZVCustomTreeList::SelectFirstRow()
{
    Number();
    const auto first = std::find_if(order_.begin(), order_.end(), [](const TZVTreeListRow *row) { return row->kind_ != rkGroup; });
    if (first == order_.end())
        return;
    const bool isUnderTopHeading = first - order_.begin() == (*first)->GetLevel();
    Focus(*first);
    // A list that has no height yet scrolls its headings away to show the row, and they may name the patient.
    if (isUnderTopHeading)
        SubTreeList->scrollToTop();
}

void TZVCustomTreeList::GoOn()
{
    if (!focus_ && place_ >= 0 && GetRowCount())
        Focus(RowGroups::Shown(GetRow(std::min(place_, GetRowCount() - 1))));
}

bool TZVCustomTreeList::HasRecords() const
{
    Number();
    return std::any_of(order_.begin(), order_.end(), [](const TZVTreeListRow *row) { return row->kind_ != rkGroup; });
}

int TZVCustomTreeList::GetCheckedCount() const
{
    Number();
    return int(std::count_if(order_.begin(), order_.end(), [](const TZVTreeListRow *row) { return row->checked_; }));
}

std::vector<TZVTreeListRow *> TZVCustomTreeList::GetCheckedRows() const
{
    Number();
    std::vector<TZVTreeListRow *> rows;
    std::copy_if(order_.begin(), order_.end(), std::back_inserter(rows), [](const TZVTreeListRow *row) { return row->checked_; });
    return rows;
}

void TZVCustomTreeList::UncheckAll()
{
    for (TZVTreeListRow *const row : GetCheckedRows())
        row->SetChecked(false);
}

void TZVCustomTreeList::ExpandRows()
{
    if (updates_)
        return;                 // the end of the update does this
    for (int i = 0; i < GetRowCount(); ++i)             // opening a row can bring new ones
        if (TZVTreeListRow *row = GetRow(i); row->expanded_ && row->HasChildren())
            SubTreeList->Open(row, true);
}

void TZVCustomTreeList::FullExpand()
{
    for (int i = 0; i < GetRowCount(); ++i)
        GetRow(i)->expanded_ = true;
    ExpandRows();
}

void TZVCustomTreeList::FullExpand(TZVTreeListRow *row)
{
    SubTreeList->Open(row, true);
    for (int i = 0; i < row->GetChildCount(); ++i)
        FullExpand(row->GetChild(i));
}

void TZVCustomTreeList::BeginUpdate()
{
    if (updates_++)
        return;
    // What is being typed stays with its row, and is told when the update has left that row in the list.
    holdsEdit_ = true;
    CommitCell();
    holdsEdit_ = false;
    editColumn_ = SubTreeList->editors_ && focus_ ? SubTreeList->currentIndex().column() : -1;
    SubTreeList->setUpdatesEnabled(false);
    SubTreeList->timer_.stop();
    focusMoved_ = false;
    restoring_ = true;
    model_->beginResetModel();
}

void TZVCustomTreeList::EndUpdate()
{
    if (--updates_)
        return;
    const int scrolled = SubTreeList->verticalScrollBar()->value();
    model_->endResetModel();
    for (const auto &column : columns_)
        ShowColumn(*column);
    Number();
    QItemSelection selection;
    bool decorated = false;
    bool unloaded = false;
    const TZVTreeListRow *from = nullptr;
    for (TZVTreeListRow *row : order_) {
        // Rows beside each other are selected as one range.
        if (row->selected_) {
            const TZVTreeListRow *next = row->place_ + 1 < row->parent_->GetChildCount() ? row->parent_->GetChild(row->place_ + 1) : nullptr;
            from = from ? from : row;
            if (!next || !next->selected_ || !row->children_.empty()) {
                selection.select(IndexOf(from), IndexOf(row));
                from = nullptr;
            }
        }
        decorated |= SubTreeList->HasButton(row) && row->parent_ == root_.get();
        if (row->expanded_ && !row->children_.empty())
            SubTreeList->expand(IndexOf(row));
        else
            unloaded |= row->expanded_ && row->hasChildren_;
    }
    SubTreeList->setRootIsDecorated(decorated);
    SubTreeList->selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    const bool keepsColumn = GetColumn(editColumn_) && GetColumn(editColumn_)->visible_;        // Tab goes on from the cell that was edited
    SubTreeList->selectionModel()->setCurrentIndex(keepsColumn ? IndexOf(focus_).siblingAtColumn(editColumn_) : ShownIndexOf(focus_),
                                                   QItemSelectionModel::NoUpdate);
    SubTreeList->header()->setSortIndicatorShown(sortColumn_ >= 0);
    SubTreeList->header()->setSortIndicator(sortColumn_, sortOrder_);
    restoring_ = false;
    FitColumns();
    SubTreeList->verticalScrollBar()->setValue(scrolled);
    SubTreeList->setUpdatesEnabled(true);
    if (unloaded)
        ExpandRows();
    if (focus_) {
        for (TZVTreeListRow *above = focus_->GetParent(); above; above = above->GetParent())
            SubTreeList->Open(above, true);
        SubTreeList->scrollTo(ShownIndexOf(focus_));
    }
    if (SubTreeList->timerOn_)
        SubTreeList->timer_.start();
    if (focusMoved_)
        emit SubTreeList->FocusedNodeChanged(focus_);
    TellEdit();
}

void TZVCustomTreeList::SetOptions(int options)
{
    options_ = options;
    Repaint();
}

void TZVCustomTreeList::SortBy(int column, Qt::SortOrder order)
{
    sortColumn_ = column;
    sortOrder_ = order;
    Sort();
}

void TZVCustomTreeList::Sort()
{
    if (sortColumn_ < 0 || sortColumn_ >= GetColCount())
        return;
    const UpdateLock lock(this);
    auto sort = [this](auto &sort, TZVTreeListRow &parent) -> void {
        auto &rows = parent.children_;
        // Headings keep their order, below the rows that have none.
        const std::span sorts(rows.begin(), std::ranges::find(rows, rkGroup, [](const auto &row) { return int(row->kind_); }));
        if (sorts.size() > 1) {
            // Equal rows keep their order in both directions.
            if (sortOrder_ == Qt::DescendingOrder)
                std::ranges::reverse(sorts);
            std::vector<int> order;
            if (source_ && sorts.front()->data_ >= 0) {
                std::vector<const TZVTreeListRow *> asked;
                asked.reserve(sorts.size());
                for (const auto &row : sorts)
                    asked.push_back(row.get());
                order = source_->Order(asked, sortColumn_);
            } else {
                std::vector<QString> texts;
                texts.reserve(sorts.size());
                for (const auto &row : sorts)
                    texts.push_back(row->GetText(sortColumn_));
                order = OrderOfTexts(texts);
            }
            std::vector<std::unique_ptr<TZVTreeListRow>> sorted;
            sorted.reserve(sorts.size());
            for (int place : order)
                sorted.push_back(std::move(sorts[place]));
            std::ranges::move(sorted, sorts.begin());
            if (sortOrder_ == Qt::DescendingOrder)
                std::ranges::reverse(sorts);
            for (int i = 0; i < int(sorts.size()); ++i)
                sorts[i]->place_ = i;
        }
        for (const auto &row : rows)
            sort(sort, *row);
    };
    sort(sort, *root_);
    numbered_ = false;
}

void TZVCustomTreeList::SetSource(const RowSource *source)
{
    const QSignalBlocker quiet(source ? nullptr : SubTreeList);         // the records are going, and mostly the frame that listens too
    const UpdateLock lock(this);
    Clear();
    source_ = source;
    SetColCount(0);
}
