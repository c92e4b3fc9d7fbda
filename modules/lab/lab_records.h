#pragma once
#include "core/base/amount.h"
#include "core/facade/lab.h"
#include "modules/record/datarow.h"

// Orders and results as the frames work with them. They travel as RecordRows, whose children stand in these places.
enum LabChild { lcOrdered = 0, lcInfo = 1, lcSamples = 0, lcValues = 1, lcAddress = 2, lcMedication = 3, lcCopyTo = 4 };
RecordRows FromLabRows(const LabRows &rows);
LabRows ToLabRows(const RecordRows &rows);

// The stored rows give way to these, in a copy: a save that fails, or a printout, leaves no trace in the next save.
template<class R> Recordset Rewritten(const Recordset &stored, const std::vector<R> &records)
{
    Recordset rows = stored.Clone();
    if (std::ranges::equal(FromRows<R>(stored), records, HasSameFields<R>))
        return rows;
    DeleteAllRecords(rows);
    for (const R &record : records) {
        rows.Append();
        ToRow(record, rows);                            // what is empty stays null
        rows.Post();
    }
    rows.First();
    return rows;
}

struct LabAddress {
    AddressID addressID;
    QString name, address1, address2, zipCode, city;

    QString Text() const;                               // "North Lab, Norra vägen 20"
    QString Lines() const;                              // as on an envelope
    static constexpr auto Fields()
    {
        using A = LabAddress;
        return std::tuple{Field{"AddressID", &A::addressID}, Field{"Name", &A::name}, Field{"Address1", &A::address1},
                          Field{"Address2", &A::address2}, Field{"ZipCode", &A::zipCode}, Field{"City", &A::city}};
    }
};

struct LabMedication {
    QString medication, dosage;
    DateTime startDate, endDate;
    int sortOrder = 0;

    static constexpr auto Fields()
    {
        using M = LabMedication;
        return std::tuple{Field{"Medication", &M::medication}, Field{"Dosage", &M::dosage}, Field{"StartDate", &M::startDate},
                          Field{"EndDate", &M::endDate}, Field{"SortOrder", &M::sortOrder}};
    }
};

struct LabCopyTo {
    QString name, receiver, address1, address2, zipCode, city;
    AddressID addressID;
    int sortOrder = 0;                                  // repeats after a removal

    static constexpr auto Fields()
    {
        using C = LabCopyTo;
        return std::tuple{Field{"Name", &C::name}, Field{"Receiver", &C::receiver}, Field{"Address1", &C::address1}, Field{"Address2", &C::address2},
                          Field{"ZipCode", &C::zipCode}, Field{"City", &C::city}, Field{"AddressID", &C::addressID}, Field{"SortOrder", &C::sortOrder}};
    }
};

struct OrderedAnalysis {
    QString analysis, specimen, specimenCode, location, locationCode, externalCode;
    DateTime sampleTime;
    Amount cost;

    static constexpr auto Fields()
    {
        using A = OrderedAnalysis;
        return std::tuple{Field{"Analysis", &A::analysis}, Field{"Specimen", &A::specimen}, Field{"SpecimenCode", &A::specimenCode},
                          Field{"Location", &A::location}, Field{"LocationCode", &A::locationCode}, Field{"ExternalCode", &A::externalCode},
                          Field{"SampleTime", &A::sampleTime}, Field{"Cost", &A::cost}};
    }
};

// What the laboratory wants to know for an analysis, and the answer.
struct TZVAddInfoType {
    Q_DECLARE_TR_FUNCTIONS(TZVAddInfoType)
public:
    enum Kind { Text = 'A', OtherText = 'K', Number = 'V', YesNo = 'B', Choice = 'C', Date = 'D' };
    QString name, code, infoType, limitLow, limitHigh, limitUnit, value;
    QStringList items;                                  // of a choice
    QStringList analyses;                               // the selected ones that ask for it

    bool Asks(const TZVAddInfoType &same) const { return name == same.name && code == same.code; }     // when each of two drugs was taken is not the same
    QString Title(const std::vector<TZVAddInfoType> &all) const;        // of two with one name tells which is meant
    Kind GetKind() const { return Kind(infoType.isEmpty() ? 0 : infoType[0].toLatin1()); }
    QString DisplayValue() const;                       // "True" reads "Yes"
    void SetDisplayValue(const QString &shown);
    static constexpr auto Fields()
    {
        using I = TZVAddInfoType;
        return std::tuple{Field{"Name", &I::name}, Field{"Code", &I::code}, Field{"InfoType", &I::infoType}, Field{"LimitLow", &I::limitLow},
                          Field{"LimitHigh", &I::limitHigh}, Field{"LimitUnit", &I::limitUnit}, Field{"Value", &I::value}};
    }
};

