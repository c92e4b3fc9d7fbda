#pragma once
#include "controls/lists/rowmodel.h"
#include "core/base/moduleid.h"
#include "core/base/record.h"
#include "frames/addresses/addressgroup.h"
#include "framework/usersettings.h"

struct ListedAddress {
    AddressID id;
    QString name, address1, address2;
    int personCount = 0;
    bool active = true;

    static constexpr auto Fields()
    {
        using A = ListedAddress;
        return std::tuple{Field{"AddressID", &A::id}, Field{"Name", &A::name}, Field{"Address1", &A::address1}, Field{"Address2", &A::address2},
                          Field{"PersonCount", &A::personCount}, Field{"Active", &A::active}};
    }
};

// How the user searches for addresses, as far as it is to be remembered.
struct TZVAddressSettings {
    bool savePosOnExit = false, saveSearchOption = false;
    int searchOptionIndex = 0, treeGroupIndex = 0;

    static constexpr auto Fields()
    {
        using S = TZVAddressSettings;
        return std::tuple{Field{"SavePosOnExit", &S::savePosOnExit}, Field{"SaveSearchOption", &S::saveSearchOption},
                          Field{"SearchOptionIndex", &S::searchOptionIndex}, Field{"TreeGroupIndex", &S::treeGroupIndex}};
    }
};

// Do two names sound alike? The letters may be shifted or exchanged by a few places.
bool GuthMatch(const QString &searchText, const QString &name);

// The address book to look through: groups and search on the left, their addresses on the right, below each address its persons.
class TZVAddressListFrame : public QWidget {
    Q_OBJECT

public:
    explicit TZVAddressListFrame(QWidget *parent = nullptr);
    ~TZVAddressListFrame() override;

    // Before InitAddressList
    TModuleID ModuleID = miAddress;                     // the module whose settings are used
    QList<AddressID> AddressFilter;                     // when not empty only these are shown, unless the user wants to see all
    QString FilterCaption;
    void InitAddressList();
    bool IsInitialized() const { return initialized_; }

    void Search(const QString &text);
    void SetSearchOption(int option);                   // 0 standard, 1 full text, 2 GuthMatch
    int GetSearchOptionIndex() const { return searchOption_; }
    void RefreshList();                                 // reads again what is shown
    void Select(AddressID address);                     // none when it is not shown

    AddressID GetSelectedAddressID() const;             // also of a person; none without a row
    int GetSelectedPersonID() const;                    // -1: the address itself
    int GetGroupID() const { return GroupFrame->FocusedGroupID; }

    // The owner places them on its tool bar and in its menus.
    QAction *const ActionSOStandard, *const ActionSOFullText, *const ActionGuthMatch, *const ActionShowInactive;
    QAction *const ActionDeleteAddress, *const ActionRemoveFromGroup, *const ActionAddToGroup;

    QToolButton *MakeAlternatives(const QList<QAction *> &more = {});       // how to search, what is shown

    TZVAddressGroup *const GroupFrame;
    TZVTreeList *const TreeList;

signals:
    void OnAddressSelected(AddressID address, int person);      // when the selection has settled
    void OnAddressActivated();                          // Enter or a double click

private:
    void GroupChanged(TZVTreeListRow *node);
    void LoadGroupList(const TZVTreeListRow *node);
    void FillAddressTree(const std::function<std::vector<ListedAddress>()> &read);
    void LoadPersons(TZVTreeListRow *row);
    void WriteSettings(TRegItem *node) const;
    void UpdateActions();
    void ReportSelection();
    void Delete();
    void RemoveFromGroup();
    void AddToGroup();
    void DropOnGroup(int group);
    QList<AddressID> GetSelectedAddresses() const;

    RowModel<ListedAddress> rows_;
    std::optional<std::vector<ListedAddress>> register_;        // the whole address book, read at the first search
    QList<AddressID> dragged_;
    QWidget *filterBar_;
    QCheckBox *chkShowAll_;
    QTimer settled_;
    int searchOption_ = 0;
    bool initialized_ = false;
    ShownSettings settings_;
};
