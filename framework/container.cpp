#include "framework/container.h"
#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"
#include "core/facade/frameset.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "framework/customsettings.h"
#include "framework/macrostore.h"
#include "framework/module.h"
#include "framework/smallforms.h"

namespace {
// Hides the groups in which no module has put anything.
bool HideEmptyGroups(QTreeWidgetItem *node)
{
    bool empty = true;
    for (int i = 0; i < node->childCount(); ++i) {
        auto *const child = static_cast<TZVNavigatorItem *>(node->child(i));
        const bool hide = child->GetKey() >= 0 && HideEmptyGroups(child);
        if (child->isHidden() != hide)
            child->setHidden(hide);
        empty = empty && hide;
    }
    return empty;
}
}

TZVFramesetContainer::TZVFramesetContainer(int kind, QWidget *parent)
    : QWidget(parent), kind_(kind), toolBarHost_(new QWidget), tabs_(new FramesetTabs)
{
    auto *const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(toolBarHost_);
    column->addWidget(tabs_, 4);                // what a module asks for below them has a fifth
    column->addStretch();                       // an empty workspace
    auto *const bars = new QHBoxLayout(toolBarHost_);
    bars->setContentsMargins(0, 0, 0, 0);
    tabs_->hide();
    hide();
    SetParty(std::make_unique<TZVParty>());
    party_->SetFrameData(FrameData());

    on(tabs_, &QTabWidget::currentChanged, this, &TZVFramesetContainer::PageChanged);
    on(tabs_, &QTabWidget::tabCloseRequested, this, &TZVFramesetContainer::ClosePage);
    on(tabs_, &FramesetTabs::Dropped, this, &TZVFramesetContainer::DropTab);
    on(qApp, &QApplication::focusChanged, this, &TZVFramesetContainer::FocusChanged);
}

TZVFramesetContainer::~TZVFramesetContainer()
{
    qApp->disconnect(this);
    tabs_->disconnect(this);
    events = {};
    steps_.clear();
    CloseAllPages();
    // Closed frames that still wait to be deleted speak of the party too.
    qDeleteAll(findChildren<TZVFrame *>(Qt::FindDirectChildrenOnly));
    while (!modules_.isEmpty())
        delete modules_.takeLast();
    delete navigator_;
    delete moduleBar_;
    if (activated_ && kind_ != ckMyWork && FrameData())
        try {
            CoFrameSet::CreateRemote(FrameData()->host)->CloseCasebook(FrameData()->ticket, party_->GetPatient().patientID, party_->GetCaseBookID());
        } catch (const std::exception &) {
            // When the session has ended before, the server knows already that nobody reads the casebook any more.
        }
}

void TZVFramesetContainer::SetParty(std::unique_ptr<TZVParty> party)
{
    Q_ASSERT(!modulesCreated_);
    party_ = std::move(party);
    party_->SetContainer(this);
}

void TZVFramesetContainer::SetNavigatorPanel(QWidget *panel)
{
    delete navigator_;
    navigator_ = new TZVCustomTreeNavigator(panel);
    navigator_->setVisible(isVisible());
    if (panel->layout())
        panel->layout()->addWidget(navigator_);
    // Modules add and remove items at any time. (invokeMethod, since a queued connection cannot pass on the last argument of these signals.)
    const auto update = [this] {
        QMetaObject::invokeMethod(navigator_.get(), [this] { HideEmptyGroups(navigator_->invisibleRootItem()); }, Qt::QueuedConnection);
    };
    on(navigator_->model(), &QAbstractItemModel::rowsInserted, navigator_.get(), update);
    on(navigator_->model(), &QAbstractItemModel::rowsRemoved, navigator_.get(), update);
}

void TZVFramesetContainer::SetImageViewPanel(QWidget *panel)
{
    delete moduleBar_;
    moduleBar_ = new TZVImageViewList(panel);
    moduleBar_->setVisible(isVisible());
    if (panel->layout())
        panel->layout()->addWidget(moduleBar_);
}

void TZVFramesetContainer::SetModuleMenus(QMenu *newMenu, QMenu *overviews)
{
    newMenu_.SetMenu(newMenu);
    overviews_.SetMenu(overviews);
}

void TZVFramesetContainer::SetNavigatorFontSize(int points)
{
    if (navigator_)
        navigator_->SetFontSize(points);
}

