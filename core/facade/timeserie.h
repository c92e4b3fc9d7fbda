#pragma once
#include "core/facade/remote.h"

// "Type" of a value
enum TTimeSerieType : int { tsLab = 1, tsMeasurement, tsLength, tsWeight, tsHead, tsBMI, tsKeyword };

// The values that other modules have recorded, over time: GroupID, RowID, DataRowID, JournalTypeID, Private, Item, Type, Value, Unit,
// Range, ItemDate, ItemExt, Pathological, ItemComment, Moment (the latest of a day is its newest value); of lab results also PatientID. The whole day "to"
// counts; without "from" there is no limit.
class ITimeSerie {
public:
    static constexpr char remoteName[] = "ITimeSerie";
    virtual ~ITimeSerie() = default;

    virtual Recordset GetGroups(const Ticket &ticket, CaseBookID caseBook) = 0;         // Name, GroupID
    // Lab, measurement, growth and keyword values for the rows of these groups: ",12,-100,"
    virtual std::array<Recordset, 4> GetTimeSerieValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &groups, DateTime from, DateTime to) = 0;
    virtual Recordset GetGroupRows(const Ticket &ticket, int group) = 0;                // GroupID, RowID, SortOrder, RowName, RowDescription
    virtual Recordset GetCaseBooks(const Ticket &ticket, UnitID unit) = 0;              // JournalTypeID, Name
    virtual Recordset GetRowContents(const Ticket &ticket) = 0;                         // RowID, Analysis, MeasurementItemName, KeywordName, Growth; Unit of what is measured
    // "<a>P-Glucose</a>..."; without any, all analyses
    virtual Recordset GetLabValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, DateTime to, const QString &analyses) = 0;
    // "<i>16301</i>..."; RowID is the term
    virtual Recordset GetMeasurementValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, DateTime to, const QString &terms) = 0;
};

using CoTimeSerie = Remote<ITimeSerie>;
