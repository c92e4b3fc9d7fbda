#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "frames/listframe.h"
#include "framework/miniframe.h"
#include "framework/settingsdialog.h"
#include "tests/clinic/visitor.h"

// Whatever a module offers is opened, from the program's own list of modules: a new one cannot be forgotten here.
class TestEveryFrame : public QObject {
    Q_OBJECT

    static QString TextsOf(const TZVTreeListRow *row, const TZVTreeList &list)
    {
        QStringList texts;
        for (int column = 0; column < list.GetColCount(); ++column)
            texts << row->GetText(column);
        return texts.join('|');
    }

    // "Delete" takes the selected record when none is ticked any more.
    static bool KeepsTicks(ListFrame &frame)
    {
        TZVTreeList &list = *frame.TreeList;
        const auto ticked = [&] {
            QStringList texts;
            for (const TZVTreeListRow *const row : list.GetCheckedRows())
                texts << TextsOf(row, list);
            return texts;
        };
        if (!(list.GetOptions() & tgoChecked))
            return true;
        list.FullExpand();
        for (int i = 0; i < list.GetRowCount(); i += 2) {
            const TZVTreeListRow *above = list.GetRow(i)->GetParent();
            while (above && above->GetRowKind() == rkGroup)
                above = above->GetParent();
            list.GetRow(i)->SetChecked(!above);         // not what stands below a record: a tick there is one on the record
        }
        const QStringList before = ticked();
        frame.Refresh();
        const bool areKept = ticked() == before;
        list.UncheckAll();
        return areKept;
    }

    // A heading may take its place, or the record that the row stood below. "Sign" and "Delete" would take any other record unseen.
    static bool KeepsSelection(ListFrame &frame)
    {
        TZVTreeList &list = *frame.TreeList;
        const auto textsOf = [&](const TZVTreeListRow *row) { return TextsOf(row, list); };
        list.FullExpand();
        int last = list.GetRowCount() - 1;
        while (last > 0 && list.GetRow(last)->GetRowKind() == rkGroup)
            --last;
        list.SetSelectedRow(last);
        QStringList allowed;
        for (const TZVTreeListRow *row = list.GetFocusedRow(); row; row = row->GetParent())
            allowed << textsOf(row);
        frame.Refresh();
        const TZVTreeListRow *const now = list.GetFocusedRow();
        return !now || now->GetRowKind() == rkGroup || allowed.contains(textsOf(now));
    }

    // Whoever means the field and goes on with a blank would delete something.
    static bool HasFieldWithLetterOfDelete(const TZVFrame &frame)
    {
        QList<QKeySequence> letters;
        for (const auto *const button : frame.findChildren<QAbstractButton *>())
            if (button->isVisibleTo(&frame) && !button->shortcut().isEmpty() && button->text().remove('&').contains(QRegularExpression("Delete|Remove|Clear")))
                letters << button->shortcut();
        return std::ranges::any_of(frame.findChildren<QLabel *>(), [&](const QLabel *label) {
            return label->isVisibleTo(&frame) && label->buddy() && letters.contains(QKeySequence::mnemonic(label->text()));
        });
    }

    // Which of the two is meant would depend on their order, and on which of them is enabled.
    static QStringList LettersOfTwoTools(const TZVFrame &frame)
    {
        QStringList letters, twice;
        for (const QToolBar *const bar : frame.findChildren<QToolBar *>())
            for (const QAction *const tool : bar->isVisibleTo(&frame) ? bar->actions() : QList<QAction *>())
                if (const QString letter = QKeySequence::mnemonic(tool->text()).toString(); tool->isVisible() && !letter.isEmpty())
                    (letters.contains(letter) ? twice : letters) << letter;
        return twice;
    }

    // Somebody else has been made responsible at another desk.
    static bool ShowsChanges(Visitor &user, const QString &view, DataRowID id)
    {
        const auto owner = [&] {
            QApplication::processEvents();
            const auto *const header = user.container->findChild<TfrmNotatInfo *>();
            return header ? header->GetLiableID() : UserDataID();
        };
        const auto own = [&](int person) { user.clinic.Run("UPDATE DataRowVersion SET OwnedBy = ? WHERE DataRowID = ?", {person, id}); };
        const UserDataID before = owner();
        const int person = user.clinic.Value("SELECT OwnedBy FROM DataRowVersion WHERE DataRowID = ?", {id}).toInt();
        own(person == 14 ? 12 : 14);
        user.container->ExecuteCommand(view);
        const bool isNew = !before || owner() != before;
        own(person);
        return isNew;
    }

    static bool Try(Visitor &user, const QString &what, const std::function<void()> &open)
    {
        return user.Try(what, open, [&](TZVFrame &frame) {
            auto *const list = qobject_cast<ListFrame *>(&frame);
            if (list && !KeepsSelection(*list))
                user.faults << what + ": another row is selected when the list is read again";
            if (list && !KeepsTicks(*list))
                user.faults << what + ": ticks are lost when the list is read again";
            if (HasFieldWithLetterOfDelete(frame))
                user.faults << what + ": a field has the letter of a button that deletes";
            if (const QStringList letters = LettersOfTwoTools(frame); !letters.isEmpty())
                user.faults << what + ": two buttons have " + letters.join(", ");
        });
    }

