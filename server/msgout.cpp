#include "server/msgout.h"
#include "core/base/dates.h"
#include "formats/messages/zrkmessage.h"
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

void FillSystem(const ZRKMessage::TXMLSystemType &node, const Recordset &row)
{
    node.SetID(row.Text("Eid"));
    Fill(node, row, place);
    if (const QString page = row.Text("HomePage"); !page.isEmpty())
        node.SetHomepage(page);
}
}

int CreateMessage(Call &call, const QString &messageXml, AddressID address, UnitID unit, PatientID patient, AnyUserID owner, int person)
{
    using namespace ZRKMessage;
    Store &store = call.store;
    const UserID user = call.User(owner);
    if (user != call.user && !call.MaySignFor(user))
        throw ServerError(erMustBeSentByOwner);
    call.NeedUnit(unit);

    const TXMLDocument sent = LoadXMLText(messageXml);
    TXMLNode body;
    for (const TXMLNode &node : GetZRKMessage(sent).Body().ChildNodes())
        if (node.IsElement())
            body = node;
    const QString type = body ? body.NodeName() : QString();
    const QVariant active = store.Value("SELECT Active FROM MessageType WHERE MsgType = ?", {type});
    if (!active.isValid())
        throw ServerError(erMessageTypeNotFound);
    if (!active.toBool())
        throw ServerError(erMessageTypeInactive, type);
    const Recordset from = store.Read("SELECT Eid, Name, Address1, Address2, ZipCode, City, Country, State, PhoneNumber, FaxNumber, Email, HomePage FROM Unit WHERE UnitID = ?", {unit});
    if (from.Text("Eid").isEmpty())
        throw ServerError(erUnitHasNoEID);
    const Recordset to = store.Read("SELECT EID, Name, Address1, Address2, ZipCode, City, Country, State, PhoneNumber, FaxNumber, Email, HomePage FROM Address WHERE AddressID = ?", {address});
    if (to.IsEmpty())
        throw ServerError(erAddressRequired);
    if (to.Text("EID").isEmpty())
        throw ServerError(erAddressHasNoEID);
    const QVariant receipt = store.Value("SELECT ReceiptWanted FROM AddressMessageType WHERE AddressID = ? AND MsgType = ?", {address, type});
    if (!receipt.isValid())
        throw ServerError(erMessageTypeNotTaken, type);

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
        const TXMLPatient node = Fill(message.Header().Patient(), about,
                                      {"Name", "CareOf", "Address1", "Address2", "ZipCode", "City", "CityCode", "Country", "State", "StateCode", "District",
                                       "DistrictCode", "MobilePhone", "Email", "WorkPhone", "CodeNumber", "Sex", "NMark"});
        node.SetPhoneNumber(about.Text("HomePhone"));
        if (!about.IsNull("BirthDate"))
            node.SetBirthDate(DateTimeToXMLDate(about.Date("BirthDate")));
        node.SetInternalID(patient.value);
    }
    const TXMLCommunicationPartType sender = message.Header().Sender();
    sender.SetID(QString::number(user.value));
    Fill(sender, FindUser(store, user, "d.Name, d.Title, d.PhoneNumber, d.MobilePhone, d.Email, d.Pager"), contact);
    if (const Recordset receiver = store.Read("SELECT EID, Name, Title, PhoneNumber, MobilePhone, Email, Pager FROM AddressPerson WHERE PersonID = ?", {person}); !receiver.IsEmpty()) {
        message.Header().Receiver().SetID(receiver.Text("EID"));
        Fill(message.Header().Receiver(), receiver, contact);
    }
    message.Body().ChildNodes().Append(body);

    const int id = store.NextID("MsgOutID");
    store.Insert("MessageOut", {{"MsgOutID", id}, {"MsgID", guid}, {"MsgType", type}, {"Created", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit},
                                {"PatientID", patient}, {"UserID", user}, {"ToAddressID", address}, {"ToPersonID", person}, {"AddressName", to.Text("Name")},
                                {"Msg", message.OwnerDocument().XML()}, {"AppAckWanted", receipt.toBool()}});
    return id;
}

Recordset GetSentVersions(Call &call, DataRowID row)
{
    SqlValues values{row};
    return call.store.Read("SELECT s.Version, s.MsgCreated FROM SentVersion s JOIN DataRow r ON r.DataRowID = s.DataRowID WHERE s.DataRowID = ? AND "
                           + DataRows(call).Visible({}, values) + " ORDER BY s.MsgCreated, s.MsgOutID", values);
}

void AddSentVersion(Call &call, DataRowID row, int version, int message)
{
    Store &store = call.store;
    DataRows(call).NeedVisible(row);
    const UserID owner(store.Value("SELECT OwnerID FROM DataRow WHERE DataRowID = ?", {row}).toInt());
    if (owner != call.user && !call.MaySignFor(owner))      // nobody else takes it off the list of what waits to be sent
        throw ServerError(erMustBeSentByOwner);
    const QVariant created = store.Value("SELECT m.Created FROM MessageOut m JOIN DataRow r ON r.PatientID = m.PatientID WHERE m.MsgOutID = ? AND r.DataRowID = ?", {message, row});
    if (!created.isValid())
        throw ServerError(erMessageTypeNotFound);     // no such message, or one about somebody else
    store.Put("SentVersion", {{"DataRowID", row}, {"Version", version}, {"MsgOutID", message}, {"MsgCreated", created.toString()}});
    store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {row});
}

void AddToSendList(Call &call, DataRowID row, const QString &description)
{
    DataRows(call).NeedVisible(row);
    call.store.Put("ToSend", {{"DataRowID", row}, {"Description", description}, {"Created", call.now}, {"CreatedBy", call.userData}});
}

Recordset GetPendingMessages(Call &call, DataRowID row)
{
    SqlValues values{row};
    return call.store.Read("SELECT t.DataRowID, t.Description, t.Created FROM ToSend t JOIN DataRow r ON r.DataRowID = t.DataRowID WHERE t.DataRowID = ? AND "
                           + DataRows(call).Visible({}, values), values);
}
