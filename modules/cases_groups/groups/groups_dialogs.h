#pragma once
#include "controls/lists/treelist.h"
#include "framework/storedposform.h"
#include "modules/cases_groups/groups/groups_data.h"

class TZvFrameContacts;
class TZVDropDownMonthCalendar;

// The members of a group, or the participants of a meeting, in their editor.
class GroupMemberList {
public:
    GroupMemberList();
    TZVTreeList *const cxMembers;

    const GroupMembers &All() const { return members_; }
    GroupMembers OfKind(GroupMember::Kind kind) const;
    QList<std::pair<QString, UserID>> Users() const;
    bool Has(const GroupMember &member) const;
    void Show(const GroupMembers &members);
    bool AddChosenPatient();                    // false when the user cancels
    void RemoveFocused();

private:
    GroupMembers members_;
};

// Chooses the type of a contact among those of a casebook.
class TZVGroupContact : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVGroupContact(QWidget *owner, CaseBookID caseBook, TermID selected);
    TZvFrameContacts *const ZvFrameContacts1;
    QPlainTextEdit *const memComment;
};

// Chooses one of the unit's current groups; a member stands for his group.
class TAddGroup : public TZVStoredPosForm {
    Q_OBJECT

public:
    TAddGroup(QWidget *owner, int leftOut);
    int GroupID() const;
    QString GroupName() const;
    GroupMembers Members() const { return MembersOf(groups_, GroupID()); }

private:
    const TZVTreeListRow *GroupRow() const;

    TZVTreeList *const cxTLGroups;
    const GroupRows groups_;
};

// Makes a row of dates from a first one and an interval.
class TAppRepeats : public TZVStoredPosForm {
    Q_OBJECT

public:
    TAppRepeats(QWidget *owner, DateTime start);
    const QList<DateTime> &Dates() const { return dates_; }

private:
    void AddDates();
    void ShowDates(int selected);

    QComboBox *const cbType;
    QSpinBox *const spRepeats;
    TZVDropDownMonthCalendar *const dpStartDate;
    QListWidget *const lbDates;
    QPushButton *btnDel;
    QList<DateTime> dates_;
};
