#include "framework/modulemenus.h"

namespace {
const char categoryProperty[] = "menuCategory";

QString CategoryCaption(int category)
{
    switch (category) {
    case mcaPatAdm: return QCoreApplication::translate("ModuleMenus", "Patient administration");
    case mcaOther: return QCoreApplication::translate("ModuleMenus", "Other");
    case mcaOverView: return QCoreApplication::translate("ModuleMenus", "Overviews");
    case mcaTracking: return QCoreApplication::translate("ModuleMenus", "Tracking");
    case mcaCommunication: return QCoreApplication::translate("ModuleMenus", "Communication");
    default: return QCoreApplication::translate("ModuleMenus", "Links");
    }
}
}

void MoveMenuItemToCategory(QAction *item, MenuCategory category)
{
    item->setProperty(categoryProperty, int(category));
}

void MergedMenu::SetMenu(QMenu *menu)
{
    Clear();
    menu_ = menu;
}

void MergedMenu::Clear()
{
    for (const auto &action : std::exchange(merged_, {}))
        if (menu_ && action)
            menu_->removeAction(action);
    for (const auto &category : std::exchange(categories_, {}))
        delete category;
}

void MergedMenu::Fill(const QList<QMenu *> &moduleMenus)
{
    Clear();
    if (!menu_)
        return;
    std::map<int, QMenu *> categories;
    for (const QMenu *const from : moduleMenus)
        for (QAction *const action : from->actions()) {
            const int category = action->property(categoryProperty).toInt();
            if (!category) {
                menu_->addAction(action);
                merged_ << action;
                continue;
            }
            QMenu *&submenu = categories[category];
            if (!submenu)
                categories_ << (submenu = new QMenu(CategoryCaption(category), menu_));
            submenu->addAction(action);
        }
    for (const auto &[category, submenu] : categories) {
        menu_->addMenu(submenu);
        merged_ << submenu->menuAction();
    }
}
