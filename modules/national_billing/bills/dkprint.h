#pragma once
#include "modules/national_billing/bills/economydk_facade.h"

// The printouts of Danish billing. Rows are printed in the order given, and lists name the party's patient where it has one.
// All answer true only after a print that ran to its end.
bool PrintBill(TZVParty *party, int bill, bool direct);
bool PrintBillList(TZVParty *party, const QString &reportName, const std::vector<DkBill> &bills);
bool PrintInvoices(TZVParty *party, const std::vector<DkInvoice> &invoices, bool direct);
bool PrintInvoice(TZVParty *party, int invoice, bool direct);
inline bool PrintInvoiceList(TZVParty *party, const std::vector<DkInvoice> &invoices) { return PrintInvoices(party, invoices, false); }
bool PrintInvoiceListReport(TZVParty *party, const QString &reportName, const std::vector<DkInvoice> &invoices);
bool PrintReferralList(TZVParty *party, const QString &reportName, const std::vector<DkReferral> &referrals);
bool PrintArticles(TZVParty *party, const QString &reportName, const std::vector<DkArticle> &articles, const std::vector<DkArticleCode> &codes = {});
bool PrintCollectiveBill(TZVParty *party, const DkCollectiveBill &collective, bool direct);
bool PrintCollectiveBillById(TZVParty *party, int collective, bool direct);
bool PrintCollectiveBillList(TZVParty *party, const QString &reportName, const std::vector<DkCollectiveBill> &collectives);

// A bill cannot be completed before the last day on which something was done.
DateTime LatestArticleDate(const std::vector<DkPatientArticle> &lines, DateTime start = EmptyDate);
DateTime LatestBillArticleDate(int bill, DateTime start = EmptyDate);

struct TCollectiveBillStatistics {
    std::array<int, pcsHomeVisit + 1> cardCounts{};     // by PatientCardStatus
    int totalBillsCount = 0;
    Amount totalReimbursement;

    QString PercentText(PatientCardStatus status) const;
};
TCollectiveBillStatistics ComputeCollectiveBillStatistics(const DkBillData &data);
