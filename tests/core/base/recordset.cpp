#include "core/base/recordset.h"
#include "tests/support/run/run.h"

class TestRecordset : public QObject {
    Q_OBJECT

    Recordset rows_;

    static QString Names(Recordset rows)
    {
        QString names;
        for (rows.First(); !rows.Eof(); rows.Next())
            names += rows.Text("Name") + ' ';
        return names.trimmed();
    }

private slots:
    void init()
    {
        rows_ = Recordset({{"ID", FieldType::Integer}, {"Name", FieldType::String, 40}, {"Born", FieldType::DateTime},
                           {"Active", FieldType::Boolean}, {"Fee", FieldType::Currency}});
        const auto add = [this](int id, const QVariant &name, DateTime born, const QVariant &active, const QVariant &fee) {
            rows_.AddRow({id, name, born.IsEmpty() ? QVariant() : QVariant::fromValue(born), active, fee});
        };
        add(1, "Åsa", DateTime(QDate(1980, 5, 17)), true, 12.5);
        add(2, "bo", DateTime(QDate(2020, 2, 29), QTime(10, 40)), false, QVariant());
        add(3, "Anna", EmptyDate, QVariant(), 0);
        add(4, "D'Arc", DateTime(QDate(2020, 3, 1)), true, 100);
        add(5, QVariant(), DateTime(QDate(1999, 12, 31)), false, 3);
    }

    void filters_data()
    {
        QTest::addColumn<QString>("filter");
        QTest::addColumn<QString>("ids");
        const auto row = [](const char *filter, const char *ids) { QTest::newRow(filter) << filter << ids; };
        row("", "12345");
        row("Name = null", "5");
        row("Finished<>NULL", "error");
        row("Name<>NULL", "1234");
        row("name = 'ANNA'", "3");
        row("[Name] = 'D''Arc'", "4");
        row("Name = ''", "");
        row("Name <> 'Anna'", "1245");
        row("Name LIKE 'a%'", "3");
        row("Name LIKE '%A%'", "134");
        row("Name like '%c'", "4");
        row("Name LIKE '%%'", "12345");
        row("ID=2", "2");
        row("ID = '2'", "2");
        row("ID >= 2 AND ID<4", "23");
        row("ID < 2.5", "12");
        row("Active = True", "14");
        row("Active = FALSE and ID <> 5", "23");
        row("Active = null", "3");
        row("Fee <> 0 or ID = 3", "12345");
        row("Fee = 12.5", "1");
        row("Born = null AND ID = 1 OR ID = 2", "2");
        row("ID = 2 OR Born <> null AND (ID = 4 or ID = 3)", "24");
        row("Born >= '2020-02-29'", "24");
        row("Born >= 2020-02-29 and Born <= 2020-02-29 10:40 AND Active = False", "2");
        row("Born > #2020-02-29 10:40#", "4");
        row("Born <= '1980-05-17'", "1");
        row("ID =", "error");
        row("ID = 1 AND", "error");
        row("(ID = 1", "error");
        row("ID = 1 2", "error");
        row("ID = 'x'", "error");
        row("Name = 'x", "error");
        row("Name < null", "error");
        row("Born = 'someday'", "error");
    }

