#pragma once
#include "frames/reloader.h"
#include "frames/slideframe.h"
#include "modules/prescriptions/settings.h"
#include "modules/prescriptions/medicationmodule.h"

// In what the graphs of the modules differ.
struct GraphRules {
    QString from = QCoreApplication::translate("MedicationChart", "From");      // in the hint of a bar
    int daysAhead = 30;                     // what goes on for longer ends in an arrow
    bool endsTodayIsOver = false;
    bool hasSettingsButton = true;
};

// A row for each drug, a bar for each prescription. Those of one name share a row unless they are taken at the same time. Names and months stay in view while the bars scroll.
class MedicationChart : public QAbstractScrollArea {
    Q_OBJECT

public:
    struct Bar {
        QRect place;                        // on the whole drawing
        QColor color;
        bool arrow = false;                 // it goes on beyond what is drawn
        bool isCurrent = false;
        QString hint;
    };

    explicit MedicationChart(const GraphRules &rules = {});
    void Draw(std::vector<PrescEntry> entries, const GraphSettings &settings);
    const std::vector<Bar> &Bars() const { return bars_; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    bool viewportEvent(QEvent *event) override;

private:
    int X(QDate day) const { return zoom_ * int(origin_.daysTo(day) + 4); }
    QPoint Offset() const;                  // from the drawing to the viewport
    void SetRanges();
    QString Hint(const PrescEntry &entry) const;

    const GraphRules rules_;
    QStringList names_;
    std::vector<Bar> bars_;
    QDate origin_, axisEnd_;
    int zoom_ = 1;
    QPoint dragged_;
};

class MedicationGraph : public OfModule<MedicationModule, TZVSlideFrame> {
    Q_OBJECT

public:
    void InitFrame() override;
    void Refresh() override;
    void Notify(int message, TModuleID sender, int value) override;
    void PrivateUpdate(int value) override;
    void LoadUserSettings(TRegItem *settings) override;
    QString GetViewName() const override { return "Graph"; }
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

protected:
    MedicationGraph(QWidget *parent, const QString &caption, int help, const GraphRules &rules = {});

private:
    MedicationChart *const chart_;
    QButtonGroup *const zooms_ = new QButtonGroup(this);
    GraphSettings settings_;
    Reloader reloader_{this, Events(), [this] { Refresh(); }};
};