    static void OpenAllOf(Visitor &user, TZVdaModule &module)
    {
        TZVFramesetContainer &container = *user.container;
        const QString name = ModuleIDToName(module.GetModuleID()) + ' ';
        const TZVParty &party = *container.GetParty();
        if (const ModuleMenu *const menus = module.GetMainMenu(container.GetKind()))
            for (const QPointer<QAction> &action : Visitor::Entries(menus->mnuCreate) + Visitor::Entries(menus->mnuVisa)) {
                if (!action || !action->isEnabled() || !action->isVisible() || action->isSeparator())
                    continue;
                const QString text = name + action->text();
                const bool opens = Try(user, text, [&] { user.Choose(action); });
                // The entries of these two are requests to other programs, or open a file.
                if (!opens && module.GetModuleID() != miWebBrowser && module.GetModuleID() != miEconomyZA)
                    user.faults << text + ": no page opens";
            }

        TZVOpenModuleCommandList commands;
        module.GetModuleCommands(container.GetKind(), party.GetCaseBookID(), commands);
        for (int i = 0; i < commands.Count(); ++i) {
            TZVOpenModuleCommand command = commands.GetItem(i).command;
            if (command.GetModuleID() == miNone)
                command.SetModuleID(module.GetModuleID());
            Try(user, command.GetText(), [&] { container.ExecuteCommand(command.GetText()); });
        }

        if (const TMiniInfo minis = module.GetMiniInfo(container.GetKind()); module.GetModuleFlags() & mfMini && minis.visible)
            for (const QString &option : minis.options.isEmpty() ? QStringList("") : minis.options)
                Try(user, name + "mini " + option, [&] {
                    const TZVOpenModuleCommand command(module.GetModuleID(), mcMini, TZVModuleParamCommand(option.section(';', 0, 0)));
                    const std::unique_ptr<QWidget> made(module.CreateModuleFrame(nullptr, command));
                    auto *const mini = qobject_cast<TZVMiniFrame *>(made.get());
                    if (!mini)
                        throw Error("there is none");
                    mini->resize(module.GetMiniSize(option));
                    mini->LoadData();
                    mini->grab();
                });

        // The newest record of each class that the user's unit has written
        SqlValues own{party.GetPatient().patientID, party.GetCaseBookID(), FrameData()->unitID, int(module.GetModuleID())};
        for (int type = 0; type < 3; ++type) {
            const DataRowID id(user.clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE PatientID = ? AND JournalTypeID = ? AND UnitID = ? AND ModuleID = ? AND "
                                                   "RecordClass = ModuleID * 10 + ? AND CancelsDataRowID IS NULL", own + SqlValues{type}).toInt());
            if (!id)
                continue;
            for (const auto &[kind, state] : {std::pair{mcView, vsView}, {mcEdit, vsEdit}}) {
                const QString command = OpenFrameText(module.GetModuleID(), kind, state, id);
                Try(user, command, [&] {
                    container.ExecuteCommand(command);
                    if (kind == mcView && !ShowsChanges(user, command, id))
                        user.faults << command + ": asked for again, it shows the record as it was";
                });
            }
            for (TZVdaModule *const asked : {&module, FrameData()->FindModule(module.GetModuleID(), true)})
                Try(user, name + "preview " + QString::number(id.value), [&] {
                    const TZVOpenModuleCommand command(OpenFrameText(module.GetModuleID(), mcPreView, vsNone, id));
                    if (const std::unique_ptr<QWidget> preview{asked->CreateModuleFrame(nullptr, command)})
                        preview->grab();
                });
        }
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void opens_data()
    {
        QTest::addColumn<QString>("login");
        for (const char *login : {"anna", "olof"})
            QTest::newRow(login) << login;
    }
    void opens()
    {
        QFETCH(QString, login);
        Visitor user(login, PatientOfTest());
        for (const TZVPanel *const panel : user.container->findChildren<TZVPanel *>())
            if (panel->GetText().contains("The module is not enabled!"))
                user.faults << "the first page has a panel without its module";
        user.CloseAll();

        for (TZVdaModule *const module : user.Modules())
            OpenAllOf(user, *module);
        Try(user, "settings", [&] {
            TfrmSettings dialog;
            dialog.AddModulePages(user.container->GetDataModules());
            dialog.show();
            for (QTreeWidgetItemIterator page(dialog.findChild<QTreeWidget *>("treeSettings")); *page; ++page) {
                user.doing = "settings " + (*page)->text(0);
                (*page)->treeWidget()->setCurrentItem(*page);
                dialog.grab();
            }
        });
        QVERIFY2(user.faults.isEmpty(), qPrintable('\n' + user.faults.join('\n')));
        QVERIFY(user.opened > 0);
    }
};

TEST_CLASS(TestEveryFrame)
#include "everyframe.moc"
