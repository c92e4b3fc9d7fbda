#pragma once
#include "controls/lists/rowmodel.h"
#include "controls/richtext/richpreview.h"
#include "core/session/party.h"
#include "frames/listframe.h"

// The overview of rows that are no data rows: tasks, mails, places on a waiting list. The frame adds its buttons in its own order:
//     TfrmCaseOverView::TfrmCaseOverView(QWidget *parent) : ListOf(parent, tr("Case"), Columns(), &Case::guid, {"CaseGUID"})
//     {
//         AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
//         AddTool(ttEdit, WithCurrent([this](const Case &row) { OpenRow(mcEdit, vsEdit, row); }));
//         AddTool(ttDelete, [this] { Delete(); });
//     }
// Hooks get copies of the rows, because the list may be loaded again behind a dialog.
template<class R> class ListOf : public ListFrame {
public:
    void Print() override               // after SetCanPrint(true)
    {
        const std::vector<R> rows = CheckedRows();
        PrintCards(int(rows.size()), [&](int i, bool direct) { return PrintCard(rows[i], direct); }, [this] { PrintList(); });
    }
    TZVTreeListRow *Find(const RowKey &key) const override { return Rows.Find(key); }

protected:
    template<class Key>
    ListOf(QWidget *parent, const QString &caption, const QList<Column<R>> &columns, Key key, const RowCommand &command = {}, const char *close = "btnAvbryt")
        : ListFrame(parent, caption, new TfrmPreViewRich, close), PreView(RichPreView()), Rows(TreeList, columns, [key](const R &row) {
              if constexpr (requires { row.version; })
                  return RowKey(std::invoke(key, row)).At(row.version);
              else
                  return RowKey(std::invoke(key, row));
          })
    {
        rowCommand = command;
    }

    TfrmPreViewRich *const PreView;
    RowModel<R> Rows;                   // its group, headings and look are set in the constructor

    virtual std::vector<R> Load() = 0;                      // filtered, and in their order
    virtual void Preview(const R &row) = 0;                 // into PreView; asked only while the strip is open
    virtual void Open(const R &row) { OpenRow(mcView, vsView, row); }       // Enter or a double click
    virtual void DeleteRows(const std::vector<R> &rows) {}  // and tells the other frames
    virtual bool PrintCard(const R &row, bool direct) { return false; }     // true only when it was printed
    virtual void PrintList() {}

    const R *Current() const { return Rows.Current(); }     // none for a heading
    std::vector<R> CheckedRows() const { return Copies(Rows.Checked()); }
    std::vector<R> ChosenRows() const { return Copies(Rows.Chosen()); }     // the ticked rows, else the current one
    std::function<void()> WithCurrent(std::function<void(const R &)> work)  // for a button that does nothing on a heading
    {
        return [this, work = std::move(work)] {
            if (const R *const row = Current())
                work(R(*row));
        };
    }
    void OpenRow(TModuleClass kind, TViewState state, const R &row) { ExecuteCommand(rowCommand.Text(GetModuleID(), kind, state, Rows.KeyOf(row))); }
    void KeepSelected(const std::vector<R> &changed)        // by the user's own command, after which they are listed in another version or place
    {
        if (const R *const row = Current(); row && std::ranges::find(changed, Rows.KeyOf(*row), [this](const R &one) { return Rows.KeyOf(one); }) != changed.end())
            storedRow = Rows.KeyOf(*row);
    }
    void Delete()
    {
        if (const std::vector<R> rows = ChosenRows(); !rows.empty() && ConfirmDelete())
            ChangeRows([&] { DeleteRows(rows); });
    }

    void Fill() override { Rows.Load(Load()); }
    void View() override { WithCurrent([this](const R &row) { Open(row); })(); }
    void UpdateButtons() override       // an override calls this first
    {
        GetParty()->UpdateOverViewToolBar(ToolBar(), Current() && TreeList->GetFocusedRow()->GetEnabled(), GetModuleID(), Current() ? 0 : -1);
    }
    void UpdatePreView() override
    {
        if (Current() && IsPreViewOpen())
            Preview(R(*Current()));
        else
            PreView->ClearPreview();
    }

private:
    static std::vector<R> Copies(const std::vector<const R *> &rows)
    {
        std::vector<R> copies;
        for (const R *const row : rows)
            copies.push_back(*row);
        return copies;
    }
};
