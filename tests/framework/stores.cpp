#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/frame.h"
#include "framework/macrostore.h"
#include "framework/overviewstore.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/run.h"

// Macros and overviews, as two workstations see them.
class TestStores : public QObject {
    Q_OBJECT

    std::shared_ptr<FakeFrameSet> server_;
    std::unique_ptr<TZVFrameData> session_;

    static QList<int> Numbers(const QList<OverviewEntry> &entries)
    {
        QList<int> numbers;
        for (const OverviewEntry &entry : entries)
            numbers << entry.number;
        return numbers;
    }

private slots:
    void init()
    {
        server_ = std::make_shared<FakeFrameSet>();
        CoFrameSet::Provide([this](const QString &) { return server_; });
        session_ = std::make_unique<TZVFrameData>();
        session_->host = "localhost";
        session_->user.userDataID = UserDataID(100012);
        session_->settings = std::make_unique<TRegItem>("settings");
    }
    void cleanup()
    {
        session_.reset();
        CoFrameSet::Provide({});
    }

    void macrosOfUserAndAll()
    {
        const CaseBookID general(5);
        TMactoListCommand store, elsewhere;
        store.AddMacro(true, "Visit #1", "miLab;mcOverView;-1:#miLab;mcNew;vsNew:-1:", "{A}", 2);
        store.Attach(true, general, "{A}");
        store.Attach(true, general, "{A}");
        store.SetDefaultMacro(true, general, "{A}");
        QVERIFY(store.NameExists(true, 2, "VISIT #1") && !store.NameExists(true, 1, "Visit #1") && !store.NameExists(false, 2, "Visit #1"));
        QCOMPARE(server_->calls["SaveBranch"], 0);
        store.Save();
        // Read before that one was saved; both macros stay.
        elsewhere.AddMacro(true, "Other", "miWarning;mcOverView;-1:", "{B}", 2);
        elsewhere.Attach(true, general, "{B}");
        elsewhere.Save();

        const TMactoListCommand both;
        QCOMPARE(both.GetAttached(true, general), QStringList({"{A}", "{B}"}));
        QCOMPARE(both.GetDefaultMacro(true, general), "{A}");
        QCOMPARE(both.GetDefaultMacro(true, UnitID(5)), "");
        QCOMPARE(both.FindMacroByName(true, 2, "{B}"), "Other");
        QCOMPARE(both.GetMacro(true, 2, "{C}").id, "");
        QCOMPARE(both.GetMacroCommandCaption(true, 2, "{A}"), "MacroName=Visit¤20¤231#MacroID={A}#miLab;mcOverView;-1:#miLab;mcNew;vsNew:-1:");
        QCOMPARE(both.GetMacroCommandCaption(false, 2, "{A}"), "");

        store.Detach(true, general, "{A}");
        store.Save();
        const TMactoListCommand rest;
        QCOMPARE(rest.GetAttached(true, general), QStringList{"{B}"});
        QCOMPARE(rest.GetDefaultMacro(true, general), "");
        QVERIFY(!rest.NameExists(true, 2, "Visit #1"));         // offered nowhere, its name is free again
    }

    // The same user at two desks: each has read his settings before the other one wrote.
    void whatOneDeskStoresTheOtherKeeps()
    {
        auto there = std::make_unique<TRegItem>("settings");
        const int first = SaveUserOverview(ovJournal, "Mine", -1, "layout", "ovJournal");
        TZVFrame frame;                 // has nothing to store
        frame.SetModuleID(miLab);
        frame.InitFrame();
        frame.StoreSettings();
        session_->settings.swap(there);
        const int second = SaveUserOverview(ovJournal, "Other", -1, "layout", "ovJournal");
        TRegItem *const settings = session_->settings->GetItem("dbUser");
        settings->GetItem("Module\\miLab\\Days")->SetValue(30);
        SaveDbSettings(*settings);
        session_->settings.swap(there);
        ClearUserOverviews(ovJournal, first);
        QCOMPARE(Numbers(FillOverviewList(ovJournal)), QList<int>{second});
        const std::unique_ptr<TRegItem> stored = LoadDbSettings("dbUser");
        QVERIFY(first != second && stored->FindItem("Module\\miLab\\Days"));
        QCOMPARE(stored->FindItem("JournalOverView")->Count(), 2);          // and the last number
    }

