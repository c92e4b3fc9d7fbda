#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/paint.h"
#include "core/base/ids.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Visit {
    DataRowID id;
    QString name, group;
    int number = 0;
};

QList<Column<Visit>> VisitColumns()
{
    return {{"name", "Name", 100, &Visit::name}, {"number", "Number", 50, &Visit::number}};
}

QStringList Texts(const TZVTreeList &list)
{
    QStringList texts;
    for (int i = 0; i < list.GetRowCount(); ++i)
        texts << list.GetRow(i)->GetText(0);
    return texts;
}
}

class TestTreeList : public QObject {
    Q_OBJECT

    // Two hidden levels: a group with two patients, the second of them with a child.
    void Fill(TZVTreeList &list)
    {
        const UpdateLock lock(&list);
        list.Clear();
        list.AddRow(0, false, "Group")->SetRowKind(rkGroup);
        list.AddRow(1, false, "Ek")->GetCell(1)->SetText("7");
        list.AddRow(1, false, "Alm")->GetCell(1)->SetText("8");
        list.AddRow(2, false, "Child");
        list.AddRow(0, false, "Last");
    }
    void Prepare(TZVTreeList &list)
    {
        list.AddColumn("Name", 100);
        list.AddColumn("Key", 50).SetVisible(false);
        list.SetOptions(tgoChecked);
        Fill(list);
        list.resize(400, 300);
        list.show();
    }
    static void Click(const TZVTreeList &list, int row, int x)
    {
        QTreeView &grid = *list.SubTreeList;
        QModelIndex index = grid.model()->index(0, 0);
        for (int i = 0; i < row; ++i)
            index = grid.indexBelow(index);
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, QPoint(x, grid.visualRect(index).center().y()));
    }

