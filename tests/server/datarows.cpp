#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
constexpr TableColumn columns[] = {Text("Name", 100), Money("Fee"), Day("Since"), Int("Order_"), OrNull(Int("AddressID")),
                                   OrNull(Int("ReferredBy")), Memo("Comment")};
constexpr TableColumn itemColumns[] = {Text("Value", 20), Blob("Picture")};
constexpr ChildTable children[] = {{"FindingItem", "ItemID", itemColumns}};
void MayDelete(Call &call, DataRowID id)
{
    if (call.store.Value("SELECT Name FROM Finding WHERE DataRowID = ? AND Version = 1", {id}) == "Kept")
        throw ServerError(erHasLinkedDocuments);
}
constexpr RecordClass finding{29, "Finding", "{00000000-0000-0000-0000-000000000020}", erDiagnosisCanceled, columns, children, {}, MayDelete};

// One call of a user at a unit; committed when it succeeds.
class Caller {
public:
    Caller(SampleClinic &clinic, int user = 12, int unit = 3) : clinic_(clinic), ticket_(clinic.Open(user, unit)) {}

    template<class F> auto Do(F work)
    {
        Call call(clinic_.store, ticket_, finding.Module(), Call::Write);
        DataRows rows(call);
        if constexpr (std::is_void_v<decltype(work(rows))>) {
            work(rows);
            call.Commit();
        } else {
            auto result = work(rows);
            call.Commit();
            return result;
        }
    }
    Recordset New(int casebook = 7, int patient = 514)
    {
        Recordset rows = Do([&](DataRows &r) { return r.New(finding, PatientID(patient), CaseBookID(casebook), unit); });
        rows.Edit();
        rows.Set("Name", "First");
        rows.Post();
        return rows;
    }
    Recordset Get(DataRowID id, int version = -1) { return Do([&](DataRows &r) { return r.GetVersion(finding, id, version); }); }
    DataRowID Save(const Recordset &rows, const QList<Recordset> &items = {}) { return Do([&](DataRows &r) { return r.Save(finding, rows, items); }); }
    DataRowID Add(int casebook = 7) { return Save(New(casebook)); }
    void Change(DataRowID id, const char *field, const QVariant &value)
    {
        Recordset rows = Get(id);
        rows.Edit();
        rows.Set(field, value);
        rows.Post();
        Save(rows);
    }
    int Seen(int casebook = 7, int patient = 514)
    {
        return Do([&](DataRows &r) { return r.List(finding, PatientID(patient), CaseBookID(casebook)); }).RecordCount();
    }

    UnitID unit{3};

private:
    SampleClinic &clinic_;
    Ticket ticket_;
};

void AddFinding(Server &server)
{
    server.Add(finding);
}
}

