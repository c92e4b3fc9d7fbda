#pragma once
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/secondclick.h"
#include "core/base/record.h"
#include "framework/moduleframe.h"

// Terms that were not chosen are stored as null.
inline void ClearZeros(Recordset &row, const QList<const char *> &fields)
{
    for (const char *const field : fields)
        if (!row.IsNull(field) && row.Int(field) <= 0)
            row.Clear(field);
}

// A row of a page that edits several; its place among them tells which one it is, for new ones have no number yet.
struct EditedRow {
    int place = 0;
};

// A page with a list of rows and the fields of the chosen one. The page below it is a TZVModuleFrame that has
//     bool Changed();         // by the user, who may go on; false while the page is filled
template<class R, class Page> class RowsPage : public Page {
protected:
    RowsPage(QWidget *parent, const QString &caption, int help, const char *listName, const QList<Column<R>> &columns)
        : Page(parent, caption, help), list(new TZVTreeList), model(list, columns, &R::place)
    {
        list->setObjectName(listName);
        list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);        // what is spare stays below the fields
        list->SubTreeList->SetSortByHeader(false);
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
            if (this->IsIdle())
                ShowRow();
        });
        bind.OnChanged(this, [this] {
            if (!HasRow() || !this->Changed())
                return;
            const R before = record;
            bind.Read(record);
            RowRead(before);
            WriteRow();
        });
    }

    TZVTreeList *const list;
    RowModel<R> model;
    Bind<R> bind;
    Recordset rows;                                     // as far as the list has them
    R record;                                           // the chosen one

    bool HasRow() const { return model.Current(); }
    virtual void FillChoices() {}                       // for the record, before it is shown
    virtual void RowRead(const R &before) {}            // the record has what stands in the fields
    virtual void RowShown() {}                          // another row, or another state of it; which fields are enabled

    void ShowRows(int chosen = 0)                       // -1: the last
    {
        FillList();
        {
            const Busy busy(this);
            if (const int count = list->GetRowCount())
                list->SetSelectedRow(chosen < 0 ? count - 1 : std::min(chosen, count - 1));
        }
        ShowRow();
    }
    void WriteRow()                                     // after the page has changed the record
    {
        ToRow(record, rows);
        if constexpr (requires { R::Terms(); })
            ClearZeros(rows, R::Terms());
        rows.Post();
        FillList();
        RowShown();
    }
    void AddRow(const R &added)
    {
        rows.Append();
        ToRow(added, rows);
        rows.Post();
        ShowRows(-1);
    }
    void DeleteRow()
    {
        if (!HasRow() || !this->Changed())
            return;
        const int place = record.place;
        rows.Delete();
        SecondClickGuard::CommandDone();
        ShowRows(place);
    }
    void ShowRow()
    {
        const Busy busy(this);
        const R *const chosen = model.Current();
        record = chosen ? *chosen : R();
        if (chosen)
            rows.MoveTo(record.place + 1);
        FillChoices();
        bind.Show(record);
        RowShown();
    }

private:
    void FillList()
    {
        const Busy busy(this);
        std::vector<R> records = FromRows<R>(rows);
        for (int i = 0; i < int(records.size()); ++i)
            records[i].place = i;
        model.Load(std::move(records));
    }
};
