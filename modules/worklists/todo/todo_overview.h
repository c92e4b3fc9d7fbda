#pragma once
#include "core/session/ask.h"
#include "frames/listof.h"
#include "frames/minis.h"
#include "framework/ofmodule.h"
#include "framework/settingsframe.h"
#include "modules/worklists/todo/todo_data.h"

struct ListedTask : ToDoTask, PatientOfRow {
    int id = 0, priorityOrder = 0, category = 0, attachmentCount = 0;
    PatientID patientID;
    DateTime doneDate;

    static constexpr auto CommonFields() { return std::tuple_cat(ToDoTask::Fields(), PatientFields()); }
    static constexpr auto Fields()
    {
        using T = ListedTask;
        return std::tuple{Field{"ToDoID", &T::id}, Field{"PriorityOrder", &T::priorityOrder}, Field{"CategoryID", &T::category},
                          Field{"AttachmentCount", &T::attachmentCount}, Field{"PatientID", &T::patientID}, Field{"DoneDate", &T::doneDate}};
    }
};

class TfrmToDoOverView : public OfModule<TZVToDoData, ListOf<ListedTask>> {
    Q_OBJECT

public:
    TfrmToDoOverView(QWidget *parent, bool isMyWork);

    void InitFrame() override;
    void PrivateUpdate(int) override { FillCategories(); }
    void DataRowDeleted(TModuleID, DataRowID) override { FillCategories(); }
    void OpenJournal(PartyKey) override { FillPatientFilter(cmbPatientSelect, Module().IsMyWork()); }
    std::optional<bool> CanCopy() override { return CanCopyRow(Current()); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void FillTransferData(const Exchange &records) override;

protected:
    std::vector<ListedTask> Load() override;
    void Preview(const ListedTask &task) override { Module().FillToDoPreview(*PreView, task.id); }
    void Open(const ListedTask &task) override { OpenRow(mcEdit, vsEdit, task); }
    void DeleteRows(const std::vector<ListedTask> &tasks) override;
    bool PrintCard(const ListedTask &task, bool direct) override { return Module().PrintToDo("ToDo_Card1", direct, Ask(&IToDo::GetToDo, task.id)[0]); }
    void PrintList() override;
    void UpdateButtons() override;

private:
    static QList<Column<ListedTask>> Columns(bool isMyWork);
    void FillCategories();

    QComboBox *const cmbPriority, *const cmbCategory, *const cmbPatientSelect;
    QCheckBox *const chkShowDone;
    QRadioButton *const rdoPriority, *const rdoDoneDate;
};

class TfrmToDoMini : public OfModule<TZVToDoData, GridMini> {
    Q_OBJECT

public:
    explicit TfrmToDoMini(QWidget *parent);
    void LoadData() override;
    void NewDataRow() override { OpenFrame(mcEdit, vsNew); }

protected:
    QList<MiniGroup> Load(int limit) override;
};

// Categories are stored as they are added and deleted; only the two choices wait for OK.
class TZVToDoSettingsFrame : public OfModule<TZVToDoData, TZVSettingsFrame> {
    Q_OBJECT

public:
    explicit TZVToDoSettingsFrame(QWidget *parent);
    ~TZVToDoSettingsFrame() override;

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    void FillCategories();
    void UpdateControls();

    QListWidget *const lstCategory;
    QPushButton *const btnDelete;
    QCheckBox *const chkAutoDelete;
    QRadioButton *const rdoAlways, *const rdoQuestion;
    bool categoriesChanged_ = false;
};
