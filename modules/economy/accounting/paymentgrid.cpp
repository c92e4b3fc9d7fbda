#include "modules/economy/accounting/paymentgrid.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "core/base/amount.h"
#include "modules/economy/dialogs/datagrid.h"

using namespace ui;

PaymentGrid::PaymentGrid(const char *name, const QList<ListColumn> &columns)
    : List(new TZVTreeList), columns_(columns), cmbGroup(MakeField<QComboBox>("cmbGroup")), cmbFilterColumn(MakeField<QComboBox>("cmbFilterColumn")),
      cmbFilterValue(MakeField<QComboBox>("cmbFilterValue")), lblChoices(MakeField<QLabel>("lblChoices")), bar_(new QWidget)
{
    List->setObjectName(name);
    List->SetSource(this);
    for (const ListColumn &column : columns)
        List->AddColumn(column.caption, column.width).SetSingleLine(true).SetAlignment(column.field.startsWith("Sub") || column.field == "Number")
            .SetAutoWidth(column.field == "PatientName" || column.field == "ArticleName");
    cmbFilterValue->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    const Item choices = row(new QLabel, CaptionedField(cmbGroup, tr("Group by:")), CaptionedField(cmbFilterColumn, tr("Filter:")), cmbFilterValue, lblChoices);
    choices.layout->setContentsMargins(0, 4, 8, 4);
    bar_->setLayout(choices.layout);
    QVBoxLayout *const all = areas(bar_, List);
    all->setStretch(1, 1);
    setLayout(all);
    setFocusProxy(List);

    on(ChoiceBox::Of(cmbGroup), &ChoiceBox::Picked, this, [this] { ToggleGroup(cmbGroup->currentData().toInt()); });
    on(cmbFilterColumn, &QComboBox::activated, this, &PaymentGrid::OfferValues);
    on(cmbFilterValue, &QComboBox::activated, this, [this](int index) {
        const int column = cmbFilterColumn->currentData().toInt();
        if (index == 0)
            filters_.erase(column);
        else
            filters_[column] = cmbFilterValue->currentText();
        Fill();
    });
}

void PaymentGrid::Arrange(const std::function<bool(const char *)> &isChecked, bool grouping, bool filtering)
{
    cmbGroup->clear();
    cmbGroup->addItem(tr("(None)"), -1);
    cmbFilterColumn->clear();
    for (int i = 0; i < columns_.size(); ++i) {
        const bool shown = !columns_[i].option || isChecked(columns_[i].option);
        List->GetColumn(i)->SetVisible(shown);
        if (shown) {
            cmbGroup->addItem(columns_[i].caption, i);
            cmbFilterColumn->addItem(columns_[i].caption, i);
        }
        if (!shown || !grouping)
            groups_.removeAll(i);
        if (!shown || !filtering)
            filters_.erase(i);
    }
    cmbGroup->setCurrentIndex(groups_.isEmpty() ? 0 : cmbGroup->findData(groups_.last()));
    cmbGroup->setVisible(grouping);
    cmbFilterColumn->setVisible(filtering);
    cmbFilterValue->setVisible(filtering);
    bar_->setVisible(grouping || filtering);
}

void PaymentGrid::Show(std::vector<int> rows, const std::function<Reader(const QString &)> &readerOf)
{
    List->Clear();
    rows_ = std::move(rows);
    readers_.clear();
    for (const ListColumn &column : columns_)
        readers_.push_back(readerOf(column.field));
    OfferValues();
    Fill();
}

// Each further column groups within the one before; choosing it again takes it away.
void PaymentGrid::ToggleGroup(int column)
{
    if (column < 0)
        groups_.clear();
    else if (!groups_.removeOne(column))
        groups_ << column;
    cmbGroup->setCurrentIndex(groups_.isEmpty() ? 0 : cmbGroup->findData(groups_.last()));
    Fill();
}

