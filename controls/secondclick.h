#pragma once

// Many users double-click on everything, and click again when nothing seems to happen. By then the first click, on Save, say, has put the list in
// the place of the editor, and the second would press what stands there now: "Delete", or the "Yes" of a question that nobody has read. While this
// object exists, clicks are dropped that come too soon after such a change, and so are repeats of a key that is held down, and the same letter with Alt.
//
// So is an Enter that nobody can have meant: it would take what a dialog or the rows of a search propose before they can be read, as the first of
// several patients, cash, or "Yes". Whoever types or moves there first knows the place and means his Enter, however fast he is. On a button he does not:
// there he may still be writing.
class SecondClickGuard : public QObject {
public:
    SecondClickGuard()
    {
        qApp->installEventFilter(this);
        guard_ = this;
        clock_.start();
    }

    // To be called when a command has dealt with a row or a line of a form, and its button stays in place: a second click would sign a record that
    // the user has not read, or delete another drug. A TZVTreeList calls this itself when its selected row is deleted, but not when it is filled anew.
    static void CommandDone();
    static void RowAdded();             // to a list beside: the row stays selected, and a second Enter would add it again

    // For a filter that presses buttons by their letter before this class hears of the key.
    static bool IsKeyDropped() { return guard_ && guard_->isKeyDropped_; }

    // Exists while an outside program gives commands to the client. Windows then come up that the user has not asked for, and may not have seen while
    // writing. The "n" of the next word would be the "No" of "Do you want to save?", and the rest of the note would stand in another patient's casebook.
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
    bool IsUnread(const QKeyEvent &event, QWidget *focus, qint64 pressed);
    void CameUp(QWidget *widget);

    static inline QPointer<SecondClickGuard> guard_;
    static inline bool isUnasked_ = false, isAtWork_ = false;
    QPointer<QWidget> before_, pressed_, typedIn_;
    QPoint place_;                      // where the mouse was pressed
    ulong time_ = 0;                    // when, by the display's clock
    ulong keyTime_ = 0;                 // when the last key was pressed
    QElapsedTimer clock_;               // ours
    quint32 ahead_ = 0;                 // of it is the display's, in ms
    QPointer<QWidget> unread_;          // the dialog or list that came up last
    std::optional<qint64> readable_;    // when the user can have read it; none until it is painted
    QElapsedTimer since_;
    qint64 gone_ = 0;                   // ms until the user can have seen that the pressed widget is gone or covered; 0: it is not
    std::pair<int, quint64> released_;  // the last key, and when
    std::pair<QKeyCombination, qint64> typed_;      // the last key, and when the user can have seen that its page is gone or covered; 0: it is not
    bool isClickDropped_ = false, isKeyDropped_ = false, hasClosedBefore_ = false;
};
