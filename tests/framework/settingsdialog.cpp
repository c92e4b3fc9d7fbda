#include "controls/layout.h"
#include "core/base/guarded.h"
#include "core/facade/frameset.h"
#include "core/session/framedata.h"
#include "framework/module.h"
#include "framework/settingsdialog.h"
#include "framework/settingspages.h"
#include "framework/settingspanel.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
// Tells what the dialog asks of it.
class LoggingPage : public TZVSettingsFrame {
public:
    LoggingPage(const QString &name, QStringList &log, TModuleID module = miNone) : name_(name), log_(log)
    {
        setWindowTitle(name);
        SetModuleID(module);
    }
    bool valid = true;

    QString GetPageCaption(int index) const override { return name_ + QString::number(index); }
    void LoadSettings() override
    {
        if (!IsLoaded())
            log_ << "load " + name_;
        TZVSettingsFrame::LoadSettings();
    }
    void ShowPage(int index) override { log_ << QString("show %1 %2").arg(name_).arg(index); }
    bool ValidateSettings() override { return log_ << "check " + name_, valid; }
    void SaveSettings() override { log_ << "save " + name_; }
    void CancelSettings() override { log_ << "cancel " + name_; }

private:
    QString name_;
    QStringList &log_;
};

// Refuses an empty field on its second sub-page.
class TwoPages : public TZVSettingsFrame {
public:
    TwoPages()
    {
        subPages = 2;
        setLayout(ui::areas(first, second));
    }
    QLineEdit *const first = new QLineEdit, *const second = new QLineEdit;

    void ShowPage(int index) override
    {
        first->setVisible(!index);
        second->setVisible(index);
    }
    bool ValidateSettings() override { return !second->text().isEmpty() || ui::Refuse(second, "Empty"); }
    void SaveSettings() override {}
    void CancelSettings() override {}
};
}

namespace {
struct PageModule : TZVdaModule {
    PageModule(TModuleID id, const QString &caption, int flags, QStringList &log) : TZVdaModule(nullptr, {id, flags}), log(log) { SetCaption(caption); }
    QWidget *CreateFrame(QWidget *, const TZVOpenModuleCommand &command, QObject *) override
    {
        if (GetModuleID() == miDraw)
            throw FacadeError(2, "Not connected");
        return command.GetFrameKind() == mcSettings && GetModuleID() != miMail ? new LoggingPage({}, log) : nullptr;
    }
    QStringList &log;
};
}

class TestSettingsDialog : public QObject {
    Q_OBJECT

    std::shared_ptr<FakeFrameSet> server_;
    std::unique_ptr<TZVFrameData> session_;

private slots:
    void init()
    {
        server_ = std::make_shared<FakeFrameSet>();
        CoFrameSet::Provide([this](const QString &) { return server_; });
        session_ = std::make_unique<TZVFrameData>();
        session_->settings = std::make_unique<TRegItem>("settings");
    }
    void cleanup()
    {
        session_.reset();
        CoFrameSet::Provide({});
    }

    void checksAllBeforeItSavesAny()
    {
        QStringList log;
        TfrmSettings dialog;
        auto *a = new LoggingPage("a", log), *b = new LoggingPage("b", log), *lab = new LoggingPage("lab", log, miLab);
        dialog.AddPage(a);
        dialog.AddModulePage(lab);
        b->subPages = 2;
        dialog.AddPage(b);              // a page of the program stands before those of the modules
        dialog.SetStartModule(miLab);
        dialog.show();
        QCOMPARE(log, QStringList({"load lab", "show lab 0"}));
        auto *tree = dialog.findChild<QTreeWidget *>("treeSettings");
        QCOMPARE(tree->topLevelItem(1)->text(0), "b");
        tree->setCurrentItem(tree->topLevelItem(1)->child(1));
        QCOMPARE(log.mid(2), QStringList({"load b", "show b 1"}));

        log.clear();
        lab->valid = false;
        QVERIFY(Trigger(dialog, "btnOK"));
        QVERIFY(dialog.isVisible());
        QCOMPARE(log, QStringList({"check a", "check b", "check lab", "show lab 0"}));
        lab->valid = true;
        log.clear();
        QVERIFY(Trigger(dialog, "btnOK"));
        QVERIFY(!dialog.isVisible());
        QCOMPARE(log, QStringList({"check a", "check b", "check lab", "save a", "save b", "save lab"}));
    }

