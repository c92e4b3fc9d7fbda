#include "modules/child_health/childcare/childcare_edit.h"
#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "core/facade/errors.h"
#include "frames/addresses/selectzip.h"
#include "frames/patientcards.h"
#include "modules/child_health/childcare/centres.h"

using namespace ui;

namespace {
enum Answer { answerYes, answerNo, answerUnknown };

// A grey one keeps its text, in case that its tick comes back.
DateTime DayOf(const TZVDropDownMonthCalendar *field) { return field->IsDateEmpty() || !field->isEnabled() ? EmptyDate : field->GetDate().Day(); }
void SetNumber(Recordset &row, const char *field, int id) { SetFieldAsVariant(row, field, id, id <= 0); }
}

ChildCareEditor::ChildCareEditor(QWidget *parent, const Captions &captions, const ChildCareKind &kind, AddressChoice::Kind address)
    : EditFrame(parent, captions, childCareCommand), ddcalRegistered(MakeField<TZVDropDownMonthCalendar>("ddcalRegistered")),
      ddcalDischarged(MakeField<TZVDropDownMonthCalendar>("ddcalDischarged")), memInfoComment(MakeField<QPlainTextEdit>("memInfoComment")),
      address_(new AddressChoice(address, this)), kind_(kind)
{
    takesEveryNew = true;
    OfferVersion();
    ddcalRegistered->SetAllowEmpty(false);
    for (QWidget *const field : std::initializer_list<QWidget *>{ddcalRegistered, ddcalDischarged, memInfoComment})
        Watched(field);
    on(&changes_, &Changes::Changed, this, [this] { DataChanged(); });
    on(address_, &AddressChoice::Changed, this, [this] { DataChanged(); });
}

Recordsets ChildCareEditor::NewRows()
{
    Recordset row = Ask(kind_.create);
    row.Append();
    row.Set("PatientID", GetParty()->GetPatient().patientID);
    row.Set("StartDate", Today());
    return {row};
}

void ChildCareEditor::ShowRows()
{
    const Recordset &row = rows.first();
    ddcalRegistered->SetDate(row.Date("StartDate"));
    ddcalDischarged->SetDate(row.Date("EndDate"));
    SetFieldValue(memInfoComment, row.Text(kind_.comment));
}

bool ChildCareEditor::MayBeSaved()
{
    return DayOf(ddcalDischarged).IsEmpty() || DayOf(ddcalDischarged) >= DayOf(ddcalRegistered)
        || Refuse(ddcalDischarged, tr("Start date can not be later then end date"), mtConfirmation);
}

void ChildCareEditor::WriteRows(Recordsets &copies)
{
    Recordset &row = copies.first();
    row.Set("CreatedBy", GetParty()->GetCurrentUser().userDataID);
    row.Set("Created", GetParty()->GetDate());
    row.Set("StartDate", ddcalRegistered->GetDate().Day());
    row.Set("EndDate", DayOf(ddcalDischarged));
    row.Set(kind_.comment, FieldText(memInfoComment));
}

std::optional<RowKey> ChildCareEditor::StoreRows(const Recordsets &copies)
{
    try {
        return RowKey(Ask(kind_.save, copies.first()));
    } catch (const FacadeError &error) {
        if (error.Number() != erRegistrationsOverlap)
            throw;
        if (&kind_ == &admissionKind)           // no other date would help
            MessageDlgHelp(tr("The child is already registered to child health care. Open that registration."), mtInformation, mbOK, {}, mbOK);
        else
            Refuse(ddcalRegistered, tr("Start/end date overlapps a previous child care center registration"), mtConfirmation);
        return std::nullopt;
    }
}

void ChildCareEditor::Announce(bool isNew)
{
    frameKind = kind_.editKind;         // it goes on as the editor of its own kind of record
    commandText = kind_.Command(vsEdit, key);
    if (isNew)
        PostDataRowNew();
    else
        PostDataRowUpdated(DataRowID(-1));
}

// The centre

