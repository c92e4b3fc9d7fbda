#include "frames/addresses/addresslist.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/lists/selectfound.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "core/facade/address.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"

namespace {
std::shared_ptr<IAddress> Book() { return CoAddress::CreateRemote(FrameData()->host); }

// The pictures of the address book have none of a person.
int PersonImage()
{
    static const int index = ImageModule2().Address16.Add(ImageModule2().Common_Images16.Get(34));
    return index;
}
}

bool GuthMatch(const QString &searchText, const QString &name)
{
    QString a = ' ' + searchText.trimmed() + "  ", b = ' ' + name.trimmed() + "  ";
    if (a.size() == 3 || b.size() == 3)
        return false;
    if (b.size() < a.size())
        a.swap(b);
    // Both texts have blanks around them, so that i - 1 and i + 1 always exist.
    for (int i = 0; i < a.size(); ++i)
        if (a[i] != ' ' && a[i] != b[i] && a[i] != b[i + 1] && a[i] != b[i + 2] && a[i] != b[i - 1] && a[i - 1] != b[i] && a[i + 1] != b[i] && a[i + 2] != b[i]
            && a[i + 1] != b[i + 1] && a[i + 2] != b[i + 2])
            return false;
    return true;
}

TZVAddressListFrame::TZVAddressListFrame(QWidget *parent)
    : QWidget(parent), ActionSOStandard(ui::action("ActionSOStandard", tr("Standard search"))),
      ActionSOFullText(ui::action("ActionSOFullText", tr("Full text search"))),
      ActionGuthMatch(ui::action("ActionGuthMatch", tr("GuthMatch search"))), ActionShowInactive(ui::action("ActionShowInactive", tr("Show inactive"))),
      ActionDeleteAddress(ui::action("ActionDeleteAddress", tr("&Delete"), "delete")),
      ActionRemoveFromGroup(ui::action("ActionRemoveFromGroup", tr("&Remove from group"), "remove")),
      ActionAddToGroup(ui::action("ActionAddToGroup", tr("Add to &group..."), "add")), GroupFrame(new TZVAddressGroup), TreeList(new TZVTreeList),
      rows_(TreeList,
            {Column<ListedAddress>("Name", tr("Name"), 200, &ListedAddress::name).Images(&ImageModule2().Address16, [](const ListedAddress &a) { return a.active ? 0 : 2; }).AutoWidth(),
             Column<ListedAddress>("Address1", tr("Address 1"), 150, &ListedAddress::address1).AutoWidth(),
             {"Address2", tr("Address 2"), 100, &ListedAddress::address2}},
            &ListedAddress::id),
      filterBar_(new QWidget), chkShowAll_(new QCheckBox(tr("Show all")))
{
    TreeList->setObjectName("TreeList");
    TreeList->SubTreeList->SetMultiSelect(true);
    TreeList->SubTreeList->SetDragMode(true, false);
    TreeList->SubTreeList->SetIncSearch(0);
    TreeList->SubTreeList->setUniformRowHeights(false);         // the names of a hospital's clinics differ in their last words
    rows_.look = [](const ListedAddress &address, TZVTreeListRow &row) { row.SetHasChildren(address.personCount > 0); };
    chkShowAll_->setObjectName("chkShowAll");
    filterBar_->hide();

    auto *const right = new QWidget;
    right->setLayout(ui::areas(filterBar_, TreeList));
    auto *const splitter = new QSplitter;
    splitter->addWidget(GroupFrame);
    splitter->addWidget(right);
    splitter->setSizes({220, 600});
    splitter->setStretchFactor(1, 1);
    splitter->setChildrenCollapsible(false);
    setLayout(ui::areas(splitter));
    setFocusProxy(GroupFrame);

    auto *const options = new QActionGroup(this);
    for (QAction *const action : {ActionSOStandard, ActionSOFullText, ActionGuthMatch, ActionShowInactive, ActionDeleteAddress,
                                  ActionRemoveFromGroup, ActionAddToGroup})
        action->setParent(this);
    int option = 0;
    for (QAction *const action : {ActionSOStandard, ActionSOFullText, ActionGuthMatch}) {
        action->setCheckable(true);
        options->addAction(action);
        on(action, &QAction::triggered, this, [this, option] {
            SetSearchOption(option);
            if (TZVAddressGroup::IsSearchNode(GroupFrame->GetFocusedNode()))
                Search(GroupFrame->SearchText);
        });
        ++option;
    }
    ActionSOStandard->setChecked(true);
    ActionShowInactive->setCheckable(true);
    on(ActionShowInactive, &QAction::triggered, this, &TZVAddressListFrame::RefreshList);
    on(ActionDeleteAddress, &QAction::triggered, this, &TZVAddressListFrame::Delete);
    on(ActionRemoveFromGroup, &QAction::triggered, this, &TZVAddressListFrame::RemoveFromGroup);
    on(ActionAddToGroup, &QAction::triggered, this, &TZVAddressListFrame::AddToGroup);
    on(chkShowAll_, &QCheckBox::clicked, this, &TZVAddressListFrame::RefreshList);

    settled_.setSingleShot(true);
    settled_.setInterval(500);
    on(&settled_, &QTimer::timeout, this, &TZVAddressListFrame::ReportSelection);
    const TZVCustomcxTreeList *const list = TreeList->SubTreeList;
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        UpdateActions();
        settled_.start();
    });
    on(list, &TZVCustomcxTreeList::Enter, this, [this] {
        UpdateActions();
        ReportSelection();
    });
    on(list, &TZVCustomcxTreeList::StartDrag, this, [this] { dragged_ = GetSelectedAddresses(); });         // the list may be read again meanwhile
    on(list, &TZVCustomcxTreeList::Expanding, this, &TZVAddressListFrame::LoadPersons);
    OnPicked(TreeList, this, [this] { emit OnAddressActivated(); });
    UpdateActions();
}

