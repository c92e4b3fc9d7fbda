#include "core/facade/reportplugin.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestPluginQueries : public QObject {
    Q_OBJECT

    const QString patients = "{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0001}", diagnoses = "{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0003}";

private slots:
    void theStoredOnesAlone()
    {
        SampleClinic clinic;
        const auto server = CoReportPlugin::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), south = clinic.Open(13, 4);
        QCOMPARE(server->GetReports(anna).RecordCount(), clinic.Value("SELECT COUNT(*) FROM PluginReport").toInt());
        QVERIFY(server->GetReport(anna, patients.toLower()).Bytes("DLL").startsWith("\x7F""ELF"));
        const Recordset found = server->ExecuteQuery(anna, patients.toLower(), "patients", "name=provsson\r\n");
        QCOMPARE(found.RecordCount(), 120);
        QCOMPARE(found.Text("Name"), "Provsson, Adam");
        QCOMPARE(found.Date("BirthDate"), DateTime(QDate(2013, 1, 3)));
        QCOMPARE(server->ExecuteQuery(anna, patients, "Patients", "Name=x' OR '1'='1").RecordCount(), 0);

        // The unit is that of the session, whatever the report says.
        const QString period = "From=2000-01-01\nTo=2030-01-01\nChronic=0\nUnitID=3";
        QVERIFY(server->ExecuteQuery(anna, diagnoses, "Diagnoses", period).RecordCount() > 0);
        QCOMPARE(server->ExecuteQuery(south, diagnoses, "Diagnoses", period).RecordCount(), 0);
        clinic.Run("UPDATE UnitJournalType SET AccessType = 0 WHERE UnitID = 3 AND JournalTypeID = 7");
        QCOMPARE(server->ExecuteQuery(anna, diagnoses, "Diagnoses", period).RecordCount(), 0);

        for (const char *parameters : {"", "Name=", "Other=1"})
            QCOMPARE(ErrorOf([&] { server->ExecuteQuery(anna, patients, "Patients", parameters); }), 3);
        for (const auto &[report, query] : {std::pair(patients, "Diagnoses"), {patients, ""}, {QUuid().toString(), "Patients"}})
            QCOMPARE(ErrorOf([&] { server->ExecuteQuery(anna, report, query, "Name=p"); }), 118);
        clinic.Run("UPDATE PluginReport SET ExecSQL = ? WHERE Name = 'Patientlista'",
                   {"[Patients]\nSELECT p.PatientID FROM Patient p WHERE p.Name <> ';:Name'\n[Bad]\nSELECT p.PatientID "
                    "FROM Patient p; DELETE FROM TestPatient\n[Worse]\nDELETE FROM TestPatient"});
        QVERIFY(server->ExecuteQuery(anna, patients, "Patients", {}).RecordCount() > 120);
        QCOMPARE(ErrorOf([&] { server->ExecuteQuery(anna, patients, "Bad", {}); }), 118);
        QVERIFY_THROWS_EXCEPTION(std::exception, server->ExecuteQuery(anna, patients, "Worse", {}));
    }

    // Whoever forgets to join his tables would freeze the window. What was found until then is no answer.
    void aQueryWithoutAnEndIsBrokenOff()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Run("UPDATE PluginReport SET ExecSQL = ? WHERE Name = 'Patientlista'",
                   {"[Count]\nSELECT COUNT(*) AS Number:int FROM Patient a, Patient b, Patient c, Patient d, Patient e, Patient f\n"
                    "[List]\nSELECT a.PatientID FROM Patient a, Patient b, Patient c, Patient d "
                    "WHERE ABS(a.PatientID * b.PatientID - c.PatientID * d.PatientID) < 1\n"
                    "[Short]\nSELECT p.PatientID FROM Patient p\n[Few]\nSELECT p.PatientID FROM Patient p ORDER BY p.PatientID LIMIT 3\n"
                    "[Rows]\nSELECT a.PatientID FROM Patient a, Patient b, Patient c, Patient d"});
        const auto server = CoReportPlugin::CreateRemote("localhost");
        try {
            server->ExecuteQuery(anna, patients, "Rows", {});
            QFAIL("The memory is full");
        } catch (const FacadeError &error) {
            QVERIFY2(QString(error.what()).contains("found more than"), error.what());
        }
        QCOMPARE(server->ExecuteQuery(anna, patients, "Few", {}).RecordCount(), 3);
        clinic.store.longestQuery = std::chrono::milliseconds(300);
        for (const char *endless : {"Count", "List"})
            try {
                server->ExecuteQuery(anna, patients, endless, {});
                QFAIL(endless);
            } catch (const FacadeError &error) {
                QVERIFY2(QString(error.what()).contains("took too long"), error.what());
            }
        QVERIFY(server->ExecuteQuery(anna, patients, "Short", {}).RecordCount() > 120);
    }

    void testPatientsAreLeftOut()
    {
        SampleClinic clinic;
        const auto server = CoReportPlugin::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), nils = clinic.Login("nils");
        QCOMPARE(ErrorOf([&] { server->AddTestPatient(anna, PatientID(601)); }), 197);
        QCOMPARE(server->AddTestPatient(nils, PatientID(601)), 1);
        QCOMPARE(server->AddTestPatient(nils, PatientID(601)), 0);
        QCOMPARE(server->GetTestPatients(anna).Text("Name"), "Provsson, Agnes");
        QCOMPARE(server->ExecuteQuery(anna, patients, "Patients", "Name=provsson").RecordCount(), 119);
        QCOMPARE(ErrorOf([&] { server->DeleteTestPatient(anna, PatientID(601)); }), 197);
        QCOMPARE(server->DeleteTestPatient(nils, PatientID(601)), 1);
        QCOMPARE(server->ExecuteQuery(anna, patients, "Patients", "Name=provsson").RecordCount(), 120);
        server->SaveCustomSetting(anna, patients, "Columns=3");
        QCOMPARE(clinic.Value("SELECT CustomSettings FROM PluginReport WHERE Name = 'Patientlista'").toString(), "Columns=3");
    }
};

TEST_CLASS(TestPluginQueries)
#include "pluginqueries.moc"
