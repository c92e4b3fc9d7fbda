#include "allmodules.h"
#include "controls/richtext/richpreview.h"
#include "core/base/resources.h"
#include "framework/module.h"
#include "modules/record/previews.h"
#include "modules/sickleave/swedish/sicklist_view.h"
#include "server/loader.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/mainwindow.h"

namespace {
QString Words(QString text) { return text.remove(QChar::ObjectReplacementCharacter).simplified(); }
QString Words(const QJsonValue &lines) { return Words(lines.toVariant().toStringList().join(' ')); }

// The lines of a record in the casebook that is read: "caption | text", with a dot for those below its heading.
struct Entry : IDataRow {
    explicit Entry(DataRowID id) : id(id) {}
    DataRowID GetDataRowID() const override { return id; }
    void AddText(const QString &caption, bool subEntry, const QString &text) override { lines << (subEntry ? ". " : "") + caption + " | " + text; }
    void AddRichText(const QString &caption, bool subEntry, const TRichView &text) override
    {
        AddText(caption, subEntry, text.toPlainText());
        if (lines.last().contains(QChar::ObjectReplacementCharacter))       // pictures are crossed out themselves
            return;
        for (QTextBlock block = text.Document().begin(); block.isValid(); block = block.next())
            for (auto part = block.begin(); !part.atEnd(); ++part)
                (part.fragment().charFormat().fontStrikeOut() ? crossedOut : valid) += Words(part.fragment().text());
    }
    const DataRowID id;
    QStringList lines;
    QString crossedOut, valid;          // of the texts that a module has laid out itself
};

QString TextOf(const TfrmPreViewRich &preview)
{
    QStringList head;
    for (int i = 0; const TZVPanelColumn *const column = preview.Head->GetColumn(i); ++i)
        if (!column->GetCaption().isEmpty())
            head << column->GetCaption();
    return head.join(", ") + ' ' + preview.RichView1->toPlainText();
}
}

// What was entered is what the user reads afterwards, word by word. "whatisshown.json" has records of each kind, as resources/sample/README.md
// tells, and beside each the texts that follow from it: its preview, its view where that says something else, its lines in the casebook
// that is read, and its page. Below "lists" stand the printed lists of the same records. Where the lines of a text are broken makes no difference.
class TestWhatIsShown : public QObject {
    Q_OBJECT

    // All that differs is told, not only the first.
    static void Compare(const QString &what, const QString &expected, const QString &shown)
    {
        const qsizetype same = std::ranges::mismatch(expected, shown).in1 - expected.begin(), from = std::max<qsizetype>(0, same - 40);
        if (expected != shown)
            QFAIL(qPrintable(QString("%1: \"%2\"\n    in place of \"%3\"").arg(what, shown.mid(from, 160), expected.mid(from, 160))));
    }

    // The first line is the title; then come unit, patient and foot of every page.
    static void ComparePage(const QString &what, const QJsonValue &lines, const TestPrinter &printer)
    {
        const QJsonArray all = lines.toArray();
        QJsonArray below = all;
        below.removeFirst();
        Compare(what, all.isEmpty() ? QString() : Words("Norra enheten Provsson, Otto R000700, 1974-06-03, Male " + all.first().toString()
                                                        + " Printed 2024-06-15 by Anna Berg 1 (1) " + Words(below)), Words(printer.words));
    }

    static TZVFrame *Open(TZVFramesetContainer &container, const QString &command)
    {
        container.CloseAllPages();
        container.ExecuteCommand(command);
        QApplication::processEvents();
        return container.GetActiveFrame();
    }

    static void Print(TZVFrame *frame, TestPrinter &printer)
    {
        printer.words.clear();
        if (!frame || !frame->CanPrint())
            return;
        TestPrinter::Confirm();
        frame->Print();
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void isWhatWasEntered()
    {
        MainWindow client;
        const SampleSil sil(client.clinic);
        const QString file = ResourceFile("../tests/clinic/whatisshown.json");
        QFile content(file);
        QVERIFY(content.open(QFile::ReadOnly));
        const QJsonObject expected = QJsonDocument::fromJson(content.readAll()).object();
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {file});
        SetNow(now);
        client.Open("Journal:7:700#");
        TZVFramesetContainer &container = *client->GetActiveContainer();

        QSet<int> kinds;
        TestPrinter printer;
        for (const QJsonValue &each : expected["records"].toArray()) {
            const QJsonObject record = each.toObject();
            const QString what = record["is"].toString();
            const DataRowID id(record["id"].toInt());
            TZVdaModule &module = *container.GetParty()->FindModule(TModuleID(record["class"].toInt() / 10));
            kinds << record["class"].toInt();

            Compare(what + ", preview", Words(record["preview"]), Words(TextOf(*std::unique_ptr<TfrmPreViewRich>(PreviewOf(&module, id)))));
            Entry entry(id);
            module.GetDataRowPreview(entry);
            Compare(what + ", entry", Words(record["entry"]), Words(entry.lines.join(' ')));
            Compare(what + ", crossed out", {}, entry.crossedOut);

            TZVFrame &view = *Open(container, OpenFrameText(module.GetModuleID(), mcView, vsView, id));
            Compare(what + ", view", Words(record[record.contains("view") ? "view" : "preview"]), Words(TextOf(*view.findChild<TfrmPreViewRich *>())));
            if (const auto *const certificate = qobject_cast<TfrmSickListView *>(&view)) {         // a web page, which prints itself
                Compare(what + ", page", Words(record["page"]), Words(QTextDocumentFragment::fromHtml(certificate->PrintedHtml()).toPlainText()));
                continue;
            }
            Print(&view, printer);
            ComparePage(what + ", page", record["page"], printer);
        }

        for (TZVdaModule *const module : container.GetDataModules())
            if (const TModuleID id = module->GetModuleID(); IsCaseBookModule(id)) {
                const QString name = ModuleIDToName(id);
                Print(Open(container, OpenFrameText(id, mcOverView)), printer);
                ComparePage(name + ", list", expected["lists"][name], printer);
                for (int kind = 10 * id; kind < 10 * id + 10; ++kind)
                    QVERIFY2(kinds.contains(kind) || !client.clinic.server.HasClass(kind), qPrintable(QString("No record of the class %1 is tried").arg(kind)));
            }

        Print(Open(container, OpenFrameText(miLab, mcOverView, vsNone, DataRowID(-1), "Results|True")), printer);
        ComparePage("miLab, list of results", expected["lists"]["miLab results"], printer);

        client.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 700");
        for (const QJsonValue &record : expected["records"].toArray()) {
            Entry entry(DataRowID(record["id"].toInt()));
            container.GetParty()->FindModule(TModuleID(record["class"].toInt() / 10))->GetDataRowPreview(entry);
            Compare(record["is"].toString() + ", deleted, but not crossed out", {}, entry.valid);
        }
    }
};

TEST_CLASS(TestWhatIsShown)
#include "whatisshown.moc"
