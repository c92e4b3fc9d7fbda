#include "framework/settingspanel.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/base/text.h"
#include "core/session/framedata.h"
#include "framework/actionscope.h"
#include "framework/customsettings.h"

namespace {
enum Kind { MyWork, CaseBook, Always };
constexpr char panelPath[] = "User\\ToolPanel";         // "User" is the branch that the main window leaves unwritten on request

const QString separator = QStringLiteral("-");

bool Fits(const QString &action, int kind)
{
    if (action == separator)
        return true;
    const QSet<ActionElement> scope = GetActionScope(action);
    return (scope.contains(acButton) || scope.contains(acComponent))
        && (scope.contains(acFrameSet) || (kind == MyWork && scope.contains(acUser)) || (kind == CaseBook && scope.contains(acPatient)));
}

// Two actions that are never enabled together may have the same shortcut.
bool MeetEachOther(const QString &a, const QString &b)
{
    return BelongsTo(a, acFrameSet) || BelongsTo(b, acFrameSet) || (BelongsTo(a, acPatient) && BelongsTo(b, acPatient))
        || (BelongsTo(a, acUser) && BelongsTo(b, acUser));
}

QString KindCaption(int kind)
{
    return kind == MyWork ? TfrmSettingsPanel::tr("My work") : kind == CaseBook ? TfrmSettingsPanel::tr("Casebook") : TfrmSettingsPanel::tr("Always");
}
}

TfrmSettingsPanel::TfrmSettingsPanel(QWidget *parent) : TZVSettingsFrame(parent)
{
    setWindowTitle(tr("Tool bars and shortcuts"));
}

// Desktops

TfrmSettingsPanel::Desktop TfrmSettingsPanel::StandardDesktop()
{
    return {0, tr("Standard"), {{
        {{600, 0}, {"act3AMediaPLayer"}},
        // On a small screen the end of the bar is cut off. The menus have all of it but the recorder.
        {{600, 0}, {"-", "act36MediaPLayer", "act07NewDiagnose", "act07NewPrescription", "act07NewLabOrder", "act07NewSickList", "act07NewDocument",
                    "act07NewWarning"}},
        {{0, 0}, {"act03GetPatient", "act03PreviusPatient", "act03ClosePatient", "-", "act03Refresh", "act02Print", "act02EditCopy", "act02EditPaste", "-",
                  "act03MakeRunList", "act03TogleFullScreen", "act03NavigatorOnOff", "-", "act13SelectCareSupply"}}}}};
}

void TfrmSettingsPanel::LoadDesktops(TRegItem *root)
{
    root_ = root;
    desktops_.clear();
    shortCuts_.clear();
    const TZVCustomSettings panel(root->FindItem(panelPath));
    const TRegItem *settings = panel.GetNode() ? panel.GetNode()->FindItem("Settings") : nullptr;
    for (int i = 0; settings && i < settings->Count(); ++i) {
        const TZVCustomSettings item(settings->GetChild(i));
        if (!item.GetNode()->Name().contains("Desktop["))
            continue;
        Desktop desktop{GetIndexFromItemName(item.GetNode()->Name()), item.ReadString("name", {}), {}};
        for (int kind = MyWork; kind <= Always; ++kind) {
            const QString bar = QString("ToolBar[%1]\\").arg(kind);
            TZVVarArray actions;
            item.ReadStrings(bar + "Actions", actions);
            desktop.toolBars[kind] = {{item.ReadInteger(bar + 'X', 0), item.ReadInteger(bar + 'Y', 0)}, QVariant(actions).toStringList()};
        }
        desktops_ << desktop;
    }
    if (desktops_.isEmpty())
        desktops_ << StandardDesktop();
    const auto found = std::ranges::find(desktops_, panel.ReadInteger("Current", 0), &Desktop::number);
    current_ = found == desktops_.end() ? 0 : int(found - desktops_.begin());
    const TRegItem *shortCuts = panel.GetNode() ? panel.GetNode()->FindItem("ShortCuts") : nullptr;
    for (int i = 0; shortCuts && i < shortCuts->Count(); ++i)
        shortCuts_[shortCuts->GetChild(i)->Name()] = shortCuts->GetChild(i)->GetValueAsString();
}

