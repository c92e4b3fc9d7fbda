#pragma once
#include "core/facade/communication.h"
#include "core/session/ask.h"
#include "frames/rowcommand.h"
#include "framework/module.h"

class TfrmPreViewRich;

// The statuses of an incoming message
inline const QString msUnprocessed = "U", msProcessed = "P", msRejected = "R";
// In Communication_Action16
enum MessageImage { imgRejected = 8, imgImported = 9, imgUnprocessed = 10, imgReady = 11 };

// Electronic messages in "My work": inbox, outbox and the records that wait to be sent.
class TZVCommunicationData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miCommunication, mfMini | mfSettings | mfMyWork};
    explicit TZVCommunicationData(QObject *container);

    static bool IsKnownMessageType(const QString &type);
    static bool IsProcessableMessageType(const QString &type);
    static QString GetLogEntryText(const QString &code, const QString &comment);
    static void ShowInMessagePreview(TfrmPreViewRich &preview, int message);
    static void ShowOutMessagePreview(TfrmPreViewRich &preview, int message);
    static void AddInMessageComment(int message, const QString &comment);          // an empty one leaves the old one
    static bool SetInMessageStatus(int message, const QString &status, const QString &comment);     // whether the sender is told
    // Opens the frame in which the messages are viewed (vsView) or processed (vsNew).
    static QString InMessageCommand(TViewState state, const QString &ids) { return RowCommand{"ROWID"}.Text(miCommunication, mcEdit, state, ids); }

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    static QString PageName(const QString &parameters);
};

// Whether the module's records can wait on the "To send" list.
bool IsSendingModule(const TZVParty *party, int module);