void TZVFramesetContainer::SetTabsAtBottom(bool bottom)
{
    tabs_->setTabPosition(bottom ? QTabWidget::South : QTabWidget::North);
}

// Modules

const QList<TZVdaModule *> &TZVFramesetContainer::GetDataModules()
{
    if (!std::exchange(modulesCreated_, true))
        CreateDataModules();
    return modules_;
}

void TZVFramesetContainer::CreateDataModules()
{
    for (const ModuleDataClass &known : ModuleDataClasses()) {
        if (known.info.id == miNone || (kind_ != ckMyWork && !(known.info.flags & mfCaseBook)))
            continue;
        if (!TZVUserRights::Instance() || !TZVUserRights::Instance()->IsModuleAllowed(known.info.id))
            continue;
        TZVdaModule *module = nullptr;
        guarded(this, [&] { module = known.make(this); });
        if (!module)
            continue;
        module->SetParty(party_.get());
        module->owner.executeCommand = [this](QObject *sender, const QString &text) { Execute(sender, text); };
        module->owner.notify = [this](int flags, NotifyKind kind) { OnNotify(flags, kind, nullptr); };
        module->owner.isActive = [this] { return IsShown(); };
        modules_ << module;
    }
}

QList<TZVdaModule *> TZVFramesetContainer::TakingPart()
{
    QList<TZVdaModule *> modules = GetDataModules();
    modules.removeIf([](const TZVdaModule *module) { return !module->TakesPart(); });
    return modules;
}

TZVdaModule *TZVFramesetContainer::FindModule(int module)
{
    for (TZVdaModule *const known : GetDataModules())
        if (known->GetModuleID() == module)
            return known;
    return nullptr;
}

QString TZVFramesetContainer::GetModuleCaption(int module)
{
    const TZVdaModule *const found = FindModule(module);
    return found ? found->GetCaption() : QString();
}

int TZVFramesetContainer::GetModuleFlags(int module)
{
    const TZVdaModule *const found = FindModule(module);
    return found ? found->GetModuleFlags() : 0;
}

QString TZVFramesetContainer::GetCommandCaption(const QString &command)
{
    const TZVdaModule *const found = FindModule(TZVOpenModuleCommand(command).GetModuleID());
    return found ? found->GetCaption(command) : QString();
}

bool TZVFramesetContainer::IsHidden(TZVdaModule *module) const
{
    if (kind_ == ckMyWork || !IsCaseBookModule(module->GetModuleID()) || !FrameData() || !FrameData()->settings)
        return false;
    TRegItem *const node = FrameData()->settings->FindItem(TUserModFramesetSettings::path);
    return TZVCustomSettings(node).Read<TUserModFramesetSettings>().hidedModules.contains(module->GetModuleID());
}

void TZVFramesetContainer::FirstActivation()
{
    if (activated_)
        return;
    // The server logs who opens the casebook. If that fails, nothing is shown, and the next activation tries again.
    if (kind_ != ckMyWork)
        OpenCasebook();
    activated_ = true;
    // When a module fails, the error is reported, and the other modules go on.
    QList<TZVdaModule *> takingPart;
    {
        const WaitCursor wait;          // not over the pop-ups of the modules
        takingPart = TakingPart();
        for (TZVdaModule *const module : takingPart)
            guarded(module, [&] { module->AttachModuleBar(moduleBar_); });
        RebuildNavigator();
        for (TZVdaModule *const module : GetDataModules())
            guarded(module, [&] { module->Activate(); });
    }
    // The casebook is painted before its modules show pop-ups, so that the user sees to which one they belong.
    if (isVisible() || (parentWidget() && parentWidget()->isVisible()))
        ShowCompanions(true);
    const bool popUps = !popUpsOff_ && !party_->GetPatient().deceased;
    for (TZVdaModule *const module : takingPart)
        guarded(module, [&] {
            const SecondClickGuard::Unasked unasked;        // the first words of a note that is to open next would close a warning unread
            module->Deactivate(popUps);
        });
    if (popUps && kind_ == ckMyWork && FrameData() && FrameData()->settings)        // that of a casebook is the main window's business
        guarded(this, [this] {
            if (const QString macro = GetStartMacro(FrameData()->unitID); !macro.isEmpty())
                StartMacroSteps(macro.split('#', Qt::SkipEmptyParts));
        });
}

