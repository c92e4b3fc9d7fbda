#include "shell/printing/formhost.h"
#include "core/base/guarded.h"
#include "plugins/reportplugin.h"

TDllFormHost::TDllFormHost()
{
    qApp->installEventFilter(this);
}

void TDllFormHost::SetDllWindow(QWidget *form)
{
    form_ = form;
    if (!form)
        return;
    if (!form->testAttribute(Qt::WA_Resized))
        form->adjustSize();
    setFixedSize(form->size());
    form->setParent(this, Qt::Widget);
    form->move(0, 0);
    form->show();
    FocusFirst();
}

bool TDllFormHost::event(QEvent *event)
{
    if (event->type() != ReportMessage::type)
        return QWidget::event(event);
    guarded(this, [&] { Receive(*static_cast<ReportMessage *>(event)); });
    return true;
}

void TDllFormHost::Receive(const ReportMessage &message)
{
    if (message.name == "ZV_DLL_READYTODOREPORT")
        OnReadyChanged(message.first != 0);
    else if (message.name == "ZV_DLL_CLOSEREPORT")
        OnCloseRequest();
    else if (message.name == "ZV_DLL_INIT" || message.name == "DLL_INIT")
        FocusFirst();
    else if (message.number == 45082 || message.number == 45131)
        QApplication::keyboardModifiers() & Qt::ShiftModifier ? FocusLast() : FocusFirst();
}

bool TDllFormHost::eventFilter(QObject *object, QEvent *event)
{
    if (object == form_ && event->type() == QEvent::Resize)
        setFixedSize(form_->size());
    if (event->type() != QEvent::KeyPress || object != QApplication::focusWidget() || !form_ || !isAncestorOf(static_cast<QWidget *>(object)))
        return false;
    const auto *const key = static_cast<QKeyEvent *>(event);
    ReportMessage message(45062, key->key(), key->modifiers().toInt());
    QCoreApplication::sendEvent(form_, &message);
    return message.result > 0;
}

QWidgetList TDllFormHost::BuildTabList() const
{
    QWidgetList stops;
    for (QWidget *const widget : form_ ? form_->findChildren<QWidget *>() : QWidgetList())
        if (widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy() && widget->window() == window())
            stops << widget;
    // The author may have numbered them; otherwise they stand in the order in which he has made them.
    QWidgetList ordered(stops.size());
    for (QWidget *const widget : stops) {
        bool isNumber;
        const int place = widget->property("order").toInt(&isNumber);
        if (!isNumber || place < 0 || place >= stops.size())
            return stops;
        ordered[place] = widget;
    }
    ordered.removeAll(nullptr);
    return ordered;
}

void TDllFormHost::FocusFirst()
{
    const QWidgetList stops = BuildTabList();
    for (int i = 1; i < stops.size(); ++i)
        setTabOrder(stops[i - 1], stops[i]);
    if (!stops.isEmpty())
        stops.first()->setFocus(Qt::TabFocusReason);
}

void TDllFormHost::FocusLast()
{
    if (const QWidgetList stops = BuildTabList(); !stops.isEmpty())
        stops.last()->setFocus(Qt::BacktabFocusReason);
}

void CloseWindowsOf(const CheckedLibrary &library)
{
    for (const QPointer<QWidget> window : QApplication::topLevelWidgets())
        if (window && window->isVisible() && library.Contains(*reinterpret_cast<void **>(window.data())))       // its class is the library's own
            window->close();
}
