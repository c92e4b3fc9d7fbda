#include "core/base/dates.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/itemdialogs.h"
#include "modules/economy/dialogs/paymenttype.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/dialogs/whoandwhere.h"
#include "modules/economy/session/corrections.h"
#include "modules/economy/session/trmain.h"
#include "reports/printdialog.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/run/run.h"

namespace {
QString Label(QWidget &form, const char *name)
{
    const auto *const label = form.findChild<QLabel *>(name);
    return label ? QTextDocumentFragment::fromHtml(label->text()).toPlainText() : QString();
}

TZVTreeList &Grid(QWidget &dialog)
{
    return *dialog.findChild<TZVTreeList *>();
}
}

class TestEconomyDialogs : public QObject {
    Q_OBJECT

private slots:
    void thePayerDecidesWhatCanBeDone()
    {
        RegisterDesk siv;
        TThisEcSession session;
        session.ecModuleID = 1;
        session.LoadPatient(PatientID(516), 0);
        TArticleArray articles;
        articles.AddStoredArticle(9, ppPatient);
        articles.AddStoredArticle(8, ppOther);
        TFormPaymentType dialog;
        QString company;
        dialog.OnGetCompany = [&] { return company; };
        dialog.OnGetArticle = [](int) { return TFormPaymentType::ArticlePrice{.fee = Amount(40), .name = "Fakturaavgift"}; };
        siv.desk.clinic.Run("UPDATE EcPaymentType SET EcArticleID = 104 WHERE EcPaymentTypeID = 3");
        dialog.Setup(articles, ppPatient, true, false, {}, LoadEcModuleCommonSettings(1), Ask(&IEcClient::GetPaymentTypes, 1, true), session);
        const auto receipt = [&] { return dialog.findChild<TRichView *>()->document()->toRawText(); };
        QVERIFY(receipt().contains(MoneyText(Amount(252.5))) && receipt().contains(MoneyText(Amount(50.5))) && !receipt().contains("Hälsokontroll"));
        QVERIFY(dialog.SelectPaymentType(3) && !dialog.SelectPaymentType(5));
        QVERIFY(receipt().contains("Fakturaavgift") && receipt().contains(MoneyText(Amount(292.5))));

        QVERIFY(Trigger(dialog, "RadioButtonPayingParty"));
        QVERIFY(dialog.RadioButtonPatient->isChecked());
        company = "Byggbolaget";
        QVERIFY(Trigger(dialog, "RadioButtonPayingParty"));
        QCOMPARE(dialog.windowTitle(), "Payment type - Other");
        QVERIFY(!Trigger(dialog, "ButtonRegister") && dialog.findChild<QPushButton *>("ButtonSave")->isDefault());

        QVERIFY(Trigger(dialog, "RadioButtonPatient"));
        siv.Expect({[](QWidget &shown) { QTest::keyClick(Grid(shown).SubTreeList, Qt::Key_Return); }});
        QCOMPARE(dialog.ShowModal(), mrOk);
        QCOMPARE(dialog.RegisterMode, TFormPaymentType::RegisterWithoutPrinting);
        QCOMPARE(dialog.Current().name, "Faktura");
    }

    void aRefundLeadsToItsPayment()
    {
        RegisterDesk siv;
        QStringList seen;
        siv.Expect({[&](QWidget &refund) {
            seen << Label(refund, "LabelStatus") << Label(refund, "LabelOriginal") << Label(refund, "LabelFee");
            QVERIFY(!Trigger(refund, "ButtonRefund") && refund.findChild<QLabel *>("LabelEcUnit")->isVisible());
            emit refund.findChild<QLabel *>("LabelOriginal")->linkActivated({});
            RegisterDesk::OK(refund);
        }, [&](QWidget &payment) {
            seen << Label(payment, "LabelStatus") << Label(payment, "LabelNumber") << Label(payment, "LabelTax");
            RegisterDesk::OK(payment);
        }});
        ShowTransaction(4, nullptr, "Kassa 1", {.OnRefund = [](int, int, PatientID) { return true; }});
        QCOMPARE(seen, QStringList({"Refunding: Felregistrering", "Original # 3", MoneyText(Amount(-100)).replace(QChar::Nbsp, ' '), "Refunded", "# 3", ""}));
    }

