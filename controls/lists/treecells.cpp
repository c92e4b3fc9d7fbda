#include "controls/fields/termeditors.h"
#include "controls/lists/treelist.h"
#include "controls/paint.h"

// The cells of a list that can be edited.

TZVTreeListColumn &TZVTreeListColumn::SetInput(const CellInput &input)
{
    input_ = std::make_shared<CellInput>(input);
    if (input.kind == CellInput::Amount)
        alignment_ = 1;
    list_->SubTreeList->UseEditors();
    list_->Repaint();
    return *this;
}

void TZVTreeListRow::SetTicked(int column, bool on)
{
    if (TZVTreeListCell *cell = GetCell(column))
        cell->SetText(TickText(on));
}

bool TZVTreeListRow::GetTicked(int column) const
{
    return IsTickText(GetText(column));
}

// List

void TZVCustomTreeList::SetReadOnly(bool on)
{
    if (on)
        CommitCell();
    readOnly_ = on;
    Repaint();
}

bool TZVCustomTreeList::EditCell(TZVTreeListRow *row, int column)
{
    if (!row || updates_)
        return false;
    const QPersistentModelIndex cell = IndexOf(row).siblingAtColumn(column);
    CommitCell();
    if (!cell.isValid() || SubTreeList->Editor())       // a number that does not fit keeps its cell open
        return false;
    Focus(row);
    SubTreeList->setFocus();
    return cell.isValid() && row == focus_ && SubTreeList->OpenCell(column);
}

void TZVCustomTreeList::CommitCell()
{
    if (SubTreeList->Editor())
        CommitOpenCells(SubTreeList);
}

void TZVCustomTreeList::CancelCell()
{
    if (QWidget *editor = SubTreeList->Editor())
        emit SubTreeList->itemDelegate()->closeEditor(editor, QAbstractItemDelegate::RevertModelCache);
}

void TZVCustomTreeList::TakeEdit(TZVTreeListRow *row, int column, const QString &text)
{
    edit_ = {row, column, row->GetText(column)};
    row->GetCell(column)->SetText(text.isNull() ? "" : text);           // a null text would let that of the record show again
    if (!holdsEdit_)
        TellEdit();
}

void TZVCustomTreeList::TellEdit()
{
    if (const Edit edit = std::exchange(edit_, {}); edit.row)
        emit CellEdited(edit.row, edit.column, edit.before);
}

// Grid

void TZVCustomcxTreeList::UseEditors()
{
    if (editors_)
        return;
    editors_ = new TZVTermEditor(this);
    editors_->SetOnGetValues([this](const QModelIndex &cell) {
        return InputOf(static_cast<TZVTreeListRow *>(cell.internalPointer()), cell.column()).value_or(CellInput::ReadOnly);
    });
    connect(editors_, &TZVTermEditor::Change, list_, &TZVCustomTreeList::Modified);
}

QWidget *TZVCustomcxTreeList::Editor() const
{
    return editors_ ? indexWidget(currentIndex()) : nullptr;
}

std::optional<CellInput> TZVCustomcxTreeList::InputOf(const TZVTreeListRow *row, int column) const
{
    const TZVTreeListColumn *settings = list_->GetColumn(column);
    if (!row || !settings || !settings->input_ || !settings->visible_ || row->GetRowKind() == rkGroup)
        return {};
    CellInput input = *settings->input_;
    bool allow = !list_->OnCanEdit;
    if (!allow)
        guarded(list_, [&] { allow = list_->OnCanEdit(row, column, input); });
    return allow ? std::optional(input) : std::nullopt;
}

bool TZVCustomcxTreeList::CanEdit(const TZVTreeListRow *row, int column) const
{
    return row && row->GetEnabled() && !list_->readOnly_ && InputOf(row, column);
}

bool TZVCustomcxTreeList::IsTickCell(const TZVTreeListRow *row, int column) const
{
    const std::optional<CellInput> input = InputOf(row, column);
    return input && input->kind == CellInput::Tick;
}

int TZVCustomcxTreeList::NextEditable(const TZVTreeListRow *row, int column, int step) const
{
    for (column += step; column >= 0 && column < list_->GetColCount(); column += step)
        if (CanEdit(row, column))
            return column;
    return -1;
}

// The user need not walk to the one cell of a row that takes a text.
int TZVCustomcxTreeList::EditColumn() const
{
    if (!editors_)
        return -1;
    return CanEdit(list_->focus_, currentIndex().column()) ? currentIndex().column() : NextEditable(list_->focus_, -1, 1);
}

void TZVCustomcxTreeList::GoToColumn(int column)
{
    selectionModel()->setCurrentIndex(currentIndex().siblingAtColumn(column), QItemSelectionModel::NoUpdate);
    viewport()->update();
}

bool TZVCustomcxTreeList::OpenCell(int column)
{
    if (!CanEdit(list_->focus_, column))
        return false;
    GoToColumn(column);
    return IsTickCell(list_->focus_, column) || QTreeView::edit(currentIndex(), AllEditTriggers, nullptr);
}

void TZVCustomcxTreeList::ToggleCell(int column)
{
    const QPointer<TZVCustomTreeList> list = list_;
    list->TakeEdit(list->focus_, column, TickText(!list->focus_->GetTicked(column)));
    if (list)
        emit list->Modified();
}

void TZVCustomcxTreeList::ClickCell(TZVTreeListRow *row, int column)
{
    if (row != list_->focus_ || column != currentIndex().column() || !OpenCell(column))
        return;
    if (IsTickCell(row, column))
        ToggleCell(column);
    else if (auto *choice = qobject_cast<QComboBox *>(Editor()); choice && !choice->isEditable())
        choice->showPopup();
}

