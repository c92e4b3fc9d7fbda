#include "controls/linktext.h"

namespace {
// Left to itself Qt stops at a link twice, the first time unseen and deaf to Enter, and never lets Shift+Tab past one that begins its label.
class LinkKeys : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *label, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn) {
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            QKeyEvent toLink(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
            if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason)
                label->event(&toLink);
        } else if (event->type() == QEvent::KeyPress) {
            const int key = static_cast<QKeyEvent *>(event)->key();
            if (key == Qt::Key_Tab || key == Qt::Key_Backtab)
                return QCoreApplication::sendEvent(label->parent(), event);
        }
        return false;
    }
};
}

void SetLinkText(QLabel *label, const QString &text, const QString &address)
{
    if (!(label->textInteractionFlags() & Qt::LinksAccessibleByKeyboard))
        label->installEventFilter(new LinkKeys(label));
    label->setTextFormat(Qt::RichText);
    label->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    label->setText(text.isEmpty() ? QString() : QString("<a href=\"%1\">%2</a>").arg(address.toHtmlEscaped(), text.toHtmlEscaped()));
    label->setFocusPolicy(text.isEmpty() ? Qt::NoFocus : Qt::StrongFocus);
}
