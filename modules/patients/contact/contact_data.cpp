#include "modules/patients/contact/contact_data.h"
#include "controls/richtext/richpreview.h"
#include "controls/secondclick.h"
#include "core/facade/contact.h"
#include "core/session/userrights.h"
#include "formats/messages/modulemessage.h"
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
    Forget();
    otherRecordSeen_ = false;
}

void TZVKontaktData::Forget()
{
    known_ = serverAsked_ = declined_ = false;
}

void TZVKontaktData::DataRowDeleted(TModuleID sender, DataRowID id)
{
    RecordModule::DataRowDeleted(sender, id);
    Forget();
}

void TZVKontaktData::DataRowNew(TModuleID sender)
{
    RecordModule::DataRowNew(sender);
    TZVUserRights *const rights = TZVUserRights::Instance();
    if (!rights || !rights->IsModuleAllowedForCaseBookType(GetParty()->GetCaseBookID(), GetModuleID()))
        return;
    (sender == GetModuleID() ? known_ : otherRecordSeen_) = true;
    Remind();
}

// Whoever chooses a printer for the record, or answers a question about it, finishes that first.
void TZVKontaktData::Remind(bool isClosing)
{
    if (!otherRecordSeen_ || known_ || declined_)
        return;
    if (const QWidget *const dialog = QApplication::activeModalWidget()) {
        on(dialog, &QObject::destroyed, this, [this] { Remind(); }, Qt::QueuedConnection);
        return;
    }
    if (!IsReminderWanted())
        return;
    if (!std::exchange(serverAsked_, true))
        known_ = HasServerContact();
    if (!known_)
        ShowReminder(isClosing);
}

bool TZVKontaktData::IsReminderWanted() const
{
    return TZVContactSettings::Load().checkContactNewData || Ask(&IContact::GetCheckContact, GetParty()->GetCaseBookID());
}

bool TZVKontaktData::HasServerContact() const
{
    const TZVParty &party = *GetParty();
    return Ask(&IContact::GetContactCount, party.GetDate(), party.workFor.userID, party.GetPatient().patientID, party.GetCaseBookID(), party.GetUseTime())
               .Int("ContactCount") > 0;
}

// What is typed on belongs to the next record. The reminder gives way to it, and comes again after that, or at the latest when the casebook is closed.
void TZVKontaktData::ShowReminder(bool isClosing)
{
    const QPointer alive(this);
    const SecondClickGuard::Unasked unasked;
    TZVContactNew dialog(QApplication::activeWindow(), GetContactTypes());
    // A record can come while another patient's casebook is in front.
    dialog.setWindowTitle(dialog.windowTitle() + "   " + GetParty()->GetPatient().name);
    dialog.store = [this](const TZVContactNew &chosen, bool isSigned) { SaveContact(chosen.GetTermID(), chosen.GetName(), chosen.GetComment(), isSigned); };
    if (!isClosing)
        SecondClickGuard::GivesWay(dialog);
    const TModalResult answer = dialog.ShowModal();
    if (alive)
        declined_ = answer == mrCancel;
}

bool TZVKontaktData::CanCloseContainer()
{
    guarded(this, [this] { Remind(true); });        // without the server the client can be closed, too
    return RecordModule::CanCloseContainer();
}

void TZVKontaktData::SaveContact(TermID type, const QString &name, const QString &comment, bool isSigned)
{
    RecordRows row = NewRow();
    WriteHead(row);
    row.Set("TermID", type);
    row.Set("Name", name);
    row.Set("Comment", comment);
    if (isSigned)
        row.Set("SignedBy", GetParty()->workFor.userDataID);
    row.Post();
    SaveRows(row);
    known_ = true;
    PostContactMessage(Events(), row);
}

#include "moc_contact_data.cpp"
