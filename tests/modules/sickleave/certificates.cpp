#include "core/base/clinicclock.h"
#include "core/facade/sicklist.h"
#include "core/session/ask.h"
#include "formats/messages/zrkmessage.h"
#include "frames/web/webview.h"
#include "framework/customsettings.h"
#include "framework/modulesettings.h"
#include "modules/sickleave/swedish/sicklist_edit.h"
#include "modules/sickleave/swedish/sicklist_overview.h"
#include "modules/sickleave/swedish/sicklist_view.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
using Editor = TfrmSickListEdit2007;

Editor *Open(CaseBooks &desk, int id = -1, const char *parameter = "")
{
    const bool isNew = id < 0 || *parameter;
    return desk.Open<Editor>(OpenFrameText(miSickList, isNew ? mcNew : mcEdit, isNew ? vsNew : vsEdit, DataRowID(id), parameter));
}

void Turn(Editor &editor, int page) { editor.findChild<QTabWidget *>()->setCurrentIndex(page); }
Certificate Shown(Editor &editor) { return editor.findChild<CertificateForm *>()->Get(); }

bool Comment(Editor &editor, const QString &text)
{
    Turn(editor, 2);
    return Type(editor, "memComment", text);
}

void ChooseOffice()
{
    AnswerDialog([](QWidget &dialog) {
        auto *const list = dialog.findChild<QListWidget *>("lbAddress");
        QCOMPARE(list->count(), 2);
        QVERIFY(!Trigger(dialog, "btnOK"));
        list->setCurrentRow(1);
        Trigger(dialog, "btnOK");
    });
}

int Count(CaseBooks &desk, const char *table) { return desk.clinic.Value(QString("SELECT COUNT(*) FROM ") + table).toInt(); }
}

