#include "modules/planner/planner_data.h"
#include "core/base/msgdialogs.h"
#include "core/session/codenumber.h"
#include "core/session/likeness.h"
#include "core/session/registrations.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_exchange.h"
#include "shell/printing/reportmanager.h"

namespace {
// Who gets the letters, each of them once.
QList<PatientID> Receivers(Recordset patients)
{
    QList<PatientID> receivers;
    for (patients.First(); !patients.Eof(); patients.Next())
        if (const PatientID patient = MainRegistration(patients.Get<PatientID>("PatientID")); !receivers.contains(patient))
            receivers << patient;
    return receivers;
}

// Tells of each who has died: his family must get no letter for him.
QList<PatientID> Living(const Recordset &patients, const QString &refusal)
{
    QList<PatientID> living = Receivers(patients);
    living.removeIf([&](PatientID id) {
        const TZVPerson patient = FrameData()->LoadPerson(id);
        if (patient.deceased)
            MessageDlgDefault(refusal.arg(patient.name), mtInformation, mbOK);
        return patient.deceased;
    });
    return living;
}

// The user chooses printout and printer for the first patient; the others follow it. When it is broken off, some have their letters already.
bool PrintForEach(TZVReportManager &manager, const QList<PatientID> &patients, const QString &brokenOff = {})
{
    QStringList printed;
    const auto tell = qScopeGuard([&] {
        if (!brokenOff.isEmpty() && !printed.isEmpty() && printed.size() < patients.size())
            MessageDlgDefault(brokenOff + "\r\n" + printed.join("\r\n"), mtWarning, mbOK);
    });
    QStringList names;
    for (const PatientID patient : patients)
        names << DescribePerson(FrameData()->LoadPerson(patient));
    QLabel receivers(names.join('\n'));         // stands in the print dialog
    manager.SetOwnerFrame(&receivers);
    manager.SetKeepLastReport(true);
    for (const PatientID patient : patients) {
        manager.SetPatientID(patient);
        if (!manager.Execute())
            return false;
        manager.SetDirectPrint(true);
        printed << names[printed.size()];
    }
    return !patients.isEmpty();
}
}

void TZVplannerData::PrintAppointmentCard(const QString &id, int version)
{
    if (!IsPlannerID(id)) {
        MessageDlgDefault(tr("Can't print an appointment card, no appointment selected."), mtInformation, mbOK);
        return;
    }
    auto [item, patients, links] = GetAppointment(QString(id), version);
    if (item.IsEmpty() || (!item.IsNull("GrAppointmentID") && !MayUseGroups()))
        return;
    for (const auto &[applies, doubt] : {
             std::pair{item.Bool("Deleted"), tr("This appointment is Deleted! Are you sure about printing an appointment card?")},
             {!item.IsNull("CancelType"), tr("This appointment is Canceled! Are you sure about printing an appointment card?")},
             {Today() > item.Date("AppStart").Day(), tr("This appointment has already occurred! Are you sure about printing an appointment card?")}})
        if (applies && MessageDlgDefault(doubt, mtWarning, mbYes | mbCancel) != mrYes)
            return;
    if (patients.IsEmpty()) {
        MessageDlgDefault(tr("Sorry, but you can't print an appointment card when there's no patient associated with appointment."), mtInformation, mbOK);
        return;
    }

    const Exchange document = GetParty()->WriteExchangeParty();
    document.SetSourceModuleID(miPlanner);
    document.Appointment().Unit().SetID(FrameData()->unitID.value);
    const AppointmentDetail detail = FillDetailFromAppointment(document.Appointment().AppointmentDetail().Add(), item);
    Recordset persons(QList<FieldDef>{{"ResourceName", FieldType::String, 100}, {"Title", FieldType::String, 50}, {"Initial", FieldType::String, 50}});
    Recordset rooms(QList<FieldDef>{{"ResourceName", FieldType::String, 100}});
    for (Recordset rows = ParticipantRows(item); !rows.Eof(); rows.Next()) {
        AddDetailResource(detail, ResourceKeyOf(rows));
        if (!rows.IsNull("UserID")) {
            const TZVPerson &user = FrameData()->GetUserByUserID(rows.Get<UserID>("UserID"));
            persons.AddRow({user.name, user.title, user.initial});
        } else if (const TzvPlannerResource *const room = GetUnitsCache()->FindBooked(rows.Get<UnitID>("UnitID"), ResourceKeyOf(rows))) {
            rooms.AddRow({room->name});
        }
    }
    const QStringList fields{"UnitID", "UserID", "CreatedBy", "Created", "Description", "CancelType", "Deleted", "AppStart", "AppStop", "TmItemVersion"};
    Recordset card(QList<FieldDef>{{"AllDay", FieldType::Boolean}, {"LastVersion", FieldType::Integer}, {"AppType", FieldType::String, 50}});
    CopyFieldDefs(card, item, fields);
    card.Append();
    CopyFieldValues(card, item, fields);
    card.Set("AllDay", detail.AllDayEvent());
    if (const TzvSlotCode *const type = GetSlotCode(item.Int("TmCodeID")))
        card.Set("AppType", type->name);        // who is telephoned must not come
    card.Set("LastVersion", (version < 0 ? item : GetAppointment(QString(id)).items).Int("TmItemVersion"));     // nobody shall come at a former time
    card.Post();

    const QList<PatientID> living = Living(patients, tr("You can't send an appointment card to %1. The patient is registered as deceased."));
    TZVReportManager manager(GetParty(), "Planner_BookCard1");
    manager.unitID = item.Get<UnitID>("UnitID");        // where the patient is to come
    manager.AddMainDataSet("planner", card);
    manager.AddXDataset("AppointmentPersons", persons);
    manager.AddXDataset("AppointmentResources", rooms);
    if (PrintForEach(manager, living))
        MarkNotified(item, patients, document);
}

