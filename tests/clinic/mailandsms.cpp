#include "controls/addresscards.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/modulebar.h"
#include "core/facade/editpatient.h"
#include "frames/addresses/addressformlist.h"
#include "frames/attatchments.h"
#include "frames/patientcards.h"
#include "framework/modulesettings.h"
#include "modules/communication/mail/mail_edit.h"
#include "modules/communication/mail/mail_overview.h"
#include "modules/communication/mail/mail_settings.h"
#include "modules/communication/sms/sms_edit.h"
#include "modules/communication/sms/sms_overview.h"
#include "modules/lab/lab_data.h"
#include "modules/worklists/todo/todo_edit.h"
#include "tests/support/copylinks.h"
#include "tests/support/mailing.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/mainwindow.h"
#include "tests/support/run/questions.h"

namespace {
constexpr char mailbox[] = "miMail;mcOverView;-1:", newMail[] = "miMail;mcNew;vsNew:-1:", smsList[] = "miSMS;mcOverView;-1:",
    newSMS[] = "miSMS;mcNew;vsNew:-1:";

template<class Frame> Frame *Front(MainWindow &client)
{
    QApplication::processEvents();
    QApplication::processEvents();
    return qobject_cast<Frame *>(client->GetActiveContainer()->GetActiveFrame());
}

template<class Frame> Frame *Open(MainWindow &client, const QString &command)
{
    client->GetActiveContainer()->ExecuteCommand(command);
    Frame *const frame = Front<Frame>(client);
    if (auto *const list = qobject_cast<ListFrame *>(frame))
        list->ZVSlidePanel->SetPanelState(spFixed);
    return frame;
}

// Each heading with one column of its rows.
QString Listed(const ListFrame &frame, int column)
{
    QString text;
    for (const TZVTreeListRow *row = frame.TreeList->GetRow(0); row; row = row->GetNext())
        text += row->GetRowKind() == rkGroup ? '[' + row->GetText(0) + ']' : row->GetText(column) + ';';
    return text;
}

QString TextOf(const QWidget &frame, const char *name) { return ui::FieldText(frame.findChild<QWidget *>(name)).remove('\r'); }
bool IsChecked(const QWidget &frame, const char *name) { return frame.findChild<QAbstractButton *>(name)->isChecked(); }

QStringList Receivers(const QWidget &editor)
{
    QStringList names;
    for (const QListWidgetItem *item : editor.findChild<QListWidget *>("lbTo")->findItems({}, Qt::MatchContains))
        names << item->text();
    return names;
}

bool Address(QWidget &editor, const QString &name)
{
    AnswerDialog([name](QWidget &dialog) {
        auto *const users = dialog.findChild<QListWidget *>("lbUsers");
        users->setCurrentItem(users->findItems(name, Qt::MatchStartsWith).value(0));
        Trigger(dialog, "btnSelect");
        Trigger(dialog, "btnOK");
    });
    return Trigger(editor, "btnReceiver");
}

void SendTo(MainWindow &client, const char *action)
{
    client->GetActiveContainer()->findChild<QAction *>(action)->trigger();
}
}

