#pragma once
#include "frames/editframe.h"
#include "modules/cases_groups/groups/groups_dialogs.h"

// A group with its members, and where its meetings are written down.
class TfrmGroupsEdit : public EditOf<TreatmentGroup> {
    Q_OBJECT

public:
    explicit TfrmGroupsEdit(QWidget *parent);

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
    void SelectUsers();
    void SelectContact();
    void SetContactType(TermID type);

    GroupMemberList members_;
    QLabel *const lblContact;
    QPushButton *btnRemove_, *btnContact_, *btnClearContact_;
    TermID contactType_;
};
