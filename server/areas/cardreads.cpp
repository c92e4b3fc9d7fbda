#include "core/base/moduleid.h"
#include "core/facade/cardreaderlogg.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"CardReaderLogg",
     {Key(Int("CRID")), Time("Created"), Ref(Int("UnitID"), "Unit"), Ref(OrNull(Int("PatientID")), "Patient"), Text("PatientName", 250), Memo("XmlData"),
      Bool("Booked"), Ref(OrNull(Int("HandledBy")), "UserData")},
     {"UnitID, Created"}}};

class CardReadServer : public ServerOf<ICardReaderLoggDk> {
public:
    using ServerOf::ServerOf;

    Recordset NewCardReaderLogg(const Ticket &ticket) override { return GetCardReaderLogg(ticket, 0); }
    Recordset GetCardReaderLogg(const Ticket &ticket, int id) override
    {
        Call call(store, ticket, miCardReader);
        return Reads(Find(call, id).Date("Created"), "c.CRID = ?", {id});
    }
    Recordset GetCardReaderLoggs(const Ticket &ticket, UnitID unit, DateTime day) override
    {
        Call call(store, ticket, miCardReader);
        call.NeedUnit(unit);
        return Reads(day, "c.UnitID = ? AND c.Created >= ? AND c.Created < ?", {unit, day.Day(), day.Day().AddDays(1)});
    }

    int SaveCardReaderLogg(const Ticket &ticket, const Recordset &read) override
    {
        Call call(store, ticket, miCardReader, Call::Write);
        if (read.RowCount() > 1)
            throw ServerError(erMultipleRecords);
        if (!read.HasChanges())
            return 0;
        const auto sent = [&](QStringView field) { return read.ValueAt(0, read.Field(field)); };
        const UnitID unit(sent(u"UnitID").toInt());
        call.NeedUnit(unit);
        if (const UserDataID by(sent(u"HandledBy").toInt()); by && read.IsWritten(0, read.Field(u"HandledBy")) && call.User(by) != call.user)
            throw ServerError(erWrongUser);
        const DateTime created = sent(u"Created").isValid() ? sent(u"Created").value<DateTime>() : call.now;
        const int id = store.Apply("CardReaderLogg", read, {{"UnitID", unit}}, {{"Created", created}}).id;
        call.Commit();
        return id;
    }

private:
    Recordset Find(Call &call, int id)
    {
        const Recordset read = store.Read("SELECT UnitID, Created FROM CardReaderLogg WHERE CRID = ?", {id});
        if (!read.IsEmpty())
            call.NeedUnit(read.Get<UnitID>("UnitID"));
        return read;
    }

    // Whoever was booked at the desk, for whatever day, waits again when nothing stands any more that was booked since that morning.
    // Of several appointments of the day he comes for the nearest one: whoever was here in the morning waits again in the afternoon.
    Recordset Reads(DateTime day, const QString &where, const SqlValues &values)
    {
        const QString appointment = " FROM TmItemPatient x CROSS JOIN TmItem t WHERE x.PatientID = c.PatientID AND t.TmItemID = x.TmItemID "
                                    "AND t.TmItemVersion = x.TmItemVersion AND t.Deleted = 0 AND t.CancelType IS NULL AND ";
        const QString minutes = "(CAST(SUBSTR(%1, 12, 2) AS INTEGER) * 60 + CAST(SUBSTR(%1, 15, 2) AS INTEGER))";
        return store.Read("SELECT c.CRID, c.Created, c.UnitID, c.PatientID, c.PatientName, c.XmlData, c.HandledBy, "
                          "CASE WHEN c.Booked = 1 AND EXISTS (SELECT 1" + appointment + "t.Created >= ?) THEN 1 ELSE 0 END AS Booked:bool, "
                          "CASE WHEN c.Booked = 0 AND (SELECT MIN(ABS(" + minutes.arg("t.AppStart") + " - " + minutes.arg("c.Created") + ") * 2 + t.Arrived)"
                          + appointment + "t.AppStart >= ? AND t.AppStart < ? AND t.UnitID = c.UnitID) % 2 = 1 THEN 1 ELSE 0 END AS Arrived:bool, "
                          "p.CodeNumber, p.Name FROM CardReaderLogg c LEFT JOIN Patient p ON p.PatientID = c.PatientID WHERE " + where
                          + " ORDER BY c.Created DESC, c.CRID DESC", SqlValues{day.Day(), day.Day(), day.Day().AddDays(1)} + values);
    }
};
}

void AddCardReads(Server &server)
{
    server.Add(tables).Provide<CoCardReaderLoggDk, ICardReaderLoggDk, CardReadServer>();
}
