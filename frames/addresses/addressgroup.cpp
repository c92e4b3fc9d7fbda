#include "frames/addresses/addressgroup.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "core/facade/address.h"
#include "core/facade/levels.h"
#include "core/session/framedata.h"

TZVAddressGroup::TZVAddressGroup(QWidget *parent) : QWidget(parent), TreeList(new TZVTreeList)
{
    TreeList->setObjectName("tlGroups");
    TreeList->AddColumn(tr("Address groups"), 140).SetAutoWidth(true).SetImages(&ImageModule2().Common_Images16);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->SetIncSearch(0);
    TreeList->SubTreeList->SetDragMode(false, true);
    TreeList->SubTreeList->SetRowHeight(24);            // one of the rows contains a field
    setLayout(ui::areas(TreeList));
    setFocusProxy(TreeList);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this](TZVTreeListRow *node) {
        if (updates_ || !node)
            return;
        FocusedGroupID = GetNodeGroupID(node);
        for (TZVTreeListRow *group = TreeList->GetRow(0); group; group = group->GetNext())
            if (GetNodeKind(group) == anGroup)
                group->GetCell(0)->SetImageIndex(group == node ? 19 : 4);
        UpdateTabStops();
        emit OnGroupChanged(node);
        if (IsSearchNode(node) && TreeList->SubTreeList->hasFocus())
            edtSearch_->setFocus();
    });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Enter, this, [this] {
        if (IsSearchNode(GetFocusedNode()) && TreeList->SubTreeList->hasFocus())
            edtSearch_->setFocus();
    }, Qt::QueuedConnection);               // later, when the click has selected the row
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::DragOver, this,
       [](QDropEvent *, TZVTreeListRow *node, bool &accept) { accept = CanEditGroupOfNode(node); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::DragDrop, this,
       [this](QDropEvent *, TZVTreeListRow *node) { emit OnDropOnGroup(node ? GetNodeGroupID(node) : 0); });
}

bool TZVAddressGroup::CanEditGroupKind(AddressNodeKind kind)
{
    const int level = FrameData()->adminLevel;
    return kind >= anSystem && kind <= anUser && level >= adNone && level <= adSystem && kind >= anUser - level;
}

bool TZVAddressGroup::CanEditGroupOfNode(const TZVTreeListRow *node)
{
    return node && node->GetParent() && CanEditGroupKind(GetNodeKind(node->GetParent()));
}

void TZVAddressGroup::Rebuild()
{
    BuildRootNodes();
    if (ShowFind)
        ShowSearchField();
    LoadAllGroups();
}

void TZVAddressGroup::BuildRootNodes()
{
    const QScopedValueRollback updating(updates_, updates_ + 1);
    TreeList->Clear();
    if (ShowFind) {
        AddRoot(anFind, tr("Find"), 17);
        TZVTreeListRow *const search = TreeList->AddRow(1);
        search->SetTag(anSearch);
        search->SetData(searchGroupID);
    }
    if (ShowAllKinds || CanEditGroupKind(anSystem))
        AddRoot(anSystem, tr("System groups"), 16);
    if (ShowAllKinds || CanEditGroupKind(anUnit))
        AddRoot(anUnit, FrameData()->unitName, 6);
    AddRoot(anUser, FrameData()->user.name, 18);
}

void TZVAddressGroup::AddRoot(AddressNodeKind kind, const QString &caption, int image)
{
    TZVTreeListRow *const root = TreeList->AddRow(0, true, caption);
    root->SetTag(kind);
    root->SetData(kind == anFind ? -4 : -int(kind));
    root->GetCell(0)->SetImageIndex(image);
}

void TZVAddressGroup::LoadAllGroups()
{
    const WaitCursor wait;
    const QScopedValueRollback updating(updates_, updates_ + 1);
    // Rows are changed one by one: an update of the whole list would remove the search field for a moment, and with it the focus.
    for (TZVTreeListRow *root = TreeList->GetRow(0); root; root = root->GetNext())
        if (!root->GetParent() && GetNodeKind(root) != anFind)
            LoadGroups(*root);
    TreeList->FullExpand();
}

