#include "server/areas/diagnoses.h"
#include "core/facade/diagnose.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
QString Codes(Recordset rows)
{
    QStringList codes;
    for (rows.First(); !rows.Eof(); rows.Next())
        codes << rows.Text("Code");
    return codes.join(' ');
}
}

class TestDiagnoses : public QObject {
    Q_OBJECT

private slots:
    void theRegisterIsSearched_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("name");
        QTest::addColumn<int>("freeText");
        QTest::addColumn<QString>("found");
        QTest::newRow("code") << "j06" << "" << 0 << "J06.0 J06.9";
        QTest::newRow("code without its dot") << "J209" << "" << 0 << "J20.9";
        QTest::newRow("beginning of a name") << "" << "AKUT b" << 0 << "J01.9 J20.9 N30.0";
        QTest::newRow("anywhere in a name") << "" << "infektion" << -1 << "J02.9 J06.9";
        QTest::newRow("both") << "J0" << "akut h" << 0 << "J02.9 J03.9";
        QTest::newRow("signs that mean something to a store") << "" << "%" << -1 << "";
        QTest::newRow("nothing asked") << " " << "" << -1 << "";
    }
    void theRegisterIsSearched()
    {
        QFETCH(const QString, code);
        QFETCH(const QString, name);
        QFETCH(const int, freeText);
        SampleClinic clinic;
        QTEST(Codes(CoDiagnose::CreateRemote("localhost")->FindDiagnoseItems(clinic.Login("anna"), 1, code, name, freeText)), "found");
    }

    void foldersAndComplementsAreFound()
    {
        SampleClinic clinic;
        const auto server = CoDiagnose::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const Recordset lists = server->GetDiagnoseLists(anna, CaseBookID(7));
        QCOMPARE(lists.RecordCount(), 2);
        QVERIFY(lists.Bool("Active"));
        QCOMPARE(server->GetDiagnoseLists(anna, CaseBookID(9)).RecordCount(), 1);
        const Recordset top = server->GetListFolders(anna, 1);
        QCOMPARE(top.Text("Code"), "E00-E90");
        const Recordset below = server->GetSubFolders(anna, top.Int("DiaFolderID"));
        QCOMPARE(Codes(below), "E03-E05 E10-E14 E65-E90");
        Recordset items = server->GetFolderItems(anna, below.Int("DiaFolderID") + 1);
        QCOMPARE(Codes(items), "E10.9 E11.3 E11.9");
        QVERIFY(items.Locate("ForceLink", "A"));
        QCOMPARE(Codes(server->GetLinkItems(anna, items.Int("DiaItemID"))), "H36.0");
        QCOMPARE(Codes(server->GetLinkFolders(anna, items.Int("DiaItemID"))), "H00-H59");
    }

    void complementsFollowTheirVersion()
    {
        SampleClinic clinic;
        const auto server = CoDiagnose::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        auto [diagnosis, complements] = server->GetDiagnosis(anna, DataRowID(2002));
        QCOMPARE(Codes(complements), "Z92.1");
        complements.Delete();
        for (const char *code : {"H36.0", "L40.5"}) {
            complements.Append();
            complements.Set("Code", code);
            complements.Post();
        }
        server->SaveDiagnosis(anna, diagnosis, complements);
        QCOMPARE(Codes(server->GetDiagnosis(anna, DataRowID(2002))[1]), "H36.0 L40.5");
        QCOMPARE(Codes(server->GetDiagnosisVersion(anna, DataRowID(2002), 1)[1]), "Z92.1");
        QCOMPARE(Codes(server->GetDiagnoses(anna, PatientID(516), CaseBookID(7))[1]), "H36.0 L40.5");
        diagnosis = server->GetDiagnoses(anna, PatientID(516), CaseBookID(7))[0];
        for (const char *name : {"One", "Two"}) {
            diagnosis.Edit();
            diagnosis.Set("Name", name);
            diagnosis.Post();
            diagnosis.Next();
        }
        QCOMPARE(ErrorOf([&] { server->SaveDiagnosis(anna, diagnosis, complements); }), 59);
    }

    void currentOnesAreCounted()
    {
        SampleClinic clinic;
        const auto server = CoDiagnose::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const auto codes = [&](int limit, int chronic) { return Codes(server->GetPatientDiagnoses(anna, PatientID(516), CaseBookID(7), limit, chronic)[0]); };
        QCOMPARE(codes(0, 0), "J06.9");
        QCOMPARE(codes(3, -1), "M17.9 E11.9 I10");
        server->DiscontinueDiagnosis(anna, DataRowID(2003), 1, UserID(12), Today(), "Over");
        QCOMPARE(codes(0, -1), "M17.9 E11.9 I48.9 J42");
        QCOMPARE(ErrorOf([&] { server->DiscontinueDiagnosis(anna, DataRowID(2003), 2, UserID(12), Today(), "Over"); }), 60);
    }
};

TEST_CLASS(TestDiagnoses)
#include "diagnoses.moc"
