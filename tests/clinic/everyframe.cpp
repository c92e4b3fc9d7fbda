#include "allmodules.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/resources.h"
#include "frames/listframe.h"
#include "framework/miniframe.h"
#include "framework/module.h"
#include "framework/settingsdialog.h"
#include "server/loader.h"
#include "shell/overviews/overviewpanel.h"
#include "shell/window/help.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/mainwindow.h"

// Whatever a module offers is opened, from the program's own list of modules: a new one cannot be forgotten here.
class TestEveryFrame : public QObject {
    Q_OBJECT

    static constexpr int patientWithHistory = 530, patientOfChildCare = 513, patientWithoutRecords = 700;
    QStringList faults_;
    QString doing_;
    int opened_ = 0;
    enum { Nothing, FirstRow, LastRow } takes_ = Nothing;       // of the lists in the dialogs that come before a page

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

    // Somebody else has been made responsible at another desk.
    static bool ShowsChanges(MainWindow &client, TZVFramesetContainer &container, const QString &view, DataRowID id)
    {
        const auto owner = [&] {
            QApplication::processEvents();
            const auto *const header = container.findChild<TfrmNotatInfo *>();
            return header ? header->GetLiableID() : UserDataID();
        };
        const auto own = [&](int user) { client.clinic.Run("UPDATE DataRowVersion SET OwnedBy = ? WHERE DataRowID = ?", {user, id}); };
        const UserDataID before = owner();
        const int user = client.clinic.Value("SELECT OwnedBy FROM DataRowVersion WHERE DataRowID = ?", {id}).toInt();
        own(user == 14 ? 12 : 14);
        container.ExecuteCommand(view);
        const bool isNew = !before || owner() != before;
        own(user);
        return isNew;
    }

