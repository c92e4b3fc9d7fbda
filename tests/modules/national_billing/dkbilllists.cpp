#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "core/base/dates.h"
#include "core/facade/answerlost.h"
#include "core/facade/errors.h"
#include "framework/errors.h"
#include "framework/settingsframe.h"
#include "framework/settingspanel.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/bill_lists.h"
#include "modules/national_billing/bills/invoice_dialogs.h"
#include "modules/national_billing/bills/invoice_list.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
constexpr int per = 4711, maria = 515, billId = 11;

QString June(int day) { return DateToDisplayString(false, QDate(2024, 6, day)); }
TZVTreeList &List(QWidget &frame) { return *frame.findChild<TZVTreeList *>("TreeList"); }

QString Shown(QWidget &frame, int column)
{
    QApplication::processEvents();
    QApplication::processEvents();
    QStringList texts;
    for (int row = 0; row < List(frame).GetRowCount(); ++row)
        if (List(frame).GetRow(row)->GetRowKind() != rkGroup)
            texts << List(frame).GetRow(row)->GetText(column);
    return texts.join('|');
}

// Of the bills with these ids, as the user does it.
void Tick(QWidget &frame, const QList<int> &bills)
{
    TZVTreeList &list = List(frame);
    for (int row = 0; row < list.GetRowCount(); ++row)
        if (TZVTreeListRow *const bill = list.GetRow(row); bill->GetRowKind() != rkGroup) {
            bill->SetChecked(bills.contains(bill->GetText(billId).toInt()));
            emit list.SubTreeList->RowCheck(bill);
        }
}

void TickState(QWidget &frame, int state)
{
    frame.findChild<QListWidget *>()->item(state)->setCheckState(Qt::Checked);
}

QString Enabled(QWidget &frame)
{
    QStringList names;
    for (const char *const name : {"Edit", "Complete", "Delete", "PatientInvoice", "SendInvoice", "PatientCard"})
        if (frame.findChild<QAction *>(QString("btn") + name)->isEnabled())
            names << name;
    return names.join(' ');
}

// Presses the button, and then works in the dialog that it opens; what is left open is cancelled.
void InDialog(QWidget &frame, const char *button, const std::function<void(QWidget &dialog)> &work)
{
    bool opened = false;
    AnswerDialog([&](QWidget &dialog) {
        opened = true;
        work(dialog);
        if (dialog.isVisible())
            Trigger(dialog, "btnCancel");
    });
    QVERIFY(Trigger(frame, button));
    QVERIFY(opened);
}

struct Desk : CaseBooks {
    Desk() { TEconomyDkSettings::SetDefaultAgreement(1); }
    template<class Frame> Frame *MyWork(const QString &part)
    {
        if (!active)
            Show(0, 0);
        return Open<Frame>("miEconomyDk;mcOverView;-1:Module|" + part);
    }
    TfrmEconomyDkMyWorkBills *Bills() { return MyWork<TfrmEconomyDkMyWorkBills>("MyWorkBill"); }
    TfrmEconomyDkMyWorkInvoices *Invoices() { return MyWork<TfrmEconomyDkMyWorkInvoices>("Invoices"); }
    TfrmEconomyDkPatientBills *BillsOf(int patient)
    {
        Show(patient);
        return Open<TfrmEconomyDkPatientBills>("miEconomyDk;mcOverView;-1:Module|PatientBill");
    }
    TZVEconomyDkData &Module() { return *static_cast<TZVEconomyDkData *>(active->GetParty()->FindModule(miEconomyDk)); }
    int Count(const QString &of) { return clinic.Value("SELECT COUNT(*) FROM " + of + Store::allRows).toInt(); }
};
}

