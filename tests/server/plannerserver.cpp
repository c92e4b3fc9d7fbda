#include "core/base/clinicclock.h"
#include "core/base/moduleid.h"
#include "core/base/templateslots.h"
#include "core/facade/editpatient.h"
#include "core/facade/planner/tmclient.h"
#include "core/facade/planner/tmtemplateadmin.h"
#include "core/facade/planner/tmwaitlist.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"

namespace {
const UnitID north(3), south(4);
const UserID annaID(12), boID(13), karinID(14);
const QString karins = "{0000000A-0000-4000-8000-000000000001}", southern = "{0000000A-0000-4000-8000-000000000002}",
              karlsPlace = "{0000000C-0000-4000-8000-000000000001}";

DateTime June(int day, int hour = 0, int minute = 0)
{
    return DateTime(QDate(2024, 6, day), QTime(hour, minute));
}

struct Book : SampleClinic {
    const Ticket anna = Login("anna"), bo = Login("bo", 3), karin = Login("karin"), nils = Login("nils");
    const std::shared_ptr<ITmClient> book = CoTmClient::CreateRemote("localhost");
    const std::shared_ptr<ITmTemplateAdmin> times = CoTmTemplateAdmin::CreateRemote("localhost");
    const std::shared_ptr<ITmWaitList> lists = CoTmWaitList::CreateRemote("localhost");

    // Karl Persson with Anna, or with what the columns say.
    std::array<Recordset, 3> Fresh(DateTime start, DateTime stop, const QList<std::pair<const char *, int>> &columns = {{"UserID", 12}})
    {
        auto rows = book->BlankItem(anna);
        for (const auto &[field, id] : columns) {
            rows[0].Append();
            rows[0].Set("UnitID", north);
            rows[0].Set(field, id);
            rows[0].Set("AppStart", start);
            rows[0].Set("AppStop", stop);
            rows[0].Post();
        }
        rows[1].Append();
        rows[1].Set("PatientID", 516);
        rows[1].Post();
        return rows;
    }
    QString Save(const std::array<Recordset, 3> &rows, const Ticket &by) { return book->SaveItem(by, rows[0], rows[1], rows[2], Taken(rows[0])); }
    QString Save(const std::array<Recordset, 3> &rows) { return Save(rows, anna); }
    QStringList Taken(const Recordset &items)
    {
        QStringList ids;
        for (Recordset row = book->GetOverlaps(anna, items, {}); !row.Eof(); row.Next())
            ids << row.Text("TmItemID");
        return ids;
    }
    template<class T> void Change(const QString &id, const char *field, T value)
    {
        auto rows = book->GetItem(anna, id);
        rows[0].Set(field, value);
        rows[0].Post();
        Save(rows);
    }
    int Free(int day) { return book->GetFreeSlots(anna, north, 0, annaID, June(day), June(day)).RecordCount(); }
};
}

class TestPlannerServer : public QObject {
    Q_OBJECT

private slots:
    void everyOperationIsGuarded()
    {
        QCOMPARE(UnguardedOperations([] {
            Operations all;
            using C = ITmClient;
            using T = ITmTemplateAdmin;
            using W = ITmWaitList;
            all.Add<C>(miPlanner, &C::GetItem, &C::GetItemVersion, &C::BlankItem, &C::SaveItem, &C::GetOverlaps, &C::GetLinkedItems, &C::GetSerialItems,
                       &C::GetAppointmentVersions, &C::GetUserItems, &C::GetResourceItems, &C::GetReceptionItems, &C::GetPrintItems,
                       &C::GetPatientAppointments, &C::HasOtherAppointments, &C::GetBookingState, &C::GetFreeSlots, &C::ReserveTime, &C::ReleaseReservation, &C::GetCodes, &C::GetUnits,
                       &C::GetUserInfo, &C::GetSMSEnabled, &C::GetCancelReasons);
            all.Add<T>(miPlanner, &T::GetUnitUsers, &T::GetUnitResources, &T::GetUserPeriods, &T::GetResourcePeriods, &T::GetPeriod, &T::NewPeriod,
                       &T::SaveUserPeriod, &T::SaveResourcePeriod);
            all.Add<W>(miPlanner, &W::GetWaitingItem, &W::GetWaitingItemVersion, &W::NewWaitingItem, &W::SaveWaitingItem,
                       &W::BookWaitingItem, &W::GetWaitingItemVersions,
                       &W::GetWaitingList, &W::GetWaitingListPrint, &W::GetPatientWaitings, &W::GetWaitLists, &W::GetCategories, &W::GetWaitListSummary);
            return all;
        }), "");
    }

