#pragma once
#include "frames/listframe.h"
#include "modules/economy/session/ecsession.h"

// The patients for whom articles were saved and not paid.
class TfrmEconomyPendingArticleOverview : public ListFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyPendingArticleOverview(QWidget *parent = nullptr);
    void InitFrame() override;
    QMenu *GetPopupMenu(QWidget *sender) override { return PopupMenu1; }

protected:
    void Fill() override;
    void UpdateButtons() override {}
    void UpdatePreView() override {}
    void View() override;
    void showEvent(QShowEvent *event) override;

private:
    void ShowCaption();
    TThisEcSession session_;
    QMenu *const PopupMenu1;
};
