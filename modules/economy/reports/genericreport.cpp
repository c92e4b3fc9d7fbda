#include "modules/economy/reports/genericreport.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "reports/producer.h"

namespace {
enum { tsNormal, tsHeading, tsKeywords, tsBold, tsLittle, tsLarge };
enum { psPlain, psRight };
constexpr int subItemType = 1, pageWidth = 760;

RichStyleSheet *RVStyleReport()
{
    static const auto sheet = [] {
        auto *const made = new RichStyleSheet(qApp);
        made->text = {{.name = "Normal text", .size = 8}, {.name = "Heading", .bold = true, .color = Look().accent}, {.name = "Keywords", .italic = true},
                      {.name = "Bold", .bold = true}, {.name = "Little", .size = 9}, {.name = "Large"}};
        made->para = {{.name = "Paragraph Style"}, {.name = "Right align", .alignment = Qt::AlignRight}};
        return made;
    }();
    return sheet;
}

void EmptyLine(RichWriter text)
{
    text.AddText({}, tsNormal, psPlain);
}

// The widths are in percent, which holds on the screen and on paper.
RichTable AddTable(RichWriter text, int rows, const QList<int> &widths)
{
    const RichTable table = text.AddTable(rows, int(widths.size()));
    table.SetWidths(QTextLength::PercentageLength, widths);
    return table;
}

// The columns from firstRight on stand right.
void FillRow(const RichTable &table, int row, const QStringList &texts, int style, int firstRight)
{
    for (int column = 0; column < texts.size(); ++column)
        table.Cell(row, column).AddText(texts[column], style, column < firstRight ? psPlain : psRight);
}

void FillHeads(const RichTable &table, const QStringList &texts, int firstRight)
{
    FillRow(table, 0, texts, tsKeywords, firstRight);
    QTextTableFormat format = table.Table()->format();
    format.setHeaderRowCount(1);
    table.Table()->setFormat(format);
}

void AddSection(RichWriter text, const QString &heading)
{
    EmptyLine(text);
    text.AddText(QString(86, '_'), tsNormal, psPlain);
    EmptyLine(text);
    text.AddText(heading, tsBold, psPlain);
    EmptyLine(text);
}

QString Money(Amount amount)
{
    return MoneyText(amount, 2);
}

QString Days(DateTime from, DateTime to)
{
    return DateToDisplayString(false, from) + " - " + DateToDisplayString(false, to);
}

const TNodeArticleArray &ArticlesOf(const TZVTreeListRow *node)
{
    return *std::any_cast<TNodeArticleArray>(&node->GetObject());
}

struct ItemOfArticles {
    int id;
    QString name;
    QSet<int> articles;
};
using ItemsOfType = QList<ItemOfArticles>;

void AddNodes(TZVTreeList *tree, const QList<ItemsOfType> &types, int level, const TNodeArticleArray &articles)
{
    if (level == types.size())
        return;
    const auto add = [&](const QString &name, const std::function<bool(int article)> &belongs) {
        TNodeArticleArray own;
        std::ranges::copy_if(articles, std::back_inserter(own), belongs);
        if (own.isEmpty())
            return;
        tree->AddRow(level, true, name)->SetObject(own);
        AddNodes(tree, types, level + 1, own);
    };
    for (const ItemOfArticles &item : types[level])
        add(item.name, [&](int article) { return item.articles.contains(article); });
    add(TFrameGenericReport::tr("Undecided"), [&](int article) {
        return std::ranges::none_of(types[level], [article](const ItemOfArticles &item) { return item.articles.contains(article); });
    });
}

// Top and bottom of the column heads of the table that goes on at this height; equal where there is none.
std::pair<double, double> HeadsAbove(const QTextDocument &text, double height)
{
    const QAbstractTextDocumentLayout *const layout = text.documentLayout();
    for (QTextFrame *const frame : text.rootFrame()->childFrames())
        if (const auto *const table = qobject_cast<QTextTable *>(frame); table && table->format().headerRowCount() > 0) {
            const auto top = [&](int row) { return layout->blockBoundingRect(table->cellAt(row, 0).firstCursorPosition().block()).top(); };
            if (height > (top(0) + top(1)) / 2 && height < top(table->rows() - 1))
                return {top(0), top(1)};
        }
    return {};
}

// The text on A4 with margins of 20 mm. Every page names the report.
class ReportPages : public TppProducer {
public:
    explicit ReportPages(const QTextDocument &text) : text_(text) {}