class TestDanishBillLists : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        InstallErrorHandler();
        RegisterModuleDataClass<TZVEconomyDkData>();
    }

    void texts()
    {
        const auto period = [](QDate from, QDate to) { return PeriodText(true, true, false, from, to); };
        QCOMPARE(period({2010, 1, 1}, {2010, 1, 31}), MonthName(1, QLocale::LongFormat) + " 2010");
        QCOMPARE(period({2008, 12, 29}, {2009, 1, 4}), "w1 2009");
        QCOMPARE(period({2009, 12, 28}, {2010, 1, 3}), "w53 2009");
        QCOMPARE(period({2010, 1, 1}, {2010, 12, 31}), "2010");
        QCOMPARE(period({2010, 1, 5}, {2010, 1, 11}), "");
        QCOMPARE(WeekDates(2010, 1).first.ToQDate(), QDate(2010, 1, 4));
        for (const auto &[text, parts] : {std::pair("ALM-80, Barn - ung", "ALM/80"), {"58, Barn - ung", "SPC/58"}, {"ALM-80", "ALM/80"}, {"", "/"}})
            QCOMPARE(SpecialityTypeOfText(text) + '/' + SpecialityNrOfText(text), parts);
        const DkArticleKey key{2101, "000", "SPC", "58"};
        QVERIFY(ParseArticleKeyText(ArticleKeyOfParams("module|articles:" + ArticleKeyText(key))) == key);
        QCOMPARE(ParseArticleKeyText("ArticleNr|1:a:b").nr, -1);
    }

    void agreementsThatBeginAlikeAreToldApart()
    {
        Desk desk;
        for (const auto &[id, name] : {std::pair{1, "Region Sjælland"}, {2, "Region Syddanmark"}})
            desk.clinic.Run("UPDATE EDkAgreement SET ShortName = ? WHERE AgreementID = ?", {name, id});
        const auto *const agreements = desk.Bills()->findChild<QComboBox *>("cbxAgreement");
        QCOMPARE(agreements->itemText(0) + '|' + agreements->itemText(1), "Region Sjælland|Region Syddanmark");
        QCOMPARE(TEconomyDk::GetAgreement(1).CutName(), "Region S...");
        for (const auto &[name, shown] : {std::pair("Region Nord", "Region Nord, 058001|Region Nord, 058002"),
                                          {"", "Overenskomst med Region Nord|Private patienter"}}) {
            desk.clinic.Run("UPDATE EDkAgreement SET ShortName = ?", {name});
            const std::vector<DkAgreement> alike = TEconomyDk::GetUserAgreements(FrameData()->user.userID);
            QCOMPARE(alike.at(0).DisplayName() + '|' + alike.at(1).DisplayName(), shown);
        }
    }

    void buttonsFollowTheChosenBills()
    {
        Desk desk;
        auto *const bills = desk.Bills();
        QCOMPARE(Shown(*bills, billId), "5|4|3|2|1");
        QCOMPARE(List(*bills).GetRow(0)->GetText(0), "Nord, To be invoiced, To be completed, To be collectively billed");
        QVERIFY(!bills->findChild<QWidget *>("grpDateSelection")->isVisibleTo(bills->ZVSlidePanel->SlideScrollBox));
        TickState(*bills, 3);
        QTRY_COMPARE(Shown(*bills, billId), "5|4|3|2|1|6");
        for (const auto &[ticked, enabled] : QList<std::pair<QList<int>, QString>>{
                 {{4}, "Edit Complete Delete PatientInvoice SendInvoice PatientCard"}, {{4, 5}, "Edit Complete Delete PatientInvoice PatientCard"},
                 {{3, 4}, "Edit Complete Delete PatientCard"}, {{1}, "Edit Complete Delete PatientInvoice SendInvoice"}, {{4, 6}, "PatientCard"}}) {
            Tick(*bills, ticked);
            QCOMPARE(Enabled(*bills), enabled);
        }
        desk.clinic.Run("UPDATE EDkAgreementSpeciality SET SpecialityNr = '80' WHERE AgreementID = 2");
        bills->findChild<QComboBox *>("cbxAgreement")->setCurrentText("Privat");
        QCOMPARE(Shown(*bills, billId), "");
        QVERIFY(!bills->findChild<QAction *>("btnComplete")->isVisible());
    }

    void completeMarkAndDelete()
    {
        Desk desk;
        auto *const all = desk.Bills();
        TZVFramesetContainer &myWork = *desk.active;
        auto *const bills = desk.BillsOf(per);
        QCOMPARE(Shown(*bills, billId), "5|4|2|1");
        Answers answers{mrOk, mrOk, mrOk, mrOk, mrOk, mrOk, mrOk};
        Tick(*bills, {4, 5});
        InDialog(*bills, "btnComplete", [](QWidget &dialog) {
            for (const QString &typed : {June(12), QString("abc"), June(14)}) {
                QVERIFY(Type(dialog, "edtDate", typed));
                Trigger(dialog, "btnOK");
            }
        });
        QCOMPARE(answers.texts, QStringList({"Date of completion may not be before latest date of patientarticle (" + June(13) + ')', "Not a valid date"}));
        QCOMPARE(desk.Count("EDkBill WHERE Closed LIKE '2024-06-14%' AND ClosedBy = 100012"), 2);
        Tick(*bills, {5});
        InDialog(*bills, "btnComplete", [](QWidget &dialog) { Type(dialog, "edtDate", ""), Trigger(dialog, "btnOK"); });
        QCOMPARE(desk.Count("EDkBill WHERE Closed IS NULL AND ClosedBy IS NULL"), 1);

        Tick(*bills, {1, 2});
        bills->findChild<QMenu *>("ppmPatientCard")->actions().last()->trigger();
        QCOMPARE(desk.Count("EDkBill WHERE (EDkBillID = 1 AND PatientCardStatus = 0) OR (EDkBillID = 2 AND PatientCardStatus = 4)"), 2);

        // A colleague invoices one of the two while the list stands there.
        answers.texts.clear();
        Tick(*bills, {2, 4});
        desk.clinic.Run("INSERT INTO EDkInvoiceBill (EDkBillID, EDkInvoiceID) VALUES (2, 1)");
        QVERIFY(Trigger(*bills, "btnDelete"));
        QCOMPARE(Questions(answers).value(0), "Do you want to delete 2 registrations?");
        QVERIFY(answers.texts.value(1).contains("somebody else"));
        QCOMPARE(Shown(*bills, billId), "5|4|2|1");
        Tick(*bills, {4});
        desk.clinic.Run("INSERT INTO EDkPatientArticle (EDkPatientArticleID, EDkBillID, Responsible) VALUES (9999, 4, 100012)");       // by a colleague
        QVERIFY(Trigger(*bills, "btnDelete"));
        QVERIFY(answers.texts.value(3).contains("somebody else"));
        QCOMPARE(Shown(*bills, billId), "5|4|2|1");
        Tick(*bills, {4});
        QTest::keyClick(List(*bills).SubTreeList, Qt::Key_Delete);
        QCOMPARE(Shown(*bills, billId), "5|2|1");
        {
            Tick(*bills, {});
            List(*bills).SetSelectedRow(List(*bills).FindRow(billId, "5"));
            for (const char *const table : {"EDkPatientArticle", "EDkBill"})
                desk.clinic.Run(QString("DELETE FROM %1 WHERE EDkBillID = 5").arg(table));
            const Answers deleted{mrOk, mrOk};
            QVERIFY(Trigger(*bills, "btnDelete"));
            QVERIFY2(deleted.texts.value(1).contains("somebody else"), qPrintable(deleted.texts.join('|')));
            QCOMPARE(Shown(*bills, billId), "2|1");
            QVERIFY(!List(*bills).GetFocusedRow());         // the next "Delete" would take the bill below
        }
        desk.GoTo(myWork);
        QTRY_COMPARE(Shown(*all, billId), "3|2|1");
    }

    void aPatientInvoiceIsStoredOnceAndPrinted()
    {
        Desk desk;
        TestPrinter printer;
        auto *const bills = desk.BillsOf(per);
        TestPrinter::Confirm();
        bills->Print();
        QVERIFY(printer.words.contains(June(13)));
        Tick(*bills, {4, 5});
        InDialog(*bills, "btnPatientInvoice", [&](QWidget &dialog) {
            QCOMPARE(Shown(dialog, 0), QStringList({June(3), June(5), June(12), June(13)}).join('|'));
            desk.clinic.Run("ALTER TABLE ReportDef RENAME TO Away");        // the printing fails
            const Answers failure;
            Trigger(dialog, "btnOK");
            QVERIFY(dialog.isVisible());
            desk.clinic.Run("ALTER TABLE Away RENAME TO ReportDef");
            TestPrinter::Confirm();
            Trigger(dialog, "btnOK");
        });
        QVERIFY(printer.words.contains("Holm, Per") && printer.words.contains("Kontrol, lang"));
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 4711"), 1);
        QCOMPARE(desk.Count("EDkInvoiceBill WHERE EDkBillID IN (4, 5)"), 2);
        QCOMPARE(bills->TreeList->GetCheckedCount(), 0);
        Shown(*bills, billId);
        QCOMPARE(Enabled(*bills), "Complete PatientCard");

        desk.Show(0, 0);
        auto *const invoices = desk.Invoices();
        QCOMPARE(Shown(*invoices, 1), "");
        TickState(*invoices, 1);
        QTRY_COMPARE(Shown(*invoices, 3), "Holm, Per|Persson, Karl");
        QCOMPARE(InvoiceStateImage(TEconomyDk::GetInvoice(10000)), diPrinted);
        invoices->findChild<QLineEdit *>("edtBillNr")->setText("6");
        invoices->Refresh();
        QCOMPARE(Shown(*invoices, 3), "Persson, Karl");
        QVERIFY(!invoices->findChild<QWidget *>("cbxDebitor")->isEnabled());
        TestPrinter::Confirm();
        invoices->Print();
        QVERIFY(printer.words.contains("Persson, Karl") && !printer.words.contains("Holm"));
        QVERIFY(!Trigger(*invoices, "btnView"));        // of Holm, who had been chosen
        invoices->TreeList->SelectFirstRow();
        QVERIFY(Trigger(*invoices, "btnView"));
        QApplication::processEvents();
        auto *const view = qobject_cast<TfrmEconomyDkViewInvoice *>(desk.active->GetActiveFrame());
        QVERIFY(view);
        desk.clinic.Run("UPDATE EDkInvoice SET PrintDate = NULL, SentDate = NULL" + QString(Store::allRows));
        TestPrinter::Confirm();
        view->Print();
        QCOMPARE(desk.Count("EDkInvoice WHERE PrintDate IS NOT NULL"), 1);
    }

    void whoIsRegisteredTwiceHasAllHisBillsInEachCasebook()
    {
        Desk desk;
        TestPrinter printer;
        const auto link = [&](const SqlValue &master) { desk.clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = 515", {master}); };
        link(per);
        auto *const bills = desk.BillsOf(per);
        QCOMPARE(Shown(*bills, billId) + ' ' + List(*bills).GetRow(4)->GetText(0), "5|4|2|1|3 Double registered");
        Tick(*bills, {3, 4});
        QCOMPARE(Enabled(*bills), "Edit Complete Delete PatientCard");
        Tick(*bills, {4});
        InDialog(*bills, "btnPatientInvoice", [](QWidget &dialog) { QCOMPARE(Shown(dialog, 0), QStringList({June(3), June(5), June(12), June(13)}).join('|')); });

        // A colleague finds that they are two people while the list stands there.
        Tick(*bills, {3});
        const QString before = desk.clinic.Value("SELECT CAST(PatientCardStatus AS TEXT) || Closed FROM EDkBill WHERE EDkBillID = 3").toString();
        for (const auto &change : QList<std::function<void()>>{
                 [&] { Trigger(*bills, "btnDelete"); }, [&] { bills->findChild<QMenu *>("ppmPatientCard")->actions().last()->trigger(); },
                 [&] { InDialog(*bills, "btnComplete", [](QWidget &dialog) { Trigger(dialog, "btnOK"); }); }}) {
            Answers answers{mrOk};
            link(nullptr);
            change();
            QVERIFY2(answers.texts.join('|').endsWith("This record belongs to another patient."), qPrintable(answers.texts.join('|')));
            QCOMPARE(desk.clinic.Value("SELECT CAST(PatientCardStatus AS TEXT) || Closed FROM EDkBill WHERE EDkBillID = 3").toString(), before);
            QCOMPARE(Shown(*bills, billId), "5|4|2|1");
            link(per);
            bills->Refresh();
            Tick(*bills, {3});
        }
        bills->findChild<QMenu *>("ppmPatientCard")->actions().last()->trigger();
        QCOMPARE(desk.Count("EDkBill WHERE EDkBillID = 3 AND PatientID = 515 AND PatientCardStatus = 4"), 1);

        // Paper and message go to whom he is known to be.
        Tick(*bills, {3});
        InDialog(*bills, "btnSendInvoice", [](QWidget &dialog) { QCOMPARE(dialog.findChild<TZVPatientAddressCard *>()->GetPatientName(), "Holm, Per"); });
        InDialog(*bills, "btnPatientInvoice", [](QWidget &dialog) {
            QCOMPARE(Shown(dialog, 0), June(6));
            QCOMPARE(dialog.findChild<TZVPatientAddressCard *>()->GetPatientName(), "Holm, Per");
            TestPrinter::Confirm();
            Trigger(dialog, "btnOK");
        });
        QVERIFY2(printer.words.contains("Holm, Per") && !printer.words.contains("Nilsson"), qPrintable(printer.words));
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 515"), 1);
    }

    void anEmptyBatchShowsNoFormerInvoices()
    {
        Desk desk;
        static_cast<TZVEconomyDkData *>(desk.Show(0, 0).FindModule(miEconomyDk))->OpenInvoiceBatch({}, true);
        QApplication::processEvents();
        TZVFrame &batch = *desk.active->GetActiveFrame();
        QCOMPARE(batch.windowTitle() + ": " + Shown(batch, 3), "New invoices: ");
    }

    // Who gets the paper would take what is still to be done for all that there is.
    void paperAlsoSaysWhatTheListHasProposed()
    {
        Desk desk;
        TestPrinter printer;
        for (const auto &[frame, told] : {std::pair<TZVFrame *, QString>(desk.Bills(), "Agreement: Nord; To be invoiced, To be completed, To be collectively billed"),
                                          {desk.Invoices(), "Agreement: Nord; Invoices: To be handled"}}) {
            TestPrinter::Confirm();
            frame->Print();
            QVERIFY2(printer.words.contains(told), qPrintable(printer.words));
        }
    }

    void aBatchIsPrintedAndSent()
    {
        Desk desk;
        TestPrinter printer;
        Answers answers;
        InDialog(*desk.Bills(), "btnBatchInvoicing", [](QWidget &dialog) {
            for (const auto &[from, to, date] : {std::tuple(10, 9, 15), {3, 16, 16}, {3, 9, 8}, {3, 9, 15}}) {
                QVERIFY(Type(dialog, "edtFrom", June(from)) && Type(dialog, "edtTo", June(to)) && Type(dialog, "edtInvoiceDate", June(date)));
                Trigger(dialog, "btnOK");
            }
        });
        QCOMPARE(answers.texts, QStringList({"From must be before or on same date as to", "To must be before or same date as today",
                                             "Invoicedate must be after or on same date as to"}));
        QApplication::processEvents();
        TZVFrame *const batch = desk.active->GetActiveFrame();
        QCOMPARE(batch->windowTitle() + ": " + Shown(*batch, 3), "New invoices: Nilsson, Maria|Holm, Per");
        QCOMPARE(List(*batch).GetCheckedCount(), 2);
        QVERIFY(!Trigger(*batch, "btnSendInvoice"));
        TestPrinter::Confirm();
        batch->Print();
        QCOMPARE(desk.Count("EDkInvoice WHERE PrintDate LIKE '2024-06-15T08:05%'"), 2);

        const auto only = [&](int row) {
            Shown(*batch, 3);
            List(*batch).GetRow(row)->SetChecked(true);
            List(*batch).GetRow(1 - row)->SetChecked(false);
            emit List(*batch).SubTreeList->RowCheck(List(*batch).GetRow(row));
        };
        answers.texts.clear();
        only(1);
        QVERIFY(Trigger(*batch, "btnSendInvoice"));
        QVERIFY(answers.texts.join(' ').contains("several bills"));
        answers.texts.clear();
        only(0);
        InDialog(*batch, "btnSendInvoice", [](QWidget &dialog) {
            Trigger(dialog, "btnOK");
            for (const auto &[receiver, day] : {std::pair("Kommunen", 15), {"Region Nord", 16}, {"Region Nord", 15}}) {
                QVERIFY(Type(dialog, "cbxReceiverAdress", receiver) && Type(dialog, "edRequisitionDate", June(day)));
                Type(dialog, "cbxReceiverPerson", "Mette Sørensen");
                for (const Qt::Key passing : {Qt::Key_Up, Qt::Key_Down})
                    if (QString(receiver) == "Region Nord")
                        QTest::keyClick(dialog.findChild<QWidget *>("cbxReceiverAdress"), passing);
                Trigger(dialog, "btnOK");
            }
        });
        QCOMPARE(answers.texts, QStringList({"You must choose a receiver!", "There is no EID specified for the selected address!",
                                             "A valid requisitiondate is missing!"}));
        QCOMPARE(desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice' AND PatientID = 515 AND ToAddressID = 2601 AND ToPersonID = 2601"), 1);
        QCOMPARE(InvoiceStateImage(TEconomyDk::GetInvoice(10001)), diSent);

        List(*batch).UncheckAll();
        TestPrinter::Confirm();
        batch->Print();
        QVERIFY2(printer.words.contains("Holm, Per") && !printer.words.contains("To be handled"), qPrintable(printer.words));     // it has no panel

        // The layout of yesterday names a batch that the program no longer has.
        const QString stored = batch->commandText;
        desk.Show(0, 0);
        QCOMPARE(desk.Open<TZVFrame>(stored)->windowTitle(), "Invoices (DK)");
    }

    void aBatchKeepsWhoIsResponsibleWhenAWrongAgreementIsCorrected()
    {
        Desk desk;
        desk.clinic.Run("DELETE FROM EDkAgreementUser WHERE AgreementID <> 1 AND UserID = 14");
        QString responsible;
        InDialog(*desk.Bills(), "btnBatchInvoicing", [&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cbxResponsible", "Karin Ek") && Type(dialog, "cbxAgreement", "Privat") && Type(dialog, "cbxAgreement", "Nord"));
            responsible = dialog.findChild<QComboBox *>("cbxResponsible")->currentText();
            Trigger(dialog, "btnCancel");
        });
        QCOMPARE(responsible, "Karin Ek");
    }

    // Nobody could add the next visit's article to them any more.
    void aBatchLeavesOutAndNamesWhatIsToBeCompleted()
    {
        Desk desk;
        Answers answers;
        InDialog(*desk.Bills(), "btnBatchInvoicing", [](QWidget &dialog) {
            Type(dialog, "edtFrom", June(6));
            Type(dialog, "edtTo", June(12));
            Trigger(dialog, "btnOK");
        });
        QCOMPARE(answers.texts, QStringList("These bills are still to be completed, so they are not invoiced:\r\n2024-06-12 20130512-T011 Holm, Per"));
        QCOMPARE(desk.clinic.Value("SELECT GROUP_CONCAT(EDkBillID) FROM EDkInvoiceBill WHERE EDkInvoiceID >= 10000").toString(), "3");
    }

    void invoicesOfADebtor()
    {
        Desk desk;
        Ask(&IEDkClient::CreateInvoiceBatch, Today(), sinceEver, Today(), 1, UserDataID(100012));
        desk.clinic.Run("UPDATE EDkPatientData SET HealthInsuranceGroup = '2' WHERE PatientID = 4711");
        desk.clinic.Run("UPDATE EDkInvoice SET AddressID = 2602 WHERE EDkInvoiceID = 10001");
        auto *const invoices = desk.Invoices();
        auto *const debtor = invoices->findChild<QComboBox *>("cbxDebitor");
        debtor->setCurrentText("Patients, group 2");
        QCOMPARE(Shown(*invoices, 3), "Holm, Per");
        debtor->setCurrentText("Patient");                  // but nobody is chosen
        QCOMPARE(debtor->currentText() + ": " + Shown(*invoices, 3), "Patients, group 2: Holm, Per");
        debtor->setCurrentText("Address");
        invoices->findChild<QComboBox *>("cbxAddress")->setCurrentText("Kommunen");
        QCOMPARE(Shown(*invoices, 3), "Nilsson, Maria");
        invoices->findChild<QPushButton *>("btnClear")->click();
        QCOMPARE(Shown(*invoices, 3), "Nilsson, Maria|Holm, Per");
    }

    void aCardReadLoadsThatPatientsList()
    {
        Desk desk;
        TZVParty *const myWork = desk.Show(0, 0).GetParty();
        TZVdaModule reader(nullptr, {miCardReader});
        reader.SetParty(myWork);
        reader.Events().SetModuleID(miCardReader);
        auto *const bills = desk.BillsOf(per);
        desk.clinic.Run("UPDATE EDkBill SET BillDate = '2020-01-01T10:00:00.000' WHERE EDkBillID = 5");
        for (const auto &[patient, shown] : {std::pair(maria, "5|4|2|1"), {per, "4|2|1|5"}}) {
            const auto news = myWork->WriteExchangeParty();
            news.Appointment().AppointmentDetail().Add().Patient().Add().SetID(patient);
            reader.Events().PostNewWithData(news.OwnerDocument().XML());
            QTest::qWait(20);
            QTRY_COMPARE(Shown(*bills, billId), shown);
        }
    }

    void aFailedSendingMakesNoSecondInvoice()
    {
        Desk desk;
        auto *const bills = desk.BillsOf(maria);
        Answers answers;
        InDialog(*bills, "btnSendInvoice", [&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cbxReceiverAdress", "Region Nord") && Type(dialog, "edRequisitionDate", June(15)));
            for (const bool active : {false, true}) {
                desk.clinic.Run("UPDATE MessageType SET Active = ?", {active});
                Trigger(dialog, "btnOK");
                QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 515 AND SentDate IS NULL"), active ? 0 : 1);
            }
        });
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 515"), 1);
        QCOMPARE(desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'"), 1);
    }

    void anInvoiceWhoseAnswerIsLostIsSentByTheNextOK()
    {
        Desk desk;
        auto *const bills = desk.BillsOf(maria);
        const Answers answers;
        InDialog(*bills, "btnSendInvoice", [&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cbxReceiverAdress", "Region Nord") && Type(dialog, "edRequisitionDate", June(15)));
            int calls = 0;
            const auto server = CoEDkClient::Provide({});
            const auto end = qScopeGuard([&] { RemoteClasses::Provide(IEDkClient::remoteName, server); });
            RemoteClasses::Provide(IEDkClient::remoteName, [&](const QString &host) {
                if (++calls == 2) {         // the first one reads the articles
                    TEconomyDk::CreateInvoice({.agreementID = 1, .patientID = PatientID(maria), .responsible = UserDataID(100012), .invoiceDate = Today()}, {3});
                    throw AnswerLost(erNotConnected, "Look");
                }
                return server(host);
            });
            Trigger(dialog, "btnOK");
            QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 515 AND SentDate IS NULL"), 1);
            Trigger(dialog, "btnOK");
        });
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 515 AND SentDate IS NOT NULL"), 1);
        QCOMPARE(desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'"), 1);
    }

    void anInvoiceThatAColleagueSendsMeanwhileIsSentOnce()
    {
        Desk desk;
        const DkInvoice maries{.agreementID = 1, .patientID = PatientID(maria), .responsible = UserDataID(100012), .invoiceDate = Today()};
        const DkInvoice listed = TEconomyDk::GetInvoice(TEconomyDk::CreateInvoice(maries, {3}));
        auto *const invoices = desk.Invoices();
        Answers answers;
        const auto sent = [&] { return desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'"); };
        const auto send = [&](const std::function<void()> &meanwhile) {
            InDialog(*invoices, "btnSendInvoice", [&](QWidget &dialog) {
                QVERIFY(Type(dialog, "cbxReceiverAdress", "Region Nord") && Type(dialog, "edRequisitionDate", June(15)));
                meanwhile();
                Trigger(dialog, "btnOK");
            });
        };
        send([&] { TEconomyDk::SendInvoice(listed, AddressID(2601), 0, Today(), "7"); });
        QCOMPARE(answers.texts, QStringList("This invoice has been sent meanwhile, so it was not sent again."));
        QCOMPARE(sent(), 1);
        QCOMPARE(Shown(*invoices, 3), "");
        TickState(*invoices, 2);
        QTRY_COMPARE(Shown(*invoices, 3), "Nilsson, Maria");
        send([] {});
        QCOMPARE(sent(), 2);
    }

    void aCollectiveBillOfAWeek()
    {
        Desk desk;
        Answers answers{mrOk, mrNo, mrYes, mrOk, mrYes};
        auto *const bills = desk.Bills();
        const QString claimed = "EDkBill b JOIN EDkCollectiveBill c ON c.EDkCollectiveBillID = b.EDkCollectiveBillID";
        const int before = desk.Count(claimed);
        InDialog(*bills, "btnCollectiveBill", [&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cbxAgreement", "Privat") && !dialog.findChild<QSpinBox *>("spnWeek")->isEnabled());
            Trigger(dialog, "btnOK");
            QVERIFY(Type(dialog, "cbxAgreement", "Nord"));
            dialog.findChild<QSpinBox *>("spnWeek")->setValue(23);
            const QString eid = desk.clinic.Value("SELECT Eid FROM Unit WHERE UnitID = 3").toString();
            Trigger(dialog, "btnOK");
            desk.clinic.Run("UPDATE Unit SET Eid = '' WHERE UnitID = 3");
            Trigger(dialog, "btnOK");
            QCOMPARE(desk.Count(claimed), before);      // what did not leave was not formed
            desk.clinic.Run("UPDATE Unit SET Eid = ? WHERE UnitID = 3", {eid});
            Trigger(dialog, "btnOK");
        });
        QCOMPARE(answers.texts.size(), 5);
        QCOMPARE(answers.texts[0], "Selected agreement requires a selected adress!");
        QVERIFY2(answers.texts[1].endsWith(":\r\n19940107-T066 Nilsson, Maria\r\n\r\nForm it anyway?"), qPrintable(answers.texts[1]));
        QCOMPARE(desk.Count(claimed + " WHERE c.MsgOutID > 2601"), 3);

        SetNow(QDate(2024, 12, 30));
        desk.session.ticket = desk.clinic.Open();
        const QString firstWeek = WeekDatesText(2025, 1);
        TfrmEconomyDkModal_Collective_Bill dialog(nullptr, desk.Module(), 1);
        QCOMPARE(dialog.findChild<QLabel *>("lblWeekDates")->text(), firstWeek);
        dialog.findChild<QComboBox *>("cbxAgreement")->setCurrentText("Privat");
        QCOMPARE(dialog.findChild<QSpinBox *>("spnYear")->value(), 2024);
        TfrmEconomyDkPatientBills list(nullptr);
        list.findChild<QComboBox *>("cbxDateSelection")->setCurrentText("Week");
        QCOMPARE(list.findChild<QLabel *>("lblWeekDates")->text(), firstWeek);
    }

    void anAppointmentLeadsToABill()
    {
        Desk desk;
        desk.Show(0, 0);
        const auto handOver = [&](int patient, const char *visit = "45456.375") {         // 13 June
            const auto *const frame = desk.Open<TZVFrame>(QString("miEconomyDk;mcOverView;-1:ModuleOrigin|116:PatientID|%1:AppStart|%2").arg(patient).arg(visit));
            return frame ? frame->GetCommandParams() : QString();
        };
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 4711 WHERE PatientID = 515");        // they are one person
        for (const auto &[patient, who] : {std::pair(per, "Holm, Per  20130512-T011"), {maria, "Nilsson, Maria  19940107-T066"}}) {
            AnswerDialog([&, who](QWidget &dialog) {
                const QString rows = dialog.windowTitle() + ": " + Shown(dialog, 0);
                Trigger(dialog, "btnCancel");
                QCOMPARE(rows, QString("Choose Bill   %1: [New Bill]|").arg(who) + June(13) + '|' + June(12));
            });
            QCOMPARE(handOver(patient), "");
        }
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = NULL WHERE PatientID = 515");
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QCOMPARE(handOver(per), "vsEdit:5:Module|MyWorkBill:Patient|4711");
        QCOMPARE(handOver(maria), "vsNew:-1:Module|MyWorkBill:Patient|515");
        desk.clinic.Run("UPDATE EDkBill SET Closed = '2024-06-13' WHERE EDkBillID = 4");
        QCOMPARE(handOver(per), "vsEdit:5:Module|MyWorkBill:Patient|4711");
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QCOMPARE(handOver(per, "45457.375"), "vsNew:-1:Module|MyWorkBill:Patient|4711");

        desk.clinic.Run("UPDATE EDkBill SET Closed = '2024-06-13' WHERE EDkBillID = 5");           // as when the agreement completes them at once
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QCOMPARE(handOver(per), "vsEdit:5:Module|MyWorkBill:Patient|4711");
        QCOMPARE(handOver(per, "45457.375"), "vsNew:-1:Module|MyWorkBill:Patient|4711");
    }

    void theDefaultAgreementIsOneEverywhere()
    {
        Desk desk;
        auto *const bills = desk.Bills();
        TZVEconomyDkData &module = desk.Module();
        QWidget place;
        new QHBoxLayout(&place);
        for (int twice = 0; twice < 2; ++twice)
            ExecuteIn(*module.findChild<QAction *>("act1ADefaultAgreement"), &place);
        QCOMPARE(place.findChildren<QComboBox *>().size(), 1);
        auto *const onToolBar = place.findChild<QComboBox *>(), *const ofList = bills->findChild<QComboBox *>("cbxAgreement");
        delete new TZVEconomyDkData(nullptr);           // as when a casebook is closed
        QVERIFY(Type(place, "cbxDefaultAgreement", "Privat"));
        QTRY_COMPARE(ofList->currentText(), "Privat");

        const std::unique_ptr<QWidget> made(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand(miEconomyDk, mcSettings)));
        auto &page = static_cast<TZVSettingsFrame &>(*made);
        page.LoadSettings();
        QCOMPARE(page.findChild<QComboBox *>()->currentText(), "Privat");
        page.findChild<QComboBox *>()->setCurrentText("Nord");
        page.SaveSettings();
        QCOMPARE(onToolBar->currentText(), "Nord");
        QTRY_COMPARE(Shown(*bills, billId), "5|4|3|2|1");
    }
};

TEST_CLASS(TestDanishBillLists)
#include "dkbilllists.moc"
