#pragma once
#include "reports/report.h"

// The bands of a report or subreport with their components, as the designer shows and moves them. Everything works by keyboard too:
// Tab goes to the next component, the arrows move the selected ones, with Shift they change their size.
class DesignCanvas : public QWidget {
    Q_OBJECT

public:
    explicit DesignCanvas(TppReport &report);

    void SetOwner(TppComponent *owner);                 // whose bands are shown: the report or a subreport
    TppComponent *Owner() const { return owner_; }
    void Rearrange();                                   // after the template has changed
    void Select(const QList<TppComponent *> &components);       // components, one band, or the owner itself
    const QList<TppComponent *> &Selection() const { return selection_; }
    TppBand *CurrentBand() const;                       // where the next component comes to stand

    // The next click in a band puts it there.
    void PlaceNext(std::function<TppComponent *()> make);
    void Place(TppComponent *component, TppBand *band, QPointF at);      // in page units

signals:
    void SelectionChanged();
    void Edited();                                      // the user has moved or placed something

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct Strip {
        TppBand *band;
        double caption, top, bottom;                    // in pixels
    };
    double Pixels() const;                              // for a page unit
    double Step() const;                                // of the grid, in the report's units
    const Strip *StripOf(const TppComponent *component) const;
    const Strip *StripAt(double y) const;
    QRectF Rect(const TppComponent *component) const;   // on the canvas
    TppComponent *ComponentAt(QPointF at) const;
    void MoveBy(QPointF pixels);
    void ResizeBy(QPointF pixels);
    void Snap();

    TppReport &report_;
    TppComponent *owner_;
    std::vector<Strip> strips_;
    QList<TppComponent *> selection_;
    std::function<TppComponent *()> next_;
    enum { Nothing, Moving, Resizing, BandHeight } drag_ = Nothing;
    QPointF from_;
    QList<QRectF> before_;                              // left, top, width and height of the selected ones
    bool moved_ = false;
};
