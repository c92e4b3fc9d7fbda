#include "controls/slidepanel.h"
#include "core/facade/document.h"
#include "core/facade/drmsgout.h"
#include "modules/documents/document_data.h"
#include "modules/lab/lab_data.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "modules/sickleave/swedish/sicklist_data.h"
#include "tests/support/messagedesk.h"
#include "tests/support/run/run.h"

namespace {
void QueueAsSiv(MessageDesk &desk, std::initializer_list<int> records)
{
    const Ticket siv = desk.clinic.Open(15);
    for (const int id : records)
        std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote("localhost"))->SetToSend(siv, DataRowID(id), QString::number(id));
}

void ChangeAsSiv(MessageDesk &desk, const QString &comment)
{
    const auto documents = CoDocument::CreateRemote("localhost");
    const Ticket siv = desk.clinic.Open(15);
    auto [document, attachments, address, person, tracking] = documents->GetDocument(siv, DataRowID(904));
    document.Set("Comment", comment);
    document.Post();
    documents->SaveDocument(siv, document, attachments, address, person);
}

QStringList Queued(ListFrame &list)
{
    QStringList ids = Texts(list.TreeList, 6).filter(QRegularExpression("(^|: )\\d+$"));
    for (QString &id : ids)
        id = id.section(": ", -1);      // a prescription names its drugs before
    ids.sort();
    return ids;
}

void TickAll(ListFrame &list)
{
    for (int row = 0; row < list.TreeList->GetRowCount(); ++row)
        list.TreeList->GetRow(row)->SetChecked(list.TreeList->GetRow(row)->GetCanCheck());
}
}

