#include "controls/secondclick.h"
#include "core/base/msgdialogs.h"

namespace {
bool IsCovered(const QWidget *widget, const QWidget *now)
{
    return !widget || !widget->isVisible() || (now && now->window() != widget->window() && !QApplication::activePopupWidget());
}

bool IsModifier(const QKeyEvent &event)
{
    return event.key() >= Qt::Key_Shift && event.key() <= Qt::Key_Alt;
}

// Keys that were typed while OK was at work still arrive at the closed window, and would change what was checked and is read in a moment.
bool HasClosed(const QObject *window)
{
    return !static_cast<const QWindow *>(window)->isVisible();
}

// After "New" in a menu the user begins to write while the client still loads the page. The menu closes only afterwards, and would get the first
// words: they are passed on to the new page, or to the dialog to which a drop-down list belongs. They are not passed on to a question, which nobody
// has read yet, nor does Esc close the page.
bool PassOnFromMenu(const QObject *window, QEvent *key)
{
    const QWidget *now = QApplication::activeWindow(), *const modal = QApplication::activeModalWidget();
    if (now && now->windowHandle() == window && now->parentWidget())
        now = now->parentWidget()->window();            // the display has not given the focus back yet
    const bool isMenu = static_cast<const QWindow *>(window)->type() == Qt::Popup, isEsc = static_cast<QKeyEvent *>(key)->key() == Qt::Key_Escape;
    const bool isUnread = modal && modal->windowHandle() != static_cast<const QWindow *>(window)->transientParent();
    if (isMenu && !isEsc && now && now->windowHandle() != window && !isUnread)
        QCoreApplication::sendEvent(now->windowHandle(), key);
    return true;
}
}

// The window gets each press first, and knows what is under the mouse. Dropped presses end there: a widget under the closed menu would take the
// focus from the new page, and with it the first words. Releases are passed on, since Qt counts pressed buttons in the window.
bool SecondClickGuard::eventFilter(QObject *object, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Show:
        if (isAtWork_ && object->isWidgetType() && static_cast<QWidget *>(object)->isModal()) {
            isUnasked_ = true;
            cameUp_.start();
        }
        return false;
    case QEvent::WindowBlocked:
    case QEvent::Hide:
        if (pressed_ && !click_.seen && (object == pressed_ || object == pressed_->window()))
            click_.Done();
        if (typedIn_ && (object == typedIn_ || object == typedIn_->window()) && typed_.keyboardModifiers() & Qt::AltModifier)
            key_.Done();
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        if (!object->isWindowType())
            return object->isWidgetType() && isClickDropped_;
        isClickDropped_ = HasClosed(object) || DropsClick(*static_cast<QMouseEvent *>(event));
        return isClickDropped_ && event->type() != QEvent::MouseButtonRelease;
    case QEvent::KeyRelease:
        if (const auto &key = *static_cast<QKeyEvent *>(event); object->isWindowType())
            last_ = {key.key(), key.timestamp()};
        return false;
    case QEvent::ShortcutOverride:      // comes before the key itself and its shortcuts, and closes a drop-down list
        if (!object->isWindowType())
            return isKeyDropped_;
        isKeyDropped_ = DropsKey(*static_cast<QKeyEvent *>(event));
        hasClosedBefore_ = HasClosed(object);
        return false;
    case QEvent::Shortcut:              // a button or command takes the letter, and not what has the focus
        if (auto *const page = qobject_cast<QWidget *>(object->parent()); page && !page->isWindow() && !isKeyDropped_ && !static_cast<QShortcutEvent *>(event)->isAmbiguous())
            typedIn_ = page;
        return isKeyDropped_;
    case QEvent::KeyPress:
        if (!object->isWindowType())
            return isKeyDropped_;
        if (const auto &key = *static_cast<QKeyEvent *>(event); !IsModifier(key))
            last_ = {0, key.timestamp()};           // a list passes its Tab on to its field: that is no repeat
        return HasClosed(object) && (!hasClosedBefore_ || PassOnFromMenu(object, event));
    default:
        return false;
    }
}

SecondClickGuard::Unasked::Unasked(bool opensPages) : opensPages_(opensPages)
{
    isAtWork_ = guard_;
    isUnasked_ |= guard_ && opensPages;
    if (opensPages)
        cameUp_.start();
}

// Its dialogs have closed by now, but not its pages.
SecondClickGuard::Unasked::~Unasked()
{
    isAtWork_ = wasAtWork_;
    if (!opensPages_)
        isUnasked_ = wasUnasked_;
}

