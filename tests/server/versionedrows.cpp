#include "server/versionedrows.h"
#include "server/links.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
constexpr TableColumn columns[] = {Ref(Int("PatientID"), "Patient"), Text("Name", 50), Text("NameFold", 50), Int("Room"), Bool("Private")};
constexpr Table children[] = {{"StayGuest", {Key(Ref(Int("UserID"), "UserAccount"))}}, {"StayMeal", {Key(Int("MealNo")), Text("Dish", 50)}}};

void OwnWhenPrivate(Call &call, const Recordset &row)
{
    if (row.Bool("Private") && call.User(row.Get<UserDataID>("CreatedBy")) != call.user)
        throw ServerError(erNoReadAccess);
}

void OneInARoom(Call &call, const Recordset &, const Recordset &now)
{
    if (call.store.Value("SELECT COUNT(*) FROM Stay WHERE Room = ? AND Room > 0 AND Deleted = 0", {now.Int("Room")}).toInt() > 1)
        throw ServerError(erRegistrationsOverlap);
}

constexpr VersionedTable stay{.name = "Stay", .key = "StayID", .version = "StayVersion", .columns = columns, .indexes = {"PatientID", "Room"},
                              .children = children, .links = lkCase, .mayRead = OwnWhenPrivate, .maySave = OneInARoom};
constexpr VersionedTable visit{.name = "Visit", .key = "VisitID", .columns = columns, .createdAsSent = true};

void Write(Recordset &rows, const QVariantMap &fields, bool append = false)
{
    append ? rows.Append() : rows.Edit();
    for (auto field = fields.begin(); field != fields.end(); ++field)
        rows.Set(field.key(), field.value());
    rows.Post();
}

QString Column(Recordset rows, const char *field)
{
    QStringList texts;
    for (rows.First(); !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join(',');
}

struct Ward {
    SampleClinic clinic{[](Server &server) { server.Add(stay).Add(visit); }};
    const VersionedTable *table = &stay;
    int user = 12;

    // One call of a client.
    template<class F> auto operator()(F work)
    {
        Call call(clinic.store, clinic.Open(user), 0, Call::Write);
        VersionedRows rows(call, *table);
        auto result = work(rows);
        call.Commit();
        return result;
    }
    Recordset Get(const QString &key = {}, int version = 0) { return (*this)([&](VersionedRows &rows) { return rows.Get(key, version); }); }
    QList<Recordset> Below(const QString &key = {},
                           int version = 0) { return (*this)([&](VersionedRows &rows) { return rows.Below(rows.Get(key, version)); }); }
    QString Save(const Recordset &row, const QList<Recordset> &below = {}) { return (*this)([&](VersionedRows &rows) { return rows.Save(row, below); }); }
    QString Add(QVariantMap fields, const QList<Recordset> &below = {})
    {
        Recordset row = Get();
        fields.insert("PatientID", fields.value("PatientID", 514));
        Write(row, fields);
        return Save(row, below);
    }
    QList<Recordset> Lists()
    {
        QList<Recordset> below = Below();
        for (const int guest : {13, 14, 13})
            Write(below[0], {{"UserID", guest}}, true);
        for (const char *dish : {"Soup", "Fish"})
            Write(below[1], {{"Dish", dish}}, true);
        Write(below[2], {{"DataRowID", 3004}});
        return below;
    }
};
}

class TestVersionedRows : public QObject {
    Q_OBJECT

private slots:
    void eachVersionKeepsItsRowsAndLinks()
    {
        Ward ward;
        const QString key = ward.Add({{"Name", "First"}, {"Room", 4}, {"CreatedBy", 100013}}, ward.Lists());
        ward.user = 14;
        Recordset row = ward.Get(key.toLower());
        QList<Recordset> below = ward.Below(key);
        Write(row, {{"Name", "Åter"}});
        below[1].Delete();
        Write(below[1], {{"Dish", "Pie"}}, true);
        below[2].Delete();
        QCOMPARE(ward.Save(row, {Recordset(), below[1], below[2]}), key);
        ward([&](VersionedRows &rows) { return rows.Change(key, {{"Room", 5}}), 0; });

        const char *const expected[] = {"First 4 13,14 1,2 Soup,Fish 3004", "Åter 4 13,14 2,3 Fish,Pie ", "Åter 5 13,14 2,3 Fish,Pie "};
        for (int version = 1; version <= 3; ++version) {
            row = ward.Get(key, version);
            below = ward.Below(key, version);
            const QStringList stored{row.Text("Name"), row.Text("Room"), Column(below[0], "UserID"), Column(below[1], "MealNo"), Column(below[1], "Dish"),
                                     Column(below[2], "DataRowID")};
            QCOMPARE(stored.join(' '), expected[version - 1]);
        }
        QCOMPARE(ward.clinic.Value("SELECT NameFold FROM Stay").toString(), "ater");
        const Recordset versions = ward([&](VersionedRows &rows) { return rows.Versions(key); });
        QCOMPARE(Column(versions, "StayVersion") + ' ' + Column(versions, "CreatedBy"), "1,2,3 100012,100101,100101");
        QCOMPARE(ErrorOf([&] { ward.Get(key, 4); }), erVersionNotFound);
        const Recordset joined = ward([&](VersionedRows &rows) {
            return rows.Get(key, 1, "p.Name AS PatientName, " + LinkCount(lkCase, "t.StayID", "t.StayVersion") + " AS Links:int",
                            "JOIN Patient p ON p.PatientID = t.PatientID");
        });
        QCOMPARE(joined.Text("PatientName") + joined.Text("Links"), "Berg, Anna1");
    }

