#include "modules/cases_groups/groups/groups_view.h"
#include "core/base/dates.h"
#include "core/session/ask.h"

TfrmGroupsView::TfrmGroupsView(QWidget *parent) : OfModule(parent, tr("View group"), groupCommand)
{
    helpContext = 133004;
}

Recordset TfrmGroupsView::ShowRow(int)
{
    if (!TZVGroupsData::Names(TZVModuleParamCommand(GetCommandParams()), "Appoints"))
        return Module().FillGroupPreview(*PreView, key.Number(), true);
    setWindowTitle(tr("View group appointment"));
    rowCommand = meetingCommand;
    return Module().FillAppointmentPreview(*PreView, key.Number(), true);
}

void TfrmGroupsView::UpdateButtons()
{
    Tool("btnEdit")->setEnabled(!PreView->Deleted);
}

TfrmGroupsMini::TfrmGroupsMini(QWidget *parent) : GridMini(parent, tr("Groups"))
{
    ReloadAlsoOn(amPrivateUpdateAllParties);
}

void TfrmGroupsMini::LoadData()
{
    SetAllowsNew(GetParty()->GetContainerKind() == ckMyWork);
    GridMini::LoadData();
}

void TfrmGroupsMini::NewDataRow()
{
    ExecuteCommand(groupCommand.Text(miGroups, mcNew, vsNew));
}

QList<MiniGroup> TfrmGroupsMini::Load(int limit)
{
    const UnitID unit = FrameData()->unitID;
    Recordset meeting = GetParty()->GetContainerKind() == ckMyWork ? Ask(&IGroup::GetUserAppointments, FrameData()->user.userID, unit)
                                                                   : Ask(&IGroup::GetPatientAppointments, GetParty()->GetPatient().patientID, unit);
    MiniGroup coming{.widths = {110, 270}};
    for (; !meeting.Eof() && coming.rows.size() <= limit; meeting.Next())
        coming.rows << QStringList{DateTimeToShortString(meeting.Date("AppStart")), meeting.Text("Name")};
    return {coming};
}

#include "moc_groups_view.cpp"
