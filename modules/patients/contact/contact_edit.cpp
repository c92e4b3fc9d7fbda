#include "modules/patients/contact/contact_edit.h"
#include "core/base/msgdialogs.h"
#include "frames/contactlist.h"

TfrmKontaktEdit::TfrmKontaktEdit(QWidget *parent) : RecordEdit(parent, tr("New contact"), tr("Edit contact")), types_(new TZvFrameContacts)
{
    using namespace ui;
    helpContext = 6002;
    SetForm(page(types_, bind("memComment", tr("C&omment:"), &Contact::comment)));
    on(types_->cxTLContacts->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmKontaktEdit::TypeChosen);
    // Who gives up a new contact with the tick set does not want a standard any more.
    QAction *const cancel = Tool("btnAvbryt");
    disconnect(cancel, &QAction::triggered, this, nullptr);
    on(cancel, &QAction::triggered, this, [this] {
        if (IsNew() && types_->cbxRemember->isChecked())
            TZVContactSettings::SetDefaultContact({});
        CloseFrame();
    });
}

void TfrmKontaktEdit::FillChoices()
{
    types_->SetDataSet(Module().GetContactTypes());
}

void TfrmKontaktEdit::InitFrame()
{
    RecordEdit::InitFrame();
    types_->setFocus();
    if (IsNew())
        types_->SelectTerm(TZVContactSettings::Load().defaultContact);
}

void TfrmKontaktEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    types_->FillList(record.termID, FrameData()->GetTerm(record.termID).termName);
    types_->SelectTerm(record.termID);
}

void TfrmKontaktEdit::TypeChosen()
{
    if (!IsIdle() || rows.IsEmpty() || record.termID == types_->GetSelectedTermID())
        return;
    record.termID = types_->GetSelectedTermID();
    record.name = types_->GetSelectedName();
    Store();
}

void TfrmKontaktEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    const bool isLatest = IsNew() || frmNotatInfo1->IsLatestVersion();
    types_->setEnabled(isLatest);
    bind.FieldOf(&Contact::comment)->setEnabled(isLatest);
}

bool TfrmKontaktEdit::MayBeSaved()
{
    if (record.termID)
        return true;
    MessageDlgDefault(tr("No contact type is selected"), mtError, mbOK);
    types_->setFocus();
    return false;
}

void TfrmKontaktEdit::Stored(DataRowID)
{
    if (types_->cbxRemember->isChecked())
        TZVContactSettings::SetDefaultContact(record.termID);
}

void TfrmKontaktEdit::Announce(DataRowID)
{
    Module().PostContactMessage(Events(), rows);
}

TZVContactNew::TZVContactNew(QWidget *owner, const Recordset &types)
    : TZVStoredPosForm(owner, "frmContactNew"), types_(new TZvFrameContacts), memComment(ui::MakeField<QPlainTextEdit>("memComment"))
{
    using namespace ui;
    setWindowTitle(tr("Contact, reminder"));
    helpContext = HelpContext(6006);
    QPushButton *const btnSave = button("btnSave", tr("Save")), *const btnSign = button("btnSign", tr("Si&gn"));
    setLayout(column(types_, line(tr("Comment:"), memComment), ButtonRow({.okName = nullptr, .first = {btnSave, btnSign}})));
    btnSave->setDefault(true);
    const auto update = [=, this] {
        btnSave->setEnabled(bool(GetTermID()));
        btnSign->setEnabled(bool(GetTermID()));
    };
    const TZVCustomcxTreeList *const list = types_->cxTLContacts->SubTreeList;
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, update);
    on(list, &TZVCustomcxTreeList::RowDblClick, btnSave, &QPushButton::click);
    on(btnSave, &QPushButton::clicked, this, [this] { Confirm(false); });
    on(btnSign, &QPushButton::clicked, this, [this] { Confirm(true); });
    types_->SetDataSet(types);
    types_->FillList();
    types_->SelectTerm(TZVContactSettings::Load().defaultContact);
    update();
    types_->setFocus();
    if (!PositionRestored())
        resize(480, 460);
}

TermID TZVContactNew::GetTermID() const { return types_->GetSelectedTermID(); }
QString TZVContactNew::GetName() const { return types_->GetSelectedName(); }
QString TZVContactNew::GetComment() const { return ui::FieldText(memComment); }

void TZVContactNew::Confirm(bool isSigned)
{
    store(*this, isSigned);
    if (types_->cbxRemember->isChecked())
        TZVContactSettings::SetDefaultContact(GetTermID());
    accept();
}

#include "moc_contact_edit.cpp"
