#include "controls/autocorrection.h"
#include "controls/fields/memofield.h"
#include "modules/child_health/development/childdevelop_edit.h"
#include "modules/child_health/development/childdevelop_settings.h"
#include "modules/child_health/development/childdevelop_table.h"
#include "tests/modules/child_health/childdesk.h"
#include "tests/support/run/questions.h"

namespace {
const QString newOne = "miChildDevelop;mcNew;vsNew:-1:", overview = "miChildDevelop;mcOverView;-1:";

QString AnswersIn(const QWidget &frame)
{
    QString all;
    for (const QComboBox *const answer : frame.findChild<AgeStepFrame *>()->findChildren<QComboBox *>())
        all += answer->currentText().isEmpty() ? "." : answer->currentText();
    return all;
}

void Select(TfrmChildDevelopTable &table, const QString &text)
{
    table.StrGrid->setCurrentItem(table.StrGrid->findItems(text, Qt::MatchExactly).value(0));
}
}

class TestChildDevelopment : public QObject {
    Q_OBJECT

private slots:
    void everyStepReadsWhatItWrote()
    {
        const ChildDesk desk;
        const QString comment = "<ā & \"ø\">\r\n\trad två ";
        for (int step = 1; const int rows : {9, 10, 11, 6, 11, 14, 13, 14, 16}) {
            TZVChildDevelopBase written(step), read(step);
            written.Reset();
            written.findChild<TZVMemoField *>("memSynVa")->SetText(comment);
            written.SaveToDocument();           // a save that was refused
            const auto document = LoadChildDevelopmentXSD(written.SaveToDocument().OwnerDocument().Bytes());
            QCOMPARE(document.ChildNodes().Count(), rows);
            QCOMPARE(document.Language().Items(0).HasChild("Name"), step != 1);
            read.LoadFromDocument(document);
            QCOMPARE(read.findChild<TZVMemoField *>("memSynVa")->GetText(), comment);
            QCOMPARE(read.SaveToDocument().XML(), written.SaveToDocument().XML());
            if (step++ == 9)
                QCOMPARE(document.CommunicationAndPlay().Items(2).Name(), "Leker med jämnåriga");
        }
        TZVChildDevelopBase shorter(4), longer(9);
        shorter.SetValues({2, 3});
        longer.LoadFromDocument(shorter.SaveToDocument());
        QCOMPARE(ChoiceText(longer, "cmbGrovSta") + ChoiceText(longer, "cmbSpr") + ChoiceText(longer, "cmbHorsHo"), "X");
    }

