#pragma once
#include "core/facade/remote.h"

// What the hub reads to fill templates and to run modules of other makers, and the messages it sends for them.
// [user] and [patient] as in frameset.h
class IIntSrv {
public:
    static constexpr char remoteName[] = "IIntSrv";
    virtual ~IIntSrv() = default;

    virtual Recordset GetExtModule(const Ticket &ticket, int extModule) = 0;                // ClassID, Template
    virtual Recordset GetPatient(const Ticket &ticket, PatientID patient) = 0;              // [patient], MartialStatus, Nationality, Language
    // UnitID, Name, Eid, Address1, Address2, ZipCode, City, State, Country, PhoneNumber, FaxNumber, Email, HomePage
    virtual Recordset GetUnit(const Ticket &ticket, UnitID unit) = 0;
    virtual Recordset GetUser(const Ticket &ticket, AnyUserID user) = 0;                    // [user], PhoneNumber, MobilePhone, Pager, Email

    // The code systems offered (TermID, TermName), and what somebody has of them (TermID, Code)
    virtual Recordset GetPatientCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) = 0;
    virtual Recordset GetUserCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetUserCodes(const Ticket &ticket, AnyUserID user) = 0;
    // AddressType, CareOf, Address1, Address2, ZipCode, City, District, State, Country, CityCode, DistrictCode, StateCode, AddressPhone;
    // one row always, empty without an active address
    virtual Recordset GetPatientActiveAddress(const Ticket &ticket, PatientID patient) = 0;
    virtual Recordset GetUnitCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetUnitCodes(const Ticket &ticket, UnitID unit) = 0;

    // The body is the "Body" element with one document in it; answers the id of the message. Only in the user's own name.
    virtual int SendMessage(const Ticket &ticket, const QString &body, AddressID address, UnitID unit, AnyUserID user) = 0;
};

using CoIntSrv = Remote<IIntSrv>;
