#include "controls/richtext/richpreview.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_edit.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miMedicalAdvice;mcOverView;-1:", newOne[] = "miMedicalAdvice;mcNew;vsNew:-1:";

// Stands in for the module that shows health issues.
class HealthIssues : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miHealthIssue, mfMyWork};
    explicit HealthIssues(QObject *container) : TZVdaModule(container, module) {}
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        auto *const preview = new TfrmDataRowPreViewRich(parent);
        preview->AddTextRow("Health issue", QString::number(command.param.GetDataRowID().value));
        return preview;
    }
};

// A tick by the user
void Tick(QWidget &editor, const char *name, const QString &text)
{
    auto *const list = editor.findChild<TZVTreeList *>(name);
    list->SetSelectedRow(list->FindRow(0, text));
    QTest::keyClick(list->SubTreeList, Qt::Key_Space);
}
}

class TestMedicalAdvice : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<HealthIssues>();
        RegisterModuleDataClass<TZVMedicalAdviceData>();
    }

    void needsAHealthIssue()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const edit = desk.Open<TfrmMedicalAdviceEdit>(newOne);
        QVERIFY(Type(*edit, "memComment", "Rest"));
        Answers answers;
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts, QStringList("Please choose a health issue."));
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Rest");
    }

    void aHealthIssueThatIsEnteredMeanwhileIsOffered()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmMedicalAdviceEdit>(newOne);
        auto *const issues = edit->findChild<TZVTreeList *>("chkHealthIssues");
        const int before = issues->GetRowCount();
        const QString chosen = issues->GetSelectedRows().front()->GetText(0);
        QVERIFY(Type(*edit, "memComment", "Vila"));
        desk.clinic.Add(220, {{"Name", "Allergi"}}, 4711);
        PostAppMessage({.number = amDataRowNew, .sender = miHealthIssue, .party = desk.active->GetParty()->Key(), .patient = PatientID(4711)});
        QTRY_COMPARE(issues->GetRowCount(), before + 1);
        QCOMPARE(issues->GetSelectedRows().front()->GetText(0), chosen);
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Vila");
    }

    void givenToSeveral()
    {
        CaseBooks desk;
        TZVFramesetContainer &myWork = desk.Show(0, 0);
        desk.Show(4711);
        auto *const list = desk.Open<TfrmMedicalAdviceOverView>(overview);
        auto *const edit = desk.Open<TfrmMedicalAdviceEdit>(newOne);
        QVERIFY(!edit->HasUnsavedChanges());
        QTRY_VERIFY(edit->findChild<TfrmDataRowPreViewRich *>()->RichView1->toPlainText().contains("1501"));
        Tick(*edit, "chkGivenTo", "Skolsköterska");
        Tick(*edit, "chkGivenTo", "Mor");
        Tick(*edit, "chkGivenBy", "Telefon");
        QVERIFY(Type(*edit, "memComment", "Inhalera före idrott.") && Trigger(*edit, "btnSave"));
        const auto text = [&](int column) { return list->TreeList->GetRow(0) ? list->TreeList->GetRow(0)->GetText(column) : QString(); };
        QTRY_COMPARE(text(1), "Mor, Skolsköterska");
        QCOMPARE(text(2), "Astma");
        QCOMPARE(text(3), "Telefon");

        TZVdaModule &module = *desk.active->FindModule(miMedicalAdvice);
        const std::unique_ptr<QWidget> mini(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miMedicalAdvice;mcMini;"))));
        mini->resize(401, 96);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(1, 0), "Astma: Mor,Skolsköterska (Telefon)");

        // Edited: the receiver that is unticked goes. One whose term has another name by now, or is no longer offered, stays as it was written.
        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 15404");
        desk.clinic.Run("UPDATE Term SET TermName = 'Elevhälsan' WHERE TermName = 'Skolsköterska'");
        list->TreeList->SetSelectedRow(0);
        QVERIFY(Trigger(*list, "btnEdit"));
        auto *const again = qobject_cast<TfrmMedicalAdviceEdit *>(desk.active->GetActiveFrame());
        QVERIFY(again && !again->HasUnsavedChanges());
        Tick(*again, "chkGivenTo", "Mor");
        QVERIFY(Trigger(*again, "btnSave"));
        QTRY_COMPARE(text(1), "Skolsköterska");
        QCOMPARE(text(3), "Telefon");

        // Those from another clinic have no terms here.
        desk.clinic.Run("UPDATE MedicalAdviceGivenTo SET GivenTo = NULL");
        desk.clinic.Run("INSERT INTO MedicalAdviceGivenTo (DataRowID, Version, GivenToNo, GivenToText) "
                        "SELECT DataRowID, Version, 9, 'Farmor' FROM MedicalAdviceGivenTo WHERE Version = 2");
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1501");       // the advice was about it all the same
        QVERIFY(Trigger(*list, "btnEdit"));
        QVERIFY(Type(*desk.active->GetActiveFrame(), "memComment", "Inhalera före varje idrott.") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QTRY_COMPARE(text(6), "Inhalera före varje idrott.");
        QCOMPARE(text(1), "Farmor, Skolsköterska");
        QCOMPARE(text(2), "Astma");

        // Who signs it in "My work" reads what it is about.
        const DataRowID id(desk.clinic.Value("SELECT MAX(DataRowID) FROM MedicalAdvice").toInt());
        const std::unique_ptr<QWidget> preview(myWork.FindModule(miMedicalAdvice)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(OpenFrameText(miMedicalAdvice, mcPreView, vsNone, id))));
        const QString shown = static_cast<TfrmDataRowPreViewRich &>(*preview).RichView1->toPlainText();
        QVERIFY2(shown.contains("Astma"), qPrintable(shown));

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Skolsköterska") && printer.text.contains("Astma"), qPrintable(printer.text));
        list->TreeList->GetRow(0)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Telefon") && printer.text.contains("Inhalera före varje idrott."), qPrintable(printer.text));
        Answers yes{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(list->TreeList->GetRowCount(), 0);
    }
};

TEST_CLASS(TestMedicalAdvice)
#include "medicaladvice.moc"
