#pragma once
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/messagelist.h"

struct OutboxMessage {
    int id = 0;
    DateTime created, fetched, answered;
    UserDataID createdBy;
    AddressID address;
    PatientID patient;
    QString type, addressName;
    bool wantsReceipt = false, failed = false, canceled = false;
    DataRowID record;                   // that it tells, in this version
    int version = 0;

    static constexpr auto Fields()
    {
        using M = OutboxMessage;
        return std::tuple{Field{"MsgOutID", &M::id}, Field{"Created", &M::created}, Field{"CreatedBy", &M::createdBy}, Field{"MsgType", &M::type},
                          Field{"ToAddressID", &M::address}, Field{"AddressName", &M::addressName}, Field{"AckRecv", &M::fetched},
                          Field{"AppAckRecv", &M::answered}, Field{"AppAckWanted", &M::wantsReceipt}, Field{"AppAckError", &M::failed},
                          Field{"Canceled", &M::canceled}, Field{"DataRowID", &M::record}, Field{"Version", &M::version}, Field{"PatientID", &M::patient}};
    }
};

// The unit's outgoing messages, by how far they have come.
class TfrmCommunicationOutbox : public MessageList<OutboxMessage> {
    Q_OBJECT

public:
    explicit TfrmCommunicationOutbox(QWidget *parent = nullptr);

    QString GetViewName() const override { return "Outbox"; }
    void InitFrame() override;

private:
    static QList<Column<OutboxMessage>> Columns();
    std::vector<OutboxMessage> Load() override;
    void Preview(const OutboxMessage &message) override { TZVCommunicationData::ShowOutMessagePreview(*PreView, message.id); }
    void UpdateButtons() override;
    void Change(const OutboxMessage &message, bool cancel);
};

// One outgoing message: its envelope, its text, its logs and the receipt that has come for it.
class TfrmCommunicationOutView : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmCommunicationOutView(QWidget *parent = nullptr);
    void InitFrame() override;

private:
    QWidget *MakeEnvelope() const;
    void ShowTab();

    TZVPanelHead *const ZVPanelHead1;
    QTabWidget *const TabControl1;
    TfrmCommunication_XML *xml_ = nullptr, *receipt_ = nullptr;
    Recordset message_;
};
