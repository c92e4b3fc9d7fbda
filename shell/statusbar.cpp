#include "shell/statusbar.h"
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
        panels_[i]->setMinimumWidth(widths[i]);
        main.statusBar()->addWidget(panels_[i]);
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
