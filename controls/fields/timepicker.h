#pragma once
#include "controls/fields/choicebox.h"
#include "core/base/guarded.h"

// A time of day, typed or chosen from a list.
class TZVTimePicker : public ChoiceBox {
    Q_OBJECT
public:
    explicit TZVTimePicker(QWidget *parent = nullptr);

    // In a field or cell nobody means seconds: "10:11:30" is 11:30, typed into 10:15.
    static bool TryReadTyped(const QString &text, QTime &time);

    QTime GetTime() const;                              // midnight while it is empty
    void SetTime(QTime time);                           // an invalid time clears
    void SetAllowBlank(bool on) { allowBlank_ = on; }   // at first off: the last time comes back when the field is left
    bool GetIsEmpty() const;                            // blank, or no time
    void SetMinutesPerInterval(int minutes);            // between the times of the list; at first 30
    void showPopup() override;

signals:
    void Change();

protected:
    int Proposed() const override { return currentIndex(); }
    void keyPressEvent(QKeyEvent *event) override;

private:
    void MoveList();
    void TakeText();
    QTime time_;                                        // the last one that was whole
    bool allowBlank_ = false;
};
