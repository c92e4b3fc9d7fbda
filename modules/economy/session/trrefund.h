#pragma once
#include "modules/economy/session/trmain.h"

// A stored payment is never changed. A refund pays it back with negative lines.
class TTrRefund : public TTrMain {
public:
    TTrRefund() = default;              // for Load
    TTrRefund(const TThisEcSession &session, const TTrMain &payment, int refundKind, TZVParty *party);

    int orgTrMainID = 0, refundTypeID = 0;
    QString refundTypeName;

    bool Save();                        // asks for the type
    int GetOriginalNumber() const;
    bool Load(int trMainID) override;
    void Print() override;

private:
    void Store();
    void ReadReversals();                                // for the printout
    const TTrMain *payment_ = nullptr;
    QList<int> reversals_;
};

// A cancellation annuls it as a whole.
class TTrCancellation : public TTrMainCustom {
public:
    TTrCancellation() = default;        // for Load
    TTrCancellation(const TThisEcSession &session, PatientID patient, int orgTrMainID, TZVParty *party);

    int orgTrMainID = 0, cancellationTypeID = 0, originalNumber = 0;
    QString articleNames, visitDateText;
    Amount originalSubFee;
    TPayingParty payer;

    bool Save();                        // asks for the type
    bool Load(int trMainID, const QString &ecCashRegName, TZVParty *party);
    void Print() override;

private:
    void LoadOriginal();
};
