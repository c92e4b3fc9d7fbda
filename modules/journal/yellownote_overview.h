#pragma once
#include "frames/editframe.h"
#include "frames/listof.h"
#include "modules/journal/yellownote_data.h"

class TfrmYellowNoteOverView : public ListOf<YellowNote> {
    Q_OBJECT

public:
    TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes);

protected:
    std::vector<YellowNote> Load() override { return FromRows<YellowNote>(notes_.GetNotes()); }
    void Preview(const YellowNote &note) override { notes_.FillPreview(*PreView, note.id); }
    void Open(const YellowNote &note) override;
    void DeleteRows(const std::vector<YellowNote> &notes) override;
    bool PrintCard(const YellowNote &note, bool direct) override { return notes_.PrintNotes("YellowNote_Card1", direct, notes_.GetNote(note.id)); }
    void PrintList() override { notes_.PrintNotes("YellowNote_List1", false, notes_.GetNotes()); }
    void UpdateButtons() override;

private:
    static QList<Column<YellowNote>> Columns();

    TZVYellowNoteData &notes_;
};

// Shows a note, changes one or writes a new one.
class TfrmYellowNoteEdit : public EditFrame {
    Q_OBJECT

public:
    TfrmYellowNoteEdit(QWidget *parent, TZVYellowNoteData &notes);

    void Print() override;
    void LoadUserSettings(TRegItem *settings) override;

protected:
    Recordsets NewRows() override { return {notes_.NewNote()}; }
    Recordsets LoadRows() override { return {notes_.GetNote(key.Number())}; }
    void ShowRows() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override { return notes_.SaveNotes(copies.first()); }

private:
    TZVYellowNoteData &notes_;
    TfrmPreViewRich *const preview_;
    QPlainTextEdit *const memText;
    QRadioButton *const rdoUnit, *const rdoJournal;
};
