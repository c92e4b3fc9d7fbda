#include "framework/macrodialogs.h"
#include "core/facade/frameset.h"
#include "core/facade/sessionfacade.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "framework/container.h"
#include "framework/macrostore.h"
#include "framework/module.h"
#include "framework/settingspages.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct MacroServer : FakeSessionFacade {
    Recordset GetModuleRights(const Ticket &) override { return Recordset({{"ModuleID", FieldType::Integer}}); }
    Recordset GetUnits(const Ticket &) override { return Rows({{"UnitID", FieldType::Integer}, {"Name", FieldType::String, 40}}, {{3, "North"}}); }
};

template<TModuleID id, int flags> struct MacroModule : TZVdaModule {
    static constexpr ModuleInfo module{id, flags};
    explicit MacroModule(QObject *container) : TZVdaModule(container, module) { SetCaption(id == miLab ? "Lab" : "Mail"); }
};
}

class TestMacroDialogs : public QObject {
    Q_OBJECT

    std::shared_ptr<FakeFrameSet> server_;
    std::unique_ptr<TZVFrameData> session_;
    std::unique_ptr<TZVUserRights> rights_;
    std::unique_ptr<TZVFramesetContainer> work_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<MacroModule<miLab, mfCaseBook>>();
        RegisterModuleDataClass<MacroModule<miMail, mfMyWork>>();
    }
    void init()
    {
        server_ = std::make_shared<FakeFrameSet>();
        server_->journalTypes = Rows({{"JournalTypeID", FieldType::Integer}, {"Name", FieldType::String, 40},
                                      {"AccessType", FieldType::Integer}}, {{5, "General", 3}});
        CoFrameSet::Provide([this](const QString &) { return server_; });
        CoSessionFacade::Provide([](const QString &) { return std::make_shared<MacroServer>(); });
        session_ = std::make_unique<TZVFrameData>();
        session_->unitID = UnitID(3);
        session_->user.userDataID = UserDataID(100012);
        session_->settings = std::make_unique<TRegItem>("settings");
        rights_ = std::make_unique<TZVUserRights>();
        rights_->Load("localhost", {}, {});
        work_ = std::make_unique<TZVFramesetContainer>(1);
        session_->SetOnGetContainers([this] { return QList<IFramesetContainer *>{work_.get()}; });
    }
    void cleanup()
    {
        work_.reset();
        rights_.reset();
        session_.reset();
        CoFrameSet::Provide({});
        CoSessionFacade::Provide({});
    }

    void chooserOffersWhatRunsThere()
    {
        TfrmMacroCommand chooser;
        chooser.SetFilterKind(2);
        chooser.show();
        auto *tree = chooser.findChild<QTreeWidget *>("treeCommands");
        QCOMPARE(tree->topLevelItemCount(), 1);
        QVERIFY(!Trigger(chooser, "btnOK"));            // a module is no command
        tree->setCurrentItem(tree->findItems("New", Qt::MatchExactly | Qt::MatchRecursive).value(0));
        QCOMPARE(chooser.GetSelectedCommand(), "miLab;mcNew;vsNew:-1:");
        QCOMPARE(chooser.GetSelectedModule() + chooser.GetSelectedCaption(), "LabNew");
        QVERIFY(Trigger(chooser, "btnOK"));
        QCOMPARE(chooser.result(), int(mrOk));
        QString module = "old", kind = "old";
        ParseMacroCaption("SplitH", module, kind);
        QCOMPARE(module + kind, "");
    }

    void editorStoresAndStartsAMacro()
    {
        Answers answers;
        const QString layout = "miLab;mcOverView;-1:Text|a¤23b#SplitH#miLab;mcNew;vsNew:-1:";
        TfrmMacroEdit edit(nullptr, "Visit", true, layout, 2, CaseBookID(5));
        edit.show();
        edit.findChild<QListWidget *>("lstSteps")->setCurrentRow(2);
        QVERIFY(Trigger(edit, "btnUp"));
        AnswerDialog([](QWidget &chooser) {
            auto *tree = chooser.findChild<QTreeWidget *>("treeCommands");
            tree->setCurrentItem(tree->findItems("Overview", Qt::MatchExactly | Qt::MatchRecursive).value(0));
            Trigger(chooser, "btnOK");
        });
        QVERIFY(Trigger(edit, "btnAdd"));
        QVERIFY(Trigger(edit, "btnOK"));
        const TMactoListCommand store;
        const QString id = store.GetDefaultMacro(true, CaseBookID(5));
        QCOMPARE(store.GetAttached(true, CaseBookID(5)), QStringList{id});
        QCOMPARE(store.GetMacro(true, 2, id).command, "miLab;mcOverView;-1:Text|a¤23b#miLab;mcNew;vsNew:-1:#miLab;mcOverView;-1:#SplitH");

        TfrmMacroEdit again(nullptr, "VISIT", false, layout, 2, CaseBookID(5));
        again.show();
        QVERIFY(Trigger(again, "btnOK"));
        QVERIFY(again.isVisible());
        again.findChild<QLineEdit *>("edtMacroName")->setText(" ");
        QVERIFY(Trigger(again, "btnOK"));
        QVERIFY(again.isVisible());
        QCOMPARE(answers.texts, (QStringList{"The macro name already exists", "A macro needs a name."}));
    }

    void runningMacroGoesOnAtAnotherStep()
    {
        TfrmMacroRunView view;
        QCOMPARE(view.GetMacroCaption(), "");
        int closed = 0;
        connect(&view, &TfrmMacroRunView::Closed, this, [&] { ++closed; });
        view.SetMacro("Visit #1", "{A}", {"miLab;mcOverView;-1:", "Halt", "miLab;mcNew;vsNew:-1:"}, 1);
        view.show();
        view.findChild<QListWidget *>("lstSteps")->setCurrentRow(2);
        QVERIFY(Trigger(view, "btnContinue"));
        QVERIFY(view.WantsContinue() && !view.WantsUnload() && closed == 1);
        QCOMPARE(view.GetMacroCaption(), "MacroName=Visit¤20¤231#MacroID={A}#MacroStartIndex=2#miLab;mcOverView;-1:#Halt#miLab;mcNew;vsNew:-1:");
        view.SetMacro("Visit", "{A}", {"miLab;mcOverView;-1:"}, 0);
        QVERIFY(view.GetMacroCaption().contains("#MacroStartIndex=0#"));
    }

    void macroPageChangesOnlyOnSave()
    {
        TMactoListCommand store;
        store.AddMacro(true, "Visit", "miLab;mcOverView;-1:", "{A}", 2);
        store.Attach(true, CaseBookID(5), "{A}");
        store.AddMacro(false, "Everybody's", "miLab;mcOverView;-1:", "{B}", 2);
        store.Attach(false, CaseBookID(5), "{B}");
        store.Save();
        TZVZVMacroEventEditorSettingsFrame page;
        page.LoadSettings();
        page.show();
        auto *tree = page.findChild<QTreeWidget *>("treeMacros");
        const auto choose = [&](const QString &text) { tree->setCurrentItem(tree->findItems(text, Qt::MatchExactly | Qt::MatchRecursive).value(0)); };
        QCOMPARE(tree->topLevelItemCount(), 3);         // a unit, patient administration, a casebook type
        choose("Everybody's");
        QVERIFY(!Trigger(page, "btnStart") && !Trigger(page, "btnRemove"));
        choose("Visit");
        QVERIFY(Trigger(page, "btnStart"));
        QCOMPARE(TMactoListCommand().GetDefaultMacro(true, CaseBookID(5)), "");
        page.SaveSettings();
        QCOMPARE(TMactoListCommand().GetDefaultMacro(true, CaseBookID(5)), "{A}");
        QVERIFY(Trigger(page, "btnRemove"));
        QVERIFY(tree->findItems("Visit", Qt::MatchExactly | Qt::MatchRecursive).isEmpty());
        page.CancelSettings();
        QCOMPARE(TMactoListCommand().GetAttached(true, CaseBookID(5)), QStringList{"{A}"});
    }
};

TEST_CLASS(TestMacroDialogs)
#include "macrodialogs.moc"
