#pragma once
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/recordheader.h"
#include "frames/editframebase.h"
#include "modules/record/recordmodule.h"

// The editor of a record module: it opens a stored record, a new one or several, or copies of others; it saves, signs and asks.
// The recordset is what is edited; the form shows its current row. Modules derive from RecordEdit below.
class RecordEditBase : public EditFrameBase {
    Q_OBJECT

public:
    void InitFrame() override;
    bool Save() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

protected:
    RecordEditBase(QWidget *parent, const QString &newCaption, const QString &editCaption);

    RecordModuleBase &Module() const { return *static_cast<RecordModuleBase *>(GetDataModule()); }

    // In the constructor
    void SetForm(QWidget *page, const QList<QAction *> &tools = {});        // ui::page(...); the tools stand behind Sign
    static QScrollArea *Halves(QWidget *left, QWidget *right);              // a page: what is offered, and what was picked
    bool picksRecords = false;                          // a new editor has no record until the user picks one
    TZVTreeList *SourceList(const char *name);          // names to pick from

    // Hooks, in the order in which they run.
    // Opening: FillChoices, Prepare, ShowRecord, UpdateButtons; for each copied record AddCopy comes after that.
    // Each change by the user: StoreInputs, UpdateButtons.
    // Save: StoreInputs; for each record ShowRecord and MayBeSaved; StoreRows, Announce (new records only). The editor goes on with what is
    // stored (Prepare, ShowRecord), and then come Stored, SendStored and PrintStored.
    virtual void FillChoices() {}                       // registers and terms
    virtual void Prepare(RecordRows &opened) {}         // an editor whose rows are not simply the stored ones adds its own fields and rows
    virtual void ShowRecord() = 0;                      // the current row, also its empty fields; none when nothing is picked
    virtual void AddCopy(const RecordRows &source);     // a stored record is repeated among the new ones
    virtual void StoreInputs() = 0;                     // the fields into the current row
    virtual bool MayBeSaved() { return true; }          // false: the user was told why
    virtual DataRowID StoreRows() { return Module().SaveRows(rows); }       // answers the first of the stored records
    virtual void Announce(DataRowID first) { PostDataRowNew(first); }       // once for all new records
    virtual void Stored(DataRowID first) {}             // what may fail now without the record being stored twice
    void UpdateButtons() override;                      // an override calls this first

    // Several new records in one editor
    void AddRecord();                                   // a blank one, which is then shown
    void RemoveRecord();                                // the one that is shown; without any the editor is unchanged
    void ShowRecordNo(int number);                      // from 1
    void ShowAll();                                     // after rows have come or gone

    void LoadRecord(int version);                       // of dataRowID; -1: the newest
    void RecordChanged();
    virtual void Sign();
    void WriteHeads();                                  // owner, day and unit, as a save would store them now

    RecordRows rows;
    TfrmNotatInfo *const frmNotatInfo1;

    // For RecordEdit
    virtual void ApplySizes() = 0;
    virtual bool IsBlank() const = 0;                   // nothing was written into the current row, or below it
    virtual void ShowInList(TZVTreeListRow &row) const = 0;         // the current row, and below it what belongs to it
    TZVTreeList *MakeList(const char *name);
    void MakePickForm(QLayout *offered, const ui::Item &picked, QPushButton *remove, QLayout *details, std::function<void(const TZVTreeListRow &)> pick);
    QWidget *MakeNewRecords(TZVTreeList *list, const char *btnNew, const char *btnDelete);

private:
    void StartNew();
    void GoOnWith(DataRowID id);
    void TakeRepeated();
    TZVTreeListRow *ListRow() const;                    // of the current row
    void ShowCurrent();

    const QString newCaption_, editCaption_;
    TZVTreeList *list_ = nullptr, *source_ = nullptr;
    QPushButton *add_, *remove_;
    QWidget *newRecords_ = nullptr, *details_;
};

// R is the record of the data class, unless the rows of the editor have further fields.
template<class DataClass, class R = typename DataClass::Record> class RecordEdit : public RecordEditBase {
protected:
    RecordEdit(QWidget *parent, const QString &newCaption, const QString &editCaption) : RecordEditBase(parent, newCaption, editCaption)
    {
        bind.OnChanged(this, [this] {
            if (IsIdle() && !rows.IsEmpty())
                StoreInputs();
        });
    }

    DataClass &Module() const { return static_cast<DataClass &>(RecordEditBase::Module()); }

    Bind<R> bind;                               // bind("edtText", tr("&Text:"), &Warning::text)
    R record;                                   // whose fields are shown
    void Store()                                // after the module has changed the record itself
    {
        ToRow(record, rows);
        rows.Post();
        RecordChanged();
    }
    // In MayBeSaved: return Refuse(&Warning::text, tr("..."));
    template<class T, class Base> bool Refuse(T Base::*member, const QString &why, TMsgDlgType type = mtError) const
    {
        return bind.Refuse(member, why, type);
    }

    // The list of new records in one editor. NewRecords has buttons for a blank one more and to delete one, and is there for new records
    // only; an editor whose records are picked places its list itself and calls AddRecord, then changes 'record' and calls Store.
    ui::Item NewRecords(const QString &caption, const QList<Column<R>> &columns, const char *btnNew, const char *btnDelete)
    {
        return ui::line(caption, MakeNewRecords(RecordList("TreeList", columns), btnNew, btnDelete));
    }
    TZVTreeList *RecordList(const char *name, const QList<Column<R>> &columns)
    {
        TZVTreeList *const list = MakeList(name);
        AddColumns(list, columns);
        return list;
    }
    // Left what is offered, with the SourceList; right the RecordList of those that were picked, and the fields of the one that is shown.
    // "Add", a double click and Enter give a new record, which 'fill' writes; 'remove' and Delete take the shown one away.
    void SetPickForm(QLayout *offered, const ui::Item &picked, QPushButton *remove, QLayout *details, std::function<void(const TZVTreeListRow &)> fill)
    {
        MakePickForm(offered, picked, remove, details, [this, fill = std::move(fill)](const TZVTreeListRow &source) {
            AddRecord();
            fill(source);
            Store();
            ShowRecord();
        });
    }

    void ShowRecord() override
    {
        if (rows.IsEmpty())
            record = R();
        else if constexpr (std::is_same_v<R, typename DataClass::Record>)
            record = std::move(Module().Read(rows)[rows.RecNo() - 1]);
        else
            record = FromRow<R>(rows);
        bind.Show(record);
    }
    void StoreInputs() override
    {
        bind.Read(record);
        Store();
    }
    void ApplySizes() override { bind.ApplySizes(rows); }
    bool IsBlank() const override { return HasSameFields(FromRow<R>(rows), R()) && std::ranges::all_of(rows.children, &Recordset::IsEmpty); }
    void ShowInList(TZVTreeListRow &row) const override
    {
        const R shown = FromRow<R>(rows);
        for (int i = 0; i < columns_.size(); ++i)
            row.GetCell(i)->SetText(columns_[i].text(shown));
    }

private:
    void AddColumns(TZVTreeList *list, const QList<Column<R>> &columns)
    {
        columns_ = columns;
        for (const Column<R> &column : columns)
            list->AddColumn(column.caption, column.width).SetAutoWidth(column.autoWidth);
    }
    QList<Column<R>> columns_;
};
