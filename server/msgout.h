#pragma once
#include "core/facade/drmsgout.h"
#include "formats/xml/xmlnode.h"
#include "server/givendrugs.h"
#include "server/messagenetwork.h"
#include "server/server.h"

// Sending a record as an electronic message. Taking the stored message to its receiver is the work of the communication area.
// CreateMessage calls NeedMaySendFor, NeedDeliverable and WriteMessage. An invoice, which a colleague may send, skips the first; a receipt the second as well.
struct Outgoing {
    TXMLNode body;              // the element below "Body": its name is the message's type
    UnitID unit;
    AddressID address;
    AnyUserID sender;
    PatientID patient = {};     // none: the message is about no patient
    int person = 0;             // at the address
    QString eid = {};           // in place of an address: a system that has written to us
};
TXMLNode MessageBody(const QString &messageXml);        // of a whole message; no node when its "Body" is empty
int CreateMessage(Call &call, const Outgoing &message);
void NeedMaySendFor(Call &call, AnyUserID owner);       // erMustBeSentByOwner
void NeedDeliverable(Call &call, const Outgoing &message);      // the type and the address are active and fit, and sender and receiver have an EID
int WriteMessage(Call &call, const Outgoing &message);  // with envelope and header into MessageOut; answers its MsgOutID

// AddressID, EID, Name of the active addresses that take messages of this type, by name. An address without an EID gets none.
enum class WithoutEID { LeftOut, Listed };
Recordset AddressesTaking(Store &store, const QString &messageType, WithoutEID withoutEID = WithoutEID::LeftOut);

Sent GetSentVersions(Call &call, DataRowID row, int version, bool &mayLeave);        // a message of it does, or one with its drugs
int SendVersion(Call &call, DataRowID row, int version, const Outgoing &message, int known = -1, const QString &again = {});
void SetToSend(Call &call, DataRowID row, const QString &description);

// Objects that answer IDRMsgOut beside their own interface: class LabServer : public SendingServer<ILab, miLab> { using SendingServer::SendingServer; ... };
template<class Interface, int module> class SendingServer : public ReadingServer<module, Interface, IDRMsgOut> {
public:
    using ReadingServer<module, Interface, IDRMsgOut>::ReadingServer;

    int SendVersion(const Ticket &ticket, DataRowID row, int version, const QString &messageXml, AddressID address, UnitID unit, PatientID patient,
                    AnyUserID owner, int person, int known, const QString &again) override
    {
        SendMessages(this->store);          // what the network has fetched since somebody has looked into the folder is not to be called back
        Call call(this->store, ticket, module, Call::Write);
        const int message = ::SendVersion(call, row, version, {MessageBody(messageXml), unit, address, owner, patient, person}, known, again);
        call.Commit();
        return message;
    }
    void SetToSend(const Ticket &ticket, DataRowID row, const QString &description) override
    {
        Call call(this->store, ticket, 0, Call::Write);
        ::SetToSend(call, row, description);
        call.Commit();
    }
    // Open to everybody: the record header shows the sent versions.
    Sent GetSentVersions(const Ticket &ticket, DataRowID row, int version) override
    {
        bool mayLeave = false;
        const auto read = [&] {
            Call call(this->store, ticket, 0);
            return ::GetSentVersions(call, row, version, mayLeave);
        };
        if (const Sent sent = read(); !mayLeave)
            return sent;
        SendMessages(this->store);          // the network may have fetched it since somebody has looked into the folder
        return read();
    }
    SentDrug GetSentDrug(const Ticket &ticket, DataRowID drug, DataRowID beside, bool isChanged) override
    {
        SendMessages(this->store);
        Call call(this->store, ticket, 0);
        return FindSentDrug(call, drug, beside, isChanged);
    }
};
