#include "frames/selectusers.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/facade/sessionfacade.h"
#include "core/session/framedata.h"

namespace {
QLabel *CaptionOver(const QString &text, QWidget *widget)
{
    auto *const label = new QLabel(text);
    label->setBuddy(widget);
    return label;
}

QListWidget *UserList(const char *name)
{
    auto *const list = new PickList;
    list->setObjectName(name);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    return list;
}
}

TframeSelectUsers::TframeSelectUsers(QWidget *parent)
    : QWidget(parent), cmbUnits_(new ChoiceBox), lbUsers_(UserList("lbUsers")), lbSelected_(UserList("lbSelected")),
      lblSelected_(CaptionOver(tr("&Selected users:"), lbSelected_)), pnlSelected_(new QWidget), btnSelect_(ui::button("btnSelect", ">")),
      btnUnselect_(ui::button("btnUnselect", "<")), btnUnselectAll_(ui::button("btnUnselectAll", tr("&Unselect all")))
{
    using namespace ui;
    images_.Add(Icon("user"));
    cmbUnits_->setObjectName("cmbUnits");
    btnSelect_->setAccessibleName(tr("Select"));
    btnUnselect_->setAccessibleName(tr("Unselect"));
    auto *const chosen = new QHBoxLayout(pnlSelected_);
    chosen->setContentsMargins(0, 0, 0, 0);
    chosen->addLayout(column(stretch(), btnSelect_, btnUnselect_, stretch()));
    chosen->addLayout(column(lblSelected_, lbSelected_, btnUnselectAll_), 1);
    auto *const lists = new QHBoxLayout;
    lists->addLayout(column(CaptionOver(tr("Us&ers:"), lbUsers_), lbUsers_), 1);
    lists->addWidget(pnlSelected_, 2);
    QVBoxLayout *const all = column(line(tr("U&nits"), cmbUnits_), lists);
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    setFocusProxy(lbUsers_);

    on(cmbUnits_, &QComboBox::currentIndexChanged, this, &TframeSelectUsers::FillUsers);
    on(lbUsers_, &QListWidget::currentRowChanged, this, [this](int row) {
        if (row >= 0)
            focused_[ShownUnit()] = users_[size_t(row)];
    });
    on(lbUsers_, &QListWidget::itemSelectionChanged, this, &TframeSelectUsers::UpdateButtons);
    on(lbSelected_, &QListWidget::itemSelectionChanged, this, &TframeSelectUsers::UpdateButtons);
    for (const auto &[list, key, button, work] : {std::tuple(lbUsers_, Qt::Key_Insert, btnSelect_, &TframeSelectUsers::SelectFocused),
                                                  std::tuple(lbSelected_, Qt::Key_Delete, btnUnselect_, &TframeSelectUsers::Unselect)}) {
        auto *const shortCut = new QShortcut(key, list);
        shortCut->setContext(Qt::WidgetShortcut);
        on(shortCut, &QShortcut::activated, this, work);
        on(list, &QListWidget::itemActivated, this, work);
        on(button, &QPushButton::clicked, this, work);
    }
    on(btnUnselectAll_, &QPushButton::clicked, this, [this] {
        lbSelected_->selectAll();
        Unselect();
    });
    UpdateButtons();
}

