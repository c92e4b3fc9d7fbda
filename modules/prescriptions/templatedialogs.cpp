#include "modules/prescriptions/templatedialogs.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/linktext.h"
#include "controls/lists/treelist.h"
#include "modules/prescriptions/common.h"

namespace {
constexpr int longestName = 150;

bool IsAdministrator() { return FrameData()->adminLevel > 0; }

// A disabled label goes on painting its link as one.
void ShowLink(QLabel *link, bool isEnabled)
{
    link->setEnabled(isEnabled);
    SetLinkText(link, link->accessibleName());
    if (!isEnabled)
        link->setText(link->accessibleName().toHtmlEscaped());
}

QLabel *Link(const char *name, const QString &caption)
{
    auto *const link = new QLabel;
    link->setObjectName(name);
    link->setAccessibleName(caption);
    ShowLink(link, true);
    return link;
}
}

std::vector<TemplateList> TemplateServer::ListsOfUser() const
{
    auto all = FromRows<TemplateList>(lists(FrameData()->user.userID));
    std::ranges::stable_partition(all, [](const TemplateList &list) { return bool(list.userID); });
    return all;
}

int TemplateServer::AddList(const QString &name, UserID owner) const
{
    Recordset rows = list(0);
    rows.Append();
    rows.Set("Name", name);
    if (owner)
        rows.Set("UserID", owner);
    rows.Post();
    return saveList(rows);
}

Recordset TemplateServer::NewItem(int listID, int parentItemID) const
{
    Recordset rows = item(0);
    rows.Append();
    rows.Set("ListID", listID);
    if (parentItemID > 0)
        rows.Set("ParentItemID", parentItemID);
    rows.Set("Folder", false);
    return rows;
}

TZVFrameManageTemplate::TZVFrameManageTemplate() : lblUpdateDrugTemplate(Link("lblUpdateDrugTemplate", tr("Update drug template...")))
{
    QLabel *const lblAddDrugTemplate = Link("lblAddDrugTemplate", tr("Add as new drug template..."));
    setLayout(ui::row(lblAddDrugTemplate, lblUpdateDrugTemplate));
    layout()->setContentsMargins(0, 0, 0, 0);
    SetTemplate(0, false);
    on(lblAddDrugTemplate, &QLabel::linkActivated, this, [this] { emit StoreTemplate(-1); });
    on(lblUpdateDrugTemplate, &QLabel::linkActivated, this, [this] { emit StoreTemplate(itemID_); });
}

void TZVFrameManageTemplate::SetTemplate(int itemID, bool isCommon)
{
    itemID_ = itemID;
    ShowLink(lblUpdateDrugTemplate, itemID > 0 && (!isCommon || IsAdministrator()));
}

TZVFormPrescEditTemplate::TZVFormPrescEditTemplate(QWidget *owner, const QString &prompt, const QString &name)
    : TZVStoredPosForm(owner, "ZVFormPrescEditTemplate"), edtName(ui::MakeField<QLineEdit>("edtName", {}, ui::Wide::Page))
{
    setWindowTitle(tr("Edit template name"));
    helpContext = HelpContext(1014);
    ui::SetFieldSize(edtName, longestName);
    edtName->setMinimumWidth(int(ui::Wide::Name));
    setLayout(ui::column(prompt, edtName, ui::stretch(), ButtonRow()));
    OKButton()->setEnabled(false);
    on(edtName, &QLineEdit::textChanged, this, [this](const QString &text) { OKButton()->setEnabled(!text.isEmpty()); });
    edtName->setText(name);
}

