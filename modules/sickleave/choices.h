#pragma once
#include "controls/layout.h"

// Radio buttons that stand for the numbers of a form.
class NumberedChoices : public QButtonGroup {
public:
    using QButtonGroup::QButtonGroup;

    QRadioButton *Add(int number, const char *name, const QString &caption)
    {
        auto *const choice = ui::MakeField<QRadioButton>(name, caption);
        addButton(choice, number);
        return choice;
    }
    void Choose(int number)         // an unknown one changes nothing
    {
        if (QAbstractButton *const choice = button(number))
            choice->setChecked(true);
    }
};

// A list of texts with a tick each.
inline QListWidget *MakeTickList(const char *name, const QStringList &texts = {})
{
    auto *const list = new QListWidget;
    list->setObjectName(name);
    list->addItems(texts);
    for (int i = 0; i < list->count(); ++i)
        list->item(i)->setCheckState(Qt::Unchecked);
    list->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    return list;
}
