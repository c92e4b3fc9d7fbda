#include "framework/messagehub.h"
#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/session/registrations.h"

namespace {
QList<TZVApplicationEvents *> &Hubs()
{
    static QList<TZVApplicationEvents *> hubs;
    return hubs;
}

bool HasPayload(int number)
{
    return number == amText || number == amObject || number == amDataRowNewWithData;
}

// Concerns everybody, whatever patient is open.
bool IsForEveryParty(int number)
{
    switch (number) {
    case amPrivateUpdateAllParties: case amCaseBookOpened: case amLinksChanged: case amFormatTexts: case amColoursChanged:
    case amCurrentPartyChanged: case amNotifyCode: case amDataRowsChanged: case amCaseBookClosed:
        return true;
    }
    return false;
}

bool IsSame(const AppMessage &a, const AppMessage &b)
{
    return a.number == b.number && a.sender == b.sender && a.value == b.value;
}

// Messages about new and changed rows are delivered first, since others that wait may be about these rows.
bool ComesFirst(const AppMessage &m)
{
    return m.number == amDataRowNew || m.number == amDataRowNewWithData || m.number == amDataRowUpdated || m.number == amDataRowSigned;
}
}

ModuleListener::ModuleListener() : events_(new TZVApplicationEvents(this)) {}
ModuleListener::~ModuleListener() = default;

void ModuleListener::SetMessageFlags(int flags) { events_->SetMessageFlags(flags); }
void ModuleListener::FlushMessageQueue() { events_->ClearQueue(); }
void ModuleListener::ProcessQueuedMessages() { events_->DeliverQueue(); }
void ModuleListener::PostDataRowUpdated(DataRowID id) { events_->PostDataRowUpdated(id); }
void ModuleListener::PostDataRowSigned(DataRowID id) { events_->Post(amDataRowSigned, id.value); }
void ModuleListener::PostDataRowDeleted(DataRowID id) { events_->Post(amDataRowDeleted, id.value); }
void ModuleListener::PostDataRowNew(DataRowID id) { events_->PostDataRowNew(id); }
void ModuleListener::PostPrivateUpdate(int value) { events_->Post(amPrivateUpdate, value); }
void ModuleListener::PostPrivateUpdateAllParties(int value) { events_->PostPrivateUpdateAllParties(value); }
void ModuleListener::PostNotifyCode(int code) { events_->PostNotifyCode(code); }

bool ModuleListener::AcceptsParty(const AppMessage &message) const
{
    return OwnParty() && message.party == OwnParty()->Key();
}

bool ModuleListener::IsOwnRowOfPatient(const AppMessage &message) const
{
    const bool isRow = ComesFirst(message) || message.number == amDataRowDeleted;
    return isRow && message.patient && OwnParty() && message.sender == events_->GetModuleID() && MayConcern(OwnParty()->GetPatient(), message.patient);
}

TZVApplicationEvents::TZVApplicationEvents(ModuleListener *owner) : owner_(owner)
{
    Hubs().append(this);
    // Each hub has a guarded connection of its own, so that an exception of one listener does not keep the message from others.
    on(AppMessages::Instance(), &AppMessages::Received, this, &TZVApplicationEvents::Receive);
}

TZVApplicationEvents::~TZVApplicationEvents()
{
    Hubs().removeOne(this);
    for (const auto &[number, channel] : channels_)
        for (const int payload : channel.expected)
            MsgList().Release(payload);
}

void TZVApplicationEvents::ClearQueue()
{
    for (const AppMessage &message : std::exchange(queue_, {}))
        ReleasePayload(message);
}

void TZVApplicationEvents::DeliverQueue()
{
    const QPointer<TZVApplicationEvents> alive = this;      // a handler may close its own frame
    while (alive && !queue_.isEmpty()) {
        auto next = queue_.begin();
        if (!(flags_ & hfArrivalOrder))
            if (const auto first = std::find_if(queue_.begin(), queue_.end(), ComesFirst); first != queue_.end())
                next = first;
        const AppMessage message = *next;
        queue_.erase(next);
        guarded(this, [&] { Dispatch(message); });
    }
}

