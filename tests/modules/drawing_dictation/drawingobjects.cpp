#include "core/facade/draw.h"
#include "core/session/ask.h"
#include "tests/support/drawdesk.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
// An image by itself, with the settings that an editor would give it.
struct Board {
    explicit Board(int image = 1, bool viewOnly = false) : canvas(Ask(&IDraw::GetImage, image), settings, viewOnly) { canvas.show(); }

    void Use(int tool)
    {
        settings->tool = tool;
        canvas.DeselectAll();
        canvas.ToolChanged();
    }
    TDrawGraphic *Draw(int tool, const QList<QPoint> &places)
    {
        Use(tool);
        Stroke(canvas, places);
        TDrawGraphic *const drawn = canvas.Current();
        Use(dtSelect);
        return drawn;
    }
    void Key(Qt::Key key, Qt::KeyboardModifiers keys = {}) { QTest::keyClick(canvas.Image, key, keys); }
    void Menu(const char *name) { canvas.findChild<QAction *>(name)->trigger(); }
    Recordset Saved() const
    {
        Recordset items = Ask(&IDraw::NewDrawing)[2];
        canvas.SaveItems(items);
        items.First();
        return items;
    }
    QString Load(const QString &xml)
    {
        Recordset items = Ask(&IDraw::NewDrawing)[2];
        items.Append();
        items.Set("ImageID", canvas.imageID);
        items.Set("ItemXML", xml);
        items.Post();
        return canvas.LoadItems(items);
    }

    const std::shared_ptr<TDrawGraphicSettings> settings = std::make_shared<TDrawGraphicSettings>();
    TFrameDrawImage canvas;
};

QString ItemText(int type, const QString &points, const QString &kind)
{
    return QString("<DrawItem DrawVersion='2' ItemType='%1'><Graphic Color='$80FF0000' %2><%3/></Graphic></DrawItem>").arg(type).arg(points, kind);
}
}

class TestDrawingObjects : public QObject {
    Q_OBJECT
    std::unique_ptr<DrawDesk> desk;

private slots:
    void init() { desk = std::make_unique<DrawDesk>(); }
    void cleanup() { desk.reset(); }

    void everyKindLooksTheSameAfterReopening()
    {
        Board board(3);
        board.settings->symbolID = 1;
        board.settings->symbolRotate = 1;
        board.settings->color = Qt::blue;
        board.settings->alpha = 200;
        board.settings->areaPattern = 36;
        for (int x = 20; const int tool : {0, 1, 2, 3, 4, 5, 6, 7, 8, 10, 20, 30, 31}) {
            board.settings->penStyle = tool % 4;
            const QImage before = board.canvas.Composition();
            board.Use(tool);
            Stroke(board.canvas, {{x + 40, 380}, {x + 45, 330}, {x, 310}});
            QTest::keyClicks(board.canvas.Image, "<a & \"b\">");
            QVERIFY2(board.canvas.Composition() != before, qPrintable(QString::number(tool)));
            x += 50;
        }
        board.Draw(dtAreaRectangle, {{100, 20}, {200, 60}});
        Stroke(board.canvas, {{150, 40}});
        Stroke(board.canvas, {{200, 60}, {170, 90}}, Qt::ControlModifier);
        const QPainterPath turned = board.canvas.Current()->path;
        QVERIFY(turned.contains(QPointF(169, 85)) && !turned.contains(QPointF(198, 58)));       // the corner has followed the mouse
        Board again(3);
        again.settings->penWidth = 24;
        QCOMPARE(again.canvas.LoadItems(board.Saved()), "");
        QCOMPARE(again.canvas.Items().size(), 14);
        QVERIFY(again.canvas.Composition() == board.canvas.Composition());
        QVERIFY(!again.canvas.Current() && again.settings->penWidth == 24 && again.settings->color == Qt::black);
        QCOMPARE(again.Saved().Save(), board.Saved().Save());
    }

    void pointsAreStoredInLinesOf76()
    {
        Board board;
        QList<QPoint> places;
        for (int i = 0; i < 14; ++i)
            places << QPoint(10 + 5 * i, 10 + i % 2);
        for (const int tool : {dtFreePen, dtFreeArea}) {
            const QString text = DrawItemFromText(board.Draw(tool, places)->SaveToXML().itemXML).Graphic().PointsB64();
            QCOMPARE(text.size(), 78);
            QVERIFY(text.endsWith("\r\n"));
        }
        TDrawGraphic *const box = board.Draw(dtRectangle, {{10, 20}, {50, 50}});
        box->startPoint = {10.9, -20.9};
        box->endPoint = {40000, 50};
        const auto item = DrawItemFromText(box->SaveToXML().itemXML);
        QVERIFY(!item.Graphic().HasAttribute("Rotation") && !item.HasAttribute("Comment"));
        const TDrawPen read(item);
        QCOMPARE(QLineF(read.startPoint, read.endPoint), QLineF(10, -20, -25536, 50));
    }

