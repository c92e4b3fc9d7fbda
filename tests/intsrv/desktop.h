#pragma once
#include "intsrv/hub.h"
#include "shell/link/xmlparty.h"
#include "tests/support/clinic/sampleclinic.h"

// Anna's client, with a casebook in front, and the hub.
class Desktop {
public:
    Desktop()
    {
        connection.Publish(bus::client, {
            {"Execute", "s", "i", [this](const BusCall &call) { commands << call.Text(0); call.Answer(7); }},
            {"ClientCount", "i", "", [this](const BusCall &call) {
                 counts << call.Number(0);
                 if (call.Number(0) < 0)
                     SendState();
             }},
            {"BusyState", "", "b", [](const BusCall &call) { call.Answer(true); }},
        });
        Show(4711);
        connection.Call(bus::hub, bus::mainServer, "Subscribe");
    }
    void Show(int patient)
    {
        party = std::make_unique<TZVParty>();
        session.Open(*party, patient);
    }
    void SendState() { connection.Call(bus::hub, bus::mainServer, "SetState", {TZVXMLParty{party.get(), "IDLE", "IDLE", "anna"}.GetXML()}); }
    QString Text(const char *name) const { return hub.findChild<QLabel *>(name)->text(); }

    SampleClinic clinic;
    SampleSession session{clinic};
    std::unique_ptr<TZVParty> party;
    TMainForm hub{true};
    BusConnection connection;
    QStringList commands;
    QList<int> counts;
};
