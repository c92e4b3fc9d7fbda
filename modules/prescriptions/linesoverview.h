#pragma once
#include "modules/record/recordoverview.h"

// A list in which one record may take several rows: the lines of a form, the articles of an aid prescription.
// A Row is a DataRow with 'sortOrder' and 'isFirst'; only the first row of a record shows its date, owner and sign state.
template<class DataClass, class Row> class LinesOverview : public RecordOverviewBase {
protected:
    using RecordOverviewBase::RecordOverviewBase;

    DataClass &Module() const { return static_cast<DataClass &>(RecordOverviewBase::Module()); }
    void SetColumns(const QList<Column<Row>> &columns)
    {
        Rows = std::make_unique<RowModel<Row>>(TreeList, columns, [](const Row &row) { return LineKey(row.id, row.sortOrder); });
        Rows->look = [this](const Row &record, TZVTreeListRow &row) {
            row.SetEnabled(IsInCaseBook(record));
            Look(record, row);
        };
        TreeList->GetColumn(int(columns.size()) - 1)->SetSingleLine(true);      // the comment
    }
    Column<Row> DateColumn(int width) const
    {
        return {"DataDate", RecordOverviewBase::tr("Date"), width, &Row::dataDate,
                [](const Row &row) { return row.isFirst ? ShownText(row.dataDate.ToQDate()) : QString(); }};
    }
    Column<Row> InitColumn() const
    {
        return Column<Row>("OwnedBy", RecordOverviewBase::tr("Init"), 30, &Row::ownedBy,
                           [](const Row &row) { return row.isFirst ? InitialsOf(row.ownedBy) : QString(); }).ByText();
    }
    Column<Row> SignColumn() const
    {
        return Column<Row>("Sign", RecordOverviewBase::tr("Sign"), 30, &Row::signedBy, [](const Row &) { return QString(); })
            .Images(&ImageModule2().Common_Sign14, [this](const Row &row) { return row.isFirst ? SignImage(row) : -1; });
    }
    void OfferPrintouts(const char *all, const char *current)
    {
        using namespace ui;
        using Base = RecordOverviewBase;
        cbxPrints->addItem(Base::tr("All prescriptions"), all);
        cbxPrints->addItem(Base::tr("Current prescriptions"), current);
        cbxPrints->setCurrentIndex(0);
        SetHidesRows(cbxPrints, false);
        ShowSlidePanel(column(DateOrder("rdoDescending", "rdoAscending"), group(Base::tr("Printouts"), cbxPrints), stretch()));
    }
    static RowKey LineKey(DataRowID record, int sortOrder) { return QString("%1:%2").arg(record.value).arg(sortOrder); }
    virtual void Look(const Row &record, TZVTreeListRow &row) {}

    const DataRow *RecordOf(const TZVTreeListRow *row) const override { return Rows->Get(row); }
    QString CaptionOf(const DataRow &row) const override { return ShownText(row.dataDate.ToQDate()); }
    void Sign() override                                // where the sign state stands
    {
        QList<DataRow> rows;
        for (const Row *const row : Rows->Chosen())
            if (row->isFirst)
                rows << *row;
        SignRows(rows);
    }

    std::unique_ptr<RowModel<Row>> Rows;
    QComboBox *const cbxPrints = ui::MakeField<QComboBox>("cbxPrints");
};
