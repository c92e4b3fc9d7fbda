#include "controls/fields/choicebox.h"
#include "controls/fields/numberfield.h"
#include "controls/findtyped.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"

namespace {
// A click on a tool button leaves the focus in the box, and the button acts on what is chosen there. So every press elsewhere settles the choice.
class PressGuard : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress && object->isWidgetType())
            if (auto *const choice = qobject_cast<ChoiceBox *>(QApplication::focusWidget()); choice && object != choice && !choice->isAncestorOf(static_cast<QWidget *>(object)))
                choice->Settle();
        return false;
    }
};

bool LeadsOn(const QKeyEvent &shortcut)
{
    const int key = shortcut.key();
    return key < Qt::Key_Escape ? bool(shortcut.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
                                : key >= Qt::Key_F1 && key <= Qt::Key_F35 && key != Qt::Key_F4;
}

bool ShowsEntry(const QComboBox &box) { return box.itemText(box.currentIndex()).trimmed() == box.currentText().trimmed(); }
}

ChoiceBox::ChoiceBox(QWidget *parent) : QComboBox(parent)
{
    static QPointer<PressGuard> guard;
    if (!guard)
        qApp->installEventFilter(guard = new PressGuard(qApp));
    connect(this, &QComboBox::currentIndexChanged, this, [this] { TypedField::Mark(this, IsUnknown()); });
    connect(this, &QComboBox::activated, this, [this] {
        if (isWalking_)
            return;
        DropWord();
        emit Taken();
        Tell(true);
    });
}

void ChoiceBox::Begin()
{
    if (!chosen_)
        chosen_ = Current();
}

void ChoiceBox::Tell(bool isFromList)
{
    const auto before = std::exchange(chosen_, {});
    const bool isAnother = before && *before != Current();
    if (isAnother)
        emit Settled();
    if (isAnother || isFromList)
        emit Picked();
}

void ChoiceBox::Settle()
{
    // The form may have filled the list anew meanwhile. Of two entries with the same text the chosen one stays.
    if (word_ && !IsUnknown() && itemText(currentIndex()) != word_->text()) {
        const int shown = findText(word_->text());
        Write(word_->text(), shown);
        if (shown >= 0)
            Take(shown);
    }
    EndWord();
    Tell(false);
}

void ChoiceBox::Take(int index)
{
    const QScopedValueRollback walking(isWalking_, true);
    setCurrentIndex(index);
    if (isEditable())
        setEditText(itemText(index));                   // typed words stay when their entry is current already
    emit activated(index);
}

// Qt stays on the last match: a drug was prescribed for I10 when I20 was typed.
bool ChoiceBox::Search(const QKeyEvent &key)
{
    const QString text = key.text();
    const bool isBack = word_ && key.key() == Qt::Key_Backspace, isLetter = !text.isEmpty() && text[0].isPrint() && (text != " " || word_);
    if (!count() || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier) || !(isBack || isLetter))
        return false;
    Begin();
    QString word = Typed();
    isBack ? word.chop(1) : void(word += text);
    if (word.trimmed().isEmpty())
        return GiveUpWord(), true;
    const bool isOpen = view()->isVisible();
    const int now = isOpen ? Marked() : currentIndex();
    const auto find = [this](const QString &sought, int from) { return FindTyped(sought, from, count(), [this](int row) { return itemText(row); }); };
    int found = int(marks.indexOf(word.toUpper()));
    if (found < 0)
        found = find(word, now + (word.size() == 1 && !isBack));
    if (found < 0 && word.count(word[0], Qt::CaseInsensitive) == word.size()) {     // "P", "P": the next one
        found = find(word.left(1), now + 1);
        word.truncate(found < 0 ? word.size() : 1);
    }
    if (found < 0 && text == " " && !IsUnknown())       // a blank behind a name
        return true;
    if (found < 0 && isEditable()) {
        hidePopup();
        lineEdit()->selectAll();
        lineEdit()->insert(word);
        return true;
    }
    Write(word, found);
    if (isOpen)
        view()->setCurrentIndex(model()->index(found, modelColumn(), rootModelIndex()));
    else if (const int next = found < 0 ? Before() : found; next != currentIndex())
        Take(next);
    if (found < 0) {
        QApplication::beep();
        emit NotFound();
    }
    return true;
}

// The word

bool ChoiceBox::IsUnknown() const
{
    return word_ && word_->isModified();
}

QString ChoiceBox::Typed() const
{
    return !word_ ? QString() : word_->hasSelectedText() ? typed_.left(word_->selectionStart()) : typed_;
}

