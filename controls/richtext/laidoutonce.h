#pragma once

// While it lives the text is not laid out: done after each cell, a table of a hundred rows takes seconds. A table that is made meanwhile
// is found among the text's tables only afterwards.
class LaidOutOnce {
public:
    explicit LaidOutOnce(QTextDocument *text) : text_(text) { text_.beginEditBlock(); }
    ~LaidOutOnce() { text_.endEditBlock(); }
    Q_DISABLE_COPY_MOVE(LaidOutOnce)

private:
    QTextCursor text_;
};
