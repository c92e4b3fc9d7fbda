#include "modules/prescriptions/danish/prescdk_send.h"
#include "controls/layout.h"
#include "core/facade/address.h"
#include "core/facade/frameset.h"
#include "core/facade/prescriptions/prescdk.h"
#include "core/session/ask.h"
#include "formats/messages/zrkmessage.h"
#include "frames/rowfilters.h"
#include "modules/prescriptions/danish/prescdk_lines.h"
#include "modules/record/sending.h"

using namespace ui;

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(PrescriptionDkSend)
};
const QStringList deliveryCodes{"C", "P", "M"}, locationTypes{"P", "O"};
}

TZVFormPrescDkPrint::TZVFormPrescDkPrint(QWidget *owner, TZVParty *of, const TZVPerson &prescriber, const QString &comment)
    : PaperFormsDialog(owner, "ZVFormPrescDkPrint", 27015, miPrescriptionDk, {{"cmbDrug", "DrugDkPrinter", tr("Prescription form:")}},
                       {{pfDrug, "PrescriptionDk_Drug", std::numeric_limits<int>::max(), 0}}, MakeField<QCheckBox>("cbxWantCopy", tr("Wants copy")))
{
    using enum FieldType;
    party = of;
    linesName = "PrescriptionDk";
    headerName = "PrescriptionDkSet";
    noPrinters = mtError;
    proposesSaving = false;
    header = Recordset(QList<FieldDef>{
        {"PrescribersComment", Memo}, {"WorkPlaceCode", Memo}, {"AuthorizationID", Memo}, {"WantCopy", Boolean}, {"County", String, 40},
        {"Title", String, 40}, {"FormType", String, 40}, {"Delivery", Boolean}, {"DeliveryWay", Integer}, {"DeliveryName", String, 60},
        {"DeliveryAdress", String, 60}, {"DeliveryZipCode", String, 60}, {"DeliveryCity", String, 60}});
    const Recordset codes = Ask(&IPrescDk::GetSendSettings, prescriber.userID, FrameData()->unitID);
    header.Append();
    header.Set("PrescribersComment", comment);
    header.Set("WorkPlaceCode", codes.Text("WorkPlaceCode"));
    header.Set("AuthorizationID", codes.Text("AuthorizationID"));
    header.Set("WantCopy", false);
    header.Post();
    on(findChild<QCheckBox *>("cbxWantCopy"), &QCheckBox::toggled, this, [this](bool wanted) {
        header.Set("WantCopy", wanted);
        header.Post();
    });
}

// The pharmacy is told the patient's own, or the one that is typed here.
static bool NeedAddress(const DkDelivery &delivery, PatientID patient)
{
    QString address = delivery.location;
    if (delivery.locationType == "P")
        for (const Recordset own = Ask(&IFrameSet::GetPatient, patient); const char *const part : {"Address1", "Address2", "ZipCode", "City"})
            address += own.Text(part);
    const bool isThere = delivery.locationType.isEmpty() || !address.trimmed().isEmpty();
    if (!isThere)
        MessageDlgDefault(Texts::tr("There is no address to deliver to."), mtError, mbOK);
    return isThere;
}

TZVPrescDkSend::TZVPrescDkSend(QWidget *owner, PatientID patient, const Request &request)
    : TZVStoredPosForm(owner, "ZVPrescDkSend"), EditComment(MakeField<QLineEdit>("EditComment", {}, Wide::Name)),
      cmbReciver(MakeField<QComboBox>("cmbReciver", {}, Wide::Name)), cbxWantCopy(MakeField<QCheckBox>("cbxWantCopy", tr("Wants copy")))
{
    setWindowTitle(tr("Send prescription forms"));
    helpContext = HelpContext(27016);
    useStoredSize = false;
    auto *const ListBox1 = new QListWidget;
    ListBox1->setObjectName("ListBox1");
    ListBox1->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    ListBox1->addItems(request.names);
    auto *const cbReminder = MakeField<QCheckBox>("cbReminder", tr("Print reminder"));
    setLayout(column(above(tr("Prescriptions to send:"), ListBox1),
                     form(line(tr("Prescribers comment:"), EditComment), line(tr("Receiver:"), cmbReciver), cbxWantCopy, cbReminder),
                     MakeDelivery(request.delivery),
                     ButtonRow({.onOK = [=, this, print = request.printReminder] {
                         return NeedAddress(Delivery(), patient) && (!cbReminder->isChecked() || print());
                     }})));
    SetFieldSize(EditComment, 35);
    SetFieldValue(EditComment, request.comment);
    cbxWantCopy->setVisible(request.hasDosdispense);
    cbxWantCopy->setChecked(request.hasDosdispense && request.delivery.doseSchemeCopy);
    cbReminder->setEnabled(bool(request.printReminder));
    cbReminder->setChecked(request.printReminder && TZVPrescriptionDkSettings::Load().msgReminder);
    FillPharmacies(cmbReciver);
    // A correction that went to another pharmacy than the form did would be dispensed twice.
    const AddressID former = request.delivery.receiver;
    const AddressID receiver = former ? former : Ask(&IPrescDk::GetPatientPrescriptionInfo, patient).Get<AddressID>("AddressID");
    cmbReciver->setCurrentIndex(cmbReciver->findData(receiver.value));
    OKButton()->setEnabled(cmbReciver->currentIndex() >= 0);
    on(cmbReciver, &QComboBox::currentIndexChanged, this, [this](int index) { OKButton()->setEnabled(index >= 0); });
    EditComment->setFocus();
}

