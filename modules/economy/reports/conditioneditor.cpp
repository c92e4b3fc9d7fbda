#include "modules/economy/reports/conditioneditor.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
enum { choiceNegated = 1, choiceOr = 2 };       // bits of the place of a choice in its list
constexpr int itemRole = Qt::UserRole + 10;

EconomyReportXML::TXMLIDItemType ItemCond(const IXMLConditionType &condition, int number)
{
    return number == 0 ? condition.EcItemCond1() : number == 1 ? condition.EcItemCond2() : condition.EcItemCond3();
}

QLayout *Beside(QWidget *list, QWidget *add, QWidget *choice = nullptr)
{
    auto *const row = new QHBoxLayout;
    if (choice)
        row->addWidget(choice, 0, Qt::AlignTop);
    row->addWidget(list, 1);
    row->addWidget(add, 0, Qt::AlignTop);
    return row;
}

// By their numbers.
QStringList OutputTexts()
{
    using F = TFrameReportDefOutput;
    return {F::tr("No output"), F::tr("Count"), F::tr("Fee"), F::tr("Reimb"), F::tr("Item count"), F::tr("Item fee"), F::tr("Item reimb"), F::tr("VAT"),
            F::tr("Net fee"), F::tr("Item VAT"), F::tr("Item net fee")};
}

int OutputTypeOf(const QTableWidgetItem *cell)
{
    return cell && cell->column() > 0 ? std::max(int(OutputTexts().indexOf(cell->text())), 0) : 0;
}

bool NeedsItem(const QTableWidgetItem *cell)
{
    return QList<int>{eoItemCount, eoItemFee, eoItemComp, eoItemTax, eoItemNetFee}.contains(OutputTypeOf(cell));
}
}

TFrameCondition::TFrameCondition(const Recordset &itemTypes, const Recordset &articles, const Recordset &items)
    : itemTypes_(itemTypes), articles_(articles), items_(items), ListBoxArticle(new EcIdList("ListBoxArticle", 3)),
      ListBoxPaymentType(new EcIdList("ListBoxPaymentType", 2)),
      include_{MakeField<QCheckBox>("CheckBoxAllOther", tr("All other (all but those below)")),
               MakeField<QCheckBox>("CheckBoxRefunded", tr("Refunded payments")),
               MakeField<QCheckBox>("CheckBoxRefunding", tr("Refunding transactions")), MakeField<QCheckBox>("CheckBoxCancelled", tr("Cancelled payments")),
               MakeField<QCheckBox>("CheckBoxcancelling", tr("Cancelling transactions"))}
{
    setObjectName("FrameCondition");
    QPushButton *const addArticle = button("ButtonAddArticle", tr("Add")), *const addPaymentType = button("ButtonAddPaymentType", tr("Add"));
    on(addArticle, &QPushButton::clicked, this, [this] { AddFrom(TFormAddEcArticle(articles_, ListBoxArticle->Ids()), ListBoxArticle); });
    on(addPaymentType, &QPushButton::clicked, this, [this] { AddFrom(TFormAddPaymentType(ListBoxPaymentType->Ids()), ListBoxPaymentType); });
    for (EcIdList *const list : {ListBoxArticle, ListBoxPaymentType})
        on(list, &EcIdList::DeletePressed, list, &EcIdList::RemoveCurrent);
    auto *const lists = new QVBoxLayout;
    lists->addWidget(new QLabel(tr("Included articles:")));
    lists->addLayout(Beside(ListBoxArticle, addArticle));
    lists->addWidget(new QLabel(tr("Payment types:")));
    lists->addLayout(Beside(ListBoxPaymentType, addPaymentType));
    lists->addWidget(new QLabel(tr("Items:")));
    for (int number = 0; number < 3; ++number)
        lists->addLayout(ItemRow(number));
    QVBoxLayout *const all = column(group(tr("Condition"), lists), group(tr("Include"), include_[0], row(include_[1], include_[2]),
                                                                         row(include_[3], include_[4])),
                                    stretch());
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    LoadCondition({});
}

