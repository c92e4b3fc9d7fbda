#pragma once
#include "server/server.h"

// A patient's casebook as one clinic tells it to another: an XML text of plain ASCII with the newest version of each record. Users,
// units and terms stand there by name, and files and pictures whole, for their numbers mean something else elsewhere.
struct CaseBookChoice {
    PatientID patient;
    CaseBookID caseBook;
    QList<int> modules;
    bool withPrivate = false;           // those of the caller and his unit; never another unit's, and never a draft
};
QString WriteCaseBook(const Server &server, Call &call, const CaseBookChoice &choice);
QList<DataRowID> ChosenRecords(const Server &server, Call &call, const CaseBookChoice &choice);     // that the text would hold
int CountPrivateRecords(const Server &server, Call &call, CaseBookChoice choice);       // that "withPrivate" would add
bool LeavesRecordsOut(const Server &server, Call &call, const CaseBookChoice &choice);      // of modules that are not chosen, or not the caller's

// Files the records that are not here yet, and what the sender has corrected or discontinued since an earlier copy, in the caller's
// name and with their origin in "ImportedFrom". Without a patient it is the one with the text's code number; number, birth date and
// sex must be his in either case. Answers who it was.
PatientID ReadCaseBook(const Server &server, Call &call, const QString &text, CaseBookID caseBook, PatientID patient, const QString &sender);
