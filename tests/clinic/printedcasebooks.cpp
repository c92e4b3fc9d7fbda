#include "controls/richtext/richview.h"
#include "core/base/clinicclock.h"
#include "frames/casebookprintout.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/patients/contact/contact_data.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <QPrinter>

namespace {
const QList<PatientID> pupils{PatientID(4711), PatientID(514), PatientID(4711)};

// Stands in for the modules whose entries hold tables and pictures.
struct Illustrated : TZVdaModule {
    static constexpr ModuleInfo module{miSummary, mfCaseBook};
    explicit Illustrated(QObject *container) : TZVdaModule(container, module) {}

    void GetDataRowPreview(IDataRow &row) override
    {
        TRichView text;
        QImage picture(120, 60, QImage::Format_RGB32);
        picture.fill(Qt::darkGreen);
        text.Writer().AddText("Före            <bilden>");
        text.Writer().AddPicture(picture, rpText);
        const RichTable cells = text.Writer().AddTable(1, 2);
        cells.Cell(0, 0).AddText("Puls");
        cells.Cell(0, 1).AddText("72");
        row.AddRichText("Status", false, text);
        text.Clear();
        text.Writer().AddText("Oförändrat", rtValue, rpValueJournal);
        RichStyleSheet &sheet = text.Document().Sheet();
        RichParaStyle table = sheet.para[rpInfoJournal];
        table.tabs = {120, 160, 260};   // each as wide as its cells
        text.Writer().AddText("\tEnhet\tmåndag 12/12\ttis\nHb\tg/l\t98\t120", rtText, sheet.ParaLike(table));
        row.AddRichText("Prover", false, text);
    }
};

// Leaves this many printouts for pupils.
void Install(SampleClinic &clinic, int count)
{
    clinic.Run("DELETE FROM ExternalPrintout WHERE TypeOfPrintout = 0");
    while (count--)
        clinic.Run("INSERT INTO ExternalPrintout (ExternalPrintoutID, TypeOfPrintout, EXE) SELECT 50 + ?, 0, EXE FROM ExternalPrintout "
                   "WHERE TypeOfPrintout = 2", {count});
}

void ChooseGeneral(QWidget &dialog)
{
    QCOMPARE(dialog.windowTitle(), "Print casebook");
    auto *const list = dialog.findChild<QListWidget *>();
    list->setCurrentItem(list->findItems("Allmän", Qt::MatchExactly).value(0));
    QVERIFY(Trigger(dialog, "btnOK"));
}

int Logged(SampleClinic &clinic)
{
    return clinic.Value("SELECT COUNT(*) FROM CasebookExport WHERE ExportedTo = 'Printed casebook' AND JournalTypeID = 7").toInt();
}
}

