#include "core/base/compress.h"
#include "core/base/moduleid.h"
#include "core/facade/externalprintout.h"
#include "core/facade/journalexport.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/casebooktext.h"
#include "server/areas/child/childcare.h"
#include "server/areas/school/schools.h"
#include "server/areas/timeseries.h"
#include "server/msgout.h"

namespace {
constexpr Table tables[] = {
    {"ExternalPrintout", {Key(Int("ExternalPrintoutID")), Int("TypeOfPrintout"), Blob("EXE")}},
    // The origin of imported records: number and version in the store where the record was written, the version here, and the message that
    // brought it. Copies from earlier versions of the program name no store.
    {"DataRowOrigin",
     {Key(Int("OriginID")), Ref(Int("DataRowID"), "DataRow"), Text("Sender", 100), Text("SenderUnit", 50), Int("SenderNumber"), Int("SenderVersion"),
      Text("Store", 38), Int("Version"), Ref(OrNull(Int("MsgInID")), "MessageIn")},
     {"DataRowID", "MsgInID"}},
    {"StoreName", {Key(Int("StoreNameID")), Text("Store", 38)}},       // one row, which names this store
};

QList<int> Modules(const QString &list)
{
    static const QRegularExpression number("<i>(\\d{1,6})</i>");
    QList<int> modules;
    for (const QRegularExpressionMatch &found : number.globalMatch(list))
        if (const int module = found.captured(1).toInt(); !modules.contains(module))
            modules << module;
    return modules;
}

void LogCopy(Call &call, UnitID unit, PatientID patient, CaseBookID caseBook, const QString &receiver, const QString &comment)
{
    call.store.Insert("CasebookExport", {{"ExportID", call.store.NextID("ExportID")}, {"Exported", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit},
                                         {"PatientID", patient}, {"JournalTypeID", caseBook}, {"ExportedTo", receiver}, {"Comment", comment}});
}

class JournalExportServer : public ReadingServer<0, IJournalExport, IExternalPrintout> {
public:
    JournalExportServer(Store &store, const Server &server) : ReadingServer(store), server_(server) {}

    Recordset GetAddress(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT Name, Address1, Address2, ZipCode, City, EID FROM Address WHERE AddressID = ?", {address});
    }
    Recordset GetPerson(const Ticket &ticket, int person) override { return Rows(ticket, "SELECT Name, Title FROM AddressPerson "
                                                                                         "WHERE PersonID = ?", {person}); }
    Recordset GetAddressMessageTypes(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT MsgType FROM AddressMessageType WHERE AddressID = ? ORDER BY MsgType", {address});
    }
    Recordset GetExternalPrintouts(const Ticket &ticket) override { return Rows(ticket, "SELECT TypeOfPrintout, EXE FROM ExternalPrintout "
                                                                                        "ORDER BY ExternalPrintoutID", {}); }

    Recordset GetSchoolAttendance(const Ticket &ticket, int attendance) override
    {
        Call call(store, ticket, 0);
        NeedSchoolOrAbsence(call);
        return PupilAttendance(store, attendance);
    }
    void SaveSchoolAttendance(const Ticket &ticket, const Recordset &attendance) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        SaveAttendances(call, attendance);
        call.Commit();
    }

