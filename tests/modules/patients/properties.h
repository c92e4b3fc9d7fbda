#pragma once
#include "modules/patients/container_data.h"
#include "modules/patients/patients_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"
#include <QTest>

// Editing a patient's data in his casebook.
constexpr char editCommand[] = "miPatAttribContainer;mcEdit;vsEdit:-1:";

inline bool ShowTab(QWidget &window, const QString &caption)
{
    auto *const tabs = window.findChild<QTabBar *>("tabPropertyes");
    for (int i = 0; i < tabs->count(); ++i)
        if (tabs->tabText(i).remove('*') == caption)
            return tabs->setCurrentIndex(i), true;
    return false;
}

inline QString Tabs(QWidget &window)
{
    QStringList captions;
    const auto *const tabs = window.findChild<QTabBar *>("tabPropertyes");
    for (int i = 0; i < tabs->count(); ++i)
        captions << tabs->tabText(i);
    return captions.join('|');
}

// The page of a tab: several have fields of the same name.
template<class Page> QWidget &On(QWidget &window) { return *window.findChild<Page *>(); }

inline void Leave(QWidget &window, const char *name)       // as Tab does
{
    auto *const field = window.findChild<QWidget *>(name);
    field->setFocus();
    QTest::keyClick(field, Qt::Key_Tab);
    QApplication::processEvents();
}
