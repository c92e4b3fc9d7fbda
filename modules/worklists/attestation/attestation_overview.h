#pragma once
#include "modules/record/waitingrecords.h"

// The records that wait for the user's signature. A signed one leaves the list; the rest stays where it stands.
class TfrmAttestationOverView : public WaitingRecordsFrame {
    Q_OBJECT

public:
    explicit TfrmAttestationOverView(QWidget *parent);

    void Refresh() override;                            // the filters too
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void Fill() override;
    void UpdateButtons() override;

private:
    void btnSignClick();
    void btnSignAllClick();
    void Sign(const std::vector<TZVTreeListRow *> &rows);
    void Remove(TZVTreeListRow *row, bool goesOn);

    std::vector<WaitingRecord> waiting_;                // whatever the filters hide
    QComboBox *const cmbSignFor, *const cmbSignForName, *const cmbCreatedBy, *const cmbInfoType;
};
