#include "core/facade/sessionfacade.h"
#include "core/session/framedata.h"
#include "core/session/userrights.h"
#include "framework/container.h"
#include "framework/errors.h"
#include "framework/macrostore.h"
#include "framework/module.h"
#include "framework/overviewstore.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/run.h"

// The stores of the framework on the real application server.
class TestOnServer : public QObject {
    Q_OBJECT

private slots:
    void sessionOfAnOrdinaryUser()
    {
        SampleClinic clinic;
        TZVFrameData session;
        session.host = "localhost";
        session.ticket = clinic.Open();
        session.unitID = UnitID(3);
        session.sessionText = CoSessionFacade::CreateRemote(session.host)->GetSessionText(session.ticket);
        session.user.userDataID = session.GetUserByUserID(UserID(12)).userDataID;
        QVERIFY(session.user.userDataID.value > 100000);

        TZVUserRights rights;
        rights.Load(session.host, session.ticket, session.sessionText);
        QVERIFY(rights.IsModuleAllowed(miDiagnose));
        QString customer;
        QVERIFY(rights.GetInfoValue("CustomerID", customer) && !customer.isEmpty());

        TMactoListCommand store;
        store.AddMacro(true, "Visit", "miLab;mcOverView;-1:", "{A}", 1);
        store.Attach(true, session.unitID, "{A}");
        store.Save();
        QCOMPARE(TMactoListCommand().GetAttached(true, session.unitID), QStringList{"{A}"});
        QVERIFY_THROWS_EXCEPTION(FacadeError, SaveUserOverview(ovCommon, "Everybody's", -1, "x", ""));
        QCOMPARE(FillOverviewList(ovCommon).size(), 1);         // that of the sample clinic

        TZVError::WriteLog("report");
        SendStoredErrorReports();
        clinic.store.Begin(false);
        QCOMPARE(clinic.store.Value("SELECT COUNT(*) FROM ErrorReport").toInt(), 1);
        clinic.store.Rollback();
    }

    void whoReadsACasebookIsWrittenDown()
    {
        OpenCaseBook casebook;
        const auto open = [&](int type) {
            auto container = std::make_unique<TZVFramesetContainer>(type > 0 ? ckCaseBook : ckPatAdmin);
            container->GetParty()->SetPatient(casebook.party.GetPatient());
            container->GetParty()->SetCaseBookID(CaseBookID(type));
            container->FirstActivation();
            return container;
        };
        const auto count = [&](const char *where) {
            casebook.clinic.store.Begin(false);
            const int rows = casebook.clinic.store.Value(QString("SELECT COUNT(*) FROM CasebookAccess WHERE CloseDateTime ") + where).toInt();
            casebook.clinic.store.Rollback();
            return rows;
        };
        auto container = open(7);
        QCOMPARE(count("IS NULL"), 1);
        container.reset();
        QCOMPARE(count("IS NULL"), 0);
        QCOMPARE(count("IS NOT NULL"), 1);
        open(patientAdministration.value);
        QCOMPARE(count("IS NOT NULL"), 2);
        casebook.session.ticket = Ticket("not mine");
        QVERIFY_THROWS_EXCEPTION(FacadeError, open(7));
    }
};

TEST_CLASS(TestOnServer)
#include "onserver.moc"
