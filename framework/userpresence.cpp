#include "framework/userpresence.h"
#include "core/facade/presence.h"

UserPresence::UserPresence(std::function<void()> onUse) : onUse_(std::move(onUse)), last_(ThisMinute())
{
    lastUse = [this] { return last_; };
    qApp->installEventFilter(this);
}

UserPresence::~UserPresence() { lastUse = ThisMinute; }

bool UserPresence::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyPress: case QEvent::MouseButtonPress: case QEvent::Wheel:
        if (const DateTime now = ThisMinute(); std::exchange(last_, now) != now)
            QMetaObject::invokeMethod(this, onUse_, Qt::QueuedConnection);
        break;
    default: break;
    }
    return false;
}

bool MayReadAgain()
{
    return !QApplication::activeModalWidget() && !QApplication::activePopupWidget() && !QApplication::mouseButtons();
}
