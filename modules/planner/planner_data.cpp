#include "modules/planner/planner_shared.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/userpresence.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/unitscache.h"

namespace {
QString OverviewText(const QString &parameters, TViewState state = vsNone)
{
    return OpenFrameText(miPlanner, mcOverView, state, DataRowID(-1), parameters);
}

QString ViewText(const QString &name)
{
    TZVParamList params;
    params.Add("StoredViewName", name);
    params.Add("ViewType", "vPlannerItem");
    return OverviewText(params.GetText());
}

// A name that a user gave is no caption with an Alt letter.
QString MenuText(QString name)
{
    return name.replace('&', "&&");
}
}

TZVplannerData::TZVplannerData(QObject *container)
    : TZVdaModule(container, module), shared_(Shared::current.expired() ? std::make_shared<Shared>() : Shared::current.lock()),
      MenuMyWork(new ModuleMenu(this)), PopupNavigatorMenu(new QMenu)
{
    Shared::current = shared_;
    shared_->modules << this;
    SetCaption(tr("Planner"));
    SetImage(Icon("planner"));

    const QIcon book = Icon("planner"), waiting = Icon("waitinglist");
    const auto overview = [this](const char *name, const QString &category, const QString &caption, const QString &hint, const QIcon &icon, const QString &text) {
        QAction *const action = AddAction(name, category, caption, hint, icon, [this, text] { ExecuteCommand(text); });
        action->setProperty("command", text);
        return action;
    };
    act0FNewAppointment = AddAction("act0FNewAppointment", "catNew", tr("Appointment"), tr("New appointment"), Icon("planner", "newoverlay"),
                                    [this] { NewAppointment(); });
    act0FNewWaiting = AddAction("act0FNewWaiting", "catNew", tr("Place on waitinglist"), {}, Icon("waitinglist", "newoverlay"), [this] { NewWaitingItem(); });
    act0BViewPlanner = overview("act0BViewPlanner", "catOverView", tr("My Planner"), tr("Appointments overview"), book, OverviewText("StoredViewName|"));
    act07Appointments = overview("act07Appointments", "catOverView", tr("Appointment"), {}, book, OverviewText("StoredViewName|"));
    act0BReception = overview("act0BReception", "catOverView", tr("At reception"), {}, Icon("reception"), OverviewText("OverViewType|Reception"));
    act0BTemplates = overview("act0BTemplates", "catOverView", tr("Templates"), {}, Icon("clock"), OverviewText("OverViewType|TemplatesEdit", vsView));
    act0BWaitingList = overview("act0BWaitingList", "catOverView", tr("Waitinglist"), {}, waiting, OverviewText("OverViewType|WaitingList"));
    actOwnPlanner = overview("actOwnPlanner", {}, tr("My planner"), {}, book, ViewText({}));

    userActions_ = caseBookActions_ = {act0FNewAppointment, act0FNewWaiting, act0BViewPlanner, act07Appointments};
    userActions_ << act0BReception << act0BTemplates << act0BWaitingList;
    const auto offerSendTo = [&](QList<QAction *> &actions, const char *appointment, const char *place) {
        actions << AddAction(appointment, {}, tr("New appointment"), {}, book, [this] { SendToPlanner(); })
                << AddAction(place, {}, tr("New place on waitinglist"), {}, waiting, [this] { NewWaitingItem(SentLinks()); });
    };
    offerSendTo(userActions_, "act4CSendTo_Planner", "act4CSendTo_Waiting");
    offerSendTo(caseBookActions_, "act4c_Send_To_Planner", "act4c_Send_To_Waiting");

    MainMenu->mnuCreate->addActions({act0FNewAppointment, act0FNewWaiting});
    MainMenu->mnuVisa->addAction(act07Appointments);
    MenuMyWork->mnuCreate->addActions({act0FNewAppointment, act0FNewWaiting});
    WaitList1 = MenuMyWork->mnuVisa->addMenu(waiting, tr("Waitinglist"));
    WaitList1->setObjectName("WaitList1");
    Planner1 = MenuMyWork->mnuVisa->addMenu(book, tr("Appointment"));
    Planner1->setObjectName("Planner1");
    Planner1->addActions({act0BViewPlanner, act0BReception});
    Planner1->addSeparator();
    Planner1->addAction(act0BTemplates);
    Planner1->addSeparator();

    for (const auto &[caption, action] : {std::pair{tr("New"), act0FNewAppointment}, {tr("Overview"), act07Appointments},
                                          {act0FNewWaiting->text(), act0FNewWaiting}}) {
        QAction *const entry = PopupNavigatorMenu->addAction(action->icon(), caption);
        on(entry, &QAction::triggered, action, [action] { action->trigger(); });
        on(action, &QAction::enabledChanged, entry, [entry](bool on) { entry->setEnabled(on); });
    }

    // A booking must reach the book at once, whichever container is shown and whoever posted it.
    SetMessageFlags(hfAnyParty | hfWhileInactive | hfOwnPosts);
    Events().SetOnReceiveString([this](TModuleID sender, const QString &text) { StringReceived(sender, text); });
    Events().SetOnNewWithData([this](TModuleID sender, const QString &text) { NewWithDataReceived(sender, text); });
}

