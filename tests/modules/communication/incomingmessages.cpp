#include "controls/addresscards.h"
#include "core/base/momenttext.h"
#include "core/facade/document.h"
#include "core/facade/docwatch.h"
#include "core/facade/journalexport.h"
#include "core/facade/lab.h"
#include "formats/xml/radiologyresult.h"
#include "modules/communication/messages/messageframes.h"
#include "modules/lab/lab_data.h"
#include "tests/support/messagedesk.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"
#include <QPrinter>

namespace {
const QString karl = "<Patient><CodeNumber>19510630-T055</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>",
              maria = "<Patient><CodeNumber>19940107T066</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>";

QString Shown(QWidget &frame, const char *name)
{
    QList<QWidget *> fields = frame.findChildren<QWidget *>(name);
    fields.removeIf([](const QWidget *field) { return !field->isVisible(); });      // those of the other messages
    if (fields.isEmpty())
        return "(hidden)";
    const QWidget *const field = fields.first();
    const auto *const choice = qobject_cast<const QComboBox *>(field);
    return choice ? choice->currentText() : field->property("text").toString();
}

template<class Page> Page &GoToTab(QWidget &frame, int tab, const char *name)
{
    frame.findChild<QTabWidget *>("TabControl1")->setCurrentIndex(tab);
    return *static_cast<Page *>(frame.findChild<QWidget *>(name));
}

void Tick(QWidget &frame)
{
    frame.findChild<QListWidget *>("chkListInput")->item(0)->setCheckState(Qt::Checked);
}

QString ToldBy(TfrmCommunicationEdit &frame)            // when it imports
{
    const Answers answers;
    frame.Save();
    return answers.texts.join('|');
}

void ChooseHeader(QWidget &frame)
{
    frame.findChild<QComboBox *>("cmbHeading")->setCurrentIndex(0);
}
}

class TestIncomingMessages : public QObject {
    Q_OBJECT

private slots:
    void aResultFindsItsOrderOnlyInThatCaseBook()
    {
        MessageDesk desk;
        TfrmCommunicationEdit *frame = desk.Process("1401");
        QCOMPARE(frame->findChild<TZVPatientAddressCard *>()->GetPatientID(), PatientID(516));
        QCOMPARE(Shown(*frame, "cmbUsers") + '|' + Shown(*frame, "cmbCaseBooks") + '|' + Shown(*frame, "lblStatus"), "Anna Berg|Allmän|Ready to import");
        QVERIFY(Trigger(*frame, "btnSave") && Trigger(*frame, "btnSave"));
        QCOMPARE(Shown(*frame, "lblStatus"), "Imported");
        const DataRowID first = desk.Filed("1401");
        QCOMPARE(desk.clinic.Load(rcLabResult, first).Int("OrderDataRowID"), 1005);
        QCOMPARE(desk.clinic.Load(rcLabResult, first).Date("DataDate"), Today());       // with a time it would stand above what is written later that day
        QCOMPARE(Texts(&GoToTab<TZVTreeList>(*frame, 2, "MessageLog"), 2),
                 QStringList({"Read ", "Status changed: Old: Unprocessed, New: Processed", "Datarow created: " + QString::number(first.value)}));
        QVERIFY(!Trigger(*frame, "btnReject") && !frame->HasUnsavedChanges());
        frame->CloseFrame();

        Answers answers{mrOk, mrNo, mrYes};
        frame = desk.Process("1401");
        QVERIFY(Type(*frame, "cmbCaseBooks", "Akut"));
        for (const bool again : {false, true}) {
            Tick(*frame);
            QVERIFY(Trigger(*frame, "btnSave"));
            QCOMPARE(desk.Filed("1401") != first, again);
        }
        QVERIFY(answers.texts.last().endsWith("Import anyway ?"));
        const Recordset second = desk.clinic.Load(rcLabResult, desk.Filed("1401"));
        QVERIFY(second.Int("JournalTypeID") == 23 && second.IsNull("OrderDataRowID"));
    }

    // The order would wait for its answer for ever.
    void anAnswerIsNotFiledUnseenInTheUsualCaseBook()
    {
        MessageDesk desk;
        auto settings = TZVCommunicationSettings::Load();
        settings.defaCaseBook = CaseBookID(23);
        settings.Save();
        desk.clinic.Run("UPDATE JournalType SET Active = 0 WHERE JournalTypeID = 7");
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        QCOMPARE(Shown(frame, "lblCaseBook") + '|' + Shown(frame, "cmbCaseBooks") + '|' + Shown(frame, "lblStatus"), "Allmän||Needs processing");
    }

    void theReplyGoesToTheColleagueWhomTheOrderNames()
    {
        MessageDesk desk;
        Answers answers{mrYes, mrYes};
        const auto proposed = [&](int replyTo) {
            desk.clinic.Run("UPDATE LabOrder SET ReplyTo = ? WHERE DataRowID = 1005", {replyTo});
            TfrmCommunicationEdit &frame = *desk.Process("1401");       // its receiver is Anna, who has written the order
            const QString shown = Shown(frame, "cmbUsers") + '|' + Shown(frame, "cmbCaseBooks");
            frame.CloseFrame();
            return shown;
        };
        QCOMPARE(proposed(100101), "Karin Ek|Allmän");
        QCOMPARE(proposed(100018), "Anna Berg|Allmän");                 // Olof works at the other unit
    }

    void aNumberIsNotEnoughForAnotherBirthDateOrOrder()
    {
        MessageDesk desk;
        const Answers answers;
        // 1005 is a lab order for Karl, 705 a note about Per
        for (const auto &[who, born, answered, found] : {std::tuple{karl, "1951-06-30", "", 516}, {karl, "1951-06-03", "", 0}, {karl, "", "1005", 516},
                                                         {maria, "", "1005", 0}, {maria, "", "705", 515}}) {
            const QString header = QString(who).replace("</Patient>", QString("<BirthDate>%1</BirthDate></Patient>").arg(born));
            const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", QString("<YourRef>%1</YourRef><Specimen/>").arg(answered), header));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            QCOMPARE(std::max(0, frame.findChild<TZVPatientAddressCard *>()->GetPatientID().value), found);
            frame.CloseFrame();
        }
    }

