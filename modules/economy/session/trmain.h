#pragma once
#include "modules/economy/session/articlearray.h"
#include "modules/economy/session/ecsession.h"

class TZVReportManager;

constexpr int noPrintOut = -1;          // in place of a printout's number; with 0 the user chooses one

// What payments, refunds and cancellations have in common.
class TTrMainCustom {
public:
    virtual ~TTrMainCustom() = default;

    int trSessionID = 0, trMainID = 0, ecModuleID = 0, ecCashRegID = 0;
    QString ecCashRegName;
    int number = 0;                     // of the receipt
    DateTime trDate;
    UserDataID createdBy;
    int ecPaymentType = 0;              // EcPaymentKind
    PatientID patientID;
    AddressID addressID;
    UnitID unitID;
    QString comment;
    TZVParty *party = nullptr;
    int reportDefID = 0;
    bool isCopy = false;                // it was loaded

    virtual void Print() = 0;

protected:
    void Begin(const TThisEcSession &session, TZVParty *party);
    void ReadHead(const Recordset &head);
    void AppendHead(Recordset &head);   // the caller posts it
    Recordset PrintHead(const QList<FieldDef> &further) const;         // "Payment_Main", not yet posted
    void PrintWith(TZVReportManager &manager, bool direct = false) const;
    void AfterStoring(bool print);
};

QString VisitDateText(const QList<DateTime> &dates);      // of the lines of a receipt

class TTrMain : public TTrMainCustom {
public:
    TTrMain() = default;                // for Load
    TTrMain(const TTrMain &) = delete;
    // The articles stay the caller's.
    static std::unique_ptr<TTrMain> CreatePayment(const TThisEcSession &session, UserDataID createdBy, AddressID address, int relativeID,
                                                  int ecPaymentTypeID, int ecPaymentType, TArticleArray *articles, TZVParty *party,
                                                  int reportDefID, const QString &paymentName);

    TArticleArray *articles = &ownArticles_;
    int ecPaymentTypeID = 0, relativeID = 0;
    Amount subFee, subTax, subComp;
    double subUnits = 0;
    EcHome home;
    QString addressName, relativeName, paymentName;
    QString invoiceStatus1, invoiceStatus2;
    TPayingParty liablePayer;
    int cancellationTypeID_CanceledBy = 0, refundTypeID_RefundedBy = 0, cancellationTypeID_Canceled = 0, refundTypeID_Refunded = 0;

    // The payment's id, or -1 after a message. What fails once the payment is stored, such as the printer, is reported and not thrown:
    // the money must not be taken again.
    int Save(int payingPart);
    virtual bool Load(int trMainID);
    void Print() override;
    TTrArticle *FindArticle(int trArticleID) const { return articles->FindArticle(trArticleID); }
    bool IsUnpaidInvoice() const;
    TPayingParty PayerToPrint() const;

private:
    void StorePayment(int payingPart);
    bool IsStored(int payingPart);                      // when the answer to StorePayment was lost
    void SaveInvoiceEvent() const;
    Recordset PrintArticles(const std::vector<const TTrArticle *> &lines) const;

    TArticleArray ownArticles_;
    std::optional<int> paidPart_;
    bool copyCashRegCodes_ = false, copyPaymentTypeCodes_ = false;
};
