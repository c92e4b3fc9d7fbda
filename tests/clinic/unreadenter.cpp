#include "allmodules.h"
#include "controls/secondclick.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "frames/selectcasebook.h"
#include "modules/economy/claims/claimdiagnose.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/fees/feedialogs.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/journal/bookmemo_template.h"
#include "modules/journal/keywordhelp.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/talon/talon_dialogs.h"
#include "modules/planner/overview/smalldialogs.h"
#include "shell/patients/selectpatient.h"
#include "shell/window/closecasebook.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
constexpr int rhythm = 100;             // ms between two keys

// As somebody types who knows the program and does not look: to whichever window has the keyboard by then. "|" stands for Alt with the next key,
// and NUL closes the dialogs that are open.
void TypeOn(const QString &keys)
{
    if (!keys.isEmpty())
        QTimer::singleShot(rhythm, qApp, [keys] {
            QWindow *const window = QGuiApplication::focusWindow();
            if (QWidget *const front = QApplication::activeModalWidget(); front && !window)
                front->activateWindow();        // as window managers do when the dialog above has closed
            const bool withAlt = keys[0] == '|';
            const QChar key = keys[withAlt];
            auto *const dialog = key.isNull() ? qobject_cast<QDialog *>(QApplication::activeModalWidget()) : nullptr;
            TypeOn(window && !dialog ? keys.mid(1 + withAlt) : keys);           // what opens next gets it
            if (dialog)
                return dialog->done(QDialog::Rejected);
            const int code = key == '\r' ? int(Qt::Key_Return) : key == '\t' ? int(Qt::Key_Tab) : key.toUpper().unicode();
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                if (window && !key.isNull())
                    qt_handleKeyEvent(window, kind, Qt::Key(code), withAlt ? Qt::AltModifier : Qt::NoModifier, key);
        });
}
}

// The same keys do the same at every speed, and Enter takes nothing that does harm unread.
class TestUnreadEnter : public QObject {
    Q_OBJECT

    using Make = std::function<QDialog *()>;
    using Open = std::function<void(const QString &keys)>;
    std::unique_ptr<MainWindow> client_;

    void TypeAtTheRegister(int patient, const QString &keys)
    {
        (*client_)->GetActiveContainer()->ExecuteCommand(
            EconomyCommand("CashRegister", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"EcPatientID", QString::number(patient)}}));
        auto *const articles = (*client_)->GetActiveContainer()->GetActiveFrame()->findChild<TZVTreeList *>("cxGridArticle");
        articles->SelectFirstRow();
        articles->SubTreeList->setFocus();
        TypeOn(keys);
    }

