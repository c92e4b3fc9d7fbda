#include "frames/slideframe.h"
#include "controls/layout.h"
#include "core/session/settings.h"

TZVSlideFrame::TZVSlideFrame(QWidget *parent)
    : TZVToolFrame(parent), ZVSlidePanel(new TZVSlidePanel), lblSelection_(ui::MakeField<QLabel>("lblSelection")), today_(Today().ToQDate())
{
    ZVSlidePanel->setObjectName("ZVSlidePanel");
    ZVSlidePanel->SetPanelState(spSlide);
    ZVSlidePanel->hide();
}

void TZVSlideFrame::SetWorkSpace(QToolBar *toolBar, QWidget *workSpace)
{
    lblSelection_->setContentsMargins(8, 4, 8, 4);
    lblSelection_->hide();
    auto *const told = new QVBoxLayout;
    told->setSpacing(0);
    told->addWidget(lblSelection_);
    told->addWidget(workSpace, 1);
    auto *const beside = new QHBoxLayout;
    beside->setSpacing(0);
    beside->addLayout(told, 1);
    beside->addWidget(ZVSlidePanel);
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(toolBar);
    all->addLayout(beside, 1);
}

void TZVSlideFrame::ShowSlidePanel(QLayout *contents)
{
    ZVSlidePanel->SetContents(contents);
    const int scrollBar = 14;
    ZVSlidePanel->SetOpenWidth(std::clamp(ZVSlidePanel->SlideScrollBox->widget()->sizeHint().width() + scrollBar, 200, 400));
    ZVSlidePanel->show();
    ProposeDatesAndTicks(*ZVSlidePanel->SlideScrollBox);
}

// Before the settings are read: what was chosen yesterday is no proposal.
void TZVSlideFrame::InitFrame()
{
    ProposeDatesAndTicks(*ZVSlidePanel->SlideScrollBox);
    TZVToolFrame::InitFrame();
}

void TZVSlideFrame::ReadAndTell(const std::function<void()> &read)
{
    const QDate today = Today().ToQDate();
    MoveDates(*ZVSlidePanel->SlideScrollBox, std::exchange(today_, today), today);
    QString told = tr("This could not be read.");
    const auto tell = qScopeGuard([&] {
        lblSelection_->setText(told);
        lblSelection_->setVisible(!told.isEmpty());
    });
    read();
    told = ZVSlidePanel->isHidden() ? QString() : SelectionIn(*ZVSlidePanel->SlideScrollBox);
}

QScopedValueRollback<QString> TZVSlideFrame::ReadForPaper()
{
    Refresh();
    return TellOnPaper(*ZVSlidePanel->SlideScrollBox);
}

QAction *TZVSlideFrame::AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag, const char *before)
{
    QAction *const action = ui::action(name, caption, icon);
    SetToolTag(action, tag);
    ui::AddTool(ToolBar(), action, Tool(before));
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    return action;
}

QAction *TZVSlideFrame::AddTool(ToolTag tag, std::function<void()> execute)
{
    switch (tag) {
    case ttNew: return AddTool("btnNew", tr("&New"), "new", std::move(execute), tag);
    case ttEdit: return AddTool("btnEdit", tr("&Edit"), "edit", std::move(execute), tag);
    case ttView: return AddTool("btnView", tr("&View"), "view", std::move(execute), tag);
    case ttSign: return AddTool("btnSign", tr("Si&gn"), "sign", std::move(execute), tag);
    case ttDelete: return AddTool("btnDelete", tr("&Delete"), "delete", std::move(execute), tag);
    default: throw std::invalid_argument("This button needs a name and a caption");
    }
}

QAction *TZVSlideFrame::AddSettingsTool()
{
    return AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] { ShowSettings(); });
}

void TZVSlideFrame::LoadLocalSettings(TRegItem *settings)
{
    TZVToolFrame::LoadLocalSettings(settings);
    const TRegItem *const item = settings->FindItem(GetViewName() + "Slide");
    const QString state = item ? item->GetValueAsString() : QString();
    if (state == "spFixed" || state == "spSlide")
        ZVSlidePanel->SetPanelState(state == "spFixed" ? spFixed : spSlide);
}

void TZVSlideFrame::SaveLocalSettings(TRegItem *settings)
{
    TZVToolFrame::SaveLocalSettings(settings);
    if (!ZVSlidePanel->isHidden())
        settings->GetItem(GetViewName() + "Slide")->SetValue(ZVSlidePanel->GetPanelState() == spFixed ? "spFixed" : "spSlide");
}

void TZVSlideFrame::ToggleSlidePanel()
{
    if (!ZVSlidePanel->isHidden())
        ZVSlidePanel->SetPanelState(ZVSlidePanel->GetPanelState() == spFixed ? spSlide : spFixed);
}

#include "moc_slideframe.cpp"
