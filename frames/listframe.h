#pragma once
#include "controls/lists/treelist.h"
#include "controls/previewslide.h"
#include "core/session/toolbuttons.h"
#include "frames/slideframe.h"

// A list below its tool bar, with a preview strip and, where there is something to select, a panel beside it. A module's frame fills it.
class ListFrame : public TZVSlideFrame {
    Q_OBJECT

public:
    TZVTreeList *const TreeList;
    TZVPreViewSlide *const ZVPreViewSlide1;

    void InitFrame() override;
    void Refresh() override;                    // keeps selection, ticks and headings
    void TogglePreView() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void WorkForChanged() override { UpdateButtons(); }
    void Notify(int message, TModuleID sender, int value) override;

protected:
    ListFrame(QWidget *parent, const QString &caption, QWidget *preview, const char *close = "btnAvbryt");

    // In the constructor; the tool bar has a button to close the frame.
    QAction *Tool(const char *name) const { return findChild<QAction *>(name); }
    QAction *AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag = ttNone,
                     const char *before = "btnSettings");
    void KeepPreViewOpen();

    virtual void Fill() = 0;                    // reads and shows the rows
    virtual void UpdateButtons() = 0;
    virtual void UpdatePreView() = 0;           // asked for when the strip is closed as well
    virtual void View() = 0;                    // Enter or a double click
    void ReloadSoon();                          // once for all messages that come together

private:
    bool reloads_ = false;
};