    // Who asks by telephone when he is to come must not hear that he is not booked.
    void whatIsMissingInAPatientsListIsTold()
    {
        Book c;
        const PatientID janis(517);
        QVERIFY(c.book->HasOtherAppointments(c.anna, janis) && !c.book->HasOtherAppointments(c.anna, PatientID(4711)));
        c.Run("UPDATE TmItem SET Private = 1");
        QVERIFY(!c.book->HasOtherAppointments(c.anna, janis));                  // of a private one nobody is to know
        c.Run("UPDATE TmItem SET Private = 0");
        c.Run("INSERT INTO TmUnitUser (UnitID, UserID) VALUES (4, 12)");
        QVERIFY(!c.book->HasOtherAppointments(c.anna, janis));
        c.Run("UPDATE TmWaitList SET UnitID = 4");
        QVERIFY(c.book->HasOtherAppointments(c.anna, PatientID(516)));          // Karl waits there
    }

    void othersSeeOnlyThatTheTimeIsTaken()
    {
        Book c;
        for (const auto &[user, id, patient] : {std::tuple{karinID, karins, 514}, {boID, southern, 517}}) {
            const Recordset row = c.book->GetUserItems(c.anna, user, June(17), June(17));
            QCOMPARE(row.RecordCount(), 1);
            for (const char *field : {"Description", "Why", "PatientName", "CodeNumber", "TmCodeID", "CreatedBy"})
                QVERIFY2(row.IsNull(field), field);
            QCOMPARE(ErrorOf([&] { c.book->GetItem(c.anna, id); }), 101);
            QCOMPARE(ErrorOf([&] { c.book->GetAppointmentVersions(c.anna, id); }), 101);
            QVERIFY(!c.book->GetPatientAppointments(c.anna, PatientID(patient), false, 0, false).Locate("TmItemID", id));
            auto rows = c.book->GetItem(user == boID ? c.bo : c.karin, id);
            rows[0].Set("Private", false);
            rows[0].Set("UnitID", north);
            QCOMPARE(ErrorOf([&] { c.Save(rows); }), 116);
        }
        QCOMPARE(c.book->GetUserItems(c.karin, karinID, June(17), June(17)).Text("PatientName"), "Berg, Anna");
        QVERIFY(c.book->GetReceptionItems(c.nils, June(18), {}, {}, {}, {}).IsNull("Description"));
        QVERIFY(c.book->GetReceptionItems(c.nils, June(18), {}, {}, {}, {1}).IsEmpty());
        QCOMPARE(ErrorOf([&] { c.Save(c.Fresh(June(20, 9), June(20, 10)), c.nils); }), 127);
        QCOMPARE(ErrorOf([&] { c.times->GetUserPeriods(c.nils, north, annaID); }), 127);
        QVERIFY(c.book->GetUnits(c.nils).IsEmpty() && c.lists->GetWaitLists(c.nils, north).IsEmpty() && c.lists->GetWaitListSummary(c.nils).IsEmpty());
        QVERIFY(c.lists->GetPatientWaitings(c.nils, PatientID(516), north, false, false).IsEmpty());
        QCOMPARE(ErrorOf([&] { c.lists->GetWaitingList(c.nils, 7); }), 114);
        QCOMPARE(ErrorOf([&] { c.lists->GetWaitingItem(c.nils, karlsPlace); }), 114);
        const auto place = c.lists->GetWaitingItem(c.anna, karlsPlace);
        QCOMPARE(ErrorOf([&] { c.lists->SaveWaitingItem(c.nils, place[0], place[1], place[2]); }), 115);
    }