QLayout *TFrameCondition::ItemRow(int number)
{
    const QByteArray suffix = QByteArray::number(number + 1);
    ItemCondition &own = conditions_[number];
    own = {MakeField<QComboBox>("ComboBoxItemCond" + suffix, {}, Wide::Choice), button("ButtonAddItem" + suffix, tr("Add")),
           new EcIdList("ListBoxItem" + suffix, 2)};
    own.choice->addItems(number == 0 ? QStringList{tr("Any of"), tr("Not any of")} : QStringList{tr("And any of"), tr("And not any of")});
    if (number == 2)
        own.choice->addItems({tr("Or any of"), tr("Or not any of")});
    on(own.add, &QPushButton::clicked, this, [this, list = own.list] { AddFrom(TFormAddItem(items_, itemTypes_, list->Ids()), list); });
    on(own.list, &EcIdList::DeletePressed, this, [this, number] { DeleteItem(number); });
    return Beside(own.list, own.add, own.choice);
}

void TFrameCondition::ShowIds(EcIdList *list, const QList<int> &ids)
{
    const auto named = [](Recordset &rows, const char *key, const char *name, int id, const QString &missing) {
        return rows.Locate(key, id) ? QString("%1 (%2)").arg(rows.Text(name).trimmed(), QString::number(id)) : missing;
    };
    list->clear();
    for (const int id : ids)
        list->Add(list == ListBoxPaymentType ? PaymentKindName(id)
                  : list == ListBoxArticle   ? named(articles_, "EcArticleID", "Name", id, tr("EcArticleID not found"))
                                             : named(items_, "EcItemID", "EcItemName", id, tr("EcItemID not found")), id);
}

void TFrameCondition::AddFrom(EcAddForm &&picker, EcIdList *list)
{
    if (picker.ShowModal() != mrOk)
        return;
    QList<int> ids = list->Ids();
    for (const auto &entry : picker.Chosen())
        ids << entry.second;
    ShowIds(list, ids);
    UpdateButtons();
}

void TFrameCondition::DeleteItem(int number)
{
    if (number < 2 && conditions_[number].list->count() == 1 && conditions_[number + 1].list->count() > 0)
        MessageDlgDefault(number == 0 ? tr("Can´t delete last item as long as condition 2 contains items")
                                      : tr("Can´t delete last item as long as condition 3 contains items"), mtWarning, mbOK);
    else
        conditions_[number].list->RemoveCurrent();
    UpdateButtons();
}

void TFrameCondition::UpdateButtons()
{
    for (int number = 1; number < 3; ++number)
        conditions_[number].add->setEnabled(conditions_[number - 1].list->count() > 0);
}

void TFrameCondition::LoadCondition(const IXMLConditionType &condition)
{
    StoreCondition();
    shown_ = {};        // one that cannot be read must not get what stands here of the one before
    setEnabled(false);
    const IXMLConditionType read = condition ? condition : EconomyReportXML::NewEcReport().RowCond().Add();
    ShowIds(ListBoxArticle, ValuesOf(read.EcArticleID()));
    ShowIds(ListBoxPaymentType, ValuesOf(read.EcPaymentType()));
    for (int number = 0; const ItemCondition &own : conditions_) {
        const bool isOr = number == 2 && read.EcItemCond3().Operand() == "OR";
        const auto stored = ItemCond(read, number++);
        ShowIds(own.list, ValuesOf(stored.IdList()));
        own.choice->setCurrentIndex(own.list->count() ? stored.NotOption() * choiceNegated + isOr * choiceOr : 0);
    }
    for (int i = 0; const bool flag : ReadRefundCancelFlags(read))
        include_[i++]->setChecked(flag);
    shown_ = condition;
    setEnabled(bool(condition));
    UpdateButtons();
}

void TFrameCondition::StoreCondition()
{
    if (!shown_)
        return;
    SetValues(shown_.EcArticleID(), ListBoxArticle->Ids());
    SetValues(shown_.EcPaymentType(), ListBoxPaymentType->Ids());
    for (int number = 0; const ItemCondition &own : conditions_) {
        const auto stored = ItemCond(shown_, number++);
        stored.SetNotOption(own.choice->currentIndex() & choiceNegated);
        SetValues(stored.IdList(), own.list->Ids());
    }
    shown_.EcItemCond3().SetOperand(conditions_[2].choice->currentIndex() & choiceOr ? "OR" : "AND");
    std::array<bool, 5> flags;
    std::ranges::transform(include_, flags.begin(), &QCheckBox::isChecked);
    WriteRefundCancelFlags(shown_, flags);
}

