#include "modules/planner/editor/planner_edit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/versioninfo.h"
#include "core/base/dates.h"
#include "core/facade/cardreaderlogg.h"
#include "core/session/ask.h"
#include "frames/attatchments.h"
#include "framework/container.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/editor/details.h"
#include "modules/planner/patient/patientbookings.h"

namespace {
constexpr int otherUnitImage = 63;
constexpr int glance = 300;             // in ms
constexpr char previewSetting[] = "PreViewPatFrameEdit";

// Not by searching the text: a document travels in it, with whatever somebody typed.
bool HasFlag(const TZVParamList &params, const QString &name)
{
    return params.Has(name) || params.GetText().split(':').contains(name);
}

DateTime StartOfWeek(DateTime time)
{
    return time.Day().AddDays(1 - time.ToQDate().dayOfWeek());
}
}

TfrmplannerEdit::TfrmplannerEdit(QWidget *parent)
    : OfModule(parent), Details(new TfrmEditApointment(Appointments, EditSource)), WeekPlanner(new TSPDayPlanner),
      PatientAppointments(new TPlannerPatientOverViewFrame), pnlRightPlanner(new QStackedWidget), VersionInfo(new TfrmVersionInfo),
      PlannerPopup(new QMenu(this))
{
    setWindowTitle(tr("Planner"));
    helpContext = 116012;
    EditSource.editMode = true;
    EditSource.OnFillItem = TZVplannerData::FillPlanItemTexts;
    EditSource.OnGetItemUnitName = TZVplannerData::GetItemUnitName;
    EditSource.OnIsForeign = [this](const TSPPlanItem *item) { return item->id != templateItemID && !Appointments.FindByItemID(item->id); };

    WeekPlanner->setObjectName("WeekPlanner");
    WeekPlanner->SetViewMode(vmWeek);
    WeekPlanner->SetOtherImageID(otherUnitImage);
    WeekPlanner->SetSource(&EditSource);
    WeekPlanner->OnItemHint = [this](const TSPPlanItem *item, QString &text) { ItemHint(item, text); };
    // The arrows scroll: a cell that only looks chosen would be taken for the new time.
    WeekPlanner->OnKeyDown = [this](QKeyEvent *event) {
        return event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown && QCoreApplication::sendEvent(WeekPlanner->verticalScrollBar(), event);
    };
    WeekPlanner->OnDragOver = [this](TSPBasePlanner *from, const TzvDragObject *, QPoint) { return from == WeekPlanner; };
    pnlRightPlanner->addWidget(WeekPlanner);
    pnlRightPlanner->addWidget(PatientAppointments);
    VersionInfo->SetFieldNames("TmItemVersion", "CreatedBy", "Created");
    VersionInfo->SetShowButton(false);

    auto *const pnlLeft = new QScrollArea;
    pnlLeft->setFrameShape(QFrame::NoFrame);
    pnlLeft->setWidgetResizable(true);
    pnlLeft->setWidget(Details);
    pnlLeft->setBackgroundRole(QPalette::Base);
    auto *const cxSplitter1 = new QSplitter;
    cxSplitter1->addWidget(pnlLeft);
    cxSplitter1->addWidget(pnlRightPlanner);
    cxSplitter1->setChildrenCollapsible(false);
    cxSplitter1->setStretchFactor(1, 1);
    cxSplitter1->setSizes({std::max(480, Details->minimumSizeHint().width() + 16), 400});
    auto *const pnlBack = new QWidget;
    QVBoxLayout *const back = ui::areas(cxSplitter1, VersionInfo);
    back->setStretchFactor(cxSplitter1, 1);
    pnlBack->setLayout(back);
    SetWorkSpace(ui::toolBar({}), pnlBack);
    AddTool("btnAvbryt", tr("Cancel"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool("btnSave", tr("&Save"), "save", [this] {
        if (Save())
            CloseFrame();
    })->setEnabled(false);
    AddSettingsTool();
    MakeTimeScaleActions();

    on(Details, &TfrmEditApointment::OnChanged, this, &TfrmplannerEdit::DataChanged);
    on(Details, &TfrmEditApointment::OnPlanChanged, this, &TfrmplannerEdit::PlaceItems);
    on(Details, &TfrmEditApointment::OnResourceSelected, this, &TfrmplannerEdit::ShowResourceWeek);
    on(Details, &TfrmEditApointment::OnPatientSelected, this, &TfrmplannerEdit::ShowPatientAppointments);
    on(Details->frmAttatchments1, &TfrmAttatchments::OnOpenLink, this, [this](const QString &command) { ExecuteCommand(command); });
    on(PatientAppointments, &TPlannerPatientOverViewFrame::OnPreviewCommand, this, [this](const QString &command) { ExecuteCommand(command); });
    on(Details->AppDate, &TZVDropDownMonthCalendar::PopUpClose, this, [this] { notSeen_.setRemainingTime(glance); });
    on(WeekPlanner, &TSPDayPlanner::OnMouseDown, this, [this](Qt::MouseButton button, QPoint at) {
        cellPressed_ = notSeen_.hasExpired() && WeekPlanner->CellFromPoint(at).x() >= 0;
        if (button != Qt::LeftButton)
            MarkCurrent();
    });
    on(WeekPlanner, &TSPDayPlanner::OnClick, this, &TfrmplannerEdit::PlannerClick);
    on(WeekPlanner, &TSPDayPlanner::OnItemUpdated, this, [this](TSPBasePlanner *, TSPPlanItem *item) { ItemUpdated(item); });
    on(VersionInfo, &TfrmVersionInfo::Click, this, [this] { setFocus(); });
}

TfrmplannerEdit::~TfrmplannerEdit()
{
    // Both work on members, which go before the widgets.
    Details->disconnect(this);
    Appointments.current = nullptr;
    delete Details;
    delete WeekPlanner;
    if (reservationID_.isEmpty() || !FrameData())
        return;
    try {
        ReleaseTime();
        PostDataRowNew();
    } catch (const std::exception &) {
        // A reservation also ends with its session.
    }
}

void TfrmplannerEdit::MakeTimeScaleActions()
{
    QMenu *const resolution = PlannerPopup->addMenu(tr("Time scale"));
    const auto add = [&](const QString &name, const QString &caption, int digit, std::function<int()> scale) {
        QAction *const action = resolution->addAction(caption);
        action->setObjectName("actSetDayRes" + name);
        action->setShortcut(Qt::SHIFT | Qt::Key(Qt::Key_0 + digit));        // a field that takes text keeps these keys for itself
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        addAction(action);
        on(action, &QAction::triggered, this, [this, scale] { SetTimeScale(scale()); });
        return action;
    };
    for (int scale = ts5Minutes; scale <= ts1Hour; ++scale) {
        const int minutes = MinutesOf(TSPTimeScale(scale));
        scales_ << add(QString::asprintf("%02dmin", minutes), tr("%1 min").arg(minutes), scale + 1, [scale] { return scale; });
        scales_.last()->setCheckable(true);
    }
    add("INC", tr("inc"), 8, [this] { return WeekPlanner->TimeScale() + 1; });
    add("DEC", tr("dec"), 7, [this] { return WeekPlanner->TimeScale() - 1; });
}

void TfrmplannerEdit::SetTimeScale(int scale)
{
    WeekPlanner->SetTimeScale(TSPTimeScale(std::clamp<int>(scale, ts5Minutes, ts1Hour)));
    for (int i = 0; i < scales_.size(); ++i)
        scales_[i]->setChecked(i == WeekPlanner->TimeScale());
    ShowCurrentWeek();
}

void TfrmplannerEdit::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    PatientAppointments->SetPreviewOpen(!TZVCustomSettings(settings).ReadBool(previewSetting, !PatientAppointments->IsPreviewOpen()));
}

void TfrmplannerEdit::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    TZVCustomSettings(settings).WriteString(previewSetting, PatientAppointments->IsPreviewOpen() ? "0" : "-1");
}

