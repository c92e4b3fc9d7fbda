#pragma once
#include "modules/journal/keywordedit.h"
#include <QTest>

// An editor whose owner knows two keywords with values.
class Editor : public TZVKeyWordRVEdit {
public:
    Editor()
    {
        KeywordTagStrings = NoteTagStrings;
        OnGetKeywordProp = [this](TParagraph &para, const QList<TKeywordParent> &parents, TKeywordProperties &prop) {
            ++askedKeywords;
            lastParents.clear();
            for (const TKeywordParent &parent : parents)
                lastParents << parent.Keyword + "#" + QString::number(parent.TermID);
            if (fails)
                throw Error("No answer");
            const int term = para.Keyword == "Smärta" ? 1103 : para.Keyword == "Temp" ? 1105 : 0;
            prop = term ? TKeywordProperties{kvtCustom, term} : TKeywordProperties{kvtNone, -std::abs(prop.TermID)};
        };
        OnIsValidValue = [this](TParagraph &para, const QString &text, bool &isValid) {
            ++askedValues;
            isValid = para.Keyword == "Smärta" ? text == "Lätt" || text == "Svår" : QRegularExpression("^\\d+$").match(text).hasMatch();
        };
        resize(600, 400);
        show();
        setFocus();
    }

    // "\t" Tab, "\n" Enter, "\v" Shift+Enter, "\b" Backspace, "<" and ">" the arrows, "^" Ctrl+Z, "~" Ctrl+Shift+Z; all else is typed
    void Press(const QString &keys)
    {
        for (QChar c : keys) {
            const int place = int(QString("\t\n\v\b<>^~").indexOf(c));
            if (place < 0)
                Send(c);
            else
                QTest::keyClick(RichViewEdit, std::array{Qt::Key_Tab, Qt::Key_Return, Qt::Key_Return, Qt::Key_Backspace, Qt::Key_Left, Qt::Key_Right, Qt::Key_Z, Qt::Key_Z}[place],
                                place == 2 ? Qt::ShiftModifier : place == 6 ? Qt::ControlModifier : place == 7 ? Qt::ControlModifier | Qt::ShiftModifier : Qt::NoModifier);
        }
    }

    // Paragraphs between "/", each item with the number of its style and its term: "Smärta:1#1103 \t:0 Lätt:2"
    QString Look() const
    {
        QStringList out;
        for (const RichItem &item : RichViewEdit->Items()) {
            out << (item.paraStart && !out.isEmpty() ? "/ " : item.lineBreak ? "\\n" : "") + (item.kind == RichItem::Tab ? QString("\\t") : item.text) + ":"
                       + QString::number(item.style) + (item.tag ? "#" + QString::number(item.tag) : QString());
            if (item.paraStart && item.para != ParaLevel(item))
                out << "!" + QString::number(item.para);
        }
        return out.join(" ");
    }
    QString Text() const { return RichViewEdit->toPlainText(); }

    int askedKeywords = 0, askedValues = 0;
    bool fails = false;
    QStringList lastParents;

private:
    int ParaLevel(const RichItem &item) const { return GetLevel(RichViewEdit->document()->findBlock(item.position).blockNumber()); }
    void Send(QChar c)
    {
        QKeyEvent press(QEvent::KeyPress, 0, {}, QString(c)), release(QEvent::KeyRelease, 0, {}, QString(c));
        QApplication::sendEvent(RichViewEdit, &press);
        QApplication::sendEvent(RichViewEdit, &release);
    }
};