TZVAddressListFrame::~TZVAddressListFrame()
{
    if (FrameData() && FrameData()->settings)
        settings_.Store([this](TRegItem *node) { WriteSettings(node); });
}

void TZVAddressListFrame::WriteSettings(TRegItem *node) const
{
    auto settings = TZVCustomSettings(node).Read<TZVAddressSettings>();
    if (settings.saveSearchOption)
        settings.searchOptionIndex = searchOption_;
    if (settings.savePosOnExit)
        settings.treeGroupIndex = GroupFrame->FocusedGroupID;
    TZVCustomSettings(node).Write(settings);
}

void TZVAddressListFrame::InitAddressList()
{
    on(GroupFrame, &TZVAddressGroup::OnGroupChanged, this, &TZVAddressListFrame::GroupChanged);
    on(GroupFrame, &TZVAddressGroup::OnSearchTextChange, this, &TZVAddressListFrame::Search);
    on(GroupFrame, &TZVAddressGroup::OnSearchDone, this, [this] {
        SelectFound(*TreeList, GroupFrame->SearchText);
        TreeList->setFocus();
    });
    on(GroupFrame, &TZVAddressGroup::OnDropOnGroup, this, &TZVAddressListFrame::DropOnGroup);
    FindAnew(*TreeList, [this] { GroupFrame->Rebuild(); });
    if (!AddressFilter.isEmpty()) {
        auto *const image = new QLabel;
        image->setPixmap(ImageModule2().Common_Images16.Get(51).pixmap(16));
        filterBar_->setLayout(ui::row(image, new QLabel(FilterCaption), ui::stretch(), chkShowAll_));
        filterBar_->show();
    }
    const auto settings = ModuleSettings(ModuleID).Read<TZVAddressSettings>();
    if (settings.saveSearchOption)
        SetSearchOption(settings.searchOptionIndex);
    if (!settings.savePosOnExit || !settings.treeGroupIndex || !GroupFrame->SelectGroup(settings.treeGroupIndex))
        GroupFrame->SelectGroup(TZVAddressGroup::searchGroupID);
    initialized_ = true;
    settings_.Begin(ModuleSettingsPath(ModuleID), [this](TRegItem *node) { WriteSettings(node); });
}

