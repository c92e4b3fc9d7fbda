#include "framework/macrodialogs.h"
#include "framework/settingsdialog.h"
#include "framework/settingspages.h"
#include "framework/settingspanel.h"
#include "tests/screens/screens.h"

namespace {
QWidget *Settings(OpenCaseBook &book, int chosen)
{
    static TZVShortCutList modules, main;
    if (main.Count() == 0) {
        const std::pair<const char *, const char *> actions[] = {
            {"act03GetPatient", "&Open casebook/Find patient..."}, {"act02Print", "P&rint..."}, {"act03Refresh", "R&efresh"}, {"act03ClosePatient", "&Close casebook"},
            {"act03MakeRunList", "Create macro"}, {"act03PreviusPatient", "Previous casebook"}, {"act03CopyLink", "Copy Link"},
            {"act03PasteLink", "Paste Link"}, {"act03ToggleStart_patient", "Toggle My work/Casebook"},
            {"act13SelectCareSupply", "Select date/care provider..."}};
        for (const auto &[name, caption] : actions) {
            QAction action(caption);
            action.setObjectName(name);
            if (action.objectName() == "act02Print")
                action.setShortcut(QKeySequence("Ctrl+P"));
            main.Add(action);
        }
    }
    auto *dialog = new TfrmSettings;
    auto *panel = new TfrmSettingsPanel;
    panel->LoadDesktops(book.session.settings.get());
    panel->SetShortCutLists(&modules, &main);
    dialog->AddPage(new TSettingsFrameset);
    dialog->AddPage(panel);
    dialog->AddPage(new TZVUserSettingsFrame);
    QTimer::singleShot(0, dialog, [dialog, chosen] {
        auto *tree = dialog->findChild<QTreeWidget *>("treeSettings");
        tree->setCurrentItem(tree->topLevelItem(chosen));
    });
    return dialog;
}

QWidget *MacroEditor(OpenCaseBook &)
{
    return new TfrmMacroEdit(nullptr, "Återbesök", true, "miLab;mcOverView;-1:#SplitH#miLab;mcNew;vsNew:-1:", 2, CaseBookID(5));
}

const Screen appearance("settings-appearance", InCaseBook([](OpenCaseBook &book) { return Settings(book, 0); }), {900, 640});
const Screen panel("settings-toolbars", InCaseBook([](OpenCaseBook &book) { return Settings(book, 1); }), {900, 640});
const Screen user("settings-user", InCaseBook([](OpenCaseBook &book) { return Settings(book, 2); }), {900, 640});
const Screen macro("macro-edit", InCaseBook(MacroEditor));
}