    void whyItWasCancelledStandsOnTheScreenOnly()
    {
        RegisterDesk siv;
        Cashier cashier(siv.desk.clinic, "siv", 1);
        cashier.Open();
        const int cancellation = cashier.Cancel(1);
        QString why;
        siv.Expect({[&](QWidget &shown) {
            why = Label(shown, "LabelStatus");
            Trigger(shown, "ButtonCopy");
            RegisterDesk::OK(shown);
        }});
        ShowTransaction(cancellation, nullptr, "Kassa 1");
        QCOMPARE(why, "Felregistrering");
        QVERIFY2(siv.printer.jobs == 1 && !siv.printer.words.contains("Felregistrering"), qPrintable(siv.printer.words));
    }

    void aRefundTellsWhoPaysNoMore_data()
    {
        QTest::addColumn<int>("payment");
        QTest::addColumn<QString>("told");
        QTest::newRow("of a sale") << 1 << "Payment refunding is complete";
        QTest::newRow("of a visit under an agreement") << 5 << "Payment refunding is complete\n\nThe visit is no longer claimed from Region Norr. "
                                                              "If it took place, register it anew on its day, with the free pass if there is one.";
    }
    void aRefundTellsWhoPaysNoMore()
    {
        QFETCH(int, payment);
        RegisterDesk siv;
        const Answers answers;
        siv.Expect({[](QWidget &shown) {
            Trigger(shown, "ButtonRefund");
            RegisterDesk::OK(shown);
        }});
        ShowTransaction(payment, nullptr, {}, {.OnRefund = [](int, int, PatientID) { return true; }});
        QTEST(answers.texts.join('|'), "told");
    }

