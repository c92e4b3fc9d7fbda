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
};

TEST_CLASS(TestClientSession)
#include "clientsession.moc"
