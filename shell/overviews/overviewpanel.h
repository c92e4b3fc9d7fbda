#pragma once
#include "shell/overviews/overviewlayout.h"

class TZVMiniFrame;

// A panel of an overview: the small view of a module under a head with its name, its icon over the corner. A click on either opens what
// the small view stands for.
class TZVPanel : public QWidget {
    Q_OBJECT

public:
    static constexpr int headHeight = 20, iconOffset = 20;      // the icon stands out that far

    TZVPanel(QWidget *area, const OverviewPanel &panel);
    ~TZVPanel() override;

    OverviewPanel panel;                                // as it was drawn; where it stands now tells GetPanel
    OverviewPanel GetPanel() const;

    void SetText(const QString &text);                  // in the head
    const QString &GetText() const { return text_; }
    void SetMissing(const QString &why);                // there is no small view to show
    void SetNote(const QString &text);                  // below it, instead of a small view
    void SetImage(const QIcon &image);
    void SetIconVisible(bool on);
    void SetBorder(bool on);
    void SetMiniModule(TZVMiniFrame *mini);
    TZVMiniFrame *GetMiniModule() const;
    PanelNeed GetNeed() const;
    QPoint Outermost() const { return icon_ ? QPoint(iconOffset, iconOffset) : QPoint(); }     // further up or left the icon would be cut

protected:
    void paintEvent(QPaintEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void mousePressEvent(QMouseEvent *) override {}     // it is for the panel and not for what lies behind
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *icon, QEvent *event) override;

private:
    void Activate();
    void SetHot(bool on);

    QString text_;
    QIcon image_;
    bool iconVisible_ = true, border_ = false, hot_ = false, isQuiet_ = false;
    QPointer<QLabel> icon_;                             // stands beside the panel, which would cut it
    QPointer<TZVMiniFrame> mini_;
    QLabel *const note_;
};
