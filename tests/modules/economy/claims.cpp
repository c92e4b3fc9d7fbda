#include "core/base/savefile.h"
#include "modules/economy/claims/claim_view.h"
#include "modules/economy/claims/claimdiagnose.h"
#include "modules/economy/claims/claimgrid.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"

namespace {
const PatientID maria(515), karl(516), janis(517);
const DateTime visit(QDate(2024, 6, 13));
const EconomyFrame::Parameters regionNorr{{"EcContractID", "1"}};

struct ClaimDesk : LedgerDesk {
    ClaimDesk() : LedgerDesk("karin") { server.Open(); }

    int Pay(PatientID patient, double fee, double reimbursement, bool preliminary = false)
    {
        return server.Pay({std::get<0>(server.Claim(patient, fee, reimbursement, 0, preliminary))}, patient);
    }
    QString Diagnosis(int line) { return desk.clinic.Value("SELECT DiagnoseCode || ' ' || DiagnoseName FROM TrArticle "
                                                           "WHERE TrArticleID = ?", {line}).toString(); }
    static void Both(QWidget &dialog)
    {
        dialog.findChild<QCheckBox *>("CheckBoxList")->setChecked(true);
        OK(dialog);
    }

    Cashier server{desk.clinic, "karin", 3};
};
}

class TestClaims : public QObject {
    Q_OBJECT
private slots:
    void aBasisIsMadeWhenEveryClaimHasItsDiagnosis()
    {
        ClaimDesk karin;
        Answers answers{mrNo, mrYes, mrOk, mrYes};
        karin.desk.clinic.Run("UPDATE Patient SET CodeNumberType = 'B', CodeNumber = 'xxxxxxxxxxxxxxxx' WHERE PatientID = 515");
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        QCOMPARE(karin.Cells(frame, {"Code number"}), "19510630T055|1994-01-07");
        QVERIFY(karin.Figures(frame).contains(karin.Figure("Ack reimbursement:", 55000)));
        QVERIFY(karin.FiguresAreWhole(frame, 55000));
        QVERIFY(Trigger(*frame, "btnExportXML"));
        QVERIFY2(answers.texts.value(0).contains("same claims again") && karin.seen.isEmpty(), "the funder would get these claims twice");
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QVERIFY(answers.texts.last().startsWith("There are 2 claims without diagnoses. You have to add"));

        karin.ListOf(frame)->SetSelectedRow(1);
        karin.Expect({[&](QWidget &dialog) {
            static_cast<TFormEcSelectDiagnose &>(dialog).EditDiagnosisCode->setText("M54.5");
            static_cast<TFormEcSelectDiagnose &>(dialog).EditDiagnoseText->setText("Lumbago");
            karin.OK(dialog);
        }, [&](QWidget &dialog) {
            dialog.findChild<QComboBox *>()->hidePopup();
            dialog.findChild<QComboBox *>()->setCurrentIndex(1);
            karin.OK(dialog);
        }, karin.OK});
        QVERIFY(Trigger(*frame, "btnDiagnosis"));
        TFormClaimDiagnoseAndConfirm::Offer(janis, {{"A00", "Kolera"}}, visit);
        TFormClaimDiagnoseAndConfirm::Offer(karl, {{"I10", "Hypertoni"}, {"M17", "Gonartros <vä>"}}, visit);
        QCOMPARE(karin.Diagnosis(5) + '|' + karin.Diagnosis(6), "M17 Gonartros <vä>|M54.5 Lumbago");

        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QCOMPARE(frame->windowTitle(), "Claim basis (10000)");
        QVERIFY2(karin.printer.words.contains("# 10000") && karin.printer.words.contains("301 Nybesök 1 800"), qPrintable(karin.printer.words));
        QVERIFY(!Trigger(*frame, "btnCreateClaimBasis") && !Trigger(*frame, "btnDiagnosis"));

        const QTemporaryDir folder;
        karin.Expect({karin.SaveAs(folder.filePath("basis"))});
        QVERIFY(Trigger(*frame, "btnExportXML"));
        const QString xml = QString::fromUtf8(karin.Contents(folder.filePath("basis.xml")));
        QVERIFY2(xml.contains("encoding=\"UTF-8\"") && xml.contains(
            "<ECCLAIM_BASIS><EcClaimBasisID>10000</EcClaimBasisID><CreatedDate>2024-06-15T08:05:00.000</CreatedDate><AgreementName>Region Norr</AgreementName>"
            "<AgreementID>77</AgreementID><AgreementCode>RN</AgreementCode><ResponsibleForFunding>Försäkringskassan Norr</ResponsibleForFunding><Claims>"
            "<ClaimID>1</ClaimID><CareProvider>Karin Ek</CareProvider><Specialty>Ortopedi</Specialty><ArticleCode>301</ArticleCode><ArticleName>Nybesök</ArticleName>"
            "<Version>1</Version><ReimbursementLevel>1</ReimbursementLevel><ReimbursementAckumulated>800</ReimbursementAckumulated><Fee>0</Fee><Claim>800</Claim>"
            "<Units>0</Units><PaymentDate>2024-06-13T09:30:00.000</PaymentDate><PaymentNumber>1</PaymentNumber><PatientName>Persson, Karl</PatientName>"
            "<PatientCodeNumber>19510630T055</PatientCodeNumber><CreatedDate>2024-06-13T09:30:00.000</CreatedDate><DiagnosisCode>M17</DiagnosisCode></Claims>"),
                 qPrintable(xml));
        QVERIFY(xml.contains("PatientCodeNumber") && !xml.contains("xxxx"));

        EconomyFrame *const log = karin.Show("ClaimBasisOverView");
        QCOMPARE(karin.Cells(log, {"#", "Agreement", "Created by"}), "10000;Region Norr;Karin Ek");
        QVERIFY(Trigger(*log, "btnView"));
        QCOMPARE(karin.Front<EconomyFrame>(), frame);
    }

