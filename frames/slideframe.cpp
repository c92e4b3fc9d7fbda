#include "frames/slideframe.h"
#include "core/session/settings.h"

TZVSlideFrame::TZVSlideFrame(QWidget *parent) : TZVToolFrame(parent), ZVSlidePanel(new TZVSlidePanel)
{
    ZVSlidePanel->setObjectName("ZVSlidePanel");
    ZVSlidePanel->SetPanelState(spSlide);
    ZVSlidePanel->hide();
}

void TZVSlideFrame::SetWorkSpace(QToolBar *toolBar, QWidget *workSpace)
{
    auto *const beside = new QHBoxLayout;
    beside->setSpacing(0);
    beside->addWidget(workSpace, 1);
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