    void whatIsRefusedChangesNothing_data()
    {
        QTest::addColumn<QVariantMap>("fields");
        QTest::addColumn<int>("error");
        QTest::newRow("stale") << QVariantMap{{"StayVersion", 1}, {"Name", "Mine"}} << int(erModifyNotLastVersion);
        QTest::newRow("stale deletion") << QVariantMap{{"StayVersion", 1}, {"Deleted", true}} << int(erModifyNotLastVersion);
        QTest::newRow("another patient") << QVariantMap{{"PatientID", 515}} << int(erPatientChanged);
        QTest::newRow("no patient") << QVariantMap{{"StayID", QVariant()}, {"Name", "New"}} << int(erPatientMissing);
        QTest::newRow("unknown key") << QVariantMap{{"StayID", QUuid::createUuid().toString()}} << int(erNoRecordAffected);
        QTest::newRow("the area's rule") << QVariantMap{{"Room", 2}} << int(erRegistrationsOverlap);
    }
    void whatIsRefusedChangesNothing()
    {
        QFETCH(QVariantMap, fields);
        Ward ward;
        ward.Add({{"Room", 2}});
        const QString key = ward.Add({{"Room", 1}});
        ward.Save(ward.Get(key), ward.Lists());
        Recordset row = ward.Get(key);
        Write(row, fields);
        QTEST(ErrorOf([&] { ward.Save(row); }), "error");
        QCOMPARE(ward.clinic.Value("SELECT CAST(SUM(StayVersion) AS BIGINT) FROM Stay").toInt(), 3);
    }

    void severalRowsAreOneSave()
    {
        Ward ward;
        const QString gone = ward.Add({{"Room", 1}}, ward.Lists()), one = ward.Add({{"Room", 2}}), other = ward.Add({{"Room", 3}});
        Recordset rows = ward([&](VersionedRows &) { return ward.clinic.store.Read("SELECT t.* FROM Stay t ORDER BY t.Room"); });
        rows.Delete();
        Write(rows, {{"Room", 3}});         // they change rooms: the rule is not asked halfway
        rows.Next();
        Write(rows, {{"Room", 2}});
        Write(rows, {{"StayID", one}, {"PatientID", 515}, {"Room", 1}}, true);      // a copy
        QList<Recordset> below = ward.Below();
        Write(below[0], {{"UserID", 15}});
        QCOMPARE(ward.Save(rows, below), one);
        QCOMPARE(ward.Get(one).Int("Room"), 3);
        QCOMPARE(ward.Get(other).Int("Room"), 2);
        QCOMPARE(ward.clinic.Value("SELECT COUNT(DISTINCT StayID) FROM StayGuest WHERE UserID = 15").toInt(), 3);
        QVERIFY(ward.Get(gone).Bool("Deleted"));
        QCOMPARE(Column(ward.Below(gone)[0], "UserID") + ' ' + Column(ward.Below(gone)[2], "DataRowID"), "13,14 3004");
    }

    void deletingIsAMark()
    {
        Ward ward;
        const QString key = ward.Add({{"Name", "First"}}, ward.Lists());
        Recordset open = ward.Get(key);
        for (int i = 0; i < 2; ++i)
            ward([&](VersionedRows &rows) { return rows.Delete(key, 1), 0; });
        QCOMPARE(ward.Get(key).Text("Name") + ward.Get(key).Text("StayVersion"), "First2");
        QVERIFY(ward.Get(key).Bool("Deleted") && !ward.Get(key, 1).Bool("Deleted"));
        Write(open, {{"Name", "Back"}});
        QCOMPARE(ErrorOf([&] { ward.Save(open); }), erDataRowDeleted);
        ward([&](VersionedRows &rows) { return rows.Erase(key), 0; });
        QVERIFY(ward.Get(key).IsEmpty());
        QVERIFY(!ward.clinic.Value("SELECT 1 FROM DataRowLink WHERE OwnerKey = ?", {key}).isValid());
    }