void PaymentGrid::OfferValues()
{
    cmbFilterValue->clear();
    if (cmbFilterValue->isHidden() || readers_.empty())
        return;
    const int column = cmbFilterColumn->currentData().toInt();
    QHash<QString, int> examples;
    for (const int row : rows_)
        examples.insert(CellText(row, column), row);
    const std::vector<int> rows(examples.cbegin(), examples.cend());
    QStringList texts{tr("(All)")};
    for (const int place : OrderOf(rows, column))
        texts << CellText(rows[place], column);
    cmbFilterValue->addItems(texts);
    if (filters_.contains(column))
        cmbFilterValue->setCurrentIndex(int(texts.indexOf(filters_[column], 1)));
}

void PaymentGrid::Fill()
{
    std::vector<int> passed;
    std::ranges::copy_if(rows_, std::back_inserter(passed), [this](int row) {
        return std::ranges::all_of(filters_, [&](const auto &filter) { return CellText(row, filter.first) == filter.second; });
    });
    {
        const UpdateLock lock(List);
        List->Clear();
        AddRows(nullptr, passed, 0);
        List->Sort();
    }
    List->SetSelectedRow(List->GetRowCount() - 1);
    List->FitColumns();
    ShowChoices();
}

void PaymentGrid::AddRows(TZVTreeListRow *heading, const std::vector<int> &rows, int level)
{
    const auto add = [&](const QString &text) { return heading ? heading->AddChild(text) : List->AddRow(0, false, text); };
    if (level == groups_.size()) {
        for (const int row : rows)
            add({})->SetData(row);
        return;
    }
    const int column = groups_[level];
    QHash<QString, std::vector<int>> members;
    std::vector<int> examples;
    for (const int row : rows) {
        std::vector<int> &group = members[CellText(row, column)];
        if (group.empty())
            examples.push_back(row);
        group.push_back(row);
    }
    for (const int place : OrderOf(examples, column)) {
        const QString text = CellText(examples[place], column);
        TZVTreeListRow *const inner = add(columns_[column].caption + ": " + text);
        inner->SetRowKind(rkGroup);
        inner->SetExpanded(true);
        AddRows(inner, members[text], level + 1);
    }
}

// Nobody must take a filtered list for the whole.
void PaymentGrid::ShowChoices()
{
    QStringList choices;
    for (const auto &[column, text] : filters_)
        choices << columns_[column].caption + " = '" + text + '\'';
    lblChoices->setText(choices.join(", "));
}

QString PaymentGrid::CellText(int row, int column) const
{
    return ShownText(readers_[column](row));
}

std::vector<int> PaymentGrid::OrderOf(const std::vector<int> &rows, int column) const
{
    std::vector<QVariant> values;
    std::ranges::transform(rows, std::back_inserter(values), readers_[column]);
    return OrderOfValues(values);
}

std::vector<int> PaymentGrid::Order(const std::vector<const TZVTreeListRow *> &rows, int column) const
{
    std::vector<int> numbers;
    std::ranges::transform(rows, std::back_inserter(numbers), &TZVTreeListRow::GetData);
    return OrderOf(numbers, column);
}

void PaymentGrid::SelectRow(const std::function<bool(int)> &which)
{
    for (int i = 0; i < List->GetRowCount(); ++i)
        if (const int row = List->GetRow(i)->GetData(); row >= 0 && which(row))
            return List->SetSelectedRow(i);
}

std::vector<int> PaymentGrid::ShownRows() const
{
    std::vector<int> rows;
    for (int i = 0; i < List->GetRowCount(); ++i)
        if (const int row = List->GetRow(i)->GetData(); row >= 0)
            rows.push_back(row);
    return rows;
}

ExportTable PaymentGrid::Table() const
{
    ExportTable table(1);
    QList<int> shown;
    for (int i = 0; i < columns_.size(); ++i)
        if (List->GetColumn(i)->GetVisible()) {
            shown << i;
            table[0] << columns_[i].caption;
        }
    for (int i = 0; i < List->GetRowCount(); ++i) {
        TZVTreeListRow *const row = List->GetRow(i);
        if (row != RowGroups::Shown(row))
            continue;
        QVariantList &cells = table.emplace_back();
        if (row->GetRowKind() == rkGroup)
            cells << row->GetText(0);
        else
            for (const int column : shown)
                cells << readers_[column](row->GetData());
    }
    return table;
}

#include "moc_paymentgrid.cpp"
