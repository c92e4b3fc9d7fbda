#include "core/session/ask.h"
#include "modules/communication/mail/mail_overview.h"
#include "tests/bench/openlist.h"
#include "tests/support/run/run.h"

// 200,000 stored mails; 5,000 of them are Anna's, in 30 folders.
class BenchMailbox : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVMailData>();
        desk_ = std::make_unique<CaseBooks>();
        for (int i = 1; i <= 30; ++i)
            desk_->clinic.Run("INSERT INTO MailFolder (FolderID, FolderName, Owner) VALUES (?, ?, 12)", {i, QString("Mapp %1").arg(i)});
        desk_->clinic.Run("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200000) "
                          "INSERT INTO Mail (MailID, Owner, Sender, Subject, Body, SendDate, CreatedDate, ReadDate, Importance, Notified, PatientID, FolderID, Location) "
                          "SELECT 100 + i, CASE WHEN i <= 5000 THEN 12 ELSE 13 + i % 5 END, 13, 'Provsvar', 'Se svaret', ?, ?, ?, 'N', 1, 516, "
                          "CASE WHEN i <= 5000 THEN 1 + i % 30 END, CASE WHEN i <= 5000 THEN 'F' ELSE 'I' END FROM n", {Now(), Now(), Now()});
        desk_->Show(0, 0);
    }

    void mailbox()              // 500 ms
    {
        MeasureList(*desk_, "miMail;mcOverView;-1:", 5031);
    }
    void newMail() { QBENCHMARK { Ask(&IMail::GetNewMails, 0); } }                                          // 20 ms
    void unreadCount() { QBENCHMARK { Ask(&IMail::GetUnreadCount, UserID(12), PatientID(516)); } }          // 20 ms
};

TEST_CLASS(BenchMailbox)
#include "mailbox.moc"
