#include "shell/overviews/overviewlayout.h"
#include "core/base/error.h"
#include "tests/support/run/run.h"

namespace {
QString Places(const OverviewLayout &layout)
{
    QStringList places;
    for (const OverviewPanel &panel : layout.panels)
        places << QString("%1:%2,%3").arg(panel.number).arg(panel.place.x()).arg(panel.place.y());
    return places.join(' ');
}
}

class TestOverviewLayout : public QObject {
    Q_OBJECT

private slots:
    void comesBackAsItWasWritten()
    {
        OverviewLayout layout{.margins = {1, 2, 3, 4}, .size = {800, 600}, .borders = true, .icons = true};
        layout.panels = {{.number = 1, .place = {10, 20, 200, 100}, .parameters = "a;b#c", .module = miWebBrowser},
                         {.number = 2, .place = {220, 20, 200, 100}, .spaceL = 10.5, .panelL = 1, .module = miToDo}};
        const QString text = "2;1;3;4#800;600#1;0;1#1;20;10;200;100;0;0;0;0;0;a¤3Bb¤23c;105#2;20;220;200;100;10.5;0;1;0;0;;103#";
        QCOMPARE(layout.GetText(), text);
        for (const QString &stored : {text, QString(text).replace('.', ',')})      // as desks with a decimal comma have written it
            QCOMPARE(OverviewLayout::FromText(stored).panels, layout.panels);
        QCOMPARE(OverviewLayout::FromText({}).panels.size(), 0);
        for (const char *const damaged : {"1;2;3;4#;#", "0;0;0;0#8;6#0;0;0#1;x;10;200;100;0;0;0;0;0;;0#", "ovJournal"})
            QVERIFY_THROWS_EXCEPTION(ConvertError, OverviewLayout::FromText(damaged));
    }

    void isSortedByColumns_data()
    {
        QTest::addColumn<QList<QPoint>>("drawn");
        QTest::addColumn<QString>("sorted");
        QTest::newRow("first the upper left one") << QList<QPoint>{{200, 0}, {0, 100}, {0, 0}} << "1:0,0 2:0,100 3:200,0";
        QTest::newRow("nothing further up than the first") << QList<QPoint>{{0, 100}, {200, 0}} << "1:0,100 2:200,100";
        QTest::newRow("far away") << QList<QPoint>{{20000, 20000}, {30000, 0}} << "1:20000,20000 2:30000,20000";
    }
    void isSortedByColumns()
    {
        QFETCH(QList<QPoint>, drawn);
        QFETCH(QString, sorted);
        OverviewLayout layout{.size = {800, 600}};
        for (const QPoint &at : drawn)
            layout.panels << OverviewPanel{.place = {at, QSize(100, 50)}};
        layout.Sort();
        QCOMPARE(Places(layout), sorted);
    }

    void findsNeighbours()
    {
        OverviewLayout layout{.size = {500, 400}};
        layout.panels = {{.place = {10, 20, 200, 100}}, {.place = {220, 23, 200, 100}}, {.place = {10, 130, 200, 100}}, {.place = {220, 236, 200, 100}}};
        layout.Sort();
        QCOMPARE(Places(layout), "1:10,20 2:10,130 3:220,23 4:220,236");
        QStringList links;
        for (const OverviewPanel &panel : layout.panels)
            links << QString("%1+%2 %3+%4").arg(panel.panelL).arg(panel.spaceL).arg(panel.panelT).arg(panel.spaceT);
        // The last one begins below the panel at its left.
        QCOMPARE(links, QStringList({"0+0 0+0", "0+0 1+10", "1+10 0+0", "0+0 3+113"}));
        QCOMPARE(layout.margins, QMargins(10, 20, 80, 64));
    }

    void growsWithItsArea()
    {
        OverviewLayout layout{.size = {420, 220}};
        layout.panels = {{.place = {10, 10, 190, 200}}, {.place = {210, 10, 200, 200}}};
        layout.Sort();
        layout.panels << OverviewPanel{.place = {210, 10, 100, 100}};           // drawn later: it has no number, and none has it as neighbour
        const QList<QRect> places = layout.ScaledTo({820, 420});
        QCOMPARE(places, QList<QRect>({{10, 10, 380, 400}, {400, 10, 410, 400}, {210, 10, 200, 200}}));
        QCOMPARE(layout.ScaledTo({20, 420})[1], layout.panels[1].place);       // no room to speak of
    }

    void warningsGetTheirHeightBeforeOthers_data()
    {
        constexpr int drawn = -1;
        QTest::addColumn<QList<int>>("needs");              // three panels of 100 pixels; the first one warns
        QTest::addColumn<QList<int>>("heights");
        QTest::newRow("room for all") << QList{100, 20, drawn} << QList{100, 100, 100};
        QTest::newRow("from one with little to show") << QList{130, 30, drawn} << QList{130, 70, 100};
        QTest::newRow("from all") << QList{140, drawn, drawn} << QList{140, 80, 80};
        QTest::newRow("all that there is") << QList{500, drawn, 300} << QList{152, 74, 74};
        QTest::newRow("others only what is left over") << QList{50, 170, drawn} << QList{50, 150, 100};
    }
    void warningsGetTheirHeightBeforeOthers()
    {
        QFETCH(QList<int>, needs);
        QFETCH(QList<int>, heights);
        QList<QRect> places{{10, 250, 200, 100}, {10, 10, 200, 100}, {230, 10, 200, 340}, {12, 130, 200, 100}};
        const QRect beside = places[2];
        ShareColumns(places, {{needs[2]}, {needs[0], true}, {500, true}, {needs[1]}});
        QCOMPARE(QList({places[1].height(), places[3].height(), places[0].height()}), heights);
        QCOMPARE(places[1].top(), 10);
        QCOMPARE(places[3].top(), places[1].bottom() + 21);
        QCOMPARE(places[0].top(), places[3].bottom() + 21);
        QCOMPARE(places[2], beside);
        // In a small window each keeps a line, in which "more..." can stand.
        QList<QRect> small{{0, 0, 200, 38}, {0, 68, 200, 60}, {0, 158, 200, 38}};
        ShareColumns(small, {{needs[0], true}, {needs[1]}, {needs[2]}});
        for (const QRect &place : small)
            QVERIFY(place.height() >= 42);
    }
};

TEST_CLASS(TestOverviewLayout)
#include "overviewlayout.moc"
