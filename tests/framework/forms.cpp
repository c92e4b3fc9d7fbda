#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/session/framedata.h"
#include "framework/smallforms.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestForms : public QObject {
    Q_OBJECT

    std::unique_ptr<TZVFrameData> session_;

    static QRect Place(const QWidget &form) { return {form.pos(), form.size()}; }
    QString Stored(const char *name) { return session_->settings->GetItem(QString("IniUser\\Forms\\") + name)->GetValueAsString(); }

private slots:
    void init()
    {
        session_ = std::make_unique<TZVFrameData>();
        session_->settings = std::make_unique<TRegItem>("settings");
    }
    void cleanup() { session_.reset(); }

    void staysOpenUntilOKIsGranted()
    {
        TZVStoredPosForm form;
        auto *const table = new QTableWidget(1, 1);
        table->setItem(0, 0, new QTableWidgetItem);
        int helps = 0;
        const auto isFilled = [&] { return table->item(0, 0)->text() == "5"; };
        (new QVBoxLayout(&form))->addLayout(form.ButtonRow({.onOK = isFilled, .onHelp = [&] { ++helps; }, .helpName = "ButtonHelp"}));
        form.layout()->addWidget(table);
        form.show();
        QTest::keyClick(&form, Qt::Key_F1);
        QTest::keyClick(&form, Qt::Key_Return);
        QVERIFY(form.isVisible() && helps == 1);
        table->setCurrentCell(0, 0);
        table->editItem(table->item(0, 0));
        QTest::keyClicks(table->indexWidget(table->currentIndex()), "5");
        form.OKButton()->click();                   // with the cell still open
        QVERIFY(!form.isVisible() && form.result() == mrOk);
        form.show();
        form.findChild<QPushButton *>("btnCancel")->click();
        QVERIFY(!form.isVisible() && form.result() == QDialog::Rejected);
    }

    void opensWhereItWasLeft()
    {
        const QRect place(40, 50, 300, 200);
        {
            TZVStoredPosForm never(nullptr, "getPatient1");
        }
        QCOMPARE(Stored("getPatient1"), "");        // it was never shown: it has no place
        {
            TZVStoredPosForm form(nullptr, "getPatient1");
            QVERIFY(!form.PositionRestored());
            form.show();
            form.move(place.topLeft());
            form.resize(place.size());
        }
        QCOMPARE(Stored("getPatient1"), "40;50;300;200;0");
        TZVStoredPosForm again(nullptr, "getPatient1"), other(nullptr, "getPatient2"), fixed(nullptr, "getPatient1");
        QVERIFY(again.PositionRestored() && !other.PositionRestored());
        again.show();
        QCOMPARE(Place(again), place);
        fixed.useStoredSize = false;
        fixed.resize(100, 100);
        fixed.show();
        QCOMPARE(Place(fixed), QRect(40, 50, 100, 100));
    }

    void comesBackOntoTheScreen_data()
    {
        const QRect screen = QGuiApplication::primaryScreen()->availableGeometry().adjusted(0, 0, 0, -QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight));
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QRect>("place");
        QTest::newRow("second screen is gone") << "5000;100;300;200;0" << QRect(screen.width() - 300, 100, 300, 200);
        QTest::newRow("above and left") << "-900;-900;300;200;0" << QRect(0, 0, 300, 200);
        QTest::newRow("too large") << "10;10;9000;9000;0" << screen;
        QTest::newRow("inside") << "10;10;300;200;0" << QRect(10, 10, 300, 200);
    }
    void comesBackOntoTheScreen()
    {
        QFETCH(QString, stored);
        session_->settings->GetItem("IniUser\\Forms\\frm")->SetValue(stored);
        TZVStoredPosForm form(nullptr, "frm");
        form.show();
        QTEST(Place(form), "place");
    }

    void fitsTheScreenTheFirstTime()
    {
        TZVStoredPosForm form(nullptr, "frm");
        const QSize screen = form.screen()->availableGeometry().size();
        form.resize(300, 9000);
        form.show();
        QVERIFY(form.width() == 300 && form.height() < screen.height());
        QVERIFY(form.frameGeometry().bottom() < screen.height());
    }

    // At 200 % OK and Cancel were below the edge, and at the next opening the title bar above it.
    void hasItsButtonsOnASmallScreen()
    {
        for (int opening = 0; opening < 2; ++opening) {
            TZVStoredPosForm form(nullptr, "frm");
            const QRect screen = form.screen()->availableGeometry();
            auto *const first = new QLineEdit, *const last = new QLineEdit;
            last->setMinimumHeight(9000);
            form.setLayout(ui::column(first, last, form.ButtonRow()));
            form.layout()->activate();              // as a form does that reckons its size
            last->setFocus();
            form.show();
            QVERIFY(screen.contains(form.frameGeometry()));
            QVERIFY(form.rect().contains(QRect(form.OKButton()->mapTo(&form, QPoint()), form.OKButton()->size())));
            QCOMPARE(form.focusWidget(), last);
            QCOMPARE(first->nextInFocusChain(), last);
            form.findChild<QScrollArea *>()->ensureWidgetVisible(last, 0, 9000);
            form.CancelButton()->setFocus();
            for (int field = 0; field < 2; ++field)         // past Help
                FocusNextField(&form, true);
            QVERIFY(form.focusWidget() == first && !first->visibleRegion().isEmpty());
            QScrollBar *const bar = form.findChild<QScrollArea *>()->verticalScrollBar();
            bar->setValue(3000);
            form.OKButton()->setFocus();
            FocusNextField(&form, false);
            QVERIFY(form.focusWidget() == last && bar->value() == 3000);        // a long text stays where its reader is
        }
        QCOMPARE(Stored("frm"), "");                // where there is room, it has its own size again
    }

    void withoutAProposalEnterPressesOnlyTheButtonInUse()
    {
        TZVStoredPosForm form(nullptr, "frm");
        auto *const field = new QLineEdit;
        form.setLayout(ui::column(field, form.ButtonRow()));
        form.OKButton()->setDefault(false);
        for (QPushButton *const button : form.findChildren<QPushButton *>())
            button->setAutoDefault(false);
        form.show();
        for (QWidget *const now : QWidgetList{field, form.OKButton()}) {
            QVERIFY(form.isVisible());
            now->setFocus();
            QTest::keyClick(now, Qt::Key_Return);
        }
        QCOMPARE(form.result(), int(QDialog::Accepted));
    }

    void mainWindowIsMaximizedTheFirstTime()
    {
        QMainWindow main;
        main.setObjectName("frmMain");
        QVERIFY(!RestoreFormPosition(&main, false));
        QVERIFY(main.isMaximized());
        main.setWindowState(Qt::WindowNoState);
        main.setGeometry(10, 20, 400, 300);
        SaveFormPosition(&main);
        main.setWindowState(Qt::WindowMaximized);
        RestoreFormPosition(&main, true);
        QVERIFY(main.isMaximized());
        RestoreFormPosition(&main, false);
        QVERIFY(!main.isMaximized());
    }

    // Enter presses OK without leaving the field.
    void aDayThatWasTypedShortCountsAtOK()
    {
        struct Form : TZVStoredPosForm {
            TZVDropDownMonthCalendar *const field = new TZVDropDownMonthCalendar;
            DateTime reported, taken;
            Form() : TZVStoredPosForm(nullptr, "frmDay")
            {
                setLayout(ui::column(field, ButtonRow({.onOK = [this] { return taken = reported, true; }})));
                on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { reported = field->GetDate(); });
            }
        } form;
        form.show();
        form.field->setFocus();
        form.field->setText("270115");
        QTest::keyPress(form.field, Qt::Key_Return);
        QCOMPARE(form.taken.ToQDate(), QDate(2027, 1, 15));
    }

    void whatIsTypedFirstReplacesTheTextThatStandsThere()
    {
        struct Form : TZVStoredPosForm {
            QLineEdit *const first = new QLineEdit("2027-01-15"), *const second = new QLineEdit("12:30");
            Form() { setLayout(ui::column(first, second, ButtonRow())); }
            QString Typed()
            {
                show();
                activateWindow();
                if (!QTest::qWaitFor([this] { return first->hasFocus() || second->hasFocus(); }))
                    return "no focus";
                QTest::keyClicks(focusWidget(), "8");
                return first->text() + ' ' + second->text();
            }
        } plain, chosen, placed;
        QCOMPARE(plain.Typed(), "8 12:30");
        chosen.second->setFocus();
        QCOMPARE(chosen.Typed(), "2027-01-15 8");
        placed.first->setSelection(8, 2);
        QCOMPARE(placed.Typed(), "2027-01-8 12:30");
    }

    void modalResultAndHelp()
    {
        int topic = 0;
        SetHelpViewer([&](HelpContext help) { topic = help.value; });
        TfrmFrameInterface form(nullptr, "frmDate", "Date");
        auto *const host = new QWidget;
        auto *const frame = new QLineEdit;
        (new QVBoxLayout(host))->addWidget(frame);
        form.SetFrame(host);
        form.helpContext = HelpContext(107);
        const auto run = [&](std::function<void()> act) {
            QTimer::singleShot(0, &form, act);
            return form.ShowModal();
        };
        bool hasFocus = false;
        QCOMPARE(run([&] {
            hasFocus = QTest::qWaitFor([&] { return frame->hasFocus(); });
            QTest::keyClick(frame, Qt::Key_F1);
            QTest::keyClick(frame, Qt::Key_Escape);
        }), mrCancel);
        QVERIFY(hasFocus);
        QCOMPARE(topic, 107);
        QCOMPARE(run([&] { static_cast<QDialog *>(frame->window())->done(mrOk); }), mrOk);
        QCOMPARE(run([&] { form.close(); }), mrCancel);
        SetHelpViewer({});
    }

    void aWindowThatClosesByItselfDoesNotTakeItsFormAlong()
    {
        for (const bool isAnswered : {false, true}) {
            auto *const notice = new QWidget;
            notice->show();
            notice->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(notice));
            TZVStoredPosForm form;
            QCOMPARE(form.parentWidget(), notice);
            QTimer::singleShot(0, &form, [&] {
                if (isAnswered)
                    form.accept();
                delete notice;
            });
            QCOMPARE(form.exec(), isAnswered);
            QVERIFY(!form.parentWidget());
        }
    }

    void dimmerLiesOverTheActiveWindowOnly()
    {
        QMainWindow main;
        auto *dimmer = new TDimmerForm(&main);
        QCOMPARE(TDimmerForm::Instance(), dimmer);
        main.resize(main.screen()->size().width() + 300, 200);      // it lies on two screens
        main.show();
        main.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&main));
        dimmer->ShowOverMainForm();
        QVERIFY(!dimmer->isVisible());          // opacity 0
        dimmer->SetAlphaBlendValue(100);
        dimmer->ShowOverMainForm();
        QVERIFY(dimmer->isVisible() && dimmer->geometry().contains(main.rect()));
        dimmer->hide();
        QWidget other;
        other.show();
        other.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&other));
        dimmer->ShowOverMainForm();
        QVERIFY(!dimmer->isVisible());
    }

    void smallMessages()
    {
        Answers answers{mrOk};
        QCOMPARE((TZVMsgBox{"Open case book?"}.ShowModal()), mrOk);
        QCOMPARE((TZVMsgBox{"Open case book?"}.ShowModal()), mrCancel);
    }
};

TEST_CLASS(TestForms)
#include "forms.moc"
