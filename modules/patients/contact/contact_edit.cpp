#include "modules/patients/contact/contact_edit.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "frames/contactlist.h"

namespace {
bool AskForType(QWidget *field)
{
    MessageDlgDefault(TfrmKontaktEdit::tr("No contact type is selected"), mtError, mbOK);
    field->setFocus();
    return false;
}
}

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
    return record.termID || AskForType(types_);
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

TZVContactNew::TZVContactNew(QWidget *caseBook, const Recordset &types)
    : TZVToolFrame(caseBook), types_(new TZvFrameContacts), type_(new TZVEditDropDown), memComment(ui::MakeField<QPlainTextEdit>("memComment")),
      lblState_(new QLabel)
{
    using namespace ui;
    setWindowFlags(Qt::SubWindow);          // so that its letters with Alt are none of the page
    setObjectName("frmContactNew");
    setWindowTitle(tr("Contact, reminder"));
    viewState = vsNew;
    helpContext = 6006;
    QPushButton *const btnSave = button("btnSave", tr("&Save")), *const btnSign = button("btnSign", tr("Si&gn")),
                *const btnCancel = button("btnCancel", tr("Cancel")), *const btnHelp = button("btnHelp", tr("Help"));
    auto *const heading = new QLabel(windowTitle());
    heading->setFont(TextFont(TextStyle::Bold));
    lblState_->setObjectName("lblState");
    QPalette colours;
    colours.setColor(QPalette::WindowText, Look().warning);
    lblState_->setPalette(colours);
    // The pages need the room: the list drops down, and on a low screen the comment has one line.
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    memComment->setMinimumHeight(28);
    memComment->setMaximumHeight(50);
    TZVfrmPopUp *const list = type_->GetPopUp();
    list->SetContents(types_);
    types_->setMinimumWidth(420);
    setLayout(column(row(heading, lblState_, stretch(), btnSave, btnSign, btnCancel, btnHelp),
                     row(new QLabel(tr("Contact type:")), type_, line(tr("Comment:"), memComment))));
    const QWidgetList order{type_, memComment, btnSave, btnSign, btnCancel, btnHelp};
    for (int i = 1; i < order.size(); ++i)
        setTabOrder(order[i - 1], order[i]);
    const auto showSelected = [=, this] {
        termID_ = types_->GetSelectedTermID();
        type_->setText(types_->GetSelectedName());
        btnSave->setEnabled(bool(termID_));
        btnSign->setEnabled(bool(termID_));
    };
    const auto choose = [=, this] {
        if (!types_->GetSelectedTermID())
            return;
        isTaken_ = true;
        showSelected();
        list->ClosePopUp(mrOk);
        memComment->setFocus();         // the words that follow are meant for it, and their first space would press a button
    };
    TZVCustomcxTreeList *const rows = types_->cxTLContacts->SubTreeList;
    on(rows, &TZVCustomcxTreeList::Click, this, choose);
    on(rows, &TZVCustomcxTreeList::KeyDown, this, [=](QKeyEvent *event) {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            choose();
    });
    rows->installEventFilter(this);
    on(types_->cbxRemember, &QCheckBox::clicked, rows, [rows] { rows->setFocus(); });       // where Enter takes the type
    on(type_, &TZVEditDropDown::PopUp, this, [this] { types_->SelectTerm(termID_); });          // the list was left at another one
    on(btnSave, &QPushButton::clicked, this, [this] { Confirm(false); });
    on(btnSign, &QPushButton::clicked, this, [this] { Confirm(true); });
    on(btnCancel, &QPushButton::clicked, this, [this] { GiveUp(); });
    on(btnHelp, &QPushButton::clicked, this, [this] { ShowHelpTopic(HelpContext(helpContext)); });
    types_->SetDataSet(types);
    types_->FillList();
    types_->SelectTerm(TZVContactSettings::Load().defaultContact);
    showSelected();
}

QString TZVContactNew::GetName() const { return type_->text(); }
QString TZVContactNew::GetComment() const { return ui::FieldText(memComment); }

// For the question at closing
bool TZVContactNew::Save()
{
    if (!termID_)
        return AskForType(type_);
    Confirm(false);
    return true;
}

// Tab takes the type as Enter does, and leads to the comment: the blanks of what is written there would set the tick below the list.
bool TZVContactNew::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Tab)
        return TZVToolFrame::eventFilter(watched, event);
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(watched, &enter);
    type_->GetPopUp()->ClosePopUp();            // no type was selected
    memComment->setFocus();
    return true;
}

void TZVContactNew::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::HelpContents))
        ShowHelpTopic(HelpContext(helpContext));
    else
        TZVToolFrame::keyPressEvent(event);
}

void TZVContactNew::Confirm(bool isSigned)
{
    isTaken_ = true;                    // also when it cannot be stored now
    TZVToolFrame::Save();
    Store(isSigned);
}

void TZVContactNew::SaveWithRecord()
{
    if (!termID_ || !HasUnsavedChanges())
        return;
    try {
        Store(false);
    } catch (const Error &) {
        // "Save", and the question at closing, tell why
        lblState_->setText(tr("The contact of %1 is not saved yet").arg(DateToDisplayString(false, record ? record->dataDate : GetParty()->GetDate())));
    }
}

void TZVContactNew::Store(bool isSigned)
{
    store(isSigned);
    if (types_->cbxRemember->isChecked())
        TZVContactSettings::SetDefaultContact(termID_);
}

// The usual question could be taken for one about the note above.
void TZVContactNew::GiveUp()
{
    if (!HasUnsavedChanges() || MessageDlgHelp(tr("Do you want to close without saving the contact?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
        owner.close();
}

#include "moc_contact_edit.cpp"
