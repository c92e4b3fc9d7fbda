#include "controls/lists/celltext.h"
#include "controls/lists/minigrids.h"
#include "controls/lists/treelist.h"
#include "controls/popup.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/run/run.h"

namespace {
using Maker = QWidget *(*)();
const QStringList cells{"Dolprov 500 mg", "1+0+1", "2026-12-30", "1234567,50"};

QWidget *Tree()
{
    auto *const list = new TZVTreeList;
    for (const QString &text : cells)
        list->AddColumn(text, 90);
    TZVTreeListRow *const row = list->AddRow();
    for (int column = 0; column < cells.size(); ++column)
        row->GetCell(column)->SetText(cells[column]);
    return list;
}
QWidget *Table()
{
    auto *const table = new QTableWidget(1, int(cells.size()));
    table->setHorizontalHeaderLabels(cells);
    table->verticalHeader()->hide();
    for (int column = 0; column < cells.size(); ++column)
        table->setItem(0, column, new QTableWidgetItem(cells[column]));
    return table;
}
QWidget *QtTree()
{
    auto *const tree = new QTreeWidget;
    tree->setHeaderLabels(cells);
    tree->addTopLevelItem(new QTreeWidgetItem(cells));
    return tree;
}
QWidget *Mini()
{
    auto *const grid = new TZVMiniStringGrid;
    grid->SetColWidths({60, 40, 40, 40});
    for (int column = 0; column < cells.size(); ++column)
        grid->SetText(column, 0, cells[column]);
    return grid;
}
}

