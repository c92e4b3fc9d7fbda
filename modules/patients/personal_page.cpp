#include "modules/patients/personal_page.h"
#include "controls/basics.h"
#include "controls/fields/choicebox.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "core/session/likeness.h"
#include "modules/patients/birthdateedit.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/patients/selectdoctor.h"
#include "modules/record/datarow.h"

namespace {
const QString noCodeNumber(16, 'x');            // how a patient without one is stored; it is never shown

QString NumberOf(const PersonalData &data)
{
    return data.codeNumberType == "C" && data.codeNumber != noCodeNumber ? data.codeNumber.trimmed() : QString();
}

void SetFault(QWidget *field, bool on)
{
    field->setProperty("fault", on);
    field->update();
}

PatientAddress DomicileOf(Recordset addresses)
{
    return addresses.Locate("AddressType", 0) ? FromRow<PatientAddress>(addresses) : PatientAddress{.domiciled = true};
}

QString WithMark(const TzvCanvasEdit &name)
{
    return name.GetMarkWordCount() < 1 ? "00" : QString::number(name.GetMarkWordStart()) + QString::number(name.GetMarkWordCount());
}
}

std::pair<QString, QString> SplitName(const QString &name)
{
    const qsizetype comma = name.indexOf(',');
    return comma < 1 ? std::pair(name, QString()) : std::pair(name.left(comma).trimmed(), name.mid(comma + 1).trimmed().left(250));
}

TAttrib_Patient::TAttrib_Patient(QWidget *parent)
    : TZVEditPropertyFrame(parent, tr("Patient"), 104007), edtCodeNumber(new QLineEdit), edtPatLastName(new QLineEdit), edtDoctor(new QLineEdit),
      edtBirthDate(new BirthDateEdit("edtBirthDate")), edtPatFirstName(new TzvCanvasEdit), chkMale(new QCheckBox(tr("Male"))),
      chkFemale(new QCheckBox(tr("Female"))),
      chkActiveAddress(new QCheckBox(tr("Active address"))), lblDoctorSince(new QLabel)
{
    using namespace ui;
    using P = PersonalData;
    auto *const chkPrivate = new QCheckBox(tr("Private as default"));
    chkPrivate->setObjectName("chkPrivate");
    chkPrivate->setIcon(Icon("lock"));
    setLayout(areas(page(
        IdentityGroup(),
        AddressGroup(),
        DoctorGroup(),
        group(tr("Phone"),
            row(bind_("edtPhoneNumber", tr("&Homephone:"), &P::phoneNumber, Wide::Choice),
                bind_("edtMobilePhone", tr("Mo&bile:"), &P::mobilePhone, Wide::Choice)),
            row(bind_("edtWorkPhone", tr("Work:"), &P::workPhone, Wide::Choice), bind_("edtEmail", tr("eMail:"), &P::email, Wide::LongChoice))),
        group(tr("Status"),
            row(bind_("cmbMartialStatus", tr("&Maritalstatus:"), &P::maritalStatus), bind_("cmbNationality", tr("Nationality:"), &P::nationality)),
            row(bind_("cmbLanguage", tr("Language:"), &P::language), bind_("edtBirthPlace", tr("BirthPlace:"), &P::birthPlace, Wide::LongChoice)),
            bind_("chkInterPreter", tr("In need of interpreter"), &P::interpreterNeeded)),
        group(tr("Deceased status"), row(bind_("chkDeceased", tr("Deceased"), &P::deceased), bind_("edtDeceasedDate", tr("Date:"), &P::deceasedDate))),
        group(tr("Comment (This will be visible for all users!)"), bind_("memComment", {}, &P::comment)),
        group(tr("Casebook entries"), bind_(chkPrivate, {}, &P::isPrivate)))));
    bind_.OnChanged(this, [this] {
        if (Changed())
            bind_.FieldOf(&PersonalData::deceasedDate)->setEnabled(bind_.FieldOf<QCheckBox>(&PersonalData::deceased)->isChecked());
    });
}

