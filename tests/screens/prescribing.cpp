#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribing.h"
#include "tests/support/samplesil.h"

namespace {
std::function<QWidget *()> Frame(int patient, const QString &command, std::function<void(QWidget &frame)> use = {})
{
    struct Holder : QWidget {
        CaseBooks desk;
        SampleSil sil{desk.clinic};
    };
    return [=] {
        RegisterModuleDataClass<TZVPrescriptionData>();
        auto *const holder = new Holder;
        holder->desk.Show(patient);
        QWidget *const frame = holder->desk.Open<TZVFrame>(command);
        holder->setLayout(ui::areas(&holder->desk.window));
        if (use)
            use(*frame);
        return holder;
    };
}

QWidget *Templates()
{
    struct Holder : QWidget { CaseBooks desk; };
    auto *const holder = new Holder;
    holder->desk.session.adminLevel = 1;
    auto *const dialog = new TZVFormManageTemplate(nullptr, TZVPrescTemplate{.itemID = 2, .parentItemID = 1});
    dialog->setWindowFlags(Qt::Widget);
    holder->setLayout(ui::areas(dialog));
    return holder;
}

const QSize size{1024, 640};
const Screen search("prescribing-search", Frame(516, newPrescription, [](QWidget &form) { Prescribe(form, "N02"), Trigger(form, "btnSearch"); }), size);
const Screen drug("prescribing-drug", Frame(515, newPrescription, [](QWidget &form) { Prescribe(form, "war"), Prescribe(form, "dol", 1); }), size);
const Screen special("prescribing-special", Frame(516, newPrescription, [](QWidget &form) { Prescribe(form, "lipi"), Prescribe(form, "mor"); }), size);
const Screen freeText("prescribing-free",
                      Frame(516, newPrescription, [](QWidget &form) { Trigger(form, "miExtempore"), Trigger(form, "cbSpecialDrug"); }),
                      size);
const Screen interactions("prescribing-interactions",
                          Frame(516, newPrescription, [](QWidget &form) { SearchDrug(form, "war"), Trigger(form, "btnInter"); }), size);
const Screen stored("prescribing-edit", Frame(516, "miPrescription;mcEdit;vsEdit:1104:Edit"), size);
const Screen doseChange("prescribing-dosechange", Frame(516, "miPrescription;mcEdit;vsNew:1102:DoseCh"), size);
const Screen templates("prescribing-templates", Templates, {860, 460});
}
