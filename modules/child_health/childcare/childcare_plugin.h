#pragma once
#include "modules/child_health/childcare/centres.h"
#include "shell/patients/patientlistpage.h"

// Finds a patient among the children of a centre.
class TfrmChildCarePlugIn : public PatientListPage {
    Q_OBJECT

public:
    explicit TfrmChildCarePlugIn(QWidget *parent);
    ~TfrmChildCarePlugIn() override;

protected:
    bool eventFilter(QObject *year, QEvent *event) override;

private:
    static QList<Column<CentreChild>> Columns();
    PatientID Focused() const override { return children_.Current() ? children_.Current()->patientID : PatientID(-1); }
    void Restore(const TZVCustomSettings &settings) override;
    void Store(const TZVCustomSettings &settings) const override;
    bool CheckBirthYear() const;        // empty, or one of the last ten; else the user is told
    void TakeBirthYear();
    void FillList();

    QComboBox *const cmbChildCentre, *const cmbResponsible;
    QLineEdit *const EditBirthYear;
    QButtonGroup rdoKon;
    RowModel<CentreChild> children_;
    QString birthYear_;                 // as it was confirmed
};
