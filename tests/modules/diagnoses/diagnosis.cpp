#include "controls/secondclick.h"
#include "core/facade/diagnose.h"
#include "core/facade/errors.h"
#include "formats/messages/modulemessage.h"
#include "modules/diagnoses/diagnosis/diagnosis_edit.h"
#include "modules/diagnoses/diagnosis/diagnosis_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char overview[] = "miDiagnose;mcOverView;-1:", newOne[] = "miDiagnose;mcNew;vsNew:-1:";

// "I10 Hypertoni Since 2004"; a complement begins with "+".
QStringList Texts(const TfrmDiagnoseOverView &frame)
{
    QStringList texts;
    for (int i = 0; i < frame.TreeList->GetRowCount(); ++i) {
        const TZVTreeListRow &row = *frame.TreeList->GetRow(i);
        texts << (row.GetRowKind() == rkGroup ? row.GetText(0) : (QStringList{row.GetLevel() == 2 ? "+" : "", row.GetText(1), row.GetText(2), row.GetText(3)}).join(' ').trimmed());
    }
    return texts;
}

QStringList Cells(const QWidget &frame, const char *list, int column)
{
    QStringList texts;
    const auto *const rows = frame.findChild<TZVTreeList *>(list);
    for (int i = 0; i < rows->GetRowCount(); ++i)
        texts << rows->GetRow(i)->GetText(column);
    return texts;
}

void Find(QWidget &edit, const char *text)
{
    QVERIFY(Type(edit, "edtDiaSeek", text));
    QVERIFY(Trigger(edit, "btnDiaSeek"));
}

void Choose(QWidget &edit, const char *text)
{
    Find(edit, text);
    QVERIFY(Trigger(edit, "btnAdd"));
}
}

