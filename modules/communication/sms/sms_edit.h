#pragma once
#include "frames/editframe.h"
#include "framework/ofmodule.h"
#include "modules/communication/sms/sms_data.h"

class TZVPatientAddressCard;

// Writes an SMS: a new one, a copy of one that was sent, or a draft.
class TfrmSMSEdit : public OfModule<TZVSMSData, EditFrame> {
    Q_OBJECT

public:
    explicit TfrmSMSEdit(QWidget *parent);

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void PasteLinks(const TZVDataRowLinkList &links) override;

protected:
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void UpdateButtons() override;
    void Announce(bool isNew) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    PatientID RegardedPatient() const;
    void ShowPatient(PatientID patient);
    void PatientChanged();
    void BtnSearchClick();

    SMSReceiver Receiver() const { return SMSReceiver(receivers_->checkedId()); }
    void ShowReceiver(SMSReceiver receiver);            // without numbers
    void ChooseReceiver(SMSReceiver receiver);          // with its numbers; "Other" when it has none
    void RestoreReceiver(const SMSRow &sms);
    void AddNumbers(const QString &description, const QString &numbers);
    QString AddAddressPerson();

    QString PatientLine() const;
    void SetIncluded(bool on);
    int ProtectedLength() const;
    void MessageChanged();
    void InputChanged();

    QCheckBox *const CheckBoxPatient, *const CheckBoxInclude;
    TZVPatientAddressCard *const PatientAddressCard;
    QPushButton *const BtnSearch, *const BtnRemove;
    QButtonGroup *const receivers_;
    QComboBox *const ComboBoxNumber;
    QLineEdit *const EditPhoneNumber, *const EditDescription;
    QPlainTextEdit *const MemoMessage, *const MemoComment;
    QLabel *const LabelNoOfChars, *const LabelNoOfSMS;
    QString line_;                                      // about the patient, as it was put before the text
    bool sending_ = false;                              // only while "Send" is at work: any other save keeps a draft
};