void TZVApplicationEvents::DeliverSoon()
{
    // Not while widgets are being shown: a handler may open a dialog or close the frame.
    if (!queue_.isEmpty())
        QMetaObject::invokeMethod(this, [this] {
            guarded(this, [&] {
                if (owner_->IsActive())
                    owner_->ProcessQueuedMessages();
            });
        }, Qt::QueuedConnection);
}

void TZVApplicationEvents::SetTextHandler(int number, TextHandler handler)
{
    if (!handler)
        return CloseChannel(number);
    channels_[number].text = std::move(handler);
}

void TZVApplicationEvents::SetOnReceiveObject(ObjectHandler handler)
{
    if (!handler)
        return CloseChannel(amObject);
    channels_[amObject].object = std::move(handler);
}

void TZVApplicationEvents::CloseChannel(int number)
{
    const auto channel = channels_.find(number);
    if (channel == channels_.end())
        return;
    for (const int payload : channel->second.expected)
        MsgList().Release(payload);
    channels_.erase(channel);
}

QList<TZVApplicationEvents *> TZVApplicationEvents::Subscribers(int number) const
{
    QList<TZVApplicationEvents *> found;
    for (TZVApplicationEvents *hub : Hubs())
        if (hub->channels_.contains(number))
            found << hub;
    return found;
}

AppMessage TZVApplicationEvents::Message(int number, int value) const
{
    AppMessage message{.number = number, .sender = module_, .value = value, .from = const_cast<TZVApplicationEvents *>(this)};
    if (const TZVParty *const party = owner_->OwnParty()) {
        message.party = party->Key();
        message.patient = party->GetPatient().patientID;
    }
    return message;
}

void TZVApplicationEvents::Post(int number, int value)
{
    PostAppMessage(Message(number, value));
}

void TZVApplicationEvents::PostText(int number, const QString &text)
{
    const auto readers = Subscribers(number);
    const int payload = MsgList().AddString(module_, text, int(readers.size()));
    for (TZVApplicationEvents *hub : readers)
        hub->channels_[number].expected.insert(payload);
    Post(number, payload);
}

void TZVApplicationEvents::PostObject(std::shared_ptr<QObject> object, bool post)
{
    const auto readers = Subscribers(amObject);
    if (!post) {
        const AppMessage message = Message(amObject, 0);
        for (const QPointer<TZVApplicationEvents> hub : readers)
            if (hub && hub->Accepts(message))
                guarded(hub, [&, handler = hub->channels_[amObject].object] { handler(module_, object.get()); });     // a handler may end its own subscription
        return;
    }
    const int payload = MsgList().AddObject(module_, std::move(object), int(readers.size()));
    for (TZVApplicationEvents *hub : readers)
        hub->channels_[amObject].expected.insert(payload);
    Post(amObject, payload);
}

void TZVApplicationEvents::ReleasePayload(const AppMessage &message)
{
    const auto channel = channels_.find(message.number);
    if (channel != channels_.end() && channel->second.expected.remove(message.value))
        MsgList().Release(message.value);
}

void TZVApplicationEvents::Receive(const AppMessage &message)
{
    if (OnMessage) {
        bool handled = false;
        OnMessage(message, handled);
        if (handled)
            return ReleasePayload(message);
    }
    if (!Accepts(message))
        return ReleasePayload(message);
    if (owner_->IsActive() || flags_ & hfWhileInactive) {
        const QPointer<TZVApplicationEvents> alive = this;
        DeliverQueue();                 // what waited is older
        if (alive)
            Dispatch(message);
    } else if (flags_ & hfKeepEqual || std::none_of(queue_.begin(), queue_.end(), [&](const AppMessage &m) { return IsSame(m, message); })) {
        queue_.append(message);
    }
}

bool TZVApplicationEvents::AcceptsRow(const AppMessage &message, int othersFlag) const
{
    if (message.sender == module_)
        return true;
    const bool caseBook = IsCaseBookModule(message.sender);
    return flags_ & othersFlag && !(caseBook && flags_ & hfNotCaseBookModules) && !(!caseBook && flags_ & hfCaseBookModules);
}

