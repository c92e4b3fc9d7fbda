#include "controls/fields/monthcalendar.h"
#include "controls/lists/minigrids.h"
#include "controls/slidepanel.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "framework/miniframe.h"
#include "modules/communication/messages/communication_settings.h"
#include "tests/support/messagedesk.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"

namespace {
QString MiniHead(MessageDesk &desk, const QString &page)
{
    const std::unique_ptr<QWidget> mini(desk.active->FindModule(miCommunication)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miCommunication;mcMini;" + page)));
    mini->resize(330, 100);
    static_cast<TZVMiniFrame *>(mini.get())->LoadData();
    auto *const grid = mini->findChild<TZVMiniStringGrid *>("grdData");
    return grid->GetText(0, 0) + '|' + grid->GetText(1, 0);
}

ListFrame &WithPanel(ListFrame &list)
{
    list.ZVSlidePanel->SetPanelState(spFixed);
    return list;
}

void SendLetter(MessageDesk &desk)
{
    SendAlone(desk.clinic, FrameData()->ticket, {NewZRKMessage().Body().ZRKDocument(), UnitID(3), AddressID(12), UserID(12), PatientID(515)});
}
}

class TestMessageLists : public QObject {
    Q_OBJECT

private slots:
    void theInboxFiltersAndRejects()
    {
        MessageDesk desk;
        QCOMPARE(MiniHead(desk, "Inbox"), "Unprocessed: 5 (Today: 1)|Oldest: " + DateToDisplayString(false, Today().AddDays(-1)));
        ListFrame &inbox = WithPanel(desk.List("Inbox"));
        const auto senders = [&] { return Texts(inbox.TreeList, 3); };
        QCOMPARE(senders().first(), DateToDisplayString(false, Today()) + "  " + QLocale().dayName(6) + " - Today");
        QCOMPARE(senders().mid(3), QStringList({"City Clinic", "Fjällmottagningen", "City Clinic", "North Lab"}));
        QVERIFY(Trigger(inbox, "rdoGrTimeAscending") && Trigger(inbox, "btnUpdate"));
        QCOMPARE(senders().mid(3), QStringList({"North Lab", "City Clinic", "Fjällmottagningen", "City Clinic"}));

        const Answers answers;
        QString told;
        AnswerDialog([&](QWidget &dialog) {
            for (const QLabel *const label : dialog.findChildren<QLabel *>())
                told += label->text();
            Type(dialog, "memComments", "Fel enhet"), Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(inbox, "btnReject"));
        QCOMPARE(told, "Patient: 19510630T055 Persson, Karl\nFrom: West Lab");
        QVERIFY(!senders().contains("West Lab"));
        QVERIFY(Trigger(inbox, "chkShowRejected") && Trigger(inbox, "btnUpdate"));
        TZVTreeListRow &rejected = *inbox.TreeList->GetRow(1);
        QVERIFY(rejected.GetText(5) == "Fel enhet" && rejected.GetFont().strikeOut);
        QVERIFY(Type(inbox, "cmbFromAdress", "City Clinic") && Type(inbox, "cmbMessageType", "Document") && Trigger(inbox, "btnUpdate"));
        QCOMPARE(senders().mid(1), QStringList("City Clinic"));
    }

    // It may be a result that somebody waits for.
    void whatCannotBeReadWaitsUntilSomebodyHasLookedAtIt_data()
    {
        QTest::addColumn<QString>("button");
        QTest::newRow("viewed") << "btnView";
        QTest::newRow("rejected") << "btnReject";
    }
    void whatCannotBeReadWaitsUntilSomebodyHasLookedAtIt()
    {
        QFETCH(QString, button);
        MessageDesk desk;
        const QString id = desk.Receive("<");
        desk.clinic.Run("UPDATE MessageIn SET Created = ? WHERE MsgInID = ?", {Today().AddDays(-20), id.toInt()});
        const QString day = DateToDisplayString(false, Today().AddDays(-20));
        QCOMPARE(MiniHead(desk, "Inbox"), "Unprocessed: 6 (Today: 1)|Oldest: " + day);
        ListFrame &inbox = desk.List("Inbox");
        QCOMPARE(Texts(inbox.TreeList, 2).last(), "Unreadable");
        inbox.TreeList->SetSelectedRow(inbox.TreeList->GetRowCount() - 1);
        inbox.TogglePreView();
        QTRY_VERIFY(inbox.findChild<TfrmPreViewRich *>()->RichView1->toPlainText().contains("XML Error:"));
        QVERIFY(!Trigger(inbox, "btnEdit"));
        for (const bool on : {true, false}) {           // others can be imported while this one is selected
            inbox.TreeList->GetRow(1)->SetChecked(on);
            emit inbox.TreeList->SubTreeList->RowCheck(inbox.TreeList->GetRow(1));
            QCOMPARE(inbox.findChild<QAction *>("btnEdit")->isEnabled(), on);
        }
        Answers answers;
        QVERIFY(Trigger(inbox, qPrintable(button)));
        QTRY_COMPARE(answers.texts.size(), 1);
        QVERIFY2(answers.texts[0].contains("Error in XML") && answers.texts[0].contains("The sender is not told."), qPrintable(answers.texts[0]));
        QCOMPARE(desk.active->GetActiveFrame()->findChild<QPlainTextEdit *>("XMLView")->toPlainText().trimmed(), "<");
        QVERIFY(MiniHead(desk, "Inbox").startsWith("Unprocessed: 5 "));
    }

    void aListLeftOpenShowsTheNewDay()
    {
        MessageDesk desk;
        ListFrame &inbox = WithPanel(desk.List("Inbox"));
        auto *const to = inbox.findChild<TZVDropDownMonthCalendar *>("drDateTo");
        DateTime yesterday;
        const auto sleep = [&] {
            yesterday = Today();
            SetNow(Now().AddDays(1));
            desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        };
        sleep();
        desk.network.Deliver(MessageFolders::Message("ZRKDocument", {}));
        QVERIFY(Trigger(inbox, "btnUpdate"));
        QVERIFY(Texts(inbox.TreeList, 3).contains("Sjöstaden"));
        QCOMPARE(to->GetDate(), Today());

        // The field still shows yesterday, and that is what he means.
        const auto pick = [to] {
            to->DropDown();
            emit to->GetCalendar()->clicked({});
        };
        for (const std::function<void()> &choose : {std::function([&] { Type(inbox, "drDateTo", yesterday.ToQDate().toString(Qt::ISODate)); }),
                                                    {[&] { Type(inbox, "drDateTo", "+0"); }}, {pick}}) {
            sleep();
            choose();
            QVERIFY(Trigger(inbox, "btnUpdate") && Trigger(inbox, "btnUpdate"));
            QCOMPARE(to->GetDate(), yesterday);
            QVERIFY(inbox.findChild<QLabel *>("lblSelection")->text().endsWith("To: " + DateToDisplayString(false, yesterday)));
            to->SetDate(Today());
            QVERIFY(Trigger(inbox, "btnUpdate"));
        }
    }

    void whoOpensTheInboxAgainSeesWhatHasCome()
    {
        MessageDesk desk;
        ListFrame &inbox = desk.List("Inbox");
        desk.network.Deliver(MessageFolders::Message("ZRKDocument", {}));
        QCOMPARE(&desk.List("Inbox"), &inbox);
        QTRY_VERIFY(Texts(inbox.TreeList, 3).contains("Sjöstaden"));
    }

    void whatStillWaitsIsListedHoweverOldItIs()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE MessageIn SET Created = ? WHERE MsgInID = 1402", {Today().AddDays(-20)});
        desk.clinic.Run("UPDATE MessageIn SET Created = ?, Status = 'U' WHERE MsgInID = 1406", {Today().AddDays(-40)});       // a receipt
        desk.clinic.Run("UPDATE MessageOut SET Created = ?, AckRecv = NULL WHERE MsgOutID = 1402", {Today().AddDays(-30)});
        ListFrame &inbox = desk.List("Inbox"), &outbox = desk.List("Outbox");
        QVERIFY(Texts(inbox.TreeList, 3).contains("North Lab"));
        QVERIFY(Texts(outbox.TreeList, 3).contains("City Clinic"));
    }

