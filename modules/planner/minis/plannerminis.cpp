#include "modules/planner/minis/plannerminis.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/settings/plannersettingspage.h"

TfrmPlannerMiniMyWork::TfrmPlannerMiniMyWork(QWidget *parent) : OfModule(parent, tr("Todays appointments"))
{
    SetAllowsNew(true);
    SetMessageFlags(hfAnyParty);
}

int TfrmPlannerMiniMyWork::UserKey() const
{
    return (GetParty()->workFor ? GetParty()->workFor : FrameData()->user).userID.value;
}

void TfrmPlannerMiniMyWork::Refresh()
{
    TZVPlannerSource *const source = TZVplannerData::GetPlannerSource();
    const TSPCustomSource::Update update(source);           // what is selected in the appointment book stays
    source->ForgetResource(UserKey(), Today(), Today());
    OfModule::Refresh();
}

void TfrmPlannerMiniMyWork::PrivateUpdate(int value)
{
    if (value == TZVplannerSettingsFrame::settingsSaved || value == TZVplannerData::bookingsChanged)
        Refresh();
}

QList<MiniGroup> TfrmPlannerMiniMyWork::Load(int)
{
    TZVPlannerSource *const source = TZVplannerData::GetPlannerSource();
    source->RequestRange(UserKey(), Today(), Today());
    MiniGroup group{.widths = {20, 60, 20, 200}, .images = &ImageModule2().Common_Images16};
    for (const TSPPlanItem *const item : source->Items()) {
        if (item->ResourceID() != UserKey() || item->StartTime() >= Today().AddDays(1) || item->EndTime() <= (item->AllDay() ? Today() : Now()))
            continue;
        group.rows << QStringList{{}, item->AllDay() ? tr("All Day") : TimeToShortString(item->StartTime()), {}, item->title.isEmpty() ? item->Text() : item->title};
        group.Cell(0).color = item->Color();
        group.Cell(3).font = {.color = item->GetUnitID() == FrameData()->unitID ? QColor() : Look().quiet, .strikeOut = item->Cancelled()};
        for (const int icon : {piPrivate, piNotNotified, piArrived})        // the last one wins
            if (item->icons.contains(icon))
                group.Cell(2).image = icon;
    }
    return {group};
}

TfrmPlannerMiniWaitList::TfrmPlannerMiniWaitList(QWidget *parent) : GridMini(parent, tr("Waiting lists"))
{
    SetAllowsNew(true);
    SetMessageFlags(hfAnyParty);
}

QList<MiniGroup> TfrmPlannerMiniWaitList::Load(int)
{
    MiniGroup group{.widths = {140, 85, 85}, .rows = {{{}, tr("To call/book"), tr("Due")}}, .alignments = {0, 2, 2}, .moreText = tr("mer...")};
    group.SetFont({.bold = true});
    for (Recordset list = Ask(&ITmWaitList::GetWaitListSummary); !list.Eof(); list.Next()) {
        group.rows << QStringList{list.Text("Name"), list.Text("ItemCount"), list.Text("ItemPassed")};
        if (list.Int("ItemPassed") > 0)
            group.Cell(2).font = {.color = Look().warning, .bold = true};
    }
    return {group};
}

TfrmPlannerMiniCaseBook::TfrmPlannerMiniCaseBook(QWidget *parent) : OfModule(parent, tr("Current appointments"))
{
    SetAllowsNew(true);
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amText);
}

QList<MiniGroup> TfrmPlannerMiniCaseBook::Load(int)
{
    const PatientID patient = GetParty()->GetPatient().patientID;
    MiniGroup appointments{.widths = {10, 115, 200}};
    for (const ListedAppointment &one : OncePerLink(FromRows<ListedAppointment>(Ask(&ITmClient::GetPatientAppointments, patient, false, 0, false)))) {
        const bool isToday = one.start.Day() == Today();
        appointments.rows << QStringList{{}, (isToday ? "" : " ") + one.When(), FrameData()->GetUnit(one.unit).name + ", " + one.Participant()};
        appointments.SetFont({.strikeOut = one.cancelType.has_value()});
        appointments.Cell(0).color = one.TypeColor();
        if (isToday)
            appointments.Cell(1).font.color = Look().warning;
    }
    MiniGroup others{.widths = {325}};
    if (const QString text = OtherAppointments(patient); !text.isEmpty())
        others.rows << QStringList{text};

    MiniGroup places{.caption = tr("Waitinglist:"), .widths = {20, 200}, .images = &ImageModule2().Common_Images16};
    Recordset place = Ask(&ITmWaitList::GetPatientWaitings, patient, FrameData()->unitID, false, false);
    place.SetSort("TmWaitListName ASC");
    for (place.First(); !place.Eof(); place.Next()) {
        QString text = place.Text("TmWaitListName");
        if (!place.IsNull("CategoryID"))
            text += " (" + FrameData()->GetTerm(place.Get<TermID>("CategoryID")).termName + ") ";
        if (!place.IsNull("Called"))
            text += " - " + tr("Called");
        places.rows << QStringList{{}, text};
        places.Cell(0).image = PriorityImage(place.Text("Priority"));
    }
    return {appointments, others, places};
}

#include "moc_plannerminis.cpp"
