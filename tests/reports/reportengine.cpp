#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "reports/archivereader.h"
#include "reports/report.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include <QPrinter>

namespace {
Recordset Rows(const QStringList &fields, const QList<QVariantList> &rows)
{
    Recordset all;
    for (const QString &field : fields)
        all.AddField({field.section(':', 0, 0), field.endsWith(":int") ? FieldType::Integer : field.endsWith(":num") ? FieldType::Double : field.endsWith(":date") ? FieldType::DateTime
                                                : field.endsWith(":bool") ? FieldType::Boolean : FieldType::Memo});
    for (const QVariantList &row : rows)
        all.AddRow(row);
    return all;
}

// The template's bands between the first line and the last.
struct TestReport : TppReport {
    TestReport(const Recordset &rows, const QByteArray &bands)
    {
        mainPipeline = AddPipeline(std::make_unique<TppDBPipeline>("MainDataSet", "Orders (SV)", rows));
        LoadTemplate("object Report: TppReport; Units = utMillimeters; PaperWidth = 200; PaperHeight = 100; Margins = [10, 10, 10, 10]\n" + bands + "\nend\n");
    }
    // Each page as its lines, with blanks as one.
    QList<QStringList> Pages()
    {
        Start();
        QList<QStringList> pages;
        for (int i = 1; i <= PageCount(); ++i) {
            QStringList lines;
            for (const QString &line : GetPage(i).Text().split('\n', Qt::SkipEmptyParts))
                lines << line.simplified();
            pages << lines;
        }
        return pages;
    }
};

// Of the first text that reads so, in millimetres.
QPointF Place(const Page &page, const QString &words)
{
    for (const auto &item : page.items)
        if (const auto *text = std::get_if<PageText>(&item); text && text->text == words)
            return text->at / unitsPerMillimeter;
    return {qQNaN(), qQNaN()};
}
}

class TestReportEngine : public QObject {
    Q_OBJECT

private slots:
    void groupsAndSums()
    {
        const Recordset rows = Rows({"Sort", "Text", "Amount:num"}, {{"a", "one", 1.5}, {"a", "two", 2.0}, {"b", "three", 4.0}, {"a", "four", 8.0}});
        TestReport report(rows, "object H: TppBand; Kind = bkGroupHeader; GroupBy := Sort; Height = 5\n"
                                "  object A: TppVariable; Text := 'Group ' + Sort + ': ' + COUNT() + ' of ' + SUM(Amount * (1 + 1)); end\nend\n"
                                "object D: TppBand; Height = 5\n  object B: TppVariable; Text := COUNT() + ' ' + Text; end\n"
                                "  object C: TppVariable; Left = 40; Text := SUM(Amount); DisplayFormat = '0.00'; Visible := Amount <> 2; end\nend\n"
                                "object F: TppBand; Kind = bkGroupFooter; GroupBy := Sort; Height = 5\n  object E: TppLabel; Caption := 'End ' + Sort; end\nend\n"
                                "object S: TppBand; Kind = bkSummary; Height = 5\n  object G: TppVariable; Text := IIF(COUNT() > 3, 'Many', 'Few') + ' ' + SUM(Amount); end\nend");
        QCOMPARE(report.Pages(),
                 (QList<QStringList>{{"Group a: 2 of 7", "1 one 1,50", "2 two", "End a", "Group b: 1 of 8", "1 three 4,00", "End b",
                                      "Group a: 1 of 16", "1 four 8,00",
                                                      "End a", "Many 15,5"}}));
        QCOMPARE(report.NotFound(), QStringList());
    }

    // "1/5" is another day to the pharmacy than to a desk with American settings. The filter was written at the desk, though.
    void paperHasTheFormsOfTheClinicsCountry()
    {
        const auto asBefore = qScopeGuard([zone = ClinicZone()] { SetClinicZone(zone); });
        const DateTime may(QDate(2027, 5, 1), QTime(16, 5));
        const std::pair<const char *, QString> clinics[] = {
            {"Europe/Stockholm", "2027-05-01 2027-05-01 16:05|2027-05-02|1234,50|1234,5"}, {"Europe/Riga", "01.05.2027 01.05.2027 16:05|02.05.2027|1234,50|1234,5"},
            {"Europe/London", "01/05/2027 01/05/2027 16:05|02/05/2027|1234.50|1234.5"}};
        for (const auto &[zone, printed] : clinics) {
            Recordset rows = Rows({"Day:date", "Amount:num"}, {{QVariant::fromValue(may.AddDays(40)), 1.0}});
            rows.SetFilter("Day LIKE '2027-05-%'");
            rows.SetFiltered(true);
            rows.AddRow({QVariant::fromValue(may), 1234.5});
            TestReport report(rows, "object D: TppBand; Height = 20\n  object A: TppVariable; Text := FORMAT(Day, 'date') + ' ' + Day; end\n"
                                    "  object B: TZVppDate; Top = 5; end\n  object C: TppDBText; Top = 10; Width = 40; DataField = 'Amount'; DisplayFormat = '0.00'; end\n"
                                    "  object E: TppDBText; Top = 15; Width = 40; DataField = 'Amount'; end\nend");
            auto *const entered = report.findChild<TZVppDate *>();
            entered->day = may.Day().AddDays(1);
            SetClinicZone(QTimeZone(zone));
            QCOMPARE(report.Pages(), QList<QStringList>{printed.split('|')});
            QCOMPARE(entered->GetText(), "2027-05-02");         // on the screen
        }
    }

