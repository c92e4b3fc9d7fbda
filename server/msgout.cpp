#include "server/msgout.h"
#include "core/base/dates.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/documenttracking.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/messagenetwork.h"
#include "server/people.h"

namespace {
// Fills the elements that have the name of a field; what is empty stays away.
template<class Type> Type Fill(const Type &node, const Recordset &row, const QStringList &names)
{
    for (const QString &name : names)
        if (const QString text = row.Text(name); !text.isEmpty())
            node.Child(name).SetNodeText(text);
    return node;
}

const QStringList place{"Name", "Address1", "Address2", "ZipCode", "City", "Country", "State", "PhoneNumber", "FaxNumber", "Email"};
const QStringList contact{"Name", "Title", "PhoneNumber", "MobilePhone", "Email", "Pager"};

QString TypeOf(const Outgoing &message)
{
    if (!message.body)
        throw ServerError(erMessageTypeNotFound);
    return message.body.NodeName();
}

// Invalid when the address does not take the type.
QVariant ReceiptWanted(Store &store, const Outgoing &message)
{
    return store.Value("SELECT ReceiptWanted FROM AddressMessageType WHERE AddressID = ? AND MsgType = ?", {message.address, TypeOf(message)});
}

// The name by which the other system knows the user. Its answers name it, and are shown to that user.
QString SenderCode(Store &store, AddressID address, UserID user)
{
    const int system = store.Value("SELECT UserCodeSysID FROM Address WHERE AddressID = ?", {address}).toInt();
    return system ? store.Value("SELECT Code FROM Code WHERE OwnerKind = 'U' AND OwnerID = ? AND TermID = ?", {user, system}).toString()
                  : QString::number(user.value);
}

void FillSystem(const ZRKMessage::TXMLSystemType &node, const Recordset &row)
{
    node.SetID(row.Text("Eid"));
    Fill(node, row, place);
    if (const QString page = row.Text("HomePage"); !page.isEmpty())
        node.SetHomepage(page);
}
}

TXMLNode MessageBody(const QString &messageXml)
{
    TXMLNode body;
    for (const TXMLNode &node : GetZRKMessage(LoadXMLText(messageXml)).Body().ChildNodes())
        if (node.IsElement())
            body = node;
    return body;
}

int CreateMessage(Call &call, const Outgoing &message)
{
    NeedMaySendFor(call, message.sender);
    NeedDeliverable(call, message);
    return WriteMessage(call, message);
}

void NeedMaySendFor(Call &call, AnyUserID owner)
{
    if (!call.MaySignFor(call.User(owner)))
        throw ServerError(erMustBeSentByOwner);
}

void NeedDeliverable(Call &call, const Outgoing &message)
{
    Store &store = call.store;
    call.NeedUnit(message.unit);
    const QString type = TypeOf(message);
    const QVariant active = store.Value("SELECT Active FROM MessageType WHERE MsgType = ?", {type});
    if (!active.isValid())
        throw ServerError(erMessageTypeNotFound);
    if (!active.toBool())
        throw ServerError(erMessageTypeInactive, type);
    if (store.Value("SELECT Eid FROM Unit WHERE UnitID = ?", {message.unit}).toString().isEmpty())
        throw ServerError(erUnitHasNoEID);
    const Recordset to = store.Read("SELECT EID FROM Address WHERE AddressID = ?", {message.address});
    if (to.IsEmpty())
        throw ServerError(erAddressRequired);
    if (to.Text("EID").isEmpty())
        throw ServerError(erAddressHasNoEID);
    if (!ReceiptWanted(store, message).isValid())
        throw ServerError(erMessageTypeNotTaken, type);
}

Recordset AddressesTaking(Store &store, const QString &messageType, WithoutEID withoutEID)
{
    return Alphabetical(store.Read("SELECT a.AddressID, a.EID, a.Name FROM AddressMessageType t JOIN Address a ON a.AddressID = t.AddressID "
                                   "WHERE t.MsgType = ? AND a.Active = 1 AND (a.EID <> '' OR ? = 1) ORDER BY a.AddressID",
                                   {messageType, withoutEID == WithoutEID::Listed}), "Name");
}

