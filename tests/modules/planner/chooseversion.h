#pragma once
#include "controls/popup.h"
#include <QTest>

// In the version line of a view.
inline void ChooseVersion(QWidget &view, int version)
{
    auto *const label = view.findChild<TZVDropFormLabel *>("lblVersion");
    label->DropDown();
    auto *const list = qobject_cast<QTreeWidget *>(label->GetPopUp()->GetContents());
    list->setCurrentItem(list->findItems(QString::number(version), Qt::MatchExactly).first());
    QTest::keyClick(list, Qt::Key_Return);
}