    void relatedRowsStandBelowTheirs()
    {
        const Recordset rows = Rows({"ID:int", "Text"}, {{1, "first"}, {2, "second"}, {3, "third"}});
        const Recordset items = Rows({"id:int", "Item"}, {{3, "c1"}, {1, "a1"}, {1, "a2"}});
        const Recordset other = Rows({"Name"}, {{"x"}, {"y"}});
        TestReport report(rows, "object D: TppBand; Height = 15\n  object A: TppDBText; Width = 30; DataField = 'Text'; end\n"
                                "  object I: TppSubReport; Top = 5; Left = 10; Height = 5; DataPipeline = 'Items'\n"
                                "    object T: TppBand; Kind = bkTitle; Height = 5\n      object X: TppLabel; Caption = 'Items'; end\n    end\n"
                                "    object R: TppBand; Height = 5\n      object Y: TppVariable; Text := Item + ' of ' + Orders__SV_.Text + ' ' + COUNT(); end\n    end\n  end\n"
                                "  object B: TppLabel; Top = 10; Caption = 'below'; end\nend\n"
                                "object S: TppBand; Kind = bkSummary\n  object O: TppSubReport; DataPipeline = 'XData0'\n"
                                "    object P: TppBand; Height = 5\n      object N: TppDBText; Width = 20; DataField = 'Name'; end\n    end\n  end\nend");
        report.AddPipeline(std::make_unique<TppDBPipeline>("XtraDataSet", "Items", items))->LinkTo(report.mainPipeline, "ID");
        report.AddPipeline(std::make_unique<TppDBPipeline>("XData0", "Other", other));
        QCOMPARE(report.Pages(),
                 (QList<QStringList>{{"first", "Items", "a1 of first 1", "a2 of first 2", "below", "second", "below", "third", "Items",
                                      "c1 of third 1", "below", "x", "y"}}));
        QCOMPARE(report.NotFound(), QStringList());
    }

    void relatedRowsKeepTheirDistance()
    {
        const Recordset rows = Rows({"Text"}, {{"first"}});
        TestReport report(rows, "object D: TppBand; Height = 30\n  object A: TppDBText; Width = 30; DataField = 'Text'; end\n  object I: TppSubReport; Top = 20; DataPipeline = 'MainDataSet'\n"
                                "    object R: TppBand; Height = 5\n      object B: TppDBText; Width = 30; DataField = 'Text'; end\n    end\n  end\nend");
        report.Start();
        const Page page = report.GetPage(1);
        QCOMPARE(int(page.items.size()), 2);
        QCOMPARE(qRound((std::get<PageText>(page.items[1]).at.y() - std::get<PageText>(page.items[0]).at.y()) / unitsPerMillimeter), 20);
    }

    void longTextsGoOnWithoutLoss()
    {
        QStringList words;
        for (int i = 0; i < 900; ++i)
            words << QString("w%1").arg(i);
        const Recordset rows = Rows({"Text"}, {{"short"}, {words.join(' ')}, {"{\\rtf1 " + words.join("\\par ").toUtf8() + "}"}});
        for (const char *type : {"TppDBMemo", "TppDBRichText"}) {
            TestReport report(rows, "object P: TppBand; Kind = bkHeader; Height = 5\n  object A: TppVariable; Text := 'Page ' + PAGE() + ' of ' + PAGES(); end\nend\n"
                                    "object D: TppBand\n  object B: " + QByteArray(type)
                                    + "; Width = 100; DataField = 'Text'; end\n  object C: TppLabel; Top = 5; Caption = 'end'; end\nend\n"
                                    "object F: TppBand; Kind = bkFooter; Height = 5\n  object E: TppLabel; Caption = 'foot'; end\nend");
            const QList<QStringList> pages = report.Pages();
            QVERIFY(pages.size() > 3);
            QStringList all;
            for (int i = 0; i < pages.size(); ++i) {
                QCOMPARE(pages[i].first(), QString("Page %1 of %2").arg(i + 1).arg(pages.size()));
                QCOMPARE(pages[i].last(), "foot");
                all += pages[i].mid(1, pages[i].size() - 2);
            }
            QVERIFY2(all.join(' ').startsWith("short end " + words.join(' ') + " end"), qPrintable(all.join(' ')));
        }
    }

