#include "core/session/framedata.h"
#include "framework/macrodialogs.h"
#include "framework/settingsdialog.h"
#include "framework/settingspages.h"
#include "framework/settingspanel.h"
#include "tests/screens/screens.h"

namespace {
// The dialogs read their values from a session; it lasts as long as the program.
void NeedSession()
{
    static TZVFrameData session;
    session.settings = std::make_unique<TRegItem>("settings");
    session.user.name = "Berg, Anna";
    session.user.title = "Leg. läkare";
    session.user.initial = "AB";
    session.user.codeNumber = "191212121212";
    session.unitName = "Vårdcentralen Norr";
}

QWidget *Settings(int chosen)
{
    NeedSession();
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
    panel->LoadDesktops(FrameData()->settings.get());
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

QWidget *MacroEditor()
{
    NeedSession();
    return new TfrmMacroEdit(nullptr, "Återbesök", true, "miLab;mcOverView;-1:#SplitH#miLab;mcNew;vsNew:-1:", 2, CaseBookID(5));
}

const Screen appearance("settings-appearance", [] { return Settings(0); }, {900, 640});
const Screen panel("settings-toolbars", [] { return Settings(1); }, {900, 640});
const Screen user("settings-user", [] { return Settings(2); }, {900, 640});
const Screen macro("macro-edit", MacroEditor);
}
