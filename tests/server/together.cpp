#include "core/session/together.h"
#include "core/facade/childcare.h"
#include "core/facade/document.h"
#include "core/facade/drfacade.h"
#include "server/statementcount.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"

namespace {
bool IsPostgres() { return qgetenv("ZRK_TEST_STORE") == "postgres"; }

class Desk {
public:
    explicit Desk(const char *login = "anna") : session(clinic, login) {}

    SampleClinic clinic;
    SampleSession session;
    const std::shared_ptr<IDRFacade> records = CreateDataRowFacade(clinic.server.Class(rcSkeleton).classID, "localhost");

    DataRowID Save(const char *name, int patient = 514) const
    {
        Recordset row = records->NewDataRow(session.ticket, PatientID(514), CaseBookID(7), UnitID(3));
        row.Set("Name", name);
        row.Set("PatientID", patient);
        row.Post();
        return records->SaveDataRows(session.ticket, row);
    }
    QString Stored()
    {
        clinic.store.Begin(false);
        const auto end = qScopeGuard([this] { clinic.store.Rollback(); });
        QStringList names;
        for (Recordset rows = clinic.store.Read("SELECT Name FROM Skeleton WHERE DataRowID >= 10000 ORDER BY DataRowID, Version"); !rows.Eof(); rows.Next())
            names << rows.Text("Name");
        return names.join(' ');
    }
    void Send()
    {
        SendAlone(clinic, session.ticket, {NewZRKMessage().Body().ZRKDocument(), UnitID(3), AddressID(1), session.user.userDataID, PatientID(4711)});
    }
};
}

class TestTogether : public QObject {
    Q_OBJECT

private slots:
    void allIsStoredOrNothing()
    {
        Desk desk;
        DataRowID learnt;
        {
            Together together;
            const DataRowID first = desk.Save("first");
            Together::Then([&] { learnt = first; });
            desk.Save("second");
            QVERIFY(!learnt);
        }
        QCOMPARE(desk.Stored(), "");
        QVERIFY(!learnt);
        {
            Together together;
            const DataRowID first = desk.Save("first");
            Together::Then([&] { learnt = first; });
            // It sees what is not stored yet, and changes it
            Recordset row = desk.records->GetDataRow(desk.session.ticket, first);
            row.Set("Name", "changed");
            row.Post();
            desk.records->SaveDataRows(desk.session.ticket, row);
            desk.Save("second");
            together.Commit();
            QVERIFY(learnt);
        }
        QCOMPARE(desk.Stored(), "first changed second");
        Together::Then([&] { learnt = {}; });
        QVERIFY(!learnt);
    }

    void whatFailsEndsItAll()
    {
        Desk desk;
        const QString told = "Nothing was saved, because a part of it could not be saved.";
        const auto textOf = [](const auto &work) {
            try {
                work();
            } catch (const Error &error) {
                return error.Text();
            }
            return QString();
        };
        {
            Together together;
            desk.Save("first");
            QCOMPARE(ErrorOf([&] { desk.Save("nobody's", 0); }), erPatientMissing);       // and the editor goes on
            QCOMPARE(textOf([&] { desk.Save("third"); }), told);
            QCOMPARE(textOf([&] { together.Commit(); }), told);
        }
        {
            Together together;
            {
                const Together part;
                desk.Save("half");
            }
            desk.Save("second");
            QVERIFY_THROWS_EXCEPTION(std::logic_error, together.Commit());
        }
        QCOMPARE(desk.Stored(), "");
        Together together;
        Together part;
        desk.Save("again");
        part.Commit();
        together.Commit();
        QCOMPARE(desk.Stored(), "again");
    }

    // An operation that finds nothing to do ends without Commit. What one has written and not committed cannot be taken back alone.
    void aCallWithoutCommitHasWrittenNothing()
    {
        Desk desk;
        for (const bool writes : {false, true}) {
            Together together;
            desk.Save("first");
            {
                const Call call(desk.clinic.store, desk.session.ticket, 0, Call::Write);
                if (writes)
                    desk.clinic.store.Run("UPDATE Skeleton SET Name = 'spoilt'");
            }
            QCOMPARE(ErrorOf([&] { together.Commit(); }), writes ? erUndefined : -1);
        }
        QCOMPARE(desk.Stored(), "first");
    }

    void messagesLeaveAfterTheLastCall()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        {
            const Together together;
            desk.Send();
        }
        QCOMPARE(folders.Waiting(), 0);
        Together together;
        desk.Send();
        desk.Send();
        QCOMPARE(folders.Waiting(), 0);
        together.Commit();
        QCOMPARE(folders.Waiting(), 2);
    }

    // Who has waited sees what the other one wrote, though he has read before.
    void aRuleHoldsBetweenTwoDesks()
    {
        Desk desk("lena");
        SampleClinic &clinic = desk.clinic;
        const Ticket ticket = desk.session.ticket;
        const auto care = CoChildCare::CreateRemote("localhost");
        WhileAnotherWrites(clinic, clinic.Open(), 0, [](Call &call) {
            call.store.Run("UPDATE CentreRegistration SET PatientID = 4711 FROM pg_advisory_xact_lock(7312, hashtext('ChildCare')) WHERE PatientID = 512");
        }, [&] {
            const Together together;
            Recordset row = care->NewCentreRegistration(ticket);
            row.Append();
            row.Set("PatientID", 4711);
            row.Set("ChildCareCentralID", 5);
            row.Set("StartDate", Today());
            row.Post();
            QCOMPARE(ErrorOf([&] { care->SaveCentreRegistration(ticket, row); }), erRegistrationsOverlap);
        });
    }

    void aLineThatBreaksInsideLosesAll()
    {
        if (!IsPostgres())
            return;
        Desk desk;
        Together together;
        desk.Save("first");
        const auto other = desk.clinic.copy.Open();
        other->Begin(true);
        other->Value("SELECT pg_terminate_backend(?, 5000)", {desk.clinic.store.Value("SELECT pg_backend_pid()").toInt()});
        QCOMPARE(ErrorOf([&] { desk.Save("second"); }), erNotConnected);
        QVERIFY(ErrorOf([&] { desk.Save("third"); }) >= 0);
        QVERIFY(ErrorOf([&] { together.Commit(); }) >= 0);
        QCOMPARE(desk.Stored(), "");
    }

    void costsFewerTripsThanItsCallsAlone()
    {
        Desk desk;
        const auto count = [&](const auto &work) {
            const qint64 before = statementsRun;
            work();
            return statementsRun - before;
        };
        const auto save = [&] { desk.Save("one"), desk.Save("two"); };
        save();
        const qint64 alone = count(save), together = count([&] {
            Together together;
            save();
            together.Commit();
        });
        QCOMPARE_LE(together, alone - 3);
    }

    void anEventLoopInsideIsAFault()
    {
        const Desk desk;
        int found = 0;
        const QScopedValueRollback fail(Together::onEvents, std::function<void()>([&] { ++found; }));
        QTest::ignoreMessage(QtCriticalMsg, "An event loop runs inside of Together");
        {
            const Together together;
            QCoreApplication::processEvents();
        }
        QVERIFY(found);
        found = 0;
        QCoreApplication::processEvents();
        QVERIFY(!found);
    }
};

TEST_CLASS(TestTogether)
#include "together.moc"
