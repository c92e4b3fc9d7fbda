#pragma once
#include "core/facade/remote.h"

// An order travels as: [row] with Priority, ReferredBy, ReplyTo, RequestedSampleTime, ToBeWatched, Tag, Anamnesis, Comment and
// ReferralComment; analyses; additional information; laboratory; medication; copy receivers.
// A result as: [row] with OrderDataRowID, LID, Status, Priority, ReferredBy, Anamnesis, Comment and ObserversComment; samples; analyses;
// and the same last three. The rows below have all columns of their tables; those that come without their number get the next one.
using LabRows = std::array<Recordset, 6>;

// Analysis, Specimen, SpecimenCode, Unit, ExternalCode, Cost, ResultOnly, InfoURL, Description
// Analysis, Location, Code
// Analysis, TermID, TermName
// GroupID, Name, Active, OrderGroup, ResultGroup, Description
// GroupID, Analysis
// InfoTypeID, Name, Code, InfoType, LimitLow, LimitHigh, LimitUnit, Items
// Analysis, InfoTypeID
using LabCatalogRows = std::array<Recordset, 7>;

constexpr int commonLabCatalog = -111;                  // serves the laboratories that have none of their own
inline const QString labEndStatuses = ",CO,ACO,X,";     // an order with such a result is no longer waited for

// "P-Glucose" and "dU-Glucose" tell what was taken. Many laboratories name both "Glucose", and then that of urine must not pass for that of plasma;
// nor "HSV-PCR" of a lip for that of the spinal fluid. What has no unit was found at one place: in one of two moles, in the blood of one arm.
inline QString UntoldSample(const QString &analysis, const QString &specimen, const QString &location, const QString &unit)
{
    static const QRegularExpression told("^\\s*[a-z]*(B|P|S|U|F|Csv|Pt)-");
    return ((told.match(analysis).hasMatch() ? QString() : specimen.trimmed()) + ' ' + (unit.trimmed().isEmpty() ? location : QString())).trimmed();
}

// Orders to laboratories and their results. The object answers IDRMsgOut too.
// [who] = PatientName, CodeNumber, CodeNumberType, BirthDate
class ILab {
public:
    static constexpr char remoteName[] = "ILab";
    virtual ~ILab() = default;

    virtual LabRows NewLabOrder(const Ticket &ticket) = 0;                                                  // no rows
    virtual LabRows GetLabOrder(const Ticket &ticket, DataRowID row) = 0;
    virtual LabRows GetLabOrderVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual DataRowID SaveLabOrder(const Ticket &ticket, const LabRows &order) = 0;
    virtual Recordset GetLabOrders(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // the head, AddressName, ResultCount

    virtual LabRows GetLabResult(const Ticket &ticket) = 0;                                                 // no rows
    virtual LabRows GetLabResultById(const Ticket &ticket, DataRowID row) = 0;
    virtual LabRows GetLabResultVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual DataRowID SaveLabResult(const Ticket &ticket, const LabRows &result) = 0;
    // A row for each sample: the head, AddressName, GroupID, SampleTime, ReportedTime, Specimen, Location, GroupComment, PathologicalResult.
    // By Moment and then Place the newest values of a day come last, also where some have no time.
    virtual Recordset GetLabResultList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // GroupID, Analysis, Result, Unit, Range, Pathological, Status, ExternalCode, AnalysisComment, ResultExtID, ResultText
    virtual Recordset GetResultAnalyses(const Ticket &ticket, DataRowID row) = 0;

    virtual LabRows GetLabRecord(const Ticket &ticket, DataRowID row, int version) = 0;                     // an order or a result
    virtual bool IsLabResult(const Ticket &ticket, DataRowID row) = 0;
    virtual void SignDataRow(const Ticket &ticket, DataRowID row, int version) = 0;                         // an order or a result
    virtual void SignVersion(const Ticket &ticket, DataRowID row, int version) = 0;                         // the same
    virtual void LinkResultToOrder(const Ticket &ticket, DataRowID order, DataRowID result) = 0;            // order 0: to none
    virtual Recordset GetResultOrder(const Ticket &ticket, DataRowID result) = 0;                           // OrderDataRowID; no row without one
    virtual Recordset GetOrderResults(const Ticket &ticket, DataRowID order) = 0;                           // DataRowID; oldest first
    virtual bool RemoveFromWatch(const Ticket &ticket, DataRowID order, int version, bool toBeWatched) = 0;

    virtual Recordset GetLabs(const Ticket &ticket, UnitID unit) = 0;           // AddressID, Name, ShownName, EID, SendEnabled, Address1, Address2, ZipCode, City
    virtual Recordset GetLabCatalogs(const Ticket &ticket, AddressID lab) = 0;                              // CatID, Name
    virtual bool CheckLabEID(const Ticket &ticket, const QString &eid) = 0;                                 // orders can be sent there
    virtual LabCatalogRows GetLabCatalog(const Ticket &ticket, int catalog) = 0;
    virtual Recordset GetLabUsers(const Ticket &ticket, UnitID unit, CaseBookID caseBook) = 0;              // UserID, Name, Active
    // Category, Text, Comment, Since of the current ones
    virtual Recordset GetPatientAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &categories) = 0;

    // Newest first. DataDate, Priority, IsResult, AddressName, Address1
    virtual Recordset GetRecentLabEvents(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
    // SampleTime, Analysis, Result, Unit, Pathological, ResultExtID
    virtual Recordset GetRecentLabResults(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;

    // [row], [who], AddressID, AddressName, Priority, RequestedSampleTime, ReferredBy and ReplyTo (here user ids), ResultStatus: that of the
    // newest result, null without one
    virtual Recordset GetOrderWatchList(const Ticket &ticket, UnitID unit, const QString &endStatuses) = 0;
    virtual Recordset GetUnitOpenOrders(const Ticket &ticket, UnitID unit, const QString &endStatuses) = 0;         // UserID, ResultStatus
    // The head, [who], UserID, AddressID, AddressName, PathologicalResult. The last day counts whole, and what nobody has signed is there whatever its day.
    virtual Recordset GetResultWatchList(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) = 0;
};

using CoLab = Remote<ILab>;
