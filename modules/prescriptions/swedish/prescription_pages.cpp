#include "modules/prescriptions/swedish/prescription_pages.h"
#include "core/facade/address.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "framework/modulesettings.h"
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/swedish/prescription_common.h"

namespace {
QWidget *PageOf(QLayout *layout)
{
    auto *const page = new QWidget;
    page->setLayout(layout);
    return page;
}
}

TZVPrescriptionSettings TZVPrescriptionSettings::Load()
{
    return ModuleSettings(miPrescription).Read<TZVPrescriptionSettings>();
}

TZVPrescriptionSettings TZVPrescriptionSettings::Of(UserDataID prescriber, UnitID unit)
{
    return TZVCustomSettings(GetPrescriberSettingsNode(prescriber, unit, miPrescription).get()).Read<TZVPrescriptionSettings>();
}

void TZVPrescriptionSettings::Save() const
{
    ModuleSettings(miPrescription).Write(*this);
}

TZVPrescriptionSettingsFrame::TZVPrescriptionSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Prescription (SV)"))
{
    using namespace ui;
    using S = TZVPrescriptionSettings;
    const auto choice = [this](const char *name, Wide width) {
        auto *const box = MakeField<QComboBox>(name, {}, width);
        on(box, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
        return box;
    };
    const auto account = [this](const char *name, const QString &caption, PaymentAccountType type) {
        accounts_->addButton(MakeField<QRadioButton>(name, caption), type);
        return accounts_->button(type);
    };
    cmbOutPut = choice("cmbOutPut", Wide::LongChoice);
    cmbRegion = choice("cmbRegion", Wide::Name);
    cbSelectTemplateTab = MakeField<QCheckBox>("cbSelectTemplateTab", tr("Select drug template tab in search"));
    pages_ << PageOf(MakeColumn({
        MakeGroup(tr("Interaction"), {bind("rbSortName", tr("Sort interactions by name"), &S::interactionSort, 0),
                                      bind("rbSortClass", tr("Sort interactions by classification"), &S::interactionSort, 1),
                                      bind("cbInterAB", tr("Show A and B classificated interactions"), &S::showABInteraction)}),
        group(tr("Default output"), row(cmbOutPut, stretch()), bind("cbShowPSettings", tr("Show printer settings"), &S::showPrinterSettings)),
        MakeForm({line(tr("Region:"), cmbRegion), bind("cbShowArticles", tr("Show articles"), &S::showArticles),
                  bind("cbCalculateDDD", tr("Calculate treatment period using DDD"), &S::calculateDDD),
                  bind("cbCheckPrescriptions", tr("Check current prescriptions"), &S::checkCurrentPrescriptions), cbSelectTemplateTab}),
        stretch()}));
    pages_ << (graph_ = new GraphSettingsPage);
    pages_ << PageOf(MakeColumn({
        line(tr("Prescriber type:"), cmbPrescriberType = choice("cmbPrescriberType", Wide::Name)),
        line(tr("Prescribers code:"), lblPrescCode = MakeField<QLabel>("lblPrescCode")),
        line(tr("Work place code:"), lblWorkCode = MakeField<QLabel>("lblWorkCode")),
        bind(MakeFeeField(), tr("Prescription fee:"), &S::prescriberFee),
        bind("cbReminder", tr("Print reminder"), &S::msgReminder),
        MakeGroup(tr("Account"), {account("rbNone", tr("None"), atNoAccount),
                                  row(account("rbBankGiro", tr("BankGiro"), atBankGiro), lblBankGiro = MakeField<QLabel>("lblBankGiro")),
                                  row(account("rbPlusGiro", tr("PlusGiro"), atPlusGiro), lblPlusGiro = MakeField<QLabel>("lblPlusGiro"))}),
        stretch()}));
    setLayout(areas(pages_[0], pages_[1], pages_[2]));
    subPages = 3;
    ShowPage(0);

    FillOutputTypeCombo(cmbOutPut, 1);
    // The pharmacy's own categories, which no translation changes.
    for (const auto &[name, code] : {std::pair("", ""), {"Leg läkare", "LAK"}, {"AT-läkare", "ATL"}, {"Läkare med förordnande", "LMF"},
                                     {"Tandläkare", "TAN"}, {"Tandhygienist", "TAH"}, {"Sjuksköterska med särskild behörighet", "SSK"},
                                     {"Barnmorska", "BMO"}, {"Veterinär", "VET"}, {"Hjälpmedelsförskrivare", "HJM"}, {"Dietist", "DIT"}})
        cmbPrescriberType->addItem(name, QString(code));
    on(graph_, &GraphSettingsPage::Changed, this, [this] { SetModified(); });
    on(accounts_, &QButtonGroup::idToggled, this, [this] { SetModified(); });
    on(cbSelectTemplateTab, &QCheckBox::toggled, this, [this] { SetModified(); });
}

QString TZVPrescriptionSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("Prescribe"), tr("Graph"), tr("e-Prescription")}.value(index);
}

