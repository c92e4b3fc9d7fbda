#include "controls/richtext/richstyle.h"
#include "framework/settingsdialog.h"
#include "modules/journal/bookmemo_data.h"
#include "modules/journal/bookmemo_edit.h"
#include "modules/journal/bookmemo_overview.h"
#include "modules/journal/bookmemo_settings.h"
#include "modules/journal/keywordhelp.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVBookMemoData>;

void OpenPreView(QWidget &frame)
{
    auto &notes = static_cast<TfrmBookMemoOverView &>(frame);
    notes.TreeList->SetSelectedRow(3);
    if (notes.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        notes.TogglePreView();
}

void OpenPanel(QWidget &frame)
{
    static_cast<TfrmBookMemoEditRV &>(frame).ZVSlidePanel->SetPanelState(spFixed);
}

std::function<QWidget *()> Settings(int page)
{
    return InCaseBook([page](OpenCaseBook &) {
        auto *const dialog = new TfrmSettings;
        auto *const settings = new TZVBookMemoSettingsFrame(nullptr);
        settings->SetModuleID(miBookMemo);
        dialog->AddPage(settings);
        if (page) {
            auto *const pages = dialog->findChild<QTreeWidget *>();
            pages->setCurrentItem(pages->topLevelItem(0)->child(page));
        } else {
            settings->LoadSettings();
            settings->findChild<QComboBox *>("ZVComboBox1")->setCurrentIndex(rtText);
        }
        return dialog;
    });
}

const Screen overview("notes-overview", frame(4711, "miBookMemo;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen edit("notes-edit", frame(601, "miBookMemo;mcEdit;vsEdit:701:", OpenPanel), {1024, 600});
const Screen newOne("notes-new", frame(601, "miBookMemo;mcNew;vsNew:-1:", {}), {1024, 600});
const Screen view("notes-view", frame(601, "miBookMemo;mcView;vsView:701:", {}), {1024, 600});
const Screen mini("notes-mini", frame(4711, "miBookMemo;mcMini;", {}), {380, 90});
const Screen fonts("notes-settings-font", Settings(0), {800, 640});
const Screen title("notes-settings-title", Settings(1), {800, 640});
const Screen find("notes-find", [] { return new TextFindDialog(nullptr, false); });
const Screen replace("notes-replace", [] { return new TextFindDialog(nullptr, true); });
}
