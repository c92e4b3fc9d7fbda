#pragma once
#include "core/base/amount.h"
#include "modules/economy/settings/ecsettings.h"

class TThisEcSession;
class TZVParty;

// What the view of a receipt asks of its owner; each is optional. The first two answer whether it was done.
struct ReceiptHandlers {
    std::function<bool(int trMainID, int ecPaymentType, PatientID patient)> OnRefund;
    std::function<bool(int trMainID, int ecCashRegID, int trSessionID, PatientID patient)> OnCancel;
    std::function<void(int trArticleClaimID)> OnViewClaim;
};

void ShowTransaction(int trMainID, TZVParty *party, const QString &cashRegName, const ReceiptHandlers &handlers = {},
                     const IXMLEcModuleCommonSettings *settings = nullptr);

// Both join the session that is open now, and answer whether it was stored.
bool RefundPayment(int trMainID, int ecPaymentType, PatientID patient, TThisEcSession &session, TZVParty *party);
// At the register of the payment; afterwards the session is at its own again.
bool CancelPayment(int orgCashRegID, int orgTrSessionID, int orgTrMainID, PatientID patient, TThisEcSession &session, TZVParty *party,
                   bool allowCancelInClosedSession);
