#include "server/msgout.h"
#include "core/base/dates.h"
#include "core/base/moduleid.h"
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
    const Recordset to = store.Read("SELECT EID, Name, Active FROM Address WHERE AddressID = ?", {message.address});
    if (to.IsEmpty())
        throw ServerError(erAddressRequired);
    const QString gone = !to.Bool("Active") ? to.Text("Name")           // since it was chosen
                         : message.person ? store.Value("SELECT Name FROM AddressPerson WHERE PersonID = ? AND Active = 0", {message.person}).toString()
                                          : QString();
    if (!gone.isEmpty())
        throw Error(QCoreApplication::translate("MessageNetwork", "%1 does not stand in the address book any more. Choose another address, or write this anew.").arg(gone));
    if (to.Text("EID").isEmpty())
        throw ServerError(erAddressHasNoEID);
    if (!ReceiptWanted(store, message).isValid())
        throw ServerError(erMessageTypeNotTaken, type);
}

Recordset AddressesTaking(Store &store, const QString &messageType, WithoutEID withoutEID)
{
    return Alphabetical(store.Read("SELECT a.AddressID, a.EID, a.Name, a.Address1, a.City FROM AddressMessageType t JOIN Address a ON a.AddressID = t.AddressID "
                                   "WHERE t.MsgType = ? AND a.Active = 1 AND (a.EID <> '' OR ? = 1) ORDER BY a.AddressID",
                                   {messageType, withoutEID == WithoutEID::Listed}), "Name", {"Address1", "City"});
}

int WriteMessage(Call &call, const Outgoing &outgoing)
{
    using namespace ZRKMessage;
    Store &store = call.store;
    const auto &[body, unit, address, owner, patient, person, eid] = outgoing;
    call.NeedUnit(unit);
    const UserID user = call.User(owner);
    const QString type = TypeOf(outgoing), system = "SELECT a.EID, " + place.join(", ") + ", a.HomePage%2 FROM %1 a WHERE a.%1ID = ?";
    const Recordset from = store.Read(system.arg("Unit", ""), {unit});
    Recordset to = store.Read(system.arg("Address", ", " + fields::calledAddress + " AS Called:text"), {address});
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
    // Who came unconscious may be known since his drug was prescribed, and the pharmacy asks for that name. What is answered keeps the one that stands on the samples.
    const PatientID named = MedicationListOf(type) ? RegistrationsOf(store, patient).first() : patient;
    if (const Recordset about = PatientSummary(store, named); !about.IsEmpty()) {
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
                                {"PatientID", patient}, {"UserID", user}, {"ToAddressID", address}, {"ToPersonID", person}, {"AddressName", to.Text("Called").left(100)},
                                {"Msg", message.OwnerDocument().XML()}, {"AppAckWanted", receipt.toBool()}});
    store.AfterCommit(SendMessages);
    return id;
}

Sent GetSentVersions(Call &call, DataRowID row, int version, bool &mayLeave)
{
    const Ledger ledger(call.store, {row});
    mayLeave = ledger.Last([](const auto &each) { return each.state == Ledger::Waits || each.state == Ledger::MayStillLeave; });
    return SentOf(call, ledger, GivenDrugs::SeenBy(call, ledger, row), row, version);
}

