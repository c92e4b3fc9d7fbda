#pragma once
#include "core/facade/remote.h"

// What a document waits for first: "RowType" of the status list and its counts.
enum TDocStatusType : int { dsToEvaluate = 1, dsToConfirm, dsToAnswer, dsNotConfirmed, dsNotAnswered };

// Documents that somebody has to follow up.
class IDocWatch {
public:
    static constexpr char remoteName[] = "IDocWatch";
    virtual ~IDocWatch() = default;

    // As IDocument::GetDocumentInfo. The right to documents is enough, too, since the preview of their list calls this.
    virtual std::array<Recordset, 5> GetDocumentTracking(const Ticket &ticket, DataRowID row) = 0;

    // Lists have the common fields of a record, PatientName, CodeNumber, CodeNumberType, BirthDate, DocName, Direction, Type, AddressName,
    // PersonName, and of the tracking UserID, WatchFrom, DoneBefore, Comment. The limit cuts off what is least urgent.
    virtual Recordset GetTrackedForUser(const Ticket &ticket, UnitID unit, int limit, UserID tracker) = 0;
    virtual Recordset GetTrackedAll(const Ticket &ticket, UnitID unit, int limit) = 0;
    virtual Recordset GetTrackedUnassigned(const Ticket &ticket, UnitID unit, int limit) = 0;
    virtual Recordset GetTrackers(const Ticket &ticket, UnitID unit) = 0;               // UserID, Name
    virtual void SignDocument(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetDocumentsToSign(const Ticket &ticket) = 0;
    virtual Recordset GetDocumentsToCountersign(const Ticket &ticket) = 0;
    virtual Recordset GetDocumentsToSignForOthers(const Ticket &ticket) = 0;
    virtual Recordset GetTrackingCounts(const Ticket &ticket, UnitID unit) = 0;         // Direction, WatchFromCount, DoneBeforeCount
    virtual Recordset GetSignCounts(const Ticket &ticket) = 0;                          // Direction, SignCount
    // What is still to be evaluated, confirmed or answered; with OwnedByUserID, VPrio and the marks. The two numbers are 0.
    virtual Recordset GetStatusList(const Ticket &ticket, UnitID unit, int, int) = 0;
    virtual Recordset GetStatusCounts(const Ticket &ticket, UnitID unit) = 0;           // RowType, AllCount, MyCount
};

using CoDocWatch = Remote<IDocWatch>;
