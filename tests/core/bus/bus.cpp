#include "core/bus/bus.h"
#include "core/bus/registration.h"
#include "core/facade/errors.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include <QtDBus>

class TestBus : public QObject {
    Q_OBJECT

    static constexpr BusInterface asked{"/Asked", "zarvik.IAsked"}, asking{"/Asking", "zarvik.IAsking"};

    static QString ErrorOf(const std::function<void()> &work)
    {
        try {
            work();
        } catch (const BusError &e) {
            return e.Text();
        }
        return {};
    }

private slots:
    void initTestCase() { StartTestBus(); }

    void theOtherSideMayAskBackBeforeItAnswers()
    {
        BusConnection client, server;
        QVERIFY(server.TakeName("zarvik.Test"));
        QVERIFY(!client.TakeName("zarvik.Test"));
        const QString name = client.OwnerOf("zarvik.Test");
        client.Publish(asking, {{"Name", "i", "s", [](const BusCall &call) { call.Answer(QString("<%1>").arg(call.Number(0))); }}});
        QString heard;
        server.Publish(asked, {{"Greet", "s", "s", [&](const BusCall &call) { call.Answer(call.Text(0) + server.Call(call.Sender(), asking, "Name", {5}).toString()); }},
                               {"Hear", "vay", "", [&](const BusCall &call) { heard = call.Argument(0).toString() + call.Argument(1).toByteArray(); }},
                               {"Later", "", "b", [&](const BusCall &call) { QTimer::singleShot(50, &server, [call] { call.Answer(true); }); }},
                               {"Refuse", "", "", [](const BusCall &) { throw ServerError(erNoReadAccess); }},
                               {"Forget", "", "i", [](const BusCall &) {}},
                               {"Count", "", "i", {}, [] { return 3; }}});
        QCOMPARE(client.Call("zarvik.Test", asked, "Greet", {"Åsa "}).toString(), "Åsa <5>");
        client.Call(name, asked, "Hear", {QVariant::fromValue(QDBusVariant("ö")), QByteArray("x")});
        QCOMPARE(heard, "öx");
        QCOMPARE(client.Call(name, asked, "Later").toBool(), true);
        QCOMPARE(client.Property(name, asked, "Count").toInt(), 3);
        QCOMPARE(ErrorOf([&] { client.Call(name, asked, "Refuse"); }), "You do not have read access ErrCode=15");
        QCOMPARE(ErrorOf([&] { client.Call(name, asked, "Forget"); }), "No answer");
        QVERIFY(!ErrorOf([&] { client.Call(name, asked, "Greet", {5}); }).isEmpty());
        QVERIFY(!ErrorOf([&] { client.Call("zarvik.Nobody", asked, "Greet", {"x"}); }).isEmpty());
    }

    void whoeverLeavesIsNoticed()
    {
        BusConnection server;
        QStringList left;
        connect(&server, &BusConnection::Left, [&](const QString &name) { left << name; });
        auto client = std::make_unique<BusConnection>();
        QVERIFY(client->TakeName("zarvik.Leaving"));
        const QString name = server.OwnerOf("zarvik.Leaving");
        server.Watch(name);
        QVERIFY(server.OwnerOf(name) == name && left.isEmpty());
        client.reset();
        QTRY_COMPARE(left, QStringList{name});
        server.Watch(name);
        QTRY_COMPARE(left.size(), 2);
    }

    void aRegisteredProgramIsKnown()
    {
        const QString id = "{00000000-0000-0000-0000-00000000000a}";
        QCOMPARE(ServiceOfClass(id), "zarvik.C00000000_0000_0000_0000_00000000000A");
        QVERIFY(!IsClassRegistered(id));
        BusConnection running;
        QVERIFY(running.TakeName(ServiceOfClass(id)));
        QVERIFY(IsClassRegistered(id));
    }
};

TEST_CLASS(TestBus)
#include "bus.moc"
