#include "frames/editframe.h"
#include "frames/listof.h"
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

// A small module of plans with GUID keys, versions and steps below each plan, on a server of a few lines.
namespace {
struct Plan {
    QString guid, name;
    int version = 1;
    PatientID patientID{516};
    bool deleted = false;
    int steps = 0;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"PlanID", &Plan::guid}, Field{"Name", &Plan::name}, Field{"Version", &Plan::version}, Field{"PatientID", &Plan::patientID},
                          Field{"Deleted", &Plan::deleted}};
    }
};

struct Plans {
    std::vector<Plan> all;
    QString refused, hidden;            // the name that cannot be saved or deleted, and that of a filter
    QString told;                       // cannot be deleted, which the list tells itself
    TMsgDlgType tellsAs = mtWarning;
    TMsgDlgButtons offers = mbOK;
    bool readingFails = false, tellingFails = false, sends = false;
    int loads = 0;
    QStringList printed;

    QString Add(Plan plan)
    {
        plan.guid = QUuid::createUuid().toString().toUpper();
        return all.emplace_back(plan).guid;
    }
    Plan &Find(const RowKey &key) { return *std::ranges::find(all, key.Text(), &Plan::guid); }
    static Recordset Empty()
    {
        return Recordset(QList<FieldDef>{{"PlanID", FieldType::Guid}, {"Name", FieldType::String, 10}, {"Version", FieldType::Integer},
                                         {"PatientID", FieldType::Integer},
                                         {"Deleted", FieldType::Boolean}, {"CreatedBy", FieldType::Integer}, {"Created", FieldType::DateTime}});
    }
    static Recordset Steps() { return Recordset(QList<FieldDef>{{"Step", FieldType::Integer}}); }
    Recordset Versions(const RowKey &key, int from)
    {
        if (readingFails)
            throw Error("No answer");
        const Plan &plan = Find(key);
        Recordset rows = Empty();
        for (int version = from < 0 ? plan.version : from; version <= plan.version; ++version)
            rows.AddRow({plan.guid, plan.name, version, plan.patientID.value, plan.deleted, 100012, QVariant::fromValue(Now())});
        rows.First();
        return rows;
    }
    QString Save(const Recordsets &rows)
    {
        Plan plan = FromRow<Plan>(rows[0]);
        plan.steps = rows[1].RecordCount();
        if (plan.name == refused || (!plan.guid.isEmpty() && Find(plan.guid).version != plan.version))
            throw Error("Refused");
        ++plan.version;
        return plan.guid.isEmpty() ? Add(plan) : (Find(plan.guid) = plan).guid;
    }
} plans;

const RowCommand planCommand{"PlanGUID", "Kind|Plan"};

class PlanList : public ListOf<Plan> {
public:
    explicit PlanList(QWidget *parent) : ListOf(parent, "Plans", {{"Name", "Name", 100, &Plan::name}}, &Plan::guid, planCommand)
    {
        Rows.look = [](const Plan &plan, TZVTreeListRow &row) {
            for (int i = 0; i < plan.steps; ++i)
                row.AddChild("Step");
        };
        ReloadAlsoOn(amText);
        AddTool(ttDelete, [this] { Delete(); });
    }
    std::vector<Plan> Load() override
    {
        ++plans.loads;
        std::vector<Plan> shown = plans.all;
        std::erase_if(shown, [](const Plan &plan) { return plan.name == plans.hidden; });
        return shown;
    }
    void Preview(const Plan &) override {}
    void DeleteRows(const std::vector<Plan> &rows) override
    {
        for (const Plan &plan : rows) {
            if (plan.name == plans.told)
                return void(MessageDlgDefault("A colleague was faster", plans.tellsAs, plans.offers));
            if (plan.name == plans.refused || !std::erase_if(plans.all, [&](const Plan &stored) { return stored.guid == plan.guid; }))
                throw Error("Refused");
        }
    }
    bool PrintCard(const Plan &plan, bool direct) override
    {
        plans.printed << plan.name + (direct ? "" : " with dialog");
        std::ranges::reverse(plans.all);        // as when a message arrives behind the print dialog
        Refresh();
        return plan.name != plans.refused;
    }
    void PrintList() override { plans.printed << "List"; }
};

