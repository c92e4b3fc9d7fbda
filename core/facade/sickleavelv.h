#pragma once
#include "core/facade/remote.h"

// Latvian sheets. [sheet] = [row] as in drfacade.h and the columns of the class; the server gives Sequence, SequenceYear and EmployerName.
class ISickLeaveLv {
public:
    static constexpr char remoteName[] = "ISickLeaveLv";
    virtual ~ISickLeaveLv() = default;

    virtual Recordset NewSickLeave(const Ticket &ticket) = 0;           // [sheet], no rows
    // One sheet; a new one is stored for each of the employers, all or none. A new one with Extension names the sheet that it extends,
    // which must be the last of its chain and still open.
    // The number starts the unit's series of this year, which 0 cannot (erSequenceNotStated); once there is one, only 0 is taken.
    virtual QList<DataRowID> SaveSickLeave(const Ticket &ticket, const Recordset &sheet, const QList<int> &employers, DataRowID extended,
                                           int sequence) = 0;
    virtual Recordset GetSickLeave(const Ticket &ticket, DataRowID row) = 0;
    virtual Recordset GetSickLeaveVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetSickLeaves(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual void SignSickLeave(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetLatestSickLeaves(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
    virtual Recordset GetSickLeaveChain(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID origin) = 0;
    // [sheet], PatientName, CodeNumber, CodeNumberType, BirthDate, AgeInYears, CareOf, Address1, Address2, ZipCode, City; deleted ones too.
    // Created is when it was first stored, and lies on or between the two days.
    virtual Recordset GetUserSickLeaves(const Ticket &ticket, UnitID unit, AnyUserID user, DateTime from, DateTime to, bool wholeUnit) = 0;
    virtual std::array<Recordset, 2> GetDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;
    virtual Recordset GetRelatives(const Ticket &ticket, PatientID patient) = 0;        // these two as those of IEditPatient
    virtual Recordset GetEmployers(const Ticket &ticket, PatientID patient) = 0;
};

using CoSickLeaveLv = Remote<ISickLeaveLv>;
