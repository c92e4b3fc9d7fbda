#pragma once
#include "frames/slideframe.h"

class TframeTemplateEditor;

// "Planner templates": the working times of users and rooms.
class TfrmPlannerTemplates : public TZVSlideFrame {
    Q_OBJECT

public:
    static constexpr int templatesSaved = -2;       // the private update

    explicit TfrmPlannerTemplates(QWidget *parent);

    TframeTemplateEditor *const Editor;

    void InitFrame() override;
    bool Save() override;
    void WorkForChanged() override { UpdateToolBar(); }
    std::optional<bool> CanCopy() override;
    std::optional<bool> CanCut() override;
    std::optional<bool> CanPaste() override;
    void ClipboardCommand(AppMessageNumber message, QWidget *control) override;
    QMenu *GetPopupMenu(QWidget *sender) override;

private:
    void UpdateToolBar();
    std::optional<bool> ForCycleList(bool answer) const;
};
