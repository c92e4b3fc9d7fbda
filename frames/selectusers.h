#pragma once
#include "controls/imagelist.h"
#include "core/base/ids.h"

// A user, or what the caller has added to the users.
struct TZVSelectItem {
    enum Kind { User, Extra };

    Kind kind = User;
    int value = 0;                                      // the user's id, or the caller's number
    QString name;
    int imageIndex = -1;                                // of the frame's pictures
    std::any object;                                    // the caller's

    bool IsSame(const TZVSelectItem &other) const { return kind == other.kind && value == other.value; }
};

// The users of a unit, and beside them the selected ones. Set the properties, then call Prepare.
class TframeSelectUsers : public QWidget {
    Q_OBJECT

public:
    explicit TframeSelectUsers(QWidget *parent = nullptr);

    int helpContext = 0;
    bool OnlyUserUnits = true;                          // the user's own units to choose from, or all
    QString SelectMessage;                              // "%s is already in the list"; empty: not a word
    std::function<void(TframeSelectUsers &frame)> OnFillUsers;      // adds items of its own, each time the users are shown

    void SetMultiSelect(bool on);                       // at first on; off: the focused user is the choice
    void SetShowUnits(bool on);                         // at first on; off: the session's unit
    void SetEditable(bool on);                          // at first on
    void SetSelectedCaption(const QString &caption);
    void Prepare();                                     // when it is shown; what was selected stays

    // Valid until the users are filled again; give it a picture at once.
    TZVSelectItem &AddExtraItem(const QString &name, int value);
    TZVSelectItem &AddSelectedExtra(const QString &name, int value, UnitID unit = UnitID(-1));      // beeps when another unit is shown
    int AddImage(const QPixmap &picture);
    void SetSelectedUsers(const QList<std::pair<QString, UserID>> &users);
    QList<TZVSelectItem> GetSelectedUsers() const;

private:
    void FillUsers();
    void ShowSelected();
    void UpdateButtons();
    void SelectFocused();
    void Unselect();
    UnitID ShownUnit() const;
    bool IsSelected(const TZVSelectItem &item) const;

    ImageList images_;
    std::deque<TZVSelectItem> users_, selected_;
    std::map<UnitID, TZVSelectItem> focused_;           // in each unit that was shown
    QComboBox *cmbUnits_;
    QListWidget *lbUsers_, *lbSelected_;
    QLabel *lblSelected_;
    QWidget *pnlSelected_;
    QPushButton *btnSelect_, *btnUnselect_, *btnUnselectAll_;
    bool multiSelect_ = true, showUnits_ = true, editable_ = true;
};
