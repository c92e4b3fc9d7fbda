#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribingdk.h"

namespace {
std::function<QWidget *()> Frame(int patient, const QString &command, std::function<void(QWidget &frame)> use = {})
{
    struct Holder : QWidget { CaseBooks desk; };
    return [=] {
        RegisterModuleDataClass<TZVPrescriptionDkData>();
        auto *const holder = new Holder;
        holder->desk.Show(patient);
        QWidget *const frame = holder->desk.Open<TZVFrame>(command);
        holder->setLayout(ui::areas(&holder->desk.window));
        if (use)
            use(*frame);
        return holder;
    };
}

const QSize size{1024, 640};
const Screen list("prescribingdk-list",
                  Frame(4712, "miPrescriptionDk;mcOverView;-1:", [](QWidget &list) { list.findChild<TZVTreeList *>()->FullExpand(); }),
                  size);
const Screen search("prescribingdk-search", Frame(4712, newPrescriptionDk, [](QWidget &form) { PrescribeDk(form, "N02"), Trigger(form, "btnSearch"); }), size);
const Screen drug("prescribingdk-drug", Frame(514, newPrescriptionDk, [](QWidget &form) { PrescribeDk(form, "mor"), PrescribeDk(form, "pen"); }), size);
const Screen freeText("prescribingdk-free", Frame(4712, newPrescriptionDk, [](QWidget &form) { Trigger(form, "btnFree"); }), size);
const Screen stored("prescribingdk-edit", Frame(4712, "miPrescriptionDk;mcEdit;vsEdit:1206:Edit"), size);
const Screen view("prescribingdk-view", Frame(4712, "miPrescriptionDk;mcView;vsView:1206:"), size);
const Screen doseChange("prescribingdk-dosechange", Frame(4712, "miPrescriptionDk;mcEdit;vsNew:1203:DoseCh"), size);
}
