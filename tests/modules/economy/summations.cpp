#include "core/base/ansi.h"
#include "modules/economy/summations/summation_view.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"

class TestSummations : public QObject {
    Q_OBJECT
private slots:
    void closedSessionsAreSummedOnce()
    {
        LedgerDesk siv;
        Answers answers{mrNo, mrYes, mrYes};
        EconomyFrame *const frame = siv.Show("PeriodSummationNew", {}, mcNew);
        QCOMPARE(siv.Cells(frame, {"Session ID", "Closed by"}), "Kassa 1;|1;Siv Norén");
        Cashier anna(siv.desk.clinic, "anna", 2);
        const int meanwhile = anna.Open();
        anna.Close();
        QVERIFY(Trigger(*frame, "ToolButtonConfirmSummation"));
        QCOMPARE(siv.Count("TrSummation"), 0);
        QVERIFY(Trigger(*frame, "ToolButtonConfirmSummation"));
        QCOMPARE(siv.Front<TfrmEcPeriodSummationView>()->windowTitle(), "Period summation (10000)");
        QCOMPARE(anna.UnsummedSessions(), QList{meanwhile});        // nobody had seen it
        anna.Summation();
        siv.Show("PeriodSummationNew", {}, mcNew);
        QCOMPARE(answers.texts.last(), "No new sessions found");
        QCOMPARE(siv.Cells(siv.Show("PeriodSummationOverView"), {"#", "Created by", "Included cashregisters"}), "10001;Anna Berg;All|10000;Siv Norén;All");
    }

    void whoeverClosesHisRegisterFirstFindsThatSession()
    {
        LedgerDesk siv;
        EconomyFrame *const frame = siv.Show("PeriodSummationNew", {}, mcNew);
        siv.ListOf(frame)->SetSelectedRow(1);
        siv.Open(0);
        Cashier anna(siv.desk.clinic, "anna", 1);
        anna.session = 10000;
        anna.Close();
        siv.desk.active->ShowFrame(frame);
        QCOMPARE(siv.Cells(frame, {"Session ID"}), "Kassa 1|1|10000");
        QCOMPARE(siv.ListOf(frame)->GetFocusedRow()->GetText(0), "1");
    }

    void theSlowerOfTwoIsTold()
    {
        LedgerDesk siv;
        Answers answers{mrYes};
        siv.desk.clinic.Run("UPDATE EcSummationType SET Mode = 1");         // each of his registers by itself
        EconomyFrame *const frame = siv.Show("PeriodSummationNew", {}, mcNew);
        const Cashier anna(siv.desk.clinic, "anna", 1);
        anna.Summation();
        QVERIFY(Trigger(*frame, "ToolButtonConfirmSummation"));
        QCOMPARE(answers.texts.last(), "No new sessions found");
        QCOMPARE(siv.Count("TrSummation"), 1);
    }

    void theFiguresBeginWithTheCashOfTheSessionBefore()
    {
        LedgerDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 1), bo(siv.desk.clinic, "bo", 2);
        anna.Summation(1);
        anna.Open();
        anna.Pay({7}, PatientID(515));
        anna.ec->SaveRefund(anna.ticket, anna.Head({}, 3), anna.Links({anna.Line(PatientID(516), -252.5)}), 2, TermID(24001), {});
        anna.Event(3, -150);
        anna.Event(4, -0.5);
        anna.Event(103, 40);
        anna.Close();
        anna.Summation(1);
        bo.Open();
        bo.Close();
        bo.Summation(2);

        QCOMPARE(siv.Cells(siv.Show("PeriodSummationOverView"), {"#", "Included cashregisters"}), "10001;Kassa 1|10000;Kassa 1");
        const EconomyFrame *const view = siv.Show("PeriodSummationView", {{"TrSummationID", "10001"}});
        const QString figures = siv.Figures(view);
        for (const auto &[label, amount] : {std::pair("Opening cash balance:", 300.0), {"Cash registrations:", 100}, {"Deposits:", -150},
                                            {"Corrected difference:", -0.5},
                                            {"Closing cash balance:", 249.5}, {"Refunded:", 252.5}, {"Card registrations:", -252.5}})
            QVERIFY2(figures.contains(siv.Figure(label, amount)), qPrintable(figures));
        QVERIFY(siv.FiguresAreWhole(view, 249.5));
    }

    void anExportFileIsSavedInTheCodePage()
    {
        LedgerDesk siv;
        SetAnsiCodePage("windows-1252");
        const Cashier anna(siv.desk.clinic, "anna", 1);
        anna.ec->SaveExportFile(anna.ticket, 1, anna.Summation(), "Bokföring", "Jānis;Hälsa\nrad 2\r\n");
        EconomyFrame *const summation = siv.Show("PeriodSummationView", {{"TrSummationID", "10000"}});
        QVERIFY(!Trigger(*summation, "btnCreateFiles"));
        QVERIFY(Trigger(*summation, "btnViewFile"));
        auto *const file = siv.Front<TfrmEcExportFileView>();
        QCOMPARE(file->windowTitle(), "Period summation: 10000 File: Bokföring");
        file->findChild<QPlainTextEdit *>()->insertPlainText("+");
        file->Refresh();
        const QTemporaryDir folder;
        siv.Expect({siv.SaveAs(folder.filePath("fil"))});
        QVERIFY(Trigger(*file, "ToolButtonsSaveAsFile"));
        QCOMPARE(siv.Contents(folder.filePath("fil")), "+J?nis;H\xE4lsa\r\nrad 2\r\n");
    }
};

TEST_CLASS(TestSummations)
#include "summations.moc"
