#pragma once
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"

// A form without title that drops down from a control and holds any frame. It closes when the user turns to another window, but not for
// windows that its own contents open. Esc closes it, Enter presses the default button.
class TZVfrmPopUp : public QWidget {
    Q_OBJECT
public:
    static TZVfrmPopUp *CreatePopUp(QWidget *owner, int style = 1);     // 1: with a border; the owner deletes it

    void SetContents(QWidget *contents);                // in place of what it held; kept from one showing to the next
    QWidget *GetContents() const { return contents_; }
    void SetCloseOnDeactivate(bool on) { closeOnDeactivate_ = on; }     // at first on
    void SetScreenPoints(bool on) { screenPoints_ = on; }               // off: points are those of the owner
    // Has the keys from the moment it is shown until it closes, however fast they come; the window behind it has none of them, nor short cuts.
    void SetTakesKeysAtOnce() { setWindowFlags(Qt::Popup | Qt::FramelessWindowHint); }

    // With the upper left corner at the point, which lies below a line of that height: above the line where there is no room below.
    void PopUp(QPoint point, int lineHeight = 0);
    void PopUpBelow(const QWidget *control);
    void ClosePopUp(TModalResult result = mrCancel);
    TModalResult GetResult() const { return result_; }  // mrOk or mrCancel, until it is shown again
    void SetOnPopHide(std::function<void()> handler) { onPopHide_ = std::move(handler); }
    bool WasLeft() const;                               // closed a moment ago because the user clicked elsewhere

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    explicit TZVfrmPopUp(QWidget *owner, int style);
    void Leave(const QWidget *other);
    QPointer<QWidget> contents_;
    std::function<void()> onPopHide_;
    QElapsedTimer left_;
    TModalResult result_ = mrNone;
    bool border_, closeOnDeactivate_ = true, screenPoints_ = false;
};

// Also in a window that the container's contents have opened.
bool IsInside(const QWidget *container, const QWidget *widget);

// Ends the dialog or pop-up form that a frame stands in. The frame need not know which of them it is.
void CloseHost(QWidget *frame, TModalResult result);

// Rows to choose from with a click or Enter; without a handler they are only read.
void SetPopUpRows(TZVfrmPopUp *form, const QList<QStringList> &rows, int current, std::function<void(int row)> choose = {});

// What drops a form down when it is clicked. The owner fills the form at PopUp; nothing opens when it is still empty then.
class DropControl : public QAbstractButton {
    Q_OBJECT
public:
    TZVfrmPopUp *GetPopUp();
    void DropDown();

signals:
    void PopUp(TZVfrmPopUp *form);
    void CloseUp(TZVfrmPopUp *form);

protected:
    explicit DropControl(QWidget *parent);
    virtual bool CanDrop() const { return true; }
    virtual void Fill(TZVfrmPopUp *) {}                 // after the owner
    QString ShortText(int width) const;                 // cut with an ellipsis
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    TZVfrmPopUp *form_ = nullptr;
    bool pressCloses_ = false;
};

// A text whose small button drops a form down; without the button it is only read.
class TZVDropFormLabel : public DropControl {
    Q_OBJECT
public:
    explicit TZVDropFormLabel(QWidget *parent = nullptr);
    void SetShowButton(bool on);
    void SetDue(bool on);                               // bold, in the colours of what is not finished
    static constexpr int margin = 3;                    // between the focus frame and the text

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool CanDrop() const override { return showButton_; }
    void paintEvent(QPaintEvent *event) override;

private:
    bool showButton_ = true, due_ = false;
};

// A field whose text the owner sets and whose form changes it.
class TZVEditDropDown : public DropControl {
    Q_OBJECT
public:
    explicit TZVEditDropDown(QWidget *parent = nullptr);
    void SetOptions(int options) { options_ = options; }        // kept for the owner
    int GetOptions() const { return options_; }
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int options_ = 0;
};

// A button that drops down a list of ticks. The owner fills the list at PopUp; an empty one is not shown.
class TZVDropDownButton : public DropControl {
    Q_OBJECT
public:
    explicit TZVDropDownButton(QWidget *parent = nullptr);
    void Clear() { items_.clear(); }
    void AddItem(const QString &text, int id);
    void SetOwnItem(int id) { own_ = id; }              // always ticked and first
    void SetCheckedItems(const QList<int> &ids);
    QList<int> GetCheckedItems() const;                 // without the own item
    bool CheckedDiffers(const QList<int> &ids) const;   // whatever their order
    QSize sizeHint() const override;

protected:
    void Fill(TZVfrmPopUp *form) override;
    void paintEvent(QPaintEvent *event) override;

private:
    struct Item {
        QString text;
        int id;
        bool checked;
    };
    QList<Item> items_;
    std::optional<int> own_;
};
