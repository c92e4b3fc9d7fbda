#pragma once
#include "controls/lists/minigrids.h"
#include "frames/reloader.h"
#include "framework/miniframe.h"

// The small view of a module in an overview panel. It is read again when its rows change, once for all messages that come
// together; a click on its head opens the overview. Modules derive from GridMini, TextMini or PictureMini.
class MiniBase : public TZVMiniFrame {
    Q_OBJECT

public:
    void LoadData() override { ShowNow(); }
    void Refresh() override { ShowNow(); }
    void Activate() override { OpenFrame(mcOverView); }
    void Notify(int message, TModuleID sender, int value) override;
    QSize minimumSizeHint() const override { return {0, 0}; }       // the panel decides, whatever is shown now

protected:
    MiniBase(QWidget *parent, const QString &caption);

    virtual void Show() = 0;                            // reads and shows what fits
    void ShowSoon() { reloader_.Soon(); }
    void ReloadAlsoOn(AppMessageNumber message) { reloader_.AlsoOn(message); }      // amText, amPrivateUpdate
    void resizeEvent(QResizeEvent *event) override;

    QSize shownFor_;                                    // the room there was; invalid before the first time

private:
    void ShowNow();

    QPointer<QLabel> notRead_;
    Reloader reloader_{this, Events(), [this] { ShowNow(); }};
};

// What a cell shows beside its text.
struct MiniCell {
    ListFont font;
    int image = -1;                                     // in the group's images
    QColor color;
    bool across = false;                                // it goes on from the row above
};

// Rows of one kind, newest first.
struct MiniGroup {
    QString caption;                                    // a line above them, where there is one
    QList<int> widths;                                  // of the columns; the last one takes the rest
    QList<QStringList> rows;
    QList<int> alignments;                              // 0 left, 1 right, 2 centred
    const ImageList *images = nullptr;
    int least = 1;                                      // rows that it makes no sense without
    QString moreText;                                   // in place of the grid's own, when not all rows fit
    std::map<std::pair<int, int>, MiniCell> cells;      // by row and column

    // Of the row that was added last
    MiniCell &Cell(int column) { return cells[{int(rows.size()) - 1, column}]; }
    void SetFont(const ListFont &font);
};

// A group of a mini, as high as the rows it may show.
class TZVGridItem : public QWidget {
public:
    TZVGridItem(const MiniGroup &group, int rowCount);
    TZVMiniStringGrid *const Grid;
};

// The groups of a mini below each other.
class TZVDynamicMiniModuleGrid : public QWidget {
public:
    TZVDynamicMiniModuleGrid();
    void Clear();
    void AddItem(QWidget *item);
};

// Each group gets one more of the lines in turn until none is left.
std::vector<int> ShareLines(int lines, const std::vector<int> &rows);

// Groups of rows that share the lines of the panel. One without rows is left out.
class GridMini : public MiniBase {
    Q_OBJECT

public:
    int NeededHeight() const override { return needed_; }

protected:
    GridMini(QWidget *parent, const QString &caption);
    virtual QList<MiniGroup> Load(int limit) = 0;       // more rows than the limit are not needed
    virtual std::vector<int> Share(int lines, const std::vector<int> &rows) const { return ShareLines(lines, rows); }
    void ScrollAll();                                   // in place of leaving out what does not fit
    void resizeEvent(QResizeEvent *event) override;

private:
    void Show() override;
    void Arrange();                                     // what was read, for another height
    void CoverHalfTexts();
    TZVDynamicMiniModuleGrid *const groups_;
    QScrollArea *scroll_ = nullptr;
    QLabel *more_ = nullptr;
    QList<MiniGroup> read_;
    int needed_ = -1;
    QStringList lines_;                                 // what scrolls: texts of one or more lines, below their captions
    QList<int> ends_;                                   // of these texts, in pixels
};

// Texts under bold headings; where they do not fit, the last words give way to "more...".
struct MiniText {
    QString heading, text;
};

class TextMini : public MiniBase {
    Q_OBJECT

protected:
    TextMini(QWidget *parent, const QString &caption);
    virtual QList<MiniText> Load() = 0;

private:
    void Show() override;
    class TRichView *const RichView1;
};

// Pictures of 32 pixels above their names, as many as fit.
struct MiniPicture {
    QString name;
    QImage picture;
};

class PictureMini : public MiniBase {
    Q_OBJECT

protected:
    using MiniBase::MiniBase;
    virtual QList<MiniPicture> Load(int limit) = 0;
    void resizeEvent(QResizeEvent *event) override;

private:
    void Show() override;
};
