#include "core/base/msgdialogs.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestMsgDialogs : public QObject {
    Q_OBJECT

    // Runs on the box while it is open.
    static void WhenOpen(std::function<void(QMessageBox *)> act)
    {
        QTimer::singleShot(0, qApp, [act] {
            if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
                act(box);
        });
    }

private slots:
    void escapeConsentsToNothing_data()
    {
        QTest::addColumn<int>("buttons");
        QTest::addColumn<int>("answer");
        QTest::newRow("Cancel") << int(mbYes | mbNo | mbCancel) << int(mrCancel);
        QTest::newRow("No") << int(mbYes | mbNo) << int(mrNo);
        QTest::newRow("OK") << int(mbOK) << int(mrOk);
        QTest::newRow("Abort") << int(mbAbort | mbRetry) << int(mrAbort);
        QTest::newRow("Abort, where No would lose something") << int(mbYes | mbNo | mbAbort) << int(mrAbort);
        QTest::newRow("none") << 0 << int(mrOk);
    }
    void escapeConsentsToNothing()
    {
        QFETCH(int, buttons);
        WhenOpen([](QMessageBox *box) { QTest::keyClick(box, Qt::Key_Escape); });
        QTEST(int(MessageDlgDefault("Do you want to save?", mtConfirmation, TMsgDlgButtons(buttons))), "answer");
        WhenOpen([](QMessageBox *box) { box->close(); });
        QTEST(int(MessageDlgDefault("Do you want to save?", mtConfirmation, TMsgDlgButtons(buttons))), "answer");
    }

    void textIsPlainAndEnterTakesTheDefault()
    {
        QString text;
        WhenOpen([&](QMessageBox *box) {
            text = box->text();
            QCOMPARE(box->textFormat(), Qt::PlainText);
            QCOMPARE(box->windowTitle(), "Save");
            QTest::keyClick(box, Qt::Key_Return);
        });
        QCOMPARE(MessageDlgCaption("Save", "<b>Anna\r\nBerg", mtWarning, mbYes | mbNo, HelpContext(), mbNo), mrNo);
        QCOMPARE(text, "<b>Anna\nBerg");
    }

    void whoWritesOnDoesNotAnswer()
    {
        WhenOpen([](QMessageBox *box) {
            const QPointer question(box);
            QVERIFY(QTest::qWaitForWindowActive(box));
            QTest::keyClicks(box->focusWidget(), " och yrsel ");
            QTest::qWait(150);          // a button pressed by its letter stays down for 100 ms
            QVERIFY(question && question->isVisible());
            QTest::keyClick(box, Qt::Key_Y, Qt::AltModifier);
        });
        QCOMPARE(MessageDlgHelp("Close without saving?", mtConfirmation, mbYes | mbNo, HelpContext(), mbNo), mrYes);
    }

    void aBlankAnswersWhoHasRead()
    {
        WhenOpen([](QMessageBox *box) {
            QVERIFY(QTest::qWaitForWindowActive(box));
            QTest::qWait(600);
            QTest::keyClick(box->focusWidget(), Qt::Key_Space);
        });
        QCOMPARE(MessageDlgHelp("Close without saving?", mtConfirmation, mbYes | mbNo, HelpContext(), mbYes), mrYes);
    }

    void helpKeepsTheQuestionOpen()
    {
        QList<int> shown;
        SetHelpViewer([&](HelpContext help) {
            shown << help.value;
            WhenOpen([](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
        });
        WhenOpen([](QMessageBox *box) { box->button(QMessageBox::Help)->click(); });
        QCOMPARE(MessageDlgHelp("Sign?", mtConfirmation, mbYes | mbNo, HelpContext(107), mbNo), mrYes);
        QCOMPARE(shown, {107});
        SetHelpViewer({});
    }

    void aWindowThatClosesByItselfTakesItsQuestionAlong()
    {
        auto *const notice = new QWidget;
        notice->show();
        notice->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(notice));
        WhenOpen([=](QMessageBox *box) {
            QCOMPARE(box->parentWidget(), notice);
            delete notice;
        });
        QCOMPARE(MessageDlgDefault("Sign?", mtConfirmation, mbYes | mbNo), mrNo);
    }

    void testsAnswerInTurn()
    {
        Answers answers{mrYes};
        QCOMPARE(MessageDlgDefault("First", mtConfirmation, mbYes | mbNo), mrYes);
        QCOMPARE(MessageDlgDefault("Second", mtConfirmation, mbYes | mbNo), mrNo);
        QCOMPARE(answers.texts, QStringList({"First", "Second"}));
    }
};

TEST_CLASS(TestMsgDialogs)
#include "msgdialogs.moc"