class TestPrintedCaseBooks : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVKontaktData>();
        RegisterModuleDataClass<Illustrated>();
    }

    // The sheets go to other clinics, and the file tells later what was on them. A printer cuts off what stands at the edge.
    void thePrinterGetsThePagesThatAreKept()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        Install(desk.clinic, 1);
        for (int i = 0; i < 40; ++i)
            desk.clinic.Add(30, {{"Text", "Preparatet"}, {"Comment", QString("Svullnad i ansiktet sommaren 2023. Modern har medicin hemma. ").repeated(1 + i % 5)}}, 514);
        CaseBookPaper paper;
        const QTemporaryDir folder;
        const QString printed = folder.filePath("printed.pdf");
        paper.use = [&](QPrintPreviewDialog &preview) {
            QPrinter &printer = *preview.printer();
            printer.setOutputFileName(printed);
            printer.setResolution(600);
            printer.setPageMargins({4, 4, 4, 4}, QPageLayout::Millimeter);      // as when the user chooses one
            emit preview.paintRequested(&printer);
        };
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, {PatientID(514)});
        QCOMPARE(CaseBookPaper::TextOf(printed), paper.Text());
        const auto corner = [](const QString &pdf) {
            static const QRegularExpression heading("xMin=\"([\\d.]+)\" yMin=\"([\\d.]+)\"[^>]*>Printed<");
            const QRegularExpressionMatch place = heading.match(CaseBookPaper::TextOf(pdf, "-bbox"));
            return QPointF(place.captured(1).toDouble(), place.captured(2).toDouble());
        };
        QVERIFY(paper.Text().count('\f') > 2 && corner(printed).x() > 0);
        QVERIFY((corner(printed) - corner(paper.Files().last().filePath())).manhattanLength() < 2);          // points
    }

    // Who reads the copy does not know the settings of this desk.
    void paperHasTheDatesOfTheClinicsCountry()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        Install(desk.clinic, 1);
        SetClinicZone(QTimeZone("Europe/Riga"));
        CaseBookPaper paper;
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, {PatientID(514)});
        static const QRegularExpression day("\\b\\d\\d\\.\\d\\d\\.2024\\b");
        QVERIFY2(paper.Text().contains(day) && !paper.Text().contains("2024-"), qPrintable(paper.Text()));
    }

    void eachPatientHasPagesOfHisOwn()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        Install(desk.clinic, 1);
        QStringList lines;
        while (lines.size() < 113)                // and the next record comes to the edge of a page
            lines << QString("Utslag dag %1.").arg(lines.size() + 1);
        desk.clinic.Add(30, {{"Text", "Nickel <b> & \"krom\""}, {"Comment", lines.join("\r\n")}});
        desk.clinic.Add(30, {{"Text", "Järn"}, {"Comment", "\t11/12\t12/12\r\nErytrocytvolymfraktion\t0,41\t0,39\r\nHb\t\t127"}});
        CaseBookPaper paper;
        double &letters = TdmRichViewStyle::RVStyle().text[rtText].size;
        const QScopedValueRollback large(letters, 20.0);
        desk.clinic.Add(30, {{"Text", "Hemligt för Per"}, {"Private", true}});
        desk.clinic.Add(30, {{"Text", "Hemligt för Anna"}, {"Private", true}}, 514);
        for (const int patient : {4711, 514})
            desk.clinic.Add(150, {{"Length", 38.5}, {"Weight", 1.165}, {"Comment", "Vecka 29+3"}}, patient);
        for (int i = 0; i < 30; ++i)
            desk.clinic.Add(30, {{"Text", "Preparatet"}, {"Comment", QString("\r\n").repeated(i % 7) + "Varningen"}}, 514);
        const Answers answers{mrNo, mrYes};
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, pupils);
        QCOMPARE(paper.shown, 1);
        QCOMPARE(Logged(desk.clinic), 2);
        QString per, anna;
        for (const QString &page : paper.Text().split('\f', Qt::SkipEmptyParts)) {
            QVERIFY2(page.contains("Holm, Per") != page.contains("Berg, Anna"), qPrintable(page));
            (page.contains("Holm, Per") ? per : anna) += page;
            QCOMPARE(page.count("Preparatet"), page.count("Varningen"));        // no sheet has only half of a record,
            QCOMPARE(page.count("Weight 1,165"), page.count("Vecka 29+3"));     // nor after a long one
        }
        for (const char *const text : {"T011", "Hosta sedan två veckor.", "Nickel <b> & \"krom\"", "Not signed", "by Anna Berg", "cannot be printed here"})
            QVERIFY2(per.simplified().contains(text), text);
        for (const QString &line : lines)
            QVERIFY2(per.contains(line), qPrintable(line));
        const QRegularExpressionMatch plain = QRegularExpression("\n(.*11/12 +)12/12\n.*\n(.*Hb +)127\n").match(per);
        QVERIFY2(plain.hasMatch() && std::abs(plain.capturedLength(1) - plain.capturedLength(2)) < 3, qPrintable(per.mid(per.indexOf("Järn"), 400)));
        QVERIFY(!per.contains("Hemligt") && anna.contains("Hemligt för Anna"));
        QVERIFY2(anna.simplified().contains("Growth Length 38,5 cm Weight 1,165 kg Vecka 29+3"), qPrintable(anna));        // which no module shows
        QVERIFY(anna.contains("Penicillin") && !anna.contains("Hosta sedan") && anna.contains("1 ("));
        QVERIFY2(anna.simplified().contains("Status Före <bilden> Puls 72"), qPrintable(anna));
        QVERIFY2(anna.contains(QRegularExpression("Före {5,}<bilden>")), "columns that a laboratory made with blanks fall together");
        const QRegularExpressionMatch table = QRegularExpression("\n(.*måndag 12/12 +)tis\n(.*98 +)120\n").match(anna);
        QVERIFY2(table.hasMatch() && std::abs(table.capturedLength(1) - table.capturedLength(2)) < 5, qPrintable(table.captured()));
        QFile pdf(paper.Files().last().filePath());
        QVERIFY(pdf.open(QFile::ReadOnly) && pdf.readAll().contains("/Width 120"));
    }

    // Some records are longer than a page, and the cells of a laboratory's table are centred.
    void noPageIsNearlyEmptyAndNoTextStandsOnAnother()
    {
        int lines = 0;
        const auto text = [&lines](int count) {
            QStringList all;
            while (count--)
                all << QString("rad%1").arg(++lines);
            return all.join("<br>");
        };
        QString records;
        for (int i = 0; i < 60; ++i) {
            QString rows;
            for (int k = 0; k < 1 + i % 4; ++k)
                rows += "<tr><td width='24%'><b>Status</b></td><td width='76%'>" + text(i % 9 == 4 ? 50 : i % 7 == 2 ? 18 : 1 + i * 5 % 13) + "</td></tr>";
            QString samples;
            for (int k = 0; i % 3 == 1 && k < i % 20; ++k)
                samples += "<tr><td style=' vertical-align:middle;'>Hb</td><td>" + text(1 + k % 6) + "</td></tr>";
            if (!samples.isEmpty())
                rows += "<tr><td width='24%'><b>Prover</b></td><td width='76%'><table border='1'>" + samples + "</table></td></tr>";
            records += "<table width='100%' style='margin-top: 10px'><thead><tr><td colspan='2'>" + QString("Anna ").repeated(20) + "</td></tr></thead>"
                       + rows + "</table>";
        }
        QLibrary library(QCoreApplication::applicationDirPath() + "/journalutskrift.so");
        using Text = const char16_t *;
        const auto take = reinterpret_cast<void (*)(Text, Text, Text, Text)>(library.resolve("TakeRecords"));
        const auto run = reinterpret_cast<int (*)(Text, Text, Text, Text, Text, Text, Text, Text)>(library.resolve("Run"));
        QVERIFY(take && run);
        CaseBookPaper paper;
        take(u"Holm, Per", u"Allmän", u"Ekbacken", reinterpret_cast<Text>(records.utf16()));
        QCOMPARE(run(u"", u"", u"", u"", u"", u"", u"", u""), 1);

        const QStringList pages = CaseBookPaper::TextOf(paper.Files().last().filePath(), "-bbox").split("<page ").mid(1);
        QSet<QString> seen;
        for (int page = 0; page < pages.size(); ++page) {
            static const QRegularExpression word("xMin=\"([\\d.]+)\" yMin=\"([\\d.]+)\" xMax=\"([\\d.]+)\" yMax=\"([\\d.]+)\">([^<]+)<");
            QList<std::pair<QRectF, QString>> words;
            double end = 0;
            for (const QRegularExpressionMatch &found : word.globalMatch(pages[page])) {
                const auto edge = [&found](int number) { return found.captured(number).toDouble(); };
                const QRectF place = QRectF(QPointF(edge(1), edge(2)), QPointF(edge(3), edge(4))).adjusted(1, 3, -1, -3);
                for (const auto &[other, text] : words)
                    QVERIFY2(!place.intersects(other), qPrintable(QString("page %1: %2 on %3").arg(page + 1).arg(found.captured(5), text)));
                words.emplace_back(place, found.captured(5));
                seen << found.captured(5);
                end = std::max(end, place.bottom());
            }
            QVERIFY2(end > 842 / 4 || page + 1 == pages.size(), qPrintable(QString("page %1 ends at %2 points").arg(page + 1).arg(end)));
        }
        for (int line = 1; line <= lines; ++line)
            QVERIFY(seen.contains(QString("rad%1").arg(line)));
    }

    // Whoever finds no warning on the paper must know that there may be some.
    void aPartDoesNotPassForTheWhole()
    {
        CaseBooks desk;
        Install(desk.clinic, 1);
        CaseBookPaper paper;
        const auto whole = [&] {
            AnswerDialog(ChooseGeneral);
            PrintCaseBooks(nullptr, tpSchool, {PatientID(4711)});
            return !paper.Text().contains("Some records are filtered out");
        };
        QVERIFY2(whole() && paper.Text().contains("Holm, Per"), qPrintable(paper.Text()));
        QVERIFY(CaseBookPrintout(tpSchool).Run({.patients = {PatientID(4711)}, .caseBook = CaseBookID(7), .receiver = "Skolan", .modules = "<i>3</i>"}));
        QVERIFY2(paper.Text().contains("Some records are filtered out"), qPrintable(paper.Text()));
        desk.clinic.Run("INSERT INTO UserModule (UserID, ModuleID) SELECT UserID, 3 FROM UserAccount WHERE LoginName = 'anna'");
        QVERIFY(!whole());
    }

    // The clinic that gets the paper knows the patient by his birth date, and judges his results by his sex.
    void aReserveNumberAloneNamesNobody()
    {
        CaseBooks desk;
        Install(desk.clinic, 1);
        CaseBookPaper paper;
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, {PatientID(517)});
        QVERIFY2(paper.Text().contains("Ozols, Jānis   R000517, 1975-04-02, Male"), qPrintable(paper.Text().left(300)));

        desk.clinic.Run("UPDATE Patient SET Name = ? WHERE PatientID = 517", {QString("Kalniņa-Bērziņa ").repeated(12) + ", Jānis"});
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, {PatientID(517)});
        // What has no room is cut on paper, and still a text in the file.
        const QString words = CaseBookPaper::TextOf(paper.Files().last().filePath(), "-bbox");
        const auto edge = [&words](const char *pattern) { return QRegularExpression(pattern).match(words).captured(1).toDouble(); };
        const double end = edge(R"re(yMax="([\d.]+)">Male<)re"), text = edge(R"re(yMin="([\d.]+)"[^>]*>Printed<)re");
        QVERIFY2(end > 0 && end < text, qPrintable(QString("%1 %2").arg(end).arg(text)));
    }

    void nothingIsPrintedOrLoggedWithoutPrintoutOrCaseBook()
    {
        CaseBooks desk;
        CaseBookPaper paper;
        Answers answers;
        for (const int count : {0, 2}) {
            Install(desk.clinic, count);
            PrintCaseBooks(nullptr, tpSchool, pupils);
        }
        Install(desk.clinic, 1);
        AnswerDialog([](QWidget &dialog) { QVERIFY(Trigger(dialog, "btnCancel")); });
        PrintCaseBooks(nullptr, tpSchool, pupils);
        desk.clinic.Run("UPDATE ExternalPrintout SET EXE = CAST('x' AS BLOB)");
        PrintCaseBooks(nullptr, tpSchool, pupils);
        QCOMPARE(answers.texts, QStringList(3, "No school casebook is installed (or more than one is installed)."));
        QVERIFY(paper.Files().isEmpty() && !Logged(desk.clinic));
    }

    void theQuestionAboutPrivateEntriesCanCancel()
    {
        CaseBooks desk;
        Install(desk.clinic, 1);
        desk.clinic.Add(30, {{"Text", "Hemligt"}, {"Private", true}});
        CaseBookPaper paper;
        const Answers answers{mrCancel};
        AnswerDialog(ChooseGeneral);
        PrintCaseBooks(nullptr, tpSchool, pupils);
        QVERIFY(answers.texts.size() == 1 && answers.texts[0].contains("Holm, Per"));
        QVERIFY(paper.Files().isEmpty() && !Logged(desk.clinic));
    }
};

TEST_CLASS(TestPrintedCaseBooks)
#include "printedcasebooks.moc"
