#include "modules/diagnoses/vaccination/vaccination_overview.h"
#include "modules/diagnoses/vaccination/vaccination_reaction.h"
#include "modules/diagnoses/vaccination/vaccination_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVVaccinationData>;

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmVaccinationOverView &>(widget);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

void TypeTwo(QWidget &editor)
{
    Type(editor, "edtBatch", "SL77");
    auto *const list = editor.findChild<TZVTreeList *>("TreeList");
    list->SetSelectedRow(list->FindRow(0, "Influensavaccin"));
    Type(editor, "edtDose", "1");
}

QWidget *Reaction()
{
    Vaccination vaccination;
    vaccination.name = "Influensavaccin";
    vaccination.batchNr = "SL77";
    vaccination.manufacturer = "Serolab";
    vaccination.iteration = 2;
    vaccination.sideEffectComment = "Feber i tre dagar.\r\nSvullnad kring stickstället.";
    return new TfrmReaction(nullptr, vaccination);
}

QWidget *Settings()
{
    struct Holder : QWidget { CaseBooks desk; };
    auto *const holder = new Holder;
    StoreLotNumbers({"NV2231", "SL77"});
    auto *const page = new TZVVaccinationSettingsFrame(holder);
    (new QVBoxLayout(holder))->addWidget(page);
    page->LoadSettings();
    return holder;
}

const Screen overview("vaccination-overview", frame(4711, "miVaccination;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen newOnes("vaccination-new", frame(514, "miVaccination;mcNew;vsNew:-1:", TypeTwo), {1024, 650});
const Screen edit("vaccination-edit", frame(4711, "miVaccination;mcEdit;vsEdit:9201:", {}), {1024, 650});
const Screen view("vaccination-view", frame(4711, "miVaccination;mcView;vsView:9201:", {}), {1024, 600});
const Screen mini("vaccination-mini", frame(4711, "miVaccination;mcMini;", {}), {300, 100});
const Screen reaction("vaccination-reaction", Reaction);
const Screen settings("vaccination-settings", Settings, {500, 400});
}