    void Start() override
    {
        const QSizeF paper = QSizeF(210, 297) * unitsPerMillimeter;
        const QRectF body = QRectF({}, paper).marginsRemoved(QMarginsF(20, 20, 20, 20) * unitsPerMillimeter);
        const std::unique_ptr<QTextDocument> copy(text_.clone());
        const double height = LayOutForPage(*copy, body.width());
        const Page whole = DocumentPage(*copy);
        pages_.clear();
        for (Page::Break from; from.rest < height;) {
            const auto [top, bottom] = HeadsAbove(*copy, from.rest);
            const Page::Break to = whole.BreakAbove(from.rest + body.height() - (bottom - top));
            pages_.emplace_back().size = paper;
            if (bottom > top)
                pages_.back().AddSlice(whole, {top, top}, {bottom, bottom}, body.topLeft());
            pages_.back().AddSlice(whole, from, to, body.topLeft() + QPointF(0, bottom - top));
            from = to;
        }
        const QString title = text_.toPlainText().trimmed().split('\n', Qt::SkipEmptyParts).mid(0, 2).join("   ");
        const QRectF foot(body.left(), body.bottom() + 4 * unitsPerMillimeter, body.width(), 6 * unitsPerMillimeter);
        for (int number = 0; Page &page : pages_)
            TextBlock(QString("%1   %2 (%3)").arg(title).arg(++number).arg(pages_.size()), PageFont({}, 7), foot.width(),
                      false).Draw(page, foot, Qt::AlignRight, Qt::black);
    }
    int PageCount() override { return int(pages_.size()); }
    Page GetPage(int number) override { return pages_.at(number - 1); }

private:
    const QTextDocument &text_;
    std::vector<Page> pages_;
};

bool AsksForAnything(const SessionReportOptions &options)
{
    return options.print || options.showSummary || options.showEvents || options.showByItem || options.showByArticle;
}
}

TFrameGenericReport::TFrameGenericReport() : RichViewSessionReport(new TRichView(nullptr, RVStyleReport())), ZVTreeListAutoReportDef(new TZVTreeList(this))
{
    setObjectName("FrameGenericReport");
    RichViewSessionReport->setObjectName("RichViewSessionReport");
    RichViewSessionReport->setFrameShape(QFrame::NoFrame);
    RichViewSessionReport->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichViewSessionReport->setMaximumWidth(pageWidth);
    auto *const page = new QHBoxLayout(this);
    page->setContentsMargins(16, 0, 0, 0);
    page->addWidget(RichViewSessionReport, 1);
    page->addStretch();
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    setFocusProxy(RichViewSessionReport);

    ZVTreeListAutoReportDef->setObjectName("ZVTreeListAutoReportDef");
    ZVTreeListAutoReportDef->AddColumn({}, 200).SetAutoWidth(true);
    ZVTreeListAutoReportDef->SetOptions(tgoChecked | tgoCheckParent);
    ZVTreeListAutoReportDef->SubTreeList->setHeaderHidden(true);
    ZVTreeListAutoReportDef->SubTreeList->SetMultiSelect(true);
    ZVTreeListAutoReportDef->hide();
}

void TFrameGenericReport::ShowSessionReport(const TCurrentAccounting &figures, const Recordset &events, const SessionReportOptions &options,
                                            const std::function<void()> &shown)
{
    const int session = figures.trSessionID;
    const Recordset articles = options.showByItem || options.showByArticle ? Ask(&IEcClient::GetSessionArticles, session) : Recordset();
    if (options.showByItem)
        BuildItemTree(articles, Ask(&IEcClient::GetSessionArticleItems, session), Ask(&IEcClient::GetSessionItemTypes, session));
    if (!AsksForAnything(options) || (options.showByItem && !EditItemReport()))
        return;
    {
        const WaitCursor wait;
        const Sums sums = [session](const TNodeArticleArray &ids) { return ReadSessionArticleSums(session, 0, {}, ids); };
        RichWriter text = BeginText();
        const bool paid = figures.minNumber >= 1;
        text.AddText(tr("Cash register: ") + figures.cashRegName, tsHeading, psPlain);
        text.AddText(tr("Session: ") + QString::number(session) + (paid ? "   " + Days(figures.minTrDate, figures.maxTrDate) : QString()), tsNormal, psPlain);
        text.AddText(paid ? QString("%1 - %2").arg(figures.minNumber).arg(figures.maxNumber) : tr("No payments registered"), tsNormal, psPlain);
        EmptyLine(text);
        EmptyLine(text);
        if (options.showSummary)
            WriteSummary(text, figures);
        if (options.showEvents)
            WriteEvents(text, events);
        if (options.showByArticle)
            WriteArticles(text, articles, sums);
        if (options.showByItem)
            WriteItems(text, sums);
        RichViewSessionReport->moveCursor(QTextCursor::Start);
    }
    if (shown)
        shown();
    if (options.print)
        PrintReport();
}

