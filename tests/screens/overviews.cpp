#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/patients/patients_data.h"
#include "shell/overviews/overviewdesigner.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/patients/selectpatient.h"
#include "tests/screens/screens.h"
#include "tests/support/window/mainwindow.h"

namespace {
// With a user at work behind it.
std::function<QWidget *()> AtWork(std::function<QWidget *()> make)
{
    struct Keeper : QObject { MainWindow client; };
    return [=] {
        RegisterModuleDataClass<TZVOverWiev>();
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVDiagnoseData>();
        RegisterModuleDataClass<TZVWarningData>();
        auto *const keeper = new Keeper;
        keeper->client.Open("Journal:7:516#");
        QWidget *const dialog = make();
        dialog->setParent(nullptr, dialog->windowFlags());
        keeper->setParent(dialog);
        return dialog;
    };
}

const Screen selection("selectpatient", AtWork([] { return new TfrmSelectPatient({.findPatient = true, .selectCaseBook = true, .caseBookID = CaseBookID(7)}); }));
const Screen casebook("selectcasebook", AtWork([] { return new TfrmSelectPatient({.selectCaseBook = true, .caseBookID = CaseBookID(7), .patientIDs = {PatientID(516)}}); }));
const Screen doubles("doubleregistered", AtWork([] { return new TFormDoubbleRegDia("Persson, Karl", "Persson, Karl 19510630T055"); }));
const Screen designer("overviewdesigner", AtWork([] { return new TfrmPanelEdit(nullptr, ovCommon, {2, "Patienten", "ovJournal"}); }), {1024, 700});
const Screen saving("saveoverview", AtWork([] { return new TfrmSaveOverView(nullptr, ovCommon, "Patienten"); }));
const Screen overview("overview", FrameOf<TZVOverWiev>(516, "miOverView;mcOverView;-1:Common:ovJournal:2"), {1024, 600});
}
