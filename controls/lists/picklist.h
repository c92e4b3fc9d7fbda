#pragma once
#include "core/base/guarded.h"

// A list from which Enter takes what letters have found. Of a word that begins no entry Qt keeps the one that it came closest to, and a message went
// to Siv when Strand was typed. Here such a word takes none, as in a TZVTreeList.
class PickList : public QListWidget {
public:
    PickList() { on(this, &QListWidget::itemChanged, this, [this] { typed_.invalidate(); }); }       // after 1 is ticked, 2 is not 12

protected:
    void keyboardSearch(const QString &text) override
    {
        const bool goesOn = typed_.isValid() && typed_.elapsed() < QApplication::keyboardInputInterval();
        word_ = goesOn ? word_ + text : text;
        typed_.start();
        if (!goesOn)
            QListWidget::keyboardSearch({});            // ends the word of Qt, which goes to the next entry
        QListWidget::keyboardSearch(text);
        for (const Qt::MatchFlag how : {Qt::MatchFixedString, Qt::MatchExactly})        // "Anti-c" is no "Anti-C", and no longer name that begins so
            if (const QList<QListWidgetItem *> named = findItems(word_, how); !named.isEmpty())
                setCurrentItem(named.first());
        const bool isNext = word_.count(word_.left(1), Qt::CaseInsensitive) == word_.size();       // the same letter again
        if (currentItem() && !currentItem()->text().startsWith(isNext ? word_.left(1) : word_, Qt::CaseInsensitive))
            selectionModel()->clear();
    }

private:
    QString word_;
    QElapsedTimer typed_;
};