    void anAgeIsExaminedOnce()
    {
        ChildDesk desk;
        auto *edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(!Type(*edit, "memComment", "Före") && !IsToolOn(*edit, "btnSave") && !IsToolOn(*edit, "btnDefault") && !edit->Save());
        QVERIFY(Type(*edit, "cmbExamination", "4 veckor"));
        QCOMPARE(AnswersIn(*edit), ".........");
        auto *const begun = edit->findChild<QComboBox *>("cmbKomFix");
        QTest::keyClick(begun, 'x');
        QVERIFY(Trigger(*edit, "btnDefault"));
        QCOMPARE(AnswersIn(*edit), "+.+00000.");
        QTest::keyClick(begun, Qt::Key_Backspace);
        QVERIFY(Trigger(*edit, "btnDefault"));
        QCOMPARE(AnswersIn(*edit), "+++00000.");
        QVERIFY(Type(*edit, "cmbKomFix", "M") && Type(*edit, "memKomFix", "Enligt pappa") && Trigger(*edit, "chkKomRemarkFix")
                && Type(*edit, "memComment", "Pigg"));
        QVERIFY(Trigger(*edit, "btnDefault") && Trigger(*edit, "btnSave"));         // what was found stays

        auto *const table = desk.Open<TfrmChildDevelopTable>(overview);
        QVERIFY(Trigger(*table, "btnEdit"));
        edit = desk.Front<TfrmChildDevelopEdit>();
        QCOMPARE(AnswersIn(*edit), "+M+00000.");
        QCOMPARE(edit->findChild<QLineEdit *>("memKomFix")->text(), "Enligt pappa");
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Pigg");
        QVERIFY(edit->findChild<QCheckBox *>("chkKomRemarkFix")->isChecked() && !IsToolOn(*edit, "btnSave") && !IsToolOn(*edit, "btnDefault"));
        QVERIFY(Type(*edit, "cmbRu", "U") && IsToolOn(*edit, "btnSave") && Trigger(*edit, "btnSave"));

        edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        const Answers answers{mrNo, mrYes, mrOk, mrOk};
        QVERIFY(Type(*edit, "cmbExamination", "8 månader") && Trigger(*edit, "btnDefault") && Type(*edit, "memComment", "Glad")
                && Type(*edit, "cmbExamination", "4 veckor"));
        QCOMPARE(ChoiceText(*edit, "cmbExamination") + edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "8 månaderGlad");
        QVERIFY(Type(*edit, "cmbExamination", "4 veckor"));
        QVERIFY(!IsToolOn(*edit, "btnSave") && !IsToolOn(*edit, "btnSign") && !edit->Save() && Trigger(*edit, "btnAvbryt"));
        desk.Open<TfrmChildDevelopTable>(overview);
        QCoreApplication::processEvents();          // the table hears of what was saved
        QVERIFY(Trigger(*table, "btnDelete"));
        QCOMPARE(Questions(answers).mid(1), (QStringList{"Data has changed. Do you want to close without saving?",
                                                    "En undersökning för 4 veckor finns redan registrerad", "Do you want to delete selected registration?"}));
        QVERIFY(!table->StrGrid->rowCount() && !IsToolOn(*table, "btnView"));
        edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(Type(*edit, "cmbExamination", "4 veckor") && IsToolOn(*edit, "btnDefault"));
    }

    void defaultsAndShortWordsAreTheUsers()
    {
        ChildDesk desk;
        TZVChildDevelopSettingsFrame page(nullptr);
        page.show();
        page.LoadSettings();
        QVERIFY(Type(page, "cmbExamination", "10 månader") && Type(page, "cmbFinPin", "M") && Type(page, "cmbKomLek", ""));
        QVERIFY(Type(page, "cmbExamination", "4 år"));
        page.SaveSettings();
        QCOMPARE(GetChildDevelopSettingsNode()->FindItem("TenMonthValues")->GetValueAsString(), "1;3;1;0;1;1;1;1;1;1");
        page.hide();

        Recordset words(QList<FieldDef>{{"KeySequence"}, {"Substitute"}});
        words.AddRow({"mvh", "med vänlig hälsning"});
        desk.session.autoCorrection = std::make_unique<TZVAutoCorrection>();
        desk.session.autoCorrection->LoadFromDataSet(words);
        auto *const edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(Type(*edit, "cmbExamination", "10 månader") && Type(*edit, "memFinPin", "mvh ") && Trigger(*edit, "btnDefault"));
        QCOMPARE(AnswersIn(*edit), "+.+.+00000.");              // its comment may say the opposite
        auto *const comment = edit->findChild<TZVMemoField *>("memFinPin");
        QTest::keyClick(comment, Qt::Key_F4);
        QTest::keyClicks(comment->findChild<QPlainTextEdit *>(), "mvh\rL");
        QCOMPARE(comment->GetText(), "med vänlig hälsning med vänlig hälsning\r\nL");
        QTest::keyClick(comment->findChild<QPlainTextEdit *>(), Qt::Key_Tab);
        QVERIFY(edit->window()->focusWidget() != comment);      // what is typed now is meant for the next field
    }

