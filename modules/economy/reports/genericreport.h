#pragma once
#include "modules/economy/accounting/accounting.h"
#include "modules/economy/session/economyfunctions.h"

class RichWriter;
class TRichView;

// The standard report of a session, or of a period, as a text.
class TFrameGenericReport : public QWidget {
    Q_OBJECT

public:
    TFrameGenericReport();

    // "shown" brings the frame to the front: that comes before the printing, which may fail.
    void ShowSessionReport(const TCurrentAccounting &figures, const Recordset &events, const SessionReportOptions &options, const std::function<void()> &shown = {});
    void ShowPeriodReport(int ecModuleID, const SessionReportOptions &options, DateTime from, DateTime to, const QString &title);
    void PrintReport();

    const TNodeArticleArray &PaymentListFilter() const { return filter_; }      // the articles of the items that the user chose; empty: all

private:
    using Sums = std::function<EcArticleSums(const TNodeArticleArray &articles)>;

    void BuildItemTree(Recordset articles, Recordset links, Recordset itemTypes);
    bool EditItemReport();
    RichWriter BeginText();
    void WriteSummary(RichWriter text, const TCurrentAccounting &figures);
    void WriteEvents(RichWriter text, Recordset events);
    void WriteArticles(RichWriter text, Recordset articles, const Sums &sums);
    void WriteItems(RichWriter text, const Sums &sums);

    TRichView *const RichViewSessionReport;
    TZVTreeList *const ZVTreeListAutoReportDef;
    TNodeArticleArray filter_;
};
