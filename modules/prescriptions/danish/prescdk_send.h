#pragma once
#include "modules/prescriptions/printdialog.h"

// A Danish form's ways to the pharmacy: paper and message.

class TZVFormPrescDkPrint : public PaperFormsDialog {
    Q_OBJECT

public:
    TZVFormPrescDkPrint(QWidget *owner, TZVParty *party, const TZVPerson &prescriber, const QString &comment);
};

// Where a set goes, and how the pharmacy hands the drugs over, as it is stored.
struct DkDelivery {
    AddressID receiver;                 // none: the patient's usual one
    QString code;                       // "C" collected, "P" by post, "M" by messenger
    QString locationType, location;     // "P" the patient's address, "O" another: name, street, zip code and town, a line each
    bool doseSchemeCopy = false;

    bool operator==(const DkDelivery &) const = default;
};

class TZVPrescDkSend : public TZVStoredPosForm {
    Q_OBJECT

public:
    struct Request {
        QStringList names;              // of the lines that are sent
        QString comment;
        DkDelivery delivery;
        bool hasDosdispense = false;
        std::function<bool()> printReminder;
    };
    TZVPrescDkSend(QWidget *owner, PatientID patient, const Request &request);

    QString Comment() const { return EditComment->text(); }
    DkDelivery Delivery() const;

private:
    QGroupBox *MakeDelivery(const DkDelivery &shown);
    void UpdateFields();

    QLineEdit *const EditComment;
    QComboBox *const cmbReciver;
    QCheckBox *const cbxWantCopy;
    QButtonGroup *const ways_ = new QButtonGroup(this), *const places_ = new QButtonGroup(this);
    QList<QLineEdit *> address_;
};

void FillPharmacies(QComboBox *combo);          // all that take a Danish e-prescription, by name; none is chosen
bool ValidatePrescriptionDk(UnitID unit, UserDataID prescriber);        // tells what is missing

// Of the stored set. True when a message was made; false when the user was told why not, or it waits on the "To send" list.
bool SendPrescriptionDk(DataRowID set, bool check);