void TZVFramesetContainer::OpenCasebook()
{
    const WaitCursor wait;
    std::tie(unitEntries_, privateUnitEntries_) = CoFrameSet::CreateRemote(FrameData()->host)
        ->OpenCasebook(FrameData()->ticket, party_->GetPatient().patientID, party_->GetCaseBookID());
}

void TZVFramesetContainer::SaveCaseBookUnitPrivacy()
{
    Recordset views({{"UnitID", FieldType::Integer}, {"Private", FieldType::Boolean}});
    for (const UnitID unit : party_->units)
        views.AddRow({unit.value, false});
    for (const UnitID unit : party_->privateUnits)
        views.AddRow({unit.value, true});
    CoFrameSet::CreateRemote(FrameData()->host)
        ->SaveUnitViews(FrameData()->ticket, party_->GetPatient().patientID, party_->GetCaseBookID(), views);
}

void TZVFramesetContainer::CollectMenus(QList<QMenu *> &create, QList<QMenu *> &overviews)
{
    for (TZVdaModule *const module : TakingPart())
        if (!IsHidden(module))
            guarded(module, [&] {
                if (const ModuleMenu *const menu = module->GetMainMenu(kind_)) {
                    create << menu->mnuCreate;
                    overviews << menu->mnuVisa;
                }
            });
}

void TZVFramesetContainer::MergeMenus()
{
    QList<QMenu *> create, overviews;
    CollectMenus(create, overviews);
    newMenu_.Fill(create);
    overviews_.Fill(overviews);
}

void TZVFramesetContainer::RebuildNavigator()
{
    if (!navigator_)
        return;
    navigator_->clear();
    TZVNavigatorItem *const overviews = navigator_->AddGroup(tr("Overviews"), ngOverviews);
    navigator_->AddChildGroup(overviews, tr("Common"), ngCommonOverviews);
    navigator_->AddChildGroup(overviews, tr("Private"), ngPrivateOverviews);
    if (kind_ == ckMyWork) {
        navigator_->AddGroup(tr("Administration"), ngAdministration);
        navigator_->AddGroup(tr("Communication"), ngCommunication);
        navigator_->AddGroup(tr("Tracking"), ngTracking);
        navigator_->AddGroup(tr("Links"), ngWebLinks);
    } else {
        if (kind_ == ckCaseBook)
            navigator_->AddGroup(tr("Casebook"), ngCasebook);
        navigator_->AddGroup(tr("Patient"), ngPatient);
        navigator_->AddGroup(tr("Other"), ngOther);
    }
    for (TZVdaModule *const module : GetDataModules())
        if (!IsHidden(module))
            guarded(module, [&] { module->AddNavigatorNode(*navigator_); });
    navigator_->SortItems();
    HideEmptyGroups(navigator_->invisibleRootItem());
    navigator_->expandAll();
    ShowActiveModule();
}

QString TZVFramesetContainer::GetNavigatorText() const
{
    if (!navigator_)
        return {};
    QStringList lines{"Enabled -- name --- caption--"};
    for (QTreeWidgetItemIterator at(navigator_); *at; ++at) {
        const auto *const node = static_cast<TZVNavigatorItem *>(*at);
        const QAction *const action = node->GetMainAction();
        if (node->GetKey() >= 0)
            lines << "---" + node->GetCaption();
        else
            lines << QStringList{action && action->isEnabled() ? "True" : "False", action ? action->objectName() : QString(), node->GetCaption()}.join(" - ");
    }
    lines << "07=pat 0B=use 0F=pat/use";
    return lines.join("\r\n");
}

void TZVFramesetContainer::ShowModuleMenu()
{
    TDebugMenu window(this->window());
    MergedMenu newMenu(window.GetMainMenu()->addMenu(tr("&New"))), overviewMenu(window.GetMainMenu()->addMenu(tr("&Overviews")));
    QList<QMenu *> create, overviews;
    CollectMenus(create, overviews);
    newMenu.Fill(create);
    overviewMenu.Fill(overviews);
    window.ShowModal();
}

void TZVFramesetContainer::TimerTick()
{
    std::exception_ptr first;
    for (TZVdaModule *const module : TakingPart())
        try {
            module->TimerTick();
        } catch (...) {
            first = first ? first : std::current_exception();
        }
    if (first)
        std::rethrow_exception(first);
}

TZVFramesetContainer &ContainerOf(const TZVParty &party)
{
    return dynamic_cast<TZVFramesetContainer &>(*party.GetContainer());
}

