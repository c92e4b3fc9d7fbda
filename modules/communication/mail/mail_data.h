#pragma once
#include "core/base/record.h"
#include "core/facade/mail.h"
#include "framework/personalmodule.h"

class TfrmPreViewRich;

struct MailText {
    QString subject, body;
    QString importance;                 // "H", "N", "L"
    bool returnReceipt = false;

    static constexpr auto Fields()
    {
        using M = MailText;
        return std::tuple{Field{"Subject", &M::subject}, Field{"Body", &M::body}, Field{"Importance", &M::importance}, Field{"ReturnReceipt", &M::returnReceipt}};
    }
};

namespace MailLocation {
inline constexpr char inbox[] = "I", draft[] = "D", sent[] = "S", folder[] = "F";
}

class TZVMailData : public PersonalModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miMail, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVMailData(QObject *container);

    bool HasUnreadMail() const;
    void MarkRead(const Recordset &mail);               // nothing for one that is read
    void FillPreview(TfrmPreViewRich &preview, int id);
    bool PrintMails(const QString &reportName, Recordset mails, bool direct) const;
    void CheckNow();

    void FillFolderList(QListWidget *list) const;       // the number of each stands in Qt::UserRole

    static QString SenderName(const Recordset &mail);
    static QString WrittenTime(DateTime time);          // in texts, which colleagues in other countries read, too
    static QString CopiedText(const Recordset &mail, const QString &body);     // as it goes to another module

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AttachModuleBar(TZVImageViewList *bar) override;
    void Deactivate(bool) override { tickCount_ = IsMyWork() ? longestInterval : 0; }
    void PrivateUpdate(int) override { tickCount_ = longestInterval; }         // the settings have changed, or a message was read
    void Notify(int message, TModuleID sender, int value) override;
    void TimerTick() override;

private:
    void ShowUnread(bool on);
    void TellOfNewMail();

    static constexpr int longestInterval = 60;
    int tickCount_ = 0;                                 // minutes since it has looked for new mail
};
