#include "framework/toolframe.h"
#include "controls/secondclick.h"
#include "framework/containerpage.h"

namespace {
class Accelerators : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *e) override
    {
        return e->type() == QEvent::KeyPress ? WritesNone(receiver, static_cast<QKeyEvent *>(e)) : IsOfFrame(receiver, e);
    }

private:
    // The letter of a button that is off just now would go into the patient's record.
    static bool WritesNone(QObject *receiver, QKeyEvent *key)
    {
        if ((key->modifiers() & ~Qt::ShiftModifier) != Qt::AltModifier || key->text().isEmpty())
            return false;
        QKeyEvent withoutText(QEvent::KeyPress, key->key(), key->modifiers());
        withoutText.setTimestamp(key->timestamp());         // without it the key would count as pressed after a long pause
        QCoreApplication::sendEvent(receiver, &withoutText);
        key->setAccepted(withoutText.isAccepted());
        return true;
    }
    // Menu bar and both halves of a split page may use the same letter with Alt. It belongs to the frame in use, or else to the menu bar, but never to the frame
    // beside: the record there would be signed half written.
    static bool IsOfFrame(QObject *receiver, QEvent *e)
    {
        if (e->type() != QEvent::Shortcut)
            return false;
        const QKeySequence key = static_cast<QShortcutEvent *>(e)->key();
        const TZVToolFrame *const frame = FrameInUse(), *const other = FrameOf(qobject_cast<QWidget *>(receiver));
        if (static_cast<QShortcutEvent *>(e)->isAmbiguous()
            && (SecondClickGuard::IsKeyDropped() || (frame && Press(frame, key))))          // or a letter that is held down would delete one row after the other
            return true;
        if (!frame || !other || other->isAncestorOf(frame) || frame->isAncestorOf(other))
            return false;
        // Qt gives an ambiguous letter to each of its owners in turn: the menu would open only every second time.
        if (auto *const menus = frame->window()->findChild<QMenuBar *>({}, Qt::FindDirectChildrenOnly)) {
            QKeyEvent letter(QEvent::KeyPress, key[0].key(), {}, QChar(key[0].key()));
            QCoreApplication::sendEvent(menus, &letter);
        }
        return true;
    }
    // After a click in the navigator or on a caption, and from the menu bar, it is the one that is marked.
    static TZVToolFrame *FrameInUse()
    {
        if (TZVToolFrame *const frame = FrameOf(QApplication::focusWidget()))
            return frame;
        const QWidget *const window = QApplication::activeWindow();
        for (const FramesetPage *const page : window ? window->findChildren<FramesetPage *>() : QList<FramesetPage *>())
            if (page->isVisible())
                return qobject_cast<TZVToolFrame *>(page->FocusedFrame());
        return nullptr;
    }
    static TZVToolFrame *FrameOf(QWidget *part)
    {
        while (part && !part->isModal() && !qobject_cast<TZVToolFrame *>(part))         // not the frame behind a dialog
            part = part->parentWidget();
        return qobject_cast<TZVToolFrame *>(part);
    }
    static bool Press(const TZVToolFrame *frame, const QKeySequence &key)
    {
        for (QAction *const action : frame->actions())
            if (action->shortcut() == key && action->isEnabled()) {
                action->trigger();
                return true;
            }
        QWidgetList owners;
        for (auto *const button : frame->findChildren<QAbstractButton *>())
            if (button->shortcut() == key && button->isVisible() && button->isEnabled()
                && std::ranges::none_of(owners, [=](QWidget *one) { return static_cast<QAbstractButton *>(one)->text() == button->text(); }))      // does the same
                owners << button;
        for (const auto *const label : frame->findChildren<QLabel *>())
            if (label->buddy() && label->buddy()->isEnabled() && label->isVisible() && QKeySequence::mnemonic(label->text()) == key)
                owners << label->buddy();
        for (auto *const pages : frame->findChildren<QTabBar *>())
            if (pages->isVisible() && PageOf(*pages, key) >= 0)
                owners << pages;
        if (owners.isEmpty())
            return false;
        // Where the frame itself uses the letter twice, it only moves the focus from one to the other: nothing is closed, deleted or ticked by mistake.
        const QWidget *const focus = QApplication::focusWidget();
        const auto last = std::ranges::find_if(owners, [=](const QWidget *one) { return one == focus || one->isAncestorOf(focus); });
        QWidget *const next = last == owners.end() || last + 1 == owners.end() ? owners.first() : *(last + 1);
        auto *const pages = qobject_cast<QTabBar *>(next);
        if (pages)
            pages->setCurrentIndex(PageOf(*pages, key));
        if (auto *const button = qobject_cast<QAbstractButton *>(next); button && owners.size() == 1) {
            if (button->focusPolicy() & Qt::ClickFocus && button->isCheckable())
                button->setFocus(Qt::ShortcutFocusReason);
            button->click();
        } else if (!pages || owners.size() > 1)
            next->setFocus(Qt::ShortcutFocusReason);
        return true;
    }
    static int PageOf(const QTabBar &pages, const QKeySequence &key)
    {
        for (int i = 0; i < pages.count(); ++i)
            if (pages.isTabVisible(i) && pages.isTabEnabled(i) && QKeySequence::mnemonic(pages.tabText(i)) == key)
                return i;
        return -1;
    }
};
}

TZVToolFrame::TZVToolFrame(QWidget *parent) : TZVFrame(parent)
{
    static QPointer<Accelerators> accelerators;
    if (!accelerators) {
        accelerators = new Accelerators(qApp);
        qApp->installEventFilter(accelerators);
    }
}

QToolBar *TZVToolFrame::ToolBar() const
{
    return findChild<QToolBar *>();
}

void TZVToolFrame::InitFrame()
{
    TZVFrame::InitFrame();
    // Shortcuts of the tool buttons only work while the focus is in this frame, since the frame beside it may have the same.
    if (QToolBar *const bar = ToolBar())
        for (QAction *const action : bar->actions()) {
            action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
            addAction(action);
        }
}

#include "moc_toolframe.cpp"
