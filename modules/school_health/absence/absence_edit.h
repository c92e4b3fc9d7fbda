#pragma once
#include "frames/editframe.h"
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/school_health/absence/absence_data.h"

class TZVPatientAddressCard;

// An absence belongs to the school attendance that is chosen here, and through that to its pupil.
class TfrmPupilAbsenceEdit : public EditFrame {
    Q_OBJECT

public:
    explicit TfrmPupilAbsenceEdit(QWidget *parent);
    void LoadPupil(PatientID pupil);

private:
    void FillChoices() override;
    Recordsets NewRows() override { return {Ask(&IAbsence::NewAbsence)}; }
    Recordsets LoadRows() override { return {Ask(&IAbsence::GetAbsence, key.Number())}; }
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override { return RowKey(Ask(&IAbsence::SaveAbsence, copies.first())); }
    void UpdateButtons() override;
    void Find();

    TZVPatientAddressCard *const PatientCard1;
    QPushButton *const btnSearch;
    QComboBox *const cboAttendances, *const cboOrsak, *const cboAnmalt;
    TZVDropDownMonthCalendar *const cboDatumFom, *const cboDatumTom;
    QLineEdit *const txtHours;
    QPlainTextEdit *const memComment;
    ui::Changes changes_;
};

class TfrmAbsenceView : public OfModule<TZVAbsenceData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmAbsenceView(QWidget *parent);
    void Print() override { Module().PrintSchoolAbsence("Absence_Card1_MyWork", {Ask(&IAbsence::GetAbsence, key.Number())}); }

private:
    Recordset ShowRow(int version) override;
    void UpdateButtons() override;

    bool isImported_ = false;
};