    void whatHasNoRoomShowsThatItIsCut_data()
    {
        QTest::addColumn<QByteArray>("component");
        QTest::addColumn<QString>("value");
        QTest::addColumn<QString>("printed");
        QTest::addColumn<bool>("cut");
        const auto row = [](const char *name, const char *component, const char *value, const char *printed, bool cut = true) {
            QTest::newRow(name) << QByteArray(component) << QString(value) << QString(printed) << cut;
        };
        row("a second line", "TppDBText; Width = 40", "1 tablett\nmorgon", "1 tablett…");
        row("of a memo", "TppDBMemo; Stretch = False; Width = 40", "1 tablett\nmorgon", "1 tablett…");
        row("of a rich text", "TppDBRichText; Stretch = False; Width = 40", "1 tablett\nmorgon", "1 tablett ...");
        row("not within a number", "TppDBText; Width = 22", "Take 1250000 IE daily", "Take …");
        row("an amount gets smaller", "TppDBText; Width = 14; DisplayFormat = '0.00'", "1234567.5", "1234567,50", false);
        row("and does not wrap", "TppColumn; Width = 18; DisplayFormat = '#,##0.00 kr'", "1234567.5", "1 234 567,50 kr", false);
        row("until nobody could read it", "TppDBText; Width = 8; DisplayFormat = '0.00'", "1234567.5", "###");
        row("at the margin", "TppDBText; Left = 160; AutoSize = True", "Take 1250000 IE daily", "Take …");
        row("outside the paper", "TppDBText; Left = 2147483647; Width = 40", "far", "far");
    }

    void whatHasNoRoomShowsThatItIsCut()
    {
        QFETCH(QByteArray, component);
        QFETCH(QString, value);
        const Recordset rows = Rows({"Text"}, {{value}});
        TestReport report(rows, "object D: TppBand; Height = 12\n  object B: " + component + "; Height = 5; DataField = 'Text'; end\nend");
        QTEST(report.Pages().first().join(' '), "printed");
        QTEST(!report.GetPage(1).cut.isEmpty(), "cut");
        QVERIFY(report.GetPage(1).Text().size() < 1000);
    }

    void amountsAndFormats_data()
    {
        QTest::addColumn<QString>("formula");
        QTest::addColumn<QString>("printed");
        for (const auto &[formula, printed] : {
                 std::pair("'Sum (kr) ' + SUM(Amount)", "Sum (kr) 707"), {"'' + Amount * 3", "30,3"}, {"1234567.6 - 1234567.5", "0,1"}, {"1 / 3 * 3", "1"},
                 {"FORMAT(2.675, '0.00')", "2,68"}, {"FORMAT(2.665, '0.00')", "2,66"}, {"FORMAT(-0.001, '0.00')", "0,00"},
                 {"ROUND(1.015, 2) + ROUND(2.6)", "4,02"},
                 {"FORMAT(-1234567.5, '#,##0.00 kr')", "-1 234 567,50 kr"}, {"FORMAT(2.5, '0.##') + FORMAT(7, ' 000')", "2,5 007"},
                 {"FORMAT(Day, 'dd.mm.yyyy hh:nn') + ' ' + FORMAT(Day, 'hh:mm')", "15.06.2024 18:05 18:05"}, {"FORMAT(Day, '0.00')", "2024-06-15 18:05"}})
            QTest::newRow(formula) << QString(formula) << QString(printed);
    }

    void amountsAndFormats()
    {
        QFETCH(QString, formula);
        const Recordset rows = Rows({"Amount:num", "Day:date"},
                                    QList<QVariantList>(70, {10.1, QVariant::fromValue(DateTime(QDate(2024, 6, 15), QTime(18, 5)))}));
        TestReport report(rows, "object S: TppBand; Kind = bkSummary\n  object A: TppVariable; Text := " + formula.toUtf8() + "; end\nend");
        QTEST(report.Pages().first().join(' '), "printed");
        QCOMPARE(report.NotFound(), QStringList());
    }

    void listsHaveTheirHeadsOnEveryPage()
    {
        const Recordset rows = Rows({"Sort", "Text", "Note"},
                                    {{"a", "one", ""}, {"a", "two", "seen"}, {"b", QString("line\n").repeated(14), "end"},
                                     {"b", "four", ""}});
        TestReport report(rows, "object G: TppBand; Kind = bkGroupHeader; GroupBy := Sort\n  object A: TppMemo; Lines := 'Group ' + Sort; end\nend\n"
                                "object D: TppBand\n  object B: TppColumn; Caption = 'Number'; Width = 20; Text := COUNT(); end\n"
                                "  object C: TppColumn; Caption = 'Text'; DataField = 'Text'; end\n"
                                "  object E: TppCardLine; Caption = 'Note'; DataField = 'Note'; end\n  object F: TppCardLine; Text := '.'; end\nend");
        const QList<QStringList> pages = report.Pages();
        QCOMPARE(pages.size(), 2);
        QCOMPARE(pages[0].mid(0, 7), (QStringList{"Group a", "Number Text", "1 one", ".", "2 two", "Note seen", "."}));
        QCOMPARE(pages[1].mid(0, 2), (QStringList{"Group b", "Number Text"}));
        QCOMPARE(pages[1].last(4), (QStringList{"Note end", ".", "2 four", "."}));
        QCOMPARE((pages[0] + pages[1]).join(' ').count("line"), 14);
        // A line without a value leaves no gap, and the designer gets the places that were worked out.
        QVERIFY(Place(report.GetPage(1), ".").y() - Place(report.GetPage(1), "one").y() < 6);
        QVERIFY2(report.SaveTemplate().contains("object C: TppColumn; Left = 22; Width = 158"), report.SaveTemplate());
    }

