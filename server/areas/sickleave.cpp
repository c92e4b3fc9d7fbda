#include "core/base/age.h"
#include "core/base/moduleid.h"
#include "core/facade/sickleavelv.h"
#include "core/facade/sicklist.h"
#include "server/areas/diagnoses.h"
#include "server/msgout.h"
#include "server/people.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(SickLeaveServer)
};

void NeedPeriods(Call &call, DataRowID id, int version)
{
    const Recordset row = call.store.Read("SELECT c.* FROM SickList c WHERE c.DataRowID = ? AND c.Version = ?", {id, version});
    bool hasPeriod = false;
    for (const QString percent : {"25", "50", "75", "100"}) {
        const bool begins = !row.IsNull("StartDate" + percent), ends = !row.IsNull("EndDate" + percent);
        if (begins != ends)
            throw ServerError(begins ? erCapacityEndMissing : erCapacityStartMissing);
        hasPeriod |= begins;
    }
    if (!hasPeriod)
        throw ServerError(erCapacityPeriodMissing);
}

constexpr TableColumn certificateColumns[] = {
    Text("Type", 1), Text("CertificateVersion", 10), Text("DiagnosisCode", 10), Text("Diagnosis", 250), Day("StartDate25"), Day("EndDate25"),
    Day("StartDate50"), Day("EndDate50"), Day("StartDate75"), Day("EndDate75"), Day("StartDate100"), Day("EndDate100"), Memo("XMLData"),
    Memo("Comment")};
constexpr RecordClass certificate{.number = rcSickList, .table = "SickList", .columns = certificateColumns, .maySave = NeedPeriods};

void CheckSheet(Call &call, DataRowID id, int version)
{
    const Recordset row = call.store.Read("SELECT c.* FROM SickLeaveLv c WHERE c.DataRowID = ? AND c.Version = ?", {id, version});
    if (row.Text("FormType").trimmed().isEmpty())
        throw ServerError(erFormTypeMissing);
    if (!row.IsNull("EndDate") && row.Date("EndDate") < row.Date("StartDate"))
        throw ServerError(erInvalidDateInterval);
    if (row.Int("OriginDataRowID") <= 0)
        call.store.Run("UPDATE SickLeaveLv SET OriginDataRowID = DataRowID WHERE DataRowID = ? AND Version = ?", {id, version});
}

constexpr TableColumn sheetColumns[] = {
    Ref(OrNull(Int("OriginDataRowID")), "DataRow"), Text("FormType", 1), Int("Sequence"), Int("SequenceYear"), Bool("Extension"),
    Text("ExtensionSeqID", 50), Text("ExtensionType", 1), Int("WorkStatus"), Int("CauseOfDisability"), Day("FirstDisabilityDate"),
    Day("StartDate"), Day("EndDate"), Day("ForwardDate"), Text("ForwardTo", 200), Text("ChildName", 50), Text("ChildCodeNumber", 38),
    Text("PreliminaryCode", 10), Text("SecondaryCode", 10), Text("PreliminaryDiagnose", 500), Text("SecondaryDiagnose", 500),
    Ref(OrNull(Int("EmployerID")), "Address"), Text("EmployerName", 100), Memo("Comment")};
constexpr RecordClass sheet{.number = rcSickLeaveLv, .table = "SickLeaveLv", .columns = sheetColumns, .indexes = {"OriginDataRowID"},
                            .maySave = CheckSheet};
constexpr int stillOpen = 3;            // WorkStatus: it cannot be decided yet whether the patient can go to work
constexpr Table tables[] = {{"SickLeaveLvSequence", {Key(Ref(Int("UnitID"), "Unit")), Key(Int("SequenceYear")), Int("LastSequence")}}};

// What certificates and sheets have alike.
struct Records {
    Store &store;
    const RecordClass &type;

    Recordset None(const Ticket &ticket) const { return Get(ticket, DataRowID(-1)); }
    Recordset Get(const Ticket &ticket, DataRowID row, int version = -1) const
    {
        Call call(store, ticket, type.Module());
        return DataRows(call).GetVersion(type, row, version);
    }
    Recordset List(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const DataRowSelect &more = {}) const
    {
        Call call(store, ticket, type.Module());
        return DataRows(call).List(type, patient, caseBook, more);
    }
    void Sign(const Ticket &ticket, DataRowID row, int version) const { SignRecord(store, ticket, type, row, version); }
};

class SickListServer : public SendingServer<ISickList, miSickList> {
public:
    using SendingServer::SendingServer;

