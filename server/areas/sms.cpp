#include "server/areas/sms.h"
#include "core/facade/sms.h"
#include "core/base/moduleid.h"
#include "formats/messages/zrkmessage.h"
#include "server/msgout.h"
#include "server/people.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(SMSServer)
};

constexpr Table tables[] = {
    {"SMS",
     {Key(Guid("ID")), Time("Created"), Ref(Int("CreatedBy"), "UserData"), Ref(Int("UnitID"), "Unit"), Text("PhoneNumber", 50), Text("SMS", ISMS::longestText),
      Text("Description", 250), Int("ReceiverType"), Ref(OrNull(Int("PatientID")), "Patient"), Memo("Comment"), Bool("IncludePatientInfo"), Bool("Sent"),
      Ref(OrNull(Int("MsgOutID")), "MessageOut")},
     {"UnitID, Created", "PatientID, UnitID, Created", "MsgOutID"}},
};

// Answers the message. The service is no part of the clinic: the header says nothing of the patient.
int Send(Call &call, const QString &id, const QString &text, const QString &number, AddressID service)
{
    if (number.isEmpty() || text.isEmpty())
        throw ServerError(erNotEnoughParameters);
    if (!service)
        return 0;
    const auto message = NewZRKMessage();
    const auto body = message.Body().ZRKSMS();
    body.SetID(id);
    body.SetSMS(text);
    body.SetPhoneNumber(number);
    const Outgoing outgoing{body, call.unit, service, call.user};
    NeedDeliverable(call, outgoing);
    return WriteMessage(call, outgoing);
}

void Save(Call &call, const Recordset &rows, int row, int sending, AddressID service)
{
    const auto value = [&](QStringView name) { return rows.ValueAt(row, rows.Field(name)); };
    const RowState state = rows.State(row);
    const QString id = (state == RowState::New ? QUuid::createUuid().toString() : value(u"ID").toString()).toUpper();
    const Recordset before = call.store.Read("SELECT CreatedBy, UnitID, Created, Sent, MsgOutID FROM SMS WHERE ID = ?", {id});
    if (!before.IsEmpty() && (call.User(before.Get<UserDataID>("CreatedBy")) != call.user || before.Get<UnitID>("UnitID") != call.unit))
        throw ServerError(erOthersSMS);
    if (state == RowState::Deleted) {
        Withdraw(call, before.Int("MsgOutID"));         // it may still wait, for a wrong number
        call.store.Run("DELETE FROM SMS WHERE ID = ?", {id});
        return;
    }
    if (before.Bool("Sent"))            // from another window; the list has to show what the receiver got
        throw Error(Texts::tr("This SMS has been sent already."));
    const QString text = value(u"SMS").toString(), number = value(u"PhoneNumber").toString();
    if (text.size() > ISMS::longestText)
        throw Error(Texts::tr("The text is too long for an SMS."));
    const int message = sending == ISMS::Keep ? 0 : Send(call, id, text, number.trimmed(), service);
    call.store.Put("SMS", {{"ID", id}, {"Created", before.IsEmpty() ? call.now : before.Date("Created")}, {"CreatedBy", call.userData}, {"UnitID", call.unit},
                           {"PhoneNumber", number}, {"SMS", text}, {"Description", value(u"Description").toString()},
                           {"ReceiverType", value(u"ReceiverType").toInt()}, {"PatientID", value(u"PatientID").toInt()},
                           {"Comment", value(u"Comment").toString()}, {"IncludePatientInfo", value(u"IncludePatientInfo").toBool()}, {"Sent", message > 0},
                           {"MsgOutID", message}});
}

class SMSServer : public ServerOf<ISMS> {
public:
    using ServerOf::ServerOf;

    Recordset NewSMS(const Ticket &ticket) override { return GetSMS(ticket, {}); }
    Recordset GetSMS(const Ticket &ticket, const QString &id) override { return List(ticket, " AND s.ID = ?", {id.toUpper()}); }
    Recordset GetSMSList(const Ticket &ticket, int limit) override { return List(ticket, {}, {}, limit); }
    Recordset GetPatientSMSList(const Ticket &ticket, PatientID patient, int limit) override { return List(ticket, " AND s.PatientID = ?", {patient}, limit); }
    Recordset GetSMSListByDate(const Ticket &ticket, DateTime from, DateTime to) override { return List(ticket, " AND s.Created BETWEEN ? AND ?", {from, to}); }

    void SaveSMS(const Ticket &ticket, const Recordset &rows, int sending) override
    {
        Call call(store, ticket, miSMS, Call::Write);
        call.Alone("SMS");
        const AddressID service = AddressesTaking(store, smsMessage).Get<AddressID>("AddressID");
        for (int row = 0; row < rows.RowCount(); ++row)
            Save(call, rows, row, sending, service);
        call.Commit();
        if (sending != Keep && !service)
            throw ServerError(erNoAddressForSMS);
    }

private:
    Recordset List(const Ticket &ticket, const QString &condition, const SqlValues &values, int limit = 0)
    {
        Call call(store, ticket, miSMS);
        return store.Read("SELECT s.*, " + fields::patientInList + " FROM SMS s LEFT JOIN Patient p ON p.PatientID = s.PatientID "
                          "WHERE s.UnitID = ?" + condition + " ORDER BY s.Created DESC LIMIT ?",
                          SqlValues{call.unit} + values + SqlValues{limit > 0 ? limit : std::numeric_limits<int>::max()});
    }
};
}

bool FollowSMS(Store &store, int message)
{
    return store.Run("UPDATE SMS SET Sent = (SELECT CASE WHEN m.Canceled = 0 AND m.AppAckError = 0 THEN 1 ELSE 0 END FROM MessageOut m "
                     "WHERE m.MsgOutID = SMS.MsgOutID) WHERE MsgOutID = ?", {message});
}

void MoveUnsentSMS(Store &store, PatientID patient, const QStringList &from, const QString &to)
{
    constexpr int toPatient = 0;
    // Its canceled message has the former phone, and cannot be restored.
    store.Run("UPDATE SMS SET PhoneNumber = ?, MsgOutID = NULL WHERE PatientID IN (SELECT p.PatientID FROM Patient p WHERE p.PatientID = ? OR p.MasterPatientID = ?) "
              "AND ReceiverType = ? AND Sent = 0 AND REPLACE(REPLACE(PhoneNumber, ' ', ''), '-', '') IN ?",
              {to, patient, patient, toPatient, SqlValue::List(from)});
}

void AddSMS(Server &server)
{
    server.Add(tables).Provide<CoSMS, ISMS, SMSServer>();
}
