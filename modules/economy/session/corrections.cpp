#include "modules/economy/session/corrections.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/showreceipt.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/session/ecsession.h"
#include "modules/economy/session/trrefund.h"

void ShowTransaction(int trMainID, TZVParty *party, const QString &cashRegName, const ReceiptHandlers &handlers, const IXMLEcModuleCommonSettings *settings)
{
    if (trMainID <= 0)
        return;
    if (!Ask(&IEcClient::GetCancellation, trMainID).IsEmpty())
        return ShowCancellation(trMainID, cashRegName, party);
    std::unique_ptr<TTrMain> transaction = Ask(&IEcClient::GetRefund, trMainID).IsEmpty() ? std::make_unique<TTrMain>() : std::make_unique<TTrRefund>();
    transaction->party = party;
    if (transaction->Load(trMainID))
        TFormShowReceipt(std::move(transaction), settings, handlers).ShowModal();
}

bool RefundPayment(int trMainID, int ecPaymentType, PatientID, TThisEcSession &session, TZVParty *party)
{
    TTrMain payment;
    if (!payment.Load(trMainID))
        return false;
    // An invoice that nobody has paid is credited: there is no money to give back.
    int kind = payment.IsUnpaidInvoice() ? payment.ecPaymentType : int(pkCash);
    if (ecPaymentType == pkCard) {
        TFormRefundType dialog;
        dialog.ShowModal();
        kind = dialog.RefundKind;
    }
    if (!kind || (session.ecCashRegID < 1 && !SelectCashRegister(session)))
        return false;
    session.OpenSession();
    return TTrRefund(session, payment, kind, party).Save();
}

bool CancelPayment(int orgCashRegID, int orgTrSessionID, int orgTrMainID, PatientID patient, TThisEcSession &session, TZVParty *party,
                   bool allowCancelInClosedSession)
{
    const auto tell = [](const QString &text, TMsgDlgType type) { MessageDlgCaption(QObject::tr("Cancellation"), text, type, mbOK, {}, mbOK); };
    // A copy goes to the other register: whatever fails there, the caller's next payment is taken at his own.
    TThisEcSession there = session;
    if (session.ecCashRegID != orgCashRegID) {
        if (!SelectCashRegister(there, orgCashRegID)) {
            tell(QObject::tr("You don´t have rights in original cashregister, %1").arg(Ask(&IEcClient::GetCashRegister, orgCashRegID).Text("Name")), mtError);
            return false;
        }
        if (session.ecCashRegID > 0)
            tell(QObject::tr("This cancellation will be saved in cash register %1 where the orginal payment was made.").arg(there.ecCashRegName), mtConfirmation);
    }
    there.OpenSession();
    if (session.ecCashRegID == orgCashRegID)
        session = there;
    if (!allowCancelInClosedSession && there.trSessionID != orgTrSessionID) {
        tell(QObject::tr("Can not cancel payment in closed session"), mtError);
        return false;
    }
    return TTrCancellation(there, patient, orgTrMainID, party).Save();
}
