#include "modules/worklists/webbrowser/webbrowser_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/bus/registration.h"
#include "core/facade/webbrowser.h"
#include "core/session/ask.h"
#include "framework/container.h"
#include "framework/modulesettings.h"
#include "framework/modulemenus.h"
#include "modules/worklists/webbrowser/programhost.h"
#include "modules/worklists/webbrowser/webbrowser_overview.h"
#include "modules/worklists/webbrowser/webbrowser_settings.h"
#include "shell/link/insconnect.h"

namespace {
bool CanRun(const ExtModuleEntry &module)
{
    return TZVINSConnect::Instance() && TZVINSConnect::Instance()->IsConnected() && IsClassRegistered(module.classID);
}

// The address can come from outside, and the desktop would run a program that it names.
void OpenInSystemBrowser(const QString &text)
{
    const QUrl address = QUrl::fromUserInput(text);
    const bool isProgram = address.isLocalFile() && (IsProgramFile(address.toLocalFile()) || address.path().endsWith(".desktop", Qt::CaseInsensitive));
    if (isProgram || !QDesktopServices::openUrl(address))
        MessageDlgDefault(TZVWebBrowserData::tr("The system's browser cannot be started."), mtError, mbOK);
}
}

TZVWebBrowserSettings TZVWebBrowserSettings::Load()
{
    return ModuleSettings(miWebBrowser).Read<TZVWebBrowserSettings>();
}

TZVWebBrowserData::TZVWebBrowserData(QObject *container) : TZVdaModule(container, module), menu_(new QMenu)
{
    SetCaption(tr("Webbrowser"));
    SetImage(Icon("web"));
    act0BViewBrowser = AddAction("act0BViewBrowser", "catOverView", tr("Webbrowser"), tr("Webbrowser"), Icon("web"), [this] { OpenFrame(mcOverView); });
    act0BOpenFile = AddAction("act0BOpenFile", "catOverView", tr("Open file..."), {}, Icon("program"), [this] {
        if (const QString name = QFileDialog::getOpenFileName(QApplication::activeWindow()); !name.isEmpty())
            OpenFile(name);
    });
    act00Links = AddAction("act00Links", {}, {}, {}, Icon("link"), [this] { OpenLink(act00Links->property("tag").toInt()); });
    menu_->setIcon(Icon("web"));
    menu_->menuAction()->setObjectName("act08NoExecute");
    // The hub may have come or gone since the menu was built.
    on(menu_, &QMenu::aboutToShow, this, [this] {
        for (const ExtModuleEntry &entry : GetExtModules())
            if (auto *const action = menu_->findChild<QAction *>(QString("act00ExtModule%1").arg(entry.id)))
                action->setEnabled(CanRun(entry));
    });
}

TZVWebBrowserData::~TZVWebBrowserData()
{
    delete menu_;
}

Recordset TZVWebBrowserData::GetWebAddresses()
{
    return Ask(&IWebBrowserFacade::GetWebAddresses);
}

void TZVWebBrowserData::SaveWebAddresses(const Recordset &links)
{
    Ask(&IWebBrowserFacade::SaveWebAddresses, links);
    RefreshLinks();
}

const std::vector<ExtModuleEntry> &TZVWebBrowserData::GetExtModules() const
{
    if (!extModules_)
        extModules_ = FromRows<ExtModuleEntry>(Ask(&IWebBrowserFacade::GetExtModules, FrameData()->unitID));
    return *extModules_;
}

void TZVWebBrowserData::RunExtModule(int id, const QString &data)
{
    if (TZVINSConnect *const link = TZVINSConnect::Instance())
        link->SendToIntegrationServer(id, data);
}

QString TZVWebBrowserData::PageCommand(const QString &url, const QString &caption)
{
    TZVOpenModuleCommand command(miWebBrowser, mcOverView);
    command.param.params.SetValue("url", url);
    if (!caption.isEmpty())
        command.param.params.SetValue("ca", caption);
    return command.GetText();
}

