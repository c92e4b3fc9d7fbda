#include "controls/lists/minigrids.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/document.h"
#include "modules/lab/lab_mini.h"
#include "modules/lab/result/result_overview.h"
#include "modules/lab/result/result_view.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "modules/measurements/timeseries/timeserie_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
constexpr PatientID karl(516);
constexpr CaseBookID general(7);

struct Value {
    const char *taken, *reported, *value;                   // taken "": nobody knows the time
    const char *number = "", *status = "F";                 // that of the laboratory
};

DataRowID File(const Value &one, DateTime day, const QString &analysis)
{
    const auto at = [&](const QString &time) { return DateTime(day.ToQDate(), time.isEmpty() ? QTime(0, 0) : QTime::fromString(time, "HH:mm")); };
    LabRows rows = Ask(&ILab::GetLabResult);
    const auto add = [](Recordset &to, const QVariantMap &fields) {
        to.Append();
        for (const auto &[name, value] : fields.asKeyValueRange())
            to.Set(name, value);
        to.Post();
    };
    add(rows[0], {{"PatientID", karl.value}, {"JournalTypeID", general.value}, {"UnitID", 3}, {"DataDate", QVariant::fromValue(day)}, {"LID", one.number}});
    add(rows[1], {{"SampleTime", QVariant::fromValue(at(one.taken))}, {"ReportedTime", QVariant::fromValue(at(one.reported))}, {"Specimen", "Plasma"}, {"GroupComment", one.value}});
    add(rows[2], {{"GroupID", 1}, {"Analysis", analysis}, {"Result", one.value}, {"Status", one.status}});
    return Ask(&ILab::SaveLabResult, rows);
}
}