void TZVAddressGroup::LoadGroups(TZVTreeListRow &root)
{
    while (root.GetChildCount())
        TreeList->DeleteRow(root.GetChild(0)->GetIndex());
    const TZVFrameData &session = *FrameData();
    const auto book = CoAddress::CreateRemote(session.host);
    Recordset groups = GetNodeKind(&root) == anSystem ? book->GetSystemGroups(session.ticket)
                     : GetNodeKind(&root) == anUnit ? book->GetUnitGroups(session.ticket, session.unitID)
                     : book->GetUserGroups(session.ticket, session.user.userID);
    for (groups.First(); !groups.Eof(); groups.Next()) {
        TZVTreeListRow *const group = root.AddChild(groups.Text("GroupName"));
        group->SetTag(anGroup);
        group->SetData(groups.Int("AddrGrpID"));
        group->GetCell(0)->SetImageIndex(4);
    }
}

bool TZVAddressGroup::SelectGroup(int group)
{
    for (TZVTreeListRow *node = TreeList->GetRow(0); node; node = node->GetNext())
        if (GetNodeGroupID(node) == group)
            return TreeList->SetSelectedRow(node->GetIndex()), true;
    return false;
}

void TZVAddressGroup::ShowSearchField()
{
    const QAbstractItemModel *const rows = TreeList->SubTreeList->model();
    edtSearch_ = new QLineEdit(SearchText);
    edtSearch_->setObjectName("edtSearch");
    edtSearch_->setPlaceholderText(tr("Enter text to search for..."));
    edtSearch_->installEventFilter(this);
    on(edtSearch_.get(), &QLineEdit::textChanged, this, [this](const QString &text) { emit OnSearchTextChange(SearchText = text); });
    TreeList->SubTreeList->setIndexWidget(rows->index(0, 0, rows->index(0, 0)), edtSearch_);
    setTabOrder(TreeList->SubTreeList, edtSearch_);
    UpdateTabStops();
}

// Tab stops only once in the list: at the search field, or at the rows when another row is selected.
void TZVAddressGroup::UpdateTabStops()
{
    const bool searches = edtSearch_ && IsSearchNode(GetFocusedNode());
    TreeList->SubTreeList->setFocusPolicy(searches ? Qt::ClickFocus : Qt::StrongFocus);
    if (edtSearch_)
        edtSearch_->setFocusPolicy(searches ? Qt::StrongFocus : Qt::ClickFocus);
}

bool TZVAddressGroup::eventFilter(QObject *field, QEvent *event)
{
    if (event->type() == QEvent::FocusIn)
        SelectGroup(searchGroupID);
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        emit OnSearchDone();                // and does not press the default button of a dialog
        return true;
    }
    if (key != Qt::Key_Up && key != Qt::Key_Down)
        return false;
    TreeList->SubTreeList->setFocus();
    QCoreApplication::sendEvent(TreeList->SubTreeList, event);
    return true;
}

TZVAddAddressToGroup::TZVAddAddressToGroup(QWidget *owner) : TZVStoredPosForm(owner, "AddAddressToGroup")
{
    using namespace ui;
    setWindowTitle(tr("Add address to group"));
    helpContext = HelpContext(111009);
    auto *const groups = new TZVAddressGroup;
    const auto choose = [this, groups] {
        ChosenGroupID = groups->FocusedGroupID;
        return groups->GetFocusedNode() != nullptr;
    };
    setLayout(column(groups, ButtonRow({.onOK = choose})));
    OKButton()->setEnabled(false);
    groups->ShowFind = groups->ShowAllKinds = false;
    on(groups, &TZVAddressGroup::OnGroupChanged, this, [this](TZVTreeListRow *node) { OKButton()->setEnabled(node->GetParent()); });
    groups->Rebuild();
    groups->setFocus();
    if (!PositionRestored())
        resize(340, 400);
}

#include "moc_addressgroup.cpp"
