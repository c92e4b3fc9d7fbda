#include "framework/userpresence.h"

namespace {
constexpr auto stays = std::chrono::minutes(15);

class LastInput : public QObject {
public:
    LastInput() : QObject(qApp)
    {
        since_.start();
        qApp->installEventFilter(this);
    }
    bool IsRecent() const { return !since_.hasExpired(std::chrono::milliseconds(stays).count()); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress: case QEvent::MouseMove: case QEvent::MouseButtonPress: case QEvent::Wheel: since_.start(); break;
        default: break;
        }
        return false;
    }

    QElapsedTimer since_;
};
}

bool MayReadAgain()
{
    static const QPointer<LastInput> input = new LastInput;
    return input && input->IsRecent() && !QApplication::activeModalWidget() && !QApplication::activePopupWidget() && !QApplication::mouseButtons();
}