// What orders and results have in common.
struct LabRecord : DataRow {
    QString priority, anamnesis, comment;
    UserDataID referredBy;
    std::optional<LabAddress> lab;
    std::vector<LabMedication> medication;
    std::vector<LabCopyTo> copyTo;

    bool IsUrgent() const;
};

struct LabOrder : LabRecord {
    UserDataID replyTo;
    DateTime requestedSampleTime;
    QString tag, referralComment;
    std::vector<OrderedAnalysis> analyses;
    std::vector<TZVAddInfoType> info;

    static LabOrder Read(const RecordRows &rows);
    static constexpr auto Fields()
    {
        using O = LabOrder;
        return std::tuple{Field{"Priority", &O::priority}, Field{"Anamnesis", &O::anamnesis}, Field{"Comment", &O::comment},
                          Field{"ReferredBy", &O::referredBy}, Field{"ReplyTo", &O::replyTo}, Field{"RequestedSampleTime", &O::requestedSampleTime},
                          Field{"Tag", &O::tag}, Field{"ReferralComment", &O::referralComment}};
    }
};

struct TAnaResultRec {
    int groupID = 0;                                    // of its sample
    QString analysis, result, unit, range, externalCode, status, analysisComment, resultText;
    QByteArray resultImage;
    std::optional<bool> pathological = false;           // none: not stated
    int resultExtID = 0;                                // says that it has a text or an image
    bool unitTaken = false;                             // the catalogue no longer fills in the unit

    bool IsPathological() const { return pathological.value_or(false); }
    bool IsBlank() const;                               // nobody has written anything yet
    QString StatusRemark() const;                       // "Preliminary results"; a final value needs none
    static constexpr auto Fields()
    {
        using A = TAnaResultRec;
        return std::tuple{Field{"GroupID", &A::groupID}, Field{"Analysis", &A::analysis}, Field{"Result", &A::result}, Field{"Unit", &A::unit},
                          Field{"Range", &A::range}, Field{"ExternalCode", &A::externalCode}, Field{"Status", &A::status},
                          Field{"AnalysisComment", &A::analysisComment}, Field{"ResultText", &A::resultText}, Field{"ResultImage", &A::resultImage},
                          Field{"Pathological", &A::pathological}, Field{"ResultExtID", &A::resultExtID}};
    }
};

struct TSampleResultRec {
    int groupID = 0;
    QString specimen, location, groupComment;
    DateTime sampleTime, reportedTime;                  // midnight is "no time"
    std::vector<TAnaResultRec> analyses;

    QString Text() const;                               // "2024-05-21 08:10 Blod, Finger"
    static constexpr auto Fields()
    {
        using S = TSampleResultRec;
        return std::tuple{Field{"GroupID", &S::groupID}, Field{"Specimen", &S::specimen}, Field{"Location", &S::location},
                          Field{"GroupComment", &S::groupComment}, Field{"SampleTime", &S::sampleTime}, Field{"ReportedTime", &S::reportedTime}};
    }
};

struct LabResult : LabRecord {
    DataRowID orderID;
    QString lid, status, observersComment;
    std::vector<TSampleResultRec> samples;

    static LabResult Read(const RecordRows &rows);
    static constexpr auto Fields()
    {
        using R = LabResult;
        return std::tuple{Field{"Priority", &R::priority}, Field{"Anamnesis", &R::anamnesis}, Field{"Comment", &R::comment},
                          Field{"ReferredBy", &R::referredBy}, Field{"OrderDataRowID", &R::orderID}, Field{"LID", &R::lid}, Field{"Status", &R::status},
                          Field{"ObserversComment", &R::observersComment}};
    }
};

// In place of the samples and analyses of a result, numbered from 1.
void WriteSamples(RecordRows &result, std::vector<TSampleResultRec> samples);
// Where one more analysis of this specimen goes: into the selected sample when that has the same specimen, or none and no values yet; else into one
// that was taken at the same time. Behind the last: there is none.
int SampleFor(const std::vector<TSampleResultRec> &samples, int selected, const QString &specimen);
// A sample for each specimen, location and time of the order; those without a time were taken on 'day'. The analyses have no units yet.
std::vector<TSampleResultRec> SamplesOfOrder(const LabOrder &order, DateTime day);

QString FormatSampleTime(DateTime time);                // with its time of day where it has one
QString JoinFilled(const QStringList &texts, const QString &between = ", ");
QString MedicationText(const std::vector<LabMedication> &medication);       // a line each
QString CopyToText(const std::vector<LabCopyTo> &receivers);                // as on an envelope, with an empty line between them
