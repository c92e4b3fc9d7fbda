#include "modules/patients/patientlist.h"
#include "controls/fields/choicebox.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/codenumber.h"
#include "modules/patients/patientfacade.h"
#include "shell/patients/patientpreview.h"

namespace {
TZVTreeList *MakeList(const char *name)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    list->SetImages(&ImageModule2().PatientList16);
    list->AddColumn(TZVPatientList::tr("Patient ID"), 180);
    list->AddColumn(TZVPatientList::tr("Name"), 200).SetAutoWidth(true);
    return list;
}

void AddPatient(TZVTreeList &list, int image, const QString &caption, const QString &name, PatientID id = {})
{
    TZVTreeListRow *const row = list.AddRow(0, false, caption);
    row->GetCell(0)->SetImageIndex(image);
    row->GetCell(1)->SetText(name);
    row->SetData(id.value);
}
}

TZVPatientList::TZVPatientList(QWidget *owner, const Offer &offer)
    : TZVStoredPosForm(owner, "ZVPatientList"), ListView1(MakeList("ListView1")), ListView2(MakeList("ListView2")), cmbCaseBook(new ChoiceBox),
      btnOK(ui::button("btnOK", tr("&OK"))), btnRegister(ui::button("btnRegister", tr("R&egister"))),
      btnRegNew(ui::button("btnRegNew", tr("&Register new"))), preview_(new TfrmPreViewRich), slide_(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    using namespace ui;
    setWindowTitle(tr("Patient list"));
    cmbCaseBook->setObjectName("cmbCaseBook");
    QPushButton *const btnCancel = button("btnCancel", tr("&Cancel"));
    auto *const lblList = new QLabel(offer.caption);
    lblList->setWordWrap(true);
    lblList->setBuddy(ListView1);
    lblList->setVisible(!offer.caption.isEmpty());
    QGroupBox *const fromRegister = group(tr("&Patient register"), ListView2, row(btnRegister));
    auto *const lblSearch = new QLabel(offer.searchParameter);
    setLayout(column(row(line(tr("Search parameter") + ':', lblSearch), btnRegNew), fromRegister, lblList, ListView1, slide_,
                     line(tr("Casebook"), cmbCaseBook), buttons(btnOK, btnCancel)));
    fromRegister->setVisible(offer.withRegister);
    cmbCaseBook->setVisible(offer.choosesCaseBook);
    ListView2->setFixedHeight(72);

    FillCaseBooks(offer.caseBookID);
    Recordset patients = offer.patients;
    for (; !patients.Eof(); patients.Next()) {
        const TZVPerson person = TZVPerson::FromRow(patients);
        AddPatient(*ListView1, ListView1->GetRowCount() < offer.former ? 5 : 0, IdentityText(person), person.name, person.patientID);
        if (offer.proposed && person.patientID == offer.proposed)
            ListView1->SetSelectedRow(ListView1->GetRowCount() - 1);
    }
    if (offer.registerPatient)
        AddPatient(*ListView2, 0, offer.registerPatient.Patient().CodeNumber(), offer.registerPatient.Patient().Name());
    btnRegNew->setVisible(!offer.registerPatient);
    btnRegister->setVisible(bool(offer.registerPatient));
    ListView2->setEnabled(bool(offer.registerPatient));

    for (const auto &[list, other] : {std::pair(ListView1, ListView2), {ListView2, ListView1}}) {
        // With the mouse the user chooses a row, with the keyboard the list.
        if (list == ListView2 || offer.choosesFirst)
            on(list->SubTreeList, &TZVCustomcxTreeList::Enter, list, [list = list] {
                if (!list->GetFocusedRow())
                    list->SelectFirstRow();
            });
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this, other = other](TZVTreeListRow *row) {
            if (row)
                other->SubTreeList->selectionModel()->clear();
            UpdateButtons();
        });
    }
    ListView1->SubTreeList->SetSelectRowTimer(true);
    on(ListView1->SubTreeList, &TZVCustomcxTreeList::SelectRow, this, &TZVPatientList::ShowPreView);
    on(slide_, &TZVPreViewSlide::ChangeState, this, &TZVPatientList::ShowPreView);
    on(ListView1->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { btnOK->click(); });
    on(cmbCaseBook, &QComboBox::currentIndexChanged, this, &TZVPatientList::UpdateButtons);
    for (const auto &[button, result] : {std::pair(btnOK, PatientChosen), {btnRegNew, RegisterNew}, {btnRegister, RegisterEntry}, {btnCancel, Cancelled}})
        on(button, &QPushButton::clicked, this, [this, result = result] { done(result); });
    btnOK->setDefault(true);            // or Enter would register anew whoever has just been chosen
    UpdateButtons();
    (offer.proposed ? static_cast<QWidget *>(ListView1->SubTreeList) : btnCancel)->setFocus();
    if (!PositionRestored())
        resize(545, 500);
}

PatientID TZVPatientList::GetPatientID() const
{
    const TZVTreeListRow *const row = ListView1->GetFocusedRow();
    return row ? PatientID(row->GetData()) : PatientID();
}

void TZVPatientList::FillCaseBooks(CaseBookID current)
{
    const auto add = [&](CaseBookID id, const QString &name) {
        cmbCaseBook->addItem(id == current ? Icon("folderopen") : QIcon(), name, id.value);
    };
    add(patientAdministration, tr("[Patient administration]"));
    Recordset types = LoadUnitJournalTypes();
    for (types.First(); !types.Eof(); types.Next())
        add(types.Get<CaseBookID>("JournalTypeID"), types.Text("Name"));
    cmbCaseBook->setCurrentIndex(cmbCaseBook->findData(current.value));
}

void TZVPatientList::UpdateButtons()
{
    btnOK->setEnabled(GetPatientID() && (cmbCaseBook->currentIndex() >= 0 || cmbCaseBook->isHidden()));
    cmbCaseBook->setEnabled(bool(GetPatientID()));
    btnRegister->setEnabled(ListView2->GetFocusedRow());
}

void TZVPatientList::ShowPreView()
{
    if (!GetPatientID() || slide_->PreViewButton->GetMiniMized())
        preview_->ClearPreview();
    else
        FillPatientPreview(*preview_, GetPatientID());
}

#include "moc_patientlist.cpp"
