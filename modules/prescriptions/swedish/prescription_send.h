#pragma once
#include "modules/prescriptions/printdialog.h"

// A prescription's ways to the pharmacy: paper and message.

//     TZVFormPrescPrint dialog(this, miPrescription);
//     dialog.party = GetParty(); dialog.lines = rows; dialog.header = PrescPrintHeader(Prescriber(), comment, language);
//     return PrintBy(dialog);
class TZVFormPrescPrint : public PaperFormsDialog {
    Q_OBJECT

public:
    TZVFormPrescPrint(QWidget *owner, TModuleID host);
};

// Name, Strength, Form, FormCode, Dosage, ShortDosage, AmountTreatment, Iteration, IterationInterval (both texts), Substitute,
// StartPackage, Benefit, StrengthText, QuantityText, ValidPeriod, DispenseBefore, PrintStatus, PrescriptionType; no rows
Recordset PrescPrintRows();
// PrescribersComment, LanguageOfLabel, PrescriberCode, WorkPlaceCode; the codes are those of an electronic prescription
Recordset PrescPrintHeader(const TZVPerson &prescriber, const QString &comment, const QString &languageCode);

// What the user has chosen in the send dialog.
struct SendChoice {
    AddressID receiver;
    QString comment, deliveryLocation;
    int fee = 0;                        // 0 unless "Prescription fee" is ticked
};

struct SendRequest {
    QStringList names;                  // of the lines that are sent
    QString comment, deliveryLocation;
    AddressID receiver;                 // of a stored prescription: a correction that went elsewhere would be dispensed twice
    std::optional<int> fee;             // of a stored prescription, which stays
    UserDataID prescriber;              // likewise; else the one for whom the user works
    bool hasSpecialForm = false;
    std::function<bool()> printReminder;                                // see PrintReminder
};

class TZVPrescSvSend : public TZVStoredPosForm {
    Q_OBJECT

public:
    // The password where the unit asks for it, then the dialog. Nothing when the user gave up.
    static std::optional<SendChoice> Execute(QWidget *owner, const TZVParty &party, const SendRequest &request);

private:
    TZVPrescSvSend(QWidget *owner, const TZVParty &party, const SendRequest &request, const Recordset &settings);
    void FillReceivers();
    void ReceiverChanged();
    void UpdateOK();
    bool Accept();
    int Fee() const;
    AddressID Receiver() const;

    const SendRequest request_;
    const TZVParty &party_;
    const bool onlyOrdinary_;           // of a patient without a personal number
    const QString central_, delegates_;
    QLineEdit *EditComment, *edtDeliveryLoc;
    QCheckBox *cbPrescFee, *cbReminder, *cbDeliveryLoc;
    QSpinBox *edFee;
    QComboBox *cmbReciver;
    QWidget *Panel2;
    QPlainTextEdit *MemoError;
};

// The checks of all four parties, each line ended by CR LF; empty when the prescription may be sent. A central pharmacy needs the
// patient's personal number, and so does a special form, which also needs his address.
struct Sending {
    PatientID patient;
    UnitID unit;
    UserDataID prescriber;
    AddressID receiver;
    int fee = 0;
    bool isSpecialForm = false;
};
QString CheckSending(const Sending &sending);
bool MayBeSent(const Recordset &head, bool specialForm);        // a stored form or aid prescription; the user is told why not
bool ConfirmPassword(QWidget *owner, const Recordset &sendSettings);    // where the unit asks for it before prescriptions leave
bool ConfirmPassword(const Recordset &head);                    // of a stored one that has waited to be sent

bool CheckMod10Number(const QString &number);
bool CheckPersonalIdentityNumber(const QString &number);

// Of the stored record. True when a message was made; false when the user was told why not, or it waits on the "To send" list.
bool SendPrescriptionMessage(DataRowID form);
bool SendAidMessage(DataRowID aid);
