#include "controls/lists/treelist.h"
#include "controls/previewslide.h"
#include "frames/patientcards.h"
#include "framework/customsettings.h"
#include "framework/macrostore.h"
#include "modules/patients/patients_data.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/window/actions.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
constexpr char choose[] = "Journal:-1:-1#";

// Searches on the page "Patient" and selects the first hit.
void Find(QWidget &dialog, const QString &name)
{
    QApplication::setActiveWindow(&dialog);             // what is searched for goes by the field with the focus
    QVERIFY(Type(dialog, "edtName", name) && Trigger(dialog, "btnSearch"));
    dialog.findChild<TZVTreeList *>("TreeList")->SelectFirstRow();
}

QString Chosen(QWidget &dialog, const char *list)
{
    return dialog.findChild<QComboBox *>(list)->currentText();
}
}

class TestPatientSelection : public QObject {
    Q_OBJECT

    static void ForgetDefaultCasebook() { TUserModFramesetSettings::SetDefaultCaseBookID(FrameData()->settings.get(), FrameData()->unitID, CaseBookID(-1)); }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVOverWiev>();
    }

    void opensACasebook()
    {
        MainWindow client;
        ForgetDefaultCasebook();
        AnswerDialog([&](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "btnOK"));
            Find(dialog, "Holm, P");
            const auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
            QCOMPARE(list->GetRowCount(), 2);
            QCOMPARE(list->GetFocusedRow()->GetText(2), "Holm, Per");
            QVERIFY(!Trigger(dialog, "btnOK"));         // which casebook?
            QTest::keyClick(list->SubTreeList, Qt::Key_Return);
            QCOMPARE(dialog.focusWidget()->objectName(), "cmbCaseBook");
            QVERIFY(Type(dialog, "cmbCaseBook", "Allmän") && Trigger(dialog, "btnOK"));
        });
        client.Open(choose);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetCaseBookID(), CaseBookID(7));

        QStringList texts;
        AnswerDialog([&](QWidget &dialog) {
            texts << dialog.findChild<QLabel *>("pnlOpenCasebook")->text() << Chosen(dialog, "cmbCaseBook");
            Find(dialog, "Persson, Karl");
            dialog.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(1);         // his double
            AnswerDialog([&](QWidget &question) {
                texts << question.windowTitle() << question.findChild<QLabel *>("Label1")->text().section('\n', 0, 0);
                QVERIFY(Trigger(question, "btnOK"));
            });
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open(choose);
        QCOMPARE(texts, QStringList({"There is 1 open casebook", "Allmän", "Double registered",
                                     "The patient Persson, Karl is a double registration of Persson, Karl 19510630T055."}));
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Persson, Karl");

        AnswerDialog([&](QWidget &dialog) {
            Find(dialog, "Persson, Karl");
            dialog.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(1);         // his double
            AnswerDialog([](QWidget &question) { QVERIFY(Trigger(question, "btnCancel")); });
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open(choose);
        QCOMPARE(client->containers->Count(), 3);

        // Booked by that name, he is opened from the waiting list: his diagnoses stand in the other casebook.
        client->containers->ActivateContainer(0);
        AnswerDialog([&](QWidget &dialog) {
            AnswerDialog([&](QWidget &question) {
                texts << question.findChild<QLabel *>("Label1")->text().section('\n', 0, 0);
                QVERIFY(Trigger(question, "btnOK"));
            });
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open("Journal:-1:519#");
        QVERIFY(texts.size() == 5 && texts[4] == texts[3]);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Persson, Karl");
    }

    // A double click takes the patient under the mouse, and never one that is looked at later.
    void aDoubleClickIsForOnePatient()
    {
        MainWindow client;
        ForgetDefaultCasebook();
        AnswerDialog([&](QWidget &dialog) {
            Find(dialog, "Holm, P");
            auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
            emit list->SubTreeList->RowDblClick(list->GetRow(0));
            QVERIFY(dialog.isVisible());                // no casebook is chosen yet
            QVERIFY(Type(dialog, "cmbCaseBook", "Barn"));
            list->SetSelectedRow(1);
            QVERIFY(dialog.isVisible());
            emit list->SubTreeList->RowDblClick(list->GetRow(1));
            QVERIFY(!dialog.isVisible());
        });
        client.Open(choose);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per Erik");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetCaseBookID(), CaseBookID(9));
    }

    void aFormAsksForAPatientAndNotForACasebook()
    {
        MainWindow client;
        ForgetDefaultCasebook();
        AnswerDialog([](QWidget &dialog) {
            Find(dialog, "Persson, Karl");
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QCOMPARE(ChoosePatient(), PatientID(516));
    }

    void theUsersShortcutOpensThePreview()
    {
        MainWindow client;
        client->actions->Get("act01PreView")->setShortcut(QKeySequence("F9"));
        bool isOpen = false;
        AnswerDialog([&](QWidget &dialog) {
            dialog.activateWindow();
            if (QTest::qWaitFor([&] { return QApplication::activeWindow() == &dialog; }))
                QTest::keyClick(&dialog, Qt::Key_F9);
            isOpen = !dialog.findChild<TZVPreViewSlide *>()->PreViewButton->GetMiniMized();
            dialog.close();
        });
        client.Open(choose);
        QVERIFY(isOpen);
    }

    void asksForTheCasebookOfAKnownPatient()
    {
        MainWindow client;
        ForgetDefaultCasebook();
        AnswerDialog([&](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("PageControl")->isVisible());
            auto *const list = dialog.findChild<QListView *>("lstCaseBook");
            QVERIFY(!Trigger(dialog, "btnOK"));
            QCOMPARE(list->model()->index(0, 0).data().toString(), "[Patient administration]");
            list->setCurrentIndex(list->model()->index(0, 0));
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open("Journal:-1:4711#");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetCaseBookID(), patientAdministration);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
    }

    void searchesForANumberThatWasGiven()
    {
        MainWindow client;
        AnswerDialog([&](QWidget &dialog) {
            const auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
            QTRY_COMPARE(list->GetRowCount(), 1);
            QCOMPARE(Chosen(dialog, "cmbCaseBook"), "Allmän");
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open("Journal:7:CoNr20130512T011#");
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
    }

    // What runs by itself does so once for a patient, not again when his casebook is only looked up.
    void offersTheMacrosOfTheCasebook()
    {
        MainWindow client;
        const MacroPlace place(CaseBookID(7));
        TMactoListCommand store;
        for (const char *const id : {"{A}", "{B}"}) {
            store.AddMacro(true, QString("Macro %1").arg(id), "miWarning;mcOverView;-1:", id, place.kind);
            store.Attach(true, place, id);
        }
        store.SetDefaultMacro(true, place, "{B}");
        store.Save();
        client.Open("Journal:7:4711#");
        AnswerDialog([&](QWidget &dialog) {
            Find(dialog, "Persson, Karl");
            QCOMPARE(Chosen(dialog, "cmbSelectMacro"), "Macro {B}");
            Find(dialog, "Holm, Per");
            QCOMPARE(Chosen(dialog, "cmbSelectMacro"), "[No macro]");
            QVERIFY(Type(dialog, "cmbCaseBook", "Barn"));
            QCOMPARE(dialog.findChild<QComboBox *>("cmbSelectMacro")->findText("Macro {B}"), -1);
            QVERIFY(Trigger(dialog, "btnCancel"));
        });
        client.Open("Journal:7:-1#");

        // Whoever asked for the patient's administration gets that, without what runs in the casebook of the dialog.
        store.AddMacro(true, "Macro {B}", "miOverView;mcOverView;-1:", "{B}", place.kind);
        store.Save();
        AnswerDialog([&](QWidget &dialog) {
            Find(dialog, "Persson, Karl");
            QVERIFY(Type(dialog, "cmbCaseBook", "Allmän"));
            QCOMPARE(Chosen(dialog, "cmbSelectMacro"), "Macro {B}");
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        client.Open("Journal:-100:-1#");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetCaseBookID(), patientAdministration);
        QVERIFY(client->GetActiveContainer()->GetFrames().isEmpty());
    }
};

TEST_CLASS(TestPatientSelection)
#include "patientselection.moc"
