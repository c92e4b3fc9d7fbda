#include "modules/diagnoses/healthissue/healthissue_edit.h"
#include "modules/diagnoses/healthissue/healthissue_overview.h"
#include "modules/diagnoses/healthissue/healthissue_tracking.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVHealthIssuesData>;

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmHealthIssuesOverView &>(widget);
    overview.TreeList->SetSelectedRow(1);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

void ChooseTwo(QWidget &editor)
{
    Type(editor, "cmbRegisters", "Barn och ungdom");
    auto *const items = editor.findChild<TZVTreeList *>("TreeList");
    for (int row : {0, 7}) {
        items->SetSelectedRow(row);
        Trigger(editor, "btnAdd");
    }
    Type(editor, "cmbIssueType", "Allergi");
    Trigger(editor, "rdoPublic");
    Type(editor, "memComment", "Björk och gräs, april till juli. Antihistamin under säsongen.");
}

QWidget *Tracking()
{
    struct Holder : QWidget { CaseBooks desk; };
    RegisterModuleDataClass<TZVHealthIssuesData>();
    auto *const holder = new Holder;
    for (const char *const name : {"Diabetes", "Pollenallergi"})
        holder->desk.clinic.Add(220, {{"Name", name}, {"HPrivate", true}, {"HealthIssuesListID", 1}, {"StartDate", "2021"},
                                      {"DataDate", QVariant::fromValue(Today())}}, *name == 'D' ? 514 : 521);
    holder->desk.Show(0, 0);
    auto *const tracking = holder->desk.Open<TfrmHealthIssueTrackingOverView>("miHealthIssue;mcOverView;-1:");
    tracking->ToggleSlidePanel();
    Type(*tracking, "cboSchoolYear", "2023/2024");
    Type(*tracking, "cboSchool", "Norra skolan");
    (new QVBoxLayout(holder))->addWidget(&holder->desk.window);
    holder->layout()->setContentsMargins(0, 0, 0, 0);
    return holder;
}

const Screen tracking("healthissue-tracking", Tracking, {1024, 600});
const Screen overview("healthissue-overview", frame(4711, "miHealthIssue;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen newOnes("healthissue-new", frame(4711, "miHealthIssue;mcNew;vsNew:-1:", ChooseTwo), {1024, 600});
const Screen edit("healthissue-edit", frame(4711, "miHealthIssue;mcEdit;vsEdit:1501:", {}), {1024, 600});
const Screen view("healthissue-view", frame(4711, "miHealthIssue;mcView;vsView:1501:", {}), {1024, 600});
const Screen mini("healthissue-mini", frame(4711, "miHealthIssue;mcMini;", {}), {470, 100});
}
