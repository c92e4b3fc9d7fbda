#include "modules/economy/reports/reportpickers.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "core/facade/economy/ecreport.h"
#include "core/session/ask.h"
#include "modules/economy/reports/reportdefinition.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
constexpr HelpContext definitionHelp(113071);

std::pair<QString, int> EntryOf(const QListWidgetItem *item)
{
    return {item->text(), item->data(Qt::UserRole).toInt()};
}

void Move(EcIdList *from, EcIdList *to)
{
    if (const auto entry = from->Current()) {
        to->Add(entry->first, entry->second);
        from->RemoveCurrent();
    }
}

QCheckBox *ActiveOnly()
{
    auto *const box = MakeField<QCheckBox>("CheckBoxActiveOnly", EcAddForm::tr("Active only"));
    box->setChecked(true);
    return box;
}
}

EcIdList::Entries EcIdList::Read(Recordset rows, const char *text, const char *id)
{
    Entries entries;
    for (rows.First(); !rows.Eof(); rows.Next())
        entries.emplace_back(rows.Text(text).trimmed(), rows.Int(id));
    return entries;
}

EcIdList::EcIdList(const char *name, int lines) : lines_(lines)
{
    setObjectName(name);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    if (lines < 8)
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void EcIdList::Add(const QString &text, int id)
{
    auto *const item = new QListWidgetItem(text);
    item->setData(Qt::UserRole, id);
    addItem(item);
}

void EcIdList::Set(const Entries &entries)
{
    clear();
    for (const auto &[text, id] : entries)
        Add(text, id);
}

EcIdList::Entries EcIdList::All() const
{
    Entries entries;
    for (int i = 0; i < count(); ++i)
        entries << EntryOf(item(i));
    return entries;
}

EcIdList::Entries EcIdList::Selected() const
{
    Entries entries;
    for (int i = 0; i < count(); ++i)
        if (item(i)->isSelected())
            entries << EntryOf(item(i));
    return entries;
}

QList<int> EcIdList::Ids() const
{
    QList<int> ids;
    for (const auto &entry : All())
        ids << entry.second;
    return ids;
}

QStringList EcIdList::Texts() const
{
    QStringList texts;
    for (const auto &entry : All())
        texts << entry.first;
    return texts;
}

std::optional<std::pair<QString, int>> EcIdList::Current() const
{
    return currentItem() ? std::optional(EntryOf(currentItem())) : std::nullopt;
}

void EcIdList::RemoveCurrent()
{
    const int row = currentRow();
    delete takeItem(row);
    setCurrentRow(std::max(row - 1, 0));
    setFocus();
}

QSize EcIdList::sizeHint() const
{
    return {200, lines_ * (fontMetrics().height() + 2) + 2 * frameWidth()};
}

QSize EcIdList::minimumSizeHint() const
{
    return {120, std::min(sizeHint().height(), 60)};
}

void EcIdList::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Delete && currentItem())
        emit DeletePressed();
    else
        QListWidget::keyPressEvent(event);
}

EcReportForm::EcReportForm(const char *name, const QString &caption) : TZVResizeForm(QApplication::activeWindow())
{
    setObjectName(name);
    setWindowTitle(caption);
}

QLayout *EcReportForm::ButtonRow(const std::function<bool()> &onOK)
{
    QPushButton *const ok = button("ButtonOK", tr("OK")), *const cancel = button("ButtonCancel", tr("Cancel")), *const help = button("ButtonHelp", tr("Help"));
    on(ok, &QPushButton::clicked, this, [this, onOK] {
        CommitOpenCells(this);
        if (!onOK || onOK())
            accept();
    });
    on(cancel, &QPushButton::clicked, this, [this] { reject(); });
    on(help, &QPushButton::clicked, this, [] { ShowHelpTopic(definitionHelp); });
    ok->setDefault(true);
    return buttons(ok, cancel, help);
}

