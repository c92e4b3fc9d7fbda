#pragma once
#include "controls/slidepanel.h"
#include "framework/toolframe.h"

// A frame with a panel at its right edge for filters, order and the like: the base of overviews.
class TZVSlideFrame : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TZVSlideFrame(QWidget *parent = nullptr);

    TZVSlidePanel *const ZVSlidePanel;      // hidden until it has contents: ShowSlidePanel(ui::column(...))

    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void ToggleSlidePanel() override;       // does nothing to a hidden panel

protected:
    void SetWorkSpace(QToolBar *toolBar, QWidget *workSpace);       // in the constructor
    void ShowSlidePanel(QLayout *contents);
};
