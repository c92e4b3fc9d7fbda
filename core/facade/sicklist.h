#pragma once
#include "core/facade/remote.h"

// Swedish certificates; the object answers IDRMsgOut too.
// [sickList] = [row] as in drfacade.h, Type, CertificateVersion, DiagnosisCode, Diagnosis, StartDate25, EndDate25, ... EndDate100, XMLData, Comment
class ISickList {
public:
    static constexpr char remoteName[] = "ISickList";
    virtual ~ISickList() = default;

    virtual Recordset NewSickList(const Ticket &ticket) = 0;            // [sickList], no rows
    virtual DataRowID SaveSickList(const Ticket &ticket, const Recordset &sickList) = 0;
    virtual Recordset GetSickLists(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetSickList(const Ticket &ticket, DataRowID row) = 0;
    virtual void SignSickList(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetSickListVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetLatestSickLists(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
};

using CoSickList = Remote<ISickList>;