    // The number of another, or one that others had earlier, and Karl's order.
    void anOrderDoesNotSpeakAgainstTheNumber()
    {
        MessageDesk desk;
        for (const auto &[number, isAnothers] : {std::pair(QString("19940107-T066"), true), {"20000101-T128", true}, {"R777777", false}, {"", false}}) {
            const Answers answers{mrNo};
            const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", "<YourRef>1005</YourRef><Specimen><SampleTime>2024-05-06T06:00:00</SampleTime>"
                                                                                    "<Result><Analysis>K</Analysis><Value>6.9</Value></Result></Specimen>",
                                                                    "<Patient><CodeNumber>" + number + "</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>"));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            frame.findChild<TZVMessageFrame *>()->SetPatient(PatientID(516), false);
            QVERIFY(Type(frame, "cmbCaseBooks", "Allmän"));
            QCOMPARE(frame.Save(), !isAnothers);
            QVERIFY2(answers.texts.isEmpty() == !isAnothers && answers.texts.value(0).contains(isAnothers ? number : QString()), qPrintable(answers.texts.join('|')));
            QCOMPARE(bool(desk.Filed(id)), !isAnothers);
            frame.CloseFrame();
        }
    }

    void whatCannotBeReadIsAFaultOfTheReport_data()
    {
        QTest::addColumn<QString>("result");
        QTest::addColumn<QString>("fault");
        const char sampled[] = "<SampleTime>2024-05-06T06:00:00</SampleTime>";
        const auto values = [](const char *fields) { return QString("<Result><Analysis>K</Analysis>%1</Result>").arg(fields); };
        QTest::newRow("neither yes nor no") << sampled + values("<Pathological>H</Pathological><Value>6.9</Value>") << "Pathological: \"H\" is neither true nor false";
        QTest::newRow("two values") << sampled + values("<Value>4.1</Value><Value>7.1</Value>") << "\"Value\" stands there more than once";
        QTest::newRow("no date") << "<SampleTime>yesterday</SampleTime>" + values("<Value>6.9</Value>") << "\"yesterday\" is not a date and time.";
    }
    void whatCannotBeReadIsAFaultOfTheReport()
    {
        QFETCH(QString, result);
        QFETCH(QString, fault);
        MessageDesk desk;
        const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", "<Specimen>" + result + "</Specimen>", karl));
        const Answers answers;
        TfrmCommunicationEdit &frame = *desk.Process(id);
        QCOMPARE(Shown(frame, "lbxError") + '|' + Shown(frame, "lblStatus"), fault + "|Rejected");
        for (const QString &told : {QString("Sjöstaden"), QString("19510630-T055"), fault})
            QVERIFY2(answers.texts.value(0).contains(told), qPrintable(answers.texts.join('|')));
        QCOMPARE(desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}).toString(), "R");
    }

    void whatIsNotFiledHoldsBackNoOther()
    {
        MessageDesk desk;
        const auto receive = [&](const QString &name, const char *pathological) {
            return desk.Receive(MessageFolders::Message("ZRKLabResult", QString("<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>K</Analysis>"
                "<Pathological>%1</Pathological><Value>6.9</Value></Result></Specimen>").arg(pathological), QString(karl).replace("</Patient>", "<Name>" + name + "</Name></Patient>")));
        };
        const QString anothers = receive("Nilsson, Maria", "true"), unreadable = receive("Persson, Karl", "H"), good = receive("Persson, Karl", "true");
        Answers answers{mrOk, mrNo};
        TfrmCommunicationEdit &frame = *desk.Process(QStringList{anothers, unreadable, good}.join(';'));
        QVERIFY2(answers.texts.value(0).contains("Persson, Karl") && answers.texts[0].contains("Sjöstaden") && answers.texts[0].contains("\"H\""), qPrintable(answers.texts.join('|')));
        auto &list = *frame.findChild<QListWidget *>("chkListInput");
        for (QComboBox *const caseBooks : frame.findChildren<QComboBox *>("cmbCaseBooks"))
            caseBooks->setCurrentText("Allmän");
        const auto lines = [&] {
            QStringList lines;
            for (int row = 0; row < list.count(); ++row)
                lines << QString(list.item(row)->checkState() == Qt::Checked ? "+" : "-") + list.item(row)->text();
            return lines.join('|').remove(" - ZRKLabResult");
        };
        const auto picture = [&](int row) { return list.item(row)->icon().pixmap(16).toImage(); };
        const QImage ready = picture(2);
        QCOMPARE(lines(), "+Nilsson, Maria|-Persson, Karl|+Persson, Karl");
        QVERIFY(!frame.Save());
        QVERIFY(desk.Filed(good) && !desk.Filed(anothers) && picture(2) != ready);
        QVERIFY2(answers.texts.size() == 3 && answers.texts[2].contains("Nilsson, Maria - ZRKLabResult\r\nThe message was not filed"), qPrintable(answers.texts.join('|')));
        QCOMPARE(lines(), "-Nilsson, Maria|-Persson, Karl|-Persson, Karl");
        frame.Save();                                   // asks for no consent again
        QVERIFY2(answers.texts.size() == 4 && answers.texts[3].startsWith("Nothing was imported"), qPrintable(answers.texts.join('|')));
        for (TZVMessageFrame *const content : frame.findChildren<TZVMessageFrame *>())
            if (!content->GetPatientID())
                content->SetPatient(PatientID(514), false);
        QCOMPARE(lines(), "+Nilsson, Maria|-Persson, Karl|-Persson, Karl");
    }

    void onlyALostConnectionEndsTheRow()
    {
        MessageDesk desk;
        QStringList ids;
        for (int i = 0; i < 2; ++i)
            ids << desk.Receive(MessageFolders::Message("ZRKLabResult", "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>K</Analysis>"
                                                                        "<Value>6.9</Value></Result></Specimen>", karl));
        const Answers answers;
        TfrmCommunicationEdit &frame = *desk.Process(ids.join(';'));
        for (QComboBox *const caseBooks : frame.findChildren<QComboBox *>("cmbCaseBooks"))
            caseBooks->setCurrentText("Allmän");
        const auto &list = *frame.findChild<QListWidget *>("chkListInput");
        const auto state = [&] {
            QString state;
            for (int i = 0; i < 2; ++i)
                state += QString(list.item(i)->checkState() == Qt::Checked ? "+" : "-") + desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {ids[i].toInt()}).toString();
            return state;
        };
        QStringList states{state()};
        for (bool isLost = true; isLost;) {
            const BrokenLine line(3 * int(states.size()));
            try {
                frame.Save();
            } catch (const FacadeError &) {
            }
            isLost = line.HasBroken();
            states << state();
        }
        states.removeDuplicates();
        QCOMPARE(states, QStringList({"+U+U", "-P+U", "-P-P"}));
        QCOMPARE(answers.texts.join('|'), "");
    }

    void analysesKeepOrderAndContent()
    {
        MessageDesk desk;
        const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult",
            "<YourRef>A-17</YourRef><Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Specimen>Blod</Specimen>"
            "<Result><Analysis>Na</Analysis><Value>&lt;1</Value><Unit>µmol/l</Unit><Pathological>false</Pathological></Result>"
            "<Result><Analysis>K</Analysis><Image>AP+BjQ==</Image></Result>"
            "<Result><Analysis>Ca</Analysis><Value>:longer than the 25 characters of its field</Value><Text>\tS\tR\nMeropenem\tX</Text></Result></Specimen>"
            "<CopyTo/><CopyTo><Name>Åsa</Name><Zipcode>1</Zipcode></CopyTo><Medication><Medication>Waran</Medication></Medication>", karl, "FAR-1"));
        TfrmCommunicationEdit &frame = *desk.Process(id);
        QCOMPARE(Shown(frame, "lblStatus"), "Needs processing");
        QVERIFY(Type(frame, "cmbCaseBooks", "Allmän") && Trigger(frame, "btnSave"));
        auto [head, specimens, analyses, address, medications, copyTo] = Ask(&ILab::GetLabResultById, desk.Filed(id));
        QStringList values;
        for (; !analyses.Eof(); analyses.Next())
            values << analyses.Text("Analysis") + analyses.Text("Result") + analyses.Text("Unit") + analyses.Bytes("ResultImage").toHex()
                    + (analyses.IsNull("Pathological") ? "?" : "") + analyses.Text("ResultText");
        QCOMPARE(values, QStringList({"Na<1µmol/l", "K00ff818d?", "Ca:longer than the 25 characters of its field?        S       R\r\nMeropenem       X"}));
        QCOMPARE(address.Text("Name") + copyTo.Text("Name") + copyTo.Text("SortOrder") + medications.Text("Medication"), "SjöstadenÅsa1Waran");
        GoToTab<QWidget>(frame, 0, "TabControl1");
        QTRY_COMPARE(Shown(frame, "lblMsgSentDate"), MomentText(DateTime(QDateTime({2024, 5, 6}, {7, 8, 9}))));
    }

    void whatCannotBeFiledIsRejectedAndStopsNoOther()
    {
        MessageDesk desk;
        const QString junk = desk.Receive("<ZRKMessage><AuthentTicket>secret</AuthentTicket>");
        Answers answers;
        TfrmCommunicationEdit &frame = *desk.Process("1402;" + junk + ";1401");
        QVERIFY2(answers.texts.size() == 2 && answers.texts[0].contains("No specimen in report") && answers.texts[1].contains("Error in XML"),
                 qPrintable(answers.texts.join('|')));
        QCOMPARE(Shown(frame, "lbxError") + '|' + Shown(frame, "lblStatus"), "No specimen in report|Rejected");
        QVERIFY(Texts(&GoToTab<TZVTreeList>(frame, 2, "MessageLog"), 2).contains("Comment: Error in body"));

        // A ready message that is rejected by hand does not go along with the next import.
        frame.findChild<QListWidget *>("chkListInput")->setCurrentRow(1);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(frame, "btnReject") && Trigger(frame, "btnSave"));
        QVERIFY(!desk.Filed("1401"));
        QCOMPARE(desk.Process(junk, vsView)->findChild<QPlainTextEdit *>("XMLView")->toPlainText().trimmed(), "<ZRKMessage><AuthentTicket></AuthentTicket>");
    }

    // Somebody has to call the patient.
    void whatTheLaboratorySaysOfAFaultySampleStaysInTheInbox()
    {
        MessageDesk desk;
        const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", "<YourRef>1005</YourRef><Status>CO</Status><ObserversComment>Tube was empty"
                                                                                "</ObserversComment>", karl));
        TfrmCommunicationEdit &frame = *desk.Process(id);
        QCOMPARE(Shown(frame, "lbxError") + '|' + Shown(frame, "lblStatus"), "No specimen in report\nTube was empty|Needs processing");
        QVERIFY(!frame.HasUnsavedChanges() && !frame.findChild<TZVMessageFrame *>()->IsReady());
        const auto status = [&] { return desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}).toString(); };
        QCOMPARE(status(), "U");
        const Answers answers;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(frame, "btnReject"));
        QCOMPARE(status(), "R");
    }

    // It has values that nobody gets until the laboratory sends the report anew.
    void aFaultyReportWithValuesGoesBackWhateverElseItSays()
    {
        MessageDesk desk;
        const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", "<YourRef>1005</YourRef><Specimen><Specimen>Blod</Specimen>"
            "<Comment>Hemolys</Comment><Result><Analysis>K</Analysis><Value>6.9</Value></Result></Specimen>", karl));
        const Answers answers;
        TfrmCommunicationEdit &frame = *desk.Process(id);
        QCOMPARE(Shown(frame, "lblStatus"), "Rejected");
        QVERIFY(Shown(frame, "lbxError").endsWith("\nHemolys"));
        QCOMPARE(desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}).toString(), "R");
    }

    void whoeverOpensAFaultyMessageIsToldWhoseItIs()
    {
        MessageDesk desk;
        const QString result = "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>K</Analysis><Value>6.9</Value></Result></Specimen>";
        const QString two = result + "</ZRKLabResult><ZRKLabResult>" + result, who = QString(karl).replace("</Patient>", "<Name>Persson, Karl</Name></Patient>");
        for (const bool asksReceipt : {false, true}) {
            const QString id = desk.Receive(MessageFolders::Message("ZRKLabResult", two, who, "ZRK-1", asksReceipt));
            const auto status = [&] { return desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}).toString(); };
            const Answers answers;
            TfrmCommunicationEdit &view = *desk.Process(id, vsView);        // leaves it to whoever processes it
            QCOMPARE(Shown(view, "lblStatus") + status() + answers.texts.join('|'), "Needs processingU");
            view.CloseFrame();
            TfrmCommunicationEdit &frame = *desk.Process(id);
            QCOMPARE(Shown(frame, "lblStatus") + status(), "RejectedR");
            const QString told = answers.texts.value(0);
            for (const char *const part : {"Error in body", "Persson, Karl", "Sjöstaden", "More than one", asksReceipt ? "The sender is told" : "The sender is not told"})
                QVERIFY2(told.contains(part), qPrintable(told));
            frame.CloseFrame();
        }
    }

    void whoeverRejectsIsToldThatHeMustCall_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<bool>("asksReceipt");
        QTest::addColumn<bool>("isTakenBack");
        QTest::addColumn<QString>("told");
        const QString mustCall = "From: Sjöstaden\r\nThe sender is not told. Somebody must call there, and ask for it again if it is needed.", ofKarl = "Patient: 19510630-T055\r\n";
        // The sender:
        QTest::newRow("gets a receipt") << "ZRKLabResult" << true << false << "";
        QTest::newRow("has heard that it was filed") << "ZRKLabResult" << true << true << ofKarl + mustCall;
        QTest::newRow("asks for none") << "ZRKLabResult" << false << false << ofKarl + mustCall;
        QTest::newRow("names nobody") << "ZRKDocument" << false << false << mustCall;
        QTest::newRow("has sent a receipt") << "ZRKReceipt" << false << false << "";
        QTest::newRow("has sent an address list") << "ZRKAddress" << false << false << "";
    }
    void whoeverRejectsIsToldThatHeMustCall()
    {
        QFETCH(QString, type);
        QFETCH(bool, asksReceipt);
        QFETCH(bool, isTakenBack);
        QFETCH(QString, told);
        const QString result = "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>K</Analysis><Value>6.9</Value></Result></Specimen>";
        for (const bool isInList : {true, false}) {
            MessageDesk desk;
            const QString id = desk.Receive(MessageFolders::Message(type, type == "ZRKLabResult" ? result : QString(), type == "ZRKDocument" ? QString() : karl, "ZRK-1", asksReceipt));
            for (const char *const status : {"P", "U"})
                if (isTakenBack)
                    CoCommunication::CreateRemote("localhost")->SetInMessageStatus(desk.clinic.Open(14), id.toInt(), status);
            Answers answers;
            QWidget *const frame = isInList ? static_cast<QWidget *>(&desk.List("Inbox")) : desk.Process(id);
            if (isInList)
                frame->findChild<TZVTreeList *>("TreeList")->SetSelectedRow(1);
            answers.texts.clear();          // "Unprocessable message type"
            AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
            QVERIFY(Trigger(*frame, "btnReject"));
            QCOMPARE(desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}), "R");
            QCOMPARE(answers.texts.join('|'), told.isEmpty() ? told : "The message is rejected.\r\n\r\n" + told);
        }
    }

    void anAddressThatLooksLikeAKnownOneIsNotTakenUnasked()
    {
        MessageDesk desk;
        QString sent;
        for (const auto &[eid, name] : {std::pair("ZRK-1", "City Clinic"), {"NEW", "Nya kliniken"}, {"EVIL", "City Clinic"}, {"ZRK-2", "Other Lab"}})
            sent += QString("<ServiceAddress><Address ID=\"%1\"><Name>%2</Name></Address></ServiceAddress>").arg(eid, name);
        const QString id = desk.Receive(MessageFolders::Message("ZRKAddress", sent));
        const auto *const list = desk.Process(id)->findChild<QListWidget *>("chkAddressList");
        QStringList shown;
        for (int i = 0; i < list->count(); ++i)
            shown << QString(list->item(i)->checkState() == Qt::Checked ? "+" : "-") + list->item(i)->text();
        QCOMPARE(shown, QStringList({"+City Clinic", "+Nya kliniken", "-City Clinic - there is another one of this name", "-Other Lab - is \"North Lab\" here"}));
    }

    void anOpenViewSaysWhatHasBecomeOfTheMessage()
    {
        MessageDesk desk;
        const Answers answers;
        TfrmCommunicationEdit &view = *desk.Process("1401", vsView);
        QCOMPARE(Shown(view, "lblStatus"), "Ready to import");
        for (const auto &[button, status] : {std::pair{"btnReject", "Rejected"}, {"btnSave", "Imported"}}) {
            TfrmCommunicationEdit &page = *desk.Process("1401");
            if (QString(button) == "btnReject")
                AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
            Tick(page);
            QVERIFY(Trigger(page, button));
            page.CloseFrame();
            desk.active->ShowFrame(&view);
            QTRY_COMPARE(Shown(view, "lblStatus"), status);
        }
    }

    void whoeverDeletesAResultIsAskedWhetherItWasAnothers()
    {
        RegisterModuleDataClass<TZVLabData>();
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        QVERIFY(frame.Save());
        const auto status = [&] { return desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = 1401").toString(); };
        TZVFramesetContainer &myWork = *desk.active;
        desk.Show(516);
        auto &results = *desk.Open<ListFrame>("miLab;mcOverView;vsNone:-1:Results|True");
        const int count = results.TreeList->GetRowCount();
        Answers answers{mrOk, mrCancel, mrOk, mrYes};
        results.TreeList->SetSelectedRow(0);
        QVERIFY(Trigger(results, "btnDelete"));
        QVERIFY2(answers.texts.value(1).contains("from West Lab. Did it stand at the wrong patient?"), qPrintable(answers.texts.join('|')));
        QVERIFY(results.TreeList->GetRowCount() == count && status() == "P");
        QVERIFY(Trigger(results, "btnDelete"));
        QVERIFY(results.TreeList->GetRowCount() < count);
        QCOMPARE(status(), "U");

        // The page from which it was imported goes on with the message as it is now.
        desk.GoTo(myWork);
        QTRY_COMPARE(Shown(frame, "lblStatus"), "Ready to import");
        Tick(frame);
        QVERIFY(Trigger(frame, "btnSave"));
        QCOMPARE(status(), "P");
    }

    // Whoever has its page open may have imported it himself, or not yet. Its patient may be the wrong one again.
    void onlyTheUserTicksWhatAColleagueHasTakenBack_data()
    {
        QTest::addColumn<QString>("way");
        for (const char *const way : {"import", "update", "open again", "open anew"})
            QTest::newRow(way) << way;
    }
    void onlyTheUserTicksWhatAColleagueHasTakenBack()
    {
        QFETCH(QString, way);
        MessageDesk desk;
        Answers answers{mrOk, mrOk};
        TfrmCommunicationEdit *frame = desk.Process("1401");
        QVERIFY(Trigger(*frame, "btnSave"));
        CoCommunication::CreateRemote("localhost")->SetInMessageStatus(desk.clinic.Open(14), 1401, "U");
        if (way == "import") {
            QVERIFY(Trigger(*frame, "btnSave"));
            const QString told = answers.texts.value(0);
            QVERIFY2(told.contains("\nPersson, Karl 19510630-T055 ZRKLabResult ") && told.endsWith(" 08:05:00"), qPrintable(told));
        } else if (way == "update") {
            desk.clinic.Run("UPDATE Patient SET MasterPatientID = 519 WHERE PatientID = 516");
            frame->PrivateUpdate(0);
            QVERIFY2(answers.texts.isEmpty(), qPrintable(answers.texts.join('|')));         // whoever comes back to the page has asked for nothing
            QCOMPARE(Shown(*frame, "lblDoubleReg"), "Double registered!");
        } else {
            if (way == "open anew")
                frame->CloseFrame();
            frame = desk.Process("1401");
        }
        const DataRowID first = desk.Filed("1401");
        QTRY_COMPARE(Shown(*frame, "lblStatus"), "Ready to import");
        QVERIFY(!frame->HasUnsavedChanges());
        QVERIFY(Type(*frame, "cmbUsers", "Karin Ek") && Type(*frame, "cmbCaseBooks", "Allmän"));
        QVERIFY(Trigger(*frame, "btnSave"));
        QVERIFY2(answers.texts.last().startsWith("Nothing was imported."), qPrintable(answers.texts.join('|')));
        QCOMPARE(desk.Filed("1401"), first);
        Tick(*frame);
        QVERIFY(Type(*frame, "cmbUsers", "Anna Berg"));
        QVERIFY(Trigger(*frame, "btnSave"));
        QVERIFY(desk.Filed("1401") != first && !frame->HasUnsavedChanges());
    }

    void whatIsTakenBackDuringAQuestionIsNotFiled()
    {
        MessageDesk desk;
        const QString second = desk.Receive(MessageFolders::Message("ZRKLabResult", "<YourRef>1005</YourRef><Specimen><SampleTime>2024-05-06T06:00:00</SampleTime>"
                                                                                    "<Result><Analysis>K</Analysis><Value>6.9</Value></Result></Specimen>", karl));
        TfrmCommunicationEdit &frame = *desk.Process("1401;" + second);
        const auto messages = CoCommunication::CreateRemote("localhost");
        const Ticket colleague = desk.clinic.Open(14);
        messages->SetInMessageStatus(colleague, 1401, "P");
        const Answerer before = SetAnswerer([&](const Question &) {         // "Import anyway ?"
            for (const char *const status : {"P", "U"})
                messages->SetInMessageStatus(colleague, second.toInt(), status);
            return mrNo;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QVERIFY(!frame.Save());
        QVERIFY(!desk.Filed(second));
    }

    void theOtherMessagesOfThePageStayAsTheyAre()
    {
        MessageDesk desk;
        const auto result = [&] {
            return desk.Receive(MessageFolders::Message("ZRKLabResult", "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>K</Analysis>"
                                                                        "<Value>6.9</Value></Result></Specimen>", maria));
        };
        const QString second = result(), waiting = result();
        Answers answers{mrYes, mrOk};
        TfrmCommunicationEdit &frame = *desk.Process("1401;" + second + ';' + waiting);
        const auto &pages = *static_cast<QStackedWidget *>(frame.findChild<TfrmCommunication_ActionBase *>()->parent());
        TZVMessageFrame &chosen = *pages.widget(0)->findChild<TZVMessageFrame *>();
        chosen.SetPatient(PatientID(515), false);       // by hand, and the wrong one
        QVERIFY(Type(*pages.widget(1), "cmbCaseBooks", "Allmän"));
        QVERIFY(Trigger(frame, "btnSave"));
        const DataRowID first = desk.Filed("1401");
        QVERIFY(first && desk.Filed(second) && !desk.Filed(waiting));
        QVERIFY(Type(*pages.widget(2), "cmbCaseBooks", "Allmän"));
        pages.widget(2)->findChild<QPlainTextEdit *>("cxBlobEdit1")->setPlainText("Called");
        for (const QString &id : {second, QString("1401")})
            CoCommunication::CreateRemote("localhost")->SetInMessageStatus(desk.clinic.Open(14), id.toInt(), "U");
        QVERIFY(Trigger(frame, "btnSave"));
        QVERIFY2(answers.texts.size() == 2 && answers.texts[1].count("ZRKLabResult") == 2, qPrintable(answers.texts.join('|')));
        QVERIFY(!desk.Filed(waiting));
        QCOMPARE(chosen.GetPatientID(), PatientID(516));
        QVERIFY(Trigger(frame, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT Comment FROM MessageIn WHERE MsgInID = ?", {waiting.toInt()}), "Called");
        QVERIFY(desk.Filed(waiting) && desk.Filed("1401") == first && !frame.HasUnsavedChanges());
    }

    void theAnswerToAPrivateQuestionIsPrivate()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID IN (904, 1005)");
        const auto isPrivate = [&](const char *type, const QString &body, const QString &patient, const char *caseBook) {
            const QString id = desk.Receive(MessageFolders::Message(type, body, patient));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            if (patient == maria)
                ChooseHeader(frame);
            Type(frame, "cmbCaseBooks", caseBook);
            Trigger(frame, "btnSave");
            frame.CloseFrame();
            return desk.clinic.Value("SELECT Private FROM DataRow WHERE DataRowID = ?", {desk.Filed(id)}).toInt();
        };
        const QString result = "<YourRef>1005</YourRef><Specimen><SampleTime>2024-06-12T06:00:00</SampleTime><Result><Analysis>Na</Analysis></Result></Specimen>",
                      letter = "<OurRef>S1</OurRef><DocName>Svar</DocName>";
        for (const char *const caseBook : {"Allmän", "Akut"}) {
            QCOMPARE(isPrivate("ZRKLabResult", result, karl, caseBook), 1);
            QCOMPARE(isPrivate("ZRKDocument", "<YourRef>904</YourRef>" + letter, maria, caseBook), 1);
            QCOMPARE(isPrivate("ZRKDocument", letter, maria, caseBook), 1);         // the next one of the same series
        }
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = 1005");    // where its answer would be out of sight
        QCOMPARE(isPrivate("ZRKLabResult", result, karl, "Allmän"), 0);
    }

    void whatAColleagueHasFiledOrRejectedIsAskedAbout()
    {
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        const auto messages = CoCommunication::CreateRemote("localhost");
        const Ticket colleague = desk.clinic.Open(14);
        Answers answers{mrOk, mrNo, mrNo};
        for (const char *const status : {"P", "U"})
            messages->SetInMessageStatus(colleague, 1401, status);
        QVERIFY(Trigger(frame, "btnSave"));
        QVERIFY(answers.texts.size() == 1 && answers.texts.last().contains("taken back") && !desk.Filed("1401"));
        messages->SetInMessageStatus(colleague, 1401, "R");
        Tick(frame);
        QVERIFY(Trigger(frame, "btnSave"));
        QVERIFY(answers.texts.size() == 2 && answers.texts.last().contains("rejected") && !desk.Filed("1401"));
        messages->SetInMessageStatus(colleague, 1401, "P");
        Tick(frame);
        QVERIFY(Trigger(frame, "btnSave"));
        QVERIFY(answers.texts.size() == 3 && answers.texts.last().contains("already imported") && !desk.Filed("1401"));
    }

    // The sender has given the reserve number to the twin of who has it here.
    void aReserveNumberNeedsItsName()
    {
        MessageDesk desk;
        for (const auto &[name, isAsked] : {std::pair("ÀDAM PROVSSON", false), {"Provsson, Abel", true}}) {
            const QString id =
                desk.Receive(MessageFolders::Message("ZRKLabResult",
                                                     "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>Na</Analysis>"
                "<Value>140</Value></Result></Specimen>",
                QString("<Patient><Name>%1</Name><CodeNumber>R000602</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>").arg(name)));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            QVERIFY(Type(frame, "cmbCaseBooks", "Allmän"));
            const Answers answers{mrNo};
            QCOMPARE(frame.Save(), !isAsked);
            QCOMPARE(answers.texts.size(), isAsked ? 2 : 0);
            QCOMPARE(bool(desk.Filed(id)), !isAsked);
        }
    }

    void aMessageIsFiledAndMarkedTogether()
    {
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        QCOMPARE(StoredInPart(desk.clinic, [&] {
            Tick(frame);
            if (const QString told = ToldBy(frame); !told.isEmpty())
                throw Error(told);
            return !frame.HasUnsavedChanges();
        }), "");
        QVERIFY(desk.Filed("1401"));
    }

    void anImportThatFiledNothingLeavesTheMessageFree()
    {
        MessageDesk desk;
        const QString id = desk.Receive(MessageFolders::Message("ZRKDocument", "<DocName>Svar</DocName><TBAnswered>perhaps</TBAnswered>", karl));
        TfrmCommunicationEdit &frame = *desk.Process(id);
        ChooseHeader(frame);
        QVERIFY(Type(frame, "cmbCaseBooks", "Allmän"));
        QVERIFY2(ToldBy(frame).endsWith("TBAnswered: \"perhaps\" is neither true nor false"), qPrintable(ToldBy(frame)));
        QCOMPARE(desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = ?", {id.toInt()}), "U");
    }

    void anAnswerGoesBelowItsDocument_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("caseBook");
        QTest::addColumn<QString>("result");        // parent, type of the new one, confirmed and answered of the old one
        QTest::newRow("final") << "F" << "Allmän" << "904 F 01";
        QTest::newRow("confirmation") << "C" << "Allmän" << "904 C 10";
        QTest::newRow("preliminary") << "P" << "Allmän" << "904 P 00";
        QTest::newRow("another casebook") << "F" << "Akut" << "0   00";
        QTest::newRow("preliminary there") << "P" << "Akut" << "0   00Preliminary answer";
    }
    void anAnswerGoesBelowItsDocument()
    {
        QFETCH(QString, type);
        QFETCH(QString, caseBook);
        MessageDesk desk;
        const QString id =
            desk.Receive(MessageFolders::Message("ZRKDocument", "<YourRef>904</YourRef><DocName>Svar</DocName><Type>" + type + "</Type>",
                                                 maria));
        TfrmCommunicationEdit &frame = *desk.Process(id);
        QVERIFY(Type(frame, "cmbCaseBooks", caseBook));
        QCOMPARE(Shown(frame, "lblStatus"), "Needs processing");
        ChooseHeader(frame);
        QVERIFY(Trigger(frame, "btnSave"));
        const Recordset answer = desk.clinic.Load(rcDocument, desk.Filed(id)), asked = desk.clinic.Load(rcDocument, DataRowID(904));
        QTEST(QString("%1 %2 %3%4").arg(answer.Int("ParentDataRowID")).arg(answer.Text("Type")).arg(asked.Bool("Confirmed")).arg(asked.Bool("Answered"))
                  + answer.Text("Comment"), "result");
    }

    void theListOfWhatIsToBeEvaluatedTellsWhatIsUrgent()
    {
        MessageDesk desk;
        for (const bool isUrgent : {true, false}) {
            const QString id = desk.Receive(MessageFolders::Message("ZRKGeneralReferral", QString("<DocName>Remiss</DocName><AnswerBefore>2024-06-20T00:00:00.000</AnswerBefore>"
                                                                                                  "<Comment>Hej</Comment><Urgent>%1</Urgent>").arg(isUrgent ? "true" : "false"), maria));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            ChooseHeader(frame);
            QVERIFY(Type(frame, "cmbCaseBooks", "Allmän") && Trigger(frame, "btnSave"));
            Recordset waiting = Ask(&IDocWatch::GetStatusList, UnitID(3), 0, 0);
            QVERIFY(waiting.Locate("DataRowID", desk.Filed(id)));
            QCOMPARE(waiting.Text("VPrio"), isUrgent ? "H" : "");
            QCOMPARE(desk.clinic.Load(rcDocument, desk.Filed(id)).Text("Comment"), "Hej\r\nAnswer wanted before 2024-06-20");
        }
    }

    // The doctor who asked has left, or is away.
    void aColleagueGetsTheAnswerWhereItsQuestionStands()
    {
        MessageDesk desk;
        TZVCommunicationSettings settings;
        settings.defaCaseBook = CaseBookID(10);
        settings.Save();
        TfrmCommunicationEdit &frame = *desk.Process("1403");
        QVERIFY(Type(frame, "cmbUsers", "Karin Ek"));
        QCOMPARE(Shown(frame, "cmbCaseBooks"), "Allmän");
        QVERIFY(Type(frame, "cmbCaseBooks", "Samtal") && Type(frame, "cmbUsers", "Anna Berg") && Type(frame, "cmbUsers", "Karin Ek"));
        QCOMPARE(Shown(frame, "cmbCaseBooks"), "Samtal");       // which other units do not read
    }

    void whatWasFiledOrDeletedSinceTheMessageWasOpenedCounts()
    {
        MessageDesk desk;
        const auto letter = [&] { return desk.Receive(MessageFolders::Message("ZRKDocument", "<OurRef>R7</OurRef><DocName>Brev</DocName>", maria)); };
        const QString first = letter(), second = letter();
        TfrmCommunicationEdit &frame = *desk.Process(first + ';' + second + ";1403");
        for (QComboBox *const heading : frame.findChildren<QComboBox *>("cmbHeading"))
            heading->setCurrentIndex(0);
        for (QComboBox *const caseBook : frame.findChildren<QComboBox *>("cmbCaseBooks"))
            caseBook->setCurrentText("Allmän");
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 904");
        QVERIFY(frame.Save());
        QCOMPARE(desk.clinic.Load(rcDocument, desk.Filed(second)).Get<DataRowID>("ParentDataRowID"), desk.Filed(first));
        QVERIFY(desk.clinic.Load(rcDocument, desk.Filed("1403")).IsNull("ParentDataRowID"));
    }

    void theAnswerToADeletedQuestionSaysSo()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID IN (904, 1005)");
        for (const QLabel *const told : desk.Process("1401;1403")->findChildren<QLabel *>("lblCaseBook"))
            QCOMPARE(told->text(), "The message answers a record that has been deleted.");
    }

    void whatIsNotTickedIsNotImportedSilently()
    {
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        QVERIFY(Trigger(frame, "btnSave") && Trigger(frame, "btnSave") && Type(frame, "cmbCaseBooks", "Akut"));
        Answers answers;
        QVERIFY(Trigger(frame, "btnSave") && frame.HasUnsavedChanges());
        QVERIFY(answers.texts.size() == 1 && answers.texts[0].startsWith("Nothing was imported."));
    }

    void whatIsTickedTooEarlySaysWhy()
    {
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1401");
        frame.findChild<QComboBox *>("cmbCaseBooks")->setCurrentIndex(-1);
        Tick(frame);
        QVERIFY(ToldBy(frame).contains("Something is still to be chosen"));
    }

    void anotherPatientForgetsTheAnsweredDocument()
    {
        MessageDesk desk;
        TfrmCommunicationEdit &frame = *desk.Process("1403");
        ChooseHeader(frame);
        frame.findChild<TZVMessageFrame *>()->SetPatient(PatientID(516), false);
        const Answers sure{mrYes};
        QVERIFY(Trigger(frame, "btnSave"));
        QCOMPARE(desk.clinic.Load(rcDocument, desk.Filed("1403")).Int("PatientID"), 516);
        QVERIFY(!desk.clinic.Load(rcDocument, DataRowID(904)).Bool("Answered"));
    }

    void filesAndFormsOfADocument()
    {
        MessageDesk desk;
        const auto file = [](const QString &type, const QString &content) {
            return "<Attachment><AttachmentType>" + type + "</AttachmentType><Attachment>" + content + "</Attachment><Extension>/txt</Extension></Attachment>";
        };
        const QString body = "<OurRef>R1</OurRef><DocName>Knä</DocName><PerformedExamination><Name>Knä</Name><Method><Name>MR</Name><Findings><Name>Ödem</Name>"
                             "</Findings></Method></PerformedExamination>" + file("E", "AAAA") + file("O", "JVBE\nRg==") + file("T", "Ingen text!") + file("T", "Ingen cancer") + file("T", "Jānis");
        QList<DataRowID> filed;
        for (int i = 0; i < 2; ++i) {
            const QString id = desk.Receive(MessageFolders::Message("ZRKRadiologyResult", body, karl + "<Sender><ID>ZRK-1-1</ID></Sender>"));
            TfrmCommunicationEdit &frame = *desk.Process(id);
            ChooseHeader(frame);
            QVERIFY(Type(frame, "cmbCaseBooks", "Allmän") && Trigger(frame, "btnSave"));
            filed << desk.Filed(id);
        }
        auto [document, files, address, person, tracking] = Ask(&IDocument::GetDocument, filed[1]);
        QCOMPARE(document.Get<DataRowID>("ParentDataRowID"), filed[0]);         // the same series
        QCOMPARE(address.Text("Name") + '|' + person.Text("Name"), "City Clinic|Jane Smyth");
        QVERIFY(Ask(&IDocWatch::GetStatusList, UnitID(3), 0, 0).Locate("DataRowID", filed[1]));        // to evaluate
        const auto examination = GetZRKRadiologyResult(LoadXMLBytes(files.Bytes("Attachment"))).PerformedExamination().Items(0);
        QCOMPARE(files.Text("Extension") + examination.Location() + examination.Method().Items(0).Findings().Items(0).Name(), "~R2NÖdem");
        QStringList contents;
        for (files.Next(); !files.Eof(); files.Next())
            contents << files.Text("Extension") + ':' + files.Bytes("Attachment");
        QCOMPARE(contents, QStringList({"txt:%PDF", "txt:Ingen text!", "txt:Ingen cancer", "txt:Jānis"}));
    }

    void aCaseBookIsFiledAtThePatientWhoIsShown()
    {
        MessageDesk desk("olof");
        CoJournalExport::CreateRemote("localhost")->SendCaseBook(desk.clinic.Open(), CaseBookID(7), PatientID(4711),
                                                                 "<i>2</i><i>3</i><i>5</i>", AddressID(5), 0,
                                                                 UnitID(3), {});
        const QByteArray copy = desk.network.Fetch();
        desk.clinic.Run("UPDATE StoreName SET Store = 'another'");          // else the records are known as this clinic's own
        const auto records = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE ImportedFrom <> ''").toInt(); };
        const auto process = [&](QByteArray text) -> TfrmCommunicationEdit & {
            desk.network.Deliver(text.replace("<Message ID=\"", "<Message ID=\"" + QUuid::createUuid().toByteArray()), MessageFolders::south);
            Ask(&ICommunication::GetInboxSummary);
            TfrmCommunicationEdit &frame = *desk.Process(desk.clinic.Value("SELECT MAX(MsgInID) FROM MessageIn").toString());
            Type(frame, "cmbCaseBooks", "Allmän");
            return frame;
        };
        // somebody else's, or nobody's
        for (const auto &[number, advice] : {std::pair("19510630T055", "Persson, Karl, 1951-06-30"), {"19990101T011", "register him"}}) {
            const QString told = ToldBy(process(QByteArray(copy).replace("20130512T011", number)));
            QVERIFY2(told.contains(advice), qPrintable(told));
        }
        QCOMPARE(records(), 0);
        const QString number = desk.clinic.Value("SELECT CodeNumberKey FROM Patient WHERE PatientID = 4711").toString();
        desk.clinic.Run("UPDATE Patient SET CodeNumberKey = NULL WHERE PatientID = 4711");
        TfrmCommunicationEdit &frame = process(copy);
        QVERIFY(ToldBy(frame).contains("register him"));
        desk.clinic.Run("UPDATE Patient SET CodeNumberKey = ? WHERE PatientID = 4711", {number});         // registered meanwhile
        // Another clinic has given the number to his twin.
        const Answers answers{mrNo};
        QVERIFY(!process(QByteArray(copy).replace("Holm, Per", "Holm, Ivar")).Save());
        QVERIFY2(answers.texts.value(0).contains("Holm, Ivar") && answers.texts[0].contains("Holm, Per"), qPrintable(answers.texts.join('|')));
        QCOMPARE(records(), 0);
        Tick(frame);
        QVERIFY(frame.Save());
        const int once = records();
        QVERIFY(once > 0 && process(QByteArray(copy).replace("Holm, Per", "Lind, Per Olof")).Save());      // his name before the wedding
        QCOMPARE(records(), once);
        QCOMPARE(answers.texts.size(), 2);

        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 512 WHERE PatientID = 4711");
        const Answers told;
        process(copy);
        QCOMPARE(told.texts, QStringList("Patient is doubleregistered !"));

        auto &xml = GoToTab<TfrmCommunication_XML>(frame, 1, "XMLView");
        QVERIFY(xml.toPlainText().contains("<ZRKCasebook/>") && frame.CanPrint());
        const QTemporaryDir folder;
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(qEnvironmentVariable("ZRK_PRINTOUTS", folder.path()) + "/message.pdf");
        xml.PrintTo(printer);
        QProcess reader;
        reader.start("pdftotext", {printer.outputFileName(), "-"});
        QVERIFY(reader.waitForFinished() && reader.readAll().contains("Holm, Per"));
    }

    void addressesAreAddedOnce()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE MessageIn SET Msg = REPLACE(Msg, '>Del<', '>Add</Action><ZRKMessageType>Fax</ZRKMessageType></Service><Service><Action>Del<')");
        Answers answers{mrYes};
        TfrmCommunicationEdit &frame = *desk.Process("1405");
        QVERIFY(Trigger(frame, "btnSave"));
        Tick(frame);
        QVERIFY(Trigger(frame, "btnSave"));
        QCOMPARE(answers.texts.size(), 1);
        const QString types = "SELECT GROUP_CONCAT(MsgType) FROM (SELECT t.MsgType FROM AddressMessageType t JOIN Address a ON a.AddressID = t.AddressID "
                              "WHERE a.Name = ? AND a.Active = 1 ORDER BY 1)";
        QCOMPARE(desk.clinic.Value(types, {"Södra kliniken"}).toString(), "ZRKDocument");
        QCOMPARE(desk.clinic.Value(types, {"North Lab"}).toString(), "ZRKDocument,ZRKLabOrder");
    }
};

TEST_CLASS(TestIncomingMessages)
#include "incomingmessages.moc"