ui::Item TAttrib_Patient::IdentityGroup()
{
    using namespace ui;
    const std::pair<QWidget *, const char *> names[] = {{edtCodeNumber, "edtCodeNumber"}, {edtPatLastName, "edtPatLastName"},
                                                        {edtPatFirstName, "edtPatFirstName"},
                                                        {chkMale, "chkMale"}, {chkFemale, "chkFemale"},
                                                        {chkActiveAddress, "chkActiveAddress"}, {edtDoctor, "edtDoctor"}};
    for (const auto &[field, name] : names)
        field->setObjectName(name);
    edtCodeNumber->setMaximumWidth(int(Wide::Choice));
    edtPatLastName->setMaximumWidth(int(Wide::Name));
    edtPatFirstName->setMaximumWidth(int(Wide::Name));
    edtPatFirstName->setToolTip(tr("Ctrl and a click mark the name in use"));
    auto *const cmbTitle = new ChoiceBox;
    cmbTitle->setObjectName("cmbTitle");
    cmbTitle->setEditable(true);

    on(edtCodeNumber, &QLineEdit::textEdited, this, &TAttrib_Patient::NumberTyped);
    on(edtCodeNumber, &QLineEdit::editingFinished, this, [this] {
        const auto found = Module().CodeNumbers.Check(edtCodeNumber->text().trimmed());
        if (found.HasCodeNumber() && found.CodeNumber != edtCodeNumber->text())
            edtCodeNumber->setText(found.CodeNumber);
        edtCodeNumber->setToolTip(Module().CodeNumbers.Hint());
        SetFault(edtCodeNumber, found.CodeNumberType != "B" && !found.HasCodeNumber() && IsCodeNumberChanged());
    });
    on(edtBirthDate, &QLineEdit::textEdited, this, [this] { SetFault(edtBirthDate, false), Changed(); });
    on(edtBirthDate, &QLineEdit::editingFinished, this, [this] { SetFault(edtBirthDate, !edtBirthDate->IsBlank() && edtBirthDate->GetDate().IsEmpty()); });
    on(edtPatLastName, &QLineEdit::textEdited, this, [this] { Changed(); });
    on(edtPatFirstName, &TzvCanvasEdit::Change, this, [this] { Changed(); });
    for (const auto &[box, other] : {std::pair(chkMale, chkFemale), {chkFemale, chkMale}})
        on(box, &QCheckBox::clicked, this, [this, other = other] { other->setChecked(false), Changed(); });
    return group(tr("Codenumber"),
        line(tr("Patient &ID:"), edtCodeNumber),
        line(tr("Date of &birth:"), edtBirthDate),
        line(tr("&Family name:"), edtPatLastName),
        line(tr("&Given name:"), edtPatFirstName),
        line(tr("Title:"), bind_(cmbTitle, {}, &PersonalData::title)),
        row(chkMale, chkFemale));
}

ui::Item TAttrib_Patient::AddressGroup()
{
    using namespace ui;
    using A = PatientAddress;
    QGroupBox *const address = group(tr("Domicile address"),
        bindAddress_("edtCareOf", tr("&Care of:"), &A::careOf, Wide::Name),
        bindAddress_("edtAddress1", tr("&Address:"), &A::address1, Wide::Name),
        bindAddress_("edtAddress2", QString(" "), &A::address2, Wide::Name),
        row(bindAddress_("edtZipCode", tr("&Zip/City:"), &A::zipCode, Wide::Code), bindAddress_("edtCity", {}, &A::city, Wide::LongChoice)),
        bindAddress_("edtDistrict", tr("District:"), &A::district, Wide::Name),
        row(bindAddress_("edtState", tr("State:"), &A::state, Wide::LongChoice), bindAddress_("edtCountry", tr("Country:"), &A::country, Wide::LongChoice)),
        row(bindAddress_("edtCityCode", tr("Codes:"), &A::cityCode, Wide::Code), bindAddress_("edtDistrictCode", {}, &A::districtCode, Wide::Code),
            bindAddress_("edtStateCode", {}, &A::stateCode, Wide::Code)),
        chkActiveAddress);
    bindAddress_.OnChanged(this, [this] {
        if (!IsIdle())
            return;
        const bool hadData = domicile_.HasData();
        bindAddress_.Read(domicile_);
        // The first address that a patient gets is the one where he is reached.
        if (!hadData && domicile_.HasData() && !otherAddresses->HasActiveAddress())
            domicile_.active = true;
        AddressChanged();
    });
    on(chkActiveAddress, &QCheckBox::clicked, this, [this](bool active) {
        domicile_.active = active;
        AddressChanged();
        if (active)
            otherAddresses->DeactivateAddresses();
    });
    OnZipCode(bindAddress_.FieldOf<QLineEdit>(&PatientAddress::zipCode), [this] {
        if (!LookUpZipCode(domicile_))
            return;
        ShowAddress();
        AddressChanged();
        bindAddress_.FieldOf(&PatientAddress::city)->setFocus();
    });
    return address;
}

