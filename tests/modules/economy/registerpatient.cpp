#include "core/base/dates.h"
#include "frames/addresses/addressformlist.h"
#include "frames/patientcards.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/run/run.h"

namespace {
constexpr int karl = 516, maria = 515, janis = 517;
enum Page { Card, Previous, Pending, Presets };

EcPatientArea &Area(RegisterDesk &desk)
{
    return *desk.frame->findChild<EcPatientArea *>();
}

QString Label(RegisterDesk &desk, const char *name)
{
    return desk.frame->findChild<QLabel *>(name)->text();
}
}

class TestRegisterPatient : public QObject {
    Q_OBJECT

private slots:
    void aPendingArticleIsPaidOnceAndOnlyByItsPatient()
    {
        RegisterDesk siv;
        siv.Open(maria);
        QCOMPARE(Area(siv).currentIndex(), Pending);
        QCOMPARE(siv.Texts("ZVTreeListPendingArticle", 1), QStringList{"104 Provtagning"});
        for (int i = 0; i < 2; ++i) {
            Area(siv).setCurrentIndex(Pending);
            QVERIFY(Trigger(*siv.frame, "ButtonAddToPayment"));
        }
        QCOMPARE(siv.Lines(), QStringList{"104 Provtagning"});
        Area(siv).setCurrentIndex(Pending);
        Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(*siv.frame, "ButtonDelete"));       // it is being paid
        QVERIFY(answers.texts.isEmpty());

