#pragma once
#include "core/facade/remote.h"

// Reports of other makers, and the queries that come with them. The server runs no other queries.
class IReportPlugin {
public:
    static constexpr char remoteName[] = "IReportPlugin";
    virtual ~IReportPlugin() = default;

    virtual Recordset GetReports(const Ticket &ticket) = 0;                                 // PluginReportID, Name, Description
    virtual Recordset GetReport(const Ticket &ticket, const QString &pluginReport) = 0;     // PluginReportID, Name, RunParam, DLL
    // The parameters are lines of a name, "=" and a value; the answer has the fields of the query.
    virtual Recordset ExecuteQuery(const Ticket &ticket, const QString &pluginReport, const QString &query, const QString &parameters) = 0;
    virtual Recordset GetTestPatients(const Ticket &ticket) = 0;                            // PatientID, Name, Sex, CodeNumberType, CodeNumber, BirthDate
    virtual int AddTestPatient(const Ticket &ticket, PatientID patient) = 0;                // the number of rows, as the next one
    virtual int DeleteTestPatient(const Ticket &ticket, PatientID patient) = 0;
    virtual void SaveCustomSetting(const Ticket &ticket, const QString &pluginReport, const QVariant &setting) = 0;
};

using CoReportPlugin = Remote<IReportPlugin>;
