#include "modules/reports/reportplugin_data.h"
#include "modules/reports/reportplugin_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVReportPluginData>;

QWidget *TestPatients()
{
    struct Holder : QWidget { CaseBooks desk{{}, "nils"}; };
    auto *const holder = new Holder;
    holder->desk.session.adminLevel = 1;
    for (const int patient : {601, 602})
        holder->desk.clinic.Run("INSERT INTO TestPatient (PatientID) VALUES (?)", {patient});
    auto *const page = new TZVReportPluginSettingsFrame(nullptr);
    (new QVBoxLayout(holder))->addWidget(page);
    page->LoadSettings();
    return holder;
}

void TypeDuties(QWidget &form)
{
    for (const char *name : {"Ek, Karin", "Berg, Anna"}) {
        Type(form, "edtName", name);
        Trigger(form, "btnAdd");
    }
}

const Screen list("reports", frame(0, "miReport;mcOverView;-1:", {}), {1024, 600});
const Screen duties("report-duties", frame(0, "miReport;mcEdit;vsEdit:-1:DllID|{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0002}", TypeDuties), {1024, 600});
const Screen settings("reports-settings", TestPatients, {640, 480});
}
