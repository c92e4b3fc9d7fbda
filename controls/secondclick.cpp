#include "controls/secondclick.h"

namespace {
constexpr int glance = 500;              // a user who clicks again sooner has not seen what has come up

bool IsCovered(const QWidget *widget, const QWidget *now)
{
    return !widget || !widget->isVisible() || (now && now->window() != widget->window() && !QApplication::activePopupWidget());
}

// Who has one row before him has found what he looked for.
bool HasChoice(const QAbstractItemView &list)
{
    const QAbstractItemModel *const rows = list.model();
    return rows && (rows->rowCount() > 1 || rows->hasChildren(rows->index(0, 0)));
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
    case QEvent::Hide:
    case QEvent::WindowBlocked:
        if (pressed_ && !gone_ && (object == pressed_ || object == pressed_->window()))
            gone_ = since_.elapsed() + glance;
        if (typedIn_ && (object == typedIn_ || object == typedIn_->window()))
            typed_.second = clock_.elapsed() + glance;
        return false;
    case QEvent::Show:
        if (object->isWidgetType() && !event->spontaneous() && static_cast<QWidget *>(object)->windowType() == Qt::Dialog)
            CameUp(static_cast<QWidget *>(object));
        return false;
    case QEvent::FocusIn:               // given by the program, since a search has filled the list; not given back by a cell
        if (auto *const list = qobject_cast<QAbstractItemView *>(object); list && static_cast<QFocusEvent *>(event)->reason() == Qt::OtherFocusReason
                                                                          && !list->isAncestorOf(typedIn_) && HasChoice(*list))
            CameUp(list);
        return false;
    case QEvent::Paint:
        if (unread_ && !readable_ && object->isWidgetType() && static_cast<QWidget *>(object)->window() == unread_->window())
            readable_ = clock_.elapsed() + glance;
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
            released_ = {key.key(), key.timestamp()};
        return false;
    case QEvent::ShortcutOverride:      // comes before the key itself and its shortcuts, and closes a drop-down list
        if (object->isWindowType())
            hasClosedBefore_ = HasClosed(object);
        isKeyDropped_ = DropsKey(*static_cast<QKeyEvent *>(event));
        return isKeyDropped_ && !object->isWindowType();
    case QEvent::Shortcut:              // a button or command takes the letter, and not what has the focus
        if (auto *const page = qobject_cast<QWidget *>(object->parent()); page && !page->isWindow() && !isKeyDropped_ && !static_cast<QShortcutEvent *>(event)->isAmbiguous())
            typedIn_ = page;
        [[fallthrough]];
    case QEvent::KeyPress:
        return object->isWindowType() ? HasClosed(object) && (!hasClosedBefore_ || PassOnFromMenu(object, event)) : isKeyDropped_;
    default:
        return false;
    }
}

void SecondClickGuard::CommandDone()
{
    if (!guard_)
        return;
    guard_->gone_ = guard_->since_.elapsed() + glance;
    guard_->typed_.second = guard_->clock_.elapsed() + glance;
    guard_->typedIn_ = nullptr;
    guard_->CameUp(QApplication::focusWidget());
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
        guard_->gone_ = 0;
}

bool SecondClickGuard::DropsClick(QMouseEvent &event)
{
    const QPoint point = event.globalPosition().toPoint();
    QWidget *const under = QApplication::widgetAt(point);
    if (event.type() == QEvent::MouseButtonDblClick)        // the first press of a double click was judged by itself
        return isClickDropped_ || IsCovered(before_, under);
    if (event.type() == QEvent::MouseButtonPress) {
        // Clicks that waited while a call was slow were meant for what was on the screen when the call began. (The clock of a display has 32 bits.)
        constexpr int tremble = 24;
        const qint64 after = quint32(event.timestamp() - time_);
        if (gone_ && under != pressed_ && (point - place_).manhattanLength() <= tremble && after < gone_) {
            gone_ = std::max(gone_, after + glance);
            return true;
        }
        unread_ = nullptr;
        before_ = std::exchange(pressed_, under);
        place_ = point;
        gone_ = 0;
    } else if (isClickDropped_) {
        return true;
    }
    time_ = event.timestamp();
    since_.start();
    return false;
}

// A key that is held down may move the focus by Tab or arrows, but does nothing in a page that has come up meanwhile.
bool SecondClickGuard::DropsKey(const QKeyEvent &event)
{
    QWidget *const focus = QApplication::focusWidget();
    // Qt takes some repeats for new presses when it is busy. The display releases and presses a held key in the same moment.
    if (event.isAutoRepeat() || released_ == std::pair(event.key(), event.timestamp()))
        return IsCovered(typedIn_, focus);
    const qint64 pause = quint32(event.timestamp() - std::exchange(keyTime_, event.timestamp()));
    if (isUnasked_) {
        const bool isCovered = IsCovered(typedIn_, focus);
        if (isCovered && pause < glance)
            return true;
        isUnasked_ = isAtWork_ && !isCovered;       // otherwise the user has seen what has come up
    }
    // A key that waited while a call was slow was pressed before what has come up. Keys that come at once tell how far the display's clock is ahead.
    constexpr int longAgo = 10'000;
    const auto ahead = quint32(event.timestamp() - clock_.elapsed());
    if (pause > longAgo || qint32(ahead - ahead_) > 0)
        ahead_ = ahead;
    const qint64 pressed = clock_.elapsed() - (ahead_ - ahead);
    if (IsUnread(event, focus ? focus : QApplication::activeWindow(), pressed))
        return true;
    // Who doubts that "Sign" was heard presses its letter again, and would sign what has come up instead.
    if (event.modifiers() & Qt::AltModifier && event.key() < Qt::Key_Escape && event.keyCombination() == typed_.first && pressed < typed_.second) {
        typed_.second = std::max(typed_.second, pressed + glance);
        return true;
    }
    if (event.key() != Qt::Key_Alt)
        typed_ = {event.keyCombination(), 0};
    typedIn_ = focus && focus->parentWidget() ? focus->parentWidget() : focus;
    return false;
}

void SecondClickGuard::CameUp(QWidget *widget)
{
    unread_ = widget;
    readable_.reset();
    if (widget)
        widget->update();           // which tells when the user can see it
}

bool SecondClickGuard::IsUnread(const QKeyEvent &event, QWidget *focus, qint64 pressed)
{
    if (!focus)
        return false;
    const bool isButton = qobject_cast<QPushButton *>(focus), isMove = event.key() >= Qt::Key_Home && event.key() <= Qt::Key_PageDown;
    const bool isText = focus->inputMethodHints() & Qt::ImhMultiLine;          // there Enter begins a line, and takes nothing
    const bool isEnter = event.key() == Qt::Key_Space ? isButton : (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) && !isText;
    const bool isTyped = !isEnter && !event.text().isEmpty() && !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (isButton && isTyped && event.text()[0].isPrint()) {
        unread_ = focus;            // he is still writing
        readable_ = pressed + glance;
    }
    if (!unread_ || focus->window() != unread_->window())
        return false;
    if ((readable_ && pressed >= *readable_) || (!isButton && (isTyped || isMove)))
        unread_ = nullptr;
    else if (readable_)
        readable_ = std::max(*readable_, pressed + glance);         // nor does he read who presses it time and again
    return unread_ && isEnter;
}