    void aDiagnosisGoesToTheVisitOfItsDay_data()
    {
        QTest::addColumn<DateTime>("day");
        QTest::addColumn<QString>("former");
        QTest::addColumn<QString>("stored");
        QTest::newRow("the visit") << visit << "" << "I10 Hypertoni";
        QTest::newRow("another visit") << visit.AddDays(1) << "" << "";
        QTest::newRow("a visit with a diagnosis") << visit << "M17" << "M17";
    }
    void aDiagnosisGoesToTheVisitOfItsDay()
    {
        QFETCH(DateTime, day);
        QFETCH(QString, former);
        ClaimDesk karin;
        const Answers answers{mrNo};
        karin.desk.clinic.Run("UPDATE TrArticle SET DiagnoseCode = ?, DiagnoseName = '' WHERE TrArticleID = 5", {former});
        karin.Expect({[&](QWidget &dialog) {
            static_cast<TZVStoredPosForm &>(dialog).OKButton()->click();        // with the visit that is proposed, or none
            if (dialog.isVisible())
                karin.Cancel(dialog);
        }});
        TFormClaimDiagnoseAndConfirm::Offer(karl, {{"I10", "Hypertoni"}}, day);
        QTEST(karin.Diagnosis(5).trimmed(), "stored");
        QCOMPARE(answers.texts.size(), former.isEmpty() ? 0 : 1);
    }

    void feesWithoutACodeAreSummedByTheirNames()
    {
        ClaimDesk karin;
        karin.Set("DiagnosisRequiredLevel", "0", 2);
        karin.desk.clinic.Run("UPDATE TrArticle SET EcArticleCode = NULL WHERE TrArticleID IN (5, 6)");
        const Answers answers{mrYes};
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        QVERIFY(Type(*frame, "ZVDropDownMonthCalendarToDate", "2024-06-14"));
        karin.Expect({karin.OK, karin.OK});
        frame->Print();
        QVERIFY2(karin.printer.words.contains("Include up to: 2024-06-14 Claim basis Not created yet"), qPrintable(karin.printer.words));
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QVERIFY2(karin.printer.words.contains("Nybesök 1 800") && karin.printer.words.contains("Återbesök 1 500"), qPrintable(karin.printer.words));
        QVERIFY(!karin.printer.words.contains("Include up to"));
    }

