#include "controls/lists/treelist.h"
#include "framework/customsettings.h"
#include "framework/overviewstore.h"
#include "modules/planner/planner_data.h"
#include "modules/planner/settings/plannersettingspage.h"
#include "shell/overviews/overviewsettings.h"
#include "tests/clinic/visitor.h"

// One user at two desks. Each remembers his settings as they were when he logged in there.
class TestTwoDesks : public QObject {
    Q_OBJECT

    std::unique_ptr<TRegItem> other_;           // what the desk remembers at which the user is not sitting

    void GoToTheOther() { FrameData()->settings.swap(other_); }

private slots:
    void initTestCase() { RegisterModules(); }

    void whoOnlyLooksStoresNothing_data()
    {
        QTest::addColumn<int>("patient");
        for (const int patient : {0, patientWithHistory, patientOfChildCare})
            QTest::addRow("%d", patient) << patient;
    }
    void whoOnlyLooksStoresNothing()
    {
        QFETCH(int, patient);
        Visitor user("anna", patient);
        other_ = FrameData()->settings->CloneItem();
        const auto visit = [&](const std::function<void(TZVFrame &frame)> &look) {
            for (TZVdaModule *const module : user.Modules())
                if (const ModuleMenu *const menus = module->GetMainMenu(user.container->GetKind()))
                    for (const QPointer<QAction> &action : Visitor::Entries(menus->mnuCreate) + Visitor::Entries(menus->mnuVisa))
                        if (action && action->isEnabled() && action->isVisible() && !action->isSeparator())
                            user.Try(ModuleIDToName(module->GetModuleID()) + ' ' + action->text(), [&] { user.Choose(action); }, look);
            user.window.session->StoreSettings();       // as at logout
            return QString::fromUtf8(LoadDbSettings("dbUser")->SaveXML()).split("<item");
        };
        const QStringList before = visit({}), chosen = visit([](TZVFrame &frame) {
            for (QAbstractButton *const choice : frame.findChildren<QAbstractButton *>())
                if (frame.frameKind == mcOverView && (qobject_cast<QCheckBox *>(choice) || qobject_cast<QRadioButton *>(choice)) && !choice->isChecked())
                    choice->click();
        });
        QVERIFY(chosen != before);
        GoToTheOther();
        QCOMPARE(visit({}), chosen);
        const auto stored = [&] { return user.clinic.Value("SELECT Setting FROM SettingBranch WHERE Branch = 'dbUser'").toByteArray(); };
        const QByteArray left = stored();
        user.window.session->Logout();
        QVERIFY(stored() == left && !left.isEmpty());
    }

    void aNewNameKeepsWhatTheOtherDeskHasStored()
    {
        MainWindow client;
        const auto save = [](int number, const char *layout, int days) {
            TZVplannerData::SaveStoredView({.name = "Team", .dayCount = days, .resources = {{UnitID(3), 12}}});
            return SaveUserOverview(ovMyWork, "Start", number, layout, "ovMyWork");
        };
        const int number = save(-1, "former", 1);
        other_ = FrameData()->settings->CloneItem();
        save(number, "new", 5);
        TZVplannerData::SaveStoredView({.name = "Week", .resources = {{UnitID(3), 12}}});
        GoToTheOther();

        TfrmOverViewSettings overviews(nullptr);
        overviews.LoadSettings();
        auto *const tree = overviews.findChild<QTreeWidget *>("treePrivateOverview");
        tree->setCurrentItem(tree->findItems("Start", Qt::MatchRecursive).value(0));
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QLineEdit *>()->setText("Morning");
            static_cast<QDialog &>(dialog).accept();
        });
        QVERIFY(Trigger(overviews, "btnChangeNamePrivate"));
        QCOMPARE(ReadOverviewDefinition(ovMyWork, number).Name + ' ' + ReadOverviewDefinition(ovMyWork, number).Define, "Morning new");

        TZVplannerSettingsFrame views(nullptr);
        views.LoadSettings();
        auto *const list = views.findChild<QListWidget *>("ListView1");
        Answers answers;
        for (const char *const name : {"week", "We"}) {
            list->findItems("Team", Qt::MatchExactly).value(0)->setText(name);
            QCoreApplication::processEvents();
        }
        QCOMPARE(answers.texts, QStringList("There is already a view named 'Week'."));
        QCOMPARE(TZVplannerData::FindStoredView("We").value().dayCount, 5);
        QVERIFY(!TZVplannerData::FindStoredView("Team") && TZVplannerData::FindStoredView("Week"));
    }
};

TEST_CLASS(TestTwoDesks)
#include "twodesks.moc"
