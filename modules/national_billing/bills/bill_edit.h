#pragma once
#include "frames/editframe.h"
#include "framework/ofmodule.h"
#include "modules/national_billing/bills/economydk_data.h"

class DkBillLines;
class TZVAddressCard;
class TZVPatientAddressCard;
class TZVTimePicker;

// Writes, shows and completes a Danish bill. Its command may name the "Patient" and the "AgreementId" of a new one.
class TfrmEconomyDkEditBill : public OfModule<TZVEconomyDkData, EditFrame> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkEditBill(QWidget *parent);
    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    bool Save() override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;
    void UpdateButtons() override;
    void Edit() override;

private:
    void AddTools();
    void BeginBill();
    void ShowBill();
    void cbxAgreementChange();
    void cbxInconvienienceCodeChange();
    void ApplyAgreement(const DkAgreement &agreement);
    bool ClearLines();                  // asks first
    void SetCardStatus(PatientCardStatus status);
    void ChooseCardStatus(PatientCardStatus status);
    void RegisterCardIfRead();
    void CardRead(const QString &payload);
    void LoadPatientData();
    void ShowStatisticValue(const QString &value);
    void btnPatientDataClick();
    void ShowReferral();
    void btnReferralClick();
    void btnSendInvoiceClick();
    bool Validate();
    bool NumberNewBill();
    DateTime BillDate() const;
    DkBill Edited() const;

    QComboBox *const cbxAgreement, *const cbxUser, *const cbxInconvienienceCode;
    UserID userID_;                     // whose bill it was when an agreement was chosen, under which he may not be listed
    TZVDropDownMonthCalendar *const edtDate;
    TZVTimePicker *const edtTime;
    QLineEdit *const edtSpeciality, *const edtStatisticValue;
    TZVPatientAddressCard *const PatientAddressCard;
    TZVAddressCard *const PatientDataCard, *const ReferralCard;
    QMenu *const ppmPatientCard;
    DkBillLines *const lines_;

    PatientID patient_;                 // of a new bill
    DkBill bill_;                       // with what has no field of its own; agreement, inconvenience code and day as last accepted
    DkPatientData patientData_;
    std::optional<DateTime> closed_;    // what the save under way completes it with
    bool completing_ = false;
    bool isValidated_ = false;          // the dialog that sends the invoice stands over it
};