int SendVersion(Call &call, DataRowID row, int version, const Outgoing &message, int known, const QString &again)
{
    Store &store = call.store;
    // A colleague who changes, deletes or sends the same at this moment waits, and then calls this message back.
    const MedicationList *const drugs = MedicationListOf(TypeOf(message));
    if (drugs)
        call.Alone(drugs->entries);
    if (drugs && drugs->lines)
        store.Run(QString("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID IN (SELECT l.PrescDataRowID FROM %1 l WHERE l.DataRowID = ? AND l.Version = ?)")
                      .arg(drugs->lines), {row, version});
    const bool isNewest = store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ? AND LastVersion = ? AND Deleted = 0", {row, version});
    DataRows(call).NeedVisible(row);
    Ledger ledger(store, {row});
    ledger.records[row].receiver = message.address;
    // The former version would reach the receiver after the correction that a colleague has sent while the receiver was chosen here.
    if (!isNewest)
        return known >= 0 ? 0 : throw ServerError(erModifyNotLastVersion);      // it stays on the list
    // Whoever sends it, and from wherever: the patient would get a drug twice, or otherwise than he takes it now.
    if (const QString refusal = drugs ? ledger.Refusal(row) : QString(); !refusal.isEmpty()) {
        ledger.records[row].receiver = {};
        const Ledger::Message *const there = ledger.Sent(row);
        throw Error(!there || !ledger.Refusal(row).isEmpty() ? refusal
                    : refusal + ' ' + QCoreApplication::translate("MessageNetwork", "It can go to %1 (\"Edit\").").arg(there->receiverName));
    }
    // A colleague may have sent it meanwhile, or taken it off the list. Or the receiver has got what was to be called back: then it waits for somebody who has read that.
    if (known >= 0 && (!ledger.IsToSend(row) || ledger.Last([&](const auto &each) { return each.id > known && each.record == row && each.state == Ledger::HasCome; })))
        return 0;
    const Recordset record = store.Read("SELECT r.OwnerID, v.Draft FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                                        "WHERE r.DataRowID = ? AND r.PatientID = ?", {row, message.patient});
    if (record.IsEmpty())
        throw ServerError(erMessageTypeNotFound);       // the message is about another patient
    if (record.Bool("Draft"))
        throw Error(QCoreApplication::translate("MessageNetwork", "This is a draft, so it is not sent. Complete it first."));
    NeedMaySendFor(call, record.Get<UserID>("OwnerID"));            // or the record would leave the owner's "To send" list
    // A former prescription of it may have left while he was choosing the receiver.
    if (const QString since = ledger.GivesAgain(row).join(", "); known >= 0 && !since.isEmpty() && since != again)
        throw Error(QCoreApplication::translate("MessageNetwork", "%1 is already in another prescription. This one is not sent.").arg(since));
    // What waits can be cancelled, and then no pharmacy would have the drug that was deleted here because of it.
    if (const QString lost = GivenDrugs(ledger, {}, row).Lost().join(", "); !lost.isEmpty())
        throw Error(QCoreApplication::translate("MessageNetwork", "No newer prescription has left yet with what was deleted on this one: %1. This one can be sent afterwards. If none is on its way, use \"New form/Copy\" on the medication list.").arg(lost));
    const int id = CreateMessage(call, message);
    Ledger::Message next{.id = id, .record = row, .receiver = message.address};
    store.Insert("SentVersion", {{"DataRowID", row}, {"Version", version}, {"MsgOutID", id}, {"MsgCreated", call.now}});
    for (const Ledger::Line &line : ledger.records.value(row).lines)
        for (const int entry : line.present) {
            store.Put("Tells", {{"ToldID", entry}, {"MsgOutID", id}});         // the form can have a drug twice
            next.tells[line.drug].entry = entry;
        }
    for (const Ledger::Message &each : ledger.messages)
        if (each.state == Ledger::Waits && ledger.Replaces(next, each))
            SendLater(call, each.id);
    store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {row});
    FollowAnswers(store, id);
    return id;
}

void SetToSend(Call &call, DataRowID row, const QString &description)
{
    Store &store = call.store;
    DataRows(call).NeedVisible(row);
    const Recordset record = store.Read("SELECT r.JournalTypeID, r.OwnerID, r.RecordClass, r.Deleted, t.*, v.Created AS Written:time, "
                                        "(SELECT MAX(MsgOutID) FROM MessageOut) AS Last:int FROM DataRow r LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID "
                                        "LEFT JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = 1 WHERE r.DataRowID = ?", {row});
    if (description.isEmpty()) {        // whoever may prescribe a drug can print it instead
        if (record.Int("RecordClass") != rcPresc || !call.MayUse(miPresc) || call.Access(record.Get<CaseBookID>("JournalTypeID")) < alChange)
            NeedMaySendFor(call, record.Get<UserID>("OwnerID"));
        // What a colleague sends of it at this moment is stored when this goes on.
        store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ?", {row});
        CallBack(call, row, Because::GivenUp);
        if (Ledger(store, {row}).IsToSend(row))         // also what the message has hidden that was called back just now, such as a refusal
            store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {row});
        return FollowAnswer(store, row);
    }
    // The list asks the owner to let the record leave the clinic. Users who may only read the record cannot ask for that.
    call.NeedWrite(record.Get<CaseBookID>("JournalTypeID"));
    if (record.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    // What somebody has of it can leave again, and a drug that is sent alone, when the user has said so. Else what others have told since is told.
    const Ledger ledger(store, {row});
    const bool isThere = ledger.Sent(row);
    const int after = isThere || ledger.IsAlone(row) ? record.Int("Last") : std::min(record.Int("Last"), ledger.WrittenAfter(row));
    // Who tries once more has not heard yet what has left since the first time.
    const bool isAgain = !record.IsNull("AfterMsgOutID") && record.Int("AfterMsgOutID") == after;
    if (isAgain && record.Text("Description") == description && record.Get<UserDataID>("CreatedBy") == call.userData)
        return;
    const DateTime asked = isAgain ? record.Date("Created") : isThere ? call.now : record.Date("Written");
    store.Put("ToSend", {{"DataRowID", row}, {"Description", description}, {"Created", asked}, {"CreatedBy", call.userData}, {"AfterMsgOutID", after}});
    FollowAnswer(store, row);
}