void TfrmplannerEdit::TogglePreView()
{
    if (PatientAppointments->isVisible())
        PatientAppointments->TogglePreview();
}

void TfrmplannerEdit::NewLinks()
{
    Details->frmAttatchments1->UpdateButtons();
}

// Opening

void TfrmplannerEdit::InitFrame()
{
    PatientAppointments->SetParty(GetParty());
    PatientAppointments->SetDataModule(&Module());
    PatientAppointments->SetPreviewVisible(true);
    PatientAppointments->SetShowHistory(true);
    TZVSlideFrame::InitFrame();
    Warn(Open());
}

QString TfrmplannerEdit::Open()
{
    const Busy busy(this);
    const TZVModuleParamCmdExchange command(GetCommandParams());
    const Exchange given = command.GetExchangeDocument(), document = given ? given : GetParty()->WriteExchangeParty();
    requestIdent_ = ChildText(document, "RequestIdent");
    requestModuleID_ = std::max(0, ChildNumber(document, "RequestModuleID"));
    if (!given && HasFlag(command.params, "PasteLink"))
        WriteLinks(document, CopiedLinks());
    Appointments.Open(document, command.GetViewState() == vsNew);
    const TzvAppointment *const current = Appointments.current;
    const bool isNew = current ? !current->IsStored() : frameKind == mcNew;
    viewState = isNew ? vsNew : vsEdit;
    setWindowTitle(isNew ? tr("New appointment") : tr("Edit appointment"));
    VersionInfo->setVisible(!isNew);
    if (!current) {
        Details->LoadFromAppointments();
        pnlRightPlanner->setEnabled(false);
        UpdateButtons();
        MessageDlgDefault(tr("Ajaj"), mtError, mbOK);
        return {};
    }

    QString warning;
    if (isNew) {
        commandText = OpenFrameText(miPlanner, mcNew, vsNew, DataRowID(-1), "EditType|ePlannerItem");       // a macro that keeps this page is for other patients
        FitToTemplate();
        warning = DueWarning(document);
        if (const TzvPlannerResource *const resource = Appointments.currentResource)
            reservationID_ = ReserveTime(resource->unitID, resource->id, current->start, current->end);
    } else {
        VersionInfo->ShowVersion(Appointments.versionRow);
        for (TzvAppointment *const appointment : Appointments.Kept())
            appointment->checked = !appointment->cancelled && appointment->start >= std::max(GetParty()->GetDate().Day(), Today());      // the casebook may be open since yesterday
    }
    PlaceItems();
    Details->LoadFromAppointments();
    bool isNumber = false;
    const int scale = command.params.GetValue("PlannerRes").toInt(&isNumber);
    SetTimeScale(isNumber ? scale : TZVplannerData::GetPlannerSettings().overviewResolution);
    Details->FocusFirst();
    UpdateButtons();

    const TzvPlannerResource *const resource = Appointments.currentResource;
    if (isNew && resource && !current->allDay && !EditSource.IsTimeFree(current->itemID, resource->id, current->start, current->end))
        warning = tr("The selected time is overlapping with another appointment for user/resource %1. Continue anyway?")
                      .arg((resource->person.title + ' ' + resource->name).trimmed());
    return warning;
}

