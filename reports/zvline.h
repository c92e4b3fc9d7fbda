#pragma once
#include "reports/component.h"

// A line of a template as a control, where a form is shown for input.
class TZVLine : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;
    void SetPen(const QPen &pen) { pen_ = pen; update(); }
    void SetPosition(TppLine::TppLinePositionType position) { position_ = position; update(); }
    void SetStyle(TppLine::TppLineStyleType style) { style_ = style; update(); }
    void SetWeight(double points) { weight_ = points; update(); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPen pen_{Qt::black};
    TppLine::TppLinePositionType position_ = TppLine::lpTop;
    TppLine::TppLineStyleType style_ = TppLine::lsSingle;
    double weight_ = 1;
};
