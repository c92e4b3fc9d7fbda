#include "modules/patients/relatives_page.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "frames/patientcards.h"
#include "modules/patients/birthdateedit.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/record/datarow.h"

TAttrib_Relatives::TAttrib_Relatives(QWidget *parent)
    : PropertyRows(parent, tr("Relatives"), 104009, "ListView1",
                   {Column<Relative>("type", {}, 140, &Relative::type, [](const Relative &r) { return FrameData()->GetTerm(r.type).termName; }).ByText()
                        .Images(&ImageModule2().PatientAttributes_Actions16, [](const Relative &r) { return r.custodian ? 3 : -1; }),
                    Column<Relative>("name", tr("Name"), 200, &Relative::name).AutoWidth()})
{
    using namespace ui;
    using R = Relative;
    QPushButton *const btnAdd = button("btnAdd", tr("&New")), *const btnFind = button("btnFind", tr("&Find"));
    btnDelete = button("btnDelete", tr("&Delete"));
    grpRelative_ = group(tr("Relative"),
        bind("cmbRelativeTypes", tr("Type of relative:"), &R::type),
        bind("edtCodenumber", tr("Relative ID:"), &R::codeNumber, Wide::Choice),
        bind("edtName", tr("Name:"), &R::name, Wide::Name),
        bind("chkCustodian", tr("In custody of"), &R::custodian),
        row(bind("dropBirthDate", tr("Birthdate:"), &R::birthDate), bind("edtBirthPlace", tr("BirthPlace:"), &R::birthPlace, Wide::LongChoice)),
        bind("edtCareOf", tr("Care Of:"), &R::careOf, Wide::Name),
        bind("edtAddress1", tr("Address 1:"), &R::address1, Wide::Name),
        bind("edtAddress2", tr("Address 2:"), &R::address2, Wide::Name),
        row(bind("edtZipCode", tr("Zipcode:"), &R::zipCode, Wide::Code), bind("edtCity", tr("City:"), &R::city, Wide::LongChoice)),
        row(bind("edtState", tr("State/Province:"), &R::state, Wide::LongChoice), bind("edtCountry", tr("Country:"), &R::country, Wide::LongChoice)),
        row(bind("edtPhoneNumber", tr("Phone:"), &R::phoneNumber, Wide::Choice), bind("edtMobilePhone", tr("Mobile phone:"), &R::mobilePhone, Wide::Choice)),
        row(bind("edtWorkPhone", tr("Work phone:"), &R::workPhone, Wide::Choice), bind("edtEmail", tr("eMail:"), &R::email, Wide::LongChoice)),
        row(bind("edtProfession", tr("Profession:"), &R::profession, Wide::Choice), bind("cmbLanguage", tr("Language:"), &R::language)),
        row(bind("chkDeceased", tr("Deceased"), &R::deceased), bind("edtDeceasedDate", tr("Date:"), &R::deceasedDate)));
    list->setFixedHeight(124);
    setLayout(areas(page(list, row(btnAdd, btnDelete, btnFind), grpRelative_)));

    on(btnAdd, &QPushButton::clicked, this, [this] {
        Activate();
        AddRow({});
        bind.FieldOf(&Relative::type)->setFocus();
    });
    on(btnDelete, &QPushButton::clicked, this, [this] { DeleteRow(); });
    on(btnFind, &QPushButton::clicked, this, &TAttrib_Relatives::Find);
    auto *const type = bind.FieldOf<QComboBox>(&Relative::type);
    type->setToolTip(tr("Press [Delete] to clear"));
    auto *const clear = new QShortcut(Qt::Key_Delete, type);
    clear->setContext(Qt::WidgetShortcut);
    on(clear, &QShortcut::activated, type, [type] { type->setCurrentIndex(0); });
    auto *const codeNumber = bind.FieldOf<QLineEdit>(&Relative::codeNumber);
    on(codeNumber, &QLineEdit::editingFinished, this, [this, codeNumber] {
        QString cleaned;
        const bool known = codeNumber->text().isEmpty() || IsCodeNumber(codeNumber->text(), cleaned);
        if (known && codeNumber->text() != cleaned)
            codeNumber->setText(cleaned);
        codeNumber->setProperty("fault", !known);
        codeNumber->update();
    });
    auto *const birthDate = bind.FieldOf<TZVDropDownMonthCalendar>(&Relative::birthDate);
    const auto mayBe = [](DateTime date) {
        static bool isTold = false;     // the message takes the focus, and then the field asks once more
        if (date > Today() && !std::exchange(isTold, true)) {
            const auto closed = qScopeGuard([] { isTold = false; });
            MessageDlgDefault(tr("Cant add a future date as birthdate."), mtInformation, mbOK);
        }
        return date <= Today();
    };
    birthDate->OnValidate = [this, mayBe](DateTime &date, QString &text) {
        date = BirthDateOf(date, text);
        if (mayBe(date))
            return void(birthDate_ = date);
        date = birthDate_;
        text = DateToDisplayString(false, date);
    };
    on(birthDate, &TZVDropDownMonthCalendar::PopUpClose, this, [this, mayBe, birthDate](bool chosen) {
        if (chosen && !mayBe(birthDate->GetDate()))
            birthDate->SetDate(birthDate_);
    });
    LookUpPlaces();
}

