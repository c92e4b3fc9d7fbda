#pragma once
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_edit.h"
#include "modules/communication/messages/communication_inbox.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/answers.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

// "My work" with the message module, and the network behind it.
class MessageDesk : public CaseBooks {
public:
    explicit MessageDesk(const QString &login = "anna") : CaseBooks({}, login)
    {
        RegisterModuleDataClass<TZVCommunicationData>();
        Show(0, 0);
    }

    MessageFolders network{clinic};

    ListFrame &List(const QString &page) { return *Open<ListFrame>("miCommunication;mcOverView;-1:" + page); }
    TfrmCommunicationEdit *Process(const QString &ids, TViewState state = vsNew)
    {
        return Open<TfrmCommunicationEdit>(TZVCommunicationData::InMessageCommand(state, ids));
    }
    // Answers its MsgInID.
    QString Receive(const QByteArray &message)
    {
        network.Deliver(message);
        Ask(&ICommunication::GetInboxSummary);
        return clinic.Value("SELECT MAX(MsgInID) FROM MessageIn").toString();
    }
    // The record that the last import of the message made.
    DataRowID Filed(const QString &id)
    {
        return DataRowID(clinic.Value("SELECT Comment FROM MessageInLog WHERE MsgInID = ? AND Code = 'DRID' ORDER BY MsgInLogID DESC", {id.toInt()}).toInt());
    }
};
