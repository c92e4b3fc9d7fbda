#include "core/facade/answerlost.h"
#include "core/facade/errors.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/session/trrefund.h"
#include "tests/modules/economy/registersteps.h"
#include "tests/support/run/run.h"

namespace {
Desk::Step PayBy(int type, const Desk::Step &press = payQuietly)
{
    return [=](QWidget &dialog) {
        static_cast<TFormPaymentType &>(dialog).SelectPaymentType(type);
        press(dialog);
    };
}

// The server stores the first new line, and perhaps its payment, and the line drops before it says so.
class LostAnswer {
public:
    LostAnswer(Desk &desk, const std::function<void(int reserved)> &store)
    {
        const auto lastID = [&desk] { return desk.desk.clinic.Value("SELECT Value FROM NextID WHERE Name = 'TrArticleID'").toInt(); };
        RemoteClasses::Provide(IEcClient::remoteName, [this, lastID, store, before = lastID()](const QString &host) {
            if (lost && away)
                throw ServerError(erNotConnected);
            if (const int reserved = lastID(); !lost && reserved > before) {
                lost = true;
                store(reserved);
                throw AnswerLost(erNotConnected, "Look");
            }
            return server_(host);
        });
    }
    ~LostAnswer() { RemoteClasses::Provide(IEcClient::remoteName, server_); }
    Q_DISABLE_COPY_MOVE(LostAnswer)

    bool lost = false, away = false;

private:
    const RemoteClasses::Make server_ = CoEcClient::Provide({});
};
}

