#include "controls/secondclick.h"

// The window hears of each press first and tells what is under the mouse. Only the widget's event is dropped: Qt keeps count of the buttons in the window.
bool SecondClickGuard::eventFilter(QObject *object, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick && type != QEvent::MouseButtonRelease)
        return false;
    if (object->isWidgetType())
        return isDropped_ && type != QEvent::MouseButtonPress;
    if (!object->isWindowType() || type == QEvent::MouseButtonRelease)
        return false;
    QWidget *const under = QApplication::widgetAt(static_cast<QMouseEvent *>(event)->globalPosition().toPoint());
    if (type == QEvent::MouseButtonPress) {                 // a double click begins with a press of its own
        before_ = std::exchange(pressed_, under);
        isDropped_ = false;
    } else {
        isDropped_ = !before_ || !before_->isVisible() || (under && under->window() != before_->window() && !QApplication::activePopupWidget());
    }
    return false;
}
