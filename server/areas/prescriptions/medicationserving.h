#pragma once
#include "server/areas/prescriptions/prescriptions.h"
#include "server/areas/warnings.h"
#include "server/messagenetwork.h"

// The operations on a medication list, which the prescription interfaces have alike, some of them under names of their own.
template<class Base, const RecordClass &entries, ErrorNumber multiple, const RecordClass *forms = nullptr> class MedicationServing : public Base {
public:
    using Base::Base;

    Recordset NewPrescription(const Ticket &ticket) override { return GetPrescription(ticket, {}); }
    Recordset GetPrescription(const Ticket &ticket, DataRowID row) override { return GetPrescriptionVersion(ticket, row, -1); }
    Recordset GetPrescriptionVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(this->store, ticket, entries.Module());
        return DataRows(call).GetVersion(entries, row, version, WithDoseChange(entries.table));
    }
    DataRowID SavePrescription(const Ticket &ticket, const Recordset &entry) override
    {
        Call call = Change(ticket);
        call.Alone(entries.table);
        DataRows::RefuseMultiple(entry, multiple);
        const DataRowID id = DataRows(call).Save(entries, entry);
        call.Commit();
        return id;
    }

protected:
    // What the pharmacy has got since somebody has looked into the folder is not to be called back: its form would wait on "To send".
    Call Change(const Ticket &ticket)
    {
        SendMessages(this->store);
        return Call(this->store, ticket, entries.Module(), Call::Write);
    }
    Recordset Entries(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &where = {}, const SqlValues &values = {}, int limit = 0)
    {
        Call call(this->store, ticket, entries.Module());
        DataRowSelect select = WithReadableDoseChange(call, entries.table, caseBook);
        select.where = where;
        select.values += values;
        select.limit = limit;
        return DataRows(call).List(entries, patient, caseBook, select);
    }
    // "ends" is how the last day of a drug that is still taken compares with today.
    Recordset CurrentEntries(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &ends, int limit = 0)
    {
        return Entries(ticket, patient, caseBook, "r.CancelDataRowID IS NULL AND ds.DataRowID IS NULL AND (c.EndDate IS NULL OR c.EndDate " + ends + " ?)",
                       {SqlValue::Of(Day("EndDate"), QVariant::fromValue(Today()))}, limit);
    }
    DataRowID ChangeEntry(const Ticket &ticket, const Recordset &entry, DataRowID changed, int version)
    {
        Call call = Change(ticket);
        const DataRowID id = SaveDoseChange(call, entries, entry, changed, version);
        call.Commit();
        return id;
    }
    void Discontinue(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment)
    {
        Call call = Change(ticket);
        DiscontinueEntry(call, entries, row, version, by, date, comment);
        call.Commit();
    }
    Recordset Warnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook)
    {
        Call call(this->store, ticket, entries.Module());
        return WarningCodes(call, patient, caseBook);
    }
    Recordset Attentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &categories = "ABCDEFGHIJKLMNOPQRSTUVWXYZ")
    {
        Call call(this->store, ticket, entries.Module());
        return AttentionCodes(call, patient, caseBook, categories);
    }
};

// The same where drugs are prescribed on forms, whose lines tell from which entry they were written.
template<class Base, const RecordClass &entries, ErrorNumber multiple, const RecordClass &forms>
class FormServing : public MedicationServing<Base, entries, multiple, &forms> {
public:
    using MedicationServing<Base, entries, multiple, &forms>::MedicationServing;

    Recordset GetCurrentPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return this->CurrentEntries(ticket, patient, caseBook, ">=");
    }
    void DiscontinuePrescription(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        this->Discontinue(ticket, row, version, by, date, comment);
    }
    void SignPrescription(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(this->store, ticket, entries.Module(), Call::Write);
        DataRows(call).Sign(ClassOf(row) == forms.number ? forms : entries, row, version);
        call.Commit();
    }
    bool IsPrescription(const Ticket &ticket, DataRowID row) override
    {
        Call call(this->store, ticket, entries.Module());
        DataRows(call).NeedVisible(row);
        return ClassOf(row) == entries.number;
    }
    std::array<Recordset, 3> GetPrescriptionFormVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<std::array<Recordset, 3>>(this->store, ticket, forms, row, version);
    }
    Recordset GetFormsOfPrescription(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID origin) override
    {
        Call call(this->store, ticket, entries.Module());
        return RowsBelow(call, forms, 0, patient, caseBook,
                         {.fields = "c.DeliveryType, t.Dosage, t.Iteration, t.IterationInterval, t.IterationIntervalPeriod",
                          .where = QString("t.PrescDataRowID IN (SELECT e.DataRowID FROM %1 e WHERE e.OriginDataRowID = ?)").arg(entries.table),
                          .values = {origin}});
    }

protected:
    DataRowID SaveForm(const Ticket &ticket, const Recordset &form, const QList<Recordset> &below)
    {
        DataRows::RefuseMultiple(form, erMultiplePrescriptionForms);
        Call call = this->Change(ticket);
        const bool isByHand = QStringList{"P", "T"}.contains(form.Text("DeliveryType"));
        if (isByHand)
            call.Alone(entries.table);
        const DataRowID id = DataRows(call).Save(forms, form, below);
        if (isByHand)
            TakePlaceOfWaiting(call, id);
        call.Commit();
        return id;
    }
    Recordset OfSameOrigin(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID row)
    {
        const QString origin = QString("c.OriginDataRowID IN (SELECT o.OriginDataRowID FROM %1 o WHERE o.DataRowID = ?)").arg(entries.table);
        return this->Entries(ticket, patient, caseBook, origin, {row});
    }

private:
    int ClassOf(DataRowID row) { return this->store.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {row}).toInt(); }
};
