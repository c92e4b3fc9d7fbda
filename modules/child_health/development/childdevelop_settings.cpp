#include "modules/child_health/development/childdevelop_settings.h"
#include "controls/layout.h"

TZVChildDevelopSettingsFrame::TZVChildDevelopSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), cmbExamination(ui::MakeField<QComboBox>("cmbExamination")), container_(new QWidget)
{
    using namespace ui;
    setWindowTitle(tr("Child development"));
    helpContext = 25006;
    for (int examType = 1; examType <= ageStepCount; ++examType)
        cmbExamination->addItem(GetExamTypeName(examType), examType);
    container_->setLayout(areas());
    QScrollArea *const ScrollBox = page(container_, stretch());
    ScrollBox->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    QPushButton *const reset = button("ResetButton", tr("Reset"));
    setLayout(column(group(tr("Choose examination"), row(cmbExamination)),
                     group(tr("Set default values for examination"), ScrollBox),
                     group(tr("Reset default values for examination"), row(reset))));
    on(cmbExamination, &QComboBox::currentIndexChanged, this, [this] { ShowStep(); });
    on(reset, &QPushButton::clicked, this, [this] {
        frames_.at(cmbExamination->currentData().toInt())->Reset();
        SetModified();
    });
}

void TZVChildDevelopSettingsFrame::LoadSettings()
{
    ShowStep();
    TZVSettingsFrame::LoadSettings();
}

void TZVChildDevelopSettingsFrame::ShowStep()
{
    const int chosen = cmbExamination->currentData().toInt();
    if (!frames_.contains(chosen)) {
        auto *const frame = frames_[chosen] = new TZVSettingsChildDevelopBase(chosen);
        container_->layout()->addWidget(frame);
        frame->SetValues(TZVChildDevelopmentSettings(GetChildDevelopSettingsNode()).GetValues(frame->Step()));
        frame->FollowInTabOrder(cmbExamination);
        on(frame, &AgeStepFrame::OnChange, this, [this] { SetModified(); });
    }
    for (const auto &[examType, frame] : frames_)
        frame->setVisible(examType == chosen);
}

void TZVChildDevelopSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    for (const auto &[examType, frame] : frames_)
        TZVChildDevelopmentSettings(GetChildDevelopSettingsNode()).SetValues(frame->Step(), frame->GetValues());
    SetModified(false);
}

#include "moc_childdevelop_settings.cpp"
