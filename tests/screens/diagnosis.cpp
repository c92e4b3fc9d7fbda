#include "modules/diagnoses/diagnosis/diagnosis_edit.h"
#include "modules/diagnoses/diagnosis/diagnosis_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVDiagnoseData>;

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmDiagnoseOverView &>(widget);
    overview.TreeList->SetSelectedRow(2);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

void ChooseTwo(QWidget &editor)
{
    for (const char *text : {"I10", "E11.3"}) {
        Type(editor, "edtDiaSeek", text);
        Trigger(editor, "btnDiaSeek");
        Trigger(editor, "btnAdd");
    }
    editor.findChild<QTabWidget *>("pgcDiagnose")->setCurrentIndex(2);
    Trigger(editor, "cbxChronic");
}

void SearchInVain(QWidget &editor)
{
    Type(editor, "edtDiaSeek", "zzz");
    Trigger(editor, "btnDiaSeek");
}

const Screen overview("diagnosis-overview", frame(516, "miDiagnose;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen panel("diagnosis-panel",
                   frame(516, "miDiagnose;mcOverView;-1:",
                         [](QWidget &overview) { static_cast<TfrmDiagnoseOverView &>(overview).ToggleSlidePanel(); }), {1024, 600});
const Screen empty("diagnosis-empty", frame(514, "miDiagnose;mcNew;vsNew:-1:", SearchInVain), {1024, 600});
const Screen newOnes("diagnosis-new", frame(514, "miDiagnose;mcNew;vsNew:-1:", ChooseTwo), {1024, 600});
const Screen edit("diagnosis-edit", frame(516, "miDiagnose;mcEdit;vsEdit:2002:", {}), {1024, 600});
const Screen view("diagnosis-view", frame(516, "miDiagnose;mcView;vsView:2002:", {}), {1024, 600});
const Screen combined("diagnosis-mini-combined", frame(516, "miDiagnose;mcMini;3", {}), {350, 100});
const Screen contact("diagnosis-mini-contact", frame(516, "miDiagnose;mcMini;1", {}), {350, 100});
const Screen settings("diagnosis-settings", [] { return new TZVDiagnoseSettingsFrame(nullptr); }, {500, 300});
}
