#pragma once
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/messagelist.h"

struct InboxMessage {
    int id = 0;
    DateTime created;
    QString status, type, from, receiver, comment;

    static constexpr auto Fields()
    {
        using M = InboxMessage;
        return std::tuple{Field{"MsgInID", &M::id}, Field{"Created", &M::created}, Field{"Status", &M::status}, Field{"MsgType", &M::type},
                          Field{"FromSystemName", &M::from}, Field{"ReceiverName", &M::receiver}, Field{"Comment", &M::comment}};
    }
};

// What other systems have sent to the unit, day by day.
class TfrmCommunicationInbox : public MessageList<InboxMessage> {
    Q_OBJECT

public:
    explicit TfrmCommunicationInbox(QWidget *parent = nullptr);

    QString GetViewName() const override { return "Inbox"; }

private:
    static QList<Column<InboxMessage>> Columns();
    std::vector<InboxMessage> Load() override;
    void Preview(const InboxMessage &message) override { TZVCommunicationData::ShowInMessagePreview(*PreView, message.id); }
    void Open(const InboxMessage &message) override { ExecuteCommand(TZVCommunicationData::InMessageCommand(vsView, QString::number(message.id))); }
    void UpdateButtons() override;
    void Process();
    void Comment(const InboxMessage &message);
    void Reject(const InboxMessage &message);

    QCheckBox *const chkShowProcessed, *const chkShowRejected;
    QButtonGroup timeOrder_;            // within each day
};
