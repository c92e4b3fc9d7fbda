#include "core/base/resources.h"
#include "server/loader.h"
#include "server/storecheck.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/clinic/scans.h"
#include "tests/support/run/run.h"
#include <QTcpServer>
#include <QTcpSocket>
#include <future>
#include <thread>

namespace {
constexpr Table first[] = {{"Shelf", {Key(Int("ShelfID")), Text("Name", 50), Text("NameFold", 50)}},
                           {"Book", {Key(Int("BookID")), Ref(Int("ShelfID"), "Shelf"), Text("Title", 20), Money("Price"), Time("Created"),
                                     OrNull(Int("CreatedBy"))}},
                           {"BookWords", {Key(Ref(Int("BookID"), "Book")), Memo("Words")}}};
constexpr Table second[] = {{"Shelf", {Key(Int("ShelfID")), Text("Name", 50), Text("NameFold", 50), Bool("Active")}},
                            {"Book",
                             {Key(Int("BookID")), Ref(Int("ShelfID"), "Shelf"), Text("Title", 20), Money("Price"), Time("Created"), OrNull(Int("CreatedBy")),
                              Ref(Int("ReaderID"), "Reader")},
                             {"unique Title WHERE Title <> ''"}},
                            {"BookWords", {Key(Ref(Int("BookID"), "Book")), Key(Text("Language", 2)), Memo("Words")}},
                            {"Reader", {Key(Int("ReaderID")), Text("Name", 50)}}};
constexpr SchemaStep steps[] = {{"Library", 1, [](Store &store) { store.Run("UPDATE Shelf SET Active = 1"); }},
                                {"Library", 2, [](Store &store) { store.Run("UPDATE Shelf SET Name = Name || '!'"); }},
                                {"Library", 3, [](Store &store) { store.Run("DELETE FROM BookWords"); }}};

// Runs the work in one transaction that stays.
template<class F> auto In(Store &store, F work)
{
    store.Begin(true);
    if constexpr (std::is_void_v<decltype(work())>) {
        work();
        store.Commit();
    } else {
        auto result = work();
        store.Commit();
        return result;
    }
}
}

class TestStore : public QObject {
    Q_OBJECT

private slots:
    void searchedTextsAreNoPatterns_data()
    {
        QTest::addColumn<QString>("wanted");
        QTest::addColumn<int>("begin");
        QTest::addColumn<int>("contain");
        QTest::newRow("percent") << "50%" << 1 << 2;
        QTest::newRow("underscore") << "_" << 0 << 1;
        QTest::newRow("backslash") << "\\" << 0 << 1;
        QTest::newRow("quote") << "o'b" << 1 << 1;
        QTest::newRow("case and blanks") << " ÅSA   b" << 1 << 1;
        QTest::newRow("nothing") << "" << 5 << 5;
    }
    void searchedTextsAreNoPatterns()
    {
        QFETCH(QString, wanted);
        SampleClinic clinic([](Server &server) { server.Add(first); });
        In(clinic.store, [&] {
            for (const char *name : {"50% off", "Only 50%", "a_b\\c", "O'Brien", "Åsa Berg"})
                clinic.store.Insert("Shelf", {{"ShelfID", clinic.store.NextID("ShelfID")}, {"Name", name}});
            SqlValues begins, contains;
            const QString begin = Store::Begins("Name", wanted, begins), contain = Store::Contains("Name", wanted, contains);
            QTEST(clinic.store.Read("SELECT Name FROM Shelf WHERE " + begin, begins).RecordCount(), "begin");
            QTEST(clinic.store.Read("SELECT Name FROM Shelf WHERE " + contain, contains).RecordCount(), "contain");
        });
    }

