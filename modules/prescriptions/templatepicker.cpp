#include "modules/prescriptions/templatepicker.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "modules/prescriptions/common.h"
#include "modules/record/datarow.h"

namespace {
bool HoldsTemplate(const std::vector<TemplateItem> &items, const TemplateItem &item)
{
    return !item.folder
           || std::ranges::any_of(items, [&](const TemplateItem &inner) { return inner.parentItemID == item.itemID && HoldsTemplate(items, inner); });
}
}

TemplatePicker::TemplatePicker(const TemplateServer &server, int chosenList, bool showsGroups)
    : cxTreeListTemplate(new TZVTreeList), server_(server), cbShowTemplateTree(ui::MakeField<QCheckBox>("cbShowTemplateTree", tr("Show template groups"))),
      cmbTemplateGroupCx(ui::MakeField<QComboBox>("cmbTemplateGroupCx", {}, ui::Wide::LongChoice))
{
    using Grid = TZVCustomcxTreeList;
    cxTreeListTemplate->setObjectName("cxTreeListTemplate");
    cxTreeListTemplate->AddColumn(tr("Name"), 160).SetImages(&ImageModule2().Common_Images16).SetAutoWidth(true);
    for (const QString &caption : {tr("Drug name"), tr("Strength"), tr("Form")})
        cxTreeListTemplate->AddColumn(caption, 80);
    cxTreeListTemplate->AddColumn(tr("Dosage"), 140).SetAutoWidth(true);
    Grid *const grid = cxTreeListTemplate->SubTreeList;
    grid->SetMultiSelect(true);
    grid->SetIncSearch(0, true);
    grid->setUniformRowHeights(false);          // of two strengths or dosages the last words can differ
    cbShowTemplateTree->setChecked(showsGroups);
    setLayout(ui::column(ui::row(cmbTemplateGroupCx, cbShowTemplateTree), cxTreeListTemplate));
    setFocusProxy(cxTreeListTemplate);
    LoadTemplateGroups(chosenList);

    on(cmbTemplateGroupCx, &QComboBox::currentIndexChanged, this, &TemplatePicker::LoadTemplates);
    on(cbShowTemplateTree, &QCheckBox::toggled, this, &TemplatePicker::LoadTemplates);
    on(grid, &Grid::SelectionChanged, this, &TemplatePicker::SelectionChanged);
    on(grid, &Grid::FocusedNodeChanged, this, [this] {
        SelectionChanged();         // the focused row counts, also after Ctrl with an arrow key
        emit FocusMoved();
    });
    OnPicked(cxTreeListTemplate, this, [this] { emit Chosen(); });
}

void TemplatePicker::LoadTemplateGroups(int chosenList)
{
    const QSignalBlocker quiet(cmbTemplateGroupCx);
    cmbTemplateGroupCx->clear();
    for (const TemplateList &list : server_.ListsOfUser())
        cmbTemplateGroupCx->addItem(ImageModule2().Common_Images16.Get(list.userID ? tiPrivateList : tiCommonList), list.name, list.listID);
    cmbTemplateGroupCx->setCurrentIndex(std::max(0, cmbTemplateGroupCx->findData(chosenList)));
}

int TemplatePicker::ChosenList() const
{
    return cmbTemplateGroupCx->currentIndex() < 0 ? -1 : cmbTemplateGroupCx->currentData().toInt();
}

void TemplatePicker::ReloadTemplates()
{
    LoadTemplateGroups(ChosenList());
    if (isLoaded_)
        LoadTemplates();
}

void TemplatePicker::LoadTemplates()
{
    const WaitCursor wait;
    isLoaded_ = false;
    FindAnew(*cxTreeListTemplate, [this] {
        selected_.clear();
        rows_ = server_.items(QString(",%1,").arg(ChosenList()));
        items_ = FromRows<TemplateItem>(rows_);
        if (OnLoad)
            OnLoad(rows_);
        const UpdateLock lock(cxTreeListTemplate);
        AddItems(nullptr, 0);
        cxTreeListTemplate->SortBy(0);
    });
    isLoaded_ = true;
    emit FocusMoved();
}

void TemplatePicker::AddItems(TZVTreeListRow *parent, int parentItemID)
{
    for (int place = 0; place < int(items_.size()); ++place) {
        const TemplateItem &item = items_[place];
        if (ShowsGroups() ? item.parentItemID != parentItemID || !HoldsTemplate(items_, item) : item.folder)
            continue;
        TZVTreeListRow *const row = parent ? parent->AddChild() : cxTreeListTemplate->AddRow();
        row->SetData(place);
        for (int column = 0; const QString &text : {item.name, item.drugName, item.strength, item.form, DosageInOneLine(item.dosage)})
            row->GetCell(column++)->SetText(text);
        if (item.folder) {
            row->GetCell(0)->SetImageIndex(tiGroup);
            row->SetExpanded(true);
            AddItems(row, item.itemID);
        } else if (OnFillRow) {
            rows_.MoveTo(place + 1);
            OnFillRow(*row, rows_);
        }
    }
}

void TemplatePicker::SelectionChanged()
{
    QList<int> now;
    for (const TZVTreeListRow *const row : cxTreeListTemplate->GetSelectedRows())
        if (const TemplateItem &item = items_.at(row->GetData()); !item.folder)
            now << item.itemID;
    selected_.removeIf([&](int id) { return !now.removeOne(id); });
    selected_ << now;
}

Recordset TemplatePicker::FocusedTemplate() const
{
    const TZVTreeListRow *const row = cxTreeListTemplate->GetFocusedRow();
    if (!row || items_.at(row->GetData()).folder)
        return {};
    Recordset item = rows_;
    item.MoveTo(row->GetData() + 1);
    return item;
}

QList<int> TemplatePicker::TakeChosen()
{
    const Recordset focused = FocusedTemplate();
    const QList<int> chosen = !selected_.isEmpty() || !focused.IsOpen() ? selected_ : QList<int>{focused.Int("ItemID")};
    // Of several drugs that are added at once only the last is seen: one that is gone would be missed by nobody, nor another dosage.
    for (const int id : chosen) {
        const TemplateItem listed = *std::ranges::find(items_, id, &TemplateItem::itemID);
        if (const Recordset now = server_.item(id); now.IsEmpty() || !HasSameFields(FromRow<TemplateItem>(now), listed)) {
            ReloadTemplates();
            throw Error(tr("%1 has been changed since the list was read. Choose it again.").arg(listed.name));
        }
    }
    return chosen;
}

#include "moc_templatepicker.cpp"
