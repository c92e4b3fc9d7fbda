#include "core/base/compress.h"
#include "core/base/ansi.h"
#include "core/base/text.h"
#include "tests/support/messagedesk.h"
#include "tests/support/run/run.h"

// An inbox of 10,000 rows is shown in 1 s; a casebook of 50 MB is unpacked in 2 s.
class BenchInbox : public QObject {
    Q_OBJECT

private slots:
    void tenThousandMessages()
    {
        MessageDesk desk;
        Call call(desk.clinic.store, desk.clinic.Open(), 0, Call::Write);
        for (int i = 0; i < 10000; ++i)
            call.store.Insert("MessageIn", {{"MsgInID", 20000 + i}, {"UnitID", 3}, {"Created", Now().AddDays(-(i % 7))}, {"Status", "U"},
                                            {"MsgType", "ZRKLabResult"},
                                            {"Msg", QString(2000, 'x')}, {"FromSystemName", QString("Lab %1").arg(i % 50)}});
        call.Commit();
        ListFrame &inbox = desk.List("Inbox");
        QBENCHMARK {
            inbox.Refresh();
            inbox.grab();
        }
        QVERIFY(inbox.TreeList->GetRowCount() > 10000);
    }
    void unpackACaseBook()
    {
        QByteArray text;
        for (int i = 0; text.size() < 50 << 20; ++i)
            text += "<Record ID=\"" + QByteArray::number(i * 7919ll) + "\"><Text>Kontroll utan anm\xe4rkning</Text></Record>";
        const QString message = MessageFolders::Message("ZRKCasebook", "<Data>" + Deflate(text).toBase64() + "</Data>");
        QBENCHMARK {
            QCOMPARE(FromAnsi(Inflate(Base64DecodeAnsi(GetZRKMessage(LoadXMLText(message)).Body().ZRKCasebook().Data().toLatin1()))).size(), text.size());
        }
    }
};

TEST_CLASS(BenchInbox)
#include "inbox.moc"