void TAttrib_Relatives::Load()
{
    types_ = LoadRelativeTypes();
    languages_ = LoadLanguages();
    ShowStored(LoadRelatives(GetPatientID()));
    storedNumbers_.clear();
    for (rows.First(); !rows.Eof(); rows.Next())
        storedNumbers_ << rows.Text("CodeNumber");
    bind.ApplySizes(rows);
    ShowRows();
}

void TAttrib_Relatives::Write(IEditPatient::Changes &changes)
{
    changes.relatives = {rows, seen};
}

void TAttrib_Relatives::Announce()
{
    Module().PostPatientUpdate(puRelatives);
}

void TAttrib_Relatives::RowShown()
{
    grpRelative_->setEnabled(HasRow());
    btnDelete->setEnabled(HasRow());
    bind.FieldOf(&Relative::deceasedDate)->setEnabled(record.deceased);
}

void TAttrib_Relatives::FillChoices()
{
    birthDate_ = record.birthDate;
    FillTerms(bind.FieldOf<QComboBox>(&Relative::type), types_, record.type);
    FillTerms(bind.FieldOf<QComboBox>(&Relative::language), languages_, record.language);
}

// A birth date in the future is refused when the field is left; until then the former one stands.
void TAttrib_Relatives::RowRead(const Relative &before)
{
    record.birthDate = BirthDateOf(record.birthDate, bind.FieldOf<QLineEdit>(&Relative::birthDate)->text());
    if (record.birthDate > Today())
        record.birthDate = before.birthDate;
    if (QString cleaned; record.codeNumber != before.codeNumber && IsCodeNumber(record.codeNumber, cleaned))
        record.codeNumber = cleaned;
    if (!record.deceased)
        record.deceasedDate = EmptyDate;
}

// Of somebody who is born.
bool TAttrib_Relatives::IsCodeNumber(const QString &text, QString &codeNumber)
{
    for (TPatCodeNumber::Kind &kind : Module().CodeNumbers.Kinds()) {
        QString cleaned;
        DateTime birthDate;
        if (!kind.Rule.Match(text, cleaned))
            continue;
        kind.Rule.GetBirthDate(cleaned, birthDate);
        if (birthDate <= Now())
            return codeNumber = cleaned, true;
    }
    return false;
}

bool TAttrib_Relatives::Validate()
{
    if (!IsModified())
        return true;
    // Who saves without leaving the field has not been told yet.
    if (auto *const birthDate = bind.FieldOf<TZVDropDownMonthCalendar>(&Relative::birthDate); BirthDateOf(birthDate->GetDate(), birthDate->text()) > Today())
        return ui::Refuse(birthDate, tr("Cant add a future date as birthdate."), mtInformation);
    const std::vector<Relative> relatives = FromRows<Relative>(rows);
    const auto refuse = [this](int place, QString Relative::*member, const QString &why) {
        MessageDlgHelp(why, mtInformation, mbOK, {}, mbOK);
        list->SetSelectedRow(place);
        ui::Refuse(bind.FieldOf(member));
        return false;
    };
    for (int place = 0; place < int(relatives.size()); ++place) {
        if (relatives[place].name.trimmed().isEmpty())
            return refuse(place, &Relative::name, tr("Relative name missing"));
        QString cleaned;
        if (const QString &number = relatives[place].codeNumber; !number.isEmpty() && !storedNumbers_.contains(number) && !IsCodeNumber(number, cleaned))
            return refuse(place, &Relative::codeNumber, tr("Invalid relative ID"));
    }
    return true;
}