QGroupBox *TZVPrescDkSend::MakeDelivery(const DkDelivery &shown)
{
    const auto choice = [](QButtonGroup *group, const char *name, const QString &caption) {
        auto *const button = MakeField<QRadioButton>(name, caption);
        group->addButton(button, int(group->buttons().size()));
        return button;
    };
    const auto field = [&](const char *name, const QString &caption, int size, Wide width) {
        auto *const edit = MakeField<QLineEdit>(name, {}, width);
        SetFieldSize(edit, size);
        SetFieldValue(edit, shown.location.split("\r\n").value(address_.size()));
        address_ << edit;
        return line(caption, edit);
    };
    QGroupBox *const box = MakeGroup(tr("Delivery"), {
        MakeRow({choice(ways_, "rbCollected", tr("Collected")), choice(ways_, "rbByPost", tr("By post")), choice(ways_, "rbByMessenger", tr("By messenger"))}),
        line(tr("To"), MakeRow({choice(places_, "rbPatient", tr("Patient")), choice(places_, "rbOtherAddress", tr("Other address"))})),
        field("edDeliverToName", tr("Name:"), 60, Wide::Name), field("edDeliverToAdress", tr("Adress:"), 60, Wide::Name),
        field("edDeliverToZipCode", tr("Zipcode:"), 6, Wide::Code), field("edDeliverToCity", tr("City:"), 60, Wide::Name)});
    ways_->button(std::max<int>(0, deliveryCodes.indexOf(shown.code)))->setChecked(true);
    places_->button(std::max<int>(0, locationTypes.indexOf(shown.locationType)))->setChecked(true);
    for (QButtonGroup *const group : {ways_, places_})
        on(group, &QButtonGroup::idToggled, this, &TZVPrescDkSend::UpdateFields);
    UpdateFields();
    return box;
}

void TZVPrescDkSend::UpdateFields()
{
    const bool isDelivered = ways_->checkedId() > 0;
    for (QWidget *const place : places_->buttons())
        EnableWithCaption(place, isDelivered);
    for (QWidget *const edit : address_)
        EnableWithCaption(edit, isDelivered && places_->checkedId() == 1);
}

DkDelivery TZVPrescDkSend::Delivery() const
{
    QStringList lines;
    for (const QLineEdit *const edit : address_)
        if (edit->isEnabled())
            lines << edit->text();
    return {AddressID(cmbReciver->currentData().toInt()), deliveryCodes.value(ways_->checkedId()),
            ways_->checkedId() > 0 ? locationTypes.value(places_->checkedId()) : QString(), lines.join("\r\n"), cbxWantCopy->isChecked()};
}

void FillPharmacies(QComboBox *combo)
{
    for (Recordset rows = Ask(&IAddress::GetReceivers, "ZRKPrescriptionDk"); !rows.Eof(); rows.Next())
        combo->addItem(rows.Text("Name"), rows.Int("AddressID"));
    combo->setCurrentIndex(-1);
}

