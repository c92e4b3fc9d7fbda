#pragma once
#include "frames/editframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

class TfrmAttatchments;
class TfrmPatientCards;
class TPlannerPatientOverViewFrame;

struct WaitingPlace {
    QString priority, why, todo;
    DateTime waitedSince, bookFrom, bookBefore, called;
    bool booked = false;

    static constexpr auto Fields()
    {
        using P = WaitingPlace;
        return std::tuple{Field{"Priority", &P::priority}, Field{"Why", &P::why}, Field{"Todo", &P::todo}, Field{"WaitedSince", &P::waitedSince},
                          Field{"BookFrom", &P::bookFrom}, Field{"BookBefore", &P::bookBefore}, Field{"Called", &P::called}, Field{"Booked", &P::booked}};
    }
};

// A place on a waiting list, beside what its patient has booked already.
class TfrmPlanerWaitEdit : public OfModule<TZVplannerData, EditOf<WaitingPlace>> {
    Q_OBJECT

public:
    explicit TfrmPlanerWaitEdit(QWidget *parent);

    QString GetViewName() const override { return "WaEd"; }
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void NewLinks() override;
    void PasteLinks(const TZVDataRowLinkList &links) override;

private:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;
    void UpdateButtons() override;

    QWidget *MakeForm();
    void ConnectPatients();
    bool HasLinks() const;
    void AddPatient(PatientID patient);
    void PatientShown(PatientID patient);
    void ListChosen();
    void SetCalled(DateTime day);
    void ApplyWaitListChange();

    TfrmPatientCards *const frmPatientCards1;
    QComboBox *const cmbWaitList, *const cmbCategory;
    QCheckBox *const chkCalled, *const chkDuration;
    QSpinBox *const edtDuration;
    QPushButton *const lblTimeLink;
    TfrmAttatchments *const frmAttatchments1;
    QLabel *const pnlPatName;
    TPlannerPatientOverViewFrame *const overview_;
    int listIndex_ = -1;        // where a refused move goes back to
};
