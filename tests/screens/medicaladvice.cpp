#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_edit.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
// Per Holm's casebook, with "My work" behind it and one advice.
std::function<QWidget *()> Show(const QString &command)
{
    struct Holder : QWidget { CaseBooks desk; };
    return [=] {
        RegisterModuleDataClass<TZVHealthIssuesData>();
        RegisterModuleDataClass<TZVMedicalAdviceData>();
        auto *const holder = new Holder;
        holder->desk.Show(0, 0);
        holder->desk.Show(4711);
        auto *const edit = holder->desk.Open<TfrmMedicalAdviceEdit>("miMedicalAdvice;mcNew;vsNew:-1:");
        for (const char *const name : {"chkGivenTo", "chkGivenBy"})
            edit->findChild<TZVTreeList *>(name)->GetRow(1)->SetChecked(true);
        Type(*edit, "memComment", "Inhalera före idrott, även vid lätta besvär.");
        if (!command.isEmpty()) {
            edit->Save();
            edit->CloseFrame();
            holder->desk.Open<TZVFrame>(command);
        }
        (new QVBoxLayout(holder))->addWidget(&holder->desk.window);
        holder->layout()->setContentsMargins(0, 0, 0, 0);
        return holder;
    };
}

const Screen overview("medicaladvice-overview", Show("miMedicalAdvice;mcOverView;-1:"), {1024, 600});
const Screen newOne("medicaladvice-new", Show({}), {1024, 700});
}
