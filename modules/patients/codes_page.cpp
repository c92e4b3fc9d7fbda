#include "modules/patients/codes_page.h"
#include "frames/addresses/codesgrid.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"

TAttrib_Code::TAttrib_Code(QWidget *parent) : TZVEditPropertyFrame(parent, tr("Code"), 104010), sgCode(new TZVCodesGrid("sgCode"))
{
    setLayout(ui::areas(sgCode));
    on(sgCode, &TZVCodesGrid::Change, this, [this] { Changed(); });
}

void TAttrib_Code::Load()
{
    sgCode->Load(GetCodeTermList(), GetPatientCodeList(GetPatientID()));
}

void TAttrib_Code::Write(IEditPatient::Changes &changes)
{
    changes.codes = sgCode->Store("PatientID", GetPatientID().value);
}

void TAttrib_Code::Announce()
{
    Module().PostPatientUpdate(puCodes);
}

void TAttrib_Code::TakePatientData(const PatientAttributes::TXMLPatient &patient)
{
    for (const PatientAttributes::TXMLCode code : patient.Code())
        if (code.HasChild("Value") && sgCode->SetCode(code.Name(), code.Value()))
            Changed();
}

#include "moc_codes_page.cpp"
