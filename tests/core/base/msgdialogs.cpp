#include "core/base/msgdialogs.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/typist.h"

class TestMsgDialogs : public QObject {
    Q_OBJECT

    using Keys = QList<std::pair<int, Qt::Key>>;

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

    void whoHasSeenTheQuestionAnswersIt_data()
    {
        QTest::addColumn<Keys>("keys");                 // each so many ms after the last, or after the question came up
        QTest::addColumn<bool>("isAnswered");
        QTest::newRow("Enter typed ahead") << Keys{{50, Qt::Key_Return}} << false;
        QTest::newRow("Enter time and again") << Keys{{200, Qt::Key_Return}, {200, Qt::Key_Return}, {200, Qt::Key_Return}, {200, Qt::Key_Return}} << false;
        QTest::newRow("Enter") << Keys{{600, Qt::Key_Return}} << true;
        QTest::newRow("a blank") << Keys{{600, Qt::Key_Space}} << true;
        QTest::newRow("another button") << Keys{{600, Qt::Key_Tab}, {50, Qt::Key_Tab}, {50, Qt::Key_Return}} << true;
        QTest::newRow("a word") << Keys{{600, Qt::Key_Y}, {100, Qt::Key_R}, {100, Qt::Key_Space}, {100, Qt::Key_Return}} << false;
        QTest::newRow("Alt and a letter typed ahead") << Keys{{50, Qt::Key_Alt}, {50, Qt::Key_Y}} << false;
        QTest::newRow("Alt and a letter") << Keys{{600, Qt::Key_Alt}, {50, Qt::Key_Y}} << true;
        QTest::newRow("Esc") << Keys{{0, Qt::Key_Escape}} << true;
    }
    void whoHasSeenTheQuestionAnswersIt()
    {
        QFETCH(Keys, keys);
        QFETCH(bool, isAnswered);
        bool isOpen = true;
        Typist typist;
        const auto answer = [&](QMessageBox *box) {
            const QPointer question(box);
            QVERIFY(QTest::qWaitForWindowActive(box));
            Qt::KeyboardModifiers held;
            for (const auto &[pause, key] : keys) {
                typist.Pause(pause);
                if (question)
                    QTest::keyClick(box->windowHandle(), key, held);
                held = key == Qt::Key_Alt ? Qt::AltModifier : Qt::NoModifier;
            }
            QTest::qWait(150);          // a button pressed by its letter stays down for 100 ms
            isOpen = question && question->isVisible();
            if (isOpen)
                question->reject();
        };
        do {
            WhenOpen(answer);
            MessageDlgHelp("Close without saving?", mtConfirmation, mbYes | mbNo, HelpContext(), mbYes);
        } while (typist.WasLate());
        QCOMPARE(!isOpen, isAnswered);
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

    // Twenty drugs, each with its dosage; a file that an outside program has sent
    void theButtonsOfALongQuestionStayOnTheScreen()
    {
        QSize size;
        const QString drug = QString("Kardprov 25 mg ").repeated(6) + "\r\n";
        for (const QString &text : {drug.repeated(2), drug.repeated(20), QString("QUJD").repeated(5000)}) {
            WhenOpen([&](QMessageBox *box) { size = box->size(), box->close(); });
            MessageDlgDefault(text, mtWarning, mbYes | mbNo);
            QVERIFY2(size.isValid() && size.height() < 600 && size.width() < 800, qPrintable(QDebug::toString(size)));
        }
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
