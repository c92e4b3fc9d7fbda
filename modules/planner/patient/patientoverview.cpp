#include "modules/planner/patient/patientoverview.h"
#include "controls/layout.h"
#include "core/base/clinicforms.h"
#include "framework/customsettings.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/patient/patientbookings.h"
#include "modules/planner/waiting/waitingplace.h"
#include "shell/printing/reportmanager.h"

namespace {
QString AddressOf(const TZVUnit &unit)
{
    QString address = unit.address1;
    for (const QString &line : {unit.address2, QStringList{unit.zipCode, unit.city, unit.state}.join(' ').trimmed()})
        if (!line.isEmpty())
            address += "\r\n" + line;
    return address;
}

Recordset PrintedAppointments(Recordset listed)
{
    const QStringList copied{"AppStart", "AppStop", "Todo", "Why"};
    Recordset rows;
    CopyFieldDefs(rows, listed, copied);
    for (const char *name : {"UnitName", "UnitPhone", "UnitAdress", "AppType", "Resource", "ResourceTitle", "Status"})
        rows.AddField({name, FieldType::String, 100});
    for (listed.First(); !listed.Eof(); listed.Next()) {
        const auto appointment = FromRow<ListedAppointment>(listed);
        const TZVUnit unit = FrameData()->GetUnit(appointment.unit);
        rows.Append();
        CopyFieldValues(rows, listed, copied);
        rows.Set("AppType", appointment.TypeName());
        rows.Set("Resource", appointment.Participant());
        rows.Set("ResourceTitle", appointment.user ? FrameData()->GetUserByUserID(appointment.user).title : QString());
        rows.Set("Status", appointment.cancelType ? TfrmplannerPatientOverview::tr("Cancelled") : QString());
        rows.Set("UnitName", unit.name);
        rows.Set("UnitPhone", unit.phoneNumber);
        rows.Set("UnitAdress", AddressOf(unit));
        rows.Post();
    }
    return rows;
}
}

