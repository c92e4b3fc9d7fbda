#pragma once
#include "core/facade/intsrv.h"

// What one template asks the application server for. Each record and list is read once, however many tags need it.
class TZVIntSrvFacade {
public:
    TZVIntSrvFacade(const Ticket &ticket, const QString &host) : ticket_(ticket), host_(host) {}

    Recordset GetPatientRecord(PatientID patient);
    Recordset GetPatientActiveAddress(PatientID patient);
    Recordset GetUserRecord(AnyUserID user);
    Recordset GetUnitRecord(UnitID unit);

    // Somebody's code in a system such as "EAN"; empty when he has none.
    QString GetPatientCode(const QString &system, PatientID patient);
    QString GetUserCode(const QString &system, AnyUserID user);
    QString GetUnitCode(const QString &system, UnitID unit);

private:
    Recordset Once(const char *what, int id, const std::function<Recordset(IIntSrv &server)> &read);

    const Ticket ticket_;
    const QString host_;
    std::map<std::pair<std::string_view, int>, Recordset> read_;
};
