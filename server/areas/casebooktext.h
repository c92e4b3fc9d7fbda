#pragma once
#include "server/server.h"

// A patient's casebook as one clinic tells it to another: an XML text of plain ASCII with the newest version of each record. Users,
// units and terms stand there by name, and files and pictures whole, for their numbers mean something else elsewhere.
struct CaseBookChoice {
    PatientID patient;
    CaseBookID caseBook;
    QList<int> modules;
    bool withPrivate = false;           // with private entries of the caller and the caller's unit; never another unit's, and never drafts
};
QString WriteCaseBook(const Server &server, Call &call, const CaseBookChoice &choice);
QList<DataRowID> ChosenRecords(const Server &server, Call &call, const CaseBookChoice &choice);     // the records that the text would contain
int CountPrivateRecords(const Server &server, Call &call, CaseBookChoice choice);       // the private records that "withPrivate" would add
bool LeavesRecordsOut(const Server &server, Call &call, const CaseBookChoice &choice);      // of modules not chosen, not allowed, or elsewhere; warnings also in another casebook

// Files the records that are not here yet, and what the sender has corrected or discontinued since an earlier copy, in the caller's
// name and with their origin in "ImportedFrom". Without "patient" the records go to the patient with the code number of the text. Number,
// birth date and sex of the text must be the patient's in either case, and without "patient" the name as well. Answers the patient.
PatientID ReadCaseBook(const Server &server, Call &call, const QString &text, CaseBookID caseBook, PatientID patient, const QString &sender,
                       int message);
