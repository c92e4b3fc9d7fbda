#pragma once
#include "core/facade/economy/ecclient.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/clinic/sampleclinic.h"

// Somebody at a register of the sample clinic who talks to the server without a client: what a colleague does meanwhile.
struct Cashier {
    Cashier(SampleClinic &clinic, const QString &login, int cashReg) : ticket(clinic.Login(login, 3)), cashReg(cashReg) {}

    int Open()
    {
        Recordset row = ec->GetNewSession(ticket);
        AddRow(row, {{"EcCashRegID", cashReg}});
        return session = ec->SaveSession(ticket, row);
    }
    Recordset Events(int type, double amount) const
    {
        Recordset row = ec->GetNewSessionEvents(ticket);
        AddRow(row, {{"TrSessionID", session}, {"EventType", type}, {"Amount", amount}});
        return row;
    }
    void Event(int type, double amount) const { ec->SaveSessionEvents(ticket, Events(type, amount)); }
    void Close() const { Event(6, 0); }

    int Line(PatientID patient, double fee, AddressID payer = {}, int reserved = 0) const
    {
        IEcClient::NewLine line = NewLine(patient, fee, 0, payer);
        line[0].Set("TrArticleID", reserved);
        line[0].Post();
        return ec->SaveNewTrArticle(ticket, line);
    }
    std::tuple<int, int, Recordset> Claim(PatientID patient, double fee, double compensation, int claimID = 0, bool preliminary = false, int agreement = 1) const
    {
        Recordset claim = ec->GetTrArticleClaim(ticket, 0, 0);
        AddRow(claim, {{"ReimbursementLevel", 1}, {"Ackumulate", true}, {"Preliminary", preliminary},
                       {"Version", ec->GetTrArticleClaimHead(ticket, claimID).Int("LastVersion")}});
        return ec->SaveNewTrArticleWithClaim(ticket, NewLine(patient, fee, compensation, {}), claim, agreement, claimID);
    }
    void Delete(int line) const
    {
        Recordset row = ec->NewTrArticleDeletion(ticket);
        AddRow(row, {{"TrArticleID", line}});
        ec->SaveTrArticleDeletion(ticket, row);
    }

    Recordset Head(PatientID patient, int kind, AddressID payer = {}) const
    {
        Recordset head = ec->GetNewTransaction(ticket)[0];
        AddRow(head, {{"EcCashRegID", cashReg}, {"TrSessionID", session}, {"PatientID", patient.value}, {"EcPaymentType", kind}, {"AddressID", payer.value}});
        return head;
    }
    Recordset Links(const QList<int> &lines) const
    {
        Recordset links = ec->GetNewTransaction(ticket)[1];
        for (const int line : lines)
            AddRow(links, {{"TrArticleID", line}});
        return links;
    }
    int Pay(const QList<int> &lines, PatientID patient, int kind = 1, AddressID payer = {}) const
    {
        return ec->SavePayment(ticket, Head(patient, kind, payer), Links(lines), {}, {}, {});
    }
    // Of all that waits
    int ClaimBasis(int agreement = 1) const
    {
        return ec->CreateTrClaimBasis(ticket, agreement, Today(), Numbers(ec->GetNewTrArticleClaims(ticket, agreement, Today()), "TrArticleID"));
    }
    QList<int> UnsummedSessions(int module = 1) const { return Numbers(ec->GetUnsummedSessions(ticket, module, module), "TrSessionID"); }
    int Summation(DateTime to = Today(), int module = 1) const { return ec->CreateModuleSummation(ticket, module, to, module, UnsummedSessions(module)); }
    int Summation(int ofRegister) const { return ec->CreateCashRegisterSummation(ticket, ofRegister, Today(), 1, UnsummedSessions()); }
    int Cancel(int payment) const { return std::get<int>(ec->SaveCancellation(ticket, Head({}, 1), payment, TermID(24101))); }

    const std::shared_ptr<IEcClient> ec = CoEcClient::CreateRemote("localhost");
    const Ticket ticket;
    int cashReg, session = 0;

private:
    static QList<int> Numbers(Recordset rows, const char *field)
    {
        QList<int> numbers;
        for (; !rows.Eof(); rows.Next())
            numbers << rows.Int(field);
        return numbers;
    }
    IEcClient::NewLine NewLine(PatientID patient, double fee, double compensation, AddressID payer) const
    {
        const bool agreed = cashReg > 2;
        const int article = agreed ? 302 : 101;
        const QString name = agreed ? "Återbesök" : "Läkarbesök";
        IEcClient::NewLine line = ec->NewTrArticle(ticket);
        AddRow(line[0], {{"EcModuleID", agreed ? 2 : 1}, {"EcArticleID", article}, {"EcArticleCode", article}, {"ArticleName", name},
                         {"ArticleDate", QVariant::fromValue(Today())}, {"OwnedBy", 14}, {"EcUnitID", agreed ? 3 : 1},
                         {"EcUnitName", agreed ? "Ortopedi" : "Mottagningen"}, {"PatientID", patient.value}, {"AddressID", payer.value}});
        AddRow(line[2], {{"EcItemID", agreed ? 22 : 1}, {"Name", name}, {"SortOrder", 1}, {"SubFee", fee}, {"SubComp", compensation}});
        return line;
    }
};
