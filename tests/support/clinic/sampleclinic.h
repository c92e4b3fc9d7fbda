#pragma once
#include "core/session/party.h"
#include "core/session/settings.h"
#include "core/session/userrights.h"
#include "server/session.h"
#include "tests/support/clinic/storecopy.h"

// The application server with a fresh copy of a filled clinic behind it, as host "localhost". The clock stands at Saturday 2024-06-15, 8:05.
class SampleClinic {
public:
    explicit SampleClinic(const std::function<void(Server &server)> &more = {});     // record classes and tables of the test's own
    ~SampleClinic();

    Server server;
    StoreCopy copy;
    Store &store;

    // Sessions without a password: Login("anna"), at the user's first unit unless one is named.
    Ticket Login(const QString &name, int unit = 0);
    Ticket Open(int user = 12, int unit = 3);

    // What stands in the store, and how to change it behind everybody's back.
    QVariant Value(const QString &select, const SqlValues &values = {});
    int Run(const QString &statement, const SqlValues &values = {});

    // Records of any class by its number (20: diagnoses), saved and read as Anna would at the northern unit.
    DataRowID Add(int recordClass, const QVariantMap &fields, int patient = 4711, int casebook = 7);
    Recordset Load(int recordClass, DataRowID row);
};

// The client after a login: FrameData(), the user's rights and his settings, all from the server.
//     SampleClinic clinic;
//     SampleSession session(clinic, "karin");
//     TZVParty party;
//     session.Open(party, 514, 7);         // whose records a frame shows, as its container hands it in
class SampleSession : public TZVFrameData {
public:
    explicit SampleSession(SampleClinic &clinic, const QString &login = "anna", int unit = 0);
    void Open(TZVParty &party, int patient = 4711, int casebook = 7);

    TZVUserRights rights;
};

int ErrorOf(const std::function<void()> &work);         // the number of the server error that it throws, or -1
