#pragma once
#include "framework/storedposform.h"
#include "modules/cases_groups/groups/groups_data.h"

class TZVTreeList;

// Prints the time of a meeting for each of the chosen patients; in a casebook for its patient alone.
class TZVAppCards : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVAppCards(QWidget *owner, TZVParty *party);
    bool Prepare(int meeting);                  // false: there is nobody to print for, and the user knows

private:
    void Mark(bool on);
    void PrintCards(const QString &cardComment);

    TZVParty *const party_;
    QLabel *const lblGroup, *const lblAppo;
    TZVTreeList *const cxMembers;
    QPushButton *btnMarkAll, *btnUnMarkAll;
    std::optional<GroupMeeting> meeting_;
    TreatmentGroup group_;
};
