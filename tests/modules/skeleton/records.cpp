#include "controls/richtext/richpreview.h"
#include "core/facade/drfacade.h"
#include "modules/skeleton/skeleton_edit.h"
#include "modules/skeleton/skeleton_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/recordlistener.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/skeletonmodule.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char newRecord[] = "miOphthalmology;mcNew;vsNew:-1:", list[] = "miOphthalmology;mcOverView;-1:";
QString Editor(DataRowID id) { return OpenFrameText(TModuleID(31), mcEdit, vsEdit, id); }

// A module whose new records are picked, several in one editor, and whose list can be turned round.
class PickEdit : public RecordEdit<RecordModule<XXXX>> {
public:
    explicit PickEdit(QWidget *parent) : RecordEdit(parent, "New", "Edit")
    {
        picksRecords = true;
        SetForm(ui::page(RecordList("Grid", {{"Name", "Name", 100, &XXXX::name}}), bind("edtName", "Name", &XXXX::name),
                         bind("chkActive", "Active", &XXXX::active)));
    }
    void Pick(const QString &name)
    {
        AddRecord();
        record.name = name;
        Store();
    }
    using RecordEdit::RemoveRecord;
    using RecordEdit::ShowRecordNo;
};

class PickList : public RecordOverview<RecordModule<XXXX>> {
public:
    explicit PickList(QWidget *parent) : RecordOverview(parent, "Picked")
    {
        SetColumns({{"Name", "Name", 100, &XXXX::name}});
        OfferRepeat("btnCopy");
        ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending")));
        ZVSlidePanel->SetPanelState(spFixed);
    }
};

class Picked : public RecordModule<XXXX> {
public:
    static constexpr ModuleInfo module{miOptometry, mfCaseBook};
    explicit Picked(QObject *container)
        : RecordModule(container, module, {.name = "Picked", .classID = "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", .caption = "Picked",
                                           .overviewFrame = Make<PickList>, .editFrame = Make<PickEdit>})
    {
    }
    void Preview(const XXXX &, TfrmDataRowPreViewRich &) override {}
};

// A module whose records have lines below them, are sent when they are stored, and go to the server one at a time.
class OrderEdit : public RecordEdit<RecordModule<XXXX>> {
public:
    explicit OrderEdit(QWidget *parent) : RecordEdit(parent, "New", "Edit")
    {
        SetForm(ui::page(bind("edtName", "Name", &XXXX::name), NewRecords("New", {{"Name", "Name", 100, &XXXX::name}}, "btnMore", "btnLess")));
    }
    void AddLine(const QString &text) { rows.children[0].AddRow({text}); }
    void Stored(DataRowID id) override
    {
        sent << id;
        throw Error("The line is down.");
    }
    QList<DataRowID> sent;
};

class OrderList : public RecordOverview<RecordModule<XXXX>> {
public:
    explicit OrderList(QWidget *parent) : RecordOverview(parent, "Orders")
    {
        SetColumns({{"Name", "Name", 100, &XXXX::name}});
        OfferPaste();
    }
};

class Orders : public RecordModule<XXXX> {
public:
    static constexpr ModuleInfo module{miLab, mfCaseBook};
    explicit Orders(QObject *container)
        : RecordModule(container, module, {.name = "Order", .classID = "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", .newAction = "act07MakeOrder",
                                           .caption = "Order", .overview = "Orders", .newMenu = "Lab",
                                           .overviewFrame = Make<OrderList>, .editFrame = Make<OrderEdit>})
    {
    }
    RecordRows NewRow() override { return {RecordModule::NewRow(), {Recordset({{"Text", FieldType::String}})}}; }
    RecordRows GetRow(DataRowID id, int version) override { return {RecordModule::GetRow(id, version), {lines.value(id, NewRow().children[0])}}; }
    DataRowID SaveRows(const RecordRows &rows) override
    {
        if (rows.RowCount() != 1 || rows.ValueAt(0, rows.Field(u"Name")) == "Answered")
            throw Error("Refused.");
        const DataRowID id = RecordModule::SaveRows(rows);
        lines[id] = rows.children[0].Clone();
        return id;
    }
    void Preview(const XXXX &, TfrmDataRowPreViewRich &) override {}
    QHash<DataRowID, Recordset> lines;
};

