#include "core/base/messages.h"
#include "core/base/moduleid.h"
#include "tests/support/run/run.h"

class TestMessages : public QObject {
    Q_OBJECT

private slots:
    void arriveLaterAndInOrder()
    {
        QList<int> seen;
        connect(AppMessages::Instance(), &AppMessages::Received, this, [&](const AppMessage &m) {
            seen << m.number;
            if (m.number == amDataRowNew)
                PostAppMessage({.number = amNotifyCode});       // stands behind what was posted before
        });
        PostAppMessage({.number = amDataRowNew, .sender = miWarning, .value = 7});
        PostAppMessage({.number = amDataRowSigned});
        QVERIFY(seen.isEmpty());
        QTRY_COMPARE(seen, QList<int>({amDataRowNew, amDataRowSigned, amNotifyCode}));
        disconnect(AppMessages::Instance(), nullptr, this, nullptr);
    }

    void aPayloadWaitsForItsLastReader()
    {
        TZVMsgList list;
        const int text = list.AddString(miMail, "hello", 1);
        const int object = list.AddObject(miTest, std::make_shared<QObject>(), 0);
        QVERIFY(text != object);
        QString taken;
        list.TakeString(text, taken);
        QCOMPARE(taken, "hello");
        list.PurgeExpired();
        list.TakeString(text, taken);
        QCOMPARE(taken, "hello");
        list.TakeString(text, taken);
        QCOMPARE(taken, "");
        std::shared_ptr<QObject> o;
        list.TakeObject(object, o);
        QVERIFY(o);
        list.Release(object);
        QVERIFY(list.Nodes().empty());
    }

    void moduleNumbers()
    {
        for (const int undefined : {-1, 0, 32, 100, 151, 199, 201, 257})
            QCOMPARE(IntToModuleID(undefined), miNone);
        for (const int defined : {1, 31, 101, 119, 150, 200})
            QCOMPARE(ModuleIDToInt(IntToModuleID(defined)), defined);
        const std::pair<int, const char *> names[] = {{0, "miNone"}, {14, "miSickList"}, {31, "miOphthalmology"}, {118, "miCPS"},
            {119, "miNone"}, {120, "miTimeSerie"}, {133, "miGroups"}, {134, "miNone"}, {200, "miAll"}, {257, "miNone"}};
        for (const auto &[number, name] : names)
            QCOMPARE(ModuleIDIntToName(number), name);
        QCOMPARE(ModuleIDFromName("micaseplan"), 124);
        QCOMPARE(ModuleIDFromName("no such module"), miNone);
        QVERIFY(IsCaseBookModule(0) && IsCaseBookModule(99) && !IsCaseBookModule(100));
        QCOMPARE(ViewStateFromName("VSCUSTOM1"), vsCustom1);
        QCOMPARE(int(ViewStateFromName("vsview")), 2);
        QCOMPARE(int(ModuleClassFromName("mccustom2")), 16);
    }
};

TEST_CLASS(TestMessages)
#include "messages.moc"
