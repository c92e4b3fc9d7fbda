#pragma once
#include "frames/editframe.h"
#include "frames/viewframe.h"
#include "modules/national_billing/bills/agreementlist.h"

class TZVPatientAddressCard;

// The referrals to one agreement that were received in a period.
class TfrmEconomyDkMyWorkReferrals : public DkAgreementList<DkReferral> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMyWorkReferrals(QWidget *parent);
    void Print() override;

protected:
    void FillAgreements() override;
    void Fill() override;
    std::vector<DkReferral> Load() override;
    void Preview(const DkReferral &row) override;
    void DeleteRows(const std::vector<DkReferral> &rows) override;

private:
    TZVDropDownMonthCalendar *const edtFrom, *const edtTo;
};

class TfrmEconomyDkEditReferral : public EditOf<DkReferral> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkEditReferral(QWidget *parent);
    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override { return {Ask(&IEDkClient::GetReferral, key.Number())}; }
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool) override { PostPrivateUpdate(dpReferrals); }
    void UpdateButtons() override;

private:
    void ShowAgreement();
    void ShowType();
    std::pair<QWidget *, QString> FindFault();          // the field and why; none when it can be saved

    QComboBox *const cbxAgreement, *const cbxReferralType, *const cbxSpeciality;
    QLineEdit *const edtSpeciality;
    TZVPatientAddressCard *const PatientAddressCard;
    PatientID patient_;                 // of a new one
    int typeID_ = 0;                    // stays while an agreement is chosen that does not know it
};

class TfrmEconomyDkViewReferral : public ViewFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyDkViewReferral(QWidget *parent);

protected:
    Recordset ShowRow(int version) override;
};