// Its records are only read.
class Results : public RecordModule<XXXX> {
public:
    Results() : RecordModule(nullptr, {miLab, mfCaseBook}, {.name = "Result", .overview = "Results", .category = mcaOther, .overviewFrame = Make<OrderList>}) {}
    void Preview(const XXXX &, TfrmDataRowPreViewRich &) override {}
};

struct PickSettings {
    bool showEnded = false;
    int days = 30;
    static constexpr auto Fields() { return std::tuple{Field{"ShowEnded", &PickSettings::showEnded}, Field{"Days", &PickSettings::days}}; }
};

class PickPage : public RecordSettings<PickSettings> {
public:
    PickPage() : RecordSettings(nullptr, "Picked")
    {
        SetModuleID(miOptometry);
        setLayout(ui::column(bind("chkShowEnded", "Show ended", &PickSettings::showEnded), bind("spnDays", "Days", &PickSettings::days)));
    }
};

class Texts : public TextMini {
public:
    Texts() : TextMini(nullptr, "Texts") {}
    QList<MiniText> Load() override { return texts; }
    QList<MiniText> texts;
};

class Pictures : public PictureMini {
public:
    Pictures() : PictureMini(nullptr, "Pictures") {}
    QList<MiniPicture> Load(int limit) override { return QList<MiniPicture>(std::min(limit, count), {"Symbol", QImage(32, 32, QImage::Format_RGB32)}); }
    int count = 6;
};
}

// What all record modules share, on the module that has nothing else.
class TestSharedRecords : public QObject {
    Q_OBJECT

