#include "modules/prescriptions/swedish/prescription_send.h"
#include "controls/layout.h"
#include "core/facade/address.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/facade/report.h"
#include "core/session/systemsetting.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

TZVFormPrescPrint::TZVFormPrescPrint(QWidget *owner, TModuleID host)
    : PaperFormsDialog(owner, "ZVFormPrescPrint", 1016, miPrescription,
                       {{"cmbDrug", "DrugPrinter", tr("Prescription form:")},
                        {"cmbDrugX", "DrugxPrinter", tr("Special prescription form:")},
                        {"cmbAid", "AidPrinter", tr("Aid form:"), host != miPrescription},
                        {"cmbProv", "ProvPrinter", tr("Provision form:"), host != miPrescription}},
                       {{pfDrug, "Prescription_Drug", 2, 0}, {pfDrugX, "Prescription_DrugX", 1, 1}, {pfAid, "AidProv_Aid", 4, 2},
                        {pfProvision, "AidProv_Provision", 4, 3}, {pfAidAlc, "AidProv_AidAlc", 1, 0}, {pfAidAlcX, "AidProv_AidAlcX", 1, 1}})
{
}

Recordset PrescPrintRows()
{
    using enum FieldType;
    return Recordset(QList<FieldDef>{
        {"Name", String, 150}, {"Strength", String, 52}, {"Form", String, 200}, {"FormCode", String, 10}, {"Dosage", Memo},
        {"ShortDosage", String, 20}, {"AmountTreatment", String, 200}, {"ArticleNo", String, 200}, {"Iteration", String, 10}, {"IterationInterval", String, 20},
        {"Substitute", Boolean}, {"StartPackage", Boolean}, {"Benefit", Boolean}, {"StrengthText", String, 50}, {"QuantityText", String, 50},
        {"ValidPeriod", DateTime}, {"DispenseBefore", DateTime}, {"PrintStatus", String, 1}, {"PrescriptionType", Integer}});
}

Recordset PrescPrintHeader(const TZVPerson &prescriber, const QString &comment, const QString &languageCode)
{
    const auto code = [](Recordset codes, const QString &system) {
        return codes.Locate("TermID", SystemSettingValue("Server", system).toInt()) ? codes.Text("Code") : QString("");
    };
    Recordset header(QList<FieldDef>{{"PrescribersComment", FieldType::Memo}, {"LanguageOfLabel", FieldType::String, 50},
                                     {"PrescriberCode", FieldType::String, 50}, {"WorkPlaceCode", FieldType::String, 50}});
    header.AddRow({comment, LanguageCodes().GetNameOfValue(languageCode), code(Ask(&IReport::GetUserCodes, prescriber.userID), "PrescriberCodeID"),
                   code(Ask(&IReport::GetUnitCodes, FrameData()->unitID), "WorkPlaceCodeID")});
    header.First();
    return header;
}

namespace {
constexpr int maxLength = 35;           // of the message's texts
constexpr int takesLocation = Qt::UserRole + 1;
}

std::optional<SendChoice> TZVPrescSvSend::Execute(QWidget *owner, const TZVParty &party, const SendRequest &request)
{
    const Recordset settings = Ask(&IPrescSV::GetSendSettings, party.workFor.userID, FrameData()->unitID);
    if (!ConfirmPassword(owner, settings))
        return {};
    TZVPrescSvSend dialog(owner, party, request, settings);
    if (dialog.ShowModal() != mrOk)
        return {};
    return SendChoice{dialog.Receiver(), dialog.EditComment->text(), dialog.edtDeliveryLoc->text(), dialog.Fee()};
}

