#pragma once
#include "controls/lists/rowmodel.h"
#include "frames/listframe.h"
#include "framework/toolframe.h"
#include "modules/journal/yellownote_data.h"

class TfrmYellowNoteOverView : public ListFrame {
    Q_OBJECT

public:
    TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes);

    void Print() override;
    void UpdateRichView(TModuleID sender) override;

protected:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;

private:
    TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes, TfrmPreViewRich *preview);
    static QList<Column<YellowNote>> Columns();
    void Open(TViewState state);
    void Delete();

    TZVYellowNoteData &notes_;
    TfrmPreViewRich *const preview_;
    RowModel<YellowNote> rows_;
};

// Shows a note, changes one or writes a new one.
class TfrmYellowNoteEdit : public TZVToolFrame {
    Q_OBJECT

public:
    TfrmYellowNoteEdit(QWidget *parent, TZVYellowNoteData &notes);

    void InitFrame() override;
    void Print() override;
    bool Save() override;
    void DataChanged() override;
    void DataSaved() override;
    void WorkForChanged() override { UpdateButtons(); }
    void LoadUserSettings(TRegItem *settings) override;

private:
    void ShowNote();
    void UpdateButtons();

    TZVYellowNoteData &notes_;
    Recordset note_;
    QAction *const btnSave, *const btnEdit;
    QStackedWidget *const pages_;
    TfrmPreViewRich *const preview_;
    QPlainTextEdit *const memText;
    QRadioButton *const rdoUnit, *const rdoJournal;
};
