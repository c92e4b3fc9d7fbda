#include "framework/macrodialogs.h"
#include "framework/settingsdialog.h"
#include "shell/settings/shellsettings.h"
#include "shell/window/macros.h"
#include "shell/window/toolbars.h"
#include "tests/screens/screens.h"
#include "tests/support/window/mainwindow.h"

namespace {
// A page of the settings dialog, which has the main window behind it.
std::function<QWidget *()> Page(const QString &caption)
{
    struct Keeper : QObject { MainWindow client; };
    return [=] {
        auto *const keeper = new Keeper;
        auto *const dialog = new TfrmSettings;
        dialog->setParent(nullptr, dialog->windowFlags());          // it would go with the window that goes with it
        keeper->setParent(dialog);
        keeper->client->toolBars->PreparePanel((new TfrmFrameSet_Settings(dialog))->ToolBars());
        QTimer::singleShot(0, dialog, [=] {
            auto *const tree = dialog->findChild<QTreeWidget *>("treeSettings");
            tree->setCurrentItem(tree->findItems(caption, Qt::MatchStartsWith | Qt::MatchRecursive).value(0));
        });
        return dialog;
    };
}

QWidget *MacroEditor(OpenCaseBook &)
{
    return new TfrmMacroEdit(nullptr, "Återbesök", true, "miLab;mcOverView;-1:#SplitH#miLab;mcNew;vsNew:-1:", 2, CaseBookID(5));
}

QWidget *MacroList(OpenCaseBook &)
{
    for (const char *const name : {"Morgonrond", "Återbesök"})
        AddUserMacro(CaseBookID(7), name, "miLab;mcOverView;-1:", false);
    return new TfrmSelectMacro(nullptr, CaseBookID(7));
}

QWidget *NewMacro(OpenCaseBook &)
{
    return new TfrmMacroSimpleCreate(nullptr, CaseBookID(7), "Allmän", {}, true);
}

const Screen appearance("settings-appearance", Page("Appearance"), {900, 640});
const Screen panel("settings-toolbars", Page("Tool bars and shortcuts"), {900, 640});
const Screen user("settings-user", Page("User"), {900, 640});
const Screen openCasebook("settings-opencasebook", Page("Open casebook"), {900, 640});
const Screen macro("macro-edit", InCaseBook(MacroEditor));
const Screen macroList("macro-list", InCaseBook(MacroList));
const Screen macroNew("macro-new", InCaseBook(NewMacro));
}
