#pragma once
#include "core/facade/remote.h"

// Printouts, the forms of documents, and what every printout can tell of patient, users, unit and address.
// [definition] = ReportDefID, ReportName, Name, Active, Modified, Template, RowVersion
// [form] = DocFormID, FormName, Active, Modified, Form, RowVersion
// [user] and [patient] as in frameset.h
class IReport {
public:
    static constexpr char remoteName[] = "IReport";
    virtual ~IReport() = default;

    // Callers do not agree on capitals: "Summary_card1" finds "Summary_Card1".
    virtual Recordset GetReportItem(const Ticket &ticket, const QString &reportName) = 0;   // ReportName, PatientPipe, CareliablePipe, UserPipe, UnitPipe
    virtual Recordset GetReportDefs(const Ticket &ticket, const QString &reportName) = 0;   // ReportDefID, Name, Active, Modified
    virtual Recordset GetReportDef(const Ticket &ticket, int reportDef) = 0;                // [definition]
    virtual Recordset NewReportDef(const Ticket &ticket) = 0;                               // [definition], no rows
    virtual void SaveReportDef(const Ticket &ticket, const Recordset &definition) = 0;      // for system administrators; sets Modified
    // PluginReportID, TemplateName, Template, Modified; a name that a known report does not have yet gives a row with an empty template
    virtual Recordset GetReportDefByGUID(const Ticket &ticket, const QString &pluginReport, const QString &templateName) = 0;
    virtual void SaveReportDefByGUID(const Ticket &ticket, const Recordset &definition) = 0;

    virtual Recordset GetForms(const Ticket &ticket) = 0;                                   // DocFormID, FormName, Active, Modified
    virtual Recordset GetForm(const Ticket &ticket, int form) = 0;                          // [form]
    virtual Recordset NewForm(const Ticket &ticket) = 0;                                    // [form], no rows
    virtual void SaveForm(const Ticket &ticket, const Recordset &form) = 0;                 // error 1 when a form to delete is used by documents

    // [patient], MartialStatus, Nationality, Language; FirstName, SurName, DisplayCodeNumber and Identity are empty, the client fills them
    virtual Recordset GetPatient(const Ticket &ticket, PatientID patient) = 0;
    // AddressType, CareOf, Address1, Address2, ZipCode, City, District, State, Country, CityCode, DistrictCode, StateCode, AddressPhone
    virtual Recordset GetPatientAddress(const Ticket &ticket, PatientID patient) = 0;       // the active one
    // DataRowID, DataDate, Text, ATCCode, ATCCodeDesc, Comment; those in force
    virtual Recordset GetPatientWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetPatientAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // the same and Category
    virtual Recordset GetPatientSchoolAttendance(const Ticket &ticket, PatientID patient) = 0;      // [attendance] of classadmin.h, all years
    virtual Recordset GetUser(const Ticket &ticket, AnyUserID user) = 0;                    // [user], PhoneNumber, MobilePhone, Pager, Email
    // UnitID, Name, Eid, Address1, Address2, ZipCode, City, State, Country, PhoneNumber, FaxNumber, Email, HomePage
    virtual Recordset GetUnit(const Ticket &ticket, UnitID unit) = 0;

    // The code systems offered (TermID, TermName), and what somebody or something has of them (TermID, Code)
    virtual Recordset GetPatientCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetUserCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetUnitCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetAddressCodeTerms(const Ticket &ticket) = 0;
    virtual Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) = 0;
    virtual Recordset GetUserCodes(const Ticket &ticket, AnyUserID user) = 0;
    virtual Recordset GetUnitCodes(const Ticket &ticket, UnitID unit) = 0;
    virtual Recordset GetAddressCodes(const Ticket &ticket, AddressID address) = 0;
};

using CoReport = Remote<IReport>;
