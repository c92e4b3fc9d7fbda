#pragma once
#include "controls/findtyped.h"
#include "core/base/guarded.h"

// A list from which Enter takes what letters have found. Of a word that begins no entry Qt keeps the one that it came closest to, and a message went
// to Siv when Strand was typed. Here such a word takes none, as in a TZVTreeList.
class PickList : public QListWidget {
public:
    PickList() { on(this, &QListWidget::itemChanged, this, [this] { word_.clear(); }); }       // after 1 is ticked, 2 is not 12
    int Find(const QString &word, int from = 0) const { return FindTyped(word, from, count(), [this](int row) { return item(row)->text(); }); }

protected:
    virtual bool GoesOn(const QString &word) const { return word.size() > 1 && typed_.elapsed() < QApplication::keyboardInputInterval(); }
    void keyboardSearch(const QString &text) override
    {
        const bool goesOn = GoesOn(word_ + text);
        if (!goesOn && text == " ")
            return;
        word_ = goesOn ? word_ + text : text;
        typed_.start();
        const bool isNext = word_.count(text, Qt::CaseInsensitive) == word_.size();        // the first letter, or the same again
        const int found = Find(word_, currentRow() + isNext);
        setCurrentRow(found < 0 && isNext ? Find(text, currentRow() + 1) : found);
    }
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Backspace)
            word_.chop(1);
        QListWidget::keyPressEvent(event);
    }

    QString word_;

private:
    QElapsedTimer typed_;
};
