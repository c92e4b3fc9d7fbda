#include "modules/patients/container_data.h"
#include "modules/patients/patientlist.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/patients/patients_search.h"
#include "modules/patients/patients_settings.h"
#include "modules/patients/refresh.h"
#include "controls/previewslide.h"
#include "framework/miniframe.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
// A frame of the patient data module in a desk of its own, with the casebook of a patient open.
std::function<QWidget *()> OfPatient(int patient, std::function<QWidget *(CaseBooks &desk, TZVdaModule &module)> make)
{
    struct Keeper : QObject { CaseBooks desk; };
    return [=] {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
        auto *const keeper = new Keeper;
        keeper->desk.window.hide();
        keeper->desk.Show(0, 0);
        TZVdaModule *const module = keeper->desk.Show(patient).FindModule(miPatAttributes);
        QWidget *const frame = make(keeper->desk, *module);
        frame->setParent(nullptr, frame->windowFlags());        // a dialog belongs to the active window
        keeper->setParent(frame);
        return frame;
    };
}

QWidget *Search(CaseBooks &, TZVdaModule &module)
{
    auto *const dialog = new QDialog;
    auto *const page = qobject_cast<TfrmPatientattributesGetPatient *>(module.CreateModuleFrame(dialog, TZVOpenModuleCommand("miPatAttributes;mcGetPatient;")));
    (new QVBoxLayout(dialog))->addWidget(page);
    QTimer::singleShot(5, dialog, [dialog, page] {
        QApplication::setActiveWindow(dialog);      // what is searched for goes by the field with the focus
        page->Activate();
        page->findChild<TZVPreViewButton *>()->SetMiniMized(false);
        Type(*dialog, "edtName", "Holm");
        Trigger(*dialog, "btnSearch");
        page->ShowPreview();
        QApplication::processEvents();
    });
    return dialog;
}

QWidget *List(CaseBooks &, TZVdaModule &)
{
    return new TZVPatientList(nullptr,
                              {.former = 2,
                               .caption = "&List of patients - (2) patients has previously been identified by this Patient ID",
                                        .searchParameter = "20000101T128", .patients = LoadPatientsByCodeNumberHistory("20000101T128"),
                                        .withRegister = true, .caseBookID = CaseBookID(7)});
}

QWidget *Properties(CaseBooks &desk, int tab, bool inDialog = false)
{
    if (inDialog)
        return new TfrmPatSetContainer_EditModal(NewPatientAttributes(), {});
    auto *const frame = desk.active->FindModule(miPatAttribContainer)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miPatAttribContainer;mcEdit;vsEdit:-1:"));
    qobject_cast<TZVFrame *>(frame)->InitFrame();
    frame->findChild<QTabBar *>("tabPropertyes")->setCurrentIndex(tab);
    return frame;
}

const Screen personal("patient-personal", OfPatient(516, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 0); }), {1000, 1080});
const Screen addresses("patient-addresses", OfPatient(516, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 1); }), {1000, 560});
const Screen relatives("patient-relatives", OfPatient(512, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 2); }), {1000, 700});
const Screen codes("patient-codes", OfPatient(516, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 3); }), {1000, 300});
const Screen employers("patient-employers", OfPatient(517, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 5); }), {1000, 560});
const Screen doubles("patient-doubles", OfPatient(516, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 4); }), {1000, 500});
QWidget *Overview(CaseBooks &desk)
{
    desk.session.adminLevel = 2;
    auto *const frame = desk.active->FindModule(miPatAttribContainer)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miPatAttribContainer;mcOverView;-1:"));
    qobject_cast<TZVFrame *>(frame)->InitFrame();
    return frame;
}

const Screen overview("patient-overview", OfPatient(4711, [](CaseBooks &desk, TZVdaModule &) { return Overview(desk); }), {900, 700});
const Screen overviewOfAdult("patient-overview-adult", OfPatient(517, [](CaseBooks &desk, TZVdaModule &) { return Overview(desk); }), {900, 900});
// The six small views in their panels.
QWidget *Minis(CaseBooks &, TZVdaModule &module)
{
    auto *const all = new QWidget;
    auto *const grid = new QGridLayout(all);
    for (int option = 0; option <= 5; ++option) {
        auto *const mini = qobject_cast<TZVMiniFrame *>(module.CreateModuleFrame(all, TZVOpenModuleCommand(QString("miPatAttributes;mcMini;%1").arg(option))));
        auto *const panel = new QGroupBox(mini->windowTitle());
        auto *const box = new QVBoxLayout(panel);
        box->addWidget(mini);
        mini->setFixedSize(360, 130);
        grid->addWidget(panel, option / 2, option % 2);
        QTimer::singleShot(0, mini, [mini] { mini->LoadData(); });
    }
    return all;
}

const Screen minis("patient-minis", OfPatient(4711, Minis));
const Screen refresh("patient-refresh", OfPatient(516, [](CaseBooks &, TZVdaModule &) {
    return new TRefreshUserData(nullptr, PatientID(516), GetPatientAttributesFromServer("19510630T055"));
}), {860, 600});
const Screen picture("patient-picture", OfPatient(4711, [](CaseBooks &desk, TZVdaModule &) {
    QWidget *const frame = Properties(desk, 6);
    Trigger(*frame, "btnEdit");
    return frame;
}), {1000, 560});
const Screen registration("patient-register", OfPatient(516, [](CaseBooks &desk, TZVdaModule &) { return Properties(desk, 0, true); }));
const Screen search("patient-search", OfPatient(516, Search), {600, 560});
const Screen list("patient-list", OfPatient(516, List), {545, 500});
}