ui::Item TAttrib_Patient::DoctorGroup()
{
    using namespace ui;
    QPushButton *const btnDoctor = button("btnDoctor", "...");
    btnDoctor->setAccessibleName(tr("Choose the family doctor"));
    btnDoctor->setMaximumWidth(32);
    edtDoctor->setReadOnly(true);
    edtDoctor->setMaximumWidth(int(Wide::Name));
    on(btnDoctor, &QPushButton::clicked, this, &TAttrib_Patient::ChooseDoctor);
    return group(tr("Family doctor"), line(tr("&Doctor:"), edtDoctor, btnDoctor),
                 row(bind_("cmbFDStatus", tr("Status:"), &PersonalData::doctorStatus), line(tr("Date:"), lblDoctorSince)));
}

void TAttrib_Patient::Load()
{
    row_ = LoadPatientRecord(GetPatientID());
    stored_ = row_.IsEmpty() ? PersonalData() : FromRow<PersonalData>(row_);
    data_ = stored_;
    const Recordset addresses = LoadPatientAddresses(GetPatientID());
    domicile_ = storedDomicile_ = DomicileOf(addresses);
    addressChanged_ = false;
    ApplyFieldSizesToEdits(addresses, this);
    ApplyFieldSizesToEdits(row_, this);
    for (QLineEdit *const name : {edtPatLastName, static_cast<QLineEdit *>(edtPatFirstName)})
        ui::SetFieldSize(name, row_.Fields()[row_.Field(u"Name")].size);
    const std::pair<TermID PersonalData::*, Recordset> choices[] = {
        {&PersonalData::maritalStatus, GetMaritalStatusList()}, {&PersonalData::nationality, LoadNationalities()},
        {&PersonalData::language, LoadLanguages()}, {&PersonalData::doctorStatus, GetFamilyDoctorStatusList()}};
    for (const auto &[member, terms] : choices)
        FillTerms(bind_.FieldOf<QComboBox>(member), terms, data_.*member);
    auto *const cmbTitle = bind_.FieldOf<QComboBox>(&PersonalData::title);
    cmbTitle->clear();
    Recordset titles = GetTitleList();
    for (titles.First(); !titles.Eof(); titles.Next())
        if (titles.Bool("Active"))
            cmbTitle->addItem(titles.Text("TermName"));
    Show();
    ShowAddress();
}

void TAttrib_Patient::Show()
{
    edtCodeNumber->setText(NumberOf(data_));
    edtBirthDate->SetDate(data_.birthDate);
    const auto [lastName, firstName] = SplitName(data_.name);
    edtPatLastName->setText(lastName);
    edtPatFirstName->setText(firstName);
    const QString mark = data_.nameMark.trimmed();
    edtPatFirstName->SetMarkWordStart(mark.left(1).toInt());
    edtPatFirstName->SetMarkWordCount(mark.mid(1, 1).toInt());
    shown_ = {edtPatLastName->text(), edtPatFirstName->text(), WithMark(*edtPatFirstName)};
    chkFemale->setChecked(data_.sex == "F");
    chkMale->setChecked(data_.sex == "M");
    bind_.Show(data_);
    bind_.FieldOf(&PersonalData::deceasedDate)->setEnabled(data_.deceased);
    for (QWidget *const field : {edtCodeNumber, static_cast<QLineEdit *>(edtBirthDate)})
        SetFault(field, false);
    ShowDoctor();
}

