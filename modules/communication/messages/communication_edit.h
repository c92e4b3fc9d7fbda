#pragma once
#include "frames/slideframe.h"
#include "modules/communication/messages/communication_action.h"
#include "modules/communication/messages/communication_pages.h"

class TZVPanelHead;

// Incoming messages: one to be viewed, or several to be completed and imported.
class TfrmCommunicationEdit : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmCommunicationEdit(QWidget *parent = nullptr);

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    bool Save() override;
    void DataChanged() override;
    void PrivateUpdate(int) override { ReleaseTakenBack(); }
    void DataRowUpdated(TModuleID, DataRowID) override      // imported on another page
    {
        if (viewState == vsView)
            ReleaseTakenBack();
    }
    void Print() override;
    QString GetViewName() const override { return "Action"; }

private:
    using Action = TfrmCommunication_ActionBase;

    bool LoadMessages();                // false when there is nothing to show
    QStringList ReleaseTakenBack();     // answers which
    void AddMessage(const IncomingMessage &message, const ZRKMessage::TXMLZRKMessage &root);
    void RejectOpened(const IncomingMessage &message, const QString &reason, const QStringList &details);
    void ShowInvalidXML(const IncomingMessage &message);
    void SelectMessage();
    void ShowEnvelope(const Action &action);
    std::pair<QString, int> StatusOf(const Action &action) const;       // and its MessageImage
    void ShowStatus(const QString &text, int image, bool stressed, DateTime received);
    void UpdateView();
    void Import(Action &action);
    bool ForgetSavedChanges();          // true when no message has any left
    void Reject();
    Action *ActionAt(int index) const { return static_cast<Action *>(actions_->widget(index)); }
    Action *Selected() const { return ActionAt(chkListInput->currentRow()); }

    TZVPanelHead *const ZVPanelHead1;
    QLabel *const imgStatus, *const lblStatus;
    QTabWidget *const TabControl1;
    QWidget *const envelope_;
    TfrmCommunication_XML *const xml_;
    MessageLogList *const log_;
    QStackedWidget *const actions_;     // a page for each item of the list, in its order
    QListWidget *const chkListInput;
    QString ids_;
};