// A relative who is a patient himself.
void TAttrib_Relatives::Find()
{
    const PatientID found = ChoosePatient();
    if (!found)
        return;
    Activate();
    const Recordset patient = LoadPatientRecord(found);
    Recordset addresses = LoadPatientAddresses(found);
    const std::vector<Relative> known = FromRows<Relative>(rows);
    const bool blank = !known.empty() && (known.back().name + known.back().address1 + known.back().address2 + known.back().zipCode
                                          + known.back().city + known.back().phoneNumber
                                          + known.back().mobilePhone + known.back().codeNumber).isEmpty();
    if (!Changed())
        return;
    if (!blank)
        AddRow({});
    rows.MoveTo(rows.RecordCount());
    rows.Edit();
    CopyFieldValues(rows, patient, {"Name", "DeceasedDate", "Deceased", "BirthDate", "PhoneNumber", "MobilePhone", "Email", "WorkPhone",
                                    "BirthPlace", "LanguageID"});
    if (patient.Text("CodeNumberType") == "C")
        CopyFieldValues(rows, patient, {"CodeNumber"});
    if (addresses.Locate("Active", true))       // never the former home of somebody who hides
        CopyFieldValues(rows, addresses, {"CareOf", "Address1", "Address2", "ZipCode", "City", "Country", "State"});
    rows.Post();
    ShowRows(-1);
}

void TAttrib_Relatives::TakePatientData(const PatientAttributes::TXMLPatient &patient)
{
    for (const PatientAttributes::TXMLRelative relative : patient.Relative())
        if (relative.HasChild("Name") && !relative.Name().isEmpty())
            TakeRelative(relative);
    ShowRows();
}

void TAttrib_Relatives::TakeRelative(const PatientAttributes::TXMLRelative &relative)
{
    const QString codeNumber = relative.HasChild("CodeNumber") ? relative.CodeNumber() : QString();
    const bool isKnown = relative.HasChild("InternalRelativeID") ? rows.Locate("RelativeID", relative.Child("InternalRelativeID").NodeText().toInt())
                                                                 : !codeNumber.isEmpty() && rows.Locate("CodeNumber", codeNumber);
    const Relative before = isKnown ? FromRow<Relative>(rows) : Relative();
    Relative taken = before;
    const auto text = [](const TXMLNode &node, const char *name, QString &value) {
        if (node.HasChild(name))
            value = node.Child(name).NodeText();
    };
    const auto date = [&](const char *name, DateTime &value) {
        if (QString xml; text(relative, name, xml), !DayFromXML(xml).IsEmpty())
            value = DayFromXML(xml);
    };
    const std::pair<const char *, QString *> texts[] = {{"CodeNumber", &taken.codeNumber}, {"Name", &taken.name}, {"PhoneNumber", &taken.phoneNumber},
        {"MobilePhone", &taken.mobilePhone}, {"Email", &taken.email}, {"WorkPhone", &taken.workPhone}, {"Profession", &taken.profession},
        {"BirthPlace", &taken.birthPlace}};
    for (const auto &[name, value] : texts)
        text(relative, name, *value);
    if (relative.HasChild("Address")) {
        const std::pair<const char *, QString *> places[] = {{"CareOf", &taken.careOf}, {"Address1", &taken.address1}, {"Address2", &taken.address2},
            {"ZipCode", &taken.zipCode}, {"City", &taken.city}, {"Country", &taken.country}, {"State", &taken.state}};
        for (const auto &[name, value] : places)
            text(relative.Address(), name, *value);
    }
    for (const auto &[name, terms, value] : {std::tuple("RelativeType", types_, &taken.type), {"Language", languages_, &taken.language}}) {
        Recordset known = terms;
        if (QString termName; text(relative, name, termName), !termName.isEmpty() && known.Locate("TermName", termName))
            *value = known.Get<TermID>("TermID");
    }
    date("BirthDate", taken.birthDate);
    date("DeceasedDate", taken.deceasedDate);
    if (QString yes; text(relative, "Deceased", yes), !yes.isEmpty())
        taken.deceased = XMLValue<bool>(yes);
    if (HasSameFields(taken, before) || !Changed())
        return;
    if (!isKnown) {
        rows.Append();
        rows.Set("PatientID", GetPatientID());
    }
    ToRow(taken, rows);
    rows.Post();
}

#include "moc_relatives_page.cpp"
