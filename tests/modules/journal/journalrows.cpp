#include "controls/richtext/richview.h"
#include "core/base/ansi.h"
#include "core/base/multistream.h"
#include "modules/journal/journal_rows.h"
#include "tests/support/run/run.h"

namespace {
struct Head {
    int id;
    const char *date;
    int unit = 3, caseBook = 7, owner = 100012;
    bool useTime = false;
    int module = 5, sortOrder = 1;
};

TZVDataRowList Rows(const QList<Head> &heads)
{
    TZVDataRowList rows;
    for (const Head &head : heads) {
        const auto row = std::make_shared<TZVDataRow>();
        row->id = DataRowID(head.id);
        row->dataDate = DateTime(QDateTime::fromString(head.date, Qt::ISODateWithMs));
        row->unitID = UnitID(head.unit);
        row->caseBookID = CaseBookID(head.caseBook);
        row->ownedBy = UserDataID(head.owner);
        row->useTime = head.useTime;
        row->moduleID = head.module;
        row->sortOrder = head.sortOrder;
        rows.push_back(row);
    }
    return rows;
}

QString Ids(const std::vector<DataRowPtr> &rows)
{
    QStringList ids;
    for (const DataRowPtr &row : rows)
        ids << QString::number(row->id.value);
    return ids.join(' ');
}

QString Entries(const TZVDataRowList &rows, bool allOwners, const QList<DataRowFilter> &filters = {})
{
    QStringList entries;
    TZVJournalEntryIterator iterator(rows, allOwners, filters);
    for (TZVJournalEntry entry; iterator.Next(entry);)
        if (!entry.rows.empty())
            entries << Ids(entry.rows);
    return entries.join(" | ");
}
}

class TestJournalRows : public QObject {
    Q_OBJECT

private slots:
    void order_data()
    {
        QTest::addColumn<int>("order");
        QTest::addColumn<QString>("ids");
        const char *const names[] = {"date up", "date down", "time up", "time down", "module up", "module down"}, *const ids[] = {
            "1 6 4 5 3 2 7", "7 6 4 5 3 2 1", "1 5 4 3 6 2 7", "7 5 4 3 6 2 1", "1 6 4 5 3 7 2", "7 6 4 5 3 1 2"};
        for (int i = 0; i < 6; ++i)
            QTest::newRow(names[i]) << i << QString(ids[i]);
    }
    void order()
    {
        QFETCH(int, order);
        QFETCH(QString, ids);
        TZVDataRowList rows = Rows({{7, "2024-03-05T08:00"},
                                    {2, "2024-03-04T08:00", 4, 7, 100012, false, 3, 2},
                                    {3, "2024-03-04T10:00:00.0004", 3, 7, 100013, true},
                                    {4, "2024-03-04T10:00", 3, 7, 100012, true, 5, 1},
                                    {5, "2024-03-04T08:00", 3, 7, 100012, true},
                                    {6, "2024-03-04T07:00", 3, 7, 100011},
                                    {1, "2024-03-03T16:00"}});
        constexpr CompareRows orders[] = {CompareDateAscending, CompareDateDescending, CompareDateTimeAscending, CompareDateTimeDescending,
                                          CompareModuleDateAscending, CompareModuleDateDescending};
        rows.Sort(orders[order]);
        QCOMPARE(Ids(rows), ids);
    }

    void entries()
    {
        TZVDataRowList rows = Rows({{1, "2024-06-14T09:00"}, {2, "2024-06-14T08:00", 3, 7, 100013}, {3, "2024-06-14", 3, 9},
                                    {4, "2024-06-13"}, {5, "2024-06-13T10:00"}});
        rows.Sort(CompareDateDescending);
        QCOMPARE(Entries(rows, false), "1 | 2 | 3 | 4 5");
        rows.Sort(CompareDateTimeDescending);
        QCOMPARE(Entries(rows, true), "2 1 | 3 | 4 5");
        QCOMPARE(Entries({}, true), "");
    }