TfrmChildCareEdit::TfrmChildCareEdit(QWidget *parent)
    : ChildCareEditor(parent, {tr("New child care centre"), tr("Edit child care centre")}, centreRegistrationKind, AddressChoice::Centre),
      PatientAddressCard(new TZVPatientAddressCard), btnPatient(button("btnPatient", tr("&Find..."))),
      cboResponsible(Watched(MakeField<QComboBox>("cboResponsible", {}, Wide::LongChoice)))
{
    helpContext = 123002;
    InitPatientCard(PatientAddressCard);
    SetForm(page(row(PatientAddressCard, btnPatient).layout,
                 address_->Line(tr("Child care centre:")),
                 address_->Address(),
                 row(line(tr("From:"), ddcalRegistered), line(tr("To:"), ddcalDischarged)),
                 line(tr("Responsible(s):"), cboResponsible),
                 line(tr("Comment:"), memInfoComment)));
    on(address_, &AddressChoice::Changed, this, [this] { ShowResponsibles(); });
    on(cboResponsible, &QComboBox::currentIndexChanged, this, [this] { responsible_ = ChosenNumber(cboResponsible); });
    on(btnPatient, &QPushButton::clicked, this, [this] { FindChild(); });
}

void TfrmChildCareEdit::ShowRows()
{
    ChildCareEditor::ShowRows();
    const Recordset &row = rows.first();
    if (const auto child = row.Get<PatientID>("PatientID"))
        FillPatientCard(PatientAddressCard, FrameData()->LoadPatient(child));
    address_->Show(row.Get<AddressID>("ChildCareCentralID"), row.Text("ChildCareCentralName"));
    responsible_ = row.Int("PersonID");
    ShowResponsibles();
    UpdateButtons();
    (btnPatient->isHidden() ? static_cast<QWidget *>(address_->List) : btnPatient)->setFocus();
}

void TfrmChildCareEdit::ShowResponsibles()
{
    const QSignalBlocker quiet(cboResponsible);         // who was chosen is back when the arrow keys only passed another centre
    cboResponsible->clear();
    cboResponsible->addItem(QString(), 0);
    if (address_->Chosen())
        for (Recordset person = Ask(&IChildCare::GetCentreResponsibles, address_->Chosen()); !person.Eof(); person.Next())
            if (person.Bool("Active") || person.Int("PersonID") == responsible_)
                cboResponsible->addItem(person.Text("Name"), person.Int("PersonID"));
    ChooseNumber(cboResponsible, responsible_);
}

void TfrmChildCareEdit::FindChild()
{
    const PatientID child = ChoosePatient();
    if (!child)
        return;
    FillPatientCard(PatientAddressCard, FrameData()->LoadPatient(child));
    DataChanged();
}

void TfrmChildCareEdit::UpdateButtons()
{
    ChildCareEditor::UpdateButtons();
    btnPatient->setVisible(IsNew() && GetParty()->GetContainerKind() == ckMyWork);
    if (!address_->Chosen() || !PatientAddressCard->GetPatientID())
        Tool("btnSave")->setEnabled(false);
}

bool TfrmChildCareEdit::MayBeSaved()
{
    if (!PatientAddressCard->GetPatientID())
        return Refuse(btnPatient, tr("No patient selected"), mtConfirmation);
    return address_->Chosen() ? ChildCareEditor::MayBeSaved() : Refuse(address_->List, tr("No child care center entered"), mtConfirmation);
}

void TfrmChildCareEdit::WriteRows(Recordsets &copies)
{
    ChildCareEditor::WriteRows(copies);
    Recordset &row = copies.first();
    row.Set("PatientID", PatientAddressCard->GetPatientID());
    row.Set("ChildCareCentralID", address_->Chosen());
    SetNumber(row, "PersonID", ChosenNumber(cboResponsible));
}

std::optional<RowKey> TfrmChildCareEdit::StoreRows(const Recordsets &copies)
{
    try {
        return ChildCareEditor::StoreRows(copies);
    } catch (const FacadeError &error) {
        switch (error.Number()) {
        case erInvalidTicket: case erSessionEnded: throw;       // a new login lets him save
        case erModifyNotLastVersion: throw;                     // he is told to open it again
        default: MessageDlgDefault(tr("An error occured while saving: "), mtError, mbOK);
        }
        return std::nullopt;
    }
}

// Child health care

