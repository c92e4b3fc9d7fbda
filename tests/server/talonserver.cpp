#include "core/base/moduleid.h"
#include "core/facade/communication.h"
#include "core/facade/economy/talonlv.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"

namespace {
using T = ITalonLv;
const UnitID north(3);

Operations Talons()
{
    Operations all;
    all.Add<T>(miTalon, &T::NewTalon, &T::GetTalonVersion, &T::GetPatientTalons, &T::SaveTalon, &T::DeleteTalon, &T::GetTalon, &T::GetTalonReports, &T::GetPatientAttributes,
               &T::SavePatientAttributes, &T::GetCurrentTalons, &T::GetTalonReportData, &T::MarkTalonsReported, &T::CloseTalons,
               &T::GetSentTalons, &T::SendReport, &T::GetTalonVersions, &T::GetReportSettings,
               &T::SaveReportSettings, &T::GetPatientDiagnoses);
    return all;
}

std::shared_ptr<T> Talon() { return CoTalonLv::CreateRemote("localhost"); }
QString Sample(int number) { return QString("{0000001A-0000-4000-8000-00000000000%1}").arg(number); }

QString SaveWith(T &server, const Ticket &ticket, T::Rows rows, const QVariantMap &fields, int serialNumber = 0)
{
    for (const auto &[name, value] : fields.toStdMap())
        rows[0].Set(name, value);
    rows[0].Post();
    return server.SaveTalon(ticket, rows[0], rows[1], rows[2], rows[3], serialNumber);
}

QString SaveNew(T &server, const Ticket &ticket, const QVariantMap &fields = {}, int serialNumber = 0)
{
    QVariantMap all{{"PatientID", 517}, {"JournalTypeID", 7}, {"UnitID", 3}, {"OwnedBy", 100012}, {"Serie", "00"}, {"DiagnoseCode", "J11"}};
    all.insert(fields);
    return SaveWith(server, ticket, server.NewTalon(ticket), all, serialNumber);
}

int CountOpen(Recordset talons)
{
    talons.SetOnFilterRecord([](const Recordset &talon) { return talon.IsNull("EndDate"); });
    talons.SetFiltered(true);
    return talons.RecordCount();
}

// A 1 for each report that has left with the Talon, a 0 for each that waits
QString ReportsWith(const Ticket &ticket, int talon)
{
    QString told;
    for (Recordset reports = Talon()->GetTalonReports(ticket, Sample(talon)); !reports.Eof(); reports.Next())
        told += reports.Bool("HasLeft") ? '1' : '0';
    std::ranges::sort(told);
    return told;
}

int Report(const Ticket &ticket, const QList<int> &talons)
{
    const int id = Talon()->SendReport(ticket, "PGEvPg==", AddressID(2603), UserID(12));
    for (const int talon : talons)
        Talon()->MarkTalonsReported(ticket, {Sample(talon)}, id);
    return id;
}

void Refuse(const MessageFolders &network, const Ticket &ticket, int report)
{
    const auto outbox = CoCommunication::CreateRemote("localhost");
    const auto sent = GetZRKMessage(LoadXMLText(outbox->GetOutMessage(ticket, report)[0].Text("Msg"))).Envelope();
    network.Deliver(MessageFolders::Message("ZRKReceipt", QString("<Error>true</Error><OrgMessageID>%1</OrgMessageID>").arg(sent.Message().ID()), {},
                                            sent.ToSystem().ID()));
    outbox->GetInboxSummary(ticket);
}
}

class TestTalonServer : public QObject {
    Q_OBJECT

private slots:
    void rights() { QCOMPARE(UnguardedOperations(Talons), ""); }

    void anotherUnitAndAClosedCasebookSeeNothing()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Login("olof");
        clinic.Run("DELETE FROM UserModule WHERE UserID = 18");
        QCOMPARE(ErrorOf([&] { Talon()->GetTalon(olof, Sample(1), north); }), erNoReadAccess);
        QCOMPARE(ErrorOf([&] { Talon()->GetCurrentTalons(olof, north); }), erNoAccessToUnit);
        QCOMPARE(ErrorOf([&] { Talon()->GetTalonReportData(olof, {Sample(3)}); }), erNoReadAccess);
        QCOMPARE(ErrorOf([&] { Talon()->CloseTalons(olof, {Sample(1)}); }), erNoReadAccess);
        QCOMPARE(Talon()->GetPatientTalons(olof, UnitID(4), PatientID(517)).RecordCount(), 0);