    void aListIsOneValue()
    {
        SampleClinic clinic;
        const auto count =
            [&](const char *where, const SqlValue &list) { return clinic.Value(QString("SELECT COUNT(*) FROM Patient "
                                                                                       "WHERE ") + where, {list}).toInt(); };
        QList<PatientID> many;
        for (int id = 100000; id < 170000; ++id)        // more than either store takes as single values
            many << PatientID(id);
        QCOMPARE(count("PatientID IN ?", SqlValue::List(many << PatientID(514) << PatientID(4711))), 2);
        QCOMPARE(count("PatientID IN ?", SqlValue::List(QList<int>())), 0);
        QCOMPARE(count("PatientID IN (512, 513, 514) AND PatientID NOT IN ?", SqlValue::List(QList{513, 9})), 2);
        QCOMPARE(count("PatientID = 512 AND PatientID NOT IN ?", SqlValue::List(QList<int>())), 1);
        const QString odd = "a\",'b\\{ā}";
        clinic.Run("UPDATE Patient SET Name = ? WHERE PatientID = 512", {odd});
        QCOMPARE(count("Name IN ?", SqlValue::List(QStringList{odd, "Berg, Anna", "x\",\"Holm, Per", "NULL"})), 2);
    }

    void readingAGrowingTableWholeIsNoticed_data()
    {
        QTest::addColumn<QString>("statement");
        QTest::addColumn<QString>("scanned");
        QTest::newRow("no index") << "UPDATE DataRow SET Deleted = 1 WHERE CanceledBy = 5" << "DataRow";
        QTest::newRow("by an index") << "UPDATE DataRow SET Deleted = 1 WHERE CancelsDataRowID = 5" << "";
        QTest::newRow("all of an index") << "SELECT COUNT(*) FROM Patient p" << "Patient";
        QTest::newRow("meant") << "SELECT COUNT(*) FROM Patient p" + QString(Store::allRows) << "";
        QTest::newRow("joined") << "SELECT 1 FROM Unit u LEFT JOIN Warning w ON w.Text = u.Name" << "Warning";
        QTest::newRow("below what grows") << "SELECT 1 FROM Unit WHERE UnitID IN (SELECT CreatedBy FROM MessageInLog)" << "MessageInLog";
        QTest::newRow("a register") << "SELECT 1 FROM Term WHERE TermName = 'x'" << "";
        QTest::newRow("index of a class") << "SELECT 1 FROM Loan c WHERE c.Title = 'x'" << "";
        QTest::newRow("index of its child") << "SELECT 1 FROM LoanPage c WHERE c.Title = 'x'" << "";
    }
    void readingAGrowingTableWholeIsNoticed()
    {
        QFETCH(QString, statement);
        static constexpr TableColumn columns[] = {Text("Title", 20)};
        static constexpr ChildTable pages[] = {{.name = "LoanPage", .key = "PageNo", .columns = columns, .indexes = {"Title"}}};
        static constexpr RecordClass loan{.number = 29, .table = "Loan", .columns = columns, .children = pages, .indexes = {"Title"}};
        SampleClinic clinic([](Server &server) { server.Add(loan); });
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            QTEST(ScannedTables(clinic.store, statement).join(','), "scanned");
        else if (statement.contains("Loan"))
            QCOMPARE(clinic.Value("SELECT COUNT(*) FROM pg_indexes WHERE indexname IN ('loan_title', 'loanpage_title')").toInt(), 2);
    }

