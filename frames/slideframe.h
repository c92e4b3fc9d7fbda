#pragma once
#include "controls/slidepanel.h"
#include "core/session/toolbuttons.h"
#include "framework/toolframe.h"

// A frame with a panel at its right edge for filters, order and the like: the base of overviews and editors.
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

    // Buttons, after the work space is set. The tag says which of the user's rights one needs.
    QAction *Tool(const char *name) const { return findChild<QAction *>(name); }
    QAction *AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag = ttNone,
                     const char *before = "btnSettings");
    QAction *AddTool(ToolTag tag, std::function<void()> execute);   // the usual New, Edit, View, Sign or Delete
    QAction *AddSettingsTool();
};