void TZVPrescriptionSettingsFrame::ShowPage(int index)
{
    for (int i = 0; i < pages_.size(); ++i)
        pages_[i]->setVisible(i == index);
    helpContext = 1006 + index;
}

void TZVPrescriptionSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    const auto settings = TZVPrescriptionSettings::Load();
    cmbRegion->clear();
    cmbRegion->addItem({}, -1);
    if (const SilClient sil = ConnectSil(true))
        for (const sil::Region &region : sil->getValidRegions())
            cmbRegion->addItem(region.regionName, region.regionId);
    cmbRegion->setCurrentIndex(cmbRegion->findData(settings.regionID));
    cmbOutPut->setCurrentIndex(settings.outputType);
    cmbPrescriberType->setCurrentIndex(cmbPrescriberType->findData(settings.prescriberType));
    cbSelectTemplateTab->setChecked(settings.selectedSearchTab == 1);
    graph_->Show(settings);

    const Recordset codes = Ask(&IPrescSV::GetSendSettings, FrameData()->user.userID, FrameData()->unitID);
    for (const auto &[label, field] : {std::pair(lblPrescCode, "PrescriberCode"), {lblWorkCode, "WorkPlaceCode"}, {lblBankGiro, "BankGiroCode"},
                                       {lblPlusGiro, "PlusGiroCode"}})
        label->setText(codes.Text(field));
    accounts_->button(atBankGiro)->setEnabled(!lblBankGiro->text().isEmpty());
    accounts_->button(atPlusGiro)->setEnabled(!lblPlusGiro->text().isEmpty());
    QAbstractButton *const account = accounts_->button(settings.accountType);
    (account && account->isEnabled() ? account : accounts_->button(atNoAccount))->setChecked(true);
    RecordSettings::LoadSettings();
}

bool TZVPrescriptionSettingsFrame::ValidateSettings()
{
    using S = TZVPrescriptionSettings;
    return bind.FieldOf<QSpinBox>(&S::prescriberFee)->value() <= maxFee || bind.Refuse(&S::prescriberFee, tr("Max value 999"), mtWarning);
}

// A stored value that no list could offer stays as it is.
void TZVPrescriptionSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = TZVPrescriptionSettings::Load();
    bind.Read(settings);
    graph_->Read(settings);
    if (cmbRegion->currentIndex() >= 0)
        settings.regionID = cmbRegion->currentData().toInt();
    if (cmbOutPut->currentIndex() >= 0)
        settings.outputType = cmbOutPut->currentIndex();
    if (cmbPrescriberType->currentIndex() >= 0)
        settings.prescriberType = cmbPrescriberType->currentData().toString();
    settings.selectedSearchTab = cbSelectTemplateTab->isChecked();
    settings.accountType = accounts_->checkedId();
    settings.Save();
    SetModified(false);
    PostPrivateUpdate(puSettings);
}

QStringList PharmacyLines(AddressID id)
{
    if (id.value <= 0)
        return {{}, {}, {}};
    const Recordset address = Ask(&IAddress::GetAddress, id);
    return {address.Text("Name"), address.Text("Address1") + ' ' + address.Text("Address2"), address.Text("ZipCode") + ' ' + address.Text("City")};
}

