#pragma once
#include "core/base/amount.h"

class TZVTreeList;

enum EcPaymentKind { pkCash = 1, pkInvoice, pkCard, pkInvoiceBasis };
enum EcPayingPart { ppPatient = 0, ppOther = 1 };

QString PaymentKindName(int kind);
QString SessionEventText(int eventType);
Amount GetVatPart(Amount amount, double taxPercentage);         // the VAT that an amount holds
Amount SumCashRegisterEvents(Recordset events);
Amount SumChangeEvents(Recordset events);
QString GetUserName(UserDataID user);
void CopyDataSetStructure(const Recordset &source, Recordset &dest);
QString ExtractTaggedText(const QString &text, const QString &opening, const QString &closing);
inline QString FormatCashRegisterUnitName(const QString &caption) { return caption; }
int GetCurrentReimbursementLevel(const Recordset &agreement, Amount &accumulated);
void TellTableEmpty(const QString &table, const QString &caption = {});         // "Configuration not completed. ..."

// Without articles: all of them.
struct EcArticleSums {
    Amount subFee, subTax;
    int trArticleCount = 0, trMainCount = 0;
};
using TNodeArticleArray = QList<int>;
Amount GetSessionFeeSum(int trSessionID, int mode, UserID user, const TNodeArticleArray &articles = {});
EcArticleSums ReadSessionArticleSums(int trSessionID, int mode, UserID user, const TNodeArticleArray &articles = {});
EcArticleSums ReadPeriodArticleSums(const TNodeArticleArray &articles, DateTime from, DateTime to);

// Closed sessions below their registers. An empty toDate sets no limit.
enum SessionTreeColumn { stcSession, stcStart, stcStop, stcDiff, stcClosedBy, stcCashRegID, stcCashRegName };
void FillSessionTree(TZVTreeList *list, int trSummationID, int ecModuleID, int ecCashRegID, DateTime fromDate, bool unsummed, DateTime toDate,
                     int ecSummationTypeID);

// Who pays, as receipts print it, with the present name and address.
struct TPayingParty {
    QString partyType, name, address1, address2, zipCode, city, state, country, careOf;

    Recordset Rows() const;             // "Liable_for_payment"
};
TPayingParty PayingPartyOf(const QString &partyType, const Recordset &row);
TPayingParty FillPayingParty(PatientID patient, AddressID address, int relative);
Recordset ReadRelative(PatientID patient, int relative);        // empty when he is none any more

// The steps of the item choice, in their order; none after a message. All item types come into the recordset.
struct TEcItemTypeNameInfo {
    int ecItemTypeID = 0;
    QString name;
};
using TEcItemTypeNameArr = QList<TEcItemTypeNameInfo>;
TEcItemTypeNameArr LoadItemTypes(int ecModuleID, Recordset &itemTypes);

Recordset GetPatientItemRegistrations(PatientID patient);      // EcModuleID, EcModuleName, Data, ValidTo, EcItemName

// What a receipt says of a free pass or a journey; the row is one of GetTrArticleItemFuncs.
QString FormatItemFunctionValue(int funcID, const QString &funcValue);

// For refusals that mean that a colleague was faster: tells it and answers false. Other errors go on.
bool TellIfOvertaken(const QString &caption, const std::function<void()> &work);
