#pragma once
#include "core/base/record.h"
#include "formats/messages/zrkmessage.h"

struct IncomingMessage {
    int id = 0;
    DateTime created;
    AddressID fromAddress;
    QString msgID, type, status, text, fromEID, toEID;
    int takenBack = 0;                  // how often it was deleted as another patient's

    static constexpr auto Fields()
    {
        using M = IncomingMessage;
        return std::tuple{Field{"MsgInID", &M::id}, Field{"MsgID", &M::msgID}, Field{"Created", &M::created}, Field{"MsgType", &M::type},
                          Field{"Status", &M::status}, Field{"Msg", &M::text}, Field{"FromEID", &M::fromEID}, Field{"ToEID", &M::toEID},
                          Field{"FromAddressID", &M::fromAddress}, Field{"TakenBack", &M::takenBack}};
    }
};

// The page on which one incoming message is completed and filed.
class TfrmCommunication_ActionBase : public QWidget {
    Q_OBJECT

public:
    static TfrmCommunication_ActionBase *Create(const IncomingMessage &message, const ZRKMessage::TXMLZRKMessage &root);

    IncomingMessage message;
    ZRKMessage::TXMLZRKMessage root;
    bool modified = false;
    std::function<void()> OnChange, OnStatusChange;

    virtual void Prepare() = 0;         // once; it may show dialogs
    virtual void Propose() {}           // for whom it is, by what the message says
    virtual bool IsReadyToImport() const = 0;
    void Import();                      // files the message and marks it processed, unless a colleague has done something with it meanwhile
    virtual QString GetLogComment() const { return {}; }
    virtual QString GetPatientText() const { return {}; }       // who is chosen
    virtual QStringList GetFaults() const { return {}; }        // why it goes back to its sender

protected:
    virtual std::function<void()> Filing() = 0;         // asks and makes ready; the answer files it, in one transaction with its status
    void MarkModified();
};