TfrmPrescriptionPatientAttributes::TfrmPrescriptionPatientAttributes(QWidget *parent) : TZVPatientPropertyFrame(parent)
{
    using namespace ui;
    using P = PrescPatientInfo;
    setWindowTitle(tr("Prescription (SV)"));
    helpContext = 1018;
    QPushButton *btnAddress, *btnClear;
    setLayout(areas(MakePage({
        bind("cbApoDos", tr("ApoDos"), &P::apoDos),
        bind("edtDelivery", tr("Delivery location:"), &P::deliveryLocation, Wide::Name),
        bind("edtInfo", tr("Information:"), &P::information, Wide::Name),
        line(tr("Language of label:"), cmbLanguage = MakeField<QComboBox>("cmbLanguage", {}, Wide::LongChoice)),
        MakeGroup(tr("Local pharmacy"), {lblName = MakeField<QLabel>("lblName"), lblAddress = MakeField<QLabel>("lblAddress"),
                                         lblZipCity = MakeField<QLabel>("lblZipCity"),
                                         MakeRow({btnAddress = button("btnAddress", tr("Address...")), btnClear = button("btnClear", tr("Clear")),
                                                  stretch()})})})));
    SetFieldSize(bind.FieldOf(&P::deliveryLocation), 50);
    SetFieldSize(bind.FieldOf(&P::information), 50);
    cmbLanguage->setMaxVisibleItems(16);
    cmbLanguage->addItem({}, QString());
    for (const QString &name : LanguageCodes().GetNames())      // marked: the pharmacy can print a label in it
        cmbLanguage->addItem(IsLabelLanguage(name) ? Icon("print") : QIcon(), name, LanguageCodes().GetValue(name));

    bind.OnChanged(this, [this] { SetModified(); });
    on(cmbLanguage, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
    on(btnClear, &QPushButton::clicked, this, [this] { SetPharmacy({}); });
    on(btnAddress, &QPushButton::clicked, this, [this] {
        if (TZVAddressFormList dialog(this); dialog.ShowModal() == mrOk)
            SetPharmacy(dialog.ChosenAddressID);
    });
}

void TfrmPrescriptionPatientAttributes::SetPharmacy(AddressID address)
{
    const QStringList lines = PharmacyLines(address);
    info_.pharmacyID = address;
    lblName->setText(lines[0]);
    lblAddress->setText(lines[1]);
    lblZipCity->setText(lines[2]);
    SetModified();
}

void TfrmPrescriptionPatientAttributes::Activate()
{
    if (!IsShown())
        Revert();
    TZVPatientPropertyFrame::Activate();
}

void TfrmPrescriptionPatientAttributes::Revert()
{
    {
        const Busy busy(this);
        const Recordset stored = Ask(&IPrescSV::GetPatientAttributes, GetPatientID());
        shown_ = stored;
        info_ = FromRow<PrescPatientInfo>(stored);
        bind.Show(info_);
        cmbLanguage->setCurrentIndex(std::max(cmbLanguage->findData(info_.language.trimmed()), 0));
        SetPharmacy(info_.pharmacyID);
    }
    SetModified(false);
}

void TfrmPrescriptionPatientAttributes::Save()
{
    if (!IsModified())
        return;
    bind.Read(info_);
    info_.language = cmbLanguage->currentData().toString();
    Recordset row = Ask(&IPrescSV::GetPatientAttributes, GetPatientID());
    shown_.NeedUnchanged(row);
    if (!HasSameFields(info_, PrescPatientInfo())) {
        row.Edit();
        row.Set("PatientID", GetPatientID());
        ToRow(info_, row);
        if (!info_.pharmacyID)
            row.Clear("PharmacyID");
        if (info_.language.isEmpty())
            row.Clear("Language");
        row.Post();
    } else {
        DeleteAllRecords(row);
    }
    Ask(&IPrescSV::SavePatientAttributes, row);
    shown_ = Ask(&IPrescSV::GetPatientAttributes, GetPatientID());
    SetModified(false);
    PostModuleMessage(puPatientInfo);
    PostModuleMessageTo(miAidProvisions, puPatientInfo);
}

#include "moc_prescription_pages.cpp"
