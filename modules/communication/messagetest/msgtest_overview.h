#pragma once
#include "frames/slideframe.h"
#include "modules/communication/messagetest/msgtest_data.h"
#include "modules/communication/messagetest/msgtest_pages.h"

// Handed round at once; whoever takes it may answer.
class TEventObject : public QObject {
    Q_OBJECT

public:
    QString question;
    bool answer = false;
    std::function<void()> callback;
};

class TfrmMSGTestOverView : public TZVSlideFrame {
    Q_OBJECT

public:
    TfrmMSGTestOverView(QWidget *parent, TZVMSGTestData &module);

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &) override { return false; }
    void Print() override { LogMessage(miNone, -1, "DoPrint"); }
    void Refresh() override { LogMessage(miNone, -1, "DoRefresh"); }
    void Notify(int message, TModuleID sender, int value) override;

private:
    QLayout *MakeFilterPanel();
    QWidget *MakeSendPage();
    QWidget *MakeQueuePage();
    void ApplyMessageFilter();
    void LoadQueue();
    void LogMessage(TModuleID sender, int parameter, const QString &text);

    TZVMSGTestData &module_;
    TZVTreeList *const TreeList;
    QComboBox *const ComboBox1;
    QCheckBox *const chkChangeParty, *const chkReceiveString, *const chkReceiveNewWithData, *const chkReceiveObject;
    QPlainTextEdit *const memReceive;
    QListWidget *const lstQueue;
    QLabel *const lblQueueTime;
    std::map<HubFilter, QCheckBox *> filters_;
    const std::shared_ptr<TEventObject> eventObject_ = std::make_shared<TEventObject>();
};