    void theGridShowsSignsAndPrints()
    {
        ChildDesk desk;
        const QString comment = QString("Håller pennan i hela handen. ").repeated(6) + "Slut.";
        auto *const table = desk.Open<TfrmChildDevelopTable>(overview);
        auto *edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(Type(*edit, "cmbExamination", "18 månader") && Type(*edit, "cmbFinKlo", "-") && Type(*edit, "memFinKlo", comment));
        QVERIFY(Trigger(*edit, "chkFinRemarkKlo") && Trigger(*edit, "btnSave"));
        QCOMPARE(desk.Open<TfrmChildDevelopTable>(overview), table);
        QTRY_COMPARE(table->StrGrid->rowCount(), 4);
        table->TogglePreView();
        QTest::keyClick(table->StrGrid, Qt::Key_Right);
        QTest::keyClick(table->StrGrid, Qt::Key_Down);
        QCOMPARE(table->StrGrid->currentItem()->text(), "*- Klotterritar");
        QCOMPARE(QTextDocumentFragment::fromHtml(table->StrGrid->currentItem()->toolTip()).toPlainText(), "- Klotterritar\n\n" + comment);
        QTRY_COMPARE(PreviewWords(*table), "Undersökning: 18 månader Kategori: Finmotorik Värde: - Klotterritar Kommentar: " + comment);

        const auto isSigned = [&] { return !table->StrGrid->item(1, ExaminationGrid::signColumn)->icon().isNull(); };
        QVERIFY(!isSigned() && Trigger(*table, "btnSign"));
        QTRY_VERIFY(isSigned());
        QCOMPARE(table->StrGrid->currentItem()->text(), "*- Klotterritar");
        TestPrinter printer;
        TestPrinter::Confirm();
        table->Print();
        QVERIFY2(printer.words.contains("Finmotorik Klotterritar - Ja " + comment), qPrintable(printer.words));

        QVERIFY(Trigger(*table, "btnEdit"));
        edit = desk.Front<TfrmChildDevelopEdit>();
        QVERIFY(Type(*edit, "cmbFinKlo", "+") && Trigger(*edit, "btnSave") && desk.Open<TfrmChildDevelopTable>(overview));
        QTRY_VERIFY(!isSigned());
        QTest::keyClick(table->StrGrid, Qt::Key_Return);
        auto *const view = desk.Front<TfrmChildDevelopView>();
        QVERIFY(PreviewWords(*view).contains("*+ Klotterritar"));
        ChooseFirstVersion(*view);
        QVERIFY(PreviewWords(*view).contains("*- Klotterritar") && !IsToolOn(*view, "btnSign") && !IsToolOn(*view, "btnEdit"));
        TestPrinter::Confirm();
        view->Print();
        QVERIFY2(printer.words.contains("Version 1") && printer.words.contains("Klotterritar - Ja " + comment), qPrintable(printer.words));
    }

    void eachExaminationHasItsOwnBlock()
    {
        ChildDesk desk(ChildDesk::hugo);
        QCOMPARE(MiniLines(*desk.Mini("miChildDevelop;mcMini;")), "2021-09-06 18 månader|2021-01-04 10 månader");
        QCOMPARE(ChoiceText(*desk.Open<TfrmChildDevelopEdit>("miChildDevelop;mcEdit;vsEdit:2201:"), "cmbSpr"), "0");
        TZVChildDevelopBase other(5);
        other.SetValues({2});
        const DataRowID second = desk.clinic.Add(rcChildDevelopment, {{"ExamType", 5}, {"DataDate", QVariant::fromValue(Today())},
                                                                      {"Development", other.SaveToDocument().OwnerDocument().Bytes()}}, ChildDesk::hugo, 9);
        auto *const table = desk.Open<TfrmChildDevelopTable>(overview);
        QCOMPARE(table->StrGrid->Current()->examination.id, DataRowID(2201));
        QTest::keyClick(table->StrGrid, Qt::Key_Down);
        QCOMPARE(table->StrGrid->Current()->examination.id, second);
        QVERIFY(IsToolOn(*table, "btnEdit") && IsToolOn(*table, "btnDelete"));
        Select(*table, "+ Gömmalek");
        QCOMPARE(table->StrGrid->currentItem()->foreground().color(), Look().quiet);
        QVERIFY(!IsToolOn(*table, "btnEdit") && !IsToolOn(*table, "btnDelete") && IsToolOn(*table, "btnView"));
        QTest::mouseClick(table->StrGrid->viewport(), Qt::LeftButton, {}, {5, 5});
        QVERIFY(!IsToolOn(*table, "btnSign"));
    }

