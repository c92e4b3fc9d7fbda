#pragma once
#include "modules/economy/session/trarticle.h"

// The lines of a new receipt, or of a stored payment or refund.
class TArticleArray {
public:
    std::list<TTrArticle> articles;     // in the order they were added; a line stays where it is
    ClaimSavedHandler OnClaimSaved;
    int lastArticleIndex = 0;
    PatientID patientID;
    PatientID lastPatient;              // stays when patientID is cleared
    AddressID addressID;
    int paymentTypeID = -1;             // after DeterminePaymentType
    bool receiptRequired = false;
    bool fromStructureArticle = false;
    TEcItemTypeNameArr itemTypeNames;
    int ecContractID = 0;
    QString diagnoseCode, diagnoseName; // for the lines that follow

    TTrArticle &AddArticle(TTrArticle line = {});
    TTrArticle &AddStoredArticle(int trArticleID, int payingPart);      // reads it; the caller sets its claim
    void DeleteArticle(int articleIndex);
    TTrArticle *FindArticle(int trArticleID);

    int Count() const { return int(articles.size()); }
    bool HasPayingPart(int payingPart) const;
    Amount Sum(Amount TTrArticle::*amount, int payingPart) const;
    bool DeterminePaymentType(Recordset paymentTypes);                  // true: the items of all lines name the same one
    // They wait for a later payment. Their claims are stored now, with the agreement of this day, and leave when they are paid.
    void SaveArticles(bool print, int payingPart, AddressID company);
    void ShowAsStored(int payingPart);

private:
    void StoreArticles(int payingPart, AddressID company);
    bool AreStored(int payingPart, AddressID company) const;
};
