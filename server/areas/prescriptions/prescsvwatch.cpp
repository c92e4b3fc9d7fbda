#include "core/base/moduleid.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "core/facade/warning.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/areas/warnings.h"
#include "server/givendrugs.h"
#include "server/msgout.h"
#include "server/people.h"
#include "server/server.h"

namespace {
class PrescSVWatchServer : public ServerOf<IPrescSVWatch> {
public:
    using ServerOf::ServerOf;

    IPrescSV::Form GetPrescription(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miPrescWatch);
        const Recordset form = Telephoned(call, prescSVForm, row);
        const QList<Recordset> below = DataRows(call).Children(prescSVForm, form);
        return {form, below[0], below[1]};
    }
    Recordset GetStoppedDrugs(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miPrescWatch);
        const Recordset form = Telephoned(call, prescSVForm, row);
        const auto patient = form.Get<PatientID>("PatientID");
        const auto caseBook = form.Get<CaseBookID>("JournalTypeID");
        const Recordset warnings = WarningCodes(call, patient, caseBook), attentions = AttentionCodes(call, patient, caseBook, "A");
        Recordset lines = DataRows(call).Children(prescSVForm, form)[0];
        const Ledger ledger(store, {row});
        const QMap<int, bool> notReadOut = NotReadOut(ledger, row);
        using enum FieldType;
        Recordset drugs({{"DataRowID", Integer}, {"IsReadOut", Boolean}, {"IsInAnother", Boolean}, {"Former", Memo}, {"ToBeCorrected", Memo},
                         {"MayHaveLeft", Boolean}, {"Warnings", Memo}});
        const GivenDrugs given(ledger, GivenDrugs::SeenBy(call, ledger));
        for (; !lines.Eof(); lines.Next()) {
            const int entry = lines.Int("PrescDataRowID"), drug = ledger.DrugOf(entry);
            const bool isReadOut = !notReadOut.contains(entry);
            const SentDrug fate = given.FateOf(drug, true);
            const QString there = fate.former.there.join(", "), toBeCorrected = fate.former.toBeCorrected.join(", ");
            const QStringList codes = lines.Text("ATCCode").split(',');
            const QString against = (WarningsAgainst(warnings, codes) + WarningsAgainst(attentions, codes)).join("\r\n");
            if (!isReadOut || fate.mayStillLeave || !(there + toBeCorrected + against).isEmpty())
                drugs.AddRow({entry, isReadOut, notReadOut.value(entry), there, toBeCorrected, fate.mayStillLeave, against});
        }
        drugs.First();
        return drugs;
    }
    IAidProv::Aid GetAidPrescription(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miPrescWatch);
        const Recordset aid = Telephoned(call, aidProv, row);
        return {aid, DataRows(call).Children(aidProv, aid)[0]};
    }
    Recordset GetWatchList(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miPrescWatch);
        call.NeedUnit(unit);
        return Joined(Waiting(call, prescSVForm, "PrescribersComment", unit), Waiting(call, aidProv, "Comment", unit));
    }
    Recordset GetPharmacyCounts(const Ticket &ticket, UnitID unit) override
    {
        std::map<QString, int> counts;
        for (Recordset waiting = GetWatchList(ticket, unit); !waiting.Eof(); waiting.Next())
            ++counts[waiting.Text("PharmacyName")];
        Recordset rows(QList<FieldDef>{{"Name", FieldType::String, 100}, {"Count", FieldType::Integer}});
        for (const auto &[name, count] : counts)
            rows.AddRow({name, count});
        return Alphabetical(rows, "Name");
    }
    void SignPrescription(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, miPrescWatch, Call::Write);
        const bool isAid = store.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {row}).toInt() == rcAidProv;
        const RecordClass &type = isAid ? aidProv : prescSVForm;
        Telephoned(call, type, row);
        DataRows(call).Sign(type, row, version);
        call.Commit();
    }
    void SetPrescriptionReady(const Ticket &ticket, DataRowID row) override { SetReady(ticket, prescSVForm, row); }
    void SetAidPrescriptionReady(const Ticket &ticket, DataRowID row) override { SetReady(ticket, aidProv, row); }