    void whatWasPrivateStaysSo()
    {
        Ward ward;
        const QString key = ward.Add({{"Private", true}});
        ward.user = 13;
        QCOMPARE(ErrorOf([&] { ward.Get(key); }), erNoReadAccess);
        QCOMPARE(ErrorOf([&] { ward([&](VersionedRows &rows) { return rows.Versions(key); }); }), erNoReadAccess);
        ward.user = 12;
        ward([&](VersionedRows &rows) { return rows.Change(key, {{"Private", false}}), 0; });
        ward.user = 13;
        QCOMPARE(ward.Get(key).RecordCount(), 1);
        QCOMPARE(ErrorOf([&] { ward.Get(key, 1); }), erNoReadAccess);
    }

    void documentationHasItsOwnDateAndAuthor()
    {
        Ward ward;
        ward.table = &visit;
        const DateTime then(QDate(2024, 5, 2));
        const QString key = ward.Add({{"Created", QVariant::fromValue(then)}, {"CreatedBy", 13}});
        Recordset row = ward.Get(key);
        QCOMPARE(row.Date("Created"), then);
        QCOMPARE(row.Int("CreatedBy"), 100013);
        Write(row, {{"Name", "From a list"}});
        ward.Save(row);
        QCOMPARE(ward.Get(key).Date("Created"), Now());
        QCOMPARE(ward.Get(key).Int("CreatedBy"), 100012);
        QCOMPARE(ErrorOf([&] { ward.Add({{"CreatedBy", 18}}); }), erOwnerNoWriteAccess);
    }

    void linksNameWhatExists()
    {
        SampleClinic clinic;
        Call call(clinic.store, clinic.Open(18, 4), 0, Call::Write);
        clinic.store.Run(QString("DELETE FROM DataRowLink") + Store::allRows);
        Store &store = clinic.store;
        const LinkOwner task{lkToDo, 3}, mail{lkMail, 3};
        Recordset links = ReadLinks(store, task);
        Write(links, {{"DataRowID", 3004}, {"JournalTypeID", 9}, {"ModuleID", 99}}, true);
        Write(links, {{"DataRowID", -1}, {"JournalTypeID", -100}}, true);
        for (const LinkOwner &owner : {task, task, mail})
            ReplaceLinks(store, owner, links);
        const Recordset read = ReadLinks(store, task, "ToDoID");
        QCOMPARE((QStringList{Column(read, "ToDoID"), Column(read, "JournalTypeID"), Column(read, "DataRowID"), Column(read, "ModuleID")}.join(' ')),
                 "3,3 7,-100 3004, 3,");
        DeleteLinks(store, mail);
        QCOMPARE(store.Value("SELECT " + LinkCount(lkToDo, "3") + " * 10 + " + LinkCount(lkMail, "3")).toInt(), 20);
        for (const auto &[record, casebook, error] : {std::tuple(99999, 7, erWrongLinkedDataRow), {3004, 99, erWrongLinkedCaseBook},
                                                      {0, 0, erWrongLinkedCaseBook}}) {
            Write(links, {{"DataRowID", record}, {"JournalTypeID", casebook}});
            QCOMPARE(ErrorOf([&] { ReplaceLinks(store, task, links); }), error);
        }
    }

    // Two workstations at the same moment: the second goes on when the first has ended, and sees what it wrote.
    void theSecondWriterWaits_data()
    {
        QTest::addColumn<bool>("sameRow");
        QTest::addColumn<int>("error");
        QTest::newRow("for the row") << true << int(erModifyNotLastVersion);
        QTest::newRow("for the rule") << false << int(erRegistrationsOverlap);
    }
    void theSecondWriterWaits()
    {
        QFETCH(bool, sameRow);
        Ward ward;
        const QString key = ward.Add({}), otherKey = sameRow ? key : ward.Add({});
        Recordset mine = ward.Get(key), hers = ward.Get(otherKey);
        Write(mine, {{"Room", 1}});
        Write(hers, {{"Room", 1}});
        const Ticket anna = ward.clinic.Open(), karin = ward.clinic.Open(14);
        const auto save = [&](Call &call, const Recordset &row) {
            if (!sameRow)
                call.Alone("Rooms");
            VersionedRows(call, stay).Save(row);
        };
        QSemaphore connected, go;
        int error = 0;
        const std::unique_ptr<QThread> second(QThread::create([&] {
            const std::unique_ptr<Store> store = ward.clinic.copy.Open();
            connected.release();
            go.acquire();
            error = ErrorOf([&] {
                Call call(*store, karin, 0, Call::Write);
                save(call, hers);
                call.Commit();
            });
        }));
        second->start();
        connected.acquire();
        Call call(ward.clinic.store, anna, 0, Call::Write);
        save(call, mine);
        go.release();
        second->wait(500);
        call.Commit();
        second->wait();
        QTEST(error, "error");

        Call reading(ward.clinic.store, anna, 0);
        QVERIFY_THROWS_EXCEPTION(std::logic_error, reading.Alone("Rooms"));
    }
};

TEST_CLASS(TestVersionedRows)
#include "versionedrows.moc"