    void aPrivateOneIsReadByThoseBookedAndWhoSavedIt()
    {
        Book c;
        auto rows = c.Fresh(June(20, 9), June(20, 10), {{"TmResourceID", 12}, {"UserID", 13}});
        for (rows[0].First(); !rows[0].Eof(); rows[0].Next())
            rows[0].Set("Private", true);
        const QString room = c.Save(rows), link = c.book->GetItem(c.anna, room)[0].Text("TmItemLinkID");
        QCOMPARE(c.book->GetLinkedItems(c.bo, link).RecordCount(), 2);
        QCOMPARE(ErrorOf([&] { c.book->GetLinkedItems(c.karin, link); }), 101);
        auto intruder = c.Fresh(June(20, 9), June(20, 10), {{"UserID", 14}});
        intruder[0].Set("TmItemLinkID", link);
        QCOMPARE(ErrorOf([&] { c.Save(intruder, c.karin); }), 116);
    }

    void savingAndListing()
    {
        Book c;
        c.Run("UPDATE TmItem SET Deleted = 1 WHERE GrAppointmentID = 2");       // Bo and room 2 have a group meeting that day
        c.Run("DELETE FROM GrAppointmentPatient");                              // with Karl
        QCOMPARE(ErrorOf([&] { c.Save(c.book->BlankItem(c.anna)); }), 199);
        QCOMPARE(ErrorOf([&] { c.Save(c.Fresh(June(20, 10), June(20, 9))); }), 81);
        QCOMPARE(ErrorOf([&] { c.Save(c.Fresh(June(20, 9), June(20, 10), {{"TmResourceID", 14}})); }), 165);      // another unit's room
        const QString late = c.Save(c.Fresh(June(20, 23), June(21), {{"UserID", 13}}));
        QCOMPARE(c.book->GetUserItems(c.anna, boID, June(19), June(20)).Text("PatientName"), "Persson, Karl");
        QVERIFY(c.book->GetUserItems(c.anna, boID, June(21), June(21)).IsEmpty());
        QVERIFY(c.book->GetResourceItems(c.anna, 13, June(20), June(20)).IsEmpty());
        QCOMPARE(c.book->GetPatientAppointments(c.anna, PatientID(516), false, 1, false).Text("TmItemID"), late);
        QCOMPARE(c.book->GetPatientAppointments(c.anna, PatientID(519), false, 1, false).Text("TmItemID"), late);        // his second registration
        const auto stale = c.book->GetItem(c.anna, late);
        c.Change(late, "CancelType", 0);
        QCOMPARE(ErrorOf([&] { c.Save(stale); }), 133);
        QVERIFY(c.book->GetPrintItems(c.anna, June(20), boID, 0).IsEmpty());
        QVERIFY(!c.book->GetReceptionItems(c.anna, June(20), {north}, {boID}, {}, {}).IsNull("CancelType"));
        c.Change(late, "Deleted", true);
        QVERIFY(c.book->GetUserItems(c.anna, boID, June(20), June(20)).IsEmpty());
        QCOMPARE(c.book->GetPatientAppointments(c.anna, PatientID(516), false, 0, true).Text("TmItemID"), late);
        QCOMPARE(c.book->GetAppointmentVersions(c.anna, late).RecordCount(), 3);
    }

    void nobodyIsBookedWithWhoeverHasLeft()
    {
        Book c;
        const QString booked = c.Save(c.Fresh(June(21, 14), June(21, 15), {{"UserID", 13}}));
        c.Run("UPDATE UserAccount SET Active = 0 WHERE UserID = 13");
        c.Run("UPDATE TmResource SET Active = 0 WHERE TmResourceID = 12");
        QCOMPARE(ErrorOf([&] { c.Save(c.Fresh(June(21, 9), June(21, 10), {{"UserID", 13}})); }), 37);
        QCOMPARE(ErrorOf([&] { c.Save(c.Fresh(June(21, 9), June(21, 10), {{"TmResourceID", 12}})); }), 165);
        QCOMPARE(ErrorOf([&] { c.Change(booked, "AppStart", June(21, 13)); }), 37);
        c.Change(booked, "CancelType", 13002);
        c.Change(booked, "UserID", 12);
    }