    void onlyWrittenFieldsAreStored()
    {
        SampleClinic clinic([](Server &server) { server.Add(first); });
        Call call(clinic.store, clinic.Open(), 0, Call::Write);
        clinic.store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
        clinic.store.Insert("Shelf", {{"ShelfID", 2}, {"Name", "B"}});
        const QString books = "SELECT b.*, s.Name FROM Book b JOIN Shelf s ON s.ShelfID = b.ShelfID ORDER BY b.BookID";
        Recordset rows = clinic.store.Empty(books);
        for (const char *title : {"One", "Two", "Three"}) {
            rows.Append();
            rows.Set("Title", title);
            rows.Set("Price", 19.9);
            rows.Set("CreatedBy", 4);           // whose call it is decides the server
            rows.Set("Name", "Not a column of books");
            rows.Post();
        }
        const Applied added = call.Apply("Book", rows, {{"ShelfID", 1}});
        QCOMPARE(added.rows, 3);
        QCOMPARE(added.id, 10000);

        const QString shelf = "SELECT Name FROM Shelf WHERE ShelfID = 1";          // asked for its value first, then for its row
        QCOMPARE(clinic.store.Value(shelf).toString(), "A");
        QCOMPARE(clinic.store.Read(shelf).Text("Name"), "A");

        Recordset mine = clinic.store.Read(books), hers = clinic.store.Read(books);
        QCOMPARE(mine.Double("Price"), 19.9);
        QCOMPARE(mine.Get<UserDataID>("CreatedBy"), call.userData);
        QCOMPARE(mine.Date("Created"), call.now);
        mine.Edit();
        mine.Set("Title", "Mine");
        mine.Post();
        hers.Edit();
        hers.Set("Price", 5);
        hers.Next();
        hers.Delete();
        call.Apply("Book", mine);
        QCOMPARE(call.Apply("Book", hers).rows, 2);
        Recordset now = clinic.store.Read(books);
        QCOMPARE(now.RecordCount(), 2);
        QCOMPARE(now.Text("Title"), "Mine");
        QCOMPARE(now.Double("Price"), 5.);

        now.Edit();
        now.Set("Title", "Elsewhere");
        now.Post();
        QCOMPARE(ErrorOf([&] { call.Apply("Book", now, {{"ShelfID", 2}}); }), 1);       // the book stands on the other shelf
        QCOMPARE(ErrorOf([&] { call.Apply("Book", hers); }), 1);                        // deleted already
        QCOMPARE(ErrorOf([&] { call.Apply("Book", clinic.store.Empty("SELECT Title FROM Book")); }), 180);
    }

    void aStaleRowIsRefused()
    {
        SampleClinic clinic;
        const auto read =
            [&] { return In(clinic.store, [&] { return clinic.store.Read("SELECT PatientID, Email, WorkPhone, RowVersion FROM Patient "
                                                                         "WHERE PatientID = 514"); }); };
        Recordset one = read(), other = read();
        for (Recordset *rows : {&one, &other}) {
            rows->Edit();
            rows->Set("Email", rows == &one ? "one" : "other");
            rows->Post();
        }
        In(clinic.store, [&] { clinic.store.Apply("Patient", one); });
        clinic.store.Begin(true);
        try {
            clinic.store.Apply("Patient", other);
            QFAIL("The second change went over the first");
        } catch (const FacadeError &e) {
            QVERIFY(e.IsRowChanged());
        }
        clinic.store.Rollback();
        QCOMPARE(read().Text("Email"), "one");
    }

    // PostgreSQL would answer the COMMIT after a failed statement with a silent ROLLBACK.
    void nothingIsHalfDone()
    {
        SampleClinic clinic([](Server &server) { server.Add(first); });
        Store &store = clinic.store;
        store.Begin(true);
        store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
        store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
        QVERIFY(ErrorOf([&] { store.Value("SELECT 1"); }) >= 0);
        QVERIFY_THROWS_EXCEPTION(std::logic_error, store.Commit());
        store.Rollback();
        store.Begin(true);
        store.Insert("Book", {{"BookID", 1}, {"ShelfID", 1}});
        QVERIFY(ErrorOf([&] { store.Commit(); }) >= 0);             // there is no such shelf
        store.Rollback();
        QCOMPARE(In(store, [&] { return store.Value("SELECT (SELECT COUNT(*) FROM Book) + (SELECT COUNT(*) FROM Shelf)").toInt(); }), 0);
    }

