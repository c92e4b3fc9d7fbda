#pragma once
#include "frames/editframe.h"
#include "frames/viewframe.h"
#include "modules/school_health/classes/classadmin_data.h"

// Writes a note about a class, or the next version of one.
class TfrmEditNotes : public EditFrame {
    Q_OBJECT

public:
    explicit TfrmEditNotes(QWidget *parent);

private:
    void FillChoices() override;
    Recordsets NewRows() override { return {Ask(&IClassAdmin::NewClassNote)}; }
    Recordsets LoadRows() override { return {Ask(&IClassAdmin::GetClassNote, params_.note, 0)}; }
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool) override { PostDataRowUpdated(DataRowID(params_.schoolClass.value)); }
    void UpdateButtons() override;
    void LoadClasses();

    ClassNoteParams params_;
    QComboBox *const cboSchool, *const cboSchoolYear, *const cboClass;
    QLineEdit *const txtHeading;
    QPlainTextEdit *const txtNote;
};

// One version of a class note or, for a command without parameters, the school attendance with its row number.
class TfrmClassAdminView : public ViewFrame {
    Q_OBJECT

public:
    explicit TfrmClassAdminView(QWidget *parent);
    void InitFrame() override;

private:
    Recordset ShowRow(int version) override { return TZVClassAdminData::PreviewClassNote(*PreView, params_.note, version); }
    void Edit() override;

    ClassNoteParams params_;
};
