#pragma once
#include "modules/communication/messages/messagelist.h"
#include "modules/record/waitingrecords.h"

// Records that somebody has written for the user, and that wait for him to send them. Each is sent by its own module.
class TfrmCommunicationToSend : public KeepsOrder<WaitingRecordsFrame> {
    Q_OBJECT

public:
    explicit TfrmCommunicationToSend(QWidget *parent);

    QString GetViewName() const override { return "ToSend"; }
    void Notify(int message, TModuleID sender, int value) override;

private:
    void Fill() override;
    void SendChecked();
    bool SendRow(const TZVTreeListRow &row);            // false when it did not leave, which the user was told

    QHash<DataRowID, int> known_;                       // of each record the last message that has left, as the list shows it
    QComboBox *const cmbCreatedBy, *const cmbSendFor, *const cmbSendForName;
};