TFrameReportDefOutput::TFrameReportDefOutput(const IXMLEcReport &report, Recordset items)
    : report_(report), grid_(new QTableWidget), ComboBoxEcItem(MakeField<QComboBox>("ComboBoxEcItem", {}, Wide::Name))
{
    setObjectName("FrameReportDefOutput");
    grid_->setObjectName("cxGridOutput");
    grid_->verticalHeader()->hide();
    grid_->setSelectionMode(QAbstractItemView::SingleSelection);
    grid_->setTabKeyNavigation(false);
    (new TZVTermEditor(grid_))->SetOnGetValues([](const QModelIndex &) { return CellInput::OneOf(OutputTexts()); });
    for (items.First(); !items.Eof(); items.Next())
        ComboBoxEcItem->addItem(QString("%1 (%2)/%3").arg(items.Text("EcItemName").trimmed(), items.Text("EcItemID"), items.Text("EcItemTypeName").trimmed()),
                                items.Int("EcItemID"));
    QVBoxLayout *const all = column(title(tr("Report output")), grid_, line(tr("Item parameter:"), ComboBoxEcItem));
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    on(grid_, &QTableWidget::currentCellChanged, this, &TFrameReportDefOutput::ShowItem);
    on(grid_, &QTableWidget::cellChanged, this, &TFrameReportDefOutput::ShowItem);
    on(grid_, &QTableWidget::itemClicked, this, [this](QTableWidgetItem *cell) {
        if (cell->column() > 0)
            grid_->editItem(cell);
    });
    on(ComboBoxEcItem, &QComboBox::currentIndexChanged, this, [this] {
        if (NeedsItem(grid_->currentItem()))
            grid_->currentItem()->setData(itemRole, ComboBoxEcItem->currentData());
        ShowItem();
    });
}

void TFrameReportDefOutput::ShowItem()
{
    const QSignalBlocker quiet(ComboBoxEcItem);
    const QTableWidgetItem *const cell = grid_->currentItem();
    ComboBoxEcItem->setCurrentIndex(NeedsItem(cell) ? ComboBoxEcItem->findData(cell->data(itemRole).toInt()) : -1);
}

void TFrameReportDefOutput::LoadOutput()
{
    rows_ = SortedConditions(report_, report_.RowCond());
    columns_ = SortedConditions(report_, report_.ColCond());
    grid_->clear();
    grid_->setRowCount(int(rows_.size()));
    grid_->setColumnCount(int(columns_.size()) + 1);
    QStringList captions{tr("Description")};
    grid_->setColumnWidth(0, 140);
    for (const IXMLConditionType &condition : std::as_const(columns_)) {
        grid_->setColumnWidth(int(captions.size()), 110);
        captions << condition.Name();
    }
    grid_->setHorizontalHeaderLabels(captions);
    for (int row = 0; row < rows_.size(); ++row) {
        auto *const name = new QTableWidgetItem(rows_[row].Name());
        name->setFlags(name->flags() & ~Qt::ItemIsEditable);
        grid_->setItem(row, 0, name);
        for (int column = 0; column < columns_.size(); ++column) {
            auto *const cell = new QTableWidgetItem;
            if (const IXMLOutputCell stored = FindEcReportOutputCell(report_.OutputCell(), rows_[row].ID(), columns_[column].ID())) {
                cell->setText(OutputTexts().value(stored.OutputType()));
                cell->setData(itemRole, ValuesOf(stored.ItemID()).value(0));
            }
            grid_->setItem(row, column + 1, cell);
        }
    }
    grid_->setCurrentCell(0, 1);
    ShowItem();
}

bool TFrameReportDefOutput::StoreOutput()
{
    CommitOpenCells(this);
    for (int row = 0; row < rows_.size(); ++row)
        for (int column = 1; column <= columns_.size(); ++column)
            if (QTableWidgetItem *const cell = grid_->item(row, column); NeedsItem(cell) && cell->data(itemRole).toInt() <= 0) {
                MessageDlgCaption(tr("Output type"),
                                  tr("Selected output type requires that an item are selected. Use drop down list to select."), mtError,
                                  mbOK,
                                  {}, mbOK);
                grid_->setCurrentItem(cell);
                grid_->setFocus();
                return false;
            }
    report_.OutputCell().Clear();
    for (int row = 0; row < rows_.size(); ++row)
        for (int column = 0; column < columns_.size(); ++column) {
            const QTableWidgetItem *const cell = grid_->item(row, column + 1);
            const IXMLOutputCell stored = report_.OutputCell().Add();
            stored.SetRow(rows_[row].ID());
            stored.SetCol(columns_[column].ID());
            stored.SetOutputType(OutputTypeOf(cell));
            if (NeedsItem(cell))
                stored.ItemID().Add(cell->data(itemRole).toInt());
        }
    return true;
}

#include "moc_conditioneditor.cpp"
