#pragma once
#include "frames/linkededit.h"
#include "framework/ofmodule.h"
#include "modules/worklists/todo/todo_data.h"

class TZVPatientAddressCard;

// Shows a task, changes one or writes a new one.
class TfrmToDoEdit : public OfModule<TZVToDoData, LinkedEdit<ToDoTask, &ToDoTask::description>> {
    Q_OBJECT

public:
    explicit TfrmToDoEdit(QWidget *parent);

    void Print() override { Module().PrintToDo("ToDo_Card1", false, rows.first()); }
    void PrivateUpdate(int) override { FillChoices(); }
    void PasteLinks(const TZVDataRowLinkList &links) override
    {
        OfModule::PasteLinks(links);
        DataChanged();
    }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    void SetPatient(PatientID patient) override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void UpdateButtons() override;
    void SaveAndClose() override;

private:
    void btnAddPatientClick();
    void btnRemoveClick();

    QCheckBox *const chkDon;
    TZVDropDownMonthCalendar *const edtDoneDate;
    TZVPatientAddressCard *const ZVPatientAddressCard1;
    QPushButton *const btnAddPatient, *const btnRemove;
    QComboBox *const cmbCategory;
};
