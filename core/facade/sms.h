#pragma once
#include "core/facade/remote.h"

// The text messages of the session's unit, with PatientName, CodeNumber, CodeNumberType and BirthDate of whom they concern.
class ISMS {
public:
    static constexpr char remoteName[] = "ISMS";
    virtual ~ISMS() = default;
    enum Sending { Keep = 0, Send = -1 };
    static constexpr int longestText = 210;

    virtual Recordset NewSMS(const Ticket &ticket) = 0;
    virtual Recordset GetSMS(const Ticket &ticket, const QString &id) = 0;
    virtual Recordset GetSMSList(const Ticket &ticket, int limit) = 0;                          // the latest; 0: all
    virtual Recordset GetPatientSMSList(const Ticket &ticket, PatientID patient, int limit) = 0;
    // New, changed and deleted rows. With erNoAddressForSMS they are stored, but not sent.
    virtual void SaveSMS(const Ticket &ticket, const Recordset &rows, int sending) = 0;
    virtual Recordset GetSMSListByDate(const Ticket &ticket, DateTime from, DateTime to) = 0;   // both included
};

using CoSMS = Remote<ISMS>;
