#include "core/session/settings.h"
#include <sys/resource.h>
#include <csignal>
#include "core/base/ansi.h"
#include "core/base/compress.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/session/codepage.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/run.h"

class TestSettings : public QObject {
    Q_OBJECT

    std::shared_ptr<FakeFrameSet> server_;
    TUserRec user_{.host = "localhost", .userID = UserDataID(100012), .unitID = UnitID(3)};

    TZVSettings Store()
    {
        TZVSettings store;
        store.SetUserRec(user_);
        return store;
    }

private slots:
    void init()
    {
        server_ = std::make_shared<FakeFrameSet>();
        CoFrameSet::Provide([this](const QString &) { return server_; });
        QDir(GetUserDataFolder()).removeRecursively();
        QDir(GetCommonDataFolder()).removeRecursively();
    }
    void cleanupTestCase() { CoFrameSet::Provide({}); }

    void theWorkstationNamesItsCodePage()
    {
        const std::unique_ptr<TRegItem> root = TZVSettings().LoadItem("Common", true);
        root->GetItem("Common\\CodePage")->SetValue("WINDOWS-1257");
        TZVSettings().SaveAll(*root);
        ApplyCodePageSetting();
        QCOMPARE(ToAnsi("ā"), "\xE2");
    }

    void pathsAndIndexes()
    {
        TRegItem root("settings");
        QVERIFY(!root.FindItem("dbUser\\Module"));
        bool create = false;
        QVERIFY(!root.GetItem("dbUser\\Module", create));
        create = true;
        TRegItem *const lab = root.GetItem("dbUser\\Module\\miLab", create);
        QVERIFY(create);
        QVERIFY(!root.IsModified());
        QCOMPARE(root.GetItem("DBUSER\\\\module\\MILAB\\", create), lab);
        QVERIFY(!create);
        QCOMPARE(root.FindItem(""), &root);
        for (int i = 0; i < 3; i++)
            QCOMPARE(root.GetItem("list\\cmd[]")->Name(), QString("cmd[%1]").arg(i));
        root.DeleteItem("list\\cmd[1]");
        QCOMPARE(root.GetItem("list\\cmd[]")->Name(), "cmd[3]");        // a number that others may still mention is not given again
        QVERIFY(root.FindItem("list")->IsModified());
    }

    void onlyARealChangeMarksTheBranch()
    {
        TRegItem root("settings");
        TRegItem *const item = root.GetItem("dbUser\\Frameset\\SlideWidth");
        item->SetValue(170);
        QCOMPARE(item->DataType(), sdInteger);
        QVERIFY(root.IsModified() && root.FindItem("dbUser")->IsModified());
        for (TRegItem *i = item; i; i = i->Parent())
            i->SetModified(false);
        item->SetValue("170");
        item->SetDataType(sdInteger);
        QVERIFY(!root.IsModified());
        const std::unique_ptr<TRegItem> copy = root.CloneItem("dbUser\\Frameset");
        copy->GetItem("SlideWidth")->SetValue(200);
        QCOMPARE(item->Value().toInt(), 170);
        QVERIFY(copy->IsModified() && !root.IsModified());
        QCOMPARE(root.CloneItem("dbUser\\Module\\miLab")->Name(), "miLab");
    }

    void lists()
    {
        TRegItem root("settings");
        TZVVarArray values{1};
        QVERIFY(!root.ReadValueList("none", values) && values.isEmpty());
        root.WriteValueList("list", {"a", 5, "b;c"});
        QVERIFY(root.ReadValueList("list", values));
        QCOMPARE(values, TZVVarArray({"a", "5", "b", "c"}));
        root.WriteValueList("list", {});
        QVERIFY(root.ReadValueList("list", values) && values.isEmpty());
        QCOMPARE(root.ReadValueList("none", "-1;7"), QList<int>({-1, 7}));
        const std::pair<QVariant, bool> truths[] = {{1, true}, {0, false}, {"-1", true}, {"0", false}, {"True", true}, {"false", false}, {true, true}};
        for (const auto &[value, truth] : truths)
            QCOMPARE(SettingToBool(value, !truth), truth);
        QVERIFY(SettingToBool({}, true) && !SettingToBool("perhaps", false));
    }

