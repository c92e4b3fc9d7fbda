#include "controls/layout.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "tests/screens/screens.h"

namespace {
QString Tr(const char *text) { return QCoreApplication::translate("screens", text); }

struct Drug {
    QString name = "Warfarin 2,5 mg", code = "B01AA03", substance = "warfarin", form = "Tablett", package = "100 tabletter, burk", text = "1 tablett klockan 18 varje dag, därefter enligt ordinationskort", comment;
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
        toolBar({action("btnCancel", Tr("Cancel"), "close"), nullptr, action("btnSave", Tr("&Save"), "save"), action("btnSign", Tr("Si&gn"), "sign"), action("btnPrint", Tr("&Print..."), "print"), nullptr, remove}),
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
    dialog->setLayout(column(title(Tr("Workspace")), group(Tr("Colours"), line(Tr("Colour &scheme:"), site), line(Tr("&Font size:"), size), new QCheckBox(Tr("Alternate row colours"))),
                             Tr("A longer text that explains what happens when the user presses the button."), stretch(), buttons(ok, button("btnCancel", Tr("Cancel")), button("btnHelp", Tr("&Help")))));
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

const Screen editor("controls-editor", Editor, {1000, 680});
const Screen dialog("controls-dialog", Dialog);
const Screen workspace("controls-workspace", Workspace, {900, 500});
}
