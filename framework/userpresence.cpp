#include "framework/userpresence.h"
#include "core/facade/presence.h"
#include "core/session/party.h"
#include "framework/module.h"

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

void PassOnChangesOfOthers(const TZVdaModule &module, QByteArray &before, const QByteArray &now)
{
    const TZVParty &party = *module.GetParty();
    if (std::exchange(before, now) != now)
        PostAppMessage({.number = amDataRowUpdated, .sender = module.GetModuleID(), .party = party.Key(), .patient = party.GetPatient().patientID,
                        .from = AppMessages::Instance()});       // outside programs hear of it where it is changed
}
