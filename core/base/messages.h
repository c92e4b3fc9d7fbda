#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"

// What modules tell each other. The numbers are known outside of the client too.
enum AppMessageNumber {
    amSessionEnded = 1034,          // by the server
    amSessionSetUp = 1036,
    amWorkForChanged = 1037,        // the person for whom the party documents
    amDataRowUpdated = 1038,        // value: data row id
    amPrivateUpdate = 1039,         // one module to its own frames of the party; value: code or row id
    amPrivateUpdateAllParties = 1040,
    amDataRowSigned = 1041,
    amDataRowNew = 1042,
    amDataRowDeleted = 1043,
    amCaseBookOpened = 1044,
    amLinksChanged = 1046,
    amPastePossible = 1047,         // from: the control
    amFormatTexts = 1048,           // rich-text views format their text again
    amColoursChanged = 1049,
    amCurrentPartyChanged = 1050,
    amVisiblePartyChanged = 1051,
    amDateChanged = 1052,           // documentation date
    amNotifyCode = 1053,            // value: code
    amText = 1054,                  // value: payload number, as for the next one and amDataRowNewWithData
    amObject = 1055,
    amCopy = 1056,                  // from: the control; given directly to the frame that holds it, as are paste and cut
    amPaste = 1057,
    amDataRowNewWithData = 1058,
    amCut = 1059,
    amDataRowsChanged = 1061,       // all data rows are to be read again
    amCaseBookClosed = 1062,        // value: casebook type
};

// Messages between the programs of one desktop; they travel by name.
constexpr int ZV_BROADCAST_COLORCHANGE = 0xC001;        // somebody changed the colour file
constexpr int ZV_INTSRV_SHUT_DOWN = 0xC002;             // the hub gives up its present client

// A party is named by a number that no other party ever gets: it may be gone when its message arrives.
using PartyKey = Id<struct PartyKeyTag>;

struct AppMessage {
    int number = 0;
    int sender = 0;                 // module number; 200 the shell, 0 none
    int value = 0;
    PartyKey party;                 // none: concerns all parties
    PatientID patient;              // of that party
    QPointer<QObject> from;         // the hub that posted it, or the control it is about; may be gone
    qint64 time = 0;                // when it was posted, in milliseconds of the process's steady clock
};

// Everybody who listens gets every message, in the order of posting, from the event loop of the GUI thread.
class AppMessages : public QObject {
    Q_OBJECT

public:
    static AppMessages *Instance();

signals:
    void Received(const AppMessage &message);
};

void PostAppMessage(AppMessage message);                // may be called while a message is being handled

// Texts and objects that do not fit into a message wait here. They are deleted when every reader has taken or released its share: hubs of
// hidden frames read late. The main window is one more reader of each.
class TZVMsgList {
public:
    struct Node {
        int number = 0;
        int sender = 0;
        int readers = 0;
        DateTime time;
        QString text;
        std::shared_ptr<QObject> object;                // none: a text
    };

    int AddString(int sender, const QString &text, int subscribers);
    int AddObject(int sender, std::shared_ptr<QObject> object, int subscribers);
    void TakeString(int number, QString &text);         // empty when it is gone
    void TakeObject(int number, std::shared_ptr<QObject> &object);
    void Release(int number);
    void PurgeExpired() {}                              // nothing expires, see above
    void Clear() { nodes_.clear(); }                    // at logout: the payloads hold patient data
    const std::list<Node> &Nodes() const { return nodes_; }

private:
    int Add(Node node);
    std::list<Node> nodes_;
    int last_ = 0;
};

TZVMsgList &MsgList();