class PlanEdit : public EditOf<Plan> {
public:
    explicit PlanEdit(QWidget *parent) : EditOf(parent, {"New", "Edit"}, planCommand)
    {
        takesEveryNew = true;
        SetForm(ui::page(bind("edtName", "Name", &Plan::name)));
        OfferVersion();
    }
    Recordsets NewRows() override { return {Plans::Empty(), Plans::Steps()}; }
    Recordsets LoadRows() override { return {plans.Versions(key, -1), Plans::Steps()}; }
    void WriteRows(Recordsets &copies) override
    {
        EditOf::WriteRows(copies);
        copies[1].Append();
    }
    std::optional<RowKey> StoreRows(const Recordsets &copies) override
    {
        const QString guid = plans.Save(copies);
        return plans.sends ? RowKey() : guid;
    }
    void Announce(bool isNew) override
    {
        EditOf::Announce(isNew);
        if (plans.tellingFails)
            throw Error("No printer");
    }
    void PasteLinks(const TZVDataRowLinkList &) override { ++pasted; }
    int pasted = 0;
};

class PlanView : public ViewFrame {
public:
    explicit PlanView(QWidget *parent) : ViewFrame(parent, "View", planCommand)
    {
        OfferVersions([this] { return plans.Versions(key, 1); });
    }
    Recordset ShowRow(int version) override { return plans.Versions(key, version); }
    using ViewFrame::ShowVersion;
};

class PlanModule : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miCasePlan, mfCaseBook | mfMyWork};
    explicit PlanModule(QObject *container) : TZVdaModule(container, module) {}
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        if (command.GetFrameKind() == mcOverView)
            return new PlanList(parent);
        if (!planCommand.IsFor(command.param))
            return nullptr;
        return command.GetFrameKind() == mcView ? static_cast<QWidget *>(new PlanView(parent)) : new PlanEdit(parent);
    }
};

class PlanMini : public GridMini {
public:
    PlanMini() : GridMini(nullptr, "Plans") {}
    QList<MiniGroup> Load(int) override { return groups; }
    QList<MiniGroup> groups;
};

template<class Frame> Frame *Open(CaseBooks &desk, TModuleClass kind, TViewState state = vsNone, const RowKey &key = {}, const QString &more = {})
{
    return dynamic_cast<Frame *>(desk.Open<TZVFrame>(planCommand.Text(miCasePlan, kind, state, key) + more));
}
}

class TestRowFrames : public QObject {
    Q_OBJECT

    int errors_ = 0;

private slots:
    void initTestCase() { RegisterModuleDataClass<PlanModule>(); }
    void init()
    {
        plans = {.refused = "Refused"};
        errors_ = 0;
        SetErrorHandler([this](QObject *, std::exception_ptr) { ++errors_; });
    }
    void cleanup() { SetErrorHandler({}); }