void TframeSelectUsers::SetMultiSelect(bool on)
{
    multiSelect_ = on;
    pnlSelected_->setVisible(on);
    lbUsers_->setSelectionMode(on ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
}

void TframeSelectUsers::SetShowUnits(bool on)
{
    showUnits_ = on;
    cmbUnits_->setVisible(on);
}

void TframeSelectUsers::SetEditable(bool on)
{
    editable_ = on;
    UpdateButtons();
}

void TframeSelectUsers::SetSelectedCaption(const QString &caption)
{
    lblSelected_->setText(caption);
}

void TframeSelectUsers::Prepare()
{
    {
        const QSignalBlocker quiet(cmbUnits_);
        if (!cmbUnits_->count()) {
            const Ticket &ticket = FrameData()->ticket;
            const QString &host = FrameData()->host;
            Recordset units = OnlyUserUnits ? CoSessionFacade::CreateRemote(host)->GetUnits(ticket) : CoEditPatient::CreateRemote(host)->GetUnits(ticket);
            for (units.First(); !units.Eof(); units.Next())
                cmbUnits_->addItem(units.Text("Name"), units.Int("UnitID"));
        }
        cmbUnits_->setCurrentIndex(cmbUnits_->findData(FrameData()->unitID.value));
    }
    lbUsers_->setFocus();
    FillUsers();
}

UnitID TframeSelectUsers::ShownUnit() const
{
    return showUnits_ ? UnitID(cmbUnits_->currentData().toInt()) : FrameData()->unitID;
}

void TframeSelectUsers::FillUsers()
{
    lbUsers_->clear();
    users_.clear();
    if (OnFillUsers)
        OnFillUsers(*this);
    const UnitID unit = ShownUnit();
    Recordset rows = CoFrameSet::CreateRemote(FrameData()->host)->GetUnitUsers(FrameData()->ticket, unit);
    for (rows.First(); !rows.Eof(); rows.Next())
        users_.push_back({.value = rows.Int("UserID"), .name = rows.Text("Name"), .imageIndex = 0});
    int focus = 0;
    const auto before = focused_.find(unit);
    for (const TZVSelectItem &user : users_) {
        if (before != focused_.end() && user.IsSame(before->second))
            focus = lbUsers_->count();
        new QListWidgetItem(images_.Get(user.imageIndex), user.name, lbUsers_);
    }
    lbUsers_->setCurrentRow(focus);
    ShowSelected();
}

// Selects the same users in both lists.
void TframeSelectUsers::ShowSelected()
{
    lbSelected_->clear();
    for (const TZVSelectItem &item : selected_)
        new QListWidgetItem(images_.Get(item.imageIndex), item.name, lbSelected_);
    for (int row = 0; row < lbUsers_->count(); ++row)
        lbUsers_->item(row)->setForeground(IsSelected(users_[size_t(row)]) ? palette().placeholderText() : palette().text());
    UpdateButtons();
}

void TframeSelectUsers::UpdateButtons()
{
    btnSelect_->setEnabled(editable_ && std::ranges::any_of(lbUsers_->selectedItems(), [this](const QListWidgetItem *user) { return !IsSelected(users_[size_t(lbUsers_->row(user))]); }));
    btnUnselect_->setEnabled(editable_ && !lbSelected_->selectedItems().isEmpty());
    btnUnselectAll_->setEnabled(editable_ && lbSelected_->count());
}

bool TframeSelectUsers::IsSelected(const TZVSelectItem &item) const
{
    return std::ranges::any_of(selected_, [&](const TZVSelectItem &other) { return other.IsSame(item); });
}

void TframeSelectUsers::SelectFocused()
{
    if (!editable_ || !multiSelect_)
        return;
    QStringList again;
    for (int row = 0; row < lbUsers_->count(); ++row) {
        const TZVSelectItem &user = users_[size_t(row)];
        if (!lbUsers_->item(row)->isSelected())
            continue;
        if (IsSelected(user))
            again << user.name;
        else
            selected_.push_back(user);
    }
    ShowSelected();
    for (const QString &name : again)
        if (!SelectMessage.isEmpty())
            MessageDlgDefault(QString(SelectMessage).replace("%s", name), mtInformation, mbOK);
}

void TframeSelectUsers::Unselect()
{
    if (!editable_)
        return;
    int first = lbSelected_->count();
    for (int row = lbSelected_->count(); row-- > 0;)
        if (lbSelected_->item(row)->isSelected())
            selected_.erase(selected_.begin() + (first = row));
    ShowSelected();
    lbSelected_->setCurrentRow(std::min(first, lbSelected_->count() - 1));
}

TZVSelectItem &TframeSelectUsers::AddExtraItem(const QString &name, int value)
{
    return users_.emplace_back(TZVSelectItem{TZVSelectItem::Extra, value, name});
}

TZVSelectItem &TframeSelectUsers::AddSelectedExtra(const QString &name, int value, UnitID unit)
{
    if (unit && unit != ShownUnit())
        QApplication::beep();
    QMetaObject::invokeMethod(this, [this] { ShowSelected(); }, Qt::QueuedConnection);      // later, when the row has its picture
    return selected_.emplace_back(TZVSelectItem{TZVSelectItem::Extra, value, name});
}

int TframeSelectUsers::AddImage(const QPixmap &picture)
{
    return images_.Add(picture);
}

void TframeSelectUsers::SetSelectedUsers(const QList<std::pair<QString, UserID>> &users)
{
    std::erase_if(selected_, [](const TZVSelectItem &item) { return item.kind == TZVSelectItem::User; });
    for (const auto &[name, user] : users)
        selected_.push_back({.value = user.value, .name = name, .imageIndex = 0});
    ShowSelected();
}

QList<TZVSelectItem> TframeSelectUsers::GetSelectedUsers() const
{
    if (multiSelect_)
        return {selected_.begin(), selected_.end()};
    const int row = lbUsers_->currentRow();
    return row < 0 ? QList<TZVSelectItem>() : QList{users_[size_t(row)]};
}

#include "moc_selectusers.cpp"
