#include "core/base/tags.h"
#include "core/bus/registration.h"
#include "core/facade/intsrv.h"
#include "core/facade/reportplugin.h"
#include "tests/intsrv/desktop.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"

namespace {
struct Listener {
    Listener(const BusInterface &object, const BusInterface &events)
    {
        connection.Listen(bus::hub, events);
        QObject::connect(&connection, &BusConnection::Heard, [this](const QString &event, const QVariantList &arguments) {
            QStringList line{event};
            for (const QVariant &argument : arguments)
                line << argument.toString();
            heard << line.join(' ');
        });
        connection.Call(bus::hub, object, "Connect");
    }
    BusConnection connection;
    QStringList heard;
};
}

class TestHub : public QObject {
    Q_OBJECT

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

    void answersWithThePatientInFront()
    {
        Desktop desk;
        BusConnection outside;
        const auto parse = [&](const char *text) { return outside.Call(bus::hub, bus::server, "Parse", {text}).toString(); };
        QCOMPARE(desk.Text("lblZrkConnected"), "ZRK is connected");
        QCOMPARE(parse("<#P_ID> <#P_NAME>"), "4711 Holm, Per");
        desk.Show(4712);            // nobody listens, so nobody is told
        QCOMPARE(parse("<#P_ID>"), "4712");
        QCOMPARE(outside.Call(bus::hub, bus::server, "ZRKLoggedIn").toBool(), true);
        QCOMPARE(outside.Call(bus::hub, bus::server, "Execute", {"[OPEN;6;NEW;]"}).toInt(), 7);
        QCOMPARE(desk.commands, QStringList{"[OPEN;6;NEW;]"});
        QCOMPARE(outside.Call(bus::hub, bus::server, "ZRKBusyState").toBool(), true);
        QCOMPARE(outside.Property(bus::hub, bus::hubWindow, "ZRK_CONNECTED").toInt(), 1);

        // A run keeps the patient with whom it began.
        BusConnection run;
        QCOMPARE(run.Call(bus::hub, bus::server, "ParseGuarded", {"<#P_ID>"}).toString(), "4712");
        desk.Show(4711);
        QCOMPARE(parse("<#P_ID>"), "4711");
        QCOMPARE(run.Call(bus::hub, bus::server, "ParseGuarded", {"<#P_ID>"}).toString(), "4712");

        QVERIFY(!ErrorOf([&] { outside.Call(bus::hub, bus::mainServer, "UnSubscribe"); }).isEmpty());
        QVERIFY(!ErrorOf([&] { outside.Call(bus::hub, bus::mainServer, "SetState", {"<ZRKINSCOMDOC/>"}); }).isEmpty());
        desk.connection.Call(bus::hub, bus::mainServer, "UnSubscribe");
        QCOMPARE(parse("<#P_ID> #FUNCTION."), "<#P_ID> #FUNCTION.");
        QCOMPARE(desk.Text("lblError"), "ERROR, Parser ver:1.04 ,XMLDoc ver:");
        QCOMPARE(outside.Call(bus::hub, bus::server, "Execute", {"[HELP]"}).toInt(), -1);
        QCOMPARE(outside.Call(bus::hub, bus::server, "ZRKLoggedIn").toBool(), false);
        QVERIFY(!ErrorOf([&] { outside.Call(bus::hub, bus::server, "ZRKBusyState"); }).isEmpty());
    }

    void fillsTemplates_data()
    {
        QTest::addColumn<QString>("result");
        const auto row = [](const char *text, const char *result) { QTest::newRow(text) << result; };
        row("no tag", "no tag");
        row("<#P_NAME> / <#USER_NAME>", "Holm, Per Erik / Anna Berg");
        row("<<#p_name><#UNIT_DISTRICTNAME>>", "<>");
        row("<#PARTY_TYPE><#JOURNAL_ID> <#JOURNAL_ALLOWNEW> <#P_INTERPRETERNEEDED>", "7 True False");
        row("<#FUNCTION.NAME_MARK.<#P_NAME>|<#P_NMARK>>", "Holm, Per *Erik");
        row("<#FUNCTION.NAME_MARK.<#P_NAME>|11>", "Holm,* Per Erik");
        row("<#FUNCTION.NAME_MARK.Aa Bb Cc|21> <#FUNCTION.NAME_MARK.Aa Bb|01> <#FUNCTION.OTHER.x>", "Aa *Bb Cc Aa Bb NotHandled");
        row("<#UNIT_CODESYS.EAN> <#UNIT_CODESYS.Arbets> <#USER_CODESYS.Förskrivarkod>", "0000000000031 900003 9000012");
        row("<#PATIENT_CODESYS.Patientkort><#UNIT_CODESYS.Nothing><#UNIT_CODESYS>", "");
        row("<#PATIENT_ADDRESS1> <#P_ID>", "c/o <#PATIENT_ADDRESS1> 4712");
        row("<#P_A_CITY> <#P_ACTIVEADDRESS_ADDRESSPHONE><#U_INITIAL> <#UNIT_NAME>", "Västerby AB Norra enheten");
        row("<#DOCVER> <#INTSRVVER>", "1.04 1.0.0.0");
    }
    void fillsTemplates()
    {
        Desktop desk;
        desk.clinic.Run("UPDATE PatientAddress SET Address1 = 'c/o <#PATIENT_ADDRESS1>' WHERE PatientID = 4712");
        desk.Show(4712);
        QFETCH(QString, result);
        QCOMPARE(BusConnection().Call(bus::hub, bus::server, "Parse", {QString(QTest::currentDataTag())}).toString(), result);
    }