    void noTimeIsGivenTwiceUnseen()
    {
        Book c;
        const auto fresh = [&](int hour, int minute, const QList<std::pair<const char *, int>> &columns = {{"UserID", 12}, {"TmResourceID", 12}}) {
            return c.Fresh(June(25, hour, minute), June(25, hour, minute).AddMinutes(30), columns);
        };
        const auto saves = [&](const std::array<Recordset, 3> &rows, const QStringList &accepted = {}) {
            try {
                return !c.book->SaveItem(c.anna, rows[0], rows[1], rows[2], accepted).isEmpty();
            } catch (const FacadeError &error) {
                return !error.IsRowChanged();
            }
        };
        const auto changes = [&](const QString &id, const char *field, const QVariant &value) {
            auto rows = c.book->GetItem(c.anna, id);
            rows[0].Set(field, value);
            rows[0].Post();
            return saves(rows);
        };
        c.Save(c.Fresh(DateTime(QDate(2024, 6, 25), QTime(0, 0, 5)), DateTime(QDate(2024, 6, 25), QTime(0, 0, 15))));
        const QString first = c.Save(fresh(9, 0));
        QVERIFY(saves(fresh(9, 30)));
        for (const int minute : {0, 15, 45})
            QVERIFY(!saves(fresh(9, minute)) && !saves(fresh(9, minute, {{"TmResourceID", 12}})));
        QVERIFY(saves(fresh(9, 0, {{"UserID", 14}})));

        // What stands twice with consent can be changed, but takes no more.
        const QString twice = c.Save(fresh(9, 0));
        QVERIFY(changes(twice, "Why", "Kontroll") && changes(first, "Arrived", true));
        QVERIFY(!changes(twice, "AppStop", QVariant::fromValue(June(25, 9, 45))));
        QVERIFY(changes(twice, "CancelType", 13001) && !changes(twice, "CancelType", QVariant()));

        // An editor that is open at the other desk keeps its time.
        const QString kept = c.book->ReserveTime(c.bo, north, annaID, 0, June(25, 14), June(25, 15));
        QVERIFY(!saves(fresh(14, 0)) && saves(fresh(14, 0), {kept}));
    }

    void freeSlotsAndReservations()
    {
        Book c;
        QCOMPARE(c.Free(21), 15);
        QCOMPARE(c.Free(22), 0);
        c.Save(c.Fresh(June(21), June(22)));        // a note for the day
        const QString booked = c.Save(c.Fresh(June(21, 9, 10), June(21, 9, 30)));
        QCOMPARE(c.Free(21), 13);
        c.Change(booked, "CancelType", 13001);
        c.book->ReserveTime(c.bo, north, annaID, 0, June(21, 10), June(21, 10, 15));
        QCOMPARE(c.Free(21), 14);
        Recordset day = c.book->GetUserItems(c.anna, annaID, June(21), June(21));
        QVERIFY(day.Locate("Pending", true));
        QCOMPARE(day.Text("Description"), "Tentative");
        QCOMPARE(day.RecNo(), 4);
        CoSessionFacade::CreateRemote("localhost")->Logout(c.bo);
        QCOMPARE(c.Free(21), 15);
    }

