#include "shell/window/notification.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "shell/window/window.h"

Notification::Notification(TfrmMain &main) : main_(main), TrayIcon1_(Icon("info"))
{
    on(&TrayIcon1_, &QSystemTrayIcon::messageClicked, this, &Notification::RunCommand);
    on(&TrayIcon1_, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::DoubleClick)
            RunCommand();
    });
}

void Notification::Show(const QString &text, const QString &command)
{
    const QString title = tr("ZRK Notification:");
    Hide();
    TrayCommand_ = command;
    if (QSystemTrayIcon::isSystemTrayAvailable() && QSystemTrayIcon::supportsMessages()) {
        TrayIcon1_.setToolTip(title + text);
        TrayIcon1_.show();
        TrayIcon1_.showMessage(title, text);
        return;
    }
    window_ = new QWidget(&main_, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
    window_->setObjectName("frmNotification");
    window_->setAttribute(Qt::WA_ShowWithoutActivating);        // the user may be typing
    auto *const btnOpen = ui::button("btnOpen", tr("Open")), *const btnClose = ui::button("btnClose", tr("Close"));
    window_->setLayout(ui::column(ui::title(title), text, ui::buttons(btnOpen, btnClose)));
    btnOpen->setVisible(!command.isEmpty());
    on(btnOpen, &QPushButton::clicked, this, &Notification::RunCommand);
    on(btnClose, &QPushButton::clicked, this, &Notification::Hide);
    window_->adjustSize();
    const QRect screen = main_.screen()->availableGeometry();
    window_->move(screen.bottomRight() - QPoint(window_->width() + 8, window_->height() + 8));
    window_->show();
}

void Notification::CountDown()
{
    if (++minutes_ > 1)
        Hide();
}

void Notification::Hide()
{
    minutes_ = 0;
    TrayCommand_.clear();
    TrayIcon1_.hide();
    if (window_)
        window_->deleteLater();
    window_ = nullptr;
}

void Notification::RunCommand()
{
    const QString command = TrayCommand_;
    Hide();
    if (!command.isEmpty())
        main_.ExecuteCommandText(command);
}

#include "moc_notification.cpp"
