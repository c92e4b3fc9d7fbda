#include "shell/overviews/overviewsettings.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"
#include "core/facade/overview.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/settingsdialog.h"
#include "shell/overviews/overviewdesigner.h"
#include "shell/overviews/overviewmodule.h"

namespace {
enum { NumberRole = Qt::UserRole, TypeRole, StoredRole };

// The answer is empty when nothing is to be changed.
std::optional<QString> AskForName(QWidget *owner, const QString &name)
{
    bool confirmed = false;
    const QString answer = QInputDialog::getText(owner, TfrmOverViewSettings::tr("Changing name"),
                                                 TfrmOverViewSettings::tr("Enter the new name"), QLineEdit::Normal, name,
                                                 &confirmed).trimmed();
    return confirmed && answer != name && !answer.isEmpty() ? std::optional(answer) : std::nullopt;
}
}

// Common overviews

TSettingsCommonMyWork::TSettingsCommonMyWork(bool ofUnits)
    : ofUnits_(ofUnits), treeOverViewConnectType(new QTreeWidget), lstCommonOverView(new QListWidget), btnLeft(ui::button("btnLeft", "<")),
      btnRight(ui::button("btnRight", ">")),
      btnChangeCommon(ui::button("btnChangeCommon", tr("Edit"))), btnChangeNameCommon(ui::button("btnChangeNameCommon", tr("Change name"))),
      btnDeleteCommon(ui::button("btnDeleteCommon", tr("Delete")))
{
    using namespace ui;
    treeOverViewConnectType->setObjectName("treeOverViewConnectType");
    treeOverViewConnectType->setHeaderHidden(true);
    lstCommonOverView->setObjectName("lstCommonOverView");
    btnLeft->setToolTip(tr("Assign"));
    btnRight->setToolTip(tr("Remove"));
    QPushButton *const btnNewCommon = button("btnNewCommon", tr("New")), *const btnObject = button("btnObject", "V");
    btnObject->setVisible(FrameData()->debug);
    auto *const arrows = areas(stretch(), btnLeft, btnRight, stretch());
    setLayout(column(row(above(ofUnits ? tr("Overviews per unit ID") : tr("Overviews per casebook type"), treeOverViewConnectType), arrows,
                         above(tr("All common overviews"), lstCommonOverView)),
                     row(btnNewCommon, btnChangeCommon, btnChangeNameCommon, btnDeleteCommon, btnObject, stretch())));

    auto *const Property1 = new QAction(tr("Properties"), this);
    lstCommonOverView->addAction(Property1);
    lstCommonOverView->setContextMenuPolicy(Qt::ActionsContextMenu);
    on(Property1, &QAction::triggered, this, [this] {
        if (SelectedEntry().number)
            MessageDlgHelp(GetUsage().join('\n'), mtInformation, mbOK, {}, mbOK);
    });
    on(treeOverViewConnectType, &QTreeWidget::itemSelectionChanged, this, &TSettingsCommonMyWork::UpdateButtons);
    on(lstCommonOverView, &QListWidget::itemSelectionChanged, this, &TSettingsCommonMyWork::UpdateButtons);
    on(btnLeft, &QPushButton::clicked, this, &TSettingsCommonMyWork::Assign);
    on(btnRight, &QPushButton::clicked, this, &TSettingsCommonMyWork::Remove);
    on(btnNewCommon, &QPushButton::clicked, this, [this] { Design({-1}, ListKind()); });
    on(btnChangeCommon, &QPushButton::clicked, this, [this] { Design(SelectedEntry(), SelectedKind()); });
    on(btnChangeNameCommon, &QPushButton::clicked, this, &TSettingsCommonMyWork::ChangeName);
    on(btnDeleteCommon, &QPushButton::clicked, this, &TSettingsCommonMyWork::Delete);
    on(btnObject, &QPushButton::clicked, this, [] {
        TUserRec user;
        FrameData()->FillUserRec(user);
        DebugViewSettings(user, *LoadDbSettings("dbCommonOverView"));
    });
    UpdateButtons();
}

void TSettingsCommonMyWork::LoadContent()
{
    const WaitCursor wait;
    const std::unique_ptr<TRegItem> common = LoadDbSettings("dbCommonOverView");
    const auto server = CoOverview::CreateRemote(FrameData()->host);
    const Ticket &ticket = FrameData()->ticket;
    treeOverViewConnectType->clear();
    if (!ofUnits_)
        AddPlace(tr("Patient admin"), patientAdministration.value, LoadJournalTypeOverviews(patientAdministration, common.get()).overviews);
    Recordset places = ofUnits_ ? server->GetUnits(ticket) : server->GetJournalTypes(ticket);
    for (places.First(); !places.Eof(); places.Next()) {
        const int id = places.Int(ofUnits_ ? "UnitID" : "JournalTypeID");
        AddPlace(places.Text("Name"), id, ofUnits_ ? LoadMyWorkOverviews(UnitID(id), common.get())
                 : LoadJournalTypeOverviews(CaseBookID(id), common.get()).overviews);
    }
    treeOverViewConnectType->expandAll();
    FillList();
}

