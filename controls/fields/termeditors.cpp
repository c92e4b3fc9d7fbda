#include "controls/fields/termeditors.h"
#include "controls/autocorrection.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/timepicker.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "controls/paint.h"
#include "controls/richtext/copiedtext.h"
#include "core/base/amount.h"
#include "core/base/dates.h"

namespace {
// One value of a list, or the stored one that is no longer in it.
class ValueChoice : public ChoiceBox {
public:
    using ChoiceBox::ChoiceBox;
    QString Text() const { return currentIndex() < 0 && !isEditable() ? placeholderText() : marks.value(currentIndex(), currentText()); }
    void SetText(const QString &text)
    {
        setPlaceholderText(isEditable() ? QString() : text);
        setCurrentIndex(marks.isEmpty() ? findText(text) : int(marks.indexOf(text)));
        if (isEditable()) {
            setEditText(text);
            lineEdit()->selectAll();
        }
    }
};

// A tick ends what was typed, and no pause does: "1" and "0" are 10.
class TickList : public PickList {
    bool GoesOn(const QString &word) const override { return PickList::GoesOn(word) || Find(word) >= 0; }
};

// Several values of a list, with ticks. Stored values that the list does not have stay.
class ValueTicks : public TZVEditDropDown {
public:
    ValueTicks(QWidget *parent, const QStringList &values) : TZVEditDropDown(parent), values_(values) {}
    std::function<void()> changed;

private:
    void Fill(TZVfrmPopUp *form) override
    {
        auto *list = new TickList;
        list->setFrameShape(QFrame::NoFrame);
        const QStringList parts = Parts();
        for (const QString &value : values_) {
            auto *line = new QListWidgetItem(value, list);
            line->setCheckState(parts.contains(value) ? Qt::Checked : Qt::Unchecked);
        }
        list->setFixedSize(std::max(width(), list->sizeHintForColumn(0) + 24),
                           std::max(1, list->sizeHintForRow(0)) * std::clamp<int>(int(values_.size()), 1, 12));
        list->setCurrentRow(0);
        on(list, &QListWidget::itemChanged, this, [this](QListWidgetItem *line) {
            QStringList parts = Parts();
            parts.removeAll(line->text());
            if (line->checkState() == Qt::Checked)
                parts << line->text();
            setText(parts.join(';'));
            changed();
        });
        on(list, &QListWidget::itemActivated, form, [form] { form->ClosePopUp(mrOk); });
        form->SetContents(list);
    }
    QStringList Parts() const
    {
        QStringList parts = text().split(';', Qt::SkipEmptyParts);
        for (QString &part : parts)
            part = part.trimmed();
        return parts;
    }
    const QStringList values_;
};

class AmountEdit : public QLineEdit {
public:
    using QLineEdit::QLineEdit;
};

// An amount has one text, however it was typed or shown.
QString Evened(const QString &text)
{
    const std::optional<Amount> amount = ReadAmount(text);
    return amount ? AmountEditText(*amount) : text.contains(QRegularExpression("[^-.,]")) ? text : "";
}

QString TextOf(const QWidget *editor)
{
    if (const auto *amount = dynamic_cast<const AmountEdit *>(editor))
        return Evened(amount->text());
    if (const auto *choice = dynamic_cast<const ValueChoice *>(editor))
        return choice->Text();
    if (const auto *ticks = dynamic_cast<const ValueTicks *>(editor))
        return ticks->text();
    if (const auto *date = qobject_cast<const TZVDropDownMonthCalendar *>(editor))      // an offset counts before it is applied
        return date->IsDateEmpty() ? date->text() : DateToDisplayString(false, date->GetDate());
    if (const auto *time = qobject_cast<const TZVTimePicker *>(editor))
        return time->currentText();
    if (const auto *memo = qobject_cast<const QPlainTextEdit *>(editor))
        return memo->toPlainText();
    return static_cast<const QLineEdit *>(editor)->text();
}

const char before[] = "textBefore";

// A number or a text that does not fit keeps its cell open, and so does a word that is no entry.
bool IsFaulty(const QWidget *editor)
{
    const auto *const choice = qobject_cast<const ChoiceBox *>(editor);
    const auto *const edit = choice ? choice->lineEdit() : qobject_cast<const QLineEdit *>(editor);
    return (choice && choice->IsUnknown()) || (edit && !ui::Fits(edit));
}

// A view tells only its own kind whether a cell is open, and a widget that stands in a cell for good is no editor.
struct ViewState : QAbstractItemView {
    static bool IsEditing(const QAbstractItemView *view) { return (view->*&ViewState::state)() == EditingState; }
};
}