    // Nobody may take the rest of a text for that of another patient.
    void aRowThatGoesOnTellsWhoseItIs()
    {
        const Recordset rows = Rows({"Name", "Text", "More", "Number"},
                                    {{"Karl", "short", QString("line\n").repeated(30), "12"}, {"Erik", "", "end", ""},
                                     {"Olof", QString("word\n").repeated(30), "", ""}});
        const Recordset items = Rows({"Item"}, QList<QVariantList>(15, {"item"}));
        TestReport report(rows, "object D: TppBand\n  object A: TppColumn; Caption = 'Patient'; Width = 30; DataField = 'Name'; end\n"
                                "  object B: TppColumn; Caption = 'Text'; DataField = 'Text'; end\n"
                                "  object F: TppColumn; Caption = 'Fee'; Width = 20; Text := IIF(Name = 'Karl', '9,50', ''); TextAlignment = taRight; end\n  object E: TppCardLine; Caption = 'Number'; DataField = 'Number'; ReprintOnOverFlow = True; end\n"
                                "  object C: TppCardLine; DataField = 'More'; end\n"
                                "  object I: TppSubReport; Top = Below; DataPipeline = 'Items'; Visible := Orders__SV_.Name = 'Erik'\n    object R: TppBand; object N: TppDBText; DataField = 'Item'; end; end\n  end\nend");
        report.AddPipeline(std::make_unique<TppDBPipeline>("XData0", "Items", items));
        QStringList all;
        for (const QStringList &page : report.Pages()) {
            QVERIFY2(page[0] == "Patient Text Fee", qPrintable(page.join('|')));
            all << page.mid(1).join(' ').replace(QRegularExpression("(line|word|item)( \\1)+"), "\\1s");
        }
        QCOMPARE(all,
                 (QStringList{"Karl short 9,50 Number 12 lines", "Karl short Number 12 … lines",
                              "Karl short Number 12 … lines Erik end items", "Erik … items",
                                   "Olof words", "Olof … words"}));
        // A clinic's own list has no columns. A letter has one row, and its salutation stands on the first page only.
        const QByteArray own =
            "object D: TppBand; object A: TppDBText; Width = 30; DataField = 'Name'; end; object B: TppDBMemo; Left = 40; "
            "DataField = 'More'; end; end";
        QCOMPARE(TestReport(rows, own).Pages()[1].mid(0, 3), (QStringList{"Karl", "…", "line"}));
        QCOMPARE(TestReport(Rows({"Name", "More"}, {{"Karl", rows.Text("More")}}), own).Pages()[1].first(), "line");
    }

    // A sheet with nothing but the line for a signature could be signed for anything.
    void sumsAndSignaturesDoNotStandAlone()
    {
        const QByteArray row = "object R: TppBand; Height = 20; object T: TppDBText; DataField = 'Text'; end; end\n";
        const Recordset rows = Rows({"Sort", "Text"}, {{"a", "one"}, {"a", "two"}, {"a", "three"}, {"a", "four"}});
        for (const QByteArray kind : {"bkSummary", "bkGroupFooter; GroupBy := Sort"})
            for (const auto &[height, expected] : {std::pair("10", QList<QStringList>{{"one", "two", "three"}, {"four", "Signature"}}),
                                                   {"70", {{"one", "two", "three", "four"}, {"Signature"}}}}) {        // there they have no room together
                TestReport report(rows, row + "object E: TppBand; Kind = " + kind + "; Height = " + height
                                  + "; object S: TppLabel; Caption = 'Signature'; end; end");
                QCOMPARE(report.Pages(), expected);
            }
    }

    void aShortGroupIsNotParted()
    {
        const Recordset rows = Rows({"Sort", "Text"}, {{"a", "one"}, {"a", "two"}, {"b", "three"}, {"b", "four"}, {"c", "five"}, {"c", "six"},
                                                       {"d", "7"}, {"d", "8"}, {"d", "9"}, {"d", "10"}});
        TestReport report(rows, "object G: TppBand; Kind = bkGroupHeader; GroupBy := Sort; KeepTogether = True; Height = 5\n"
                                "  object A: TppDBText; DataField = 'Sort'; end\nend\n"
                                "object R: TppBand; Height = 12; object T: TppDBText; DataField = 'Text'; end; end");
        const QList<QStringList> expected{{"a", "one", "two", "b", "three", "four"}, {"c", "five", "six", "d", "7", "8", "9"}, {"d", "10"}};
        QCOMPARE(report.Pages(), expected);
    }