TfrmChildCareAdmitEdit::TfrmChildCareAdmitEdit(QWidget *parent)
    : ChildCareEditor(parent, {tr("New child health care"), tr("Edit child health care")}, admissionKind, AddressChoice::School),
      chkDischarge(Watched(MakeField<QCheckBox>("chkDischarge", tr("Discharged")))), chkAdopted(Watched(MakeField<QCheckBox>("chkAdopted", tr("Adopted")))),
      chkFoster(Watched(MakeField<QCheckBox>("chkFoster", tr("Fosterchild")))), ddcalPKU(Watched(MakeField<TZVDropDownMonthCalendar>("ddcalPKU"))),
      txtChildOrder(Watched(MakeField<QLineEdit>("txtChildOrder", {}, Wide::Number)))
{
    helpContext = 123009;
    SetMask(txtChildOrder, "[0-9]{0,2}");
    SetForm(page(line(tr("Registered:"), ddcalRegistered, chkDischarge, ddcalDischarged),
                 address_->Line(tr("To school:")),
                 address_->Address(),
                 Finding("rdgNeonatalPeriod", tr("Neonatalperiod u.a"), "NeonatalperionUA"),
                 Finding("rdgNeonatalWard", tr("Neonatal ward"), "NeonatalWard"),
                 Finding("rdgOAERight", tr("OAE-test right ear u:a"), "OAERightEarUA"),
                 Finding("rdgOAELeft", tr("OAE-test left ear u:a"), "OAELeftEarUA"),
                 line(tr("Child"), chkAdopted, chkFoster),
                 row(line(tr("PKU date:"), ddcalPKU), line(tr("Child in order:"), txtChildOrder)),
                 line(tr("Comment:"), memInfoComment)));
    on(chkDischarge, &QCheckBox::toggled, this, [this](bool discharged) {
        if (!IsIdle())
            return;
        if (discharged && ddcalDischarged->IsDateEmpty())
            ddcalDischarged->SetDate(Today());
        EnableDischarge();
    });
    ddcalDischarged->OnValidate = [this](DateTime &, QString &text) {
        if (chkDischarge->isChecked() && text.trimmed().isEmpty())
            text = ShownText(Today().ToQDate());
    };
}

Item TfrmChildCareAdmitEdit::Finding(const char *name, const QString &caption, const char *field)
{
    auto *const answers = new QButtonGroup(this);
    answers->setObjectName(name);
    for (const auto &[suffix, text] : {std::pair("Yes", tr("Yes")), {"No", tr("No")}, {"Unknown", tr("Unknown")}})
        answers->addButton(Watched(MakeField<QRadioButton>(QByteArray(name).append(suffix).constData(), text)), int(answers->buttons().size()));
    findings_.emplace_back(field, answers);
    // A widget of their own keeps the arrow keys among the three.
    auto *const three = new QWidget;
    three->setLayout(row(answers->button(answerYes), answers->button(answerNo), answers->button(answerUnknown)));
    three->layout()->setContentsMargins(0, 0, 0, 0);
    return line(caption, three);
}

void TfrmChildCareAdmitEdit::EnableDischarge()
{
    ddcalDischarged->setEnabled(chkDischarge->isChecked());
    address_->SetEnabled(chkDischarge->isChecked());
}

void TfrmChildCareAdmitEdit::ShowRows()
{
    ChildCareEditor::ShowRows();
    const Recordset &row = rows.first();
    const auto school = row.Get<AddressID>("SchoolAddressID");
    address_->Show(school, school ? Ask(&IChildCare::GetSchool, school).Text("Name") : QString());
    for (const auto &[field, answers] : std::as_const(findings_))
        answers->button(row.IsNull(field) ? answerUnknown : row.Bool(field) ? answerYes : answerNo)->setChecked(true);
    chkAdopted->setChecked(row.Bool("AdoptedChild"));
    chkFoster->setChecked(row.Bool("FosterChild"));
    txtChildOrder->setText(row.Text("ChildInOrder"));
    ddcalPKU->SetDate(row.Date("PKUDate"));
    chkDischarge->setChecked(!row.IsNull("EndDate"));
    EnableDischarge();
}