void TFrameGenericReport::ShowPeriodReport(int ecModuleID, const SessionReportOptions &options, DateTime from, DateTime to, const QString &title)
{
    std::optional<WaitCursor> wait(std::in_place);
    const Recordset articles = Ask(&IEcClient::GetPeriodArticles, ecModuleID, from, to);
    BuildItemTree(articles, Ask(&IEcClient::GetPeriodArticleItems, ecModuleID, from, to), Ask(&IEcClient::GetPeriodItemTypes, ecModuleID, from, to));
    wait.reset();
    if (!AsksForAnything(options) || (options.showByItem && !EditItemReport()))
        return;
    wait.emplace();
    const Sums sums = [from, to](const TNodeArticleArray &ids) { return ReadPeriodArticleSums(ids, from, to); };
    RichWriter text = BeginText();
    text.AddText(title, tsHeading, psPlain);
    EmptyLine(text);
    for (const QString &line : {tr("Period") + ": " + Days(from, to), FrameData()->user.name, DateToDisplayString(false, Today())})
        text.AddText(line, tsNormal, psPlain);
    EmptyLine(text);
    EmptyLine(text);
    if (options.showByArticle)
        WriteArticles(text, articles, sums);
    if (options.showByItem)
        WriteItems(text, sums);
    RichViewSessionReport->moveCursor(QTextCursor::Start);
    wait.reset();
    if (options.print)
        PrintReport();
}

void TFrameGenericReport::BuildItemTree(Recordset articles, Recordset links, Recordset itemTypes)
{
    QHash<int, ItemsOfType> itemsOf;
    for (links.First(); !links.Eof(); links.Next()) {
        ItemsOfType &items = itemsOf[links.Int("EcItemTypeID")];
        const auto known = std::ranges::find(items, links.Int("EcItemID"), &ItemOfArticles::id);
        (known == items.end() ? items.emplace_back(ItemOfArticles{links.Int("EcItemID"), links.Text("Name"), {}}) : *known).articles
            << links.Int("EcArticleID");
    }
    QList<ItemsOfType> types;
    for (itemTypes.First(); !itemTypes.Eof(); itemTypes.Next())
        if (itemTypes.Int("Type") != subItemType)
            types << itemsOf.value(itemTypes.Int("EcItemTypeID"));
    TNodeArticleArray all;
    for (articles.First(); !articles.Eof(); articles.Next())
        all << articles.Int("EcArticleID");
    const UpdateLock lock(ZVTreeListAutoReportDef);
    ZVTreeListAutoReportDef->Clear();
    AddNodes(ZVTreeListAutoReportDef, types, 0, all);
}

bool TFrameGenericReport::EditItemReport()
{
    TFormEditItemReport dialog(ZVTreeListAutoReportDef);
    if (dialog.ShowModal() != mrOk)
        return false;
    std::vector<TZVTreeListRow *> nodes = ZVTreeListAutoReportDef->GetCheckedRows();
    if (TZVTreeListRow *const focused = ZVTreeListAutoReportDef->GetFocusedRow(); focused && nodes.empty())
        nodes = {focused};
    filter_.clear();
    if (dialog.CheckBoxFilterPaymentList->isChecked())
        for (const TZVTreeListRow *const node : nodes)
            filter_ += ArticlesOf(node);
    return true;
}

RichWriter TFrameGenericReport::BeginText()
{
    RichViewSessionReport->Clear();
    EmptyLine(RichViewSessionReport->Writer());
    return RichViewSessionReport->Writer();
}

void TFrameGenericReport::WriteSummary(RichWriter text, const TCurrentAccounting &f)
{
    text.AddText(tr("Summary"), tsBold, psPlain);
    EmptyLine(text);
    const RichTable table = AddTable(text, 20, {40, 25, 35});
    table.SetSpacing(0, 0);
    const auto put = [&](int row, const QString &label, const QString &value, bool bold = false) {
        table.Cell(row, 0).AddText(label, bold ? tsBold : tsKeywords, psPlain);
        table.Cell(row, 1).AddText(value, bold ? tsBold : tsLarge, psRight);
    };
    put(0, tr("Startup balance: "), Money(f.incomingBalance));
    put(2, tr("New cash payments: "), Money(f.cashTotal));
    for (const UserID cashier : f.userIDs) {
        table.Cell(2, 0).AddText("      " + FrameData()->GetUserByUserID(cashier).name, tsNormal, psPlain);
        table.Cell(2, 1).AddText(Money(GetSessionFeeSum(f.trSessionID, pkCash, cashier)), tsNormal, psRight);
    }
    put(4, tr("Deposits and corrections: "), Money(f.depositsAndCorrections));
    put(5, tr("Current change amount: "), Money(f.changeAmount));
    table.Cell(5, 1).AddText(QString(18, '_'), tsNormal, psRight);
    put(7, tr("Cash total: "), Money(f.cashRegTotal), true);
    EmptyLine(table.Cell(7, 0));
    put(8, tr("Card registrations: "), Money(f.cardTotal));
    put(9, tr("Invoice total: "), Money(f.invoiceTotal));
    put(10, tr("Invoicebasis total: "), Money(f.invoiceBasisTotal));
    put(11, tr("Refunded"), Money(f.rSubFee));
    // Not those of other sessions: they can still come, and a closing that is printed again says what was signed.
    put(12, tr("No of cancellations"), NumberText(Amount(f.ccSameSession + f.ccByOtherSession)));
    put(14, tr("VAT Cash and card payments"), NumberText(f.cashTax + f.cardTax));
    put(15, tr("VAT Invoices"), NumberText(f.invoiceTax));
    put(16, tr("VAT Total"), NumberText(f.cashTax + f.cardTax + f.invoiceTax), true);
    put(17, tr("   Reversed by refunds"), NumberText(f.rSubTax));
    text.AddText(tr("Attest: "), tsNormal, psPlain);
    text.AddText(QString(78, '.'), tsNormal, psPlain);
}

