#include "modules/patients/contact/contact_data.h"
#include "controls/intoview.h"
#include "controls/richtext/richpreview.h"
#include "core/base/momenttext.h"
#include "core/facade/answerlost.h"
#include "core/facade/contact.h"
#include "core/session/userrights.h"
#include "formats/messages/modulemessage.h"
#include "framework/container.h"
#include "framework/modulesettings.h"
#include "modules/patients/contact/contact_edit.h"
#include "modules/patients/contact/contact_overview.h"

TZVContactSettings TZVContactSettings::Load()
{
    return ModuleSettings(miContact).Read<TZVContactSettings>();
}

void TZVContactSettings::SetDefaultContact(TermID id)
{
    auto settings = Load();
    settings.defaultContact = id;
    ModuleSettings(miContact).Write(settings);
}

TZVKontaktData::TZVKontaktData(QObject *container)
    : RecordModule(container, module, {.name = "Contact", .classID = "{EC51CFA8-A810-4622-B451-3F9AFE60BA02}", .icon = "contact",
                                       .overviewAction = "act07ViewContakt",
                                       .caption = tr("Contact"), .newHint = tr("New contact"), .overview = tr("Contacts"),
                                       .overviewHint = tr("Contacts overview"),
                                       .overviewFrame = Make<TfrmKontaktOverView>, .editFrame = Make<TfrmKontaktEdit>, .viewFrame = Make<TfrmKontaktView>,
                                       .miniFrame = Make<TfrmKontaktMini>, .settingsFrame = Make<TZVKontaktSettingsFrame>})
{
}

Recordset TZVKontaktData::GetContactTypes() const
{
    return Ask(&IContact::GetContactTypes, GetParty()->GetCaseBookID());
}

void TZVKontaktData::Preview(const Contact &contact, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Name:"), contact.name);
    preview.AddTextRow(tr("Comment:"), contact.comment);
}

void TZVKontaktData::Entry(const Contact &contact, IDataRow &entry)
{
    entry.AddText(tr("Contact"), false, contact.name);
    if (!contact.comment.isEmpty())
        entry.AddText({}, true, contact.comment);
}

void TZVKontaktData::PostContactMessage(TZVApplicationEvents &from, const Recordset &contact)
{
    const auto message = GetParty()->WriteModuleMessageHeader();
    const TZVPerson owner = FrameData()->GetUser(contact.Get<UserDataID>("OwnedBy"));
    message.Header().SetDataDate(MomentText(contact.Date("DataDate")));
    message.Header().OwnedBy().SetID(owner.userID.value);
    message.Header().OwnedBy().SetName(owner.name);
    message.Header().OwnedBy().SetTitle(owner.title);
    message.Header().SetSigned(!contact.IsNull("SignedBy"));
    const auto entry = message.Module().Contact().Add();
    entry.SetName(contact.Text("Name"));
    if (const QString comment = contact.Text("Comment"); !comment.isEmpty())
        entry.SetComment(comment);
    from.PostNewWithData(message.OwnerDocument().XML());
}

// The reminder

void TZVKontaktData::Activate()
{
    RecordModule::Activate();
    SetMessageFlags(hfOthersNew | hfCaseBookModules | hfWhileInactive);
    // Queued, as what was saved by the page that has just closed is told by then.
    on(&CaseBook(), &TZVFramesetContainer::PagesChanged, this, [this] {
        try {
            UpdateReminder();
        } catch (const Error &) {       // saving asks again, and tells of it without taking the next words
        }
    }, Qt::QueuedConnection);
}

TZVFramesetContainer &TZVKontaktData::CaseBook() const
{
    return dynamic_cast<TZVFramesetContainer &>(*GetParty()->GetContainer());
}

// It stands there from the beginning of a new record on, and not only when that is stored: who saves it by closing the casebook writes on for the next patient. Nor
// does the page move under the mouse while he fills it in.
void TZVKontaktData::UpdateReminder()
{
    const auto isNew = [this](const TZVFrame *page) {
        return page->viewState == vsNew && page->GetModuleID() != GetModuleID() && IsCaseBookModule(page->GetModuleID());
    };
    TZVUserRights *const rights = TZVUserRights::Instance();
    if (!stored_ && std::ranges::none_of(CaseBook().GetFrames(), isNew))
        HideReminder();
    else if (!isSettled_ && !reminder_ && rights && rights->IsModuleAllowedForCaseBookType(GetParty()->GetCaseBookID(), GetModuleID())
             && IsReminderWanted() && !(isSettled_ = HasServerContact()))
        ShowReminder();
}

void TZVKontaktData::DataRowNew(TModuleID sender)
{
    RecordModule::DataRowNew(sender);
    if (sender == GetModuleID())
        return ContactEntered();
    if (reminder_)
        reminder_->SaveWithRecord();
    stored_ = Head();
    UpdateReminder();
}

void TZVKontaktData::DataRowUpdated(TModuleID sender, DataRowID id)
{
    RecordModule::DataRowUpdated(sender, id);
    ContactEntered();                   // perhaps by a colleague
}

