#include "core/facade/drfacade.h"
#include "core/facade/sessionfacade.h"
#include "core/session/party.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// What the client's session and settings get from the application server itself.
class TestClientSession : public QObject {
    Q_OBJECT

private slots:
    void annaLogsIn()
    {
        SampleClinic clinic;
        TZVFrameData session;
        session.host = "localhost";
        session.ticket = clinic.Login("anna");
        session.unitID = UnitID(3);
        session.user = session.GetUser(UserDataID(100012));
        QCOMPARE(session.user.name, "Anna Berg");
        QCOMPARE(session.user.GetCodeNumberText(), "19760311-T128");
        QCOMPARE(session.GetUnit(session.unitID).eid, "0000000000031");
        QCOMPARE(session.GetUser(UserDataID(100014)).name, "Karin Lund");
        QCOMPARE(session.GetUserByUserID(UserID(14)).name, "Karin Ek");
        QVERIFY(!session.GetUserByUserID(UserID(999)));

        clinic.Run("UPDATE JournalType SET Active = 0 WHERE JournalTypeID = 13");        // what was written there can still be read
        const std::pair<int, int> access[] = {{7, 60}, {13, 12}, {12, 4}, {11, noReadAccess}, {99, noReadAccess}};
        for (const auto &[caseBook, flags] : access)
            QCOMPARE(session.GetCaseBookAccess(CaseBookID(caseBook)), flags);
        QCOMPARE(session.GetCaseBookName(CaseBookID(11)), "Psykiatri");
        QVERIFY(session.GetCaseBookUseTime(CaseBookID(23)) && session.GetCaseBookUnitPrivate(CaseBookID(10)));
        QCOMPARE(session.GetTerm(TermID(101)).termName, "Herr");
        QVERIFY(!session.GetTerm(TermID(99999)));

        const TZVPatient per = session.LoadPatient(PatientID(4712));
        QCOMPARE(GetPatientDisplayName(per), "Holm, Erik");
        QCOMPARE(per.GetAgeText(), "63 years 1 month");
        QCOMPARE(session.LoadPerson(PatientID(517)).GetCodeNumberText(), "R000517");
        QVERIFY(!session.LoadPerson(PatientID(1)));
        QVERIFY(!session.LoadPatient(PatientID(1)));
    }

    void settingsAreKeptForEachUser()
    {
        SampleClinic clinic;
        const TUserRec anna{.host = "localhost", .ticket = clinic.Login("anna"), .userID = UserDataID(100012), .unitID = UnitID(3)};
        const TUserRec bo{.host = "localhost", .ticket = clinic.Login("bo"), .userID = UserDataID(100013), .unitID = UnitID(3)};
        TZVSettings store;
        store.SetUserRec(anna);
        TRegItem *const root = store.LoadAll();
        root->GetItem("dbUser\\Module\\miLab\\Columns")->SetValue("a;b");
        store.SaveAll(*root);
        QCOMPARE(LoadSettingsForUser(anna, "dbUser\\Module\\miLab", false)->FindItem("Columns")->GetValueAsString(), "a;b");
        QVERIFY(!LoadSettingsForUser(bo, "dbUser", true)->FindItem("dbUser\\Module\\miLab\\Columns"));
    }

    void oneSaveChangesDeletesAndAdds()
    {
        SampleClinic clinic;
        const auto login = CoSessionFacade::CreateRemote("localhost");
        const Ticket anna = login->Login("anna", "prova", "ZRKClient", "1.0");
        login->SelectUnit(anna, UnitID(3));
        const auto records = CreateDataRowFacade("{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", "localhost");
        const auto add = [&](Recordset &rows, const char *name, int day) {
            rows.Append();
            CopyFieldValues(rows, records->NewDataRow(anna, PatientID(514), CaseBookID(7), UnitID(3)), {"PatientID", "JournalTypeID", "UnitID"});
            rows.Set("Name", name);
            rows.Set("Active", true);
            rows.Set("DataDate", DateTime(QDate(2024, 6, day)));
            rows.Post();
        };
        const auto names = [&] {
            Recordset rows = records->GetDataRows(anna, CaseBookID(7), PatientID(514));
            rows.SetSort("Name");
            QStringList all;
            for (rows.First(); !rows.Eof(); rows.Next())
                all << rows.Text("Name") + ' ' + rows.Text("Version");
            return all.join(", ");
        };
        Recordset rows = records->GetDataRows(anna, CaseBookID(7), PatientID(514));
        for (const auto &[name, day] : {std::pair("Hosta", 3), {"Feber", 5}, {"Holm", 5}, {"Horn", 5}})
            add(rows, name, day);
        records->SaveDataRows(anna, rows);

        rows = records->GetDataRows(anna, CaseBookID(7), PatientID(514));
        rows.SetFilter("Active = TRUE AND Name LIKE 'Ho%'");
        rows.SetFiltered(true);
        rows.SetSort("DataDate DESC, Name");
        rows.First();
        rows.Set("Name", "Holmgren");
        rows.Next();
        rows.Delete();
        QCOMPARE(rows.Text("Name"), "Hosta");
        add(rows, "Hopp", 15);
        records->SaveDataRows(anna, rows);
        QCOMPARE(names(), "Feber 1, Holmgren 2, Hopp 1, Hosta 1");

        rows = records->GetDataRows(anna, CaseBookID(7), PatientID(514));
        rows.Delete();
        add(rows, "Nobody's", 15);
        rows.Edit();
        rows.Clear("PatientID");
        rows.Post();
        QCOMPARE(ErrorOf([&] { records->SaveDataRows(anna, rows); }), 53);
        QCOMPARE(names(), "Feber 1, Holmgren 2, Hopp 1, Hosta 1");
    }
};

TEST_CLASS(TestClientSession)
#include "clientsession.moc"
