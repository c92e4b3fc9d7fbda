#include "controls/previewslide.h"
#include "frames/addresses/addressformlist.h"
#include "frames/addresses/addressprop.h"
#include "frames/casebookexport.h"
#include "framework/settingsframe.h"
#include "modules/patients/address/address_data.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
// A frame of the address book in "My work" of the unit's administrator.
std::function<QWidget *()> InMyWork(std::function<QWidget *(CaseBooks &desk, TZVdaModule &module)> make)
{
    struct Keeper : QObject { CaseBooks desk{{}, "nils"}; };
    return [=] {
        RegisterModuleDataClass<TZVAddressData>();
        auto *const keeper = new Keeper;
        keeper->desk.window.hide();
        keeper->desk.session.adminLevel = 1;
        QWidget *const frame = make(keeper->desk, *keeper->desk.Show(0, 0).FindModule(miAddress));
        frame->setParent(nullptr, frame->windowFlags());
        keeper->setParent(frame);
        return frame;
    };
}

std::function<QWidget *(CaseBooks &, TZVdaModule &)> Frame(const char *command, std::function<void(QWidget &frame)> use = {})
{
    return [=](CaseBooks &, TZVdaModule &module) {
        const TZVOpenModuleCommand open(command);
        auto *const frame = qobject_cast<TZVFrame *>(module.CreateModuleFrame(nullptr, open));
        frame->viewState = open.param.GetViewState();
        frame->SetCommandParams(open.param.GetText());
        frame->InitFrame();
        if (use)
            use(*frame);
        return frame;
    };
}

void Find(QWidget &frame)
{
    auto &list = *frame.findChild<TZVAddressListFrame *>();
    list.SetSearchOption(1);
    Type(frame, "edtSearch", "c");
    list.TreeList->SetSelectedRow(0);
    if (list.TreeList->GetRow(0)->HasChildren())
        list.TreeList->FullExpand(list.TreeList->GetRow(0));
    if (auto *const strip = frame.findChild<TZVPreViewButton *>()) {
        strip->SetMiniMized(false);
        emit list.OnAddressSelected(list.GetSelectedAddressID(), -1);
    }
}

const Screen overview("address-overview", InMyWork(Frame("miAddress;mcOverView;-1:", Find)), {1024, 600});
const Screen newOne("address-new", InMyWork(Frame("miAddress;mcNew;vsNew:-1:")), {1000, 640});
const Screen persons("address-persons", InMyWork(Frame("miAddress;mcEdit;vsEdit:-1:AddressID|5:PersonID|3")), {1000, 560});
const Screen messages("address-settings",
                      InMyWork(Frame("miAddress;mcEdit;vsEdit:-1:AddressID|1",
                                     [](QWidget &frame) { frame.findChild<QTabWidget *>()->setCurrentIndex(3); })), {1000, 560});
const Screen groups("address-groups", InMyWork([](CaseBooks &, TZVdaModule &module) {
    auto *const page = qobject_cast<TZVSettingsFrame *>(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand("miAddress;mcSettings;")));
    page->LoadSettings();
    return page;
}), {560, 480});
const Screen casebook("casebook-export", InMyWork([](CaseBooks &, TZVdaModule &) {
    auto *const dialog = new TZVExport;
    dialog->SetExportKind('C');
    return dialog;
}));
const Screen choice("address-choice", InMyWork([](CaseBooks &, TZVdaModule &) {
    auto *const dialog = new TZVAddressFormList;
    dialog->AddressFilter = {AddressID(1), AddressID(5)};
    dialog->FilterCaption = "Takes casebooks";
    QTimer::singleShot(5, dialog, [dialog] { Find(*dialog); });
    return dialog;
}));
}
