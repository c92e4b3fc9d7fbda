#pragma once
#include "modules/child_health/childcare/centres.h"
#include "shell/patients/getpatientframe.h"

class TfrmPreViewRich;
class TZVPreViewSlide;

// Finds a patient among the children of a centre.
class TfrmChildCarePlugIn : public TZVGetPatientFrame {
    Q_OBJECT

public:
    explicit TfrmChildCarePlugIn(QWidget *parent);
    ~TfrmChildCarePlugIn() override;

    bool IsSelectionValid() const override { return bool(GetPatientIDs().value(0)); }
    void Activate() override;
    void EnterPage() override { TreeList->SubTreeList->setFocus(); }
    void Deactivate() override;
    void ShowPreview() override;

protected:
    bool eventFilter(QObject *year, QEvent *event) override;

private:
    static QList<Column<CentreChild>> Columns();
    void Restore();
    bool CheckBirthYear() const;        // empty, or one of the last ten; else the user is told
    void TakeBirthYear();
    void FillList();
    void TakeChild();
    void UpdatePreview();

    QComboBox *const cmbChildCentre, *const cmbResponsible;
    QLineEdit *const EditBirthYear;
    QButtonGroup rdoKon;
    TZVTreeList *const TreeList;
    RowModel<CentreChild> children_;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QTimer TimerNodeChange;
    QString birthYear_;                 // as it was confirmed
};