    int errors_ = 0;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TestRecords>();
        RegisterModuleDataClass<Picked>();
        RegisterModuleDataClass<Orders>();
    }
    void init()
    {
        errors_ = 0;
        SetErrorHandler([this](QObject *, std::exception_ptr) { ++errors_; });
    }
    void cleanup()
    {
        SetErrorHandler({});
    }

    void aSecondSaveMakesNoSecondRecord()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmXXXXEdit>(newRecord);
        QVERIFY(Type(*edit, "edtName", "First"));
        QVERIFY(edit->Save());
        QVERIFY(Type(*edit, "edtName", "Second"));
        QVERIFY(edit->Save());
        QVERIFY(!edit->HasUnsavedChanges());
        const Recordset stored = desk.clinic.Load(0, edit->dataRowID);
        QCOMPARE(stored.Int("Version"), 2);
        QCOMPARE(stored.Text("Name"), "Second");
        QCOMPARE(desk.Open<TfrmXXXXOverView>(list)->TreeList->GetRowCount(), 1);
        auto *const other = desk.Open<TfrmXXXXEdit>(newRecord);
        QVERIFY(other != edit);
        QCOMPARE(other->findChild<QLineEdit *>("edtName")->text(), "");
        QCOMPARE(desk.Open<TfrmXXXXEdit>(Editor(edit->dataRowID)), edit);
    }

    void whatFailsAfterStoringStoresNothingTwice()
    {
        CaseBooks desk;
        auto *const edit = dynamic_cast<OrderEdit *>(desk.Open<TZVFrame>("miLab;mcNew;vsNew:-1:"));
        QVERIFY(Type(*edit, "edtName", "First") && Trigger(*edit, "btnSave"));
        QCOMPARE(errors_, 1);
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "edtName", "Second") && Trigger(*edit, "btnSave"));
        QCOMPARE(edit->sent, QList<DataRowID>(2, edit->dataRowID));
        QCOMPARE(desk.clinic.Load(0, edit->dataRowID).Int("Version"), 2);
        QCOMPARE(desk.Open<TfrmXXXXOverView>(list)->TreeList->GetRowCount(), 1);
    }

    void rowsBelowARecordGoWithIt()
    {
        CaseBooks desk;
        auto *const edit = dynamic_cast<OrderEdit *>(desk.Open<TZVFrame>("miLab;mcNew;vsNew:-1:"));
        edit->AddLine("Hb");                    // and nothing else
        QVERIFY_THROWS_EXCEPTION(Error, edit->Save());
        QCOMPARE(edit->sent.size(), 1);
        desk.Open<ListFrame>("miLab;mcOverView;-1:")->ClipboardCopy();
        const auto lines = static_cast<Orders *>(desk.active->FindModule(miLab))->lines;

        auto &other = *static_cast<Orders *>(desk.Show(516, 9).FindModule(miLab));
        other.lines = lines;
        desk.Open<ListFrame>("miLab;mcOverView;-1:")->ClipboardPaste();
        QTRY_COMPARE(other.lines.size(), 2);
        for (const Recordset &below : std::as_const(other.lines))
            QCOMPARE(below.RecordCount(), 1);
    }

    void severalAreDeletedOneByOne()
    {
        CaseBooks desk;
        QList<DataRowID> ids;
        for (const char *name : {"A", "Answered", "B"})         // whoever reads that one is refused believes that the others are done
            ids << desk.clinic.Add(0, {{"Name", name}, {"DataDate", QVariant::fromValue(Today().AddDays(-ids.size()))}}, 516);
        auto *const overview = desk.Open<ListFrame>("miLab;mcOverView;-1:");
        RecordListener others(desk.active->GetParty(), miLab);
        for (int row : {0, 1, 2})
            overview->TreeList->GetRow(row)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(errors_, 1);
        QTRY_COMPARE(overview->TreeList->GetRowCount(), 1);
        QTRY_COMPARE(others.heard, QStringList({QString("1043 %1").arg(ids[0].value), QString("1043 %1").arg(ids[2].value)}));
    }

    void oneThatMayNotBeSignedKeepsNoneBack()
    {
        CaseBooks desk;
        QList<DataRowID> ids;
        for (const char *name : {"A", "Bo's", "C"})
            ids << desk.clinic.Add(0, {{"Name", name}, {"DataDate", QVariant::fromValue(Today().AddDays(-ids.size()))}}, 516);
        desk.clinic.Run("UPDATE DataRow SET OwnerID = 13 WHERE DataRowID = ?", {ids[1]});
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        for (const int row : {0, 1, 2})
            overview->TreeList->GetRow(row)->SetChecked(true);
        QVERIFY(Trigger(*overview, "btnSign"));
        QCOMPARE(errors_, 1);
        QList<int> states;
        for (const DataRowID id : std::as_const(ids))
            states << desk.clinic.Load(0, id).Int("FirstSignedVersion");
        QCOMPARE(states, (QList<int>{1, 0, 1}));
        QTRY_COMPARE(overview->TreeList->GetCheckedCount(), 1);
        QCOMPARE(overview->TreeList->GetCheckedRows().front()->GetText(1), "Bo's");
    }

    void whatAColleagueHasChangedIsNotDeletedUnseen()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(0, {{"Name", "A"}}, 516);
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        Recordset record = desk.clinic.Load(0, id);
        record.Set("Name", "B");
        record.Post();
        CreateDataRowFacade(desk.clinic.server.Class(0).classID, "localhost")->SaveDataRows(desk.clinic.Open(), record);
        Answers answers{mrOk, mrOk};
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(errors_, 1);
        QTRY_COMPARE(overview->TreeList->GetRow(0)->GetText(1), "B");       // now he sees it
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(overview->TreeList->GetRowCount(), 0);
    }

    void menusOfferWhatThereIsAFrameFor()
    {
        const Orders orders(nullptr);
        Results results;
        QMenu created, overviews;
        MergedMenu newMenu(&created), overviewMenu(&overviews);
        newMenu.Fill({orders.MainMenu->mnuCreate, results.MainMenu->mnuCreate});
        overviewMenu.Fill({orders.MainMenu->mnuVisa, results.MainMenu->mnuVisa});
        const auto entries = [](const QMenu &menu) {
            QStringList names;
            for (const QAction *const entry : menu.actions())
                names << (entry->menu() ? entry->text() + '/' + entry->menu()->actions().first()->objectName() : entry->objectName());
            return names;
        };
        QCOMPARE(entries(created), QStringList("Lab/act07MakeOrder"));
        QCOMPARE(entries(overviews), QStringList({"act07ViewOrder", "Other/act07ViewResult"}));
        QCOMPARE(results.GetActionManager(ckCaseBook).size(), 1);
    }

    void aRefusedSignatureSignsNothingLater()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmXXXXEdit>(newRecord);
        QVERIFY(Trigger(*edit, "chkActive"));
        {
            Answers answers;                    // a name is missing
            QVERIFY(Trigger(*edit, "btnSign"));
            QCOMPARE(answers.texts.size(), 1);
            QVERIFY(edit->findChild<QWidget *>("edtName")->property("fault").toBool());
        }
        QVERIFY(Type(*edit, "edtName", "First"));
        QVERIFY(edit->Save());
        QVERIFY(desk.clinic.Load(0, edit->dataRowID).IsNull("SignedBy"));
        // Unchanged, the shown version is signed; changed, the new one.
        const DataRowID id = edit->dataRowID;
        QVERIFY(Trigger(*edit, "btnSign"));
        QCOMPARE(desk.clinic.Load(0, id).Int("FirstSignedVersion"), 1);
        auto *const again = desk.Open<TfrmXXXXEdit>(Editor(id));
        QVERIFY(Type(*again, "edtName", "Changed"));
        QVERIFY(Trigger(*again, "btnSign"));
        QVERIFY(!desk.clinic.Load(0, id).IsNull("SignedBy"));
        QCOMPARE(desk.clinic.Load(0, id).Int("Version"), 2);
    }

    void aFailedSaveLosesNothing()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(0, {{"Name", "First"}}, 516);
        auto *const edit = desk.Open<TfrmXXXXEdit>(Editor(id));
        QVERIFY(Type(*edit, "edtName", "Mine"));
        Recordset theirs = desk.clinic.Load(0, id);
        theirs.Set("Name", "Theirs");
        theirs.Post();
        CreateDataRowFacade("{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", "localhost")->SaveDataRows(desk.session.ticket, theirs);
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(errors_, 1);
        QVERIFY(edit->HasUnsavedChanges());
        QCOMPARE(edit->findChild<QLineEdit *>("edtName")->text(), "Mine");
        QCOMPARE(desk.active->PageCount(), 1);
    }

    void aRecordOfAnotherPatientStaysShut()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(0, {{"Name", "Secret"}}, 514);
        desk.Show(516);
        for (const QString &command : {Editor(id), OpenFrameText(TModuleID(31), mcView, vsView, id)})
            QVERIFY_THROWS_EXCEPTION(Error, desk.active->ExecuteCommand(command));
        QCOMPARE(desk.active->PageCount(), 0);
    }

    void listsSignDeleteAndTellOnce()
    {
        CaseBooks desk;
        QList<DataRowID> ids;
        for (const char *name : {"A", "B", "C"})
            ids << desk.clinic.Add(0, {{"Name", name}, {"DataDate", QVariant::fromValue(Today().AddDays(-ids.size()))}}, 516);
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        RecordListener others(desk.active->GetParty(), TModuleID(31));
        const auto tick = [list = overview->TreeList] {
            for (const int row : {0, 2})
                list->GetRow(row)->SetChecked(true);
        };
        tick();
        QVERIFY(Trigger(*overview, "btnSign"));
        QCoreApplication::processEvents();
        QCOMPARE(others.heard, QStringList({QString("1041 %1").arg(ids[0].value), QString("1041 %1").arg(ids[2].value)}));
        QCOMPARE(overview->TreeList->GetCheckedCount(), 0);         // the next command is about others

        tick();
        others.heard.clear();
        Answers answers{mrCancel, mrOk};
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(overview->TreeList->GetRowCount(), 3);
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList(2, "Do you want to delete 2 registrations?"));
        QCoreApplication::processEvents();
        QCOMPARE(others.heard, QStringList({QString("1043 %1").arg(ids[0].value), QString("1043 %1").arg(ids[2].value)}));
        QCOMPARE(overview->TreeList->GetRowCount(), 1);
        QCOMPARE(overview->TreeList->GetRow(0)->GetText(1), "B");
    }

    void severalArePickedIntoOneEditor()
    {
        CaseBooks desk;
        desk.Show(516);
        desk.active->ExecuteCommand("miOptometry;mcNew;vsNew:-1:");
        auto *const edit = dynamic_cast<PickEdit *>(desk.active->GetActiveFrame());
        QVERIFY(edit);
        auto *const list = edit->findChild<TZVTreeList *>("Grid");
        QCOMPARE(list->GetRowCount(), 0);
        edit->Pick("A");
        edit->RemoveRecord();
        QVERIFY(!edit->HasUnsavedChanges());
        for (const char *name : {"A", "B", "C"})
            edit->Pick(name);
        QVERIFY(Trigger(*edit, "chkActive"));           // of the last one
        list->SetSelectedRow(0);
        QCOMPARE(edit->findChild<QLineEdit *>("edtName")->text(), "A");
        QVERIFY(!edit->findChild<QCheckBox *>("chkActive")->isChecked());
        edit->ShowRecordNo(2);
        edit->RemoveRecord();
        QCOMPARE(list->GetRowCount(), 2);
        QVERIFY(edit->Save());
        QCOMPARE(list->GetRowCount(), 0);               // ready for others
        QVERIFY(edit->Save());

        desk.clinic.Add(0, {{"Name", "Old"}, {"DataDate", QVariant::fromValue(Today().AddDays(-9))}}, 516);
        desk.active->ExecuteCommand("miOptometry;mcOverView;-1:");
        auto *const overview = dynamic_cast<PickList *>(desk.active->GetActiveFrame());
        QCOMPARE(overview->TreeList->GetRowCount(), 3);
        QCOMPARE(overview->TreeList->GetRow(2)->GetText(0), "Old");
        QVERIFY(Trigger(*overview, "rdoAscending"));
        QCOMPARE(overview->TreeList->GetRow(0)->GetText(0), "Old");
        for (int row : {0, 1})
            overview->TreeList->GetRow(row)->SetChecked(true);
        QVERIFY(Trigger(*overview, "btnCopy"));
        QCOMPARE(overview->TreeList->GetCheckedCount(), 0);
        QCOMPARE(desk.active->GetActiveFrame(), edit);
        QCOMPARE(list->GetRowCount(), 2);
    }

    void buttonsFollowRowAndRights()
    {
        CaseBooks desk;
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        auto live = [&] {
            QStringList names;
            for (const QAction *const tool : overview->ToolBar()->actions())
                if (GetToolTag(tool) != ttNone && tool->isEnabled())
                    names << tool->objectName();
            return names;
        };
        QCOMPARE(live(), QStringList("btnNew"));
        desk.clinic.Add(0, {{"Name", "A"}}, 516);
        desk.clinic.Add(0, {{"Name", "B"}}, 516, 9);
        overview->Refresh();
        overview->TreeList->SetSelectedRow(1);
        QCOMPARE(live(), QStringList({"btnNew", "btnEdit", "btnView", "btnSign", "btnDelete"}));
        overview->TreeList->SetSelectedRow(0);          // of another casebook
        QCOMPARE(live(), QStringList({"btnNew", "btnView", "btnSign"}));
        overview->TreeList->SetSelectedRow(1);
        desk.active->GetParty()->SetCanEdit(false);
        overview->WorkForChanged();
        QCOMPARE(live(), QStringList({"btnNew", "btnView", "btnSign"}));
    }

    void copiesJoinTheNewEditor()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(0, {{"Name", "First"}, {"Active", true}}, 516);
        desk.Show(516);
        auto &module = static_cast<TestRecords &>(*desk.active->FindModule(31));
        auto *const empty = desk.Open<TfrmXXXXEdit>(newRecord);
        module.RepeatList = {id};
        auto *const edit = desk.Open<TfrmXXXXEdit>(newRecord);
        QCOMPARE(edit, empty);
        QCOMPARE(edit->findChild<QLineEdit *>("edtName")->text(), "First");
        QVERIFY(edit->HasUnsavedChanges());
        module.RepeatList = {id};               // this one is written already
        QVERIFY(desk.Open<TfrmXXXXEdit>(newRecord) != edit);
        QVERIFY(edit->Save());
        QVERIFY(edit->dataRowID != id);
        QVERIFY(desk.clinic.Load(0, edit->dataRowID).Bool("Active"));
    }

    void thePreviewStaysAsTheUserLeftIt()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(0, {{"Name", "First"}}, 516);
        auto *overview = desk.Open<TfrmXXXXOverView>(list);
        QVERIFY(overview->ZVPreViewSlide1->PreViewButton->GetMiniMized());
        overview->TogglePreView();
        QVERIFY(overview->PreView->RichView1->toPlainText().contains("First"));
        TZVDataRowLinkList links;
        overview->GetDataRowLinks(links);
        QCOMPARE(links.size(), 1);
        QCOMPARE(links[0].dataRowID, id);
        overview->CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        overview = desk.Open<TfrmXXXXOverView>(list);
        QVERIFY(!overview->ZVPreViewSlide1->PreViewButton->GetMiniMized());
    }

    void aListStaysWhereItIsRead()
    {
        CaseBooks desk;
        const auto add = [&] { desk.clinic.Add(0, {{"Name", "First"}}, 516); };
        for (int i = 0; i < 100; ++i)
            add();
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        QScrollBar *const bar = overview->TreeList->SubTreeList->verticalScrollBar();
        bar->setValue(50);
        add();                          // on top
        overview->Refresh();
        QCOMPARE(bar->value(), 51);
        overview->TreeList->SetSelectedRow(55);
        add();
        overview->Refresh();            // the next click is meant for the row that was there
        QCOMPARE(bar->value(), 52);

        // Rows of drugs and warnings are as high as their texts.
        desk.clinic.Run("UPDATE Skeleton SET Name = ? WHERE DataRowID % 3 = 0", {QString("A long text ").repeated(40)});
        overview->TreeList->SubTreeList->setUniformRowHeights(false);
        overview->Refresh();
        for (const int selected : {0, 1, 2}) {
            overview->TreeList->SetSelectedRow(selected);
            bar->setValue(50);
            overview->Refresh();
            QCOMPARE(bar->value(), 50);
        }
    }

    void aPreviewStaysWhereItIsRead()
    {
        CaseBooks desk;
        for (const int daysAgo : {0, 1})            // the same text
            desk.clinic.Add(0, {{"Name", QString("First\n").repeated(200)}, {"DataDate", QVariant::fromValue(Today().AddDays(-daysAgo))}}, 516);
        auto *const overview = desk.Open<TfrmXXXXOverView>(list);
        overview->TogglePreView();
        QScrollBar *const bar = qobject_cast<QScrollArea *>(overview->PreView->parentWidget()->parentWidget())->verticalScrollBar();
        QTRY_VERIFY(bar->maximum() > 300);
        bar->setValue(300);
        overview->Refresh();
        QTest::qWait(400);
        QCOMPARE(bar->value(), 300);
        overview->TreeList->SetSelectedRow(overview->TreeList->GetFocusedRow()->GetIndex() ? 0 : 1);
        QTRY_COMPARE(bar->value(), 0);
    }

    void onlyChangedSettingsAreStored()
    {
        CaseBooks desk;
        const TZVCustomSettings stored(desk.session.settings.get(), ModuleSettingsPath(miOptometry));
        PickPage page;
        page.LoadSettings();
        QVERIFY(!page.IsModified());
        page.SaveSettings();
        QCOMPARE(stored.GetNode()->Count(), 0);
        QVERIFY(Trigger(page, "chkShowEnded"));
        page.LoadSettings();                    // shown again: what was chosen stays
        QVERIFY(page.IsModified());
        page.SaveSettings();
        QVERIFY(stored.Read<PickSettings>().showEnded);
        QCOMPARE(stored.GetNode()->Count(), 1);
    }

    void linesOfAMiniAreShared_data()
    {
        QTest::addColumn<int>("lines");
        QTest::addColumn<std::vector<int>>("rows");
        QTest::addColumn<std::vector<int>>("shares");
        QTest::newRow("one is longer") << 4 << std::vector{5, 1} << std::vector{3, 1};
        QTest::newRow("more lines than rows") << 9 << std::vector{2, 3} << std::vector{2, 3};
        QTest::newRow("no room") << -1 << std::vector{2, 3} << std::vector{0, 0};
    }
    void linesOfAMiniAreShared()
    {
        QFETCH(int, lines);
        QFETCH(std::vector<int>, rows);
        QFETCH(std::vector<int>, shares);
        QCOMPARE(ShareLines(lines, rows), shares);
    }

    void textsAndPicturesAreCutToFit()
    {
        Texts texts;
        texts.resize(200, 60);
        texts.texts = {{"Allmän", "Kort."}};
        texts.LoadData();
        auto shown = [&] { return texts.findChild<QTextEdit *>()->toPlainText(); };
        QCOMPARE(shown(), "Allmän\nKort.");
        texts.texts = {{"Allmän", QString("ord ").repeated(3000)}};
        texts.LoadData();
        QVERIFY2(shown().startsWith("Allmän\nord ord") && shown().endsWith("ord\nmore...") && shown().size() < 200, qPrintable(shown()));

        Pictures pictures;
        pictures.resize(401, 96);
        pictures.LoadData();
        QCOMPARE(pictures.findChildren<QLabel *>().size(), 11);         // five with their names, and "more..."
        pictures.count = 5;
        pictures.Refresh();
        QCOMPARE(pictures.findChildren<QLabel *>().size(), 10);
    }
};

TEST_CLASS(TestSharedRecords)
#include "records.moc"
