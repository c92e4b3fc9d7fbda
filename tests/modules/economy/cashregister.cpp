#include "controls/fields/typedfield.h"
#include "controls/intoview.h"
#include "core/base/clinicclock.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "tests/modules/economy/registersteps.h"
#include "tests/support/run/run.h"

class TestCashRegister : public QObject {
    Q_OBJECT

private slots:
    void takesAPaymentAndPrintsItsReceipt()
    {
        Desk d;
        QVERIFY(d.Open(karl));
        QCOMPARE(d.frame->windowTitle(), "Cash register - Kassan / Kassa 1 Open");
        d.Expect({pay});
        d.Article("Intyg");
        const Recordset payment = d.Last();
        QCOMPARE(payment.Int("Number"), 5);
        QCOMPARE(payment.Int("PatientID"), karl);
        QCOMPARE(Fee(payment), 252.5);
        QCOMPARE(payment.Double("SubTax"), 50.5);
        for (const char *text : {"Receipt", "Persson, Karl", "Number 5", "103 Intyg, Vuxen", "Total: 252,50", "Of which VAT: 50,50"})
            QVERIFY2(d.printer.words.contains(text), qPrintable(d.printer.words));
        QCOMPARE(d.Lines(), QStringList());

        d.Expect({pay});                // Enter is still held down
        QKeyEvent held(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r", true);
        QApplication::sendEvent(d.List("cxGridArticle")->SubTreeList, &held);
        QCOMPARE(d.NewPayments(), 1);
    }

    // "Delete" pressed again must not take the newest one.
    void whoDeletesALineGoesOnWithTheNext()
    {
        Desk d;
        d.Open(karl);
        for (const char *const article : {"Intyg", "Provtagning", "Intyg"})
            d.Article(article, Qt::Key_Insert);
        TZVTreeList *const lines = d.List("cxGridNewReceipt");
        lines->SetSelectedRow(1);
        QVERIFY(Trigger(*d.frame, "ButtonDeleteArticle"));
        QCOMPARE(lines->GetRowCount(), 2);
        QCOMPARE(lines->GetSelectedRow(), 1);
    }

    void incrementalSearchFollowsTheName()
    {
        Desk d;
        TZVEconomySettings{.enableIncSearch = true}.Save(1);
        d.Open(karl);
        TZVTreeList &list = *d.List("cxGridArticle");
        QTest::keyClicks(list.SubTreeList, "pro");
        QCOMPARE(list.GetRowCount(), 6);
        QCOMPARE(list.GetFocusedRow()->GetText(2), "Provtagning");
        d.Expect({payQuietly});
        QTest::keyClick(list.SubTreeList, Qt::Key_Return);
        QCOMPARE(Fee(d.Last()), 100);
    }

    void aSmallScreenWithLargeLettersHasAllOfIt()
    {
        Desk d;
        d.Open(karl);
        QWidget &window = d.desk.window;
        window.setMinimumSize(1, 1);
        window.resize(703, 343);
        QVERIFY2(window.minimumSizeHint().height() <= window.height(), "the window would reach below the screen");
        QApplication::processEvents();
        QCOMPARE(d.List("cxGridArticle")->SubTreeList->horizontalScrollBar()->maximum(), 0);        // the fees stood behind it as "…"
        d.Article("Intyg", Qt::Key_Insert);
        QApplication::processEvents();
        for (const QWidget *page = d.List("cxGridFilter"); page; page = page->parentWidget())
            if (const auto *const area = qobject_cast<const QScrollArea *>(page))
                QCOMPARE(area->horizontalScrollBar()->maximum(), 0);            // its edge would cut prices
        auto *const take = d.frame->findChild<QPushButton *>("ButtonRegister");
        const QWidget *const articles = d.List("cxGridArticle")->SubTreeList->viewport();
        ScrollTo(take);
        QVERIFY(!take->visibleRegion().isEmpty() && articles->visibleRegion().isEmpty());
        d.Expect({pay});
        QTest::mouseClick(take, Qt::LeftButton);
        QCOMPARE(d.NewPayments(), 1);
        QVERIFY(!articles->visibleRegion().isEmpty());      // Enter takes what is selected there
        for (const int page : {1, 2}) {
            d.frame->findChild<QTabWidget *>("PageControl1")->setCurrentIndex(page);
            QApplication::processEvents();
            QVERIFY(window.minimumSizeHint().height() <= window.height());
        }
    }

    // 900.00 stood there as "90", "0.0" and "0", one below the other, and 1,250.00 as "1," and "250.00".
    void theFeeOfAChosenItemIsInOneLineHoweverNarrow()
    {
        Desk d;
        d.desk.clinic.Run("UPDATE EcItem SET Fee = 129000000 WHERE EcItemID = 1");
        d.Open(karl);
        QWidget &window = d.desk.window;
        window.setMinimumSize(1, 1);
        d.Article("Intyg", Qt::Key_Insert);         // the list of what is to be paid takes room from the items
        d.Item("Läkarbesök");
        const auto *const view = d.frame->findChild<TRichView *>("RichViewSelectedItem");
        for (const int width : {1400, 900, 703, 1400}) {
            window.resize(width, 700);
            QApplication::processEvents();
            const QTextCursor fee = view->document()->find("900,00");
            QCOMPARE(fee.block().layout()->lineCount(), 1);
            QVERIFY2(view->viewport()->rect().contains(view->cursorRect(fee)), qPrintable(QString::number(width)));
            for (const QWidget *page = view->parentWidget(); page; page = page->parentWidget())
                if (const auto *const area = qobject_cast<const QScrollArea *>(page))
                    QCOMPARE(area->horizontalScrollBar()->maximum(), 0);
            if (width == 1400)
                QCOMPARE(view->cursorRect(fee).top(), view->cursorRect(view->document()->find("Läkarbesök")).top());
        }
    }

    void refusesARegisterThatIsNotTheUsers()
    {
        Desk d;
        const Answers answers;
        QVERIFY(!d.Open(karl, 2));
        QCOMPARE(answers.texts, QStringList{"You do not have access to selected cash register Kassa 2 at current unit."});
        QCOMPARE(d.Count("TrSession"), 2);
    }

    void theCalculatedFeeIsThatOfTheItemInUse()
    {
        Desk d("karin");
        d.desk.clinic.Run("INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, PrimaryFunction, Active) VALUES (6, 3, 'Avgift 2023', 101, 0)");
        const Answers answers;
        QVERIFY2(d.Open(karl, 3), qPrintable(answers.texts.join('|')));
        d.desk.clinic.Run("INSERT INTO EcArticle (EcArticleID, EcModuleID, Name, Active) VALUES (299, 2, 'Avgift 2023', 0)");
        d.desk.clinic.Run("INSERT INTO EcArticleItem (EcArticleID, EcItemID, SortOrder) VALUES (299, 6, 1), (299, 23, 2)");
        EcCatalogue catalogue;
        QVERIFY(catalogue.Load(2, 3));
        QCOMPARE(catalogue.ArticleWithFunction(ifCalculatedFee)->name, "Avgift");
    }

    // Nor does "Save work and exit" keep him: tomorrow's first payment would be his.
    void aMacroOpensTheRegisterWithoutItsPatient()
    {
        RegisterDesk siv;
        QVERIFY(siv.Open(516));
        const QString layout = siv.desk.active->GetLayoutCommand(false, false);
        QVERIFY2(layout.contains(":EcCashRegID|1:") && !layout.contains("516"), qPrintable(layout));
    }

    void searchesAsTheCashierTypes_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QStringList>("listed");
        QTest::newRow("a code") << "103" << QStringList{"Intyg"};
        QTest::newRow("taken back") << "103," << QStringList{"Intyg", "Läkarbesök", "Läkarbesök barn", "Provtagning", "Resa"};
        QTest::newRow("part of a name") << "BARN" << QStringList{"Läkarbesök barn"};
        QTest::newRow("a blank behind a name") << "intyg " << QStringList{"Intyg"};
        QTest::newRow("digits behind a letter are of the name") << "i1" << QStringList();
        QTest::newRow("signs are passed over") << "2+-/" << QStringList{"Hälsokontroll"};
    }
    void searchesAsTheCashierTypes()
    {
        QFETCH(QString, keys);
        QFETCH(QStringList, listed);
        Desk d;
        d.Open(karl);
        QTest::keyClicks(d.List("cxGridArticle")->SubTreeList, keys);
        QStringList names = d.Texts("cxGridArticle", 2);
        names.sort();
        QCOMPARE(names, listed);
        QTest::keyClick(d.List("cxGridArticle")->SubTreeList, Qt::Key_Escape);
        QCOMPARE(d.List("cxGridArticle")->GetRowCount(), 6);
    }

