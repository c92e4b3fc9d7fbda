#include "controls/lists/treelist.h"
#include "framework/customsettings.h"
#include "framework/miniframe.h"
#include "framework/settingsdialog.h"
#include "shell/window/actions.h"
#include "shell/window/editcommands.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/toolbars.h"
#include "tests/shell/note.h"
#include "tests/support/run/run.h"

namespace {
// A list with entries of its own in the pop-up menu, and a small view.
class ListFrameForMenus : public TZVFrame {
public:
    explicit ListFrameForMenus(QWidget *parent) : TZVFrame(parent), list(new TZVTreeList), mini(new TZVMiniFrame(this)), edit(new QLineEdit("Astma"))
    {
        (new QVBoxLayout(this))->addWidget(list);
        layout()->addWidget(mini);
        layout()->addWidget(edit);
        list->AddColumn("Text", 100);
        list->AddRow()->GetCell(0)->SetText("Penicillin");
        mini->setWindowTitle("warnings");
        mini->setMinimumHeight(20);
        menu.addAction("Module entry");
        SetCanCopyLink(true);
        SetCanPasteLink(true);
    }
    void InitFrame() override
    {
        TZVFrame::InitFrame();
        mini->SetModuleID(GetModuleID());
        mini->SetParty(GetParty());
        mini->owner.executeCommand = [this](QObject *, const QString &text) { commands << text; };
    }
    void ClipboardCommand(AppMessageNumber message, QWidget *control) override { heard << message; }
    void GetDataRowLinks(TZVDataRowLinkList &links) override { links.AddLink()->dataRowID = DataRowID(17); }
    void PasteLinks(const TZVDataRowLinkList &links) override { heard << -links[0].dataRowID.value; }
    QMenu *GetPopupMenu(QWidget *) override { return &menu; }

    TZVTreeList *const list;
    TZVMiniFrame *const mini;
    QLineEdit *const edit;
    QMenu menu;
    QList<int> heard;
    QStringList commands;
};

class ListModule : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miLab, mfCaseBook | mfGetPatient};
    explicit ListModule(QObject *container) : TZVdaModule(container, module)
    {
        SetCaption("Lab");
        MainMenu->mnuCreate->addAction(AddAction("act07NewLabOrder", "catNew", "New order", {}, {},
                                                 [this] { ordered << GetParty()->GetPatient().patientID.value; }));
        auto *const player = AddAction("act16LabPlayer", "catDiv", "Player", {}, {}, [] {});
        connect(player, &QAction::triggered, this, [this, player] {
            auto *const place = static_cast<QWidget *>(player->property("tag").value<QObject *>());
            place->layout()->addWidget(new QLabel(GetParty()->GetPatient().name));
        });
        AddAction("act44SendToLab", "catNew", "To the lab", {}, {}, [this] { sent = ContainerOf(*GetParty()).GetDataRowLinks()[0].dataRowID.value; });
    }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &, QObject *) override { return new ListFrameForMenus(parent); }

    static inline QList<int> ordered;
    static inline int sent;
};

ListFrameForMenus *OpenList(MainWindow &client, const QString &command = "Journal:7:4711#miLab;mcOverView;-1:")
{
    client.Open(command);
    QTest::qWait(20);
    return static_cast<ListFrameForMenus *>(client->GetActiveContainer()->GetActiveFrame());
}

QStringList Entries(const QMenu *menu)
{
    QStringList texts;
    for (const QAction *const entry : menu->actions())
        if (entry->isVisible() && !entry->isSeparator())
            texts << QString(entry->text()).remove('&');
    return texts;
}
}