class TestDiagnosis : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDiagnoseData>(); }

    void theyAreFoundAndAskedForTheOtherSex()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        QVERIFY(edit->findChild<QWidget *>("edtDiaSeek")->hasFocus());
        const std::tuple<const char *, bool, QStringList> searches[] = {
            {"J06 akut", false, {"J06.0"}}, {"J06 infektion", false, {""}}, {"J06 infektion", true, {"J06.9"}}, {"hosta", false, {"R05"}},
                {" astma ", false, {"J45.9"}}};
        for (const auto &[text, anywhere, codes] : searches) {
            edit->findChild<QCheckBox *>("cbxFulltextSearch")->setChecked(anywhere);
            Find(*edit, text);
            QCOMPARE(Cells(*edit, "cxDiaSeek", 0), codes);
        }
        Choose(*edit, "I10");                                       // another code is typed over it
        QVERIFY(Type(*edit, "edtCode", "I10.9"));
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memDiagnose")->toPlainText(), "Hypertoni");
        QVERIFY(Type(*edit, "edtCode", "J45.9"));
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), QStringList(""));
        QVERIFY(Trigger(*edit, "btnRemove"));
        Find(*edit, "zzz");
        QCOMPARE(Cells(*edit, "cxDiaSeek", 1), QStringList("None found"));
        QVERIFY(!edit->findChild<QPushButton *>("btnAdd")->isEnabled());
        Find(*edit, "I10");
        {
            const BrokenLine line(1);
            Find(*edit, "hosta");                                   // Enter would add the former one
        }
        QCOMPARE(Cells(*edit, "cxDiaSeek", 0), QStringList());
        QVERIFY(!edit->findChild<QPushButton *>("btnAdd")->isEnabled());

        Answers answers{mrNo, mrYes};
        Choose(*edit, "N95.1");
        QCOMPARE(answers.texts, QStringList("This diagnosis is gender-specific for females.\r\nThe patient is male.\r\nDo you wish to continue ?"));
        QVERIFY(!edit->HasUnsavedChanges());
        Choose(*edit, "N95.1");
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), QStringList("Klimakteriebesvär"));
        QVERIFY(Trigger(*edit, "btnRemove"));
        QVERIFY(!edit->HasUnsavedChanges());
    }

    void theNextIsTypedWithoutTheMouse()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        for (const char key : std::string("J06.0\r\rJ45\r\r"))
            QTest::keyClick(QApplication::focusWidget(), key);
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), QStringList({"Akut laryngofaryngit", "Astma"}));
        QVERIFY(Type(*edit, "edtDiaSeek", "I10") && !Trigger(*edit, "btnAdd"));         // nothing was looked for yet
    }

    void aDiagnosisThatWasSearchedForIsNotMissingUnheard()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*edit, "J06.0");
        Find(*edit, "astmma");
        const Answers no{mrNo};
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(no.texts, QStringList("Nothing was chosen in the search.\r\nDo you want to save all the same?"));
        Choose(*edit, "astma");
        QVERIFY(edit->Save());
        QCOMPARE(no.texts.size(), 1);
    }

    void oneDiagnosisIsOfBothKinds()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        QString announced;
        list->Events().SetOnNewWithData([&](TModuleID, const QString &text) { announced = text; });
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*edit, "J06.9");
        QVERIFY(Trigger(*edit, "cbxMain"));
        QVERIFY(!Trigger(*edit, "cbxVisit"));               // what is not chronic was a visit
        Choose(*edit, "I10");
        QVERIFY(Trigger(*edit, "cbxChronic"));
        QCOMPARE(edit->findChild<QLineEdit *>("edtmSince")->text(), "2024");
        QVERIFY(Type(*edit, "edtmSince", "2010") && Trigger(*edit, "cbxChronic") && Trigger(*edit, "cbxChronic"));      // a slip: 2010 is still stored below
        QVERIFY(!Trigger(*edit, "cbxMain"));
        QVERIFY(Trigger(*edit, "cbxVisit"));
        QVERIFY(Trigger(*edit, "cbxMain"));
        QVERIFY(Type(*edit, "memComment", "Mäts hemma.\nMål 140/90."));
        QVERIFY(Trigger(*edit, "btnSave"));
        QTRY_COMPARE(Texts(*list),
                     QStringList({"Chronic diagnoses", "I10 Hypertoni Since 2010", "Contact diagnoses", "J06.9 Övre luftvägsinfektion",
                                  "I10 Hypertoni Main diagnosis"}));
        QCOMPARE(list->TreeList->GetRow(1)->GetText(6), "Mäts hemma.\r\nMål 140/90.");
        const auto told = GetZRKModuleMessage(LoadXMLText(announced)).Module().Diagnose();
        QCOMPARE(told.Count(), 3);
        QVERIFY(told.Items(1).ChronicDiagnose() && told.Items(1).ContactDiagnose() && told.Items(1).DiagnoseType().isEmpty());
        QCOMPARE(told.Items(2).DiagnoseType(), "M");
        QVERIFY(list->TreeList->SubTreeList->hasFocus());

        // Of several nobody knows which one "Sign" would mean, and not the one that was selected before.
        list->TreeList->SetSelectedRow(1);
        auto *const next = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*next, "R05");
        QVERIFY(Trigger(*next, "btnSave"));
        QTRY_COMPARE(list->TreeList->GetFocusedRow(), nullptr);
        QVERIFY(!Trigger(*list, "btnSign"));
    }

    void someNeedAComplement()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*edit, "E11.3");
        Answers answers;
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts, QStringList("The diagnosis \"Diabetes typ 2 med ögonkomplikation\" must be complemented with another diagnosis"));
        edit->findChild<QTabWidget *>("pgcDiagnose")->setCurrentIndex(2);
        auto *const links = edit->findChild<TZVTreeList *>("cxDiaLincs");
        links->SetSelectedRow(1);
        QVERIFY(Trigger(*edit, "btnLink"));
        edit->findChild<TZVTreeList *>("cxtlChoosen")->SetSelectedRow(1);
        QCOMPARE(edit->findChild<QLineEdit *>("edtCode")->text(), "H36.0");
        QVERIFY(!edit->findChild<QWidget *>("memComment")->isEnabled());
        QVERIFY(Type(*edit, "memDiagnose", "Retinopati"));
        QVERIFY(Trigger(*edit, "btnLink"));                 // with the complement in focus it still belongs to the diagnosis
        QVERIFY(Trigger(*edit, "btnSave"));
        QTRY_COMPARE(Texts(*list),
                     QStringList({"Contact diagnoses", "E11.3 Diabetes typ 2 med ögonkomplikation", "+ H36.0 Retinopati",
                                  "+ H36.0 Diabetesretinopati"}));
        list->TreeList->SetSelectedRow(2);
        QVERIFY(!list->findChild<QAction *>("btnCancel")->isEnabled());
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(answers.texts.last(), "You cannot delete complementary diagnosis.");

        // It can be taken away again from the stored one, and the other one changed.
        QVERIFY(Trigger(*list, "btnEdit"));
        auto *const stored = qobject_cast<TfrmDiagnoseNew *>(desk.active->GetActiveFrame());
        QVERIFY(!stored->HasUnsavedChanges());
        QVERIFY(!stored->findChild<QWidget *>("btnRemove")->isEnabled());
        Find(*stored, "astma");                             // it stays this one: a second one could neither be saved nor taken away
        QTest::keyClick(stored->findChild<TZVTreeList *>("cxDiaSeek")->SubTreeList, Qt::Key_Return);
        QVERIFY(!Cells(*stored, "cxtlChoosen", 0).contains("Astma") && Type(*stored, "edtDiaSeek", ""));
        stored->findChild<TZVTreeList *>("cxtlChoosen")->SetSelectedRow(2);
        QVERIFY(Trigger(*stored, "btnRemove"));
        stored->findChild<TZVTreeList *>("cxtlChoosen")->SetSelectedRow(1);
        QVERIFY(Type(*stored, "memDiagnose", ""));
        QVERIFY(!stored->Save() && answers.texts.last() == "Diagnosis name must not be empty.");
        QVERIFY(Type(*stored, "memDiagnose", "Retinopati, höger"));
        stored->findChild<TZVTreeList *>("cxtlChoosen")->SetSelectedRow(0);
        QCOMPARE(stored->findChild<QLineEdit *>("edtCode")->text(), "E11.3");
        QVERIFY(Trigger(*stored, "btnSave"));
        QTRY_COMPARE(Texts(*list), QStringList({"Contact diagnoses", "E11.3 Diabetes typ 2 med ögonkomplikation", "+ H36.0 Retinopati, höger"}));
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers).last(), "Do you want to delete selected registration?");
    }

    void aSecondEnterDoesNotAddItTwice()
    {
        const SecondClickGuard guard;
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Find(*edit, "astma");
        QVERIFY(QTest::qWaitForWindowActive(edit->window()));
        for (int i = 0; i < 3; ++i) {
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                qt_handleKeyEvent(edit->window()->windowHandle(), kind, Qt::Key_Return, {}, "\r");
            QTest::qWait(100);
        }
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), QStringList("Astma"));
    }

    // It is another one, and needs none of the complements of the one that was chosen.
    void aDiagnosisThatIsTypedOverLeavesTheRegister()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        const Answers answers;
        for (const auto &[chosen, typed] : {std::pair("E11.3", "I10"), {"J45.9", "J45"}}) {
            Choose(*edit, chosen);
            QVERIFY(Type(*edit, "edtCode", typed));
            QVERIFY(Type(*edit, "memDiagnose", typed));
        }
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        const auto itemOf = [&](const char *code) {
            return desk.clinic.Value("SELECT i.Code FROM Diagnosis d LEFT JOIN DiagnosisItem i ON i.DiaItemID = d.DiaItemID WHERE d.Code = ? ORDER BY d.DataRowID DESC", {code}).toString();
        };
        QCOMPARE(itemOf("I10"), "");
        QCOMPARE(itemOf("J45"), "J45.9");
    }

    void storedOnesAreRepeated()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE UnitID = 3");
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        const auto tick = [&](std::initializer_list<int> rows) {
            for (const int row : rows)
                list->TreeList->GetRow(row)->SetChecked(true);
        };
        QCOMPARE(Texts(*list),
                 QStringList({"Chronic diagnoses", "J42 Kronisk bronkit Since 1998", "I48.9 Förmaksflimmer Since 2019",
                              "+ Z92.1 Behandling med blodförtunnande medel",
                                            "I10 Hypertoni Since 2004", "E11.9 Diabetes typ 2 utan komplikation Since 2009",
                                            "M17.9 Knäledsartros", "Contact diagnoses",
                                            "J06.9 Övre luftvägsinfektion Main diagnosis"}));
        tick({2, 4, 8});
        {
            Answers answers{mrYes};
            QVERIFY(Trigger(*list, "btnCopy"));         // the copies would tell other units of them
            QVERIFY(answers.texts.size() == 1 && answers.texts[0].startsWith("What you go on from is private"));
            QVERIFY(!desk.active->GetParty()->isPrivate);       // a warning written next is for all units
        }
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
        auto *const edit = qobject_cast<TfrmDiagnoseNew *>(desk.active->GetActiveFrame());
        QStringList chosen{"Förmaksflimmer", "Behandling med blodförtunnande medel", "Hypertoni", "Övre luftvägsinfektion"};
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), chosen);
        QVERIFY(!edit->findChild<QCheckBox *>("cbxMain")->isChecked());
        tick({5, 6});
        for (const int call : {1, 2, 3, 4}) {       // also after the first one has been added
            const BrokenLine line(call);
            QVERIFY(Trigger(*list, "btnCopy") && line.HasBroken());
            QCOMPARE(Cells(*edit, "cxtlChoosen", 0), chosen);           // neither comes without the other
            QCOMPARE(list->TreeList->GetCheckedCount(), 2);
        }
        list->TreeList->UncheckAll();
        tick({1, 6});
        Answers answers;
        QVERIFY(Trigger(*list, "btnCopy"));
        QCOMPARE(answers.texts, QStringList("Diagnosis-register not available\r\nfor diagnosis: Kronisk bronkit"));
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), chosen << "Knäledsartros");
        QCOMPARE(desk.active->GetFrames().size(), 2);
        const auto privateOnes = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE Private = 1").toInt(); };
        const int before = privateOnes();
        QVERIFY(edit->Save());
        QCOMPARE(privateOnes(), before + 4);
        QVERIFY(!edit->findChild<QAction *>("actPrivate"));
    }

    // Karl Persson (516) came once unconscious and without papers (519).
    void whatWasFoundUnderHisOtherNumberStandsHereToo()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE RecordClass = 20 AND PatientID = 516");
        desk.clinic.Add(20, {{"Code", "G40.9"}, {"Name", "Epilepsi"}, {"ChronicDia", true}}, 519);
        desk.Show(516);
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        QCOMPARE(Texts(*list), QStringList({"Double registered", "G40.9 Epilepsi"}));
        QVERIFY(AskOfPatient(*desk.active->GetParty(), &IDiagnose::GetPatientDiagnoses, 10, true)[0].Locate("Name", "Epilepsi"));
    }

    void chronicOnesAreDiscontinued()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        list->TreeList->GetRow(1)->SetChecked(true);
        list->TreeList->SetSelectedRow(3);
        QVERIFY(!list->findChild<QAction *>("btnCancel")->isEnabled());         // a complement, whatever is ticked
        list->TreeList->GetRow(1)->SetChecked(false);
        list->TreeList->SetSelectedRow(4);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnCancel"));
        QCOMPARE(Texts(*list)[6], "Discontinued chronic diagnoses");
        QCOMPARE(Texts(*list)[7], "I10 Hypertoni Discontinued: 2024-06-15  AB");
        QVERIFY(!list->TreeList->GetRow(6)->GetExpanded());
        QCOMPARE(list->TreeList->GetRow(7)->GetText(6), "Mål under 140/90.\r\nMäter själv hemma varje vecka.");
        list->TreeList->SetSelectedRow(7);
        QVERIFY(!list->findChild<QAction *>("btnCancel")->isEnabled());
    }

    void theyArePrinted()
    {
        CaseBooks desk;
        TestPrinter printer;
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        const auto order = [&](const QString &text) { return printer.text.indexOf(text); };
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(order("Chronic diagnoses") >= 0 && order("Kronisk bronkit") < order("Z92.1") && order("Z92.1") < order("Hypertoni")
                 && order("Knäledsartros") < order("Övre luft") && order("To:") < 0, qPrintable(printer.text));
        list->findChild<QComboBox *>("cbxPrints")->setCurrentIndex(2);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(dialog.findChild<QRadioButton *>("rbDateAsc")->isChecked());
            Trigger(dialog, "btnOK");
        });
        list->Print();
        QVERIFY2(order("Hypertoni") < 0 && order("Övre luft") > 0, qPrintable(printer.text));
        list->findChild<QComboBox *>("cbxPrints")->setCurrentIndex(1);
        AnswerDialog([](QWidget &dialog) {
            Trigger(dialog, "rbDateDesc");
            Type(dialog, "dtpTo", "2023-10-02");
            Trigger(dialog, "btnOK");
        });
        list->Print();
        QVERIFY2(order("To: 2023-10-02") > 0 && order("Knäledsartros") < 0 && order("Diabetes") > 0 && order("Diabetes") < order("Hypertoni") && order("Övre luft") < 0,
                 qPrintable(printer.text));

        for (const int row : {1, 2, 8})
            list->TreeList->GetRow(row)->SetChecked(true);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        list->Print();
        QCOMPARE(printer.jobs, 3);
        TestPrinter::Confirm();
        list->Print();
        QCOMPARE(printer.jobs, 6);
        QVERIFY2(order("Main diagnosis") > 0 && order("Hosta i två veckor.") > 0, qPrintable(printer.text));
    }

    void chosenOnesAreStoredTogether()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const list = desk.Open<TfrmDiagnoseOverView>(overview);
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*edit, "I10");
        for (const char *const kind : {"cbxMain", "cbxChronic", "cbxVisit"})
            QVERIFY(Trigger(*edit, kind));
        Choose(*edit, "J06.9");
        QCOMPARE(StoredInPart(desk.clinic, [&] { return edit->Save(); }), "");
        edit->CloseFrame();
        QTRY_COMPARE(Texts(*list),
                     QStringList({"Chronic diagnoses", "I10 Hypertoni Since 2024", "Contact diagnoses", "I10 Hypertoni Main diagnosis",
                                  "J06.9 Övre luftvägsinfektion"}));
    }

    void yearsAreChecked()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*edit, "I10");
        QVERIFY(Trigger(*edit, "cbxChronic"));
        Answers answers{mrOk, mrNo, mrYes};
        for (const char *year : {"1799", "1950", "1950"}) {
            QVERIFY(Type(*edit, "edtmSince", year));
            edit->Save();
        }
        auto *const visit = desk.Open<TfrmDiagnoseNew>(newOne);
        Choose(*visit, "J06.9");
        QVERIFY(Trigger(*visit, "cbxChronic") && Type(*visit, "edtmSince", "1950") && Trigger(*visit, "cbxChronic") && visit->Save());      // grey, and not stored
        QCOMPARE(answers.texts, QStringList({"Year must be between 1800 and 2024 !", "Chronic since is earlier than birthdate.\r\nDo You wish to continue?",
                                             "Chronic since is earlier than birthdate.\r\nDo You wish to continue?"}));
        QVERIFY(!edit->HasUnsavedChanges());
    }

    void theEditorBeginsWhereTheUserLikes()
    {
        CaseBooks desk;
        TZVCustomSettings(desk.session.settings.get(), ModuleSettingsPath(miDiagnose)).WriteInteger("NewDiagnoseTab", 1);
        TZVCustomSettings(desk.session.settings.get(), ModuleSettingsPath(miDiagnose)).WriteBool("ToComment", true);
        auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
        auto *const tree = edit->findChild<TZVTreeList *>("cxtlDiaFolders");
        QVERIFY(tree->SubTreeList->hasFocus());
        QTest::keyClick(tree->SubTreeList, Qt::Key_Right);
        QCOMPARE(Cells(*edit, "cxtlDiaFolders", 0).mid(0, 5), QStringList({"E00-E90", "E03-E05", "E10-E14", "E65-E90", "F00-F99"}));
        QVERIFY(!edit->findChild<QPushButton *>("btnAdd")->isEnabled());
        tree->SetSelectedRow(2);
        QTest::keyClick(tree->SubTreeList, Qt::Key_Right);
        tree->SetSelectedRow(3);
        QTest::keyClick(tree->SubTreeList, Qt::Key_Return);
        QCOMPARE(Cells(*edit, "cxtlChoosen", 0), QStringList("Diabetes typ 1 utan komplikation"));
        // After a complement too the comment of its diagnosis comes next.
        for (const char *const take : {"", "btnLink"}) {
            QVERIFY(!*take || Trigger(*edit, take));
            QVERIFY(edit->findChild<QWidget *>("memComment")->hasFocus());
            tree->SubTreeList->setFocus();
        }
    }

    // Each casebook goes on with the register that was used in it last.
    void theRegisterOfTheCasebookIsRemembered()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE DiagnosisList SET Active = 1");
        desk.clinic.Run("INSERT INTO JournalTypeDiagnosisList (JournalTypeID, DiaListID, SortOrder) VALUES (9, 2, 9)");
        const auto list = [&] {
            auto *const edit = desk.Open<TfrmDiagnoseNew>(newOne);
            return edit->findChild<QComboBox *>("cbDiagnoseLists");
        };
        const auto close = [&] {
            desk.active->GetActiveFrame()->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        };
        desk.Show(516);
        QComboBox *const first = list();
        QCOMPARE(first->currentText(), "Primärvård");
        first->setCurrentText("Äldre lista");
        QTest::qWait(600);                      // whoever goes through the lists does not wait for each
        close();
        QCOMPARE(list()->currentText(), "Äldre lista");
        close();
        desk.Show(516, 9);
        QCOMPARE(list()->currentText(), "Primärvård");
    }

    void theSmallViewSharesItsLines_data()
    {
        QTest::addColumn<QString>("option");
        QTest::addColumn<QStringList>("codes");
        QTest::newRow("contact") << "1" << QStringList{"J06.9"};
        QTest::newRow("chronic") << "2" << QStringList{"M17.9", "E11.9", "I10", "I48.9", "Z92.1", "J42"};
        QTest::newRow("combined") << "3" << QStringList{"M17.9", "E11.9", "more...", "J06.9"};
    }
    void theSmallViewSharesItsLines()
    {
        QFETCH(const QString, option);
        CaseBooks desk;
        desk.Show(516);
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miDiagnose)->CreateModuleFrame(&desk.window, TZVOpenModuleCommand("miDiagnose;mcMini;" + option)));
        auto *const small = static_cast<TZVMiniFrame *>(mini.get());
        QList<int> needed;                      // an overview gives it more as soon as it can
        for (const int height : {300, 100}) {
            mini->resize(350, height);
            small->LoadData();
            needed << small->NeededHeight();
        }
        QCOMPARE(needed[1], needed[0]);
        mini->grab();                           // gives all parts their places
        QStringList codes;
        for (auto *const grid : mini->findChildren<TZVMiniStringGrid *>())
            for (int row = 0; row < std::min(grid->GetRowCount(), grid->GetVisibleRowCount()); ++row)
                codes << (grid->GetRowCount() > row + 1 && row + 1 == grid->GetVisibleRowCount()
                              ? "more..." : grid->GetText(grid->GetText(0, row).contains("-") ? 1 : 0, row).trimmed());
        QTEST(codes, "codes");
    }

    // Beside "Since 2019" and a comment little was left of what the patient has.
    void theSmallViewTellsTheNamesFirst()
    {
        CaseBooks desk;
        desk.Show(516);
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miDiagnose)->CreateModuleFrame(&desk.window, TZVOpenModuleCommand("miDiagnose;mcMini;3")));
        mini->resize(230, 300);                 // in a window of 1024 pixels
        static_cast<TZVMiniFrame *>(mini.get())->LoadData();
        mini->grab();
        const QString seen = PaintedTexts(*mini).texts.join('|');
        for (const char *const name : {"Hypertoni", "Förmaksflimmer", "Behandling med", "Kronisk bronkit", "Övre luftvägs"})
            QVERIFY2(seen.contains(name), qPrintable(name + QString(" in ") + seen));
    }
};

TEST_CLASS(TestDiagnosis)
#include "diagnosis.moc"
