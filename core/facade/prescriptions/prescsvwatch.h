#pragma once
#include "core/facade/prescriptions/aidprov.h"
#include "core/facade/prescriptions/prescsv.h"

// The forms and aid prescriptions that are still to be telephoned to a pharmacy.
class IPrescSVWatch {
public:
    static constexpr char remoteName[] = "IPrescSVWatch";
    virtual ~IPrescSVWatch() = default;

    virtual IPrescSV::Form GetPrescription(const Ticket &ticket, DataRowID row) = 0;
    // The drugs of which more is to be said than their dosage, or something else. DataRowID: the entry; IsReadOut; IsInAnother: prescription. Former: how
    // pharmacies still have it, if the patient takes it otherwise now, or that was deleted; ToBeCorrected: the same, by a message that waits.
    // MayHaveLeft: the message folder does not answer, and an electronic prescription of it was to be called back there. Warnings: of the patient, against it.
    virtual Recordset GetStoppedDrugs(const Ticket &ticket, DataRowID row) = 0;
    virtual Recordset GetPharmacyCounts(const Ticket &ticket, UnitID unit) = 0;             // Name, Count
    virtual void SignPrescription(const Ticket &ticket, DataRowID row, int version) = 0;    // forms and aids
    virtual void SetPrescriptionReady(const Ticket &ticket, DataRowID row) = 0;             // makes no new version
    // PatientID, Name, CodeNumber, CodeNumberType, BirthDate, DataRowID, Version, FirstSignedVersion, SignedBy, Comment, PharmacyName,
    // PharmacyPhone, ModuleID, JournalTypeID
    virtual Recordset GetWatchList(const Ticket &ticket, UnitID unit) = 0;
    virtual IAidProv::Aid GetAidPrescription(const Ticket &ticket, DataRowID row) = 0;
    virtual void SetAidPrescriptionReady(const Ticket &ticket, DataRowID row) = 0;
};

using CoPrescSVWatch = Remote<IPrescSVWatch>;
