#pragma once
#include "framework/module.h"
#include "tests/support/clinic/opencasebook.h"

// One line adds a picture, in any file of this folder:
//     static const Screen warnings("warnings", [] { return new WarningOverview; });
// './test screens-FILE' writes build/dev/screens/warnings.png, with long captions warnings-long.png and at 200 % warnings-200.png.
class Screen {
public:
    // Without a size: as large as it wants to be.
    Screen(const char *name, std::function<QWidget *()> make, QSize size = {}, const char *file = __builtin_FILE());
};

// A frame with a casebook of the sample clinic behind it, for as long as the frame lives.
std::function<QWidget *()> InCaseBook(std::function<QWidget *(OpenCaseBook &casebook)> make);

// A module's frame in a casebook of the sample clinic, or, for patient 0, in "My work":
//     const Screen overview("warning-overview", FrameOf<TZVWarningData>(514, "miWarning;mcOverView;-1:"), {1024, 600});
std::function<QWidget *()> ModuleFrame(TModuleID module, int patient, const QString &command, std::function<void(QWidget &frame)> use, const QString &login = "anna");
template<class Module> std::function<QWidget *()> FrameOf(int patient, const QString &command, std::function<void(QWidget &frame)> use = {})
{
    return [=] {
        RegisterModuleDataClass<Module>();
        return ModuleFrame(Module::module.id, patient, command, use)();
    };
}
