#pragma once
#include "frames/editframe.h"
#include "framework/ofmodule.h"
#include "modules/worklists/todo/todo_data.h"

class TfrmAttatchments;
class TZVPatientAddressCard;

// Shows a task, changes one or writes a new one.
class TfrmToDoEdit : public OfModule<TZVToDoData, EditOf<ToDoTask>> {
    Q_OBJECT

public:
    explicit TfrmToDoEdit(QWidget *parent);

    void Print() override { Module().PrintToDo("ToDo_Card1", false, rows.first()); }
    void PrivateUpdate(int) override { FillChoices(); }
    void NewLinks() override;
    void PasteLinks() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void UpdateButtons() override;
    void SaveAndClose() override;

private:
    void SetPatient(PatientID patient);
    void btnAddPatientClick();
    void btnRemoveClick();

    QCheckBox *const chkDon;
    TZVDropDownMonthCalendar *const edtDoneDate;
    TZVPatientAddressCard *const ZVPatientAddressCard1;
    QPushButton *const btnAddPatient, *const btnRemove;
    TfrmAttatchments *const frmAttatchments1;           // knows the task's patient
    QComboBox *const cmbCategory;
};