    void whatIsTypedIsPaidAndNotWhatWasPaidBefore()
    {
        Desk d;
        d.desk.clinic.Run("UPDATE EcArticle SET EcArticleCode = '10' WHERE Name = 'Läkarbesök'");
        d.Open(karl);
        d.Expect({payQuietly, payQuietly});
        QTest::keyClicks(d.List("cxGridArticle")->SubTreeList, "103\r");
        QCOMPARE(Fee(d.Last()), 252.5);
        QTest::keyClicks(d.List("cxGridArticle")->SubTreeList, "10\r");
        QCOMPARE(Fee(d.Last()), 300);
    }

    void findsAnArticleByItsItems()
    {
        Desk d;
        d.Open(karl);
        d.Expect({payQuietly, payQuietly});
        d.Item("Intyg");                // the only item of the next step is taken by itself
        QCOMPARE(Fee(d.Last()), 252.5);
        d.Item("Läkarbesök");
        QCOMPARE(d.Texts("cxGridFilter", 0).size(), 2);
        QTest::keyClick(d.List("cxGridFilter")->SubTreeList, Qt::Key_Backspace);
        d.Item("Läkarbesök");
        d.Item("Barn");
        QCOMPARE(d.NewPayments(), 2);
        QCOMPARE(Fee(d.Last()), 0);
        QCOMPARE(d.printer.jobs, 0);
    }

