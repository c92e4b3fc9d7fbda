#include "modules/prescriptions/international/presc_settings.h"
#include "modules/prescriptions/common.h"

using namespace ui;

TZVPrescSettingsFrame::TZVPrescSettingsFrame(QWidget *parent)
    : PrescriptionSettings(parent, tr("Prescription")), cbPreselectedRegister(MakeField<QComboBox>("cbPreselectedRegister", {}, Wide::LongChoice))
{
    using S = TZVPrescSettings;
    const auto number = [](const char *name, int least, int most) {
        auto *const spin = MakeField<QSpinBox>(name);
        spin->setRange(least, most);
        return spin;
    };
    AddPage(tr("Prescription"), 16006, {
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
        stretch()});
    AddGraphPage(16011, tr("No colour selected"));
    on(bind.FieldOf<QCheckBox>(&S::rememberRegister), &QCheckBox::toggled, cbPreselectedRegister, &QWidget::setDisabled);
}

void TZVPrescSettingsFrame::LoadSettings()
{
    if (!IsLoaded())
        FillPrescRegisterCombo(cbPreselectedRegister, true);
    PrescriptionSettings::LoadSettings();
}

#include "moc_presc_settings.cpp"
