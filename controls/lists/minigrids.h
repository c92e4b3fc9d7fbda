#pragma once
#include "controls/imagelist.h"
#include "controls/style.h"
#include "core/base/guarded.h"

// The small read-only grids of the "My work" panels. Mouse events reach the panel, which opens its overview.

class TZVCustomColorGrid;

class TZVCell {
public:
    void SetText(const QString &text);
    const QString &GetText() const { return text_; }
    void SetImageIndex(int index);                      // -1: none
    void SetColor(const QColor &color);
    void SetAcross(bool on);                            // a text that goes on from the row above, over all columns
    ListFont &GetFont();

private:
    friend TZVCustomColorGrid;
    TZVCustomColorGrid *grid_ = nullptr;
    QString text_;
    QColor color_;
    ListFont font_;
    int image_ = -1;
    bool across_ = false;
};

struct TZVCol {
    int alignment = 0;          // 0 left, 1 right, 2 centred
    int width = 64;             // for the program's usual font; the last column goes on to the right edge
};

class TZVCustomColorGrid : public QWidget {
    Q_OBJECT
public:
    static constexpr int pad = 8, acrossIndent = 12;

    explicit TZVCustomColorGrid(QWidget *parent = nullptr);

    void SetRowCount(int count);                        // at least 1, as the columns
    void SetColCount(int count);
    int GetRowCount() const { return int(rows_.size()); }
    int GetColCount() const { return int(columns_.size()); }
    TZVCell *GetCell(int column, int row);              // nullptr outside; they move when columns are added
    TZVCol *GetColumn(int index);
    void SetColWidth(int column, int width);
    void SetColWidths(std::initializer_list<int> widths);           // and as many columns
    void SetImages(const ImageList *images);

    // Called after a cell has been drawn, or in place of that. Not for the row that says "more...".
    std::function<void(QPainter &painter, int column, int row, const QRect &cell)> OnDrawCell;
    bool DefaultDrawing = true;

protected:
    void paintEvent(QPaintEvent *event) override;
    bool event(QEvent *event) override;
    virtual int MoreRow() const { return -1; }          // which row shows the more-text instead of its own
    QRect Place(int column, int row) const;
    QRect PlaceAcross(int row) const;
    bool IsEmpty() const;
    static constexpr int rowHeight = 16;
    QString moreText_;

private:
    std::vector<std::vector<TZVCell>> rows_;
    std::vector<TZVCol> columns_;
    const ImageList *images_ = nullptr;
};

class TZVCustomMiniColorGrid : public TZVCustomColorGrid {
    Q_OBJECT
public:
    explicit TZVCustomMiniColorGrid(QWidget *parent = nullptr);

    void ClearCells();                                  // the counts stay
    int GetVisibleRowCount() const { return height() / rowHeight; }         // whole rows that fit
    void SetMoreText(const QString &text);              // in the last row that fits, when there are more; at first "more..."

protected:
    int MoreRow() const override;
};

class TZVMiniColorGrid : public TZVCustomMiniColorGrid {
    Q_OBJECT
public:
    using TZVCustomMiniColorGrid::TZVCustomMiniColorGrid;
};

class TZVMiniStringGrid : public TZVCustomMiniColorGrid {
    Q_OBJECT
public:
    using TZVCustomMiniColorGrid::TZVCustomMiniColorGrid;

    void SetText(int column, int row, const QString &text);             // nothing outside of the grid
    QString GetText(int column, int row);
    void ClearGrid() { ClearCells(); }
};