    void asksForTheItemsThatAnArticleLeavesOpen()
    {
        Desk d;
        d.desk.clinic.Run("DELETE FROM EcArticleItem WHERE EcArticleID = 104 AND EcItemID = 11");
        d.Set("ShowItemList", "false");
        d.Open(karl);
        d.Expect({[&](QWidget &) { d.Item("Barn"); }, payQuietly});
        d.Article("Provtagning ..");
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Count("TrArticle WHERE TrMainID > 6 AND ArticleName = 'Provtagning' AND SubFee = 0"), 1);
    }

    void itemFunctionsMakeTheFee_data()
    {
        QTest::addColumn<QString>("item");      // Fee, ReplaceFee, PrimaryFunction, PrimFuncPara
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<double>("fee");
        QTest::addColumn<double>("compensation");
        QTest::newRow("replacing") << "5000000, 1, 0, ''" << "" << "" << 500.0 << 0.0;
        QTest::newRow("free fee") << "0, 0, 2, ''" << "EditAmount" << "12,50" << 312.5 << 0.0;
        QTest::newRow("deduction") << "0, 0, 3, ''" << "EditDeduction" << "40" << 260.0 << 0.0;
        QTest::newRow("kilometres deducted") << "0, 0, 5, '<A>2.504</A><T>20.00</T><S>1</S>'" << "EditKm" << "12" << 289.95 << 0.0;
        QTest::newRow("kilometres reimbursed") << "0, 0, 5, '<a>2,50</a><t>20</t>'" << "EditKm" << "12" << 300.0 << 10.0;
        QTest::newRow("travel") << "0, 0, 6, '<T>20.00</T>'" << "EditAmount" << "65" << 255.0 << 0.0;
        QTest::newRow("what remains to a limit") << "0, 1, 1, '<F>900</F>'" << "EditAckumulated" << "780" << 120.0 << 0.0;
        QTest::newRow("far below the limit") << "0, 1, 1, '<F>900</F>'" << "EditAckumulated" << "100" << 300.0 << 0.0;
        QTest::newRow("more than the limit") << "0, 1, 1, '<F>900</F>'" << "EditAckumulated" << "950" << 0.0 << 0.0;
    }
    void itemFunctionsMakeTheFee()
    {
        QFETCH(QString, item);
        QFETCH(QString, field);
        QFETCH(QString, typed);
        QFETCH(double, fee);
        QFETCH(double, compensation);
        Desk d;
        AddArticleWith(d, "Fee, ReplaceFee, PrimaryFunction, PrimFuncPara", item);
        d.Open(karl);
        const QByteArray name = field.toUtf8();
        if (!field.isEmpty()) {
            d.Expect({Desk::Cancel});
            d.Article("Prov", Qt::Key_Insert);
            QCOMPARE(d.Lines(), QStringList());
            d.Expect({Enter(name.constData(), typed)});
        }
        d.Article("Prov", Qt::Key_Insert);
        QCOMPARE(d.Texts("cxGridNewReceipt", 1), QStringList{MoneyText(Amount(fee))});
        d.Expect({payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), fee);
        QCOMPARE(d.Last().Double("SubComp"), compensation);
    }

    void theFeeShownWithSubItemsIsTheFeeStored()
    {
        Desk d;
        d.desk.clinic.Run("INSERT INTO EcItemType (EcItemTypeID, EcModuleID, Name, Type, SortOrder, Active) VALUES (9, 1, 'Tillval', 1, 3, 1)");
        d.desk.clinic.Run("INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, Fee, ReplaceFee, PrimaryFunction, Active) "
                          "VALUES (60, 9, 'Eget pris', 500000, 1, 2, 1)");
        AddArticleWith(d, "Fee, SubEcItemTypeID", "200000, 9");
        d.Open(karl);
        d.Expect({Desk::OK, Enter("EditAmount", "75"), payQuietly});
        d.Article("Prov", Qt::Key_Insert);
        QCOMPARE(d.Texts("cxGridNewReceipt", 1), QStringList{MoneyText(Amount(75))});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(Fee(d.Last()), 75);
        QCOMPARE(d.Count("TrArticleItem WHERE EcItemID = 60 AND ParentEcItemID = 50"), 1);
    }

    void aWrongAmountOfTheAccountingKeepsNoPatientWaiting()
    {
        Desk d;
        d.Open(karl);
        auto *const pages = d.frame->findChild<QTabWidget *>("PageControl1");
        pages->setCurrentIndex(1);
        auto *const deposit = d.frame->findChild<QWidget *>("EditDeposit");
        QTRY_VERIFY(deposit->isVisible());
        QTest::keyClicks(deposit, "100 kr");
        const Answers told;
        QVERIFY(!TypedField::Check(d.frame));
        pages->setCurrentIndex(0);
        QVERIFY(TypedField::Check(d.frame) && !pages->currentIndex());
    }

    void anAdjustedFeeGoesToThePartThatIsPaid_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<double>("fee");
        QTest::addColumn<double>("vat");
        QTest::newRow("less") << "750" << 750.0 << 150.0;
        QTest::newRow("nothing to pay") << "0" << 0.0 << 0.0;
        QTest::newRow("not adjusted") << "" << 900.0 << 180.0;
    }
    void anAdjustedFeeGoesToThePartThatIsPaid()
    {
        QFETCH(QString, typed);
        Desk d;
        d.Set("EnableEditableFee");
        d.Set("EnableCompanyInvoiceFromCashreg");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.desk.clinic.Run("UPDATE EcItem SET PrimaryFunction = 102 WHERE EcItemID = 4");
        d.desk.clinic.Run("UPDATE EcArticle SET TaxPercentage = 25 WHERE EcArticleID = 201");
        d.Open(karl);
        d.Expect({[&](QWidget &dialog) {
            const Answers told;
            auto *const types = dialog.findChild<TZVTreeList *>("cxGridPaymentType");
            for (const char *const wrong : {"7 50 kr", "-70"}) {
                Type(dialog, "EditAdjustedFee", wrong);
                emit types->SubTreeList->RowDblClick(types->GetFocusedRow());       // would take the usual fee
            }
            QCOMPARE(told.texts.size(), 2);
            Type(dialog, "EditAdjustedFee", typed);
            payQuietly(dialog);
        }});
        d.Article("Hälsokontroll");
        QTEST(Fee(d.Last()), "fee");
        QTEST(d.Last().Double("SubTax"), "vat");
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Lines(), QStringList());
    }

    void anAdjustedFeeWaitsForTheCompanysInvoice()
    {
        Desk d;
        d.Set("EnableEditableFee");
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (?, 21)", {karl});
        d.desk.clinic.Run("UPDATE EcItem SET PrimaryFunction = 102 WHERE EcItemID = 4");
        d.Open(karl);
        d.Expect({[](QWidget &dialog) {
            Type(dialog, "EditAdjustedFee", "750");
            Trigger(dialog, "ButtonSave");
        }});
        d.Article("Hälsokontroll");
        QCOMPARE(d.desk.clinic.Value("SELECT SUM(SubFee) FROM TrArticle WHERE PatientID = 516 AND AddressID = 21 AND TrMainID IS NULL").toLongLong(), 7500000);
    }

    void nothingIsPaidWhenTheFeeCannotBeAdjusted()
    {
        Desk d;
        d.Set("EnableEditableFee");
        d.Set("CareLiableIsMandatory");
        d.desk.clinic.Run("UPDATE EcItem SET PrimaryFunction = 102 WHERE EcItemID = 4");
        d.Open(karl);
        auto &units = *d.frame->findChild<EcUnitChooser *>();
        units.SelectCareProvider(UserID(12));
        d.Article("Intyg", Qt::Key_Insert);
        units.SelectCareProvider({});
        const Answers told;
        d.Expect({[](QWidget &dialog) {
            Type(dialog, "EditAdjustedFee", "750");
            payQuietly(dialog);
        }});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(told.texts, QStringList{"Responsible care provider not selected"});
        QCOMPARE(d.NewPayments(), 0);
    }

    void aFreePassIsStoredOnce()
    {
        Desk d;
        AddArticleWith(d, "ReplaceFee, PrimaryFunction, PrimFuncPara", "1, 1, 'NumberMode|M'");
        d.Open(karl);
        d.Expect({Enter("EditNumber", "FK-0")});
        d.Article("Prov", Qt::Key_Insert);
        QVERIFY(Trigger(*d.frame, "ButtonClearArticles"));
        d.Expect({Enter("EditNumber", "FK-1"), Desk::OK, Enter("EditNumber", "FK-2"), payQuietly});
        d.Article("Prov", Qt::Key_Insert);
        d.Article("Prov", Qt::Key_Insert);
        const Answers alter{mrNo, mrNo};
        d.Article("Prov");
        QCOMPARE(alter.texts.size(), 1);
        QCOMPARE(d.Count("TrRebateStatus WHERE EcItemID = 50"), 1);     // nothing of the payment that was given up
        QCOMPARE(d.Count("TrRebateStatus WHERE EcItemID = 50 AND Data = 'FK-2' AND PatientID = 516"), 1);
        QCOMPARE(d.Count("TrArticleItemFunc WHERE FuncValue = 'N:FK-1TY:0TM:0TD:0'"), 2);

        d.Expect({Desk::OK, Enter("EditNumber", "FK-3"), payQuietly});
        d.Article("Prov", Qt::Key_Insert);
        d.Article("Prov", Qt::Key_Insert);
        QVERIFY(Trigger(*d.frame, "ButtonDeleteArticle") && Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.Count("TrRebateStatus WHERE EcItemID = 50 AND Data = 'FK-2'"), 1);
    }

    void aFreePassIsStoredWithItsPaymentOrNeither()
    {
        Desk d;
        AddArticleWith(d, "ReplaceFee, PrimaryFunction, PrimFuncPara", "1, 1, 'NumberMode|M'");
        d.Open(karl);
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrRebateStatus BEGIN SELECT RAISE(ABORT, 'lost'); END");
        const Desk::Errors errors;
        d.Expect({Enter("EditNumber", "FK-1"), payQuietly});
        d.Article("Prov");
        QCOMPARE(errors.count, 1);
        QCOMPARE(d.NewPayments(), 0);
        d.desk.clinic.Run("DROP TRIGGER Fails");
        d.Expect({payQuietly});
        QVERIFY(Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.NewPayments(), 1);
        QCOMPARE(d.Count("TrRebateStatus WHERE Data = 'FK-1'"), 1);
    }

    void whoHasNotReachedTheLimitHasNoPass()
    {
        Desk d;
        AddArticleWith(d, "ReplaceFee, PrimaryFunction, PrimFuncPara", "1, 1, 'NumberMode|M <F>900</F>'");
        d.Open(karl);
        const auto pay = [&](const QString &paid, const QString &number) {
            QString proposed;
            d.Expect({[&](QWidget &dialog) {
                proposed = dialog.findChild<QLineEdit *>("EditNumber")->text();
                if (!paid.isEmpty())
                    Type(dialog, "EditAckumulated", paid);
                if (!number.isEmpty())
                    Type(dialog, "EditNumber", number);
                Desk::OK(dialog);
            }, payQuietly});
            const Answers none;
            d.Article("Prov");
            return QString("%1 %2 %3 %4").arg(proposed).arg(Fee(d.Last())).arg(d.NewPayments()).arg(d.Count("TrRebateStatus WHERE EcItemID = 50")).trimmed();
        };
        QCOMPARE(pay({}, {}), "300 1 0");
        QCOMPARE(pay("300", {}), "300 2 0");
        const QStringList before = d.Texts("cxGridPatientRebate", 0);
        QCOMPARE(pay("780", "FK-1"), "120 3 1");
        QCOMPARE(d.Texts("cxGridPatientRebate", 0).size(), before.size() + 1);
        QCOMPARE(pay({}, {}), "FK-1 0 4 1");
        d.desk.clinic.Run("INSERT INTO TrRebateStatus (TrRebateStatusID, PatientID, EcModuleID, EcItemID, FuncID, Data, ValidFrom) "
                          "VALUES (20000, 516, 1, 50, 1, 'FK-2', ?)", {Today()});
        QCOMPARE(pay({}, {}), "FK-2 0 5 2");
    }

    void composesAnArticleThatDoesNotExist()
    {
        Desk d;
        d.Set("AddingArtDuringRegistration");
        d.Set("FilterItemList", "false");
        d.Open(karl);
        d.Item("Intyg");
        d.Expect({Enter("EditName", "Intyg barn"), payQuietly});
        d.Item("Barn");
        QCOMPARE(d.Count("EcArticle WHERE Name = 'Intyg barn' AND EcArticleCode = CAST(EcArticleID AS TEXT)"), 1);
        QCOMPARE(d.Count("TrArticle WHERE ArticleName = 'Intyg barn' AND TrMainID > 6"), 1);
        QVERIFY(d.Texts("cxGridArticle", 2).contains("Intyg barn"));
    }

    void closingAsksWhileSomethingIsUnpaid()
    {
        Desk d;
        d.Open(karl);
        const Answers answers{mrNo, mrNo, mrYes};
        d.Article("Intyg", Qt::Key_Insert);
        d.frame->CloseFrame();
        QApplication::processEvents();
        QVERIFY(d.frame && d.Lines() == QStringList{"103 Intyg"});
        QVERIFY(Trigger(*d.frame, "ButtonClearArticles") && !d.frame->HasUnsavedChanges());
        d.Article("Intyg", Qt::Key_Insert);
        d.Expect({Desk::Cancel, payQuietly});
        QVERIFY(!d.frame->Save() && d.frame->Save() && !d.frame->HasUnsavedChanges());
        QCOMPARE(d.NewPayments(), 1);
        // Who leaves the register closed and gives up what he has collected is not asked how it is paid.
        d.Article("Intyg", Qt::Key_Insert);
        d.frame->findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
        d.desk.clinic.Run("UPDATE TrSession SET Stop = ? WHERE Stop IS NULL", {Now()});
        d.Expect({});
        QVERIFY(d.frame->Save());
        QTRY_VERIFY(!d.frame);
        QCOMPARE(d.seen, QStringList());
        QCOMPARE(answers.texts.size(), 3);
    }

    void eachPaymentHasTheFeesOfItsMoment()
    {
        Desk d;
        d.Open(karl);
        const auto charge = [&](double fee) { d.desk.clinic.Run("UPDATE EcItem SET Fee = ? WHERE EcItemID = 1", {Amount(fee).Count()}); };
        charge(325);
        d.frame->findChild<EcPatientArea *>()->ShowPatient(PatientID(maria));
        QCOMPARE(d.Texts("cxGridArticle", 3).first(), MoneyText(Amount(325)));
        d.Expect({payQuietly, payQuietly});
        charge(330);            // while she looks for her purse
        d.Article("Läkarbesök");
        QCOMPARE(Fee(d.Last()), 330);

        d.frame->findChild<EcPatientArea *>()->ClearPatient(false);
        d.desk.clinic.Run("UPDATE EcArticle SET TaxPercentage = 25 WHERE EcArticleID = 101");
        charge(350);
        const Answers withoutPatient{mrYes, mrYes};
        d.Article("Läkarbesök");
        QCOMPARE(Fee(d.Last()), 350);
        QCOMPARE(d.Last().Double("SubTax"), 70);

        charge(360);
        d.Item("Läkarbesök");
        d.Expect({payQuietly});
        d.Item("Vuxen");
        QCOMPARE(Fee(d.Last()), 360);
    }

    void anArticleThatHasBecomeAnotherIsChosenAgain()
    {
        Desk d;
        d.Open(karl);
        d.desk.clinic.Run("UPDATE EcArticle SET Name = 'Operation' WHERE EcArticleID = 101");
        const Answers answers;
        d.Article("Läkarbesök", Qt::Key_Insert);
        QCOMPARE(d.Lines(), QStringList());
        QCOMPARE(answers.texts, QStringList{"Läkarbesök has been changed since the list was read. Choose it again."});
        d.Article("Operation", Qt::Key_Insert);
        QCOMPARE(d.Lines(), QStringList{"101 Operation"});
    }

    void aRegisterLeftOpenOvernightTakesTheFeesAndFreePassesOfTheNewDay()
    {
        Desk d;
        AddArticleWith(d, "ReplaceFee, PrimaryFunction, PrimFuncPara", "1, 1, 'NumberMode|M'");
        d.desk.clinic.Run("INSERT INTO TrRebateStatus (TrRebateStatusID, PatientID, EcModuleID, EcItemID, FuncID, Data, ValidFrom, ValidTo) "
                          "VALUES (50, 514, 1, 50, 1, 'FK-1', ?, ?)", {Today().AddDays(-300), Today()});
        d.Open(karl);
        d.desk.clinic.Run("UPDATE EcItem SET Fee = 3250000 WHERE EcItemID = 1");
        SetNow(Now().AddDays(1));
        d.desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        d.frame->findChild<EcPatientArea *>()->ShowPatient(PatientID(514));
        d.Expect({payQuietly});
        d.Article("Läkarbesök");
        QCOMPARE(Fee(d.Last()), 325);
        QString pass = "none asked for";
        d.Expect({[&](QWidget &dialog) {
            pass = dialog.findChild<QLineEdit *>("EditNumber")->text();
            Desk::Cancel(dialog);
        }});
        d.Article("Prov");
        QCOMPARE(pass, "");         // that of yesterday has ended
    }

    void anotherPatientWaitsUntilTheDialogIsAnswered()
    {
        Desk d;
        const TfrmeconomyOverView *const first = d.Open(karl);
        const Answers none;
        d.Expect({[&](QWidget &dialog) {
            d.Open(maria);
            QTest::qWait(150);
            payQuietly(dialog);
        }});
        d.Article("Intyg");
        QCOMPARE(d.frame, first);
        QCOMPARE(d.Last().Int("PatientID"), karl);
        QTRY_VERIFY(d.frame->findChild<QLabel *>("LabelPatientName")->text().contains("Nilsson"));
        QCOMPARE(none.texts, QStringList());
    }

    void theNextPatientGetsNeitherDiagnosisNorFreePassOfTheFormer_data()
    {
        QTest::addColumn<bool>("group");
        QTest::newRow("another patient") << false;
        QTest::newRow("a group") << true;
    }
    void theNextPatientGetsNeitherDiagnosisNorFreePassOfTheFormer()
    {
        QFETCH(bool, group);
        Desk d;
        d.Set("AddDiagnosisToArticle", "2");
        AddArticleWith(d, "ReplaceFee, PrimaryFunction, PrimFuncPara", "1, 1, 'NumberMode|M'");
        d.Open(karl);
        d.Expect({Enter("EditDiagnosisCode", "F32"), Enter("EditNumber", "FK-1")});
        d.Article("Intyg", Qt::Key_Insert);
        d.Article("Prov", Qt::Key_Insert);
        QCOMPARE(d.Lines().size(), 2);
        if (group) {
            d.Expect({Members({601}), payQuietly});
        } else {
            d.frame->findChild<EcPatientArea *>()->ShowPatient(PatientID(601));
            d.Expect({Desk::Cancel, payQuietly});       // his own diagnosis is asked for
            d.Article("Provtagning", Qt::Key_Insert);
        }
        QVERIFY(Trigger(*d.frame, group ? "ButtonGroupRegistration" : "ButtonRegister"));
        QCOMPARE(d.Last().Int("PatientID"), 601);
        QCOMPARE(Fee(d.Last()), group ? 252.5 : 352.5);
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 601 AND (DiagnoseCode IS NOT NULL OR EcArticleID = 150)"), 0);
    }

    void aUnitHasItsOwnListAndPriceLevel()
    {
        Desk d;
        for (const char *statement : {"INSERT INTO EcCategory (EcCategoryID, EcModuleID, Name, Active) VALUES (1, 1, 'Lab', 1)",
                                      "INSERT INTO EcCashRegCategory (EcCashRegID, EcCategoryID) VALUES (1, 1)",
                                      "INSERT INTO EcArticleCategory (EcCategoryID, EcArticleID, SortOrder) VALUES (1, 104, 1), (1, 101, 2)",
                                      "INSERT INTO EcPriceLevel (EcPriceLevelID, EcModuleID, Name, CompUnitPrice, Active) VALUES (1, 1, 'A', 4269750, 1)",
                                      "UPDATE EcUnit SET EcCategoryID = 1, EcPriceLevelID = 1 WHERE EcUnitID = 1",
                                      "UPDATE EcItem SET Units = 1.5 WHERE EcItemID = 1"})
            d.desk.clinic.Run(statement);
        d.Open(karl);
        QCOMPARE(d.Texts("cxGridArticle", 2), (QStringList{"Provtagning", "Läkarbesök"}));
        d.Expect({payQuietly});
        d.Article("Läkarbesök");
        QCOMPARE(d.Last().Double("SubComp"), 640.46);       // 640.4625
        d.frame->findChild<QAction *>("ActionArtList1")->trigger();
        QCOMPARE(d.List("cxGridArticle")->GetRowCount(), 6);
    }

    void aPriceLevelThatIsOutOfUsePaysNothing()
    {
        Desk d;
        for (const char *statement : {"INSERT INTO EcPriceLevel (EcPriceLevelID, EcModuleID, Name, CompUnitPrice, Active) VALUES (1, 1, 'A', 400000, 0)",
                                      "UPDATE EcUnit SET EcPriceLevelID = 1", "UPDATE EcItem SET Units = 1.5 WHERE EcItemID = 1"})
            d.desk.clinic.Run(statement);
        d.Open(karl);
        d.Expect({payQuietly});
        d.Article("Läkarbesök");
        QCOMPARE(d.Last().Double("SubComp"), 0);
    }

    void configureModeMakesArticlesAndTakesNoMoney()
    {
        Desk d;
        TZVEconomySettings{.configureMode = true}.Save(1);
        d.Open(karl);
        d.Article("Intyg");
        d.Item("Intyg");
        d.Expect({Enter("EditName", "Intyg barn")});
        d.Item("Barn");
        QCOMPARE(d.Count("EcArticle WHERE Name = 'Intyg barn'"), 1);
        QCOMPARE(d.Lines().size(), 1);
        QVERIFY(!Trigger(*d.frame, "ButtonRegister"));
        QCOMPARE(d.NewPayments(), 0);
    }

    void favouritesKeepTheirOrder()
    {
        Desk d;
        d.Open(karl);
        const auto drag = [&](const char *from, const QString &name, int onto) {
            bool allow = true;
            d.List(from)->SetSelectedRow(int(d.Texts(from, 2).indexOf(name)));
            emit d.List(from)->SubTreeList->StartDrag(allow);
            emit d.List("cxGridFavorite")->SubTreeList->DragDrop(nullptr, d.List("cxGridFavorite")->GetRow(onto));
        };
        for (const char *name : {"Intyg", "Resa", "Provtagning", "Läkarbesök", "Hälsokontroll"})
            drag("cxGridArticle", name, -1);
        drag("cxGridFavorite", "Läkarbesök", 1);
        drag("cxGridArticle", "Intyg", 4);
        d.frame->CloseFrame();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        d.Open(karl);
        QCOMPARE(d.Texts("cxGridFavorite", 2), (QStringList{"Läkarbesök", "Resa", "Provtagning", "Hälsokontroll", "Intyg"}));
        const Answers yes{mrOk};
        d.Key("cxGridFavorite", 2, "Resa", Qt::Key_Delete);
        QCOMPARE(d.List("cxGridFavorite")->GetRowCount(), 4);
        d.Expect({payQuietly});
        d.Key("cxGridFavorite", 2, "Provtagning", Qt::Key_Return);
        QCOMPARE(Fee(d.Last()), 100);
    }
};

TEST_CLASS(TestCashRegister)
#include "cashregister.moc"