    Recordset NewSickList(const Ticket &ticket) override { return records_.None(ticket); }
    DataRowID SaveSickList(const Ticket &ticket, const Recordset &rows) override
    {
        return SaveRecords(store, ticket, certificate, rows);
    }
    Recordset GetSickLists(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return records_.List(ticket, patient, caseBook); }
    Recordset GetSickList(const Ticket &ticket, DataRowID row) override { return records_.Get(ticket, row); }
    void SignSickList(const Ticket &ticket, DataRowID row, int version) override { records_.Sign(ticket, row, version); }
    Recordset GetSickListVersion(const Ticket &ticket, DataRowID row, int version) override { return records_.Get(ticket, row, version); }
    Recordset GetLatestSickLists(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        return records_.List(ticket, patient, caseBook, {.limit = limit});
    }

private:
    const Records records_{store, certificate};
};

class SickLeaveLvServer : public ServerOf<ISickLeaveLv> {
public:
    using ServerOf::ServerOf;

    Recordset NewSickLeave(const Ticket &ticket) override { return records_.None(ticket); }
    QList<DataRowID> SaveSickLeave(const Ticket &ticket, const Recordset &rows, const QList<int> &employers, DataRowID extended,
                                   int sequence) override
    {
        Call call(store, ticket, miSickLeaveLv, Call::Write);
        call.Alone("SickLeaveLv");
        int written = 0, deleted = 0;
        for (int row = 0; row < rows.RowCount(); ++row)
            (rows.State(row) == RowState::Deleted ? deleted : written) += rows.State(row) != RowState::Untouched;
        if (written && written + deleted > 1)
            throw ServerError(erMultipleRecords);
        QList<DataRowID> saved;
        const auto save = [&](const Recordset &one) {
            saved << DataRows(call).Save(sheet, one);
            if (const Recordset stored = DataRows(call).Get(sheet, saved.last()); written && !stored.Bool("Deleted"))
                Complete(call, stored, extended, saved.size() == 1 ? sequence : 0);
        };
        if (employers.isEmpty())
            save(rows);
        for (const int employer : employers) {
            Recordset one = rows.Clone();
            one.Set("EmployerID", employer);
            one.Post();
            save(one);
        }
        call.Commit();
        return saved;
    }
    Recordset GetSickLeave(const Ticket &ticket, DataRowID row) override { return records_.Get(ticket, row); }
    Recordset GetSickLeaveVersion(const Ticket &ticket, DataRowID row, int version) override { return records_.Get(ticket, row, version); }
    Recordset GetSickLeaves(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return records_.List(ticket, patient, caseBook); }
    void SignSickLeave(const Ticket &ticket, DataRowID row, int version) override { records_.Sign(ticket, row, version); }
    Recordset GetLatestSickLeaves(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        return records_.List(ticket, patient, caseBook, {.limit = limit});
    }
    Recordset GetSickLeaveChain(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID origin) override
    {
        return records_.List(ticket, patient, caseBook, {.where = "c.OriginDataRowID = ?", .values = {origin}});
    }
    Recordset GetUserSickLeaves(const Ticket &ticket, UnitID unit, AnyUserID user, DateTime from, DateTime to, bool wholeUnit) override
    {
        Call call(store, ticket, miSickLeaveLv);
        call.NeedUnit(unit);
        QString own;
        for (const TableColumn &column : sheetColumns)
            own += QString(", c.") + column.name;
        SqlValues values{unit, rcSickLeaveLv, from.Day(), to.Day().AddDays(1), wholeUnit, call.User(user)};
        const QString visible = DataRows(call).Visible({}, values);
        Recordset rows = store.Read(
            "SELECT r.DataRowID, v.Version, r.FirstSignedVersion, r.PatientID, r.JournalTypeID, r.UnitID, v.OwnedBy, v.SignedBy, v.SignedDate, "
            "v.DataDate, v.UseTime, r.Private, v.Draft, r.Deleted, f.Created, f.CreatedBy" + own + ", p.Name AS PatientName, p.CodeNumber, "
            "p.CodeNumberType, p.BirthDate, 0 AS AgeInYears:int, a.CareOf, a.Address1, a.Address2, a.ZipCode, a.City, r.ImportedFrom "
            "FROM DataRow r JOIN DataRowVersion f ON f.DataRowID = r.DataRowID AND f.Version = 1 "
            "JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
            "JOIN SickLeaveLv c ON c.DataRowID = r.DataRowID AND c.Version = r.LastVersion JOIN Patient p ON p.PatientID = r.PatientID "
            "LEFT JOIN PatientAddress a ON a.PatientAddressID = (SELECT x.PatientAddressID FROM PatientAddress x WHERE x.PatientID = p.PatientID "
            "AND (x.Active = 1 OR x.Domiciled = 1) ORDER BY x.Active DESC LIMIT 1) "
            "WHERE r.UnitID + 0 = ? AND r.RecordClass = ? AND f.Created >= ? AND f.Created < ? AND (? = 1 OR r.OwnerID = ?) "    // found by the days
            "AND COALESCE(r.ImportedFrom, '') = '' AND " + visible      // imported sheets have numbers of another clinic
                + " ORDER BY " + fields::newestFirst, values);
        for (; !rows.Eof(); rows.Next()) {
            const DateTime born = rows.Date("BirthDate");
            rows.Set("AgeInYears", born.IsEmpty() ? QVariant() : QVariant(AgeInYears(born, call.now)));
            rows.Post();
        }
        rows.First();
        return rows;
    }
    std::array<Recordset, 2> GetDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miSickLeaveLv);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic != 0);
    }
    Recordset GetRelatives(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miSickLeaveLv);
        return RelativesOf(store, patient);
    }
    Recordset GetEmployers(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miSickLeaveLv);
        return EmployersOf(store, patient);
    }

