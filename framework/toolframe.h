#pragma once
#include "framework/frame.h"

// A frame with a tool bar: the base of editors, views and overviews.
class TZVToolFrame : public TZVFrame {
    Q_OBJECT

public:
    explicit TZVToolFrame(QWidget *parent = nullptr);

    QToolBar *ToolBar() const;              // none before the frame's layout is set
    void InitFrame() override;
};
