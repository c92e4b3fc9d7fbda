#include "shell/overviews/overviewframe.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "framework/captions.h"
#include "framework/miniframe.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/overviews/overviewpanel.h"

TfrmOverView::TfrmOverView(QWidget *parent) : TZVToolFrame(parent), pnlOverView(new QScrollArea)
{
    helpContext = 101001;
    setWindowTitle(tr("Overview"));
    SetCanRefresh(true);
    pnlOverView->setObjectName("pnlOverView");
    pnlOverView->setWidget(new QWidget);
    pnlOverView->setWidgetResizable(true);
    pnlOverView->setFrameShape(QFrame::NoFrame);
    pnlOverView->setFocusPolicy(Qt::NoFocus);
    pnlOverView->widget()->setBackgroundRole(QPalette::Base);
    pnlOverView->widget()->installEventFilter(this);
    QAction *const btnAvbryt = ui::action("btnAvbryt", tr("Close"), "close"), *const btnSettings = ui::action("btnSettings", tr("Se&ttings..."), "settings");
    setLayout(ui::areas(ui::toolBar({btnAvbryt, nullptr, btnSettings}), pnlOverView));
    on(btnAvbryt, &QAction::triggered, this, &TfrmOverView::CloseFrame);
    on(btnSettings, &QAction::triggered, this, [this] { ShowSettings(); });
}

void TfrmOverView::InitFrame()
{
    TZVToolFrame::InitFrame();
    LoadOverview();
}

void TfrmOverView::LoadOverview()
{
    const TZVModuleParamCommand command(GetCommandParams());
    const std::optional<TOverViewRec> overview = static_cast<TZVOverWiev *>(GetDataModule())->OverviewToOpen(command);
    if (!overview) {
        MessageDlgHelp(tr("No permission to view the overview"), mtInformation, mbOK, HelpContext(), mbOK);
        return;
    }
    if (overview->Define.isEmpty())
        return;
    layout_ = OverviewLayout::FromText(overview->Define);
    setWindowTitle(tr("Overview") + ": " + overview->Name);
    const WaitCursor wait;
    ShowLayout();
}

void TfrmOverView::ShowLayout()
{
    for (const OverviewPanel &drawn : layout_.panels) {
        auto *const panel = new TZVPanel(pnlOverView->widget(), drawn);
        panel->SetBorder(layout_.borders);
        FillPanel(*panel);
        panels_ << panel;
    }
    // The small views read as much as they have room for, so they must have their size before.
    QList<QLayout *> layouts;
    for (const QWidget *widget = this; widget; widget = widget->parentWidget())
        if (widget->layout())
            layouts.prepend(widget->layout());
    for (QLayout *const layout : layouts)
        layout->activate();
    PlacePanels();
    for (TZVPanel *const panel : panels_) {
        panel->show();
        panel->layout()->activate();
    }
    for (const TZVPanel *const panel : panels_)
        if (TZVMiniFrame *const mini = panel->GetMiniModule())
            guarded(mini, [&] { mini->LoadData(); });
    PlacePanels();
}

void TfrmOverView::FillPanel(TZVPanel &panel)
{
    const TModuleID id = panel.panel.module;
    TZVdaModule *const module = id == miNone ? nullptr : GetParty()->FindModule(id);
    const QString parameters = panel.panel.parameters;
    auto *const mini = module
        ? qobject_cast<TZVMiniFrame *>(module->CreateModuleFrame(&panel, TZVOpenModuleCommand(id, mcMini, TZVModuleParamCommand(parameters))))
        : nullptr;
    if (!mini) {
        // Who may not read the warnings has to know that these are what is missing.
        panel.SetMissing(id == miNone ? tr("No module assigned!")
                                      : (IsCaseBookModule(id) ? CaseBookModuleNames(id) + ": " : QString()) + tr("The module is not enabled!"));
        return;
    }
    mini->owner = {
        .executeCommand = [this](QObject *sender, const QString &text) { ExecuteCommand(sender, text); },
        .notify = [this](int flags, NotifyKind kind) { NotifyOwner(flags, kind); },
        .isActive = [this] { return IsActive(); },
    };
    panel.SetMiniModule(mini);
    if (layout_.icons)
        panel.SetImage(module->GetImage(parameters));
}

bool TfrmOverView::eventFilter(QObject *, QEvent *event)
{
    // The second one comes when a small view needs another height.
    if ((event->type() == QEvent::Resize && layout_.autoSize) || event->type() == QEvent::LayoutRequest)
        PlacePanels();
    return false;
}

void TfrmOverView::PlacePanels()
{
    QWidget &area = *pnlOverView->widget();
    if (layout_.autoSize)
        area.setMinimumSize(300, 280);
    QList<QRect> places = layout_.ScaledTo(layout_.autoSize ? area.size() : QSize());
    QList<PanelNeed> needs;
    for (const TZVPanel *const panel : panels_)
        needs << panel->GetNeed();
    ShareColumns(places, needs);
    QRect used;
    for (qsizetype i = 0; i < panels_.size(); ++i) {
        panels_[i]->setGeometry(places[i]);
        used |= panels_[i]->geometry();
    }
    if (!layout_.autoSize)
        area.setMinimumSize(used.right() + 10, used.bottom() + 10);
}

void TfrmOverView::RefreshPanels(bool caseBookModulesOnly)
{
    const WaitCursor wait;
    for (const TZVPanel *const panel : panels_)
        if (TZVMiniFrame *const mini = panel->GetMiniModule(); mini && (!caseBookModulesOnly || IsCaseBookModule(panel->panel.module)))
            guarded(mini, [&] { mini->Refresh(); });
}

void TfrmOverView::Refresh() { RefreshPanels(false); }
void TfrmOverView::UpdateAllDataRows() { RefreshPanels(true); }

#include "moc_overviewframe.cpp"
