#pragma once
#include "controls/richtext/richdocument.h"

// What was copied in another program, as it is seen there. Its plain text knows no look: a dose that is crossed out would be a valid one,
// 10 to the power of 9 would be 109, hidden words would stand there, and each cell of a table on a line of its own.

constexpr char ownRTF[] = "{\\*\\generator ZRK;}";      // the plain text beside it says it all
QByteArray CopiedRTF(const QMimeData &data);
void ReadRTFAsLines(const QByteArray &rtf, RichDocument &document);        // a table has a line for each row, and one tab a column
constexpr char tableRow[] = "TableRow";         // the name of their paragraphs
QString PlainText(const QMimeData &data);       // where a line or page ended by a sign that has no width here: 10 and 5 would be 105
QString CopiedText(const QMimeData &data);
void TellLook(QTextDocument &text);             // by signs, where there will be none

// Reaches a field in front of what is pasted or dropped there, so that its event filters know of it as they know of keys.
class PasteEvent : public QEvent {
public:
    explicit PasteEvent(const QString &words) : QEvent(User), words(words) {}
    const QString words;
};

// For texts that have no look.
class PlainMemo : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void insertFromMimeData(const QMimeData *data) override;
    void dropEvent(QDropEvent *e) override;
};

class PlainLine : public QLineEdit {
public:
    explicit PlainLine(QWidget *parent = nullptr) : QLineEdit(parent) { setMaxLength(std::numeric_limits<int>::max()); }

protected:
    void keyPressEvent(QKeyEvent *e) override;
    void contextMenuEvent(QContextMenuEvent *e) override;
    void mouseReleaseEvent(QMouseEvent *e) override;
    void dropEvent(QDropEvent *e) override;

private:
    void Paste(const QMimeData *copied);
};

// The choice takes other texts as well. Nothing is completed: who types 5 does not mean 50.
void AllowTyping(QComboBox *choice);