void TfrmSettingsPanel::WriteDesktops()
{
    const TZVCustomSettings panel(root_, panelPath);
    TRegItem *settings = panel.GetNode()->GetItem("Settings");
    for (int i = settings->Count() - 1; i >= 0; --i)
        if (std::ranges::find(desktops_, GetIndexFromItemName(settings->GetChild(i)->Name()), &Desktop::number) == desktops_.end())
            settings->DeleteItem(settings->GetChild(i)->Name());
    for (const Desktop &desktop : desktops_) {
        const TZVCustomSettings item(settings, QString("Desktop[%1]").arg(desktop.number));
        item.WriteString("name", desktop.name);
        for (int kind = MyWork; kind <= Always; ++kind) {
            const QString bar = QString("ToolBar[%1]\\").arg(kind);
            item.WriteInteger(bar + 'X', desktop.toolBars[kind].place.x());
            item.WriteInteger(bar + 'Y', desktop.toolBars[kind].place.y());
            item.WriteStrings(bar + "Actions", QVariant(desktop.toolBars[kind].actions).toList());
        }
    }
    panel.WriteInteger("Current", desktops_[current_].number);
    for (auto i = shortCuts_.begin(); i != shortCuts_.end(); ++i)
        panel.WriteString("ShortCuts\\" + i.key(), i.value());
}

void TfrmSettingsPanel::CopySettings(TRegItem &item) const
{
    for (const Desktop &desktop : desktops_) {
        const bool isCurrent = &desktop == &desktops_[current_];
        TZVCustomSettings(&item).WriteString(QString("Settings\\Desktop[%1]\\name").arg(desktop.number), isCurrent ? '[' + desktop.name + ']' : desktop.name);
    }
}

bool TfrmSettingsPanel::SwitchDesktop(const QString &name)
{
    const auto found = std::ranges::find(desktops_, name, &Desktop::name);
    if (found == desktops_.end())
        return false;
    current_ = int(found - desktops_.begin());
    BuildToolBars();
    TZVCustomSettings(root_, panelPath).WriteInteger("Current", found->number);
    return true;
}

// Shortcuts

void TfrmSettingsPanel::SetShortCutLists(TZVShortCutList *modules, TZVShortCutList *main)
{
    lists_[0] = modules;
    lists_[1] = main;
}

void TfrmSettingsPanel::FillShortCutTrees()
{
    for (TZVShortCutList *list : lists_)
        for (int i = 0; list && i < list->Count(); ++i)
            list->GetEntry(i).shortCut = ShortCutOf(list->GetEntry(i).name);
}

const TZVShortCutList::Entry *TfrmSettingsPanel::FindEntry(const QString &action) const
{
    for (const TZVShortCutList *list : lists_) {
        if (!list)
            continue;
        const auto found = std::ranges::find(list->Entries(), action, &TZVShortCutList::Entry::name);
        if (found != list->Entries().end())
            return &*found;
    }
    return nullptr;
}

QString TfrmSettingsPanel::CaptionOf(const QString &action) const
{
    if (action == separator)
        return tr("Separator");
    const auto *entry = FindEntry(action);
    return entry ? QString(entry->caption).remove('&') : action;
}

QKeySequence TfrmSettingsPanel::ShortCutOf(const QString &action) const
{
    const auto chosen = shortCuts_.find(action);
    if (chosen != shortCuts_.end())
        return QKeySequence(*chosen, QKeySequence::PortableText);
    const auto *entry = FindEntry(action);
    return entry ? entry->shortCut : QKeySequence();
}

// Tool bars

void ShowToolControl(QWidget *control, bool on)
{
    if (const auto *bar = qobject_cast<QToolBar *>(control->parentWidget()))
        for (QAction *action : bar->actions())
            if (bar->widgetForAction(action) == control)
                action->setVisible(on);
}

void ExecuteIn(QAction &action, QWidget *place)
{
    const bool enabled = action.isEnabled();
    action.setProperty("tag", QVariant::fromValue<QObject *>(place));
    action.setEnabled(true);
    action.trigger();
    action.setEnabled(enabled);
    action.setProperty("tag", QVariant());
}

void TfrmSettingsPanel::AddControl(QToolBar *bar, const QString &name)
{
    if (name == separator) {
        bar->addSeparator();
        return;
    }
    // Only actions of the main window itself: the modules of each casebook have actions of the same names, and a button must not act in another
    // patient's casebook.
    QAction *action = target_->window()->findChild<QAction *>(name, Qt::FindDirectChildrenOnly);
    if (action && !action->isVisible())
        return;
    const bool ofModule = !BelongsTo(name, acFrameSet) && !action;
    if (BelongsTo(name, acComponent) && BelongsTo(name, acFrameSet)) {
        if (action)
            ExecuteIn(*action, bar);
        return;
    }
    QWidget *control = nullptr;
    if (BelongsTo(name, acComponent)) {
        control = new QWidget;
        control->setLayout(ui::areas());
        control->setObjectName("comp_" + name);
    } else {
        auto *button = new QToolButton;
        control = button;
        control->setObjectName("btn" + name);
        button->setAutoRaise(true);
        if (action)
            button->setDefaultAction(action);
        else if (const auto *entry = FindEntry(name))
            button->setIcon(entry->image);
        if (!action)
            button->setToolTip(CaptionOf(name));
        if (largeToolButtons)
            button->setMinimumSize(31, 30);
    }
    bar->addWidget(control);
    if (ofModule)
        ShowToolControl(control, false);
}