    void olderAndForeignItemsAreRead()
    {
        Board board;
        QCOMPARE(board.Load(ItemText(3, "Points='00A01400B028'", "Pen DrawType='3' Width='4' Style='0'")), "");
        QCOMPARE(board.Load(ItemText(6, "Points='00A014B'", "Area DrawType='6' Pattern='8' PainMin='-1' PainMax='-1' PainKind='0'")), "");
        QCOMPARE(board.Load(ItemText(30, "Points='00A014'", "Tens Frequency='150' Pulse='1' Intensity='2' Mode='3' Minutes='4' X2='123,125' Y2='10.5'")), "");
        const auto &items = board.canvas.Items();
        QCOMPARE(QLineF(items[0]->startPoint, items[0]->endPoint), QLineF(10, 20, 11, 40));
        QCOMPARE(items[0]->color, qRgba(255, 0, 0, 128));
        QCOMPARE(DrawItemFromText(items[0]->SaveToXML().itemXML).DrawVersion(), 4);
        QCOMPARE(DrawItemFromText(items[1]->SaveToXML().itemXML).Graphic().Area().Pattern(), 9);
        QCOMPARE(dynamic_cast<TDrawTens &>(*items[2]).Second(), QPointF(123.125, 10.5));
        QCOMPARE(items[2]->SaveToXML().displayStr, "Tens#DRAW#150 Hz, 1 µs, 2 mA, Random, 4 min");
    }