void TZVWebBrowserData::OpenLink(int id)
{
    if (Recordset links = GetWebAddresses(); links.Locate("WebAddressID", id))
        ExecuteCommand(PageCommand(links.Text("URL"), links.Text("Name")));
}

void TZVWebBrowserData::OpenFile(const QString &name)
{
    const QString extension = QFileInfo(name).suffix().toLower();
    if (QStringList{"jpg", "gif", "bmp", "png", "htm"}.contains(extension))
        return ExecuteCommand(PageCommand(name));
    if (extension != "txt" && !IsProgramFile(name)) {
        MessageDlgDefault(tr("Can´t load the file"), mtInformation, mbOK);
        return;
    }
    TZVOpenModuleCommand command(miWebBrowser, mcCustom1);
    command.param.params.SetValue("exe", name);
    ExecuteCommand(command.GetText());
}

// One value a line: a line break in a name would begin a value of its own.
void TZVWebBrowserData::SendToExtModule(int id)
{
    const TZVDataRowLinkList links = ContainerOf(*GetParty()).GetDataRowLinks();
    if (links.isEmpty())
        return;
    const TZVDataRowLink &link = links.first();
    const TZVPerson person = FrameData()->LoadPerson(links.GetPatient());
    QString data;
    for (auto [tag, value] : {std::pair{"P_NAME", person.name}, {"P_BIRTHDATE", DateToDisplayString(false, person.birthDate)},
                              {"P_CODENUMBER", person.codeNumber},
                              {"P_CODENUMBER_TYPE", person.codeNumberType}, {"P_ID", QString::number(person.patientID.value)}, {"P_SEX", person.sex},
                              {"DATAROWID", QString::number(link.dataRowID.value)}, {"MODULEID", QString::number(link.moduleID)}})
        data += QString("<#SEND_") + tag + ">=" + value.replace('\r', ' ').replace('\n', ' ') + "\r\n";
    RunExtModule(id, data);
}

QWidget *TZVWebBrowserData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmWebBrowserMini(parent);
    case mcSettings: return new TZVWebBrowser_SettingsFrame(parent);
    case mcCustom1: return new TfrmWebbrowserContainer(parent);
    case mcOverView: break;
    default: return nullptr;
    }
    const QString url = command.param.params.GetValue("url"), extModule = command.param.params.GetValue("ExtID");
    bool isNumber = false;
    if (TZVWebBrowserSettings::Load().defaultBrowser && !url.isEmpty())
        OpenInSystemBrowser(url);
    else if (extModule.isEmpty())
        return new TfrmWebBrowserOverView(parent);
    else if (const int id = extModule.toInt(&isNumber); isNumber)
        RunExtModule(id);
    return nullptr;
}

QString TZVWebBrowserData::GetCaption(const QString &commandText) const
{
    const TZVParamList params = commandText.contains(';') ? TZVOpenModuleCommand(commandText).param.params : TZVModuleParamCommand(commandText).params;
    if (const int id = params.GetValue("ExtID").toInt()) {
        const auto found = std::ranges::find(GetExtModules(), id, &ExtModuleEntry::id);
        if (found != GetExtModules().end())
            return tr("External") + '-' + found->name;
    } else if (const int link = params.GetValue("URLID").toInt()) {
        if (Recordset links = GetWebAddresses(); links.Locate("WebAddressID", link))
            return tr("Webbrowser") + '-' + links.Text("Name");
    }
    return tr("Webbrowser");
}

void TZVWebBrowserData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    for (WebLink link : FromRows<WebLink>(GetWebAddresses()))
        info.options << link.url.replace(";", EncodeCommandText(";")) + ';' + link.name;
    for (const ExtModuleEntry &entry : GetExtModules())
        if (entry.mini && entry.IsOfferedIn(containerKind))
            info.options << QString("Ext%1;").arg(entry.id) + entry.name;
}