    // The former husband, or whoever has his number now, is not told of her visits.
    void aRelativeIsRemindedAsLongAsHeIsOne()
    {
        Book c;
        const auto patients = CoEditPatient::CreateRemote("localhost");
        const PatientID karl(516);
        const QString mother = "070-174 06 31", own = patients->GetPatient(c.anna, karl).Text("MobilePhone");
        QVERIFY(!own.isEmpty());
        std::array<Recordset, 3> rows = c.Fresh(June(20, 9), June(20, 10));
        rows[1].Set("SMSReminderID", "{11111111-0000-4000-8000-00000000000b}");
        rows[1].Set("SMSPhoneNumber", "0701740631");            // typed
        rows[1].Set("SMSNotifyDate", June(19, 11));
        const QString item = c.Save(rows);
        const auto told = [&] { return c.book->GetItem(c.anna, item)[1].Text("SMSPhoneNumber"); };
        const auto change = [&](const QString &name, const std::function<void(Recordset &)> &work) {
            Recordset relatives = patients->GetRelatives(c.anna, karl);
            relatives.Locate("Name", name);
            work(relatives);
            patients->SaveRelatives(c.anna, relatives);
            return told();
        };
        const auto add = [&](const QString &name) {
            return change(name, [&](Recordset &relatives) {
                relatives.Append();
                relatives.Set("PatientID", karl);
                relatives.Set("Name", name);
                relatives.Set("MobilePhone", mother);
                relatives.Post();
            });
        };
        const auto call = [](const QString &phone) { return [phone](Recordset &relatives) { relatives.Set("MobilePhone", phone), relatives.Post(); }; };
        const auto remove = [](Recordset &relatives) { relatives.Delete(); };
        add("Persson, Vera");
        QCOMPARE(add("Persson, Nils"), "0701740631");
        QCOMPARE(change("Persson, Nils", remove), "0701740631");    // she has the same phone
        const int before = c.Value("SELECT COUNT(*) FROM MessageOut").toInt();
        QCOMPARE(change("Persson, Vera", call("070-174 06 32")), "070-174 06 32");
        QCOMPARE(c.Value("SELECT COUNT(*) FROM MessageOut").toInt(), before + 2);       // the service is told of it, too
        change("Persson, Vera", call("08-465 004 31; 070-174 06 32"));
        QCOMPARE(change("Persson, Vera", remove), own);
        // Of who is registered twice, the main registration has his phone.
        add("Persson, Vera");
        c.Run("UPDATE TmItemPatient SET SMSPhoneNumber = ? WHERE TmItemID = ?", {mother, item});
        c.Run("UPDATE Patient SET MobilePhone = '070-174 06 12' WHERE PatientID = 512");
        c.Run("UPDATE Patient SET MasterPatientID = 512 WHERE PatientID = 516");
        QCOMPARE(change("Persson, Vera", remove), "070-174 06 12");
        // Booked under the main one, and removed in the other.
        add("Persson, Vera");
        c.Run("UPDATE TmItemPatient SET SMSPhoneNumber = ?, PatientID = 512 WHERE TmItemID = ?", {mother, item});
        QCOMPARE(change("Persson, Vera", remove), "070-174 06 12");
    }