private:
    // The list offers "Extend" by the same rule, but a colleague may have been at the sheet since.
    void NeedExtendable(Call &call, const Recordset &extension, DataRowID extended)
    {
        const auto patient = extension.Get<PatientID>("PatientID");
        const auto origin = extension.Get<DataRowID>("OriginDataRowID");
        const Recordset former = DataRows(call).Get(sheet, extended);
        if (former.IsEmpty() || former.Get<PatientID>("PatientID") != patient || former.Get<DataRowID>("OriginDataRowID") != origin)
            throw ServerError(erOriginMissing);
        if (former.Bool("Deleted"))
            throw FacadeError::RowChanged(Texts::tr("The sheet that you extend has been deleted meanwhile, so nothing was saved."));
        if (former.Int("WorkStatus") != stillOpen)
            throw FacadeError::RowChanged(Texts::tr("The sheet that you extend has been closed meanwhile, so nothing was saved."));
        if (!DataRows(call).List(sheet, patient, extension.Get<CaseBookID>("JournalTypeID"),
                                 {.where = "c.OriginDataRowID = ? AND r.DataRowID > ? AND r.DataRowID <> ?",
                                  .values = {origin, extended, extension.Get<DataRowID>("DataRowID")}}).IsEmpty())
            throw FacadeError::RowChanged(Texts::tr("Another sheet has meanwhile extended the one that you extend, so nothing was saved."));
    }

    // Writes number and chain, which the client cannot choose and which a sheet keeps for life.
    void Complete(Call &call, const Recordset &stored, DataRowID extended, int firstSequence)
    {
        const auto id = stored.Get<DataRowID>("DataRowID");
        const int version = stored.Int("Version");
        const Recordset first = version == 1 ? stored : DataRows(call).GetVersion(sheet, id, version - 1);
        const auto origin = first.Get<DataRowID>("OriginDataRowID");
        int year = first.Int("SequenceYear"), sequence = first.Int("Sequence");
        if (version == 1) {
            if (stored.Bool("Extension"))
                NeedExtendable(call, stored, extended);
            else if (origin != id)
                throw ServerError(erOriginMissing);
            year = call.now.ToQDate().year();
            const QVariant last = store.Value("SELECT LastSequence FROM SickLeaveLvSequence WHERE UnitID = ? AND SequenceYear = ?", {call.unit, year});
            if (!last.isValid() && firstSequence <= 0)
                throw ServerError(erSequenceNotStated);
            if (last.isValid() && firstSequence > 0)        // another workstation was asked for the first number, too, and was faster
                throw FacadeError::RowChanged(Texts::tr("Somebody else has meanwhile given this year's first number. The last one is %1, so yours "
                                                        "was not used and the sheet was not saved. Save it again to give it the next number.")
                                                  .arg(last.toInt()));
            sequence = last.isValid() ? last.toInt() + 1 : firstSequence;
            store.Put("SickLeaveLvSequence", {{"UnitID", call.unit}, {"SequenceYear", year}, {"LastSequence", sequence}});
        }
        // The name is kept beside the address: a copy of the casebook takes the name alone, and the address book may change.
        store.Run("UPDATE SickLeaveLv SET Sequence = ?, SequenceYear = ?, OriginDataRowID = ? WHERE DataRowID = ? AND Version = ?",
                  {sequence, year, origin, id, version});
        if (stored.Int("EmployerID") && (version == 1 || stored.Int("EmployerID") != first.Int("EmployerID")))
            store.Run("UPDATE SickLeaveLv SET EmployerName = (SELECT Name FROM Address WHERE AddressID = EmployerID) WHERE DataRowID = ? AND Version = ?",
                      {id, version});
    }

    const Records records_{store, sheet};
};
}

void AddSickLeave(Server &server)
{
    server.Add(certificate).Provide<CoSickList, ISickList, SickListServer>();
    server.Add(tables).Add(sheet).Provide<CoSickLeaveLv, ISickLeaveLv, SickLeaveLvServer>();
}
