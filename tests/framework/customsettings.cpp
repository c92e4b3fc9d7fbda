#include "framework/customsettings.h"
#include "tests/support/run/run.h"

class TestCustomSettings : public QObject {
    Q_OBJECT

private slots:
    void defaultsAndWhatIsStored()
    {
        TRegItem root("settings");
        const TZVCustomSettings settings(&root, "dbUser\\Module\\miLab");
        QCOMPARE(settings.ReadInteger("Days", 30), 30);
        settings.WriteString("Days", "x");
        QCOMPARE(settings.ReadInteger("Days", 30), 30);     // a text that is no number
        settings.WriteInteger("Days", 7);
        settings.WriteString("Shown", "-1");
        settings.WriteColor("Colour", QColor(1, 2, 3));
        settings.WriteStrings("List", {"a", "b"});
        TZVVarArray list{"old"};
        settings.ReadStrings("List", list);
        QCOMPARE(list, TZVVarArray({"a", "b"}));
        settings.ReadStrings("None", list);
        QVERIFY(list.isEmpty());
        QCOMPARE(settings.ReadInteger("Days", 30), 7);
        QCOMPARE(settings.ReadBool("Shown", false), true);
        QCOMPARE(settings.ReadInteger("Colour", 0), 0x030201);
        QCOMPARE(settings.ReadColor("Colour", Qt::black), QColor(1, 2, 3));
        settings.WriteInteger("Colour", int(0xFF000008));   // a colour of another desktop
        QCOMPARE(settings.ReadColor("Colour", Qt::black), QColor(Qt::black));
        QCOMPARE(TZVCustomSettings(nullptr).ReadString("Any", "standard"), "standard");
    }

    void onlyWhatWasChosenIsWritten()
    {
        TRegItem root("settings");
        const TZVCustomSettings node(&root, TZVFramesetSettings::path);
        auto frame = node.Read<TZVFramesetSettings>();
        QVERIFY(frame.saveOnExit && frame.slideWidth == 170 && frame.colorSchema == csZRK);
        node.Write(frame);
        QVERIFY(!root.IsModified());
        frame.slideWidth = 200;
        frame.colorSchema = csZRK_Flat;
        node.Write(frame);
        QCOMPARE(node.GetNode()->Count(), 2);
        QCOMPARE(node.ReadInteger("ColorSchema", -1), int(csZRK_Flat));
        frame.slideWidth = 170;             // back to the default is a choice too
        node.Write(frame);
        QCOMPARE(node.Read<TZVFramesetSettings>().slideWidth, 170);
        node.WriteString("ColorSchema", "csXPTheme");
        QCOMPARE(node.Read<TZVFramesetSettings>().colorSchema, csXPTheme);
        node.WriteString("ColorSchema", "99");
        QCOMPARE(node.Read<TZVFramesetSettings>().colorSchema, csZRK);
    }

    void listsAndUnits()
    {
        TRegItem root("settings");
        const TZVCustomSettings node(GetModuleFramesetSettingsNode(&root));
        auto user = node.Read<TUserModFramesetSettings>();
        user.hidedModules = {2, 14};
        node.Write(user);
        QCOMPARE(root.FindItem("dbUser\\Module\\Frameset\\HidedModules")->GetValueAsString(), "2;14");
        QCOMPARE(node.Read<TUserModFramesetSettings>().hidedModules, QList<int>({2, 14}));
        user.hidedModules.clear();
        node.Write(user);
        QVERIFY(node.Read<TUserModFramesetSettings>().hidedModules.isEmpty());

        QCOMPARE(TUserModFramesetSettings::GetDefaultCaseBookID(&root, UnitID(3)), CaseBookID(-1));
        TUserModFramesetSettings::SetDefaultCaseBookID(&root, UnitID(3), patientAdministration);
        QCOMPARE(TUserModFramesetSettings::GetDefaultCaseBookID(&root, UnitID(3)), patientAdministration);
        QCOMPARE(TUserModFramesetSettings::GetDefaultCaseBookID(&root, UnitID(4)), CaseBookID(-1));
        QVERIFY(root.FindItem("dbUser\\Module\\Frameset\\UnitID_3\\DefaultCasebookID"));
    }
};

TEST_CLASS(TestCustomSettings)
#include "customsettings.moc"