void TfrmSettingsPanel::BuildToolBars()
{
    if (!target_)
        return;
    if (onChange_)
        onChange_();
    qDeleteAll(target_->findChildren<QToolBar *>(Qt::FindDirectChildrenOnly));
    std::array kinds{MyWork, CaseBook, Always};
    const auto &toolBars = desktops_[current_].toolBars;
    std::ranges::stable_sort(kinds, {}, [&](Kind kind) { return std::pair(toolBars[kind].place.y(), toolBars[kind].place.x()); });
    int row = toolBars[kinds.front()].place.y();
    for (const Kind kind : kinds) {
        auto *bar = new QToolBar(KindCaption(kind));
        bar->setObjectName(QString("ToolBar%1").arg(kind));
        bar->setProperty("tag", int(kind));
        bar->setAllowedAreas(Qt::TopToolBarArea);
        bar->setFloatable(false);
        if (largeToolButtons)
            bar->setIconSize({24, 24});
        if (std::exchange(row, toolBars[kind].place.y()) != toolBars[kind].place.y())
            target_->addToolBarBreak();
        target_->addToolBar(bar);
        for (const QString &action : toolBars[kind].actions)
            guarded(bar, [&] { AddControl(bar, action); });     // when an action fails, the others still get their buttons
    }
}

void TfrmSettingsPanel::StoreToolBarPlaces()
{
    if (!target_ || !root_)
        return;
    // A hidden tool bar has no place, and keeps its stored one.
    QList<std::pair<QPoint, QPoint *>> places;
    for (const QToolBar *bar : target_->findChildren<QToolBar *>(Qt::FindDirectChildrenOnly))
        if (!bar->isHidden())
            places.append({bar->pos(), &desktops_[current_].toolBars[qBound(0, bar->property("tag").toInt(), 2)].place});
    // Tool bars also move a little when a button appears or disappears. So only their row and their order are compared.
    const auto order = [](QPoint a, QPoint b) { return a.y() != b.y() ? a.y() < b.y() ? -2 : 2 : a.x() < b.x() ? -1 : 1; };
    const bool moved = std::ranges::any_of(places, [&](const auto &a) {
        return std::ranges::any_of(places, [&](const auto &b) { return &a != &b && order(a.first, b.first) != order(*a.second, *b.second); });
    });
    if (!moved)
        return;
    for (const auto &[now, stored] : places)
        *stored = now;
    WriteDesktops();
}

// The page

