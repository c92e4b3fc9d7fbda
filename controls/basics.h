#pragma once

// Three fields that Qt does not have. Labels, buttons, memos, lists and captioned lines are Qt's own and look as the style draws them.

// A link from a register or a lab catalogue. It only tells that it was clicked: the owner opens the address.
class TZVHyperLinkLabel : public QLabel {
    Q_OBJECT
public:
    explicit TZVHyperLinkLabel(QWidget *parent = nullptr);

    // "<a href=...>caption</a>"; any other text becomes a caption without address, as does an address that is neither web nor mail.
    void SetHtmlATag(const QString &text);
    const QString &GetURL() const { return url_; }
    const QString &GetCaption() const { return caption_; }

signals:
    void Click();

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString url_, caption_;
};

// A line edit that underlines whole words: the given name in use. Ctrl with a click, or with Space, marks a word or the next one too.
class TzvCanvasEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit TzvCanvasEdit(QWidget *parent = nullptr);

    void SetMarkWordStart(int word);        // from 1
    void SetMarkWordCount(int count);       // 0: none
    int GetMarkWordStart() const { return start_; }
    int GetMarkWordCount() const { return count_; }

signals:
    void Change();                          // of the text or of the marking

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void Toggle(int position);
    int start_ = 0, count_ = 0;
};

class TZVScrollBox : public QScrollArea {
    Q_OBJECT
public:
    explicit TZVScrollBox(QWidget *parent = nullptr);

    void ScrollHorzTo(int position) { horizontalScrollBar()->setValue(position); }

signals:
    void HorzScroll(int position);          // by whatever cause
    void VertScroll(int position);
};
