#include "modules/patients/patients_settings.h"

TZVPatientattributesSettingsFrame::TZVPatientattributesSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Patient"))
{
    using namespace ui;
    using S = TZVPatientAttribSettings;
    helpContext = 104006;
    auto *const edtPatList = MakeField<QSpinBox>("edtPatList");
    edtPatList->setRange(0, 9999);
    edtPatList->setSingleStep(50);
    setLayout(column(
        group(tr("Max number of patient in list"), bind(edtPatList, tr("Patients:"), &S::defaultSearchNumber)),
        group(tr("Default focus on tab"),
              bind("rdoDefaultFocus0", tr("Patient ID"), &S::defaultFocus, 0),
              bind("rdoDefaultFocus1", tr("Date of birth"), &S::defaultFocus, 1),
              bind("rdoDefaultFocus2", tr("Name"), &S::defaultFocus, 2)),
        stretch()));
}

#include "moc_patients_settings.cpp"
