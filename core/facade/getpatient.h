#pragma once
#include "core/facade/remote.h"

// [found] = PatientID, Name, Sex, CodeNumberType, CodeNumber, BirthDate, DoubleReg, TotalNumberOfPatients (all matches, whatever the limit),
// MainPatientID (one for all registrations of a person)
class IGetPatient {
public:
    static constexpr char remoteName[] = "IGetPatient";
    virtual ~IGetPatient() = default;

    virtual Recordset GetUnits(const Ticket &ticket) = 0;                                   // UnitID, Name; those of the user
    virtual Recordset GetPatientJournalTypes(const Ticket &ticket, UnitID unit) = 0;        // JournalTypeID, Name, AccessType
    virtual Recordset GetCodeNumberTypes(const Ticket &ticket) = 0;                         // Name, SearchOnly, Definition
    virtual Recordset FindPatientByCodeNumber(const Ticket &ticket, const QString &codeNumber) = 0;             // [found]
    virtual Recordset FindPatientsByCodeNumberHistory(const Ticket &ticket, const QString &codeNumber) = 0;     // [found]: earlier holders
    virtual Recordset FindPatientsByBirthDate(const Ticket &ticket, DateTime birthDate) = 0;                    // [found]
    // "Holm, P": names that begin so; "Holm P" also finds "Holm, Per". An empty name or date does not narrow. A limit of 0 means all.
    virtual Recordset SearchPatients(const Ticket &ticket, const QString &name, DateTime birthDate, int limit) = 0;     // [found]
    virtual Recordset GetRecentPatients(const Ticket &ticket, int limit, UnitID unit) = 0;  // [found], Created; newest first
    virtual void AddRecentPatient(const Ticket &ticket, PatientID patient, UnitID unit) = 0;
    // Whether the patient is surely whom a message or another system names, and if not, [found]: the others who may be meant, each by the main registration.
    // "registeredAs" when that one has a registration of his own here.
    virtual std::pair<bool, Recordset> IsPatientNamed(const Ticket &ticket, const QString &name, const QString &codeNumber, DateTime birthDate, const QString &sex,
                                                      PatientID registeredAs, PatientID patient) = 0;
    virtual bool IsOnlineRegisterEnabled(const Ticket &ticket) = 0;
    virtual QString GetOnlineRegisterPatient(const Ticket &ticket, const QString &codeNumber) = 0;      // XML; empty when unknown there
};

using CoGetPatient = Remote<IGetPatient>;
