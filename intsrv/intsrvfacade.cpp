#include "intsrv/intsrvfacade.h"

namespace {
// Short names are in use, but "EAN" must not find "EAN gammal" when there is an "EAN".
QString FindCode(const QString &system, Recordset systems, Recordset codes)
{
    if (system.isEmpty())
        return {};
    if (!systems.Locate("TermName", system))
        for (systems.First(); !systems.Eof() && !systems.Text("TermName").startsWith(system, Qt::CaseInsensitive);)
            systems.Next();
    return !systems.Eof() && codes.Locate("TermID", systems.Int("TermID")) ? codes.Text("Code") : QString();
}
}

Recordset TZVIntSrvFacade::Once(const char *what, int id, const std::function<Recordset(IIntSrv &server)> &read)
{
    const auto key = std::pair(std::string_view(what), id);
    if (!read_.contains(key))
        read_[key] = read(*CoIntSrv::CreateRemote(host_));
    return read_[key];
}

Recordset TZVIntSrvFacade::GetPatientRecord(PatientID patient)
{
    return Once("patient", patient.value, [&](IIntSrv &server) { return server.GetPatient(ticket_, patient); });
}

Recordset TZVIntSrvFacade::GetPatientActiveAddress(PatientID patient)
{
    return Once("address", patient.value, [&](IIntSrv &server) { return server.GetPatientActiveAddress(ticket_, patient); });
}

Recordset TZVIntSrvFacade::GetUserRecord(AnyUserID user)
{
    return Once("user", user.value, [&](IIntSrv &server) { return server.GetUser(ticket_, user); });
}

Recordset TZVIntSrvFacade::GetUnitRecord(UnitID unit)
{
    return Once("unit", unit.value, [&](IIntSrv &server) { return server.GetUnit(ticket_, unit); });
}

QString TZVIntSrvFacade::GetPatientCode(const QString &system, PatientID patient)
{
    return FindCode(system, Once("patient systems", 0, [&](IIntSrv &server) { return server.GetPatientCodeTerms(ticket_); }),
                    Once("patient codes", patient.value, [&](IIntSrv &server) { return server.GetPatientCodes(ticket_, patient); }));
}

QString TZVIntSrvFacade::GetUserCode(const QString &system, AnyUserID user)
{
    return FindCode(system, Once("user systems", 0, [&](IIntSrv &server) { return server.GetUserCodeTerms(ticket_); }),
                    Once("user codes", user.value, [&](IIntSrv &server) { return server.GetUserCodes(ticket_, user); }));
}

QString TZVIntSrvFacade::GetUnitCode(const QString &system, UnitID unit)
{
    return FindCode(system, Once("unit systems", 0, [&](IIntSrv &server) { return server.GetUnitCodeTerms(ticket_); }),
                    Once("unit codes", unit.value, [&](IIntSrv &server) { return server.GetUnitCodes(ticket_, unit); }));
}