    void everyValueComesBack_data()
    {
        QTest::addColumn<QVariant>("value");
        QTest::newRow("text") << QVariant("Holm & <Per>\r\n\tÅsa \"x\"  ");
        QTest::newRow("empty") << QVariant("");
        QTest::newRow("control characters") << QVariant(QString("a\1b") + QChar(0xFFFF));
        QTest::newRow("number") << QVariant(-7);
        QTest::newRow("bytes") << QVariant(QByteArray("\0\xFF\r", 3));
        QTest::newRow("emoji") << QVariant(QString::fromUtf8("\xF0\x9F\x92\x8A"));
    }
    void everyValueComesBack()
    {
        QFETCH(QVariant, value);
        for (const char *branch : {"dbUser", "IniUser", "User", "Common"}) {
            TRegItem root("settings");
            root.GetItem(QString(branch) + "\\Module\\x")->SetValue(value);
            Store().SaveAll(root);
            QVERIFY(!root.FindItem(branch)->IsModified());
            const auto read = Store().LoadItem(branch, true);
            const TRegItem *const item = read->FindItem(QString(branch) + "\\Module\\x");
            QVERIFY(item);
            QCOMPARE(item->Value().toByteArray(), value.toByteArray());
            QCOMPARE(item->DataType(), root.FindItem(QString(branch) + "\\Module\\x")->DataType());
            QCOMPARE(Store().LoadItem(QString(branch) + "\\Module", false)->GetChild(0)->Name(), "x");
        }
    }

    void usersHaveTheirOwnAndShareTheCommon()
    {
        TRegItem root("settings");
        root.GetItem("dbUser\\x")->SetValue(1);
        root.GetItem("dbCommon\\x")->SetValue(2);
        Store().SaveAll(root);
        user_.userID = UserDataID(100013);
        QVERIFY(!Store().LoadAll()->FindItem("dbUser\\x"));
        QCOMPARE(Store().LoadAll()->FindItem("dbCommon\\x")->Value().toInt(), 2);
        QCOMPARE(LoadSettingsForUser({.host = "localhost", .userID = UserDataID(100012)}, "dbUser", false)->FindItem("x")->Value().toInt(), 1);
        user_.userID = UserDataID(100012);
    }

    void oneFailingStoreDoesNotStopTheOthers()
    {
        TRegItem root("settings");
        for (const char *path : {"dbUser\\x", "dbCommon\\x", "IniUser\\x"})
            root.GetItem(path)->SetValue(1);
        server_->onSave = [](const QString &branch) {
            if (branch == "dbUser")
                throw FacadeError(15, "No");
        };
        QVERIFY_THROWS_EXCEPTION(FacadeError, Store().SaveAll(root));
        QVERIFY(root.FindItem("dbUser")->IsModified());
        QVERIFY(!root.FindItem("dbCommon")->IsModified() && !root.FindItem("IniUser")->IsModified());
        QVERIFY(Store().LoadAll()->FindItem("IniUser\\x"));
        server_->onSave = {};
        Store().SaveAll(root);
        QVERIFY(Store().LoadAll()->FindItem("dbUser\\x"));
    }

    void aDamagedBranchIsReportedAndNotWrittenOver()
    {
        const QByteArray good = Deflate("<item name='dbUser' type='4'/>");
        const QByteArray evil = "<!DOCTYPE item [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><item name='dbUser' type='4' value='&x;'/>";
        for (const QByteArray &damaged : {good.left(good.size() - 6), Deflate("<item name='dbUser' type='4'>"), Deflate(evil), QByteArray()}) {
            server_->branches[{"dbUser", 100012}] = damaged;
            QVERIFY_THROWS_EXCEPTION(SettingsError, Store().LoadItem("dbUser", true));
            int reported = 0;
            SetErrorHandler([&](QObject *, std::exception_ptr) { reported++; });
            TZVSettings store = Store();
            TRegItem *const root = store.LoadAll();
            SetErrorHandler({});
            QCOMPARE(reported, 1);
            root->GetItem("dbUser\\x")->SetValue(1);
            QVERIFY_THROWS_EXCEPTION(SettingsError, store.SaveAll(*root));
            QCOMPARE((server_->branches[{"dbUser", 100012}]), damaged);
        }
    }

