#include "controls/secondclick.h"
#include "tests/support/run/run.h"

class TestSecondClick : public QObject {
    Q_OBJECT

private slots:
    void aDoubleClickDoesNotPressWhatCameInstead_data()
    {
        QTest::addColumn<QString>("first");
        QTest::addColumn<int>("second");
        QTest::newRow("the page changes") << "page" << 0;
        QTest::newRow("a question opens") << "question" << 0;
        QTest::newRow("nothing changes") << "nothing" << 2;
    }
    void aDoubleClickDoesNotPressWhatCameInstead()
    {
        QFETCH(QString, first);
        QFETCH(int, second);
        const SecondClickGuard guard;
        QStackedWidget pages;
        auto *save = new QPushButton("Save");
        auto *remove = new QPushButton("Delete");
        pages.addWidget(save);
        pages.addWidget(remove);
        QPushButton yes("Yes");
        yes.setWindowModality(Qt::ApplicationModal);
        for (QWidget *window : {static_cast<QWidget *>(&pages), static_cast<QWidget *>(&yes)})
            window->setGeometry(100, 100, 200, 100);
        int saved = 0;
        connect(save, &QPushButton::clicked, &pages, [&] {
            ++saved;
            if (first == "page")
                pages.setCurrentWidget(remove);
            if (first == "question")
                yes.show();
        });
        QSignalSpy removed(remove, &QPushButton::clicked), answered(&yes, &QPushButton::clicked);
        pages.show();
        QVERIFY(QTest::qWaitForWindowExposed(&pages));
        // As the display reports them: all clicks at one place, to the window that is in front there.
        const auto click = [&](int time) {
            QWindow *const window = (yes.isVisible() ? &yes : static_cast<QWidget *>(&pages))->windowHandle();
            const QPoint place(50, 50);
            qt_handleMouseEvent(window, place, window->mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(window, place, window->mapToGlobal(place), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 20);
            QCoreApplication::processEvents();
        };
        click(100'000);
        click(100'100);
        QCOMPARE(saved, second ? second : 1);
        QCOMPARE(removed.size() + answered.size(), 0);
        // The next click is meant for what is there now.
        click(110'000);
        QCOMPARE(removed.size() + answered.size() + saved, second + (second ? 1 : 2));
    }
};

TEST_CLASS(TestSecondClick)
#include "secondclick.moc"