void SecondClickGuard::CommandDone()
{
    if (!guard_)
        return;
    guard_->click_.Done();
    guard_->key_.Done();
    guard_->typedIn_ = nullptr;
    if (guard_->pressed_)
        guard_->pressed_ = guard_->pressed_->window();          // the button may have another meaning now
}

// After a double click or Enter the next click may already take the row below. Only a second one on the button is dropped.
void SecondClickGuard::RowAdded()
{
    if (!guard_ || QApplication::mouseButtons())
        return;
    const bool isButton = qobject_cast<QPushButton *>(guard_->pressed_);
    CommandDone();
    if (!isButton)
        guard_->click_.seen = 0;
}

bool SecondClickGuard::DropsClick(QMouseEvent &event)
{
    const QPoint point = event.globalPosition().toPoint();
    QWidget *const under = QApplication::widgetAt(point);
    if (event.type() == QEvent::MouseButtonDblClick)        // the first press of a double click was judged by itself
        return isClickDropped_ || IsCovered(before_, under);
    if (event.type() == QEvent::MouseButtonRelease)
        return isClickDropped_;
    constexpr int tremble = 24;
    if (under != pressed_ && (point - place_).manhattanLength() <= tremble && click_.IsTooSoon(event.timestamp()))
        return true;
    if (IsCovered(typedIn_, under))
        isUnasked_ = isAtWork_ = false;             // who clicks in what has come up has seen it
    before_ = std::exchange(pressed_, under);
    place_ = point;
    click_ = Press(event.timestamp());
    key_.seen = 0;
    return false;
}

// A key that is held down may move the focus by Tab or arrows, but does nothing in a page that has come up meanwhile.
bool SecondClickGuard::DropsKey(const QKeyEvent &event)
{
    QWidget *const focus = QApplication::focusWidget();
    const bool isCovered = IsCovered(typedIn_, focus);
    // Qt takes some repeats for new presses when it is busy. The display releases and presses a held key in the same moment.
    if (event.isAutoRepeat() || last_ == std::pair(event.key(), event.timestamp()))
        return isCovered;
    const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    // Who doubts that it was heard presses Enter or the letter of "Sign" again, and would add the same row once more, or sign what has come up instead.
    if ((isEnter || event.modifiers() & Qt::AltModifier) && event.keyCombination() == typed_ && key_.IsTooSoon(event.timestamp()))
        return true;
    if (isUnasked_ && isCovered) {
        if (IsModifier(event))          // the next one tells
            return false;
        const bool isWritingOn = quint32(event.timestamp() - last_.second) < glance, isUnread = isWritingOn || cameUp_.elapsed() < glance;
        const bool isHarmless = event.key() == Qt::Key_Escape && qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (isUnread && !isHarmless)
            return true;
        isAtWork_ = false;              // the user has seen what has come up, and asks for what follows
    }
    isUnasked_ &= isAtWork_;
    // Who writes at a button believes to be in a field: the blank behind the word does not press it. At a tick that holds for slow writers, too: nobody
    // would see that "When necessary" was set behind the dosage. After a pause it is meant.
    const bool isWord = typed_.key() > Qt::Key_Space && typed_.key() < Qt::Key_Escape && !(typed_.keyboardModifiers() & ~Qt::ShiftModifier);
    constexpr quint32 pause = 3000;
    const quint32 since = quint32(event.timestamp() - key_.time);
    const bool isBlank = event.key() == Qt::Key_Space;
    const bool isAtTick = focus == typedAt_ && (qobject_cast<QCheckBox *>(focus) || qobject_cast<QRadioButton *>(focus));
    if (isWord && ((isBlank && isAtTick && since < pause) || ((isBlank || isEnter) && since < glance && qobject_cast<QPushButton *>(focus))))
        return QApplication::beep(), true;
    if (event.key() != Qt::Key_Alt) {
        typed_ = event.keyCombination();
        typedAt_ = focus;
        key_ = Press(event.timestamp());
    }
    typedIn_ = focus && focus->parentWidget() ? focus->parentWidget() : focus;
    return false;
}

// What waited while a call was slow was meant for what was on the screen when the call began. (The clock of a display has 32 bits.)
bool SecondClickGuard::Press::IsTooSoon(ulong next)
{
    const qint64 after = quint32(next - time);
    if (after >= seen)
        return false;
    seen = std::max(seen, after + glance);
    return true;
}
