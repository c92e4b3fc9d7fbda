#pragma once
#include "frames/slideframe.h"

class ChoiceBox;
class TimeChart;
class TZVDropDownMonthCalendar;

// One row of a time series as a curve. All it shows came with the command that opened it.
class TfrmTSGraph1 : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmTSGraph1(QWidget *parent);

    void InitFrame() override;
    void Refresh() override { DrawGraph(); }
    void Print() override;
    bool MatchesCommand(const TZVModuleParamCommand &) override { return false; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool DrawGraph();
    void Zoom(int step);                // 0: all again

    TimeChart *const Chart1;
    TZVDropDownMonthCalendar *const ZVDFrom, *const ZVDTo;
    ChoiceBox *const cmbMarks;
    QString document_;
    int zoomLevel_ = 0;
    bool isFirstDraw_ = true, isPrivate_ = false;
};