QToolButton *TZVAddressListFrame::MakeAlternatives(const QList<QAction *> &more)
{
    auto *const button = new QToolButton;
    auto *const menu = new QMenu(button);
    menu->addActions({ActionSOStandard, ActionSOFullText, ActionGuthMatch});
    menu->addSeparator();
    menu->addAction(ActionShowInactive);
    if (!more.isEmpty())
        menu->addSeparator();
    for (QAction *const action : more) {
        action->setParent(menu);
        menu->addAction(action);
    }
    button->setObjectName("btnAlternatives");
    button->setText(tr("&Alternatives"));
    button->setToolButtonStyle(Qt::ToolButtonTextOnly);
    button->setPopupMode(QToolButton::InstantPopup);
    button->setMenu(menu);
    return button;
}

void TZVAddressListFrame::GroupChanged(TZVTreeListRow *node)
{
    const auto whateverIsRead = qScopeGuard([this] { ReportSelection(); });
    LoadGroupList(node);
}

void TZVAddressListFrame::LoadGroupList(const TZVTreeListRow *node)
{
    const WaitCursor wait;
    const AddressNodeKind kind = TZVAddressGroup::GetNodeKind(node);
    if (kind == anSearch)
        return Search(GroupFrame->SearchText);
    FillAddressTree([&] {
        return kind == anGroup ? FromRows<ListedAddress>(Book()->GetGroupAddresses(FrameData()->ticket, TZVAddressGroup::GetNodeGroupID(node), true))
                               : std::vector<ListedAddress>();
    });
}

void TZVAddressListFrame::Search(const QString &text)
{
    const WaitCursor wait;
    GroupFrame->SearchText = text;
    const QString sought = QString(text).remove('%').trimmed();
    const auto isFound = [&](const ListedAddress &address) {
        return sought.isEmpty() || (searchOption_ == 2 ? GuthMatch(text, address.name) : searchOption_ == 1 ? address.name.contains(sought, Qt::CaseInsensitive)
                                                                                                            : address.name.startsWith(sought, Qt::CaseInsensitive));
    };
    FillAddressTree([&] {
        if (!register_)
            register_ = FromRows<ListedAddress>(Book()->GetAddressList(FrameData()->ticket, 0, ActionShowInactive->isChecked()));
        std::vector<ListedAddress> found;
        std::ranges::copy_if(*register_, std::back_inserter(found), isFound);
        return found;
    });
}

void TZVAddressListFrame::SetSearchOption(int option)
{
    QAction *const actions[] = {ActionSOStandard, ActionSOFullText, ActionGuthMatch};
    if (option < 0 || option > 2)
        return;
    searchOption_ = option;
    actions[option]->setChecked(true);
}

void TZVAddressListFrame::FillAddressTree(const std::function<std::vector<ListedAddress>()> &read)
{
    const UpdateLock lock(TreeList);
    FindAnew(*TreeList, [&] {       // nobody has chosen the neighbour of an address that is gone
        std::vector<ListedAddress> addresses = read();
        if (!AddressFilter.isEmpty() && !chkShowAll_->isChecked())
            std::erase_if(addresses, [this](const ListedAddress &address) { return !AddressFilter.contains(address.id); });
        rows_.Load(std::move(addresses));
    });
    UpdateActions();
}

void TZVAddressListFrame::LoadPersons(TZVTreeListRow *row)
{
    const ListedAddress *const address = rows_.Get(row);
    if (!address || row->GetParent() || row->GetChildCount())
        return;
    const WaitCursor wait;
    Recordset persons = Book()->GetChildAddresses(FrameData()->ticket, address->id);
    for (persons.First(); !persons.Eof(); persons.Next())
        if (persons.Bool("Active")) {
            TZVTreeListRow *const person = row->AddChild(persons.Text("Name"));
            person->GetCell(0)->SetImageIndex(PersonImage());
            person->GetCell(1)->SetText(persons.Text("Title"));
            person->SetTag(persons.Int("PersonID"));
        }
}