EcAddForm::EcAddForm(const char *name, const QString &caption, const char *listName, const QList<int> &taken)
    : EcReportForm(name, caption), list_(new EcIdList(listName, 12)), taken_(taken)
{
    list_->setSortingEnabled(true);
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    on(list_, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
    resize(400, 420);
}

void EcAddForm::Offer(const QString &text, int id)
{
    if (!taken_.contains(id))
        list_->Add(text, id);
}

TFormAddItem::TFormAddItem(const Recordset &items, Recordset itemTypes, const QList<int> &taken)
    : EcAddForm("FormAddItem", tr("Add item"), "ListBoxEcItems", taken)
{
    auto *const types = MakeField<QComboBox>("ComboBoxItemType", {}, Wide::LongChoice);
    types->addItem(tr("All items"), 0);
    for (itemTypes.First(); !itemTypes.Eof(); itemTypes.Next())
        if (itemTypes.Bool("Active"))
            types->addItem(itemTypes.Text("Name").trimmed(), itemTypes.Int("EcItemTypeID"));
    QCheckBox *const activeOnly = ActiveOnly();
    setLayout(column(line(tr("Item type:"), types), above(tr("Items:"), list_), activeOnly, ButtonRow()));
    const auto fill = [=, this] {
        list_->clear();
        const int type = types->currentData().toInt();
        Recordset rows = items;
        for (rows.First(); !rows.Eof(); rows.Next())
            if ((!type || rows.Int("EcItemTypeID") == type) && (rows.Bool("Active") || !activeOnly->isChecked()))
                Offer(QString("%1 (%2) (%3)").arg(rows.Text("EcItemName").trimmed(), rows.Text("EcItemID"),
                                                  rows.Text("EcItemTypeName").trimmed()), rows.Int("EcItemID"));
    };
    on(types, &QComboBox::currentIndexChanged, this, fill);
    on(activeOnly, &QCheckBox::toggled, this, fill);
    fill();
}

TFormAddEcArticle::TFormAddEcArticle(const Recordset &articles, const QList<int> &taken)
    : EcAddForm("FormAddEcArticle", tr("Add article"), "ListBoxEcArticles", taken)
{
    QCheckBox *const activeOnly = ActiveOnly();
    setLayout(column(above(tr("Articles:"), list_), activeOnly, ButtonRow()));
    const auto fill = [=, this] {
        list_->clear();
        Recordset rows = articles;
        for (rows.First(); !rows.Eof(); rows.Next())
            if (rows.Bool("Active") || !activeOnly->isChecked())
                Offer(QString("%1  %2 (%3)").arg(rows.Text("ShortName").trimmed(), rows.Text("Name").trimmed(), rows.Text("EcArticleID")),
                      rows.Int("EcArticleID"));
    };
    on(activeOnly, &QCheckBox::toggled, this, fill);
    fill();
}

TFormAddPaymentType::TFormAddPaymentType(const QList<int> &taken) : EcAddForm("FormAddPaymentType", tr("Add paymenttype"), "ListBoxPaymenttypes", taken)
{
    setLayout(column(above(tr("Paymenttypes:"), list_), ButtonRow()));
    for (const int kind : {pkCash, pkCard, pkInvoice, pkInvoiceBasis})
        Offer(PaymentKindName(kind), kind);
    resize(320, 240);
}

EcTwoListForm::EcTwoListForm(const char *name, const QString &caption, const char *allName, const char *selectedName)
    : EcReportForm(name, caption), ListBoxAll(new EcIdList(allName, 12)), ListBoxSelected(new EcIdList(selectedName, 12))
{
    on(ListBoxAll, &QListWidget::itemDoubleClicked, this, [this] { Select(); });
    on(ListBoxSelected, &QListWidget::itemDoubleClicked, this, [this] { Unselect(); });
    resize(620, 380);
}

QLayout *EcTwoListForm::Lists(const QString &allLabel, const QString &selectedLabel, const QString &deleteAll)
{
    QPushButton *const add = button("ButtonAdd", ">"), *const remove = button("ButtonRemove", "<"), *const clear = button("ButtonDeleteAll", deleteAll);
    on(add, &QPushButton::clicked, this, [this] { Select(); });
    on(remove, &QPushButton::clicked, this, [this] { Unselect(); });
    on(clear, &QPushButton::clicked, this, [this] { DeleteAll(); });
    auto *const between = new QVBoxLayout;
    between->addStretch();
    for (QPushButton *const one : {add, remove, clear})
        between->addWidget(one);
    clear->setAutoDefault(false);       // there Enter is OK; on an arrow it moves the entry
    between->addStretch();
    auto *const lists = new QHBoxLayout;
    lists->addLayout(above(allLabel, ListBoxAll), 1);
    lists->addLayout(between);
    lists->addLayout(above(selectedLabel, ListBoxSelected), 1);
    return lists;
}

void EcTwoListForm::Select()
{
    Move(ListBoxAll, ListBoxSelected);
}

void EcTwoListForm::Unselect()
{
    Move(ListBoxSelected, ListBoxAll);
}

TFormSelectStates::TFormSelectStates(Recordset states, const QStringList &selected)
    : EcTwoListForm("FormSelectStates", tr("Select states"), "ListBoxAllStates", "ListBoxSelectedStates")
{
    setLayout(column(Lists(tr("Available states:"), tr("Selected states:"), tr("Delete all")), ButtonRow()));
    for (states.First(); !states.Eof(); states.Next()) {
        const QString state = states.Text("State").toUpper();
        (selected.contains(state, Qt::CaseInsensitive) ? ListBoxSelected : ListBoxAll)->Add(state, 0);
    }
    for (const QString &state : selected)
        if (!ListBoxSelected->Texts().contains(state.toUpper()))
            MessageDlgDefault(tr("State name inconsistensy"), mtWarning, mbOK);
}

TFormSelectItems::TFormSelectItems(const QString &caption, const QString &allLabel, const QString &selectedLabel, const EcIdList::Entries &all,
                                   const EcIdList::Entries &selected)
    : EcTwoListForm("FormSelectItems", caption)
{
    setLayout(column(Lists(allLabel, selectedLabel, tr("&Delete all")), ButtonRow()));
    ListBoxSelected->Set(selected);
    const QList<int> taken = ListBoxSelected->Ids();
    for (const auto &[text, id] : all)
        if (!taken.contains(id))
            ListBoxAll->Add(text, id);
}

void TFormSelectItems::DeleteAll()
{
    ListBoxAll->Set(ListBoxAll->All() + ListBoxSelected->All());
    ListBoxSelected->clear();
}

TFormSelectUsers::TFormSelectUsers(const QString &caption, const QString &selectedLabel, const Recordset &units, const EcIdList::Entries &selected)
    : EcTwoListForm("FormSelectUsers", caption)
{
    auto *const unit = MakeField<QComboBox>("ComboBoxUnit", {}, Wide::LongChoice);
    for (const auto &[name, id] : EcIdList::Read(units, "Name", "UnitID"))
        unit->addItem(name, id);
    setLayout(column(line(tr("Unit:"), unit), Lists(tr("User:"), selectedLabel, tr("Delete all")), ButtonRow()));
    const auto fill = [this, unit] { ListBoxAll->Set(EcIdList::Read(Ask(&IEcReport::GetUnitUsers, UnitID(unit->currentData().toInt())), "Name", "UserID")); };
    on(unit, &QComboBox::currentIndexChanged, this, fill);
    ListBoxSelected->Set(selected);
    fill();
}

void TFormSelectUsers::Select()
{
    if (const auto user = ListBoxAll->Current(); user && !ListBoxSelected->Ids().contains(user->second))
        ListBoxSelected->Add(user->first, user->second);
}

void FillPrintDefinitions(QComboBox *combo, int ecReportType)
{
    const Recordset printouts = Ask(&IEcReport::GetPrintDefinitions, ecReportType == ertList ? "Economy_TransListPerArticle" : "Economy_report");
    combo->clear();
    combo->addItem(EcReportForm::tr("No print definition"), 0);
    for (const auto &[name, id] : EcIdList::Read(printouts, "Name", "ReportDefID"))
        combo->addItem(name, id);
}

void SelectPrintDefinition(QComboBox *combo, int reportDefID)
{
    combo->setCurrentIndex(std::max(combo->findData(reportDefID), 0));
}

#include "moc_reportpickers.cpp"
