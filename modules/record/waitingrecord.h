#pragma once
#include "frames/rowfilters.h"
#include "modules/record/datarow.h"

// A record of any module, as the lists of "My work" know it.
struct WaitingRecord : DataRow, PatientOfRow {
    int module = 0;
    QString caseBookName;
    DateTime created;
    UserDataID createdBy;

    static constexpr auto CommonFields() { return std::tuple_cat(DataRow::CommonFields(), PatientFields()); }
    static constexpr auto Fields()
    {
        using W = WaitingRecord;
        return std::tuple{Field{"ModuleID", &W::module}, Field{"JournalTypeName", &W::caseBookName}, Field{"Created", &W::created}, Field{"CreatedBy", &W::createdBy}};
    }
};