    Recordset GetChildCareRegistration(const Ticket &ticket, const QUuid &id) override
    {
        Call call(store, ticket, miChildCare);
        return ReadCentreRegistration(call, id.toString());
    }
    void SaveChildCareRegistration(const Ticket &ticket, const Recordset &registration) override
    {
        Call call(store, ticket, miChildCare, Call::Write);
        WriteCentreRegistration(call, registration);
        call.Commit();
    }
    Recordset GetChildHealthCare(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miChildCare);
        return AdmissionOfPatient(call, patient);
    }
    void SaveChildHealthCare(const Ticket &ticket, const Recordset &admission) override
    {
        Call call(store, ticket, miChildCare, Call::Write);
        WriteAdmission(call, admission);
        call.Commit();
    }

    int CountPrivateEntries(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules) override
    {
        Call call(store, ticket, 0);
        call.NeedRead(caseBook);
        return CountPrivateRecords(server_, call, {patient, caseBook, Modules(modules)});
    }

    bool LeavesRecordsOut(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules) override
    {
        Call call(store, ticket, 0);
        call.NeedRead(caseBook);
        return ::LeavesRecordsOut(server_, call, {patient, caseBook, Modules(modules)});
    }

    int SendCaseBook(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules, AddressID address, int person,
                     UnitID unit, const QString &comment, bool withPrivate) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        const QString text = WriteCaseBook(server_, call, {patient, caseBook, Modules(modules), withPrivate});
        const auto message = NewZRKMessage();
        message.Body().ZRKCasebook().SetData(Deflate(text.toLatin1()).toBase64());
        const int id = CreateMessage(call, {MessageBody(message.OwnerDocument().XML()), unit, address, call.user, patient, person});
        LogCopy(call, unit, patient, caseBook, store.Value("SELECT AddressName FROM MessageOut WHERE MsgOutID = ?", {id}).toString(), comment);
        call.Commit();
        return id;
    }

    Recordset PrintCaseBooks(const Ticket &ticket, CaseBookID caseBook, const QList<PatientID> &patients, const QString &modules,
                             const QString &receiver, const QString &comment, const QList<PatientID> &withPrivate) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        QHash<DataRowID, QList<PatientID>> printedFor;          // a warning holds for all registrations of a patient, and is printed with each
        for (const PatientID patient : patients) {
            LogCopy(call, call.unit, patient, caseBook, receiver.left(100), comment);
            for (const DataRowID id : ChosenRecords(server_, call, {patient, caseBook, Modules(modules), withPrivate.contains(patient)}))
                if (!printedFor[id].contains(patient))
                    printedFor[id] << patient;
        }
        const Recordset rows = store.Read(
            "SELECT r.PatientID, r.DataRowID, r.ModuleID, v.DataDate, v.UseTime, v.Draft, r.UnitID, v.OwnedBy, v.SignedBy, v.SignedDate, "
            "r.LastVersion AS Version:int, r.FirstSignedVersion, r.Private, r.CanceledDate, r.ImportedFrom, '' AS Measured:memo "
            "FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
            "WHERE r.DataRowID IN ? ORDER BY " + fields::oldestFirst, {SqlValue::List(printedFor.keys())});
        Recordset printed(rows.Fields());
        for (int row = 0; row < rows.RowCount(); ++row) {
            QVariantList values = ValuesOfRow(rows, row);
            const DataRowID id(values[rows.Field(u"DataRowID")].toInt());
            if (const int module = values[rows.Field(u"ModuleID")].toInt(); module == miGrowth || module == miMeasurement)
                values[rows.Field(u"Measured")] = MeasuredText(store, id);
            for (const PatientID patient : printedFor.value(id)) {
                values[rows.Field(u"PatientID")] = patient.value;
                printed.AddRow(values);
            }
        }
        printed.First();
        call.Commit();
        return printed;
    }

    void ImportCasebook(const Ticket &ticket, const QString &text, UnitID unit, CaseBookID caseBook, PatientID patient, const QString &sender,
                        int message) override
    {
        Call call(store, ticket, 0, Call::Write);
        if (unit != call.unit)
            throw ServerError(erNoAccessToUnit);
        call.Alone("CasebookImport");       // a colleague who files the same copy at this moment waits here, and then finds its records
        patient = ReadCaseBook(server_, call, text, caseBook, patient, sender, message);
        store.Insert("CasebookImport", {{"ImportID", store.NextID("ImportID")}, {"Imported", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit}, {"PatientID", patient},
                                        {"JournalTypeID", caseBook}, {"ImportedFrom", sender}});
        call.Commit();
    }

private:
    const Server &server_;
};
}

void AddJournalExport(Server &server)
{
    server.Add(tables);
    CoJournalExport::Provide([&server](const QString &host) { return std::make_shared<JournalExportServer>(server.StoreOf(host), server); });
    CoExternalPrintout::Provide([&server](const QString &host) { return std::make_shared<JournalExportServer>(server.StoreOf(host), server); });
}