void TfrmplannerEdit::Warn(const QString &warning)
{
    if (warning.isEmpty())
        return;
    // The time that the question is about must be seen behind it.
    if (auto *const container = dynamic_cast<TZVFramesetContainer *>(GetParty()->GetContainer()); container && container->GetFrames().contains(this))
        container->ShowFrame(this);
    if (MessageDlgDefault(warning, mtWarning, mbOK | mbCancel) != mrOk)
        CloseFrame();
}

void TfrmplannerEdit::FitToTemplate()
{
    TzvAppointment &first = Appointments.items.front();
    if (!Appointments.currentResource || first.allDay)
        return;
    TSPPlannerResource column;
    TZVplannerData::AssignPlannerResource(&column, Appointments.currentResource);
    EditSource.RequestTemplates(column, false, first.start.Day(), first.start.Day());
    if (const TSPPlanItem *const slot = EditSource.FindTemplateItemAt(column, first.start)) {
        first.codeID = slot->codeID;
        first.SetTimes(SlotStartAt(slot->StartTime(), slot->SlotLength(), first.start),
                       Appointments.hasPreferredDuration ? first.Minutes() : slot->SlotLength());
    }
}

QString TfrmplannerEdit::DueWarning(const Exchange &document) const
{
    const DateTime start = Appointments.current->start;
    const auto text = [](DateTime time) { return DateToDisplayString(time != time.Day(), time); };
    QString warning;
    for (const AppointmentDetail detail : document.Appointment().AppointmentDetail()) {
        const DateTime after = ChildTime(detail, "DueAfterTime"), before = ChildTime(detail, "DueBeforeTime");
        if (!after.IsEmpty() && start < after)
            warning = tr("This patient is not set up to be called/booked until %1.\r\n"
                         "Perhaps you should consider making the appointment at a later time or schedule it for a later date?").arg(text(after));
        else if (!before.IsEmpty() && start > before)
            warning = tr("This patient is set up to have an appointment before %1.\r\n"
                         "Perhaps you should consider making the\r\nappointment at an earlier date?").arg(text(before));
    }
    return warning;
}

