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

inline bool SearchRegister(QWidget &editor, const QString &text)         // and chooses the first that is found
{
    Trigger(*editor.findChild<QToolBar *>(), "btnSearch");
    QWidget &search = LineInFront(editor);
    const bool isFound = Type(search, "cbRegister", "Läkemedel") && Type(search, "SearchText", text) && Trigger(search, "btnSearch");
    search.findChild<TZVTreeList *>("cxTreeList")->SelectFirstRow();
    return isFound;
}

inline bool PrescribeArticle(QWidget &editor, const QString &name)
{
    return SearchRegister(editor, name) && Trigger(editor, "btnPrescribe") && Type(LineInFront(editor), "edtDosage", "1x1");
}
