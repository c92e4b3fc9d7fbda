#include "core/base/dates.h"
#include "framework/errors.h"
#include "modules/national_billing/bills/checkedgrid.h"
#include "modules/national_billing/bills/dkarticle_edit.h"
#include "modules/national_billing/bills/dkarticles.h"
#include "modules/national_billing/bills/dkminis.h"
#include "modules/national_billing/bills/dkpayments.h"
#include "modules/national_billing/bills/dkreferrals.h"
#include "tests/modules/national_billing/dkdesk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/questions.h"

namespace {
const char articles[] = "mcOverView;-1:Module|Articles", referrals[] = "mcOverView;-1:Module|Referrals";

QString Live(QWidget &editor)
{
    QStringList names;
    for (const char *const name : {"cbxInconvenienceCode", "cbxSpeciality", "cbxArticleGroup", "chkMainArticle", "edtReimbursementBase",
                                   "edtPatientFee", "sgArticleCodes"})
        names << (editor.findChild<QWidget *>(name)->isEnabled() ? "+" : "-");
    return names.join("");
}

TZVTreeList &Codes(QWidget &editor) { return *editor.findChild<TZVTreeList *>("sgArticleCodes"); }

void Tick(ListFrame &list, const QList<int> &rows)
{
    for (const int row : rows) {
        list.TreeList->GetRow(row)->SetChecked(true);
        emit list.TreeList->SubTreeList->RowCheck(list.TreeList->GetRow(row));
    }
}

QString MiniRow(GridMini &mini, int row)
{
    auto &grid = *mini.findChild<TZVMiniStringGrid *>();
    return QStringList{grid.GetText(0, row), grid.GetText(1, row), grid.GetText(2, row), grid.GetText(3, row)}.join('|');
}
}