    void aHeadingStandsWithTheRowsBelowItsRow()
    {
        const Recordset samples = Rows({"Sort"}, {{"Plasma"}, {"Blood"}}), values = Rows({"Text"}, {{"one"}, {"two"}, {"three"}, {"four"}});
        for (int height = 10; height < 20; ++height) {
            TestReport report(samples, "object G: TppBand; Kind = bkGroupHeader; GroupBy := Sort; object A: TppDBText; DataField = 'Sort'; end; end\n"
                                       "object D: TppBand; object L: TppLabel; Caption = 'complete'; end\n  object V: TppSubReport; Top = Below; DataPipeline = 'Values'\n"
                                       "    object R: TppBand; Height = " + QByteArray::number(height) + "; object T: TppDBText; DataField = 'Text'; end; end\n  end\nend");
            report.AddPipeline(std::make_unique<TppDBPipeline>("XData0", "Values", values));
            for (const QStringList &page : report.Pages())
                QVERIFY2(page.last() != "complete", qPrintable(QString::number(height)));
        }
    }

    void aCaptionStandsWithItsText()
    {
        const Recordset rows = Rows({"Text"}, {{QString("line\n").repeated(30)}});
        TestReport report(rows, "object A: TppBand; Height = 68; object B: TppLabel; Caption = 'before'; end; end\n"
                                "object C: TppBand; object D: TppMemo; Lines = 'Findings'; end; object E: TppDBMemo; Top = Below; DataField = 'Text'; end; end");
        QCOMPARE(report.Pages()[0], QStringList("before"));
        QCOMPARE(report.Pages()[1].mid(0, 2), (QStringList{"Findings", "line"}));
    }

    void eachBillOfARunIsAPaperOfItsOwn()
    {
        QList<QVariantList> lines(5, {"A", 1.1});
        const Recordset rows = Rows({"Bill", "Amount:num"}, lines << QVariantList{"B", 20.0}), warnings = Rows({"Text"}, {{"Nuts"}, {"Latex"}});
        TestReport report(rows, "object H: TppBand; Kind = bkHeader\n  object A: TppVariable; Text := Bill + ' ' + PAGE() + '/' + PAGES() + ' from ' + CARRIED(Amount); end\n"
                                "  object W: TppSubReport; Top = Below; DataPipeline = 'Warnings'\n    object R: TppBand; object T: TppDBText; DataField = 'Text'; end; end\n  end\nend\n"
                                "object G: TppBand; Kind = bkGroupHeader; GroupBy := Bill; ResetPageNo = True; end\n"
                                "object D: TppBand; Height = 15\n  object B: TppDBText; DataField = 'Amount'; end\nend\n"
                                "object F: TppBand; Kind = bkFooter\n  object C: TppVariable; Text := CARRIED(Amount) + ' of ' + SUM(Amount); end\nend\n"
                                "object L: TppBand; Kind = bkFooter; Visible := PAGE() = PAGES()\n  object E: TppLabel; Caption = 'Signature'; end\nend");
        report.AddPipeline(std::make_unique<TppDBPipeline>("XData0", "Warnings", warnings));
        QCOMPARE(report.Pages(), (QList<QStringList>{{"A 1/2 from 0", "Nuts", "Latex", "1,1", "1,1", "1,1", "3,3 of 5,5"},
                                                     {"A 2/2 from 3,3", "Nuts", "Latex", "1,1", "1,1", "5,5 of 5,5", "Signature"},
                                                     {"B 1/1 from 0", "Nuts", "Latex", "20", "20 of 20", "Signature"}}));
    }