void TAttrib_Patient::ShowDoctor()
{
    edtDoctor->setText(data_.doctor ? FrameData()->GetUserByUserID(data_.doctor).name : FrameData()->GetUnit(data_.doctorUnit).name);
    lblDoctorSince->setText(DateToDisplayString(false, data_.doctorSince));
}

void TAttrib_Patient::ChooseDoctor()
{
    TSelectUnitAndUser dialog(this, data_.doctor, data_.doctorUnit);
    const int result = dialog.exec();
    if (result == QDialog::Rejected || !Changed())
        return;
    const bool chosen = result == QDialog::Accepted;
    data_.doctor = chosen ? dialog.GetUserID() : UserID();
    data_.doctorUnit = chosen ? dialog.GetUnitID() : UnitID();
    data_.doctorSince = !chosen ? EmptyDate : data_.doctor == stored_.doctor && data_.doctorUnit == stored_.doctorUnit ? stored_.doctorSince : Today();
    ShowDoctor();
}

// A whole number tells birth date and sex, where the user has not. Those of a new patient may be ticked after a mistyped number: whoever knows
// better than the number ticks the sex after it.
void TAttrib_Patient::NumberTyped()
{
    SetFault(edtCodeNumber, false);
    Changed();
    const auto found = Module().CodeNumbers.Check(edtCodeNumber->text().trimmed());
    if (edtBirthDate->IsBlank())
        edtBirthDate->SetDate(found.BirthDate);
    if (!found.Sex.isEmpty() && (!GetPatientID() || (!chkMale->isChecked() && !chkFemale->isChecked()))) {
        chkMale->setChecked(found.Sex == "M");
        chkFemale->setChecked(found.Sex == "F");
    }
}

bool TAttrib_Patient::IsCodeNumberChanged() const
{
    return !GetPatientID() || edtCodeNumber->text().trimmed() != NumberOf(stored_);
}

bool TAttrib_Patient::ReadInputs()
{
    bind_.Read(data_);
    if (!data_.deceased)
        data_.deceasedDate = EmptyDate;
    const QString lastName = edtPatLastName->text().trimmed(), firstName = edtPatFirstName->text().trimmed(), mark = WithMark(*edtPatFirstName);
    if (shown_.mid(0, 2) != QStringList{edtPatLastName->text(), edtPatFirstName->text()})
        data_.name = lastName.isEmpty() || firstName.isEmpty() ? firstName + lastName : lastName + ", " + firstName;
    if (shown_[2] != mark)
        data_.nameMark = mark;
    data_.sex = chkFemale->isChecked() ? "F" : chkMale->isChecked() ? "M" : "";
    if (edtBirthDate->IsBlank() || !edtBirthDate->GetDate().IsEmpty())
        data_.birthDate = edtBirthDate->GetDate();
    data_.codeNumberType = stored_.codeNumberType;
    data_.codeNumber = stored_.codeNumber;
    return !IsCodeNumberChanged() || ReadCodeNumber();
}

bool TAttrib_Patient::ReadCodeNumber()
{
    const auto found = Module().CodeNumbers.Check(edtCodeNumber->text().trimmed());
    data_.codeNumberType = found.CodeNumberType;
    data_.codeNumber = found.HasCodeNumber() ? found.CodeNumber : noCodeNumber;
    if (found.BirthDate.IsEmpty() || found.BirthDate == data_.birthDate)
        return true;
    const TModalResult answer = !GetPatientID() || data_.birthDate.IsEmpty() ? mrYes
        : MessageDlgHelp(tr("Registred birth date is different from code number. Shall birthdate change?"), mtConfirmation, mbYes | mbNo | mbCancel, {}, mbYes);
    if (answer == mrYes)
        data_.birthDate = found.BirthDate;
    return answer != mrCancel;
}

