#include "shell/overviews/overviewmodule.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/customsettings.h"
#include "framework/modulemenus.h"
#include "shell/overviews/overviewframe.h"
#include "shell/overviews/overviewsettings.h"

namespace {
// The user's own overviews of a kind of container.
TOverviewKind PrivateKind(int containerKind)
{
    return containerKind == ckMyWork ? ovMyWork : containerKind == ckCaseBook ? ovJournal : containerKind == ckPatAdmin ? ovPatAdmin : ovNone;
}

TZVModuleParamCommand Command(bool common, int containerKind, int number)
{
    TZVModuleParamCommand command;
    command.params.AddRaw(common ? "Common" : containerKind == ckPatAdmin ? "user_pat" : "user");
    command.params.AddRaw(OverviewKindToStr(!common ? PrivateKind(containerKind) : containerKind == ckMyWork ? ovMyWorkCommon : ovJournal));
    command.params.AddRaw(QString::number(number));
    return command;
}

bool IsCommon(const TZVModuleParamCommand &command)
{
    return command.params.GetItemValue(0) == "Common";
}

TOverviewKind KindOf(const TZVModuleParamCommand &command)
{
    return StrToOverviewKind(command.params.GetItemValue(1));
}

int NumberOf(const TZVModuleParamCommand &command)
{
    return command.params.GetItemValue(2).toInt();
}
}

TZVOverWiev::TZVOverWiev(QObject *container)
    : TZVdaModule(container, module), private_{std::make_unique<QMenu>(tr("private")), ngPrivateOverviews},
      common_{std::make_unique<QMenu>(tr("common")), ngCommonOverviews}
{
    SetCaption(tr("Overviews"));
    SetImage(Icon("overview"));
    SetMessageFlags(Events().MessageFlags() | hfWhileInactive | hfAnyParty);
    for (const List *const list : {&private_, &common_}) {
        MainMenu->mnuVisa->addMenu(list->menu.get());
        MoveMenuItemToCategory(list->menu->menuAction(), mcaOverView);
    }
}

TZVOverWiev::~TZVOverWiev() = default;

QWidget *TZVOverWiev::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcOverView: return new TfrmOverView(parent);
    case mcSettings: return new TfrmOverViewSettings(parent);
    default: return nullptr;
    }
}

TOverViewRec TZVOverWiev::ReadOverview(const TZVModuleParamCommand &command, TRegItem *common)
{
    const QString owner = command.params.GetItemValue(0);
    const TOverviewKind kind = KindOf(command);
    if (owner == "user" && (kind == ovJournal || kind == ovMyWork))
        return ReadOverviewDefinition(kind, NumberOf(command));
    if (owner == "user_pat" && kind == ovPatAdmin)
        return ReadOverviewDefinition(kind, NumberOf(command));
    if (IsCommon(command) && (kind == ovJournal || kind == ovMyWorkCommon))
        return ReadOverviewDefinition(ovCommon, NumberOf(command), common);
    return {};
}

int TZVOverWiev::Kind() const
{
    return GetParty() ? GetParty()->GetContainerKind() : 0;
}

TRegItem *TZVOverWiev::GetCommonSettings()
{
    if (!commonSettings_) {
        commonSettings_ = LoadDbSettings("dbCommonOverView");
        commonSettingsAge_.start();
    }
    return commonSettings_.get();
}

QList<OverviewEntry> TZVOverWiev::GetCommonOverviews()
{
    QList<OverviewEntry> overviews = Kind() == ckMyWork ? LoadMyWorkOverviews(GetParty()->GetFrameData()->unitID, GetCommonSettings())
                                                        : LoadJournalTypeOverviews(GetParty()->GetCaseBookID(), GetCommonSettings()).overviews;
    overviews.removeIf([](const OverviewEntry &entry) { return entry.name.isEmpty(); });
    return overviews;
}

