#pragma once
#include "core/base/messages.h"
#include "core/base/moduleid.h"

// Messages that a hub passes on besides those of its own module and party.
enum HubFilter : quint16 {
    hfDropQueue = 0x02,             // one message stands for all that wait behind it
    hfOthersSigned = 0x04, hfOthersUpdated = 0x08, hfOthersNew = 0x10, hfOthersDeleted = 0x20,     // rows of other modules,
    hfNotCaseBookModules = 0x80, hfCaseBookModules = 0x100,                                         // of these only
    hfAnyParty = 0x40,
    hfWhileInactive = 0x200,
    hfKeepEqual = 0x400,            // a message waits beside an equal one
    hfArrivalOrder = 0x800,         // otherwise new, updated and signed rows come before the rest
    hfOwnPosts = 0x1000,
};

class TZVApplicationEvents;
class TZVParty;

// The reactions of frames, mini frames and module data classes to changes elsewhere. An override calls the inherited one first.
class ModuleListener {
public:
    virtual ~ModuleListener();

    TZVApplicationEvents &Events() const { return *events_; }
    void SetMessageFlags(int flags);
    void FlushMessageQueue();                           // drops what waits, after everything was read anew
    virtual void ProcessQueuedMessages();               // the messages that have come while the listener was hidden

    void PostDataRowUpdated(DataRowID id);
    void PostDataRowSigned(DataRowID id);
    void PostDataRowDeleted(DataRowID id);
    void PostDataRowNew(DataRowID id = {});
    void PostPrivateUpdate(int value);                  // to the module's own frames, minis and data classes of this party
    void PostPrivateUpdateAllParties(int value);
    void PostNotifyCode(int code);

    virtual bool AcceptsParty(const AppMessage &message) const;         // whether the message is for the party of the listener
    virtual bool IsActive() const = 0;                  // an inactive listener gets its messages when it is shown

    virtual void DataRowUpdated(TModuleID sender, DataRowID id) {}
    virtual void DataRowSigned(TModuleID sender, DataRowID id) {}
    virtual void DataRowDeleted(TModuleID sender, DataRowID id) {}
    virtual void DataRowNew(TModuleID sender) {}
    virtual void PrivateUpdate(int value) {}
    virtual void PrivateUpdateAllParties(int value) {}
    virtual void UpdateRichView(TModuleID sender) {}    // the styles of formatted texts have changed
    virtual void UpdateAllDataRows() {}
    virtual void WorkForChanged() {}
    virtual void DocumentationDateChanged() {}
    virtual void OpenJournal(PartyKey party) {}         // a casebook was opened, and may be closed again by now
    virtual void CurrentPartyChanged() {}
    virtual void VisualPartyChanged() {}                // the listener's container has come to the front
    virtual void NewLinks() {}
    virtual void Notify(int message, TModuleID sender, int value) {}       // after each of the reactions above

protected:
    ModuleListener();
    virtual TZVParty *OwnParty() const = 0;
    // For lists: rows of the own module in another open casebook of the patient stand there too.
    bool IsOwnRowOfPatient(const AppMessage &message) const;

private:
    friend TZVApplicationEvents;
    std::unique_ptr<TZVApplicationEvents> events_;
};

// The hub through which one listener hears and is heard.
class TZVApplicationEvents : public QObject {
    Q_OBJECT

public:
    explicit TZVApplicationEvents(ModuleListener *owner);
    ~TZVApplicationEvents() override;

    void SetModuleID(TModuleID module) { module_ = module; }        // the sender of what is posted here
    TModuleID GetModuleID() const { return module_; }
    void SetMessageFlags(int flags) { flags_ = quint16(flags); }
    int MessageFlags() const { return flags_; }
    const AppMessage &GetLastMessage() const { return last_; }      // the one being handled
    void ClearQueue();
    void DeliverQueue();
    void DeliverSoon();                 // its owner has become visible

    // Further reactions that few need.
    std::function<void(TModuleID sender, int code)> OnNotifyCode;
    std::function<void(CaseBookID caseBook)> OnCaseBookClosed;
    std::function<void(TModuleID sender, DataRowID id)> OnDataRowNew;
    std::function<void(const AppMessage &message, bool &handled)> OnMessage;      // every message, before all filters

    // Texts and objects reach those who have asked for them; an empty handler ends it.
    using TextHandler = std::function<void(TModuleID sender, const QString &text)>;
    using ObjectHandler = std::function<void(TModuleID sender, QObject *object)>;
    void SetOnReceiveString(TextHandler handler) { SetTextHandler(amText, std::move(handler)); }
    void SetOnNewWithData(TextHandler handler) { SetTextHandler(amDataRowNewWithData, std::move(handler)); }
    void SetOnReceiveObject(ObjectHandler handler);

    void Post(int number, int value = 0);
    void PostDataRowUpdated(DataRowID id) { Post(amDataRowUpdated, id.value); }
    void PostDataRowNew(DataRowID id) { Post(amDataRowNew, id.value); }
    void PostPrivateUpdateAllParties(int value) { Post(amPrivateUpdateAllParties, value); }
    void PostNotifyCode(int code) { Post(amNotifyCode, code); }
    void PostString(const QString &text) { PostText(amText, text); }
    void PostNewWithData(const QString &xml) { PostText(amDataRowNewWithData, xml); }     // a stored new row and its content
    // Not posted, the object is handed round at once and can bring back answers.
    void PostObject(std::shared_ptr<QObject> object, bool post);

private:
    struct Channel {
        TextHandler text;
        ObjectHandler object;
        QSet<int> expected;         // payloads of which this hub still holds a share
        bool IsOpen() const { return text || object; }
    };

    AppMessage Message(int number, int value) const;
    void SetTextHandler(int number, TextHandler handler);
    void CloseChannel(int number);
    QList<TZVApplicationEvents *> Subscribers(int number) const;
    void PostText(int number, const QString &text);
    void ReleasePayload(const AppMessage &message);

    void Receive(const AppMessage &message);
    bool Accepts(const AppMessage &message) const;
    bool AcceptsRow(const AppMessage &message, int othersFlag) const;
    void Dispatch(const AppMessage &message);
    void DispatchToOwner(const AppMessage &message);

    ModuleListener *const owner_;
    TModuleID module_ = miNone;
    quint16 flags_ = 0;
    AppMessage last_;
    QList<AppMessage> queue_;
    std::map<int, Channel> channels_;
};
