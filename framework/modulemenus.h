#pragma once

// Submenus that gather entries of all modules, below those without a category.
enum MenuCategory { mcaPatAdm = 1, mcaOther, mcaOverView, mcaTracking, mcaCommunication, mcaLinks };

// Says where an entry of a module's menu stands; modules say it again each time they are asked for their menu.
void MoveMenuItemToCategory(QAction *item, MenuCategory category);

// What the modules of the shown container have put into "New" or "Overviews" of the main menu.
class MergedMenu {
public:
    explicit MergedMenu(QMenu *menu = nullptr) : menu_(menu) {}
    ~MergedMenu() { Clear(); }
    Q_DISABLE_COPY_MOVE(MergedMenu)

    void SetMenu(QMenu *menu);
    void Fill(const QList<QMenu *> &moduleMenus);       // in module order
    void Clear();

private:
    QPointer<QMenu> menu_;
    QList<QPointer<QAction>> merged_;
    QList<QPointer<QMenu>> categories_;
};