    void filters()
    {
        TZVDataRowList rows =
            Rows({{1, "2024-06-12T23:00"}, {2, "2024-06-13T10:00", 3, 9}, {3, "2024-06-14T01:00", 3, 7, 100012, false, 104},
                  {4, "2024-06-15"}});
        const char *const texts[][2] = {{" Status ", "xABCy"}, {"Status 2", "Värk i KNÄ"}, {"\tMått", "<span>"}, {"Anamnes", ""}};
        for (size_t i = 0; i < 4; ++i)
            rows[i]->onLoadData = [&, i](TZVDataRow &row) { row.AddText(texts[i][0], texts[i][0][0] == '\t', texts[i][1]); };
        rows[0]->SetDeleted(true);
        rows[1]->SetDeleted(true);
        rows[1]->firstSignedVersion = 3;
        rows[2]->isPrivate = true;
        const DateTime day(QDate(2024, 6, 13), QTime(12, 0));
        const std::tuple<const char *, QList<DataRowFilter>, const char *> cases[] = {
            {"from", {CoJourFilter::CreateFromDateFilter(day)}, "2 | 3 | 4"},
            {"to", {CoJourFilter::CreateToDateFilter(day)}, "1 | 2"},
            {"both", {CoJourFilter::CreateFromDateFilter(day), CoJourFilter::CreateToDateFilter(day)}, "2"},
            {"not deleted", {CoJourFilter::CreateNoDeletedFilter()}, "2 | 3 | 4"},
            {"casebook", {CoJourFilter::CreateJournalTypeFilter(CaseBookID(9))}, "2"},
            {"modules", {CoJourFilter::CreateModuleFilter({5})}, "1 | 2 | 4"},
            {"private", {CoJourFilter::CreatePrivateFilter(true)}, "3"},
            {"keyword", {CoJourFilter::CreateKeywordFilter({"status", "mått"})}, "1 | 3"},
            {"no keyword", {CoJourFilter::CreateKeywordFilter({})}, ""},
            {"text", {CoJourFilter::CreateTextFilter("abc")}, "1"},
            {"text of a keyword", {CoJourFilter::CreateTextFilter("tatus")}, "1 | 2"},
            {"other letters", {CoJourFilter::CreateTextFilter("Knä")}, "2"},
            {"no markup", {CoJourFilter::CreateTextFilter("ZRV")}, ""}};
        for (const auto &[name, filters, ids] : cases)
            QVERIFY2(Entries(rows, false, filters) == ids, name);
    }

    void contentIsWrittenWhenItIsAskedFor()
    {
        TZVDataRow row;
        int loads = 0;
        bool fails = true;
        row.onLoadData = [&](TZVDataRow &row) {
            ++loads;
            row.AddText("Anamnes", false, " Ont i knä \r\n\r\nSedan i går\r\n");
            if (fails)
                throw Error("Not now");
            row.AddText("\tSmärta", true, "");
            row.AddText("Prov", true, " \t12/12\t13/12\r\n Hb\t132\t128\t");
        };
        QVERIFY_THROWS_EXCEPTION(Error, row.GetItems());
        fails = false;
        QCOMPARE(row.GetItems().size(), 3u);
        QCOMPARE(row.GetItems()[0].GetDataText(), "Ont i knä\n\nSedan i går");
        QCOMPARE(row.GetItems()[2].GetDataText(), "\t12/12\t13/12\nHb\t132\t128");
        QCOMPARE(loads, 2);

        TZVDataRow copy;
        copy.LoadFromStream(row.SaveToStream());
        QCOMPARE(copy.GetItems().size(), 3u);
        QCOMPARE(copy.GetItems()[1].keyword, "\tSmärta");
        QVERIFY(!copy.GetItems()[0].subKeyword && copy.GetItems()[1].subKeyword);
        QCOMPARE(copy.GetItems()[0].data, row.GetItems()[0].data);

        row.SetDeleted(true);
        QCOMPARE(row.GetItems().size(), 3u);
        QCOMPARE(loads, 3);
        RichDocument deleted;
        deleted.Load(row.GetItems()[0].data);
        QCOMPARE(deleted.Items()[0].style, int(rtStrikeOut));
    }

    void oldAndDamagedStreams()
    {
        const QByteArray keyword = ToAnsi("\tSmärta");
        QByteArray item(1, 1);
        AppendNumber(item, keyword.size());
        item += keyword;
        AppendNumber(item, 0);
        TZVMultiStream streams;
        streams.Add(item);
        TZVDataRow row;
        row.LoadFromStream(streams.SaveToStream());
        QCOMPARE(row.GetItems()[0].keyword, "\tSmärta");
        QVERIFY(row.GetItems()[0].subKeyword);
        QVERIFY(row.SaveToStream() != streams.SaveToStream());

        item.replace(1, 4, QByteArray("\xff\xff\xff\x7f", 4));
        streams.Add(item);
        QVERIFY_THROWS_EXCEPTION(ConvertError, row.LoadFromStream(streams.SaveToStream()));
        QCOMPARE(row.GetItems().size(), 1u);        // as it was
    }
};

TEST_CLASS(TestJournalRows)
#include "journalrows.moc"
