#include "controls/fields/choicebox.h"
#include "controls/fields/typedfield.h"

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
}

ChoiceBox::ChoiceBox(QWidget *parent) : QComboBox(parent)
{
    static QPointer<PressGuard> guard;
    if (!guard)
        qApp->installEventFilter(guard = new PressGuard(qApp));
    connect(this, &QComboBox::currentIndexChanged, this, [this] { TypedField::Mark(this, false); });
    connect(this, &QComboBox::activated, this, [this] {
        if (isWalking_)
            return;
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

int ChoiceBox::Find(const QString &beginning, int from) const
{
    const QModelIndex start = model()->index(from % count(), modelColumn(), rootModelIndex());
    return model()->match(start, Qt::DisplayRole, beginning, 1, Qt::MatchStartsWith | Qt::MatchWrap).value(0).row();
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
    const bool goesOn = searched_.isValid() && searched_.elapsed() < 1000;
    if (!count() || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier) || text.isEmpty() || !text[0].isPrint() || (text == " " && !goesOn))
        return false;
    const bool isOpen = view()->isVisible();
    const int now = isOpen ? Marked() : currentIndex();
    if (!goesOn && (!searched_.isValid() || now != found_)) {       // otherwise the user goes on with a word, slowly
        before_ = now;
        textBefore_ = itemText(now);
    }
    search_ = goesOn ? search_ + text : text;
    searched_.start();
    found_ = findText(search_, Qt::MatchFixedString);   // 1 is not 10
    if (found_ < 0 && search_.size() > 1)
        found_ = Find(search_, std::max(0, now));
    if (found_ < 0 && search_.count(search_[0], Qt::CaseInsensitive) == search_.size())        // "P", "P": the next one
        found_ = Find(search_.left(1), now + 1);
    const bool isFound = found_ >= 0;
    if (!isFound && text == " ") {                      // a blank behind a name
        found_ = now;
        return true;
    }
    if (!isFound && isEditable()) {
        hidePopup();
        lineEdit()->selectAll();
        lineEdit()->insert(search_);
        return true;
    }
    if (!isFound) {
        QApplication::beep();
        // Back to what was chosen before the word. A form can fill the list anew after each letter, so that entry can stand elsewhere.
        const int back = itemText(before_) == textBefore_ ? before_ : findText(textBefore_);
        found_ = back < 0 && before_ >= 0 ? now : back;
    }
    if (isOpen)
        view()->setCurrentIndex(model()->index(found_, modelColumn(), rootModelIndex()));
    else if (found_ != currentIndex())
        Take(found_);
    TypedField::Mark(this, !isFound);
    if (!isFound)
        emit NotFound();
    return true;
}

void ChoiceBox::showPopup()
{
    Begin();
    searched_.invalidate();
    TypedField::Mark(this, false);
    view()->installEventFilter(this);
    view()->window()->installEventFilter(this);
    view()->setMouseTracking(false);                    // Alt+S would save the entry that the mouse has passed last
    view()->viewport()->setAttribute(Qt::WA_Hover);
    QComboBox::showPopup();
    // Qt frames the first entry where nobody has chosen one, and Down would pass it; or the one before own words, and Enter would take it.
    const bool isShown = itemText(currentIndex()).trimmed() == currentText().trimmed();
    view()->setCurrentIndex(model()->index(isShown ? currentIndex() : -1, modelColumn(), rootModelIndex()));
}

void ChoiceBox::hidePopup()
{
    searched_.invalidate();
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
    if (searched_.isValid() && Marked() >= 0) {         // a user who has typed an entry and clicks into the next field means it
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
    return QComboBox::event(event);
}

void ChoiceBox::keyPressEvent(QKeyEvent *event)
{
    Begin();
    {
        const QScopedValueRollback walking(isWalking_, true);
        if (isEditable() || !Search(*event))
            QComboBox::keyPressEvent(event);
    }
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        Settle();
}

void ChoiceBox::focusInEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        searched_.invalidate();
    QComboBox::focusInEvent(event);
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
    const int chosen = Marked();
    if (event->type() == QEvent::ShortcutOverride) {    // at this event already Qt takes an entry by Enter
        const bool leadsOn = LeadsOn(key), takesNone = (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && chosen < 0;
        if (leadsOn || takesNone)                       // no shortcut works while a list is open
            hidePopup();
        if (leadsOn && chosen >= 0 && chosen != currentIndex())
            Take(chosen);
        if (leadsOn)
            Settle();
        return takesNone;
    }
    if (key.key() == Qt::Key_End && chosen < 0)       // Qt would go to the first entry, as by Down
        view()->setCurrentIndex(model()->index(count() - 1, modelColumn(), rootModelIndex()));
    if (key.key() != Qt::Key_Tab && key.key() != Qt::Key_Backtab)
        return Search(key);
    hidePopup();
    if (chosen >= 0) {
        Take(chosen);
        Tell(true);
    }
    if (window()->focusWidget() == this)       // else a listener has led the user on already
        QCoreApplication::sendEvent(this, event);
    return true;
}

#include "moc_choicebox.cpp"
