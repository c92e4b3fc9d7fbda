#pragma once
#include "controls/lists/treelist.h"
#include "modules/economy/claims/claimhelpers.h"

// Claims in a list that the user sorts, and groups by any column from the menu of its heading. Each group has its sums below it.
class ClaimGrid : public TZVTreeList {
    Q_OBJECT

public:
    enum Kind { Cancelled, ID, Preliminary, Owner, Specialty, Code, Article, Version, Level, Ack, NoAck, Net, Fee, Claimed, Units, PaymentDate, Number,
                Patient, CodeNumber, Created, Diagnosis };
    struct Shown {
        Kind kind;
        QString caption = {};           // empty: the usual one
    };
    explicit ClaimGrid(const QList<Shown> &columns);

    void Show(EcClaims claims);         // the same claim stays the current one
    const EcClaims &Claims() const { return claims_; }
    std::optional<EcClaim> Current() const;
    void SetVisible(Kind kind, bool on);
    void GroupBy(std::optional<Kind> kind);

private:
    struct Description;
    static const Description &Describe(Kind kind);
    void Fill();
    void AddSums(const TClaimTotals &totals);
    void OfferGrouping(QPoint at);

    QList<Kind> kinds_;
    EcClaims claims_;
    std::optional<Kind> group_, order_;
    bool descending_ = false;
};
