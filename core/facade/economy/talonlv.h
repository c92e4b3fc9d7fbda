#pragma once
#include "core/facade/remote.h"

// Latvian outpatient coupons, named by their GUIDs.
// [listed] = TalonID, Version, JournalTypeID, OwnedBy, StartDate, EndDate, DiagnoseCode, Comment, Status, Created, CreatedBy,
//            PatientID, PatientName, CodeNumber, CodeNumberType, BirthDate; the latest start first.
class ITalonLv {
public:
    static constexpr char remoteName[] = "ITalonLv";
    virtual ~ITalonLv() = default;

    // All columns of the Talon; manipulations [Code, Count]; patient groups [Code]; further diagnoses [Code, Name, Complication]
    using Rows = std::array<Recordset, 4>;

    virtual Rows NewTalon(const Ticket &ticket) = 0;                    // one new row, and none below it
    virtual Rows GetTalonVersion(const Ticket &ticket, const QString &talon, int version, UnitID unit) = 0;
    virtual Recordset GetPatientTalons(const Ticket &ticket, UnitID unit, PatientID patient) = 0;       // [listed]
    // The serial number starts the count of the unit's series, and is not used once there is one; 0 then gives erNumberNotStated.
    virtual QString SaveTalon(const Ticket &ticket, const Recordset &talon, const Recordset &manipulations, const Recordset &groups,
                              const Recordset &diagnoses, int serialNumber) = 0;
    virtual void DeleteTalon(const Ticket &ticket, const QString &talon) = 0;
    virtual Rows GetTalon(const Ticket &ticket, const QString &talon, UnitID unit) = 0;
    // No row or one: PatientID, PayerCode, InsurerCode, DistrictCode, PatientGroup, AtvkCode
    virtual Recordset GetPatientAttributes(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientAttributes(const Ticket &ticket, const Recordset &attributes) = 0;
    virtual Recordset GetCurrentTalons(const Ticket &ticket, UnitID unit) = 0;                          // [listed]; those not reported
    // The Talons in the order of the list; their manipulations, groups and further diagnoses with TalonID; PatientID, Name, Sex, CodeNumber
    virtual std::array<Recordset, 5> GetTalonReportData(const Ticket &ticket, const QStringList &talons) = 0;
    // The message is the one of SendReport, which may still be canceled or refused; 0 for a file.
    virtual void MarkTalonsReported(const Ticket &ticket, const QStringList &talons, int message) = 0;
    // MsgOutID, HasLeft of each report with the Talon that has left or still waits; not of those that were called back or refused
    virtual Recordset GetTalonReports(const Ticket &ticket, const QString &talon) = 0;
    virtual void CloseTalons(const Ticket &ticket, const QStringList &talons) = 0;                      // today, or on their last possible day
    virtual Recordset GetSentTalons(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) = 0; // [listed]; both days count
    virtual int SendReport(const Ticket &ticket, const QString &base64, AddressID address, AnyUserID sender) = 0;       // the number of its message
    virtual Recordset GetTalonVersions(const Ticket &ticket, const QString &talon) = 0;                 // Version, CreatedBy, Created
    virtual Recordset GetReportSettings(const Ticket &ticket) = 0;      // no row or one: ReportUserCodeSys, ReportUnitCodeSys of the session's unit
    virtual void SaveReportSettings(const Ticket &ticket, const Recordset &settings) = 0;
    virtual std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;
};

using CoTalonLv = Remote<ITalonLv>;

constexpr int longestTalonDays = 30;    // an episode that is open for longer is overdue, and is closed on that day