    void filesAndRecordsOfOneTemplate()
    {
        Desktop desk;
        int reads = 0;
        const auto usual = CoIntSrv::Provide([&](const QString &) -> std::shared_ptr<IIntSrv> { throw Error("not connected"); });
        RemoteClasses::Provide(IIntSrv::remoteName, [&](const QString &host) { ++reads; return usual(host); });
        const auto parse = [&](const char *text) { return desk.connection.Call(bus::hub, bus::server, "Parse", {text}).toString(); };
        desk.SendState();
        QCOMPARE(parse("<#P_TITLE><#P_EMAIL><#P_CITY><#P_ZIPCODE><#P_STATE><#P_CODESYS.Patientkort><#P_CODESYS.x>").right(7), "K4711-1");
        QCOMPARE(reads, 3);
        RemoteClasses::Provide(IIntSrv::remoteName, usual);

        const QStringList names = parse("<#WINDOW_TEMPDIR>|<#WINDOW_TEMPFILENAME.txt>|<#WINDOW_TEMPFILENAMEANDDIR.txt>|<#WINDOW_TEMPFILENAMEANDDIR.xml>").split('|');
        QVERIFY(names[0].endsWith('/') && QFile::exists(names[0] + names[1]) && names[1].endsWith(".txt"));
        QCOMPARE(names[2], names[1]);
        QVERIFY(names[3].startsWith(names[0]) && names[3].endsWith(".xml"));
        QFile::remove(names[0] + names[1]);
        QFile::remove(names[3]);
        QVERIFY(parse("<#LIST_OF_TAGS>").startsWith("<#USER_NAME>\r\n<#USER_ID>\r\n"));
    }

    void manyQuestionsAtOnceAskTheClientLittle()
    {
        Desktop desk;
        BusConnection outside;
        int answered = 0;
        for (int i = 0; i < 2000; ++i)
            outside.Ask(bus::hub, bus::server, "Parse", {"<#P_ID>"}, this, [&](const auto &answer) { answered += answer().toString() == "4711"; });
        QTRY_COMPARE_WITH_TIMEOUT(answered, 2000, 60000);
        QVERIFY(desk.counts.size() < 1000);
    }

    void listenersHearWhatHappens()
    {
        Desktop desk;
        desk.SendState();
        auto first = std::make_unique<Listener>(bus::event, bus::events), second = std::make_unique<Listener>(bus::event2, bus::events2);
        QCOMPARE(desk.counts, (QList{1, 2}));
        QCOMPARE(desk.Text("lblNumClients"), "2 Clients connected");
        QVERIFY(!ErrorOf([&] { first->connection.Call(bus::hub, bus::event, "Connect"); }).isEmpty());
        const auto tell = [&](const char *what, const QVariantList &arguments) { desk.connection.Call(bus::hub, bus::mainServer, what, arguments); };
        tell("ChangeData", {3, 1501});
        tell("NewData_WithData", {2, "<doc/>"});
        desk.SendState();
        QTRY_COMPARE(second->heard, QStringList({"OnChangeData 3 1501", "OnNewData_WithData 2 <doc/>", "OnStateChange"}));
        QCOMPARE(first->heard, QStringList({"OnChangeData 3", "OnNewData_WithData 2 <doc/>", "OnStateChange"}));
        second.reset();
        QTRY_COMPARE(desk.Text("lblNumClients"), "1 Clients connected");
        first->connection.Call(bus::hub, bus::event, "Disconnect");
        QTRY_COMPARE(desk.counts, (QList{1, 2, 0}));
    }

