#include "modules/prescriptions/swedish/prescription_pages.h"
#include "core/facade/address.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/prescriptions/swedish/prescription_common.h"

TZVPrescriptionSettingsFrame::TZVPrescriptionSettingsFrame(QWidget *parent)
    : PrescriptionSettings(parent, tr("Prescription (SV)")), cmbRegion(ui::MakeField<QComboBox>("cmbRegion", {}, ui::Wide::Name)),
      lblPrescCode(ui::MakeField<QLabel>("lblPrescCode")), lblWorkCode(ui::MakeField<QLabel>("lblWorkCode")),
      lblBankGiro(ui::MakeField<QLabel>("lblBankGiro")), lblPlusGiro(ui::MakeField<QLabel>("lblPlusGiro"))
{
    using namespace ui;
    using S = TZVPrescriptionSettings;
    auto *const cmbOutPut = MakeField<QComboBox>("cmbOutPut", {}, Wide::LongChoice), *const cmbPrescriberType = MakeField<QComboBox>("cmbPrescriberType", {}, Wide::Name);
    FillOutputTypeCombo(cmbOutPut, 1);
    // The pharmacy's own categories, which no translation changes.
    for (const auto &[name, code] : {std::pair("", ""), {"Leg läkare", "LAK"}, {"AT-läkare", "ATL"}, {"Läkare med förordnande", "LMF"},
                                     {"Tandläkare", "TAN"}, {"Tandhygienist", "TAH"}, {"Sjuksköterska med särskild behörighet", "SSK"},
                                     {"Barnmorska", "BMO"}, {"Veterinär", "VET"}, {"Hjälpmedelsförskrivare", "HJM"}, {"Dietist", "DIT"}})
        cmbPrescriberType->addItem(name, QString(code));
    AddPage(tr("Prescribe"), 1006, {
        MakeGroup(tr("Interaction"), {bind("rbSortName", tr("Sort interactions by name"), &S::interactionSort, 0),
                                      bind("rbSortClass", tr("Sort interactions by classification"), &S::interactionSort, 1),
                                      bind("cbInterAB", tr("Show A and B classificated interactions"), &S::showABInteraction)}),
        group(tr("Default output"), row(bind(cmbOutPut, {}, &S::outputType), stretch()),
              bind("cbShowPSettings", tr("Show printer settings"), &S::showPrinterSettings)),
        MakeForm({bind(cmbRegion, tr("Region:"), &S::regionID), bind("cbShowArticles", tr("Show articles"), &S::showArticles),
                  bind("cbCalculateDDD", tr("Calculate treatment period using DDD"), &S::calculateDDD),
                  bind("cbCheckPrescriptions", tr("Check current prescriptions"), &S::checkCurrentPrescriptions),
                  bind("cbSelectTemplateTab", tr("Select drug template tab in search"), &S::selectedSearchTab)}),
        stretch()});
    AddGraphPage(1007);
    AddPage(tr("e-Prescription"), 1008, {
        bind(cmbPrescriberType, tr("Prescriber type:"), &S::prescriberType),
        line(tr("Prescribers code:"), lblPrescCode),
        line(tr("Work place code:"), lblWorkCode),
        bind(MakeFeeField(), tr("Prescription fee:"), &S::prescriberFee),
        bind("cbReminder", tr("Print reminder"), &S::msgReminder),
        MakeGroup(tr("Account"), {bind("rbNone", tr("None"), &S::accountType, atNoAccount),
                                  row(bind("rbBankGiro", tr("BankGiro"), &S::accountType, atBankGiro), lblBankGiro),
                                  row(bind("rbPlusGiro", tr("PlusGiro"), &S::accountType, atPlusGiro), lblPlusGiro)}),
        stretch()});
}

void TZVPrescriptionSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    cmbRegion->clear();
    cmbRegion->addItem({}, -1);
    if (const SilClient sil = ConnectSil(true))
        for (const sil::Region &region : sil->getValidRegions())
            cmbRegion->addItem(region.regionName, region.regionId);
    const Recordset codes = Ask(&IPrescSV::GetSendSettings, FrameData()->user.userID, FrameData()->unitID);
    PrescriptionSettings::LoadSettings();
    lblPrescCode->setText(codes.Text("PrescriberCode"));
    lblWorkCode->setText(codes.Text("WorkPlaceCode"));
    for (const auto &[name, label, field] : {std::tuple("rbBankGiro", lblBankGiro, "BankGiroCode"), {"rbPlusGiro", lblPlusGiro, "PlusGiroCode"}}) {
        auto *const account = findChild<QRadioButton *>(name);
        label->setText(codes.Text(field));
        account->setEnabled(!label->text().isEmpty());
        if (account->isChecked() && !account->isEnabled())
            findChild<QRadioButton *>("rbNone")->setChecked(true);
    }
    SetModified(false);
}

bool TZVPrescriptionSettingsFrame::ValidateSettings()
{
    using S = TZVPrescriptionSettings;
    return bind.FieldOf<QSpinBox>(&S::prescriberFee)->value() <= maxFee || bind.Refuse(&S::prescriberFee, tr("Max value 999"), mtWarning);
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