    void remindersFollowTheAppointment()
    {
        Book c;
        int last = c.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt();
        const auto sent = [&] {
            QStringList functions;
            for (int id; (id = c.Value("SELECT MIN(MsgOutID) FROM MessageOut WHERE MsgOutID > ?", {last}).toInt()); last = id) {
                const QString text = c.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {id}).toString();
                functions << (text.contains("Persson") ? "named" : text.section("<Function>", 1).left(3));
            }
            return functions.join(' ');
        };
        sent();
        QVERIFY(c.book->GetSMSEnabled(c.anna, north, south));
        const auto withReminder = [&](std::array<Recordset, 3> rows) {
            rows[1].Set("SMSReminderID", "{11111111-0000-4000-8000-00000000000a}");
            rows[1].Set("SMSPhoneNumber", "070-174 06 05");
            rows[1].Set("SMSNotifyDate", June(19, 11));
            return c.Save(rows);
        };
        const QString linked = withReminder(c.Fresh(June(20, 9), June(20, 10), {{"UserID", 12}, {"TmResourceID", 12}}));
        QCOMPARE(sent(), "Add");
        c.Change(linked, "Deleted", true);      // the room still expects him
        QCOMPARE(sent(), "");
        const QString copy = withReminder(c.Fresh(June(21, 9), June(21, 10)));
        QCOMPARE(sent(), "Add");
        c.Change(copy, "Arrived", true);
        QCOMPARE(sent(), "");
        c.Change(copy, "AppStart", June(21, 8));
        QCOMPARE(sent(), "Del Add");
        c.Change(copy, "AppStart", June(19, 8));        // it would come after the visit
        QCOMPARE(sent(), "Del");
        c.Change(copy, "AppStart", June(21, 8));
        QCOMPARE(sent(), "Add");
        const auto patients = CoEditPatient::CreateRemote("localhost");
        const PatientID karl(516), karlsDouble(519);       // his other registration
        const auto save = [&](const char *field, const QVariant &value, PatientID patient = PatientID(516)) {
            Recordset row = patients->GetPatient(c.anna, patient);
            row.Set(field, value);
            patients->SavePatient(c.anna, row);
            return sent();
        };
        const auto tell = [&](bool died) { return save("Deceased", died); };
        QCOMPARE(tell(true), "Del Del");
        QCOMPARE(tell(false), "Add Add");
        QCOMPARE(save("Deceased", true, karlsDouble), "Del Del");
        patients->RemoveDoubleRegistration(c.anna, karlsDouble);
        QCOMPARE(sent(), "Add Add");
        patients->SetDoubleRegistration(c.anna, karl, karlsDouble);
        QCOMPARE(sent(), "Del Del");
        QCOMPARE(save("Deceased", false, karlsDouble), "Add Add");
        // What his double was booked for reaches Karl, until they turn out to be two.
        const QString karls = patients->GetPatient(c.anna, karl).Text("MobilePhone");
        c.Run("UPDATE TmItemPatient SET PatientID = 519 WHERE TmItemID = ?", {copy});
        patients->RemoveDoubleRegistration(c.anna, karlsDouble);
        QCOMPARE(save("MobilePhone", "070-174 06 05", karlsDouble), "");
        patients->SetDoubleRegistration(c.anna, karl, karlsDouble);
        QCOMPARE(c.book->GetItem(c.anna, copy)[1].Text("SMSPhoneNumber"), karls);
        QCOMPARE(sent(), "Del Add");
        c.Run("UPDATE Patient SET MobilePhone = '070-174 06 12' WHERE PatientID = 512");
        patients->SetDoubleRegistration(c.anna, PatientID(512), karlsDouble);       // whom he was meant to be linked to
        QCOMPARE(c.book->GetItem(c.anna, copy)[1].Text("SMSPhoneNumber"), "070-174 06 12");
        QCOMPARE(sent(), "Del Add");
        patients->RemoveDoubleRegistration(c.anna, karlsDouble);
        QCOMPARE(c.book->GetItem(c.anna, copy)[1].Text("SMSPhoneNumber"), "070-174 06 05");
        QCOMPARE(sent(), "Del Add");
        patients->SetDoubleRegistration(c.anna, karl, karlsDouble);
        c.Run("UPDATE TmItemPatient SET SMSPhoneNumber = '070-174 06 05' WHERE PatientID = 519");
        sent();
        QCOMPARE(save("MobilePhone", "070-174 06 05"), "");         // until now they went to somebody else's
        QCOMPARE(save("MobilePhone", "070-174 06 06"), "Del Add Del Add");
        QCOMPARE(save("MobilePhone", ""), "Del Del");
        QCOMPARE(save("MobilePhone", "070-174 06 06"), "Add Add");
        QCOMPARE(c.book->GetItem(c.anna, copy)[1].Text("SMSPhoneNumber"), "070-174 06 06");
        c.Change(copy, "CancelType", 13001);
        QCOMPARE(sent(), "Del");