    void whatWasSavedIsSigned()
    {
        ChildDesk desk;
        auto *const table = desk.Open<TfrmChildDevelopTable>(overview);
        const auto selected = [&] { return table->StrGrid->Current() ? GetExamTypeName(table->StrGrid->Current()->examination.examType) : QString(); };
        for (const QString step : {"4 veckor", "18 månader"}) {
            auto *const edit = desk.Open<TfrmChildDevelopEdit>(newOne);
            QVERIFY(Type(*edit, "cmbExamination", step) && Trigger(*edit, "btnDefault") && Trigger(*edit, "btnSave"));
            desk.Open<TfrmChildDevelopTable>(overview);
            QTRY_COMPARE(selected(), step);
        }
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {table->StrGrid->Current()->examination.id});      // a colleague
        table->Refresh();
        QVERIFY2(selected().isEmpty() && !IsToolOn(*table, "btnSign"), qPrintable(selected()));
    }

    void aColleagueHasExaminedTheChildMeanwhile()
    {
        ChildDesk desk;
        auto *const edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(Type(*edit, "cmbExamination", "4 veckor") && Trigger(*edit, "btnDefault") && Type(*edit, "memComment", "Pigg"));
        desk.clinic.Add(rcChildDevelopment, {{"ExamType", 1}, {"DataDate", QVariant::fromValue(Today())}}, ChildDesk::lisa, 9);
        const Answers answers{mrNo, mrYes};
        QVERIFY(!edit->Save() && edit->HasUnsavedChanges());
        QVERIFY(edit->Save() && Type(*edit, "memComment", "Glad") && edit->Save());
        QCOMPARE(answers.texts, QStringList(2, "En undersökning för 4 veckor finns redan registrerad\r\nDo you want to save all the same?"));
    }

    void aDamagedExaminationHidesNoOther()
    {
        ChildDesk desk(ChildDesk::hugo);
        for (const QByteArray &document : {QByteArray("<ChildDevelopmentXSD><Audio><Val"), "<ChildDevelopmentXSD>" + QByteArray("<RU>").repeated(100000)}) {
            desk.clinic.Add(rcChildDevelopment, {{"ExamType", 1}, {"Development", document}}, ChildDesk::hugo, 9);
            QTest::ignoreMessage(QtCriticalMsg, QRegularExpression("Premature end of document"));      // each is reported
        }
        auto *const table = desk.Open<TfrmChildDevelopTable>(overview);
        QCOMPARE(table->StrGrid->findItems("+ Pincettgrepp", Qt::MatchExactly).size(), 1);
    }

    void aSavedExaminationKeepsItsStepAndItsPastedText()
    {
        ChildDesk desk;
        auto *const edit = desk.Open<TfrmChildDevelopEdit>(newOne);
        QVERIFY(Type(*edit, "cmbExamination", "8 månader"));
        edit->findChild<TZVMemoField *>("memSpr")->insert("ett\vtvå\ntre ]]>");
        QVERIFY(edit->Save() && !Type(*edit, "cmbExamination", "4 år") && Type(*edit, "cmbSpr", "X") && edit->Save());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(DISTINCT c.DataRowID) FROM ChildDevelopment c WHERE c.ExamType = 4").toInt(), 1);
        const QString comment = edit->findChild<TZVMemoField *>("memSpr")->GetText();
        QVERIFY2(comment.startsWith("ett") && comment.endsWith("två\r\ntre ]]>"), qPrintable(comment));
    }
};

TEST_CLASS(TestChildDevelopment)
#include "childdevelopment.moc"