    void reportProgramsWorkInTheNameOfTheUser()
    {
        class Reports : public IReportPlugin {
        public:
            Recordset GetReports(const Ticket &) override { return {}; }
            Recordset GetReport(const Ticket &, const QString &) override { return {}; }
            Recordset ExecuteQuery(const Ticket &, const QString &report, const QString &query, const QString &parameters) override
            {
                Recordset rows(QList<FieldDef>{{"Text", FieldType::String, 50}});
                rows.AddRow({report + query + parameters});
                return rows;
            }
            Recordset GetTestPatients(const Ticket &) override { return {}; }
            int AddTestPatient(const Ticket &, PatientID) override { return 0; }
            int DeleteTestPatient(const Ticket &, PatientID) override { return 0; }
            void SaveCustomSetting(const Ticket &, const QString &, const QVariant &) override {}
        };
        Desktop desk;
        const auto usual = CoReportPlugin::Provide([](const QString &) { return std::make_shared<Reports>(); });
        const auto end = qScopeGuard([&] { RemoteClasses::Provide(IReportPlugin::remoteName, usual); });
        BusConnection report;
        Recordset rows = Recordset::Load(report.Call(bus::hub, bus::reportPlugin, "ExecuteQuery", {"{A}", "Patients", "Name=x"}).toByteArray());
        rows.First();
        QCOMPARE(rows.Text("Text"), "{A}PatientsName=x");
        const auto send = [&](int address) { return report.Call(bus::hub, bus::reportPlugin, "SendMessage", {"<Body><ZRKDocument/></Body>", address}).toInt(); };
        const int id = send(1);
        QCOMPARE(desk.clinic.Value("SELECT CreatedBy FROM MessageOut WHERE MsgOutID = ?", {id}).toInt(), 100012);
        QCOMPARE(ErrorOf([&] { send(4); }), "EID not specified for selected Address ErrCode=153");
        QCOMPARE(report.Call(bus::hub, bus::reportPlugin, "Parse", {"<#INTSRVVER>"}).toString(), "No version");
        desk.connection.Call(bus::hub, bus::mainServer, "UnSubscribe");
        QVERIFY(!ErrorOf([&] { BusConnection().Call(bus::hub, bus::reportPlugin, "ExecuteQuery", {"{A}", "Patients", ""}); }).isEmpty());
    }

    void modulesOfOtherMakersAreStarted()
    {
        Desktop desk;
        Answers answers;
        const auto execute = [&](int module, const char *data) { desk.connection.Call(bus::hub, bus::mainServer, "Execute", {module, data, 0}); };
        desk.SendState();
        execute(7, "");
        QTRY_COMPARE(answers.texts, QStringList{"External module not installed."});

        BusConnection runner;
        QString version = "other", text, patient;
        runner.Publish(bus::extClient, {
            {"ExtVersion", "", "s", [&](const BusCall &call) { call.Answer(version); }},
            {"Execute", "s", "", [&](const BusCall &call) {
                 text = call.Text(0).mid(38);
                 desk.Show(4712);           // the user is quicker than the program
                 desk.SendState();
                 runner.Call(bus::hub, bus::server, "ParseGuarded", {call.Text(0).left(38)});
                 patient = runner.Call(bus::hub, bus::server, "ParseGuarded", {"<#P_ID>"}).toString();
             }},
            {"GetMiniModuleString", "s", "s", [&](const BusCall &call) { call.Answer(QString::number(call.Text(0).size())); }},
        });
        QVERIFY(runner.TakeName(ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}")));
        execute(6, "");
        QTRY_COMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts.last(), "Vrong version of ZRKExtCommon.exe");
        version = "1.0.0.0";
        execute(6, "<#SEND_P_NAME>=Holm & Søn, Per\r\n<#SEND_P_ID>=4711\r\nnothing");
        QTRY_COMPARE(patient, "4711");
        QVERIFY(PlainValue(text).contains("<DATA>Holm & Søn, Per;4711</DATA>") && !text.contains("Holm &"));
        QVERIFY(desk.connection.Call(bus::hub, bus::mainServer, "GetMiniModuleString", {5}).toString().toInt() > 100);
        QCOMPARE(MergeTemplateData("&lt;#A&gt; <#A>", "<#A>=x<y", false), "x&lt;y <#A>");
        QCOMPARE(MergeTemplateData("&lt;#A&gt;;&lt;#B&gt;", "<#A>=Bo & <#B>\n<#B>=12", false), "Bo &amp; &lt;#B&gt;;12");
    }
};

TEST_CLASS(TestHub)
#include "hub.moc"