ManageTemplatesDialog::ManageTemplatesDialog(QWidget *owner, const char *name, const TemplateServer &server, const std::optional<Offered> &offered)
    : TZVStoredPosForm(owner, name), server(server), offered_(offered), TreeListFolder(new TZVTreeList), TreeListItem(new TZVTreeList)
{
    using namespace ui;
    using Grid = TZVCustomcxTreeList;
    setWindowTitle(tr("Manage drug templates"));
    TreeListFolder->setObjectName("TreeListFolder");
    TreeListFolder->SetImages(&ImageModule2().Common_Images16);
    TreeListFolder->AddColumn(tr("Groups"), 160).SetAutoWidth(true);
    TreeListFolder->SubTreeList->SetDragMode(false, true);
    TreeListFolder->setMaximumWidth(280);
    TreeListItem->setObjectName("TreeListItem");
    TreeListItem->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (const QString &caption : {tr("Name"), tr("Drug"), tr("Strength"), tr("Form"), tr("Dosage")})
        TreeListItem->AddColumn(caption, 76).SetAutoWidth(caption == tr("Name") || caption == tr("Dosage"));
    TreeListItem->SubTreeList->SetMultiSelect(true);
    TreeListItem->SubTreeList->SetDragMode(true, false);

    const auto add = [this](QWidget *to, const char *name, const QString &caption, std::function<void()> execute) {
        QAction *const made = action(name, caption);
        made->setParent(this);
        on(made, &QAction::triggered, this, std::move(execute));
        if (to)
            to->addAction(made);
        return made;
    };
    auto *const folderMenu = new QMenu(this), *const itemMenu = new QMenu(this), *const miNew = folderMenu->addMenu(tr("New"));
    miNewCommonList = add(miNew, "miNewCommonList", tr("Common template list..."), [this] { NewList(true); });
    add(miNew, "miNewPrivateList", tr("Private template list..."), [this] { NewList(false); });
    miNewGroup = add(miNew, "miNewGroup", tr("Subgroup..."), [this] { NewGroup(); });
    miEdit = add(folderMenu, "miEdit", tr("Edit..."), [this] { EditFolder(); });
    miDelete = add(folderMenu, "miDelete", tr("Delete..."), [this] { DeleteFolder(); });
    folderMenu->addSeparator();
    miExport = add(folderMenu, "miExport", tr("Export..."), [this] { exportList({Focused()->listID, Focused()->name}); });
    miImportPrivate = add(folderMenu, "miImportPrivate", tr("Import as private..."), [this] { importLists(FrameData()->user.userID); });
    miImportCommon = add(folderMenu, "miImportCommon", tr("Import as common..."), [this] { importLists({}); });
    add(itemMenu, "miEditTemplate", tr("Edit..."), [this] { EditTemplate(); });
    add(itemMenu, "miDeleteTemplate", tr("Delete..."), [this] { DeleteTemplate(); });
    tbSaveItem = add(nullptr, "tbSaveItem", tr("Save new template as..."), [this] { SaveNewTemplate(); });
    tbSaveItem->setIcon(Icon("save"));
    setLayout(column(toolBar({tbSaveItem}), row(TreeListFolder, TreeListItem),
                     ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose"})));
    resize(860, 460);

    for (const auto &[grid, menu] : {std::pair{TreeListFolder->SubTreeList, folderMenu}, {TreeListItem->SubTreeList, itemMenu}})
        on(grid, &Grid::ContextPopup, this, [grid, menu](const QPoint &at) { menu->popup(grid->viewport()->mapToGlobal(at)); });
    on(TreeListFolder->SubTreeList, &Grid::FocusedNodeChanged, this, [this] { ShowFolder(); });
    on(TreeListItem->SubTreeList, &Grid::StartDrag, this, [this] {
        dragged_.clear();
        for (const TZVTreeListRow *const row : TreeListItem->GetSelectedRows())
            dragged_ << row->GetData();
    });
    on(TreeListFolder->SubTreeList, &Grid::DragOver, this, [this](QDropEvent *, TZVTreeListRow *target, bool &accept) {
        accept = target && !dragged_.isEmpty();
    });
    on(TreeListFolder->SubTreeList, &Grid::DragDrop, this, [this](QDropEvent *, TZVTreeListRow *target) {
        if (target)
            MoveDragged(std::any_cast<Place>(target->GetObject()));
    });
}

void ManageTemplatesDialog::setVisible(bool visible)
{
    if (visible && !isVisible())
        Load(0, offered_ && offered_->itemID > 0 ? offered_->parentItemID : 0);
    TZVStoredPosForm::setVisible(visible);
}

void ManageTemplatesDialog::Load(int listID, int itemID)
{
    const WaitCursor wait;
    std::vector<TemplateList> lists = server.ListsOfUser();
    std::erase_if(lists, [this](const TemplateList &list) { return !list.userID && !IsAdministrator() && !madeLists_.contains(list.listID); });
    QString ids = ",";
    for (const TemplateList &list : lists)
        ids += QString::number(list.listID) + ',';
    items_ = FromRows<TemplateItem>(server.items(ids));
    {
        const UpdateLock lock(TreeListFolder);
        TreeListFolder->Clear();
        for (const TemplateList &list : lists) {
            TZVTreeListRow *const node = TreeListFolder->AddRow(0, true, list.name);
            node->GetCell(0)->SetImageIndex(list.userID ? tiPrivateList : tiCommonList);
            AddGroups(node, {list.listID, 0, list.name, list.userID == FrameData()->user.userID, list.version});
        }
        TreeListFolder->SetSelectedRow(0);
        for (const TZVTreeListRow *node = TreeListFolder->GetRow(0); node; node = node->GetNext())
            if (const auto place = std::any_cast<Place>(node->GetObject()); place.itemID == itemID && (itemID || place.listID == listID))
                TreeListFolder->SetSelectedRow(node->GetIndex());
    }
    ShowFolder();
}

void ManageTemplatesDialog::AddGroups(TZVTreeListRow *node, const Place &place)
{
    node->SetObject(place);
    node->SetExpanded(true);
    for (const TemplateItem &item : items_)
        if (item.folder && item.listID == place.listID && item.parentItemID == place.itemID)
            AddGroups(node->AddChild(item.name), {item.listID, item.itemID, item.name, place.isOwn, place.version});
}

void ManageTemplatesDialog::Changed(int listID, int itemID)
{
    changed_ = true;
    const Place place = listID ? Place{listID, itemID} : Focused().value_or(Place());
    Load(place.listID, place.itemID);
}

std::optional<ManageTemplatesDialog::Place> ManageTemplatesDialog::Focused() const
{
    const TZVTreeListRow *const node = TreeListFolder->GetFocusedRow();
    return node ? std::optional(std::any_cast<Place>(node->GetObject())) : std::nullopt;
}

void ManageTemplatesDialog::ShowFolder()
{
    const std::optional<Place> place = Focused();
    for (QAction *const change : {miEdit, miDelete})
        change->setEnabled(place && (place->isOwn || IsAdministrator()));
    tbSaveItem->setEnabled(place && offered_);
    miNewGroup->setEnabled(place.has_value());
    miNewCommonList->setEnabled(allMayAdd || IsAdministrator());
    miExport->setEnabled(exportList && place && !place->itemID);
    miImportPrivate->setEnabled(bool(importLists));
    miImportCommon->setEnabled(importLists && IsAdministrator());
    for (TZVTreeListRow *node = TreeListFolder->GetRow(0); node; node = node->GetNext())
        if (node->GetParent())
            node->GetCell(0)->SetImageIndex(node == TreeListFolder->GetFocusedRow() ? tiOpenGroup : tiGroup);

    const UpdateLock lock(TreeListItem);
    TreeListItem->Clear();
    for (const TemplateItem &item : items_) {
        if (!place || item.folder || item.listID != place->listID || item.parentItemID != place->itemID)
            continue;
        TZVTreeListRow *const row = TreeListItem->AddRow();
        row->SetData(item.itemID);
        for (int column = 0; const QString &text : {item.name, item.drugName, item.strength, item.form, DosageInOneLine(item.dosage)})
            row->GetCell(column++)->SetText(text);
    }
}

QString ManageTemplatesDialog::AskName(const QString &title, const QString &proposed, bool ofList)
{
    QInputDialog dialog(this);
    dialog.setWindowTitle(title);
    dialog.setLabelText(tr("Name:"));
    dialog.setTextValue(proposed);
    ui::SetFieldSize(dialog.findChild<QLineEdit *>(), ofList ? server.list(0) : server.item(0), "Name");
    return dialog.exec() ? dialog.textValue().trimmed() : QString();
}

void ManageTemplatesDialog::NewList(bool isCommon)
{
    if (const QString name = AskName(tr("New List"), tr("New template list"), true); !name.isEmpty())
        Changed(madeLists_.emplace_back(server.AddList(name, isCommon ? UserID() : FrameData()->user.userID)));
}

void ManageTemplatesDialog::NewGroup()
{
    const Place place = Focused().value();
    const QString name = AskName(tr("New group"), tr("New template group"), false);
    if (name.isEmpty())
        return;
    Recordset group = server.NewItem(place.listID, place.itemID);
    group.Set("Name", name);
    group.Set("Folder", true);
    group.Post();
    Changed(place.listID, server.saveItem(group));
}

void ManageTemplatesDialog::Rename(int itemID, const QString &name)
{
    if (Recordset rows = itemID ? server.item(itemID) : server.list(Focused()->listID); !rows.IsEmpty()) {
        rows.Set("Name", name);
        rows.Post();
        (itemID ? server.saveItem : server.saveList)(rows);
    }
    Changed();
}

void ManageTemplatesDialog::EditFolder()
{
    const Place place = Focused().value();
    if (const QString name = AskName(place.itemID ? tr("Edit template group") : tr("Edit template list"), place.name, !place.itemID); !name.isEmpty())
        Rename(place.itemID, name);
}

void ManageTemplatesDialog::DeleteFolder()
{
    const Place place = Focused().value();
    const QString question = place.itemID ? tr("Would you like to delete group: %1 and all of it's childnodes ?")
                                          : tr("Would you like to delete template list: %1 and all of it's childnodes ?");
    if (!IsOnPurpose({question.arg(place.name)}))
        return;
    try {
        place.itemID ? server.deleteItem(place.itemID, place.version) : server.deleteList(place.listID, place.version);
    } catch (const FacadeError &) {
        Changed();
        throw;
    }
    Changed(place.listID);
}

void ManageTemplatesDialog::EditTemplate()
{
    const TZVTreeListRow *const row = TreeListItem->GetFocusedRow();
    if (!row)
        return;
    if (TZVFormPrescEditTemplate dialog(this, tr("Template name:"), row->GetText(0)); dialog.ShowModal() == mrOk)
        Rename(row->GetData(), dialog.Name());
}

void ManageTemplatesDialog::DeleteTemplate()
{
    const TZVTreeListRow *const row = TreeListItem->GetFocusedRow();
    if (!row || !IsOnPurpose({tr("Would you like to delete template: %1 ?").arg(row->GetText(0))}))
        return;
    if (Recordset item = server.item(row->GetData()); !item.IsEmpty()) {
        item.Delete();
        server.saveItem(item);
    }
    Changed();
}

void ManageTemplatesDialog::SaveNewTemplate()
{
    TZVFormPrescEditTemplate dialog(this, tr("Save new template in group: %1").arg(Focused().value().name), offered_.value().name);
    if (dialog.ShowModal() != mrOk)
        return;
    offered_->name = dialog.Name();
    StoreTemplate(-1);
    Changed();
}

bool ManageTemplatesDialog::Manage(int itemID)
{
    if (itemID < 1) {
        ShowModal();
    } else if (MessageDlgDefault(tr("Would you like to update template:") + "\r\n" + offered_.value().name, mtConfirmation, mbYes | mbNo) == mrYes) {
        StoreTemplate(itemID);
        changed_ = true;
    }
    return changed_;
}

void ManageTemplatesDialog::StoreTemplate(int itemID)
{
    Recordset item = itemID > 0 ? server.item(itemID) : server.NewItem(Focused().value().listID, Focused()->itemID);
    if (itemID > 0 && item.IsEmpty())
        throw Error(tr("The template has been deleted."));
    item.Set("Name", offered_->name);
    offered_->write(item);
    item.Post();
    server.saveItem(item);
}

void ManageTemplatesDialog::MoveDragged(const Place &to)
{
    guarded(this, [&] {         // those before one that is refused have moved, and are shown so
        for (const int itemID : std::exchange(dragged_, {})) {
            Recordset item = server.item(itemID);
            if (item.RecordCount() != 1)
                continue;
            SetFieldAsVariant(item, "ParentItemID", to.itemID, !to.itemID);
            item.Set("ListID", to.listID);
            item.Post();
            server.saveItem(item);
        }
    });
    Changed();
}

#include "moc_templatedialogs.cpp"
