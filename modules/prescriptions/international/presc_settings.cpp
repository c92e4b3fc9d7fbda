#include "modules/prescriptions/international/presc_settings.h"
#include "framework/modulesettings.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/graph.h"

using namespace ui;

TZVPrescSettings TZVPrescSettings::Load()
{
    return ModuleSettings(miPresc).Read<TZVPrescSettings>();
}

void TZVPrescSettings::Save() const
{
    ModuleSettings(miPresc).Write(*this);
}

TZVPrescSettingsFrame::TZVPrescSettingsFrame(QWidget *parent)
    : RecordSettings(parent, tr("Prescription")), TabSheet2(new GraphSettingsPage),
      cbPreselectedRegister(MakeField<QComboBox>("cbPreselectedRegister", {}, Wide::LongChoice))
{
    using S = TZVPrescSettings;
    const auto number = [](const char *name, int least, int most) {
        auto *const spin = MakeField<QSpinBox>(name);
        spin->setRange(least, most);
        return spin;
    };
    TabSheet1->setLayout(MakeColumn({
        MakeForm({bind("chkUseSearch", tr("Start new prescription in drugregister search"), &S::useSearchFrame),
                  bind("chkSelectTemplateTab", tr("Select drug template tab in search"), &S::startWithTemplate),
                  bind("chkRememberRegister", tr("Remember the most recently used drugregister"), &S::rememberRegister),
                  bind(cbPreselectedRegister, tr("Preselected drugregister:"), &S::preferedRegisterID),
                  bind("chkRemindNoDiagnosis", tr("Remind when diagnosis not stated"), &S::remindNoDiagnosis)}),
        MakeGroup(tr("Overview"), {bind("chkReimburseShow", tr("Show reimbursement "), &S::reimbursmentShow),
                                   bind("chkAmountShow", tr("Show amount"), &S::amountShow)}),
        MakeGroup(tr("Iterations"), {bind(number("SpinDefaultIterations", 0, 1), tr("Default:"), &S::defaultIterations),
                                     bind(number("SpinMaxIterations", 1, 99), tr("Max:"), &S::maxIterations)}),
        MakeGroup(tr("New"), {bind("chkSelTodayDiagnosis", tr("Add todays diagnosis (one only) "), &S::selTodayDiagnose),
                              bind("chkSaveOnPrint", tr("Always print on save"), &S::savePrint)}),
        stretch()}));
    TabSheet2->OfferColorsOnly(tr("No colour selected"));
    setLayout(areas(TabSheet1, TabSheet2));
    subPages = 2;
    ShowPage(0);
    on(bind.FieldOf<QCheckBox>(&S::rememberRegister), &QCheckBox::toggled, cbPreselectedRegister, &QWidget::setDisabled);
    on(TabSheet2, &GraphSettingsPage::Changed, this, [this] { SetModified(); });
}

QString TZVPrescSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("Prescription"), tr("Graph")}.value(index);
}

void TZVPrescSettingsFrame::ShowPage(int index)
{
    TabSheet1->setVisible(index == 0);
    TabSheet2->setVisible(index == 1);
    helpContext = index == 1 ? 16011 : 16006;
}

void TZVPrescSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    FillPrescRegisterCombo(cbPreselectedRegister, true);
    TabSheet2->Show(TZVPrescSettings::Load());
    RecordSettings::LoadSettings();
}

void TZVPrescSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = TZVPrescSettings::Load();
    TabSheet2->Read(settings);
    settings.Save();
    RecordSettings::SaveSettings();
}

#include "moc_presc_settings.cpp"
