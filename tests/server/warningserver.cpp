#include "core/facade/attention.h"
#include "core/facade/drfacade.h"
#include "core/facade/prescriptions/atccode.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/facade/warning.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestWarningServer : public QObject {
    Q_OBJECT

private slots:
    void currentOnes()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto warnings = CoWarning::CreateRemote("localhost");
        const PatientID patient(514);
        QCOMPARE(warnings->GetWarningCount(anna, patient, CaseBookID(9)), 3);       // of every casebook
        QCOMPARE(warnings->GetLatestWarnings(anna, patient, CaseBookID(7), 2).RecordCount(), 2);
        warnings->CancelWarning(anna, DataRowID(3003), 1, UserID(12), Today(), "Gone");
        QCOMPARE(ErrorOf([&] { warnings->CancelWarning(anna, DataRowID(3003), 2, UserID(12), Today(), "Again"); }), 38);
        QCOMPARE(warnings->GetLatestWarnings(anna, patient, CaseBookID(7), 2).Text("Text"), "Penicillin");
        QCOMPARE(warnings->GetWarningCount(anna, patient, CaseBookID(7)), 2);
    }

    void oneWithoutTextAndCodeIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto rows = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        Recordset fresh = rows->NewDataRow(anna, PatientID(514), CaseBookID(7), UnitID(3));
        fresh.Set("Comment", "Only this");
        fresh.Post();
        QCOMPARE(ErrorOf([&] { rows->SaveDataRows(anna, fresh); }), 62);
        Recordset stored = rows->GetDataRow(anna, DataRowID(3003));
        stored.Set("Text", "");
        stored.Post();
        QCOMPARE(ErrorOf([&] { rows->SaveDataRows(anna, stored); }), 62);
        QCOMPARE(rows->GetDataRow(anna, DataRowID(3003)).Int("Version"), 1);
    }

    void attentions()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto attentions = CoAttention::CreateRemote("localhost");
        const PatientID maria(515);
        QCOMPARE(attentions->GetAttentionCount(anna, maria, CaseBookID(9)), 1);
        attentions->CancelAttention(anna, DataRowID(9001), 1, UserID(12), Today(), "Born");
        QCOMPARE(ErrorOf([&] { attentions->CancelAttention(anna, DataRowID(9001), 2, UserID(12), Today(), "Again"); }), 61);
        QCOMPARE(attentions->GetAttentionCount(anna, maria, CaseBookID(7)), 0);
        QCOMPARE(ErrorOf([&] { clinic.Add(90, {{"Category", "N"}, {"Comment", "Only this"}}); }), 62);
    }

    void aWarningAgainstASubstanceHoldsForEachOfItsCodes()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Run("INSERT INTO AtcCode (AtcCode, Description) VALUES ('C01EB16', 'ibuprofen'), ('M02AA13', 'ibuprofen')");
        clinic.Add(30, {{"Text", "Swollen lips"}, {"ATCCode", "C01EB16"}, {"ATCCodeDesc", "ibuprofen"}}, 515);
        const Recordset warnings = CoPrescSV::CreateRemote("localhost")->GetWarningATCCodes(anna, PatientID(515), CaseBookID(7));
        QCOMPARE(WarningsAgainst(warnings, {"M01AE01", "M02AA13"}), QStringList("Swollen lips"));
        QCOMPARE(WarningsAgainst(warnings, {"M01AE02"}), QStringList());
    }

    void drugCodesByLevel()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto codes = CoATCCode::CreateRemote("localhost");
        QCOMPARE(codes->GetATCCode(anna, "").Text("AtcCode"), "A");
        const Recordset below = codes->GetATCCode(anna, "N02");
        QCOMPARE(below.RecordCount(), 2);
        QCOMPARE(below.Text("AtcCode"), "N02A");
        QCOMPARE(codes->GetATCCode(anna, "N02BE01").RecordCount(), 0);
        QVERIFY(codes->GetATCCodes(anna, 0).RecordCount() > 100);
    }
};

TEST_CLASS(TestWarningServer)
#include "warningserver.moc"