class TestDanishRegisters : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVEconomyDkData>(); }

    void aNewArticleByItsNumber()
    {
        DanishDesk desk;
        Answers answers;
        auto *const list = desk.Run<TfrmEconomyDkMyWorkArticles>(articles);
        QVERIFY(Trigger(*list, "btnNew"));
        QTest::qWait(1);
        const QPointer<QWidget> edit = desk.active->GetActiveFrame();
        QVERIFY(Type(*edit, "edtArticleNr", "4500"));
        QCOMPARE(Live(*edit), "+++++++");
        QVERIFY(Type(*edit, "edtReimbursementBase", "120") && Type(*edit, "edtPatientFee", "200"));
        QVERIFY(Type(*edit, "cbxInconvenienceCode", "010 Aften og weekend"));
        QCOMPARE(Live(*edit), "+++++-+");
        QVERIFY(Type(*edit, "edtArticleNr", "50000"));
        QCOMPARE(Live(*edit), "-------");
        QVERIFY(Trigger(*edit, "btnSave"));
        // A slip in number or code takes no amount away.
        QVERIFY(Type(*edit, "edtArticleNr", "4501") && Type(*edit, "cbxInconvenienceCode", "000 Dagtid"));
        QCOMPARE(edit->findChild<QLineEdit *>("edtReimbursementBase")->text() + edit->findChild<QLineEdit *>("edtPatientFee")->text(), "120200");
        QVERIFY(Type(*edit, "edtArticleNr", "12000") && Type(*edit, "edtPatientFee", "99,5"));
        QCOMPARE(Live(*edit), "-+-+-++");
        QVERIFY(Trigger(*edit, "btnSave"));
        QVERIFY(TypeCell(Codes(*edit), 0, 0, "AB1"));
        QCOMPARE(Codes(*edit).SubTreeList->currentIndex().column(), 1);
        QVERIFY(Trigger(*edit, "btnSave"));
        QVERIFY(TypeCell(Codes(*edit), 0, 1, "Attest, lang") && TypeCell(Codes(*edit), 1, 0, "ab1"));
        Codes(*edit).CancelCell();
        QCOMPARE(answers.texts,
                 QStringList({"Valid ArticleNr for local articles are 4000-4999, 10000-49999 and >= 51000!",
                              "A article must have at least one ArticleCode!",
                                             "A valid ArticleText must be specified!", "All ArticleCodes for the same article must be unique!"}));

        QCOMPARE(StoredInPart(desk.clinic, [&] { return static_cast<TZVFrame &>(*edit).Save(); }), "");
        QCOMPARE(edit->findChild<QLineEdit *>("edtReimbursementBase")->text(), "");      // else the next Save would store it
        static_cast<TZVFrame &>(*edit).CloseFrame();
        QTRY_VERIFY(!edit);
        QCOMPARE(desk.Count("EDkArticle WHERE ArticleNr = 12000 AND InconvenienceCode = '000' AND ArticleGroup = 'P' "
                            "AND PatientFee = 995000 AND ReimbursementBase IS NULL"), 1);
        QCOMPARE(desk.Text("SELECT ArticleText FROM EDkArticleCode WHERE ArticleNr = 12000"), "Attest, lang");
        QTRY_COMPARE(list->TreeList->GetRowCount(), 6);

        list->TreeList->SetSelectedRow(5);
        QVERIFY(!IsOn(*list, "btnEdit") && !IsOn(*list, "btnDelete"));
        QTest::keyClick(list->TreeList->SubTreeList, Qt::Key_Return);
        QTRY_VERIFY(qobject_cast<TfrmEconomyDkViewArticle *>(desk.active->GetActiveFrame()));
        QVERIFY(!IsOn(*desk.active->GetActiveFrame(), "btnEdit"));
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.active->GetActiveFrame()->Print();
        QCOMPARE(printer.jobs, 1);
        QVERIFY(printer.words.contains("12000") && printer.words.contains("AB1") && printer.words.contains("Attest,"));
    }

    void anAdministratorChangesAndDeletes()
    {
        DanishDesk desk("nils");
        Answers answers{mrYes, mrOk};
        TestPrinter printer;
        auto *const list = desk.Run<TfrmEconomyDkMyWorkArticles>(articles);
        Tick(*list, {0, 4});
        TestPrinter::Confirm();
        list->Print();
        QVERIFY(printer.words.contains("2101") && printer.words.contains("4001") && !printer.words.contains("2102"));
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers).value(1), "Do you want to delete selected registration?");
        QVERIFY2(answers.texts[1].contains("4001") != answers.texts[1].contains("2101"), qPrintable(answers.texts[1]));     // the local one alone
        QCOMPARE(desk.Text("SELECT SUM(ArticleNr) FROM EDkArticle"), QString::number(2101 + 2102 + 2301 + 2501 + 6001));

        list->TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(*list, "btnEdit"));
        QTest::qWait(1);
        QWidget &edit = *desk.active->GetActiveFrame();
        QCOMPARE(Live(edit), "------+");
        static_cast<CheckedGrid &>(Codes(edit)).GoTo(0, 1);
        QTest::keyClick(Codes(edit).SubTreeList, Qt::Key_Insert);
        QCOMPARE(Codes(edit).GetRow(1)->GetText(0), "TLF");
        QVERIFY(TypeCell(Codes(edit), 0, 0, "T2") && TypeCell(Codes(edit), 0, 1, "Telefon", Qt::Key_unknown) && Trigger(edit, "btnSave"));
        QCOMPARE(desk.Count("EDkArticleCode WHERE ArticleNr = 2301"), 2);

        list->findChild<QLineEdit *>("edtArticleCode")->setText("KO");
        list->Refresh();
        QCOMPARE(list->findChild<QLineEdit *>("edtArticleCode")->selectedText(), "%");
        QCOMPARE(list->TreeList->GetRowCount(), 2);
    }

    void referralsAreWrittenAndDeleted()
    {
        DanishDesk desk;
        Answers answers{mrOk, mrOk, mrOk};
        auto *const list = desk.Run<TfrmEconomyDkMyWorkReferrals>(referrals);
        auto *const edit = desk.Run<TfrmEconomyDkEditReferral>("mcNew;vsNew:-1:Module|Referrals:Patient|515");
        QVERIFY(Type(*edit, "edtAgreementNr", "080999") && Type(*edit, "cbxReferralType", "9, Anden henvisning") && Type(*edit, "memReferralTypeText", " "));
        QVERIFY(!IsOn(*edit, "btnSave"));
        QVERIFY(Type(*edit, "memReferralTypeText", "Skolelæge") && Type(*edit, "cbxAgreement", "Privat") && Type(*edit, "cbxAgreement", "Nord"));
        QVERIFY(Type(*edit, "edtReceived", DateToDisplayString(false, Today().AddDays(-1))) && !IsOn(*edit, "btnSave"));
        QVERIFY(Type(*edit, "edtReceived", DateToDisplayString(false, Today())) && edit->Save());
        QVERIFY(Type(*edit, "edtCareliable", "Lægen") && Trigger(*edit, "btnSave"));
        QCOMPARE(desk.Count("EDkReferral WHERE PatientID = 515 AND ReferralTypeID = 2 AND ReferralTypeText = 'Skolelæge'"), 1);
        QTRY_COMPARE(list->TreeList->GetRowCount(), 2);

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY(printer.words.contains("Skolelæge") && printer.words.contains("Søren Møller") && printer.words.contains("From: "));
        InstallErrorHandler();
        Tick(*list, {0, 1});
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(!printer.words.contains("From: "), qPrintable(printer.words));         // these rows the user has chosen himself
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(answers.texts.last(), "Can not delete referral because it is referenced by one or more bills");
        QCOMPARE(desk.Count("EDkReferral"), 2);
        list->TreeList->GetRow(list->TreeList->FindRow(5, "080123"))->SetChecked(false);
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(desk.Count("EDkReferral"), 1);
    }

    void paymentsAndMinis()
    {
        DanishDesk desk;
        auto *const payments = desk.Run<TfrmEconomyDkMyWorkPayments>("mcOverView;-1:Module|Payments");
        QCOMPARE(payments->TreeList->GetRow(0)->GetText(4), "Cash");
        QVERIFY(!IsOn(*payments, "btnView"));
        TfrmEconomyDkMiniBillsToDo toDo(nullptr);
        TfrmEconomyDkMiniTurnOver turnOver(nullptr);
        toDo.LoadData();
        turnOver.LoadData();
        QCOMPARE(MiniRow(toDo, 1) + ' ' + MiniRow(toDo, 2), "Nord|2|5|3 Privat|0|0|0");
        QCOMPARE(MiniRow(turnOver, 5).section('|', 1, 1), MoneyText(Amount(11)));

        // A bill completed in a casebook
        toDo.SetModuleID(miEconomyDk);
        toDo.show();
        desk.clinic.Run("UPDATE EDkBill SET Closed = BillDate WHERE EDkBillID = 4");
        desk.Show(4711).GetParty()->FindModule(miEconomyDk)->PostPrivateUpdate(dpBills);
        QTRY_COMPARE(MiniRow(toDo, 1), "Nord|1|5|4");
    }
};

TEST_CLASS(TestDanishRegisters)
#include "dkregisters.moc"
