#pragma once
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
};

int ErrorOf(const std::function<void()> &work);         // the number of the server error that it throws, or -1