class TestToSend : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVDocumentData>();
        RegisterModuleDataClass<TZVLabData>();
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescData>();
        RegisterModuleDataClass<TZVSickListData>();
    }

    void whoOpensTheListAgainSeesWhatWaitsSince()
    {
        MessageDesk desk;
        ListFrame &list = desk.List("ToSend");
        QueueAsSiv(desk, {904});
        QCOMPARE(&desk.List("ToSend"), &list);
        QTRY_COMPARE(Queued(list), QStringList("904"));
    }

    void eachRecordLeavesWithItsOwnPatient()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE PrescSVForm SET AddressID = 1101");
        desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
        desk.clinic.Run("UPDATE JournalType SET Name = 'Skola (norr)', Active = 0 WHERE JournalTypeID = 7");         // what is no longer used still waits
        QueueAsSiv(desk, {904, 1005, 1104, 1803});
        ListFrame &list = desk.List("ToSend");
        QCOMPARE(list.findChild<QComboBox *>("cmbJournalSelect")->itemText(1), "Skola (norr)  (4)");
        list.TogglePreView();
        for (int row = 0; row < list.TreeList->GetRowCount(); ++row) {
            list.TreeList->SetSelectedRow(row);
            QTRY_COMPARE(bool(list.findChild<TfrmPreViewRich *>()), list.TreeList->GetRow(row)->GetCanCheck());
        }

        // The prescription lacks the prescriber's settings, and stays.
        TickAll(list);
        Answers answers;
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>("lbAddress")->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(Queued(list), QStringList("1104"));
        QCOMPARE(list.TreeList->GetCheckedCount(), 1);
        auto settings = TZVPrescriptionSettings::Load();
        settings.prescriberType = "LAK";
        settings.accountType = atPlusGiro;
        settings.Save();
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(list.TreeList->GetRowCount(), 0);
        QCOMPARE(desk.network.Waiting(), 4);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM SentVersion s JOIN DataRow r ON r.DataRowID = s.DataRowID JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                   "JOIN Patient p ON p.PatientID = r.PatientID WHERE m.AckRecv IS NULL AND INSTR(m.Msg, p.CodeNumber) > 0").toInt(), 4);
    }

    // One dosage was corrected on the medication list. He is asked for no password before he hears that, and of the other drug, too.
    void aFormThatIsRefusedSaysWhichDrugsAreStillToBeSent()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = (SELECT e.Dosage FROM PrescSV e WHERE e.DataRowID = PrescDataRowID)");
        desk.clinic.Run("UPDATE PrescSV SET Dosage = '1 tablett' WHERE DataRowID = 1102");
        QueueAsSiv(desk, {1104});
        ListFrame &list = desk.List("ToSend");
        list.TreeList->SetSelectedRow(1);
        QCOMPARE(list.TreeList->GetFocusedRow()->GetText(6), "Dolprov 500 mg Tablett, Warprov 2,5 mg Tablett: 1104");
        const Answers answers;
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(answers.texts, QStringList("Dolprov 500 mg Tablett has another form, strength or dosage now. The prescription is not sent.\r\n"
                                            "You still have to send: Dolprov 500 mg Tablett, Warprov 2,5 mg Tablett. \"New form/Copy\" sends what you tick on the medication list."));
        QCOMPARE(Queued(list), QStringList("1104"));
    }

    // A new dosage was given up, and the patient has the former one on paper.
    void whatStillHasToLeaveStandsBeforeWhatIsPrescribedAlready()
    {
        for (const bool hasOther : {true, false}) {
            MessageDesk desk;
            desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = (SELECT e.Dosage FROM PrescSV e WHERE e.DataRowID = PrescDataRowID)");
            desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'P'");
            const DataRowID form = desk.clinic.Add(11, {{"DeliveryType", "E"}}, 516);
            desk.clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name, Strength, Form, Dosage, PrescDataRowID) "
                            "SELECT ?, 1, SortOrder, Name, Strength, Form, CASE PrescDataRowID WHEN 1102 THEN '3 till natten' ELSE Dosage END, PrescDataRowID "
                            "FROM PrescSVFormLine WHERE DataRowID = 1104 AND Version = 1 AND (PrescDataRowID = 1102 OR ?)", {form, hasOther});
            QueueAsSiv(desk, {form.value});
            ListFrame &list = desk.List("ToSend");
            QHeaderView &columns = *list.TreeList->SubTreeList->header();
            const int width = columns.sectionSize(6);
            list.Refresh();
            QCOMPARE(columns.sectionSize(6), width);            // or the day is cut off
            QCOMPARE(list.TreeList->GetRow(1)->GetText(6),
                     QString(hasOther ? "Warprov 2,5 mg Tablett: %1. " : "").replace("%1", QString::number(form.value)) + "Already prescribed: Dolprov 500 mg Tablett (2024-05-06, on paper)");
            list.TreeList->SetSelectedRow(1);
            const QTreeView &rows = *list.TreeList->SubTreeList;
            QVERIFY(rows.visualRect(rows.currentIndex()).height() >= 2 * rows.fontMetrics().height() || !hasOther);         // its end is read, too
        }
    }

    // Neither was known when Siv wrote it.
    void whoSendsFromTheListIsAskedWhatTheEditorWouldTellHim()
    {
        for (const int record : {1104, 1251}) {
            MessageDesk desk;
            const int patient = desk.clinic.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {record}).toInt();
            desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
            desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = (SELECT e.Dosage FROM PrescSV e WHERE e.DataRowID = PrescDataRowID), ATCCode = 'N02BE01'");
            desk.clinic.Run("UPDATE Presc SET ATC = 'N02BE01'");
            for (const char *const table : {"PrescSV", "Presc"})
                desk.clinic.Run(QString("UPDATE %1 SET StartDate = ?").arg(table), {SqlValue::Of(Day("StartDate"), QVariant::fromValue(Today().AddDays(7)))});
            desk.clinic.Run("UPDATE Presc SET EndDate = ?", {SqlValue::Of(Day("EndDate"), QVariant::fromValue(Today().AddDays(-1)))});
            desk.clinic.Add(rcWarning, {{"Text", "Anafylaxi"}, {"ATCCode", "N02"}}, patient);
            desk.clinic.Add(rcAttention, {{"Category", "A"}, {"Text", "Hudutslag"}, {"ATCCode", "N02BE"}}, patient);
            desk.clinic.Add(rcAttention, {{"Category", "P"}, {"Text", "Vecka 8"}}, patient);
            QueueAsSiv(desk, {record});
            ListFrame &list = desk.List("ToSend");
            list.TreeList->SetSelectedRow(1);
            const Answers no{mrNo};
            QVERIFY(Trigger(list, "btnSend"));
            QCOMPARE(no.texts.size(), 1);
            QVERIFY2(no.texts[0].contains("The patient is warned against") && no.texts[0].contains("Anafylaxi") && no.texts[0].contains("The pharmacy is not told that")
                     && no.proposed == mbNo, qPrintable(no.texts[0]));
            QVERIFY(record != 1251 || no.texts[0].contains("The treatment with Kardprov 25 mg tablett ended"));
            QVERIFY2(no.texts[0].contains("Hudutslag") && no.texts[0].contains("pregnant"), qPrintable(no.texts[0]));
            QCOMPARE(Queued(list), QStringList(QString::number(record)));
        }
    }

    // The receiver would call him, and his family would read it.
    void whoHasDiedSinceDoesNotLeaveUnasked()
    {
        MessageDesk desk;
        QueueAsSiv(desk, {904});
        desk.clinic.Run("UPDATE Patient SET Deceased = ? WHERE PatientID = (SELECT PatientID FROM DataRow WHERE DataRowID = 904)", {true});
        ListFrame &list = desk.List("ToSend");
        QVERIFY(Texts(list.TreeList, 0).first().startsWith("Nilsson, Maria [Deceased]"));
        list.TreeList->SetSelectedRow(1);
        const Answers no{mrNo};
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(no.texts, QStringList("Nilsson, Maria is deceased.\r\nDo you want to send this all the same?"));
        QVERIFY(no.proposed == mbNo && !desk.network.Waiting());
        QCOMPARE(Queued(list), QStringList("904"));
    }

    void aDrugIsPrescribedToWhoThePatientIsKnownToBe()
    {
        MessageDesk desk;
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 517");
        QueueAsSiv(desk, {1251});
        ListFrame &list = desk.List("ToSend");
        list.TreeList->SetSelectedRow(1);
        const Answers answers;
        QVERIFY2(Trigger(list, "btnSend") && desk.network.Waiting() == 1, qPrintable(answers.texts.join('|')));
        const QString message = desk.clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toString();
        QVERIFY2(message.contains("<Name>Persson, Karl</Name>") && !message.contains("Ozols"), qPrintable(message));
    }

    void nothingLeavesForWhoHasGoneSince()
    {
        for (const auto &[record, change, gone] : {std::tuple(1005, "Address SET Active = ? WHERE Name = 'West Lab'", "West Lab"),
                                                   {904, "AddressPerson SET Active = ? WHERE PersonID = 1", "Jane Smyth"}}) {
            MessageDesk desk;
            desk.clinic.Run("INSERT INTO DocumentPerson (DataRowID, Version, PersonNo, PersonID, Name) VALUES (904, 1, 1, 1, 'Jane Smyth')");
            QueueAsSiv(desk, {record});
            desk.clinic.Run(QString("UPDATE ") + change, {false});
            ListFrame &list = desk.List("ToSend");
            list.TreeList->SetSelectedRow(1);
            const Answers answers;
            QVERIFY(Trigger(list, "btnSend"));
            QCOMPARE(answers.texts, QStringList(QString(gone) + " does not stand in the address book any more. Choose another address, or write this anew."));
            QCOMPARE(Queued(list), QStringList(QString::number(record)));
            QVERIFY(!desk.network.Waiting());
        }
    }

    // The list was open since before.
    void whoSendsWhatAColleagueHasStoppedHearsWhichDrugItWas()
    {
        for (const bool isDeleted : {false, true}) {
            MessageDesk desk;
            desk.clinic.Run("DELETE FROM PrescSVFormLine WHERE DataRowID = 1104 AND PrescDataRowID <> 1102");
            QueueAsSiv(desk, {1104});
            ListFrame &list = desk.List("ToSend");
            list.TreeList->SetSelectedRow(1);
            if (isDeleted) {
                Recordset drug = Ask(&IPrescSV::GetPrescription, DataRowID(1102));
                drug.Delete();
                Ask(&IPrescSV::SavePrescription, drug);
            } else {
                Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1102), 1, AnyUserID(UserID(14)), Now(), QString());
            }
            const Answers answers;
            QVERIFY(Trigger(list, "btnSend"));
            QCOMPARE(answers.texts, QStringList(isDeleted ? "Dolprov 500 mg Tablett is no longer on the medication list. The prescription is not sent."
                                                          : "Dolprov 500 mg Tablett has been discontinued. The prescription is not sent."));
            QCOMPARE(Queued(list), QStringList());
        }
    }

    void whatAColleagueHasChangedIsReadBeforeItIsSent()
    {
        MessageDesk desk;
        QueueAsSiv(desk, {904});
        ListFrame &list = desk.List("ToSend");
        for (const bool isTicked : {true, false}) {
            list.TreeList->SetSelectedRow(1);
            list.TreeList->GetRow(1)->SetChecked(isTicked);
            ChangeAsSiv(desk, isTicked ? "Fel patient" : "Rätt patient");
            list.Refresh();
            QVERIFY(!list.TreeList->GetCheckedCount() && !Trigger(list, "btnSend"));
        }
        list.TreeList->SetSelectedRow(1);
        ChangeAsSiv(desk, "Ändrad");
        Answers answers;
        QVERIFY(Trigger(list, "btnSend"));
        QVERIFY2(answers.texts.value(0).startsWith("A colleague has changed this meanwhile"), qPrintable(answers.texts.join('|')));
        Trigger(list, "btnSend");                       // once more, unread
        QCOMPARE(desk.network.Waiting(), 0);
        list.TreeList->SetSelectedRow(1);
        QVERIFY(Trigger(list, "btnView") && Trigger(list, "btnSend"));
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(desk.network.Waiting(), 1);

        // While the sender is being asked, also when he breaks off.
        QueueAsSiv(desk, {1803});
        list.Refresh();
        QTRY_COMPARE(Queued(list), QStringList("1803"));
        int version = 1;
        for (const auto &[button, told] : {std::pair("btnCancel", "Address not selected"), {"btnOK", "A colleague has changed this meanwhile"}}) {
            list.TreeList->SetSelectedRow(1);
            AnswerDialog([&](QWidget &dialog) {
                dialog.findChild<QListWidget *>()->setCurrentRow(0);
                ++version;
                for (const char *const column : {"DataRow SET LastVersion", "DataRowVersion SET Version", "SickList SET Version"})
                    desk.clinic.Run(QString("UPDATE %1 = ? WHERE DataRowID = 1803").arg(column), {version});
                Trigger(dialog, button);
            });
            QVERIFY(Trigger(list, "btnSend"));
            QVERIFY2(answers.texts.last().startsWith(told), qPrintable(answers.texts.join('|')));
            QVERIFY(!list.TreeList->GetFocusedRow());           // nobody has read it
        }
        QCOMPARE(desk.network.Waiting(), 1);
    }

    void whoSignsForTheOwnerSendsButNotTwice()
    {
        MessageDesk desk("karin");
        QueueAsSiv(desk, {904, 1005});
        ListFrame &list = desk.List("ToSend");
        list.ZVSlidePanel->SetPanelState(spFixed);
        QCOMPARE(Queued(list), QStringList());
        const auto &whyEmpty = list.TreeList->SubTreeList->WhyEmpty;
        QVERIFY(whyEmpty && whyEmpty().contains("for others"));             // or he would believe that nothing waits
        QVERIFY(Type(list, "cmbSendFor", "Contrasend for") && Type(list, "cmbSendForName", "Anna Berg") && Trigger(list, "rdoDescending"));
        QCOMPARE(Queued(list), QStringList({"1005", "904"}));
        desk.clinic.Run("DELETE FROM ToSend WHERE DataRowID = 1005");       // Anna was faster
        TickAll(list);
        Answers answers;
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(answers.texts, QStringList("Datarow removed from to send list"));
        QCOMPARE(Queued(list), QStringList());
        QCOMPARE(desk.network.Waiting(), 1);

        // Both have it open, and Anna presses OK first.
        QueueAsSiv(desk, {1803});
        list.Refresh();
        QTRY_COMPARE(Queued(list), QStringList("1803"));
        AnswerDialog([&](QWidget &dialog) {
            dialog.findChild<QListWidget *>()->setCurrentRow(0);
            desk.clinic.Run("DELETE FROM ToSend");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts[1], "Datarow removed from to send list");
        QCOMPARE(desk.network.Waiting(), 1);
    }

    // The outbox shows neither drug nor dosage. The list has the new one, whether it took the place of another or was corrected.
    void whoCancelsANewDosageHearsWhatThePharmacyGoesOnWith()
    {
        for (const auto &[isCorrected, told] :
             {std::pair(false, "Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that."),
              {true, "This version has not been sent.\r\nPrevious version has been sent.\r\n"
                     "Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that."}}) {
            MessageDesk desk;
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            const auto send = [&](DataRowID drug) { return desk.active->GetParty()->FindModule(miPresc)->ProcessDataRow(drug) && desk.network.Waiting() == 1; };
            QVERIFY(send(DataRowID(1251)) && !desk.network.Fetch().isEmpty());
            Recordset drug = Ask(&IPresc::GetPrescription, DataRowID(1251)), next = Ask(&IPresc::NewPrescription);
            (isCorrected ? drug.Edit() : next.Append());
            Recordset &changed = isCorrected ? drug : next;
            if (!isCorrected)
                CopyFieldValues(next, drug, {"PatientID", "JournalTypeID", "UnitID", "OwnedBy", "DataDate"});
            changed.Set("Dosage", "2 tabletter");
            changed.Post();
            QVERIFY(send(isCorrected ? Ask(&IPresc::SavePrescription, drug) : Ask(&IPresc::ChangeDosage, next, DataRowID(1251), 1)));
            ListFrame &outbox = desk.List("Outbox");
            outbox.TreeList->SetSelectedRow(1);
            const Answers answers{mrYes};
            QVERIFY(Trigger(outbox, "ToolButtonCancel") && !desk.network.Waiting());
            QCOMPARE(answers.texts.sliced(1), QStringList({QString("R000517 Ozols, Jānis, 1975-04-02, Male:\r\n") + told + "\r\nIf the prescription of Kardprov 25 mg tablett was printed, the paper can still be dispensed.\r\n"
                                                                               "No valid prescription of Kardprov 25 mg tablett in the present dosage is known."}));
        }
    }

    void whoMayNotSendHearsWhoDoes()
    {
        MessageDesk desk("siv");
        QueueAsSiv(desk, {904});
        ListFrame &list = desk.List("ToSend");
        QCOMPARE(Queued(list), QStringList("904"));
        TickAll(list);
        Answers answers;
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(answers.texts, QStringList("What is still to be sent waits on the \"To send\" list of Anna Berg."));
        QCOMPARE(Queued(list), QStringList("904"));
    }

    // The pharmacy has his drug by this form, which was corrected, and by a newer one as he takes it now.
    void whoMayNotSendIsNotAskedWhetherToSendAgain()
    {
        MessageDesk desk("siv");
        const Ticket anna = desk.clinic.Login("anna");
        const auto send = [&](DataRowID form) {
            const auto text = NewZRKMessage();
            text.Body().Child("ZRKPrescriptionSv").Child("Name").SetNodeText("Dolprov");
            const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote("localhost"));
            return sender->SendVersion(anna, form, 1, text.XML(), AddressID(7), UnitID(3), PatientID(516), UserID(12), 0, -1, {}) && !desk.network.Fetch().isEmpty();
        };
        desk.clinic.Run("DELETE FROM PrescSVFormLine WHERE PrescDataRowID <> 1102");
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = (SELECT e.Dosage FROM PrescSV e WHERE e.DataRowID = PrescDataRowID)");
        QVERIFY(send(DataRowID(1104)));
        desk.clinic.Run("UPDATE PrescSV SET Dosage = '1 tablett' WHERE DataRowID = 1102");
        const auto drugs = CoPrescSV::CreateRemote("localhost");
        auto [head, lines, packages] = drugs->GetPrescriptionForm(anna, DataRowID(1104));
        lines.Set("Dosage", "1 tablett");
        lines.Post();
        drugs->SavePrescriptionForm(anna, head, lines, packages);
        QueueAsSiv(desk, {1104});
        const DataRowID renewed = desk.clinic.Add(11, {{"DeliveryType", "E"}}, 516);
        desk.clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name, Strength, Form, Dosage, PrescDataRowID) "
                        "SELECT ?, 1, SortOrder, Name, Strength, Form, Dosage, PrescDataRowID FROM PrescSVFormLine WHERE DataRowID = 1104 AND Version = 2", {renewed});
        QVERIFY(send(renewed));
        ListFrame &list = desk.List("ToSend");
        TickAll(list);
        const Answers answers;
        QVERIFY(Trigger(list, "btnSend"));
        QCOMPARE(answers.texts, QStringList("Message must be sent by owner"));
    }
};

TEST_CLASS(TestToSend)
#include "tosend.moc"
