#include "modules/drawing_dictation/drawing/draw_settings.h"

using S = TZVDrawSettings;

TZVDrawSettingsFrame::TZVDrawSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Draw"))
{
    using namespace ui;
    const auto addPage = [this](QLayout *layout) {
        pages_ << new QWidget;
        pages_.last()->setLayout(layout);
    };
    pnlSettings->setObjectName("pnlSettings");
    pnlSettings->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    addPage(column(
        group(tr("Graphic settings"),
              areas(row(bind("RadioRememberClientProperties", tr("Remember selected properties"), &S::rememberSettings, true),
                        bind("RadioUseSettings", tr("Use settings at startup"), &S::rememberSettings, false))),
              pnlSettings),
        group(tr("Magnifier settings"),
              row(bind(NamesCombo("cxComboMagnifyZoom", DrawTypes::MagnifyZoomNames()), tr("Zoom:"), &S::magnifyZoom),
                  bind(NamesCombo("cxComboMagnifySize", DrawTypes::MagnifySizeNames()), tr("Size:"), &S::magnifySize))),
        group(tr("Overview"), bind(RangeSpin("spExpand", 20), tr("Number of nodes to expand:"), &S::nodesToExpand)),
        stretch()));
    addPage(column(
        group(tr("Default values TENS"),
              row(bind(RangeSpin("cxSpinFrequencyTens", 150), tr("Frequency:"), &S::tensFrequency), new QLabel(tr("(0-150 Hz)"))),
              row(bind(RangeSpin("cxSpinPulseTens", 300), tr("Pulse:"), &S::tensPulse), new QLabel(tr("(0-300 µs)"))),
              row(bind(RangeSpin("cxSpinIntensityTens", 80), tr("Intensity:"), &S::tensIntensity), new QLabel(tr("(0-80 mA)"))),
              bind(NamesCombo("cxComboModeTens", DrawTypes::TensModeNames()), tr("Mode:"), &S::tensMode),
              bind(RangeSpin("cxSpinMinutesTens", 120, 5), tr("Minutes:"), &S::tensMinutes)),
        group(tr("Default values Ultrasound"),
              bind(NamesCombo("cxComboFrequencyUltra", DrawTypes::UltraFrequencyNames()), tr("Frequency:"), &S::ultraFrequency),
              bind(NamesCombo("cxComboPulseUltra", DrawTypes::UltraPulseTypeNames()), tr("Pulsetype:"), &S::ultraPulsetype),
              bind(RangeSpin("cxSpinMinutesUltra", 120, 5), tr("Minutes:"), &S::ultraMinutes)),
        stretch()));
    addPage(column(
        bind("cbUseLargeNeedles", tr("Use large needles"), &S::useLargeNeedles),
        group(tr("Default values"),
              line(tr("Depth (cun):"), SpinAcuCun),
              bind(RangeSpin("SpinAcuMinutes", 120), tr("Minutes:"), &S::acuMinutes),
              bind(NamesCombo("ComboAcuStimuli", DrawTypes::AcuStimuliNames()), tr("Stimuli:"), &S::acuStimuli)),
        PanelManual = group(tr("Manual stimuli"), bind(RangeSpin("SpinAcuCount", 20), tr("Count:"), &S::acuCount)),
        PanelElectric = group(tr("Electric stimuli"),
                              bind("CheckAcuHertzCombine", tr("Combine"), &S::acuHertzCombine),
                              bind(RangeSpin("SpinAcuHertzLow", 120), tr("Hertz (low):"), &S::acuHertzLow),
                              bind(RangeSpin("SpinAcuHertzHigh", 120), tr("Hertz (high):"), &S::acuHertzHigh),
                              bind(RangeSpin("SpinAcuMilliAmpere", 120), tr("mA:"), &S::acuMilliAmpere)),
        stretch()));
    setLayout(areas(pages_[0], pages_[1], pages_[2]));
    subPages = 3;
    ShowPage(0);
    bind.OnChanged(this, &TZVDrawSettingsFrame::EnableControls);
    on(pnlSettings, &DrawStyleFields::Changed, this, [this] { SetModified(); });
    on(SpinAcuCun, &QDoubleSpinBox::valueChanged, this, [this] { SetModified(); });
}

QString TZVDrawSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("General"), tr("Treatments"), tr("Acupuncture")}.value(index);
}

void TZVDrawSettingsFrame::ShowPage(int index)
{
    for (int page = 0; page < pages_.size(); ++page)
        pages_[page]->setVisible(page == index);
    helpContext = index ? 17007 : 17006;
}

void TZVDrawSettingsFrame::EnableControls()
{
    const int stimuli = bind.FieldOf<QComboBox>(&S::acuStimuli)->currentIndex();
    pnlSettings->setEnabled(!bind.FieldOf<QRadioButton>(&S::rememberSettings)->isChecked());
    PanelManual->setEnabled(stimuli == nsManual);
    PanelElectric->setEnabled(stimuli == nsElectric);
}

void TZVDrawSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const S settings = S::Load();
        pnlSettings->Show(settings);
        SpinAcuCun->setValue(settings.acuCun / 10.0);
    }
    RecordSettings::LoadSettings();
    EnableControls();
}

void TZVDrawSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    RecordSettings::SaveSettings();
    S settings = S::Load();
    if (!settings.rememberSettings)
        static_cast<DrawStyle &>(settings) = pnlSettings->Read();
    settings.acuCun = qRound(SpinAcuCun->value() * 10);
    settings.Save();
}

#include "moc_draw_settings.cpp"