        Area(siv).PatientTextPayload("patientid|516");
        QVERIFY(Label(siv, "LabelPatientName").contains("Nilsson") && siv.Lines().size() == 1);
        Area(siv).PatientTextPayload("patientid|516");
        QCOMPARE(answers.texts, QStringList(2, "Do you want to cancel current?"));
        QVERIFY(Label(siv, "LabelPatientName").contains("Persson") && siv.Lines().isEmpty());
        QVERIFY(siv.Texts("ZVTreeListPendingArticle", 1).isEmpty());
    }

    void pendingArticlesAreDatedAndDeleted()
    {
        RegisterDesk siv;
        siv.Open(janis);
        siv.Expect({[](QWidget &dialog) {
            dialog.findChild<QCalendarWidget *>()->setSelectedDate(QDate(2024, 6, 3));
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(Trigger(*siv.frame, "ButtonEditPendArtDate"));
        TZVTreeList &list = *siv.List("ZVTreeListPendingArticle");
        QCOMPARE(list.GetFocusedRow()->GetText(0), DateToDisplayString(false, QDate(2024, 6, 3)));

        list.GetRow(0)->SetChecked(true);
        list.GetRow(1)->SetChecked(true);
        QWidget *const pending = Area(siv).currentWidget();
        Area(siv).setCurrentIndex(0);
        Area(siv).setCurrentWidget(pending);        // which reads the list again
        Cashier anna(siv.desk.clinic, "anna", 2);
        anna.Open();
        anna.Pay({8}, PatientID(janis));
        Answers answers{mrYes, mrOk};
        const QString article = list.GetRow(0)->GetText(1);
        QVERIFY(Trigger(*siv.frame, "ButtonDelete"));
        QVERIFY2(answers.texts[0].contains(article), qPrintable(answers.texts[0]));
        QVERIFY(answers.texts.value(1).startsWith("Somebody else"));
        QCOMPARE(siv.desk.clinic.Value("SELECT TrArticleID FROM TrArticle WHERE DeletedBy IS NOT NULL").toInt(), 9);
        QCOMPARE(list.GetRowCount(), 0);
    }

    void noOtherPendingArticleTakesThePlaceOfOneThatAColleagueHasTaken()
    {
        RegisterDesk siv;
        siv.Open(janis);
        QWidget *const pending = Area(siv).currentWidget();
        Cashier anna(siv.desk.clinic, "anna", 2);
        anna.Open();
        const int third = anna.Line(PatientID(janis), 70);
        anna.Delete(siv.List("ZVTreeListPendingArticle")->GetFocusedRow()->GetTag());
        Answers answers{mrYes};
        for (int i = 0; i < 2; ++i) {
            Area(siv).setCurrentIndex(0);
            Area(siv).setCurrentWidget(pending);
            QVERIFY(Trigger(*siv.frame, "ButtonDelete") && Trigger(*siv.frame, "ButtonAddToPayment"));
            QTest::keyClick(siv.List("ZVTreeListPendingArticle")->SubTreeList, Qt::Key_Return);
            QCOMPARE(Area(siv).currentWidget(), pending);
        }
        QCOMPARE(answers.texts, QStringList());

        TZVTreeList &list = *siv.List("ZVTreeListPendingArticle");
        list.SetSelectedRow(0);
        QVERIFY(Trigger(*siv.frame, "ButtonDelete"));
        QCOMPARE(list.GetFocusedRow()->GetTag(), third);        // after his own command the keyboard goes on
    }

    // The list has the keyboard when a patient was chosen who has something pending.
    void whoTypesAnotherArticleDoesNotRegisterWhatIsPending()
    {
        RegisterDesk siv;
        siv.Open(maria);
        QWidget *const pending = siv.List("ZVTreeListPendingArticle")->SubTreeList;
        QTest::keyClicks(pending, "101");
        QTest::keyClick(pending, Qt::Key_Return);
        QVERIFY(siv.Lines().isEmpty());
        pending->setFocus();
        QTest::keyClick(pending, Qt::Key_Escape);
        QVERIFY(siv.List("cxGridArticle")->isAncestorOf(siv.frame->window()->focusWidget()));
    }

    void nothingIsChangedAtWhoTurnsOutToBeSomebodyElse()
    {
        RegisterDesk siv;
        const auto link = [&](const SqlValue &master) { siv.desk.clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = ?", {master, janis}); };
        const auto count = [&](const char *what) { return siv.desk.clinic.Value(QString("SELECT COUNT(*) FROM ") + what).toInt(); };
        siv.desk.clinic.Run("UPDATE TrRebateStatus SET PatientID = ?", {janis});
        link(karl);
        siv.Open(karl);
        const QStringList pending = siv.Texts("ZVTreeListPendingArticle", 1);
        QVERIFY(!pending.isEmpty());
        link(nullptr);                  // a colleague finds that they are two people
        Answers answers{mrYes};
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        siv.Expect({&RegisterDesk::OK});
        QVERIFY(Trigger(*siv.frame, "ButtonEditPendArtDate"));
        link(karl);
        Area(siv).setCurrentIndex(0);
        Area(siv).setCurrentIndex(Pending);
        link(nullptr);
        QVERIFY(Trigger(*siv.frame, "ButtonDelete"));
        QCOMPARE(count("TrArticle WHERE DeletedBy IS NOT NULL"), 0);
        QCOMPARE(refused, 2);

        link(karl);
        Area(siv).ShowPatient(PatientID(maria));
        Area(siv).ShowPatient(PatientID(karl));
        Area(siv).setCurrentIndex(0);
        siv.Expect({[&](QWidget &dialog) {
            link(nullptr);
            TZVTreeList &list = *dialog.findChild<TZVTreeList *>();
            list.GetCell(2, 0)->SetText(DateToDisplayString(false, Today()));
            RegisterDesk::OK(dialog);
            dialog.close();
        }});
        QVERIFY(Trigger(*siv.frame, "ButtonEditRebate"));
        QCOMPARE(refused, 3);
        SetErrorHandler({});
    }

    void whatWaitsForACompanyIsNotAskedOfThePatient()
    {
        RegisterDesk siv;
        siv.Open(janis);
        QCOMPARE(siv.Texts("ZVTreeListPendingArticle", 4), QStringList({"C", "C"}));      // also the one that patients usually pay
        siv.List("ZVTreeListPendingArticle")->SetSelectedRow(1);
        QString proposed;
        siv.Expect({[&](QWidget &dialog) {
            proposed = dialog.windowTitle() + ' ' + dialog.findChild<QLabel *>("LabelPayer")->text();
            RegisterDesk::Cancel(dialog);
        }});
        QTest::keyClick(siv.List("ZVTreeListPendingArticle")->SubTreeList, Qt::Key_Return);
        QCOMPARE(proposed, "Payment type - Other Byggbolaget");
        Area(siv).ShowPatient(PatientID(karl));
        QCOMPARE(Label(siv, "LabelCompanyName"), "");
    }

    void previousPaymentsAreListedAndPrinted()
    {
        RegisterDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 2);
        anna.Open();
        const PatientID patient(karl);
        anna.Cancel(anna.Pay({anna.Line(patient, 70), anna.Line(patient, 30)}, patient));
        anna.Cancel(anna.Pay({anna.Line(patient, 900, AddressID(21))}, {}, pkInvoice, AddressID(21)));
        siv.Open(karl);
        Area(siv).setCurrentIndex(Previous);
        const char *const grid = "cxGridPrevRegistrations";
        QCOMPARE(siv.Texts(grid, 0), QStringList({"C", "CT", "C", "", ""}));
        QCOMPARE(siv.Texts(grid, 6), QStringList({"Läkarbesök", "Cancellation", "Läkarbesök (2)", "Intyg", "Läkarbesök"}));
        QCOMPARE(siv.Texts(grid, 5), QStringList({"C", "", "", "", ""}));
        QCOMPARE(siv.Texts(grid, 2).mid(0, 3), QStringList({MoneyText(Amount(900)), "", MoneyText(Amount(100))}));

        siv.Expect({[](QWidget &dialog) {
            dialog.findChild<TZVTreeList *>()->GetRow(2)->SetChecked(false);
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(Trigger(*siv.frame, "ButtonPrintPaymentList"));
        QVERIFY(siv.printer.words.contains("Persson") && siv.printer.words.contains("Läkarbesök (2) Cash Cancelled"));
        QVERIFY(!siv.printer.words.contains("Intyg") && !siv.printer.words.contains("Cancellation"));
        QVERIFY2(siv.printer.words.contains("Läkarbesök Company"), "what his employer pays does not bring the patient nearer to a free pass");
    }

    void whatWasAddedForAnotherPatientGoesAlongOnlyWhenAsked_data()
    {
        QTest::addColumn<bool>("cleared");
        QTest::addColumn<TModalResult>("answer");
        QTest::addColumn<QString>("patient");
        QTest::addColumn<QStringList>("lines");
        const QStringList visit{"101 Läkarbesök"};
        QTest::newRow("taken over") << false << mrYes << "Persson" << visit;
        QTest::newRow("dropped") << false << mrNo << "Persson" << QStringList();
        QTest::newRow("stays") << false << mrCancel << "" << visit;
        QTest::newRow("cleared before") << true << mrCancel << "Patient not selected" << visit;
    }
    void whatWasAddedForAnotherPatientGoesAlongOnlyWhenAsked()
    {
        QFETCH(bool, cleared);
        QFETCH(TModalResult, answer);
        RegisterDesk siv;
        siv.Open(514);
        const QString former = Label(siv, "LabelPatientName");
        siv.Article("Läkarbesök");                          // the payment dialog is cancelled
        QCOMPARE(siv.Lines().size(), 1);
        if (cleared)
            QVERIFY(Trigger(*siv.frame, "ButtonClosePatient"));
        SetChoosePatients([] { return QList{PatientID(karl)}; });
        Answers answers{answer};
        QVERIFY(Trigger(*siv.frame, "ButtonOpenPatient"));
        QCOMPARE(answers.texts,
                 QStringList("The new payment was begun for another patient. Shall the chosen patient take over its articles? "
                             "\"No\" removes them."));
        QTEST(siv.Lines(), "lines");
        QFETCH(QString, patient);
        QVERIFY2(Label(siv, "LabelPatientName").contains(patient.isEmpty() ? former : patient), qPrintable(Label(siv, "LabelPatientName")));
    }

    void aRefusedPatientLeavesNobodyOnTheCard()
    {
        RegisterDesk siv;
        siv.Set("PatientCodesRequired", "1");
        siv.desk.clinic.Run("UPDATE PatientAddress SET StateCode = CASE WHEN PatientID = 516 THEN '01' ELSE '' END, DistrictCode = '02'");
        siv.Open(karl);
        QVERIFY(Label(siv, "LabelPatientName").contains("Persson"));
        Answers answers;
        Area(siv).ShowPatient(PatientID(maria));
        QCOMPARE(Label(siv, "LabelPatientName"), "Patient not selected");
        QVERIFY(siv.Texts("cxGridPatientRebate", 0).isEmpty());
    }

    void thePresetRelativeIsKeptForThePatient()
    {
        RegisterDesk siv;
        siv.Open(karl);
        QVERIFY(Area(siv).SelectRelative());                // for this payment only
        Area(siv).setCurrentIndex(Presets);
        QVERIFY(Trigger(*siv.frame, "ButtonSelectPresetRelative"));
        Area(siv).ShowPatient(PatientID(514));
        QCOMPARE(Label(siv, "LabelPresetRelative"), "");
        Area(siv).ShowPatient(PatientID(karl));
        QVERIFY(Label(siv, "LabelPresetRelative").startsWith("Persson, Ulla"));
        Area(siv).setCurrentIndex(Presets);
        QVERIFY(Trigger(*siv.frame, "ButtonClearPresetRelative"));
        QCOMPARE(siv.Count("PatientPayingParty WHERE RelativeID IS NOT NULL"), 0);
    }

    void onlyACompanyChosenByHandPaysForTheNextPatientToo()
    {
        RegisterDesk siv;
        siv.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (516, 21)");
        siv.Open(karl);
        QStringList paying{Label(siv, "LabelCompanyName")};
        const auto next = [&](int patient) {
            Area(siv).ShowPatient(PatientID(patient));
            paying << Label(siv, "LabelCompanyName");
        };
        next(maria);
        siv.Expect({[](QWidget &dialog) {
            static_cast<TZVAddressFormList &>(dialog).ChosenAddressID = AddressID(10);
            static_cast<QDialog &>(dialog).done(mrOk);
        }});
        Area(siv).setCurrentIndex(Card);
        QVERIFY(Trigger(*siv.frame, "ButtonOpenCompany"));
        for (const int patient : {514, karl, maria})
            next(patient);
        for (QString &company : paying)
            company.remove(QRegularExpression("<[^>]*>"));
        QCOMPARE(paying, QStringList({"Byggbolaget", "", "Försäkringskassan Norr", "Byggbolaget", ""}));
    }

    void theStatusSteersTheArticlesAndIsEdited()
    {
        RegisterDesk siv;
        siv.Set("ChildStatusUnderAge", "18");
        siv.Set("ChildStatusFilterString", "barn");
        siv.Set("FilterOnAgeStatus");
        siv.Open(4711);
        QCOMPARE(siv.Texts("cxGridArticle", 2), QStringList{"Läkarbesök barn"});
        Area(siv).ShowPatient(PatientID(karl));
        QCOMPARE(siv.Texts("cxGridArticle", 2).size(), 6);
        QCOMPARE(siv.Texts("cxGridPatientRebate", 0).size(), 2);
        siv.Expect({[](QWidget &dialog) {
            TZVTreeList &list = *dialog.findChild<TZVTreeList *>();
            list.GetCell(2, list.FindRow(0, "Frikort"))->SetText(DateToDisplayString(false, Today().AddDays(-1)));
            list.GetCell(2, list.FindRow(0, "Personalrabatt"))->SetText(DateToDisplayString(false, Today()));
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(Trigger(*siv.frame, "ButtonEditRebate"));
        QCOMPARE(siv.Texts("cxGridPatientRebate", 0), QStringList{"Personalrabatt"});
    }

    void theStatusIsThatOfTheDayOfTheVisit()
    {
        RegisterDesk siv;
        siv.Set("ChildStatusUnderAge", "18");
        siv.Set("ChildStatusFilterString", "barn");
        siv.desk.clinic.Run("UPDATE TrRebateStatus SET ValidTo = ? WHERE EcItemID = 13", {Today().AddDays(-2)});
        siv.desk.clinic.Run("UPDATE Patient SET BirthDate = ? WHERE PatientID = ?", {Today().AddDays(-2).AddMonths(-12 * 19), karl});
        siv.Open(karl);
        QCOMPARE(siv.Texts("cxGridPatientRebate", 0), QStringList{"Personalrabatt"});
        siv.Expect({[](QWidget &dialog) {
            dialog.findChild<QCalendarWidget *>()->setSelectedDate(Today().AddDays(-3).ToQDate());
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(Trigger(*siv.frame, "BitBtn1"));
        QCOMPARE(siv.Texts("cxGridPatientRebate", 0), QStringList({"barn", "Frikort", "Personalrabatt"}));
    }

    void theAgreementLineTellsWhatIsLeft_data()
    {
        QTest::addColumn<QString>("change");
        QTest::addColumn<QString>("end");
        QTest::addColumn<QColor>("colour");
        QTest::newRow("near") << "Active = Active" << "Amount left to limit: " + MoneyText(Amount(45000), 2) << QColor("navy");
        QTest::newRow("passed") << "AckReimbursement = AckReimbursement * 3" << MoneyText(Amount(-5000), 2) << Look().warning;
        QTest::newRow("level 2") << "CurrentReimbLevel = 2" << MoneyText(Amount(95000), 2) << QColor();
        QTest::newRow("no second limit") << "CurrentReimbLevel = 2, ReimbursementLimit2 = 0" << "No limit" << QColor();
        QTest::newRow("level 3") << "CurrentReimbLevel = 3" << "Region Norr (Försäkringskassan Norr)   Reimb level: 3" << QColor();
    }
    void theAgreementLineTellsWhatIsLeft()
    {
        QFETCH(QString, change);
        QFETCH(QString, end);
        QFETCH(QColor, colour);
        RegisterDesk karin("karin");
        karin.desk.clinic.Run("UPDATE EcContract SET " + change);
        karin.Open(0, 3);
        const QLabel &line = *karin.frame->findChild<QLabel *>("LabelSelectedContract");
        QVERIFY2(line.text().endsWith(end), qPrintable(line.text()));
        QCOMPARE(line.font().bold(), colour.isValid());
        QVERIFY(!colour.isValid() || line.palette().color(QPalette::WindowText) == colour);
    }

    void theNextPatientIsClaimedAtTheLevelThatColleaguesHaveReached()
    {
        RegisterDesk karin("karin");
        karin.Open(maria, 3);
        EcUnitChooser &units = *karin.frame->findChild<EcUnitChooser *>();
        units.SelectCareProvider(UserID(14));
        karin.desk.clinic.Run("UPDATE EcContract SET CurrentReimbLevel = 2, AckReimbursement = AckReimbursement * 3");
        QVERIFY(units.OffersArticle({}, 1));
        Area(karin).ShowPatient(PatientID(karl));
        QVERIFY(units.OffersArticle({}, 2) && !units.OffersArticle({}, 1));
        QVERIFY2(Label(karin, "LabelSelectedContract").contains("Reimb level: 2"), qPrintable(Label(karin, "LabelSelectedContract")));
        QCOMPARE(units.CurrentCareProvider(), karin.desk.session.user.userDataID);
    }

    void theNextPatientIsClaimedUnderTheRenewedAgreement()
    {
        RegisterDesk karin("karin");
        karin.Open(maria, 3);
        EcUnitChooser &units = *karin.frame->findChild<EcUnitChooser *>();
        units.SelectCareProvider(UserID(14));
        karin.desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, Active) VALUES (2, 2, 'Region Norr 2', 1, 1)");
        karin.desk.clinic.Run("UPDATE EcContract SET Active = 0 WHERE EcContractID = 1");
        karin.desk.clinic.Run("UPDATE EcUnit SET EcContractID = 2 WHERE EcUnitID = 3");
        Area(karin).ShowPatient(PatientID(karl));
        QCOMPARE(units.CurrentEcUnit().ecContractID, 2);
        QVERIFY2(Label(karin, "LabelSelectedContract").startsWith("Agreement: Region Norr 2 "), qPrintable(Label(karin, "LabelSelectedContract")));
        QCOMPARE(units.CurrentCareProvider(), karin.desk.session.user.userDataID);
    }

    void theChosenCareProviderStaysForTheNextPatient()
    {
        RegisterDesk karin("karin");
        karin.Set("SetUserAsLiableIfInList", "true", 2);
        karin.Set("SetEcContractByAddressID", "1", 2);
        karin.desk.clinic.Run("INSERT INTO EcUnitOwner (EcUnitID, UserID) VALUES (3, 12)");
        karin.Open(maria, 3);
        EcUnitChooser &units = *karin.frame->findChild<EcUnitChooser *>();
        units.SelectCareProvider(UserID(12));
        Area(karin).ShowPatient(PatientID(karl));
        QCOMPARE(units.cxComboBoxLiable->currentData().toInt(), 12);
        units.ApplyEcUnit(UserID(13));                                      // of a claim: nobody takes the place of who has left the unit
        QCOMPARE(units.cxComboBoxLiable->currentData().toInt(), 0);
    }

    void theUnitsFollowThePayersAgreement()
    {
        RegisterDesk karin("karin");
        karin.Set("SetEcContractByAddressID", "1", 2);
        karin.Set("CareLiableIsMandatory", "true", 2);
        karin.desk.clinic.Run("INSERT INTO EcUnit (EcUnitID, EcModuleID, EcUnitName) VALUES (4, 2, 'Privat')");
        karin.desk.clinic.Run("INSERT INTO EcCashRegEcUnit (EcCashRegID, EcUnitID) VALUES (3, 4)");
        karin.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (516, 10)");
        karin.Open(maria, 3);
        EcUnitChooser &units = *karin.frame->findChild<EcUnitChooser *>();
        QCOMPARE(units.cxComboBoxEcUnit->count(), 1);
        QCOMPARE(Label(karin, "LabelSelectedContract"), "Agreement: No agreement");
        Area(karin).ShowPatient(PatientID(karl));
        QVERIFY(Type(units, "cxComboBoxEcUnit", "Ortopedi - Region Norr"));
        QCOMPARE(units.CurrentCareProvider(), karin.desk.session.user.userDataID);
        QVERIFY(units.OffersArticle({}, 1) && !units.OffersArticle({}, 2));
    }
};

TEST_CLASS(TestRegisterPatient)
#include "registerpatient.moc"
