#include "modules/economy/settings/economy_settings.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "framework/modulecommand.h"

using S = TZVEconomySettings;

TZVEconomySettingsFrame::TZVEconomySettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), pages_(new QStackedWidget), cmbEcModule(ui::MakeField<QComboBox>("cmbEcModule", {}, ui::Wide::LongChoice)),
      lblAdminLevel(ui::MakeField<QLabel>("lblAdminLevel"))
{
    using namespace ui;
    setWindowTitle(tr("Cash register"));
    helpContext = 113059;
    subPages = 2;
    auto *const onReset = MakeField<QComboBox>("cmbOpenPatientDialogueOnReset");
    onReset->addItem(tr("Use global setting"), S::AsModule);
    onReset->addItem(tr("Yes"), S::Open);
    onReset->addItem(tr("No"), S::DoNotOpen);
    pages_->addWidget(page(
        line(tr("Economy application:"), cmbEcModule),
        group(tr("New payment - display"),
              bind_("chkEnableIncSearch", tr("Enable incremental search in article list"), &S::enableIncSearch),
              bind_("chkPaymentSummaryOnLowerRight", tr("Payment summary on lower right"), &S::paymentSummaryOnLowerRight),
              bind_("chkNoPrintOutAsDefault", tr("Register without print out as default"), &S::noPrintOutAsDefault),
              bind_(onReset, tr("Open patient dialogue on reset:"), &S::openPatientDialogueOnReset)),
        group(tr("Claim edit"), bind_("chkPreliminaryClaimAsDefault", tr("Preliminary claim as default"), &S::preliminaryClaimAsDefault))));
    pages_->addWidget(page(group(
        tr("Adding articles"), bind_("chkConfigureMode", tr("Configure mode - define articles without payment registration"), &S::configureMode),
        lblAdminLevel)));
    setLayout(areas(pages_));
    bind_.OnChanged(this, [this] { SetModified(); });
}

QString TZVEconomySettingsFrame::GetPageCaption(int index) const
{
    if (index == 0)
        return tr("New payment - display");
    return index != 1 ? QString() : (ecModuleID_ ? cmbEcModule->currentText() + " - " : QString()) + tr("Adding articles");
}

void TZVEconomySettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    Recordset registers = Ask(&IEcClient::GetUnitCashRegisters, FrameData()->unitID);
    for (registers.First(); !registers.Eof(); registers.Next())
        if (cmbEcModule->findData(registers.Int("EcModuleID")) < 0)
            cmbEcModule->addItem(registers.Text("EcModuleName"), registers.Int("EcModuleID"));
    if (registers.IsEmpty()) {
        cmbEcModule->addItem(tr("No economy application available"));
        pages_->setEnabled(false);
    } else {
        const TZVParamList params = TZVModuleParamCommand(parameters).params;
        const int required = params.GetValue("ReqAdminLevel").toInt();
        lblAdminLevel->setText(required == 0 ? QString() : required == 1 ? tr("Settings available to local admin") : tr("Settings only available to system admin"));
        bind_.FieldOf(&S::configureMode)->setVisible(required == 0 || FrameData()->adminLevel >= (required == 1 ? 1 : 2));
        cmbEcModule->setCurrentIndex(std::max(0, cmbEcModule->findData(params.GetValue("EcModuleID").toInt())));
        ShowModule();
        on(cmbEcModule, &QComboBox::currentIndexChanged, this, &TZVEconomySettingsFrame::ShowModule);
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVEconomySettingsFrame::ShowModule()
{
    if (ecModuleID_)
        bind_.Read(edited_[ecModuleID_]);
    ecModuleID_ = cmbEcModule->currentData().toInt();
    bind_.Show(edited_.try_emplace(ecModuleID_, S::Load(ecModuleID_)).first->second);
    bind_.FieldOf(&S::configureMode)->parentWidget()->setProperty("title", GetPageCaption(1));
}

void TZVEconomySettingsFrame::SaveSettings()
{
    if (!ecModuleID_ || !IsModified())
        return;
    bind_.Read(edited_[ecModuleID_]);
    for (const auto &[ecModuleID, settings] : edited_)
        settings.Save(ecModuleID);
    SetModified(false);
    PostPrivateUpdate(0);
}

#include "moc_economy_settings.cpp"