    // A frame may ask something first, say why it cannot be opened, or open in "My work".
    bool Try(MainWindow &client, TZVFramesetContainer &container, const QString &what, const std::function<void()> &open)
    {
        doing_ = what;
        guarded(nullptr, open);
        QApplication::processEvents();
        bool opens = false;
        for (TZVFramesetContainer *const shown : std::set{&container, client->GetMyWorkContainer()}) {
            for (TZVFrame *const frame : shown->GetFrames()) {
                ++opened_;
                if (!frame->IsInitialised() || frame->windowTitle().isEmpty() || frame->findChildren<QWidget *>().isEmpty())
                    faults_ << what + ": an empty page";
                if (frame->helpContext && HelpPage(frame->helpContext).isEmpty())
                    faults_ << what + ": its help page is missing";
                if (auto *const list = qobject_cast<ListFrame *>(frame); list && !KeepsSelection(*list))
                    faults_ << what + ": another row is selected when the list is read again";
                if (auto *const list = qobject_cast<ListFrame *>(frame); list && !KeepsTicks(*list))
                    faults_ << what + ": ticks are lost when the list is read again";
            }
            if (shown->GetFrames().size() < shown->PageCount())
                faults_ << what + ": a page without a frame";
            opens = opens || shown->PageCount();
            shown->GetTabControl()->grab();
            shown->AbortMacro();
            shown->CloseAllPages();
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        client->SwitchToContainer(int(client->containers->GetContainers().indexOf(&container)));
        return opens;
    }

    void Accept(QDialog &dialog) const
    {
        if (Type(dialog, "edtName", "Holm"))            // a patient
            Trigger(dialog, "btnSearch");
        else if (auto *const list = dialog.findChild<TZVTreeList *>())
            list->SetSelectedRow(takes_ == FirstRow ? 0 : list->GetRowCount() - 1);
        if (!Trigger(dialog, "btnOK"))
            dialog.accept();
    }

    static QList<QAction *> Entries(const QMenu *menu)
    {
        QList<QAction *> entries;
        for (QAction *const action : menu->actions())
            entries << (action->menu() ? Entries(action->menu()) : QList{action});
        return entries;
    }

    void OpenAllOf(MainWindow &client, TZVFramesetContainer &container, TZVdaModule &module)
    {
        const QString name = ModuleIDToName(module.GetModuleID()) + ' ';
        const TZVParty &party = *container.GetParty();
        if (const ModuleMenu *const menus = module.GetMainMenu(container.GetKind()))
            for (const QPointer<QAction> action : Entries(menus->mnuCreate) + Entries(menus->mnuVisa)) {
                if (!action || !action->isEnabled() || !action->isVisible() || action->isSeparator())
                    continue;
                const QString text = name + action->text();
                bool opens = false;
                for (const auto takes : {Nothing, FirstRow, LastRow})
                    if (!opens && action) {
                        takes_ = takes;
                        opens = Try(client, container, text, [&] { action->trigger(); });
                    }
                takes_ = Nothing;
                // The entries of these two are requests to other programs, or open a file.
                if (!opens && module.GetModuleID() != miWebBrowser && module.GetModuleID() != miEconomyZA)
                    faults_ << text + ": no page opens";
            }

        TZVOpenModuleCommandList commands;
        module.GetModuleCommands(container.GetKind(), party.GetCaseBookID(), commands);
        for (int i = 0; i < commands.Count(); ++i) {
            TZVOpenModuleCommand command = commands.GetItem(i).command;
            if (command.GetModuleID() == miNone)
                command.SetModuleID(module.GetModuleID());
            Try(client, container, command.GetText(), [&] { container.ExecuteCommand(command.GetText()); });
        }

        if (const TMiniInfo minis = module.GetMiniInfo(container.GetKind()); module.GetModuleFlags() & mfMini && minis.visible)
            for (const QString &option : minis.options.isEmpty() ? QStringList("") : minis.options)
                Try(client, container, name + "mini " + option, [&] {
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
            const DataRowID id(client.clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE PatientID = ? AND JournalTypeID = ? AND UnitID = ? AND ModuleID = ? AND "
                                                   "RecordClass = ModuleID * 10 + ? AND CancelsDataRowID IS NULL", own + SqlValues{type}).toInt());
            if (!id)
                continue;
            for (const auto &[kind, state] : {std::pair{mcView, vsView}, {mcEdit, vsEdit}}) {
                const QString command = OpenFrameText(module.GetModuleID(), kind, state, id);
                Try(client, container, command, [&] {
                    container.ExecuteCommand(command);
                    if (kind == mcView && !ShowsChanges(client, container, command, id))
                        faults_ << command + ": asked for again, it shows the record as it was";
                });
            }
            for (TZVdaModule *const asked : {&module, FrameData()->FindModule(module.GetModuleID(), true)})
                Try(client, container, name + "preview " + QString::number(id.value), [&] {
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
        QTest::addColumn<QString>("user");
        QTest::addColumn<int>("patient");       // 0: "My work"
        for (const char *user : {"anna", "olof"})
            for (const int patient : {0, patientWithHistory, patientOfChildCare, 514, 516, 517, 4711, patientWithoutRecords})
                QTest::addRow("%s %d", user, patient) << user << patient;
    }
    void opens()
    {
        QFETCH(QString, user);
        QFETCH(int, patient);
        MainWindow client(user);
        const SampleSil sil(client.clinic);
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
        client.clinic.Run("INSERT INTO EcCashRegUser (EcCashRegID, UserID) VALUES (3, 12)");        // only its claims have an agreement
        faults_.clear();
        opened_ = 0;
        SetErrorHandler([this](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const std::exception &thrown) {
                faults_ << doing_ + ": " + thrown.what();
            }
        });
        const Answerer before = SetAnswerer([this](const Question &question) {
            return !takes_ ? question.Harmless() : question.buttons & mbYes ? mrYes : mrOk;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QTimer closer;
        connect(&closer, &QTimer::timeout, [this] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (dialog && takes_ && !dialog->property("accepted").toBool()) {
                dialog->setProperty("accepted", true);
                QMetaObject::invokeMethod(dialog, [this, dialog] { Accept(*dialog); }, Qt::QueuedConnection);       // it may ask something itself
            } else if (dialog)
                dialog->done(QDialog::Rejected);
        });
        closer.start(5);
        if (patient)
            client.Open(QString("Journal:%1:%2#").arg(patient == patientOfChildCare ? 9 : 7).arg(patient));
        TZVFramesetContainer &container = *client->GetActiveContainer();
        QCOMPARE(container.GetParty()->GetPatient().patientID.value > 0 ? container.GetParty()->GetPatient().patientID.value : 0, patient);
        for (const TZVPanel *const panel : container.findChildren<TZVPanel *>())
            if (panel->GetText().contains("The module is not enabled!"))
                faults_ << "the first page has a panel without its module";
        container.CloseAllPages();
        client->GetMyWorkContainer()->CloseAllPages();

        for (TZVdaModule *const module : container.GetDataModules())
            if (module->TakesPart())
                OpenAllOf(client, container, *module);
        Try(client, container, "settings", [&] {
            TfrmSettings dialog;
            dialog.AddModulePages(container.GetDataModules());
            dialog.show();
            for (QTreeWidgetItemIterator page(dialog.findChild<QTreeWidget *>("treeSettings")); *page; ++page) {
                doing_ = "settings " + (*page)->text(0);
                (*page)->treeWidget()->setCurrentItem(*page);
                dialog.grab();
            }
        });
        InstallErrorHandler();
        QVERIFY2(faults_.isEmpty(), qPrintable('\n' + faults_.join('\n')));
        QVERIFY(opened_ > 0);
    }
};

TEST_CLASS(TestEveryFrame)
#include "everyframe.moc"
