#pragma once
#include "core/facade/economy/ecclient.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/session/selecteditem.h"

class TZVParty;

using ClaimSavedHandler = std::function<void(const Recordset &level)>;      // EcContractID, CurrentReimbLevel

// One line of a receipt: an article with its items, and the claim that goes with it.
class TTrArticle {
public:
    static constexpr int nameSize = 50; // of articles, items and units, as they are stored

    ClaimSavedHandler OnClaimSaved;
    Recordset itemData;                 // of a line that was loaded
    Recordset itemCodeSource;           // the module's codes of all items
    TZVParty *party = nullptr;

    int trArticleID = 0, trMainID = 0, ecModuleID = 0, ecArticleID = 0, ecUnitID = 0;
    QString articleName, ecArticleCode, ecUnitName, account;
    UserDataID createdBy, ownedBy;
    UnitID unitID;
    PatientID patientID;
    AddressID addressID;
    DateTime created, articleDate;
    bool stored = false;
    std::map<std::pair<int, QDate>, int> groupLines;    // its ids at members of a group whose registration was interrupted, by patient and visit
    Amount fee, compensation, tax;
    double units = 0, taxPercentage = 0;
    int payingPart = ppPatient;
    int articleIndex = 0;               // within its list
    TArrSelectedItem mainItems, subItems;
    QString patientInfo;                // of a line that a company pays
    QString status, statusType;
    int statusEcItemTypeID = 0;
    QString diagnoseCode, diagnoseName;

    int ecContractID = 0;               // only where the module works with agreements: the line is claimed
    int trArticleClaimID = 0, reimbursementLevel = 0;
    int claimVersion = 0;               // that the line corrects
    std::shared_ptr<int> agreementLevel;        // as the register knows it; one for the lines that a group's members get of this one
    bool ackumulate = false, preliminary = false, netCompensation = false, editedArticleClaim = false;

    static TTrArticle CreateStored(int trArticleID, int payingPart);
    void LoadFromRow(const Recordset &row);
    void SetItems(const TArrSelectedItem &main, const TArrSelectedItem &sub);       // after taxPercentage
    void SetCodeFlags(const Recordset &codeDefinitions);
    Amount GetClaimAmount() const { return netCompensation ? compensation : compensation - fee; }

    void SaveClaimVersion(bool print, PatientID patient);       // the line corrects that claim
    // What is still to be stored of it. Its id is known from then on.
    IEcClient::LineToPay Unsaved(PatientID patient, AddressID address);
    void MarkStored(PatientID patient, AddressID address);
    IEcClient::LineToPay Reversal(int trArticleID, PatientID patient, AddressID address) const;
    void PrintSingleArticle() const;

    // The fields that all receipts print of a line.
    static Recordset PrintRows();
    void AppendPrintRow(Recordset &rows) const;     // the caller posts it

private:
    void WriteArticle(Recordset &rows, PatientID patient, AddressID address) const;
    void WriteCodes(Recordset &rows) const;
    void WriteItems(Recordset &items, Recordset &codes, Recordset &functions) const;
    void WriteClaim(Recordset &rows) const;
    TArrSelectedItem AllItems() const;

    bool useArticleCodes_ = false, useOwnerCodes_ = false, useEcUnitCodes_ = false, useUnitCodes_ = false;
};

// Whose codes they are.
enum EcInformationLevel { ilCashRegister = 1, ilPaymentType, ilOwner, ilEcUnit, ilArticle, ilUnit };

// Does a rule of the module make the codes of this column ("EcArticleCode") mandatory or optional?
bool CopiesCodes(Recordset codeDefinitions, const char *column);
void AppendCodes(Recordset &codes, Recordset values, EcInformationLevel level);

// Lines that were stored for a payment that did not come about would otherwise wait as pending articles.
void DeleteStoredArticles(const QList<int> &trArticleIDs);

inline void SetIfAny(Recordset &rows, const char *field, int id)
{
    if (id > 0)
        rows.Set(field, id);
}