bool TAttrib_Patient::Validate()
{
    if (GetPatientID() && !IsModified())
        return true;
    Activate();
    const DateTime typed = edtBirthDate->GetDate(), first(QDate(1753, 1, 1));
    const bool isBlank = edtBirthDate->IsBlank();
    if (isBlank ? edtCodeNumber->text().trimmed().isEmpty() : typed.IsEmpty() || typed > Now().AddDays(1))
        return ui::Refuse(edtBirthDate, tr("Invalide birthdate"));
    if (!ReadInputs())
        return ui::Refuse(edtCodeNumber), false;
    for (const auto &[date, field] : {std::pair(data_.birthDate, static_cast<QWidget *>(edtBirthDate)),
                                      {data_.deceasedDate, bind_.FieldOf(&PersonalData::deceasedDate)}})
        if (!date.IsEmpty() && date < first)
            return ui::Refuse(field, tr("I´s not allow to save dates erlier then %1.").arg(DateToDisplayString(false, first)), mtInformation);
    if (IsBlankName(data_.name))
        return ui::Refuse(edtPatLastName, tr("Patient name may not be empty."));
    if (data_.codeNumberType != "B" && data_.codeNumberType != "C")
        return ui::Refuse(edtCodeNumber, tr("Invalid patient ID"));
    if (data_.codeNumberType == "B" && data_.birthDate.IsEmpty())
        return ui::Refuse(edtBirthDate, tr("Birthdate or patient id is required."));
    Recordset others;
    if (data_.codeNumberType == "C" && IsCodeNumberChanged())
        others = FindPatientsByCodeNumber(data_.codeNumber);
    for (others.First(); !others.Eof(); others.Next())
        if (others.Get<PatientID>("PatientID") != GetPatientID())
            return ui::Refuse(edtCodeNumber, tr("There is already a patient named %1 registered with patient ID %2, patient id´s must be unique.")
                                             .arg(others.Text("Name"), data_.codeNumber));
    edtBirthDate->SetDate(data_.birthDate);         // not before: a refused number may be that of somebody else
    // Not every country's numbers tell them. Namesakes are looked for after this, by the birth date.
    QWidget *const missing = data_.birthDate.IsEmpty() ? static_cast<QWidget *>(edtBirthDate) : data_.sex.isEmpty() ? chkMale : nullptr;
    if (!GetPatientID() && missing
        && MessageDlgHelp(tr("Birth date or sex is missing. Save anyway?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return ui::Refuse(missing), false;
    return true;
}

TZVPerson TAttrib_Patient::GetPerson() const
{
    TZVPerson person = FrameData()->LoadPerson(GetPatientID());
    if (IsModified()) {
        person.name = data_.name;
        person.codeNumber = data_.codeNumber;
        person.codeNumberType = data_.codeNumberType;
        person.birthDate = data_.birthDate;
        person.sex = data_.sex;
    }
    return person;
}

void TAttrib_Patient::Write(IEditPatient::Changes &changes)
{
    // The other page stores all addresses, and may have read them later than this one.
    if (addressChanged_ && !HasSameFields(DomicileOf(otherAddresses->GetAddresses()), storedDomicile_))
        throw FacadeError::RowChanged(tr("The address has been changed by somebody else."));
    if (data_ == stored_)
        return;
    if (row_.IsEmpty())
        row_.Append();
    ToRow(data_, row_);
    ClearZeros(row_, {"FDUserID", "FDUnitID", "FDStatus", "NationalityID", "MartialStatusID", "LanguageID"});
    row_.Post();
    changes.patient = row_;
}

void TAttrib_Patient::Announce()
{
    addressChanged_ = false;
    Module().PostPatientUpdate(puPatient);
    if (std::tie(data_.doctor, data_.doctorUnit, data_.doctorStatus) != std::tie(stored_.doctor, stored_.doctorUnit, stored_.doctorStatus))
        Module().PostPatientUpdate(puFamilyDoctor);
    if (data_.comment != stored_.comment)
        Module().PostPatientUpdate(puComment);
}

void TAttrib_Patient::AddressChanged()
{
    domicile_.active = domicile_.active && domicile_.HasData();
    if (const Busy busy(this); chkActiveAddress->isChecked() != domicile_.active)
        chkActiveAddress->setChecked(domicile_.active);
    addressChanged_ = Changed() || addressChanged_;
}

void TAttrib_Patient::ShowAddress()
{
    const Busy busy(this);
    bindAddress_.Show(domicile_);
    chkActiveAddress->setChecked(domicile_.active);
}

void TAttrib_Patient::DeactivateDomicileAddress()
{
    Activate();
    if (!domicile_.active)
        return;
    domicile_.active = false;
    AddressChanged();
}

void TAttrib_Patient::TakePatientData(const PatientAttributes::TXMLPatient &patient)
{
    const auto text = [&](const char *name, QString &value) {
        if (patient.HasChild(name))
            value = patient.Child(name).NodeText();
    };
    const auto date = [&](const char *name, DateTime &value) {
        if (QString xml; text(name, xml), !xml.isNull() && (xml.isEmpty() || !DayFromXML(xml).IsEmpty()))
            value = DayFromXML(xml);
    };
    // A name that is not offered here leaves the choice as it is.
    const auto term = [&](const char *name, TermID PersonalData::*member) {
        QString termName;
        text(name, termName);
        if (const auto *const list = bind_.FieldOf<QComboBox>(member);
            !termName.isNull() && list->findText(termName, Qt::MatchExactly | Qt::MatchCaseSensitive) >= 0)
            data_.*member = TermID(list->itemData(list->findText(termName, Qt::MatchExactly | Qt::MatchCaseSensitive)).toInt());
    };
    text("Name", data_.name);
    text("NameMark", data_.nameMark);
    text("Title", data_.title);
    text("Sex", data_.sex);
    text("Comment", data_.comment);
    text("PhoneNumber", data_.phoneNumber);
    text("MobilePhone", data_.mobilePhone);
    text("Email", data_.email);
    text("WorkPhone", data_.workPhone);
    text("BirthPlace", data_.birthPlace);
    date("BirthDate", data_.birthDate);
    date("DeceasedDate", data_.deceasedDate);
    date("FamilyDoctorChanged", data_.doctorSince);
    for (const auto &[name, value] : {std::pair("Deceased", &data_.deceased), {"InterpreterNeeded", &data_.interpreterNeeded}})
        if (QString yes; text(name, yes), !yes.isEmpty())
            *value = XMLValue<bool>(yes);
    term("MartialStatus", &PersonalData::maritalStatus);
    term("Nationality", &PersonalData::nationality);
    term("Language", &PersonalData::language);
    term("FamilyDoctorStatus", &PersonalData::doctorStatus);
    if (patient.HasChild("InternalFDUserID") || patient.HasChild("InternalFDUnitID")) {
        data_.doctor = UserID(patient.Child("InternalFDUserID").NodeText().toInt());
        data_.doctorUnit = UnitID(patient.Child("InternalFDUnitID").NodeText().toInt());
    }
    {
        const Busy busy(this);
        Show();
        if (QString number; text("CodeNumber", number), !number.isNull()) {
            edtCodeNumber->setText(number == noCodeNumber ? QString() : number);
            NumberTyped();
        }
    }
    if (data_ != stored_ || edtCodeNumber->text() != NumberOf(stored_))
        Changed();
    if (!patient.HasChild("Address"))
        return;
    const PatientAttributes::TXMLAddressType address = patient.Address();
    const PatientAddress before = domicile_;
    const std::pair<const char *, QString *> places[] = {{"CareOf", &domicile_.careOf}, {"Address1", &domicile_.address1}, {"Address2", &domicile_.address2},
        {"ZipCode", &domicile_.zipCode}, {"City", &domicile_.city}, {"District", &domicile_.district}, {"State", &domicile_.state},
        {"Country", &domicile_.country},
        {"CityCode", &domicile_.cityCode}, {"DistrictCode", &domicile_.districtCode}, {"StateCode", &domicile_.stateCode}};
    bool differs = false;
    for (const auto &[name, value] : places)
        if (address.HasChild(name) && address.Child(name).NodeText() != *value) {
            *value = address.Child(name).NodeText();
            differs = true;
        }
    if (!differs)
        return;
    domicile_.active = before.active || (!before.HasData() && !otherAddresses->HasActiveAddress());
    ShowAddress();
    AddressChanged();
}

#include "moc_personal_page.cpp"