TZVplannerData::~TZVplannerData()
{
    shared_->modules.removeOne(this);
}

TZVplannerData::Shared &TZVplannerData::Globals()
{
    const std::shared_ptr<Shared> shared = Shared::current.lock();
    if (!shared)
        throw Error(tr("The planner is closed."));
    return *shared;
}

bool TZVplannerData::IsMyWork() const
{
    return GetParty() && GetParty()->GetContainerKind() == ckMyWork;
}

void TZVplannerData::Activate()
{
    TZVdaModule::Activate();
    act0FNewAppointment->setEnabled(GetUnitsCache()->FindUnit(FrameData()->unitID));
    for (QAction *const action : {act0BReception, act0BTemplates, act0BViewPlanner, act07Appointments})
        action->setEnabled(HasUsableUnit());
    if (!HasUsableUnit())
        act07Appointments->setToolTip(tr("You don't have access to any planner. Please contact your administrator."));
    act0FNewWaiting->setEnabled(HasWaitLists());
}

// The reception moves an appointment, or marks a patient as arrived, at another desk. Whoever has him in his room must not tell him the former time.
void TZVplannerData::TimerTick()
{
    if (!MayReadAgain())
        return;
    const TZVPerson &user = GetParty()->workFor ? GetParty()->workFor : FrameData()->user;
    const QString now = Ask(&ITmClient::GetBookingState, GetParty()->GetPatient().patientID, user.userID);
    if (std::exchange(bookings_, now) != now)
        PostPrivateUpdate(bookingsChanged);
}

QList<QAction *> TZVplannerData::GetActionManager(int containerKind)
{
    return containerKind == ckCaseBook ? caseBookActions_ : containerKind == ckMyWork || containerKind == ckPatAdmin ? userActions_ : QList<QAction *>();
}

ModuleMenu *TZVplannerData::GetMainMenu(int containerKind)
{
    if (containerKind != ckMyWork)
        return MainMenu;
    if (viewActions_.isEmpty())
        BuildStoredViewMenu();
    return MenuMyWork;
}

void TZVplannerData::BuildWaitListMenu()
{
    WaitList1->clear();
    for (const WaitList &list : GetWaitLists()) {
        const QString text = OverviewText(QString("OverViewType|WaitingList:WLstID|%1").arg(list.id));
        on(WaitList1->addAction(Icon("waitinglist"), MenuText(list.name)), &QAction::triggered, this, [this, text] { ExecuteCommand(text); });
    }
    WaitList1->setEnabled(HasWaitLists());
}

