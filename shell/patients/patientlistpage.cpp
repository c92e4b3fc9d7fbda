#include "shell/patients/patientlistpage.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"
#include "shell/patients/patientpreview.h"

PatientListPage::PatientListPage(QWidget *parent, TModuleID module)
    : TZVGetPatientFrame(parent), TreeList(new TZVTreeList), module_(module), preview_(new TfrmPreViewRich),
      ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    TreeList->setObjectName("TreeList");
    TreeList->SubTreeList->SetIncSearch(0);
    ZVPreViewSlide1->SetAutoHeight(40, 80);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (IsIdle())
            TakeFocused();
    });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] {
        if (!Focused())
            return;
        SetConfirmed(true);
        SetConfirmed(false);        // the dialog may have stayed, for a casebook to be chosen
    });
    TimerNodeChange.setSingleShot(true);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] { UpdatePreview(); });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] { UpdatePreview(); });
}

void PatientListPage::Leave()
{
    TreeList->SubTreeList->disconnect(this);
    guarded(nullptr, [this] { Deactivate(); });
}

void PatientListPage::SetForm(const ui::Item &search, const QString &listCaption)
{
    auto *const list = new QWidget;
    list->setLayout(ui::areas(TreeList, ZVPreViewSlide1));
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    auto *const caption = new QLabel(listCaption);
    caption->setBuddy(TreeList->SubTreeList);
    setLayout(ui::column(search, caption, list));
}

void PatientListPage::WriteSettings(TRegItem *node) const
{
    const TZVCustomSettings settings(node);
    Store(settings);
    settings.WriteString("PreViewSlide", ZVPreViewSlide1->PreViewButton->GetMiniMized() ? "-1" : "0");
}

void PatientListPage::Activate()
{
    const bool isFirst = !IsActivated();
    TZVGetPatientFrame::Activate();
    if (isFirst) {
        const TZVCustomSettings settings = ModuleSettings(module_);
        ZVPreViewSlide1->PreViewButton->SetMiniMized(settings.ReadBool("PreViewSlide", true));
        Restore(settings);
        settings_.Begin(ModuleSettingsPath(module_), [this](TRegItem *node) { WriteSettings(node); });
    }
    EnterPage();
}

void PatientListPage::Deactivate()
{
    if (FrameData())
        settings_.Store([this](TRegItem *node) { WriteSettings(node); });
}

void PatientListPage::ShowPreview()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void PatientListPage::TakeFocused()
{
    SetPatientIDs({Focused()});
    preview_->ClearPreview();
    TimerNodeChange.start(300);
}

void PatientListPage::UpdatePreview()
{
    if (Focused() && !ZVPreViewSlide1->PreViewButton->GetMiniMized())
        FillPatientPreview(*preview_, Focused());
    else
        preview_->ClearPreview();
}

#include "moc_patientlistpage.cpp"