void TFrameGenericReport::WriteEvents(RichWriter text, Recordset events)
{
    AddSection(text, tr("Event list"));
    const RichTable table = AddTable(text, events.RecordCount() + 1, {22, 32, 18, 3, 25});
    const LaidOutOnce once(table.Table()->document());
    for (events.First(); !events.Eof(); events.Next()) {
        const int row = events.RecNo() - 1;
        const auto amount = events.Get<Amount>("Amount");
        FillRow(table, row, {DateTimeToShortString(events.Date("EventDate")), events.Text("EventDescr").trimmed(),
                             amount ? Money(amount) : QString()}, tsLittle, 2);
        table.Cell(row, 4).AddText(events.Text("UserName").trimmed(), tsLittle, psPlain);
    }
}

void TFrameGenericReport::WriteArticles(RichWriter text, Recordset articles, const Sums &sums)
{
    AddSection(text, tr("Statistics - articles"));
    const int count = articles.RecordCount();
    const RichTable table = AddTable(text, count + 4, {10, 42, 12, 19, 17});
    const LaidOutOnce once(table.Table()->document());
    FillHeads(table, {tr("Code"), tr("Article"), tr("Cnt"), tr("Fee"), tr("VAT")}, 2);
    EcArticleSums total;
    for (articles.First(); !articles.Eof(); articles.Next()) {
        const EcArticleSums own = sums({articles.Int("EcArticleID")});
        FillRow(table, articles.RecNo(), {articles.Text("EcArticleID"), articles.Text("Name"), QString::number(own.trArticleCount),
                                          Money(own.subFee), Money(own.subTax)},
                tsLittle, 2);
        total = {total.subFee + own.subFee, total.subTax + own.subTax, total.trArticleCount + own.trArticleCount};
    }
    FillRow(table, count + 2, {{}, {}, QString::number(total.trArticleCount), Money(total.subFee), Money(total.subTax)}, tsBold, 2);
}

void TFrameGenericReport::WriteItems(RichWriter text, const Sums &sums)
{
    QList<const TZVTreeListRow *> leaves;
    for (const TZVTreeListRow *node = ZVTreeListAutoReportDef->GetRow(0); node; node = node->GetNext())
        if (!node->HasChildren())
            leaves << node;
    if (leaves.isEmpty())
        return;
    AddSection(text, tr("Statistics - item"));
    const RichTable table = AddTable(text, int(leaves.size()) + 3, {52, 12, 19, 17});
    const LaidOutOnce once(table.Table()->document());
    FillHeads(table, {tr("Description"), tr("Cnt"), tr("Fee")}, 1);
    std::set<int> all;          // an article with several items of one type stands below each of them, but was sold once
    int row = 1;
    for (const TZVTreeListRow *const leaf : std::as_const(leaves)) {
        QStringList path;
        for (const TZVTreeListRow *node = leaf; node; node = node->GetParent())
            path.prepend(node->GetText(0).trimmed());
        const TNodeArticleArray &articles = ArticlesOf(leaf);
        const EcArticleSums own = sums(articles);
        FillRow(table, row++, {path.join('.'), QString::number(own.trArticleCount), Money(own.subFee)}, tsLittle, 1);
        all.insert(articles.begin(), articles.end());
    }
    const EcArticleSums total = sums(TNodeArticleArray(all.begin(), all.end()));
    FillRow(table, row + 1, {{}, QString::number(total.trArticleCount), Money(total.subFee)}, tsBold, 1);
    EmptyLine(text);
}

void TFrameGenericReport::PrintReport()
{
    if (RichViewSessionReport->Document().IsBlank())
        return;
    ReportPages pages(RichViewSessionReport->Document());
    pages.printerSetup.printerName = Printers().standard();
    pages.showPrintDialog = pages.printerSetup.printerName.isEmpty();
    pages.allowPrintToFile = true;
    pages.Print();
}

#include "moc_genericreport.cpp"