// Not by setEditable, which lets in words of the user's own.
void ChoiceBox::Write(const QString &word, int found)
{
    if (!word_) {
        word_ = new QLineEdit(this);
        word_->setFrame(false);
        word_->setTextMargins(0, -2, 0, -2);            // a cell is lower than a line
        word_->setBackgroundRole(QPalette::Base);
        word_->setAutoFillBackground(true);             // else the entry shows behind it
        word_->setFocusProxy(this);
        word_->setAttribute(Qt::WA_TransparentForMouseEvents);
        const QLabel *const caption = ui::CaptionOf(this);
        word_->setAccessibleName(caption ? caption->text().remove('&').remove(':') : accessibleName());
        new TypedField(word_, [this] { return IsUnknown() ? ui::NumberFault(word_) : QString(); });
        PlaceWord();
        word_->show();
        QFocusEvent caret(QEvent::FocusIn, Qt::ActiveWindowFocusReason);
        QCoreApplication::sendEvent(word_, &caret);
    }
    typed_ = word;
    const QString shown = found < 0 ? word : itemText(found);
    word_->setText(shown);
    word_->setSelection(int(shown.size()), int(word.size() - shown.size()));
    word_->setModified(found < 0);
    if (found < 0)
        emit editTextChanged(word);                     // no entry has changed, but closing the form asks
    TypedField::Mark(this, found < 0);
}

void ChoiceBox::PlaceWord()
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    option.state &= ~QStyle::State_On;                  // else it covers the edge of an open list
    word_->setGeometry(style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this));
}

// What was chosen before the user began. A form can fill the list anew after each letter, so that entry can stand elsewhere.
int ChoiceBox::Before() const
{
    const auto &[place, text] = *chosen_;
    const int back = itemText(place) == text ? place : findText(text);
    return back < 0 && place >= 0 ? currentIndex() : back;
}

void ChoiceBox::GiveUpWord()
{
    DropWord();
    if (view()->isVisible())
        view()->setCurrentIndex(model()->index(currentIndex(), modelColumn(), rootModelIndex()));
    else if (chosen_ && Before() != currentIndex())
        Take(Before());
}

void ChoiceBox::DropWord()
{
    if (!word_)
        return;
    word_->setFocusProxy(nullptr);                      // else Qt takes the focus from the box
    delete std::exchange(word_, nullptr);
    TypedField::Mark(this, false);
}

void ChoiceBox::EndWord()
{
    if (!IsUnknown())
        DropWord();
}

void ChoiceBox::showPopup()
{
    Begin();
    EndWord();
    word_ ? word_->selectAll() : TypedField::Mark(this, false);
    view()->installEventFilter(this);
    view()->window()->installEventFilter(this);
    view()->setMouseTracking(false);                    // Alt+S would save the entry that the mouse has passed last
    view()->viewport()->setAttribute(Qt::WA_Hover);
    // What tells two entries apart can stand at their end.
    view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + view()->verticalScrollBar()->sizeHint().width(), screen()->availableSize().width()));
    QComboBox::showPopup();
    view()->setCurrentIndex(model()->index(word_ ? -1 : Proposed(), modelColumn(), rootModelIndex()));
}

// Qt frames the first entry where nobody has chosen one, and Down would pass it; or the one before own words, and Enter would take it.
int ChoiceBox::Proposed() const
{
    return ShowsEntry(*this) ? currentIndex() : -1;
}

void ChoiceBox::hidePopup()
{
    EndWord();
    QComboBox::hidePopup();
}

int ChoiceBox::Marked() const
{
    const QModelIndex entry = view()->currentIndex();
    return entry.flags() & Qt::ItemIsEnabled ? entry.row() : -1;
}

// Under X11 a click beside the open list only closes it, and what was typed for the next field chose another entry here.
void ChoiceBox::GoOnTo(const QMouseEvent &press)
{
    const QPoint place = press.globalPosition().toPoint();
    const QPointer<QWidget> clicked = QApplication::widgetAt(place);
    const auto rowThere = [place, clicked] {
        const auto *const list = clicked ? qobject_cast<QAbstractItemView *>(clicked->parentWidget()) : nullptr;
        return QPersistentModelIndex(list && list->viewport() == clicked ? list->indexAt(clicked->mapFromGlobal(place)) : QModelIndex());
    };
    const QPersistentModelIndex row = rowThere();
    if (word_ && Marked() >= 0) {                       // a user who has typed an entry and clicks into the next field means it
        Take(Marked());
        Tell(true);
    }
    QWidget *next = clicked && clicked->window() == window() ? clicked.data() : nullptr;
    while (next && !(next->focusPolicy() & Qt::ClickFocus))
        next = next->isWindow() ? nullptr : next->parentWidget();
    if (next && next->focusProxy())
        next = next->focusProxy();
    if (!next || next == this || !next->isEnabled())
        return;
    hidePopup();
    next->setFocus(next->findChild<TypedField *>({}, Qt::FindDirectChildrenOnly) ? Qt::TabFocusReason : Qt::MouseFocusReason);  // selects a number
    // The row or cell that was the current one is not meant, nor one that the choice has brought there.
    QMetaObject::invokeMethod(next, [=, form = window()->windowHandle(), button = press.button(), keys = press.modifiers(), time = press.timestamp()] {
        if (!row.isValid() || rowThere() != row)
            return;
        for (const auto &[type, held] : {std::pair(QEvent::MouseButtonPress, button), {QEvent::MouseButtonRelease, Qt::NoButton}}) {
            QMouseEvent click(type, form->mapFromGlobal(place), place, button, held, keys);
            click.setTimestamp(time);
            QCoreApplication::sendEvent(form, &click);
        }
    }, Qt::QueuedConnection);
}

