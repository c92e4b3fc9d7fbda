#pragma once

// A panel with a drop shadow at its right and bottom edge, if it has one: its children stand beside the shadow, its size includes it.
class TZVCustomShadowPanel : public QWidget {
    Q_OBJECT
public:
    explicit TZVCustomShadowPanel(QWidget *parent = nullptr);

    void SetLeft(int left) { move(left, y()); }
    void SetTop(int top) { move(x(), top); }
    int GetTop() const { return y(); }

signals:
    void Click();               // on the panel beside its contents; frames take the focus then
};

class TZVShadowPanel : public TZVCustomShadowPanel {
    Q_OBJECT
public:
    using TZVCustomShadowPanel::TZVCustomShadowPanel;

    void SetShadow(bool on);
    void SetShadowWidth(int width);                         // 0: none

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    int ShadowSize() const { return shadow_ ? shadowWidth_ : 0; }
    void Fit();
    bool shadow_ = false;
    int shadowWidth_ = 5;
};

// Keeps one picture behind the panel's controls, with the corners rounded: 1 top left, 2 top right, 4 bottom right, 8 bottom left.
void PaintRoundedCorners(QWidget *panel, const QColor &color, int radius, bool filled, bool visible, int corners);
