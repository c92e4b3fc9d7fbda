#pragma once
#include "controls/slidepanel.h"
#include "core/session/toolbuttons.h"
#include "frames/selection.h"
#include "framework/toolframe.h"

// A frame with a panel at its right edge for filters, order and the like: the base of overviews and editors.
class TZVSlideFrame : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TZVSlideFrame(QWidget *parent = nullptr);

    TZVSlidePanel *const ZVSlidePanel;      // hidden until it has contents: ShowSlidePanel(ui::column(...))

    void InitFrame() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void ToggleSlidePanel() override;       // does nothing to a hidden panel

protected:
    void SetWorkSpace(QToolBar *toolBar, QWidget *workSpace);       // in the constructor
    void ShowSlidePanel(QLayout *contents);

    // Around each reading of a list. A date that is today's stays today's, or a list that is still open the next day would hide what has come since.
    // Above the list then stands what was chosen in the panel: it is kept from one day to the next, and without the panel the rows would pass for all.
    // So does a reading that failed: the rows, or none, are those of before.
    void ReadAndTell(const std::function<void()> &read);
    // Before what the list shows is printed. It is read anew, or the panel could say something else than the rows, and those that could not be read would
    // be missing without a word.
    [[nodiscard]] QScopedValueRollback<QString> ReadForPaper();

    // Buttons, after the work space is set. The tag says which of the user's rights one needs.
    QAction *Tool(const char *name) const { return findChild<QAction *>(name); }
    QAction *AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag = ttNone,
                     const char *before = "btnSettings");
    QAction *AddTool(ToolTag tag, std::function<void()> execute);   // the usual New, Edit, View, Sign or Delete
    QAction *AddSettingsTool();

private:
    QLabel *const lblSelection_;
    QDate today_;
};
