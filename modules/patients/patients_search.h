#pragma once
#include "controls/lists/rowmodel.h"
#include "core/base/recordset.h"
#include "framework/ofmodule.h"
#include "modules/patients/patientlist.h"
#include "shell/patients/getpatientframe.h"

class BirthDateEdit;
class TfrmPreViewRich;
class TZVPatientattributes2Data;
class TZVPreViewSlide;

// How a patient stands in the list; the number is that of his picture.
enum TzvPatRecItemState { risNormal, risView, risOpen, risDoubleReg, risEditing };

struct TzvPatRec {
    PatientID ID;
    TzvPatRecItemState State = risNormal;
    QString caption, name;                              // the code number, or else the birth date
    QString text;                                       // of an open patient his casebook, of an earlier one when he was opened
    CaseBookID caseBookID{-1};
};
using TzvPatList = std::vector<TzvPatRec>;

TzvPatList FillPatList(Recordset rows);                 // of a search, or of earlier patients

// The page "Patient" of the patient selection: finds patients by code number, or by name and birth date, among the open casebooks or those
// that the unit opened last, and registers new ones.
class TfrmPatientattributesGetPatient : public OfModule<TZVPatientattributes2Data, TZVGetPatientFrame> {
    Q_OBJECT

public:
    explicit TfrmPatientattributesGetPatient(QWidget *parent);
    ~TfrmPatientattributesGetPatient() override;

    void Activate() override;
    void Deactivate() override;
    void Search() override;                             // takes over what the dialog was opened with
    void ShowPreview() override;
    bool PlaceFirst() const override { return true; }
    bool IsSelectionValid() const override;
    int GetPatientStatus(PatientID id) const override;
    QString GetPatientText(PatientID id) const override;

protected:
    bool eventFilter(QObject *field, QEvent *event) override;

private:
    enum Mode { ByCodeNumber, ByName };

    void SetMode(Mode mode);
    void SearchAnew(QKeyEvent *event);
    void SetEnterSearches(bool on);
    void UpdateSearchState();
    void TakePatientData();
    void ShowList(const QString &lastColumn, const std::function<TzvPatList()> &read);
    void ShowOpenPatients();
    void ShowPreviousPatients();
    void FindPatients();
    Recordset WithNamesakes(Recordset born) const;
    // Instead of a number that nobody has: who else may be meant.
    std::optional<TZVPatientList::Offer> FindOthers(const QString &codeNumber) const;
    void OfferOthers(TZVPatientList::Offer offer);
    void Register(const PatientAttributes::TXMLPatientAttributes &data);
    PatientAttributes::TXMLPatientAttributes DescribedPatient() const;     // by the fields
    void ReadRow();
    void FillPreview();

    QGroupBox *grpPatient_, *grpList_;
    QLineEdit *edtIDcode, *edtName, *spinhits;
    BirthDateEdit *edtBirthDate;
    QLabel *ImageViewer;                                // tells whether the typed number is one
    QPushButton *btnSearch, *btnRegNewPat, *btnRefresh;
    QRadioButton *rdoPrevPatients, *rdoOpenPatients;
    TZVTreeList *TreeList;
    std::unique_ptr<RowModel<TzvPatRec>> rows_;
    TfrmPreViewRich *preview_;
    TZVPreViewSlide *slide_;
    QPointer<QPushButton> usualDefault_;                // what Enter presses outside of the search fields

    Mode mode_ = ByCodeNumber;
    bool searched_ = false;                             // for what stands in the fields
    TzvPatList openPatients_;
    std::optional<TzvPatList> previousPatients_;
};
