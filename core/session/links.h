#pragma once
#include "core/base/ids.h"
#include "core/base/moduleid.h"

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

class TZVDataRowLinkList {
public:
    QString subject, description;
    QString moduleName;                                 // of the data module that filled it

    int Count() const { return int(links_.size()); }
    TZVDataRowLink *GetLink(int index) { return links_.at(size_t(index)).get(); }
    const TZVDataRowLink *GetLink(int index) const { return links_.at(size_t(index)).get(); }
    TZVDataRowLink *AddLink();                          // the caller fills it; whoever shows the list reads it later
    void Clear();                                       // texts too

private:
    std::vector<std::unique_ptr<TZVDataRowLink>> links_;
};
