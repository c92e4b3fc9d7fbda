#pragma once
#include "frames/minis.h"

// Of warnings, attentions and dosages the last words can be an exception from the first: a long text goes on in the next rows.
class WholeTextMini : public GridMini {
protected:
    WholeTextMini(QWidget *parent, const QString &caption) : GridMini(parent, caption) { ScrollAll(); }
    QList<MiniGroup> WithWholeTexts(QList<MiniGroup> groups) const;         // the text stands in the last column
    void resizeEvent(QResizeEvent *event) override;
};
