#include "core/facade/drfacade.h"
#include "core/facade/healthissue.h"
#include "core/facade/medicaladvice.h"
#include "server/numbers.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
const PatientID per(4711);
const CaseBookID general(7);

QStringList Texts(Recordset rows, const char *field)
{
    QStringList texts;
    for (rows.First(); !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts;
}
}

class TestHealthIssueServer : public QObject {
    Q_OBJECT

private slots:
    // The unit follows what is public and goes on, whoever reads it there.
    void trackingOfAUnit()
    {
        SampleClinic clinic;
        const Ticket lena = clinic.Login("lena");
        const auto issues = CoHealthIssue::CreateRemote("localhost");
        const auto tracked = [&] { return Texts(issues->GetTrackingHealthIssues(lena, UnitID(3)), "Name"); };
        const Recordset rows = issues->GetTrackingHealthIssues(lena, UnitID(3));
        QCOMPARE(Texts(rows, "Name"), QStringList("Astma"));
        QCOMPARE(rows.Text("PatientName"), "Holm, Per");
        QCOMPARE(rows.Text("ListName"), "Barn och ungdom");
        clinic.Add(220, {{"Name", "Huvudvärk"}, {"HPrivate", false}});
        clinic.Add(220, {{"Name", "Eksem"}});
        clinic.Add(220, {{"Name", "Diabetes"}, {"HPrivate", true}, {"EndDate", "2024"}});
        QCOMPARE(tracked(), QStringList("Astma"));
        const DataRowID newest = clinic.Add(220, {{"Name", "Celiaki"}, {"HPrivate", true}, {"DataDate", QVariant::fromValue(Today())}}, 514, 9);
        QCOMPARE(tracked(), QStringList({"Celiaki", "Astma"}));
        QCOMPARE(Texts(issues->GetLatestUnitHealthIssues(lena, UnitID(3), 1), "Name"), QStringList("Celiaki"));
        issues->DiscontinueHealthIssue(lena, newest, 1, UserID(17), Today(), "Well", "Today");
        QCOMPARE(tracked(), QStringList("Astma"));
        Recordset ended = issues->GetHealthIssue(lena, newest);
        ended.Clear("EndDate");
        ended.Post();
        CreateDataRowFacade(clinic.server.Class(rcHealthIssue).classID, "localhost")->SaveDataRows(lena, ended);
        QCOMPARE(tracked(), QStringList("Astma"));
        QCOMPARE(ErrorOf([&] { issues->GetTrackingHealthIssues(lena, UnitID(4)); }), 121);
    }

