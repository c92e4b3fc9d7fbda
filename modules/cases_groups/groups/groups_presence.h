#pragma once
#include "controls/previewslide.h"
#include "frames/editframe.h"
#include "modules/cases_groups/groups/groups_dialogs.h"

// A contact or a procedure that is to be written into the casebooks.
struct TZVDataRec {
    TModuleID module = miContact;
    QString name, comment;
    TermID contactType;
    QString code;                               // of a procedure, with its register
    int measureListID = 0;
};

// Who came to a meeting, and what it writes into the casebook of each patient who is marked for data.
class TfrmGroupsPresDataEdit : public EditFrame {
    Q_OBJECT

public:
    explicit TfrmGroupsPresDataEdit(QWidget *parent);
    void TogglePreView() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

protected:
    Recordsets NewRows() override { return LoadRows(); }
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &) override {}
    std::optional<RowKey> StoreRows(const Recordsets &) override;
    void Announce(bool isNew) override;
    void UpdateButtons() override;

private:
    GroupMeeting ReadMeeting() const;
    QWidget *ParticipantsBox();
    QWidget *DataBox();
    void LoadCaseBook();
    void ShowWritten();
    void Mark(std::initializer_list<int> columns, bool on);
    QList<PatientID> MarkedForData() const;
    bool AgreesToAnother(TModuleID module);      // entry of the patients who have one
    template<class ID> QList<ID> Attending(GroupMember::Kind kind, Recordset stored) const;
    void UpdatePreview();

    static QString GetDataCaption(int module);
    void ShowData(int focus);
    int FocusedEntry() const;                   // a comment line stands for its entry; -1 for a header
    void EditEntry(TModuleID module, int place);            // -1: a new one
    bool EditContact(TZVDataRec &entry);
    bool EditProcedure(TZVDataRec &entry);
    void DeleteEntries();
    void SaveData(TModuleID module);

    TZVTreeList *const cxMembers, *const cxData;
    QLabel *const lblAppo, *const lblCaseBookName;
    QComboBox *const cbxDataMod;
    QWidget *const previews_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QPushButton *btnOpenData, *btnEdit, *btnDelete;
    std::optional<GroupMeeting> meeting_;
    GroupMembers members_;
    std::vector<TZVDataRec> entries_;
    Recordset written_;                         // of this meeting in the casebooks, when the user was asked about it
    CaseBookID caseBook_;                       // none: only the attendance is kept
    bool useTime_ = false;
    TermID usualContact_;
};
