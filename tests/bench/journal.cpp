#include "controls/richtext/richview.h"
#include "core/base/compress.h"
#include "core/facade/journal.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_overview.h"
#include "tests/support/casebooknotes.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A casebook of many years: 10,000 records in 4,000 entries, whose contents others have seen before.
class BenchJournal : public QObject {
    Q_OBJECT

private slots:
    void readTenThousandRecords()
    {
        RegisterModuleDataClass<CaseBookNotes>();
        RegisterModuleDataClass<TZVJournalData>();
        CaseBooks desk;
        {
            const RecordClass &type = desk.clinic.server.Class(50);
            Call call(desk.clinic.store, desk.session.ticket, 5, Call::Write);
            DataRows records(call);
            Recordset rows = records.New(type, PatientID(514), CaseBookID(7), UnitID(3));
            for (int i = 0; i < 10000; ++i) {
                if (i)
                    rows.Append();
                rows.Set("PatientID", 514);
                rows.Set("JournalTypeID", 7);
                rows.Set("UnitID", 3);
                rows.Set("DataDate", DateTime(40000 + i * 7919 % 4000));
                rows.Post();
            }
            const int first = records.Save(type, rows).value;
            TZVDataRow row;
            row.AddText("Casebook note", false, "Besök");
            row.AddText("Anamnes", true, "Ont i vänster knä sedan tre veckor, värre när hon går i trappor. Ingen svullnad, ingen rodnad.");
            row.AddText("Status", true, "Rörligheten är fri. Ömmar över ledspringan på insidan.");
            const QByteArray text = Deflate(row.SaveToStream());
            for (int i = 0; i < 10000; ++i)
                call.store.Insert("JournalCache", {{"DataRowID", first + i}, {"Desk", "sv_SE yyyy-MM-dd"}, {"Version", 1}, {"Data", text}, {"Form", 2}});
            call.Commit();
        }
        desk.Show(514);
        auto &journal = *static_cast<TZVJournalData *>(desk.active->FindModule(miJournal));
        QElapsedTimer time;
        time.start();
        journal.LoadJournal(false);
        journal.rows->Sort(CompareDateDescending);
        const qint64 read = time.restart();
        auto *const view = desk.Open<TfrmJournalOverView>("miJournal;mcOverView;-1:");
        const QTextEdit &text = *view->findChild<TRichView *>("RVJournal");
        qint64 page = 0, pause = 0;
        while (!view->CanClose()) {
            const qint64 before = time.elapsed();
            QApplication::processEvents();
            pause = std::max(pause, time.elapsed() - before);
            if (!page && text.verticalScrollBar()->maximum() > 0)
                page = time.elapsed();
        }
        qInfo("read and sorted %lld ms, first page %lld ms, whole text %lld ms, longest pause %lld ms", read, page, time.elapsed(), pause);
        QCOMPARE(CaseBookNotes::asked, 0);
        QVERIFY(read <= 1000 && page <= 500 && time.elapsed() <= 20000 && pause <= 100);
    }
};

TEST_CLASS(BenchJournal)
#include "journal.moc"
