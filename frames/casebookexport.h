#pragma once
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

class Endings;
class TZVEditDropDown;

struct TExportFields {
    PatientID patientID;
    QUuid registrationGUID;                             // of a child in child care
    int attendanceID = 0;                               // of a pupil
};
using TDynExportFieldsArray = QList<TExportFields>;

// "Send / print casebook": a copy of a patient's casebook for another clinic, school or child care centre. Sending it ends a pupil's time at
// the school, or a child's place at the centre.
//     TZVExport dialog(this);
//     dialog.SetExportKind('P');
//     dialog.SetExportFields({{.patientID = patient}});
//     dialog.ShowModal();
class TZVExport : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVExport(QWidget *owner = nullptr);

    void SetExportKind(char kind);                      // P patient, S pupils, C children in child care
    char GetExportKind() const { return kind_; }
    void SetExportFields(const TDynExportFieldsArray &fields) { fields_ = fields; }
    // After the dialog: whether this patient's casebook was not sent. A list keeps only these ticked, so that the next receiver gets no others.
    bool IsLeft(PatientID patient) const { return std::ranges::find(fields_, patient, &TExportFields::patientID) != fields_.end(); }

protected:
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *label, QEvent *event) override;

private:
    CaseBookID GetCaseBookID() const;
    void LoadCaseBooks();
    void ShowWhose();
    void LoadModules();
    void ShowModules();
    QString GetModuleList() const;
    void ChooseAddress();
    void DeleteAddress();
    bool SetAddress(AddressID address, int person);
    void FillAddr(const Recordset &person, const Recordset &address);
    void ButtonCheck();
    void SendCaseBook();
    void PrintCaseBook();
    bool EndChildCare(const TExportFields &child, Endings &endings) const;

    char kind_ = 'P';
    TDynExportFieldsArray fields_;
    AddressID address_;
    int person_ = -1;
    bool isLoaded_ = false, sendPossible_ = false;
    QComboBox *const cmbCaseBook;
    TZVEditDropDown *const ddModules;
    QListWidget *const lstModules;
    QList<QLineEdit *> edits_;                          // of the receiver
    QCheckBox *const chkEndHealthCare, *const chkAgree;
    QLabel *lblPurpose;
    QWidget *lblAgree;
    QWidget *const memComment;
    QPushButton *const btnSend, *const btnPrint;
};
