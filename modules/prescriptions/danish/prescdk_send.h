#pragma once
#include "modules/prescriptions/printdialog.h"

// A Danish form's ways to the pharmacy: paper and message.

class TZVFormPrescDkPrint : public PaperFormsDialog {
    Q_OBJECT

public:
    TZVFormPrescDkPrint(QWidget *owner, TZVParty *party, const TZVPerson &prescriber, const QString &comment);
};

// How the pharmacy hands the drugs over, as a set stores it.
struct DkDelivery {
    QString code;                       // "C" collected, "P" by post, "M" by messenger
    QString locationType, location;     // "P" the patient's address, "O" another: name, street, zip code and town, a line each
    bool doseSchemeCopy = false;

    bool operator==(const DkDelivery &) const = default;
};

class TfrmPrescriptionDkDelivery : public QWidget {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkDelivery(const DkDelivery &shown);
    DkDelivery Chosen() const;

private:
    void UpdateFields();

    QButtonGroup *const ways_ = new QButtonGroup(this), *const places_ = new QButtonGroup(this);
    QList<QLineEdit *> address_;
};

class TZVPrescDkSend : public TZVStoredPosForm {
    Q_OBJECT

public:
    struct Request {
        QStringList names;              // of the lines that are sent
        QString comment;
        DkDelivery delivery;
        AddressID receiver;             // none: the patient's usual one
        bool hasDosdispense = false;
        std::function<bool()> printReminder;
    };
    TZVPrescDkSend(QWidget *owner, PatientID patient, const Request &request);

    AddressID Receiver() const { return AddressID(cmbReciver->currentData().toInt()); }
    QString Comment() const { return EditComment->text(); }
    DkDelivery Delivery() const;

private:
    QLineEdit *const EditComment;
    QComboBox *const cmbReciver;
    QCheckBox *const cbxWantCopy;
    TfrmPrescriptionDkDelivery *const frmPrescriptionDkDelivery;
};

void FillPharmacies(QComboBox *combo);          // all that take a Danish e-prescription, by name; none is chosen
bool ValidatePrescriptionDk(UnitID unit, UserDataID prescriber);        // tells what is missing

// Of the stored set. True when a message was made; false when the user was told why not, or it waits on the "To send" list.
bool SendPrescriptionDk(DataRowID set, bool check);
