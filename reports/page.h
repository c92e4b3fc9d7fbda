#pragma once

// Laid-out pages: texts, shapes and pictures at their places, in tenths of a point. Fonts then have whole sizes on every device, and a
// page looks the same on screen, on paper and in a file.
constexpr double unitsPerInch = 720;
constexpr double unitsPerPoint = 10, unitsPerPixel = unitsPerInch / 96, unitsPerMillimeter = unitsPerInch / 25.4;

struct PageText {
    QPointF at;                         // left end of the base line
    double width = 0;                   // that it took when it was laid out
    QFont font;
    QColor color;
    QString text;
};

struct PageShape {
    QPainterPath path;
    QColor fill, edge;                  // an invalid colour: none
    double edgeWidth = 0;
};

struct PageImage {
    QRectF place;
    QImage image;
};

class Page {
public:
    QSizeF size;
    std::vector<std::variant<PageText, PageShape, PageImage>> items;
    bool keepWidths = false;            // from a file: texts keep their place with whatever font there is today
    QStringList cut;                    // the texts that are not on it whole

    // Where a part that is spread over several pages ends on one of them. No line is cut through: texts side by side may stand at
    // different heights, so the rest can begin higher than the last line ends.
    struct Break {
        double lines = -1e9;            // that end above this stay
        double rest = 0;                // where the next page takes it up
    };

    void Fill(const QRectF &rect, const QColor &color);
    void Add(const Page &part, QPointF at);             // a part of the page, drawn from its own corner
    Break BreakAbove(double limit) const;
    void AddSlice(const Page &part, Break from, Break to, QPointF at);
    void NoteCut(const QString &field, const QString &text);

    void Paint(QPainter &painter) const;                // the painter's unit is ours
    QString Text() const;                               // as lines of a text file
};

QFont PageFont(const QString &family, double points, bool bold = false, bool italic = false, bool underline = false, bool strikeOut = false);

// A text broken into lines.
struct TextBlock {
    struct Line {
        QString text;
        double width = 0;
        QList<double> cells{0};         // where they begin: behind a tab is the next one
    };
    TextBlock(const QString &text, const QFont &font, double width, bool wrap);

    QFont font;
    std::vector<Line> lines;
    double ascent = 0, lineHeight = 0;
    double Width() const;
    double Height() const { return lineHeight * std::max<qsizetype>(1, lines.size()); }
    // What has no room ends in "...": nobody may take the rest of a dose for all of it. Answers whether it stands there whole.
    bool Draw(Page &page, const QRectF &box, Qt::Alignment alignment, const QColor &color) const;
};

// Whatever can paint itself, as a part of a page.
Page RecordPage(QSizeF size, const std::function<void(QPainter &painter)> &paint);

// A document laid out in that width, for paper: black where the screen's colours would rule.
double LayOutForPage(QTextDocument &document, double width);        // answers its height
Page DocumentPage(const QTextDocument &document);
