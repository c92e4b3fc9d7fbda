#include "core/base/resources.h"
#include "core/facade/editpatient.h"
#include "core/facade/externalprintout.h"
#include "core/session/codenumber.h"
#include "server/loader.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestModelClinic : public QObject {
    Q_OBJECT

    QByteArray model_;

private slots:
    void initTestCase()
    {
        QFile file(ResourceFile("clinic/model.json"));
        QVERIFY(file.open(QFile::ReadOnly));
        model_ = file.readAll();
    }

    void anAdministratorLogsInAndRegistersAPatient()
    {
        Server server;
        const StoreCopy empty(server.Tables());
        server.Use("localhost", empty.Open());
        const auto close = qScopeGuard([&] { server.Use("localhost", nullptr); });
        Store &store = server.StoreOf("localhost");
        QVERIFY_THROWS_EXCEPTION(Error, LoadFiles(server, store, {ResourceFile("clinic/model.json")}));       // it brings no password
        QTemporaryFile own;
        QVERIFY(own.open() && own.write(QByteArray(model_).replace(R"("Password": "")", R"("Password": "first one")")) && own.flush());
        LoadFiles(server, store, {own.fileName(), ResourceFile("clinic/printouts.json")});

        QTemporaryFile sample;              // an administrator of another name would let the sample's in
        QVERIFY(sample.open() && sample.write(R"({"rows": {"SystemSetting": [{"Name": "Server", "Setting": "Sample=1"}]}})") > 0 && sample.flush());
        for (const QString &file : {sample.fileName(), ResourceFile("sample/15-attentions.json"), ResourceFile("sample/15-atccodes.json")})
            QVERIFY_THROWS_EXCEPTION(Error, LoadFiles(server, store, {file}));

        const auto session = CoSessionFacade::CreateRemote("localhost");
        QVERIFY(session->GetSampleUsers().IsEmpty());
        QCOMPARE(ErrorOf([&] { session->Login("admin", "first one", "ZRKClient", "1.0"); }), erMustChangePassword);
        session->ChangePassword("admin", "first one", "my own one");
        const Ticket ticket = session->Login("admin", "my own one", "ZRKClient", "1.0");
        QCOMPARE(std::get<0>(session->SelectUnit(ticket, session->GetUnits(ticket).Get<UnitID>("UnitID"))), adSystem);

        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset patient = patients->GetPatient(ticket, PatientID());
        patient.Edit();
        patient.Set("Name", "Prov, Tolvan");
        patient.Set("CodeNumberType", "C");
        patient.Set("CodeNumber", "191212121212");
        patient.Post();
        const PatientID id = patients->SavePatient(ticket, patient);
        QCOMPARE(patients->FindPatientID(ticket, "19121212-1212").Get<PatientID>("PatientID"), id);
        QVERIFY(!patients->GetRelativeTypes(ticket).IsEmpty());
        QVERIFY(CoExternalPrintout::CreateRemote("localhost")->GetExternalPrintouts(ticket).Locate("TypeOfPrintout", int(tpPatient)));
    }

    void identityNumbers_data()
    {
        QTest::addColumn<QString>("read");          // as it is shown, sex and birth date; nothing when it is refused
        const auto row = [](const char *typed, const char *read) { QTest::newRow(typed) << read; };
        row("191212121212", "19121212-1212 M 1912-12-12");
        row("19121212-1213", "");
        row("18991231-9804", "18991231-9804 F 1899-12-31");
        row("18990391-9810", "18990391-9810 M 1899-03-31");
        row("18990060-9802", "18990060-9802 F ?");
        row("18990230-9807", "");
        row("18991360-9807", "");
        row("20991231-9804", "");
        row("311200-0029", "311200-0029 M 1900-12-31");
        row("311200-4008", "311200-4008 F 2000-12-31");
        row("311299-4008", "311299-4008 F 1999-12-31");
        row("311258-5019", "311258-5019 M 1858-12-31");
        row("311200-0020", "");
        row("010101-0008", "010101-0008 F 1901-01-01");
        row("310200-0039", "");
        row("311299-01232", "311299-01232 ? 1899-12-31");
        row("290204-29998", "290204-29998 ? 2004-02-29");
        row("311299-01233", "");
        row("290201-11234", "");
        row("32000000001", "320000-00001 ? ?");
        row("r000001", "R000001 ? ?");
    }
    void identityNumbers()
    {
        QStringList read;
        QJsonArray types = QJsonDocument::fromJson(model_)["rows"]["CodeNumberType"].toArray();
        for (const char *const country : {"denmark", "latvia"}) {
            QFile file(ResourceFile(QString("clinic/countries/%1.json").arg(country)));
            QVERIFY(file.open(QFile::ReadOnly));
            for (const QJsonValue &type : QJsonDocument::fromJson(file.readAll())["rows"]["CodeNumberType"].toArray())
                types << type;
        }
        for (const QJsonValue &type : std::as_const(types)) {
            CodeNumberRule rule(GetCodeNumberRoot(LoadXMLText(type["Definition"].toString())));
            QString stored, shown, sex = "?";
            DateTime born;
            if (!rule.Match(QTest::currentDataTag(), stored))
                continue;
            QVERIFY(rule.GetDisplayText(stored, shown));
            rule.GetSex(stored, sex);
            read << shown << sex << (rule.GetBirthDate(stored, born) ? born.ToQDate().toString(Qt::ISODate) : "?");
        }
        QTEST(read.join(' '), "read");
    }
};

TEST_CLASS(TestModelClinic)
#include "modelclinic.moc"
