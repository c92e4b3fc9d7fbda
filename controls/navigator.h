#pragma once
#include "core/base/moduleid.h"

// Groups that the container makes and modules put their items under. The first two and the two before "Economy" stand only in "My work".
enum NavigatorGroup {
    ngEconomyDk = 125,
    ngAdministration = 1001, ngWebLinks, ngOverviews, ngCommonOverviews, ngPrivateOverviews,
    ngPatient,                  // items of a patient outside the casebook proper
    ngCasebook, ngOther, ngCommunication, ngTracking,
};

// A group (with a key) or an item of a module.
class TZVNavigatorItem : public QTreeWidgetItem {
public:
    int GetKey() const { return key_; }                 // -1 for an item
    int GetModuleID() const { return module_; }
    int GetValue() const { return value_; }             // -1 for none
    QString GetCaption() const { return text(0); }
    bool HasMainAction() const { return main_; }
    bool HasNewAction() const { return new_; }
    QAction *GetMainAction() const { return main_; }
    bool IsClosed() const { return main_ && !main_->isEnabled(); }      // the user may not open it; the hint of the action says why
    void ExecuteMainAction() { Execute(main_); }
    void ExecuteNewAction() { Execute(new_); }
    void AddLinkedModule(int module) { linked_ << module; }     // highlighted as well when a frame of that module is in front
    // Where one module has several items, the property "command" of each main action tells which frame it opens.
    bool BelongsTo(int module, const QString &command) const;

private:
    friend class TZVCustomTreeNavigator;
    explicit TZVNavigatorItem(const QString &caption) : QTreeWidgetItem({caption}) {}
    void Execute(QPointer<QAction> action);
    int key_ = -1, module_ = 0, value_ = -1;
    QPointer<QAction> main_, new_;
    QSet<int> linked_;
};

// The tree of module items at the left of each container. A click selects an item or opens a group; a double click or Enter runs it.
class TZVCustomTreeNavigator : public QTreeWidget {
    Q_OBJECT
public:
    explicit TZVCustomTreeNavigator(QWidget *parent = nullptr);

    // Nothing is added, and nullptr returned, without a group of that key. An empty caption takes that of the main action.
    TZVNavigatorItem *AddModuleItem(int group, int module, QAction *newAction, int value, QAction *mainAction, const QString &caption = {});
    TZVNavigatorItem *AddModuleItem(int group, const QString &module, QAction *newAction, int value, QAction *mainAction, const QString &caption = {})
    {
        return AddModuleItem(group, ModuleIDFromName(module), newAction, value, mainAction, caption);
    }
    TZVNavigatorItem *AddModuleChildItem(TZVNavigatorItem *parent, int module, QAction *newAction, int value, QAction *mainAction, const QString &caption = {});
    TZVNavigatorItem *AddGroup(const QString &caption, int key) { return AddChildGroup(nullptr, caption, key); }
    TZVNavigatorItem *AddChildGroup(TZVNavigatorItem *node, const QString &caption, int key);       // nullptr when the key exists
    TZVNavigatorItem *FindNode(int key, int value = -1) const;      // the group, or the item with that value below it
    void SortItems();                                               // by caption, below every node
    TZVNavigatorItem *GetSelected() const;
    void ShowActiveModule(int module, const QString &command = {});        // the module of the frame in front, and the command that has opened it
    void SetFontSize(int points);
    void SetTextColor(const QColor &color);                         // the title colour of the workspace

signals:
    void ContextPopup(TZVNavigatorItem *item, const QPoint &at);    // in screen coordinates

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void drawRow(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    void Open(TZVNavigatorItem &item);
    TZVNavigatorItem *Add(TZVNavigatorItem *parent, int module, QAction *newAction, int value, QAction *mainAction, const QString &caption);
    QColor textColor_;
    int active_ = 0;
    QString activeCommand_;
};

// Key -1: every item of the module.
void DeleteNavigatorItems(TZVCustomTreeNavigator *navigator, int module, int key);