        const auto text = [&] { return c.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toString().section("<SMS>", 1).section('<', 0, 0); };
        const auto restore = qScopeGuard([desk = QLocale()] { QLocale::setDefault(desk); });
        QLocale::setDefault(QLocale::c());          // in no country times have seconds
        SetClinicZone({});
        const QString timed = withReminder(c.Fresh(June(23, 9), June(23, 10)));
        QVERIFY2(text().contains(QRegularExpression(" on [^ ]+ at 09:00\\.$")), qPrintable(text()));
        c.Change(timed, "Deleted", true);
        const QString wholeDay = withReminder(c.Fresh(DateTime(QDate(2024, 6, 23), QTime(0, 0, 5)), DateTime(QDate(2024, 6, 23), QTime(0, 0, 15))));
        QVERIFY2(text().contains(QRegularExpression(" on [^ ]+\\.$")), qPrintable(text()));        // not at midnight
        c.Change(wholeDay, "Deleted", true);
        sent();

        // That the service has gone since must not keep the dead from being put right, nor anybody from coming after all.
        QCOMPARE(tell(true), "Del");
        c.Run("UPDATE MessageType SET Active = 0 WHERE MsgType = 'ZRKAppointmentReminder'");
        QCOMPARE(tell(false), "");
        c.Change(copy, "CancelType", QVariant());
        QCOMPARE(sent(), "");
        QCOMPARE(ErrorOf([&] { withReminder(c.Fresh(June(22, 9), June(22, 10))); }), 164);
    }

    void cyclesAreReplacedWhole()
    {
        Book c;
        auto [period, blocks] = c.times->GetPeriod(c.anna, 1);
        blocks.Delete();
        QCOMPARE(ErrorOf([&] { c.times->SaveResourcePeriod(c.anna, north, 12, period, blocks); }), 1);       // Anna's is not the room's
        QCOMPARE(c.times->SaveUserPeriod(c.anna, north, annaID, period, blocks), 1);
        QCOMPARE(c.Free(17), 0);
        QCOMPARE(c.Free(21), 15);
        period.Delete();
        c.times->SaveUserPeriod(c.anna, north, annaID, period, blocks);
        QVERIFY(c.times->GetUserPeriods(c.anna, north, annaID)[0].IsEmpty());
    }

    void theLowestOrderWinsItsDays()
    {
        const QList<TemplateCycle> cycles{{June(3), June(30), 2, 1, {{1, 1, 480, 15, 4}, {1, 2, 600, 15, 1}}}, {June(12), June(12), 1, 0, {}},
                                          {June(14), June(14), 1, 0, {{3, 0, 540, 10, 2}}}};
        QStringList placed;
        for (const PlacedBlock &block : PlaceTemplateBlocks(cycles, June(9), June(16)))
            placed << block.start.ToQDateTime().toString("d hh:mm-") + block.stop.ToQTime().toString("hh:mm");
        QCOMPARE(placed, QStringList({"10 08:00-09:00", "14 09:00-09:20", "16 08:00-09:00"}));
    }

    void aBookedPlaceLeavesTheList()
    {
        Book c;
        const auto summary = [&] {
            Recordset rows = c.lists->GetWaitListSummary(c.anna);
            rows.Locate("Name", "Sjukgymnastik");
            return rows.Text("ItemCount") + '/' + rows.Text("ItemPassed");
        };
        QCOMPARE(summary(), "4/1");
        QCOMPARE(c.lists->GetWaitingListPrint(c.anna, 7).RecordCount(), 6);
        auto [place, patients, links] = c.lists->GetWaitingItem(c.anna, karlsPlace);
        place.Set("Booked", true);
        patients.Append();
        patients.Set("PatientID", 519);         // his second registration
        patients.Post();
        const QString state = c.book->GetBookingState(c.anna, PatientID(516), {});
        c.lists->SaveWaitingItem(c.anna, place, patients, links);
        QVERIFY(c.book->GetBookingState(c.anna, PatientID(516), {}) != state);         // whoever has his casebook open sees it
        QCOMPARE(summary(), "3/0");
        QCOMPARE(c.lists->GetWaitingList(c.anna, 7).RecordCount(), 4);
        QVERIFY(c.lists->GetPatientWaitings(c.anna, PatientID(516), north, false, false).IsEmpty());
        QCOMPARE(c.lists->GetPatientWaitings(c.anna, PatientID(516), north, true, false).RecordCount(), 1);
    }

    void aPlaceIsBookedWithItsAppointmentOrNeither()
    {
        Book c;
        const auto book = [&](int version, int patient = 516) {
            auto rows = c.Fresh(June(20, 9), June(20, 10));
            rows[1].Set("PatientID", patient);
            return c.lists->BookWaitingItem(c.anna, karlsPlace, version, rows[0], rows[1], rows[2], c.Taken(rows[0]));
        };
        const auto place = [&] { return c.lists->GetWaitingItem(c.anna, karlsPlace)[0]; };
        const auto count = [&] { return c.Value("SELECT COUNT(*) FROM TmItem").toInt(); };
        const int before = count();
        QVERIFY(!book(1, 515).isEmpty() && !place().Bool("Booked"));        // somebody else took the time, and he goes on waiting
        const QString visit = book(1);
        QVERIFY(place().Bool("Booked") && place().Text("TmItemID") == visit && count() == before + 2);
        QVERIFY_THROWS_EXCEPTION(FacadeError, book(1));                     // the desk beside has the list as it was
        QCOMPARE(count(), before + 2);
    }

    void whoLosesHisVisitWaitsAgain()
    {
        Book c;
        const auto bookPlace = [&](const QString &item) {
            auto [place, patients, links] = c.lists->GetWaitingItem(c.anna, karlsPlace);
            place.Set("Booked", true);
            place.Set("Called", June(4));
            place.Set("TmItemID", item);
            c.lists->SaveWaitingItem(c.anna, place, patients, links);
        };
        const auto waits = [&] {
            Recordset list = c.lists->GetWaitingList(c.anna, 7);
            return list.Locate("TmWItemID", karlsPlace) && list.IsNull("Called") && list.Date("WaitedSince") == DateTime(QDate(2024, 5, 20));
        };
        const QString visit = c.Save(c.Fresh(June(20, 9), June(20, 10), {{"UserID", 12}, {"TmResourceID", 12}})),
                      room = c.Value("SELECT TmItemID FROM TmItem WHERE TmResourceID = 12 AND AppStart = ?", {June(20, 9)}).toString();
        bookPlace(visit);
        c.Change(visit, "AppStart", June(20, 8));
        c.Change(visit, "Deleted", true);           // the room still expects him
        QVERIFY(!waits());
        QCOMPARE(c.lists->GetWaitingItem(c.anna, karlsPlace)[0].Text("TmItemID"), room);
        c.Change(room, "CancelType", 13001);
        QVERIFY(waits());
        c.Change(room, "CancelType", QVariant());
        QVERIFY(!waits());
        auto rows = c.book->GetItem(c.anna, room);  // somebody else comes in his place
        rows[1].Set("PatientID", 515);
        c.Save(rows);
        QVERIFY(waits());

        // Of a series the others still stand. Whoever may cancel need not work with the list.
        std::array<QString, 2> series;
        for (int day = 24; QString &one : series) {
            rows = c.Fresh(June(day), June(day + 1));
            rows[0].Set("TmItemSerialID", "{11111111-0000-4000-8000-00000000000b}");
            one = c.Save(rows);
            ++day;
        }
        bookPlace(series[1]);
        c.Change(series[1], "Deleted", true);
        QVERIFY(!waits());
        c.Run("UPDATE TmWaitList SET UnitID = 4 WHERE TmWaitListID = 7");
        c.Change(series[0], "Deleted", true);
        c.Run("UPDATE TmWaitList SET UnitID = 3 WHERE TmWaitListID = 7");
        QVERIFY(waits());

        // A colleague has booked another one for him already.
        const QString former = c.Save(c.Fresh(June(27, 9), June(27, 10)));
        bookPlace(former);
        const QString latest = c.Save(c.Fresh(June(28, 9), June(28, 10)));
        bookPlace(latest);
        c.Change(former, "CancelType", 13001);
        QVERIFY(!waits());
        c.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 516");
        c.Change(latest, "CancelType", 13001);
        QVERIFY(!waits());
    }
};

TEST_CLASS(TestPlannerServer)
#include "plannerserver.moc"
