#pragma once
#include "controls/lists/treelist.h"
#include "framework/storedposform.h"

enum AddressNodeKind { anFind, anSystem, anUnit, anUser, anSearch, anGroup };

// The groups of the address book: those of everybody, of the unit and of the user. Above them the user can search in the whole book.
class TZVAddressGroup : public QWidget {
    Q_OBJECT

public:
    explicit TZVAddressGroup(QWidget *parent = nullptr);

    // Before Rebuild
    bool ShowFind = true;
    bool ShowAllKinds = true;                           // also the kinds that the user may not edit

    void Rebuild();
    void LoadAllGroups();
    bool SelectGroup(int group);                        // false when there is none with this id

    static constexpr int searchGroupID = -5;
    int FocusedGroupID = -1;                            // below -1 the root of a kind, or the search
    QString SearchText;
    TZVTreeListRow *GetFocusedNode() const { return TreeList->GetFocusedRow(); }
    static AddressNodeKind GetNodeKind(const TZVTreeListRow *node) { return AddressNodeKind(node->GetTag()); }
    static int GetNodeGroupID(const TZVTreeListRow *node) { return node ? node->GetData() : -1; }
    static bool IsSearchNode(const TZVTreeListRow *node) { return node && GetNodeKind(node) == anSearch; }
    static bool CanEditGroupKind(AddressNodeKind kind);
    static bool CanEditGroupOfNode(const TZVTreeListRow *node);         // addresses can be put into it

    TZVTreeList *const TreeList;

signals:
    void OnGroupChanged(TZVTreeListRow *node);
    void OnSearchTextChange(const QString &text);
    void OnSearchDone();                                // Enter behind the text
    void OnDropOnGroup(int group);

private:
    void BuildRootNodes();
    void AddRoot(AddressNodeKind kind, const QString &caption, int image);
    void LoadGroups(TZVTreeListRow &root);
    void ShowSearchField();
    void UpdateTabStops();
    bool eventFilter(QObject *field, QEvent *event) override;

    QPointer<QLineEdit> edtSearch_;
    int updates_ = 0;
};

// Lets the user choose a group, among those to which the user may add addresses.
class TZVAddAddressToGroup : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVAddAddressToGroup(QWidget *owner);
    int ChosenGroupID = -1;                             // after OK
};
