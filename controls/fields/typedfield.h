#pragma once

// A date, time or number that cannot be read stays in its field, and nothing goes on with the value from before: the buttons of its dialog
// or frame, but for Cancel, Close and Help, lead back to it and say why.
class TypedField : public QObject {
    Q_OBJECT

public:
    // "take" makes what it can of the text and answers why it cannot be read, or nothing. The field owns this.
    // "settle" does what leaving the field would do.
    TypedField(QWidget *field, std::function<QString()> take, std::function<void()> settle = {}, bool isText = false);

    virtual bool IsText() const { return isText_; }     // whoever turns to it goes on writing, and means no other one

    static void Mark(QWidget *field, bool isFaulty);
    static bool Check(QWidget *form);                   // all such fields in it; false: the user has been told
    // A tool button leaves the focus where it is: what depends on a day typed as "261201" or "+5" has not followed it yet.
    static void Settle(QWidget *form);
    // The fields show the list's current row, and the next one would take the place of what cannot be read: the user is led back to it.
    static void KeepRow(QAbstractItemView *list, QWidget *fields);
    static void Require(QWidget *form);                 // the same for who saves: throws Error

private:
    static QString FindFault(QWidget *form);
    const std::function<QString()> take_;
    const std::function<void()> settle_;
    const bool isText_;
};
