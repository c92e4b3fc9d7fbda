#pragma once
#include "framework/toolframe.h"
#include "shell/overviews/overviewlayout.h"

class TZVPanel;

// An overview: small views of several modules on one page.
class TfrmOverView : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmOverView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    void UpdateAllDataRows() override;

protected:
    bool eventFilter(QObject *viewport, QEvent *event) override;

private:
    void LoadOverview();
    void ShowLayout();
    void FillPanel(TZVPanel &panel);
    void PlacePanels();
    void RefreshPanels(bool caseBookModulesOnly);

    QScrollArea *const pnlOverView;
    OverviewLayout layout_;
    QList<TZVPanel *> panels_;
};
