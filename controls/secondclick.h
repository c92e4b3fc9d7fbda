#pragma once

// Many users double-click on everything, and click again when nothing seems to happen. The first click on Save has already put the list in the
// place of the editor, and the next would press whatever stands there now, "Delete" or the "Yes" of a question nobody has read. While this lives,
// a second click is dropped that was made before anybody could see that, and so are the repeats of a key that is still held down.
class SecondClickGuard : public QObject {
public:
    SecondClickGuard()
    {
        qApp->installEventFilter(this);
        guard_ = this;
    }

    // A command has taken its rows, or a line of a form. The button stays where it is, and would now take the next one: nobody signs what he
    // has not read, or deletes two drugs. A TZVTreeList calls this itself when its chosen row is deleted, but not when it is filled anew.
    static void CommandDone();

    // For a filter that presses buttons by their letter before this class hears of the key.
    static bool IsKeyDropped() { return guard_ && guard_->isKeyDropped_; }

    // While this lives, an outside program is at work, and what comes up was not asked for: a user who goes on writing has not seen it. The "n" of his
    // next word would be the "No" of "Do you want to save?", and the rest of the note would stand in another patient's casebook.
    struct Unasked {
        Unasked() { isUnasked_ = isAtWork_ = true; }
        ~Unasked() { isAtWork_ = false; }
        Q_DISABLE_COPY_MOVE(Unasked)
    };

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool DropsClick(QMouseEvent &event);
    bool DropsKey(const QKeyEvent &event);

    static inline QPointer<SecondClickGuard> guard_;
    static inline bool isUnasked_ = false, isAtWork_ = false;
    QPointer<QWidget> before_, pressed_, typedIn_;
    QPoint place_;                      // where the mouse was pressed
    ulong time_ = 0;                    // when, by the display's clock
    ulong keyTime_ = 0;                 // when the last key was pressed
    QElapsedTimer since_;
    qint64 gone_ = 0;                   // after how many ms the pressed widget was gone or covered, and seen to be; 0: it is still there
    std::pair<int, quint64> released_;  // the last key, and when
    bool isClickDropped_ = false, isKeyDropped_ = false, hasClosedBefore_ = false;
};
