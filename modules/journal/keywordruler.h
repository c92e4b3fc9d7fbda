#pragma once

// The narrow ruler over a note: margins, tab stops of the current paragraph and the column of the values, which the mouse can drag.
// Positions are pixels from the left edge.
class TZVKeywordRVERuler : public QWidget {
    Q_OBJECT

public:
    explicit TZVKeywordRVERuler(QWidget *parent = nullptr);

    int GetKeywordTextStartPos() const { return textStart_; }
    void SetKeywordTextStartPos(int position);          // at least 50 behind the left margin
    void SetLeftMarginPos(int position);
    int GetRightMarginPos() const { return right_; }
    void SetRightMarginPos(int position);               // at least 40 behind the left margin
    void SetTabs(const QList<int> &tabs);               // from the left margin
    int TabCount() const { return int(tabs_.size()); }

signals:
    void OnKeywordTextStartPosMoved();                  // the user has dragged the column

protected:
    void paintEvent(QPaintEvent *e) override;
    void mouseMoveEvent(QMouseEvent *e) override;
    void mousePressEvent(QMouseEvent *e) override;
    void mouseReleaseEvent(QMouseEvent *e) override;

private:
    int Place(const QMouseEvent *e) const;
    int textStart_ = 152, left_ = 0, right_ = 400;
    std::optional<int> drag_;                           // where the column would stand
    QList<int> tabs_;
};
