#pragma once
#include "core/base/ids.h"
#include "core/base/moduleid.h"

namespace ModuleDataExchange { class TXMLZRKModuleDataExchange; }

// A record of a casebook that is copied, pasted, sent or attached.
struct TZVDataRowLink {
    CaseBookID caseBookID{-1};
    DataRowID dataRowID{-1};
    PatientID patientID{-1};
    TModuleID moduleID = miNone;
    QString moduleCaption, text;

    void Clear() { *this = {}; }
    bool operator==(const TZVDataRowLink &) const = default;
};

QString GetLinkText(const TZVDataRowLink &link);

class TZVDataRowLinkList : public QList<TZVDataRowLink> {
public:
    QString subject, description;
    TModuleID moduleID = miNone;                        // whose page they come from

    TZVDataRowLink *AddLink() { return &emplaceBack(); }        // the caller fills it at once
    PatientID GetPatient() const;                       // whom all of them are about; -1 of several: the first of twins would pass for the other
};

// Links are copied and sent in the document in which records are.
void WriteLinks(const ModuleDataExchange::TXMLZRKModuleDataExchange &document, const TZVDataRowLinkList &links);
TZVDataRowLinkList ReadLinks(const ModuleDataExchange::TXMLZRKModuleDataExchange &document);
TZVDataRowLinkList CopiedLinks();                       // to the records that the user copied last, or their links
