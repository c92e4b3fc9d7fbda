#pragma once

// The strip of module buttons beside the patient's name: unread mail, notes, warnings. Where it grows narrow the buttons lose their
// texts, that of "Warning" last.
class TZVImageViewList : public QWidget {
    Q_OBJECT
public:
    explicit TZVImageViewList(QWidget *parent = nullptr);

    void AddActionButton(int tag, bool visible, QAction *action);   // the tag is the module; a second button with it is not added
    bool GetButtonVisible(int tag) const;                           // false without such a button
    void SetButtonVisible(int tag, bool visible);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void Align();
    std::vector<std::pair<int, QToolButton *>> buttons_;
};
