#include "controls/layout.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/previewslide.h"
#include "controls/slidepanel.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestPanels : public QObject {
    Q_OBJECT

private slots:
    void thePreviewStripKeepsItsHeightWithinItsLimits()
    {
        QWidget frame;
        frame.resize(400, 500);
        auto *strip = new TZVPreViewSlide(new QLabel("text"));
        int changes = 0;
        on(strip, &TZVPreViewSlide::ChangeState, this, [&] { ++changes; });
        frame.setLayout(ui::areas(ui::stretch(), strip));
        frame.show();
        QCOMPARE(strip->height(), 20);
        strip->PreViewButton->SetMiniMized(true);
        QCOMPARE(changes, 1);                   // also when nothing changed
        strip->PreViewButton->click();
        QCOMPARE(strip->height(), 150);
        QTest::mousePress(strip, Qt::LeftButton, {}, {50, 10});
        QMouseEvent move(QEvent::MouseMove, QPointF(50, -40), QPointF(), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(strip, &move);
        QCOMPARE(strip->height(), 200);
        frame.resize(400, 220);
        QCOMPARE(strip->height(), 176);
        frame.resize(400, 500);
        QCOMPARE(strip->height(), 200);
    }

    void theSlidePanelOpensOverItsNeighbour()
    {
        QWidget frame;
        frame.resize(600, 300);
        auto *panel = new TZVSlidePanel;
        auto *edit = new QLineEdit;
        panel->SetContents(ui::column(edit, ui::stretch()));
        panel->SetTimer(1, 1);
        QStringList told;
        on(panel, &TZVSlidePanel::SlideIn, this, [&] { told << "in"; });
        on(panel, &TZVSlidePanel::SlideOut, this, [&] { told << "out"; });
        on(panel, &TZVSlidePanel::ButtonClick, this, [&] { told << "button"; });
        frame.setLayout(new QHBoxLayout);
        frame.layout()->addWidget(new QTreeView);
        frame.layout()->addWidget(panel);
        frame.show();
        frame.activateWindow();
        panel->SetPanelState(spSlide);
        panel->SetPanelState(spSlide);
        QCOMPARE(told, QStringList({"in"}));
        QVERIFY(!edit->isVisible());
        QTRY_COMPARE(panel->width(), 24);
        QCursor::setPos(panel->mapToGlobal(QPoint(10, 100)));
        QEnterEvent enter({1, 1}, {1, 1}, {1, 1});
        QApplication::sendEvent(panel, &enter);
        QTRY_VERIFY(edit->isVisible());
        QCOMPARE(panel->width(), 24);
        edit->setFocus();
        QCursor::setPos(frame.mapToGlobal(QPoint(10, 100)));
        QTest::qWait(50);
        QVERIFY(edit->isVisible());             // somebody types there
        frame.findChild<QTreeView *>()->setFocus();
        QTRY_VERIFY(!edit->isVisible());
        QCOMPARE(told, QStringList({"in", "out", "in"}));
        frame.findChild<QAbstractButton *>("btnOpen")->click();
        QCOMPARE(told, QStringList({"in", "out", "in", "out", "button"}));
        QCOMPARE(panel->GetPanelState(), spFixed);
        frame.findChild<QAbstractButton *>("btnPin")->click();
        QCOMPARE(told.mid(5), QStringList({"in", "button"}));
    }

    void navigatorItemsRunTheirActions()
    {
        TZVCustomTreeNavigator navigator;
        QAction open("&Open..."), locked("Locked");
        locked.setEnabled(false);
        QList<QVariant> tags;
        on(&open, &QAction::triggered, this, [&] { tags << open.property("tag"); });
        on(&locked, &QAction::triggered, this, [&] { tags << "locked"; });
        QVERIFY(!navigator.AddModuleItem(ngCasebook, miDiagnose, nullptr, -1, &open));
        auto *group = navigator.AddGroup("Casebook", ngCasebook);
        QVERIFY(!navigator.AddChildGroup(group, "Again", ngCasebook));
        auto *first = navigator.AddModuleItem(ngCasebook, "midiagnose", nullptr, 12, &open);
        auto *second = navigator.AddModuleItem(ngCasebook, miDiagnose, &open, -1, &locked, "Ända");
        auto *third = navigator.AddModuleItem(ngCasebook, miWarning, nullptr, 7, &open, "Alert");
        QCOMPARE(first->GetCaption(), "Open");
        {
            Answers answers;
            QVERIFY(!navigator.AddModuleChildItem(first, miWarning, nullptr, 7, &open));
        }
        first->ExecuteMainAction();
        second->ExecuteMainAction();
        second->ExecuteNewAction();             // without a value of its own: not that of the item before
        QCOMPARE(tags, QList<QVariant>({12, QVariant()}));
        navigator.SortItems();
        QCOMPARE(group->child(0), third);
        QCOMPARE(group->child(2), second);
        QCOMPARE(navigator.FindNode(ngCasebook, 7), third);
        QVERIFY(!navigator.FindNode(ngCasebook, 8));
        navigator.setCurrentItem(first);
        DeleteNavigatorItems(&navigator, miDiagnose, ngOther);
        QCOMPARE(group->childCount(), 3);
        DeleteNavigatorItems(&navigator, miDiagnose, -1);
        QCOMPARE(group->childCount(), 1);
        QVERIFY(!navigator.GetSelected());
    }

    void theModuleBarGivesUpTextsButNotWarnings()
    {
        TZVImageViewList bar;
        QAction note("Yellow note"), warning("Warning");
        bar.AddActionButton(miYellowNote, true, &note);
        bar.AddActionButton(miWarning, false, &warning);
        bar.AddActionButton(miWarning, true, &note);
        QVERIFY(!bar.GetButtonVisible(miWarning) && !bar.GetButtonVisible(miMail));
        bar.SetButtonVisible(miWarning, true);
        bar.SetButtonVisible(miMail, true);
        const auto buttons = bar.findChildren<QToolButton *>();
        QCOMPARE(buttons.size(), 2);
        bar.resize(bar.sizeHint());
        bar.show();
        QCOMPARE(buttons[0]->toolButtonStyle(), Qt::ToolButtonTextBesideIcon);
        bar.resize(bar.sizeHint().width() - 5, 30);
        QCOMPARE(buttons[0]->toolButtonStyle(), Qt::ToolButtonIconOnly);
        QCOMPARE(buttons[1]->toolButtonStyle(), Qt::ToolButtonTextBesideIcon);
        QVERIFY(buttons[1]->geometry().right() < bar.width());
    }
};

TEST_CLASS(TestPanels)
#include "panels.moc"