private:
    // Only telephone prescriptions, since callers may have the right to this list, and not to prescriptions.
    static Recordset Telephoned(Call &call, const RecordClass &type, DataRowID row)
    {
        const Recordset head = DataRows(call).Get(type, row);
        if (head.IsEmpty())
            throw ServerError(erDataRowNotFound);
        if (head.Text("DeliveryType") != "T")
            throw ServerError(erNoReadAccess);
        call.NeedUnit(head.Get<UnitID>("UnitID"));
        return head;
    }
    // Changes the newest version itself, because the client signs the one that it has shown.
    void SetReady(const Ticket &ticket, const RecordClass &type, DataRowID row)
    {
        Call call(store, ticket, miPrescWatch, Call::Write);
        call.Alone("PrescSV");
        const Recordset head = Telephoned(call, type, row);
        call.NeedWrite(head.Get<CaseBookID>("JournalTypeID"));
        if (&type == &prescSVForm && !head.Bool("Done"))
            NoteCall(call, head);
        store.Run(QString("UPDATE %1 SET Done = 1 WHERE DataRowID = ? AND Version = ?").arg(type.table), {row, head.Int("Version")});
        call.Commit();
    }
    // By entry: the drugs that are not read out to the pharmacy, and whether that is because a newer prescription has them.
    static QMap<int, bool> NotReadOut(const Ledger &ledger, DataRowID form)
    {
        QMap<int, bool> drugs;
        for (const Ledger::Giving &each : ledger.givings)
            if (each.record == form && each.isNewest && !ledger.IsReadOut(each))
                drugs[each.entry] = each.isTaken;
        return drugs;
    }
    // Which drugs were read out. Later it would follow from nothing: they may be changed or sent then.
    static void NoteCall(Call &call, const Recordset &form)
    {
        const auto id = form.Get<DataRowID>("DataRowID");
        const QMap<int, bool> notReadOut = NotReadOut(Ledger(call.store, {id}), id);
        const int number = call.store.NextID("DataRowID");
        for (Recordset lines = DataRows(call).Children(prescSVForm, form)[0]; !lines.Eof(); lines.Next())
            if (const int drug = lines.Int("PrescDataRowID"))
                call.store.Put("Telephoned", {{"DataRowID", id}, {"Version", form.Int("Version")}, {"ToldID", drug},
                                              {"CallID", notReadOut.contains(drug) ? 0 : number}, {"Created", call.now}});
        if (!notReadOut.isEmpty())      // hidden as long as another prescription tells it
            SetToSend(call, id, QCoreApplication::translate("MessageNetwork", "Not telephoned"));
    }
    // Found by what waits, not by the unit ("+ 0"), which has ever more.
    static Recordset Waiting(Call &call, const RecordClass &type, const char *comment, UnitID unit)
    {
        SqlValues values{unit};
        const QString visible = DataRows(call).Visible({}, values);
        return call.store.Read(
            QString("SELECT r.PatientID, %3, p.CodeNumber, p.CodeNumberType, p.BirthDate, r.DataRowID, v.Version, r.FirstSignedVersion, "
                    "v.SignedBy, c.%2 AS Comment, a.Name AS PharmacyName, a.PhoneNumber AS PharmacyPhone, r.ModuleID, r.JournalTypeID "
                    "FROM %1 c JOIN DataRow r ON r.DataRowID = c.DataRowID AND r.LastVersion = c.Version "
                    "JOIN DataRowVersion v ON v.DataRowID = c.DataRowID AND v.Version = c.Version " NAMED_BY("r")
                    "LEFT JOIN Address a ON a.AddressID = c.AddressID "
                    "WHERE c.DeliveryType = 'T' AND c.Done = 0 AND r.UnitID + 0 = ? AND r.Deleted = 0 AND ").arg(type.table, comment, fields::nameInList)
                + visible + " ORDER BY c.DataRowID", values);
    }
};
}

void AddPrescSVWatch(Server &server)
{
    server.Provide<CoPrescSVWatch, IPrescSVWatch, PrescSVWatchServer>();
}