class TestRegisterPayments : public QObject {
    Q_OBJECT

private slots:
    void eachPayerPaysHisOwnPart()
    {
        Desk d;
        d.Set("EnableCompanyInvoiceFromCashreg");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {janis});
        d.Open(janis);
        d.Article("Läkarbesök", Qt::Key_Insert);
        d.Article("Hälsokontroll", Qt::Key_Insert);
        d.Expect({pay, Desk::Cancel});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), 300);
        QVERIFY(d.Last().IsNull("AddressID"));
        QVERIFY(!d.printer.words.contains("Hälsokontroll"));
        QCOMPARE(d.Lines(), QStringList{"201 Hälsokontroll"});

        for (const auto &[type, title] : {std::pair(3, "Invoice Printed"), {4, "Invoice basis Printed"}}) {
            d.Expect({PayBy(type, pay)});
            type == 3 ? void(Trigger(*d.frame, "ButtonRegister")) : d.Article("Hälsokontroll");
            QCOMPARE(Fee(d.Last()), 900);
            QCOMPARE(d.Last().Int("AddressID"), 21);
            QVERIFY2(d.printer.words.contains(title) && d.printer.words.contains("Payer Byggbolaget"), qPrintable(d.printer.words));
        }
        QCOMPARE(d.Count("TrInvoiceEvent WHERE Amount = 9000000 AND EventDate IS NOT NULL"), 1);
    }

    void aCombinedArticleLeavesTheOthersPartForTheInvoice()
    {
        Desk d;
        d.Set("AutoSaveOthersPartOfStrArticle");
        d.Set("PrintSaveOnlyArticle");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.desk.clinic.Run("INSERT INTO EcStructureArticle (EcStructureArticleID, EcModuleID, Name) VALUES (1, 1, 'Paket')");
        d.desk.clinic.Run("INSERT INTO EcStructureArticleLine (EcStructureArticleID, SortOrder, EcArticleID, PayingPart) "
                          "VALUES (1, 1, 103, 1), (1, 2, 104, 0)");
        d.desk.clinic.Run("UPDATE EcPaymentType SET EcArticleID = 101 WHERE EcPaymentTypeID = 2");
        d.Open(karl);
        d.frame->findChild<EcArticlePanel *>()->setCurrentIndex(1);
        d.Expect({PayBy(2)});
        d.Key("cxGridStructureArticle", 0, "Paket", Qt::Key_Return);
        QCOMPARE(d.seen.size(), 1);
        QCOMPARE(Fee(d.Last()), 400);   // with the charge of the payment type
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 516 AND AddressID = 21 AND EcArticleID = 103 AND TrMainID IS NULL"), 1);
        QVERIFY2(d.printer.words.contains("103 Intyg") && d.printer.words.contains("Byggbolaget"), qPrintable(d.printer.words));
    }

    void itemsThatNameThePaymentTypeNeedOnlyAYes()
    {
        Desk d;
        AddArticleWith(d, "SecondaryFunction, SecFuncPara", "98, 'K'");
        d.desk.clinic.Run("UPDATE EcPaymentType SET Tag = 'K' WHERE EcPaymentTypeID = 2");
        d.Open(karl);
        Answers answers{mrCancel, mrYes};
        d.Article("Prov");
        QCOMPARE(d.Lines().size(), 1);          // who goes back has lost nothing
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(answers.texts, QStringList(2, "Do you want to confirm payment with payment type Kort ?"));
        QCOMPARE(d.Last().Int("EcPaymentType"), 3);
        QCOMPARE(d.printer.jobs + d.seen.size(), 0);
        d.Article("Intyg", Qt::Key_Insert);     // a line without a type in front of it
        d.Article("Prov");
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(d.seen.size(), 1);
    }

    void aRefusedInvoiceKeepsTheLinesWithoutItsCharge()
    {
        Desk d;
        d.desk.clinic.Run("UPDATE EcPaymentType SET EcArticleID = 104 WHERE EcPaymentTypeID = 3");
        d.Open(0);
        const Answers answers{mrYes};
        d.Expect({PayBy(3)});
        d.Article("Intyg");
        QCOMPARE(answers.texts, (QStringList{"No patient selected. Do you want to continue?", "An  invoice or invoice basis must have a liable payer."}));
        QCOMPARE(d.Lines(), QStringList{"103 Intyg"});
        QCOMPARE(d.Count("TrArticle"), 9);
    }

    void aReceiptWithoutPatientDoesNotNameThatOfTheCasebook()
    {
        Desk d("anna");
        d.desk.Show(karl);
        d.Open(0);
        const Answers answers{mrYes};
        d.Expect({pay});
        d.Article("Intyg");
        QCOMPARE(d.printer.jobs, 1);
        QVERIFY(!d.printer.words.contains("Persson"));
    }

    void aFailingPrinterTakesNoMoneyTwice()
    {
        Desk d;
        d.Open(karl);
        d.desk.clinic.Run("ALTER TABLE ReportDef RENAME TO Gone");
        const Desk::Errors errors;
        d.Expect({pay});
        d.Article("Intyg");
        QCOMPARE(errors.count, 1);
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Lines(), QStringList());
    }

    void aFailedPaymentCanBeTriedAgain()
    {
        Desk d("karin");
        d.desk.clinic.Run("UPDATE EcFeeCalculate SET Expr = '100.004'");        // is paid with 100
        d.Open(karl, 3);
        const auto fee = [](QWidget &dialog) { Desk::OK(dialog); };
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrMain BEGIN SELECT RAISE(ABORT, 'disk full'); END");
        const Desk::Errors errors;
        d.Expect({Enter("EditDiagnosisCode", "J45.1"), fee, payQuietly, fee, Desk::Cancel, fee, payQuietly});
        d.Article("Nybesök");
        QCOMPARE(errors.count, 1);
        const QString waiting = "TrArticle WHERE EcModuleID = 2 AND TrMainID IS NULL AND DeletedBy IS NULL";
        QCOMPARE(d.Count(waiting), 0);          // he may give it up now
        d.desk.clinic.Run("DROP TRIGGER Fails");
        for (int attempt = 0; attempt < 2; ++attempt) {
            QCOMPARE(d.Lines(), QStringList{"301 Nybesök"});
            QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        }
        QCOMPARE(Fee(d.Last()), 100);
        QCOMPARE(d.Last().Double("SubComp"), 800);
        QCOMPARE(d.Count(waiting), 0);
        QCOMPARE(d.Count("TrArticle WHERE TrMainID > 6 AND DiagnoseCode = 'J45.1'"), 2);
        QCOMPARE(d.desk.clinic.Value("SELECT AckReimbursement FROM EcContract").toLongLong(), Amount(25800).Count());
    }

    void aPaymentThatALostConnectionStopsLeavesNothing()
    {
        Desk d("karin");
        d.Open(karl, 3);
        const auto fee = [](QWidget &dialog) { Desk::OK(dialog); };
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrMain BEGIN SELECT RAISE(ABORT, 'lost'); END");
        d.desk.clinic.Run("CREATE TRIGGER FailsToo BEFORE UPDATE OF DeletedBy ON TrArticle BEGIN SELECT RAISE(ABORT, 'lost'); END");
        const Desk::Errors errors;
        d.Expect({Enter("EditDiagnosisCode", "J45.1"), fee, payQuietly, fee, payQuietly});
        d.Article("Nybesök");
        const QString waiting = "TrArticle WHERE EcModuleID = 2 AND TrMainID IS NULL AND DeletedBy IS NULL";
        QCOMPARE(errors.count, 1);
        QCOMPARE(d.Count(waiting), 0);          // though nobody could have taken back anything
        d.desk.clinic.Run("DROP TRIGGER Fails");
        d.desk.clinic.Run("DROP TRIGGER FailsToo");
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Count(waiting), 0);
    }

    // The server has taken it, and the line drops before it says so.
    void aPaymentWhoseAnswerIsLostIsTakenOnce_data()
    {
        QTest::addColumn<bool>("silent");
        QTest::newRow("the server answers again") << false;
        QTest::newRow("the server is silent for a while") << true;
    }
    void aPaymentWhoseAnswerIsLostIsTakenOnce()
    {
        QFETCH(const bool, silent);
        Desk d;
        d.Open(karl);
        Cashier siv(d.desk.clinic, "siv", 1);
        siv.session = 10000;
        LostAnswer server(d, [&](int reserved) { siv.Pay({siv.Line(PatientID(karl), 250, {}, reserved)}, PatientID(karl)); });
        server.away = silent;
        const Desk::Errors errors;
        const Answers told;
        d.Expect({payQuietly, payQuietly});
        d.Article("Intyg");
        QVERIFY(server.lost);
        QCOMPARE(errors.count, int(silent));
        QCOMPARE(d.Lines(), silent ? QStringList{"103 Intyg"} : QStringList());
        server.away = false;
        if (silent)
            QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(told.texts.size(), int(silent));
        QCOMPARE(d.Lines(), QStringList());
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 516 AND TrMainID IS NULL AND DeletedBy IS NULL"), 0);
    }

    void theCareProviderStaysWhenAClaimLeavesTheAgreementAsItWas()
    {
        Desk d("karin");
        d.Set("SetUserAsLiableIfInList", "true", 2);
        d.desk.clinic.Run("INSERT INTO EcUnitOwner (EcUnitID, UserID) VALUES (3, 12)");
        d.desk.clinic.Run("UPDATE EcItem SET Ackumulate = 0");
        d.Open(karl, 3);
        EcUnitChooser &units = *d.frame->findChild<EcUnitChooser *>();
        units.SelectCareProvider(UserID(12));
        d.Expect({Enter("EditDiagnosisCode", "J45.1"), Desk::OK, payQuietly});
        d.Article("Nybesök");
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(units.cxComboBoxLiable->currentData().toInt(), 12);
    }

    void aPassedUnitTakesNeitherCareProviderNorClinicUnitAway()
    {
        Desk d;
        d.desk.clinic.Run("DELETE FROM EcUnitOwner WHERE EcUnitID = 2 AND UserID = 12");
        d.desk.clinic.Run("DELETE FROM EcUnitUnit WHERE EcUnitID = 2");
        d.Set("ShowZRKUnit", "true");
        d.Open(karl);
        EcUnitChooser &units = *d.frame->findChild<EcUnitChooser *>();
        const auto chosen = [&] { return units.cxComboBoxLiable->currentText() + '|' + units.ComboBoxZRKUnit->currentText(); };
        QVERIFY(Type(units, "cxComboBoxLiable", "Anna Berg") && Type(units, "ComboBoxZRKUnit", "Norra enheten") && Type(units, "cxComboBoxEcUnit", "Jouren"));
        QCOMPARE(chosen(), "|");
        QVERIFY(Type(units, "cxComboBoxEcUnit", "Mottagningen"));
        QCOMPARE(chosen(), "Anna Berg|Norra enheten");
    }

    void aSlipInTheCareProviderIsMendedBeforeThePayment()
    {
        Desk d;
        d.Open(karl);
        QComboBox *const provider = d.frame->findChild<EcUnitChooser *>()->cxComboBoxLiable;
        QTest::keyClicks(provider, "xy");
        {
            const Answers told;
            d.Article("Intyg");
            QCOMPARE(told.texts, QStringList("Resp. care provider: 'xy' cannot be entered here."));
        }
        QCOMPARE(d.Lines(), QStringList());
        QTest::keyClick(provider, Qt::Key_Backspace);
        QTest::keyClick(provider, Qt::Key_Backspace);
        QTest::keyClicks(provider, "anna");
        d.Expect({payQuietly});
        d.Article("Intyg");
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Count("TrArticle WHERE TrMainID >= 10000 AND OwnedBy = 100012"), 1);
    }

    void aCareProviderWhoIsChosenAfterTheArticleCountsForIt()
    {
        for (const char *const unit : {"Mottagningen", "Jouren"}) {       // the article is of the first one
            Desk d;
            d.Open(karl);
            auto &units = *d.frame->findChild<EcUnitChooser *>();
            units.SelectCareProvider({});
            d.Article("Intyg", Qt::Key_Insert);
            QVERIFY(Type(units, "cxComboBoxEcUnit", unit));
            units.SelectCareProvider(UserID(12));
            QCOMPARE(units.cxComboBoxLiable->currentData().toInt(), 12);
            d.Expect({payQuietly});
            QVERIFY(Trigger(*d.frame, "ButtonRegister"));
            QCOMPARE(d.NewPayments(), 1);
            QCOMPARE(d.Count("TrArticle WHERE TrMainID >= 10000 AND OwnedBy = 100012"), int(QString(unit) == "Mottagningen"));
        }
    }

    void anArticleWhoseAnswerIsLostWaitsOnce()
    {
        Desk d;
        d.Open(karl);
        Cashier siv(d.desk.clinic, "siv", 1);
        LostAnswer server(d, [&](int reserved) { siv.Line(PatientID(karl), 250, {}, reserved); });
        server.away = true;
        const Desk::Errors errors;
        const Answers told;
        const Desk::Step save = Desk::Press("ButtonSave");
        d.Expect({save, save, save});
        d.Article("Intyg");
        QCOMPARE(errors.count, 1);
        server.away = false;
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(told.texts.size(), 1);
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Lines(), QStringList());
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 516 AND TrMainID IS NULL AND DeletedBy IS NULL"), 1);
    }

    void theCompanysPartWhoseAnswerIsLostWaitsOnce_data() { aPaymentWhoseAnswerIsLostIsTakenOnce_data(); }
    void theCompanysPartWhoseAnswerIsLostWaitsOnce()
    {
        QFETCH(const bool, silent);
        Desk d;
        d.Set("AutoSaveOthersPartOfStrArticle");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.desk.clinic.Run("INSERT INTO EcStructureArticle (EcStructureArticleID, EcModuleID, Name) VALUES (1, 1, 'Paket')");
        d.desk.clinic.Run("INSERT INTO EcStructureArticleLine (EcStructureArticleID, SortOrder, EcArticleID, PayingPart) VALUES (1, 1, 103, 1)");
        d.Open(karl);
        d.frame->findChild<EcArticlePanel *>()->setCurrentIndex(1);
        Cashier siv(d.desk.clinic, "siv", 1);
        LostAnswer server(d, [&](int reserved) { siv.Line(PatientID(karl), 250, AddressID(21), reserved); });
        server.away = silent;
        const Desk::Errors errors;
        const Answers told;
        d.Key("cxGridStructureArticle", 0, "Paket", Qt::Key_Return);
        QCOMPARE(errors.count, int(silent));
        server.away = false;
        if (silent)
            QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(told.texts.size(), int(silent));
        QCOMPARE(d.Lines(), QStringList());
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 516 AND AddressID = 21 AND TrMainID IS NULL AND DeletedBy IS NULL"), 1);
    }

    // He gives the payment up after the error, and nobody knows that the company has half of it.
    void theArticlesOfACompanyAreSavedTogether()
    {
        Desk d;
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.Open(karl);
        const QString waiting = "TrArticle WHERE PatientID = 516 AND AddressID = 21 AND TrMainID IS NULL AND DeletedBy IS NULL";
        const int before = d.Count(waiting);
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrArticle WHEN NEW.EcArticleID = 101 BEGIN SELECT RAISE(ABORT, 'lost'); END");
        const Desk::Errors errors;
        const Desk::Step save = [](QWidget &dialog) {
            dialog.findChild<QRadioButton *>("RadioButtonPayingParty")->click();
            Trigger(dialog, "ButtonSave");
        };
        d.Expect({save, save});
        d.Article("Intyg", Qt::Key_Insert);
        d.Article("Läkarbesök", Qt::Key_Insert);
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(errors.count, 1);
        QCOMPARE(d.Count(waiting), before);
        d.desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Count(waiting), before + 2);
        QCOMPARE(d.Lines(), QStringList());
    }

    void theArticlesOfAFailedPaymentStayForThePatientWhoIsChosenThen()
    {
        Desk d;
        d.Open(0);
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrMain BEGIN SELECT RAISE(ABORT, 'disk full'); END");
        const Desk::Errors errors;
        const Answers answers{mrYes};
        d.Expect({payQuietly, payQuietly});
        d.Article("Intyg");
        QCOMPARE(errors.count, 1);
        d.desk.clinic.Run("DROP TRIGGER Fails");
        d.frame->findChild<EcPatientArea *>()->ShowPatient(PatientID(karl));
        QCOMPARE(d.Lines(), QStringList{"103 Intyg"});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Last().Int("PatientID"), karl);
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 516 AND TrMainID > 6"), 1);
    }

    void aPaymentGoesIntoTheSessionThatIsOpenNow()
    {
        Desk d;
        d.Open(karl);
        Cashier anna(d.desk.clinic, "anna", 1);
        anna.session = 10000;
        anna.Close();
        const Answers answers{mrNo, mrYes};
        d.Expect({payQuietly, payQuietly, payQuietly});
        d.Article("Intyg");
        QCOMPARE(d.NewPayments(), 0);
        QVERIFY(d.frame->windowTitle().endsWith("Closed"));
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Last().Int("TrSessionID"), ++anna.session);
        anna.Close();
        anna.Open();
        d.Article("Intyg");
        QCOMPARE(d.Last().Int("TrSessionID"), anna.session);
        QCOMPARE(answers.texts.size(), 2);
    }

    void aPendingArticleIsPaidOnce()
    {
        Desk d;
        d.Open(maria);
        Cashier anna(d.desk.clinic, "anna", 2);
        anna.Open();
        d.frame->findChild<EcPatientArea *>()->AddPendingToPayment();
        d.Article("Intyg", Qt::Key_Insert);
        QCOMPARE(d.Lines().size(), 2);
        anna.Pay({7}, PatientID(maria));
        const Answers told;
        d.Expect({payQuietly, payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(told.texts.size(), 1);
        QCOMPARE(d.Lines(), QStringList{"103 Intyg"});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), 252.5);
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 515 AND TrMainID IS NULL AND DeletedBy IS NULL"), 0);
    }

    void aPendingArticleWithoutReimbursementIsNotClaimed()
    {
        Desk d("karin");
        d.desk.clinic.Run("UPDATE EcItem SET CompLevel = NULL WHERE EcItemID = 22");
        Cashier(d.desk.clinic, "karin", 3).Line(PatientID(karl), 250);
        d.Open(karl, 3);
        auto *const patient = d.frame->findChild<EcPatientArea *>();
        patient->setCurrentWidget(d.List("ZVTreeListPendingArticle")->parentWidget());
        patient->AddPendingToPayment();
        d.Expect({Desk::Press("ButtonSkip"), payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), 250);
        QCOMPARE(d.Count("TrArticleClaim"), 2);
    }

    void aWaitingVisitIsClaimedFromTheAgreementOfItsDay_data()
    {
        QTest::addColumn<QString>("calculatesFee");
        QTest::addColumn<int>("claimed");
        QTest::newRow("the visit alone") << "0" << 800;
        QTest::newRow("with the fee that is worked out when it is paid") << "1" << 700;
    }
    void aWaitingVisitIsClaimedFromTheAgreementOfItsDay()
    {
        QFETCH(QString, calculatesFee);
        QFETCH(int, claimed);
        Desk d("karin");
        d.Set("EcFeeCalculate", calculatesFee, 2);
        d.Set("AddDiagnosisToArticle", "0", 2);
        const auto paid = [&](const Desk::Step &how) {
            d.Expect(calculatesFee == "1" ? QList<Desk::Step>{Desk::OK, how} : QList<Desk::Step>{how});
            return Trigger(*d.frame, "ButtonRegister");
        };
        const Cashier funder(d.desk.clinic, "karin", 3);
        const auto owed = [&](int contract) {
            double sum = 0;
            for (Recordset claims = funder.ec->GetNewTrArticleClaims(funder.ticket, contract, Today()); !claims.Eof(); claims.Next())
                sum += claims.Double("ClaimedComp");
            return sum;
        };
        const double before = owed(1);
        d.Open(karl, 3);
        d.Article("Nybesök", Qt::Key_Insert);
        QVERIFY(paid(Desk::Press("ButtonSave")));
        QCOMPARE(d.NewPayments(), 0);
        QCOMPARE(owed(1), before);
        d.frame->CloseFrame();

        d.desk.clinic.Run("UPDATE EcContract SET Active = 0, CurrentReimbLevel = 2");
        d.desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, Active) VALUES (2, 2, 'Region Norr, nytt', 1, 1)");
        d.desk.clinic.Run("UPDATE EcUnit SET EcContractID = 2 WHERE EcUnitID = 3");
        d.Open(karl, 3);
        auto *const patient = d.frame->findChild<EcPatientArea *>();
        patient->setCurrentWidget(patient->ZVTreeListPendingArticle->parentWidget());
        QVERIFY(patient->AddPendingToPayment());
        QVERIFY(paid(payQuietly));
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(owed(1), before + claimed);
        QCOMPARE(owed(2), 0);
        QCOMPARE(d.Count("TrArticleClaimVersion v JOIN TrArticle a ON a.TrArticleID = v.TrArticleID WHERE a.EcArticleID = 301 AND v.ReimbursementLevel = 1"), 2);
    }

    void anAgreementThatHasEndedTakesNoNewVisits()
    {
        Desk d("karin");
        d.Set("AddDiagnosisToArticle", "0", 2);
        const Cashier cashier(d.desk.clinic, "karin", 3);
        cashier.Claim(PatientID(karl), 0, 500);
        d.desk.clinic.Run("UPDATE EcContract SET Active = 0");
        const Answers told;
        d.Open(karl, 3);
        d.Article("Nybesök", Qt::Key_Insert);
        QCOMPARE(told.texts, QStringList{"Referenced agreement is not active"});
        d.Expect({Desk::OK, payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), 100);
        auto *const patient = d.frame->findChild<EcPatientArea *>();
        patient->ShowPatient(PatientID(karl));
        patient->setCurrentWidget(patient->ZVTreeListPendingArticle->parentWidget());
        QVERIFY(patient->AddPendingToPayment());
        d.Expect({Desk::OK, payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Count("TrArticleClaim WHERE TrArticleClaimID > 2"), 2);      // the visit that waited, and its fee
    }

    void theLastVisitsOfAnAgreementThatHasEndedAreNotForgotten()
    {
        Desk d("karin");
        d.desk.clinic.Run("UPDATE EcContract SET Active = 0");
        d.desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, Active) VALUES (2, 2, 'Region Syd', 1, 1)");
        d.desk.clinic.Run("UPDATE EcUnit SET EcContractID = 2 WHERE EcUnitID = 3");
        d.Open(0, 3);
        const Answers told;
        QVERIFY(Trigger(*d.frame, "ToolButtonOpenClaimBasis"));
        QVERIFY2(told.texts.size() == 2 && told.texts.first().contains("something to claim: Region Norr."), qPrintable(told.texts.join('|')));
        Cashier(d.desk.clinic, "karin", 3).ClaimBasis(1);
        QVERIFY(Trigger(*d.frame, "ToolButtonOpenClaimBasis"));
        QCOMPARE(told.texts.mid(2), QStringList{"No new claims found."});
    }

    void aPaymentDoesNotGoOnWithoutTheArticleThatWasPicked()
    {
        Desk d("karin");
        d.Set("EcFeeCalculate", "1", 2);
        Cashier cashier(d.desk.clinic, "karin", 3);
        cashier.Claim(PatientID(karl), 250, 500);
        d.desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, Active) VALUES (2, 2, 'Region Syd', 1, 1)");
        d.desk.clinic.Run("UPDATE TrArticleClaim SET EcContractID = 2 WHERE TrArticleClaimID = ?", {std::get<1>(cashier.Claim(PatientID(karl), 100, 500))});
        d.Open(karl, 3);
        auto *const patient = d.frame->findChild<EcPatientArea *>();
        TZVTreeList *const pending = d.List("ZVTreeListPendingArticle");
        const Answers told;
        d.Expect({});
        for (const int row : {0, 1}) {
            patient->setCurrentWidget(pending->parentWidget());
            pending->SetSelectedRow(row);
            row ? QTest::keyClick(pending->SubTreeList, Qt::Key_Return) : void(patient->AddPendingToPayment());
        }
        QCOMPARE(told.texts, QStringList{"You can not add articles to different agreement within the same payment."});
        QCOMPARE(d.seen, QStringList());
        QCOMPARE(d.Lines().size(), 1);
    }

    void whatACompanyPaysIsInvoicedWithItsFeeAndClaimed()
    {
        Desk d("karin");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.Open(karl, 3);
        d.Expect({Enter("EditDiagnosisCode", "J45.1"), Desk::OK, [](QWidget &dialog) {
            dialog.findChild<QRadioButton *>("RadioButtonPayingParty")->click();
            Trigger(dialog, "ButtonSave");
        }});
        d.Article("Nybesök");
        Cashier karin(d.desk.clinic, "karin", 3);
        karin.session = 10000;
        const auto claims = [&] { return karin.ec->GetNewTrArticleClaims(karin.ticket, 1, Today()).RecordCount(); };
        const int before = claims();
        karin.Pay({10000, 10001}, {}, pkInvoice, AddressID(21));
        QCOMPARE(Fee(d.Last()), 100);
        QCOMPARE(d.Last().Double("SubComp"), 800);
        QCOMPARE(claims(), before + 2);         // the fee is deducted
    }

    // The article is not offered there, and the funder would refuse it.
    void anArticleOfTheFormerReimbursementLevelIsNotClaimed()
    {
        Desk d("karin");
        d.Open(karl, 3);
        Cashier(d.desk.clinic, "karin", 3).Claim(PatientID(janis), 0, 50000);
        const Answers told{mrOk};
        d.Expect({Enter("EditDiagnosisCode", "J45.1"), Desk::OK, payQuietly});
        d.Article("Nybesök");
        QVERIFY2(told.texts.join('|').contains("another reimbursement level"), qPrintable(told.texts.join('|')));
        QCOMPARE(d.NewPayments(), 0);
        QCOMPARE(d.Lines(), QStringList{"301 Nybesök"});
        QVERIFY(d.frame->findChild<EcUnitChooser *>()->LabelSelectedContract->text().contains("Reimb level: 2"));
        QVERIFY(Trigger(*d.frame, "ButtonClearArticles"));
        QVERIFY(!d.Texts("cxGridArticle", 2).contains("Nybesök"));
    }

    void aGroupIsClaimedAtTheLevelThatItsFirstMemberUsesUp()
    {
        Desk d("karin");
        d.desk.clinic.Run("UPDATE EcContract SET AckReimbursement = ReimbursementLimit1 - InitialReimbursement");
        d.Open(0, 3);
        const Answers told{mrYes, mrOk};
        d.Expect({Enter("EditDiagnosisCode", "J45.1")});
        d.Article("Nybesök", Qt::Key_Insert);
        d.Expect({Members({karl, janis}), Desk::OK, payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(d.desk.clinic.Value("SELECT CurrentReimbLevel FROM EcContract").toInt(), 2);
        QVERIFY2(d.NewPayments() == 2, qPrintable(told.texts.join('|')));
    }

    void aPaymentThatAColleagueHasUndoneIsShownSo()
    {
        Desk d;
        d.Open(karl);
        Cashier anna(d.desk.clinic, "anna", 1);
        anna.session = 10000;
        const Answers told;
        QString status;
        d.Expect({[&](QWidget &receipt) {
            anna.Cancel(1);
            Trigger(receipt, "ButtonRefund");
            status = receipt.findChild<QLabel *>("LabelStatus")->text();
            Desk::Cancel(receipt);
        }, Desk::OK});
        ShowTransaction(1, nullptr, {}, d.frame->findChild<EcPatientArea *>()->Handlers());
        QCOMPARE(told.texts.size(), 1);
        QCOMPARE(status, "Cancelled");
        QCOMPARE(d.NewPayments(), 1);
    }

    void thePlannerSendsAPatientAndHisRelativePays()
    {
        Desk d;
        d.desk.clinic.Run("UPDATE PatientRelative SET CareOf = 'Kvinnohuset' WHERE PatientID = 516");
        const TfrmeconomyOverView *const first = d.Open(maria);
        QCOMPARE(d.Open(0, 1, {{"ModuleOrigin", "116"}, {"PatientID", "516"}}), first);
        QTRY_VERIFY(d.frame->findChild<QLabel *>("LabelPatientName")->text().contains("Persson"));
        d.Expect({[](QWidget &dialog) {
            static_cast<TFormPaymentType &>(dialog).RadioButtonRelative->click();
            pay(dialog);
        }});
        d.Article("Intyg");
        QCOMPARE(d.Last().Int("PatientID"), karl);
        QCOMPARE(d.Last().Text("RelativeName"), "Persson, Ulla");
        const QString payer = "Payer Persson, Karl C/O Persson, Ulla, C/O Kvinnohuset Hamngatan 40";
        QVERIFY2(d.printer.words.contains(payer), qPrintable(d.printer.words));
        TTrMain copy;
        QVERIFY(copy.Load(d.Last().Int("TrMainID")));
        TTrCancellation(TThisEcSession(), PatientID(karl), copy.trMainID, nullptr).Print();
        QVERIFY2(d.printer.words.contains(payer), qPrintable(d.printer.words));
        d.desk.clinic.Run("DELETE FROM PatientRelative WHERE PatientID = 516");
        copy.Print();
        QVERIFY2(d.printer.words.contains("Payer Persson, Ulla"), qPrintable(d.printer.words));
    }

    void whoGoesOnWithAPatientKeepsHisCareProvider()
    {
        Desk d;
        d.Set("SetUserAsLiableIfInList");
        d.Open(karl);
        auto *const liable = d.frame->findChild<QComboBox *>("cxComboBoxLiable");
        for (const auto &[answer, expected] : {std::pair(mrNo, 12), {mrYes, 14}}) {
            liable->setCurrentIndex(liable->findData(12));
            d.Article("Provtagning", Qt::Key_Insert);
            const Answers answers{answer};
            d.Open(0, 1, {{"ModuleOrigin", "116"}, {"PatientID", "513"}, {"UserID", "14"}});
            QTRY_COMPARE(answers.texts, QStringList{"Do you want to cancel current?"});
            QTRY_COMPARE(liable->currentData().toInt(), expected);
        }
    }

    void aGroupGetsOnePaymentEach()
    {
        Desk d;
        d.Open(karl);
        d.Article("Provtagning", Qt::Key_Insert);
        const Answers told;
        d.Expect({[&](QWidget &dialog) {
            Members({601, 602, 601, 603})(dialog);
            QCOMPARE(told.texts.value(0), "Provsson, Agnes  R000601 is listed twice for this visit date. The Delete key removes a row.");
            QTest::keyClick(d.List("cxGrid1")->SubTreeList, Qt::Key_Delete);
            Desk::OK(dialog);
        }, payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(d.Count("TrMain m JOIN TrArticle a ON a.TrMainID = m.TrMainID AND a.PatientID = m.PatientID WHERE m.PatientID IN (601, 602, 603)"), 3);
        QCOMPARE(d.NewPayments(), 3);
        QCOMPARE(d.printer.jobs, 0);
        QCOMPARE(d.Lines(), QStringList());
    }

    void aCancelledGroupLeavesThePaymentToItsPatient()
    {
        Desk d;
        d.Open(maria);
        auto *const patient = d.frame->findChild<EcPatientArea *>();
        patient->AddPendingToPayment();
        d.Article("Intyg", Qt::Key_Insert);
        for (const QList<Desk::Step> &steps : {QList<Desk::Step>{Desk::Cancel}, {Members({601}), Desk::Cancel}}) {
            d.Expect(steps);
            QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
            QCOMPARE(d.seen.size(), steps.size());
            QCOMPARE(d.Lines(), QStringList({"103 Intyg", "104 Provtagning"}));
        }
        d.Expect({payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Last().Int("PatientID"), maria);
        QCOMPARE(Fee(d.Last()), 352.5);

        d.Article("Intyg", Qt::Key_Insert);
        patient->ClearPatient(false);
        const Answers asked{mrNo};
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(asked.texts, QStringList{"No patient selected. Do you want to continue?"});
        QCOMPARE(d.NewPayments(), 1);
    }

    void anInterruptedGroupNamesWhoIsRegistered()
    {
        Desk d;
        d.Open(karl);
        d.Article("Provtagning", Qt::Key_Insert);
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrMain WHEN NEW.PatientID = 602 BEGIN SELECT RAISE(ABORT, 'disk full'); END");
        const Desk::Errors errors;
        const Answers told;
        d.Expect({Members({601, 602, 603}), payQuietly, Members({602, 603}), payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(told.texts, QStringList{"The registration was interrupted. These patients are already registered:\n\nProvsson, Agnes  R000601"});
        QCOMPARE(d.Count("TrArticle WHERE PatientID > 601 AND DeletedBy IS NULL"), 0);
        QCOMPARE(d.Lines(), QStringList{"104 Provtagning"});
        d.desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(d.Count("TrMain WHERE PatientID IN (602, 603)"), 2);
    }

    void aMemberWhosePaymentLosesItsAnswerPaysOnce_data()
    {
        QTest::addColumn<bool>("isUndone");
        QTest::newRow("looked up") << false;
        QTest::newRow("cancelled by the cashier") << true;
    }

    void aMemberWhosePaymentLosesItsAnswerPaysOnce()
    {
        QFETCH(const bool, isUndone);
        Desk d;
        d.Open(karl);
        d.Article("Provtagning", Qt::Key_Insert);
        Cashier siv(d.desk.clinic, "siv", 1);
        siv.session = 10000;
        LostAnswer server(d, [&](int reserved) { siv.Pay({siv.Line(PatientID(601), 250, {}, reserved)}, PatientID(601)); });
        server.away = true;
        const Desk::Errors errors;
        const Answers told;
        d.Expect({Members({601, 602}), payQuietly, Members({601, 602}), payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QVERIFY(errors.count > 0);
        QCOMPARE(d.Lines(), QStringList{"104 Provtagning"});
        server.away = false;
        if (isUndone)
            siv.Cancel(d.desk.clinic.Value("SELECT TrMainID FROM TrMain WHERE PatientID = 601").toInt());
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(told.texts, isUndone ? QStringList() : QStringList{"These patients were registered before the interruption:\n\nProvsson, Agnes  R000601"});
        QCOMPARE(d.Count("TrMain WHERE PatientID = 601"), isUndone ? 3 : 1);           // also the cancellation, and the payment anew
        QCOMPARE(d.Count("TrMain WHERE PatientID = 602"), 1);
        QCOMPARE(d.Lines(), QStringList());
    }

    void aGroupIsRegisteredForTheVisitDateOfTheRegister()
    {
        Desk d;
        d.Open(0);
        const DateTime day = Today().AddDays(-1);
        d.Expect({[day](QWidget &dialog) {
            dialog.findChild<QCalendarWidget *>()->setSelectedDate(day.ToQDate());
            Desk::OK(dialog);
        }});
        const Answers answers{mrYes};
        QVERIFY(Trigger(*d.frame, "BitBtn1"));
        d.Article("Provtagning", Qt::Key_Insert);
        d.Expect({Members({601}), payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(d.desk.clinic.Value("SELECT COUNT(*) FROM TrArticle WHERE PatientID = 601 AND ArticleDate = ?", {day}).toInt(), 1);
    }

    void aRefusedMemberGetsNoPayment()
    {
        Desk d;
        d.Set("PatientCodesRequired", "1");
        d.Open(0);
        const Answers answers{mrYes};
        d.Article("Provtagning", Qt::Key_Insert);
        d.Expect({Members({601}), payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonGroupRegistration"));
        QCOMPARE(d.NewPayments(), 0);
        QVERIFY(answers.texts.last().endsWith("Provsson, Agnes  R000601"));
    }

    void aClaimGetsOneNewVersion()
    {
        Desk d("karin");
        QVERIFY(d.Open(karl, 0, {{"TrArticleClaimID", "1"}, {"Version", "1"}, {"EcContractID", "1"}, {"EcUnitID", "3"}, {"EcArticleID", "301"},
                                 {"Fee", "0.00"}, {"VisitDate", "45456.0"}}));
        const Answers answers{mrOk};
        d.Expect({Enter("EditDiagnosisCode", "M17")});
        d.Article("Återbesök", Qt::Key_Insert);
        QCOMPARE(d.Count("TrArticleClaim WHERE TrArticleClaimID = 1 AND LastVersion = 2"), 1);
        const Recordset version = CoEcClient::CreateRemote("localhost")->GetTrArticleClaimVersion(FrameData()->ticket, 1, 2);
        QCOMPARE(version.Double("ClaimedComp"), 500);
        QCOMPARE(version.Date("ArticleDate").ToQDate(), QDate(2024, 6, 13));
        QVERIFY(d.frame->findChild<TRichView *>("RichViewOriginalClaim")->toPlainText().startsWith("New version saved"));
        d.Article("Nybesök");
        QCOMPARE(answers.texts.last(), "You can only make one claim modification at the time");
        QCOMPARE(d.NewPayments(), 0);
    }

    void aClaimThatAColleagueHasCorrectedMeanwhileStaysHis()
    {
        Desk d("karin");
        QVERIFY(d.Open(karl, 0, {{"TrArticleClaimID", "1"}, {"Version", "1"}, {"EcContractID", "1"}, {"EcUnitID", "3"}, {"EcArticleID", "301"},
                                 {"Fee", "0.00"}, {"VisitDate", "45456.0"}}));
        Cashier(d.desk.clinic, "karin", 3).Claim(PatientID(karl), 0, 700, 1);
        const Answers answers{mrOk, mrOk};
        d.Expect({Enter("EditDiagnosisCode", "M17")});
        d.Article("Återbesök", Qt::Key_Insert);
        QVERIFY2(answers.texts.last().startsWith("Somebody else has changed this"), qPrintable(answers.texts.join('|')));
        QCOMPARE(d.Count("TrArticleClaimVersion WHERE TrArticleClaimID = 1"), 2);
    }
};

TEST_CLASS(TestRegisterPayments)
#include "registerpayments.moc"
