#include "framework/module.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "framework/actionscope.h"
#include "framework/container.h"
#include "framework/frame.h"
#include "framework/miniframe.h"
#include "framework/settingsframe.h"

namespace {
QList<ModuleDataClass> &Classes()
{
    static QList<ModuleDataClass> classes;
    return classes;
}
}

const QList<ModuleDataClass> &ModuleDataClasses() { return Classes(); }

void RegisterModuleDataClass(const ModuleDataClass &module)
{
    if (std::none_of(Classes().begin(), Classes().end(), [&](const ModuleDataClass &known) { return known.make == module.make; }))
        Classes().append(module);
}

ModuleMenu::ModuleMenu(QObject *parent) : QObject(parent), mnuCreate(new QMenu), mnuVisa(new QMenu) {}

ModuleMenu::~ModuleMenu()
{
    delete mnuCreate;
    delete mnuVisa;
}

TZVdaModule::TZVdaModule(QObject *container, const ModuleInfo &info) : QObject(container), MainMenu(new ModuleMenu(this)), info_(info)
{
    Events().SetModuleID(info.id);
}

TZVdaModule::~TZVdaModule() = default;

bool TZVdaModule::TakesPart() const
{
    constexpr int flags[] = {0, mfMyWork, mfCaseBook, mfPatAdmin};
    return party_ && info_.flags & flags[party_->GetContainerKind()];
}

QWidget *TZVdaModule::CreateModuleFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    QWidget *const widget = CreateFrame(parent, command, target);
    auto *const frame = qobject_cast<TZVModuleFrame *>(widget);
    if (!frame)
        return widget;
    frame->SetModuleID(info_.id);
    frame->SetDataModule(this);
    frame->SetParty(party_);
    const QString parameters = command.param.GetText();
    if (auto *const page = qobject_cast<TZVFrame *>(frame)) {
        page->SetCommandParams(parameters);
        page->commandText = command.GetText();
        page->frameKind = command.GetFrameKind();
        page->viewState = command.param.GetViewState();
        page->dataRowID = command.param.GetDataRowID();
    } else if (auto *const mini = qobject_cast<TZVMiniFrame *>(frame)) {
        mini->SetMiniOption(parameters);
    } else if (auto *const settings = qobject_cast<TZVSettingsFrame *>(frame)) {
        settings->parameters = parameters;
    }
    return frame;
}

TMiniInfo TZVdaModule::GetMiniInfo(int containerKind)
{
    TMiniInfo info{.caption = GetCaption()};
    GetMiniOptions(containerKind, info);
    return info;
}

QList<QAction *> TZVdaModule::GetPermittedActionManager(int containerKind)
{
    const bool allowed = party_ && TZVUserRights::Instance()
        && TZVUserRights::Instance()->IsModuleAllowedForCaseBookType(party_->GetCaseBookID(), info_.id);
    return allowed ? GetActionManager(containerKind) : QList<QAction *>();
}

void TZVdaModule::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
    AddModuleMenuCommand(commands, tr("New"), mcNew);
}

bool TZVdaModule::ReceiveSendTo(const ModuleDataExchange::TXMLZRKModuleDataExchange &, const QString &actionName)
{
    return BelongsTo(actionName, acSendTo)
        && std::any_of(actions_.begin(), actions_.end(), [&](const QAction *action) { return action->objectName() == actionName; });
}

void TZVdaModule::ExecuteCommand(QObject *sender, const QString &text)
{
    if (owner.executeCommand && !text.isEmpty())
        owner.executeCommand(sender, text);
}

void TZVdaModule::OpenFrame(TModuleClass kind, TViewState state, DataRowID id, const QString &parameters)
{
    ExecuteCommand(this, OpenFrameText(info_.id, kind, state, id, parameters));
}

QString TZVdaModule::SentLinks() const
{
    const auto records = party_->WriteExchangeParty();
    WriteLinks(records, ContainerOf(*party_).GetDataRowLinks());
    TZVModuleParamCmdExchange command("PasteLink");
    command.SetExchangeXML(records);
    return TZVModuleParamCommand(command.GetText()).GetParamText();
}

void TZVdaModule::NotifyContainer(int flags, NotifyKind kind)
{
    if (owner.notify)
        owner.notify(flags, kind);
}

bool TZVdaModule::IsActive() const
{
    return active_ && (!owner.isActive || owner.isActive());
}

TZVAction *TZVdaModule::AddAction(const QString &name, const QString &category, const QString &caption, const QString &hint,
                                  const QIcon &image, std::function<void()> execute)
{
    auto *const action = new TZVAction(info_.id, name, this);
    action->setText(caption);
    action->setToolTip(hint);
    action->setIcon(image);
    action->setProperty("category", category);
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    actions_ << action;
    return action;
}

#include "moc_module.cpp"
