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
    bool TakeUse() { return std::exchange(isUsed_, false); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress: case QEvent::MouseButtonPress: case QEvent::Wheel: isUsed_ = true; [[fallthrough]];
        case QEvent::MouseMove: since_.start(); break;
        default: break;
        }
        return false;
    }

    QElapsedTimer since_;
    bool isUsed_ = true;
};

LastInput *Input()
{
    static const QPointer<LastInput> input = new LastInput;
    return input;
}
}

bool MayReadAgain()
{
    return Input() && Input()->IsRecent() && !QApplication::activeModalWidget() && !QApplication::activePopupWidget() && !QApplication::mouseButtons();
}

bool WasUsed()
{
    return Input() && Input()->TakeUse();
}