class TestCellText : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetLook(MakeScheme(csZRK, {})); }

    void aNumberIsWholeWhereverItIsCut_data()
    {
        QTest::addColumn<Maker>("make");
        QTest::newRow("list") << &Tree;
        QTest::newRow("table") << &Table;
        QTest::newRow("tree of Qt") << &QtTree;
        QTest::newRow("mini") << &Mini;
    }
    void aNumberIsWholeWhereverItIsCut()
    {
        QFETCH(Maker, make);
        const QStringList numbers = cells.join(' ').split(' ');
        for (const bool onPage : {false, true}) {               // one that is wider than the window
            QWidget *const list = make();
            const std::unique_ptr<QWidget> window(onPage ? ScrollPreview(list) : list);
            if (onPage)
                list->setMinimumWidth(300);
            auto *const view = list->findChild<QTreeView *>() ? list->findChild<QTreeView *>() : qobject_cast<QAbstractItemView *>(list);
            auto *const area = onPage ? qobject_cast<QAbstractScrollArea *>(window.get()) : view;
            QWidgetList surfaces{view ? view->viewport() : list};
            for (const QHeaderView *const header : list->findChildren<QHeaderView *>())
                if (header->orientation() == Qt::Horizontal)
                    surfaces << header->viewport();
            window->show();
            for (int width = 60; width < 420; width += 7) {
                window->resize(width, 100);
                for (int at = 0; at <= (area ? area->horizontalScrollBar()->maximum() : 0); at += 13) {
                    if (area)
                        area->horizontalScrollBar()->setValue(at);
                    for (QWidget *const surface : surfaces) {
                        const PaintedTexts painted(*surface);
                        const QString what = QString("%1 wide, at %2: %3").arg(window->width()).arg(at).arg(painted.texts.join('|'));
                        for (const QString &word : painted.texts.join(' ').split(' ', Qt::SkipEmptyParts))
                            QVERIFY2(numbers.contains(word) || !word.contains(QRegularExpression("\\d")), qPrintable(what));
                        const int left = surface->mapTo(window.get(), QPoint()).x();
                        QVERIFY2(!painted.end || (painted.begin + left >= 0 && painted.end + left <= window->width()), qPrintable(what));
                    }
                }
            }
        }
    }

    void aNumberIsWholeAndANameIsReadWithoutIt_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("room");
        QTest::addColumn<QString>("shown");
        const auto add = [](const char *text, const char *room, const char *shown) { QTest::newRow(room) << text << room << shown; };
        // Two letters to choose from were both "…".
        add("Berg_Anna_2026-12-30.pdf", "Berg_Anna_2026-1", "Berg_Anna_…");
        add("2026-12-30_Berg_Anna_svar.pdf", "2026-12-30_Berg_An", "2026-12-30_Berg_An…");
        add("20130512-T011.pdf", "20130512-T01", "…");
        add("Dolprov 500mg", "Dolprov 50", "Dolprov …");
        add("Dolprov 500mg", "Dolprov 500", "Dolprov …");
        add("1+0+1", "1+0", "…");
        add("10 000 IE", "10 0", "…");
        add("10 000 IE till natten", "10 000 IE", "10 000 IE…");
        add("Dolprov 10 000IE", "Dolprov 10 ", "Dolprov …");
        add("1 + 0 + 1", "1 + 0", "…");
        add("1/2 + 0,5 st", "1/2 + ", "…");
        add("1 x 3", "1 x", "…");
        add("5 - 10 ml", "5 - ", "…");
        // These are two numbers.
        add("2026-12-30 09:30", "2026-12-30 09", "2026-12-30 …");
        add("2026-12-30 - 2027-01-05", "2026-12-30 - 2027", "2026-12-30 …");
        add("1  2026-12-30 09:30", "1  2026", "1  …");
        add("VAS1: 3, VAS2: 6", "VAS1: 3, VAS", "VAS1: 3, …");
    }
    void aNumberIsWholeAndANameIsReadWithoutIt()
    {
        QFETCH(QString, text);
        QFETCH(QString, room);
        const QFontMetrics metrics(QApplication::font());
        QTEST(CutText(text, metrics, metrics.horizontalAdvance(room + "…")), "shown");
    }

    // "026-03-2" stood over a narrowed column.
    void aHeadingInANarrowColumnIsCutWithoutItsNumber()
    {
        for (const Maker make : {&Tree, &Table, &QtTree}) {
            const std::unique_ptr<QWidget> list(make());
            list->resize(600, 100);
            for (QHeaderView *const header : list->findChildren<QHeaderView *>())
                for (int width = 20; header->orientation() == Qt::Horizontal && width < 100; width += 3) {
                    for (int column = 0; column < cells.size(); ++column)
                        header->resizeSection(column, width);
                    const QStringList texts = PaintedTexts(*header->viewport()).texts;
                    QCOMPARE(texts.size(), cells.size());
                    for (int column = 0; column < cells.size(); ++column) {
                        QVERIFY2(header->fontMetrics().horizontalAdvance(texts[column]) <= header->sectionSize(column), qPrintable(texts[column]));
                        for (const QString &word : texts[column].split(' '))
                            QVERIFY2(cells.join(' ').split(' ').contains(word) || !word.contains(QRegularExpression("\\d")), qPrintable(word));
                    }
                }
        }
    }

    // It says when the version that is read was written, or which dose is chosen.
    void aDropDownCutsNoNumber()
    {
        const QString text = "1  2026-12-30 09:30  AB";
        TZVDropFormLabel label;
        label.setText(text);
        QComboBox choice;
        choice.addItem(text);
        for (QWidget *const each : std::initializer_list<QWidget *>{&label, &choice})
            for (int width = 60; width < 200; width += 3) {
                each->resize(width, 24);
                const PaintedTexts painted(*each);
                QVERIFY2(painted.end <= width, qPrintable(painted.texts.join('|')));
                for (const QString &word : painted.texts.join(' ').split(' ', Qt::SkipEmptyParts))
                    QVERIFY2(text.split(' ').contains(word) || !word.contains(QRegularExpression("\\d")), qPrintable(word));
            }
    }

    // Half of what was moved would be old.
    void aPageThatIsScrolledPaintsItsListsAnew()
    {
        QWidget *const list = Tree();
        const std::unique_ptr<QScrollArea> page(ScrollPreview(list));
        list->setMinimumWidth(400);
        page->resize(200, 100);
        page->show();
        QVERIFY(QTest::qWaitForWindowExposed(page.get()));
        struct : QObject {
            bool eventFilter(QObject *, QEvent *event) override
            {
                if (event->type() == QEvent::Paint)
                    region += static_cast<QPaintEvent *>(event)->region();
                return false;
            }
            QRegion region;
        } painted;
        QWidget *const surface = list->findChild<QTreeView *>()->viewport();
        surface->installEventFilter(&painted);
        page->horizontalScrollBar()->setValue(20);
        QApplication::processEvents();
        QCOMPARE(painted.region.boundingRect().width(), page->viewport()->width());
    }
};

TEST_CLASS(TestCellText)
#include "celltext.moc"