TfrmplannerPatientOverview::TfrmplannerPatientOverview(QWidget *parent)
    : OfModule(parent), List(new TPlannerPatientOverViewFrame), rdoDateASC(ui::MakeField<QRadioButton>("rdoDateASC", tr("Date ascending"))),
      rdoDateDESC(ui::MakeField<QRadioButton>("rdoDateDESC", tr("Date descending"))),
      chkCurrentUnit(ui::MakeField<QCheckBox>("chkCurrentUnit", tr("Current unit")))
{
    setWindowTitle(tr("Appointments"));
    helpContext = 116011;
    SetCanPrint(true);
    SetCanRefresh(true);
    SetMessageFlags(hfAnyParty);        // bookings are made in "My work"
    SetWorkSpace(ui::toolBar({}), List);
    setFocusProxy(List);
    AddTool("btnAvbryt", tr("Close"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool(ttView, [this] { OpenView(); });
    AddTool(ttEdit, [this] { Edit(); });
    AddTool("btnCancel", tr("Cancel appointment..."), "discontinue", [this] { Cancel(); }, ttDiscontinue);
    AddTool("btnPrintAppointmentCard", tr("Appointment card"), "print", [this] { PrintCard(); });
    AddTool(ttDelete, [this] {
        List->DeleteItems();
        PostDataRowNew();
    });
    AddSettingsTool();
    rdoDateASC->setChecked(true);
    ShowSlidePanel(ui::column(ui::group(tr("Sort order"), rdoDateASC, rdoDateDESC), ui::group(tr("Selection"), chkCurrentUnit), ui::stretch()));

    List->SetPreviewVisible(true);
    List->SetShowHistory(true);
    List->ZVTreeList1->SetOptions(tgoChecked);
    List->ZVTreeList1->SetOnCopy([this] { ClipboardCopy(); });
    on(List, &TPlannerPatientOverViewFrame::OnItemClick, this, &TfrmplannerPatientOverview::UpdateToolBar);
    on(List, &TPlannerPatientOverViewFrame::OnItemDblClick, this, &TfrmplannerPatientOverview::OpenView);
    on(List, &TPlannerPatientOverViewFrame::OnPreviewCommand, this, [this](const QString &command) { ExecuteCommand(command); });
    on(rdoDateASC, &QRadioButton::toggled, this, &TfrmplannerPatientOverview::Refresh);
    on(chkCurrentUnit, &QCheckBox::toggled, this, &TfrmplannerPatientOverview::Refresh);
    reloader_.AlsoOn(amDataRowSigned);
    Events().SetOnReceiveString([this](TModuleID sender, const QString &text) {
        if (sender == GetModuleID() && List->ContainsItem(IDInNotice(text)))
            reloader_.Soon();
    });
}

void TfrmplannerPatientOverview::InitFrame()
{
    List->SetParty(GetParty());
    List->SetDataModule(&Module());
    OfModule::InitFrame();
    Refresh();
}

// A colleague may have booked since.
bool TfrmplannerPatientOverview::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isShown = OfModule::MatchesCommand(command);
    if (isShown)
        reloader_.Soon();
    return isShown;
}

void TfrmplannerPatientOverview::Refresh()
{
    if (!IsInitialised())
        return;
    List->SortAscending = rdoDateASC->isChecked();
    List->CurrentUnitOnly = chkCurrentUnit->isChecked();
    ReadAndTell([this] { List->RefreshData(); });
}

void TfrmplannerPatientOverview::LoadUserSettings(TRegItem *settings)
{
    const TZVCustomSettings own(settings->FindItem(GetViewName()));
    chkCurrentUnit->setChecked(own.ReadBool("chCurrUnit", false));
    (own.ReadBool("rdDESC", false) ? rdoDateDESC : rdoDateASC)->setChecked(true);
}

void TfrmplannerPatientOverview::SaveUserSettings(TRegItem *settings)
{
    const TZVCustomSettings own(settings, GetViewName());
    WriteFlag(own, "chCurrUnit", chkCurrentUnit->isChecked());
    WriteFlag(own, "rdDESC", rdoDateDESC->isChecked());
}

void TfrmplannerPatientOverview::LoadLocalSettings(TRegItem *settings)
{
    OfModule::LoadLocalSettings(settings);
    List->SetPreviewOpen(!TZVCustomSettings(settings).ReadBool("PreView", true));
}

void TfrmplannerPatientOverview::SaveLocalSettings(TRegItem *settings)
{
    OfModule::SaveLocalSettings(settings);
    WriteFlag(TZVCustomSettings(settings), "PreView", !List->IsPreviewOpen());
}

void TfrmplannerPatientOverview::UpdateRichView(TModuleID)
{
    List->UpdateRichView();
}

void TfrmplannerPatientOverview::TogglePreView()
{
    List->TogglePreview();
}

void TfrmplannerPatientOverview::UpdateToolBar()
{
    const auto item = List->GetSelectedItem();
    const bool isSelected = !item.id.isEmpty(), isAppointment = isSelected && !item.isWaiting && List->CanEditSelected();
    GetParty()->UpdateOverViewToolBar(ToolBar(), List->CanEditSelected(), GetModuleID(), isSelected ? 1 : -1);
    const bool isMeeting = item.listed.meeting;         // that is changed by its group
    Tool("btnCancel")->setEnabled(Tool("btnCancel")->isEnabled() && isAppointment && !isMeeting);
    if (isMeeting && !List->ZVTreeList1->GetCheckedCount())
        Tool("btnDelete")->setEnabled(false);
    Tool("btnPrintAppointmentCard")->setEnabled(isAppointment);     // a card for a deleted one would send the patient in vain
    SetCanCopyLink(isSelected && !isMeeting);
}

void TfrmplannerPatientOverview::OpenView()
{
    if (const auto item = List->GetSelectedItem(); !item.id.isEmpty())
        ExecuteCommand(item.isWaiting ? viewPlaceCommand.Text(GetModuleID(), mcView, vsView, item.id) : item.listed.ViewCommand());
}

void TfrmplannerPatientOverview::PrintCard()
{
    const auto item = List->GetSelectedItem();
    if (!item.listed.meeting)
        Module().PrintAppointmentCard(item.id);
    else if (TZVplannerData::MayUseGroups())
        ExecuteCommand(OpenFrameText(miGroups, mcCustom1, vsNone, DataRowID(item.listed.meeting)));
}

void TfrmplannerPatientOverview::Edit()
{
    const auto item = List->GetSelectedItem();
    if (item.isWaiting)
        ExecuteCommand(editPlaceCommand.Text(GetModuleID(), mcEdit, vsEdit, item.id));
    else if (!item.id.isEmpty())
        Module().EditAppointment(this, item.id);
}

void TfrmplannerPatientOverview::Cancel()
{
    using Item = TPlannerPatientOverViewFrame::TItemInfo;
    std::vector<Item> items = List->GetChosenItems();
    std::erase_if(items, &Item::isWaiting);
    if (items.empty())
        return QApplication::beep();
    std::optional<int> reason;
    if (std::ranges::all_of(items, &Item::cancelled)) {
        if (AskUncancel(items.front().who, List->ZVTreeList1->GetCheckedCount()))
            reason = uncancel;
    } else {
        std::erase_if(items, &Item::cancelled);         // they have a reason of their own
        reason = AskCancelReason(this, List->TextOf(items));
    }
    if (!reason)
        return;
    List->Change(items, [&](const Item &item) { SetCancelType(item.id, *reason); });
    PostDataRowNew();
}

void TfrmplannerPatientOverview::GetDataRowLinks(TZVDataRowLinkList &links)
{
    const auto item = List->GetSelectedItem();
    if (item.id.isEmpty())
        return;
    {
        const YearFirstDates dates;     // it is read in other countries, too
        links.subject = item.description();
    }
    links.description = item.reason;
    TZVplannerData::GetAppointmentLinks(item.id, links, item.isWaiting);
}

void TfrmplannerPatientOverview::FillTransferData(const Exchange &document)
{
    if (const auto item = List->GetSelectedItem(); !item.id.isEmpty())
        (item.isWaiting ? TZVplannerData::FillWaitingTransfer : TZVplannerData::FillAppointmentTransfer)(item.id, document);
}

void TfrmplannerPatientOverview::ClipboardCopy()
{
    const auto item = List->GetSelectedItem();
    if (item.id.isEmpty() || item.listed.meeting)
        return;
    const Exchange document = item.isWaiting ? PlaceRequest(*GetParty(), item.id) : GetParty()->WriteExchangeParty();
    document.SetType("ClipBoardCopy");
    if (!item.isWaiting) {
        document.SetSourceModuleID(miPlanner);
        if (!TZVplannerData::FillAppointmentTransfer(item.id, document))
            return;
    }
    TZVFrameData::CopyExchangeToClipboard(document);
}

void TfrmplannerPatientOverview::Print()
{
    const PatientID patient = GetParty()->GetPatient().patientID;
    const Recordset waitings = Ask(&ITmWaitList::GetPatientWaitings, patient, FrameData()->unitID, false, false);
    const Recordset appointments = PrintedAppointments(Ask(&ITmClient::GetPatientAppointments, patient, false, 0, false));
    const auto told = TellOnPaper(OtherAppointments(patient));
    TZVReportManager manager(GetParty(), "Planner_Patient_Appointments_Waitings");
    manager.AddMainDataSet("Appointments", appointments);
    manager.AddXDataset("Waitings", waitings);
    manager.Execute();
}

#include "moc_patientoverview.cpp"
