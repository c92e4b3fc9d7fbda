#pragma once

// Many users double-click on everything, and click again when nothing seems to happen. By then the first click, on Save, say, has put the list in
// the place of the editor, and the second would press what stands there now: "Delete", or the "Yes" of a question that nobody has read. While this
// object exists, clicks are dropped that come too soon after such a change, and so are repeats of a key that is held down or pressed again in doubt.
//
// All other keys do the same at every speed: an Enter that was typed ahead takes what a dialog or list proposes, too. So nothing may be proposed there that
// does harm unread, as the first of several patients. Only questions (core/base/msgdialogs.cpp) and what comes up Unasked wait until they can be seen.
class SecondClickGuard : public QObject {
public:
    SecondClickGuard()
    {
        qApp->installEventFilter(this);
        guard_ = this;
    }

    // To be called when a command has dealt with a row or a line of a form, and its button stays in place: a second click would sign a record that
    // the user has not read, or delete another drug. A TZVTreeList calls this itself when its selected row is deleted, but not when it is filled anew.
    static void CommandDone();
    static void RowAdded();             // to a list beside: the row stays selected, and a second Enter would add it again

    // For a filter that presses buttons by their letter before this class hears of the key.
    static bool IsKeyDropped() { return guard_ && guard_->isKeyDropped_; }

    // Exists while something happens that the user has not asked for: a message arrives, a timer has run out, an outside program gives commands. He may not
    // see the dialog that comes up then while he is writing, and the "n" of the next word would be the "No" of "Do you want to save?". Nor may he see
    // the page that an outside program opens: the rest of the note would stand in another patient's casebook.
    class Unasked {
    public:
        explicit Unasked(bool opensPages = false);
        ~Unasked();
        Q_DISABLE_COPY_MOVE(Unasked)

    private:
        const bool opensPages_, wasAtWork_ = isAtWork_, wasUnasked_ = isUnasked_;
    };

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    static constexpr int glance = 500;          // ms. A user who clicks again sooner has not seen what has come up

    bool DropsClick(QMouseEvent &event);
    bool DropsKey(const QKeyEvent &event);

    struct Press {
        explicit Press(ulong at = 0) : time(at) { since.start(); }
        void Done() { seen = since.elapsed() + glance; }        // its place is gone or covered, or has another meaning
        bool IsTooSoon(ulong next);

        ulong time;                     // by the display's clock
        QElapsedTimer since;
        qint64 seen = 0;                // ms until the user can have seen what it has done; 0: nothing has changed
    };

    static inline QPointer<SecondClickGuard> guard_;
    static inline bool isUnasked_ = false, isAtWork_ = false;
    static inline QElapsedTimer cameUp_;        // since what is unasked can be seen
    QPointer<QWidget> before_, pressed_, typedIn_, typedAt_;
    QPoint place_;                      // where the mouse was pressed
    Press click_, key_;                 // the last ones
    QKeyCombination typed_;             // that key
    std::pair<int, quint64> last_;      // the key that came up, or 0 for one that went down, and when. A finger may stay down until the next one has typed
    bool isClickDropped_ = false, isKeyDropped_ = false, hasClosedBefore_ = false;
};