// A shortcut, too, leaves the focus in the box and acts on what is chosen there.
bool ChoiceBox::event(QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride && LeadsOn(*static_cast<QKeyEvent *>(event)))
        Settle();
    else if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Delete && word_)
        GiveUpWord();                                   // some forms clear the field by this key
    const bool isDone = QComboBox::event(event);
    if (event->type() == QEvent::Resize && word_)
        PlaceWord();
    return isDone;
}

void ChoiceBox::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && word_)
        return GiveUpWord();
    // Qt would put the next entry in the place of own words, such as a dosage, and no key brings them back. (A time has no such line: it goes on.)
    const bool walks = QList{Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown}.contains(event->key());
    if (walks && dynamic_cast<PlainLine *>(lineEdit()) && !currentText().trimmed().isEmpty() && !ShowsEntry(*this))
        return showPopup();
    Begin();
    if (isEditable() || !Search(*event)) {
        const QScopedValueRollback walking(isWalking_, true);
        const int before = currentIndex();
        QComboBox::keyPressEvent(event);
        if (currentIndex() != before)
            DropWord();
    }
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        Settle();
}

void ChoiceBox::focusInEvent(QFocusEvent *event)
{
    QComboBox::focusInEvent(event);
    if (!word_)
        return;
    QCoreApplication::sendEvent(word_, event);
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        word_->selectAll();                             // what is typed now takes its place
}

void ChoiceBox::focusOutEvent(QFocusEvent *event)
{
    const QPointer<QWidget> next = QApplication::focusWidget();
    const bool comesBack = event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason || view()->isVisible();
    {
        const QScopedValueRollback walking(isWalking_, isWalking_ || comesBack);
        QComboBox::focusOutEvent(event);                // Qt looks up typed words now
    }
    if (comesBack)
        return;
    Settle();
    if (word_)
        QCoreApplication::sendEvent(word_, event);
    if (next && !next->hasFocus())                      // a listener has moved the focus on, but the user has chosen this field
        next->setFocus(event->reason());
}

// The choice is told before the focus moves on, since it can enable the next field.
bool ChoiceBox::focusNextPrevChild(bool next)
{
    Settle();
    if (!hasFocus())
        setFocus();
    return QComboBox::focusNextPrevChild(next);
}

bool ChoiceBox::eventFilter(QObject *object, QEvent *event)
{
    if (object == view()->window() && event->type() == QEvent::MouseButtonPress)
        GoOnTo(*static_cast<QMouseEvent *>(event));
    if (object != view() || (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride))
        return QComboBox::eventFilter(object, event);
    const auto &key = *static_cast<QKeyEvent *>(event);
    if (key.key() == Qt::Key_Escape)
        DropWord();
    const int chosen = Marked();
    const bool isAnother = chosen >= 0 && (word_ || chosen != Proposed());
    if (event->type() == QEvent::ShortcutOverride) {    // at this event already Qt takes an entry by Enter
        const bool leadsOn = LeadsOn(key), takesNone = (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && chosen < 0;
        if (leadsOn || takesNone)                       // no shortcut works while a list is open
            hidePopup();
        if (leadsOn && isAnother)
            Take(chosen);
        if (leadsOn)
            Settle();
        return takesNone;
    }
    if (key.key() == Qt::Key_End && chosen < 0)       // Qt would go to the first entry, as by Down
        view()->setCurrentIndex(model()->index(count() - 1, modelColumn(), rootModelIndex()));
    if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown)
        EndWord();                                      // another entry is marked now
    if (key.key() != Qt::Key_Tab && key.key() != Qt::Key_Backtab)
        return Search(key);
    hidePopup();
    if (isAnother) {
        Take(chosen);
        Tell(true);
    }
    if (window()->focusWidget() == this)       // else a listener has led the user on already
        QCoreApplication::sendEvent(this, event);
    return true;
}

#include "moc_choicebox.cpp"