void TZVplannerData::BuildStoredViewMenu()
{
    for (QAction *const action : std::exchange(viewActions_, {})) {
        Planner1->removeAction(action);
        action->deleteLater();
    }
    for (const TzvStoredPlannerView &view : GetStoredViews()) {
        viewActions_ << Planner1->addAction(Icon("planner"), MenuText(view.name));
        on(viewActions_.last(), &QAction::triggered, this, [this, name = view.name] { ExecuteCommand(ViewText(name)); });
    }
}

void TZVplannerData::RebuildStoredViewMenu()
{
    for (TZVplannerData *const data : std::as_const(Globals().modules))
        if (data->IsMyWork()) {
            data->BuildStoredViewMenu();
            data->NotifyContainer(nfContainer, nkMenus);
        }
}

void TZVplannerData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (!IsMyWork()) {
        navigator.AddModuleItem(ngPatient, miPlanner, act0FNewAppointment, 0, act07Appointments, tr("Appointments"));
        return;
    }
    BuildWaitListMenu();        // the navigator is built anew when the user works at another unit
    if (HasWaitLists())
        navigator.AddModuleItem(ngAdministration, miPlanner, act0FNewWaiting, 0, act0BWaitingList);
    if (HasUsableUnit()) {
        navigator.AddModuleItem(ngAdministration, miPlanner, act0FNewAppointment, 0, actOwnPlanner);
        navigator.AddModuleItem(ngAdministration, miPlanner, nullptr, -1, act0BReception);
    }
}

QMenu *TZVplannerData::GetNavigatorPopupMenu(const TZVNavigatorItem &, bool &useDefault)
{
    if (IsMyWork())
        return nullptr;
    useDefault = false;
    return PopupNavigatorMenu.get();
}

void TZVplannerData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    if (containerKind != ckMyWork)
        return;
    for (const auto &[kind, parameter] : {std::pair{mcOverView, "OverViewType|OverViewType"}, {mcOverView, "OverViewType|Reception"},
                                          {mcOverView, "OverViewType|TemplatesEdit"}, {mcNew, "EditType|eWaitingItem"}, {mcNew, "EditType|ePlannerItem"}}) {
        const QString caption = GetCaption(OpenFrameText(miPlanner, kind, vsNone, DataRowID(-1), parameter));
        commands.GetItem(AddModuleMenuCommand(commands, caption, kind)).command.param.SetParamText(parameter);
    }
}

QString TZVplannerData::GetCaption(const QString &commandText) const
{
    const TZVOpenModuleCommand command(commandText);
    const TModuleClass kind = command.GetFrameKind();
    const QString overview = kind == mcOverView || kind == mcView ? command.param.params.GetValue("OverViewType") : QString();
    const QString editor = kind == mcNew || kind == mcEdit ? command.param.params.GetValue("EditType") : QString();
    return overview == "Reception"       ? tr("Reception")
           : overview == "TemplatesEdit" ? tr("Planner templates")
           : editor == "eWaitingItem"    ? tr("New place on waitinglist")
           : editor == "ePlannerItem"    ? tr("New appointment") : TZVdaModule::GetCaption();
}

QIcon TZVplannerData::GetImage(const QString &parameters) const
{
    return parameters.contains("MMWLWork") ? Icon("waitinglist") : TZVdaModule::GetImage();
}

void TZVplannerData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    if (containerKind == ckMyWork)
        info.options << "MMUserDay;" + tr("Todays appointments") << "MMWLWork;" + tr("Waiting lists");
    else if (containerKind == ckCaseBook || containerKind == ckPatAdmin)
        info.options << "MMPatient;" + tr("Current appointments");
}

bool TZVplannerData::ReceiveSendTo(const Exchange &records, const QString &actionName)
{
    if (actionName == "act4CSendTo_Planner" || actionName == "act4c_Send_To_Planner")
        return CanReceiveAppointment(records);
    return (actionName == "act4CSendTo_Waiting" || actionName == "act4c_Send_To_Waiting") && HasWaitLists();
}

#include "moc_planner_data.cpp"