class TestCertificates : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVSickListData>(); }

    void theDocumentKeepsEveryLetterAndItsMessageOnlyWhatHolds()
    {
        Certificate written{.diagnosis = "Öm axel <vä> & ā\r\nrad två", .workStatus = wsUnemployed, .workTasks = "skrivs inte", .prognosis = 2};
        written.measures[0] = {true, "vila"};
        written.measures[2] = {false, "lyft"};
        written.periods[1] = {"2007-01-01", "20070110"};        // as a computer with another short date once stored it
        written.periods[2] = {"2007-02-01", {}};
        const QString stored = BuildCertificateXML(written);
        QVERIFY(stored.contains(u"\u00C3\u2013m axel"));
        Certificate read;
        ReadCertificateXML(stored, read);
        QCOMPARE(read.diagnosis, written.diagnosis);
        QCOMPARE(read.measures[2].text, "lyft");
        QVERIFY(read.workTasks.isEmpty() && read.periods[2].from.isEmpty());

        const auto estimation = GetZRKMessage(LoadXMLText(CertificateMessage(read, 7, 2))).Body().ZRKSickLeaveSv().MedicalEstimation();
        QVERIFY(!estimation.HasChild("Rehabilitation") && !estimation.HasChild("Anamnesis"));
        QCOMPARE(estimation.Child("Regulation").Child("Prescription").Child("Description").NodeText(), "vila");
        QVERIFY(!estimation.Child("Regulation").Child("AvoidWeight").HasChild("Description"));
        QCOMPARE(estimation.Prognosis(), "Partially");
        QVERIFY(estimation.EstimatedWorkReduction().Unemployed());
        const auto capacity = estimation.EstimatedWorkReduction().WorkCapacity();
        QVERIFY(!capacity.HasChild("Percent25") && !capacity.HasChild("Percent75") && !capacity.HasChild("Percent100"));
        QCOMPARE(capacity.Percent50().DateTo(), "2007-01-10");
    }

    void aNewOneIsCheckedAndThenListed()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const list = desk.Open<TfrmSickListOverView>("miSickList;mcOverView;-1:");
        Editor &editor = *Open(desk);
        Answers answers;
        QVERIFY(Comment(editor, "Ring i morgon") && Trigger(editor, "btnSave"));
        const QStringList lines = answers.texts.takeLast().split('\n', Qt::SkipEmptyParts);
        QCOMPARE(lines.size(), 2 + 14);
        QCOMPARE(lines[2], "2.  Diagnos/-er eller symptom.");
        QCOMPARE(editor.focusWidget()->objectName(), "memDiagnos");

        auto *const diagnosis = editor.findChild<QPlainTextEdit *>("memDiagnos");
        diagnosis->insertPlainText("a\nb\nc\nd");
        QCOMPARE(answers.texts.takeLast(), "Diagnos kan vara högst 3 rader eller 180 tecken.");
        QCOMPARE(diagnosis->toPlainText(), "a\nb\nc");
        QElapsedTimer clock;
        clock.start();
        QApplication::clipboard()->setText(QString("ord ").repeated(5000));         // the whole casebook by mistake
        diagnosis->moveCursor(QTextCursor::Start);
        diagnosis->paste();
        QVERIFY2(clock.elapsed() < 3000, qPrintable(QString::number(clock.elapsed())));
        QCOMPARE(answers.texts.takeLast(), "Diagnos kan innehålla högst 180 tecken.");
        QCOMPARE(Shown(editor).diagnosis.size(), 180);
        diagnosis->undo();
        QCOMPARE(diagnosis->toPlainText(), "a\nb\nc");
        diagnosis->clear();

        QVERIFY(Trigger(editor, "chkSmL"));
        QVERIFY(Trigger(editor, "chkForeskrift3"));
        QCOMPARE(editor.focusWidget()->objectName(), "edForeskrift3");          // what he types now says which
        QTest::keyClicks(editor.focusWidget(), QString(49, 'x'));
        QVERIFY(Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts.takeLast(), "Undvika viss belastning (ange vilken) kan innehålla högst 48 tecken.");
        QVERIFY(Trigger(editor, "chkForeskrift3"));
        editor.findChild<QWidget *>("chkForeskrift7")->setFocus();
        QTest::keyClick(editor.focusWidget(), Qt::Key_Tab);
        QCOMPARE(editor.focusWidget()->objectName(), "rbtnRehabDummy");
        QVERIFY(Trigger(editor, "rbtnMedbedWorking"));
        editor.findChild<QWidget *>("rbtnMedbedWorking")->setFocus();
        QTest::keyClick(editor.focusWidget(), 'S');
        QTest::keyClicks(editor.focusWidget(), "vetsare");
        QCOMPARE(Shown(editor).workTasks, "Svetsare");
        for (const char *const choice : {"rbtnMedbedNowork", "chkMedBed100", "rbtnPrognosYes", "rbtnTravelNo", "rbtnContactFKNo"})
            QVERIFY(Trigger(editor, choice));
        QVERIFY(Type(editor, "ddCalFrom100", "2024-06-10") && Type(editor, "memWorkCapacity", "-") && Type(editor, "memOtherInfo", "-"));
        auto &pages = *editor.findChild<QTabWidget *>("PageControl1");          // Tab would lead to the third now, but he clicks the first
        QTest::mouseClick(pages.tabBar(), Qt::LeftButton, {}, pages.tabBar()->tabRect(0).center());
        QVERIFY(pages.currentIndex() == 0 && pages.widget(0)->isVisible() && !pages.widget(2)->isVisible());
        QVERIFY(Trigger(editor, "btnSave"));
        QVERIFY(answers.texts.takeLast().startsWith("Oavsett obligatoriska"));
        QCOMPARE(Count(desk, "SickList"), 3);
        QVERIFY(Type(editor, "ddCalTom100", "2024-06-15") && Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QTRY_COMPARE(list->TreeList->GetRow(1)->GetText(2), "Avstängning enligt SmL på grund av smitta (fortsätt till punkt 8)");
        QCOMPARE(list->TreeList->GetRow(2)->GetText(1), "100%");
        SetNow(Now().AddDays(1));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        list->Refresh();
        QCOMPARE(list->TreeList->GetRow(1)->GetText(0), "Tidigare");

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("100% 2007-05-02 - 2007-05-13") && !printer.words.contains("25%"), qPrintable(printer.words));
    }

    void periodsDoNotOverlap()
    {
        CaseBooks desk;
        desk.Show(515);
        Editor &editor = *Open(desk);
        Turn(editor, 1);
        for (const char *const level : {"chkMedBed25", "chkMedBed50", "chkMedBed75"})
            QVERIFY(Trigger(editor, level));
        const QString overlap = "Felaktigt datum. Perioder överlappar varandra.";
        const std::tuple<const char *, QString, QString> steps[] = {
            {"ddCalFrom25", "2007-01-01", {}}, {"ddCalTom25", "2006-12-31", "T.o.m-datum måste vara större än Fr.o.m-datum"},
            {"ddCalTom25", "2007-01-10", {}}, {"ddCalFrom50", "2007-01-10", overlap}, {"ddCalFrom50", "2007-01-21", {}},
            {"ddCalTom50", "2007-01-31", {}}, {"ddCalFrom75", "2007-01-12", {}}, {"ddCalTom75", "2007-02-28", overlap}};
        for (const auto &[field, day, refusal] : steps) {
            Answers answers;
            QVERIFY(Type(editor, field, day));
            QCOMPARE(answers.texts.join('|'), refusal);
            QCOMPARE(editor.findChild<QLineEdit *>(field)->text(), refusal.isEmpty() ? day : QString());
        }
        // A level that is unticked keeps its days for the case of a slip. They are in nobody's way until it is ticked again.
        QVERIFY(Trigger(editor, "chkMedBed25"));
        Answers answers;
        QVERIFY(Trigger(editor, "chkMedBed25"));
        QCOMPARE(editor.findChild<QLineEdit *>("ddCalTom25")->text(), "2007-01-10");
        QVERIFY(Trigger(editor, "chkMedBed25") && Type(editor, "ddCalFrom75", "2007-01-05") && Type(editor, "ddCalTom75", "2007-01-06"));
        QVERIFY(answers.texts.isEmpty() && Trigger(editor, "chkMedBed25"));
        QCOMPARE(answers.texts, QStringList{overlap});
    }

    void aDayThatIsStillBeingTypedMeetsTheRulesToo()
    {
        CaseBooks desk;
        desk.Show(514);
        Editor &editor = *Open(desk, 1801);
        Turn(editor, 1);
        auto *const last = editor.findChild<QLineEdit *>("ddCalTom25");
        const Answers later;            // where the day stands first it is another one, and nobody would answer the question
        for (const auto &[typed, refusal] : {std::pair("+5", "Felaktigt datum"), {"070201", "T.o.m-datum"}}) {
            Answers answers;
            last->setText(typed);
            QVERIFY(!editor.Save());
            QVERIFY2(answers.texts.size() == 1 && answers.texts.first().startsWith(refusal), qPrintable(answers.texts.join('|')));
        }
        last->setText("070314");
        QVERIFY(editor.Save());
        QCOMPARE(desk.clinic.Load(rcSickList, DataRowID(1801)).Date("EndDate25").ToQDate(), QDate(2007, 3, 14));

        // The paper of the former version says that it is one.
        struct Former : TfrmSickListView { using TfrmSickListView::ShowVersion; };
        auto *const view = desk.Open<TfrmSickListView>("miSickList;mcView;vsView:1801:");
        QVERIFY(!view->PrintedHtml().contains("Version 2 of"));
        (view->*&Former::ShowVersion)(1);
        QVERIFY(view->PrintedHtml().contains("Version 1 of 2"));
        struct FormerForm : Editor { using Editor::LoadRecord; };
        Editor &again = *Open(desk, 1801);
        (again.*&FormerForm::LoadRecord)(1);
        TestPrinter printer;
        TestPrinter::Confirm();
        again.Print();
        QVERIFY2(printer.words.contains("Version 1 of 2"), qPrintable(printer.words));
    }

    // "Samtal" takes notes, contacts and diagnoses only.
    void noExtensionIsBegunWhereTheCasebookTakesNone()
    {
        CaseBooks desk;
        for (const int casebook : {7, 10}) {
            desk.Show(514, casebook);
            QCOMPARE(desk.Open<TfrmSickListView>("miSickList;mcView;vsView:1801:")->findChild<QAction *>("btnExtend")->isEnabled(), casebook == 7);
        }
    }

    void paperSaysWhatAColleagueHasDoneMeanwhile()
    {
        CaseBooks desk;
        desk.Show(514);
        TestPrinter printer;
        Editor &editor = *Open(desk, 1801);
        const auto *const view = desk.Open<TfrmSickListView>("miSickList;mcView;vsView:1801:");
        const auto correct = [] {
            Recordset certificate = Ask(&ISickList::GetSickList, DataRowID(1801));
            certificate.Set("Comment", "Ny");
            certificate.Post();
            Ask(&ISickList::SaveSickList, certificate);
        };
        const auto remove = [&] { desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1801"); };
        for (const auto &[act, words] : {std::pair<std::function<void()>, const char *>{correct, "Version 1 of 2"}, {remove, "Deleted"}}) {
            act();
            QVERIFY2(view->PrintedHtml().contains(words), words);
            TestPrinter::Confirm();
            editor.Print();
            QVERIFY2(printer.words.contains(words), qPrintable(printer.words));
        }
    }

    void aCertificateCountsOnceHoweverManyOfItsLinesAreTicked()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const list = desk.Open<TfrmSickListOverView>("miSickList;mcOverView;-1:");
        for (const int row : {2, 3, 4})
            list->TreeList->GetRow(row)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList{"Do you want to delete 1 registrations?"});
        QVERIFY(answers.texts[0].endsWith("\r\n\r\n2007-03-01, M54.5, Ländryggssmärta, AB\r\n"
                                          "25%, 2007-03-01 - 2007-03-15\r\n50%, 2007-03-16 - 2007-03-31"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE RecordClass = 140 AND Deleted = 1").toInt(), 1);
    }

    void theLongestTextsComeWholeOntoThePaper()
    {
        CaseBooks desk;
        desk.Show(514);
        Editor &editor = *Open(desk, 1801);
        const auto text = [](int size) { return QString("MÖDOSAMT WWW ").repeated(60).left(size - 1) + '.'; };
        Certificate full = Shown(editor);
        full.diagnosis = text(180), full.anamnesis = text(235), full.status = text(290), full.limitation = full.workCapacity = text(668);
        full.diagnosisCode = "M54.5WWWWW", full.workTasks = text(93), full.other = text(230);
        full.measures.fill({true, text(45)});
        full.sources.fill("2007-03-01");
        editor.findChild<CertificateForm *>()->Show(full, {});
        TestPrinter printer;
        TestPrinter::Confirm();
        editor.Print();
        QVERIFY2(printer.words.contains(full.diagnosisCode) && printer.words.contains(full.other.simplified()), qPrintable(printer.words));
        QCOMPARE(printer.words.count("19800214-T044"), printer.pages);
        QVERIFY2(printer.words.endsWith("Anna Berg, Läkare, Norra enheten, 2007-03-01 Norra enheten, Norra vägen 3, 111 11 Norrstad, 08-465 004 03"), qPrintable(printer.words));
    }

    void theSenderIsTheUnitThatIssuedIt()
    {
        CaseBooks desk;
        desk.Show(514);
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = 1801");
        TestPrinter printer;
        TestPrinter::Confirm();
        Open(desk, 1801)->Print();
        QVERIFY2(printer.words.contains("Södra torget 4") && !printer.words.contains("Norra vägen 3"), qPrintable(printer.words));
        QVERIFY(desk.Open<TfrmSickListView>("miSickList;mcView;vsView:1801:")->PrintedHtml().contains("Läkare, Södra enheten, Södra torget 4, 222 22 Söderby"));
    }

    void anExtensionGoesOnWithTheLastLevelAndIsANewRecord()
    {
        CaseBooks desk;
        desk.Show(514);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        QVERIFY(!Open(desk, 1801, "Extend"));
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>()->item(12)->setCheckState(Qt::Unchecked);
            Trigger(dialog, "btnOK");
        });
        Editor &editor = *Open(desk, 1801, "Extend");
        const Certificate shown = Shown(editor);
        QCOMPARE(shown.diagnosis, "Ländryggssmärta");
        QCOMPARE(QStringList({shown.other, shown.periods[0].from, shown.periods[1].from, shown.periods[1].to}), QStringList({"", "", "2007-04-01", ""}));

        Turn(editor, 1);
        QVERIFY(Type(editor, "ddCalTom50", "2007-04-15") && Type(editor, "memOtherInfo", "Bättre"));
        TestPrinter printer;
        TestPrinter::Confirm();
        editor.Print();
        QVERIFY2(printer.words.contains("nedsatt med hälften fr.o.m. 2007-04-01 längst t.o.m. 2007-04-15"), qPrintable(printer.words));
        QVERIFY(Trigger(editor, "btnSave"));
        const int id = desk.clinic.Value("SELECT DataRowID FROM SickList WHERE Type = 'F'").toInt();
        QVERIFY(id > 1803);
        Editor &again = *Open(desk, id);
        QVERIFY(Comment(again, "x") && Trigger(again, "btnSave"));
        QCOMPARE(desk.clinic.Load(rcSickList, DataRowID(id)).Text("Type"), "F");
    }

    void sendingAndSendingAgain()
    {
        CaseBooks desk;
        desk.Show(514);
        const int before = Count(desk, "MessageOut");
        {
            Answers answers;
            Editor &twoPeriods = *Open(desk, 1801);
            QVERIFY(Comment(twoPeriods, "x") && Trigger(twoPeriods, "cbSend") && Trigger(twoPeriods, "btnSave"));
            QVERIFY(answers.texts.first().contains("Endast ett datumintervall"));
        }
        desk.Show(515);
        const auto save = [&](bool send, std::initializer_list<TModalResult> replies = {}) {
            Answers answers(replies);
            Editor &editor = *Open(desk, 1803);
            if (editor.findChild<QCheckBox *>("cbSend")->isChecked() != send)
                Trigger(editor, "cbSend");
            Comment(editor, QUuid::createUuid().toString());
            Trigger(editor, "btnSave");
            return answers.texts;
        };
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        QCOMPARE(save(true), QStringList{"Address not selected. Unable to send."});
        ChooseOffice();
        QCOMPARE(save(true), QStringList());
        QCOMPARE(desk.clinic.Value("SELECT ToAddressID FROM MessageOut WHERE MsgType = 'ZRKSickLeaveSv' AND PatientID = 515").toInt(), 11);
        QCOMPARE(save(true, {mrOk, mrNo}), QStringList({"The message waits in the outbox.", "Would you like to send modified sickleave?",
                                                        "This version has not been sent.\r\nWhat is still to be sent waits on the \"To send\" list of Anna Berg."}));
        QCOMPARE(save(false), QStringList{"Nothing of this is sent: what still waited is called back."});
        QCOMPARE(desk.clinic.Load(rcSickList, DataRowID(1803)).Int("Version"), 5);
        QCOMPARE(Count(desk, "MessageOut"), before + 1);

        // What is chosen for a new certificate holds for the next one, whatever was corrected in between.
        const auto begin = [&] { return desk.Open<Editor>("miSickList;mcNew;vsNew:-1:"); };
        Editor *editor = begin();
        QVERIFY(!editor->findChild<QCheckBox *>("cbSend")->isChecked() && Trigger(*editor, "cbSend") && Trigger(*editor, "btnAvbryt"));
        QCOMPARE(save(false, {mrOk}), QStringList());
        QVERIFY(begin()->findChild<QCheckBox *>("cbSend")->isChecked());
        begin()->CloseFrame();
        desk.clinic.Run("DELETE FROM AddressMessageType WHERE MsgType = 'ZRKSickLeaveSv'");
        QVERIFY(!begin()->findChild<QCheckBox *>("cbSend")->isChecked());       // nobody takes it
    }

    void aCertificateThatCouldNotLeaveIsSentByTheNextSave()
    {
        CaseBooks desk;
        desk.Show(515);
        const int sent = Count(desk, "MessageOut");
        Editor &editor = *Open(desk, 1803);
        QVERIFY(Trigger(editor, "cbSend") && Comment(editor, "x"));
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON MessageOut BEGIN SELECT RAISE(ABORT, 'full'); END");
        ChooseOffice();
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        ChooseOffice();
        QVERIFY(editor.HasUnsavedChanges() && Trigger(editor, "btnSave"));
        QCOMPARE(Count(desk, "MessageOut"), sent + 1);
    }

    // The form has ticked "Send" by itself, and nobody else would notice that the certificate has stayed here.
    void closingAsksAboutANewOneWhoseLineBreaksBehindTheSave()
    {
        for (int call = 3; call <= 5; ++call) {         // the first two store it, later ones send
            CaseBooks desk;
            desk.Show(515);
            const int before = Count(desk, "SickList");
            const Certificate written = Shown(*Open(desk, 1803));
            ModuleSettings(miSickList).WriteBool("SendToOutBox", true);
            const QPointer editor = Open(desk);
            editor->findChild<CertificateForm *>()->Show(written, {});
            editor->DataChanged();
            const Answers answers;
            const BrokenLine line(call);
            guarded(nullptr, [&] { Trigger(*editor, "btnSave"); });
            QVERIFY2(editor && editor->HasUnsavedChanges(), qPrintable(QString::number(call)));
            beforeCall = nullptr;
            QCOMPARE(Count(desk, "SickList"), before + 1);
        }
    }

    void tickingSendAloneSendsWhatIsSigned()
    {
        CaseBooks desk;
        desk.Show(515);
        const int sent = Count(desk, "MessageOut");
        Editor &editor = *Open(desk, 1803);
        QVERIFY(Trigger(editor, "cbSend"));
        ChooseOffice();
        QVERIFY(Trigger(editor, "btnSign"));
        QCOMPARE(Count(desk, "MessageOut"), sent + 1);
        const Recordset isSigned = desk.clinic.Load(rcSickList, DataRowID(1803));
        QVERIFY(isSigned.Int("SignedBy"));

        Answers answers{mrOk, mrYes};
        Editor &again = *Open(desk, 1803);
        QVERIFY(Trigger(again, "cbSend") && Trigger(again, "cbSend"));
        ChooseOffice();
        QVERIFY(Trigger(again, "btnSave"));
        QCOMPARE(Count(desk, "MessageOut"), sent + 2);
        const Recordset stays = desk.clinic.Load(rcSickList, DataRowID(1803));
        QCOMPARE(std::pair(stays.Int("Version"), stays.Int("SignedBy")), std::pair(isSigned.Int("Version"), isSigned.Int("SignedBy")));
    }

    void whatASecretarySendsWaitsForItsOwner()
    {
        CaseBooks desk({}, "siv");
        TZVdaModule &module = *desk.Show(515).FindModule(miSickList);
        const int waiting = Count(desk, "ToSend");
        ChooseOffice();
        QVERIFY(module.ProcessDataRow(DataRowID(1803)));
        QCOMPARE(Count(desk, "ToSend"), waiting + 1);
        desk.session.ticket = desk.clinic.Open();
        ChooseOffice();
        QVERIFY(module.ProcessDataRow(DataRowID(1803)));
        QCOMPARE(Count(desk, "ToSend"), waiting);
    }

    void theOlderFormIsReadAndADamagedOneCannotBeSavedOver()
    {
        CaseBooks desk;
        TZVCustomSettings(desk.session.settings.get(), ModuleSettingsPath(miSickList)).WriteString("Mandatory", "1111111110111");
        desk.Show(514);
        Editor &older = *Open(desk, 1802);
        QCOMPARE(Shown(older).workTasks, "Förskollärare");
        QVERIFY(Comment(older, "x") && Trigger(older, "btnSave"));
        QCOMPARE(desk.clinic.Load(rcSickList, DataRowID(1802)).Text("CertificateVersion"), "2007_1");

        desk.clinic.Run("UPDATE SickList SET XMLData = REPLACE(XMLData, '<prognos>1</prognos>', '<prognos/>') WHERE DataRowID = 1801");
        Answers answers;
        Editor &damaged = *Open(desk, 1801);
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(Shown(damaged).diagnosisCode, "M54.5");
        QVERIFY(!Comment(damaged, "x") && !Trigger(damaged, "btnSign") && !damaged.Save());
    }

    void aHostileTextIsAnErrorAndNoMore()
    {
        const QString head = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>", root = "<sicklist_2007><xslversion>ZRKSickListXSL2007_1</xslversion>";
        for (const QString &text : {head + root + "<sml>",
                                    head + root + QString("<a>").repeated(100'000) + QString("</a>").repeated(100'000) + "</sicklist_2007>",
                                    head + "<!DOCTYPE a [<!ENTITY x SYSTEM \"/etc/passwd\">]>" + root + "<anamnes>&x;</anamnes></sicklist_2007>"}) {
            SickList stored;
            stored.xmlData = text;
            QVERIFY_THROWS_EXCEPTION(Error, CertificateHtml(stored, false));
        }
    }

    void resultsStandBelowTheirDay()
    {
        SickList stored;
        stored.comment = "\t11/12\t12/12\r\nErytrocytvolymfraktion\t<0,41\t0,39\r\nHb\t\t128";
        stored.xmlData = BuildCertificateXML({.anamnesis = stored.comment});
        const QString html = CertificateHtml(stored, false);
        QList<QStringList> widths;
        for (const QString &line : html.split('\n').filter("inline-block")) {
            widths.emplaceBack();
            static const QRegularExpression width("width: (\\d+)px\">[^<]*</span>");
            for (auto cell = width.globalMatch(line); cell.hasNext();)
                widths.last() << cell.next().captured(1);
        }
        QCOMPARE(widths.size(), 6);
        for (const QStringList &row : std::as_const(widths))
            QVERIFY(row.size() == 2 && row == widths[0]);
        QVERIFY(html.contains(">&lt;0,41</span>0,39"));
    }

    void theViewShowsWhatWasTyped()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE SickList SET Comment = '</textarea><b>x' WHERE DataRowID = 1802");
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1802");
        desk.Show(514);
        auto *const view = desk.Open<TfrmSickListView>("miSickList;mcView;vsView:1802:");
        const QString all = view->WebBrowser1->GetText();
        for (const QString text : {"</textarea><b>x", "Deleted", "☒ helt nedsatt: 2006-11-06 - 2006-11-19", "☐ nedsatt med 1/4", "på höger sida"})
            QVERIFY2(all.contains(text), qPrintable(text + all));
        QVERIFY(Trigger(*view, "btnToggleView"));
        const QString filled = view->WebBrowser1->GetText();
        QVERIFY2(filled.contains("Lunginflammation") && !filled.contains("☐") && !filled.contains("9. Jag"), qPrintable(filled));
        const QString printed = QTextDocumentFragment::fromHtml(view->PrintedHtml()).toPlainText().trimmed();
        QVERIFY(!printed.contains("Kommentar"));
        QVERIFY2(printed.startsWith("Patient:") && printed.contains("Utfärdat: 2006-11-06, Anna Berg, Läkare"), qPrintable(printed));
    }
};

TEST_CLASS(TestCertificates)
#include "certificates.moc"