void TSettingsCommonMyWork::AddPlace(const QString &name, int id, const QList<OverviewEntry> &overviews)
{
    auto *const place = new QTreeWidgetItem(treeOverViewConnectType, {name});
    place->setData(0, NumberRole, id);
    for (const OverviewEntry &entry : overviews)
        (new QTreeWidgetItem(place, {entry.name}))->setData(0, NumberRole, entry.number);
    place->setData(0, StoredRole, NumbersOf(place));
}

void TSettingsCommonMyWork::FillList()
{
    const int selected = SelectedEntry().number;
    lstCommonOverView->clear();
    for (const OverviewEntry &entry : FillOverviewList(ListKind())) {
        auto *const item = new QListWidgetItem(entry.name, lstCommonOverView);
        item->setData(NumberRole, entry.number);
        item->setData(TypeRole, entry.type);
        if (entry.number == selected)
            lstCommonOverView->setCurrentItem(item);
    }
    UpdateButtons();
}

QString TSettingsCommonMyWork::NumbersOf(const QTreeWidgetItem *place)
{
    QStringList numbers;
    for (int i = 0; i < place->childCount(); ++i)
        numbers << place->child(i)->data(0, NumberRole).toString();
    return numbers.join(';');
}

OverviewEntry TSettingsCommonMyWork::SelectedEntry() const
{
    const QListWidgetItem *const item = lstCommonOverView->selectedItems().value(0);
    return item ? OverviewEntry{item->data(NumberRole).toInt(), item->text(), item->data(TypeRole).toString()} : OverviewEntry();
}

// The designer notes its filter as the type.
TOverviewKind TSettingsCommonMyWork::SelectedKind() const
{
    const QString type = SelectedEntry().type;
    const TOverviewKind kind = StrToOverviewKind(type);
    return kind == ovPatAdmin ? ovPatAdminCommon : kind < ovCommon ? ovCommon : kind;
}

void TSettingsCommonMyWork::UpdateButtons()
{
    const bool hasEntry = SelectedEntry().number;
    for (QPushButton *const button : {btnChangeCommon, btnChangeNameCommon, btnDeleteCommon})
        button->setEnabled(hasEntry);
    const QTreeWidgetItem *const node = treeOverViewConnectType->selectedItems().value(0);
    const QTreeWidgetItem *const place = node && node->parent() ? node->parent() : node;
    btnRight->setEnabled(node && node->parent());
    btnLeft->setEnabled(place && hasEntry && (place->data(0, NumberRole).toInt() != patientAdministration.value || SelectedKind() == ovPatAdminCommon));
}

void TSettingsCommonMyWork::Assign()
{
    QTreeWidgetItem *place = treeOverViewConnectType->selectedItems().value(0);
    if (place && place->parent())
        place = place->parent();
    const OverviewEntry entry = SelectedEntry();
    if (!place || NumbersOf(place).split(';').contains(QString::number(entry.number)))
        return;
    (new QTreeWidgetItem(place, {entry.name}))->setData(0, NumberRole, entry.number);
    place->setExpanded(true);
}

void TSettingsCommonMyWork::Remove()
{
    QTreeWidgetItem *const node = treeOverViewConnectType->selectedItems().value(0);
    if (node && node->parent())
        delete node;
    UpdateButtons();
}

void TSettingsCommonMyWork::Design(const OverviewEntry &entry, TOverviewKind kind)
{
    if (TfrmPanelEdit(this, kind, entry).ShowModal() != mrOk)
        return;
    FillList();
    emit DefinitionsChanged();
}

void TSettingsCommonMyWork::ChangeName()
{
    const OverviewEntry entry = SelectedEntry();
    const std::optional<QString> name = AskForName(this, entry.name);
    if (!name)
        return;
    RenameUserOverview(SelectedKind(), entry.number, *name);
    for (QTreeWidgetItemIterator node(treeOverViewConnectType); *node; ++node)
        if ((*node)->parent() && (*node)->data(0, NumberRole).toInt() == entry.number)
            (*node)->setText(0, *name);
    FillList();
    emit DefinitionsChanged();
}

