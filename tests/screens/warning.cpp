#include "core/facade/warning.h"
#include "frames/atcpicker.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/diagnoses/warning/warning_overview.h"
#include "modules/diagnoses/warning/warning_popup.h"
#include "modules/record/discontinue.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVWarningData>;

void OpenPreView(QWidget &overview)
{
    auto &warnings = static_cast<TfrmWarningOverView &>(overview);
    warnings.TreeList->SetSelectedRow(2);
    if (warnings.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        warnings.TogglePreView();
}

void TypeTwo(QWidget &editor)
{
    Type(editor, "edtText", "Nickel");
    Trigger(editor, "btnNewWarning");
    Type(editor, "edtText", "Latex");
    Type(editor, "memComment", "Handskar utan latex, även vid små ingrepp.");
}

QWidget *PopUp()
{
    struct Holder : QWidget { CaseBooks desk; };
    auto *const holder = new Holder;
    holder->desk.Show(514);
    Recordset rows = CoWarning::CreateRemote("localhost")->GetLatestWarnings(holder->desk.session.ticket, PatientID(514), CaseBookID(7), 0);
    auto *const popUp = new TfrmWarningPopUp(nullptr, FrameData()->LoadPatient(PatientID(514)), FromRows<Warning>(rows));
    popUp->setWindowFlags(Qt::Widget);
    (new QVBoxLayout(holder))->addWidget(popUp);
    return holder;
}

QWidget *AtcDialog()
{
    struct Holder : QWidget { CaseBooks desk; };
    auto *const holder = new Holder;
    auto *const dialog = new TfrmATC(nullptr);
    dialog->setWindowFlags(Qt::Widget);
    dialog->SetServerName("localhost");
    dialog->SetSession(holder->desk.session.ticket);
    (new QVBoxLayout(holder))->addWidget(dialog);
    return holder;
}

QWidget *Discontinue()
{
    const DiscontinueForm form{.name = "", .caption = "Discontinue warning",
                               .rows = {{"Text:", "Penicillin"}, {"ATC-code:", "J01CE"},
                                        {"ATC description:", "Betalaktamaskänsliga penicilliner"}}, .endDate = "2024-06-15",
                               .promptsForReason = true};
    Recordset record({{"Comment", FieldType::Memo}});
    record.AddRow({"Urtikaria efter andra dosen.\r\nErytromycin har gått bra."});
    record.First();
    return new DiscontinueDialog(nullptr, form, record);
}

const Screen atc("atc-dialog", AtcDialog, {600, 500});
const Screen discontinue("discontinue", Discontinue);
const Screen overview("warning-overview", frame(514, "miWarning;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen newOnes("warning-new", frame(514, "miWarning;mcNew;vsNew:-1:", TypeTwo), {1024, 600});
const Screen edit("warning-edit", frame(514, "miWarning;mcEdit;vsEdit:3002:", {}), {1024, 600});
const Screen view("warning-view", frame(514, "miWarning;mcView;vsView:3002:", {}), {1024, 600});
const Screen mini("warning-mini", frame(514, "miWarning;mcMini;", {}), {400, 100});
const Screen popUp("warning-popup", PopUp, {480, 400});
}