    void aDamagedFileIsReportedOnceAndSetAside()
    {
        TRegItem root("settings");
        root.GetItem("IniUser\\x")->SetValue(1);
        Store().SaveAll(root);
        QFile file(GetUserDataFolder() + "iniuser.xml");
        QVERIFY(file.resize(20));
        QVERIFY_THROWS_EXCEPTION(SettingsError, Store().LoadItem("IniUser", true));
        QCOMPARE(QFileInfo(file.fileName() + ".damaged").size(), 20);
        root.GetItem("IniUser\\x")->SetValue(2);
        Store().SaveAll(root);
        QCOMPARE(Store().LoadItem("IniUser", true)->FindItem("IniUser\\x")->Value().toInt(), 2);
    }

    void aFullDiskLeavesTheFormerFile()
    {
        TRegItem root("settings");
        root.GetItem("IniUser\\x")->SetValue(1);
        Store().SaveAll(root);
        root.GetItem("IniUser\\x")->SetValue(2);
        {
            signal(SIGXFSZ, SIG_IGN);
            rlimit usual;
            getrlimit(RLIMIT_FSIZE, &usual);
            const auto end = qScopeGuard([&] { setrlimit(RLIMIT_FSIZE, &usual); });
            const rlimit full{0, usual.rlim_max};
            setrlimit(RLIMIT_FSIZE, &full);
            QVERIFY_THROWS_EXCEPTION(Error, Store().SaveAll(root));
        }
        QCOMPARE(Store().LoadItem("IniUser", true)->FindItem("IniUser\\x")->Value().toInt(), 1);
    }

    void twoAdministratorsKeepEachOthersChanges()
    {
        TRegItem first("dbCommonOverView");
        for (const char *name : {"OVDef\\A", "OVDef\\B", "OVDef\\C"})
            first.GetItem(name)->SetValue("old");
        Store().SaveDbItemByName(first);

        const auto anna = Store().LoadItem("dbCommonOverView", false), maria = Store().LoadItem("dbCommonOverView", false);
        anna->GetItem("OVDef\\A")->SetValue("Anna's");
        anna->DeleteItem("OVDef\\C");
        maria->GetItem("OVDef\\B")->SetValue("Maria's");
        maria->GetItem("OVDef\\D\\Name")->SetValue("new");
        Store().SaveDbItemByName(*anna);
        const auto copy = maria->CloneItem();       // a copy is saved like the tree itself
        Store().SaveDbItemByName(*copy);

        const auto now = Store().LoadItem("dbCommonOverView", false);
        QCOMPARE(now->FindItem("OVDef\\A")->GetValueAsString(), "Anna's");
        QCOMPARE(now->FindItem("OVDef\\B")->GetValueAsString(), "Maria's");
        QCOMPARE(now->FindItem("OVDef\\D\\Name")->GetValueAsString(), "new");
        QVERIFY(!now->FindItem("OVDef\\C"));
    }

    // A new login, or something that he saves by name, brings what he has stored at another desk.
    void valuesOfAnotherDeskComeIntoTheTreeInUse()
    {
        TRegItem here("dbUser"), there("dbUser");
        for (TRegItem *const desk : {&here, &there})
            for (const char *name : {"A\\1", "A\\2", "B\\1"})
                desk->GetItem(name)->SetValue("old");
        here.ChangesAreStored();
        there.DeleteItem("B");
        there.GetItem("C\\1")->SetValue("new");
        here.DeleteItem("A");
        here.GetItem("A\\1")->SetValue("written anew");
        TRegItem *const held = here.GetItem("Module\\Printers");           // behind an open dialog

        here.TakeValues(there);
        QVERIFY(!here.FindItem("A\\2"));
        QVERIFY(!here.FindItem("B"));
        QCOMPARE(here.FindItem("A\\1")->GetValueAsString() + here.FindItem("C\\1")->GetValueAsString(), "written anewnew");
        QCOMPARE(here.FindItem("Module\\Printers"), held);
    }

    void theLoginBranchIsThereBeforeASession()
    {
        TZVSettings store;
        store.SetLoginName("Login");
        store.GetRoot()->GetItem("Login\\site")->SetValue("localhost");
        store.SaveAll(*store.GetRoot());
        TZVSettings next;
        next.SetLoginName("Login");
        QCOMPARE(next.GetRoot()->FindItem("Login\\site")->GetValueAsString(), "localhost");
        QCOMPARE(server_->calls.size(), size_t(0));
    }
};

TEST_CLASS(TestSettings)
#include "settings.moc"