    void discontinuingKeepsTheRest()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto issues = CoHealthIssue::CreateRemote("localhost");
        // nor does one that has ended take the place of what goes on
        clinic.Add(220, {{"Name", "Eksem"}, {"EndDate", "2020"}, {"DataDate", QVariant::fromValue(Today())}});
        QCOMPARE(Texts(issues->GetLatestPatientHealthIssues(anna, per, general, 1), "Name"), QStringList("Astma"));
        issues->DiscontinueHealthIssue(anna, DataRowID(1501), 1, UserID(12), Today(), "Grown out of it", "June 2024");
        const Recordset row = issues->GetHealthIssue(anna, DataRowID(1501));
        QCOMPARE(row.Int("Version"), 2);
        QCOMPARE(row.Text("EndDate"), "June 2024");
        QCOMPARE(row.Text("Comment"), "Grown out of it");
        QCOMPARE(row.Text("StartDate"), "Hösten 2019");
        QVERIFY(row.Bool("HPrivate"));
        QCOMPARE(row.Int("CanceledBy"), 100012);
        QCOMPARE(issues->GetLatestPatientHealthIssues(anna, per, general, 5).RecordCount(), 0);
        QCOMPARE(Texts(issues->GetPatientHealthIssues(anna, per, general), "Name"), QStringList({"Eksem", "Astma"}));
        QCOMPARE(ErrorOf([&] { issues->DiscontinueHealthIssue(anna, DataRowID(1501), 2, UserID(12), Today(), "", ""); }), 144);
    }

    void registersOfCasebooks()
    {
        SampleClinic clinic;
        clinic.Run("INSERT INTO HealthIssueList (HealthIssuesListID, Name, Active) VALUES (2, 'Arkiv', 0)");
        clinic.Run("INSERT INTO JournalTypeHealthIssueList (JournalTypeID, HealthIssuesListID) VALUES (11, 2)");       // the northern unit may not read it
        const Ticket anna = clinic.Login("anna");
        const auto registers = CoAdminHealthIssues::CreateRemote("localhost");
        QCOMPARE(Texts(registers->GetRegisters(anna, general), "Name"), QStringList("Barn och ungdom"));
        QCOMPARE(registers->GetRegisters(anna, CaseBookID(23)).RecordCount(), 0);
        QCOMPARE(Texts(registers->GetRegisters(anna, {}), "Name"), QStringList("Barn och ungdom"));
        QCOMPARE(Texts(registers->GetRegisters(clinic.Login("bo", 4), {}), "Name"), QStringList({"Arkiv", "Barn och ungdom"}));
        QCOMPARE(registers->GetRegisterItems(anna, 1).RecordCount(), 10);
    }

    // Whom it was given is sent whole each time.
    void adviceWithItsLists()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto advices = CoMedicalAdvice::CreateRemote("localhost");
        const auto save = [&](Recordset advice, const QStringList &receivers) {
            auto [none, givenTo, givenBy] = advices->NewMedicalAdvice(anna);
            for (const QString &receiver : receivers) {
                givenTo.Append();
                givenTo.Set("GivenToText", receiver);
                givenTo.Post();
            }
            givenBy.Append();
            givenBy.Set("GivenBy", 15302);
            givenBy.Post();
            advice.Set("HealthIssuesDataRowID", 1501);
            advice.Post();
            return advices->SaveMedicalAdvice(anna, advice, givenTo, givenBy);
        };
        Recordset fresh = advices->NewMedicalAdvice(anna)[0];
        fresh.Append();
        fresh.Set("PatientID", per);
        fresh.Set("JournalTypeID", general);
        fresh.Set("UnitID", UnitID(3));
        const DataRowID id = save(fresh, {"Mor", "Skolsköterska"});
        QCOMPARE(Texts(advices->GetPatientGivenTo(anna, per, general), "GivenToText"), QStringList({"Mor", "Skolsköterska"}));
        save(advices->GetMedicalAdvice(anna, id)[0], {"Far"});
        QCOMPARE(Texts(advices->GetPatientGivenTo(anna, per, general), "GivenToText"), QStringList("Far"));
        QCOMPARE(Texts(advices->GetMedicalAdvice(anna, id)[1], "GivenToText"), QStringList("Far"));
        QCOMPARE(Texts(advices->GetMedicalAdviceVersion(anna, id, 1)[1], "GivenToText"), QStringList({"Mor", "Skolsköterska"}));
        QCOMPARE(advices->GetMedicalAdvice(anna, id)[2].Int("GivenBy"), 15302);
        clinic.Add(220, {{"Name", "Eksem"}, {"DataDate", QVariant::fromValue(Today())}});
        clinic.Add(220, {{"Name", "Krupp"}, {"DataDate", QVariant::fromValue(DateTime(QDate(2014, 2, 1)))}});
        QCOMPARE(Texts(advices->GetPatientHealthIssues(anna, per, general), "Name"), QStringList({"Eksem", "Astma", "Krupp"}));

        Recordset gone = advices->GetMedicalAdvice(anna, id)[0];
        gone.Delete();
        advices->SaveMedicalAdvice(anna, gone, gone, gone);
        QCOMPARE(advices->GetLatestMedicalAdvices(anna, per, general, 5).RecordCount(), 0);
        QCOMPARE(advices->GetPatientGivenTo(anna, per, general).RecordCount(), 0);
    }
};

TEST_CLASS(TestHealthIssueServer)
#include "healthissueserver.moc"