    void theTickedRowsAreDeletedOnceEach()
    {
        CaseBooks desk;
        for (const Plan &plan : {Plan{.name = "One", .steps = 2}, {.name = "Refused"}, {.name = "Three"}})
            plans.Add(plan);
        auto *const list = Open<PlanList>(desk, mcOverView);
        TZVTreeList &tree = *list->TreeList;
        tree.SetSelectedRow(4);
        for (int row = 0; row < 4; ++row)
            tree.GetRow(row)->SetChecked(true);
        Answers answers{mrOk, mrCancel, mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(errors_, 1);
        QTRY_COMPARE(tree.GetRowCount(), 2);            // what went before the refusal is gone from the list too
        QVERIFY(tree.GetRow(0)->GetChecked());
        tree.GetRow(0)->SetChecked(false);
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(tree.GetRowCount(), 2);
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(tree.GetRowCount(), 1);
        QCOMPARE(plans.all.front().name, "Refused");
        QCOMPARE(Questions(answers), QStringList("Do you want to delete 4 registrations?") + QStringList(2, "Do you want to delete selected registration?"));
        QVERIFY(answers.texts[0].endsWith("\r\n\r\nOne\r\nStep\r\nStep\r\nRefused") && answers.texts[1].endsWith("\r\n\r\nThree"));
    }

    void cardsOfTheTickedRowsElseTheList()
    {
        CaseBooks desk;
        for (const Plan &plan : {Plan{.name = "One", .steps = 1}, {.name = "Two"}, {.name = "Refused"}, {.name = "Four"}})
            plans.Add(plan);
        auto *const list = Open<PlanList>(desk, mcOverView);
        list->Print();
        for (int row = 0; row < 5; ++row)
            list->TreeList->GetRow(row)->SetChecked(true);
        list->Print();
        QCOMPARE(plans.printed, QStringList({"List", "One with dialog", "Two", "Refused"}));
    }

    void oneReloadForTheMessagesOfItsModule()
    {
        CaseBooks desk;
        auto *const list = Open<PlanList>(desk, mcOverView);
        TZVFrame other;
        other.SetParty(list->GetParty());
        const auto loadsAfter = [&](TModuleID sender) {
            other.SetModuleID(sender);
            plans.loads = 0;
            other.Events().PostString("One");
            other.Events().PostString("Two");
            for (int turn = 0; turn < 3; ++turn)
                QApplication::processEvents();
            return plans.loads;
        };
        QCOMPARE(loadsAfter(miMail), 0);
        QCOMPARE(loadsAfter(miCasePlan), 1);
    }

    void aSaveCanBeRepeated()
    {
        CaseBooks desk;
        auto *const edit = Open<PlanEdit>(desk, mcNew, vsNew);
        QCOMPARE(edit->focusWidget()->objectName(), "edtName");
        QCOMPARE(edit->findChild<QLineEdit *>("edtName")->property("fieldSize").toInt(), 10);
        QVERIFY(!Trigger(*edit, "btnSave"));
        QVERIFY(Type(*edit, "edtName", "Refused") && Trigger(*edit, "btnSave"));
        QCOMPARE(errors_, 1);
        QVERIFY(edit->HasUnsavedChanges());
        plans.tellingFails = true;
        QVERIFY(Type(*edit, "edtName", "First") && edit->Save());
        QCOMPARE(errors_, 2);
        QCOMPARE(plans.all.front().steps, 1);           // not those of the first attempt as well
        QCOMPARE(edit->windowTitle(), "Edit");
        QVERIFY(!edit->HasUnsavedChanges() && edit->findChild<QWidget *>("VersionInfo")->isVisible());
        auto *const count = ui::MakeField<QSpinBox>("spnCount");
        count->setParent(edit);
        count->show();
        QTest::keyClicks(count, "250");
        QVERIFY(edit->HasUnsavedChanges());
        count->hide();                                  // by an option: after a save he would be asked, and might save once more
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "edtName", "Second") && edit->Save());
        QCOMPARE(plans.all.size(), 1u);
        QCOMPARE(plans.all.front().name, "Second");
        QCOMPARE(plans.all.front().version, 2);
        QVERIFY(Open<PlanEdit>(desk, mcNew, vsNew) != edit);
        QCOMPARE(Open<PlanEdit>(desk, mcEdit, vsEdit, plans.all.front().guid.toLower()), edit);
    }

    // Else the next "Delete" takes the row that was selected before.
    void whatWasJustStoredIsSelected()
    {
        CaseBooks desk;
        for (const char *const name : {"One", "Two"})
            plans.Add({.name = name});
        auto *const list = Open<PlanList>(desk, mcOverView);
        const auto selected = [&] { return list->TreeList->GetFocusedRow() ? list->TreeList->GetFocusedRow()->GetText(0) : QString(); };
        const auto store = [&](const QString &name) {
            auto *const edit = Open<PlanEdit>(desk, mcNew, vsNew);
            QVERIFY(Type(*edit, "edtName", name) && Trigger(*edit, "btnSave"));
        };
        QCOMPARE(selected(), "One");
        store("Three");
        QTRY_COMPARE(selected(), "Three");
        list->TreeList->SetSelectedRow(1);
        list->Refresh();
        QCOMPARE(selected(), "Two");
        plans.hidden = "Four";                          // by a filter
        store("Four");
        QTRY_COMPARE(selected(), "");
    }

    // A colleague has written something else there: the next "Delete" would take it unread.
    void aChoiceStandsForWhatWasShown()
    {
        CaseBooks desk;
        for (const char *const name : {"One", "Two", "Three"})
            plans.Add({.name = name});
        auto *const list = Open<PlanList>(desk, mcOverView);
        TZVTreeList &tree = *list->TreeList;
        const auto chosen = [&] {
            QStringList texts;
            for (const TZVTreeListRow *const row : tree.GetCheckedRows())
                texts << '*' + row->GetText(0);
            return (tree.GetFocusedRow() ? texts << tree.GetFocusedRow()->GetText(0) : texts).join(' ');
        };
        const auto colleague = [&](int plan, const QString &name) {
            plans.all[plan].name = name;
            ++plans.all[plan].version;
            QCOMPARE(Open<PlanList>(desk, mcOverView), list);           // from the menu, and it shows what he has done
            QTRY_COMPARE(tree.GetRow(plan)->GetText(0), name);
        };
        for (const int row : {0, 1})
            tree.GetRow(row)->SetChecked(true);
        tree.SetSelectedRow(2);
        colleague(1, "His");
        QCOMPARE(chosen(), "*One Three");
        colleague(2, "His too");
        QCOMPARE(chosen(), "*One");

        // What the user writes himself stays chosen, also when he does it in another casebook.
        tree.GetRow(2)->SetChecked(true);
        const auto write = [&](const QString &name) {
            auto *const edit = Open<PlanEdit>(desk, mcEdit, vsEdit, plans.all[2].guid);
            QVERIFY(Type(*edit, "edtName", name) && Trigger(*edit, "btnSave"));
        };
        write("Mine");
        QTRY_COMPARE(chosen(), "*One *Mine Mine");
        TZVFramesetContainer &before = *desk.active;
        desk.Show(516, 9);
        write("Again");
        desk.GoTo(before);
        QCOMPARE(Open<PlanList>(desk, mcOverView), list);
        QTRY_COMPARE(chosen(), "*One *Again Again");
    }

    // The message has just told the user that nothing was done: he presses the button once more, and means the same row.
    void afterARefusalNothingElseIsChosen_data()
    {
        QTest::addColumn<bool>("isTold");
        QTest::addColumn<int>("type");
        QTest::addColumn<int>("buttons");
        QTest::addColumn<QString>("selected");
        QTest::newRow("done") << false << 0 << 0 << "Three";
        QTest::newRow("told by the list itself") << true << int(mtWarning) << int(mbOK) << "";
        QTest::newRow("told without a warning") << true << int(mtConfirmation) << int(mbOK) << "";
        QTest::newRow("broken off by the user") << true << int(mtWarning) << int(mbOK | mbCancel) << "";
    }
    void afterARefusalNothingElseIsChosen()
    {
        QFETCH(bool, isTold);
        QFETCH(int, type);
        QFETCH(int, buttons);
        CaseBooks desk;
        for (const char *const name : {"One", "Two", "Three"})
            plans.Add({.name = name});
        auto *const list = Open<PlanList>(desk, mcOverView);
        TZVTreeList &tree = *list->TreeList;
        tree.SetSelectedRow(1);
        if (isTold) {
            plans.told = "Two";
            plans.tellsAs = TMsgDlgType(type);
            plans.offers = TMsgDlgButtons(buttons);
            plans.hidden = "Two";                       // by a colleague, who has deleted it
        }
        Answers answers{mrOk};          // to the question before; the next gets the answer that changes nothing
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(tree.GetRowCount(), 2);
        QTEST(tree.GetFocusedRow() ? tree.GetFocusedRow()->GetText(0) : QString(), "selected");
    }

    void withNothingToGoOnWithItCloses_data()
    {
        QTest::addColumn<bool>("isSent");
        QTest::newRow("sent") << true;
        QTest::newRow("not read again") << false;
    }
    void withNothingToGoOnWithItCloses()
    {
        QFETCH(bool, isSent);
        CaseBooks desk;
        auto *const edit = Open<PlanEdit>(desk, mcNew, vsNew);
        (isSent ? plans.sends : plans.readingFails) = true;
        QVERIFY(Type(*edit, "edtName", "First") && edit->Save());
        QVERIFY(desk.active->GetFrames().isEmpty());
        QVERIFY(!edit->Save());
        QCOMPARE(plans.all.size(), 1u);
    }

    void linksComeToTheNewOne()
    {
        CaseBooks desk;
        auto *const edit = Open<PlanEdit>(desk, mcNew, vsNew, {}, ":PasteLink");
        QCOMPARE(edit->pasted, 1);
        QCOMPARE(Open<PlanEdit>(desk, mcNew, vsNew), edit);
        QCOMPARE(Open<PlanEdit>(desk, mcNew, vsNew, {}, ":PasteLink"), edit);
        QCOMPARE(edit->pasted, 2);
        QVERIFY(!edit->MatchesCommand(TZVModuleParamCommand("vsNew:-1:Kind|Other:PasteLink")));
        QVERIFY(Type(*edit, "edtName", "First") && edit->Save());
        QVERIFY(Open<PlanEdit>(desk, mcNew, vsNew, {}, ":PasteLink") != edit);
        QCOMPARE(edit->pasted, 2);
    }

    void onlyTheNewestVersionIsEdited()
    {
        CaseBooks desk;
        plans.Add({.name = "One", .version = 2});
        QTest::keyClick(Open<PlanList>(desk, mcOverView)->TreeList->SubTreeList, Qt::Key_Return);
        auto *const view = dynamic_cast<PlanView *>(desk.active->GetActiveFrame());
        QVERIFY(view);
        view->ShowVersion(1);
        QVERIFY(!Trigger(*view, "btnEdit"));
        view->ShowVersion(2);
        QVERIFY(Trigger(*view, "btnEdit"));
        QTRY_VERIFY(dynamic_cast<PlanEdit *>(desk.active->GetActiveFrame()));
        QCOMPARE(desk.active->GetActiveFrame()->findChild<QLineEdit *>("edtName")->text(), "One");
        QCOMPARE(desk.active->GetFrames().size(), 2);

        auto *const deleted = Open<PlanEdit>(desk, mcEdit, vsEdit, plans.Add({.name = "Gone", .deleted = true}));
        QVERIFY(Type(*deleted, "edtName", "Back"));
        QVERIFY(!Trigger(*deleted, "btnSave") && !deleted->Save());
    }

    void aCasebookRefusesTheRowOfAnotherPatient()
    {
        CaseBooks desk;
        const QString guid = plans.Add({.name = "One", .patientID = PatientID(602)});
        desk.Show(516);
        for (const int master : {0, 516}) {             // also of his own other registration: the editor would write into it what this casebook has
            desk.clinic.Run("UPDATE Patient SET MasterPatientID = NULLIF(?, 0) WHERE PatientID = 602", {master});
            for (const auto &[kind, state] : {std::pair(mcEdit, vsEdit), {mcView, vsView}})
                guarded(this, [&] { Open<TZVFrame>(desk, kind, state, guid); });
        }
        QCOMPARE(errors_, 4);
        QVERIFY(desk.active->GetFrames().isEmpty());
        desk.Show(0, 0);
        QVERIFY(Open<PlanEdit>(desk, mcEdit, vsEdit, guid));
    }

    void groupsOfAMiniShareItsLines()
    {
        PlanMini mini;
        mini.resize(300, 6 * 16);
        mini.groups = {{.widths = {20, 100}}, {.caption = "Waiting", .widths = {100}, .rows = {{"A"}, {"B"}}}};
        for (int i = 0; i < 6; ++i) {
            mini.groups[0].rows << QStringList{"", QString::number(i)};
            mini.groups[0].Cell(1).font.strikeOut = i == 1;
        }
        mini.show();
        mini.LoadData();
        QApplication::processEvents();
        const auto grids = mini.findChildren<TZVMiniStringGrid *>();
        QCOMPARE(grids.size(), 2);
        // One row more than it has room for makes a grid say "more...".
        QCOMPARE(QList({grids[0]->GetVisibleRowCount(), grids[0]->GetRowCount(), grids[1]->GetVisibleRowCount(), grids[1]->GetRowCount()}),
                 QList({3, 4, 2, 2}));
        QVERIFY(grids[0]->GetCell(1, 1)->GetFont().strikeOut && !grids[0]->GetCell(1, 0)->GetFont().strikeOut && !grids[0]->GetCell(0, 1)->GetFont().strikeOut);
    }

    // On a large screen font a panel has few lines: the groups lay on each other, or a caption without rows said that there were none.
    void aGroupWithoutRoomIsToldByTheOneAbove()
    {
        PlanMini mini;
        mini.resize(300, 4 * 16 + 5);
        for (const char *const caption : {"Waiting", "Booked", "Ended"})
            mini.groups << MiniGroup{.caption = caption, .widths = {100}, .rows = {{"A"}}};
        mini.show();
        mini.LoadData();
        QApplication::processEvents();
        const auto grids = mini.findChildren<TZVMiniStringGrid *>();
        QCOMPARE(grids.size(), 2);
        QVERIFY(grids[1]->mapTo(&mini, grids[1]->rect().bottomLeft()).y() < mini.height());
        QVERIFY(grids[0]->GetRowCount() == 1 && grids[1]->GetRowCount() > grids[1]->GetVisibleRowCount());
    }
};

TEST_CLASS(TestRowFrames)
#include "rowframes.moc"