bool TfrmplannerEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    const TZVParamList &params = command.params;
    const TzvAppointment *const current = Appointments.current;
    if (params.GetValue("EditType") != "ePlannerItem" || !current)
        return false;
    if (viewState != vsNew)
        return std::ranges::any_of(Appointments.Kept(), [&](const TzvAppointment *own) {
            return own->linkID.isEmpty() ? own->itemID == params.GetValue("TmAppointmentID") : own->linkID == params.GetValue("TmAppointmentLinkID");
        });
    if (HasFlag(params, "DragObjectRefID"))
        return false;
    if (HasFlag(params, "PasteLink")) {
        const Exchange sent = TZVModuleParamCmdExchange(command.GetText()).GetExchangeDocument();
        return !(sent && sent.HasChild("Appointment")) && PasteCommandLinks(command.GetLinks());        // what asks for a visit goes into no other one
    }
    if (command.GetViewState() != vsNew || HasUnsavedChanges())
        return false;

    // Nothing was typed here: the new request takes the place of the former one.
    ReleaseTime();
    EditSource.ClearItems();
    TzvAppointments former = std::exchange(Appointments, {});       // the lists point into it until they are filled anew
    SetCommandParams(command.GetText());
    QString warning;
    try {
        warning = Open();
    } catch (const std::exception &) {
        // The fields still show the former patient: nothing may be saved from them.
        Appointments = {};
        setEnabled(false);
        UpdateButtons();
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { CloseFrame(); }); }, Qt::QueuedConnection);
        throw;
    }
    // The container is about to show this frame, so it must not close before that.
    QMetaObject::invokeMethod(this, [this, warning] { guarded(this, [&] { Warn(warning); }); }, Qt::QueuedConnection);
    return true;
}

bool TfrmplannerEdit::PasteCommandLinks(const TZVDataRowLinkList &copied)
{
    const QList<BookedPatient> &patients = Appointments.current->patients;
    const PatientID patient = copied.GetPatient();
    if (!patient || patients.size() > 1 || (patients.isEmpty() ? HasUnsavedChanges() : patients.first().patientID != patient))
        return false;
    for (TzvAppointment *const appointment : Appointments.Checked()) {
        appointment->AddLinks(copied);
        if (appointment->why.trimmed().isEmpty())
            appointment->why = copied.description;
    }
    PlaceItems();
    Details->SelectAppointment(Appointments.current);
    DataChanged();
    return true;
}