void TZVFramesetContainer::OnNotify(int flags, NotifyKind kind, TZVFrame *frame)
{
    if (flags & nfContainer) {
        if (kind == nkMenus && isVisible())
            MergeMenus();
        else if (kind == nkStates && frame && PageOf(frame))
            UpdateTab(PageOf(frame));
        else if (kind == nkNavigator && !(flags & nfMainWindow))        // the main window updates the navigator itself
            RebuildNavigator();
    }
    if (flags & nfMainWindow && events.notify)
        events.notify(kind);
}

// Shows or hides what stands outside of the container: its navigator, module bar and menus.
void TZVFramesetContainer::ShowCompanions(bool on)
{
    if (navigator_)
        navigator_->setVisible(on);
    if (moduleBar_)
        moduleBar_->setVisible(on);
    if (!on) {
        newMenu_.Clear();
        overviews_.Clear();
    } else if (activated_ && isVisible()) {
        MergeMenus();
    }
}

void TZVFramesetContainer::showEvent(QShowEvent *e)
{
    QWidget::showEvent(e);
    if (e->spontaneous())
        return;
    guarded(this, [this] {
        ShowCompanions(true);
        for (TZVdaModule *const module : modules_)
            module->Events().DeliverSoon();
    });
}

void TZVFramesetContainer::hideEvent(QHideEvent *e)
{
    QWidget::hideEvent(e);
    if (!e->spontaneous())
        ShowCompanions(false);
}

bool TZVFramesetContainer::IsShown() const
{
    return events.isActive ? events.isActive() : isVisible();
}

// Leaving and closing

bool TZVFramesetContainer::CanChangeContainer()
{
    const auto modules = TakingPart();
    return std::all_of(modules.begin(), modules.end(), [](TZVdaModule *module) { return module->CanChangeContainer(); });
}

bool TZVFramesetContainer::CanCloseContainer()
{
    const auto modules = TakingPart();
    const auto frames = GetFrames();
    return std::all_of(modules.begin(), modules.end(), [](TZVdaModule *module) { return module->CanCloseContainer(); })
        && std::all_of(frames.begin(), frames.end(), [](TZVFrame *frame) { return frame->CanClose(); });
}

// What a module asks for beside the pages, as the visit's contact. (Closed frames wait there, too, until they are deleted.)
QList<TZVFrame *> TZVFramesetContainer::FramesBeside() const
{
    QList<TZVFrame *> frames = findChildren<TZVFrame *>(Qt::FindDirectChildrenOnly);
    frames.removeIf(std::mem_fn(&QWidget::isHidden));
    return frames;
}

bool TZVFramesetContainer::AskSaveEditingFrames()
{
    // Its modules have not heard yet of what was saved just now. They may open an editor for more, or save what belongs to it.
    const auto isMoreToWrite = [this] {
        const QList<TZVFrame *> before = GetFrames();
        QCoreApplication::sendPostedEvents(AppMessages::Instance());
        return !std::ranges::all_of(GetFrames(), [&](TZVFrame *frame) { return before.contains(frame); });
    };
    for (const QPointer<TZVFrame> frame : GetFrames() + FramesBeside()) {
        if (isMoreToWrite())
            return true;
        if (!(GetFrames() + FramesBeside()).contains(frame.data()) || !frame->HasUnsavedChanges())
            continue;
        ShowFrame(frame);
        const QString module = frame->GetDataModule() ? frame->GetDataModule()->GetCaption() : QString();
        QString question = tr("The module: %s is editing in My Work.\r\nDo you want to save?");
        if (kind_ != ckMyWork) {
            question = tr("The module: %s is editing on patient %s.\r\nDo you want to save?");
            question.replace(question.lastIndexOf("%s"), 2, party_->GetPatient().name);
        }
        question.replace(question.indexOf("%s"), 2, module);
        switch (MessageDlgDefault(question, mtConfirmation, mbYes | mbNo | mbCancel)) {
        case mrYes:
            if (!frame->SaveUnlessOvertaken())
                return true;
            break;
        case mrNo:
            break;
        default:
            return true;
        }
    }
    return isMoreToWrite();
}

bool TZVFramesetContainer::HasUnsavedChanges() const
{
    return std::ranges::any_of(GetFrames() + FramesBeside(), &TZVFrame::HasUnsavedChanges);
}

void TZVFramesetContainer::ChooseDate()
{
    if (events.chooseDate)
        events.chooseDate();
}

#include "moc_container.cpp"