bool ValidatePrescriptionDk(UnitID unit, UserDataID prescriber)
{
    QString missing;
    const auto need = [&](bool isThere, const QString &text) { missing += isThere ? QString() : text + "\r\n"; };
    const Recordset codes = Ask(&IPrescDk::GetSendSettings, FrameData()->GetUser(prescriber).userID, unit);
    need(!codes.IsEmpty(), Texts::tr("Settings for prescriber code / workplace code missing."));
    need(codes.IsEmpty() || !codes.Text("AuthorizationID").isEmpty(), Texts::tr("AuthorizationId missing."));
    need(codes.IsEmpty() || !codes.Text("WorkPlaceCode").isEmpty(), Texts::tr("Workplace code missing."));
    need(!TZVPrescriptionDkSettings::Of(prescriber, unit).prescriberType.isEmpty(), Texts::tr("Setting for prescriber type missing."));
    if (!missing.isEmpty())
        MessageDlgDefault(missing, mtError, mbOK);
    return missing.isEmpty();
}

// The elements stand in the order in which they are set.
static void WriteItem(const ZRKMessage::TXMLItemDk &item, const Recordset &line, Recordset packages)
{
    item.SetDosage(line.Text("Dosage"));
    if (!line.IsNull("DosageCode"))
        item.SetDosageCode(line.Int("DosageCode"));
    item.SetIndication(line.Text("Indication"));
    if (!line.IsNull("IndicationCode"))
        item.SetIndicationCode(line.Int("IndicationCode"));
    item.SetName(line.Text("Name"));
    item.SetForm(line.Text("Form"));
    item.SetStrength(line.Text("Strength"));
    item.SetSubstitution(line.Int("Substitute") != notInterchangeable);
    item.SetImportCompany(line.Text("Distributor"));
    item.SetBenefit(line.Bool("Benefit"));
    item.SetDosdispense(line.Bool("Dosdispense"));
    for (packages.First(); !packages.Eof(); packages.Next())
        if (packages.Int("SortOrder") == line.Int("SortOrder")) {
            const auto package = item.PackageDk().Add();
            package.SetProductID(packages.Text("ArticleNo"));
            package.SetQuantity(packages.Int("Quantity"));
            package.SetDescription(packages.Text("Package"));
        }
    item.IterationDk().SetDispensingRepeat(line.Int("Iteration"));
    if (const int interval = line.Int("IterationInterval"); interval > 0)
        item.IterationDk().SetTimeInterval(interval);
    if (const QString unit = line.Text("IterationIntervalPeriod"); !unit.isEmpty())
        item.IterationDk().SetTimeUnit(unit);
}

bool SendPrescriptionDk(DataRowID set, bool check)
{
    auto [head, lines, packages] = Ask(&IPrescDk::GetPrescriptionSet, set);
    const auto owner = head.Get<UserDataID>("OwnedBy");
    const auto unit = head.Get<UnitID>("UnitID");
    if (lines.IsEmpty() || (check && !ValidatePrescriptionDk(unit, owner)))
        return false;
    const ZRKMessage::TXMLZRKMessage message = NewZRKMessage();
    const auto body = message.Body().ZRKPrescriptionDk();
    if (const Recordset codes = Ask(&IPrescDk::GetSendSettings, FrameData()->GetUser(owner).userID, unit); !codes.IsEmpty()) {
        body.PrescriberDk().SetID(codes.Text("WorkPlaceCode"));
        body.PrescriberDk().SetAuthorizationID(codes.Text("AuthorizationID"));
    }
    body.PrescriberDk().SetType(TZVPrescriptionDkSettings::Of(owner, unit).prescriberType);
    body.SetOurRef(head.Text("DataRowID"));
    body.SetOurRefVer(head.Text("Version"));
    if (const QString comment = head.Text("PrescribersComment"); !comment.isEmpty())
        body.SetPrescribersComment(comment);
    body.SetDoseSchemeCopy(head.Bool("DoseSchemeCopy"));
    body.SetLmsDbVersion(head.Text("LmsDbVersion"));
    const QString way = head.Text(head.Text("DeliveryCode").isEmpty() ? "DeliveryType" : "DeliveryCode");
    body.SetDeliveryType(way);
    if (way != "C") {
        body.DeliveryLocation().SetType(head.Text("DeliveryLocationType"));
        if (head.Text("DeliveryLocationType") != "P")
            body.DeliveryLocation().SetAddress(head.Text("DeliveryLocation"));
    }
    for (; !lines.Eof(); lines.Next())
        WriteItem(body.ItemDk().Add(), lines, packages);
    return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoPrescDk::CreateRemote(FrameData()->host)), head, message.XML(),
                                    head.Get<AddressID>("AddressID"), Texts::tr("Prescription form (DK)"));
}

#include "moc_prescdk_send.cpp"
