#pragma once

namespace ui {
// A widget for a layout where only a widget can stand: the page of a tab, the half of a splitter. With a margin all sides get it.
inline QWidget *pane(QLayout *contents, int margin = -1)
{
    auto *const pane = new QWidget;
    pane->setLayout(contents);
    if (margin >= 0)
        contents->setContentsMargins(margin, margin, margin, margin);
    return pane;
}
}