// The card of an older version may name another time or go to somebody else: that tells nobody of this appointment.
void TZVplannerData::MarkNotified(const Recordset &printed, Recordset patients, const Exchange &document)
{
    PlannerRows now = GetAppointment(printed.Text("TmItemID"));
    if (!now || now.items.Bool("Deleted") || now.items.Date("AppStart") != printed.Date("AppStart") || now.items.Int("UnitID") != printed.Int("UnitID"))
        return;
    for (Recordset booked = now.patients; !booked.Eof(); booked.Next())
        if (!patients.Locate("PatientID", booked.Int("PatientID")))
            return;
    bool changed = false;
    for (now.items = ParticipantRows(now.items); !now.items.Eof(); now.items.Next()) {
        changed |= !now.items.Bool("Notified");
        now.items.Set("Notified", true);
    }
    if (!changed)
        return;
    SaveAppointment(now);
    ReloadRows(now.items);
    Events().PostNewWithData(DocumentXMLText(document));
}

bool TZVplannerData::PrintWaitingItems(const QString &reportName, const Recordset &places, const Recordset &patients)
{
    const bool isList = reportName == "Waiting_List1";
    if (!isList && reportName != "Waiting_Card1" && reportName != "Waiting_Call1")
        return false;
    QStringList fields{"TmWItemVersion", "Description", "Priority", "WaitedSince", "BookFrom", "BookBefore", "Called"};
    if (isList)
        fields << QStringList{"PatientID", "Name", "Title", "CodeNumber", "BirthDate", "CodeNumberType", "NMark", "Sex", "HomePhone", "MobilePhone", "Email",
                              "WorkPhone", "Deceased", "CareOf", "Address1", "Address2", "ZipCode", "City", "Country", "State", "AddressType", "AddressPhone",
                              "Language", "Nationality"};
    else
        fields << QStringList{"Created", "Booked", "Duration", "Todo", "Why"};
    Recordset printed(QList<FieldDef>{{"TmWaitListName", FieldType::String, 50}, {"CategoryName", FieldType::String, 50},
                                      {"CreatedBy", FieldType::String, 50}});
    CopyFieldDefs(printed, places, fields);
    Recordset place = places;
    for (place.First(); !place.Eof(); place.Next()) {
        printed.Append();
        CopyFieldValues(printed, place, fields);
        if (isList)
            printed.Set("CodeNumber", FormatCodeNumber(place.Text("CodeNumber"), place.Text("CodeNumberType"), place.Date("BirthDate")));
        printed.Set("TmWaitListName", GetWaitListName(place.Int("TmWaitListID")));
        const Recordset first = isList ? place : Ask(&ITmWaitList::GetWaitingItemVersions, place.Text("TmWItemID"));
        printed.Set("CreatedBy", CreatorOf(first).name);
        if (!isList)
            printed.Set("Created", first.Value("Created"));
        printed.Set("CategoryName", TermName(place, "CategoryID"));
        const QString priority = place.Text("Priority");
        printed.Set("Priority", priority == "H" ? "1" : priority == "L" ? "3" : "2");
        printed.Post();
    }
    printed.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("planner", printed);
    if (isList)
        return manager.Execute();
    if (reportName == "Waiting_Call1")
        return PrintForEach(manager, Living(patients, tr("You can't call %1. The patient is registered as deceased.")),
                            tr("The printing was broken off, and the place is not marked as called. Destroy the letters that are printed already:"));
    return PrintForEach(manager, Receivers(patients));
}
