#pragma once
#include "core/facade/remote.h"

// A child's centre, its admission to child health care and the places where it is cared for. The keys are GUIDs. All three kinds have
// Version, PatientID, CreatedBy, Created, StartDate, EndDate and Deleted, and besides:
//   registration  CCItemID, ChildCareCentralID, PersonID, Comment, ChildCareCentralName, City
//   admission     CCAdmittedID, SchoolAddressID, AdmitComment, NeonatalperionUA, NeonatalWard, OAERightEarUA, OAELeftEarUA, AdoptedChild,
//                 FosterChild, ChildInOrder, PKUDate
//   period        CCChildCareID, AddressID, Name, Address1, Address2, ZipCode, City, PhoneNumber, Comment, ChildCareName, and
//                 ChildCareName with Address1, Address2, ZipCode and City behind it
// Lists leave deleted rows out; those of a patient come newest first. "New..." gives no rows, "...Versions" Version, CreatedBy, Created.
class IChildCare {
public:
    static constexpr char remoteName[] = "IChildCare";
    virtual ~IChildCare() = default;

    virtual Recordset NewCentreRegistration(const Ticket &ticket) = 0;
    virtual Recordset GetCentreRegistration(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetCentreRegistrationVersion(const Ticket &ticket, const QString &id, int version) = 0;
    virtual Recordset GetCentreRegistrationVersions(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetPatientCentreRegistrations(const Ticket &ticket, PatientID patient) = 0;
    virtual QString SaveCentreRegistration(const Ticket &ticket, const Recordset &registration) = 0;    // erRegistrationsOverlap, erStartAfterEnd
    virtual void DeleteChildCareCentreRegistration(const Ticket &ticket, const QString &id, int version) = 0;
    virtual void ChangeResponsible(const Ticket &ticket, int person, const QStringList &ids) = 0;       // 0: nobody

    // The registrations that hold on that day, by name, with Name, Sex, CodeNumberType, CodeNumber, BirthDate, DoubleReg and UserStr
    // (the name of the responsible and a blank). Person 0 gives those without a responsible.
    virtual Recordset GetCentreChildren(const Ticket &ticket, AddressID centre, DateTime date) = 0;
    virtual Recordset GetResponsibleChildren(const Ticket &ticket, int person, AddressID centre, DateTime date) = 0;
    virtual Recordset GetCentreResponsibles(const Ticket &ticket, AddressID centre) = 0;                // PersonID, Name, Active
    virtual Recordset GetChildDetails(const Ticket &ticket, PatientID patient) = 0;

    virtual Recordset NewAdmission(const Ticket &ticket) = 0;
    virtual Recordset GetAdmission(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetAdmissionVersion(const Ticket &ticket, const QString &id, int version) = 0;
    virtual Recordset GetAdmissionVersions(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetPatientAdmissions(const Ticket &ticket, PatientID patient) = 0;
    virtual QString SaveAdmission(const Ticket &ticket, const Recordset &admission) = 0;                // erRegistrationsOverlap
    virtual void DeleteAdmission(const Ticket &ticket, const QString &id, int version) = 0;

    virtual Recordset NewChildCarePeriod(const Ticket &ticket) = 0;
    virtual Recordset GetChildCarePeriod(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetChildCarePeriodVersion(const Ticket &ticket, const QString &id, int version) = 0;
    virtual Recordset GetChildCarePeriodVersions(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetPatientChildCarePeriods(const Ticket &ticket, PatientID patient) = 0;
    virtual QString SaveChildCarePeriod(const Ticket &ticket, const Recordset &period) = 0;
    virtual void DeleteChildCarePeriod(const Ticket &ticket, const QString &id, int version) = 0;

    // AddressID, Name, Active (of schools: SchoolActive), Address1, ZipCode, City. Not active: closed, but a record still names it.
    virtual Recordset GetAllCentres(const Ticket &ticket) = 0;
    virtual Recordset GetUnitCentres(const Ticket &ticket, UnitID unit) = 0;                            // no rows: it uses all
    virtual Recordset GetAllChildCarePlaces(const Ticket &ticket) = 0;
    virtual Recordset GetAllSchools(const Ticket &ticket) = 0;
    virtual Recordset GetSchool(const Ticket &ticket, AddressID school) = 0;
    // For administrators
    virtual void SetCentreActive(const Ticket &ticket, AddressID address, bool active) = 0;
    virtual void SetChildCarePlaceActive(const Ticket &ticket, AddressID address, bool active) = 0;
    virtual void SetSchoolActive(const Ticket &ticket, AddressID address, bool active) = 0;
};

using CoChildCare = Remote<IChildCare>;