int WriteMessage(Call &call, const Outgoing &outgoing)
{
    using namespace ZRKMessage;
    Store &store = call.store;
    const auto &[body, unit, address, owner, patient, person, eid] = outgoing;
    call.NeedUnit(unit);
    const UserID user = call.User(owner);
    const QString type = TypeOf(outgoing), system = "SELECT EID, " + place.join(", ") + ", HomePage FROM %1 WHERE %1ID = ?";
    const Recordset from = store.Read(system.arg("Unit"), {unit});
    Recordset to = store.Read(system.arg("Address"), {address});
    if (to.IsEmpty())
        to.AddRow(QVariantList{eid} + QVariantList(to.FieldCount() - 1));
    to.First();
    if (to.Text("EID").isEmpty())
        throw ServerError(erAddressHasNoEID);
    const QVariant receipt = ReceiptWanted(store, outgoing);

    const QString guid = QUuid::createUuid().toString().toUpper();
    const TXMLZRKMessage message = NewZRKMessage();
    message.OwnerDocument().SetEncoding("UTF-8");
    const TXMLMessage identity = message.Envelope().Message();
    identity.SetID(guid);
    identity.SetType(type);
    identity.SetTypeVersion("1.0");
    identity.SetAperak(receipt.toBool());
    identity.SetCreated(DateTimeToXML(call.now));
    FillSystem(message.Envelope().FromSystem(), from);
    message.Envelope().FromSystem().Software().SetProductName("ZRK");
    message.Envelope().FromSystem().Software().SetProductVersion(QCoreApplication::applicationVersion());
    FillSystem(message.Envelope().ToSystem(), to);
    if (const Recordset about = PatientSummary(store, patient); !about.IsEmpty()) {
        QStringList person{"Name", "CareOf", "Address1", "Address2", "ZipCode", "City", "CityCode", "Country", "State", "StateCode", "District",
                           "DistrictCode", "MobilePhone", "Email", "WorkPhone", "CodeNumber", "Sex", "NMark"};
        if (about.Text("CodeNumberType") != "C")
            person.removeOne("CodeNumber");             // the text that stands for none is the same for all newborns
        const TXMLPatient node = Fill(message.Header().Patient(), about, person);
        node.SetPhoneNumber(about.Text("HomePhone"));
        if (!about.IsNull("BirthDate"))
            node.SetBirthDate(DateTimeToXMLDate(about.Date("BirthDate")));
        node.SetInternalID(patient.value);
    }
    const TXMLCommunicationPartType sender = message.Header().Sender();
    sender.SetID(SenderCode(store, address, user));
    Fill(sender, FindUser(store, user, "d.Name, d.Title, d.PhoneNumber, d.MobilePhone, d.Email, d.Pager"), contact);
    if (const Recordset receiver = store.Read("SELECT EID, Name, Title, PhoneNumber, MobilePhone, Email, Pager FROM AddressPerson "
                                              "WHERE PersonID = ?", {person}); !receiver.IsEmpty()) {
        message.Header().Receiver().SetID(receiver.Text("EID"));
        Fill(message.Header().Receiver(), receiver, contact);
    }
    message.Body().ChildNodes().Append(body);

    const int id = store.NextID("MsgOutID");
    store.Insert("MessageOut", {{"MsgOutID", id}, {"MsgID", guid}, {"MsgType", type}, {"Created", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit},
                                {"PatientID", patient}, {"UserID", user}, {"ToAddressID", address}, {"ToPersonID", person}, {"AddressName", to.Text("Name")},
                                {"Msg", message.OwnerDocument().XML()}, {"AppAckWanted", receipt.toBool()}});
    store.AfterCommit(SendMessages);
    return id;
}

// Later messages may tell a drug of the record "r" in its place: since somebody has asked for it, or it was written, as far as messages show that (the desks' clocks
// differ). A drug that is sent by itself counts since it has left, and so does what goes to another receiver. Null for what else this one has: its correction takes
// its place there.
static QString Since(const QString &receiver = "c.ToAddressID")
{
    const QString last = "MAX(CASE WHEN s.DataRowID = r.DataRowID AND c.Canceled = 0 AND c.AppAckError = 0 AND c.ToAddressID = %1 THEN c.MsgOutID END)";
    return QString("(SELECT CASE WHEN r.RecordClass = %1 OR %2 IS NULL THEN COALESCE(%3, (SELECT w.AfterMsgOutID FROM ToSend w WHERE w.DataRowID = r.DataRowID), "
                   "MIN(c.MsgOutID) - 1) END FROM SentVersion s JOIN MessageOut c ON c.MsgOutID = s.MsgOutID WHERE s.DataRowID >= r.DataRowID AND s.MsgOutID IN "
                   "(SELECT o.MsgOutID FROM SentVersion o WHERE o.DataRowID = r.DataRowID UNION SELECT d.MsgOutID FROM %4 its JOIN Tells d ON d.ToldID = its.ID))")
        .arg(rcPresc).arg(last.arg(receiver), last.arg("c.ToAddressID"), WhatIsToTell("r.DataRowID"));
}