TZVPrescSvSend::TZVPrescSvSend(QWidget *owner, const TZVParty &party, const SendRequest &request, const Recordset &settings)
    : TZVStoredPosForm(owner, "ZVPrescSvSend"), request_(request), party_(party), onlyOrdinary_(party.GetPatient().codeNumberType == "B"),
      central_(settings.Text("CentralPharmacyList")), delegates_(settings.Text("DelegatePharmacyList"))
{
    using namespace ui;
    setWindowTitle(tr("Send prescription forms"));
    helpContext = HelpContext(1017);
    useStoredSize = false;
    auto *const ListBox1 = new QListWidget;
    ListBox1->setObjectName("ListBox1");
    ListBox1->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    ListBox1->addItems(request.names);
    EditComment = MakeField<QLineEdit>("EditComment", {}, Wide::Name);
    cbPrescFee = MakeField<QCheckBox>("cbPrescFee", tr("Prescription fee"));
    edFee = MakeFeeField();
    cmbReciver = MakeField<QComboBox>("cmbReciver", {}, Wide::Name);
    cbReminder = MakeField<QCheckBox>("cbReminder", tr("Print reminder"));
    cbDeliveryLoc = MakeField<QCheckBox>("cbDeliveryLoc", tr("Use alternative delivery location:"));
    edtDeliveryLoc = MakeField<QLineEdit>("edtDeliveryLoc", {}, Wide::Name);
    MemoError = MakeField<QPlainTextEdit>("MemoError");
    MemoError->setReadOnly(true);
    Panel2 = group(tr("Prescription message error:"), column(MemoError));
    setLayout(column(above(tr("Prescriptions to send:"), ListBox1),
                     form(line(tr("Prescribers comment:"), EditComment), row(cbPrescFee, edFee), line(tr("Receiver:"), cmbReciver), cbReminder,
                          cbDeliveryLoc, edtDeliveryLoc),
                     Panel2, ButtonRow({.onOK = [this] { return Accept(); }})));

    // What the host gives may be longer than the fields let in; it is refused at OK, not cut.
    for (const auto &[edit, text] : {std::pair(EditComment, request.comment), {edtDeliveryLoc, request.deliveryLocation}}) {
        SetFieldSize(edit, maxLength);
        SetFieldValue(edit, text);
    }
    const auto stored = TZVPrescriptionSettings::Load();
    edFee->setValue(stored.prescriberFee);
    edFee->setEnabled(false);
    cbPrescFee->setEnabled(!request.fee);
    cbReminder->setEnabled(bool(request.printReminder));
    cbReminder->setChecked(request.printReminder && stored.msgReminder);
    cbDeliveryLoc->setEnabled(!onlyOrdinary_);
    cbDeliveryLoc->setChecked(request.receiver && IsInPharmacyList(delegates_, request.receiver));
    FillReceivers();
    cmbReciver->setCurrentIndex(cmbReciver->findData((request.receiver ? request.receiver : stored.msgReceiver).value));
    ReceiverChanged();
    EditComment->setFocus();

    on(cmbReciver, &QComboBox::currentIndexChanged, this, &TZVPrescSvSend::ReceiverChanged);
    on(edtDeliveryLoc, &QLineEdit::textChanged, this, &TZVPrescSvSend::UpdateOK);
    on(edFee, &QSpinBox::valueChanged, this, &TZVPrescSvSend::ReceiverChanged);
    on(cbPrescFee, &QCheckBox::toggled, this, [this](bool charged) {
        edFee->setEnabled(charged);
        ReceiverChanged();
    });
    on(cbDeliveryLoc, &QCheckBox::toggled, this, [this] {
        FillReceivers();
        ReceiverChanged();
    });
}

void TZVPrescSvSend::FillReceivers()
{
    const QSignalBlocker quiet(cmbReciver);
    cmbReciver->clear();
    for (Recordset rows = Ask(&IAddress::GetReceivers, "ZRKPrescriptionSv"); !rows.Eof(); rows.Next()) {
        const auto address = rows.Get<AddressID>("AddressID");
        const bool isCentral = IsInPharmacyList(central_, address), isDelegate = IsInPharmacyList(delegates_, address);
        if (rows.Text("EID").isEmpty() || isDelegate != cbDeliveryLoc->isChecked() || (onlyOrdinary_ && isCentral))
            continue;
        cmbReciver->addItem(rows.Text("Name"), address.value);
        cmbReciver->setItemData(cmbReciver->count() - 1, isDelegate || !isCentral, takesLocation);
    }
    cmbReciver->setCurrentIndex(-1);    // the first one can be far away, and Enter would send it there
}

int TZVPrescSvSend::Fee() const
{
    return cbPrescFee->isChecked() ? edFee->value() : 0;
}

AddressID TZVPrescSvSend::Receiver() const
{
    return AddressID(cmbReciver->currentIndex() < 0 ? -1 : cmbReciver->currentData().toInt());
}

void TZVPrescSvSend::ReceiverChanged()
{
    OKButton()->setEnabled(false);      // and so it stays when the check fails to answer
    edtDeliveryLoc->setEnabled(cmbReciver->currentData(takesLocation).toBool());
    const UserDataID prescriber = request_.prescriber ? request_.prescriber : party_.workFor.userDataID;
    MemoError->setPlainText(CheckSending({party_.GetPatient().patientID, FrameData()->unitID, prescriber, Receiver(),
                                          request_.fee.value_or(Fee()), request_.hasSpecialForm}).trimmed());
    Panel2->setVisible(!MemoError->document()->isEmpty());
    UpdateOK();
}

void TZVPrescSvSend::UpdateOK()
{
    OKButton()->setEnabled(cmbReciver->currentIndex() >= 0 && MemoError->document()->isEmpty()
                           && (!cbDeliveryLoc->isChecked() || !edtDeliveryLoc->text().isEmpty()));
}

bool TZVPrescSvSend::Accept()
{
    if (Fee() > maxFee)
        return ui::Refuse(edFee, tr("Max prescription fee is 999 kr."), mtWarning);
    if (cbDeliveryLoc->isChecked() && edtDeliveryLoc->text().trimmed().isEmpty())
        return ui::Refuse(edtDeliveryLoc, tr("Delivery location required."), mtWarning);
    if (edtDeliveryLoc->isEnabled() && edtDeliveryLoc->text().size() > maxLength)
        return ui::Refuse(edtDeliveryLoc, tr("Delivery location excedds 35 character."), mtWarning);
    if (EditComment->text().size() > maxLength)
        return ui::Refuse(EditComment, tr("Prescribers comment excedds 35 character."), mtWarning);
    if (cbReminder->isChecked() && !request_.printReminder())
        return false;
    if (!edtDeliveryLoc->isEnabled())
        edtDeliveryLoc->clear();
    auto settings = TZVPrescriptionSettings::Load();
    settings.msgReceiver = Receiver();
    settings.Save();
    return true;
}

#include "moc_prescription_send.cpp"