class TestNewestValue : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVLabData>();
        RegisterModuleDataClass<TZVTimeSerieData>();
    }

    void ofADayIsTheSameForAllWhoAsk_data()
    {
        QTest::addColumn<std::vector<Value>>("values");
        QTest::addColumn<QString>("newestFirst");
        QTest::addColumn<QString>("ordered");               // "": the order leaves it to the doctor
        const auto row = [](const char *name, std::vector<Value> values, const char *newestFirst, const char *ordered) {
            QTest::newRow(name) << std::move(values) << QString(newestFirst) << QString(ordered);
        };
        row("all have a time", {{"08:00", "13:00", "70"}, {"10:00", "11:00", "450"}}, "450 70", "450");
        row("none has a time", {{"", "11:00", "70"}, {"", "13:00", "450"}}, "450 70", "450");
        row("a comment has no time", {{"10:00", "11:00", "450"}, {"", "12:00", ""}, {"08:00", "13:00", "70"}}, "450 70", "450");
        row("the laboratory rings", {{"08:00", "11:00", "70"}, {"", "13:00", "450"}}, "450 70", "");
        row("the laboratory rings, and tells the same", {{"08:00", "11:00", "70"}, {"", "13:00", "70"}}, "70 70", "70");
        row("the laboratory has rung before", {{"", "11:00", "450"}, {"08:00", "13:00", "70"}}, "70 450", "70");
        row("it rings between two answers", {{"10:00", "11:00", "450"}, {"", "12:00", "80"}, {"08:00", "13:00", "70"}}, "70 80 450", "");
        row("one is preliminary, after a final one of the same sample", {{"", "11:00", "70", "1"}, {"", "13:00", "450", "1", "P"}}, "70 450", "");
        row("one is preliminary, of another sample", {{"", "11:00", "70", "1"}, {"", "13:00", "450", "2", "P"}}, "450 70", "");
        row("between the answers for a sample comes another",
            {{"", "11:00", "70", "1"}, {"", "12:00", "80", "2"}, {"", "13:00", "450", "1", "P"}}, "80 70 450", "");
        row("one is preliminary, of the same minute", {{"08:00", "11:00", "70", "1"}, {"08:00", "13:00", "450", "1", "P"}}, "70 450", "");
    }

    void ofADayIsTheSameForAllWhoAsk()
    {
        QFETCH(std::vector<Value>, values);
        QFETCH(QString, newestFirst);
        QFETCH(QString, ordered);
        std::vector<int> filed(values.size());
        std::iota(filed.begin(), filed.end(), 0);
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(karl.value);
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE ModuleID = 4");
        const DateTime day = Today().AddDays(-1);
        do {
            QList<DataRowID> records;
            for (const int place : filed)
                records << File(values[place], day, "P-Kreatinin");
            // Another analysis of that day has nothing to do with it.
            records << File({"10:30", "10:45", "131"}, day, "B-Hb");

            // A few are the first of all, however much of the day has to be read for them.
            const auto listed = [](int limit) {
                QStringList values;
                for (Recordset rows = Ask(&ILab::GetRecentLabResults, karl, general, limit); !rows.Eof(); rows.Next())
                    values << rows.Text("Result");
                return values;
            };
            for (int limit = 1; limit <= records.size(); ++limit)
                QCOMPARE(listed(limit), listed(0).mid(0, limit));

            QStringList seen;
            const std::unique_ptr<QWidget> mini(desk.active->FindModule(miLab)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miLab;mcMini;2")));
            mini->resize(300, 200);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            auto *const grid = mini->findChild<TZVMiniStringGrid *>();
            for (int row = 0; row < grid->GetRowCount(); ++row)
                if (const QString text = grid->GetText(2, row); text.contains("P-Kreatinin "))
                    seen << text.section("P-Kreatinin ", 1).section(' ', 0, 0);
            QCOMPARE(seen.join(' '), newestFirst);

            auto &list = *desk.Open<TfrmLabResultOverView>("miLab;mcOverView;vsNone:-1:Results|True");
            list.findChild<QRadioButton *>("rdoSample")->setChecked(true);
            seen.clear();
            for (const TZVTreeListRow *row = list.TreeList->GetRow(0); row; row = row->GetNext())
                if (const QString comment = row->GetText(10); !row->GetParent() && comment != "131" && !comment.isEmpty())
                    seen << comment;
            QCOMPARE(seen.join(' '), newestFirst);
            list.CloseFrame();

            auto &series = *desk.Open<TfrmTimeSerieOverView>("miTimeSerie;mcOverView;-1:");
            series.findChild<QListWidget *>("GroupChkListBox")->item(0)->setCheckState(Qt::Checked);
            Trigger(series, "btnUpdate");
            QCOMPARE(series.StrGrid->Table().At(2, 0)->text, newestFirst.section(' ', 0, 0));
            TestPrinter::Confirm();
            series.Print();
            QStringList oldestFirst = newestFirst.split(' ');
            std::ranges::reverse(oldestFirst);
            printer.words.remove(" (preliminary)");
            QVERIFY2(printer.words.contains("P-Kreatinin " + oldestFirst.join(", ")), qPrintable(printer.words));
            series.CloseFrame();

            const Recordset latest = Ask(&IDocument::GetLatestPatientValue, karl, general, day, IDocument::pvCreatinine);
            QCOMPARE(latest.RecordCount(), 1);
            QCOMPARE(latest.Text("Value"), ordered);
            for (const DataRowID record : records)
                desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {record});
        } while (std::ranges::next_permutation(filed).found);
    }

    void theSamplesOfAResultStayInTheLaboratorysOrder()
    {
        CaseBooks desk;
        desk.Show(karl.value);
        const DataRowID record = File({"14:00", "15:00", "70"}, Today(), "P-Kreatinin");
        desk.clinic.Run("INSERT INTO LabResultSample (DataRowID, Version, GroupID, SampleTime, ReportedTime, Specimen) "
                        "SELECT DataRowID, Version, 2, SampleTime, ReportedTime, 'Urin' FROM LabResultSample WHERE DataRowID = ?", {record});
        desk.clinic.Run("INSERT INTO LabResultAnalysis (DataRowID, Version, AnalysisNo, GroupID, Analysis, Result) VALUES (?, 1, 90001, 2, 'U-Sticka', 'neg')",
                        {record});
        File({"", "16:00", "450"}, Today(), "P-Kreatinin");
        auto &list = *desk.Open<TfrmLabResultOverView>("miLab;mcOverView;vsNone:-1:Results|True");
        list.findChild<QRadioButton *>("rdoSample")->setChecked(true);
        QStringList seen;
        for (const TZVTreeListRow *row = list.TreeList->GetRow(0); row && seen.size() < 3; row = row->GetNext())
            if (!row->GetParent())
                seen << row->GetText(2) + ' ' + row->GetText(10);
        QCOMPARE(seen, QStringList({"Plasma 450", "Plasma 70", "Urin "}));
    }

    void ofManyTheMarkedOneIsSeenFirst()
    {
        CaseBooks desk;
        desk.Show(karl.value);
        const DataRowID record = File({"08:00", "11:00", "140"}, Today(), "B-Hb");
        for (int number = 2; number <= 27; ++number)
            desk.clinic.Run("INSERT INTO LabResultAnalysis (DataRowID, Version, AnalysisNo, GroupID, Analysis, Result, Unit, Pathological) "
                            "VALUES (?, 1, ?, 1, ?, '7,1', 'mmol/l', ?)", {record, 90000 + number, number == 27 ? "P-Kalium" : "P-Natrium", number == 27});
        QStringList seen;
        for (Recordset rows = Ask(&ILab::GetRecentLabResults, karl, general, 3); !rows.Eof(); rows.Next())
            seen << rows.Text("Analysis");
        QCOMPARE(seen, QStringList({"P-Kalium", "B-Hb", "P-Natrium"}));
        const TViewResult view(desk.active->GetParty(), record);
        const QString text = view.PreView->RichView1->toPlainText().simplified();
        QVERIFY2(text.contains("Pathological: *P-Kalium 7,1 mmol/l Priority:"), qPrintable(text));
        QVERIFY(text.endsWith("*P-Kalium 7,1 mmol/l Referred by:"));                  // and in the laboratory's order
    }
};

TEST_CLASS(TestNewestValue)
#include "newestvalue.moc"
