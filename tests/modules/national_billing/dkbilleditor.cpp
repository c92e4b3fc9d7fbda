#include "controls/addresscards.h"
#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/facade/answerlost.h"
#include "core/facade/errors.h"
#include "formats/messages/moduledataexchange.h"
#include "frames/patientstyles.h"
#include "modules/national_billing/bills/bill_edit.h"
#include "modules/national_billing/bills/bill_lines.h"
#include "modules/national_billing/bills/billvalidation.h"
#include "modules/national_billing/bills/dkpatientdata.h"
#include "modules/national_billing/bills/dkreferrals.h"
#include "tests/modules/national_billing/dkdesk.h"

namespace {
using L = DkBillLines;
constexpr int per = 4711, maria = 515;

struct BillDesk : DanishDesk {
    explicit BillDesk(const QString &command = "mcNew;vsNew:-1:Module|PatientBill")
    {
        Show(per);
        Reopen(command);
    }
    void Reopen(const QString &command) { edit = Run<TfrmEconomyDkEditBill>(command); }
    TZVTreeList &Grid() const { return *edit->findChild<TZVTreeList *>("sgArticles"); }
    bool Add(const QString &number) const { return TypeCell(Grid(), Grid().GetRowCount() - 2, L::clNo, number); }
    int LineCount() const { return Grid().GetRowCount() - 2; }
    QString Card() const { return edit->findChild<TZVAddressCard *>("PatientDataCard")->GetValue("PatientCardStatus"); }
    QString Chosen(const char *combo) const { return edit->findChild<QComboBox *>(combo)->currentText(); }
    void Key(int row, int column, Qt::Key key) const
    {
        static_cast<CheckedGrid &>(Grid()).GoTo(row, column);
        QTest::keyClick(Grid().SubTreeList, key);
    }
    // Reimbursement, patient fee, alternative fee and fee with VAT; behind the last row the total.
    QString Money(int row) const
    {
        QStringList texts;
        for (int column = L::clReimbursement; column <= L::clIncludingTax; ++column)
            texts << Grid().GetRow(row)->GetText(column);
        if (row > LineCount())
            texts << edit->findChild<QLabel *>("sgTotal")->text();
        for (QString &text : texts)
            text = text.isEmpty() ? "-" : QString::number(ReadAmount(text)->ToDouble());
        return texts.join(' ');
    }
    void ReadCard(int patient)
    {
        clinic.Run("INSERT INTO CardReaderLogg (CRID, PatientID, UnitID, Created) VALUES (?, ?, 3, ?)", {patient + 90000, patient, Now()});
        const auto news = NewZRKModuleDataExchange();
        news.Appointment().AppointmentDetail().Add().Patient().Add().SetID(patient);
        struct Reader : ModuleListener {
            bool IsActive() const override { return true; }
            TZVParty *OwnParty() const override { return &myWork; }
            mutable TZVParty myWork;
        } reader;
        reader.Events().SetModuleID(miCardReader);
        reader.Events().PostNewWithData(news.OwnerDocument().XML());
        QTest::qWait(1);
    }

    QPointer<TfrmEconomyDkEditBill> edit;
};
}

