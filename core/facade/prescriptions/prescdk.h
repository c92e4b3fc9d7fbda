#pragma once
#include "core/facade/remote.h"

// The Danish prescriptions.
// [drug] = Name, Strength, StrengthNum, StrengthUnit, Form, FormCode, ATCCode, DrugID, Dosage, DosageCode, Indication, IndicationCode,
//     Dosdispense, Comment
// [prescription] = [row] and the fields after it as in drfacade.h, [drug], StartDate, EndDate, PrescStatus (0 continuous, 1 temporary),
//     ExternalPrescription, OriginDataRowID, ChangesDataRowID, DoseChangedDataRowID, DoseChangedDate, DoseChangedBy
// [set] = [row], DeliveryType (N, P, E), DeliveryCode (C, P, M), DeliveryLocationType (P, O), DeliveryLocation, DoseSchemeCopy, AddressID,
//     PrescribersComment, LmsDbVersion
// [line] = DataRowID, Version, SortOrder, [drug], PrescDataRowID, Iteration, IterationInterval, IterationIntervalPeriod, Substitute
//     (0, or 2 not interchangeable), Benefit, FormRenew, Narcotic, Distributor
// [package] = DataRowID, Version, PackageNo, SortOrder (of its line), ArticleNo, Package, Quantity
// The object answers IDRMsgOut too.
class IPrescDk {
public:
    static constexpr char remoteName[] = "IPrescDk";
    virtual ~IPrescDk() = default;
    using Set = std::array<Recordset, 3>;           // [set], [line], [package]
    using Lines = std::array<Recordset, 2>;         // [row], DeliveryType and [line]; [package]

    virtual Recordset GetQvrSettings(const Ticket &ticket) = 0;                             // URLList, Randomize

    virtual Recordset NewPrescription(const Ticket &ticket) = 0;                            // [prescription], no rows
    virtual Recordset GetPrescription(const Ticket &ticket, DataRowID row) = 0;
    virtual Recordset GetPrescriptionVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // Neither discontinued nor changed, and no end date before today
    virtual Recordset GetCurrentPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual DataRowID SavePrescription(const Ticket &ticket, const Recordset &prescription) = 0;
    virtual void DiscontinuePrescription(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
    virtual DataRowID ChangeDosage(const Ticket &ticket, const Recordset &prescription, DataRowID changed, int version) = 0;    // a new one
    virtual void SignPrescription(const Ticket &ticket, DataRowID row, int version) = 0;    // prescriptions and sets
    virtual bool IsPrescription(const Ticket &ticket, DataRowID row) = 0;                   // else a set
    virtual Recordset GetDoseChanges(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID row) = 0;      // of the same origin
    virtual Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;        // ATCCode, CancelDataRowID, Text, Comment
    virtual Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;      // the same, Category, DataRowID

    virtual Set NewPrescriptionSet(const Ticket &ticket) = 0;                               // no rows
    virtual Set GetPrescriptionSet(const Ticket &ticket, DataRowID row) = 0;
    virtual Set GetPrescriptionFormVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Lines GetPrescriptionSets(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;    // newest first
    // The lines and packages that are sent, and not deleted, are those of the new version.
    virtual DataRowID SavePrescriptionSet(const Ticket &ticket, const Recordset &set, const Recordset &lines, const Recordset &packages) = 0;
    // DataDate, OwnedBy, DeliveryType, Dosage, Iteration, IterationInterval, IterationIntervalPeriod: the lines written from prescriptions of that
    // origin, the newest first
    virtual Recordset GetFormsOfPrescription(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID origin) = 0;

    // PatientID, Information, AddressID; no row until some were saved
    virtual Recordset GetPatientPrescriptionInfo(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientInfo(const Ticket &ticket, const Recordset &info) = 0;
    // AuthorizationID, WorkPlaceCode, CentralPharmacyList, DelegatePharmacyList; no row for a unit that has none
    virtual Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) = 0;
};

using CoPrescDk = Remote<IPrescDk>;