    void framesGrowAndPicturesShrink()
    {
        QImage picture(400, 200, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QByteArray png;
        QBuffer buffer(&png);
        picture.save(&buffer, "PNG");
        const Recordset rows = Rows({"Text"}, {{"a\nb\nc\nlast"}});
        TestReport report(rows, "object D: TppBand\n  object S: TppShape; Width = 50; Height = 6; end\n  object M: TppDBMemo; Width = 50; Height = 6; DataField = 'Text'; end\n"
                                "  object A: TppLabel; Top = 7; Caption = 'moved'; end\n  object B: TppLabel; Left = 60; Top = 7; Caption = 'held'; ShiftWithParent = False; end\n"
                                "  object P: TppImage; Left = 100; Width = 20; Height = 20; Picture = {" + png.toBase64() + "}; end\nend");
        const Page page = report.GetPage(1);
        // nothing wipes out its edge
        QCOMPARE(std::ranges::count_if(page.items, [](const auto &item) { return std::holds_alternative<PageShape>(item); }), 1);
        const double edge = std::get<PageShape>(page.items.front()).path.boundingRect().bottom() / unitsPerMillimeter;
        QVERIFY(Place(page, "held").y() < Place(page, "last").y() && Place(page, "last").y() < edge && edge < Place(page, "moved").y());
        const PageImage &image = std::get<PageImage>(page.items.back());
        QCOMPARE(image.image.size(), picture.size());
        QCOMPARE((image.place.size() / unitsPerMillimeter).toSize(), QSize(20, 10));
        // A drawing could name a device, and reading that would never end.
        const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'><rect width='20' height='10'/></svg>";
        TestReport logo(rows, "object D: TppBand\n  object A: TppLabel; Caption = 'a'; end\n  object P: TppImage; Left = 100; Width = 20; Height = 20; Picture = {"
                                  + drawing.toBase64() + "}; end\nend");
        QVERIFY(std::ranges::none_of(logo.GetPage(1).items, [](const auto &item) { return std::holds_alternative<PageImage>(item); }));
        QCOMPARE(logo.GetPage(1).cut, QStringList("P: \"a picture of a kind that cannot be printed\""));
    }

    // Close lines, at other heights than those beside them: there is no height at which no line stands.
    void pagesAreFilledDownToTheFooter()
    {
        const Recordset rows = Rows({"Text"}, {{QString("line\n").repeated(60)}});
        TestReport report(rows, "object D: TppBand\n  object A: TppDBMemo; Width = 50; DataField = 'Text'; Font.Name = 'DejaVu Sans'; end\n"
                                "  object B: TppDBMemo; Left = 60; Top = 2; Width = 50; DataField = 'Text'; end\nend");
        int lines = 0;
        for (int number = 1; number <= report.PageCount(); ++number) {
            double lowest = 0;
            for (const auto &item : report.GetPage(number).items) {
                lowest = std::max(lowest, std::get<PageText>(item).at.y() / unitsPerMillimeter);
                ++lines;
            }
            QVERIFY2(lowest < 89.5 && (lowest > 84 || number == report.PageCount()), qPrintable(QString::number(lowest)));
        }
        QCOMPARE(lines, 120);
    }

    void aRichTextKeepsItsIndentsAndItsWidth()
    {
        const QString words = QString("Mångårig besvärlig öroninflammation 28 dygn, ").repeated(6);
        const Recordset rows = Rows({"Text"}, {{R"({\rtf1\pard\li1440 title\par\pard\li1440\fi-1440\tx1440 key\tab value})"}, {words}});
        TestReport report(rows, "object D: TppBand\n  object A: TppDBRichText; Width = 140; DataField = 'Text'; end\nend");
        const Page page = report.GetPage(1);
        QCOMPARE(qRound(Place(page, "key").x()), 10);
        QCOMPARE(qRound(Place(page, "title").x()), 35);
        QCOMPARE(qRound(Place(page, "value").x()), 35);
        QImage picture((page.size / unitsPerPixel).toSize(), QImage::Format_RGB32);
        picture.fill(Qt::white);
        const QRect beside(qCeil(151 * unitsPerMillimeter / unitsPerPixel), 0, 100, picture.height());
        const QImage blank = picture.copy(beside);
        QPainter painter(&picture);
        painter.scale(1 / unitsPerPixel, 1 / unitsPerPixel);
        page.Paint(painter);
        QCOMPARE(picture.copy(beside), blank);
    }

    void resultsInATextStandBelowTheirDay()
    {
        const Recordset rows = Rows({"Text"}, {{"\t11/12\t12/12\t13/12\r\nErytrocytvolymfraktion\t0,41\t0,39\t0,38\r\nHb\t\t128\t129 efter järn"}});
        for (const int width : {140, 60}) {
            TestReport report(rows, QString("object D: TppBand\n  object A: TppDBMemo; Width = %1; DataField = 'Text'; end\nend").arg(width).toLatin1());
            const Page page = report.GetPage(1);
            for (const auto &[day, result] : {std::pair("11/12", "0,41"), {"12/12", "0,39"}, {"12/12", "128"}, {"13/12", "0,38"}})
                QCOMPARE(Place(page, result).x(), Place(page, day).x());
            QCOMPARE(Place(page, "13/12").y() > Place(page, "128").y(), width == 60);      // goes on below
            const QStringList lines = page.Text().split('\n');
            QCOMPARE(lines.filter("128")[0].indexOf("128"), lines.filter("12/12")[0].indexOf("12/12"));
            QVERIFY(lines.filter("129")[0].contains("Hb"));
        }
        const Recordset alone = Rows({"Text"}, {{"Sover dåligt sedan i våras\tTar Imovane ibland\tHar provat Atarax utan effekt"}});
        TestReport report(alone, "object D: TppBand\n  object A: TppDBMemo; Width = 60; DataField = 'Text'; end\nend");
        QCOMPARE(report.Pages()[0].join(' '), "Sover dåligt sedan i våras Tar Imovane ibland Har provat Atarax utan effekt");
    }

    void theUserIsToldWhatWouldBeMissing()
    {
        const Recordset rows = Rows({"Dose"}, {{"1 tablett\nmorgon"}});
        TestReport report(rows, "object D: TppBand\n  object A: TppDBText; Width = 40; DataField = 'Dose'; UserName = 'Dosage'; end\n"
                                "  object B: TppDBText; Left = 50; DataField = 'Dosse'; DisplayFormat = 'roman'; end\n"
                                "  object C: TppDBText; Left = 90; DataPipeline = 'Patient'; DataField = 'Name'; end\nend");
        report.showPrintDialog = false;
        TestPrinter printer;
        printer.askUser = true;
        Answers answers{mrNo, mrYes};
        QVERIFY(!report.Print() && !GetLastPrint().finished);
        QCOMPARE(printer.jobs, 0);
        for (const char *told : {"Dosage: \"1 tablett morgon\"", "Dosse", "format roman"})
            QVERIFY2(answers.texts.first().contains(told), qPrintable(answers.texts.first()));
        QVERIFY(!answers.texts.first().contains("Patient"));        // "My work" has none
        QVERIFY(report.Print());
        QCOMPARE(printer.jobs, 1);
    }

    void wordsInAPDFCanBeFound()
    {
        const Recordset rows = Rows({"Text"}, {{"Förmaksflimmer, fin effekt"}});
        const QTemporaryDir folder;
        for (const char *type : {"TppDBMemo", "TppDBRichText"}) {
            TestReport report(rows, "object D: TppBand\n  object A: " + QByteArray(type) + "; DataField = 'Text'; end\nend");
            report.device = TppProducer::PDFFile;
            report.fileName = folder.filePath("note.pdf");
            QVERIFY(report.Print());
            QFile file(report.fileName);
            QVERIFY(file.open(QIODevice::ReadOnly));
            const QByteArray pdf = file.readAll();      // the table from glyphs to characters is not packed
            QVERIFY(pdf.contains("<0066>") && !pdf.contains("<FB0"));
        }
    }

    void tellsWhatWasNotFound()
    {
        const Recordset rows = Rows({"Text", "Done:bool", "Day:date"}, {{QVariant(), true, QVariant()}});
        const QByteArray bands = "object D: TppBand; Height = 5\n"
                                 "  object A: TppDBText; DataField = 'Texxt'; end\n  object B: TppDBText; DataPipeline = 'Nobody'; DataField = 'Text'; end\n"
                                 "  object C: TppFuture; Speed = 5; end\n  object E: TppLabel; Glow = [a, 'b']; Caption := 1 +; end\n"
                                 "  object F: TppLabel; Left = 50; Caption := 'Text' + Text + Done + Day + NOW(1); Visible := Text = ''; end\nend";
        TestReport report(rows, bands);
        SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
        QCOMPARE(report.Pages().first(), QStringList{"TextTrue2024-06-15 08:05"});
        SetNow(EmptyDate);
        QCOMPARE(report.NotFound().size(), 5);
        for (const char *missing : {"class TppFuture", "field Orders__SV_.Texxt", "pipeline Nobody", "property E.Glow"})
            QVERIFY2(report.NotFound().contains(missing), missing);
        // What this version does not know is not lost when the template is saved.
        const QByteArray saved = report.SaveTemplate();
        QVERIFY2(saved.contains("object C: TppFuture; Speed = 5; end") && saved.contains("Caption := 1 +; Glow = [a, 'b']"), saved);
        TestReport again(rows, bands);
        again.LoadTemplate(saved);
        QCOMPARE(again.SaveTemplate(), saved);
        QVERIFY_THROWS_EXCEPTION(TemplateError, again.LoadTemplate("TPF0"));
        QCOMPARE(again.SaveTemplate(), saved);
    }

    void checkBoxes()
    {
        const Recordset rows = Rows({"Text"}, {{"True"}, {"true"}, {QVariant()}});
        const auto boxes = [&](const QByteArray &properties) {
            QString all;
            const QStringList lines = TestReport(rows, "object D: TppBand; Height = 7\n  object L: TppLabel; Left = 20; Caption = '.'; end\n  object B: TmyDBCheckBox; DataField = 'Text'; " + properties + "; end\nend").Pages().first();
            for (const QString &line : lines)
                all += line[0];
            return all;
        };
        QCOMPARE(boxes("Style = csCheckInBox"), QString::fromUtf8("☑☐☐"));
        QCOMPARE(boxes("BooleanTrue = ''; Style = csXInBox"), QString::fromUtf8("☒☒☒"));       // all but "False"
        QCOMPARE(boxes("BooleanTrue = ''; BooleanFalse = ''; Style = csCheckMark"), QString::fromUtf8("✓✓."));
    }

    void barCodes()
    {
        const auto width = [](TppBarCode::Code code, const char *text) {
            const QList<int> bars = BarCodeBars(code, text);
            return std::accumulate(bars.begin(), bars.end(), 0);
        };
        QCOMPARE(width(TppBarCode::bcEAN13, "4006381333931"), 95);
        QCOMPARE(width(TppBarCode::bcEAN13, "4006381333932"), 0);       // a wrong check digit
        QCOMPARE(width(TppBarCode::bcCode128, "Zrk 1"), 11 * 7 + 13);
        QCOMPARE(width(TppBarCode::bcCode128, "Å"), 0);
        QCOMPARE(width(TppBarCode::bcCode39, "AB-1"), 15 * 6 + 5);
        QCOMPARE(width(TppBarCode::bcCode39, "A*"), 0);
    }

    void aPrinterThatDoesNotWorkSaysSo()
    {
        const QTemporaryDir folder;
        const std::vector<Page> pages(3, Page{.size = {5953, 8419}});
        TppPrinterSetup setup;
        const auto print = [&](const QString &file) {
            setup.printer = OpenPrinter({});
            setup.printer->setOutputFileName(file);
            Printers().print(setup, pages);
        };
        print(folder.filePath("pages.pdf"));
        QFile file(folder.filePath("pages.pdf"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll().count("/Type /Page\n"), 3);
        QVERIFY_THROWS_EXCEPTION(Error, print(folder.filePath("nowhere/pages.pdf")));
        setup = {.printerName = "No such printer"};
        QVERIFY_THROWS_EXCEPTION(Error, Printers().print(setup, pages));
    }

    void pagesOutliveTheProgramThatMadeThem()
    {
        QImage picture(40, 20, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QByteArray png;
        QBuffer buffer(&png);
        picture.save(&buffer, "PNG");
        const Recordset rows = Rows({"Text"}, {{"one"}, {"two"}});
        TestReport report(rows, "object D: TppBand; Height = 30; NewPage = True\n  object A: TppDBText; Width = 50; DataField = 'Text'; Font.Style = [fsBold, fsUnderline]; end\n"
                                "  object B: TppImage; Left = 60; Width = 20; Height = 20; Stretch = True; Picture = {" + png.toBase64() + "}; end\n"
                                "  object C: TppShape; Left = 90; Width = 20; Height = 20; Shape = stEllipse; end\nend");
        const QTemporaryDir folder;
        report.device = TppProducer::ArchiveFile;
        report.fileName = folder.filePath("form.raf");
        QVERIFY(report.Print());
        const PageFileReader file(report.fileName);
        QCOMPARE(file.PageCount(), 2);
        TppArchiveReader archive;       // and they can be printed again
        archive.SetArchiveFileName(report.fileName);
        archive.device = TppProducer::TextFile;
        archive.fileName = folder.filePath("form.txt");
        QVERIFY(archive.Print());
        QFile text(archive.fileName);
        QVERIFY(text.open(QIODevice::ReadOnly));
        QCOMPARE(QString::fromUtf8(text.readAll()).simplified(), "one two");
        const auto picture1 = [](const Page &page) {
            QImage image(800, 400, QImage::Format_RGB32);
            image.fill(Qt::white);
            QPainter painter(&image);
            painter.scale(image.width() / page.size.width(), image.height() / page.size.height());
            page.Paint(painter);
            return image;
        };
        for (const int page : {1, 2}) {
            QCOMPARE(file.ReadPage(page).Text(), report.GetPage(page).Text());
            QCOMPARE(picture1(file.ReadPage(page)), picture1(report.GetPage(page)));
        }

        // Any damage is noticed and none is dangerous.
        QFile stored(report.fileName);
        QVERIFY(stored.open(QIODevice::ReadOnly));
        const QByteArray bytes = stored.readAll();
        const auto readAll = [&](const QByteArray &damaged) {
            QFile copy(folder.filePath("copy.raf"));
            if (!copy.open(QIODevice::WriteOnly) || copy.write(damaged) < 0)
                return;
            copy.close();
            const PageFileReader reader(copy.fileName());
            for (int page = 1; page <= reader.PageCount(); ++page)
                reader.ReadPage(page);
        };
        for (qsizetype size = 0; size < bytes.size(); size += 3)
            QVERIFY_THROWS_EXCEPTION(PageFileError, readAll(bytes.first(size)));
        for (qsizetype at = 0; at < bytes.size(); at += 3) {
            QByteArray damaged = bytes;
            damaged[at] = char(damaged[at] ^ 0x55);
            QVERIFY_THROWS_EXCEPTION(PageFileError, readAll(damaged));
        }
    }

    void aPathWithoutEndIsNotDrawn()
    {
        const QTemporaryDir folder;
        for (const int points : {50'000, 200'000}) {
            Page page{.size = {2000, 2000}};
            PageShape shape;
            for (int i = 0; i < points; ++i)
                shape.path.lineTo(i % 100, i / 100);
            page.items.push_back(shape);
            PageFileWriter writer(folder.filePath("a.raf"));
            writer.Add(page);
            writer.Finish();
            const PageFileReader reader(folder.filePath("a.raf"));
            if (points < 100'000)
                QCOMPARE(reader.ReadPage(1).items.size(), 1);
            else
                QVERIFY_THROWS_EXCEPTION(PageFileError, reader.ReadPage(1));
        }
    }
};

TEST_CLASS(TestReportEngine)
#include "reportengine.moc"
