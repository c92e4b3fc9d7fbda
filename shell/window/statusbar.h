#pragma once
#include "core/base/ids.h"

class StatusPanel;
class TfrmMacroRunView;
class TfrmMain;
class TZVfrmPopUp;

// The six panels at the lower edge of the main window. A click on one with an arrow opens what stands behind it.
class TZVStatusBarPlugin : public QObject {
    Q_OBJECT

public:
    enum Panel { Macro, Unit, Patients, CaseBook, Host, Last };

    explicit TZVStatusBarPlugin(TfrmMain &main);

    void SetText(Panel panel, const QString &text);
    QString GetText(Panel panel) const;
    void SetMacroText(const QString &name);             // of the running macro; empty: none
    void ClearCaseBookMenu() { caseBooks_.clear(); }    // the unit has changed

private:
    void MacroPanelClick();
    void MacroViewClosed();
    void ShowContainerMenu();                           // the open casebooks
    void ShowCaseBookMenu();                            // the casebooks that the shown patient can have
    void ShowMenu(Panel panel, QMenu *menu);

    TfrmMain &main_;
    std::array<StatusPanel *, 6> panels_;
    TZVfrmPopUp *const popUp_;
    TfrmMacroRunView *const macro_;
    QList<std::pair<CaseBookID, QString>> caseBooks_;   // of the unit, read at first use
};