CellInput CellInput::OfLength(int maxLength)
{
    CellInput input;
    input.maxLength = maxLength;
    return input;
}

CellInput CellInput::Masked(const QString &mask)
{
    CellInput input = Mask;
    input.mask = mask;
    return input;
}

CellInput CellInput::OneOf(const QStringList &values, bool freeText)
{
    CellInput input = SingleValue;
    input.values = values;
    input.freeText = freeText;
    return input;
}

QString TickText(bool on)
{
    return on ? QCoreApplication::translate("ShownText", "Yes") : QCoreApplication::translate("ShownText", "No");
}

void CommitOpenCells(QWidget *within)
{
    QList<QPointer<QAbstractItemView>> views{qobject_cast<QAbstractItemView *>(within)};        // a listener to one edit may delete another list
    for (QAbstractItemView *view : within->findChildren<QAbstractItemView *>())
        views << view;
    for (const auto &view : views) {
        const QPointer<QWidget> editor = view ? view->indexWidget(view->currentIndex()) : nullptr;
        if (!editor || IsFaulty(editor) || !(editor->property(before).isValid() || ViewState::IsEditing(view)))
            continue;
        QAbstractItemDelegate *delegate = view->itemDelegateForIndex(view->currentIndex());
        emit delegate->commitData(editor);
        if (view && editor && view->indexWidget(view->currentIndex()) == editor)
            emit delegate->closeEditor(editor);
    }
}

TZVTermEditor::TZVTermEditor(QAbstractItemView *table) : QStyledItemDelegate(table), table_(table)
{
    table->setItemDelegate(this);
    table->viewport()->installEventFilter(this);
}

// A listener to a new text may ask the user something, and Qt goes on with the editor after the answer. So it is deleted later.
auto TZVTermEditor::KeepEditors()
{
    ++events_;
    return qScopeGuard([this] {
        if (!--events_)
            for (const QPointer<QWidget> &editor : std::exchange(left_, {}))
                if (editor)
                    editor->deleteLater();
    });
}

bool TZVTermEditor::End(QWidget *editor, EndEditHint hint)
{
    const auto kept = KeepEditors();
    const QScopedValueRollback ending(isEnding_, true);
    emit commitData(editor);
    emit closeEditor(editor, hint);
    return true;
}

void TZVTermEditor::Notify(QWidget *editor, const QPersistentModelIndex &cell)
{
    const QVariant text = editor->property(before);
    if (!text.isValid() || (TextOf(editor) == text.toString() && !IsFaulty(editor)) || editor->property("told").toBool())
        return;
    editor->setProperty("told", true);
    emit Change(cell);
}