QList<QAction *> TZVWebBrowserData::GetActionManager(int containerKind)
{
    if (containerKind != ckMyWork)
        return {};
    QList<QAction *> actions{act0BViewBrowser, act0BOpenFile};
    for (const ExtModuleEntry &entry : GetExtModules()) {
        if (!entry.sendTo)
            continue;
        QAction *&action = sendTo_[entry.id];
        if (!action)
            action = AddAction(QString("act48ExtModule%1").arg(entry.id), {}, QString(entry.name).replace("&", "&&"), {}, Icon("program"),
                               [this, id = entry.id] { SendToExtModule(id); });
        action->setEnabled(CanRun(entry));
        actions << action;
    }
    return actions;
}

ModuleMenu *TZVWebBrowserData::GetMainMenu(int containerKind)
{
    if (MainMenu->mnuVisa->isEmpty())
        BuildMenu(containerKind);
    return MainMenu;
}

void TZVWebBrowserData::BuildMenu(int containerKind)
{
    const bool isMyWork = containerKind == ckMyWork;
    Recordset links = isMyWork ? GetWebAddresses() : Recordset(QList<FieldDef>());
    const bool hasEntries = !links.IsEmpty() || std::ranges::any_of(GetExtModules(), [](const ExtModuleEntry &entry) { return !entry.sendTo; });
    const auto add = [this](QString caption, const char *icon, auto execute) {
        QAction *const action = menu_->addAction(Icon(icon), caption.replace("&", "&&"));
        on(action, &QAction::triggered, this, execute);
        return action;
    };
    menu_->clear();
    menu_->setTitle(isMyWork ? tr("WWW-Links") : tr("Integrated software and links"));
    if (isMyWork) {
        menu_->addActions({act0BViewBrowser, act0BOpenFile});
        menu_->addSeparator();
    }
    for (; !links.Eof(); links.Next())
        add(links.Text("Name"), "link", [this, id = links.Int("WebAddressID")] { OpenLink(id); });
    menu_->addSeparator();
    for (const ExtModuleEntry &entry : GetExtModules())
        if (!entry.sendTo && entry.IsOfferedIn(containerKind))
            add(entry.name, "program", [id = entry.id] { RunExtModule(id); })->setObjectName(QString("act00ExtModule%1").arg(entry.id));
    QAction *const head = hasEntries ? menu_->menuAction() : act0BViewBrowser;
    if (isMyWork)
        MoveMenuItemToCategory(head, mcaLinks);
    MainMenu->mnuVisa->clear();
    MainMenu->mnuVisa->addAction(head);
}

void TZVWebBrowserData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator_ = &navigator;
    if (GetParty()->GetContainerKind() == ckMyWork)
        for (Recordset links = GetWebAddresses(); !links.Eof(); links.Next())
            navigator.AddModuleItem(ngWebLinks, GetModuleID(), nullptr, links.Int("WebAddressID"), act00Links, links.Text("Name"));
}

void TZVWebBrowserData::RefreshLinks()
{
    if (navigator_) {
        DeleteNavigatorItems(navigator_, GetModuleID(), ngWebLinks);
        AddNavigatorNode(*navigator_);
        navigator_->SortItems();
    }
    BuildMenu(GetParty()->GetContainerKind());
    NotifyContainer(nfContainer, nkMenus);
}

void TZVWebBrowserData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    const auto add = [&](const QString &caption) -> TZVParamList & {
        return commands.GetItem(AddModuleMenuCommand(commands, caption, mcOverView)).command.param.params;
    };
    if (containerKind == ckMyWork)
        for (Recordset links = GetWebAddresses(); !links.Eof(); links.Next()) {
            TZVParamList &params = add(tr("Webbrowser") + '-' + links.Text("Name"));
            params.SetValue("URLID", links.Text("WebAddressID"));
            params.SetValue("url", links.Text("URL"));
        }
    for (const ExtModuleEntry &entry : GetExtModules())
        if (entry.IsOfferedIn(GetParty()->GetContainerKind()))
            add(tr("External") + '-' + entry.name).SetValue("ExtID", QString::number(entry.id));
}

#include "moc_webbrowser_data.cpp"