void TfrmSettingsPanel::MakePage()
{
    cmbDesktop_ = new ChoiceBox;
    cmbDesktop_->setObjectName("cmbDesktop");
    cmbDesktop_->setEditable(true);
    cmbDesktop_->setInsertPolicy(QComboBox::NoInsert);
    treeToolBars_ = new QTreeWidget;
    treeToolBars_->setObjectName("treeToolBars");
    treeToolBars_->setHeaderLabel(tr("Tool bars"));
    treeActions_ = new QTreeWidget;
    treeActions_->setObjectName("treeActions");
    treeActions_->setHeaderLabels({tr("Commands"), tr("Shortcut")});
    edtShortCut_ = new QKeySequenceEdit;
    edtShortCut_->setObjectName("edtShortCut");
    auto *btnNewDesktop = ui::button("btnNewDesktop", tr("&New")), *btnNoShortCut = ui::button("btnNoShortCut", tr("No s&hortcut"));
    btnDeleteDesktop_ = ui::button("btnDeleteDesktop", tr("&Delete"));
    btnAdd_ = ui::button("btnAdd", tr("&Add"));
    btnRemove_ = ui::button("btnRemove", tr("&Remove"));
    btnUp_ = ui::button("btnUp", tr("&Up"));
    btnDown_ = ui::button("btnDown", tr("D&own"));
    treeActions_->header()->setStretchLastSection(false);
    treeActions_->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    treeActions_->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    treeToolBars_->setMaximumWidth(int(ui::Wide::LongChoice) + 40);
    cmbDesktop_->setMinimumContentsLength(20);
    QLayout *trees = ui::row(treeToolBars_, ui::column(btnAdd_, btnRemove_, btnUp_, btnDown_, ui::stretch()), treeActions_);
    setLayout(ui::column(
        ui::line(tr("Des&ktop:"), cmbDesktop_, btnNewDesktop, btnDeleteDesktop_),
        trees,
        ui::line(tr("&Shortcut:"), edtShortCut_, btnNoShortCut)));

    on(cmbDesktop_, &QComboBox::activated, this, [this](int index) {
        current_ = index;
        SetModified();
        ShowToolBars(MyWork, -1);
    });
    on(btnNewDesktop, &QPushButton::clicked, this, &TfrmSettingsPanel::AddDesktop);
    on(btnDeleteDesktop_, &QPushButton::clicked, this, [this] {
        desktops_.removeAt(current_);
        cmbDesktop_->removeItem(current_);
        cmbDesktop_->setCurrentIndex(current_ = 0);
        SetModified();
        ShowToolBars(MyWork, -1);
    });
    on(btnAdd_, &QPushButton::clicked, this, [this] {
        const auto [kind, index] = Selected();
        desktops_[current_].toolBars[kind].actions.insert(index + 1, SelectedAction());
        SetModified();
        ShowToolBars(kind, index + 1);
    });
    on(btnRemove_, &QPushButton::clicked, this, [this] {
        const auto [kind, index] = Selected();
        desktops_[current_].toolBars[kind].actions.removeAt(index);
        SetModified();
        ShowToolBars(kind, index);
    });
    on(btnUp_, &QPushButton::clicked, this, [this] { MoveAction(-1); });
    on(btnDown_, &QPushButton::clicked, this, [this] { MoveAction(1); });
    on(treeToolBars_, &QTreeWidget::currentItemChanged, this, &TfrmSettingsPanel::UpdateButtons);
    on(treeActions_, &QTreeWidget::currentItemChanged, this, [this] {
        edtShortCut_->setKeySequence(ShortCutOf(SelectedAction()));
        UpdateButtons();
    });
    on(edtShortCut_, &QKeySequenceEdit::editingFinished, this, [this] { SetShortCut(edtShortCut_->keySequence()); });
    on(btnNoShortCut, &QPushButton::clicked, this, [this] { SetShortCut({}); });
}

void TfrmSettingsPanel::LoadSettings()
{
    if (!IsLoaded()) {
        MakePage();
        for (const Desktop &desktop : desktops_)
            cmbDesktop_->addItem(desktop.name);
        cmbDesktop_->setCurrentIndex(current_);
        ShowActions();
        ShowToolBars(MyWork, -1);
    }
    TZVSettingsFrame::LoadSettings();
}

void TfrmSettingsPanel::ShowToolBars(int selectedKind, int selectedIndex)
{
    treeToolBars_->clear();
    for (int kind = MyWork; kind <= Always; ++kind) {
        auto *bar = new QTreeWidgetItem(treeToolBars_, {KindCaption(kind)});
        const QStringList &actions = desktops_[current_].toolBars[kind].actions;
        for (const QString &action : actions)       // actions of modules that the user may not use have no caption, but keep their place
            (new QTreeWidgetItem(bar, {CaptionOf(action)}))->setHidden(action != separator && !FindEntry(action));
        if (kind == selectedKind)
            treeToolBars_->setCurrentItem(selectedIndex < 0 || actions.isEmpty() ? bar : bar->child(qMin(selectedIndex, int(actions.size()) - 1)));
    }
    treeToolBars_->expandAll();
    UpdateButtons();
}

void TfrmSettingsPanel::ShowActions()
{
    const QString selected = SelectedAction();
    const QSignalBlocker quiet(treeActions_);           // the field of the shortcut would lose the focus
    treeActions_->clear();
    QMap<QString, QTreeWidgetItem *> categories;
    QSet<QString> listed;               // casebook and "My work" have some actions in common
    for (const TZVShortCutList *list : lists_) {
        for (const auto &entry : list ? list->Entries() : QList<TZVShortCutList::Entry>()) {
            if (!GetActionScope(entry.name).intersects({acShortCut, acButton, acComponent}) || listed.contains(entry.name))
                continue;
            listed << entry.name;
            const QString category = list == lists_[0] ? tr("Modules") : tr("Main window");
            if (!categories.contains(category))
                categories[category] = new QTreeWidgetItem(treeActions_, {category});
            auto *item = new QTreeWidgetItem(categories[category], {CaptionOf(entry.name), ShortCutOf(entry.name).toString(QKeySequence::NativeText)});
            item->setIcon(0, entry.image);
            item->setData(0, Qt::UserRole, entry.name);
            if (entry.name == selected)
                treeActions_->setCurrentItem(item);
        }
    }
    treeActions_->sortItems(0, Qt::AscendingOrder);
    auto *line = new QTreeWidgetItem({CaptionOf(separator)});
    line->setData(0, Qt::UserRole, separator);
    treeActions_->insertTopLevelItem(0, line);
    treeActions_->expandAll();
    treeActions_->scrollToItem(treeActions_->currentItem());
}

