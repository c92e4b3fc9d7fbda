#pragma once
#include "formats/xml/talon.h"
#include "framework/storedposform.h"
#include "modules/national_billing/talon/talon_data.h"

// One accounting document for each Talon of ITalonLv::GetTalonReportData. The codes are those of the owners.
void FillAccountingDocuments(const TalonXML::TXMLAccounting_documents_list &list, const std::array<Recordset, 5> &data,
                             const QHash<UserDataID, QString> &userCodes, const QString &unitCode);

// Reports Talons to the health agency, in the order of these three steps. It remembers where the last report went.
class TalonReport {
    Q_DECLARE_TR_FUNCTIONS(TalonReport)

public:
    TalonReport();

    // Keeps those that can be reported, and tells the user whose code is wrong.
    QStringList CheckProviderCodes(const std::vector<ListedTalon> &talons);
    bool AskDestination(QWidget *owner);
    // They are marked only when the report has been delivered. False: nothing was sent, for one of them has been reported, and not "again".
    bool Send(const QStringList &talons, AnyUserID sender, bool again) const;

private:
    bool ReportToFile;
    QString ReportPath, CareProviderUnitCode;
    QHash<UserDataID, QString> CareProviderUserCodes;
    AddressID ReportAddressID;
};

class TFormReportOptions : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormReportOptions(QWidget *owner);

    void SetPath(const QString &path);          // proposes a new name in its folder

    QRadioButton *const RadioToFile, *const RadioToOutbox;
    QLineEdit *const EditPath;
    QComboBox *const ComboAddress;

private:
    bool Check();
    void Browse();
};