QWidget *TZVTermEditor::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const
{
    const CellInput input = onGetValues_ ? onGetValues_(index) : CellInput();
    auto *self = const_cast<TZVTermEditor *>(this);
    const auto watch = [self, cell = QPersistentModelIndex(index)](auto *editor, auto signal) {
        on(editor, signal, self, [=] { self->Notify(editor, cell); });
        if (auto *const choice = qobject_cast<ChoiceBox *>(editor))        // as by Enter: what is typed next is meant for another cell
            on(choice, &ChoiceBox::Taken, self, [=] { self->End(choice, SubmitModelCache); });
        return editor;
    };
    const int maxLength = input.maxLength > 0 ? input.maxLength : CellInput().maxLength;
    switch (input.kind) {
    case CellInput::Tick:
        return nullptr;
    case CellInput::Amount: {
        auto *edit = new AmountEdit(parent);
        edit->setAlignment(Qt::AlignRight);
        ui::SetMask(edit, amountMask);
        return watch(edit, &QLineEdit::textChanged);
    }
    case CellInput::Date: {
        auto *date = new TZVDropDownMonthCalendar(parent);
        date->SetAllowEmpty(true);
        return watch(date, &QLineEdit::textChanged);
    }
    case CellInput::Time: {
        auto *time = new TZVTimePicker(parent);
        time->SetAllowBlank(true);
        return watch(time, &TZVTimePicker::Change);
    }
    case CellInput::Memo: {
        auto *memo = new PlainMemo(parent);
        memo->setTabChangesFocus(true);
        memo->setReadOnly(input.readOnly);
        if (!input.readOnly)
            UseAutoCorrection(memo);
        return watch(memo, &QPlainTextEdit::textChanged);
    }
    case CellInput::SingleValue: {
        auto *choice = new ValueChoice(parent);
        choice->addItems(input.values);
        choice->marks = input.marks;
        if (!input.marks.isEmpty())                     // its cell is only as wide as a mark
            choice->setMinimumWidth(choice->sizeHint().width());
        if (!input.freeText) {
            on(choice, &QComboBox::editTextChanged, self, [=, cell = QPersistentModelIndex(index)] { self->Notify(choice, cell); });
            return watch(choice, &QComboBox::currentIndexChanged);
        }
        AllowTyping(choice);
        ui::SetFieldSize(choice, maxLength);
        return watch(choice, &QComboBox::editTextChanged);
    }
    case CellInput::MultipleValues: {
        auto *ticks = new ValueTicks(parent, input.values);
        ticks->changed = [=, cell = QPersistentModelIndex(index)] { self->Notify(ticks, cell); };
        return ticks;
    }
    default: {
        auto *edit = new PlainLine(parent);
        edit->setReadOnly(input.kind == CellInput::ReadOnly);
        ui::SetFieldSize(edit, maxLength);
        if (input.kind == CellInput::Mask)
            ui::SetMask(edit, input.mask);
        else if (input.kind == CellInput::Number)
            ui::SetMask(edit, "[+|-]?[0-9]*[\\" + QLocale().decimalPoint() + "]?[0-9]*");
        return watch(edit, &QLineEdit::textChanged);
    }
    }
}

void TZVTermEditor::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    const QString text = index.data(Qt::EditRole).toString();
    if (auto *choice = dynamic_cast<ValueChoice *>(editor)) {
        choice->SetText(text);
    } else if (auto *ticks = dynamic_cast<ValueTicks *>(editor)) {
        ticks->setText(text);
    } else if (auto *time = qobject_cast<TZVTimePicker *>(editor)) {
        time->setEditText(text);
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(editor)) {
        memo->setPlainText(text);
        memo->moveCursor(QTextCursor::End);
    } else {
        auto *edit = static_cast<QLineEdit *>(editor);
        edit->setText(dynamic_cast<AmountEdit *>(edit) ? Evened(text) : text);
        edit->end(false);
        edit->home(true);                               // all of it, with its beginning in sight
    }
    editor->setProperty(before, TextOf(editor));
    editor->setAccessibleName(index.model()->headerData(index.column(), Qt::Horizontal).toString());
}

void TZVTermEditor::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    if (const QString text = TextOf(editor); text != editor->property(before).toString() && !IsFaulty(editor))
        model->setData(index, text, Qt::EditRole);
}

void TZVTermEditor::updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &) const
{
    // The editor covers neighbouring cells where its own is too narrow, but stays inside the table.
    const QSize least = qobject_cast<QPlainTextEdit *>(editor) ? QSize(260, 90) : editor->minimumSize();
    const QRect room = editor->parentWidget()->rect();
    QRect place = option.rect;
    place.setSize(place.size().expandedTo(least).boundedTo(room.size()));
    place.translate(std::min(0, room.right() - place.right()), std::min(0, room.bottom() - place.bottom()));
    editor->setGeometry(place);
}

void TZVTermEditor::destroyEditor(QWidget *editor, const QModelIndex &index) const
{
    if (!events_)
        return QStyledItemDelegate::destroyEditor(editor, index);
    editor->hide();
    left_ << editor;
}

bool TZVTermEditor::IsTick(const QModelIndex &cell) const
{
    if (!onGetValues_ || !(cell.flags() & Qt::ItemIsEditable))
        return false;
    const QString text = cell.data(Qt::EditRole).toString();
    return (text.isEmpty() || text == TickText(true) || text == TickText(false)) && onGetValues_(cell).kind == CellInput::Tick;
}

void TZVTermEditor::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    if (!IsTick(index))
        return QStyledItemDelegate::paint(painter, option, index);
    QStyleOptionViewItem ground = option;
    initStyleOption(&ground, index);
    ground.text.clear();
    table_->style()->drawControl(QStyle::CE_ItemViewItem, &ground, painter, table_);
    PaintTick(painter, QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {13, 13}, option.rect),
              IsTickText(index.data(Qt::EditRole).toString()) ? Qt::Checked : Qt::Unchecked, option.state & QStyle::State_Enabled);
}

