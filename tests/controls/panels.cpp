#include "controls/basics.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/linktext.h"
#include "controls/lists/minigrids.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/paint.h"
#include "controls/previewslide.h"
#include "controls/slidepanel.h"
#include "controls/style.h"
#include "controls/tabpanel.h"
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
        auto *edit = new TZVDropDownMonthCalendar;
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
        edit->DropDown();
        QTest::qWait(50);
        QVERIFY(edit->GetCalendar()->isVisible());      // or chooses a day
        QTest::keyClick(edit->GetCalendar(), Qt::Key_Escape);
        frame.findChild<QTreeView *>()->setFocus();
        QTRY_VERIFY(!edit->isVisible());
        QCOMPARE(told, QStringList({"in", "out", "in"}));
        frame.findChild<QAbstractButton *>("btnOpen")->click();
        QCOMPARE(told, QStringList({"in", "out", "in", "out", "button"}));
        QCOMPARE(panel->GetPanelState(), spFixed);
        frame.findChild<QAbstractButton *>("btnPin")->click();
        QCOMPARE(told.mid(5), QStringList({"in", "button"}));
    }

    void theSlidePanelLeavesItsRoomInASplitter()
    {
        QWidget frame;
        frame.resize(600, 300);
        auto *const panel = new TZVSlidePanel(Qt::LeftEdge);
        auto *const edit = new QLineEdit;
        auto *const neighbour = new QTreeView;
        panel->SetContents(ui::column(edit, ui::stretch()));
        panel->SetTimer(1, 1);
        QSplitter splitter;
        frame.setLayout(ui::areas(&splitter));
        splitter.addWidget(panel);
        splitter.addWidget(neighbour);
        frame.show();
        splitter.setSizes({180, 420});
        const int width = panel->width(), handle = splitter.handleWidth();

        panel->SetPanelState(spSlide);
        QTRY_COMPARE(neighbour->x(), 24 + handle);
        QCursor::setPos(panel->mapToGlobal(QPoint(10, 100)));
        QEnterEvent enter({1, 1}, {1, 1}, {1, 1});
        QApplication::sendEvent(panel, &enter);
        QTRY_VERIFY(edit->isVisible());
        QCOMPARE(splitter.count(), 2);
        QCOMPARE(neighbour->x(), 24 + handle);
        QCursor::setPos(frame.mapToGlobal(QPoint(500, 100)));
        QTRY_VERIFY(!edit->isVisible());
        panel->SetPanelState(spFixed);
        QTRY_COMPARE(neighbour->x(), width + handle);
    }

    void miniGridsShortenWhatIsCutByTheirEdge()
    {
        TZVMiniStringGrid grid;
        grid.resize(100, 50);
        grid.SetColWidths({60, 100, 100});
        QList<int> ends;
        grid.OnDrawCell = [&](QPainter &, int, int, const QRect &place) { ends << place.right(); };
        grid.grab();
        QCOMPARE(ends.size(), 3);
        QVERIFY(ends[1] < grid.width());
    }

    void miniGridsSayThatThereIsMore()
    {
        TZVMiniStringGrid grid;
        grid.resize(100, 50);
        QCOMPARE(grid.GetVisibleRowCount(), 3);
        auto drawn = [&] {
            QList<int> rows;
            grid.OnDrawCell = [&](QPainter &, int, int row, const QRect &) { rows << row; };
            grid.grab();
            return rows;
        };
        grid.SetRowCount(4);
        QCOMPARE(drawn(), QList<int>({0, 1, 2, 3}));        // all empty: there is no more of it
        grid.SetText(0, 0, "text");
        grid.SetText(5, 5, "nowhere");
        QCOMPARE(drawn(), QList<int>({0, 1}));
        grid.resize(100, 14);
        QCOMPARE(drawn(), QList<int>());
        QCOMPARE(QAccessible::queryAccessibleInterface(&grid)->text(QAccessible::Name), "text");
        grid.ClearGrid();
        QCOMPARE(grid.GetRowCount(), 4);
        QCOMPARE(grid.GetText(0, 0), "");
    }

    void linksLeadOnlyToTheWebAndToMail_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("caption");
        QTest::addColumn<QString>("url");
        QTest::newRow("web") << "<a href=\"https://a.example/?a=1&amp;b=2\">A &lt;b&gt; <i>c</i></a>" << "A <b> c" << "https://a.example/?a=1&b=2";
        QTest::newRow("mail without caption") << "<A HREF=mailto:a@b.example></A>" << "mailto:a@b.example" << "mailto:a@b.example";
        QTest::newRow("program") << "<a href='file:///bin/sh'>Press</a>" << "Press" << "";
        QTest::newRow("script") << "<a href='javascript:x()'>Press</a>" << "Press" << "";
        QTest::newRow("no anchor") << "Just text" << "Just text" << "";
        QTest::newRow("empty") << "" << "" << "";
    }
    void linksLeadOnlyToTheWebAndToMail()
    {
        QFETCH(QString, text);
        TZVHyperLinkLabel link;
        int clicks = 0;
        on(&link, &TZVHyperLinkLabel::Click, this, [&] { ++clicks; });
        link.SetHtmlATag(text);
        QTEST(link.GetCaption(), "caption");
        QTEST(link.GetURL(), "url");
        QTest::mouseClick(&link, Qt::LeftButton);
        QCOMPARE(clicks, link.GetURL().isEmpty() ? 0 : 1);
    }

    void theNameInUseIsMarked()
    {
        TzvCanvasEdit name;
        int changes = 0;
        on(&name, &TzvCanvasEdit::Change, this, [&] { ++changes; });
        name.setText("Karl Anna Karin");
        name.setCursorPosition(6);
        QTest::keyClick(&name, Qt::Key_Space, Qt::ControlModifier);
        name.setCursorPosition(12);
        QTest::keyClick(&name, Qt::Key_Space, Qt::ControlModifier);
        QCOMPARE(name.GetMarkWordStart(), 2);
        QCOMPARE(name.GetMarkWordCount(), 2);
        QTest::keyClick(&name, Qt::Key_Space, Qt::ControlModifier);
        QCOMPARE(name.GetMarkWordCount(), 0);
        QCOMPARE(changes, 4);
        QCOMPARE(name.text(), "Karl Anna Karin");
    }

    void tabsLeaveTheSwitchToTheirOwner()
    {
        TZVTabPanel panel;
        QCOMPARE(panel.GetTabIndex(), -1);
        TZVTab *work = panel.Tabs.Add("My work");
        TZVTab *casebook = panel.Tabs.Add("Casebook");
        int clicks = 0;
        on(casebook, &TZVTab::clicked, this, [&] { ++clicks; });
        casebook->click();
        QCOMPARE(clicks, 1);
        QCOMPARE(panel.GetTabIndex(), 0);
        panel.SetTabIndex(1);
        panel.SetTabIndex(2);
        QCOMPARE(panel.GetTabIndex(), 1);
        work->SetVisible(false);
        QCOMPARE(panel.Tabs.GetItem(1), casebook);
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
        QVERIFY(second->IsClosed() && !first->IsClosed());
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

    void aClosedEntrySaysWhyItDoesNotOpen()
    {
        TZVCustomTreeNavigator navigator;
        QAction closed("Cash register");
        closed.setEnabled(false);
        closed.setToolTip("No register");
        navigator.AddGroup("Economy", ngCasebook)->setExpanded(true);
        auto *const item = navigator.AddModuleItem(ngCasebook, miDiagnose, nullptr, -1, &closed);
        navigator.resize(200, 200);
        navigator.show();
        const QPoint at = navigator.visualItemRect(item).center();
        QTest::mouseDClick(navigator.viewport(), Qt::LeftButton, {}, at);
        QTest::mouseRelease(navigator.viewport(), Qt::LeftButton, {}, at);
        QVERIFY(QToolTip::isVisible());
        QCOMPARE(QToolTip::text(), HintText("No register"));
        QToolTip::hideText();
    }

    void theModuleBarGivesUpTextsButNotWarnings()
    {
        TZVImageViewList bar;
        QAction note("Yellow note"), warning("Warning");
        bar.AddActionButton(miWarning, false, &warning);
        bar.AddActionButton(miYellowNote, true, &note);
        bar.AddActionButton(miWarning, true, &note);
        QVERIFY(!bar.GetButtonVisible(miWarning) && !bar.GetButtonVisible(miMail));
        bar.SetButtonVisible(miWarning, true);
        bar.SetButtonVisible(miMail, true);
        auto buttons = bar.findChildren<QToolButton *>();
        QCOMPARE(buttons.size(), 2);
        std::ranges::reverse(buttons);
        bar.resize(bar.sizeHint());
        bar.show();
        QCOMPARE(buttons[0]->toolButtonStyle(), Qt::ToolButtonTextBesideIcon);
        bar.resize(bar.sizeHint().width() - 5, 30);
        QCOMPARE(buttons[0]->toolButtonStyle(), Qt::ToolButtonIconOnly);
        QCOMPARE(buttons[1]->toolButtonStyle(), Qt::ToolButtonTextBesideIcon);
        QCOMPARE(buttons[1]->geometry().right(), bar.width() - 1);
    }

    void markupInATextIsShownAsItWasTyped()
    {
        SetLook(MakeScheme(csZRK, {}));
        QLabel address("Norra <i>enheten</i>"), hint;
        hint.setTextFormat(Qt::RichText);
        address.show();
        hint.show();
        QCOMPARE(address.textFormat(), Qt::PlainText);
        QCOMPARE(hint.textFormat(), Qt::RichText);
    }

    void resultsInATextStandBelowTheirDay()
    {
        SetLook(MakeScheme(csZRK, {}));
        QWidget form;
        auto *const memo = ui::MakeField<QPlainTextEdit>("memComment");
        form.setLayout(ui::areas(memo));
        form.resize(600, 200);
        form.show();
        const QString sentence = QString("Mår bra och äter som vanligt. ").repeated(10),
            table = "\t11/12\t12/12\nErytrocytvolymfraktion\t0,41\t0,39\nHb\t\t128\n" + sentence;
        memo->insertPlainText(table);
        QCOMPARE(memo->toPlainText(), table);
        const auto left = [&](const QString &cell) {
            QTextCursor at = memo->document()->find(cell);
            at.setPosition(at.selectionStart());
            return memo->cursorRect(at).x();
        };
        QCOMPARE(left("0,41"), left("11/12"));
        QCOMPARE(left("0,39"), left("12/12"));
        QCOMPARE(left("128"), left("12/12"));
        QVERIFY(left("0,41") > 150 && !memo->horizontalScrollBar()->maximum());
        form.resize(200, 200);          // rows that wrap would leave their days, but no sentence may end beyond the edge
        QCOMPARE(left("0,39"), left("12/12"));
        QCOMPARE(left("128"), left("12/12"));
        QVERIFY(memo->horizontalScrollBar()->maximum() > 0 && memo->horizontalScrollBar()->maximum() < 100);
        const QTextBlock last = memo->document()->lastBlock();
        QVERIFY(last.layout()->lineCount() > 5 && last.layout()->boundingRect().width() < 200);
        memo->undo();
        QCOMPARE(memo->toPlainText(), QString());
        memo->setPlainText("Ring dottern i dag eller\ti morgon");
        QCOMPARE(memo->horizontalScrollBar()->maximum(), 0);
    }

    void theKeyboardGetsPastALinkAndAHiddenPage()
    {
        SetLook(MakeScheme(csZRK, {}));
        QWidget form;
        auto *const before = new QLineEdit;
        auto *const link = new QLabel;
        for (const char *const text : {"", "Original"})      // at first there was none
            SetLinkText(link, text);
        int followed = 0;
        on(link, &QLabel::linkActivated, this, [&] { ++followed; });
        auto *const pages = new QTabWidget;
        for (const char *const caption : {"Analyses", "Additional info", "Copy to"})
            pages->addTab(new QWidget, caption);
        pages->setTabVisible(1, false);
        form.setLayout(ui::areas(before, link, pages));
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        before->setFocus();
        QTest::keyClick(before, Qt::Key_Tab);
        QVERIFY(link->hasFocus());
        QTest::keyClick(link, Qt::Key_Return);
        QCOMPARE(followed, 1);
        QTest::keyClick(link, Qt::Key_Backtab, Qt::ShiftModifier);
        QVERIFY(before->hasFocus());
        QTest::keyClick(pages->tabBar(), Qt::Key_Right);
        QCOMPARE(pages->currentIndex(), 2);
    }

    // Without a pause between the keys, as when the client was busy.
    void aButtonActsBeforeTheNextKey()
    {
        SetLook(MakeScheme(csZRK, {}));
        QWidget page;
        auto *const list = new QListWidget;
        QAction *const sign = ui::action("btnSign", "Si&gn", "sign");
        QPushButton *const take = ui::button("btnDelete", "&Delete");
        QCheckBox *const need = ui::MakeField<QCheckBox>("cbNecessary", "&When necessary");
        page.setLayout(ui::column(ui::toolBar({sign}), list, take, need));
        list->addItems({"first", "second", "third"});
        list->setCurrentRow(0);
        QStringList done;
        const auto act = [&] { done << list->currentItem()->text(); };
        connect(sign, &QAction::triggered, &page, act);
        connect(take, &QPushButton::clicked, &page, act);
        connect(need, &QCheckBox::toggled, &page, act);
        page.show();
        page.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&page));
        list->setFocus();
        for (const Qt::Key letter : {Qt::Key_G, Qt::Key_D, Qt::Key_W}) {
            QTest::keyClick(list, letter, Qt::AltModifier);
            QTest::keyClick(list, Qt::Key_Down);
        }
        QCOMPARE(done, QStringList({"first", "second", "third"}));
        QVERIFY(need->hasFocus());
    }
};

TEST_CLASS(TestPanels)
#include "panels.moc"
