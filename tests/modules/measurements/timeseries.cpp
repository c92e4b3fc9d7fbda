#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicclock.h"
#include "core/base/guarded.h"
#include "formats/xml/graphdata.h"
#include "modules/lab/lab_data.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "modules/measurements/timeseries/timeserie_graph.h"
#include "modules/measurements/timeseries/timeserie_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <QChartView>
#include <QDateTimeAxis>
#include <QValueAxis>
#include <QXYSeries>

namespace {
TfrmTimeSerieOverView *Open(CaseBooks &desk, int ticked)
{
    desk.Show(603);
    auto *const frame = desk.Open<TfrmTimeSerieOverView>("miTimeSerie;mcOverView;-1:");
    frame->findChild<QListWidget *>("GroupChkListBox")->item(ticked)->setCheckState(Qt::Checked);
    Trigger(*frame, "btnUpdate");
    return frame;
}

QString Names(const ValueTable &table)
{
    QStringList names;
    for (const ValueTable::Row &row : table.rows)
        names << row.name;
    return names.join('|');
}
}

class TestTimeSeries : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVLabData>();
        RegisterModuleDataClass<TZVTimeSerieData>();
    }

    void theTableStaysWhereItIsRead()
    {
        ValueTable table;
        table.rows.resize(40);
        for (int day = 1; day <= 40; ++day) {
            table.columns.push_back(DateTime(QDate(2024, 1, 1)).AddDays(day));
            table.Put({.text = "120", .row = 1});
        }
        ValueGrid grid(80);
        grid.resize(400, 200);
        grid.show();
        grid.Show(table);
        QScrollBar *const days = grid.horizontalScrollBar();
        QTRY_VERIFY(days->value() && days->value() == days->maximum());
        days->setValue(2);
        grid.Show(table);
        QCoreApplication::processEvents();
        QCOMPARE(days->value(), 2);
    }

    void rowsWhoseNamesBeginAlikeDoNotLookAlike()
    {
        SetLook(MakeScheme(csZRK, {}));             // it paints the names
        ValueTable table;
        table.columns.push_back(DateTime(QDate(2024, 1, 1)));
        for (const char *const name : {"Sensibilitet", "Muskelstyrka knäextension höger", "Muskelstyrka knäextension vänster"})
            table.rows.push_back({.name = name});
        ValueGrid grid(160);
        grid.resize(400, 200);
        grid.show();
        grid.Show(table);
        const QHeaderView &names = *grid.verticalHeader();
        const QImage picture = grid.verticalHeader()->grab().toImage();
        const auto look = [&](int row) { return picture.copy(0, names.sectionViewportPosition(row), names.width(), names.sectionSize(row)); };
        QVERIFY(look(1) != look(2));
    }

    void noValueIsCutAtTheEdge()
    {
        ValueTable table;
        table.rows.resize(1);
        for (int day = 1; day <= 9; ++day) {
            table.columns.push_back(DateTime(QDate(2024, 1, day)));
            table.Put({.text = "1234567"});
        }
        ValueGrid grid(80);
        grid.show();
        grid.Show(table);
        for (int width = 200; width < 400; ++width) {
            grid.resize(width, 100);
            for (const int day : {0, 2, 8}) {
                grid.horizontalScrollBar()->setValue(day);
                const PaintedTexts painted(*grid.viewport());
                QVERIFY2(painted.begin >= 0 && painted.end <= grid.viewport()->width(), qPrintable(painted.texts.join('|')));
            }
        }
    }

    void decimalSeparators()
    {
        for (const auto &[stored, shown] : {std::pair{"12.5", "12,5"}, {"<0.05", "<0,05"}, {"1.5 mg. Sedan 2.25.", "1,5 mg. Sedan 2,25."},
                                            {"17.05.2024", "17.05.2024"},
                                            {"1,234.5", "1,234.5"}})
            QCOMPARE(TZVTimeSerieData::FixDecimalSeparator(stored), shown);
    }

    void allAnalyses()
    {
        CaseBooks desk;
        auto *const frame = Open(desk, 0);
        const ValueTable &table = frame->StrGrid->Table();
        QCOMPARE(Names(table), "All Analyses|B-Hb|P-Glucose|P-Kreatinin");
        QCOMPARE(frame->StrGrid->model()->headerData(3, Qt::Vertical).toString(), "P-Kreatinin (µmol/l)");
        QCOMPARE(table.columns.size(), 12);
        QVERIFY(table.At(2, 7)->text == "6,4" && table.At(2, 7)->coversOthers);
        QVERIFY(Type(*frame, "cmbColMode", "All"));
        QCOMPARE(table.columns.size(), 15);
        QScrollBar *const days = frame->StrGrid->horizontalScrollBar();
        frame->StrGrid->setFixedWidth(400);
        QTRY_VERIFY(days->value() && days->value() == days->maximum());
        days->setValue(0);
        Trigger(*frame, "btnUpdate");
        QCoreApplication::processEvents();
        QCOMPARE(days->value(), days->maximum());
        QVERIFY(Type(*frame, "cmbColMode", "Time"));
        QCOMPARE(frame->StrGrid->HintOf(*table.At(2, 7)), "Item: P-Glucose\nValue: 7,2 mmol/l, (4.0-6.0)\nPathological\nDate: 2024-05-17 08:00\nType: Lab");

        frame->TogglePreView();
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(2, 7));
        QVERIFY(!frame->findChild<TfrmPreViewRich *>());
        QTRY_VERIFY(frame->findChild<TfrmPreViewRich *>());
        QTest::keyClick(frame->StrGrid, Qt::Key_Return);
        QTRY_COMPARE(desk.active->GetActiveFrame()->dataRowID, DataRowID(1618));
    }

    void aValueOfUrineDoesNotPassForOneOfPlasma()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = 'Glucose' WHERE Analysis = 'P-Glucose'");
        desk.clinic.Run("UPDATE LabResultSample SET Specimen = 'Urin' WHERE DataRowID = 1618");          // an answer of its own
        auto *const frame = Open(desk, 0);
        QVERIFY(Type(*frame, "cmbColMode", "All"));
        const ValueTable &table = frame->StrGrid->Table();
        QStringList units;
        for (int column = 0; column < int(table.columns.size()); ++column)
            if (const ValueTable::Value *const value = table.At(2, column))
                units << value->unit;
        units.removeDuplicates();
        QCOMPARE(units.join('|'), "Plasma mmol/l|Urin mmol/l");
        const int column = int(table.columns.size()) - 1;
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(2, column));
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
        const QString title = desk.active->GetActiveFrame()->findChild<QChartView *>()->chart()->title();
        QVERIFY2(title.startsWith("Glucose (Plasma mmol/l) - ") && title.endsWith(" - not in the curve: all Urin mmol/l"), qPrintable(title));
    }

    // Blood, urine and a wound are cultivated on one day, and the curve must not lack the plasma for the urine that was taken later.
    void whatWasTakenLaterHidesNoOtherSpecimenOfTheDay()
    {
        const char *const ofUrine = "*7,2 Plasma mmol/l|*6,4 Urin mmol/l";
        for (const auto &[name, unit, sample, both] : {std::tuple("Glucose", "mmol/l", "Specimen = 'Urin'", ofUrine),
                                                       {"HSV-PCR", "mmol/l", "Specimen = 'Urin'", ofUrine},         // no specimen is called "HSV"
                                                       {"B-Odling", "", "Location = 'CVK'", "*S. aureus|*S. aureus CVK"},
                                                       {"P-INR", "", "Location = 'CVK'", "*6,4"}}) {
            CaseBooks desk;
            desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = ?, Unit = ? WHERE Analysis = 'P-Glucose'", {QString(name), QString(unit)});
            desk.clinic.Run(QString("UPDATE LabResultSample SET %1 WHERE DataRowID = 1623").arg(sample));
            desk.clinic.Run("UPDATE LabResultAnalysis SET Result = 'S. aureus' WHERE Analysis = 'B-Odling'");
            const QAbstractItemModel &shown = *Open(desk, 0)->StrGrid->model();
            QStringList ofDay;
            for (int column = 0; column < shown.columnCount(); ++column)
                if (shown.headerData(column, Qt::Horizontal) == "2024-05-17")
                    ofDay << shown.index(2, column).data().toString();
            QCOMPARE(ofDay.join('|'), both);
        }
    }

    void bacteriaOfAWoundDoNotPassForThoseOfBlood()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = 'Odling', Unit = '', Result = 'S. aureus' WHERE Analysis = 'P-Glucose'");
        desk.clinic.Run("UPDATE LabResultSample SET Specimen = 'Blod'");
        desk.clinic.Run("UPDATE LabResultSample SET Specimen = 'Sår' WHERE DataRowID = 1618");
        auto *const frame = Open(desk, 0);
        QVERIFY(Type(*frame, "cmbColMode", "All"));
        QStringList shown;
        for (int column = 0; column < frame->StrGrid->model()->columnCount(); ++column)
            for (int row = 0; row < frame->StrGrid->model()->rowCount(); ++row)
                if (QString text = frame->StrGrid->model()->index(row, column).data().toString(); text.contains("aureus"))
                    shown << text.remove('*');
        shown.removeDuplicates();
        QCOMPARE(shown.join('|'), "S. aureus Blod|S. aureus Sår");
    }

    void storedTemplate()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Status = 'P' WHERE Result IN ('5.6', '5,6')");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '', Unit = '', ResultText = 'E. coli ESBL', Pathological = 1 WHERE Result IN ('5.3', '5,3')");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Pathological = 0 WHERE Result IN ('7.2', '7,2')");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '', Unit = '' WHERE Result IN ('6.0', '6,0')");
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis WHERE Result IN ('', '7.2', '7,2')) "
                        "OR RecordClass = 50");
        auto *const frame = Open(desk, 1);
        const ValueTable &table = frame->StrGrid->Table();
        QCOMPARE(Names(table), "Diabetes|Glukos|Vikt|Dos");
        QCOMPARE(table.At(2, 11)->text + '|' + table.At(3, 11)->text, "81,5|1 tablett. Vid behov");
        QString hints;
        for (int column = 0; column < int(table.columns.size()); ++column)
            if (const ValueTable::Value *const value = table.At(1, column); value && value->text == "5,6" && value->hasComment)
                hints = frame->StrGrid->HintOf(*value);
        QVERIFY2(hints.contains("(preliminary)"), qPrintable(hints));
        Answers answers{mrYes, mrYes};
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("2024-06-07 2024-06-14 Diabetes Glukos 5,6 mmol/l (preliminary) * (see text)") && printer.words.count("Glukos") == 3,
                 qPrintable(printer.text));
        QVERIFY2(printer.words.contains("7,2 mmol/l, *6,4 mmol/l"), qPrintable(printer.words));
        QVERIFY(Type(*frame, "cmbPrintOuts", "Landscape") && Type(*frame, "cmbColMode", "Time"));
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.count("Glukos") == 2 && printer.words.contains("7,2 mmol/l *6,4 mmol/l"), qPrintable(printer.words));
        QCOMPARE(answers.texts.size(), 2);
        QVERIFY(Type(*frame, "cmbColMode", "Date"));

        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1611");
        desk.Open<TZVFrame>("miLab;mcView;vsView:1618:")->PostDataRowUpdated(DataRowID(1611));
        desk.Open<TZVFrame>("miTimeSerie;mcOverView;-1:");
        QTRY_COMPARE(table.columns.size(), 11);
    }

    void aValueInAnotherUnitThanTheClinicsNamesIt()
    {
        CaseBooks desk;
        const DataRowID waist = desk.clinic.Add(rcMeasurement, {{"DataDate", QDateTime(QDate(2024, 6, 14), QTime(9, 30))}}, 603);
        desk.clinic.Run("INSERT INTO Term (TermID, TermName, TermType, Unit) VALUES (200001, 'Midjemått', 1, 'mm')");
        for (const auto &[term, shown] : {std::pair(200001, "mm"), {16301, ""}}) {
            desk.clinic.Run("DELETE FROM MeasurementValue");
            desk.clinic.Run("INSERT INTO MeasurementValue (DataRowID, Version, SortOrder, TermID, Value) VALUES (?, 1, 0, ?, '94')", {waist, term});
            const ValueTable &table = Open(desk, 1)->StrGrid->Table();
            QCOMPARE(Names(table), "Diabetes|Glukos|Vikt|Dos|Midja");
            QCOMPARE(table.At(4, int(table.columns.size()) - 1)->unit, shown);
        }
    }

    void theLastValueOfADayIsShown()
    {
        CaseBooks desk;
        desk.clinic.Add(rcGrowth, {{"DataDate", QDateTime(QDate(2024, 6, 14), QTime(9, 30))}, {"UseTime", true}, {"Weight", 92.5}}, 603, 23);
        for (const auto &[written, weight] : {std::pair("2024-06-14T15:00:00.000", "81,5"), {"2024-06-14T08:00:00.000", "92,5"}}) {
            desk.clinic.Run("UPDATE DataRowVersion SET Created = ? WHERE DataRowID = 1624", {written});
            const ValueTable &table = Open(desk, 1)->StrGrid->Table();
            QCOMPARE(table.At(2, int(table.columns.size()) - 1)->text, weight);
        }
    }

    void aKeywordBelowTwoOthersTellsBelowWhich()
    {
        CaseBooks desk;
        const auto add = [&](int id, const QString &above, const QString &said, const QString &dose) {
            desk.clinic.Run("INSERT INTO CaseBookMemoKeyword (DataRowID, Version, CBMKeyID, ParentCBMKeyID, TermID, TermName, TermValue, Text, SortOrder) "
                            "VALUES (1625, 1, ?, NULL, 1108, ?, '', ?, ?), (1625, 1, ?, ?, 1109, 'Dos', ?, '', ?)",
                            {id, above, said, id, id + 1, id, dose, id + 1});
        };
        const auto doses = [&] {
            const ValueTable &table = Open(desk, 1)->StrGrid->Table();
            QStringList all;
            for (int column = 0; column < int(table.columns.size()); ++column)
                if (const ValueTable::Value *const dose = table.At(3, column))
                    all << dose->text + ' ' + dose->unit;
            all.sort();
            return all.join('|');
        };
        desk.clinic.Run("UPDATE CaseBookMemoKeyword SET Text = 'Dolprov' WHERE DataRowID = 1625 AND CBMKeyID = 0");
        add(2, "Läkemedel", "Warprov", "3 tabletter");
        QCOMPARE(doses(), "1 tablett. Vid behov Dolprov|3 tabletter Warprov");
        add(4, "Vaccin", "", "0,5 ml");
        QCOMPARE(doses(), "0,5 ml Vaccin|1 tablett. Vid behov Läkemedel Dolprov|3 tabletter Läkemedel Warprov");

        // Numbers of other notes keep their curve, whatever stands above each.
        desk.clinic.Run("DELETE FROM CaseBookMemoKeyword WHERE CBMKeyID > 3");
        desk.clinic.Run("UPDATE CaseBookMemoKeyword SET TermValue = '5' WHERE TermID = 1109");
        desk.clinic.Run("UPDATE DataRow SET PatientID = 603 WHERE DataRowID = 702");
        desk.clinic.Run("INSERT INTO CaseBookMemoKeyword (DataRowID, Version, CBMKeyID, ParentCBMKeyID, TermID, TermName, TermValue, Text, SortOrder) "
                        "VALUES (702, 1, 90, NULL, 1108, 'Läkemedel', '', 'Warprov, trött', 90), (702, 1, 91, 90, 1109, 'Dos', '7', '', 91)");
        QCOMPARE(doses(), "5 Dolprov|5 Warprov|7 ");
    }

    void aRemarkBelowAKeywordIsNoValue()
    {
        CaseBooks desk;
        for (const auto &[text, names] : {std::pair("5 x 10<sup>9</sup>", "Diabetes|Glukos|Vikt|Dos"), {"\r\nefter mat", "Diabetes|Glukos|Vikt"}}) {
            desk.clinic.Run("UPDATE CaseBookMemoKeyword SET TermValue = '', Text = ? WHERE TermName = 'Dos'", {QString(text)});
            const ValueTable &table = Open(desk, 1)->StrGrid->Table();
            QCOMPARE(Names(table), names);
            QVERIFY(table.rows.size() < 4 || table.At(3, 11)->text == "5 x 10^9");
        }
    }

    // What a note calls 5.1 is mg/dl perhaps.
    void aNumberOfANoteDoesNotGetTheUnitOfTheLaboratory()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE CaseBookMemoKeyword SET TermValue = '5.1' WHERE TermName = 'Dos'");
        desk.clinic.Run("INSERT INTO TimeSerieRowItem (RowID, ItemNo, Analysis) VALUES (3, 2, 'P-Kreatinin')");
        const QAbstractItemModel &shown = *Open(desk, 1)->StrGrid->model();
        QStringList row{shown.headerData(3, Qt::Vertical).toString()};
        for (int column = 0; column < shown.columnCount(); ++column)
            row << shown.index(3, column).data().toString();
        row.removeAll(QString());
        QCOMPARE(row.join('|'), "Dos|68 µmol/l|5,1");
    }

    void aLongValueIsPrintedWhole()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE CaseBookMemoKeyword SET TermValue = '', Text = ? WHERE TermName = 'Dos'", {QString("En tablett vid behov. ").repeated(100)});
        auto *const frame = Open(desk, 1);
        for (const char *const layout : {"Portrait", "Landscape"}) {
            QVERIFY(Type(*frame, "cmbPrintOuts", layout));
            TestPrinter::Confirm();
            frame->Print();
            QCOMPARE(printer.words.count("tablett"), 100);
        }
    }

    void graph()
    {
        CaseBooks desk;
        TestPrinter printer;
        auto *const frame = Open(desk, 1);
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QApplication::processEvents();
        auto *const graph = qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame());
        QVERIFY(graph && !graph->commandText.contains("XMLData"));
        auto *const view = graph->findChild<QChartView *>();
        const auto *const curve = static_cast<QXYSeries *>(view->chart()->series()[0]);
        const auto *const values = static_cast<QValueAxis *>(view->chart()->axes(Qt::Vertical)[0]);
        QCOMPARE(curve->count(), 12);
        QCOMPARE(curve->at(7).y(), 6.4);
        const double top = values->max();
        QTest::keyClick(view, Qt::Key_Plus, Qt::KeypadModifier);
        QVERIFY(values->max() < top);
        for (int i = 0; i < 10; ++i)
            QTest::keyClick(view, Qt::Key_Up);
        QCOMPARE(values->max(), top);
        QTest::keyClick(view, Qt::Key_M);
        QCOMPARE(graph->findChild<QComboBox *>("cmbMarks")->currentText(), "Value");
        QTest::keyClick(view, Qt::Key_R);
        TestPrinter::Confirm();
        graph->Print();
        QVERIFY(printer.words.contains("Time serie graph"));
        QVERIFY(Type(*graph, "ZVDFrom", "2024-06-07") && Trigger(*graph, "btnRefresh"));
        QCOMPARE(curve->count(), 2);
        QVERIFY(Type(*graph, "ZVDTo", ""));
        QTest::keyClick(graph->findChild<QWidget *>("ZVDTo"), Qt::Key_Return);
        QVERIFY(Trigger(*graph, "btnRefresh"));
        QCOMPARE(curve->count(), 2);
        frame->findChild<QAction *>("btnGraph1")->trigger();
        QTRY_COMPARE(desk.active->findChildren<TfrmTSGraph1 *>().size(), 2);
    }

    // Who reads the paper would believe that there is nothing newer.
    void paperSaysThatValuesAreLeftOut()
    {
        CaseBooks desk;
        TestPrinter printer;
        auto *const frame = Open(desk, 1);
        const auto print = [&] {
            TestPrinter::Confirm();
            frame->Print();
            return printer.words;
        };
        QVERIFY2(print().contains("From: 2023-06-15") && !printer.words.contains("To:"), qPrintable(printer.words));      // that of the settings
        QVERIFY(Type(*frame, "ZVDropDownTo", "2024-06-07"));            // without "Update"
        QVERIFY2(print().contains("From: 2023-06-15; To: 2024-06-07 ") && !printer.words.contains("2024-06-14"), qPrintable(printer.words));
        {
            const BrokenLine line(1);
            guarded(nullptr, [&] { frame->Refresh(); });
        }
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '4.44' WHERE Analysis = 'P-Glucose'");
        QVERIFY2(print().contains("4,44"), qPrintable(printer.words));         // not the rows of before
    }

    void aCurveSaysThatValuesAreLeftOut()
    {
        CaseBooks desk;
        auto *const frame = Open(desk, 1);
        QVERIFY(Type(*frame, "ZVDropDownTo", "2024-06-07") && Trigger(*frame, "btnUpdate") && Type(*frame, "ZVDropDownTo", "2024-06-14"));
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
        auto *const graph = desk.active->GetActiveFrame();
        const auto title = [&] { return graph->findChild<QChartView *>()->chart()->title(); };
        const QString whole = title();
        QVERIFY2(whole.contains(" - From: 2023-06-15; To: 2024-06-07"), qPrintable(whole));
        QVERIFY(Type(*graph, "ZVDFrom", "2024-06-07") && Trigger(*graph, "btnRefresh"));
        QCOMPARE(title(), "1 of 11 values - " + whole);
        QVERIFY(Type(*graph, "ZVDFrom", "2024-01-01") && Trigger(*graph, "btnRefresh"));
        QCOMPARE(title(), whole);
        for (int i = 0; i < 10; ++i)
            QTest::keyClick(graph->findChild<QChartView *>(), Qt::Key_Plus);
        QVERIFY2(title().contains(" of 11 values - "), qPrintable(title()));
    }

    void aValueWithoutATimeStandsOnItsDay()
    {
        CaseBooks desk;
        desk.Show(603);
        const auto draw = [&](const QList<DateTime> &moments) -> const QChart & {
            const auto graph = NewGraphData();
            const auto curve = graph.Serie().Add();
            for (const DateTime moment : moments) {
                const auto point = curve.GraphItem().Add();
                point.SetXAxis(moment.Value());
                point.SetYAxis(2500);
            }
            TZVParamList params;
            for (const auto &[name, value] : {std::pair<QString, QString>{"GroupId", "1"}, {"RowId", "1"}, {"XMLData", graph.XML()}})
                params.SetValue(name, value);
            const auto *const frame = desk.Open<TfrmTSGraph1>(OpenFrameText(miTimeSerie, mcCustom1, vsView, DataRowID(-1), params.GetText()));
            return *frame->findChild<QChartView *>()->chart();
        };
        const auto day = [](int day) { return DateTime(QDate(2024, 10, day)); };
        const auto drawn = [](const QChart &chart) {
            QStringList points;
            for (const QPointF &point : static_cast<QXYSeries *>(chart.series()[0])->points())
                points << QDateTime::fromMSecsSinceEpoch(qint64(point.x())).toString("dd hh ") + QString::number(point.y());
            return points.join('|');
        };
        QCOMPARE(drawn(draw({day(20)})), "20 12 2500");         // and no other value
        QCOMPARE(drawn(draw({DateTime(QDate(2024, 10, 21), QTime(8, 0)), day(20)})), "20 12 2500|21 08 2500");

        const QChart &days = draw({day(20), day(21), day(25), day(26)});
        const auto *const dates = static_cast<QDateTimeAxis *>(days.axes(Qt::Horizontal)[0]);
        QCOMPARE(dates->min().toString("dd hh"), "20 01");      // a date stands at the beginning of its day
        QCOMPARE(dates->min().msecsTo(dates->max()) % ((dates->tickCount() - 1) * 86400000), 0);
    }

    void valuesOutsideTheCurveSaySo()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Unit = 'mg/dl', Result = '95' WHERE Analysis = 'P-Glucose' AND Result = '5.3'");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Unit = '' WHERE Analysis = 'P-Glucose' AND Result IN ('5.1', '5,1')");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '>33' WHERE Analysis = 'P-Glucose' AND Result = '5.9'");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '', AnalysisComment = 'Hemolys' WHERE Analysis = 'P-Glucose' AND Result = '6.4'");
        auto *const frame = Open(desk, 1);
        const QAbstractItemModel &shown = *frame->StrGrid->model();
        QCOMPARE(shown.index(1, 11).data().toString() + '|' + shown.index(1, 10).data().toString(), "95 mg/dl|5,6 mmol/l");
        QVERIFY(shown.index(1, 7).data().toString().contains("7,2"));           // taken again in the afternoon, but not analysed
        for (const auto &[column, points, name, left] : {std::tuple{11, 1, "Glukos (mg/dl)", "5,1, all mmol/l, &gt;33"}, {0, 1, "Glukos", "all mmol/l, &gt;33, all mg/dl"},
                                                         {10, 9, "Glukos (mmol/l)", "5,1, &gt;33, all mg/dl"}}) {
            frame->StrGrid->setCurrentIndex(shown.index(1, column));
            frame->findChild<QAction *>("btnGraph1")->trigger();
            QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
            const QChart &chart = *desk.active->GetActiveFrame()->findChild<QChartView *>()->chart();
            QCOMPARE(static_cast<QXYSeries *>(chart.series()[0])->count(), points);
            QCOMPARE(chart.title(), QString(name) + " - one of several values of a date - as of 2024-06-15 08:05 - From: 2023-06-15 - not in the curve: " + left);
            desk.active->GetActiveFrame()->CloseFrame();
        }
    }

    void aNumberHiddenByOneOutsideTheCurveIsNotPassedOver()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '<2' WHERE Analysis = 'P-Glucose' AND Result = '6.4'");       // 7.2 earlier that day
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 1614");
        auto *const frame = Open(desk, 1);
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(1, 7));
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
        const QString title = desk.active->GetActiveFrame()->findChild<QChartView *>()->chart()->title();
        QVERIFY2(title.startsWith("Glukos (mmol/l) - one of several values of a date - as of") && title.endsWith(" - not in the curve: &lt;2"), qPrintable(title));
    }

    // Neither says which values are private.
    void whoPrintsATableOrCurveWithPrivateValuesIsAsked()
    {
        CaseBooks desk;
        for (const auto &[isPrivate, column] : {std::pair(false, 7), {true, 7}, {true, 10}}) {
            desk.clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = 1614", {isPrivate});
            if (column == 10)           // the curve of the others names it as left out
                desk.clinic.Run("UPDATE LabResultAnalysis SET Unit = '' WHERE Analysis = 'P-Glucose' AND DataRowID = 1614");
            auto *const table = Open(desk, 1);
            for (const int row : {0, 1, 2}) {               // the whole table, the curve of the private value, another
                if (row) {
                    table->StrGrid->setCurrentIndex(table->StrGrid->model()->index(row, column));
                    QVERIFY(Trigger(*table, "btnGraph1"));
                    QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
                }
                TestPrinter printer;
                const Answers answers{mrNo};
                TestPrinter::Confirm();
                desk.active->GetActiveFrame()->Print();
                QCOMPARE(answers.texts.size(), isPrivate && row < 2);
                QCOMPARE(printer.jobs, !isPrivate || row == 2);
                if (row)
                    desk.active->GetActiveFrame()->CloseFrame();
            }
        }
    }

    void aPrintedCurveHasTheDatesOfTheClinic()
    {
        // Formats are read once, so the American desk is a program of its own.
        if (!qEnvironmentVariableIsSet("ZRK_TEST_LOCALE")) {
            const auto reset = qScopeGuard([] { qunsetenv("ZRK_TEST_LOCALE"); });
            qputenv("ZRK_TEST_LOCALE", "en_US");
            QCOMPARE(QProcess::execute(QCoreApplication::applicationFilePath(), {"timeseries", QTest::currentTestFunction(), "-silent"}), 0);
            return;
        }
        CaseBooks desk;
        SetClinicZone(QTimeZone("Europe/Stockholm"));
        auto *const frame = Open(desk, 1);
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
        const QChart &chart = *desk.active->GetActiveFrame()->findChild<QChartView *>()->chart();
        QVERIFY2(chart.title().contains("as of 2024-06-15"), qPrintable(chart.title()));
        QStringList formats;
        connect(static_cast<QDateTimeAxis *>(chart.axes(Qt::Horizontal)[0]), &QDateTimeAxis::formatChanged, this, [&](const QString &format) { formats << format; });
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.active->GetActiveFrame()->Print();
        QCOMPARE(formats.join('|').remove(QRegularExpression(" [^|]*")), "yyyy-MM-dd|M/d/yyyy");        // and the screen has its own again
    }

    void aCorrectionThatWasFiledFirstStays()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResult SET LID = 'N24-1'");
        const auto change = [&](const char *value, int reported) {
            desk.clinic.Run("UPDATE LabResultSample SET SampleTime = ?, ReportedTime = ? WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis "
                            "WHERE REPLACE(Result, '.', ',') = ? AND Analysis = 'P-Glucose')",
                            {DateTime(QDate(2024, 5, 17), QTime(8, 0)), DateTime(QDate(2024, 5, 17), QTime(reported, 0)), value});
        };
        change("7,2", 12);
        change("6,4", 15);
        auto *const frame = Open(desk, 0);
        QCOMPARE(frame->StrGrid->Table().At(2, 7)->text, "6,4");
        QVERIFY(Type(*frame, "cmbColMode", "All"));             // where the former value stands, too, but not in the curve
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(2, 0));
        QVERIFY(Trigger(*frame, "btnGraph1"));
        QTRY_VERIFY(qobject_cast<TfrmTSGraph1 *>(desk.active->GetActiveFrame()));
        const auto *const curve = static_cast<QXYSeries *>(desk.active->GetActiveFrame()->findChild<QChartView *>()->chart()->series()[0]);
        QVERIFY(std::ranges::count(curve->points(), 6.4, &QPointF::y) == 1 && !std::ranges::count(curve->points(), 7.2, &QPointF::y));
        desk.active->GetActiveFrame()->CloseFrame();
        QVERIFY(Type(*frame, "cmbColMode", "Date"));
        change("6,4", 9);
        QCOMPARE(Open(desk, 0)->StrGrid->Table().At(2, 7)->text, "7,2");
        // One that was taken from a finger then is a value of its own.
        const auto fromFinger = [&](const char *where) {
            desk.clinic.Run("UPDATE LabResultSample SET Location = ? WHERE ReportedTime = ?", {where, DateTime(QDate(2024, 5, 17), QTime(9, 0))});
            return Open(desk, 0)->StrGrid->Table().At(2, 7)->coversOthers;
        };
        QVERIFY(fromFinger("Finger") && !fromFinger(""));
        // Typed by hand at one o'clock, as said on the telephone, before the first answer was filed.
        desk.clinic.Run("UPDATE DataRowVersion SET Created = ? WHERE DataRowID IN (SELECT DataRowID FROM LabResultSample WHERE ReportedTime = ?)",
                        {DateTime(QDate(2024, 5, 17), QTime(13, 0)), DateTime(QDate(2024, 5, 17), QTime(9, 0))});
        change("6,4", 0);
        QCOMPARE(Open(desk, 0)->StrGrid->Table().At(2, 7)->text, "6,4");
        // The laboratory takes the value back: only a comment comes.
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '', AnalysisComment = 'Prov förväxlat' WHERE Analysis = 'P-Glucose' "
                        "AND REPLACE(Result, '.', ',') = '6,4'");
        QCOMPARE(Open(desk, 0)->StrGrid->Table().At(2, 7)->text, "");
        // Another sample of that day keeps its value.
        desk.clinic.Run("UPDATE LabResultSample SET SampleTime = ? WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis WHERE Result = '5.3')",
                        {DateTime(QDate(2024, 5, 17), QTime(7, 0))});
        const ValueTable &table = Open(desk, 0)->StrGrid->Table();
        const auto day = std::ranges::find(table.columns, DateTime(QDate(2024, 5, 17)), &DateTime::Day) - table.columns.begin();
        QCOMPARE(table.At(2, int(day))->text, "5,3");
    }

    void aHarmlessAnswerDoesNotHideAPathologicalOne()
    {
        CaseBooks desk;
        const auto change = [&](const char *field, const SqlValue &value, const char *result) {
            desk.clinic.Run(QString("UPDATE LabResultAnalysis SET %1 = ? WHERE Analysis = 'P-Glucose' AND Result = ?").arg(field), {value, result});
        };
        change("Pathological", false, "6.4");
        change("Result", "No growth", "6.4");           // in the afternoon of the same day
        change("Result", "MRSA", "7.2");
        const auto shown = [&] {
            const ValueGrid &grid = *Open(desk, 0)->StrGrid;
            const ValueTable::Value *const value = grid.Table().At(2, 7);
            return QString(value->isMarked ? "*" : "") + value->text + (value->coversMarked ? " over *" : "") + '\n'
                   + grid.HintOf(*value).section("Type: Lab\n", 1);
        };
        QCOMPARE(shown(), "No growth over *\n08:00 *MRSA mmol/l - Plasma\n14:30 No growth mmol/l - Plasma");
        desk.clinic.Run("UPDATE LabResultSample SET Location = 'Nose', SampleTime = ? WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis "
                        "WHERE Result IN ('MRSA', 'No growth'))", {DateTime(QDate(2024, 5, 17), QTime(8, 0))});
        QCOMPARE(shown(), "*MRSA\n08:00 No growth mmol/l - Plasma Nose\n08:00 *MRSA mmol/l - Plasma Nose");
        change("Status", "P", "MRSA");
        QCOMPARE(shown().section('\n', 0, 0), "No growth over *");
        desk.clinic.Run("UPDATE LabResult SET Status = 'D' WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis WHERE Result = 'MRSA')");
        QCOMPARE(shown().section('\n', 0, 0), "No growth");            // the laboratory has withdrawn it
    }

    void ofADayWithoutTimesTheLastReportCounts()
    {
        CaseBooks desk;
        const auto answer = [&](const char *value, int reported, const char *status) {
            const QString ofValue = " WHERE DataRowID IN (SELECT DataRowID FROM LabResultAnalysis "
                                    "WHERE Analysis = 'P-Glucose' AND Result = ?)";
            desk.clinic.Run("UPDATE LabResultSample SET SampleTime = ?, ReportedTime = ?" + ofValue,
                            {DateTime(QDate(2024, 5, 17)), DateTime(QDate(2024, 5, 17), QTime(reported, 0)), value});
            desk.clinic.Run("UPDATE LabResult SET Status = ?" + ofValue, {status, value});
        };
        const auto shown = [&] { return *Open(desk, 0)->StrGrid->Table().At(2, 7); };
        answer("7.2", 10, "C");
        answer("6.4", 15, "CO");
        QCOMPARE(shown().text, "6,4");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Status = 'P' WHERE Analysis = 'P-Glucose' AND Result = '6.4'");
        QCOMPARE(shown().text, "7,2");          // a preliminary answer does not cover a final one
        desk.clinic.Run("UPDATE LabResultAnalysis SET Status = 'F' WHERE Analysis = 'P-Glucose' AND Result = '6.4'");
        // Which of the two it means is not known: the value stays, but not as if nothing had been said.
        answer("6.4", 15, "D");
        auto *const frame = Open(desk, 0);
        const ValueTable::Value *const value = frame->StrGrid->Table().At(2, 7);
        QVERIFY(value->text == "7,2" && value->hasComment && value->isMarked && !value->coversMarked);
        QVERIFY2(frame->StrGrid->HintOf(*value).endsWith("\n(withdrawn) - Plasma"), qPrintable(frame->StrGrid->HintOf(*value)));
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("*7,2 mmol/l, (withdrawal: 6,4)"), qPrintable(printer.words));
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '', Pathological = 0, AnalysisComment = 'Samples mixed up' "
                        "WHERE Analysis = 'P-Glucose' AND Result = '6.4'");
        desk.clinic.Run("UPDATE LabResult SET Status = 'CO'");
        desk.clinic.Run("UPDATE LabResultSample SET SampleTime = ? WHERE SampleTime = ?",
                        {DateTime(QDate(2024, 5, 17), QTime(8, 0)), DateTime(QDate(2024, 5, 17))});
        QVERIFY(shown().text == "7,2" && shown().hasComment);
    }

    void fromTheLab()
    {
        CaseBooks desk;
        desk.Show(603);
        TZVTimeSerieSettings().SetTemplatesPrechoosen(CaseBookID(7), {1, tsAllAnalyses});
        TZVParamList params;
        params.SetValue("FromLab", "<a>P-Glucose</a>\r\n<a>S-A &amp; B</a>\r\n<a>P-Glucose</a>");
        const auto *const frame = desk.Open<TfrmTimeSerieOverView>(OpenFrameText(miTimeSerie, mcOverView, vsNone, DataRowID(-1), params.GetText()));
        QCOMPARE(Names(frame->StrGrid->Table()), "Ad Hoc, Lab|P-Glucose|S-A & B");
        QCOMPARE(frame->StrGrid->Table().At(1, 0)->text, "5,1");
    }
};

TEST_CLASS(TestTimeSeries)
#include "timeseries.moc"
