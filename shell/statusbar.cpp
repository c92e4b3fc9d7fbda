#include "shell/statusbar.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "shell/window.h"

TZVStatusBarPlugin::TZVStatusBarPlugin(TfrmMain &main)
{
    constexpr int widths[] = {150, 150, 120, 200, 150, 50};
    for (int i = 0; i < 6; ++i) {
        panels_[i] = new QLabel;
        panels_[i]->setObjectName(QString("Panel%1").arg(i));
        panels_[i]->setTextFormat(Qt::PlainText);
        panels_[i]->setFont(TextFont(TextStyle::Small));
        auto *const icon = new QLabel;
        icon->setPixmap(ImageModule2().cxMain_StatusBar16.Get(i == Last ? -1 : i).pixmap(QSize(16, 16), main.devicePixelRatio()));
        auto *const panel = new QWidget;
        panel->setLayout(ui::row(icon, panels_[i], ui::stretch()));
        panel->layout()->setContentsMargins(4, 0, 4, 0);
        panel->setMinimumWidth(widths[i]);
        main.statusBar()->addWidget(panel);
    }
}

void TZVStatusBarPlugin::SetText(Panel panel, const QString &text)
{
    panels_[panel]->setText(text);
}

QString TZVStatusBarPlugin::GetText(Panel panel) const
{
    return panels_[panel]->text();
}

void TZVStatusBarPlugin::SetMacroText(const QString &name)
{
    SetText(Macro, name.isEmpty() ? QString() : tr("Macro running: ") + name);
}

#include "moc_statusbar.cpp"
