#pragma once
#include "controls/lists/treelist.h"
#include "modules/prescriptions/international/presc_edit.h"
#include "tests/support/window/window.h"

// What a prescriber does in the international editor.

inline const char newPrescInt[] = "miPresc;mcNew;vsNew:-1:", prescIntOverview[] = "miPresc;mcOverView;-1:";

inline QWidget &LineInFront(QWidget &editor)
{
    return *editor.findChild<QStackedWidget *>("pnlContainer")->currentWidget();
}

inline bool SearchRegister(QWidget &editor, const QString &text)
{
    Trigger(*editor.findChild<QToolBar *>(), "btnSearch");
    QWidget &search = LineInFront(editor);
    return Type(search, "cbRegister", "Läkemedel") && Type(search, "SearchText", text) && Trigger(search, "btnSearch");
}

inline bool PrescribeArticle(QWidget &editor, const QString &name)         // the first that is found
{
    return SearchRegister(editor, name) && Trigger(editor, "btnPrescribe");
}