void TZVKontaktData::DataRowDeleted(TModuleID sender, DataRowID id)
{
    RecordModule::DataRowDeleted(sender, id);
    isSettled_ = false;
    UpdateReminder();
}

void TZVKontaktData::ContactEntered()
{
    if (reminder_ && reminder_->GetComment().isEmpty() && HasServerContact())           // a type that was chosen there would be a second contact
        RemoveReminder();
}

// What is being written goes along to the other day or person, and so does the contact that was chosen for it: in some casebooks only saving the note asks for its day.
// When a record is stored for the former day, the contact belongs to that.
void TZVKontaktData::BeginAnew()
{
    if (reminder_ && (stored_ || reminder_->record))
        reminder_->SaveWithRecord();
    stored_.reset();
    isSettled_ = false;
    HideReminder();
    UpdateReminder();
}

bool TZVKontaktData::IsReminderWanted() const
{
    return TZVContactSettings::Load().checkContactNewData || Ask(&IContact::GetCheckContact, GetParty()->GetCaseBookID());
}

bool TZVKontaktData::HasServerContact() const
{
    const TZVParty &party = *GetParty();
    const auto record = reminder_ ? reminder_->record : std::nullopt;
    return Ask(&IContact::GetContactCount, record ? record->dataDate : party.GetDate(), record ? record->ownedBy : party.workFor.userDataID,
               party.GetPatient().patientID, party.GetCaseBookID(), party.GetUseTime()).Int("ContactCount") > 0;
}

void TZVKontaktData::ShowReminder()
{
    TZVFramesetContainer &caseBook = CaseBook();
    reminder_ = new TZVContactNew(&caseBook, GetContactTypes());
    reminder_->SetModuleID(GetModuleID());
    reminder_->SetDataModule(this);
    reminder_->SetParty(GetParty());
    reminder_->store = [this](bool isSigned) { SaveContact(isSigned); };
    reminder_->owner.close = [this] {
        isSettled_ = true;
        RemoveReminder();
    };
    static_cast<QBoxLayout *>(caseBook.layout())->addWidget(reminder_, 1);
    reminder_->show();
    // It takes room from the page, where the line that is being written stays in sight.
    caseBook.layout()->activate();
    QWidget *const field = QApplication::focusWidget();
    if (!caseBook.isAncestorOf(field))
        return;
    ScrollTo(field);
    if (auto *const text = qobject_cast<QTextEdit *>(field))
        text->ensureCursorVisible();
}

void TZVKontaktData::HideReminder()
{
    if (reminder_ && !reminder_->HasUnsavedChanges())           // what is chosen or written there goes only when the user says so
        RemoveReminder();
}

void TZVKontaktData::RemoveReminder()
{
    if (QWidget *const field = reminder_->window()->focusWidget(); reminder_->isAncestorOf(field)) {        // behind a question, too
        field->clearFocus();
        CaseBook().TakeFocus();
    }
    reminder_->hide();
    reminder_->deleteLater();           // this may run in the click on its button
    reminder_ = nullptr;
}

DataRow TZVKontaktData::Head() const
{
    const TZVParty &party = *GetParty();
    return {.ownedBy = party.workFor.userDataID, .dataDate = party.GetDate(), .useTime = party.GetUseTime(), .isPrivate = party.isPrivate};
}

void TZVKontaktData::SaveContact(bool isSigned)
{
    std::optional<DataRow> &record = reminder_->record;
    const bool isRepeated = record.has_value();
    if (!isRepeated)
        record = stored_;
    RecordRows row = NewRow();
    WriteHead(row);
    const DataRow head = record.value_or(Head());       // of a day that was left meanwhile
    row.Set("OwnedBy", head.ownedBy);
    row.Set("DataDate", head.dataDate);
    row.Set("UseTime", head.useTime);
    if (head.isPrivate)                 // or the casebook now is: in doubt other units do not see it
        row.Set("Private", true);
    row.Set("TermID", reminder_->GetTermID());
    row.Set("Name", reminder_->GetName());
    row.Set("Comment", reminder_->GetComment());
    if (isSigned)
        row.Set("SignedBy", row.Get<UserDataID>("OwnedBy"));
    row.Post();
    // Perhaps only the answer was lost. At the first attempt one that is the same is of another call.
    RecordRows all;
    const bool isStored = isRepeated && (all = GetRows()).Locate("JournalTypeID;OwnedBy;DataDate;TermID;Comment",
        {row.Value("JournalTypeID"), row.Value("OwnedBy"), row.Value("DataDate"), row.Value("TermID"), row.Value("Comment")});
    try {
        if (!isStored)
            SaveRows(row);
        else if (isSigned && all.IsNull("SignedBy"))
            SignRow(all.Get<DataRowID>("DataRowID"), all.Int("Version"));
    } catch (const AnswerLost &) {
        record = head;
        throw;
    }
    PostContactMessage(Events(), row);
    RemoveReminder();                   // whether today has a contact now, the server knows
}

#include "moc_contact_data.cpp"
