#include "controls/secondclick.h"

namespace {
bool IsCovered(const QWidget *widget, const QWidget *now)
{
    return !widget || !widget->isVisible() || (now && now->window() != widget->window() && !QApplication::activePopupWidget());
}
}

// The window hears of each press first and tells what is under the mouse. Only the widget's event is dropped: Qt keeps count of the buttons in the window.
bool SecondClickGuard::eventFilter(QObject *object, QEvent *event)
{
    constexpr int reaction = 150;       // nobody sees and clicks faster
    switch (event->type()) {
    case QEvent::Hide:
    case QEvent::WindowBlocked:
        if (pressed_ && !gone_ && (object == pressed_ || object == pressed_->window()))
            gone_ = since_.elapsed() + reaction;
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        if (object->isWindowType())
            isClickDropped_ = DropsClick(*static_cast<QMouseEvent *>(event));
        return object->isWidgetType() && isClickDropped_;
    case QEvent::ShortcutOverride:      // comes before the key and before all that it is a shortcut for
        isKeyDropped_ = DropsKey(*static_cast<QKeyEvent *>(event));
        return false;
    case QEvent::KeyPress:
    case QEvent::Shortcut:
        return isKeyDropped_ && !object->isWindowType();
    default:
        return false;
    }
}

bool SecondClickGuard::DropsClick(QMouseEvent &event)
{
    const QPoint point = event.globalPosition().toPoint();
    QWidget *const under = QApplication::widgetAt(point);
    if (event.type() == QEvent::MouseButtonDblClick)        // it began with a press of its own
        return isClickDropped_ || IsCovered(before_, under);
    if (event.type() == QEvent::MouseButtonPress) {
        // Those that waited for a slow call were all meant for what stood there when it began. (The clock of a display has 32 bits.)
        if (gone_ && under != pressed_ && place_.contains(point) && quint32(event.timestamp() - time_) < gone_)
            return true;
        before_ = std::exchange(pressed_, under);
        place_ = under ? QRect(under->mapToGlobal(QPoint()), under->size()) : QRect();
        gone_ = 0;
    } else if (isClickDropped_) {
        return true;
    }
    time_ = event.timestamp();
    since_.start();
    return false;
}

// A held Tab or arrow may wander through a page, but no key acts in the next one.
bool SecondClickGuard::DropsKey(const QKeyEvent &event)
{
    QWidget *const focus = QApplication::focusWidget();
    if (event.isAutoRepeat())
        return IsCovered(typedIn_, focus);
    typedIn_ = focus && focus->parentWidget() ? focus->parentWidget() : focus;
    return false;
}