    void filters()
    {
        QFETCH(QString, filter);
        QFETCH(QString, ids);
        rows_.SetFiltered(true);
        if (ids == "error") {
            rows_.SetFilter("ID = 4");
            QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.SetFilter(filter));
            ids = "4";
        } else {
            rows_.SetFilter(filter);
        }
        QString found;
        for (; !rows_.Eof(); rows_.Next())
            found += rows_.Text("ID");
        QCOMPARE(found, ids);
    }

    void filterRunsOnlyWhenOn()
    {
        rows_.MoveTo(3);
        rows_.SetFilter("ID > 1");
        rows_.SetOnFilterRecord([](const Recordset &row) { return row.Text("Name") != "bo"; });
        QCOMPARE(rows_.RecNo(), 3);
        QCOMPARE(rows_.RecordCount(), 5);
        rows_.SetFiltered(true);
        QCOMPARE(Names(rows_), "Anna D'Arc");
        rows_.Set("ID", 0);             // stays in sight until the list is asked again
        QCOMPARE(rows_.RecordCount(), 3);
        rows_.Next();
        rows_.Refresh();
        QCOMPARE(rows_.Text("Name"), "D'Arc");
        QCOMPARE(rows_.RecordCount(), 2);
        rows_.SetFiltered(false);
        QCOMPARE(rows_.RecordCount(), 5);
    }

    void convertsOrRefuses()
    {
        rows_.Set("ID", "17");
        rows_.Set("Born", "2001-02-03 4:05");
        rows_.Set("Fee", "1,23456");
        rows_.Set("Active", 1);
        QCOMPARE(rows_.Int("ID"), 17);
        QCOMPARE(rows_.Text("born"), "2001-02-03 04:05");
        QCOMPARE(rows_.Double("Fee"), 1.2346);
        QCOMPARE(rows_.Text("Fee"), "1,2346");
        QVERIFY(rows_.Bool("Active"));
        rows_.Set("Born", EmptyDate);
        rows_.Set("Fee", "");
        rows_.Set("Active", 0);
        QVERIFY(rows_.IsNull("Born") && rows_.IsNull("Fee") && !rows_.IsNull("Active"));
        QCOMPARE(rows_.Date("Born"), EmptyDate);
        for (const char *wrong : {"x", "1.5.2", "99999999999"})
            QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.Set("ID", wrong));
        QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.Set("Born", "2001-02-30"));
        QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.Text("Nmae"));
        QCOMPARE(rows_.Int("ID"), 17);
        rows_.Last();
        rows_.Next();
        QCOMPARE(rows_.Text("Name"), "");
        QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.Set("Name", "nobody's"));     // never into a neighbour's row
    }

    void sorts()
    {
        rows_.SetSort("Name");
        QCOMPARE(Names(rows_), "Anna bo D'Arc Åsa");          // no name first, Å last
        rows_.SetSort("active desc , [Name]  ASC");
        QCOMPARE(Names(rows_), "D'Arc Åsa  bo Anna");
        rows_.SetSort("Born DESC");
        QCOMPARE(Names(rows_), "D'Arc bo  Åsa Anna");
        QVERIFY_THROWS_EXCEPTION(RecordsetError, rows_.SetSort("Name UPWARDS"));
        rows_.SetSort("");
        QCOMPARE(Names(rows_), "Åsa bo Anna D'Arc");
    }

    void changesTravel()
    {
        Recordset server = rows_;       // what the server is handed sees what was typed, also without Post
        rows_.Locate("ID", 2);
        rows_.Set("Name", "bo");
        QCOMPARE(server.State(1), RowState::Changed);
        QVERIFY(server.IsWritten(1, 1) && !server.IsWritten(1, 0));
        rows_.Cancel();
        QCOMPARE(server.State(1), RowState::Untouched);

        DeleteAllRecords(rows_);
        rows_.Append();
        rows_.Set("ID", 0);
        rows_.Set("Name", QString());
        rows_.Append();
        rows_.Delete();
        QCOMPARE(rows_.RecordCount(), 1);
        QCOMPARE(server.RowCount(), 6);
        QCOMPARE(server.State(0), RowState::Deleted);
        QCOMPARE(server.ValueAt(3, 1), "D'Arc");
        QCOMPARE(server.State(5), RowState::New);
        QVERIFY(!rows_.IsNull("Name") && rows_.IsNull("Fee"));

        const Recordset sent = Recordset::Load(rows_.Save());
        QCOMPARE(sent.RowCount(), 6);
        QVERIFY(sent.IsWritten(5, 1) && !sent.IsNull("Name") && sent.IsNull("Fee"));
        QCOMPARE(sent.ValueAt(1, 2).value<DateTime>(), DateTime(QDate(2020, 2, 29), QTime(10, 40)));

        QVERIFY_THROWS_EXCEPTION(RecordsetError, Recordset::Load(rows_.Save().chopped(3)));

        rows_.AcceptChanges();
        QVERIFY(!rows_.HasChanges());
        QCOMPARE(rows_.RowCount(), 1);
    }

    void copiesWalkAlone()
    {
        rows_.MoveTo(4);
        Recordset copy = rows_;
        for (copy.First(); !copy.Eof(); copy.Next())
            if (rows_.Locate("ID", copy.Value("ID")) && rows_.Int("ID") != 3)
                rows_.Delete();
        QCOMPARE(Names(copy), "Anna");
        rows_.Append();
        rows_.Set("Name", "Eva");
        QCOMPARE(Names(copy), "Anna Eva");
        copy.Last();
        rows_.First();
        rows_.Insert();
        rows_.Set("Name", "Bea");
        QCOMPARE(copy.Text("Name"), "Eva");
        QCOMPARE(Names(copy), "Bea Anna Eva");
        rows_.Cancel();
        QCOMPARE(rows_.Text("Name"), "Anna");
        QCOMPARE(copy.Text("Name"), "Eva");
    }
};

TEST_CLASS(TestRecordset)
#include "recordset.moc"