bool TZVTermEditor::editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    const bool isClick = event->type() == QEvent::MouseButtonRelease && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton;
    const bool isSpace = event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space;
    if (!(isClick || isSpace) || table_->editTriggers() == QAbstractItemView::NoEditTriggers || !IsTick(index))
        return QStyledItemDelegate::editorEvent(event, model, option, index);
    const QPersistentModelIndex cell = index;
    model->setData(index, TickText(!IsTickText(index.data(Qt::EditRole).toString())), Qt::EditRole);
    emit Change(cell);
    return true;
}

bool TZVTermEditor::eventFilter(QObject *object, QEvent *event)
{
    const auto kept = KeepEditors();
    if (object == table_->viewport()) {
        QWidget *const open = table_->indexWidget(table_->currentIndex());
        return event->type() == QEvent::MouseButtonPress && IsFaulty(open) && !TypedField::Check(open);
    }
    auto *editor = qobject_cast<QWidget *>(object);
    if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent *>(event)->reason() == Qt::MenuBarFocusReason && QApplication::activePopupWidget())
        return true;                                    // a menu that Alt+F has opened gives the focus back; what is selected stays so
    if (event->type() == QEvent::FocusOut && IsFaulty(editor))
        return false;
    // Not when the edit has ended, and what was typed brings up a question.
    if (editor && event->type() == QEvent::FocusOut && !isEnding_ && !editor->isActiveWindow())
        editor->setProperty(leftWithWindow, true);
    if (!editor || event->type() != QEvent::KeyPress)
        return QStyledItemDelegate::eventFilter(object, event);
    const auto &key = *static_cast<QKeyEvent *>(event);
    if (qobject_cast<QPlainTextEdit *>(editor)) {
        if (key.key() != Qt::Key_Tab && key.key() != Qt::Key_Backtab)
            return QStyledItemDelegate::eventFilter(object, event);
        return End(editor, key.key() == Qt::Key_Tab ? EditNextItem : EditPreviousItem);        // Qt would leave the table
    }
    const auto *edit = qobject_cast<QLineEdit *>(editor);
    const auto *combo = qobject_cast<QComboBox *>(editor);
    const QLineEdit *line = combo ? combo->lineEdit() : edit;
    auto *choice = line ? nullptr : dynamic_cast<ValueChoice *>(editor);
    auto *ticks = dynamic_cast<ValueTicks *>(editor);
    bool leaves = false;                                // the key belongs to the table
    const bool ends = QList<int>{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab, Qt::Key_Backtab}.contains(key.key());
    switch (key.key()) {
    case Qt::Key_Up: case Qt::Key_Down: case Qt::Key_PageUp: case Qt::Key_PageDown:
        leaves = !(key.modifiers() & (Qt::AltModifier | Qt::ControlModifier));
        break;
    case Qt::Key_Left: leaves = !line || (line->cursorPosition() == 0 && !line->hasSelectedText()); break;
    case Qt::Key_Right: leaves = !line || (line->cursorPosition() >= line->text().trimmed().size() && !line->hasSelectedText()); break;
    case Qt::Key_Delete:
        if (choice) {
            choice->SetText({});
            return true;
        }
        if (ticks) {
            ticks->setText({});
            ticks->changed();
            return true;
        }
        break;
    case Qt::Key_Space:
        if (choice && choice->Search(key))
            return true;
        if (choice && choice->count()) {                // the next value, after the last one the first
            choice->setCurrentIndex((choice->currentIndex() + 1) % choice->count());
            return true;
        }
        break;
    default: break;
    }
    if ((leaves || ends) && IsFaulty(editor) && !TypedField::Check(editor))
        return true;
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) {    // first the editor reads what was typed
        QMetaObject::invokeMethod(editor, [=, this] { End(editor, SubmitModelCache); }, Qt::QueuedConnection);
        return false;
    }
    if (!leaves)
        return QStyledItemDelegate::eventFilter(object, event);
    End(editor, NoHint);
    QCoreApplication::postEvent(table_, new QKeyEvent(key.type(), key.key(), key.modifiers(), key.text()));
    return true;
}