AddressID TZVAddressListFrame::GetSelectedAddressID() const
{
    const ListedAddress *const address = rows_.Current();
    return address ? address->id : AddressID();
}

int TZVAddressListFrame::GetSelectedPersonID() const
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    return row && row->GetParent() ? row->GetTag() : -1;
}

void TZVAddressListFrame::ReportSelection()
{
    settled_.stop();
    emit OnAddressSelected(GetSelectedAddressID(), GetSelectedPersonID());
}

void TZVAddressListFrame::RefreshList()
{
    register_.reset();
    const TZVTreeListRow *const node = GroupFrame->GetFocusedNode();
    if (!node)
        return;
    const AddressID selected = GetSelectedAddressID();
    LoadGroupList(node);
    rows_.Select(selected);
    ReportSelection();
}

void TZVAddressListFrame::Select(AddressID address)
{
    if (!rows_.Select(address))
        TreeList->SubTreeList->selectionModel()->clear();
    ReportSelection();
}

void TZVAddressListFrame::UpdateActions()
{
    const TZVTreeListRow *const node = GroupFrame->GetFocusedNode();
    const bool chosen = TreeList->GetFocusedRow();
    ActionAddToGroup->setEnabled(chosen);
    ActionRemoveFromGroup->setEnabled(chosen && TZVAddressGroup::CanEditGroupOfNode(node) && GetGroupID() > 0);
    ActionDeleteAddress->setEnabled(chosen && TZVAddressGroup::IsSearchNode(node));
}

void TZVAddressListFrame::Delete()
{
    const AddressID address = GetSelectedAddressID();
    const int person = GetSelectedPersonID();
    if (!address)
        return;
    const QString question = person > 0 ? tr("Do you want to delete the person: %s ?") : tr("Do you want to delete the adress: %s ?");
    if (MessageDlgHelp(QString(question).replace("%s", TreeList->GetFocusedRow()->GetText(0)), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const Ticket &ticket = FrameData()->ticket;
    Recordset row = person > 0 ? Book()->GetPerson(ticket, person) : Book()->GetAddress(ticket, address);
    if (row.RecordCount() == 1) {
        row.Delete();
        person > 0 ? void(Book()->SavePersons(ticket, row)) : void(Book()->SaveAddress(ticket, row));
    }
    RefreshList();
}

void TZVAddressListFrame::RemoveFromGroup()
{
    const ListedAddress *const address = rows_.Current();
    if (!address || GetGroupID() <= 0 || !TZVAddressGroup::CanEditGroupOfNode(GroupFrame->GetFocusedNode()))
        return;
    const AddressID id = address->id;   // a copy, since the list may be read again while the question is open
    const int group = GetGroupID();
    if (MessageDlgHelp(tr("Do you want to remove the address: %s from the selected group?").replace("%s", address->name), mtConfirmation,
                       mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    Book()->RemoveAddressFromGroup(FrameData()->ticket, group, id);
    RefreshList();
}

QList<AddressID> TZVAddressListFrame::GetSelectedAddresses() const
{
    QList<AddressID> ids;
    for (const ListedAddress *const address : rows_.Selected())
        if (!ids.contains(address->id))
            ids << address->id;
    return ids;
}

void TZVAddressListFrame::AddToGroup()
{
    TZVAddAddressToGroup dialog(this);
    if (dialog.ShowModal() != mrOk)
        return;
    for (const AddressID address : GetSelectedAddresses())
        Book()->AddAddressToGroup(FrameData()->ticket, dialog.ChosenGroupID, address);
}

void TZVAddressListFrame::DropOnGroup(int group)
{
    for (const AddressID address : dragged_)
        if (group > 0)
            Book()->AddAddressToGroup(FrameData()->ticket, group, address);
    RefreshList();
}

#include "moc_addresslist.cpp"