void TfrmplannerEdit::ReleaseTime()
{
    const QString id = std::exchange(reservationID_, {});
    if (id.isEmpty())
        return;
    ReleaseReservation(id);
    TZVPlannerSource *const shared = TZVplannerData::GetPlannerSource();
    if (const TSPPlanItem *const tentative = shared->FindItemByID(id))
        shared->RefreshResource(tentative->ResourceID(), tentative->StartTime(), tentative->EndTime());
}

// The right half

// The edited appointments stand in the week as they are now, in place of what the server has of them.
void TfrmplannerEdit::PlaceItems()
{
    {
        const TSPCustomSource::Update update(&EditSource);
        ownIDs_ << reservationID_;
        for (const TzvAppointment &appointment : Appointments.items) {
            ownIDs_ << appointment.itemID << appointment.linkID;
            for (const TzvPlannerResource *const resource : appointment.resources)
                EditSource.RequestRange(resource->id, StartOfWeek(appointment.start), StartOfWeek(appointment.start).AddDays(6));
        }
        ownIDs_.remove({});
        EditSource.DeleteItems([this](const TSPPlanItem *item) { return ownIDs_.contains(item->id) || ownIDs_.contains(item->linkID); });
        for (const TzvAppointment *const appointment : Appointments.Kept())
            for (const TzvPlannerResource *const resource : appointment->resources) {
                TSPPlanItem *const item = EditSource.NewItem();
                const QList<BookedPatient> &patients = appointment->patients;
                item->id = appointment->itemID;
                item->codeID = appointment->codeID;
                item->title = patients.size() == 1 ? TZVplannerData::GetPatientText(patients.first())
                              : patients.isEmpty() ? appointment->why : QString::number(patients.size()) + ' ' + tr("Patients");
                item->OnGetDisplayText = TZVplannerData::GetItemUnitName;
                item->SetTimes(appointment->start, appointment->end);
                item->SetAllDay(appointment->allDay);
                item->SetCancelled(appointment->cancelled);
                item->SetText(appointment->allDay ? appointment->eventText : EditSource.SlotCodeName(appointment->codeID));
                item->SetColor(appointment->allDay ? palette().base().color() : EditSource.SlotCodeColor(appointment->codeID));
                item->SetUnitID(resource->unitID);
                item->SetResourceID(resource->id);
                item->SaveState();
            }
    }
    ShowCurrentWeek();
}

void TfrmplannerEdit::ShowCurrentWeek()
{
    const TzvAppointment *const current = Appointments.current;
    if (!current)
        return;
    const auto shown = [this] { return std::pair(WeekPlanner->Date(), WeekPlanner->TopRow()); };
    const auto before = shown();
    if (WeekPlanner->Date() != StartOfWeek(current->start))
        WeekPlanner->SetDate(StartOfWeek(current->start));
    MarkCurrent();
    const int row = WeekPlanner->RowOf(current->allDay ? WeekPlanner->ActiveDayStart() : current->start.ToQTime());
    if (!WeekPlanner->isVisible() || row < WeekPlanner->TopRow() || row >= WeekPlanner->TopRow() + WeekPlanner->VisibleRows())
        WeekPlanner->SetTopRow(std::max(0, row - 3));
    if (shown() != before)
        notSeen_.setRemainingTime(glance);
}

// Nothing else looks chosen: neither a free place nor somebody else's time.
void TfrmplannerEdit::MarkCurrent()
{
    WeekPlanner->ClearCellSelection();
    WeekPlanner->ClearSelectedItems();
    if (Appointments.current)
        WeekPlanner->SelectItemByID(Appointments.current->itemID);
}