class TestDanishBillEditor : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVEconomyDkData>(); }

    void amountsFollowBenefitFeeAndQuantity()
    {
        BillDesk desk;
        QCOMPARE(desk.Chosen("cbxAgreement"), "Nord");
        QVERIFY(!IsOn(*desk.edit, "btnSave"));
        QVERIFY(desk.Add("2101"));
        QCOMPARE(desk.Grid().GetSelectedRow(), 1);
        QCOMPARE(desk.Money(0), "120 200 - 250");
        QCOMPARE(desk.Money(2), "120 200 - 250 320");
        desk.Key(0, L::clBenefit, Qt::Key_Space);
        QCOMPARE(desk.Money(2), "- 320 - 400 320");
        QVERIFY(!IsOn(*desk.edit, "btnComplete"));
        QVERIFY(TypeCell(desk.Grid(), 0, L::clAlternativeFee, "100"));
        QCOMPARE(desk.Money(2), "- 320 100 125 100");
        desk.Key(0, L::clNo, Qt::Key_Space);                    // from any cell that takes no text
        QCOMPARE(desk.Money(0), "120 200 - 250");
        desk.Key(0, L::clBenefit, Qt::Key_Space);
        QCOMPARE(desk.Money(2), "- 320 100 125 100");           // what was typed for this case
        desk.Key(0, L::clBenefit, Qt::Key_Space);
        QCOMPARE(desk.Money(0), "120 200 - 250");

        QVERIFY(TypeCell(desk.Grid(), 0, L::clQuantity, "0", Qt::Key_unknown));
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        QCOMPARE(desk.Count("EDkBill"), 6);
        QTest::qWait(1);
        QTest::keyClicks(desk.Grid().SubTreeList->indexWidget(desk.Grid().SubTreeList->currentIndex()), "3");
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        QTRY_VERIFY(!desk.edit);
        QCOMPARE(desk.Count("EDkBill b JOIN EDkPatientArticle l ON l.EDkBillID = b.EDkBillID WHERE b.EDkBillID > 6 AND PatientID = 4711 AND Closed IS NULL "
                            "AND PatientCardStatus IS NULL AND ReferralID IS NULL AND Quantity = 3 AND Reimbursement = 1200000 AND PatientFee = 2000000"), 1);
    }

    void whatIsTypedOverAFixedCellChangesNoOther()
    {
        BillDesk desk;
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Privat") && desk.Add("6001"));
        for (const int column : {L::clNo, L::clIncludingTax}) {
            desk.Key(0, column, Qt::Key_3);
            QVERIFY(!desk.Grid().SubTreeList->findChild<QLineEdit *>());
        }
        desk.Key(0, L::clNo, Qt::Key_F2);
        QVERIFY(desk.Grid().SubTreeList->findChild<QLineEdit *>());
        desk.Grid().CancelCell();
        desk.Key(1, L::clIncludingTax, Qt::Key_6);              // the row in which the next article is looked up
        QVERIFY(desk.Grid().SubTreeList->findChild<QLineEdit *>());
    }

    void lookUpAndCardStatus()
    {
        BillDesk desk;
        Answers answers{mrOk, mrYes, mrYes};
        QVERIFY(desk.Add("77"));
        QCOMPARE(answers.texts, QStringList("No such ArticleCode or ArticleNr"));
        QCOMPARE(desk.Grid().SubTreeList->findChild<QLineEdit *>()->text(), "77");
        desk.Grid().CancelCell();
        const auto choose = [&](int column, const QString &typed, int offered) {
            QVERIFY(TypeCell(desk.Grid(), desk.LineCount(), column, typed));
            auto *const menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            QVERIFY(menu);
            QCOMPARE(menu->actions().size(), offered);
            QTest::keyClick(menu, Qt::Key_Return);
        };
        choose(L::clNo, "21", 2);
        choose(L::clNo, "230", 1);
        QCOMPARE(desk.Card(), "Telephone");
        QVERIFY(!IsOn(*desk.edit, "btnPatientCard"));
        desk.Key(1, L::clNo, Qt::Key_Delete);
        QCOMPARE(answers.texts.last(), "Delete row with code TLF?");
        QCOMPARE(desk.Card(), "Unknown");

        desk.ReadCard(maria);
        QCOMPARE(desk.Card(), "Unknown");
        desk.ReadCard(per);
        QCOMPARE(desk.Card(), "Registered");
        choose(L::clText, "tele", 1);
        desk.Key(1, L::clNo, Qt::Key_Delete);
        QCOMPARE(desk.Card(), "Registered");
        QCOMPARE(desk.LineCount(), 1);

        desk.clinic.Run("UPDATE EDkArticleCode SET ArticleText = 'Telefon', ArticleTextFold = 'telefon' WHERE ArticleNr = 4001");
        choose(L::clText, "telefon", 2);                        // "Telefonkonsultation" has the lower number
        QCOMPARE(desk.Grid().GetRow(1)->GetText(L::clText), "Telefon");
    }

    void articlesStandOnTheDayOfTheirBill()
    {
        BillDesk desk;
        const auto days = [&] { return desk.Grid().GetRow(0)->GetText(L::clDate) + ' ' + desk.Grid().GetRow(1)->GetText(L::clDate); };
        const auto shown = [](int day) { return DateToDisplayString(false, QDate(2024, 5, day)); };
        QVERIFY(desk.Add("2101") && Type(*desk.edit, "edtDate", shown(20)) && desk.Add("2501"));
        QCOMPARE(days(), shown(20) + ' ' + shown(20));
        QCOMPARE(desk.Grid().GetRow(1)->GetText(L::clTime), TimeToShortString(Now()));
        QVERIFY(Type(*desk.edit, "edtDate", DateToDisplayString(false, Today())) && Type(*desk.edit, "edtDate", shown(21)));
        QCOMPARE(days(), shown(21) + ' ' + shown(21));
        QVERIFY(TypeCell(desk.Grid(), 0, L::clDate, shown(7)) && Type(*desk.edit, "edtDate", shown(22)));
        QCOMPARE(days(), shown(7) + ' ' + shown(22));
        QVERIFY(Type(*desk.edit, "edtDate", shown(7)) && Type(*desk.edit, "edtDate", shown(22)));
        QCOMPARE(days(), shown(7) + ' ' + shown(22));
    }

    void aDeletedTimeIsNotMidnight()
    {
        BillDesk desk;
        QVERIFY(desk.Add("2101"));
        QVERIFY(Type(*desk.edit, "edtTime", "08:01") && Type(*desk.edit, "edtTime", "") && Trigger(*desk.edit, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT BillDate FROM EDkBill ORDER BY EDkBillID DESC").toString().section('T', 1).left(5), "08:01");
    }

    void refusalsStoreNothing()
    {
        BillDesk desk;
        Answers answers;
        QVERIFY(desk.Add("2501"));
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        QVERIFY(desk.Add("2101") && desk.Add("2101"));
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        QVERIFY(TypeCell(desk.Grid(), 0, L::clTime, "08:06"));
        desk.Grid().CancelCell();
        QVERIFY(Type(*desk.edit, "edtTime", "08:06"));
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        const QString future = "Date and time in the future is not allowed";
        QCOMPARE(answers.texts,
                 QStringList({"No main article", "More than once on one day: 2101\r\n\r\nDo you want to save despite this warning?", future,
                              future}));
        QCOMPARE(desk.Count("EDkBill"), 6);
    }

    void anotherAgreementTakesLinesAndReferral()
    {
        BillDesk desk("mcEdit;vsEdit:5:Module|PatientBill");
        Answers answers{mrNo, mrYes};
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Privat"));
        QCOMPARE(desk.Chosen("cbxAgreement"), "Nord");
        QVERIFY(desk.LineCount() == 1 && !desk.edit->HasUnsavedChanges());
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Privat"));
        QVERIFY(!desk.edit->findChild<QAction *>("btnComplete")->isVisible());
        QVERIFY(desk.Add("6001"));
        QVERIFY(Trigger(*desk.edit, "btnSave"));
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(desk.Count("EDkBill WHERE EDkBillID = 5 AND AgreementID = 2 AND SpecialityNr = '60' AND Closed IS NOT NULL "
                            "AND ReferralID IS NULL AND ReferralDate IS NULL"), 1);
        QCOMPARE(desk.Text("SELECT SUM(ArticleNr) FROM EDkPatientArticle WHERE EDkBillID = 5"), "6001");
    }

    void anotherAgreementWithAnotherCodeAsksOnceForBoth()
    {
        BillDesk desk;
        desk.clinic.Run("UPDATE EDkAgreementSpeciality SET SpecialityNr = '58' WHERE AgreementID = 2");
        desk.clinic.Run("UPDATE EDkAgreement SET DefaultInconvienienceCode = '010' WHERE AgreementID = 2");
        desk.Reopen("mcEdit;vsEdit:5:Module|PatientBill");
        Answers answers{mrNo, mrYes};
        const auto head = [&] { return desk.Chosen("cbxAgreement") + ' ' + desk.Chosen("cbxInconvienienceCode").left(3) + ' ' + QString::number(desk.LineCount()); };
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Privat"));
        QCOMPARE(head(), "Nord 000 1");
        QVERIFY(!desk.edit->HasUnsavedChanges());
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Privat"));
        QCOMPARE(head(), "Privat 010 0");
        QCOMPARE(answers.texts.size(), 2);
    }

    void aBillKeepsItsDoctorWhenAWrongAgreementIsCorrected()
    {
        BillDesk desk;
        desk.clinic.Run("DELETE FROM EDkAgreementUser WHERE AgreementID <> 1 AND UserID = 14");
        QVERIFY(Type(*desk.edit, "cbxUser", "Karin Ek") && Type(*desk.edit, "cbxAgreement", "Privat"));
        QCOMPARE(desk.Chosen("cbxUser"), "");
        QVERIFY(Type(*desk.edit, "cbxAgreement", "Nord"));
        QCOMPARE(desk.Chosen("cbxUser"), "Karin Ek");
    }

    void anEveningStaysOneWhoeverPays()
    {
        BillDesk desk;
        QVERIFY(Type(*desk.edit, "cbxInconvienienceCode", "010 Aften og weekend") && Type(*desk.edit, "cbxAgreement", "Privat"));
        QCOMPARE(desk.Chosen("cbxAgreement") + ' ' + desk.Chosen("cbxInconvienienceCode"), "Privat 010 Aften og weekend");
    }

    void savedTwiceIsOneBillWithTheRemainingLines()
    {
        BillDesk desk;
        const Answers answers{mrYes};
        QVERIFY(desk.Add("2101") && desk.Add("2501") && desk.Add("4001"));
        QVERIFY(desk.edit->Save());
        desk.Key(0, L::clNo, Qt::Key_Delete);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*desk.edit, "btnComplete"));
        QCOMPARE(desk.Count("EDkBill WHERE EDkBillID > 6 AND Closed IS NOT NULL"), 1);
        const auto lines = FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, desk.Text("SELECT MAX(EDkBillID) FROM EDkBill").toInt()));
        QCOMPARE(lines.size(), 2);
        QVERIFY(lines[0].articleNr == 2501 && !lines[0].patientFee && !lines[0].mainArticle && lines[1].articleNr == 4001 && !lines[1].reimbursement);
    }

    void linesOfTwoEditorsAreNeverMixed()
    {
        BillDesk desk("mcEdit;vsEdit:4:Module|PatientBill");
        Answers answers{mrYes};
        QVERIFY(desk.Add("4001") && desk.edit->Save());
        const QPointer slower = desk.edit;
        QVERIFY(TypeCell(desk.Grid(), 0, L::clQuantity, "3"));
        desk.Show(0, 0);
        desk.Reopen("mcEdit;vsEdit:4:Module|MyWorkBill");
        desk.Key(0, L::clNo, Qt::Key_Delete);
        QVERIFY(desk.edit->Save());
        QVERIFY(!slower->Save() && slower->HasUnsavedChanges());
        QVERIFY(answers.texts.last().contains("somebody else has changed"));
        QCOMPARE(desk.Text("SELECT SUM(ArticleNr * Quantity) FROM EDkPatientArticle WHERE EDkBillID = 4"), "4001");
    }

    void viewChangesOnlyTheCardAndKeepsToTheListsRule()
    {
        BillDesk desk("mcView;vsView:4:Module|PatientBill");
        QVERIFY(!desk.Add("2101"));
        desk.edit->findChild<QMenu *>("ppmPatientCard")->actions().at(3)->trigger();
        QCOMPARE(desk.Text("SELECT PatientCardStatus FROM EDkBill WHERE EDkBillID = 4"), "3");
        desk.clinic.Run("UPDATE EDkBill SET Created = ? WHERE EDkBillID = 5", {Now()});
        desk.Reopen("mcView;vsView:5:Module|PatientBill");
        desk.ReadCard(per);
        QCOMPARE(desk.Card(), "Registered");
        QCOMPARE(desk.Text("SELECT PatientCardStatus FROM EDkBill WHERE EDkBillID = 5"), "0");

        desk.Reopen("mcView;vsView:4:Module|PatientBill");
        QVERIFY(Trigger(*desk.edit, "btnEdit"));
        QVERIFY(!desk.edit->HasUnsavedChanges() && desk.Add("2501") && desk.edit->Save());
        QCOMPARE(desk.Text("SELECT PatientCardStatus FROM EDkBill WHERE EDkBillID = 4"), "3");

        desk.Show(516);
        for (const char *const command : {"mcView;vsView:6:Module|PatientBill", "mcEdit;vsEdit:6:Module|PatientBill"}) {
            desk.Reopen(command);
            QVERIFY(!IsOn(*desk.edit, "btnEdit") && !desk.Add("2101"));
        }
    }

    void aCasebookRefusesTheBillOfAnotherPatient()
    {
        DanishDesk desk;
        desk.Show(maria);
        for (const char *const command : {"mcEdit;vsNew:-1:Module|MyWorkBill:Patient|4711", "mcEdit;vsEdit:4:Module|MyWorkBill"})
            QVERIFY_THROWS_EXCEPTION(Error, desk.Run<TfrmEconomyDkEditBill>(command));

        const auto link = [&](const SqlValue &master) { desk.clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = 4711", {master}); };
        const auto owner = [&] { return desk.Text("SELECT PatientID FROM EDkBill WHERE BillDate LIKE '2024-06-13T14:30%'"); };
        link(maria);                    // he had not been known
        auto *const edit = desk.Run<TfrmEconomyDkEditBill>("mcEdit;vsEdit:5:Module|PatientBill");
        QVERIFY(Type(*edit, "edtTime", "14:30"));
        link(nullptr);                  // a colleague finds that they are two people
        QVERIFY_THROWS_EXCEPTION(Error, edit->Save());
        QVERIFY(edit->HasUnsavedChanges() && owner().isEmpty());
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        QVERIFY(Trigger(*edit, "btnPatientData"));
        QCOMPARE(refused, 1);
        SetErrorHandler({});
        link(maria);
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(owner(), "4711");
        QVERIFY(desk.Run<TfrmEconomyDkViewReferral>("mcView;vsView:1:Module|Referrals"));
    }

    void aFailedSendingLeavesOneBillAndOneInvoice()
    {
        BillDesk desk;
        const Answers answers;
        QVERIFY(desk.Add("2101"));
        desk.clinic.Run("UPDATE Unit SET EID = '' WHERE UnitID = 3");
        int failures = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++failures; });
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "cbxReceiverAdress", "Region Nord");
            Type(dialog, "edRequisitionDate", DateToDisplayString(false, Today()));
            AnswerDialog([](QWidget &complete) { Trigger(complete, "btnOK"); });
            Trigger(dialog, "btnOK");
            Trigger(dialog, "btnOK");
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(Trigger(*desk.edit, "btnSendInvoice"));
        SetErrorHandler({});
        QCOMPARE(failures, 2);
        QTRY_VERIFY(!desk.edit);
        QCOMPARE(desk.Count("EDkBill"), 7);
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 4711 AND SentDate IS NULL"), 1);
    }

    void aNewBillWhoseAnswerIsLostIsStoredOnce()
    {
        BillDesk desk;
        const Answers answers;
        QVERIFY(desk.Add("2101"));
        const auto lastID = [&] { return desk.clinic.Value("SELECT Value FROM NextID WHERE Name = 'EDkBillID'").toInt(); };
        const int before = lastID();
        int stored = 0;
        const auto server = CoEDkClient::Provide({});
        const auto end = qScopeGuard([&] { RemoteClasses::Provide(IEDkClient::remoteName, server); });
        RemoteClasses::Provide(IEDkClient::remoteName, [&](const QString &host) {
            if (stored || lastID() == before)
                return server(host);
            stored = lastID();
            desk.clinic.Run("INSERT INTO EDkBill (EDkBillID, PatientID, AgreementID, Responsible, BillDate, Closed, CreatedBy) "
                            "SELECT ?, PatientID, AgreementID, Responsible, BillDate, BillDate, CreatedBy FROM EDkBill WHERE EDkBillID = 4", {stored});
            throw AnswerLost(erNotConnected, "Look");
        });
        int failures = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++failures; });
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "cbxReceiverAdress", "Region Nord");
            Type(dialog, "edRequisitionDate", DateToDisplayString(false, Today()));
            for (int twice = 0; twice < 2; ++twice) {
                AnswerDialog([](QWidget &complete) { Trigger(complete, "btnOK"); });
                Trigger(dialog, "btnOK");
            }
        });
        QVERIFY(Trigger(*desk.edit, "btnSendInvoice"));
        SetErrorHandler({});
        QCOMPARE(failures, 1);
        QTRY_VERIFY(!desk.edit);
        QCOMPARE(desk.Count("EDkBill"), 7);
        QCOMPARE(desk.Count(QString("EDkPatientArticle WHERE EDkBillID = %1").arg(stored)), 1);
        QCOMPARE(desk.Count(QString("EDkInvoiceBill x JOIN EDkInvoice i ON i.EDkInvoiceID = x.EDkInvoiceID WHERE x.EDkBillID = %1 "
                                    "AND i.SentDate IS NOT NULL").arg(stored)), 1);
    }

    void aFailedStampSendsNothingAgain()
    {
        BillDesk desk;
        Answers answers{mrYes};             // to the warning, which comes once
        QVERIFY(desk.Add("2101") && desk.Add("2101"));
        desk.clinic.Run("CREATE TRIGGER NoStamp BEFORE UPDATE OF SentDate ON EDkInvoice BEGIN SELECT RAISE(ABORT, 'busy'); END");
        int failures = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++failures; });
        AnswerDialog([&](QWidget &dialog) {
            Type(dialog, "cbxReceiverAdress", "Region Nord");
            Type(dialog, "edRequisitionDate", DateToDisplayString(false, Today()));
            AnswerDialog([](QWidget &complete) { Trigger(complete, "btnOK"); });
            Trigger(dialog, "btnOK");
            desk.clinic.Run("DROP TRIGGER NoStamp");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*desk.edit, "btnSendInvoice"));
        SetErrorHandler({});
        QCOMPARE(failures, 1);
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'"), 1);
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 4711 AND SentDate IS NOT NULL"), 1);
    }

    void feesThatTheMessageLeavesOutAreTold()
    {
        BillDesk desk;
        Answers answers{mrNo, mrYes};
        QVERIFY(desk.Add("2101") && desk.Add("4001"));
        AnswerDialog([&](QWidget &dialog) {
            Type(dialog, "cbxReceiverAdress", "Region Nord");
            Type(dialog, "edRequisitionDate", DateToDisplayString(false, Today()));
            AnswerDialog([](QWidget &complete) { Trigger(complete, "btnOK"); });
            for (const int sent : {0, 1}) {
                Trigger(dialog, "btnOK");
                QCOMPARE(desk.Count("MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'"), sent);
                QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 4711"), sent);        // until then the bill can be corrected
            }
        });
        QVERIFY(Trigger(*desk.edit, "btnSendInvoice"));
        QVERIFY(answers.texts.size() == 2 && answers.texts[1].contains("reimbursement: Attest."));
    }

    void anInvoiceWithoutArticlesIsNotSent()
    {
        BillDesk desk;
        const Answers answers;
        QVERIFY(desk.Add("4001"));
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "cbxReceiverAdress", "Region Nord");
            Type(dialog, "edRequisitionDate", DateToDisplayString(false, Today()));
            AnswerDialog([](QWidget &complete) { Trigger(complete, "btnOK"); });
            Trigger(dialog, "btnOK");
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(Trigger(*desk.edit, "btnSendInvoice"));
        QVERIFY(answers.texts.size() == 1 && answers.texts[0].contains("would be empty"));
        QCOMPARE(desk.Count("EDkInvoice WHERE PatientID = 4711"), 0);
    }

    void patientData()
    {
        BillDesk desk;
        Answers answers;
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "cbxAgreement", "Privat");
            Type(dialog, "edtBillStatisticValue", "ABCDE");
            Trigger(dialog, "btnOK");
            for (const char *const value : {"ABCDEFG", "ABCDEF"}) {
                Type(dialog, "edtBillStatisticValue", value);
                Trigger(dialog, "btnOK");
            }
        });
        QVERIFY(Trigger(*desk.edit, "btnPatientData"));
        QCOMPARE(answers.texts, QStringList({"Statistic value must be empty or 6 characters", "Bill statistic value can contain at most 6 characters."}));
        QCOMPARE(desk.edit->findChild<QLineEdit *>("edtStatisticValue")->text(), "ABCDEF");
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Type(*desk.edit, "edtStatisticValue", "GHIJKL") && Trigger(*desk.edit, "btnPatientData"));      // of this bill
        QCOMPARE(desk.edit->findChild<QLineEdit *>("edtStatisticValue")->text(), "GHIJKL");
        TRichView summary(nullptr, &PatientStyleSheet());
        AddPatientEconomySummary(summary, PatientID(maria));
        AddPatientEconomySummary(summary, PatientID(per));
        QCOMPARE(summary.toPlainText(), "Economy (Dk)\nBosat i regionen\nSikringsgruppe 1\nPrivat\nBill Statistic Value :ABCDEF");
        desk.Reopen("mcNew;vsNew:-1:Module|PatientBill:AgreementId|1");
        QCOMPARE(desk.Chosen("cbxAgreement"), "Privat");

        TfrmEconomyDkPatientAttributes page(nullptr);
        page.SetPatientID(PatientID(per));
        page.Activate();
        QTest::keyClick(page.findChild<QComboBox *>("cbxAgreement"), Qt::Key_Delete);
        QVERIFY(page.IsModified());
        page.Save();
        QCOMPARE(desk.Count("EDkPatientData WHERE AgreementID IS NULL"), 1);
    }

    void aNewOneInMyWorkIsNotThatOfThePatientBefore()
    {
        DanishDesk desk;
        for (const QString &begun : {"vsNew:-1:Module|PatientBill", "vsNew:-1:Module|Referrals"}) {
            auto *const edit = desk.Run<EditFrame>("mcNew;" + begun + ":Patient|515");
            QVERIFY2(edit->commandText.endsWith(begun), qPrintable(edit->commandText));        // what macros keep
            edit->SetCommandParams(begun);      // as when he was picked
            QVERIFY(!edit->MatchesCommand(TZVModuleParamCommand(begun)));
        }
    }

    void onlyAListedLibraryIsLoaded()
    {
        DanishDesk desk;
        Answers answers;
        QByteArray changed = Ask(&IEDkClient::GetValidationDll).Bytes("DLL") + '\0';
        desk.clinic.Run("UPDATE EDkValidationDll SET DLL = ?" + QString(Store::allRows), {changed});
        QVERIFY(!TEconomyDk().LoadValidationDll());
        desk.clinic.Run("DELETE FROM EDkValidationDll" + QString(Store::allRows));
        QVERIFY(!TEconomyDk().ValidateBill({}, {}));
        QCOMPARE(answers.texts, QStringList({"Could not load dll for validation of bill", "Dll for validation of bill is missing"}));

        QString information;
        QCOMPARE(ReadValidationResult("<Result><Severity>sevwarning</Severity></Result>", information), sevError);
        QCOMPARE(information, "'sevwarning' is not a Severity type string");
        QVERIFY_THROWS_EXCEPTION(Error, ReadValidationResult({}, information));
    }
};

TEST_CLASS(TestDanishBillEditor)
#include "dkbilleditor.moc"