std::pair<int, int> TfrmSettingsPanel::Selected() const
{
    QTreeWidgetItem *item = treeToolBars_->currentItem();
    if (!item)
        return {-1, -1};
    QTreeWidgetItem *bar = item->parent();
    return bar ? std::pair(treeToolBars_->indexOfTopLevelItem(bar), bar->indexOfChild(item)) : std::pair(treeToolBars_->indexOfTopLevelItem(item), -1);
}

QString TfrmSettingsPanel::SelectedAction() const
{
    const QTreeWidgetItem *item = treeActions_->currentItem();
    return item ? item->data(0, Qt::UserRole).toString() : QString();
}

void TfrmSettingsPanel::UpdateButtons()
{
    const auto [kind, index] = Selected();
    const QStringList actions = kind < 0 ? QStringList() : desktops_[current_].toolBars[kind].actions;
    const QString action = SelectedAction();
    btnDeleteDesktop_->setEnabled(desktops_.size() > 1);
    btnAdd_->setEnabled(kind >= 0 && Fits(action, kind) && (action == separator || !actions.contains(action)));
    btnRemove_->setEnabled(index >= 0);
    btnUp_->setEnabled(index > 0);
    btnDown_->setEnabled(index >= 0 && index < actions.size() - 1);
    edtShortCut_->setEnabled(BelongsTo(action, acShortCut));
}

void TfrmSettingsPanel::MoveAction(int by)
{
    const auto [kind, index] = Selected();
    desktops_[current_].toolBars[kind].actions.move(index, index + by);
    SetModified();
    ShowToolBars(kind, index + by);
}

// Adds a desktop with the name that was typed in the list. It begins as a copy of the shown one.
void TfrmSettingsPanel::AddDesktop()
{
    Desktop desktop = desktops_[current_];
    desktop.name = cmbDesktop_->currentText().trimmed();
    const bool taken = std::ranges::any_of(desktops_, [&](const Desktop &d) { return d.name.compare(desktop.name, Qt::CaseInsensitive) == 0; });
    if (desktop.name.isEmpty() || taken || desktop.name.contains('[')) {       // "[" marks the current desktop in the menu
        MessageDlgDefault(tr("Type a new name for the desktop first."), mtInformation, mbOK);
        cmbDesktop_->lineEdit()->selectAll();
        return cmbDesktop_->setFocus();
    }
    desktop.number = std::ranges::max(desktops_, {}, &Desktop::number).number + 1;
    desktops_ << desktop;
    cmbDesktop_->addItem(desktop.name);
    cmbDesktop_->setCurrentIndex(current_ = int(desktops_.size()) - 1);
    SetModified();
    ShowToolBars(MyWork, -1);
}

void TfrmSettingsPanel::SetShortCut(const QKeySequence &key)
{
    const QString action = SelectedAction();
    if (action.isEmpty() || ShortCutOf(action) == key)
        return;
    // With the same shortcut neither of two actions would work, so the other one loses it.
    for (const TZVShortCutList *list : lists_)
        for (const auto &entry : list && !key.isEmpty() ? list->Entries() : QList<TZVShortCutList::Entry>())
            if (entry.name != action && ShortCutOf(entry.name) == key && MeetEachOther(entry.name, action))
                shortCuts_[entry.name].clear();
    shortCuts_[action] = key.toString(QKeySequence::PortableText);
    SetModified();
    ShowActions();
}

void TfrmSettingsPanel::SaveSettings()
{
    if (!IsModified())
        return;
    WriteDesktops();
    FillShortCutTrees();
    BuildToolBars();
    SetModified(false);
    saved_ = true;
}

// Support switches the debug views on here.
void TfrmSettingsPanel::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_D && event->modifiers() == (Qt::ControlModifier | Qt::ShiftModifier | Qt::AltModifier) && FrameData())
        FrameData()->debug = true;
    else
        TZVSettingsFrame::keyPressEvent(event);
}