void TfrmplannerEdit::ShowResourceWeek(const TzvPlannerResource *resource)
{
    QList<TSPPlannerResource> columns(resource ? 1 : 0);
    if (resource)
        TZVplannerData::AssignPlannerResource(&columns[0], resource);
    WeekPlanner->SetResources(columns);
    WeekPlanner->setEnabled(resource);
    ShowCurrentWeek();
    WeekPlanner->RequestData();
    pnlRightPlanner->setCurrentWidget(WeekPlanner);
}

void TfrmplannerEdit::ShowPatientAppointments(PatientID patient)
{
    if (!patient)
        return pnlRightPlanner->setCurrentWidget(WeekPlanner);
    PatientAppointments->SetPatientID(patient);
    PatientAppointments->LoadData();
    pnlRightPlanner->setCurrentWidget(PatientAppointments);
}

void TfrmplannerEdit::PlannerClick()
{
    const TSPPlanItem *const hot = WeekPlanner->HotItem();
    const bool isFree = !hot || hot->id == templateItemID;
    TzvAppointment *const own = isFree ? nullptr : Appointments.FindByItemID(hot->id);
    if (isFree && cellPressed_ && Appointments.current)
        MoveToCells(WeekPlanner->SelStart(), WeekPlanner->SelEnd());
    else if (own && own != Appointments.current)
        Details->SelectAppointment(own);
    else if (!isFree && !own)
        QApplication::beep();
    MarkCurrent();
}