    void aClaimThatCameMeanwhileWaitsForTheNextBasis()
    {
        ClaimDesk karin;
        Answers answers{mrYes, mrYes};
        karin.desk.clinic.Run("UPDATE TrArticleClaimVersion SET ConfirmedBy = NULL, Preliminary = ? WHERE TrArticleID = 5", {true});
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        karin.desk.clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'M17' WHERE TrArticleID IN (5, 6)");
        karin.Pay(janis, 0, 500);
        karin.Pay(maria, 0, 400, true);
        karin.Expect({karin.OK});
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QCOMPARE(answers.texts.last(), "1 claims has not been confirmed. Do you want to confirm them all and continue?");
        QCOMPARE(karin.Cells(frame, {"Article", "Claim"}), "Nybesök;" + NumberText(Amount(800)) + "|Återbesök;" + NumberText(Amount(500)));
        QCOMPARE(karin.Count("TrArticleClaimVersion WHERE TrClaimBasisID IS NULL"), 2);
        QCOMPARE(karin.Count("TrArticleClaimVersion WHERE ConfirmedBy IS NULL"), 1);
    }

    void whoSendsAClaimHearsThatItsDiagnosisIsGone()
    {
        ClaimDesk karin;
        karin.Set("DiagnosisRequiredLevel", "0", 2);
        karin.desk.clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'I10' WHERE TrArticleID = 5");
        karin.desk.clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'X99' WHERE TrArticleID = 6");          // no diagnosis ever had it
        karin.desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID IN (SELECT DataRowID FROM Diagnosis WHERE Code = 'I10')");
        const Answers answers{mrYes, mrNo};
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        QCOMPARE(karin.Cells(frame, {"Dia"}), "No|Yes");
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QVERIFY2(answers.texts.last().contains("\r\n\r\nPersson, Karl  19510630T055 (Karin Ek)\r\n\r\n"), qPrintable(answers.texts.join('|')));
        QCOMPARE(karin.Count("TrClaimBasis"), 0);
    }

    void anotherProvidersDiagnosisIsNotShown()
    {
        ClaimDesk karin;
        Answers answers;
        karin.desk.clinic.Run("UPDATE TrArticle SET OwnedBy = 100012 WHERE TrArticleID = 5");
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        karin.desk.clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'F32' WHERE TrArticleID = 5");
        QVERIFY(Trigger(*frame, "btnDiagnosis"));
        QCOMPARE(answers.texts, QStringList{"Only the responsible care provider can view the claim diagnosis."});
        QCOMPARE(karin.seen, QStringList());
    }

    void twoCareProvidersOfOneNameHaveTheirOwnSums()
    {
        ClaimDesk karin;
        karin.desk.clinic.Run("UPDATE TrArticle SET OwnedBy = 100012 WHERE TrArticleID = 5");
        karin.desk.clinic.Run("UPDATE UserData SET Name = 'Anna Berg' WHERE Name = 'Karin Ek'");
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        QVERIFY(Trigger(*frame, "btnGroupByOwner"));
        const QStringList lines = TreeLines(frame->findChild<ClaimGrid *>());
        QCOMPARE(lines.filter("Resp. care provider: Anna Berg").size(), 2);
    }

    void noOtherClaimIsConfirmedInPlaceOfACancelledOne()
    {
        ClaimDesk karin;
        karin.desk.clinic.Run("UPDATE TrArticleClaimVersion SET ConfirmedBy = NULL, Confirmed = NULL, Preliminary = ?", {true});
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        auto *const grid = frame->findChild<ClaimGrid *>();
        grid->SetSelectedRow(1);
        const int chosen = grid->Current()->id;
        for (int order = 0; order < 2; ++order) {
            emit grid->SubTreeList->ColumnHeaderClick(1);
            grid->GroupBy(ClaimGrid::Owner);
            QCOMPARE(grid->Current().value_or(EcClaim()).id, chosen);
        }
        karin.server.Cancel(6);
        frame->Refresh();
        QVERIFY(!Trigger(*frame, "btnConfirmClaim"));
        frame->Refresh();
        QVERIFY(!Trigger(*frame, "btnConfirmClaim"));
    }

