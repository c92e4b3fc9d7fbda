#pragma once
#include "frames/editframe.h"
#include "modules/cases_groups/groups/groups_dialogs.h"

class TZVTimePicker;

// One date of a meeting; each is stored as a meeting of its own.
struct TGrAppRec {
    DateTime start;
    int duration = 60;                          // minutes
    QString description, comment;

    DateTime End() const { return start.AddMinutes(duration); }
};

// Books a meeting of a group, a new one on several dates at once, and shows who is taken then.
class TfrmGroupsAppEdit : public EditFrame {
    Q_OBJECT

public:
    explicit TfrmGroupsAppEdit(QWidget *parent);
    QString BuildBookingQuery() const;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;
    void UpdateButtons() override;

private:
    void ListOccurrences(int focus);
    void ShowOccurrence();
    void StoreOccurrence();
    void Repeat();
    void SelectUsers();
    void AddGroup();
    void ListGroup(int id, const QString &name);
    void Changed();                             // who takes part, or when
    void CheckBookings();
    void MarkBooked();
    Recordset BookedRows(Recordset booked) const;

    GroupMemberList members_;
    QLineEdit *const edtAppDescr;
    TZVDropDownMonthCalendar *const dpStartDate;
    TZVTimePicker *const tpStartTime;
    QSpinBox *const spDuration;
    QPlainTextEdit *const memAppMemo;
    TZVTreeList *const cxRepeats;
    QListWidget *const lbGroups;
    QGroupBox *box_, *participants_;
    QPushButton *BtnRemoveRep, *btnRemove, *btnRemoveGroup;
    std::vector<TGrAppRec> occurrences_;
    int shown_ = 0, creator_ = 0;
    Recordset resources_, taken_;
};