    void aRefusedFieldIsBroughtToTheFront()
    {
        TfrmSettings dialog;
        auto *page = new TwoPages;
        dialog.AddPage(page);
        dialog.AddPage(new TSettingsFrameset);
        dialog.show();
        auto *tree = dialog.findChild<QTreeWidget *>("treeSettings");
        for (QTreeWidgetItem *const front : {tree->topLevelItem(0)->child(0), tree->topLevelItem(1)}) {
            tree->setCurrentItem(front);
            Answers answers;
            QVERIFY(Trigger(dialog, "btnOK"));
            QCOMPARE(answers.texts, QStringList("Empty"));
            QCOMPARE(tree->currentItem(), tree->topLevelItem(0)->child(1));
            QVERIFY(page->second->isVisible());
            QCOMPARE(dialog.focusWidget(), page->second);
        }
    }

    void eachModuleHasItsPage()
    {
        QStringList log, failed;
        SetErrorHandler([&](QObject *module, std::exception_ptr) { failed << static_cast<TZVdaModule *>(module)->GetCaption(); });
        PageModule warning(miWarning, "Warning", mfSettings, log), lab(miLab, "Lab", mfSettings, log), todo(miToDo, "To do", mfMyWork, log),
            draw(miDraw, "Drawing", mfSettings, log), mail(miMail, "Mail", mfSettings, log);
        TfrmSettings dialog;
        dialog.AddModulePages({&warning, &draw, &todo, &mail, &lab}, "Colours");
        dialog.SetStartModule(miWarning);
        dialog.show();
        auto *tree = dialog.findChild<QTreeWidget *>("treeSettings");
        QCOMPARE(tree->topLevelItemCount(), 2);
        QCOMPARE(tree->topLevelItem(0)->text(0), "Lab");
        QCOMPARE(tree->currentItem()->text(0), "Warning");
        QVERIFY(dialog.findChild<TZVSettingsFrame *>()->parameters.endsWith("Colours"));
        QCOMPARE(failed, QStringList{"Drawing"});
        SetErrorHandler({});
    }

    void everyWayOutButOkCancels_data()
    {
        QTest::addColumn<int>("way");
        QTest::newRow("Cancel") << 0;
        QTest::newRow("Esc") << 1;
        QTest::newRow("window") << 2;
    }
    void everyWayOutButOkCancels()
    {
        QFETCH(int, way);
        TfrmSettings dialog;
        auto *page = new TSettingsFrameset;
        dialog.AddPage(page);
        dialog.show();
        QVERIFY(Trigger(*page, "chkLargeToolButtons"));
        QVERIFY(page->IsModified());
        way == 0 ? void(Trigger(dialog, "btnCancel")) : way == 1 ? QTest::keyClick(&dialog, Qt::Key_Escape) : void(dialog.close());
        QVERIFY(!dialog.isVisible());
        QVERIFY(!session_->settings->FindItem("dbUser") || !session_->settings->FindItem("dbUser")->IsModified());
        QVERIFY(!page->WorkspaceChanged());
    }

    void framesetPageStoresWhatWasChanged()
    {
        TSettingsFrameset page;
        page.LoadSettings();
        page.SaveSettings();
        QVERIFY(!page.WorkspaceChanged());
        page.show();
        QVERIFY(Trigger(page, "rdoSlide") && Trigger(page, "rdoTabsDown") && Type(page, "cmbColorSchema", "ZRK, flat"));
        page.SaveSettings();
        QVERIFY(page.WorkspaceChanged());
        const TZVCustomSettings stored(session_->settings.get(), TZVFramesetSettings::path);
        QCOMPARE(stored.GetNode()->Count(), 3);
        QCOMPARE(stored.ReadString("SlideState", ""), "spSlide");
        QCOMPARE(stored.ReadString("TabPos", ""), "Down");
        QCOMPARE(stored.ReadInteger("ColorSchema", -1), int(csZRK_Flat));
    }

