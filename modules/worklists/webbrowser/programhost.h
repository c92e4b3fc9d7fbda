#pragma once
#include "framework/toolframe.h"
#include "modules/worklists/webbrowser/exestarter.h"

// An outside program in a tab. The tab closes when the program's window has gone.
class TfrmWebbrowserContainer : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmWebbrowserContainer(QWidget *parent);

    void InitFrame() override;
    QMenu *GetPopupMenu(QWidget *) override { return ToolBar()->isHidden() ? PopupMenu1 : nullptr; }
    xwindows::Window Window() const { return starter_ ? starter_->Window() : 0; }

private:
    void Say(const QString &text);      // in place of the program

    QWidget *const pnlBack;
    QLabel *const Panel1;
    QMenu *const PopupMenu1;
    std::unique_ptr<TZVExeStarter> starter_;            // goes before the widgets do
};
