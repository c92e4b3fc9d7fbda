#include "modules/patients/doubles_page.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"
#include "core/session/likeness.h"
#include "frames/casebookcommands.h"
#include "frames/patientcards.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/personal_page.h"

static QString NumberOf(const TZVPerson &person)
{
    return person.codeNumberType == "C" ? person.GetCodeNumberText() : QString();
}

TAttrib_DoubleRegistred::TAttrib_DoubleRegistred(QWidget *parent)
    : TZVEditPropertyFrame(parent, tr("Double registred"), 104011), lvDoubles(new TZVTreeList), lblCodeNumber(new QLabel),
      lblBirthDate(new QLabel), lblName(new QLabel),
      btnSelect(ui::button("btnSelect", tr("Se&lect..."))), btnDelete(ui::button("btnDelete", tr("Delete"))), btnOpen(ui::button("btnOpen", tr("&Open")))
{
    using namespace ui;
    lvDoubles->setObjectName("lvDoubles");
    lvDoubles->AddColumn(tr("Patient ID"), 160);
    lvDoubles->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    lblName->setObjectName("lblName");
    setLayout(areas(page(
        group(tr("Double registered"), line(tr("Patient ID:"), lblCodeNumber), line(tr("Birthdate:"), lblBirthDate),
              line(tr("Name:"), lblName), row(btnSelect, btnDelete)),
        group(tr("Double registered with"), lvDoubles, row(btnOpen)))));
    on(btnSelect, &QPushButton::clicked, this, &TAttrib_DoubleRegistred::Select);
    on(btnDelete, &QPushButton::clicked, this, [this] {
        Changed();
        master_ = {};
        ShowMaster();
    });
    on(btnOpen, &QPushButton::clicked, this, &TAttrib_DoubleRegistred::Open);
    on(lvDoubles->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this](TZVTreeListRow *chosen) { btnOpen->setEnabled(chosen); });
}

void TAttrib_DoubleRegistred::Load()
{
    master_ = TZVPerson::FromRow(GetDoubleRegistration(GetPatientID()));
    storedMaster_ = master_.patientID;
    Recordset doubles = GetDoubleRegisteredList(GetPatientID());
    lvDoubles->Clear();
    for (doubles.First(); !doubles.Eof(); doubles.Next()) {
        const TZVPerson person = TZVPerson::FromRow(doubles);
        TZVTreeListRow *const row = lvDoubles->AddRow(0, false, NumberOf(person));
        row->GetCell(1)->SetText(person.name);
        row->SetData(person.patientID.value);
    }
    btnOpen->setEnabled(lvDoubles->GetFocusedRow());
    btnSelect->setEnabled(doubles.IsEmpty());
    ShowMaster();
}

void TAttrib_DoubleRegistred::ShowMaster()
{
    lblCodeNumber->setText(NumberOf(master_));
    lblBirthDate->setText(master_.GetBirthDateText());
    lblName->setText(master_.name);
    btnDelete->setEnabled(bool(master_));
}

void TAttrib_DoubleRegistred::Select()
{
    const PatientID chosen = ChoosePatient();
    if (!chosen)
        return;
    if (chosen == GetPatientID()) {
        MessageDlgDefault(tr("Can´t be doubleregisterd with it self"), mtError, mbOK);
        return;
    }
    if (const Recordset master = GetDoubleRegistration(chosen); !master.IsEmpty()) {
        MessageDlgDefault(tr("Selected patient already dublegegisterd with ") + master.Text("Name"), mtInformation, mbOK);
        return;
    }
    Changed();
    master_ = FrameData()->LoadPerson(chosen);
    ShowMaster();
}

void TAttrib_DoubleRegistred::Open()
{
    FrameData()->ExecuteCommand(OpenCaseBookCommand(PatientID(lvDoubles->GetFocusedRow()->GetData()), FrameData()->GetActiveCaseBookID()));
}

bool TAttrib_DoubleRegistred::Validate()
{
    return !master_ || master_.patientID == storedMaster_
        || IsTakenFor(patient->GetPerson(), master_.patientID, tr("This casebook is of %1.\nThe other one is of %2.\nIs this the same person?"));
}

void TAttrib_DoubleRegistred::Write(IEditPatient::Changes &changes)
{
    if (master_.patientID != storedMaster_)
        changes.master = master_.patientID;
}

void TAttrib_DoubleRegistred::Announce()
{
    if (master_.patientID != storedMaster_)
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});     // the other casebook may be open
}

#include "moc_doubles_page.cpp"
