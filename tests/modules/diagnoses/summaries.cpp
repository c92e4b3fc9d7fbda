#include "modules/diagnoses/summary/summary_edit.h"
#include "modules/diagnoses/summary/summary_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miSummary;mcOverView;-1:", editor[] = "miSummary;mcNew;vsNew:-1:";
}

class TestSummaries : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVSummaryData>(); }

    void aUnitHasOneForACasebook()
    {
        CaseBooks desk;
        desk.Show(516);
        {
            Answers answers{mrNo};
            QVERIFY(!desk.Open<TfrmSummaryEdit>(editor));
            QCOMPARE(answers.texts, QStringList("Summary already exists for current casebook type. Would you like to edit it?"));
        }
        Answers answers{mrYes};
        auto *const edit = desk.Open<TfrmSummaryEdit>(editor);
        auto *const text = edit->findChild<QPlainTextEdit *>("EdtText");
        QVERIFY(text->toPlainText().startsWith("Hypertoni"));
        QCOMPARE(edit->windowTitle(), "Edit summary");
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(text->hasFocus());
        text->appendPlainText("Har ledsagare.");
        {
            Answers again{mrYes};
            QCOMPARE(desk.Open<TfrmSummaryEdit>(editor), edit);
        }
        QVERIFY(edit->Save());
        const Recordset stored = desk.clinic.Load(100, DataRowID(9101));
        QCOMPARE(stored.Int("Version"), 2);
        QCOMPARE(stored.Date("DataDate").Day(), Today());
        QVERIFY(stored.Text("Text").endsWith("\r\nHar ledsagare."));
    }

    void whatAColleagueHasBegunOpensBesideOnesOwn()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const own = desk.Open<TfrmSummaryEdit>(editor);
        QVERIFY(Type(*own, "EdtText", "Diabetes"));
        desk.clinic.Add(100, {{"Text", "Hypertoni"}}, 515);
        const Answers answers{mrYes};
        QVERIFY(!own->Save());
        QApplication::processEvents();
        QVERIFY(answers.texts.size() == 1 && desk.active->GetActiveFrame() != own && own->HasUnsavedChanges());
        QCOMPARE(desk.active->GetActiveFrame()->findChild<QPlainTextEdit *>("EdtText")->toPlainText(), "Hypertoni");
    }

    // Who documents in private would add it to what other units read.
    void aPrivateOneDoesNotGoOnUntoldWithWhatOthersRead()
    {
        CaseBooks desk;
        desk.Show(516).GetParty()->isPrivate = true;
        const Answers answers;
        desk.Open<TfrmSummaryEdit>(editor);
        QVERIFY2(answers.texts.value(0).endsWith("It is not private to the patient."), qPrintable(answers.texts.join('|')));
    }

    void isReadWithItsText()
    {
        struct Entry : IDataRow {
            QString text;
            DataRowID GetDataRowID() const override { return DataRowID(9101); }
            void AddText(const QString &caption, bool, const QString &more) override { text += caption + ": " + more; }
            void AddRichText(const QString &, bool, const TRichView &) override {}
        } entry;
        CaseBooks desk;
        desk.Show(516).FindModule(miSummary)->GetDataRowPreview(entry);
        QVERIFY2(entry.text.startsWith("Summary: Hypertoni"), qPrintable(entry.text));
    }

    void thatOfAnotherUnitIsOnlyRead()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(514);
        auto *const list = desk.Open<TfrmSummaryOverView>(overview);
        QCOMPARE(list->TreeList->GetRowCount(), 1);
        QVERIFY(!list->TreeList->GetRow(0)->GetEnabled());
        QVERIFY(!list->findChild<QAction *>("btnEdit")->isEnabled());
        QVERIFY(list->findChild<QAction *>("btnNew")->isEnabled());
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("adrenalinpenna"), qPrintable(printer.text));

        auto *const edit = desk.Open<TfrmSummaryEdit>(editor);
        QCOMPARE(edit->findChild<QPlainTextEdit *>("EdtText")->toPlainText(), "");
        QVERIFY(Type(*edit, "EdtText", "Namne med läkaren."));
        QVERIFY(Trigger(*edit, "btnSave"));
        QTRY_COMPARE(list->TreeList->GetRowCount(), 2);
        QVERIFY(!list->findChild<QAction *>("btnNew")->isEnabled());
    }

    // Its owner is there: what Olof writes on it could not be saved.
    void anotherUnitsSummaryIsOnlyRead()
    {
        for (const char *const user : {"anna", "olof"}) {
            CaseBooks desk({}, user);
            desk.Show(516);
            const QString id = desk.clinic.Value("SELECT DataRowID FROM DataRow WHERE PatientID = 516 AND ModuleID = 10").toString();
            auto *const summary = desk.Open<TfrmSummaryView>(qPrintable("miSummary;mcView;vsView:" + id + ':'));
            QCOMPARE(summary->findChild<QAction *>("btnEdit")->isEnabled(), desk.session.unitID == UnitID(3));
        }
    }
};

TEST_CLASS(TestSummaries)
#include "summaries.moc"