class TestDataRows : public QObject {
    Q_OBJECT

private slots:
    void everySaveIsAVersion()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        Recordset rows = anna.New();
        rows.Edit();
        rows.Set("Fee", 12.34);
        rows.Set("Since", DateTime(QDate(1752, 1, 31)));
        rows.Set("Order", 7);
        rows.Set("Comment", "");
        rows.Set("AddressID", 0);
        rows.Set("ReferredBy", 14);
        rows.Post();
        const DataRowID id = anna.Save(rows);
        anna.Change(id, "Name", "O'Brien \\ 100% _?; DROP TABLE Finding --");
        const Recordset now = anna.Get(id), before = anna.Get(id, 1);
        QCOMPARE(now.Int("Version"), 2);
        QCOMPARE(now.Text("Name"), "O'Brien \\ 100% _?; DROP TABLE Finding --");
        QCOMPARE(now.Double("Fee"), 12.34);
        QCOMPARE(now.Date("Since").ToQDate(), QDate(1752, 1, 31));
        QCOMPARE(now.Int("Order"), 7);
        QCOMPARE(now.Value("Comment"), QVariant(""));
        QVERIFY(now.IsNull("AddressID"));
        QCOMPARE(now.Get<UserDataID>("ReferredBy"), UserDataID(100101));
        QCOMPARE(now.Get<UserDataID>("OwnedBy"), UserDataID(100012));
        QCOMPARE(before.Text("Name"), "First");
        QCOMPARE(anna.Get(DataRowID(1)).RecordCount(), 0);
        QCOMPARE(ErrorOf([&] { anna.Get(id, 3); }), 11);
    }

    void theSecondToSaveLosesNothing()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic), karin(clinic, 14);
        const DataRowID id = anna.Add();
        Recordset hers = karin.Get(id);
        anna.Change(id, "Name", "Anna's");
        hers.Edit();
        hers.Set("Name", "Karin's");
        hers.Post();
        QCOMPARE(ErrorOf([&] { karin.Save(hers); }), 133);
        QCOMPARE(hers.Text("Name"), "Karin's");
        QVERIFY(hers.HasChanges());
        QCOMPARE(anna.Get(id).Text("Name"), "Anna's");
        hers.Delete();
        QCOMPARE(ErrorOf([&] { karin.Save(hers); }), 132);
        QCOMPARE(ErrorOf([&] { karin.Do([&](DataRows &r) { r.Sign(finding, id, 1); }); }), 10);
    }

    void onlyAWrittenSignatureSigns()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic), bo(clinic, 13), karin(clinic, 14);
        const DataRowID id = anna.Add();
        anna.Change(id, "SignedBy", 100012);
        QCOMPARE(anna.Get(id).Get<UserDataID>("SignedBy"), UserDataID(100012));
        QCOMPARE(anna.Get(id).Int("FirstSignedVersion"), 2);
        anna.Change(id, "Name", "Changed");         // SignedBy only came back with it
        QVERIFY(anna.Get(id).IsNull("SignedBy"));
        QCOMPARE(anna.Get(id).Int("FirstSignedVersion"), 2);
        QCOMPARE(ErrorOf([&] { bo.Change(id, "SignedBy", 100012); }), 8);       // nobody lets Bo sign for Anna
        QCOMPARE(ErrorOf([&] { bo.Change(id, "SignedBy", 100013); }), 8);       // nor in his own name, nor from the list
        QCOMPARE(ErrorOf([&] { bo.Do([&](DataRows &r) { r.Sign(finding, id, 3); }); }), 8);
        Recordset forAnna = bo.New();
        forAnna.Set("OwnedBy", 100012);
        forAnna.Set("SignedBy", 100013);
        forAnna.Post();
        QCOMPARE(ErrorOf([&] { bo.Save(forAnna); }), 8);
        karin.Change(id, "SignedBy", 100012);       // she may, but in her own name
        QCOMPARE(anna.Get(id).Get<UserDataID>("SignedBy"), UserDataID(100101));

        anna.Change(id, "Draft", true);
        anna.Do([&](DataRows &r) { r.Sign(finding, id, 5); });
        QVERIFY(!anna.Get(id).Bool("Draft"));
        QCOMPARE(anna.Get(id).Date("SignedDate"), Now());
        const DataRowID his = bo.Add();
        bo.Do([&](DataRows &r) { r.Sign(finding, his, 1); });
        karin.Do([&](DataRows &r) { r.Sign(finding, his, 1); });                // a countersignature
        anna.Do([&](DataRows &r) { r.Sign(finding, his, 1); });                 // no right to one: nothing changes
        clinic.store.Begin(false);
        const Recordset signatures =
            clinic.store.Read("SELECT DataRowID, SignedBy, Kind FROM DataRowSignature WHERE DataRowID IN (?, ?) "
                              "ORDER BY DataRowID, Version, SignedBy", {id, his});
        QCOMPARE(clinic.store.Value("SELECT Countersigned FROM DataRow WHERE DataRowID = ?", {his}).toInt(), 1);
        clinic.store.Rollback();
        QString kinds;
        for (int i = 0; i < signatures.RowCount(); ++i)
            kinds += signatures.ValueAt(i, 2).toString();
        QCOMPARE(kinds, "SFSSC");
    }

    void accessFollowsTheCasebookType_data()
    {
        QTest::addColumn<int>("casebook");
        QTest::addColumn<QList<int>>("errors");     // reading, editing, signing, writing new ones
        QTest::newRow("no access") << 11 << QList{15, 16, 8, 16};
        QTest::newRow("read") << 12 << QList{-1, 16, 8, 16};
        QTest::newRow("write for others") << 13 << QList{-1, -1, -1, 17};
        QTest::newRow("all") << 7 << QList{-1, -1, -1, -1};
    }
    void accessFollowsTheCasebookType()
    {
        QFETCH(int, casebook);
        QFETCH(QList<int>, errors);
        SampleClinic clinic(AddFinding);
        Caller anna(clinic), karin(clinic, 14);
        const DataRowID id = karin.Add();
        clinic.store.Begin(true);
        clinic.store.Run("UPDATE DataRow SET JournalTypeID = ? WHERE DataRowID = ?", {casebook, id});
        clinic.store.Commit();
        const Recordset read = casebook == 11 ? Recordset() : anna.Get(id);
        QCOMPARE(anna.Seen(), errors[0] == -1 ? 1 : 0);
        QList<int> got{ErrorOf([&] { anna.Get(id); })};
        Recordset rows = anna.New();
        rows.AcceptChanges();       // what a client would send that knows the record from elsewhere
        rows.Edit();
        rows.Set("DataRowID", id);
        rows.Set("JournalTypeID", casebook);
        rows.Set("Version", 1);
        rows.Post();
        got << ErrorOf([&] { anna.Save(rows); });
        got << ErrorOf([&] { karin.Do([&](DataRows &r) { r.Sign(finding, id, got[1] == -1 ? 2 : 1); }); });
        got << ErrorOf([&] { anna.Add(casebook); });
        QCOMPARE(got, errors);
    }

    void levelTwoWritesForWhomItMay()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        Recordset rows = anna.New(13);
        rows.Edit();
        rows.Set("OwnedBy", 100013);
        rows.Post();
        const DataRowID id = anna.Save(rows);
        QCOMPARE(anna.Get(id).Get<UserDataID>("OwnedBy"), UserDataID(100013));
        QCOMPARE(anna.Get(id).Get<UserDataID>("CreatedBy"), UserDataID(100012));
        QCOMPARE(ErrorOf([&] { anna.Change(id, "OwnedBy", 100018); }), 17);     // Olof does not work at this unit
        QCOMPARE(ErrorOf([&] { anna.Change(id, "OwnedBy", 99); }), 4);
    }

    void recordsStayWithTheirPatient()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        const DataRowID id = anna.Add();
        QCOMPARE(ErrorOf([&] { anna.Change(id, "PatientID", 4711); }), 20);
        QCOMPARE(ErrorOf([&] { anna.Change(id, "JournalTypeID", 9); }), 19);
        QCOMPARE(ErrorOf([&] { anna.Change(id, "UnitID", 4); }), 18);
        QCOMPARE(ErrorOf([&] { anna.Save(anna.New(7, 0)); }), 53);
        Recordset rows = anna.New();
        rows.Append();
        rows.Set("PatientID", 4711);
        rows.Set("JournalTypeID", 7);
        rows.Set("UnitID", 3);
        rows.Post();
        QCOMPARE(ErrorOf([&] { anna.Save(rows); }), 22);
        QCOMPARE(anna.Seen(), 1);       // nothing of the refused save
        anna.unit = UnitID(4);
        QCOMPARE(ErrorOf([&] { anna.Add(); }), 121);
        anna.unit = UnitID(3);
        clinic.store.Begin(true);
        clinic.store.Insert("JournalTypeModule", {{"JournalTypeID", 9}, {"ModuleID", 3}});
        clinic.store.Commit();
        QCOMPARE(ErrorOf([&] { anna.Add(9); }), 7);     // the casebook has no such records
    }

    void whatIsWrittenFollowsTheWishInAnyRegistration()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        clinic.Run("UPDATE Patient SET Private = 1 WHERE PatientID = 519");       // before it was linked
        QVERIFY(anna.Get(anna.Save(anna.New(7, 516))).Bool("Private"));
    }

    void otherUnitsSeeWhatIsNotPrivate()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic), olof(clinic, 18, 4);
        const DataRowID open = anna.Add(), own = anna.Add(10), secret = anna.Add();
        anna.Change(secret, "Private", true);
        QCOMPARE(anna.Seen(), 3);
        QCOMPARE(olof.Seen(), 1);
        QCOMPARE(ErrorOf([&] { olof.Get(open); }), -1);
        QCOMPARE(ErrorOf([&] { olof.Get(own); }), 15);
        QCOMPARE(ErrorOf([&] { olof.Do([&](DataRows &r) { r.Sign(finding, secret, 2); }); }), 8);
        const auto view = [&](int casebook, bool isPrivate) {
            clinic.store.Begin(true);
            const QVariant session = clinic.store.Value("SELECT SessionID FROM Session WHERE UserID = 18");
            clinic.store.Insert("UnitView", {{"SessionID", session.toInt()}, {"PatientID", 514}, {"JournalTypeID", casebook}, {"UnitID", 3},
                                             {"Private", isPrivate}});
            clinic.store.Commit();
        };
        view(10, false);        // entries of the northern unit, opened in casebook 10
        QCOMPARE(olof.Seen(10), 2);
        QCOMPARE(olof.Seen(7), 1);
        QCOMPARE(ErrorOf([&] { olof.Get(own); }), -1);
        QCOMPARE(ErrorOf([&] { olof.Get(secret); }), 15);
        view(7, true);
        QCOMPARE(olof.Seen(7), 2);
        QCOMPARE(ErrorOf([&] { olof.Get(secret); }), -1);

        // His reason lets him read it, not open it to everybody.
        QCOMPARE(ErrorOf([&] { olof.Change(secret, "Private", false); }), 16);
        QCOMPARE(ErrorOf([&] { olof.Do([&](DataRows &r) { r.SetPrivate(secret, false); }); }), 16);
        olof.Change(secret, "Name", "Corrected");
        olof.Change(open, "Private", false);
        QVERIFY(anna.Get(secret).Bool("Private"));
    }

    void discontinuedOnce()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        const DataRowID id = anna.Add();
        const DateTime day(QDate(2024, 6, 10));
        const auto cancel = [&](int version) {
            return ErrorOf([&] { anna.Do([&](DataRows &r) { r.Cancel(finding, id, version, UserID(14), day, "No longer"); }); });
        };
        QCOMPARE(cancel(2), 133);
        QCOMPARE(cancel(1), -1);
        QCOMPARE(cancel(2), 60);
        const Recordset rows = anna.Get(id);
        QCOMPARE(rows.Int("Version"), 2);
        QCOMPARE(rows.Text("Comment"), "No longer");
        QCOMPARE(rows.Text("Name"), "First");
        QCOMPARE(rows.Get<UserDataID>("CanceledBy"), UserDataID(100101));
        QCOMPARE(rows.Date("CanceledDate"), day);
        const DataRowID further = rows.Get<DataRowID>("CancelDataRowID");
        QCOMPARE(anna.Get(further).Get<DataRowID>("DataRowID"), id);
        QCOMPARE(anna.Seen(), 1);
        anna.Do([&](DataRows &r) { r.Delete(finding, id, 2); });
        QCOMPARE(anna.Seen(), 0);
        Recordset kept = anna.New();
        kept.Edit();
        kept.Set("Name", "Kept");
        kept.Post();
        const DataRowID other = anna.Save(kept);
        QCOMPARE(ErrorOf([&] { anna.Do([&](DataRows &r) { r.Delete(finding, other, 1); }); }), 80);
        QVERIFY(anna.Get(id).Bool("Deleted"));
        QCOMPARE(ErrorOf([&] { anna.Change(id, "Name", "Again"); }), 21);
        clinic.store.Begin(false);
        QCOMPARE(clinic.store.Value("SELECT COUNT(*) FROM DataRow WHERE RecordClass = ? AND Deleted = 0", {finding.number}).toInt(), 1);
        clinic.store.Rollback();
    }

    void furtherRowsBelongToAVersion()
    {
        SampleClinic clinic(AddFinding);
        Caller anna(clinic);
        const auto items = [&](DataRowID id, int version) { return anna.Do([&](DataRows &r) { return r.Children(finding, r.GetVersion(finding, id, version))[0]; }); };
        const auto texts = [](const Recordset &rows) {
            QStringList list;
            for (int i = 0; i < rows.RowCount(); ++i)
                list << rows.ValueAt(i, rows.Field(u"Value")).toString();
            return list.join(' ');
        };
        Recordset further = items(DataRowID(), 1);
        for (const char *text : {"a", "b", "c"}) {
            further.Append();
            further.Set("Value", text);
            further.Set("Picture", QVariant(QByteArray("\0\xFF'", 3)));
            further.Post();
        }
        const DataRowID id = anna.Save(anna.New(), {further});
        further = items(id, -1);
        QCOMPARE(texts(further), "a b c");
        QCOMPARE(further.Bytes("Picture"), QByteArray("\0\xFF'", 3));
        further.First();
        further.Delete();
        further.Edit();
        further.Set("Value", "B");
        further.Append();
        further.Set("Value", "d");
        further.Post();
        anna.Save(anna.Get(id), {further});     // the record itself is untouched
        QCOMPARE(texts(items(id, 2)), "B c d");
        QCOMPARE(texts(items(id, 1)), "a b c");
        anna.Change(id, "Name", "Third");
        QCOMPARE(texts(items(id, 3)), "B c d");
        Recordset again = anna.New();       // the record used again for a new one, its id and version with it
        again.Edit();
        again.Set("DataRowID", id);
        again.Set("Version", 3);
        again.Post();
        const DataRowID copy = anna.Save(again, {items(id, 3)});
        QVERIFY(copy != id);
        QCOMPARE(texts(items(copy, 1)), "B c d");
        Recordset swapped = anna.Get(copy);     // one record goes, another comes with further rows
        swapped.Delete();
        swapped.Append();
        swapped.Set("PatientID", 514);
        swapped.Set("JournalTypeID", 7);
        swapped.Set("UnitID", 3);
        swapped.Post();
        anna.Save(swapped, {items(id, 3)});
        QCOMPARE(texts(items(copy, 1)), "B c d");
        QCOMPARE(texts(items(DataRowID(copy.value + 1), 1)), "B c d");
        QCOMPARE(anna.Get(id).Int("Version"), 3);
    }
};

TEST_CLASS(TestDataRows)
#include "datarows.moc"