    void userOverviewsLieInTheSettingsTree()
    {
        const int first = SaveUserOverview(ovJournal, "Mine", -1, "layout", "ovJournal");
        QCOMPARE(server_->calls["SaveBranch"], 1);
        SaveUserOverview(ovJournal, "", first, "layout 2", "");
        QCOMPARE(ReadOverviewDefinition(ovJournal, first).Name, "Mine");
        QCOMPARE(ReadOverviewDefinition(ovJournal, first).Define, "layout 2");
        QVERIFY(session_->settings->FindItem(QString("dbUser\\JournalOverView\\OverView[%1]\\OVDefine").arg(first)));
        QVERIFY(FillOverviewList(ovMyWork).isEmpty());
        ClearUserOverviews(ovJournal, first);
        QVERIFY(FillOverviewList(ovJournal).isEmpty());
        QCOMPARE(ReadOverviewDefinition(ovJournal, first).Define, "");
    }

    void deletedCommonOverviewIsOfferedNowhere()
    {
        const int a = SaveUserOverview(ovCommon, "A", -1, "a", "");
        const int b = SaveUserOverview(ovPatAdminCommon, "B", -1, "b", "ovPatAdmin");
        const int work = SaveUserOverview(ovMyWorkCommon, "Work", -1, "w", "ovMyWorkCommon");
        QCOMPARE(Numbers(FillOverviewList(ovCommon)), QList<int>({a, b}));
        QCOMPARE(Numbers(FillOverviewList(ovMyWorkCommon)), QList<int>({work}));

        const std::unique_ptr<TRegItem> common = LoadDbSettings("dbCommonOverView");
        SaveJournalTypeOverview(CaseBookID(5), QString("%1;%2").arg(b).arg(a), *common);
        SaveJournalTypeOverview(CaseBookID(6), QString::number(b), *common);
        SaveMyWorkOverview(UnitID(3), QString::number(work), *common);
        SaveDbSettings(*common);
        QCOMPARE(Numbers(LoadJournalTypeOverviews(CaseBookID(5)).overviews), QList<int>({b, a}));
        QCOMPARE(LoadMyWorkOverviews(UnitID(3)).value(0).name, "Work");

        ClearUserOverviews(ovCommon, b);
        QCOMPARE(Numbers(LoadJournalTypeOverviews(CaseBookID(5)).overviews), QList<int>({a}));
        QVERIFY(LoadJournalTypeOverviews(CaseBookID(6)).overviews.isEmpty());
        QCOMPARE(Numbers(LoadMyWorkOverviews(UnitID(3))), QList<int>({work}));
        // Its number stays unused, also when it was the highest.
        ClearUserOverviews(ovMyWorkCommon, work);
        const int next = SaveUserOverview(ovCommon, "C", -1, "c", "");
        QVERIFY(next > work);
        // An administrator who had the old list open writes the number back: it is nobody's.
        SaveJournalTypeOverview(CaseBookID(6), QString::number(b), *common);
        QCOMPARE(LoadJournalTypeOverviews(CaseBookID(6), common.get()).overviews.value(0).number, b);
    }

    void assignmentTakesThePlaceOfARunList()
    {
        SaveCommonRunList(CaseBookID(5), "miLab;mcOverView;-1:");
        QCOMPARE(LoadJournalTypeOverviews(CaseBookID(5)).runList, "miLab;mcOverView;-1:");
        const std::unique_ptr<TRegItem> common = LoadDbSettings("dbCommonOverView");
        SaveJournalTypeOverview(CaseBookID(5), "", *common);
        QCOMPARE(LoadJournalTypeOverviews(CaseBookID(5), common.get()).runList, "miLab;mcOverView;-1:");
        SaveJournalTypeOverview(CaseBookID(5), "1", *common);
        QCOMPARE(LoadJournalTypeOverviews(CaseBookID(5), common.get()).runList, "");
    }
};

TEST_CLASS(TestStores)
#include "stores.moc"