QStringList TSettingsCommonMyWork::GetUsage() const
{
    QStringList places;
    for (int i = 0; i < treeOverViewConnectType->topLevelItemCount(); ++i)
        if (const QTreeWidgetItem *const place = treeOverViewConnectType->topLevelItem(i);
            NumbersOf(place).split(';').contains(QString::number(SelectedEntry().number)))
            places << place->text(0);
    return places;
}

void TSettingsCommonMyWork::Delete()
{
    const OverviewEntry entry = SelectedEntry();
    QString question = tr("Do you want to delete selected overview");
    if (const QStringList usage = GetUsage(); !usage.isEmpty())
        question = tr("The overview is set up for use in the following types of casebooks:") + '\n' + usage.join('\n') + "\n\n" + question;
    if (MessageDlgHelp(question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    ClearUserOverviews(SelectedKind(), entry.number);
    // The store has taken it away from its places too.
    for (int i = 0; i < treeOverViewConnectType->topLevelItemCount(); ++i) {
        QTreeWidgetItem *const place = treeOverViewConnectType->topLevelItem(i);
        for (int j = place->childCount() - 1; j >= 0; --j)
            if (place->child(j)->data(0, NumberRole).toInt() == entry.number)
                delete place->child(j);
        QStringList stored = place->data(0, StoredRole).toString().split(';');
        stored.removeAll(QString::number(entry.number));
        place->setData(0, StoredRole, stored.join(';'));
    }
    FillList();
    emit DefinitionsChanged();
}

bool TSettingsCommonMyWork::IsModified() const
{
    for (int i = 0; i < treeOverViewConnectType->topLevelItemCount(); ++i)
        if (const QTreeWidgetItem *const place = treeOverViewConnectType->topLevelItem(i); NumbersOf(place) != place->data(0, StoredRole))
            return true;
    return false;
}

// Only what was changed here: somebody else may have worked on the others.
void TSettingsCommonMyWork::SaveAssignments()
{
    const std::unique_ptr<TRegItem> common = LoadDbSettings("dbCommonOverView");
    for (int i = 0; i < treeOverViewConnectType->topLevelItemCount(); ++i) {
        QTreeWidgetItem *const place = treeOverViewConnectType->topLevelItem(i);
        const QString numbers = NumbersOf(place);
        const int id = place->data(0, NumberRole).toInt();
        if (numbers == place->data(0, StoredRole))
            continue;
        ofUnits_ ? SaveMyWorkOverview(UnitID(id), numbers, *common) : SaveJournalTypeOverview(CaseBookID(id), numbers, *common);
        place->setData(0, StoredRole, numbers);
    }
    SaveDbSettings(*common);
}

// The page

TfrmOverViewSettings::TfrmOverViewSettings(QWidget *parent)
    : TZVSettingsFrame(parent), treePrivateOverview(new QTreeWidget), btnNewPrivate(ui::button("btnNewPrivate", tr("New"))),
      btnChangePrivate(ui::button("btnChangePrivate", tr("Edit"))),
      btnChangeNamePrivate(ui::button("btnChangeNamePrivate", tr("Change name"))), btnDeletePrivate(ui::button("btnDeletePrivate", tr("Delete")))
{
    setWindowTitle(tr("Overviews"));
    treePrivateOverview->setObjectName("treePrivateOverview");
    treePrivateOverview->setHeaderHidden(true);
    auto *const ownPage = new QWidget;
    ownPage->setLayout(ui::column(treePrivateOverview, ui::row(btnNewPrivate, btnChangePrivate, btnChangeNamePrivate, btnDeletePrivate, ui::stretch())));
    pages_ << ownPage;
    if (FrameData()->adminLevel)
        for (const bool ofUnits : {false, true}) {
            pages_ << (common_[ofUnits] = new TSettingsCommonMyWork(ofUnits));
            on(common_[ofUnits], &TSettingsCommonMyWork::DefinitionsChanged, this,
               [=, this] { NotifyOverviews(TZVOverWiev::CommonChanged, ofUnits ? ovMyWorkCommon : ovCommon); });
        }
    subPages = int(pages_.size());
    auto *const all = ui::areas();
    for (QWidget *const page : pages_)
        all->addWidget(page);
    setLayout(all);
    ShowPage(0);
    on(treePrivateOverview, &QTreeWidget::itemSelectionChanged, this, &TfrmOverViewSettings::UpdateButtons);
    on(btnNewPrivate, &QPushButton::clicked, this, [this] { Design({-1}); });
    on(btnChangePrivate, &QPushButton::clicked, this, [this] { Design(SelectedEntry()); });
    on(btnChangeNamePrivate, &QPushButton::clicked, this, &TfrmOverViewSettings::ChangeName);
    on(btnDeletePrivate, &QPushButton::clicked, this, &TfrmOverViewSettings::Delete);
    UpdateButtons();
}

QString TfrmOverViewSettings::GetPageCaption(int index) const
{
    return index == 0 ? tr("Private overviews") : index == 1 ? tr("Administer common") : index == 2 ? tr("Administer Common mywork") : QString();
}

void TfrmOverViewSettings::ShowPage(int index)
{
    constexpr int helpContexts[] = {101006, 101007, 101009};
    for (int i = 0; i < int(pages_.size()); ++i)
        pages_[i]->setVisible(i == index);
    helpContext = helpContexts[qBound(0, index, 2)];
}

void TfrmOverViewSettings::LoadSettings()
{
    if (!IsLoaded()) {
        for (TSettingsCommonMyWork *const common : common_)
            if (common)
                common->LoadContent();
        FillPrivateTree();
    }
    TZVSettingsFrame::LoadSettings();
}

void TfrmOverViewSettings::FillPrivateTree()
{
    const TOverviewKind kind = SelectedKind();
    treePrivateOverview->clear();
    const std::pair<TOverviewKind, QString> roots[] = {{ovMyWork, tr("My work")}, {ovPatAdmin, tr("Patientadministration")}, {ovJournal, tr("Casebook")}};
    for (const auto &[rootKind, caption] : roots) {
        auto *const root = new QTreeWidgetItem(treePrivateOverview, {caption});
        root->setData(0, NumberRole, rootKind);
        for (const OverviewEntry &entry : FillOverviewList(rootKind))
            (new QTreeWidgetItem(root, {entry.name}))->setData(0, NumberRole, entry.number);
        if (rootKind == kind)
            treePrivateOverview->setCurrentItem(root);
    }
    treePrivateOverview->expandAll();
    UpdateButtons();
}

TOverviewKind TfrmOverViewSettings::SelectedKind() const
{
    const QTreeWidgetItem *const node = treePrivateOverview->selectedItems().value(0);
    return node ? TOverviewKind((node->parent() ? node->parent() : node)->data(0, NumberRole).toInt()) : ovNone;
}

OverviewEntry TfrmOverViewSettings::SelectedEntry() const
{
    const QTreeWidgetItem *const node = treePrivateOverview->selectedItems().value(0);
    return node && node->parent() ? OverviewEntry{node->data(0, NumberRole).toInt(), node->text(0)} : OverviewEntry();
}

void TfrmOverViewSettings::UpdateButtons()
{
    btnNewPrivate->setEnabled(SelectedKind() != ovNone);
    for (QPushButton *const button : {btnChangePrivate, btnChangeNamePrivate, btnDeletePrivate})
        button->setEnabled(SelectedEntry().number);
}

void TfrmOverViewSettings::Design(const OverviewEntry &entry)
{
    const TOverviewKind kind = SelectedKind();
    if (TfrmPanelEdit(this, kind, entry).ShowModal() != mrOk)
        return;
    FillPrivateTree();
    NotifyOverviews(TZVOverWiev::PrivateChanged, kind);
}

void TfrmOverViewSettings::ChangeName()
{
    const TOverviewKind kind = SelectedKind();
    const OverviewEntry entry = SelectedEntry();
    const std::optional<QString> name = AskForName(this, entry.name);
    if (!name)
        return;
    RenameUserOverview(kind, entry.number, *name);
    FillPrivateTree();
    NotifyOverviews(TZVOverWiev::PrivateChanged, kind);
}

void TfrmOverViewSettings::Delete()
{
    if (MessageDlgHelp(tr("Do you want to delete selected overview"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const TOverviewKind kind = SelectedKind();
    ClearUserOverviews(kind, SelectedEntry().number);
    FillPrivateTree();
    NotifyOverviews(TZVOverWiev::PrivateChanged, kind);
}

void TfrmOverViewSettings::NotifyOverviews(int change, TOverviewKind kind)
{
    PostPrivateUpdate(change | (kind == ovMyWork || kind == ovMyWorkCommon ? TZVOverWiev::OfMyWork : kind == ovPatAdmin ? TZVOverWiev::OfPatAdmin : TZVOverWiev::OfCaseBooks));
    if (kind == ovCommon)
        PostPrivateUpdate(change | TZVOverWiev::OfPatAdmin);
}

void TfrmOverViewSettings::SaveSettings()
{
    for (const bool ofUnits : {false, true})
        if (common_[ofUnits] && common_[ofUnits]->IsModified()) {
            common_[ofUnits]->SaveAssignments();
            NotifyOverviews(TZVOverWiev::CommonChanged, ofUnits ? ovMyWorkCommon : ovCommon);
        }
}

#include "moc_overviewsettings.cpp"