std::optional<TOverViewRec> TZVOverWiev::OverviewToOpen(const TZVModuleParamCommand &command)
{
    if (!IsCommon(command))
        return ReadOverview(command);
    // The one that opens with the casebook is what the menus were made of. Later it may have been changed elsewhere.
    if (commonSettingsAge_.hasExpired(10'000))
        commonSettings_.reset();
    const TOverviewKind here = Kind() == ckMyWork ? ovMyWorkCommon : ovJournal;
    if (KindOf(command) != here || std::ranges::none_of(GetCommonOverviews(), [&](const OverviewEntry &entry) { return entry.number == NumberOf(command); }))
        return {};
    const std::unique_ptr<TRegItem> common = std::move(commonSettings_);
    return ReadOverview(command, common.get());
}

QString TZVOverWiev::GetCaption(const QString &commandText) const
{
    const QString caption = TZVdaModule::GetCaption();
    return commandText.isEmpty() ? caption : caption + '-' + ReadOverview(TZVOpenModuleCommand(commandText).param).Name;
}

void TZVOverWiev::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    const auto add = [&](const OverviewEntry &entry, bool common) {
        const int index = AddModuleMenuCommand(commands, tr("Overview") + '-' + entry.name, mcOverView);
        commands.GetItem(index).command.param.params = Command(common, containerKind, entry.number).params;
    };
    for (const OverviewEntry &entry : FillOverviewList(PrivateKind(containerKind)))
        add(entry, false);
    if ((containerKind == ckCaseBook && caseBook) || (containerKind == ckPatAdmin && caseBook == patientAdministration))
        for (const OverviewEntry &entry : LoadJournalTypeOverviews(caseBook, GetCommonSettings()).overviews)
            if (!entry.name.isEmpty())
                add(entry, true);
}

// Menus and navigator

void TZVOverWiev::Fill(List &list)
{
    if (std::exchange(list.filled, true))
        return;
    const bool common = &list == &common_;
    qDeleteAll(list.menu->actions());
    for (const OverviewEntry &entry : common ? GetCommonOverviews() : FillOverviewList(PrivateKind(Kind()))) {
        QAction *const action = list.menu->addAction(GetImage(), QString(entry.name).replace('&', "&&"));
        action->setData(entry.number);
        action->setProperty("name", entry.name);
        const QString command = TZVOpenModuleCommand(GetModuleID(), mcOverView, Command(common, Kind(), entry.number)).GetText();
        action->setProperty("command", command);
        on(action, &QAction::triggered, this, [=, this] { ExecuteCommand(command); });
    }
    list.menu->menuAction()->setVisible(!list.menu->isEmpty());
}

ModuleMenu *TZVOverWiev::GetMainMenu(int)
{
    Fill(private_);
    Fill(common_);
    return MainMenu;
}

void TZVOverWiev::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    // It is built anew when the user works at another unit, too.
    navigator_ = &navigator;
    commonSettings_.reset();
    for (List *const list : {&private_, &common_}) {
        list->filled = false;
        AddNavigatorItems(*list);
    }
}

void TZVOverWiev::AddNavigatorItems(List &list)
{
    if (!navigator_)
        return;
    DeleteNavigatorItems(navigator_, GetModuleID(), list.group);
    Fill(list);
    for (QAction *const action : list.menu->actions())
        navigator_->AddModuleItem(list.group, GetModuleID(), nullptr, action->data().toInt(), action, action->property("name").toString());
}

void TZVOverWiev::PrivateUpdate(int change)
{
    commonSettings_.reset();
    const int concerned = change & OfMyWork ? ckMyWork : change & OfCaseBooks ? ckCaseBook : change & OfPatAdmin ? ckPatAdmin : 0;
    if (concerned != Kind() || !(change & (PrivateChanged | CommonChanged)))
        return;
    for (List *const list : {&private_, &common_})
        if (change & (list == &private_ ? PrivateChanged : CommonChanged)) {
            list->filled = false;
            AddNavigatorItems(*list);
        }
    NotifyContainer(nfContainer, nkMenus);
    if (navigator_)
        navigator_->SortItems();
}

#include "moc_overviewmodule.cpp"