    void subItemsAddWhatIsStored_data()
    {
        QTest::addColumn<int>("mode");
        QTest::addColumn<QList<int>>("ticks");
        QTest::addColumn<bool>("replaces");
        QTest::addColumn<double>("total");
        QTest::newRow("one") << 1 << QList<int>{} << false << 200.0;
        QTest::newRow("none ticked") << 2 << QList<int>{} << false << 200.0;
        QTest::newRow("two") << 2 << QList{0, 1} << false << 652.5;
        QTest::newRow("the second replaces") << 2 << QList{0, 1} << true << 352.5;
    }
    void subItemsAddWhatIsStored()
    {
        QFETCH(int, mode);
        QFETCH(QList<int>, ticks);
        QFETCH(bool, replaces);
        RegisterDesk siv;
        siv.desk.clinic.Run("UPDATE EcItem SET ReplaceFee = ? WHERE EcItemID = 2", {replaces});
        Recordset types, items = Ask(&IEcClient::GetItems, 1);
        items.SetSort("EcItemID");
        LoadItemTypes(1, types);
        TArrSelectedItem main{{.ecItemID = 11, .fee = Amount(100), .feeTotal = Amount(100)}}, sub;
        siv.Expect({[&](QWidget &dialog) {
            for (const int row : ticks)
                Grid(dialog).GetRow(row)->SetChecked(true);
            Grid(dialog).SetSelectedRow(2);
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(SelectSubItems(1, 11, "Vuxen", mode, main, sub, types, items));
        QTEST(main[0].feeTotal.ToDouble(), "total");
        Amount stored = main[0].fee;
        for (const TSelectedItem &item : sub)
            stored += item.fee;
        QCOMPARE(stored, main[0].feeTotal);
        QCOMPARE(sub.last().parentEcItemID, 11);
    }

    void kilometresAboveTheThresholdAreReimbursed()
    {
        RegisterDesk siv;
        QStringList shown;
        siv.Expect({[&](QWidget &dialog) {
            for (const char *typed : {"8", "12", ""}) {
                Type(dialog, "EditKm", typed);
                shown << Label(dialog, "LabelReimbursement");
            }
            RegisterDesk::OK(dialog);           // refused while it is empty
            Type(dialog, "EditKm", "12");
            RegisterDesk::OK(dialog);
        }});
        Amount reimbursement;
        int kilometres = 0;
        QVERIFY(ShowKmReimbursementDialog("Resa", Amount(20), Amount(2.5), reimbursement, kilometres));
        QCOMPARE(shown, QStringList({FixedText({}), FixedText(Amount(10)), FixedText({})}));
        QCOMPARE(std::pair(reimbursement, kilometres), std::pair(Amount(10), 12));
    }

    void returnDoesNotPassTheChecksOfAFreePass()
    {
        TFormFreePass dialog("Frikort", "numbermode|M ToDateMode|M ShowFee|N <F>500.00</F>");
        dialog.show();
        Answers answers;
        Type(dialog, "EditNumber", " \n");
        Type(dialog, "EditNumber", "FK-1\n");
        QCOMPARE(answers.texts, QStringList({"Number/code is mandatory!", "Must select valid to date."}));
        QVERIFY(dialog.isVisible() && !Type(dialog, "EditLimit", "1") && Type(dialog, "EditAckumulated", "120"));
        QCOMPARE(dialog.EditRemainingFee->Value(), Amount(380));
        dialog.CalendarTo->SetDate(Today());
        Type(dialog, "EditRemainingFee", "-70\n");             // would be paid out to him
        QCOMPARE(answers.texts.last(), "Remaining fee: '-70' cannot be entered here.");
        QVERIFY(dialog.isVisible());
        Type(dialog, "EditRemainingFee", "70\n");
        QCOMPARE(dialog.result(), QDialog::Accepted);
    }

    void aFreePassMustHoldOnTheDayOfTheVisit_data()
    {
        QTest::addColumn<int>("from");
        QTest::addColumn<int>("to");
        QTest::addColumn<bool>("holds");
        QTest::newRow("this day only") << 0 << 0 << true;
        QTest::newRow("ended the day before") << -300 << -1 << false;
        QTest::newRow("begins the day after") << 1 << 300 << false;
        QTest::newRow("ends before it begins") << 1 << -1 << false;
    }
    void aFreePassMustHoldOnTheDayOfTheVisit()
    {
        QFETCH(int, from);
        QFETCH(int, to);
        const DateTime visit = Today().AddDays(-10);
        TFormFreePass dialog("Frikort", {}, visit);
        QCOMPARE(dialog.CalendarFrom->GetDate(), visit);
        dialog.show();
        const Answers answers;
        dialog.CalendarFrom->SetDate(visit.AddDays(from));
        dialog.CalendarTo->SetDate(visit.AddDays(to));
        RegisterDesk::OK(dialog);
        QTEST(dialog.result() == QDialog::Accepted, "holds");
        QTEST(answers.texts.isEmpty(), "holds");
    }

    void theShortListKeepsCodesWithADot()
    {
        const auto save = [](const QString &entry, const QString &code, const QString &text) {
            TFormEcSelectDiagnose dialog;
            dialog.SetShortList("J45.1. Asthma\r\nM54. Ryggvärk\r\n");
            Type(dialog, "cxComboBoxShortList", entry);
            if (!code.isEmpty())
                Type(dialog, "EditDiagnosisCode", code);
            Type(dialog, "EditDiagnoseText", text);
            RegisterDesk::OK(dialog);
            return dialog.EditDiagnosisCode->text() + '|' + dialog.GetShortList().trimmed().replace("\r\n", "|");
        };
        QCOMPARE(save("J45.1. Asthma", {}, "Astma"), "J45.1|J45.1.Astma|M54. Ryggvärk");
        QCOMPARE(save("M54. Ryggvärk", {}, "2 diskar"), "M54|J45.1. Asthma|M54. 2 diskar");
        QCOMPARE(save({}, "j45", "Astma"), "J45|J45.1. Asthma|M54. Ryggvärk|J45. Astma");
    }

    void aTypedDiagnosisIsNotLookedUpInTheShortList()
    {
        TFormEcSelectDiagnose dialog;
        dialog.SetShortList("M54.5. Lumbago\r\n");
        dialog.show();
        const auto *const list = dialog.findChild<QComboBox *>("cxComboBoxShortList");
        QTRY_VERIFY(list->view()->isVisible());
        QTest::keyClicks(list->view(), "m17");          // a fast typist's keys come to the list that the first one has closed
        QVERIFY(!QApplication::activePopupWidget());
        QTest::keyClicks(dialog.focusWidget(), ".1\r");
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
        QCOMPARE(dialog.EditDiagnosisCode->text() + dialog.EditDiagnoseText->text(), "M17.1");

        TFormEcSelectDiagnose stored({.code = "J45", .name = "Astma"});        // which is not on this user's list
        Type(stored, "EditDiagnosisCode", "M17.1");
        QCOMPARE(stored.EditDiagnosisCode->text() + stored.EditDiagnoseText->text(), "M17.1");

        Type(dialog, "cxComboBoxShortList", "M54.5. Lumbago");
        QCOMPARE(dialog.EditDiagnoseText->text(), "Lumbago");
        Type(dialog, "EditDiagnosisCode", "m17.1");
        QCOMPARE(dialog.EditDiagnosisCode->text() + dialog.EditDiagnoseText->text(), "M17.1");
    }

    void whoAndWhereGoesStepByStep()
    {
        RegisterDesk siv;
        siv.Set("ShowZRKUnit");
        siv.Set("ResetAndPopZRKUnit");
        const auto ask = [&](UserID proposed, const QList<Qt::Key> &keys) {
            siv.Expect({[&](QWidget &dialog) {
                for (const Qt::Key key : keys)
                    QTest::keyClick(Grid(dialog).SubTreeList, key);
                if (dialog.isVisible())
                    RegisterDesk::Cancel(dialog);
            }});
            Recordset units = Ask(&IEcClient::GetModuleEcUnits, 1);
            units.SetSort("EcUnitID");
            const WhoAndWhere chosen = SelectWhoAndWhere(LoadEcModuleCommonSettings(1), units, Ask(&IEcClient::GetEcUnitOwners, 1),
                                                         Ask(&IEcClient::GetEcUnitUnits, 1), proposed).value_or(WhoAndWhere());
            return QList{chosen.ecUnitID, chosen.careProvider.value, chosen.unit.value};
        };
        constexpr Qt::Key take = Qt::Key_Return;
        QCOMPARE(ask(UserID(14), {Qt::Key_Down, take, take, take}), QList({2, 14, 3}));
        QCOMPARE(ask(UserID(14), {take, take, Qt::Key_Backspace, Qt::Key_Up, take, take}), QList({1, 12, 3}));
        QCOMPARE(ask({}, {take, take}), QList({1, 0, 3}));          // nobody is made responsible unasked
    }

    void eachKindOfReceiptHasItsPrinter()
    {
        RegisterDesk siv;
        QCOMPARE(SelectPrinter(pkCard, false), "");
        siv.Expect({[](QWidget &dialog) {
            Type(dialog, "ComboBoxCard", "Label printer");
            RegisterDesk::OK(dialog);
        }});
        QCOMPARE(SelectPrinter(pkCash, true), "Laser");
        QCOMPARE(SelectPrinter(pkCard, false), "Label printer");
        TZVppPrintDialog::SetLastPrinterName("Laser");
        TTrMain copy;
        QVERIFY(copy.Load(1));
        copy.ecPaymentType = pkCard;
        copy.Print();
        QCOMPARE(std::tuple(siv.printer.printerName, TZVppPrintDialog::GetLastPrinterName()), std::tuple("Label printer", "Laser"));      // of all other papers
    }

    void cancelLeavesTheItemsOfAReport()
    {
        QWidget view;
        auto *const tree = new TZVTreeList(&view);
        tree->SetOptions(tgoChecked);
        tree->AddColumn({}, 100);
        tree->AddRow(0, false, "Vuxen")->SetChecked(true);
        tree->AddRow(0, false, "Barn");
        {
            TFormEditItemReport dialog(tree);
            tree->GetRow(0)->SetChecked(false);
            tree->GetRow(1)->SetChecked(true);
            dialog.reject();
        }
        QCOMPARE(tree->parentWidget(), &view);
        QCOMPARE(tree->GetCheckedRows(), std::vector{tree->GetRow(0)});
    }
};

TEST_CLASS(TestEconomyDialogs)
#include "economydialogs.moc"