    void toolBarsAndShortCuts()
    {
        QMainWindow main;
        main.resize(900, 300);
        QAction find("Find"), print("Print"), module("New note");
        find.setObjectName("act03GetPatient");
        print.setObjectName("act02Print");
        print.setShortcut(QKeySequence("Ctrl+P"));
        module.setObjectName("act07NewNote");
        find.setParent(&main);
        print.setParent(&main);
        TZVShortCutList modules, frame;
        modules.Add(module);
        frame.Add(find);
        frame.Add(print);
        int changes = 0;

        TfrmSettingsPanel page;
        page.LoadDesktops(session_->settings.get());
        page.SetShortCutLists(&modules, &frame);
        page.SetTargetControl(&main);
        page.SetOnChange([&] { ++changes; });
        page.LoadSettings();
        page.show();
        auto *actions = page.findChild<QTreeWidget *>("treeActions");
        auto *bars = page.findChild<QTreeWidget *>("treeToolBars");
        const auto choose = [](QTreeWidget *tree, const QString &text) { tree->setCurrentItem(tree->findItems(text, Qt::MatchExactly | Qt::MatchRecursive).value(0)); };
        choose(actions, "New note");
        choose(bars, "My work");
        QVERIFY(!Trigger(page, "btnAdd"));              // an action of casebooks
        choose(bars, "Casebook");
        QVERIFY(Trigger(page, "btnAdd"));
        page.findChild<QKeySequenceEdit *>("edtShortCut")->setKeySequence(QKeySequence("Ctrl+P"));
        emit page.findChild<QKeySequenceEdit *>("edtShortCut")->editingFinished();
        QVERIFY(!session_->settings->FindItem("User"));
        QCOMPARE(frame.Entries()[1].shortCut, QKeySequence("Ctrl+P"));
        page.SaveSettings();
        QVERIFY(page.WorkspaceChanged());
        QCOMPARE(changes, 1);
        QCOMPARE(modules.Entries()[0].shortCut, QKeySequence("Ctrl+P"));
        QCOMPARE(frame.Entries()[1].shortCut, QKeySequence());          // it went to the other action

        // As the main window builds them the next day
        TfrmSettingsPanel hidden;
        hidden.LoadDesktops(session_->settings.get());
        hidden.SetShortCutLists(&modules, &frame);
        hidden.SetTargetControl(&main);
        hidden.BuildToolBars();
        main.show();
        QCOMPARE(main.findChildren<QToolBar *>().size(), 3);
        auto *findButton = main.findChild<QToolButton *>("btnact03GetPatient"), *noteButton = main.findChild<QToolButton *>("btnact07NewNote");
        QVERIFY(findButton && findButton->defaultAction() == &find && findButton->isVisible());
        QVERIFY(noteButton && !noteButton->defaultAction() && !noteButton->isVisible());        // until a casebook's module has it
        QCOMPARE(noteButton->parentWidget()->property("tag").toInt(), 1);
        ShowToolControl(noteButton, true);
        QTRY_VERIFY(noteButton->isVisible());
    }

    void desktops()
    {
        Answers answers;
        TfrmSettingsPanel page;
        page.LoadDesktops(session_->settings.get());
        page.LoadSettings();
        page.show();
        QVERIFY(Trigger(page, "btnNewDesktop"));
        QCOMPARE(answers.texts.size(), 1);              // the name is taken
        page.findChild<QComboBox *>("cmbDesktop")->setEditText("Ward");
        QVERIFY(Trigger(page, "btnNewDesktop"));
        page.SaveSettings();
        TfrmSettingsPanel again;
        again.LoadDesktops(session_->settings.get());
        TRegItem copy("copy");
        again.CopySettings(copy);
        QCOMPARE(copy.FindItem("Settings\\Desktop[0]\\name")->GetValueAsString(), "Standard");
        QCOMPARE(copy.FindItem("Settings\\Desktop[1]\\name")->GetValueAsString(), "[Ward]");
        QVERIFY(again.SwitchDesktop("Standard") && !again.SwitchDesktop("None"));
        again.LoadDesktops(session_->settings.get());
        TRegItem after("copy");
        again.CopySettings(after);
        QCOMPARE(after.FindItem("Settings\\Desktop[0]\\name")->GetValueAsString(), "[Standard]");
    }

    void viewerHidesTheTicket()
    {
        session_->settings->GetItem("dbUser\\Frameset\\TabPos")->SetValue("Up");
        QString title, text;
        AnswerDialog([&](QWidget &dialog) {
            title = dialog.windowTitle();
            const auto found = dialog.findChild<QTreeWidget *>("treeSettings")->findItems("TabPos", Qt::MatchExactly | Qt::MatchRecursive);
            text = found.isEmpty() ? QString() : found.first()->text(1);
            dialog.close();
        });
        DebugViewSettings({.host = "localhost", .ticket = Ticket("secret"), .userID = UserDataID(100012)}, *session_->settings);
        QCOMPARE(text, "Up");
        QVERIFY(title.contains("localhost") && !title.contains("secret"));
    }
};

TEST_CLASS(TestSettingsDialog)
#include "settingsdialog.moc"