bool TZVApplicationEvents::Accepts(const AppMessage &message) const
{
    if (message.from == this && !(flags_ & hfOwnPosts))
        return false;
    bool wanted = true;
    switch (message.number) {
    case amPrivateUpdate: case amPrivateUpdateAllParties: wanted = message.sender == module_; break;
    case amDataRowUpdated: wanted = AcceptsRow(message, hfOthersUpdated); break;
    case amDataRowSigned: wanted = AcceptsRow(message, hfOthersSigned); break;
    case amDataRowDeleted: wanted = AcceptsRow(message, hfOthersDeleted); break;
    case amDataRowNew: wanted = AcceptsRow(message, hfOthersNew); break;
    case amDataRowNewWithData: wanted = AcceptsRow(message, hfOthersNew) || channels_.contains(message.number); break;
    case amText: case amObject: wanted = channels_.contains(message.number); break;
    case amSessionEnded: case amSessionSetUp: case amPastePossible: case amCopy: case amPaste: case amCut: return false;
    }
    return wanted && (!message.party || flags_ & hfAnyParty || IsForEveryParty(message.number) || owner_->AcceptsParty(message));
}

void TZVApplicationEvents::Dispatch(const AppMessage &message)
{
    const QPointer<TZVApplicationEvents> alive = this;
    const SecondClickGuard::Unasked unasked;
    last_ = message;
    DispatchToOwner(message);
    if (alive && flags_ & hfDropQueue)
        ClearQueue();
}

void TZVApplicationEvents::DispatchToOwner(const AppMessage &message)
{
    const QPointer<TZVApplicationEvents> alive = this;
    const TModuleID sender = IntToModuleID(message.sender);
    const DataRowID row(message.value);
    int number = message.number;
    int value = message.value;

    if (HasPayload(number)) {
        const auto channel = channels_.find(number);
        if (channel != channels_.end() && channel->second.expected.remove(value)) {
            if (number == amObject) {
                std::shared_ptr<QObject> object;
                MsgList().TakeObject(value, object);
                if (const auto handler = channel->second.object; object)
                    handler(sender, object.get());
            } else {
                QString text;
                MsgList().TakeString(value, text);
                const auto handler = channel->second.text;
                handler(sender, text);
            }
            if (!alive)
                return;
        }
        if (number != amDataRowNewWithData)
            return owner_->Notify(number, sender, value);
        // This message is the only one for its row, so lists treat it like "new row".
        if (!AcceptsRow(message, hfOthersNew))
            return;
        number = amDataRowNew;
        value = 0;
    }

    switch (number) {
    case amDataRowUpdated: owner_->DataRowUpdated(sender, row); break;
    case amDataRowSigned: owner_->DataRowSigned(sender, row); break;
    case amDataRowDeleted: owner_->DataRowDeleted(sender, row); break;
    case amDataRowNew:
        owner_->DataRowNew(sender);
        if (alive && OnDataRowNew)
            OnDataRowNew(sender, DataRowID(value));
        break;
    case amPrivateUpdate: owner_->PrivateUpdate(value); break;
    case amPrivateUpdateAllParties: owner_->PrivateUpdateAllParties(value); break;
    case amFormatTexts: owner_->UpdateRichView(sender); break;
    case amDataRowsChanged: owner_->UpdateAllDataRows(); break;
    case amWorkForChanged: owner_->WorkForChanged(); break;
    case amDateChanged: owner_->DocumentationDateChanged(); break;
    case amCaseBookOpened: owner_->OpenJournal(message.party); break;
    case amCurrentPartyChanged: owner_->CurrentPartyChanged(); break;
    case amVisiblePartyChanged: owner_->VisualPartyChanged(); break;
    case amLinksChanged: owner_->NewLinks(); break;
    case amNotifyCode:
        if (OnNotifyCode)
            OnNotifyCode(sender, value);
        break;
    case amCaseBookClosed:
        if (OnCaseBookClosed)
            OnCaseBookClosed(CaseBookID(value));
        break;
    }
    if (alive)
        owner_->Notify(number, sender, value);
}

#include "moc_messagehub.cpp"
