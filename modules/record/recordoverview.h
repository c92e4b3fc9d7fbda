#pragma once
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "core/facade/errors.h"
#include "frames/listframe.h"
#include "modules/record/discontinue.h"
#include "modules/record/recordmodule.h"

// The overview of a record module: tool bar, list, preview strip, and a selection panel where there is something to select.
// Modules derive from RecordOverview below; one whose list is no list of records derives from this and shows its rows itself.
class RecordOverviewBase : public ListFrame {
    Q_OBJECT

public:
    TfrmDataRowPreViewRich *const PreView;

    void InitFrame() override;
    void Refresh() override;
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    std::optional<bool> CanCopy() override { return CanCopyRow(CurrentRow()); }
    std::optional<bool> CanPaste() override;
    void FillTransferData(const Exchange &records) override;
    bool PasteDataRows(const Exchange &records) override;

protected:
    RecordOverviewBase(QWidget *parent, const QString &caption);

    // In the constructor. The tool bar has Close, New, Edit, View, Sign, Delete and, for a module with settings, Settings.
    void OfferRepeat(const char *name);
    void OfferDiscontinue(const char *name);            // needs Discontinuing below
    void OfferPaste() { takesCopies_ = true; }          // records copied in another casebook of the patient
    // Choices for the selection panel. All orders of a list belong together, whatever groups they stand in.
    ui::Item DateOrder(const char *descending, const char *ascending);
    QWidget *Order(const char *name, const QString &caption, const char *sort);

    RecordModuleBase &Module() const { return *static_cast<RecordModuleBase *>(GetDataModule()); }
    virtual bool IsInCaseBook(const DataRow &row) const { return GetParty() && row.caseBookID == GetParty()->GetCaseBookID() && IsOwn(row); }
    bool IsOwn(const DataRow &row) const;               // not for another registration of the patient
    const QString doubleRegistered = tr("Double registered");       // the heading of the records of another registration

    virtual RecordRows LoadRows() { return Module().GetRows(); }
    virtual void ShowRows(const RecordRows &rows) = 0;
    virtual const DataRow *RecordOf(const TZVTreeListRow *row) const { return nullptr; }       // none for a heading
    virtual const DataRow *CurrentRow() const { return RecordOf(TreeList->GetFocusedRow()); }
    QList<DataRow> CheckedRows() const;                 // each record once
    virtual QString CaptionOf(const DataRow &row) const = 0;        // what the first column shows
    virtual QList<DataRow> ChosenRows() const;          // the ticked rows, else the current one
    bool TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const override;
    void Fill() override;
    void UpdateButtons() override;                      // an override calls this first
    void UpdatePreView() override;
    virtual DiscontinueForm Discontinuing(const RecordRows &record) { return {}; }
    int SignImage(const DataRow &row) const;
    bool signsTicked = true;                            // else Sign takes the current row only
    bool printsInOrder = false;                         // a list is printed in the order that is chosen for the screen
    static constexpr char newestFirst[] = "DataDate DESC", oldestFirst[] = "DataDate ASC";
    QString order = newestFirst;
    void ChooseOrder(const char *sort);                 // one of those that are offered, as if the user did

    void View() override;
    virtual void Edit();
    virtual void Sign();
    void SignRows(const QList<DataRow> &rows);
    void ChangeEach(const QList<DataRow> &rows, const std::function<void(const DataRow &row)> &change);
    virtual void Delete();
    virtual void Repeat();
    void Discontinue();

private:
    RecordOverviewBase(QWidget *parent, const QString &caption, TfrmDataRowPreViewRich *preview);

    void CheckRead(const DataRow &row, ErrorNumber refusal);

    std::map<DataRowID, int> chosen_;                   // the versions that were ticked or selected before the list was read again
    QAction *discontinue_ = nullptr;
    QButtonGroup *const orders_ = new QButtonGroup(this);
    bool takesCopies_ = false;
};

QString InitialsOf(UserDataID user);

// R is the record of the data class, unless the list has rows of another kind.
template<class DataClass, class R = typename DataClass::Record> class RecordOverview : public RecordOverviewBase {
protected:
    using RecordOverviewBase::RecordOverviewBase;

    DataClass &Module() const { return static_cast<DataClass &>(RecordOverviewBase::Module()); }
    void SetColumns(const QList<Column<R>> &columns)
    {
        Rows = std::make_unique<RowModel<R>>(TreeList, columns, &R::id);
        Rows->look = [this](const R &record, TZVTreeListRow &row) {
            row.SetEnabled(IsInCaseBook(record));
            Look(record, row);
        };
    }
    // Columns that most lists have
    Column<R> DateColumn(const QString &caption, int width = 70) const { return {"DataDate", caption, width, &R::dataDate, [](const R &r) { return ShownText(r.dataDate.ToQDate()); }}; }
    Column<R> InitColumn(int width = 40) const
    {
        return Column<R>("OwnedBy", RecordOverviewBase::tr("Init"), width, &R::ownedBy, [](const R &r) { return InitialsOf(r.ownedBy); }).ByText();
    }
    Column<R> SignColumn(int width = 40) const
    {
        return Column<R>("Sign", RecordOverviewBase::tr("Sign"), width, &R::signedBy, [](const R &) { return QString(); }).Images(&ImageModule2().Common_Sign14, [this](const R &r) { return SignImage(r); });
    }

    std::unique_ptr<RowModel<R>> Rows;          // its group and headings are set in the constructor
    const R *Current() const { return Rows->Current(); }
    virtual void Look(const R &record, TZVTreeListRow &row) {}      // fonts, colours, rows below it

    void ShowRows(const RecordRows &rows) override
    {
        if constexpr (std::is_same_v<R, typename DataClass::Record>)
            Rows->Load(Module().Read(rows));
        else
            Rows->Load(FromRows<R>(rows));
    }
    const DataRow *RecordOf(const TZVTreeListRow *row) const override { return Rows->Get(row); }
    QString CaptionOf(const DataRow &row) const override
    {
        const auto &records = Rows->Records();
        const auto record = std::find_if(records.begin(), records.end(), [&](const R &r) { return r.id == row.id; });
        return record == records.end() ? QString() : Rows->Columns().first().text(*record);
    }
};