private slots:
    void theColumnOfNamesGrowsWithTheList()
    {
        TZVTreeList list;
        list.AddColumn("No", 40);
        list.AddColumn("Name", 100).SetAutoWidth(true);
        list.AddColumn("Day", 80);
        list.show();
        for (const int width : {300, 600, 400}) {
            list.resize(width, 100);
            QApplication::processEvents();
            const QHeaderView &header = *list.SubTreeList->header();
            QCOMPARE(header.sectionSize(1), list.SubTreeList->viewport()->width() - header.sectionSize(0) - header.sectionSize(2));
            QVERIFY(header.sectionSize(0) < 60);
        }
    }

    void aPriceOrDoseIsNotReadAsAnother()
    {
        TZVTreeList list;
        list.AddColumn("Name", 200).SetAutoWidth(true);
        list.AddColumn("Price", 30).SetAlignment(1);
        list.AddRow(0, false, "Dolprov 500 mg 1+0+1")->GetCell(1)->SetText("1234567,50");
        list.resize(600, 100);
        list.show();
        const auto drawn = [&] { return PaintedTexts(*list.SubTreeList->viewport()).texts.join('|'); };
        QCOMPARE(drawn(), "Dolprov 500 mg 1+0+1|1234567,50");
        list.resize(100, 100);
        const int others = list.width() - list.SubTreeList->viewport()->width() + list.SubTreeList->header()->sectionSize(0);
        list.resize(others + 6 * list.SubTreeList->fontMetrics().averageCharWidth(), 100);
        QCOMPARE(drawn(), "Dolprov 500 mg 1+0+1|…");
        list.SubTreeList->horizontalScrollBar()->setValue(list.SubTreeList->horizontalScrollBar()->maximum());
        QVERIFY2(drawn().endsWith("1234567,50"), qPrintable(drawn()));
        QVERIFY(PaintedTexts(*list.SubTreeList->viewport()).begin > 3);     // clear of the bar of the selected row
        list.SubTreeList->horizontalScrollBar()->setValue(0);
        for (int width = 40; width < 600; ++width) {
            list.resize(width, 100);
            QVERIFY2(PaintedTexts(*list.SubTreeList->viewport()).end <= list.SubTreeList->viewport()->width(), qPrintable(QString::number(width)));
        }

        list.SubTreeList->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        for (int i = 0; i < 20; ++i)
            list.AddRow(0, false, "Alvedprov");
        list.resize(list.width(), 110);
        const QImage high = list.SubTreeList->viewport()->grab().toImage();
        list.resize(list.width(), 130);
        const QRect both = high.rect().adjusted(0, 0, 0, -2);
        QCOMPARE(list.SubTreeList->viewport()->grab().toImage().copy(both), high.copy(both));       // half a row at the lower edge keeps its place
    }

    // Regional formats are read once, so each region has a program of its own.
    void datesSortByTheirYear()
    {
        const QByteArray region = qgetenv("ZRK_TEST_LOCALE");
        if (region.isEmpty()) {
            const auto reset = qScopeGuard([] { qunsetenv("ZRK_TEST_LOCALE"); });
            for (const char *other : {"da_DK", "en_US"}) {
                qputenv("ZRK_TEST_LOCALE", other);
                QCOMPARE(QProcess::execute(QCoreApplication::applicationFilePath(), {"treelist", "datesSortByTheirYear", "-silent"}), 0);
            }
        } else if (region == "en_US") {
            QCOMPARE(OrderOfTexts({"2/1/2027 8:15 AM", "12/31/2026", "2/1/2027 7:30 AM", "", "12.5"}), std::vector({3, 4, 1, 2, 0}));
        } else {
            QCOMPARE(OrderOfTexts({"02.01.2027 08.15", "31.12.2026", "02.01.2027 07.30", "", "12.5"}), std::vector({3, 4, 1, 2, 0}));
        }
    }

    void rowsAreFoundByTheirPlaceOverAllLevels()
    {
        TZVTreeList list;
        Prepare(list);
        QCOMPARE(Texts(list), QStringList({"Group", "Ek", "Alm", "Child", "Last"}));
        QCOMPARE(list.FindRow(1, "8"), 2);
        QCOMPARE(list.FindRow(1, "9"), -1);
        QVERIFY(!list.GetCell(0, -1) && !list.GetCell(0, 5) && !list.GetCell(2, 0));
        QCOMPARE(list.GetSelectedRow(), -1);
        list.SetSelectedRow(3);                     // below closed rows
        QCOMPARE(list.GetSelectedRow(), 3);
        QVERIFY(list.GetRow(0)->GetExpanded() && list.GetRow(2)->GetExpanded());
        list.SetSelectedRow(-1);
        list.SetSelectedRow(99);
        QCOMPARE(list.GetSelectedRow(), 3);
        list.DeleteRow(2);                          // the focused row goes with its parent
        QCOMPARE(list.GetSelectedRow(), -1);
        QCOMPARE(Texts(list), QStringList({"Group", "Ek", "Last"}));
        list.SelectFirstRow();
        QCOMPARE(list.GetSelectedRow(), 1);
    }

    void aScreenReaderIsToldTheSigns()
    {
        TZVTreeList list;
        list.AddColumn("Sign", 30).SetImages(&ImageModule2().Common_Sign14);
        list.AddColumn("Name", 80).SetImages(&ImageModule2().Common_Images16);
        TZVTreeListRow *const row = list.AddRow(0, true, "");
        const auto spoken = [&](int column) {
            return list.SubTreeList->model()->index(0, column).data(Qt::AccessibleTextRole).toString();
        };
        QCOMPARE(spoken(0), "");
        row->GetCell(0)->SetImageIndex(2);
        row->GetCell(1)->SetText("Letter");
        row->GetCell(1)->SetImageIndex(1);
        QCOMPARE(spoken(0), "Changed after signing");
        QCOMPARE(spoken(1), "clip Letter");
        row->GetCell(0)->SetImageIndex(imageToSign);
        QCOMPARE(spoken(0), "To be signed");
    }

    void ticksAreSetOnlyWhereTheyMay()
    {
        TZVTreeList list;
        Prepare(list);
        for (int i = 0; i < list.GetRowCount(); ++i)
            list.GetRow(i)->SetChecked(true);
        QCOMPARE(list.GetCheckedCount(), 4);        // not the heading
        list.GetRow(4)->SetEnabled(false);
        QCOMPARE(list.GetCheckedCount(), 3);
        list.SetOptions(tgoChecked | tgoCheckParent);
        list.GetRow(3)->SetChecked(false);
        QVERIFY(!list.GetRow(2)->GetChecked());

        QStringList told;
        on(list.SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [&](TZVTreeListRow *row) { told << row->GetText(0); });
        list.SubTreeList->OnCanCheck = [](TZVTreeListRow *row, bool &allow) { allow = row->GetText(0) != "Ek"; };
        list.SubTreeList->SetMultiSelect(true);
        list.FullExpand();
        Click(list, 2, 42);                         // on the box of "Alm": its child follows
        QCOMPARE(told, QStringList({"Child", "Alm"}));
        QVERIFY(list.GetRow(2)->GetChecked() && list.GetRow(3)->GetChecked());
        Click(list, 2, 120);                        // beside the box
        QVERIFY(list.GetRow(2)->GetChecked());
        QTest::keyClick(list.SubTreeList, Qt::Key_Up, Qt::ShiftModifier);
        QCOMPARE(int(list.GetSelectedRows().size()), 2);
        QTest::keyClick(list.SubTreeList, Qt::Key_Space);
        QCOMPARE(list.GetCheckedCount(), 1);        // "Ek" may not be changed
    }

    void aHeadingTellsHowManyRecordsItHas()
    {
        TZVTreeList list;
        Prepare(list);
        const auto isTold = [&](const QString &number) { return PaintedTexts(*list.SubTreeList->viewport()).texts.contains(number); };
        QVERIFY(isTold("2"));
        list.GetRow(0)->AddChild("Inner")->SetRowKind(rkGroup);         // with records of its own, perhaps
        QVERIFY(!isTold("2") && !isTold("3"));
    }

    void aLongHeadingHidesNoTicksAndIsReadInItsHint()
    {
        TZVTreeList list;
        Prepare(list);
        QWidget &grid = *list.SubTreeList->viewport();
        const auto hint = [&] {
            const QPoint at(80, 10);
            QHelpEvent event(QEvent::ToolTip, at, grid.mapToGlobal(at));
            QApplication::sendEvent(&grid, &event);
            return QToolTip::text();
        };
        list.GetRow(2)->SetChecked(true);
        QVERIFY(PaintedTexts(grid).texts.join('|').startsWith("Group|2|1|"));
        QCOMPARE(hint(), "");
        const QString text = QString("Ring efter lunch. ").repeated(9) + "Apoteket har ännu 1x3";
        list.GetRow(0)->GetCell(0)->SetText(text);
        for (const int width : {400, 200}) {
            list.resize(width, 300);
            const PaintedTexts told(grid);
            QVERIFY2(told.texts.join('|').contains("…|2|1|"), qPrintable(told.texts.join('|')));
            QVERIFY(told.end <= grid.width());
            QCOMPARE(hint(), HintText(text));
        }
        QToolTip::hideText();
    }

    void aClickBesideTheRowsKeepsTheSelection()
    {
        TZVTreeList list;
        Prepare(list);
        list.SetSelectedRow(4);
        QTest::mouseClick(list.SubTreeList->viewport(), Qt::LeftButton, {}, {50, 250});
        QCOMPARE(list.GetSelectedRow(), 4);
        QCOMPARE(int(list.GetSelectedRows().size()), 1);
    }

    void reportsASettledSelectionOnce()
    {
        TZVTreeList list;
        Prepare(list);
        int reports = 0;
        on(list.SubTreeList, &TZVCustomcxTreeList::SelectRow, this, [&] { ++reports; });
        list.SetSelectedRow(1);
        QTest::qWait(250);
        QCOMPARE(reports, 0);
        list.SubTreeList->SetSelectRowTimer(true);
        list.SubTreeList->SetSelectRowKeyColumn(1);
        list.SetSelectedRow(4);
        list.SetSelectedRow(1);
        QTRY_COMPARE(reports, 1);
        Fill(list);                                 // the same record again
        list.SetSelectedRow(1);
        QTest::qWait(250);
        QCOMPARE(reports, 1);
        list.SubTreeList->ResetSelectRow();
        list.SetSelectedRow(4);
        list.SetSelectedRow(1);
        QTRY_COMPARE(reports, 2);
        list.Clear();
        QTRY_COMPARE(reports, 3);
        QCOMPARE(list.GetSelectedRow(), -1);
    }

    void childrenAreLoadedWhenTheRowIsOpened()
    {
        TZVTreeList list;
        Prepare(list);
        list.GetRow(1)->SetHasChildren(true);
        list.GetRow(4)->SetHasChildren(true);
        on(list.SubTreeList, &TZVCustomcxTreeList::Expanding, this, [&](TZVTreeListRow *row, bool &) {
            if (row->GetText(0) == "Last" && !row->GetChildCount()) {
                const UpdateLock lock(&list);
                row->AddChild("Loaded");
            }
        });
        list.SetSelectedRow(4);
        QTest::keyClick(list.SubTreeList, Qt::Key_Right);
        QCOMPARE(list.GetRow(5)->GetText(0), "Loaded");
        QVERIFY(list.GetRow(4)->GetExpanded());
        list.SetSelectedRow(5);
        Click(list, 1, 5);                          // the button of "Last" closes it
        QCOMPARE(list.GetSelectedRow(), 4);
        list.SetSelectedRow(1);
        QTest::keyClick(list.SubTreeList, Qt::Key_Right);
        QVERIFY(!list.GetRow(1)->HasChildren());    // nothing found: no button any more
    }

    void rowsAreDroppedOnlyWhereTheFrameTakesThem()
    {
        TZVTreeList list;
        Prepare(list);
        list.SubTreeList->SetDragMode(true, true);
        QString dropped;
        on(list.SubTreeList, &TZVCustomcxTreeList::DragOver, this,
           [](QDropEvent *, TZVTreeListRow *row, bool &accept) { accept = row && row->GetText(0) == "Last"; });
        on(list.SubTreeList, &TZVCustomcxTreeList::DragDrop, this, [&](QDropEvent *, TZVTreeListRow *row) { dropped = row->GetText(0); });
        QWidget *viewport = list.SubTreeList->viewport();
        QMimeData text, rows;
        text.setText("from elsewhere");
        rows.setData("application/x-zrk-rows", {});
        auto accepted = [&](auto event) { return QApplication::sendEvent(viewport, &event), event.isAccepted(); };
        QVERIFY(!accepted(QDragEnterEvent({50, 5}, Qt::MoveAction, &text, {}, {})));
        QVERIFY(accepted(QDragEnterEvent({50, 5}, Qt::MoveAction, &rows, {}, {})));
        QVERIFY(!accepted(QDragMoveEvent({50, 5}, Qt::MoveAction, &rows, {}, {})));
        QVERIFY(accepted(QDragMoveEvent({50, 30}, Qt::MoveAction, &rows, {}, {})));
        QVERIFY(accepted(QDropEvent({50, 30}, Qt::MoveAction, &rows, {}, {})));
        QCOMPARE(dropped, "Last");
    }

    void typedLettersFindARow()
    {
        TZVTreeList list;
        Prepare(list);
        list.SubTreeList->SetIncSearch(0, true);
        QTest::keyClicks(list.SubTreeList, "al");
        QCOMPARE(list.GetSelectedRow(), 2);
        QTest::qWait(1050);
        QTest::keyClick(list.SubTreeList, Qt::Key_Space);
        QVERIFY(list.GetRow(2)->GetChecked());
        QTest::keyClicks(list.SubTreeList, "alx");
        QCOMPARE(list.GetSelectedRow(), -1);
        QTest::keyClick(list.SubTreeList, Qt::Key_Return);
        const int hib = list.AddRow(0, false, "Hib")->GetIndex(), mpr = list.AddRow(0, false, "MPR (18 months)")->GetIndex();
        QTest::keyClicks(list.SubTreeList, "hib l");                // nobody is called that
        QVERIFY(!list.GetRow(hib)->GetChecked());
        QCOMPARE(list.GetSelectedRow(), -1);
        QTest::qWait(1050);
        list.SubTreeList->setProperty("blankTicks", true);
        QTest::keyClicks(list.SubTreeList, "mpr (18 m hib ");       // a blank in a name, and two that tick
        QVERIFY(list.GetRow(mpr)->GetChecked() && list.GetRow(hib)->GetChecked());
        const int havrix = list.AddRow(0, false, "Havrix")->GetIndex();
        for (const char *const name : {"Havrix Junior", "Anti-C", "Anti-c", "Ek", "Eklund", "Lund"})
            list.AddRow(0, false, name);
        for (const auto &[keys, found] : {std::pair("havrix ", havrix), {"havrix j", havrix + 1}, {"havrix", havrix}, {"havrix", havrix},
                                         {"Anti-c", havrix + 3}, {"ek", havrix + 4}, {"lund", havrix + 6}}) {
            QTest::qWait(1050);
            QTest::keyClicks(list.SubTreeList, keys);
            QCOMPARE(list.GetSelectedRow(), found);
        }
        TZVTreeListRow *const patient = list.AddRow(0, false, "20130512-T011");
        QTest::qWait(1050);
        list.SubTreeList->setProperty("blankTicks", false);
        QTest::keyClicks(list.SubTreeList, "20130512t0");       // as it is written elsewhere
        QCOMPARE(list.GetSelectedRow(), list.GetRowCount() - 1);
        QTest::keyClicks(list.SubTreeList, " ");                // it may go on
        QVERIFY(!patient->GetChecked());
    }

    void lettersFindARowInEachDialog()
    {
        QDialog dialog;
        dialog.setLayout(new QVBoxLayout);
        auto *const list = new TZVTreeList;
        auto *const take = new QPushButton("OK");
        dialog.layout()->addWidget(list);
        dialog.layout()->addWidget(take);
        take->setDefault(true);
        list->AddColumn("#", 40);
        list->AddColumn("Name", 100).SetAutoWidth(true);
        for (const char *const name : {"Kontant", "Kort", "Faktura"})
            list->AddRow(0, false, "k" + QString::number(list->GetRowCount()))->GetCell(1)->SetText(name);
        list->SetSelectedRow(0);
        QSignalSpy taken(take, &QPushButton::clicked);
        dialog.show();
        QTest::keyClicks(list->SubTreeList, "kort");
        QCOMPARE(list->GetSelectedRow(), 1);
        QTest::keyClick(list->SubTreeList, Qt::Key_Return);
        QCOMPARE(taken.size(), 1);
        QTest::keyClicks(list->SubTreeList, "k2");
        QCOMPARE(list->GetSelectedRow(), 2);
        QTest::qWait(1050);
        QTest::keyClicks(list->SubTreeList, "kred");            // there is none
        QTest::keyClick(list->SubTreeList, Qt::Key_Return);
        QCOMPARE(taken.size(), 1);
    }

    void recordsKeepSelectionTicksAndOrderOverAReload()
    {
        TZVTreeList list;
        RowModel<Visit> model(&list, VisitColumns(), &Visit::id);
        model.group = [](const Visit &visit) { return visit.group; };
        list.SetOptions(tgoChecked);
        std::vector<Visit> visits{{DataRowID(1), "Öst", "A", 10}, {DataRowID(2), "Åberg", "A", 9}, {DataRowID(3), "Ek", "B", 1},
                                  {DataRowID(4), "Zorn", "A", 100}};
        model.Load(visits);
        list.SortBy(0);
        QCOMPARE(Texts(list), QStringList({"A", "Zorn", "Åberg", "Öst", "B", "Ek"}));
        list.SortBy(1, Qt::DescendingOrder);
        QCOMPARE(Texts(list), QStringList({"A", "Zorn", "Öst", "Åberg", "B", "Ek"}));
        QVERIFY(model.Select(DataRowID(2)));
        list.GetRow(5)->SetChecked(true);
        visits.erase(visits.begin());
        visits.push_back({DataRowID(5), "Alm", "B", 50});
        model.Load(visits);
        QCOMPARE(Texts(list), QStringList({"A", "Zorn", "Åberg", "B", "Alm", "Ek"}));
        QCOMPARE(model.Current()->name, "Åberg");
        QCOMPARE(model.Checked().front()->name, "Ek");

        // Nobody takes the place of a record that has gone by itself.
        visits.erase(visits.begin());
        model.Load(visits);
        QVERIFY(!model.Current() && list.GetSelectedRow() < 0);
        QTest::keyClick(list.SubTreeList, Qt::Key_Down);
        QCOMPARE(list.GetSelectedRow(), 2);
        model.Load({});
        QVERIFY(!model.Current());
    }

    // A drug's new dosage is a new record; two of them may have come since the list was loaded.
    void aReplacedRecordHandsOnSelectionAndTick()
    {
        TZVTreeList list;
        list.SetOptions(tgoChecked);
        RowModel<Visit> model(&list, VisitColumns(), &Visit::id);
        model.group = [](const Visit &visit) { return visit.group; };
        model.headings = {{"Current"}, {"Ended", false}};
        model.replacedBy = [](const Visit &visit) { return visit.number ? RowKey(visit.number) : RowKey(); };
        std::vector<Visit> visits{{DataRowID(1), "Old", "Current"}, {DataRowID(2), "Other", "Current"}};
        model.Load(visits);
        model.Select(DataRowID(1));
        list.GetFocusedRow()->SetChecked(true);
        visits = {visits[1], {DataRowID(4), "New", "Current"}, {DataRowID(3), "Between", "Ended", 4}, {DataRowID(1), "Old", "Ended", 3}};
        model.Load(visits);
        QVERIFY(model.Current() && model.Current()->name == "New");
        QCOMPARE(model.Checked(), std::vector{model.Current()});
        // One that the user selects among the former ones stays selected.
        list.FullExpand();
        model.Select(DataRowID(1));
        model.Load(visits);
        QCOMPARE(model.Current()->name, "Old");
    }

    void headingsOfRecords()
    {
        TZVTreeList list;
        RowModel<Visit> model(&list, VisitColumns(), &Visit::id);
        model.group = [](const Visit &visit) { return visit.group; };
        model.headings = {{"Current", true, true}, {"Current\nSmall"}, {"Ended", false}, {"Never"}};
        std::vector<Visit> visits{{DataRowID(1), "One", "Ended\nSmall", 1}, {DataRowID(2), "Two", "Current\nLarge", 2}};
        model.Load(visits);
        QCOMPARE(Texts(list), QStringList({"Current", "Large", "Two", "Ended", "Small", "One"}));
        QVERIFY(list.GetRow(0)->GetExpanded() && list.GetRow(1)->GetExpanded() && !list.GetRow(3)->GetExpanded());
        // The selected record moves under a closed heading: it stays closed, and nothing that cannot be seen is selected.
        model.Select(DataRowID(2));
        visits[1].group = "Ended\nSmall";
        model.Load(visits);
        QCOMPARE(Texts(list), QStringList({"Current", "Ended", "Small", "One", "Two"}));
        QVERIFY(!list.GetRow(1)->GetExpanded());
        QVERIFY(!model.Current());
        // An opened one stays open.
        model.Select(DataRowID(1));
        model.Load(visits);
        QCOMPARE(model.Current()->name, "One");
        model.Load({});
        QCOMPARE(Texts(list), QStringList("Current"));
    }

    void aTickDoesNotGoOutOfSightByItself()
    {
        TZVTreeList list;
        list.SetOptions(tgoChecked);
        RowModel<Visit> model(&list, VisitColumns(), &Visit::id);
        model.group = [](const Visit &visit) { return visit.group; };
        model.headings = {{"Current"}, {"Ended", false}};
        std::vector<Visit> visits{{DataRowID(1), "One", "Current", 1}, {DataRowID(2), "Two", "Current", 2}};
        model.Load(visits);
        list.GetRow(1)->SetChecked(true);
        visits[0].group = "Ended";
        model.Load(visits);
        model.Select(DataRowID(2));
        QCOMPARE(model.Chosen(), std::vector{model.Current()});
        // One that the user has closed a heading over stays.
        list.GetRow(1)->SetChecked(true);
        list.GetRow(0)->SetExpanded(false);
        model.Load(visits);
        QCOMPARE(list.GetCheckedCount(), 1);
    }

    void aCopiedRowIsOneLineAndIsCrossedOutWhenItEndsLater()
    {
        TZVTreeList list;
        Prepare(list);
        list.GetRow(0)->GetCell(0)->SetText("Mot värk.\r\nHögst\t6");
        list.SetSelectedRow(0);
        list.SubTreeList->Copy();
        const QString text = QApplication::clipboard()->text();
        list.GetRow(0)->GetFont().strikeOut = true;
        QVERIFY(list.GetRow(0)->GetCell(0)->GetFont().strikeOut && text.contains("Mot värk. Högst 6"));
    }
};

TEST_CLASS(TestTreeList)
#include "treelist.moc"