private slots:
    void initTestCase()
    {
        RegisterModules();
        ConnectDialogs();
    }
    void init()
    {
        client_ = std::make_unique<MainWindow>("siv");
        client_->popUps = true;
    }
    void cleanup() { client_.reset(); }

    void eachDialogTakesEnterAtOnceOrNever_data()
    {
        QTest::addColumn<Make>("make");
        QTest::addColumn<bool>("isTaken");              // something is selected
        const auto add = [](const char *name, bool isTaken, const Make &make) { QTest::newRow(name) << make << isTaken; };
        add("patients", false, [] { return new TfrmSelectPatient({.findPatient = true, .selectCaseBook = true, .caseBookID = CaseBookID(7)}); });
        add("casebooks", true, [] { return new TfrmSelectCasebook; });
        add("open casebooks of a patient", false, [this] {
            client_->Open("Journal:7:516#");
            client_->Open("Journal:23:516#");
            return new TfrmVerifyMultiClose(nullptr, (*client_)->containers->GetContainers(), {1, 2}, 2);
        });
        add("templates", true, [] { return new TfrmBookMemo_SelectTemplate(nullptr, CaseBookID(7)); });
        add("reasons for cancellation", false, [] { return new TfrmCancelList(nullptr, {}); });
        add("fees", true, [] { return new TFormFeeCalculate(Ask(&IEcClient::GetFeeCalculation, 2), {}, Amount(800)); });
        add("refund reasons", false, [] { return new TFormCancelAndRefundType("Refund", Ask(&IEcClient::GetRefundTypes)); });
        add("relatives", false, [] { return new TFormSelectRelative(Ask(&IEcClient::GetPatientRelatives, PatientID(512))); });
        add("cash or card", true, [] { return new TFormRefundType; });
        add("open talons", true, [] { return new TFormTalonPopup(nullptr, {{.id = "1", .start = Today()}}, 0); });
        add("Danish bills", true, [] { return new TfrmEconomyDk_Choose_Bill(nullptr, std::vector<DkBill>(2), Today()); });
    }
    void eachDialogTakesEnterAtOnceOrNever()
    {
        QFETCH(Make, make);
        QFETCH(bool, isTaken);
        const SecondClickGuard guard;
        const Answers told;         // it may say that nothing is selected
        const std::unique_ptr<QDialog> dialog(make());
        const auto enter = [&](int pause) {
            QTest::qWait(pause);
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                qt_handleKeyEvent(dialog->windowHandle(), kind, Qt::Key_Return, {}, "\r");
            QApplication::processEvents();
            return !dialog->isVisible();
        };
        dialog->open();
        QVERIFY(QTest::qWaitForWindowActive(dialog.get()));
        QCOMPARE(enter(0), isTaken);
        QCOMPARE(enter(700), isTaken);
    }

    // Under X11 a drop-down list that was open counts as another window.
    void whoComesBackToTheChoiceOfAPatientGoesOnWhereHeWas()
    {
        TfrmSelectPatient dialog({.findPatient = true});
        auto *const year = dialog.findChild<QComboBox *>("cmbSchoolYear");
        auto *const pages = dialog.findChild<QTabWidget *>();
        while (!pages->currentWidget()->isAncestorOf(year))
            pages->setCurrentIndex(pages->currentIndex() + 1);
        dialog.open();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        year->setFocus();
        QApplication::setActiveWindow(nullptr);
        QApplication::setActiveWindow(&dialog);
        QCOMPARE(QApplication::focusWidget(), year);
    }

    void whoTypesOnStoresNothingUnread_data()
    {
        QTest::addColumn<Open>("open");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("stored");
        const auto search = [this](const QString &keys) {
            AnswerDialog([keys](QWidget &) { TypeOn(keys); });
            (*client_)->ExecuteCommandText({});
        };
        QTest::newRow("nobody was found") << Open(search) << "\t19610417\tholmq\r\r\r\r" << "Patient";
        QTest::newRow("several were found") << Open(search) << "\t\tholm\r\r\r" << "CasebookAccess";
        QTest::newRow("a diagnosis was saved") << Open([this](const QString &keys) {
            client_->clinic.Run("UPDATE TrArticle SET OwnedBy = ? WHERE TrArticleID = 5", {FrameData()->user.userDataID.value});
            AnswerDialog([keys](QWidget &) { TypeOn(keys); });
            const SecondClickGuard::Unasked message;
            TFormClaimDiagnoseAndConfirm::Offer(PatientID(booking::karl), {{"I10", "Hypertoni"}}, booking::June(13));
        }) << "\r\r" << "TrArticle WHERE DiagnoseCode = 'I10'";
        QTest::newRow("the time is taken") << Open([this](const QString &keys) {
            const auto request = (*client_)->GetActiveContainer()->GetParty()->WriteExchangeParty();
            request.Appointment().Unit().SetID(3);
            const AppointmentDetail detail = request.Appointment().AppointmentDetail().Add();
            detail.SetStartTime(DateTimeToXML(booking::June(18, 9)));
            detail.SetEndTime(DateTimeToXML(booking::June(18, 9, 30)));
            AddDetailResource(detail, booking::anna);
            detail.Patient().Add().SetID(booking::karl);
            TZVModuleParamCmdExchange param("vsNew:-1:EditType|ePlannerItem");
            param.SetExchangeXML(request);
            const Answers yes{mrOk};
            (*client_)->GetActiveContainer()->ExecuteCommand(TZVOpenModuleCommand(miPlanner, mcNew, param).GetText());
            TypeOn(keys);
        }) << "|s\r" << "TmItem";
        QTest::newRow("cash from nobody") << Open([this](const QString &keys) { TypeAtTheRegister(0, keys); }) << "\r\r\r\r" << "TrArticle";
        QTest::newRow("cash from a patient") << Open([this](const QString &keys) { TypeAtTheRegister(booking::karl, keys); }) << "\r\r\r\r" << "TrArticle";
    }
    void whoTypesOnStoresNothingUnread()
    {
        QFETCH(Open, open);
        QFETCH(QString, keys);
        QFETCH(QString, stored);
        keys += QString(10, QChar());       // what has come up unread is still there
        const SecondClickGuard guard;
        const auto count = [&] { return client_->clinic.Value("SELECT COUNT(*) FROM " + stored).toInt(); };
        const int before = count();
        open(keys);
        QTest::qWait(rhythm * int(keys.size() + 2));
        QCOMPARE(count(), before);
    }

    void aCashierWhoKnowsTheWayIsHeardAtOnce()
    {
        const SecondClickGuard guard;
        const auto payments = [&] { return client_->clinic.Value("SELECT COUNT(*) FROM TrMain").toInt(); };
        const int before = payments();
        TypeAtTheRegister(booking::karl, "\rkort|w");
        QTRY_COMPARE(payments(), before + 1);
        QCOMPARE(client_->clinic.Value("SELECT EcPaymentType FROM TrMain ORDER BY TrMainID DESC").toInt(), int(pkCard));
    }

    // Who goes on with the next word to replace must not write it into the note behind.
    void afterAMessageTheDialogInFrontIsTypedInto()
    {
        client_->popUps = false;
        client_->Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        TZVFrame *const note = (*client_)->GetActiveContainer()->GetActiveFrame();
        QVERIFY(Trigger(*note, "actTextReplace"));
        auto *const replace = note->findChild<TextFindDialog *>();
        QVERIFY(Type(*replace, "edtFind", "x"));
        QVERIFY(QTest::qWaitForWindowActive(replace));
        AnswerDialog([](QWidget &message) { static_cast<QDialog &>(message).reject(); });
        QVERIFY(Trigger(*replace, "btnReplaceAll"));
        QTest::qWait(rhythm);
        QCOMPARE(QApplication::activeWindow(), replace);
    }
};

TEST_CLASS(TestUnreadEnter)
#include "unreadenter.moc"
