#pragma once
#include "server/datarows.h"

// What the prescriptions of all countries, and the aids, share on the server.

void NeedOneOf(Call &call, std::initializer_list<int> modules);         // for an operation that several modules use
Recordset DosageCodes(Store &store);                                    // ShortDosage, MaskText; the first match counts
Recordset DrugServiceSettings(Store &store, const char *name);          // URLList, Randomize
Recordset SendSettings(Call &call, UserID user, UnitID unit, const QString &codeName = "PrescriberCode");       // [send settings] of prescsv.h

// For entries of a medication list. ChangesDataRowID is the former dosage, and OriginDataRowID the first one, by which all dosages are known as one drug.
QString HasNewDosage(const char *table, const char *entry);             // a condition on a row of any table with its DataRowID
// Adds the fields DoseChangedDataRowID, DoseChangedDate and DoseChangedBy; "dr" is the DataRow of the entry with the next dosage.
DataRowSelect WithDoseChange(const char *table);
// The same for lists of current drugs. DoseChangedDataRowID ("ds") is null when the caller may not read the next dosage: else the drug, which is
// still taken, would be missing.
DataRowSelect WithReadableDoseChange(Call &call, const char *table, CaseBookID caseBook);
void ChainEntry(Call &call, const char *table, DataRowID id, int version);      // in maySave
void UnchainEntry(Call &call, const char *table, DataRowID id);                 // in mayDelete
// Columns that are not written in "entry" are copied from the changed one.
DataRowID SaveDoseChange(Call &call, const RecordClass &type, const Recordset &entry, DataRowID changed, int version);
void DiscontinueEntry(Call &call, const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date, const QString &comment);

// The tables of the drugs that a prescription tells. Whoever changes an entry takes the name of its table by Alone.
struct MedicationList {
    const char *messageType;
    int sent, listed;                   // the classes of what is sent, which is forms or the entries themselves, and of the entries
    const char *entries, *forms, *lines, *packages;            // forms, where there are any
    const char *isTelephoned;           // a form "f"
    const char *ofPackage;              // what is told of a package "p" beside number, size and article
    const char *forPharmacy;            // and of the form beside its drugs
    bool endsByDate;                    // else somebody has to discontinue a drug
};
inline constexpr MedicationList medicationLists[] = {
    {"ZRKPrescriptionSv", rcPrescSVForm, rcPrescSV, "PrescSV", "PrescSVForm", "PrescSVFormLine", "PrescSVFormPackage", "f.Done", "COALESCE(p.Benefit, 0)",
     "COALESCE(f.PrescribersComment, '') || ' ' || COALESCE(f.DeliveryLocation, '') || ' ' || COALESCE(f.Fee, 0)", true},
    {"ZRKPrescriptionDk", rcPrescDkSet, rcPrescDk, "PrescDk", "PrescDkSet", "PrescDkSetLine", "PrescDkSetPackage", "0", "''",
     "COALESCE(f.PrescribersComment, '') || ' ' || COALESCE(f.DeliveryCode, '') || COALESCE(f.DeliveryLocationType, '') || COALESCE(f.DeliveryLocation, '') "
     "|| COALESCE(f.DoseSchemeCopy, 0)", false},
    {"ZRKPrescriptionInt", rcPresc, rcPresc, "Presc", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, true}};
const MedicationList *MedicationListOf(const QString &messageType);     // none: the message is no prescription

// [row] and fields of the rows "t" below the newest versions of a patient's records "c": newest records first, their rows in their own order.
Recordset RowsBelow(Call &call, const RecordClass &type, int child, PatientID patient, CaseBookID caseBook, const DataRowSelect &more);
QString ChildFields(const ChildTable &table);                           // of t, without DataRowID and Version

// Forms and aid prescriptions
void NeedOwnEntries(Call &call, const char *lineTable, int entryClass, DataRowID id, int version);          // in maySave: the patient's
// What still waits in the outbox with a drug that this form gives on paper or by telephone is called back; its other drugs are still to be sent.
void TakePlaceOfWaiting(Call &call, DataRowID form);
void GiveTag(Call &call, const char *table, DataRowID id, int version);         // in maySave
void MarkDone(Recordset &row);                                          // for imported prescriptions, which must not be phoned in again
extern const RecordClass prescSVForm, aidProv;

Recordset Joined(Recordset first, Recordset second);                    // the rows of both, which have the same fields
