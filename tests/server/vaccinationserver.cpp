#include "core/facade/attention.h"
#include "core/facade/vaccination.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestVaccinationServer : public QObject {
    Q_OBJECT

private slots:
    void codesOfWarningsAndAttentions()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto vaccinations = CoVaccination::CreateRemote("localhost");
        const auto attentions = [&](const char *categories) {
            QStringList found;
            for (Recordset rows = vaccinations->GetAttentions(anna, PatientID(515), CaseBookID(7), categories); !rows.Eof(); rows.Next())
                found << rows.Text("Category") + rows.Text("ATCCode") + (rows.Int("CancelDataRowID") ? "-" : "");
            found.sort();
            return found;
        };
        const DataRowID egg = clinic.Add(90, {{"Category", "A"}, {"ATCCode", "J07BB"}}, 515);
        QCOMPARE(attentions("A"), QStringList("AJ07BB"));
        CoAttention::CreateRemote("localhost")->CancelAttention(anna, egg, 1, UserID(12), Today(), {});
        QCOMPARE(attentions("AP"), QStringList({"AJ07BB-", "P"}));
        QCOMPARE(vaccinations->GetWarnings(anna, PatientID(514), CaseBookID(7)).RecordCount(), 3);

        // Karl Persson (516) is registered twice (519): what warns of one holds for the other.
        clinic.Add(30, {{"ATCCode", "J01CE"}}, 519);
        clinic.Add(30, {{"ATCCode", "J07BB"}}, 516);
        clinic.Add(90, {{"Category", "A"}, {"ATCCode", "J07BB"}}, 519);
        for (const PatientID patient : {PatientID(516), PatientID(519)}) {
            QCOMPARE(vaccinations->GetWarnings(anna, patient, CaseBookID(7)).RecordCount(), 2);
            QCOMPARE(vaccinations->GetAttentions(anna, patient, CaseBookID(7), "A").RecordCount(), 1);
        }
    }

    void latestDosesTaken()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto vaccinations = CoVaccination::CreateRemote("localhost");
        QCOMPARE(vaccinations->NewVaccination(anna).RecordCount(), 0);
        clinic.Add(180, {{"Name", "Koleravaccin"}, {"NotTaken", true}, {"DataDate", QVariant::fromValue(Today())}});
        const DataRowID row = clinic.Add(180, {{"Name", "TBE-vaccin"}, {"Iteration", 0}, {"DataDate", QVariant::fromValue(Today())}});
        const Recordset latest = vaccinations->GetPatientVaccinations(anna, PatientID(4711), CaseBookID(7), 2);
        QCOMPARE(latest.RecordCount(), 2);
        QCOMPARE(latest.Text("Name"), "TBE-vaccin");
        QVERIFY(!clinic.Load(180, row).IsNull("Iteration"));            // a dose without number, not an unknown one
    }

    void oneSummaryForEachUnit()
    {
        SampleClinic clinic;
        QCOMPARE(ErrorOf([&] { clinic.Add(100, {{"Text", "A second one"}}, 516); }), 64);
        clinic.Add(100, {{"Text", "Of another casebook"}}, 516, 9);
        clinic.Add(100, {{"Text", "The other unit has one"}}, 514);
    }
};

TEST_CLASS(TestVaccinationServer)
#include "vaccinationserver.moc"