    void whatWaitsAgainIsListedInTheOpenInbox()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE MessageIn SET Created = ?, Status = 'P' WHERE MsgInID = 1402", {Today().AddDays(-20)});
        ListFrame &inbox = desk.List("Inbox");
        desk.clinic.Run("UPDATE MessageIn SET Status = 'U' WHERE MsgInID = 1402");     // its result stood at the wrong patient, and was deleted
        QCOMPARE(&desk.List("Inbox"), &inbox);
        QTRY_VERIFY(Texts(inbox.TreeList, 3).contains("North Lab"));
    }

    void whatIsRejectedIsFoundAgainHoweverOldItIs()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE MessageIn SET Created = ? WHERE MsgInID = 1402", {Today().AddDays(-20)});
        desk.clinic.Run("UPDATE MessageIn SET Created = ?, Status = 'R' WHERE MsgInID = 1404", {Today().AddDays(-20)});       // on that day
        CoCommunication::CreateRemote("localhost")->SetInMessageStatus(desk.clinic.Open(14), 1402, "R");
        ListFrame &inbox = WithPanel(desk.List("Inbox"));
        QVERIFY(!Texts(inbox.TreeList, 3).contains("North Lab"));
        inbox.findChild<QCheckBox *>("chkShowRejected")->setChecked(true);
        QVERIFY(Trigger(inbox, "btnUpdate"));
        QVERIFY(Texts(inbox.TreeList, 3).contains("North Lab") && !Texts(inbox.TreeList, 3).contains("Fjällmottagningen"));
    }

    void manyMessagesAreAskedAbout()
    {
        MessageDesk desk;
        for (int i = 0; i < 30; ++i)
            desk.network.Deliver(MessageFolders::Message("ZRKDocument", {}));
        ListFrame &inbox = desk.List("Inbox");
        for (int row = 1; row <= 31; ++row)
            inbox.TreeList->GetRow(row)->SetChecked(true);
        Answers answers;
        QVERIFY(Trigger(inbox, "btnEdit"));
        QVERIFY(answers.texts.value(0).startsWith("You have selected 31 messages,") && desk.active->GetActiveFrame() == &inbox);
        inbox.TreeList->GetRow(31)->SetChecked(false);
        {
            const BrokenLine line(1);
            QVERIFY(Trigger(inbox, "btnEdit") && line.HasBroken());
            QCOMPARE(inbox.TreeList->GetCheckedCount(), 30);
        }
        QVERIFY(Trigger(inbox, "btnEdit"));
        QCOMPARE(answers.texts.size(), 1);
        QTRY_VERIFY(desk.active->GetActiveFrame() != &inbox);
        QCOMPARE(desk.active->GetActiveFrame()->findChild<QListWidget *>("chkListInput")->count(), 30);
    }

    void theOutboxFollowsTheMessage()
    {
        MessageDesk desk;
        SendLetter(desk);
        ListFrame &outbox = WithPanel(desk.List("Outbox"));
        const auto list = [&] { return Texts(outbox.TreeList, 3).join('|'); };
        QCOMPARE(list(), "Not sent|Smyth|Waiting for receipt|West Lab|Sent|City Clinic");
        Answers answers{mrYes, mrYes, mrYes};
        QVERIFY(!Trigger(outbox, "ToolButtonRestore") && Trigger(outbox, "ToolButtonCancel"));
        QVERIFY2(answers.texts.first().contains("T066 Nilsson, Maria") && answers.texts.first().endsWith("Smyth"), qPrintable(answers.texts.first()));
        QCOMPARE(list(), "Waiting for receipt|West Lab|Sent|City Clinic|Canceled|Smyth");
        QCOMPARE(outbox.TreeList->GetSelectedRow(), 5);         // the next command must not meet another message
        QVERIFY(Trigger(outbox, "ToolButtonRestore"));
        QVERIFY(!desk.network.Fetch().isEmpty());
        QVERIFY(Trigger(outbox, "ToolButtonCancel"));
        QCOMPARE(answers.texts.last(), "The message had already been sent and is not canceled.");
        QCOMPARE(list(), "Waiting for receipt|West Lab|Sent|Smyth|City Clinic");
        outbox.TreeList->SetSelectedRow(3);
        QVERIFY(!Trigger(outbox, "ToolButtonCancel") && !Trigger(outbox, "ToolButtonRestore"));

        SendLetter(desk);
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = NULL WHERE MsgOutID = 1402");
        QCOMPARE(MiniHead(desk, "Outbox"), "Not sent 2 (Mine 2)|Oldest: " + DateToDisplayString(false, Today().AddDays(-1)));
    }

    void theOutboxTellsWhichOfTwoReceiversOfOneName()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE Address SET Name = 'Smyth', NameFold = 'smyth' WHERE AddressID = 1");
        SendLetter(desk);
        QCOMPARE(Texts(desk.List("Outbox").TreeList, 3).value(1), "Smyth, Bergsgatan 14, Norrstad");
    }

    void onlyAnAnsweredMessageHasAReceipt()
    {
        MessageDesk desk;
        const auto tabs = [&](int id) { return desk.Open<TZVFrame>(QString("miCommunication;mcView;vsView:%1:").arg(id))->findChild<QTabWidget *>(); };
        QCOMPARE(tabs(1401)->count(), 4);
        QTabWidget *const document = tabs(1402);
        document->setCurrentIndex(4);
        QVERIFY(document->findChild<QPlainTextEdit *>("ReceiptXMLView")->toPlainText().contains("<ZRKReceipt>"));
    }

    void theSettingsProposeHeaderAndCaseBook()
    {
        MessageDesk desk;
        const std::unique_ptr<QWidget> made(desk.active->FindModule(miCommunication)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miCommunication, mcSettings)));
        auto &page = *qobject_cast<TZVCommunicationSettingsFrame *>(made.get());
        page.show();
        page.LoadSettings();
        page.findChild<QComboBox *>("cmbHeading")->setCurrentIndex(1);
        QVERIFY(Type(page, "cmbZRKCaseBook", "Akut") && !Type(page, "cmbZRKCaseBook", "Arkiv"));
        page.SaveSettings();
        QCOMPARE(TZVCommunicationSettings::Load().defaRadResHeader, TermID(-1));
        TfrmCommunicationEdit &frame = *desk.Process("1404");
        QCOMPARE(frame.findChild<QComboBox *>("cmbHeading")->currentIndex(), 1);
        QVERIFY(Type(frame, "cmbUsers", "Karin Ek"));
        QCOMPARE(frame.findChild<QComboBox *>("cmbCaseBooks")->currentText(), "Akut");
        QCOMPARE(frame.findChild<QLabel *>("lblStatus")->text(), "Needs processing");       // nobody has the number
    }
};

TEST_CLASS(TestMessageLists)
#include "messagelists.moc"