        clinic.Run("UPDATE Talon SET JournalTypeID = 11 WHERE TalonID = ?", {Sample(1)});
        clinic.Run("UPDATE Talon SET JournalTypeID = 12 WHERE TalonID = ?", {Sample(2)});
        QCOMPARE(ErrorOf([&] { Talon()->GetTalonVersions(anna, Sample(1)); }), erNoReadAccess);
        QCOMPARE(CountOpen(Talon()->GetPatientTalons(anna, north, PatientID(517))), 1);
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), 2);
        QCOMPARE(ErrorOf([&] { Talon()->CloseTalons(anna, {Sample(2)}); }), erNoWriteAccess);
        QCOMPARE(ErrorOf([&] { Talon()->DeleteTalon(anna, Sample(2)); }), erNoWriteAccess);

        clinic.Run("UPDATE Talon SET JournalTypeID = ? WHERE TalonID = ?", {patientAdministration, Sample(1)});         // open to all
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), 3);
    }

    // Jānis Ozols came unknown, and has been identified as Karl Persson since.
    void whoIsRegisteredTwiceHasTheTalonsOfBoth()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        clinic.Run("INSERT INTO TalonPatientData (PatientID, DistrictCode) VALUES (517, '12')");
        const auto found = [&] {
            QStringList all;
            for (const PatientID patient : {PatientID(516), PatientID(517)})
                all << QString::number(Talon()->GetPatientTalons(anna, north, patient).RecordCount())
                    << QString::number(CountOpen(Talon()->GetPatientTalons(anna, north, patient))) << Talon()->GetPatientAttributes(anna, patient).Text("DistrictCode");
            return all.join(' ');
        };
        const auto named = [&] {
            const Recordset reported = Talon()->GetTalonReportData(anna, {Sample(3)})[4];
            return QStringList{reported.Text("PatientID"), reported.Text("Name"), reported.Text("CodeNumber"),
                               Talon()->GetCurrentTalons(anna, north).Text("PatientName")}.join(' ');
        };
        QCOMPARE(found() + '/' + named(), "0 0  4 2 12/517 Ozols, Jānis R000517 Ozols, Jānis");
        clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 517");
        QCOMPARE(found() + '/' + named(), "4 2  4 2 12/517 Persson, Karl 19510630T055 Persson, Karl");
    }

    void whatIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), siv = clinic.Login("siv");
        const auto added = [&](const QVariantMap &fields) { return ErrorOf([&] { SaveNew(*Talon(), anna, fields); }); };
        QCOMPARE(added({{"Serie", "01"}}), erNumberNotStated);
        QCOMPARE(added({{"DiagnoseCode", " "}}), erDiagnosisRequired);
        QCOMPARE(added({{"StartDate", QDate(2024, 6, 12)}, {"EndDate", QDate(2024, 6, 11)}}), erEndDateRequired);
        QCOMPARE(added({{"JournalTypeID", 12}}), erNoWriteAccess);
        QCOMPARE(added({{"JournalTypeID", 13}}), erOwnerNoWriteAccess);
        QCOMPARE(added({{"OwnedBy", 100018}}), erOwnerNoWriteAccess);
        QCOMPARE(added({{"UnitID", 4}}), erNoAccessToUnit);
        QCOMPARE(clinic.Value("SELECT LastNumber FROM TalonSerie").toInt(), 4);
        QCOMPARE(ErrorOf([&] { Talon()->DeleteTalon(siv, Sample(1)); }), erOthersTalon);
        QCOMPARE(ErrorOf([&] { SaveWith(*Talon(), siv, Talon()->GetTalon(siv, Sample(1), north), {{"Deleted", true}}); }), erOthersTalon);
        QCOMPARE(ErrorOf([&] { SaveWith(*Talon(), anna, Talon()->GetTalon(anna, Sample(1), north), {{"PatientID", 516}}); }), erPatientChanged);
        QCOMPARE(ErrorOf([&] { Talon()->GetTalonReportData(anna, {Sample(1)}); }), erEndDateRequired);
        QCOMPARE(ErrorOf([&] { Talon()->SaveReportSettings(clinic.Login("nils"), Talon()->GetReportSettings(anna)); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Talon()->SendReport(siv, "PGEvPg==", AddressID(2), UserID(12)); }), erMessageTypeNotTaken);
    }

    void aTalonKeepsItsNumberOwnerAndState()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), siv = clinic.Login("siv");
        const auto read = [&](const QString &id) { return Talon()->GetTalon(anna, id, north); };
        QCOMPARE(read(SaveNew(*Talon(), anna, {{"Serie", "01"}}, 100))[0].Int("Number"), 100);
        QCOMPARE(read(SaveNew(*Talon(), anna, {{"Serie", "01"}}, 7))[0].Int("Number"), 101);

        const T::Rows stale = read(Sample(2));
        Talon()->CloseTalons(siv, {Sample(2)});
        Talon()->CloseTalons(siv, {Sample(3)});
        QCOMPARE(read(Sample(3))[0].Date("EndDate"), DateTime(QDate(2024, 5, 24)));
        SaveWith(*Talon(), siv, stale, {{"Serie", "77"}, {"Number", 9}, {"OwnedBy", 100015}, {"Status", "R"}, {"Comment", "Ny"}});
        const Recordset now = read(Sample(2))[0];
        QCOMPARE(QStringList({now.Text("Serie"), now.Text("Number"), now.Text("OwnedBy"), now.Text("Status"), now.Text("Comment")}),
                 QStringList({"00", "2", "100012", "C", "Ny"}));
        QCOMPARE(now.Date("EndDate"), DateTime(QDate(2024, 6, 5)));         // on its thirtieth day
        QCOMPARE(ErrorOf([&] { SaveWith(*Talon(), anna, stale, {}); }), erModifyNotLastVersion);
        QCOMPARE(Talon()->GetTalonVersion(anna, Sample(2), 1, north)[0].Text("Comment"), "Kontrole pēc mēneša");

        // A reported one stays so when it is corrected, but has to be reported anew once it was opened again.
        const int current = Talon()->GetCurrentTalons(anna, north).RecordCount();
        SaveWith(*Talon(), anna, read(Sample(4)), {{"Comment", "Labots"}});
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), current);
        SaveWith(*Talon(), anna, read(Sample(4)), {{"EndDate", QVariant::fromValue(EmptyDate)}});
        SaveWith(*Talon(), anna, read(Sample(4)), {{"EndDate", QDate(2024, 5, 18)}});
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), current + 1);
        QCOMPARE(read(Sample(4))[0].Text("Status"), "");

        // So has one that a colleague reported while a further visit was being written into it.
        const T::Rows open = read(Sample(4));
        Talon()->MarkTalonsReported(siv, {Sample(4)}, 0);
        SaveWith(*Talon(), anna, open, {{"VisitAll", 2}});
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), current + 1);
    }

    void whatAReportToldOfInVainIsSentAnew()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const auto report = [&](int talon) { return Report(anna, {talon}); };
        const auto status = [&](int talon) { return Talon()->GetTalon(anna, Sample(talon), north)[0].Text("Status"); };
        outbox->CancelOutMessage(anna, report(4));
        QCOMPARE(Talon()->GetTalon(anna, Sample(4), north)[0].Date("Reported"), DateTime(QDate(2024, 6, 3)));      // as it was before

        const int current = Talon()->GetCurrentTalons(anna, north).RecordCount(), first = report(3), second = report(3);
        outbox->CancelOutMessage(anna, first);
        QCOMPARE(status(3), "R");               // the second tells of it still
        outbox->CancelOutMessage(anna, second);
        QCOMPARE(status(3), "C");
        QCOMPARE(Talon()->GetCurrentTalons(anna, north).RecordCount(), current);
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(anna, second));

        // Whoever opens a Talon again finds the others of its report to be reported anew.
        Report(anna, {3, 4});
        SaveWith(*Talon(), anna, Talon()->GetTalon(anna, Sample(4), north), {{"EndDate", QVariant()}});
        QCOMPARE(status(3) + status(4), "C");

        // While the folder is out of reach, nobody knows whether the agency has it.
        report(3);
        const QString out = network.Out().path();
        QVERIFY(QDir().rename(out, out + "-away"));
        SaveWith(*Talon(), anna, Talon()->GetTalon(anna, Sample(3), north), {{"EndDate", QVariant()}});
        QVERIFY(QDir().rename(out + "-away", out));
        QCOMPARE(ReportsWith(anna, 3), "0");
        outbox->GetOutboxSummary(anna);
        QCOMPARE(ReportsWith(anna, 3), "");
        SaveWith(*Talon(), anna, Talon()->GetTalon(anna, Sample(3), north), {{"EndDate", QDate(2024, 6, 14)}});

        Refuse(network, anna, report(3));
        QCOMPARE(status(3), "C");
    }

    void aCorrectionCallsBackTheReportThatWaits()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto read = [&](int talon) { return Talon()->GetTalon(anna, Sample(talon), north); };
        const auto correct = [&](const T::Rows &rows) { SaveWith(*Talon(), anna, rows, {{"VisitAll", rows[0].Int("VisitAll") + 1}}); };
        const auto states = [&] { return read(3)[0].Text("Status") + read(4)[0].Text("Status"); };

        const T::Rows former = read(3);
        correct(former);
        Report(anna, {3, 4});
        QCOMPARE(ErrorOf([&] { correct(former); }), erModifyNotLastVersion);
        QCOMPARE(states() + QString::number(network.Waiting()), "RR1");
        correct(read(3));
        QCOMPARE(states() + QString::number(network.Waiting()), "CR0");         // an earlier report has told of the fourth

        Report(anna, {3, 4});
        QVERIFY(!network.Fetch().isEmpty());
        correct(read(3));
        QCOMPARE(states(), "RR");
        Report(anna, {3});                  // sent again, since the agency has the former figures
        correct(read(3));
        QCOMPARE(states(), "CR");

        for (const bool hasLeft : {true, false}) {
            Report(anna, {3});
            QVERIFY(network.SetSilent(true));
            correct(read(3));
            QCOMPARE(states(), "RR");
            QVERIFY(!hasLeft || !network.Fetch().isEmpty());
            QVERIFY(network.SetSilent(false));
            CoCommunication::CreateRemote("localhost")->GetOutboxSummary(anna);
            QCOMPARE(states(), hasLeft ? "RR" : "CR");
        }
        QVERIFY(network.SetSilent(true));
        Report(anna, {3});                  // has no file yet
        correct(read(3));
        QCOMPARE(states(), "CR");
    }

    void aCorrectionIsReportedAgainUntilTheAgencyHasIt()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto read = [&](int talon) { return Talon()->GetTalon(anna, Sample(talon), north); };
        const auto correct = [&] { SaveWith(*Talon(), anna, read(3), {{"VisitAll", read(3)[0].Int("VisitAll") + 1}}); };
        const auto states = [&] { return read(3)[0].Text("Status") + read(4)[0].Text("Status"); };
        clinic.Run("UPDATE Talon SET Status = 'C', Reported = NULL WHERE TalonID = ?", {Sample(4)});
        const auto cancel = [&](int report) { CoCommunication::CreateRemote("localhost")->CancelOutMessage(anna, report); };
        const auto refuse = [&](int report) { network.Fetch(), Refuse(network, anna, report); };
        const auto correctAgain = [&](int) { correct(); };
        for (const std::function<void(int)> &end : QList<std::function<void(int)>>{cancel, refuse, correctAgain}) {
            const int first = Report(anna, {3, 4});
            QVERIFY(!network.Fetch().isEmpty());
            correct();
            end(Report(anna, {3, 4}));
            QCOMPARE(states(), "CR");           // the agency has the fourth as it is
            Refuse(network, anna, first);
            QCOMPARE(states(), "CC");
        }
    }

    void whatTheAgencyHasIsKnownAfterATalonWasOpenedAgain()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        Report(anna, {3});
        QVERIFY(!network.Fetch().isEmpty());
        for (const int talon : {3, 4}) {        // an earlier version of the program has reported the fourth
            for (const QVariant &end : {QVariant(), QVariant(QDate(2024, 6, 14))})
                SaveWith(*Talon(), anna, Talon()->GetTalon(anna, Sample(talon), north), {{"EndDate", end}});
            Report(anna, {talon});
            QCOMPARE(ReportsWith(anna, talon), "01");
            Talon()->DeleteTalon(anna, Sample(talon));
            QCOMPARE(ReportsWith(anna, talon), "1");
        }
    }

    void theSecondWorkstationWaitsForItsNumber()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto takeNumber = [](Call &call) {
            call.Alone("Talons");
            call.store.Run("UPDATE TalonSerie SET LastNumber = 5");
        };
        QString slower;
        if (WhileAnotherWrites(clinic, anna, miTalon, takeNumber, [&] { slower = SaveNew(*Talon(), anna); }))
            QCOMPARE(Talon()->GetTalon(anna, slower, north)[0].Int("Number"), 6);
    }
};

TEST_CLASS(TestTalonServer)
#include "talonserver.moc"
