#pragma once
#include "core/base/datetime.h"
#include "frames/minis.h"

enum TScaleType { scAuto, scYear, scHalfYear, scQuarter, scMonth };        // the time for which a bar stands; auto: the shortest that has room

// Bars over the years of somebody's life: how much happened when. A click selects a bar, or all from one to another.
class TZVJournalGraph : public QWidget {
    Q_OBJECT

public:
    struct Bar {
        int value = 0;
        DateTime date;                  // of the first thing counted
        QRect place;
        bool selected = false;
    };

    explicit TZVJournalGraph(QWidget *parent = nullptr);

    int yearOfBirth = 1960;             // 0: no ages
    int startYear = 1960;
    TScaleType scale = scYear;
    bool multiSelect = true;
    QString captionBirth;

    void SetDates(const QList<DateTime> &dates);        // after the settings above
    const std::vector<Bar> &GetBars() const { return bars_; }

signals:
    void ItemClick(int bar);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    int Span() const;                   // years
    int PeriodsPerYear() const;
    double Step() const;                // pixels between two periods
    void MakeBars();
    int BarAt(QPoint place) const;
    void Select(int bar);
    void PaintYears(QPainter &painter) const;
    void PaintAges(QPainter &painter) const;
    void PaintValues(QPainter &painter) const;

    QList<DateTime> dates_;
    std::vector<Bar> bars_;
    int highest_ = 0, periods_ = 0;     // periods a year for which the bars were made
    int first_ = -1, last_ = -1;        // selected
};

// How many records the casebook has of each time.
class TfrmJournalMini : public MiniBase {
    Q_OBJECT

public:
    explicit TfrmJournalMini(QWidget *parent);

private:
    void Show() override;
    TZVJournalGraph *const JournalGraph;
};