class TestMenus : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<NoteModule>();
        RegisterModuleDataClass<ListModule>();
    }
    void init() { ListModule::ordered.clear(); }

    void whatCanBeUsedWhere_data()
    {
        QTest::addColumn<QStringList>("commands");
        QTest::addColumn<QString>("enabled");
        QTest::addColumn<QString>("disabled");
        const QString first = "Journal:7:4711#miLab;mcOverView;-1:";
        QTest::newRow("My work") << QStringList() << "act03GetPatient act03MakeRunList act13SelectCareSupply act01Macro"
                                 << "act03ClosePatient act03PreviusPatient act03ToggleStart_patient act03SplitH act03Refresh act02Print act03CopyLink";
        QTest::newRow("one casebook") << QStringList{first} << "act03ClosePatient act03ToggleStart_patient act03SplitH act03CopyLink act07NewLabOrder"
                                      << "act03PreviusPatient act03NoSplit act01ToggleFocus act03PasteLink act03SendCaseBook";
        QTest::newRow("two casebooks") << QStringList{first, "Journal:7:516#"} << "act03PreviusPatient" << "act03SplitV";
        QTest::newRow("a type of casebook without lab orders") << QStringList{"Journal:10:4711#"}
            << "act03ClosePatient act13SelectCareSupply" << "act07NewLabOrder";
        QTest::newRow("read only") << QStringList{"Journal:12:4711#"} << "act03ClosePatient" << "act13SelectCareSupply act07NewLabOrder";
        QTest::newRow("split") << QStringList{first, "split"} << "act03NoSplit act03ToggleSplit" << "act01ToggleFocus act03SplitUp";
        QTest::newRow("split with two frames") << QStringList{first, "split", "Journal:7:4711#miDiagnose;mcNew;vsNew:-1:"}
            << "act03ToggleSplit act01ToggleFocus act03SplitUp" << "act03NoSplit";
        QTest::newRow("hidden") << QStringList{first, "hide"} << "act01HideWorkSpace"
            << "act03GetPatient act03ClosePatient act03CopyLink act03SplitH act03ToggleStart_patient act00ModulSettings";
    }
    void whatCanBeUsedWhere()
    {
        QFETCH(QStringList, commands);
        QFETCH(QString, enabled);
        QFETCH(QString, disabled);
        MainWindow client;
        for (const QString &command : commands)
            if (command == "split")
                QVERIFY(Trigger(client.window, "act03SplitH"));
            else if (command == "hide")
                QVERIFY(Trigger(client.window, "act01HideWorkSpace"));
            else
                OpenList(client, command);
        const auto find = [&](const QString &name) {
            QAction *const own = client->actions->Get(qPrintable(name));
            const auto entries = client->actions->newMenu->actions();
            const auto entry = std::ranges::find(entries, name, &QObject::objectName);
            return own || entry == entries.end() ? own : *entry;
        };
        for (const QString &name : enabled.split(' '))
            QVERIFY2(find(name) && find(name)->isEnabled(), qPrintable(name));
        for (const QString &name : disabled.split(' '))
            QVERIFY2(find(name) && !find(name)->isEnabled(), qPrintable(name));
        QCOMPARE(client->form.ControlBar_Top->isVisible(), !commands.contains("hide"));
    }

    void tabReachesTheFieldsAboveTheFirstOne()
    {
        MainWindow client;
        ListFrameForMenus *const frame = OpenList(client);
        frame->setFocusProxy(frame->edit);          // where the work begins
        frame->edit->setFocus();
        QWidgetList reached;
        do {
            reached << QApplication::focusWidget();
            QTest::keyClick(reached.last(), Qt::Key_Tab);
        } while (!reached.contains(QApplication::focusWidget()));
        QVERIFY(reached.contains(frame->list->SubTreeList));
        QCOMPARE(QApplication::focusWidget(), frame->edit);
    }

    // By key and by menu: the frame hears of it once, and it happens once.
    void copiesAndPastesWhereTheFocusIs()
    {
        MainWindow client;
        QCOMPARE(QApplication::focusWidget(), client->GetActiveContainer()->GetNavigator());
        ListFrameForMenus *const frame = OpenList(client);
        QClipboard &clipboard = *QGuiApplication::clipboard();
        clipboard.setText("Hosta");
        frame->edit->setFocus();
        for (const char *const name : {"act02EditCut", "act02EditCopy", "act02EditPaste", "act02EditSelectAll"})
            QVERIFY(client->actions->Get(name)->isEnabled());
        QVERIFY(Trigger(client.window, "act02EditSelectAll") && Trigger(client.window, "act02EditCut"));
        QCOMPARE(frame->edit->text(), "");
        QCOMPARE(clipboard.text(), "Astma");
        QTest::keyClick(frame->edit, Qt::Key_V, Qt::ControlModifier);
        QVERIFY(Trigger(client.window, "act02EditPaste"));
        QCOMPARE(frame->edit->text(), "AstmaAstma");
        QCOMPARE(frame->heard, (QList<int>{amCut, amPaste, amPaste}));

        frame->edit->setReadOnly(true);
        frame->heard.clear();
        frame->list->SubTreeList->setFocus();
        frame->list->SetSelectedRow(0);
        QVERIFY(!client->actions->Get("act02EditPaste")->isEnabled() && !client->actions->Get("act02EditCut")->isEnabled());
        QTest::keyClick(frame->list->SubTreeList, Qt::Key_C, Qt::ControlModifier);
        QCOMPARE(clipboard.text().trimmed(), "Penicillin");
        QCOMPARE(frame->heard, QList<int>{amCopy});
        frame->edit->setFocus();
        QVERIFY(client->actions->Get("act02EditCopy")->isEnabled() && !client->actions->Get("act02EditPaste")->isEnabled());
    }

    void popupMenuOfFrames()
    {
        MainWindow client;
        ListFrameForMenus *const frame = OpenList(client);
        QMenu &menu = *client->actions->popupMenu;
        const auto open = [&](QWidget *control) {
            QContextMenuEvent event(QContextMenuEvent::Mouse, control->rect().center(), control->mapToGlobal(control->rect().center()));
            QApplication::sendEvent(control, &event);
            const QStringList entries = Entries(&menu);
            menu.close();
            return entries;
        };
        QAction &act00MakeNew = *menu.actions().first();
        for (int i = 0; i < 2; ++i) {
            const QStringList entries = open(frame->list->SubTreeList->viewport());
            QVERIFY(!entries.first().startsWith("New "));
            QCOMPARE(entries.count("Module entry"), 1);
        }
        QCOMPARE(open(frame->mini).first(), "New ");
        QVERIFY(!act00MakeNew.isEnabled());
        frame->mini->SetAllowsNew(true);
        QCOMPARE(open(frame->mini).first(), "New warnings");
        act00MakeNew.trigger();
        QCOMPARE(frame->commands, QStringList{"miLab;mcNew;vsNew:-1:"});

        // "Send to" gives the receiver what is selected.
        QMenu *const sendTo = menu.findChild<QMenu *>();
        emit sendTo->aboutToShow();
        QCOMPARE(Entries(sendTo), QStringList{"To the lab"});
        sendTo->actions().first()->trigger();
        QCOMPARE(ListModule::sent, 17);
        QVERIFY(!Trigger(client.window, "act03PasteLink"));
        QVERIFY(Trigger(client.window, "act03CopyLink") && Trigger(client.window, "act03PasteLink"));
        QCOMPARE(frame->heard, QList<int>{-17});
    }

    // A button and a key work in the casebook that is shown, and in no other.
    void toolBarsFollowTheCasebook()
    {
        MainWindow client;
        auto *const button = client->form.ControlBar_Top->findChild<QToolButton *>("btnact07NewLabOrder");
        QVERIFY(button && !button->isVisible() && !button->defaultAction());
        TRegItem &settings = *client->frameData->settings;
        settings.GetItem("User\\ToolPanel\\ShortCuts\\act07NewLabOrder")->SetValue("Ctrl+L");
        settings.GetItem("User\\ToolPanel\\Settings\\Desktop[0]\\ToolBar[1]\\Actions")->SetValue("act07NewLabOrder;act16LabPlayer");
        client->toolBars->LoadToolbars();
        client->settings->RefreshActionState(false);
        QTest::keyClick(&client.window, Qt::Key_L, Qt::ControlModifier);
        for (const int patient : {4711, 516, 4711}) {
            client.Open(QString("Journal:7:%1#").arg(patient));
            auto *const shown = client->form.ControlBar_Top->findChild<QToolButton *>("btnact07NewLabOrder");
            QTRY_VERIFY(shown->isVisible());
            shown->click();
            QTest::keyClick(&client.window, Qt::Key_L, Qt::ControlModifier);
            QStringList components;
            for (const QLabel *const label : client->form.ControlBar_Top->findChildren<QLabel *>())
                if (label->isVisible())
                    components << label->text();
            QCOMPARE(components, QStringList{client->GetActiveContainer()->GetParty()->GetPatient().name});
        }
        QCOMPARE(ListModule::ordered, (QList<int>{4711, 4711, 516, 516, 4711, 4711}));
        client->SwitchToContainer(0);
        QTest::keyClick(&client.window, Qt::Key_L, Qt::ControlModifier);
        QCOMPARE(ListModule::ordered.size(), 6);
        QVERIFY(!client->form.ControlBar_Top->findChild<QToolButton *>("btnact07NewLabOrder")->isVisible());
    }

    void aToolBarMovesToARowOfItsOwn()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        QMainWindow &host = *client->form.ControlBar_Top;
        const auto bar = [&] { return host.findChild<QToolBar *>("ToolBar1"); };
        const int oneRow = host.height();
        QTest::mousePress(bar(), Qt::LeftButton, {}, {3, 10});
        for (const int down : {20, 30, 55})
            QTest::mouseMove(bar(), bar()->mapFromGlobal(host.mapToGlobal(QPoint(100, down))));
        QTest::mouseRelease(bar(), Qt::LeftButton, {}, bar()->mapFromGlobal(host.mapToGlobal(QPoint(100, 55))));
        QTRY_VERIFY(bar()->y() >= oneRow - 1 && !host.minimumHeight());
        QCOMPARE(host.height(), bar()->geometry().bottom() + 1);
        client->toolBars->LoadToolbars();
        client->settings->RefreshActionState(false);
        QTRY_VERIFY(bar()->y() >= oneRow - 1);
    }

    void desktopsAndSettings()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        const auto settings = [&](const QString &page, std::function<void(QWidget &dialog)> use) {
            AnswerDialog([=](QWidget &dialog) {
                auto *const tree = dialog.findChild<QTreeWidget *>("treeSettings");
                tree->setCurrentItem(tree->findItems(page, Qt::MatchExactly | Qt::MatchRecursive).value(0));
                use(dialog);
                Trigger(dialog, "btnOK");
            });
            Trigger(client.window, "act00ModulSettings");
        };
        settings("Tool bars and shortcuts", [](QWidget &dialog) {
            dialog.findChild<QComboBox *>("cmbDesktop")->setEditText("Ward");
            QVERIFY(Trigger(dialog, "btnNewDesktop"));
            auto *const bars = dialog.findChild<QTreeWidget *>("treeToolBars");
            bars->setCurrentItem(bars->findItems("Print...", Qt::MatchExactly | Qt::MatchRecursive).value(0));
            QVERIFY(Trigger(*bars->parentWidget(), "btnRemove"));       // other pages have one too
        });
        QMenu &desktops = *client->actions->toolPanel;
        QCOMPARE(Entries(&desktops), (QStringList{"Standard", "[Ward]"}));
        QVERIFY(desktops.actions().at(1)->isChecked());
        const auto hasPrint = [&] { return client->form.ControlBar_Top->findChild<QToolButton *>("btnact02Print") != nullptr; };
        QVERIFY(!hasPrint());
        desktops.actions().first()->trigger();
        QTRY_VERIFY(hasPrint());
        QCOMPARE(Entries(&desktops), (QStringList{"[Standard]", "Ward"}));

        settings("Appearance", [](QWidget &dialog) { QVERIFY(Trigger(dialog, "rdoTabsDown") && Trigger(dialog, "chkAddToolMenu")); });
        QCOMPARE(client->GetMyWorkContainer()->GetTabControl()->tabPosition(), QTabWidget::South);
        QVERIFY(client->actions->tools->menuAction()->isVisible());
        QVERIFY(client.clinic.Value("SELECT COUNT(*) FROM SettingBranch").toInt() > 0);

        TRegItem *const root = client->frameData->settings.get();
        root->GetItem(TUserModFramesetSettings::path + QString("\\DefaultModuleTab"))->SetValue(int(miLab));       // the last one used
        settings("Open casebook", [](QWidget &dialog) {
            auto *const types = dialog.findChild<QListWidget *>("chkList");
            types->findItems("Barn", Qt::MatchExactly).first()->setCheckState(Qt::Checked);
            types->findItems("Allmän", Qt::MatchExactly).first()->setCheckState(Qt::Checked);
            QCOMPARE(types->findItems("Barn", Qt::MatchExactly).first()->checkState(), Qt::Unchecked);
            types->findItems("Barn", Qt::MatchExactly).first()->setCheckState(Qt::Checked);
            QVERIFY(Trigger(dialog, "chkShowPicture"));
            QVERIFY(Type(dialog, "cmbDefaultTab", "Lab"));
        });
        QCOMPARE(TUserModFramesetSettings::GetDefaultCaseBookID(root, UnitID(3)), CaseBookID(9));
        QVERIFY(Entries(client->actions->newMenu).contains("New order"));
        settings("Hide modules", [](QWidget &dialog) { dialog.findChild<QListWidget *>("chkModuleList")->findItems("Lab", Qt::MatchExactly).first()->setCheckState(Qt::Checked); });
        QVERIFY(!Entries(client->actions->newMenu).contains("New order"));
        const auto stored = TZVCustomSettings(root, TUserModFramesetSettings::path).Read<TUserModFramesetSettings>();
        QCOMPARE(stored.hidedModules, QList<int>{miLab});
        QVERIFY(!stored.showPictures && !stored.useAutoTab);
        QCOMPARE(stored.defaultModuleTab, int(miLab));
    }
};

TEST_CLASS(TestMenus)
#include "menus.moc"
