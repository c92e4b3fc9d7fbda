#pragma once
#include "controls/lists/minigrids.h"
#include "framework/miniframe.h"
#include "modules/record/recordmodule.h"

// The small view of a record module in an overview panel. It is read again when its records change, once for all messages that come
// together; a click on its head opens the overview. Modules derive from RecordMini, TextMini or PictureMini.
class RecordMiniBase : public TZVMiniFrame {
    Q_OBJECT

public:
    void LoadData() override { Show(); }
    void Refresh() override { Show(); }
    void Activate() override { OpenFrame(mcOverView); }
    void Notify(int message, TModuleID sender, int value) override;
    QSize minimumSizeHint() const override { return {0, 0}; }       // the panel decides, whatever is shown now

protected:
    RecordMiniBase(QWidget *parent, const QString &caption);

    RecordModuleBase &Module() const { return *static_cast<RecordModuleBase *>(GetDataModule()); }
    virtual void Show() = 0;                            // reads and shows what fits
    void ShowSoon();
    void resizeEvent(QResizeEvent *event) override;

private:
    bool isDue_ = false;
};

// Rows of one kind, newest first.
struct MiniGroup {
    QString caption;                                    // a group without one has the whole panel
    QList<int> widths;                                  // of the columns; the last one takes the rest
    QList<QStringList> rows;
};

// A captioned group of a mini, as high as the rows it may show.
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

// The lines of the panel are shared: each group gets one more in turn until none is left.
class RecordMini : public RecordMiniBase {
    Q_OBJECT

protected:
    RecordMini(QWidget *parent, const QString &caption);
    virtual QList<MiniGroup> Load(int limit) = 0;       // more rows than the limit are not needed

private:
    void Show() override;
    TZVDynamicMiniModuleGrid *const groups_;
};

std::vector<int> ShareLines(int lines, const std::vector<int> &rows);

// Texts under bold headings; where they do not fit, the last words give way to "more...".
struct MiniText {
    QString heading, text;
};

class TextMini : public RecordMiniBase {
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

class PictureMini : public RecordMiniBase {
    Q_OBJECT

protected:
    using RecordMiniBase::RecordMiniBase;
    virtual QList<MiniPicture> Load(int limit) = 0;
    void resizeEvent(QResizeEvent *event) override;

private:
    void Show() override;
};
