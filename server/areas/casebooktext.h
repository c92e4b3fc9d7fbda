#pragma once
#include "server/server.h"

// A patient's casebook as one clinic tells it to another: an XML text of plain ASCII with the newest version of each record. Users,
// units and terms stand there by name, for their numbers mean something else elsewhere.
QString WriteCaseBook(const Server &server, Call &call, PatientID patient, CaseBookID caseBook, const QList<int> &modules);      // what the caller may see

// Files the records as unsigned ones of the caller. Without a patient it is the one with the text's code number. Answers who it was.
PatientID ReadCaseBook(const Server &server, Call &call, const QString &text, CaseBookID caseBook, PatientID patient);
