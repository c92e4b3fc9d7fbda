#include "core/session/colours.h"
#include "core/base/files.h"
#include "tests/support/run/run.h"

class TestColours : public QObject {
    Q_OBJECT

private slots:
    void contrast()
    {
        // Unchanged tells a caller that the text can be read there.
        QCOMPARE(ContrastColor(Qt::black, Qt::white, 100), QColor(Qt::black));
        QCOMPARE(ContrastColor(Qt::white, Qt::black, 100), QColor(Qt::white));
        for (const QColor &reference : {QColor("#EEF1F3"), QColor("#808080"), QColor("#7F7F7F"), QColor("#101010"), QColor("#FFFF00")}) {
            const QColor moved = ContrastColor(reference, reference, 100);
            QVERIFY(std::abs(qGray(moved.rgb()) - qGray(reference.rgb())) >= 100);
        }
        QVERIFY(ContrastColor(Qt::gray, Qt::gray, 255).isValid());      // cannot be reached, and ends
        QCOMPARE(GrayColor(QColor(10, 20, 31)), QColor(20, 20, 20));
    }

    void numbersHaveRedInTheLowByte()
    {
        QCOMPARE(IntToColor(0x00FF8040), QColor(0x40, 0x80, 0xFF));
        QCOMPARE(IntToColor(int(0xFF000005)), QGuiApplication::palette().color(QPalette::Base));
    }

    void theUsersOwnColours()
    {
        TZVFramesetColor colours;
        const QColor usual = colours.Div().GetHighLightTextColor();
        QVERIFY(!colours.LoadColorFile());
        QCOMPARE(colours.GetColorSchema(), csZRK);

        QDir().mkpath(GetUserDataFolder());
        QFile file(GetUserDataFolder() + "color.TXT");
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write("GridLine = #123456\r\nMyWorkTab=0x0000FF\r\nWindowTextHigLight=#FFFFF0\r\nNobody=#111111\r\nInfo=a colour\r\n");
        file.close();
        QVERIFY(colours.LoadColorFile());
        QCOMPARE(colours.GetColorSchema(), csCustom);
        QCOMPARE(colours.Div().GetGridLineColor(), QColor("#123456"));
        QCOMPARE(colours.Workspace(1).GetTabColor(), QColor(255, 0, 0));
        // Warnings that nobody could see on white are written in the text colour.
        QCOMPARE(colours.Div().GetHighLightTextColor(), colours.Div().GetInfoTextColor());

        colours.SetColorSchema(csZRK);
        QCOMPARE(colours.Div().GetHighLightTextColor(), usual);
        file.remove();
    }
};

TEST_CLASS(TestColours)
#include "colours.moc"
