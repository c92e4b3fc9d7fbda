#include "controls/basics.h"
#include "controls/layout.h"
#include "controls/lists/minigrids.h"
#include "controls/lists/rowmodel.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/paint.h"
#include "controls/panelhead.h"
#include "controls/previewslide.h"
#include "controls/shadowpanel.h"
#include "controls/slidepanel.h"
#include "controls/style.h"
#include "controls/tabpanel.h"
#include "core/base/ids.h"
#include "tests/screens/screens.h"

namespace {
QString Tr(const char *text) { return QCoreApplication::translate("screens", text); }

struct Drug {
    QString name = "Warfarin 2,5 mg", code = "B01AA03", substance = "warfarin", form = "Tablett", package = "100 tabletter, burk",
        text = "1 tablett klockan 18 varje dag, därefter enligt ordinationskort", comment;
    DateTime start = DateTime(QDate(2024, 6, 14)), end;
    bool ongoing = true;
    int kind = 0;
};

QWidget *Editor()
{
    using namespace ui;
    auto *editor = new QWidget;
    Bind<Drug> bind;
    auto *form = new QComboBox, *package = new QComboBox;
    form->addItems({"Tablett", "Oral lösning"});
    package->addItems({"100 tabletter, burk", "25 tabletter"});
    auto *remove = action("btnDelete", Tr("&Delete"), "delete");
    remove->setEnabled(false);
    editor->setLayout(areas(
        toolBar({action("btnCancel", Tr("Cancel"), "close"), nullptr, action("btnSave", Tr("&Save"), "save"),
                 action("btnSign", Tr("Si&gn"), "sign"), action("btnPrint", Tr("&Print..."), "print"), nullptr, remove}),
        page(
            group(Tr("Drug"),
                row(bind("edtName", Tr("&Name:"), &Drug::name), button("btnRegister", Tr("&Register..."))),
                row(bind("edtCode", Tr("ATC code:"), &Drug::code, Wide::Code), bind("lblSubstance", {}, &Drug::substance)),
                row(bind(form, Tr("&Form:"), &Drug::form), bind(package, Tr("Package:"), &Drug::package))),
            group(Tr("Dosage"),
                bind("edtText", Tr("D&osage text:"), &Drug::text, Wide::Page),
                row(bind("edtStart", Tr("Start:"), &Drug::start), bind("edtEnd", Tr("End:"), &Drug::end)),
                bind("chkOngoing", Tr("Until further notice"), &Drug::ongoing),
                row(bind("rdoRegular", Tr("Regular"), &Drug::kind, 0), bind("rdoNeeded", Tr("When needed"), &Drug::kind, 1))),
            bind("memComment", Tr("&Comment:"), &Drug::comment))));
    editor->findChild<QLineEdit *>("edtCode")->setReadOnly(true);
    bind.Show({});
    editor->findChild<QLineEdit *>("edtName")->setFocus();
    return editor;
}

QWidget *Dialog()
{
    using namespace ui;
    auto *dialog = new QDialog;
    auto *ok = button("btnOk", Tr("OK"));
    ok->setDefault(true);
    auto *site = new QLineEdit("localhost");
    auto *size = new QSpinBox;
    dialog->setLayout(column(title(Tr("Workspace")), group(Tr("Colours"), line(Tr("Colour &scheme:"), site), line(Tr("&Font size:"), size),
                                                           new QCheckBox(Tr("Alternate row colours"))),
                             Tr("A longer text that explains what happens when the user presses the button."), stretch(),
                             buttons(ok, button("btnCancel", Tr("Cancel")), button("btnHelp", Tr("&Help")))));
    return dialog;
}

QWidget *Workspace()
{
    auto *container = new QWidget;
    SetWorkspace(container, 2);
    auto *navigator = new TZVCustomTreeNavigator;
    auto *bar = new TZVImageViewList;
    navigator->AddGroup(Tr("Overviews"), ngOverviews);
    navigator->AddGroup(Tr("Casebook"), ngCasebook);
    auto add = [&](int group, int module, const char *caption, const char *icon) {
        navigator->AddModuleItem(group, module, nullptr, -1, ui::action("act", Tr(caption), icon));
    };
    add(ngOverviews, miOverView, "Patienten", "overview");
    add(ngCasebook, miDiagnose, "Diagnoses", "diagnosis");
    add(ngCasebook, miDocument, "Documents", "document");
    add(ngCasebook, miWarning, "Warnings", "warning");
    navigator->ShowActiveModule(miDiagnose);
    navigator->setCurrentItem(navigator->FindNode(ngCasebook)->child(1));
    bar->AddActionButton(miYellowNote, true, ui::action("act", Tr("Yellow note"), "yellownote"));
    bar->AddActionButton(miHealthIssue, true, ui::action("act", Tr("Health issue"), "healthissue"));
    bar->AddActionButton(miAttention, true, ui::action("act", Tr("Attention"), "attention"));
    bar->AddActionButton(miWarning, true, ui::action("act", Tr("Warning"), "warning"));
    auto *tabs = new QTabWidget;
    tabs->setTabsClosable(true);
    tabs->addTab(new QWidget, Icon("diagnosis"), Tr("Diagnoses"));
    tabs->addTab(new QWidget, Icon("prescription", "dot"), Tr("New prescription"));
    auto *grid = new QGridLayout(container);
    grid->addWidget(bar, 0, 1);
    grid->addWidget(navigator, 0, 0, 2, 1);
    grid->addWidget(tabs, 1, 1);
    grid->setColumnStretch(1, 4);
    grid->setColumnStretch(0, 1);
    return container;
}

struct Row {
    DataRowID id;
    QString group, date, code, text, since, initials;
    int sign = 0;
    QString comment;
    bool other = false;
};

QWidget *Overview()
{
    static const ImageList signs = [] {
        ImageList list(14);
        for (int i = 0; i < 7; ++i)
            list.Add(Icon("sign" + QString::number(i)));
        return list;
    }();
    auto *list = new TZVTreeList;
    static std::unique_ptr<RowModel<Row>> model;
    model = std::make_unique<RowModel<Row>>(list, QList<Column<Row>>{
        {"date", Tr("Date"), 100, &Row::date}, {"code", Tr("Code"), 42, &Row::code}, Column<Row>{"text", Tr("Diagnoses overview"), 220, &Row::text}.AutoWidth(),
        {"since", "", 90, &Row::since}, {"initials", Tr("Init"), 30, &Row::initials},
        Column<Row>{"sign", Tr("Sign"), 30, &Row::sign,
                    [](const Row &) { return QString(); }}.Images(&signs,
                                                                  [](const Row &row) { return row.sign == 3 ? imageToSign : row.sign; }),
        {"comment", Tr("Comment"), 240, &Row::comment}}, &Row::id);
    model->group = [](const Row &row) { return row.group; };
    model->look = [](const Row &row, TZVTreeListRow &shown) {
        shown.SetEnabled(!row.other);
        if (row.code == "I48.2") {
            auto *more = shown.AddChild();
            more->SetCanCheck(false);
            more->GetCell(1)->SetText("Z92.1");
            more->GetCell(2)->SetText("Långtidsbehandling med antikoagulantia");
            shown.SetExpanded(true);
        }
    };
    list->SetOptions(tgoChecked);
    list->SubTreeList->SetMultiSelect(true);
    const QString chronic = Tr("Chronic diagnoses"), ended = Tr("Discontinued chronic diagnoses"), contact = Tr("Contact diagnoses");
    model->Load({{DataRowID(1), chronic, "2024-06-14", "I48.2", "Kroniskt förmaksflimmer", "Since 2024", "AB", 3,
                  "Waran insatt 2024-06-14. INR om en vecka, mål 2,0-3,0"},
                 {DataRowID(2), chronic, "2024-03-11", "E11.9", "Diabetes mellitus typ 2 utan komplikationer", "Since 2009", "AB", 0, "HbA1c var tredje månad"},
                 {DataRowID(3), chronic, "2023-10-02", "I10.9", "Essentiell hypertoni", "Since 1998", "KE", 1, ""},
                 {DataRowID(4), chronic, "2021-02-08", "M17.1", "Primär gonartros", "Since 2019", "OS", 0, "Södra enheten, casebook Samtal", true},
                 {DataRowID(5), ended, "2020-02-08", "M17.1", "Primär gonartros", "Since 2019", "OS", 0, ""},
                 {DataRowID(6), contact, "2024-06-14", "N39.0", "Urinvägsinfektion utan angiven lokalisation", "Main diagnosis", "AB", 3, ""},
                 {DataRowID(7), contact, "2024-05-02", "M54.5", "Lumbago", "Main diagnosis", "BS", 2, "Sjukgymnastik"},
                 {DataRowID(8), contact, "2024-05-02", "R05.9", "Hosta", "Secondary diagnosis", "BS", 5, ""}});
    model->Select(DataRowID(1));
    list->GetRow(3)->SetChecked(true);
    list->GetRow(4)->SetChecked(true);
    return list;
}

QWidget *Frame(TPanelState state)
{
    using namespace ui;
    auto *frame = new QWidget;
    auto *filter = new TZVSlidePanel;
    filter->SetCaption(Tr("Selection"));
    auto *kinds = new QComboBox;
    kinds->addItems({Tr("All"), Tr("Chronic")});
    filter->SetContents(column(new QRadioButton(Tr("Date ascending")), new QRadioButton(Tr("Date descending")), above(Tr("Casebook:"), kinds), stretch()));
    filter->SetPanelState(state);
    auto *text = new QLabel(Tr("Kroniskt förmaksflimmer"));
    text->setMargin(8);
    text->setAlignment(Qt::AlignTop);
    auto *preview = new TZVPreViewSlide(text);
    auto *left = new QWidget;
    left->setLayout(areas(Overview(), preview));
    auto *sides = new QHBoxLayout;
    sides->setSpacing(0);
    sides->addWidget(left, 1);
    sides->addWidget(filter);
    frame->setLayout(areas(toolBar({action("btnNew", Tr("&New"), "new"), action("btnEdit", Tr("&Edit"), "edit")}), sides));
    preview->PreViewButton->SetMiniMized(state == spSlide);
    return frame;
}

QWidget *Small()
{
    using namespace ui;
    auto *grid = new TZVMiniColorGrid;
    grid->setFixedSize(320, 70);
    grid->SetColWidths({62, 90, 100});
    grid->SetRowCount(9);
    for (int row = 0; row < 9; ++row) {
        grid->GetCell(0, row)->SetText("2024-06-14");
        grid->GetCell(1, row)->SetText("Persson, Karl Oskar");
        grid->GetCell(2, row)->SetText("INR 4,8 high");
    }
    grid->GetCell(2, 1)->GetFont() = {Look().warning, true};
    auto *head = new TZVPanelHead;
    head->SetImage(Icon("diagnosis"));
    head->SetCols(3);
    head->GetColumn(0)->SetCaption("Kroniskt förmaksflimmer");
    head->GetColumn(1)->SetCaption("2024-06-14");
    head->GetColumn(2)->SetCaption("AB");
    auto *tabs = new TZVTabPanel;
    tabs->Tabs.Add(Tr("My work"))->SetCaption(Tr("My work"), Icon("patient"));
    tabs->Tabs.Add(Tr("Casebook"))->SetCaption(Tr("Casebook"), Icon("casebook"));
    for (int i = 0; i < 2; ++i) {
        tabs->Tabs.GetItem(i)->SetColor(Look().workspaces[i].tab);
        tabs->Tabs.GetItem(i)->SetTextColor(Look().workspaces[i].title);
    }
    tabs->SetTabIndex(1);
    auto *link = new TZVHyperLinkLabel;
    link->SetHtmlATag("<a href='https://example.org'>More about it</a>");
    auto *name = new TzvCanvasEdit;
    name->setText("Karl Oskar Emanuel");
    name->SetMarkWordStart(2);
    name->SetMarkWordCount(1);
    auto *shadow = new TZVShadowPanel;
    shadow->SetShadow(true);
    shadow->setLayout(column(QString("Panel")));
    auto *all = new QWidget;
    auto *sides = new QHBoxLayout(all);
    sides->addWidget(tabs);
    sides->addLayout(column(head, grid, line(Tr("Given name:"), name), link, shadow, stretch()));
    return all;
}

QWidget *States()
{
    using namespace ui;
    auto *all = new QWidget;
    auto *grid = new QGridLayout(all);
    for (int i = 0; i < 3; ++i) {           // usual, disabled, read-only or set
        auto *ok = button("btn", "OK");
        ok->setDefault(i != 2);
        auto *edit = new QLineEdit("B01AA03");
        auto *memo = new QPlainTextEdit("Text");
        memo->setMaximumHeight(50);
        edit->setReadOnly(i == 2);
        memo->setReadOnly(i == 2);
        auto *choice = new QComboBox;
        choice->addItem("Tablett");
        choice->setEditable(i == 2);
        auto *tick = new QCheckBox("&Private");
        auto *radio = new QRadioButton("&Regular");
        tick->setChecked(i == 2);
        radio->setChecked(i == 2);
        auto *list = new QListWidget;
        list->addItems({"One", "Two", "Three"});
        list->setCurrentRow(1);
        list->setMaximumHeight(70);
        auto *table = new QTableWidget(2, 2);
        table->setHorizontalHeaderLabels({"Name", "Value"});
        table->setCurrentCell(0, 0);
        table->setMaximumHeight(90);
        auto *progress = new QProgressBar;
        progress->setValue(40);
        auto *box = new QGroupBox("&Reminder");
        box->setCheckable(true);
        box->setLayout(column(new QSlider(Qt::Horizontal)));
        auto *menu = new QMenu;
        menu->addAction(Icon("new"), "&New")->setShortcut(QKeySequence::New);
        menu->addSeparator();
        menu->addAction("&Tools")->setCheckable(true);
        menu->actions().last()->setChecked(true);
        menu->setActiveAction(menu->actions().first());
        menu->setWindowFlags(Qt::Widget);
        auto *cell = new QWidget;
        cell->setLayout(column(ok, edit, choice, new QSpinBox, new QDateEdit, tick, radio, memo, list, table, progress, box, menu));
        cell->setEnabled(i != 1);
        grid->addWidget(cell, 0, i);
    }
    return all;
}

const Screen states("controls-states", States, {760, 690});
const Screen small("controls-small", Small, {520, 380});
const Screen overview("controls-treelist", Overview, {1050, 360});
const Screen pinned("controls-overview-pinned", [] { return Frame(spFixed); }, {1024, 500});
const Screen sliding("controls-overview-sliding", [] { return Frame(spSlide); }, {1024, 500});
const Screen editor("controls-editor", Editor, {1000, 680});
const Screen flat("controls-flat", [] { return SetLook(MakeScheme(csZRK_Flat, {})), Workspace(); }, {900, 300});
const Screen dialog("controls-dialog", Dialog);
const Screen workspace("controls-workspace", Workspace, {900, 500});
}