    void textIsTypedOnTheImage()
    {
        Board board;
        board.Use(dtText);
        Stroke(board.canvas, {{100, 100}});
        const auto &text = dynamic_cast<TDrawText &>(*board.canvas.Current());
        QTest::keyClicks(board.canvas.Image, "ab");
        board.Key(Qt::Key_Return);
        QTest::keyClicks(board.canvas.Image, "x");
        QCOMPARE(text.text, " ab");
        board.Use(dtSelect);
        Stroke(board.canvas, {{105, 105}});
        MouseOn(board.canvas, QEvent::MouseButtonDblClick, {105, 105});
        MouseOn(board.canvas, QEvent::MouseButtonRelease, {105, 105});
        QInputMethodEvent composed;
        composed.setCommitString("å");
        QApplication::sendEvent(board.canvas.Image, &composed);
        for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Left, Qt::Key_Backspace, Qt::Key_Home, Qt::Key_Backspace, Qt::Key_Delete, Qt::Key_Shift})
            board.Key(key);
        QCOMPARE(text.text, "aå");
    }

    void onlyTheNewSmallShapeIsDiscarded()
    {
        Board board;
        board.Load(ItemText(6, "Points='00A00A00F00F'", "Area DrawType='6' Pattern='-1' PainMin='-1' PainMax='-1' PainKind='0'"));
        QVERIFY(board.Draw(dtFreePen, {{100, 100}, {109, 130}}));
        QVERIFY(!board.Draw(dtFreePen, {{200, 100}, {209, 109}}));
        Stroke(board.canvas, {{12, 12}});
        QCOMPARE(board.canvas.Current(), board.canvas.Items()[0].get());
        QCOMPARE(board.canvas.Items().size(), 2);
    }

    void shapesAreMovedResizedAndGivenBack()
    {
        Board board;
        board.Draw(dtRectangle, {{200, 150}, {100, 100}});
        const auto bounds = [&] { return board.canvas.Current()->path.boundingRect(); };
        QSignalSpy changes(&board.canvas, &TFrameDrawImage::Change);
        Stroke(board.canvas, {{120, 100}});
        board.Key(Qt::Key_Right);
        board.Key(Qt::Key_Right, Qt::ControlModifier);
        QCOMPARE(bounds(), QRectF(103, 100, 103, 50));
        Stroke(board.canvas, {{103, 100}, {-50, 90}});          // the mouse does not leave the image
        QCOMPARE(bounds(), QRectF(0, 90, 206, 60));
        Stroke(board.canvas, {{206, 150}, {103, 300}}, Qt::ControlModifier);
        QVERIFY(board.canvas.Current()->rotation);
        board.Menu("mnuUndo");
        QCOMPARE(bounds(), QRectF(100, 100, 100, 50));
        QCOMPARE(TDrawPen(DrawItemFromText(board.canvas.Current()->SaveToXML().itemXML)).path.boundingRect(), bounds());
        QCOMPARE(changes.size(), 6);

        board.Draw(dtLine, {{7, 300}, {7, 400}});
        Stroke(board.canvas, {{7, 330}});
        for (const auto [key, x] : {std::pair(Qt::Key_Left, 4), {Qt::Key_Left, 4}, {Qt::Key_Right, 7}}) {
            board.Key(key);
            QCOMPARE(bounds().x(), x);
        }
        Stroke(board.canvas, {{7, 400}, {50, 420}});
        QCOMPARE(QLineF(board.canvas.Current()->startPoint, board.canvas.Current()->endPoint), QLineF(7, 300, 50, 420));

        board.Draw(dtFreeArea, {{300, 300}, {400, 300}, {400, 350}});
        Stroke(board.canvas, {{390, 320}});
        Stroke(board.canvas, {{350, 300}, {360, 280}, {370, 250}});
        QCOMPARE(bounds(), QRectF(300, 250, 100, 100));
    }

    void theUpperOneIsSelected()
    {
        Board board;
        const TDrawGraphic *const lower = board.Draw(dtAreaRectangle, {{100, 100}, {200, 200}}),
            *const upper = board.Draw(dtAreaEllipse, {{120, 120}, {220, 220}});
        Stroke(board.canvas, {{170, 170}});
        QCOMPARE(board.canvas.Current(), upper);
        board.Menu("mnuSendToBack");
        Stroke(board.canvas, {{500, 500}});
        QVERIFY(!board.canvas.Current());
        Stroke(board.canvas, {{170, 170}});
        QCOMPARE(board.canvas.Current(), lower);

        Board viewed(1, true);
        viewed.canvas.LoadItems(board.Saved());
        Stroke(viewed.canvas, {{170, 170}, {300, 300}});
        viewed.Key(Qt::Key_Left);
        viewed.Key(Qt::Key_Delete);
        viewed.Menu("mnuSendToBack");
        QVERIFY(viewed.canvas.Current());
        QCOMPARE(viewed.Saved().Save(), board.Saved().Save());
    }

    void electrodesMoveByThemselves()
    {
        Board board;
        board.Draw(dtTens, {{100, 100}});
        const auto places = [&] { return QLineF(board.canvas.Current()->startPoint, dynamic_cast<TDrawTens &>(*board.canvas.Current()).Second()); };
        Stroke(board.canvas, {{140, 140}, {150, 150}, {240, 160}});
        QCOMPARE(places(), QLineF(100, 100, 230, 150));
        Stroke(board.canvas, {{110, 110}, {110, 210}});
        QCOMPARE(places(), QLineF(100, 200, 230, 150));
        board.Menu("mnuUndo");
        QCOMPARE(places(), QLineF(100, 100, 130, 130));
    }

    void needlesSitOnTheirPoints_data()
    {
        QTest::addColumn<bool>("large");
        QTest::addColumn<int>("direction");
        QTest::newRow("small") << false << 0;
        QTest::newRow("large, right") << true << 2;
    }
    void needlesSitOnTheirPoints()
    {
        QFETCH(bool, large);
        QFETCH(int, direction);
        Board board(3);
        board.settings->largeNeedles = large;
        board.settings->needleArrowDirection = direction;
        const auto &needle = dynamic_cast<TDrawNeedle &>(*board.Draw(dtNeedle, {{500, 160}}));
        QCOMPARE(needle.Tip(), QPointF(512, 168));
        QCOMPARE(needle.SaveToXML().displayStr, "Needle#DRAW#LI 4, Manual, 30 min.");
        const QPoint body = needle.path.boundingRect().center().toPoint();
        Stroke(board.canvas, {body, body + QPoint(-130, 50)});
        board.Key(Qt::Key_Left);
        QCOMPARE(needle.Label(), "PC 6");
        QCOMPARE(needle.Tip(), QPointF(375, 212));
        board.settings->freeNeedle = true;
        QCOMPARE(board.Draw(dtNeedle, {{300, 200}})->SaveToXML().displayStr, "Needle#DRAW#Free, Manual, 30 min.");

        Board other(3);             // of somebody who has the other size
        other.settings->largeNeedles = !large;
        other.canvas.LoadItems(board.Saved());
        QCOMPARE(dynamic_cast<TDrawNeedle &>(*other.canvas.Items()[0]).Tip(), QPointF(375, 212));
        QCOMPARE(dynamic_cast<TDrawNeedle &>(*other.canvas.Items()[1]).Tip(), QPointF(300, 200));
    }

    void aSymbolThatCameLaterIsFetchedOnce()
    {
        const size_t known = SymbolDataSet().size();
        desk->clinic.Run("INSERT INTO DrawSymbol (SymbolID, Name, SymbolType, Active, Symbol) SELECT 9, 'Nytt', 0, 1, Symbol "
                         "FROM DrawSymbol WHERE SymbolID = 3");
        Answers answers;
        Board board;
        for (const int id : {9, 9, 77}) {
            board.settings->symbolID = id;
            board.Draw(dtSymbol, {{100, 100}});
        }
        QCOMPARE(SymbolDataSet().size(), known + 1);
        QCOMPARE(board.canvas.Items()[1]->path.boundingRect(), QRectF(100, 100, 35, 15));
        QCOMPARE(answers.texts, QStringList{"Error finding Symbol with SymbolID = 77"});
    }
};

TEST_CLASS(TestDrawingObjects)
#include "drawingobjects.moc"