    void preliminaryAndCancelledClaimsGoIntoTheNextBasis()
    {
        ClaimDesk karin;
        karin.Set("DiagnosisRequiredLevel", "0", 2);
        karin.Set("GroupClaimBasisPrintOutByEcUnitID", "true", 2);
        karin.server.ClaimBasis();
        karin.server.Cancel(5);
        karin.Pay(janis, 100, 700, true);
        karin.Pay(maria, 50, 500, true);
        Answers answers{mrYes, mrYes, mrNo, mrYes, mrYes};
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        QVERIFY(karin.Figures(frame).contains("Retroactive cancellations: 1 (" + MoneyText(Amount(-800), 2).simplified() + ") " + karin.Figure("Claim total:", 250)));
        QVERIFY(!Trigger(*frame, "btnConfirmClaim") && !Trigger(*frame, "btnEdit"));        // it was sent and cancelled
        karin.ListOf(frame)->SetSelectedRow(1);
        QVERIFY(Trigger(*frame, "btnConfirmClaim"));
        QVERIFY(!Trigger(*frame, "btnConfirmClaim"));
        QVERIFY(Trigger(*frame, "btnGroupByOwner"));
        QCOMPARE(karin.Cells(frame, {"Article", "Claim"}).section('|', -1), "2;" + NumberText(Amount(250)));

        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QCOMPARE(answers.texts.last(), "1 claims has not been confirmed. Do you want to confirm them all and continue?");
        QCOMPARE(karin.Count("TrClaimBasis"), 1);
        karin.Expect({karin.Both});
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QCOMPARE(karin.printer.jobs, 2);
        for (const char *const text : {"Ozols, Jānis", "Nilsson, Maria", "confirmed by Karin Ek", "Retroactive cancellation Claim 1,", "Claim total 250,00"})
            QVERIFY2(karin.printer.words.contains(text), qPrintable(karin.printer.words));
    }

    void aCancellationAloneIsPrintedAndNotClaimedAgain()
    {
        ClaimDesk karin;
        karin.desk.clinic.Run("UPDATE TrArticle SET SubFee = ? WHERE TrArticleID = 6", {Amount(100).Count()});
        karin.desk.clinic.Run("UPDATE TrArticleClaimVersion SET NetCompensation = 1 WHERE TrArticleID = 6");       // the fee is not taken off
        karin.server.ClaimBasis();
        karin.server.Cancel(6);
        const QTemporaryDir folder;
        karin.Set("ExportEcClaimBasisToDefaultXML", "true", 2);
        karin.Set("EcClaimBasisDefaultXMLPath", folder.filePath("basis.xml"), 2);
        Answers answers{mrYes};
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        karin.Expect({karin.OK});
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        for (const char *const text : {"# 10001", "Region Norr", "Retroactive cancellation Claim 2,"})
            QVERIFY2(karin.printer.words.contains(text), qPrintable(karin.printer.words + answers.texts.join('|')));
        QVERIFY(karin.Contents(folder.filePath("basis.xml")).contains("<Fee>-100</Fee><Claim>-500</Claim><Units>0</Units>"));
    }

    void theFileOfAnotherBasisIsNotReplacedUnasked()
    {
        ClaimDesk karin;
        const QTemporaryDir folder;
        const QString usual = folder.filePath("basis.xml"), chosen = folder.filePath("norr.xml");
        SaveFile(usual, "Region Syd");
        karin.Set("DiagnosisRequiredLevel", "0", 2);
        karin.Set("ExportEcClaimBasisToDefaultXML", "true", 2);
        karin.Set("EcClaimBasisDefaultXMLPath", usual, 2);
        const Answers answers{mrYes, mrYes};
        EconomyFrame *const frame = karin.Show("ClaimBasisView", regionNorr);
        karin.Expect({[&](QWidget &dialog) { qobject_cast<QFileDialog *>(&dialog) ? ChooseFile(dialog, chosen) : karin.OK(dialog); }, karin.OK});
        QVERIFY(Trigger(*frame, "btnCreateClaimBasis"));
        QCOMPARE(karin.Contents(usual), "Region Syd");
        QVERIFY2(karin.Contents(chosen).contains("Region Norr"), qPrintable(answers.texts.join('|')));
    }