bool TZVCustomcxTreeList::KeyInCell(QKeyEvent *event)
{
    const int column = EditColumn(), key = event->key();
    // AltGr is Ctrl with Alt on some keyboards, and gives "@".
    const Qt::KeyboardModifiers held = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    const bool isText = !event->text().isEmpty() && event->text()[0].isPrint() && held != Qt::ControlModifier && held != Qt::AltModifier;
    if (column < 0)
        return false;
    if ((key == Qt::Key_Left || key == Qt::Key_Right) && !held) {
        const int next = NextEditable(list_->focus_, column, key == Qt::Key_Left ? -1 : 1);
        if (next >= 0)
            GoToColumn(next);
        return next >= 0;
    }
    if (IsTickCell(list_->focus_, column)) {
        if (key == Qt::Key_Space)
            ToggleCell(column);
        return key == Qt::Key_Space;
    }
    // Outside of the cell itself, letters and Space keep the meaning that they have in this list.
    const bool isTheLists = column != currentIndex().column() && (key == Qt::Key_Space ? list_->options_ & tgoChecked : searchColumn_ >= 0);
    // A user who types on after Enter, or after an arrow key that leads nowhere, means another cell: 6,4 must not take the place of 131.
    if (isText && !isTheLists && justTyped_ && !list_->focus_->GetText(column).isEmpty()) {
        justTyped_ = Behind;
        return QApplication::beep(), true;
    }
    const bool drops = key == Qt::Key_F4 || (key == Qt::Key_Down && held == Qt::AltModifier);
    if (!(key == Qt::Key_F2 || drops || (isText && !isTheLists)) || !OpenCell(column))
        return false;
    if (QWidget *editor = Editor(); editor && key != Qt::Key_F2)
        QCoreApplication::sendEvent(editor, event);
    return true;
}

// Tab goes to the next cell that is typed into, also when Enter has ended the edit, and after the last one out of the list.
void TZVCustomcxTreeList::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    const auto *const line = qobject_cast<QLineEdit *>(editor);
    left_ = line && line->property(leftWithWindow).toBool() ? QPersistentModelIndex(currentIndex()) : QPersistentModelIndex();
    leftAt_ = line && !line->hasSelectedText() ? line->cursorPosition() : -1;
    if (editor && editor == Editor())                   // a list that was filled anew has closed the editor already
        QTreeView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    if (left_.isValid())
        setFocus();                                     // when the window comes back; Qt would choose its first field
    setTabKeyNavigation(hasFocus());
    justTyped_ = hasFocus() && hint != QAbstractItemDelegate::RevertModelCache ? InCell : Nothing;
    viewport()->update();
    const bool forward = hint == QAbstractItemDelegate::EditNextItem;
    if (!forward && hint != QAbstractItemDelegate::EditPreviousItem)
        return;
    int column = currentIndex().column();
    for (QModelIndex line = currentIndex(); line.isValid(); line = forward ? indexBelow(line) : indexAbove(line)) {
        auto *row = static_cast<TZVTreeListRow *>(line.internalPointer());
        while ((column = NextEditable(row, column, forward ? 1 : -1)) >= 0)
            if (!IsTickCell(row, column))
                return void(list_->EditCell(row, column));
        column = forward ? -1 : list_->GetColCount();
    }
    QWidget::focusNextPrevChild(forward);
}

bool TZVCustomcxTreeList::event(QEvent *event)
{
    if (left_.isValid() && (event->type() == QEvent::WindowActivate || event->type() == QEvent::FocusIn))
        QTimer::singleShot(0, this, &TZVCustomcxTreeList::GoOnInCell);
    return QTreeView::event(event);
}

// Who comes back in the middle of a number types its end: 131 must become neither 13 nor 1.
void TZVCustomcxTreeList::GoOnInCell()
{
    if (!isVisible() || !isActiveWindow())
        return;
    const QPersistentModelIndex cell = std::exchange(left_, {});
    const QWidget *const field = QApplication::focusWidget();
    if (!cell.isValid() || cell != currentIndex() || Editor() || (field && field != this))
        return;
    setFocus(Qt::ActiveWindowFocusReason);
    if (!OpenCell(cell.column()))
        return;
    if (auto *const line = qobject_cast<QLineEdit *>(Editor()); line && leftAt_ >= 0) {         // else all of it is selected, and gives way
        line->deselect();
        line->setCursorPosition(leftAt_);
    }
}

// In the row with the focus, what can be typed into looks like a field. Answers whether the cell has no text to show.
bool TZVCustomcxTreeList::PaintInput(QPainter *painter, const TZVTreeListRow *row, int column, const QRect &all, const QRect &text) const
{
    const std::shared_ptr<CellInput> &usual = list_->columns_[column]->input_;
    if (!usual)
        return false;
    const std::optional<CellInput> input = InputOf(row, column);
    const bool isTick = input.value_or(*usual).kind == CellInput::Tick;
    if (!input)
        return isTick;
    const ColourScheme &look = Look();
    const bool isOpen = row->GetEnabled() && !list_->readOnly_ && isEnabled();
    if (isOpen && row == list_->focus_) {
        const bool hasKeys = hasFocus() && column == EditColumn();
        if (!isTick || hasKeys)
            PaintBox(painter, all.adjusted(0, 1, -1, -1), isTick ? QColor() : look.base, hasKeys ? look.accent : look.hairline, 2, hasKeys ? 2 : 1);
    }
    if (isTick)
        PaintTick(painter, QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {13, 13}, text), row->GetTicked(column) ? Qt::Checked : Qt::Unchecked, isOpen);
    return isTick;
}
