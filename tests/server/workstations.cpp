#include "core/facade/answerlost.h"
#include "core/facade/childcare.h"
#include "core/facade/drfacade.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/facade/lab.h"
#include "core/facade/planner/tmclient.h"
#include "core/facade/planner/tmwaitlist.h"
#include "core/facade/prescriptions/prescdk.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/run/run.h"

// What goes wrong between the workstations of a clinic and its store.
namespace {
const QString unsaved = " Nothing was saved.", unsavedRest = " Not everything was saved. Look what is missing before you save again.";

bool IsPostgres() { return qgetenv("ZRK_TEST_STORE") == "postgres"; }

FacadeError Failure(const std::function<void()> &work)
{
    try {
        work();
    } catch (const FacadeError &error) {
        return error;
    }
    return FacadeError(-1, "no failure");
}

void InTheSameMoment(SampleClinic &clinic, const char *statement, const std::function<void()> &work)
{
    WhileAnotherWrites(clinic, clinic.Open(), 0, [&](Call &call) { call.store.Run(statement); }, work);
}
}

class TestWorkstations : public QObject {
    Q_OBJECT

private slots:
    void nobodyWaitsLongForOneThatStandsStill()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto facade = CreateDataRowFacade(clinic.server.Class(rcSkeleton).classID, "localhost");
        const Recordset typed = facade->NewDataRow(anna, PatientID(514), CaseBookID(7), UnitID(3));
        const auto asleep = clinic.copy.Open();
        asleep->Begin(true);
        if (const int taken = asleep->NextID("DataRowID"); IsPostgres())
            QVERIFY(facade->SaveDataRows(anna, typed).value > taken);           // a number is no reason to wait
        asleep->Run("DELETE FROM Patient WHERE PatientID = 514");
        const QDeadlineTimer patience(10000);
        const QString told = Failure([&] { facade->SaveDataRows(anna, typed); }).Text();
        QVERIFY2(told.startsWith("Somebody else") && told.endsWith(IsPostgres() ? unsavedRest : unsaved), qPrintable(told));
        QVERIFY(!patience.hasExpired());
        asleep->Rollback();
        QVERIFY(facade->SaveDataRows(anna, typed));
    }

    // As of two ticked records, when only the first can be signed.
    void whatWasSavedBeforeIsNotSaidToBeMissing()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto facade = CreateDataRowFacade(clinic.server.Class(rcSkeleton).classID, "localhost");
        const Recordset typed = facade->NewDataRow(anna, PatientID(514), CaseBookID(7), UnitID(3));
        const auto told = [&] {
            clinic.store.Begin(true);
            const auto end = qScopeGuard([&] { clinic.store.Rollback(); });
            return Failure([&] { clinic.store.Run("INSERT INTO UserUnit SELECT * FROM UserUnit"); }).Text();
        };
        const QString taken = "Somebody else has entered the same meanwhile. Open it again to see it.";
        QCOMPARE(told(), taken + unsaved);
        facade->SaveDataRows(anna, typed);
        QCOMPARE(told(), taken + unsavedRest);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);        // the user goes on
        QCOMPARE(told(), taken + unsaved);
    }

    void aDrugWhoseDosageIsBeingChangedIsNotDiscontinued()
    {
        if (!IsPostgres())
            return;         // the other store lets one write at a time
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        InTheSameMoment(clinic, "UPDATE PrescDk SET ChangesDataRowID = 1204 FROM pg_advisory_xact_lock(7312, hashtext('PrescDk')) "
                                "WHERE DataRowID = 1205", [&] {
            QCOMPARE(ErrorOf([&] { CoPrescDk::CreateRemote("localhost")->DiscontinuePrescription(anna, DataRowID(1204), 1, UserID(12), Today(), {}); }),
                     erModifyNotLastVersion);
        });
    }

    void aChildIsNotRegisteredAtTwoCentresAtOnce()
    {
        if (!IsPostgres())
            return;
        SampleClinic clinic;
        const Ticket lena = clinic.Login("lena");
        const auto care = CoChildCare::CreateRemote("localhost");
        Recordset row = care->NewCentreRegistration(lena);
        row.Append();
        row.Set("PatientID", 4711);
        row.Set("ChildCareCentralID", 5);
        row.Set("StartDate", Today());
        row.Post();
        InTheSameMoment(clinic,
                        "UPDATE CentreRegistration SET PatientID = 4711 FROM pg_advisory_xact_lock(7312, hashtext('ChildCare')) "
                        "WHERE PatientID = 512", [&] {
            QCOMPARE(ErrorOf([&] { care->SaveCentreRegistration(lena, row); }), erRegistrationsOverlap);
        });
    }

    void aPatientIsNotRegisteredAtTwoDesksAtOnce()
    {
        if (!IsPostgres())
            return;
        SampleClinic clinic;
        const Ticket siv = clinic.Login("siv");
        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset row = patients->GetPatient(siv, PatientID());
        row.Append();
        row.Set("Name", "Sjö, Elsa");
        row.Set("CodeNumberType", "C");
        row.Set("CodeNumber", "19880817T152");
        row.Post();
        InTheSameMoment(clinic,
                        "UPDATE Patient SET CodeNumberKey = '19880817T152' FROM pg_advisory_xact_lock(7312, hashtext('CodeNumber')) "
                        "WHERE PatientID = 512", [&] {
            QCOMPARE(ErrorOf([&] { patients->SavePatient(siv, row); }), erInvalidCodeNumber);
        });
    }

    void aPlaceOrATimeIsNotBookedAtTwoDesksAtOnce()
    {
        if (!IsPostgres())
            return;
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        auto rows = CoTmClient::CreateRemote("localhost")->BlankItem(anna);
        rows[0].Append();
        rows[0].Set("UnitID", 3);
        rows[0].Set("UserID", 12);
        rows[0].Set("AppStart", Today().AddDays(5));
        rows[0].Set("AppStop", Today().AddDays(6));
        rows[0].Post();
        rows[1].Append();
        rows[1].Set("PatientID", 516);
        rows[1].Post();
        const int before = clinic.Value("SELECT COUNT(*) FROM TmItem").toInt();
        InTheSameMoment(clinic, "UPDATE TmWItem SET TmWItemVersion = 2 FROM pg_advisory_xact_lock(7312, hashtext('Planner')) WHERE TmWaitListID = 7", [&] {
            QVERIFY(Failure([&] {
                CoTmWaitList::CreateRemote("localhost")->BookWaitingItem(anna, "{0000000C-0000-4000-8000-000000000001}", 1, rows[0], rows[1], rows[2], {});
            }).IsRowChanged());
        });
        rows[0].Set("AppStart", DateTime(QDate(2024, 6, 27), QTime(11, 0)));
        rows[0].Set("AppStop", DateTime(QDate(2024, 6, 27), QTime(12, 0)));
        rows[0].Post();
        clinic.Run("UPDATE TmItem SET CancelType = 13001 WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'");
        InTheSameMoment(clinic, "UPDATE TmItem SET CancelType = NULL FROM pg_advisory_xact_lock(7312, hashtext('Planner')) "
                                "WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'", [&] {
            QVERIFY(Failure([&] { CoTmClient::CreateRemote("localhost")->SaveItem(anna, rows[0], rows[1], rows[2], {}); }).IsRowChanged());
        });
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM TmItem").toInt(), before);
    }

    // A link makes no version, so nothing tells the editor of it.
    void aLabResultThatIsSavedKeepsTheOrderItGotMeanwhile()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto lab = CoLab::CreateRemote("localhost");
        const DataRowID result(1006);
        LabRows edited = lab->GetLabResultById(anna, result);
        edited[0].Set("Comment", "Omprov");
        edited[0].Post();
        const auto save = [&] { lab->SaveLabResult(anna, edited); };
        if (IsPostgres())
            InTheSameMoment(clinic, "WITH locked AS (UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = 1006) "
                                    "UPDATE LabResult SET OrderDataRowID = 1005 WHERE DataRowID = 1006", save);
        else
            lab->LinkResultToOrder(anna, DataRowID(1005), result), save();
        QCOMPARE(lab->GetResultOrder(anna, result).Int("OrderDataRowID"), 1005);
    }

    void aFullDiskOrALostLineIsToldInPlainWords()
    {
        SampleClinic clinic;
        Store &store = clinic.store;
        store.Begin(true);
        if (IsPostgres()) {
            const auto other = clinic.copy.Open();
            other->Begin(true);
            other->Value("SELECT pg_terminate_backend(?, 5000)", {store.Value("SELECT pg_backend_pid()").toInt()});
        } else {
            store.Value("PRAGMA max_page_count = 1");
        }
        bool readsListsAgain = false;
        const FacadeError error = Failure([&] {
            try {
                store.Put("PatientPhoto", {{"PatientID", 512}, {"Photo", QByteArray(4000000, 'x')}});
            } catch (const AnswerLost &) {
                readsListsAgain = true;
                throw;
            }
        });
        store.Rollback();
        QCOMPARE(error.Text(),
                 QString(IsPostgres() ? "The connection to the server was lost."
                         : "The disk that holds the records is full, so no further casebook can be opened: its access could not be logged. "
                           "Tell your administrator.")
                                   + unsaved);
        QCOMPARE(error.Number(), IsPostgres() ? erNotConnected : erUndefined);
        QCOMPARE(readsListsAgain, IsPostgres());
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM PatientPhoto WHERE PatientID = 512").toInt(), 0);
        if (IsPostgres())
            return;
        store.Begin(true);
        store.Value("PRAGMA query_only = ON");
        const FacadeError readOnly = Failure([&] { store.Put("PatientPhoto", {{"PatientID", 512}}); });
        store.Rollback();
        QCOMPARE(readOnly.Text(), "The place that holds the records cannot be read or written. Tell your administrator." + unsaved);
        const FacadeError nowhere = Failure([&] { Store::OpenFile("/dev/null/records.db", clinic.server.Tables()); });
        QCOMPARE(nowhere.Text(), "The records in /dev/null/records.db cannot be opened: the folder is not writable");
    }

    // The line breaks when the server has just stored it, or just before.
    void whatTheServerHasStoredIsNotReportedAsLost()
    {
        if (!IsPostgres())
            return;
        SampleClinic clinic;
        Store &store = clinic.store;
        const auto server = [database = clinic.Value("SELECT current_database()").toString()](const QStringList &commands) {
            QStringList arguments{"-d", database};
            for (const QString &command : commands)
                arguments << "-c" << command;
            return QProcess::execute("psql", arguments) == 0;
        };
        const auto save = [&](const char *photo) {
            store.Begin(true);
            store.Put("PatientPhoto", {{"PatientID", 512}, {"Photo", QByteArray(photo)}});
            store.Commit();
        };
        const auto stored = [&] { return clinic.Value("SELECT Photo FROM PatientPhoto WHERE PatientID = 512").toByteArray(); };
        // With a second server that never answers it waits, and is stopped there, after it has stored the transaction.
        QVERIFY(server({"ALTER SYSTEM SET synchronous_standby_names = 'nobody'", "SELECT pg_reload_conf()", "SELECT pg_sleep(1)"}));
        QThread *const stopping = QThread::create([&] {
            server({"SELECT pg_sleep(1)", "SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE wait_event = 'SyncRep' AND datname = CURRENT_DATABASE()"});
        });
        stopping->start();
        const QString told = Failure([&] { save("after"); }).Text();
        stopping->wait();
        delete stopping;
        QVERIFY(server({"ALTER SYSTEM RESET synchronous_standby_names", "SELECT pg_reload_conf()"}));
        QCOMPARE(told, "no failure");
        QCOMPARE(stored(), "after");

        QVERIFY(server({"CREATE FUNCTION stop() RETURNS trigger LANGUAGE plpgsql AS 'BEGIN PERFORM pg_terminate_backend(pg_backend_pid()); RETURN NULL; END'",
                        "CREATE CONSTRAINT TRIGGER stop AFTER UPDATE ON PatientPhoto DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION stop()"}));
        const FacadeError error = Failure([&] { save("before"); });
        store.Rollback();
        QCOMPARE(error.Text(), "The connection to the server was lost." + unsaved);
        QCOMPARE(stored(), "after");
    }

    void twoWhoSaveAtOnceLoseNothing()
    {
        if (!IsPostgres())
            return;         // the other store lets one write at a time
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        clinic.Run("DELETE FROM SettingBranch WHERE Branch = 'dbUser' AND UserID = 12");        // both are to write the first one
        InTheSameMoment(clinic, "INSERT INTO SettingBranch (Branch, UserID) VALUES ('dbUser', 12)", [&] {
            QCOMPARE(ErrorOf([&] { CoFrameSet::CreateRemote("localhost")->SaveBranch(anna, "dbUser", UserID(12), "mine"); }), -1);
        });
        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset photo = patients->GetPatientPhoto(anna, PatientID(512));
        photo.Set("Photo", QVariant(QByteArray("mine")));
        photo.Post();
        InTheSameMoment(clinic, "INSERT INTO PatientPhoto (PatientID) VALUES (512)", [&] {
            QCOMPARE(ErrorOf([&] { patients->SavePatientPhoto(anna, photo); }), -1);
        });

        const DataRowID id = clinic.Add(rcSkeleton, {{"Name", "First"}});
        Recordset record = clinic.Load(rcSkeleton, id);
        record.Set("Name", "Second");
        record.Post();
        InTheSameMoment(clinic, "UPDATE DataRow SET Private = 1 WHERE RecordClass = 0", [&] {
            CreateDataRowFacade(clinic.server.Class(rcSkeleton).classID, "localhost")->SaveDataRows(anna, record);
        });
        record = clinic.Load(rcSkeleton, id);
        QVERIFY(record.Bool("Private") && record.Text("Name") == "Second");
    }

    void whoComesSecondIsToldInPlainWords()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset code = patients->GetPatientCodes(anna, PatientID(512));
        code.Append();
        code.Set("PatientID", 512);
        code.Set("TermID", patients->GetCodeTerms(anna).Int("TermID"));
        code.Set("Code", "A1");
        code.Post();
        patients->SavePatientCodes(anna, code);
        const FacadeError second = Failure([&] { patients->SavePatientCodes(anna, code); });
        QVERIFY2(second.IsRowChanged() && second.Text().startsWith("Somebody else has entered the same"), qPrintable(second.Text()));

        Recordset employer = patients->GetEmployers(anna, PatientID(512));
        employer.Append();
        employer.Set("PatientID", 512);
        employer.Set("EmployerID", 999999);
        employer.Post();
        const FacadeError gone = Failure([&] { patients->SaveEmployers(anna, employer); });
        QVERIFY2(gone.IsRowChanged() && gone.Text().startsWith("Somebody else has deleted"), qPrintable(gone.Text()));
    }

    void numbersGoOnAfterThoseOfAnEarlierVersion()
    {
        if (!IsPostgres())
            return;
        SampleClinic clinic;
        const QString database = clinic.Value("SELECT current_database()").toString();
        QCOMPARE(QProcess::execute("psql", {"-d", database, "-c", "DROP SEQUENCE next_mailid", "-c", "INSERT INTO NextID VALUES ('MailID', 10600)"}), 0);
        const auto store = clinic.copy.Open();
        store->Begin(true);
        QCOMPARE(store->NextID("MailID", 3), 10601);
        QCOMPARE(store->NextID("MailID"), 10604);
        store->CountFrom("MailID", 10700);
        store->CountFrom("MailID", 10650);
        QCOMPARE(store->NextID("MailID"), 10701);
    }

    void theLanguageOfTheDatabaseDoesNotMatter()
    {
        if (!IsPostgres())
            return;
        static constexpr Table tables[] = {{"Shelf", {Key(Text("Name", 50))}}};
        Schema schema;
        schema.Add(tables[0]);
        const auto made = [&](const QString &name, const QStringList &how) {
            QProcess::execute("createdb", how + QStringList{"-T", "template0", name});
            return OpenTestStore(name, schema);
        };
        const auto swedish = made("swedish", {"--locale-provider=icu", "--icu-locale=sv-SE"});
        swedish->Begin(true);
        for (const char *name : {"a", "Z"})
            swedish->Insert("Shelf", {{"Name", name}});
        QCOMPARE(swedish->Value("SELECT MIN(Name) FROM Shelf").toString(), "Z");
        QVERIFY(Failure([&] { made("latin", {"-E", "LATIN1"}); }).Text().contains("UTF8"));
    }
};

TEST_CLASS(TestWorkstations)
#include "workstations.moc"
