#pragma once
#include "modules/worklists/waitingrecords.h"

// The records that wait for the user's signature. A signed one leaves the list; the rest stays where it stands.
class TfrmAttestationOverView : public WaitingRecordsFrame {
    Q_OBJECT

public:
    explicit TfrmAttestationOverView(QWidget *parent);

    void Refresh() override;                            // the filters too
    void Notify(int message, TModuleID sender, int value) override;

protected:
    Recordset GetCaseBookAccess() override;
    void Fill() override;
    void UpdateButtons() override;

private:
    void btnSignClick();
    void btnSignAllClick();
    void Sign(const std::vector<TZVTreeListRow *> &rows);
    void Remove(TZVTreeListRow *row);
    void FillFilters(const std::vector<WaitingRecord> &records, bool anew);

    QComboBox *const cmbSignFor, *const cmbSignForName, *const cmbCreatedBy, *const cmbInfoType;
    int loadedFor_ = -1;
    bool filtersAnew_ = false;
};
