#include "core/base/moduleid.h"
#include "core/facade/prescriptions/aidprov.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/msgout.h"

namespace {
constexpr TableColumn aidColumns[] = {Text("RegType", 1), Int("Fee"), Memo("Comment"), Bool("Done"),
                                      Ref(OrNull(Int("AidProvRegID")), "AidProvRegister"), Bool("SIL"), Text("DeliveryType", 1),
                                      Ref(OrNull(Int("AddressID")), "Address"), Text("DeliveryLocation", 50), Text("Tag", 36)};
constexpr TableColumn articleColumns[] = {
    Text("Name", 100), Text("ArticleNo", 10), Text("Size", 100), Text("GroupCode", 7), Text("Characteristic", 100), Memo("DD"),
    Int("Quantity"), Int("Dispenses"), Int("Interval"), Text("IntervalPeriod", 1), Bool("Benefit"), Memo("Comment"),
    Text("StrengthText", 50), Text("QuantityText", 50), Bool("Substitute"), Day("DispenseBefore"), Day("ValidPeriod")};
constexpr ChildTable belowAid[] = {{"AidProvArticle", "SortOrder", articleColumns, 0}};

constexpr Table tables[] = {
    {"AidProvRegister", {Key(Int("AidProvRegID")), Text("Name", 100), Text("RegType", 1), Bool("Active")}},
    {"AidProvRegisterArticle",
     {Key(Ref(Int("AidProvRegID"), "AidProvRegister"), 0), Key(Text("ArticleNo", 10), 0), Text("Name", 100), Text("NameFold", 100),
      Text("Size", 100), Text("Characteristic", 100), Text("Manufacturer", 100), Money("Price"), Memo("Description"), Text("GroupCode", 7)},
     {"AidProvRegID, NameFold", "AidProvRegID, GroupCode"}},
};
}

constexpr RecordClass aidProv{.number = rcAidProv, .table = "AidProv", .columns = aidColumns, .children = belowAid,
                              .indexes = {"DeliveryType, Done"},
                              .maySave = [](Call &call, DataRowID id, int version) { GiveTag(call, "AidProv", id, version); },
                              .importing = MarkDone};

namespace {
class AidProvServer : public SendingServer<IAidProv, miAidProvisions> {
public:
    using SendingServer::SendingServer;

    Aid NewAid(const Ticket &ticket) override { return GetAid(ticket, {}); }
    Aid GetAid(const Ticket &ticket, DataRowID row) override { return GetAidVersion(ticket, row, -1); }
    Aid GetAidVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<Aid>(store, ticket, aidProv, row, version);
    }
    Recordset GetAidList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miAidProvisions);
        return RowsBelow(call, aidProv, 0, patient, caseBook, {.fields = "c.RegType, c.AidProvRegID, c.SIL, " + ChildFields(belowAid[0])});
    }
    DataRowID SaveAid(const Ticket &ticket, const Recordset &aid, const Recordset &articles) override
    {
        DataRows::RefuseMultiple(aid, erMultipleAids);
        return SaveRecords(store, ticket, aidProv, aid, {articles});
    }
    void SignAid(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, aidProv, row, version); }
    Recordset GetAidMiniList(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miAidProvisions);
        const auto ofType = [&](const char *type) {
            return RowsBelow(call, aidProv, 0, patient, caseBook,
                             {.fields = "t.Name, t.Characteristic, t.Size, t.SortOrder, c.RegType", .where = "c.RegType = ?", .values = {type},
                              .limit = limit});
        };
        return Joined(ofType("A"), ofType("P"));
    }

    Recordset SearchArticlesByName(const Ticket &ticket, int articleRegister, const QString &text) override
    {
        return Search(ticket, articleRegister, "NameFold", Store::Fold(text));
    }
    Recordset SearchArticlesByArticleNo(const Ticket &ticket, int articleRegister, const QString &text) override
    {
        return Search(ticket, articleRegister, "ArticleNo", text);
    }
    Recordset SearchArticlesByGroupCode(const Ticket &ticket, int articleRegister, const QString &text) override
    {
        return Search(ticket, articleRegister, "GroupCode", text.toUpper());
    }
    Recordset GetRegisters(const Ticket &ticket) override
    {
        Call call(store, ticket, miAidProvisions);
        return Alphabetical(store.Read("SELECT AidProvRegID, Name, Active, RegType FROM AidProvRegister"), "Name");
    }
    Recordset GetPatientInfo(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miAidProvisions);
        return store.Read("SELECT PharmacyID, Information, Language, DeliveryLocation FROM PrescSVPatient WHERE PatientID = ?", {patient});
    }
    Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) override
    {
        Call call(store, ticket, miAidProvisions);
        return SendSettings(call, user, unit);
    }

private:
    Recordset Search(const Ticket &ticket, int articleRegister, const char *column, QString text)
    {
        Call call(store, ticket, miAidProvisions);
        const bool begins = text.endsWith('%');
        text.chop(begins);
        return Alphabetical(store.Read(QString("SELECT Name, Size, Characteristic, Manufacturer, Price, ArticleNo, Description, GroupCode "
                                               "FROM AidProvRegisterArticle WHERE AidProvRegID = ? AND %1 >= ? AND %1 <= ? ORDER BY ArticleNo").arg(column),
                                       {articleRegister, text, begins ? text + QString::fromUcs4(U"\U0010FFFF") : text}), "Name");
    }
};
}

void AddAidProv(Server &server)
{
    server.Add(tables).Add(aidProv).Provide<CoAidProv, IAidProv, AidProvServer>();
}