bool TfrmChildCareAdmitEdit::MayBeSaved()
{
    if (chkDischarge->isChecked() && ddcalDischarged->IsDateEmpty())        // saved without leaving the field
        ddcalDischarged->SetDate(Today());
    return ChildCareEditor::MayBeSaved();
}

void TfrmChildCareAdmitEdit::WriteRows(Recordsets &copies)
{
    ChildCareEditor::WriteRows(copies);
    Recordset &row = copies.first();
    SetNumber(row, "SchoolAddressID", chkDischarge->isChecked() ? address_->Chosen().value : 0);
    for (const auto &[field, answers] : std::as_const(findings_))
        SetFieldAsVariant(row, field, answers->checkedId() == answerYes, answers->checkedId() == answerUnknown);
    row.Set("AdoptedChild", chkAdopted->isChecked());
    row.Set("FosterChild", chkFoster->isChecked());
    SetFieldAsVariant(row, "ChildInOrder", txtChildOrder->text().toInt(), txtChildOrder->text().isEmpty());
    row.Set("PKUDate", DayOf(ddcalPKU));
}

// Child care

TfrmChildCareCareEdit::TfrmChildCareCareEdit(QWidget *parent)
    : ChildCareEditor(parent, {tr("New child care"), tr("Edit child care")}, carePeriodKind, AddressChoice::Place),
      chkOther(Watched(MakeField<QCheckBox>("chkDischarge", tr("Other address"))))
{
    helpContext = 123011;
    const auto edit = [this](const char *name, const QString &caption, const char *field, Wide width = Wide::Name) {
        return line(caption, other_[field] = Watched(MakeField<QLineEdit>(name, {}, width)));
    };
    SetForm(page(row(line(tr("From:"), ddcalRegistered), line(tr("To:"), ddcalDischarged)),
                 address_->Line(tr("Cared at:")),
                 address_->Address(),
                 chkOther,
                 edit("txtName", tr("Name:"), "Name"),
                 edit("txtAddress1", tr("Address1:"), "Address1"),
                 edit("txtAddress2", tr("Address2:"), "Address2"),
                 row(edit("txtZipCodeOther", tr("Zip code:"), "ZipCode", Wide::Code), edit("txtCity", tr("City:"), "City", Wide::LongChoice)),
                 edit("txtPhoneNumber", tr("Phone number:"), "PhoneNumber", Wide::LongChoice),
                 line(tr("Comment:"), memInfoComment)));
    on(chkOther, &QCheckBox::toggled, this, [this] { EnableAddress(); });
    OnZipCode(other_["ZipCode"], [this] {
        TZVSelectZip zip{.ZipCode = other_["ZipCode"]->text().trimmed()};
        if (zip.Lookup())
            other_["City"]->setText(zip.City);
    });
}

void TfrmChildCareCareEdit::EnableAddress()
{
    for (const auto &[field, edit] : other_)
        edit->setEnabled(chkOther->isChecked());
    address_->SetEnabled(!chkOther->isChecked());
}

void TfrmChildCareCareEdit::ShowRows()
{
    ChildCareEditor::ShowRows();
    const Recordset &row = rows.first();
    address_->Show(row.Get<AddressID>("AddressID"), row.Text("ChildCareName"));
    for (const auto &[field, edit] : other_) {
        SetFieldSize(edit, row, field);
        SetFieldValue(edit, row.Text(field));
    }
    chkOther->setChecked(!IsNew() && row.IsNull("AddressID"));
    EnableAddress();
}

bool TfrmChildCareCareEdit::MayBeSaved()
{
    if (!ChildCareEditor::MayBeSaved())
        return false;
    return chkOther->isChecked() || address_->Chosen()
        || Refuse(address_->List, tr("You have to enter address information or choose an address from the listbox."), mtInformation);
}

void TfrmChildCareCareEdit::WriteRows(Recordsets &copies)
{
    ChildCareEditor::WriteRows(copies);
    Recordset &row = copies.first();
    SetNumber(row, "AddressID", chkOther->isChecked() ? 0 : address_->Chosen().value);
    for (const auto &[field, edit] : other_)
        SetFieldAsVariant(row, field, edit->text(), !chkOther->isChecked());
}

#include "moc_childcare_edit.cpp"
