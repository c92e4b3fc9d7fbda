#include "modules/planner/templates/templatesframe.h"
#include "controls/layout.h"
#include "core/session/party.h"
#include "modules/planner/planner_data.h"
#include "modules/planner/settings/namelist.h"
#include "modules/planner/templates/templateeditor.h"

TfrmPlannerTemplates::TfrmPlannerTemplates(QWidget *parent) : TZVSlideFrame(parent), Editor(new TframeTemplateEditor)
{
    setWindowTitle(tr("Planner templates"));
    helpContext = 116010;
    SetWorkSpace(ui::toolBar({}), Editor);
    AddTool("btnAvbryt", tr("Cancel"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool("btnSave", tr("&Save"), "save", [this] {
        if (Save())
            CloseFrame();
    }, ttSave);
    AddSettingsTool();
    on(Editor, &TframeTemplateEditor::OnChange, this, [this] {
        viewState = vsEdit;
        DataChanged();
        UpdateToolBar();
    });
    on(Editor, &TframeTemplateEditor::OnChangesHandled, this, [this] {
        DataSaved();
        UpdateToolBar();
    });
    on(Editor, &TframeTemplateEditor::OnTemplatesSaved, this, [this] {
        TZVplannerData::GetPlannerSource()->ClearTemplates();
        PostPrivateUpdate(templatesSaved);
    });
}

void TfrmPlannerTemplates::InitFrame()
{
    TZVSlideFrame::InitFrame();
    Editor->Init(TZVplannerData::GetUnitsCache());
    Editor->SetTimeScale(TZVplannerData::GetPlannerSettings().TimeScale());
    UpdateToolBar();
}

void TfrmPlannerTemplates::UpdateToolBar()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), HasUnsavedChanges(), GetParty()->GetCanEdit(), GetModuleID(), viewState);
    if (Editor->HasOverlappingSlots())
        Tool("btnSave")->setEnabled(false);
}

bool TfrmPlannerTemplates::Save()
{
    TZVSlideFrame::Save();
    if (Editor->HasOverlappingSlots())
        return false;
    Editor->SaveTemplates();
    DataSaved();
    UpdateToolBar();
    return true;
}

std::optional<bool> TfrmPlannerTemplates::ForCycleList(bool answer) const
{
    return focusWidget() == Editor->ListView1 ? std::optional(answer) : std::nullopt;
}

std::optional<bool> TfrmPlannerTemplates::CanCopy()
{
    return ForCycleList(Editor->GetFocusedCycle());
}

std::optional<bool> TfrmPlannerTemplates::CanCut()
{
    return ForCycleList(false);
}

std::optional<bool> TfrmPlannerTemplates::CanPaste()
{
    return ForCycleList(TZVplannerData::CanPasteTemplate());
}

void TfrmPlannerTemplates::ClipboardCommand(AppMessageNumber message, QWidget *control)
{
    if (qobject_cast<QLineEdit *>(control))     // a date or a name is being typed
        return;
    TzvTemplatePeriod *cycle = Editor->GetFocusedCycle();
    if (message == amCopy) {
        if (cycle)
            TZVplannerData::CopyTemplateToClipboard(cycle, true);
        return;
    }
    if (quint8 flag = 0; message == amPaste && TZVplannerData::GetTemplateFromClipboard(cycle, flag, Editor->Source) && cycle)
        Editor->PasteCycle(cycle);
    QApplication::beep();
}

QMenu *TfrmPlannerTemplates::GetPopupMenu(QWidget *)
{
    return Editor->PlannerPopup;
}

#include "moc_templatesframe.cpp"
