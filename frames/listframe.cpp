#include "frames/listframe.h"
#include "controls/layout.h"
#include "core/session/settings.h"

ListFrame::ListFrame(QWidget *parent, const QString &caption, QWidget *preview, const char *close)
    : TZVSlideFrame(parent), TreeList(new TZVTreeList), ZVPreViewSlide1(new TZVPreViewSlide(preview))
{
    setWindowTitle(caption);
    SetCanRefresh(true);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->SetMultiSelect(true);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    auto *const bar = ui::toolBar({ui::action(close, tr("Close"), "close"), nullptr});
    auto *const workSpace = new QWidget;
    workSpace->setLayout(ui::areas(TreeList, ZVPreViewSlide1));
    SetWorkSpace(bar, workSpace);
    setFocusProxy(TreeList);            // also after a click on the tool bar
    on(Tool(close), &QAction::triggered, this, &ListFrame::CloseFrame);

    const TZVCustomcxTreeList *const list = TreeList->SubTreeList;
    on(list, &TZVCustomcxTreeList::SelectionChanged, this, [this] { UpdateButtons(); });
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
    on(list, &TZVCustomcxTreeList::RowDblClick, this, [this] { View(); });
    on(list, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
            return;
        key->accept();
        View();
    });
    on(list, &TZVCustomcxTreeList::SelectRow, this, [this] { UpdatePreView(); });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] {
        TreeList->SubTreeList->SetSelectRowTimer(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
        UpdatePreView();
    });
}

QAction *ListFrame::AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag, const char *before)
{
    QAction *const action = ui::action(name, caption, icon);
    SetToolTag(action, tag);
    ui::AddTool(ToolBar(), action, Tool(before));
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    return action;
}

void ListFrame::KeepPreViewOpen()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    ZVPreViewSlide1->PreViewButton->hide();
    ZVPreViewSlide1->SetAutoHeight(70, 80);
}

void ListFrame::InitFrame()
{
    TZVSlideFrame::InitFrame();
    Refresh();
    TreeList->FitColumns();
    UpdateButtons();
}

void ListFrame::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    {
        const Busy busy(this);
        const bool wasEmpty = !TreeList->HasRecords();
        Fill();
        if (wasEmpty)                   // the first record of a patient can be signed at once, as when the list is opened with it
            TreeList->SelectFirstRow();
        FlushMessageQueue();            // what it tells has been read
    }
    TreeList->SubTreeList->ResetSelectRow();
    UpdateButtons();
    UpdatePreView();
}

// Several changes are often announced one after the other, and some before the frame was shown.
void ListFrame::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    switch (message) {
    case amDataRowUpdated: case amDataRowSigned: case amDataRowDeleted: case amDataRowNew: case amDataRowsChanged: ReloadSoon();
    }
}

void ListFrame::ReloadSoon()
{
    if (!std::exchange(reloads_, true))
        QMetaObject::invokeMethod(this, [this] {
            reloads_ = false;
            guarded(this, [this] { Refresh(); });
        }, Qt::QueuedConnection);
}

void ListFrame::TogglePreView()
{
    if (!ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void ListFrame::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    const TRegItem *const item = settings->FindItem("PreView");
    if (item && !item->GetValueAsString().isEmpty() && !ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(SettingToBool(item->Value(), true));
}

void ListFrame::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    settings->GetItem("PreView")->SetValue(ZVPreViewSlide1->PreViewButton->GetMiniMized() ? "-1" : "0");
}

#include "moc_listframe.cpp"
