#pragma once
#include "core/session/datarows.h"
#include "tests/support/clinic/sampleclinic.h"

// Anna Berg at Norra enheten has the casebook "Allmän" of Karl Persson open. It can hold findings: records with Name and Comment.
class OpenCaseBook {
public:
    explicit OpenCaseBook(const std::function<void(Server &server)> &more = {});

    SampleClinic clinic;
    SampleSession session;
    TZVParty party;
    TZVDRFacade findings;

    DataRowID AddFinding(const QString &name, DateTime date, bool isSigned = false);
    void ChangeFinding(DataRowID id, const QString &name);          // a new version
};