static QString SentElsewhere(const QString &since = Since())            // the name of such a drug
{
    return "(SELECT MAX(its.Name) FROM (SELECT " + since + " AS MsgOutID) since, " + WhatIsToTell("r.DataRowID") + " its WHERE "
           + IsTold("its.ID", "since.MsgOutID", "r.DataRowID") + ')';
}

Recordset GetSentVersions(Call &call, DataRowID row)
{
    SqlValues values{row};
    const QString record = "(SELECT r.DataRowID, r.OwnerID, " + SentElsewhere() + " AS SentSince FROM DataRow r WHERE r.DataRowID = ? AND "
                           + DataRows(call).Visible({}, values) + ')';
    // A former message that tells the same is still to be called back.
    const QString mayBeHeld = "m.AckRecv IS NULL AND m.Canceled = 0 AND EXISTS (SELECT 1 FROM MessageOut c WHERE c.AckRecv IS NULL AND c.Canceled = 1 "
                              "AND c.FileID IS NOT NULL AND c.AppAckError = 0 AND c.MsgOutID < m.MsgOutID AND " + TakesPlace("r.DataRowID") + ')';
    // What the receiver has refused is with nobody.
    Recordset sent = call.store.Read("SELECT s.MsgOutID, s.Version, s.MsgCreated, m.AckRecv, m.Canceled, "
                                     "CASE WHEN m.Canceled = 1 AND m.FileID IS NULL THEN 1 ELSE 0 END AS CalledBack:bool, r.OwnerID, "
                                     "CASE WHEN t.DataRowID IS NULL THEN 0 ELSE r.OwnerID END AS WaitsFor:int, 0 AS MaySend:bool, "
                                     "CASE WHEN " + mayBeHeld + " THEN 1 ELSE 0 END AS MayBeHeld:bool, r.SentSince AS SentSince:memo "
                                     "FROM " + record + " r LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID AND " + IsToSend()
                                     + " LEFT JOIN SentVersion s ON s.DataRowID = r.DataRowID AND NOT EXISTS (SELECT 1 FROM MessageOut x WHERE x.MsgOutID = s.MsgOutID "
                                     "AND x.AppAckError = 1) LEFT JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                     "WHERE t.DataRowID IS NOT NULL OR m.MsgOutID IS NOT NULL OR r.SentSince IS NOT NULL ORDER BY s.MsgOutID", values);
    if (!sent.IsEmpty())
        sent.Set("MaySend", call.MaySignFor(sent.Get<UserID>("OwnerID")));
    return sent;
}

int SendVersion(Call &call, DataRowID row, int version, const Outgoing &message, int known)
{
    Store &store = call.store;
    // A colleague who changes, deletes or sends the same at this moment waits, and then calls this message back.
    const MedicationList *const drugs = MedicationListOf(TypeOf(message));
    const QString receiver = QString::number(message.address.value);
    if (drugs)
        call.Alone(drugs->entries);
    // Whoever sends it, and from wherever: the patient would get the drug twice.
    if (drugs && drugs->lines)
        if (const QString sent = store.Value("SELECT " + SentElsewhere(Since(receiver)) + " FROM DataRow r WHERE r.DataRowID = ?", {row}).toString(); !sent.isEmpty())
            throw Error(QCoreApplication::translate("MessageNetwork", "%1 has been sent in another prescription since. "
                                                                      "Correct that one, or delete the drug in this one before you send it.").arg(sent));
    const QString former = drugs ? drugs->FormerDrug(store, row, version) : QString();
    const bool isNewest = store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ? AND LastVersion = ? AND Deleted = 0", {row, version});
    DataRows(call).NeedVisible(row);
    // A colleague may have sent it meanwhile, or taken it off the list. Or the receiver has got what was to be called back: then it waits for somebody who has read that.
    if (known >= 0 && former.isEmpty()
        && !store.Value("SELECT 1 FROM ToSend t WHERE t.DataRowID = ? AND " + IsToSend() + " AND NOT EXISTS (SELECT 1 FROM SentVersion s JOIN MessageOut m "
                        "ON m.MsgOutID = s.MsgOutID AND m.AckRecv IS NOT NULL AND m.AppAckError = 0 WHERE s.DataRowID = t.DataRowID AND m.MsgOutID > ?)",
                        {row, known}).isValid())
        return 0;
    // The former version would reach the receiver after the correction that a colleague has sent while the receiver was chosen here.
    if (!isNewest)
        return known >= 0 ? 0 : throw ServerError(erModifyNotLastVersion);      // it stays on the list
    if (!former.isEmpty())
        throw Error(QCoreApplication::translate("MessageNetwork", "%1 has been discontinued or has another form, strength or dosage now. "
                                                                  "The prescription is not sent.").arg(former)
                    + (drugs->lines ? "\r\n" + QCoreApplication::translate("MessageNetwork", "Edit it, and delete this drug there, or write it as the medication list has it. "
                                                                                             "Then it can be sent. If it was a mistake, delete the prescription.") : QString()));
    const Recordset record = store.Read("SELECT r.OwnerID, v.Draft FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                                        "WHERE r.DataRowID = ? AND r.PatientID = ?", {row, message.patient});
    if (record.IsEmpty())
        throw ServerError(erMessageTypeNotFound);       // the message is about another patient
    if (record.Bool("Draft"))
        throw Error(QCoreApplication::translate("MessageNetwork", "This is a draft, so it is not sent. Complete it first."));
    NeedMaySendFor(call, record.Get<UserID>("OwnerID"));            // or the record would leave the owner's "To send" list
    QList<int> told;
    for (Recordset each = store.Read("SELECT DISTINCT t.ID AS ToldID:int FROM " + WhatIsToTell("?") + " t WHERE t.IsTaken = 1", {row, row, row, row}); !each.Eof();
         each.Next())
        told << each.Int(0);
    const int id = CreateMessage(call, message);
    store.Insert("SentVersion", {{"DataRowID", row}, {"Version", version}, {"MsgOutID", id}, {"MsgCreated", call.now}});
    for (const int tells : told)
        store.Insert("Tells", {{"ToldID", tells}, {"MsgOutID", id}});
    CallBackFormer(call, id, row);
    store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {row});
    FollowAnswers(store, id);
    return id;
}

void SetToSend(Call &call, DataRowID row, const QString &description)
{
    DataRows(call).NeedVisible(row);
    // A drug that is sent by itself leaves again when the user has said so.
    const Recordset record = call.store.Read(QString("SELECT r.JournalTypeID, r.OwnerID, r.Deleted, COALESCE(CASE WHEN r.RecordClass <> %1 THEN %2 END, "
                                                     "(SELECT MAX(MsgOutID) FROM MessageOut), 0) AS AfterMsgOutID:int, t.Description, t.AfterMsgOutID AS Former "
                                                     "FROM DataRow r LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID AND t.CreatedBy = ? WHERE r.DataRowID = ?")
                                                 .arg(rcPresc).arg(Since()), {call.userData, row});
    if (description.isEmpty()) {
        NeedMaySendFor(call, record.Get<UserID>("OwnerID"));
        // What a colleague sends of it at this moment is stored when this goes on.
        call.store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ?", {row});
        CallBack(call, row, Told::GivenUp);
        // Also what the message has hidden that was called back just now, such as a refusal.
        call.store.Run("DELETE FROM ToSend AS t WHERE t.DataRowID = ? AND " + IsToSend(), {row});
        return FollowAnswer(call.store, row);
    }
    // The list asks the owner to let the record leave the clinic. Users who may only read the record cannot ask for that.
    call.NeedWrite(record.Get<CaseBookID>("JournalTypeID"));
    if (record.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    if (record.Text("Description") == description && record.Int("Former") == record.Int("AfterMsgOutID"))
        return;             // nothing has been sent since, and the user tries once more
    call.store.Put("ToSend", {{"DataRowID", row}, {"Description", description}, {"Created", call.now}, {"CreatedBy", call.userData},
                              {"AfterMsgOutID", record.Int("AfterMsgOutID")}});
    FollowAnswer(call.store, row);
}
