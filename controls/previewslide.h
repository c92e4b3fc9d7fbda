#pragma once

class TRegItem;

// The button in the title of a preview strip that closes it down to its title.
class TZVPreViewButton : public QAbstractButton {
    Q_OBJECT
public:
    explicit TZVPreViewButton(class TZVPreViewSlide *slide);

    // As a click would, and telling it even when nothing changes: frames only bring themselves in line with the state.
    void SetMiniMized(bool on);
    bool GetMiniMized() const { return miniMized_; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    TZVPreViewSlide *slide_;
    bool miniMized_ = true;
};

// The preview strip below a list; it starts closed. A drag on its title changes its height.
class TZVPreViewSlide : public QWidget {
    Q_OBJECT
public:
    explicit TZVPreViewSlide(QWidget *contents, QWidget *parent = nullptr);
    TZVPreViewButton *const PreViewButton;

    void SetAutoHeight(int percent, int mostPercent);       // of the parent's height; at first 30 and 80
    void LoadState(const TRegItem *settings, const QString &name = "PreView");      // stays as it is when nothing is stored
    void SaveState(TRegItem *settings, const QString &name = "PreView") const;

signals:
    void ChangeState();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    friend TZVPreViewButton;
    void Fit();
    QPointer<QWidget> contents_, watched_;
    int percent_ = 30, most_ = 80, dragged_ = 0, grip_ = -1;
};
