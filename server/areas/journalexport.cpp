#include "core/base/compress.h"
#include "core/facade/externalprintout.h"
#include "core/facade/journalexport.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/casebooktext.h"
#include "server/msgout.h"

namespace {
constexpr Table tables[] = {{"ExternalPrintout", {Key(Int("ExternalPrintoutID")), Int("TypeOfPrintout"), Blob("EXE")}}};

class JournalExportServer : public ServerOf<IJournalExport, IExternalPrintout> {
public:
    JournalExportServer(Store &store, const Server &server) : ServerOf(store), server_(server) {}

    Recordset GetAddress(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT Name, Address1, Address2, ZipCode, City, EID FROM Address WHERE AddressID = ?", {address});
    }
    Recordset GetPerson(const Ticket &ticket, int person) override { return Rows(ticket, "SELECT Name, Title FROM AddressPerson WHERE PersonID = ?", {person}); }
    Recordset GetAddressMessageTypes(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT MsgType FROM AddressMessageType WHERE AddressID = ? ORDER BY MsgType", {address});
    }
    Recordset GetExternalPrintouts(const Ticket &ticket) override { return Rows(ticket, "SELECT TypeOfPrintout, EXE FROM ExternalPrintout ORDER BY ExternalPrintoutID", {}); }

    int SendCaseBook(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules, AddressID address, int person, UnitID unit, const QString &comment) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        static const QRegularExpression number("<i>(\\d+)</i>");
        QList<int> listed;
        for (const QRegularExpressionMatch &module : number.globalMatch(modules))
            listed << module.captured(1).toInt();
        const auto message = NewZRKMessage();
        message.Body().ZRKCasebook().SetData(Deflate(WriteCaseBook(server_, call, patient, caseBook, listed).toLatin1()).toBase64());
        const int id = CreateMessage(call, message.OwnerDocument().XML(), address, unit, patient, call.user, person);
        store.Insert("CasebookExport", {{"ExportID", store.NextID("ExportID")}, {"Exported", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit}, {"PatientID", patient},
                                        {"JournalTypeID", caseBook}, {"ExportedTo", store.Value("SELECT AddressName FROM MessageOut WHERE MsgOutID = ?", {id}).toString()}, {"Comment", comment}});
        call.Commit();
        return id;
    }

    void ImportCasebook(const Ticket &ticket, const QString &text, UnitID unit, CaseBookID caseBook, PatientID patient, const QString &sender) override
    {
        Call call(store, ticket, 0, Call::Write);
        if (unit != call.unit)
            throw ServerError(erNoAccessToUnit);
        patient = ReadCaseBook(server_, call, text, caseBook, patient);
        store.Insert("CasebookImport", {{"ImportID", store.NextID("ImportID")}, {"Imported", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit}, {"PatientID", patient},
                                        {"JournalTypeID", caseBook}, {"ImportedFrom", sender}});
        call.Commit();
    }

private:
    Recordset Rows(const Ticket &ticket, const QString &select, const SqlValues &values)
    {
        Call call(store, ticket, 0);
        return store.Read(select, values);
    }
    const Server &server_;
};
}

void AddJournalExport(Server &server)
{
    server.Add(tables);
    CoJournalExport::Provide([&server](const QString &host) { return std::make_shared<JournalExportServer>(server.StoreOf(host), server); });
    CoExternalPrintout::Provide([&server](const QString &host) { return std::make_shared<JournalExportServer>(server.StoreOf(host), server); });
}