void TfrmplannerEdit::MoveToCells(QPoint first, QPoint last)
{
    const TzvAppointment &current = *Appointments.current;
    if (first.x() != last.x()) {
        MessageDlgDefault(tr("An appointment can't span more than one day, if you need to make please make  "), mtError, mbOK);
        return;
    }
    if (first.y() < 0 || current.allDay)
        return QApplication::beep();
    // The patient expects the former time, and a click is soon made.
    if (current.IsStored() && MessageDlgHelp(tr("Do you want to change this appointment?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const DateTime start = WeekPlanner->GetCellDates(first.x(), first.y()).start, end = WeekPlanner->GetCellDates(last.x(), last.y()).end;
    Details->MoveTo(start, first == last ? current.Minutes() : DiffMinutes(end, start));
}

void TfrmplannerEdit::ItemUpdated(TSPPlanItem *item)
{
    TzvAppointment *const own = Appointments.FindByItemID(item->id);
    if (!own) {
        item->RestoreState();
        return QApplication::beep();
    }
    own->allDay ? own->MoveTo(item->StartTime().ToQDate()) : own->SetTimes(item->StartTime(), DiffMinutes(item->EndTime(), item->StartTime()));
    DataChanged();
    // The planner still holds the item that it moved.
    QMetaObject::invokeMethod(this, [this, id = own->itemID] {
        guarded(this, [&] {
            PlaceItems();
            if (TzvAppointment *const moved = Appointments.FindByItemID(id))
                Details->SelectAppointment(moved);
        });
    }, Qt::QueuedConnection);
}

void TfrmplannerEdit::ItemHint(const TSPPlanItem *item, QString &text) const
{
    if (item->AllDay()) {
        text = DateToDisplayString(false, item->StartTime()) + '\n' + item->GetDisplayText() + ", " + item->Text();
        return;
    }
    const auto timeText = item->LastDay() == item->StartTime().Day() ? TimeToShortString : DateTimeToShortString;
    text = timeText(item->StartTime()) + '-' + timeText(item->EndTime()) + '\n';
    if (item->id == templateItemID) {
        text += QString("%1 : %2X%3").arg(item->Text(), QString::number(item->SlotCount()), QString::number(item->SlotLength()));
        return;
    }
    const TzvSlotCode *const code = TZVplannerData::GetSlotCode(item->codeID);
    text = (text + item->GetDisplayText() + (code ? ", " + code->name : QString()) + '\n' + item->title + '\n' + item->details).trimmed();
}

// Saving

void TfrmplannerEdit::DataChanged()
{
    TZVSlideFrame::DataChanged();
    UpdateButtons();
}

void TfrmplannerEdit::UpdateButtons()
{
    const QList<TzvAppointment *> kept = Appointments.Kept();
    Tool("btnSave")->setEnabled(!kept.isEmpty() && !VersionInfo->IsDeleted()
                                && std::ranges::none_of(kept, [](const TzvAppointment *own) { return own->resources.isEmpty(); }));
}

// Two desks may work through the same list, and nobody is to get two appointments.
bool TfrmplannerEdit::ConfirmPlace()
{
    Recordset &place = Appointments.place = {};
    if (viewState == vsNew && requestModuleID_ == miCardReader) {
        const Recordset read = Ask(&ICardReaderLoggDk::GetCardReaderLogg, requestIdent_.toInt());
        return !(read.Bool("Booked") || read.Bool("Arrived") || read.Int("HandledBy"))
               || MessageDlgHelp(tr("This patient is already booked, handled or has arrived. Save anyway?"), mtWarning, mbOK | mbCancel, {}, mbCancel) == mrOk;
    }
    if (viewState != vsNew || requestModuleID_ != miWaitingList || !IsPlannerID(requestIdent_))
        return true;
    place = GetWaitingItem(requestIdent_).items;
    return !(place.Bool("Booked") || place.Bool("Deleted")) || Appointments.FindByItemID(place.Text("TmItemID"))     // by a saving that broke off
           || MessageDlgHelp(tr("This place on the waiting list is already booked or deleted. Save anyway?"), mtWarning, mbOK | mbCancel, {}, mbCancel) == mrOk;
}

bool TfrmplannerEdit::Save()
{
    TZVSlideFrame::Save();
    Details->TakeTyped();
    if (!Tool("btnSave")->isEnabled())
        return false;
    if (std::ranges::any_of(Appointments.items, &TzvAppointment::IsStored)) {
        const auto show = qScopeGuard([this] {
            guarded(this, [this] {
                PlaceItems();
                Details->LoadFromAppointments();
                UpdateButtons();
            });
        });
        if (!Appointments.CatchUp())
            return false;
    }
    if (!Tool("btnSave")->isEnabled() || !Appointments.ConfirmCancelled())
        return false;
    if (!Appointments.ConfirmOverlaps(reservationID_)) {
        for (const TzvAppointment *const own : Appointments.Kept())         // another desk may have taken the time since the week was read
            for (const TzvPlannerResource *const resource : own->resources)
                EditSource.RefreshResource(resource->id, own->start, own->end);
        PlaceItems();
        Details->RefreshFromItem();
        return false;
    }
    if (!Details->ConfirmReminders() || !ConfirmPlace())            // at last: another desk books while this one reads the other questions
        return false;
    {
        const WaitCursor wait;
        // Once the first is stored, it holds the time itself.
        const auto release = qScopeGuard([this] {
            if (std::ranges::any_of(Appointments.items, &TzvAppointment::IsStored))
                guarded(this, [this] { ReleaseTime(); });
        });
        const auto replace = qScopeGuard([this] { guarded(this, [this] { PlaceItems(); }); });
        if (!Appointments.SaveAll(Details->CanSendReminders()))
            return false;
    }
    Announce();
    viewState = vsEdit;
    DataSaved();
    return true;
}

void TfrmplannerEdit::Announce()
{
    if (viewState == vsNew) {
        const Exchange document = GetParty()->WriteExchangeParty();
        document.SetSourceModuleID(miPlanner);
        document.SetRequestModuleID(requestModuleID_);
        document.SetRequestIdent(requestIdent_);
        Appointments.WriteAppointmentElement(document);
        return Events().PostNewWithData(DocumentXMLText(document));
    }
    QString ids;
    for (const TzvAppointment *const appointment : Appointments.Kept())
        ids += appointment->itemID;
    Events().PostString("Update;APPOINTMENT_GUID;" + ids);
}

#include "moc_planner_edit.cpp"