class TestMailAndSMS : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVLabData>();
        RegisterModuleDataClass<TZVMailData>();
        RegisterModuleDataClass<TZVSMSData>();
        RegisterModuleDataClass<TZVToDoData>();
    }

    void newMailIsAnnouncedByItsImportanceAndReadInThePreview()
    {
        MainWindow client("bo");
        QVERIFY(QTest::qWaitForWindowActive(&client.window));
        const Ticket anna = client.clinic.Login("anna");
        const auto hasUnread = [&] { return client->findChild<TZVImageViewList *>()->GetButtonVisible(miMail); };
        SendMailAs(anna, {13}, {{"Subject", "Vanligt"}, {"ReturnReceipt", true}});
        QVERIFY(!hasUnread());
        client->GetMyWorkContainer()->TimerTick();      // a window would wait for ever
        QVERIFY(hasUnread());

        SendMailAs(anna, {13}, {{"Subject", "Viktigt"}, {"Importance", "H"}});
        for (int minute = 1; minute < 7; ++minute)
            client->GetMyWorkContainer()->TimerTick();
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOpen"); });
        client->GetMyWorkContainer()->TimerTick();
        QTRY_VERIFY(Front<TfrmMailOverView>(client));
        auto *const list = Front<TfrmMailOverView>(client);
        QCOMPARE(Listed(*list, 5), "[Inbox]Viktigt;Vanligt;[Draft]");

        list->ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        QVERIFY(list->TreeList->GetRow(2)->GetFont().color.isValid());
        list->TreeList->SetSelectedRow(2);
        QTRY_VERIFY(!list->TreeList->GetRow(2)->GetFont().color.isValid());
        QVERIFY(!hasUnread());
        QCOMPARE(client.clinic.Value("SELECT Subject FROM Mail WHERE Owner = 12 AND ReadDate IS NULL"), "Receipt:Vanligt");

        QString notice;
        FrameData()->onNotification = [&](const QString &text, const QString &) { notice = text; };
        SendMailAs(anna, {13}, {{"Importance", "H"}});
        client->showMinimized();
        client->GetMyWorkContainer()->TimerTick();
        QCOMPARE(notice, "You have new message!");

        const std::unique_ptr<QWidget> mini(list->GetDataModule()->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miMail, mcMini)));
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QCOMPARE(mini->findChild<QLabel *>("lblAntMsg")->text(), "Unread messages:1");
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetCell(3, 0)->GetText(), "Provsvar");
    }

    // The server tells of a message once, and "My work" has asked.
    void aCaseBookHearsOfMailAboutItsPatient()
    {
        MainWindow client("bo");
        client.Open("Journal:7:516#");
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        const auto hasUnread = [&] { return client->findChildren<TZVImageViewList *>().last()->GetButtonVisible(miMail); };
        SendMailAs(client.clinic.Login("anna"), {13}, {{"PatientID", 516}});
        QVERIFY(!hasUnread());
        client->GetMyWorkContainer()->TimerTick();
        QTRY_VERIFY(hasUnread());
        QTRY_COMPARE(Listed(*list, 5), "[Inbox]Provsvar;[Draft]");
    }

    void theFirstMessageOfAnEmptyBoxWaitsToBeChosen()
    {
        MainWindow client("karin");
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        list->ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        SendMailAs(client.clinic.Login("anna"), {14});
        client->GetMyWorkContainer()->TimerTick();
        QTRY_COMPARE(Listed(*list, 5), "[Inbox]Provsvar;[Draft]");
        const auto isUnread = [&] { return client.clinic.Value("SELECT ReadDate FROM Mail WHERE Owner = 14").toString().isEmpty(); };
        QTest::qWait(500);              // the preview follows the selection a little later
        QVERIFY(isUnread());
        list->TreeList->SetSelectedRow(1);
        QTRY_VERIFY(!isUnread());
    }

    void whoOpensTheMailboxAgainSeesWhatHasCome()
    {
        MainWindow client("bo");
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        SendMailAs(client.clinic.Login("anna"), {13}, {{"Subject", "Nytt"}, {"Importance", "H"}});
        QCOMPARE(Open<TfrmMailOverView>(client, mailbox), list);        // and no window tells him of it
        QTRY_COMPARE(Listed(*list, 5), "[Inbox]Nytt;[Draft]");
    }

    void whoIsWritingWhenMailComesLosesNoWord()
    {
        MainWindow client;
        QVERIFY(QTest::qWaitForWindowActive(&client.window));
        auto *const task = Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:");
        task->findChild<QWidget *>("memDescription")->setFocus();
        SendMailAs(client.clinic.Login("bo"), {12}, {{"Importance", "H"}});
        bool stays = false;
        AnswerDialog([&](QWidget &dialog) {
            QTest::keyClicks(&dialog, "Tar inte penicillin");
            QTest::keyClick(&dialog, Qt::Key_Return);
            stays = dialog.isVisible();
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        client->GetMyWorkContainer()->TimerTick();
        QTRY_VERIFY(stays);
        QCOMPARE(TextOf(*task, "memDescription"), "Tar inte penicillin\n");

        QDialog form;
        auto *const reason = new QLineEdit(&form);
        auto *const ok = new QPushButton("OK", &form);
        ok->setDefault(true);
        on(ok, &QPushButton::clicked, &form, [&] { form.accept(); });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        reason->setFocus();
        SendMailAs(client.clinic.Login("bo"), {12}, {{"Importance", "H"}});
        bool isAnswered = true;
        AnswerDialog([&](QWidget &dialog) {
            QTest::keyClicks(&dialog, "Fel");
            QTest::keyClick(&dialog, Qt::Key_Return);
            isAnswered = !form.isVisible();
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        for (int minute = 0; minute < 10; ++minute)
            client->GetMyWorkContainer()->TimerTick();
        QTRY_VERIFY(!isAnswered);
        QCOMPARE(reason->text(), "Fel");
    }

    void whoIsWritingInAListWhenMailComesFinishesHisCell()
    {
        QDialog form;
        auto *const list = new TZVTreeList;
        list->AddColumn("Comment", 200).SetInput(CellInput::OfLength(50));
        list->AddRow(0, false, "");
        form.setLayout(ui::column(list));
        form.show();
        form.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        QVERIFY(list->EditCell(list->GetRow(0), 0));
        QTest::keyClicks(QApplication::focusWidget(), "Tar inte ");
        bool isAnnounced = false;
        AnswerDialog([&](QWidget &dialog) {
            isAnnounced = true;
            QTest::keyClicks(&dialog, "Bo");
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        InPauseOfWriting(&form, [] { TfrmNotifyPopUp(nullptr, false).ShowModal(); });
        QTest::qWait(1500);
        QVERIFY(!isAnnounced);
        QTest::keyClicks(QApplication::focusWidget(), "penicillin");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QTRY_VERIFY(isAnnounced);
        QCOMPARE(list->GetRow(0)->GetText(0), "Tar inte penicillin");
    }

    void aRefusedSendLeavesADraft()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        auto *editor = Open<TfrmMailEdit>(client, newMail);
        QVERIFY(Type(*editor, "memText", "Ring Karl") && !Trigger(*editor, "btnSend"));
        const Answers answers{mrOk, mrYes};
        QVERIFY(Address(*editor, "Bo Strand") && Trigger(*editor, "btnSend"));
        QCOMPARE(answers.texts, QStringList{"Subject missing"});
        QVERIFY(Type(*editor, "edtSubject", "Karl") && !client->GetActiveContainer()->AskSaveEditingFrames());
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        QCOMPARE(Listed(*list, 5), "[Inbox]Frågar om provsvaret;[Draft]Karl;");

        list->TreeList->SetSelectedRow(3);
        QVERIFY(Trigger(*list, "btnEdit"));
        editor = Front<TfrmMailEdit>(client);
        QVERIFY(Type(*editor, "memText", "Ring Karl i dag") && Trigger(*editor, "btnSend"));
        QTRY_COMPARE(Listed(*list, 5), "[Inbox]Frågar om provsvaret;[Draft]");
        const auto [mail, links, receivers] = CoMail::CreateRemote("localhost")->GetMail(
            client.clinic.Login("bo"), client.clinic.Value("SELECT MailID FROM Mail WHERE Owner = 13 AND Location = 'I'").toInt());
        QCOMPARE(mail.Text("Body") + mail.Text("PatientID") + ' ' + links.Text("JournalTypeID"), "Ring Karl i dag516 7");
    }

    void aDraftThatWasSentElsewhereIsNotSentAgainButKept()
    {
        MainWindow client;
        const Ticket other = client.clinic.Login("anna");
        const auto mail = CoMail::CreateRemote("localhost");
        const auto written = WrittenMail(other, {13});
        mail->SaveDraft(other, written[0], written[1], written[2]);
        const int id = client.clinic.Value("SELECT MailID FROM Mail WHERE Location = 'D'").toInt();
        auto *const editor = Open<TfrmMailEdit>(client, QString("miMail;mcEdit;vsEdit:%1:").arg(id));
        const auto draft = mail->GetMail(other, id);
        mail->SendMail(other, draft[0], draft[1], written[2]);

        const Answers answers{mrOk, mrOk};
        QVERIFY(Type(*editor, "memText", "Nytt") && Trigger(*editor, "btnSend") && Front<TfrmMailEdit>(client) == editor);
        QVERIFY(Trigger(*editor, "btnSave") && Front<TfrmMailEdit>(client) != editor);
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(client.clinic.Value("SELECT Body FROM Mail WHERE Location = 'D'"), "Nytt");
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Mail WHERE Owner = 13 AND Location = 'I'").toInt(), 1);
    }

    void anAnswerLeavesTheAnsweredMessageAlone()
    {
        MainWindow client("bo");
        SendMailAs(client.clinic.Login("anna"), {13, 14}, {{"PatientID", 516}}, 1005);
        const int id = client.clinic.Value("SELECT MailID FROM Mail WHERE Owner = 13 AND Location = 'I'").toInt();
        const auto answer = [&](const char *button) {
            Trigger(*Open<TfrmMailEdit>(client, QString("miMail;mcView;vsView:%1:").arg(id)), button);
            return Front<TfrmMailEdit>(client);
        };
        QCOMPARE(Receivers(*answer("btnReplySender")), QStringList{"Anna Berg"});
        QCOMPARE(Receivers(*answer("btnForward")), QStringList());
        auto *const editor = answer("btnReplyAll");
        QCOMPARE(Receivers(*editor), (QStringList{"Karin Ek", "Anna Berg"}));
        QCOMPARE(editor->focusWidget()->objectName(), "memText");
        const QString quoted = TextOf(*editor, "memText");
        QVERIFY(quoted.startsWith("\n\n\n" + QString(27, '-') + "\nSubject:Provsvar\nPatient:Persson, Karl\nSender:Anna Berg\n"));
        QVERIFY(quoted.endsWith("Receiver:Bo Strand,Karin Ek,\nSe svaret"));
        QVERIFY(Type(*editor, "memText", "Tack" + quoted) && Trigger(*editor, "btnSend"));

        const auto [mail, links, receivers] = CoMail::CreateRemote("localhost")->GetMail(FrameData()->ticket, id);
        QCOMPARE(mail.Text("Body") + links.Text("DataRowID") + receivers.Text("Receiver"), "Se svaret100513");
        QCOMPARE(client.clinic.Value("SELECT ReceiverAsText FROM Mail WHERE Owner = 12 AND ReadDate IS NULL"), "Karin Ek...");
    }

    void foldersHoldMessagesAndAllIsPrinted()
    {
        MainWindow client;
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        const std::unique_ptr<QWidget> page(list->GetDataModule()->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miMail, mcSettings)));
        auto &settings = static_cast<TZVSettingsFrame &>(*page);
        settings.LoadSettings();
        settings.show();
        AnswerDialog([](QWidget &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue("Inbox");
            static_cast<QDialog &>(dialog).accept();
        });
        QVERIFY(Trigger(settings, "btnNew"));
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>("lstSound")->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(settings, "btnSelectSound") && Trigger(settings, "chLow"));
        settings.SaveSettings();
        const auto chosen = ModuleSettings(miMail).Read<TZVMailSettings>();
        QCOMPARE(chosen.soundAlias + chosen.GetImportanceFilter(), "ChimeHL");

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY(printer.words.contains("Personalmöte på torsdag") && printer.words.contains("19510630-T055"));
        for (const int row : {1, 2})
            list->TreeList->GetRow(row)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QCOMPARE(printer.jobs, 3);
        QVERIFY(printer.words.contains("Hinner du ta punkten"));

        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnCopyToFolder"));
        QCOMPARE(Listed(*list, 0), "[Inbox][Draft][Inbox ]Bo Strand;Bo Strand;");
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
        for (const int row : {3, 4})
            list->TreeList->GetRow(row)->SetChecked(true);
        const Answers answers{mrOk, mrOk};
        settings.findChild<QListWidget *>("lbFolderNames")->setCurrentRow(0);
        QVERIFY(Trigger(settings, "btnDelete") && Trigger(*list, "btnDelete") && Trigger(settings, "btnDelete"));
        QCOMPARE(Questions(answers), (QStringList{"Can´t delete the folder. Check if it contains item.", "Do you want to delete 2 registrations?"}));
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM MailFolder").toInt(), 0);
    }

    void aCaseBookPrintsNobodyElsesMail()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        TestPrinter printer;
        TestPrinter::Confirm();
        Open<TfrmMailOverView>(client, mailbox)->Print();
        QVERIFY(printer.words.contains("Frågar om provsvaret") && !printer.words.contains("Personalmöte"));
    }

    void aMailBecomesATaskOrAnSMSAboutItsPatient()
    {
        MainWindow client;
        SendMailAs(client.clinic.Login("bo"), {12}, {{"PatientID", 516}}, 1005);
        Open<TfrmMailOverView>(client, mailbox);
        SendTo(client, "act4CSendTo_ToDo");
        auto *const task = Front<TfrmToDoEdit>(client);
        QCOMPARE(TextOf(*task, "edtSubject"), "Provsvar");
        QVERIFY(TextOf(*task, "memDescription").startsWith("Messages from:Bo Strand - "));
        QVERIFY(Trigger(*task, "btnSave"));
        QCOMPARE(client.clinic.Value("SELECT PatientID FROM ToDo WHERE Owner = 12 AND Subject = 'Provsvar'").toInt(), 516);

        Open<TfrmMailOverView>(client, mailbox);
        SendTo(client, "act4CSendToSMS");
        QCOMPARE(TextOf(*Front<TfrmSMSEdit>(client), "EditPhoneNumber"), "070-174 06 43");

        CopyLinks({{.caseBookID = myWork, .patientID = PatientID(516)}}, "Provsvar");
        client.Open("Journal:7:515#");
        auto *const other = Open<TfrmMailEdit>(client, QString(newMail) + "PasteLink");
        QCOMPARE(TextOf(*other, "edtSubject") + TextOf(*other, "memText"), "");
        QCOMPARE(other->findChild<TfrmAttatchments *>()->Tree->GetNodeCount(), 1);
    }

    void whatIsCopiedOfTwinsIsAboutNeither()
    {
        MainWindow client;
        CopyLinks({{.caseBookID = myWork, .patientID = PatientID(516)}, {.caseBookID = myWork, .patientID = PatientID(515)}}, "2 Patients");
        for (const char *const editor : {newMail, newSMS, "miToDo;mcEdit;vsNew:-1:", "miCase;mcEdit;vsNew:-1:", "miPlanner;mcNew;vsNew:-1:EditType|ePlannerItem:",
                                         "miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem:"}) {
            const PaintedTexts shown(*Open<TZVFrame>(client, QString(editor) + "PasteLink"));
            QVERIFY2(shown.texts.size() > 9 && shown.texts.filter(QRegularExpression("Persson|Nilsson")).isEmpty(), editor);
        }
        client.Open("Journal:7:515#");          // here it is about her
        QCOMPARE(TextOf(*Open<TfrmMailEdit>(client, QString(newMail) + "PasteLink"), "edtSubject"), "2 Patients");
    }

    // What is written before a patient is chosen may be about anybody.
    void aCopiedRecordBeginsAMessageOfItsOwn()
    {
        MainWindow client;
        SendMailAs(client.clinic.Login("bo"), {12});
        auto *const begun = Open<TfrmMailEdit>(client, newMail);
        QVERIFY(Type(*begun, "memText", "Ring Per"));
        CopyLinks({{CaseBookID(7), DataRowID(8), PatientID(516), miWarning}});
        Open<TfrmMailOverView>(client, mailbox)->ClipboardPaste();
        QApplication::processEvents();
        QVERIFY(Front<TfrmMailEdit>(client) != begun && !begun->findChild<TfrmAttatchments *>()->patientID);
        QCOMPARE(Front<TfrmMailEdit>(client)->findChild<TfrmAttatchments *>()->patientID, PatientID(516));
        QCOMPARE(Front<TfrmMailEdit>(client)->commandText, newMail);            // what macros keep

        // What is sent without a patient is neither about him, nor does it get into what is written about him.
        auto *const his = Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:PasteLink");
        QCOMPARE(his->findChild<TfrmAttatchments *>()->patientID, PatientID(516));
        Open<TfrmMailOverView>(client, mailbox);
        SendTo(client, "act4CSendTo_ToDo");
        auto *const task = Front<TfrmToDoEdit>(client);
        QCOMPARE(TextOf(*his, "edtSubject") + TextOf(*task, "edtSubject"), "Provsvar");
        QVERIFY(task != his && !task->findChild<TfrmAttatchments *>()->patientID);

        // "Paste" gives what was copied last, whatever was sent since.
        SendMailAs(client.clinic.Login("bo"), {12}, {{"PatientID", 515}, {"Subject", "Om Ture"}});
        auto *const list = Open<TfrmMailOverView>(client, mailbox);
        list->Refresh();
        QTRY_VERIFY(Pick(list->TreeList, "Om Ture"));
        const auto pasted = [&] {
            Open<TfrmMailOverView>(client, mailbox)->ClipboardPaste();
            return Front<TfrmMailEdit>(client)->findChild<TfrmAttatchments *>()->patientID;
        };
        SendTo(client, "act4CSendTo_ToDo");
        QCOMPARE(Front<TfrmToDoEdit>(client)->findChild<TfrmAttatchments *>()->patientID, PatientID(515));
        QCOMPARE(pasted(), PatientID(516));
        Open<TfrmMailOverView>(client, mailbox);
        QVERIFY(Trigger(client.window, "act03CopyLink"));
        QCOMPARE(pasted(), PatientID(515));
    }

    void theTextOfAnSMSIsCountedAndItsPatientLineGuarded()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        auto *const editor = Open<TfrmSMSEdit>(client, newSMS);
        auto *const memo = editor->findChild<QPlainTextEdit *>("MemoMessage");
        for (const auto &[length, parts] : {std::pair{70, "1"}, {0, "0"}, {71, "2"}, {140, "2"}, {210, "3"}}) {
            memo->setPlainText(QString(length, 'a'));
            QCOMPARE(editor->findChild<QLabel *>("LabelNoOfSMS")->text(), parts);
        }
        const Answers answers;
        QTest::keyClicks(memo, "b");
        QCOMPARE(memo->toPlainText(), QString(210, 'a'));

        memo->setPlainText(QString(180, 'a'));
        QVERIFY(Trigger(*editor, "CheckBoxInclude") && !IsChecked(*editor, "CheckBoxInclude"));
        QCOMPARE(answers.texts, QStringList({"The text has room for 210 characters. The end of what was just written is left out.",
                                             "There is not enough space to include patient info. You need to delete 6 characters."}));
        const QString line = "Regarding: 20130512-T011 Holm, Per. ";
        memo->setPlainText(QString(174, 'a'));
        QVERIFY(Trigger(*editor, "CheckBoxInclude"));
        QCOMPARE(memo->toPlainText(), line + QString(174, 'a'));
        for (int i = 0; i < 180; ++i)
            QTest::keyClick(memo, Qt::Key_Backspace);
        QTest::keyClick(memo, Qt::Key_Home);
        QTest::keyClicks(memo, "Hej");
        QCOMPARE(memo->toPlainText(), line + "Hej");
        QVERIFY(Trigger(*editor, "CheckBoxInclude"));
        QCOMPARE(memo->toPlainText(), "Hej");

        QVERIFY(Trigger(*editor, "CheckBoxInclude"));
        memo->selectAll();
        QTest::keyClicks(memo, "En helt annan text");
        QVERIFY(Trigger(*editor, "CheckBoxInclude"));
        QCOMPARE(memo->toPlainText(), "En helt annan text");
    }

    void anotherPatientGetsNothingOfTheFormer()
    {
        MainWindow client;
        auto *const editor = Open<TfrmSMSEdit>(client, newSMS);
        const auto choose = [&](int patient) {
            SetChoosePatients([patient] { return QList{PatientID(patient)}; });
            return Trigger(*editor, "BtnSearch");
        };
        QVERIFY(IsChecked(*editor, "RdoOther") && Type(*editor, "MemoMessage", "Hej") && Trigger(*editor, "CheckBoxPatient"));
        QVERIFY(Type(*editor, "EditPhoneNumber", "070-1") && choose(516));       // a colleague's, about the patient
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "070-1");
        QVERIFY(choose(4711) && IsChecked(*editor, "RdoOther"));
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "");                        // it may have been typed for the former patient
        QVERIFY(Trigger(*editor, "CheckBoxInclude") && Trigger(*editor, "RdoRelative") && choose(516));
        QCOMPARE(TextOf(*editor, "MemoMessage"), "Regarding: 19510630-T055 Persson, Karl. Hej");
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "070-174 06 43");

        const Answers answers;
        editor->findChild<QPlainTextEdit *>("MemoMessage")->insertPlainText(QString(200, 'a'));
        QVERIFY(choose(512) && Trigger(*editor, "RdoRelative"));           // who is meant, mother or father, must be chosen
        QCOMPARE(TextOf(*editor, "EditPhoneNumber") + TextOf(*editor, "ComboBoxNumber"), "");
        QVERIFY(Type(*editor, "ComboBoxNumber", "Far, Ek, Johan : 070-174 06 52"));
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "070-174 06 52");
        QVERIFY(choose(515) && !IsChecked(*editor, "CheckBoxInclude") && TextOf(*editor, "MemoMessage").startsWith("Hej"));
        QVERIFY(Trigger(*editor, "BtnRemove") && IsChecked(*editor, "RdoOther"));
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "");

        client.clinic.Run("UPDATE AddressPerson SET MobilePhone = '070-1;070-2' WHERE PersonID = 1");
        AnswerDialog([](QWidget &dialog) {
            static_cast<TZVAddressFormList &>(dialog).ChosenPersonID = 1;
            static_cast<QDialog &>(dialog).done(mrOk);
        });
        QVERIFY(Trigger(*editor, "RdoAdress") && Trigger(*editor, "CheckBoxPatient") && Trigger(*editor, "DraftButton"));
        QCOMPARE(client.clinic.Value("SELECT Description FROM SMS WHERE PhoneNumber = '070-1' AND ReceiverType = 2 AND PatientID IS NULL"), "Jane Smyth");
    }

    void aTextWithoutANumberIsNeitherSentNorDropped()
    {
        MainWindow client;
        auto *const editor = Open<TfrmSMSEdit>(client, newSMS);
        Answers answers{mrNo};
        QVERIFY(Type(*editor, "MemoMessage", "Hej") && !Trigger(*editor, "btnSave") && !Trigger(*editor, "DraftButton") && Trigger(*editor, "btnAvbryt"));
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(Front<TfrmSMSEdit>(client), editor);
        QVERIFY(Type(*editor, "EditPhoneNumber", "070-1") && Trigger(*editor, "DraftButton"));
        QCOMPARE(client.clinic.Value("SELECT SMS FROM SMS WHERE PhoneNumber = '070-1'"), "Hej");
    }

    void anSMSWaitsForItsServiceAndKeepsItsReceiver()
    {
        MainWindow client;
        client.clinic.Run("UPDATE Patient SET MobilePhone = '' WHERE PatientID = 4711");
        client.Open("Journal:7:4711#");
        Answers answers;
        auto *editor = Open<TfrmSMSEdit>(client, newSMS);
        QCOMPARE(std::exchange(answers.texts, {}), QStringList{"There is no cellphone number registered for this patient."});
        QVERIFY(IsChecked(*editor, "RdoOther") && Trigger(*editor, "btnAvbryt"));
        client.clinic.Run("UPDATE Patient SET MobilePhone = '070-1740605;070-1740606' WHERE PatientID = 4711");
        editor = Open<TfrmSMSEdit>(client, newSMS);
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "070-1740605");
        QVERIFY(Type(*editor, "ComboBoxNumber", "Patient : 070-1740606"));
        QCOMPARE(TextOf(*editor, "EditPhoneNumber"), "070-1740606");
        QVERIFY(Trigger(*editor, "RdoRelative") && Type(*editor, "MemoMessage", "Hej") && Trigger(*editor, "CheckBoxInclude"));
        const QString relative = TextOf(*editor, "EditPhoneNumber");
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Address for SMS-service not found"});
        auto *const list = Open<TfrmSMSOverView>(client, smsList);
        QCOMPARE(Listed(*list, 2), "[Not sent]" + relative + ";[Sent]");
        const auto toldByPanel = [&] {
            const std::unique_ptr<QWidget> mini(list->GetDataModule()->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miSMS;mcMini;")));
            static_cast<TZVMiniFrame *>(mini.get())->LoadData();
            return mini->findChild<TZVMiniStringGrid *>()->GetText(2, 0);
        };
        QVERIFY2(toldByPanel().startsWith("not sent to Mor"), qPrintable(toldByPanel()));

        client.clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType) VALUES (1301, 'ZRKSMS')");
        list->TreeList->FullExpand();
        list->TreeList->SetSelectedRow(1);
        QVERIFY(!Trigger(*list, "btnCopy") && Trigger(*list, "btnEdit"));
        editor = Front<TfrmSMSEdit>(client);
        QVERIFY(IsChecked(*editor, "RdoRelative") && Trigger(*editor, "CheckBoxInclude") && Trigger(*editor, "btnSave"));
        QTRY_COMPARE(Listed(*list, 2), "[Not sent][Sent]" + relative + ';');
        QVERIFY2(toldByPanel().startsWith("to Mor"), qPrintable(toldByPanel()));
        QVERIFY(client.clinic.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKSMS'").toString().contains(">Hej<"));

        client.clinic.Run("UPDATE PatientRelative SET MobilePhone = '070-000' WHERE PatientID = 4711");
        list->TreeList->SetSelectedRow(2);
        QVERIFY(!Trigger(*list, "btnEdit") && Trigger(*list, "btnView"));
        QVERIFY(!Trigger(*Front<TfrmSMSView>(client), "btnEdit") && Trigger(*Front<TfrmSMSView>(client), "btnCopy"));
        editor = Front<TfrmSMSEdit>(client);
        QVERIFY(IsChecked(*editor, "RdoRelative") && Trigger(*editor, "DraftButton"));
        QTRY_COMPARE(Listed(*list, 2), "[Not sent]070-000;[Sent]" + relative + ';');
        client.clinic.Run("UPDATE PatientRelative SET MobilePhone = '070-001' WHERE PatientID = 4711");       // the user has chosen the number of his draft
        list->TreeList->SetSelectedRow(1);
        QVERIFY(Trigger(*list, "btnEdit"));
        editor = Front<TfrmSMSEdit>(client);
        QVERIFY(IsChecked(*editor, "RdoOther") && TextOf(*editor, "EditDescription").startsWith("Relative: "));
    }

    // A stranger may have the former number by now.
    void anSMSGoesToTheNumberThatThePatientHasToday_data()
    {
        QTest::addColumn<QString>("former");
        QTest::addColumn<QString>("now");
        QTest::addColumn<QString>("draft");
        QTest::addColumn<QString>("copy");
        QTest::newRow("a new number") << "070-1740605" << "070-1740607" << "070-1740607" << "070-1740607";
        QTest::newRow("the other one is new") << "070-1740605;070-1740606" << "070-1740605;070-1740607" << "070-174 06 05" << "070-1740605";
        QTest::newRow("none") << "070-1740605" << "" << "" << "";
    }
    void anSMSGoesToTheNumberThatThePatientHasToday()
    {
        QFETCH(QString, former);
        QFETCH(QString, now);
        MainWindow client;
        client.clinic.Run("UPDATE Patient SET MobilePhone = ? WHERE PatientID = 4711", {former});
        const char sms[] = "INSERT INTO SMS (ID, Created, CreatedBy, UnitID, PhoneNumber, SMS, Description, ReceiverType, PatientID, Sent) "
                           "VALUES (?, ?, 100012, 3, '070-174 06 05', 'Hej', 'Patient', 0, 4711, ?)";
        const QString draft = "{00000000-0000-0000-0000-000000000001}", sent = "{00000000-0000-0000-0000-000000000002}";
        client.clinic.Run(sms, {draft, Now(), false});
        client.clinic.Run(sms, {sent, Now(), true});
        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset patient = patients->GetPatient(FrameData()->ticket, PatientID(4711));
        patient.Set("MobilePhone", now);
        patient.Post();
        patients->SavePatient(FrameData()->ticket, patient);
        const auto number = [&](const QString &id) { return client.clinic.Value("SELECT PhoneNumber FROM SMS WHERE ID = ?", {id}).toString(); };
        QTEST(number(draft), "draft");
        QCOMPARE(number(sent), "070-174 06 05");
        const Answers told;
        QTEST(TextOf(*Open<TfrmSMSEdit>(client, smsCopyCommand.Text(miSMS, mcNew, vsNew, sent)), "EditPhoneNumber"), "copy");
    }
};

TEST_CLASS(TestMailAndSMS)
#include "mailandsms.moc"
