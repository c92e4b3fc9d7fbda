#pragma once
#include "core/base/recordset.h"
#include "modules/patients/propertypage.h"

class TZVTermEditor;

// The patient's codes: one row for each code system that the clinic has, with what its term lets in.
class TAttrib_Code : public TZVEditPropertyFrame {
    Q_OBJECT

public:
    explicit TAttrib_Code(QWidget *parent);

protected:
    void Load() override;
    void Store() override;
    void TakePatientData(const PatientAttributes::TXMLPatient &patient) override;

private:
    QTableWidget *const sgCode;
    TZVTermEditor *const editor_;
    Recordset codes_;
};
