#pragma once
#include "reports/report.h"

// Puts the bands of a report on pages. The first pass only measures, and only what can grow; each page is drawn when somebody asks for
// it, in any order. So the number of pages is known on the first one, and a preview does not wait for the last.
class ReportLayout {
public:
    explicit ReportLayout(TppReport &report);
    void Measure();
    int PageCount() const { return measured_ ? int(pages_.size()) : 0; }
    Page Draw(int number);

    // Within the paper that is being printed, where a run holds several: the bills of many patients.
    int PageNumber() const { return CurrentPage() - *std::prev(NextPaper()); }
    int LastPageNumber() const;         // 0 while the pages are measured

    // Over the rows that count for what is being printed: those of the group in its header and footer, those up to the current one in a
    // detail, those of the paper in header and footer, else all. Carried are those before this page in a header, with it in a footer.
    int Count() const;
    double Sum(const QString &formula, const TppComponent *component, bool carried);

private:
    using Bands = QMap<TppBand::BandKind, QList<TppBand *>>;
    struct RowSet {
        TppDBPipeline *pipeline = nullptr;
        std::vector<int> rows;
        QHash<QString, std::vector<double>> sums;       // of the rows before each row
    };
    // Which rows are the current ones: one of a row set, within those of the scope around it.
    struct Scope {
        int parent = -1, rowSet = -1, current = 0, from = 0, to = -1;
        std::optional<int> printed;     // of a header or footer: how many rows stand before it
    };
    // The parts of a band down to its next subreport.
    struct Section {
        QList<TppComponent *> parts;    // in the order in which they cover each other
        std::vector<int> byTop;
        TppSubReport *subReport = nullptr;
        double top = 0, height = 0;     // within the band, without what grows
        bool grows = false, hasHeads = false;
    };
    struct BandAt {
        TppBand *band;
        int scope;
    };
    struct Placed {
        const Section *section;
        int scope;
        double x, y;
        QList<BandAt> undecided;        // bands around it that ask for the number of pages: their room is kept, and the second pass decides
        enum { psValues, psHeads, psNames, psSelection } shows = psValues;      // the captions of its columns; what tells on a further page whose row goes on
        std::optional<std::pair<Page::Break, Page::Break>> piece;       // of a section that is spread over pages
    };
    using GroupBands = std::vector<std::pair<int, BandAt>>;        // headers or footers of groups, with their levels
    // A report or subreport that is being printed: what stands at the top and bottom of its pages.
    struct Flow {
        Bands bands;
        int parent, rowSet, current;
        double x;
        int from = 0, to = -1, printed = 0;             // the rows of this paper, and the first that is not printed yet
        int header = -1, footer = -1;                   // their scopes on this page
        GroupBands groups;                              // the headers of those that go on
        std::optional<Placed> row;                      // of a list, while it is being printed
    };
    struct Arranged {
        double height = 0, subReportTop = 0;
        std::vector<QRectF> boxes;
    };

    void Print(const TppComponent &owner, int parent, std::optional<RowSet> rows, double x);
    std::vector<int> ReadGroups(const Flow &flow, const QStringList &levels);
    bool HasRoom(const Flow &flow, int scope, const GroupBands &opening, const GroupBands &closing);
    void PrintRows(Flow &flow);
    void PrintBand(TppBand &band, int scope, double x);
    void PrintSubReport(TppSubReport &subReport, int scope, double x);
    void Place(const Section &section, int scope, double x, bool names);
    Placed &Put(const Section &section, int scope, double x, double height);
    void PutHeads(const Section &section, int scope, double x);
    void NewPage();
    void ClosePage();
    void NewPaper(Flow &flow, int from, int to);
    void PlaceHeadings(Flow &flow);
    void WithoutBreak(const std::function<void()> &print);
    int CurrentPage() const { return drawing_ ? drawing_ : int(pages_.size()); }
    std::vector<int>::const_iterator NextPaper() const { return std::ranges::lower_bound(papers_, std::max(CurrentPage(), 1)); }
    bool AtTop() const { return y_ <= top_; }

    bool IsPrinted(TppBand &band, int scope);
    bool IsListed(const TppBand &band);
    double HeightOf(TppBand &band, int scope);          // without its subreports
    double HeightOf(const GroupBands &bands);
    const std::vector<Section> &SectionsOf(const TppBand &band);
    Arranged Arrange(const Section &section);
    double HeadsHeight(const Section &section, int scope);
    Page DrawSelection() const;
    Page DrawHeads(const Section &section, int scope);
    Page DrawNames(const Section &section);
    Page DrawSection(const Section &section, bool onlyRepeated = false);

    int AddScope(const Scope &scope);
    int WholeScope(const Flow &flow);
    void Enter(int scope);
    const Scope *RowScope() const;      // the innermost with rows

    TppReport &report_;
    const QSizeF size_;
    const QMarginsF margins_;
    const QString selection_;
    std::deque<RowSet> rowSets_;
    std::vector<Scope> scopes_;
    std::map<const TppBand *, std::vector<Section>> sections_;
    std::vector<std::vector<Placed>> pages_;
    std::vector<int> papers_{0};        // how many pages stand before each
    std::pair<size_t, size_t> closing_;                 // where the footer that closes this page stands in it
    QList<Flow *> flows_;
    QList<BandAt> undecided_;
    const Section *headed_ = nullptr;   // whose column heads hold where we are
    double y_ = 0, top_ = 0, bottom_ = 0;
    int entered_ = -1, drawing_ = 0;
    bool measured_ = false, unbroken_ = false, belowHeading_ = false;
};
