#pragma once
#include "controls/richtext/copiedtext.h"

class TZVfrmPopUp;

// A comment that has one line of room. It is typed there, or in a memo that drops down (the button, F4, Alt+Down); both always hold
// the same text. In the line a "¶" stands for a line break.
class TZVMemoField : public PlainLine {
    Q_OBJECT

public:
    explicit TZVMemoField(QWidget *parent = nullptr);

    QString GetText() const;                    // lines end as records have them
    void SetText(const QString &text);
    void DropDown();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *memo, QEvent *event) override;

private:
    TZVfrmPopUp *form_ = nullptr;
    QPlainTextEdit *memo_ = nullptr;
};