    void anAgreementThatHasEndedStillClaimsItsLastVisits()
    {
        ClaimDesk karin;
        const Answers none;
        karin.desk.clinic.Run("UPDATE EcContract SET Active = 0");
        karin.desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, Active) VALUES (2, 2, 'Region Syd', 1, 1)");
        karin.desk.clinic.Run("UPDATE EcUnit SET EcContractID = 2 WHERE EcUnitID = 3");
        for (const char *const name : {"ClaimBasisView", "ClaimList"}) {
            karin.Expect({[&](QWidget &dialog) {
                karin.ListOf(&dialog)->SetSelectedRow(1);
                karin.OK(dialog);
            }});
            EconomyFrame *const frame = karin.Show(name);
            QVERIFY2(frame, qPrintable(none.texts.join('|')));
            QCOMPARE(karin.Cells(frame, {"Article"}), "Nybesök|Återbesök");
            QVERIFY(Trigger(*frame, "btnEdit"));
            QVERIFY2(karin.Front<TfrmeconomyOverView>(), qPrintable(none.texts.join('|')));
            QCOMPARE(karin.Front<TfrmeconomyOverView>()->findChild<QComboBox *>("cxComboBoxEcUnit")->currentText(), "Ortopedi - Region Norr");
        }
    }

    void aCorrectedClaimKeepsItsLevel()
    {
        ClaimDesk karin;
        karin.desk.clinic.Run("UPDATE EcContract SET CurrentReimbLevel = 2, AckReimbursement = ?", {Amount(71000).Count()});
        karin.desk.clinic.Run("UPDATE EcItem SET CompLevel = 2 WHERE EcItemID = 22");
        EconomyFrame *const frames[] = {karin.Show("ClaimList", regionNorr), karin.Show("ClaimBasisView", regionNorr),
                                        karin.desk.Open<TfrmEcClaimView>(BuildClaimViewCommand(1))};
        for (EconomyFrame *const frame : frames) {
            QVERIFY(Trigger(*frame, "btnEdit"));
            auto *const correction = karin.Front<TfrmeconomyOverView>();
            QVERIFY(correction);
            QCOMPARE(correction->findChild<TZVTreeList *>("cxGridArticle")->GetRowCount(), 1);
            const QString agreement = correction->findChild<QLabel *>("LabelSelectedContract")->text();
            QVERIFY2(agreement.endsWith("Reimb level: 1"), qPrintable(agreement));         // not that its limit is passed
            correction->CloseFrame();
            QApplication::processEvents();
        }
    }

    void onlyTheNewestVersionIsEdited()
    {
        ClaimDesk karin;
        Answers answers;
        EconomyFrame *const list = karin.Show("ClaimList", regionNorr);
        QCOMPARE(list->windowTitle(), "Claim list - Region Norr");
        karin.server.Claim(karl, 0, 500, 1);
        QVERIFY(Trigger(*list, "btnEdit"));
        QCOMPARE(answers.texts, QStringList{"Current claim has a later version. Can not edit old version."});
        list->Refresh();
        QCOMPARE(karin.Cells(list, {"Ver", "Article", "Patient"}), "2;Återbesök;Persson, Karl|1;Återbesök;Nilsson, Maria");
        list->Print();
        QVERIFY(karin.printer.words.contains("Persson, Karl") && karin.printer.words.contains("Region Norr (77, RN)"));

        const auto view = [&](int version) { return karin.desk.Open<TfrmEcClaimView>(BuildClaimViewCommand(1, version)); };
        QVERIFY(!Trigger(*view(1), "btnEdit"));
        TfrmEcClaimView *const newest = view(0);
        QVERIFY2(karin.Figures(newest).contains("19510630-T055 Persson, Karl") && karin.Figures(newest).contains("Avtalskassa"),
                 qPrintable(karin.Figures(newest)));
        QVERIFY(Trigger(*newest, "btnEdit"));
        QVERIFY(karin.Front<TfrmeconomyOverView>());
        karin.server.Cancel(5);
        list->Refresh();
        QVERIFY(karin.ListOf(list)->GetRow(0)->GetTicked(1) && !karin.ListOf(list)->GetRow(1)->GetTicked(1));
        karin.ListOf(list)->SetSelectedRow(0);
        QVERIFY(Trigger(*list, "btnEdit"));
        QCOMPARE(answers.texts.last(), "The payment of this claim was cancelled or refunded. Nothing is claimed for it any more.");
        list->Print();
        QVERIFY2(karin.printer.words.contains("Claim total 500,00 Cancelled, not counted Claim 1,"), qPrintable(karin.printer.words));
        karin.Front<TfrmeconomyOverView>()->CloseFrame();
        QCOMPARE(view(0), newest);
        QVERIFY(karin.Figures(newest).contains("Canceled") && !Trigger(*newest, "btnEdit"));
    }
};

TEST_CLASS(TestClaims)
#include "claims.moc"
