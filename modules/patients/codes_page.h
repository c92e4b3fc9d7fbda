#pragma once
#include "modules/patients/propertypage.h"

class TZVCodesGrid;

class TAttrib_Code : public TZVEditPropertyFrame {
    Q_OBJECT

public:
    explicit TAttrib_Code(QWidget *parent);
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void Announce() override;
    void TakePatientData(const PatientAttributes::TXMLPatient &patient) override;

private:
    TZVCodesGrid *const sgCode;
};
