#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"

namespace {
const EconomyFrame::Parameters builders{{"EcModuleID", "1"}, {"AddressID", "21"}};
}

class TestCompanyInvoices : public QObject {
    Q_OBJECT
private slots:
    void theTickedArticlesBecomeOneInvoice()
    {
        LedgerDesk siv;
        Answers answers;
        siv.desk.clinic.Run("UPDATE TrMain SET AddressID = 21 WHERE TrMainID = 1");     // paid in cash: no invoice
        EconomyFrame *const frame = siv.Show("CompanyInvoice", builders);
        QCOMPARE(frame->windowTitle(), "Company invoice - Byggbolaget - Kassan");
        QVERIFY(Trigger(*frame, "btnPrintArticle"));
        QVERIFY(siv.printer.words.contains("Hälsokontroll") && siv.printer.words.contains("Byggbolaget") && !siv.printer.words.contains("800"));

        QString offered;
        siv.Expect({[&](QWidget &dialog) {
            for (int row = 0; row < siv.ListOf(&dialog)->GetRowCount(); ++row)
                offered += siv.ListOf(&dialog)->GetRow(row)->GetText(0) + ' ';
            siv.Press("ButtonRegister")(dialog);
        }});
        QVERIFY(Trigger(*frame, "btnSelectAll"));
        frame->Refresh();
        QVERIFY(Trigger(*frame, "btnNewInvoice"));
        QCOMPARE(offered, "Faktura Fakturaunderlag ");
        QCOMPARE(answers.texts, QStringList{"Do you want to view/print invoice report"});
        QCOMPARE(siv.Cells(frame, {"No", "Article no", "Patient"}), "Invoices;;|5;;|;201;R000517  Ozols, Jānis|;103;R000517  Ozols, Jānis");
        QCOMPARE(siv.Last().Get<Amount>("SubFee"), Amount(1152.5));
        QVERIFY(siv.Last().IsNull("PatientID"));
        QVERIFY(siv.printer.words.contains("Industrivägen 1"));
        QVERIFY(!Trigger(*frame, "btnNewInvoice"));
    }

    void whatIsSavedAtTheCashRegisterStandsHereOnReturn()
    {
        LedgerDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 1);
        anna.Open();
        const int invoice = anna.Pay({9}, {}, 2, AddressID(21));
        EconomyFrame *const frame = siv.Show("CompanyInvoice", builders + EconomyFrame::Parameters{{"TrMainID", QString::number(invoice)}});
        siv.Open(0);
        anna.Line(PatientID(516), 300, AddressID(21));
        siv.desk.active->ShowFrame(frame);
        QApplication::processEvents();
        QCOMPARE(siv.Cells(frame, {"Article no"}), "|201|101|||103");
        QCOMPARE(siv.ListOf(frame)->GetFocusedRow()->GetText(0), "5");

        siv.ListOf(frame)->SetSelectedRow(1);
        anna.Pay({8}, {}, 2, AddressID(21));
        frame->Refresh();
        QVERIFY2(!Trigger(*frame, "btnDelete"), "an article that was not chosen");
    }

    void aDeletedOrBilledArticleIsNotBilled()
    {
        LedgerDesk siv;
        Answers answers{mrYes};
        EconomyFrame *const frame = siv.Show("CompanyInvoice", builders);
        frame->findChild<QCheckBox *>("CheckBoxShowDeleted")->setChecked(true);
        QVERIFY(Trigger(*frame, "btnDelete"));
        QVERIFY2(answers.texts[0].contains("Hälsokontroll") && !answers.texts[0].contains("Intyg"), qPrintable(answers.texts[0]));
        QCOMPARE(siv.Cells(frame, {"Status", "Article"}), ";|;Intyg|;|Deleted by SN;Hälsokontroll");
        QVERIFY(Trigger(*frame, "btnSelectAll"));
        QCOMPARE(siv.ListOf(frame)->GetCheckedCount(), 1);

        Cashier anna(siv.desk.clinic, "anna", 2);
        anna.Open();
        const int invoice = anna.Pay({9}, {}, 2, AddressID(21));
        siv.Expect({siv.Press("ButtonNoPrint")});
        QVERIFY(Trigger(*frame, "btnNewInvoice"));
        QCOMPARE(siv.NewPayments(), 1);
        QVERIFY(answers.texts.last().startsWith("Somebody else"));

        anna.Cancel(invoice);
        QCOMPARE(siv.Show("CompanyInvoice", builders + EconomyFrame::Parameters{{"TrMainID", QString::number(invoice)}}), frame);
        QCOMPARE(siv.Cells(frame, {"Status"}), "|Cancelled||Cancelling|||Deleted by SN");
        QCOMPARE(siv.ListOf(frame)->GetFocusedRow()->GetText(0), "5");
    }
};

TEST_CLASS(TestCompanyInvoices)
#include "companyinvoices.moc"
