#pragma once
#include "core/base/record.h"

// What all records of a casebook have in common. A module's record adds its own fields:
//     struct Warning : DataRow {
//         QString text, comment;
//         static constexpr auto Fields() { return std::tuple{Field{"Text", &Warning::text}, Field{"Comment", &Warning::comment}}; }
//     };
struct DataRow {
    DataRowID id;
    int version = 0, firstSignedVersion = 0;
    PatientID patientID;
    CaseBookID caseBookID;
    UnitID unitID;
    UserDataID ownedBy, signedBy;
    DateTime dataDate;
    bool useTime = false, isPrivate = false, draft = false, deleted = false;
    DataRowID cancelRow;                // the row that tells of its discontinuation
    UserDataID canceledBy;
    DateTime canceledDate;

    bool IsDiscontinued() const { return bool(cancelRow); }

    static constexpr auto CommonFields()
    {
        return std::tuple{
            Field{"DataRowID", &DataRow::id}, Field{"Version", &DataRow::version}, Field{"FirstSignedVersion", &DataRow::firstSignedVersion},
            Field{"PatientID", &DataRow::patientID}, Field{"JournalTypeID", &DataRow::caseBookID}, Field{"UnitID", &DataRow::unitID},
            Field{"OwnedBy", &DataRow::ownedBy}, Field{"SignedBy", &DataRow::signedBy}, Field{"DataDate", &DataRow::dataDate},
            Field{"UseTime", &DataRow::useTime}, Field{"Private", &DataRow::isPrivate}, Field{"Draft", &DataRow::draft},
            Field{"Deleted", &DataRow::deleted}, Field{"CancelDataRowID", &DataRow::cancelRow}, Field{"CanceledBy", &DataRow::canceledBy},
            Field{"CanceledDate", &DataRow::canceledDate}};
    }
};

// Records as they travel: their rows and, for modules that have them, the rows below (complements, receivers).
class RecordRows : public Recordset {
public:
    RecordRows() = default;
    RecordRows(const Recordset &rows, const QList<Recordset> &children = {}) : Recordset(rows), children(children) {}

    QList<Recordset> children;
};

// Are the module's own fields of two records the same?
template<class R> bool HasSameFields(const R &a, const R &b)
{
    return std::apply([&](const auto &...fields) { return ((a.*fields.member == b.*fields.member) && ...); }, R::Fields());
}
