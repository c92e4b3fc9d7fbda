#pragma once
#include "core/base/amount.h"
#include "modules/economy/settings/ecsettings.h"

class TThisEcSession;

struct TEcUnitComboListObejct {
    QString text;                                       // with the name of its agreement
    int ecUnitID = 0, ecCategoryID = 0, ecContractID = 0;
    QString extFilterValue;
    int currentReimbLevel = 0;
    Amount compUnitPrice;

    bool operator==(const TEcUnitComboListObejct &other) const = default;
};

// Under which cash-register unit, care provider and unit of the clinic the next line is registered, and under which agreement.
class EcUnitChooser : public QWidget {
    Q_OBJECT

public:
    // Both stay the register's, which may fill them until Load.
    EcUnitChooser(const TThisEcSession &session, const IXMLEcModuleCommonSettings &settings);

    QComboBox *const cxComboBoxLiable, *const ComboBoxZRKUnit, *const cxComboBoxEcUnit;
    QLabel *const LabelSelectedContract;                // the register gives it a place
    UserID liableUserID;                                // who is proposed as care provider

    // Reads price levels, agreements and units, and chooses the first unit without applying it. False after a message.
    bool Load();
    // For a claim: only the units of its agreement, with its own unit and care provider applied. False when there is none.
    bool KeepAgreement(int ecContractID, int level, int ecUnitID, UserID careProvider);
    void ApplyLayout();                                 // which choosers are shown, and what the unit is called
    bool TakeStartFocus();                              // false: the register begins in its article list

    void ApplyEcUnit(std::optional<UserID> careProvider = {}, UnitID unit = {});       // without a name, who is chosen stays if he works there
    void SelectCareProvider(UserID user);
    void UpdateReimbursementLevels(Recordset levels);
    // Reads all that again: agreements end, and what colleagues claim counts towards the same limits. The unit and the care provider stay.
    void FollowAgreements();
    void SelectAgreement();                             // the button "Agreement"
    void ApplyAgreementOfAddress(AddressID address);
    void ApplyAgreementUnits(int ecContractID);
    bool AskWhoAndWhere();

    TEcUnitComboListObejct CurrentEcUnit() const { return units_.value(cxComboBoxEcUnit->currentIndex()); }
    UserDataID CurrentCareProvider() const;
    UnitID CurrentOrganisationalUnit() const { return UnitID(ComboBoxZRKUnit->currentData().toInt()); }
    QString EcUnitName(int ecUnitID) const;
    Recordset Agreement(int ecContractID) const;        // standing on it; closed when it is not active
    bool HasAgreement() const { return Agreement(CurrentEcUnit().ecContractID).IsOpen(); }      // a claim basis can be opened
    bool OffersArticle(const QString &extFilterValue, int compLevel) const;     // at the chosen unit

signals:
    void Applied();                                     // the register chooses the unit's article list and filters it
    void Done();                                        // the article list may have the focus

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool LoadAgreements();
    void ShowUnits(const QList<TEcUnitComboListObejct> &units, int ecUnitID);
    void RebuildEcUnitList(Recordset ofAgreement);
    bool FollowsAddress() const;
    void ShowAgreement();

    const TThisEcSession &session_;
    const IXMLEcModuleCommonSettings &settings_;
    QList<TEcUnitComboListObejct> all_, units_;         // of the register; those that can be chosen now
    Recordset ADOEcUnit, ADOEcUnitOwner, ADOEcUnitUnit, ADOEcContract;
    UserID chosen_;                                     // as care provider, also while a unit is shown where he does not work
    UnitID chosenUnit_;                                 // of the clinic, likewise
};
