#include "core/facade/report.h"
#include "modules/diagnoses/attention/attention_edit.h"
#include "modules/diagnoses/attention/attention_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miAttention;mcOverView;-1:", editor[] = "miAttention;mcNew;vsNew:-1:";

QStringList Texts(const RecordOverviewBase &frame)
{
    QStringList texts;
    for (int i = 0; i < frame.TreeList->GetRowCount(); ++i)
        texts << QString(frame.TreeList->GetRow(i)->GetLevel(), '.')
            + frame.TreeList->GetRow(i)->GetText(frame.TreeList->GetRow(i)->GetRowKind() == rkGroup ? 0 : 1);
    return texts;
}

QStringList Types(const QWidget &edit)
{
    QStringList types;
    const auto *const choice = edit.findChild<QComboBox *>("cmbType");
    for (int i = 0; i < choice->count(); ++i)
        types << choice->itemText(i);
    return types;
}
}

class TestAttentions : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVAttentionData>(); }

    void onlyHypersensitivityHasACode()
    {
        CaseBooks desk;
        desk.Show(516);
        auto *const edit = desk.Open<TfrmAttentionEdit>(editor);
        QCOMPARE(Types(*edit), QStringList({"Hypersensitivity", "Contamination", "Contagious blood", "Unspecified"}));
        QCOMPARE(QApplication::focusWidget()->objectName(), "edtText");
        const auto *const code = edit->findChild<QLabel *>("lblATC");
        auto choose = [&] {
            AnswerDialog([](QWidget &dialog) {
                Type(dialog, "edtCode", "J01CE02");
                Trigger(dialog, "btnOK");
            });
            return Trigger(*edit, "btnNewATC");
        };
        QVERIFY(choose());
        QCOMPARE(code->text(), "J01CE02");
        QVERIFY(edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "cmbType", "Contamination"));
        QCOMPARE(code->text(), "");
        QVERIFY(!edit->findChild<QPushButton *>("btnNewATC")->isEnabled());
        Answers answers;
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts, QStringList("Text or ATCCode required fields"));
        QVERIFY(Type(*edit, "edtText", "MRSA"));
        QVERIFY(edit->Save());
        const Recordset stored = desk.clinic.Load(90, edit->dataRowID);
        QCOMPARE(stored.Text("Category") + stored.Text("Text") + stored.Text("ATCCode") + stored.Text("ATCCodeDesc"), "IMRSA");

        QVERIFY(Type(*edit, "cmbType", "Hypersensitivity"));
        QVERIFY(choose());
        QVERIFY(Type(*edit, "cmbType", "Contamination") && Type(*edit, "cmbType", "Hypersensitivity"));     // the arrow keys pass them all
        QVERIFY(Type(*edit, "edtText", ""));
        QVERIFY(edit->Save());
        QCOMPARE(desk.clinic.Load(90, edit->dataRowID).Text("ATCCode"), "J01CE02");
    }

    // Below a heading, a date and a code
    void inASmallWindowTheFirstWordsWarn()
    {
        CaseBooks desk;
        desk.Show(513);
        for (const QString &text : {QString(), "Tål inte <penicillin>: " + QString("utslag och andnöd ").repeated(9)}) {
            desk.clinic.Add(90, {{"Category", "A"}, {"Text", text}, {"ATCCode", "J01CE02"}}, 513);
            const std::unique_ptr<QWidget> mini(desk.active->FindModule(miAttention)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miAttention;mcMini;"))));
            mini->resize(200, 18);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            const QLabel *more = nullptr;
            for (const QLabel *const label : mini->findChildren<QLabel *>())
                more = label->text().endsWith("more...") ? label : more;
            QVERIFY(more && more->textFormat() == Qt::RichText && more->y() == 0 && more->sizeHint().width() <= more->width());
            QVERIFY2(more->text().contains(text.isEmpty() ? "J01CE02" : "Tål inte &lt;p"), qPrintable(more->text()));
        }
    }

    void noDoseIsCutInASmallWindow()
    {
        CaseBooks desk;
        desk.Show(513);
        desk.clinic.Add(90, {{"Category", "A"}, {"Text", "Tål högst 1000 mg: " + QString("utslag och andnöd ").repeated(9)}}, 513);
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miAttention)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miAttention;mcMini;"))));
        for (int width = 120; width < 260; width += 4) {
            mini->resize(width, 18);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            for (const QLabel *const label : mini->findChildren<QLabel *>())
                QVERIFY2(!label->text().contains(QRegularExpression("högst 10{0,2}…")), qPrintable(label->text()));
        }
    }

    void aKindOutOfSightIsNamed()
    {
        CaseBooks desk;
        desk.Show(513);
        for (const char *const category : {"A", "A", "A", "A", "B"})
            desk.clinic.Add(90, {{"Category", category}, {"Text", "Smitta"}}, 513);
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miAttention)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miAttention;mcMini;"))));
        mini->resize(300, 72);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QVERIFY(std::ranges::any_of(mini->findChildren<QLabel *>(), [](const QLabel *label) {
            return label->text().contains("Contagious blood<") && label->text().endsWith("more...");
        }));
    }

    void whatCouldNotBeReadDoesNotLookLikeNoAllergy()
    {
        CaseBooks desk;
        desk.Show(513);
        const std::unique_ptr<QWidget> made(desk.active->FindModule(miAttention)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miAttention;mcMini;"))));
        auto &mini = static_cast<TZVMiniFrame &>(*made);
        const auto isTold = [&] {
            return std::ranges::any_of(mini.findChildren<QLabel *>(), [](const QLabel *label) { return label->text() == "This could not be read."; });
        };
        desk.clinic.Run("ALTER TABLE Attention RENAME TO Away");
        QVERIFY_THROWS_EXCEPTION(Error, mini.LoadData());
        QVERIFY(isTold());
        desk.clinic.Run("ALTER TABLE Away RENAME TO Attention");
        mini.LoadData();
        QVERIFY(!isTold());
    }

    void theStoredTypeStaysAChoice()
    {
        CaseBooks desk;
        const DataRowID row = desk.clinic.Add(90, {{"Category", "L"}, {"Text", "Ammar"}}, 516);
        desk.Show(516);
        QCOMPARE(Texts(*desk.Open<TfrmAttentionOverView>(overview)), QStringList({"Current", ".Breast-feeding", "..Ammar", "Discontinued"}));
        auto *const edit = desk.Open<TfrmAttentionEdit>(QString("miAttention;mcEdit;vsEdit:%1:").arg(row.value));
        QCOMPARE(Types(*edit).last(), "Breast-feeding");
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "edtText", "Ammar inte"));
        QVERIFY(edit->Save());
        QCOMPARE(desk.clinic.Load(90, row).Text("Category"), "L");
    }

    // Karl Persson is registered twice (516 and 519).
    void whatWarnsInHisOtherCasebookStandsHereAndCanBeEnded()
    {
        CaseBooks desk;
        desk.clinic.Add(90, {{"Category", "B"}, {"Text", "Hepatit B"}}, 516);
        desk.clinic.Add(90, {{"Category", "A"}, {"Text", "Penicillin"}, {"ATCCode", "J01CE"}}, 519);
        TZVFramesetContainer &here = desk.Show(516);
        auto *const list = desk.Open<TfrmAttentionOverView>(overview);
        QCOMPARE(Texts(*list), QStringList({"Current", ".Contagious blood", "..Hepatit B", "Double registered", ".Hypersensitivity", "..Penicillin", "Discontinued"}));
        list->TreeList->SetSelectedRow(5);
        for (const char *const button : {"btnEdit", "btnDelete"})
            QVERIFY2(!list->findChild<QAction *>(button)->isEnabled(), button);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnCancelAttention"));
        QCOMPARE(Texts(*list), QStringList({"Current", ".Contagious blood", "..Hepatit B", "Discontinued", ".Hypersensitivity", "..Penicillin"}));

        desk.Show(519);                         // both casebooks are open
        auto *const edit = desk.Open<TfrmAttentionEdit>(editor);
        QVERIFY(Type(*edit, "edtText", "Jod") && Trigger(*edit, "btnSave"));
        desk.GoTo(here);
        QTRY_VERIFY2(Texts(*list).contains("..Jod"), qPrintable(Texts(*list).join('|')));
    }

    void groupedByStateAndType()
    {
        CaseBooks desk;
        TestPrinter printer;
        for (const auto &[type, text, day] : {std::tuple("N", "Hörapparat", 3), {"A", "Plåster", 1}, {"A", "Jod", 2}})
            desk.clinic.Add(90, {{"Category", type}, {"Text", text}, {"DataDate", QVariant::fromValue(DateTime(QDate(2024, 6, day)))}}, 515);
        desk.Show(515);
        auto *const list = desk.Open<TfrmAttentionOverView>(overview);
        QCOMPARE(Texts(*list),
                 QStringList({"Current", ".Hypersensitivity", "..Jod", "..Plåster", ".Pregnancy", "..Graviditet, vecka 14", ".Unspecified",
                              "..Hörapparat", "Discontinued"}));
        list->TreeList->SetSelectedRow(2);
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        AnswerDialog([&](QWidget &dialog) {
            QStringList values;
            for (const QLabel *const value : dialog.findChildren<QLabel *>("lblValue"))
                values << value->text();
            QCOMPARE(values, QStringList({"Jod", "Hypersensitivity"}));
            // What was typed is there again when the store refuses it.
            desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON Attention BEGIN SELECT RAISE(ABORT, 'full'); END");
            QVERIFY(Type(dialog, "memComment", "Tål det nu") && Trigger(dialog, "btnOK"));
            AnswerDialog([&](QWidget &again) {
                desk.clinic.Run("DROP TRIGGER Fails");
                QCOMPARE(again.findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Tål det nu");
                Trigger(again, "btnOK");
            });
        });
        QVERIFY(Trigger(*list, "btnCancelAttention"));
        QCOMPARE(refused, 1);
        SetErrorHandler({});
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Attention WHERE Comment = 'Tål det nu'").toInt(), 1);
        QCOMPARE(Texts(*list).mid(7), QStringList({"Discontinued", ".Hypersensitivity", "..Jod"}));
        QVERIFY(!list->TreeList->GetRow(7)->GetExpanded());

        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.indexOf("Plåster") < printer.text.indexOf("Pregnancy") && printer.text.contains("Hörapparat"), qPrintable(printer.text));
        for (int row : {2, 4, 6})
            list->TreeList->GetRow(row)->SetChecked(true);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        list->Print();
        QCOMPARE(printer.jobs, 1);
        TestPrinter::Confirm();
        list->Print();
        QCOMPARE(printer.jobs, 4);

        // Printouts of other areas warn of what is current.
        const Recordset current = CoReport::CreateRemote("localhost")->GetPatientAttentions(desk.session.ticket, PatientID(515), CaseBookID(7));
        QCOMPARE(current.RecordCount(), 3);
        QCOMPARE(current.Text("Category") + current.Text("Text"), "NHörapparat");
    }
};

TEST_CLASS(TestAttentions)
#include "attentions.moc"
