#pragma once
#include "core/facade/remote.h"
#include "core/session/party.h"

// Calls an operation of the session's server, with its ticket: Ask(&IEditPatient::GetPatient, id).
template<class Interface, class Answer, class... Takes>
Answer Ask(Answer (Interface::*operation)(const Ticket &, Takes...), std::type_identity_t<Takes>... arguments)
{
    const TZVFrameData &session = *FrameData();
    return (*Remote<Interface>::CreateRemote(session.host).*operation)(session.ticket, std::forward<Takes>(arguments)...);
}

// The same about the party's patient in its casebook: AskOfPatient(*GetParty(), &IWarning::GetLatestWarnings, limit).
template<class Interface, class Answer, class... Takes>
Answer AskOfPatient(const TZVParty &party, Answer (Interface::*operation)(const Ticket &, PatientID, CaseBookID, Takes...),
                    std::type_identity_t<Takes>... arguments)
{
    return Ask(operation, party.GetPatient().patientID, party.GetCaseBookID(), std::forward<Takes>(arguments)...);
}