    void aRestartedServerIsFoundAgain()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto units = [&] { return CoSessionFacade::CreateRemote("localhost")->GetUnits(anna).RecordCount(); };
        QCOMPARE(units(), 1);
        const auto other = clinic.copy.Open();
        other->Begin(true);
        other->Value("SELECT COUNT(pg_terminate_backend(pid)) FROM pg_stat_activity WHERE datname = CURRENT_DATABASE() AND pid <> pg_backend_pid()");
        other->Commit();
        QCOMPARE(units(), 1);
    }

    // Its computer still answers for a server that stands still. What was begun is not stored, and a long statement is no silence.
    void aServerThatStandsStillIsNotWaitedForForEver()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;
        QProcess server;            // the other tests need theirs
        server.start(ResourceFile("sample") + "/../../tests/support/with-postgres", {"sh", "-c", "createdb zrk; echo $PGHOST; cat"});
        QVERIFY(server.waitForReadyRead(60000));
        const QString folder = QString(server.readLine()).trimmed();
        QFile pid(folder + "/db/postmaster.pid");
        QVERIFY(pid.open(QFile::ReadOnly));
        const QString postmaster = QString(pid.readLine()).trimmed();
        const auto tell = [&](const char *signal) {
            QProcess::execute("kill", {signal, postmaster});
            QProcess::execute("pkill", {signal, "-P", postmaster});
        };
        Server tables;
        tables.Add(first);
        const auto store = Store::OpenServer(folder, "zrk", tables.Tables()), idle = Store::OpenServer(folder, "zrk", tables.Tables());
        In(*store, [&] { store->Value("SELECT 1 FROM pg_sleep(11)"); });

        store->Begin(true);
        store->Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
        QElapsedTimer waited;
        tell("-STOP");
        waited.start();
        QVERIFY_THROWS_EXCEPTION(FacadeError, idle->Begin(true));
        QVERIFY2(waited.elapsed() < 10000, qPrintable(QString::number(waited.elapsed())));
        waited.start();
        for (int panel = 0; panel < 10; ++panel)        // of the same page
            QVERIFY_THROWS_EXCEPTION(FacadeError, idle->Begin(true));
        QVERIFY2(waited.elapsed() < 1000, qPrintable(QString::number(waited.elapsed())));
        waited.start();
        QVERIFY_THROWS_EXCEPTION(FacadeError, store->Insert("Shelf", {{"ShelfID", 2}, {"Name", "B"}}));
        QVERIFY2(waited.elapsed() < 10000, qPrintable(QString::number(waited.elapsed())));
        store->Rollback();
        QVERIFY_THROWS_EXCEPTION(FacadeError, store->Begin(true));
        tell("-CONT");
        const auto isBack = [&] {
            try {
                store->Begin(false);
                store->Rollback();
                return true;
            } catch (const FacadeError &) {
                return false;
            }
        };
        QTRY_VERIFY(isBack());
        QCOMPARE(In(*store, [&] { return store->Value("SELECT COUNT(*) FROM Shelf").toInt(); }), 0);
        server.closeWriteChannel();
        server.waitForFinished();
    }

    void aHostThatDoesNotEncryptIsToldNothing()
    {
        std::promise<quint16> port;
        QByteArray asked, told;
        std::thread host([&] {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            port.set_value(server.serverPort());
            if (!server.waitForNewConnection(5000))
                return;
            const std::unique_ptr<QTcpSocket> client(server.nextPendingConnection());
            client->waitForReadyRead(5000);
            asked = client->readAll();
            client->write("N");
            client->waitForReadyRead(5000);
            told = client->readAll();
        });
        qputenv("PGPORT", QByteArray::number(port.get_future().get()));
        QVERIFY_THROWS_EXCEPTION(FacadeError, Store::OpenServer("127.0.0.1", "zrk", Schema()));
        qunsetenv("PGPORT");
        host.join();
        QCOMPARE(asked.toHex(), "0000000804d2162f");        // "May we speak encrypted?"
        QCOMPARE(told, "");
    }

    void aDamagedFileIsNoticed()
    {
        const QTemporaryDir folder;
        const QString name = folder.filePath("localhost.db");
        Server tables;
        Store::OpenFile(name, tables.Tables());
        QVERIFY(!IsDamaged(name));
        QFile file(name);
        QVERIFY(file.open(QFile::ReadWrite) && file.seek(file.size() / 2) && file.write(QByteArray(20000, 'x')) == 20000);
        file.close();
        QVERIFY(IsDamaged(name));
    }

    void storesGrowWithTheProgram()
    {
        SampleClinic clinic([](Server &server) { server.Add(first); });
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const Ticket anna = clinic.Open();
        In(clinic.store, [&] {
            clinic.store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
            clinic.store.Insert("Book", {{"BookID", 1}, {"ShelfID", 1}, {"Title", "One"}});
            clinic.store.Insert("BookWords", {{"BookID", 1}, {"Words", "In any language"}});
        });
        Server later;
        later.Add(second).Add(steps);
        for (int start = 0; start < 2; ++start) {
            const auto store = OpenTestStore(clinic.copy.Name(), later.Tables());
            const Recordset rows = In(*store, [&] { return store->Read("SELECT b.Title, b.ReaderID, s.Name, s.Active FROM Book b JOIN Shelf s ON s.ShelfID = b.ShelfID"); });
            QCOMPARE(rows.Text("Title"), "One");
            QVERIFY(rows.IsNull("ReaderID"));
            QCOMPARE(rows.Text("Name"), "A!");       // each step once
            QVERIFY(rows.Bool("Active"));
            In(*store, [&] { store->Insert("BookWords", {{"BookID", 1}, {"Language", start ? "en" : "sv"}}); });
        }
        // The older program, which still runs at another workstation, and one that starts there now.
        QCOMPARE(ErrorOf([&] { facade->GetUnits(anna); }), erVersionsDiffer);
        QCOMPARE(ErrorOf([&] { facade->Login("anna", "prova", "ZRKClient", "1.0"); }), erVersionsDiffer);
        QCOMPARE(ErrorOf([&] { clinic.copy.Open(); }), erVersionsDiffer);
        QCOMPARE(ErrorOf([&] { LoadFiles(clinic.server, clinic.store, {}); }), erVersionsDiffer);
    }

    // Two workstations are updated at once, while colleagues work with the older program.
    void nobodySavesWhileTheStoreGrows()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")        // SQLite lets one writer in at a time
            return;
        SampleClinic clinic([](Server &server) { server.Add(first); });
        const Ticket anna = clinic.Open();
        const auto colleague = clinic.copy.Open(), hasty = clinic.copy.Open();
        for (const auto &[store, patience] : {std::pair(colleague.get(), "60s"), std::pair(hasty.get(), "100ms")})
            In(*store, [&] { store->Value("SELECT set_config('lock_timeout', ?, FALSE)", {patience}); });
        Server later;
        later.Add(second).Add(steps);
        const auto update = [&] { OpenTestStore(clinic.copy.Name(), later.Tables()); };
        const auto waiting = [&] {
            return clinic.store.Value("SELECT COUNT(*) FROM pg_locks l JOIN pg_database d ON d.oid = l.database WHERE d.datname = CURRENT_DATABASE() "
                                      "AND l.locktype = 'advisory' AND NOT l.granted").toInt();
        };
        Call begun(clinic.store, anna, Call::session, Call::Write);
        auto newer = std::async(update), newest = std::async(update);
        QTRY_COMPARE(waiting(), 2);
        auto tooLate = std::async([&] { return ErrorOf([&] { Call(*colleague, anna, Call::session, Call::Write); }); });
        QTRY_COMPARE(waiting(), 3);
        for (int attempt = 0; attempt < 2; ++attempt)
            try {
                hasty->Begin(true);
                QFAIL("Saved during the upgrade");
            } catch (const FacadeError &error) {
                QCOMPARE(error.Text(), "Somebody else is writing to the records. Try again in a moment. Nothing was saved.");
            }
        hasty->Begin(false);
        QCOMPARE(ErrorOf([&] { hasty->Value("SELECT txid_current() FROM pg_advisory_xact_lock_shared(7311)"); }), erNotConnected);    // read again in a minute
        clinic.store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}});
        begun.Commit();
        newer.get();
        newest.get();
        QCOMPARE(tooLate.get(), erVersionsDiffer);
        QCOMPARE(clinic.Value("SELECT Name FROM Shelf"), "A!");
    }

    void anUpgradeThatBreaksOffKeepsNobodyFromSaving()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;
        SampleClinic clinic([](Server &server) { server.Add(first); });
        static constexpr SchemaStep lost[] = {{"Library", 1, [](Store &store) {
            store.Run("INSERT INTO Shelf (ShelfID, Name) VALUES (1, 'Half')");
            store.Value("SELECT pg_terminate_backend(pg_backend_pid())");
        }}};
        Server later;
        later.Add(second).Add(lost);
        QCOMPARE(ErrorOf([&] { OpenTestStore(clinic.copy.Name(), later.Tables()); }), erNotConnected);
        In(clinic.store, [&] { clinic.store.Insert("Shelf", {{"ShelfID", 1}, {"Name", "A"}}); });
        QCOMPARE(clinic.Value("SELECT Name FROM Shelf"), "A");
    }
};

TEST_CLASS(TestStore)
#include "store.moc"
