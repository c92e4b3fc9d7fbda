#include "modules/lab/lab_records.h"
#include "core/base/dates.h"
#include "core/base/storedtext.h"
#include "modules/lab/lab_codes.h"

namespace {
void ReadShared(LabRecord &record, const RecordRows &rows)
{
    if (const auto labs = FromRows<LabAddress>(rows.children[lcAddress]); !labs.empty())
        record.lab = labs.front();
    record.medication = FromRows<LabMedication>(rows.children[lcMedication]);
    record.copyTo = FromRows<LabCopyTo>(rows.children[lcCopyTo]);
}
}

RecordRows FromLabRows(const LabRows &rows)
{
    return {rows[0], {rows.begin() + 1, rows.end()}};
}

LabRows ToLabRows(const RecordRows &rows)
{
    LabRows all{rows};
    std::ranges::copy(rows.children, all.begin() + 1);
    return all;
}

QString LabAddress::Text() const
{
    return JoinFilled({name, address1});
}

QString LabAddress::Lines() const
{
    return JoinFilled({name, address1, address2, JoinFilled({zipCode.trimmed(), city.trimmed()}, "  ")}, "\r\n");
}

QString TZVAddInfoType::Title(const std::vector<TZVAddInfoType> &all) const
{
    return std::ranges::count(all, name, &TZVAddInfoType::name) < 2 ? name : name + " (" + (analyses.isEmpty() ? code : analyses.join(", ")) + ')';
}

QString TZVAddInfoType::DisplayValue() const
{
    switch (GetKind()) {
    case YesNo: return value == "True" ? tr("Yes") : value == "False" ? tr("No") : QString();
    case Date: return ShownDate(value);
    case Number: return ShownNumber(value);
    default: return value;
    }
}

void TZVAddInfoType::SetDisplayValue(const QString &shown)
{
    if (shown == DisplayValue())        // a date of earlier versions would be read in the order of this desk
        return;
    switch (GetKind()) {
    case YesNo: value = shown == tr("Yes") ? "True" : shown == tr("No") ? "False" : ""; break;
    case Date: value = StoredDate(shown); break;
    case Number: value = StoredNumber(shown); break;
    default: value = shown;
    }
}

bool LabRecord::IsUrgent() const
{
    return priority == CoExamCodes::urgent;
}

LabOrder LabOrder::Read(const RecordRows &rows)
{
    auto order = FromRow<LabOrder>(rows);
    ReadShared(order, rows);
    order.analyses = FromRows<OrderedAnalysis>(rows.children[lcOrdered]);
    order.info = FromRows<TZVAddInfoType>(rows.children[lcInfo]);
    return order;
}

QString TAnaResultRec::StatusRemark() const
{
    return status.trimmed() == CoExamCodes::finalResult ? QString() : CoExamCodes::StatusCodes().GetNameOfValue(status.trimmed());
}

bool TAnaResultRec::IsBlank() const
{
    return (analysis + result + unit + range + analysisComment + resultText).trimmed().isEmpty() && resultImage.isEmpty() && pathological == false;
}

QString TSampleResultRec::Text() const
{
    return JoinFilled({FormatSampleTime(sampleTime), JoinFilled({specimen, location})}, " ");
}

LabResult LabResult::Read(const RecordRows &rows)
{
    auto result = FromRow<LabResult>(rows);
    ReadShared(result, rows);
    result.samples = FromRows<TSampleResultRec>(rows.children[lcSamples]);
    for (TAnaResultRec &analysis : FromRows<TAnaResultRec>(rows.children[lcValues])) {
        analysis.unitTaken = true;
        if (const auto sample = std::ranges::find(result.samples, analysis.groupID, &TSampleResultRec::groupID); sample != result.samples.end())
            sample->analyses.push_back(std::move(analysis));
    }
    return result;
}

void WriteSamples(RecordRows &result, std::vector<TSampleResultRec> samples)
{
    std::vector<TAnaResultRec> analyses;
    int number = 0;
    for (TSampleResultRec &sample : samples) {
        sample.groupID = ++number;
        for (TAnaResultRec &analysis : sample.analyses) {
            analysis.groupID = number;
            if (analysis.resultText.isEmpty() && analysis.resultImage.isEmpty())
                analysis.resultExtID = 0;
            analyses.push_back(analysis);
        }
    }
    result.children[lcSamples] = Rewritten(result.children[lcSamples], samples);
    result.children[lcValues] = Rewritten(result.children[lcValues], analyses);
}

int SampleFor(const std::vector<TSampleResultRec> &samples, int selected, const QString &specimen)
{
    const TSampleResultRec &chosen = samples[selected];
    const auto isOfSpecimen = [&](const TSampleResultRec &one) { return one.specimen.trimmed() == specimen.trimmed(); };
    if (isOfSpecimen(chosen) || (chosen.specimen.trimmed().isEmpty() && std::ranges::all_of(chosen.analyses, &TAnaResultRec::IsBlank)))
        return selected;
    return int(std::ranges::find_if(samples, [&](const TSampleResultRec &one) { return isOfSpecimen(one) && one.sampleTime == chosen.sampleTime; })
               - samples.begin());
}

std::vector<TSampleResultRec> SamplesOfOrder(const LabOrder &order, DateTime day)
{
    std::vector<OrderedAnalysis> ordered = order.analyses;
    for (OrderedAnalysis &one : ordered)
        if (one.sampleTime.IsEmpty())
            one.sampleTime = day;
    const auto sampleOf = [](const auto &of) { return std::tuple(of.specimen, of.location, of.sampleTime); };
    std::ranges::stable_sort(ordered, [&](const auto &a, const auto &b) { return sampleOf(a) < sampleOf(b); });
    std::vector<TSampleResultRec> samples;
    for (const OrderedAnalysis &one : ordered) {
        if (samples.empty() || sampleOf(samples.back()) != sampleOf(one))
            samples.push_back({.specimen = one.specimen, .location = one.location, .sampleTime = one.sampleTime});
        samples.back().analyses.push_back({.analysis = one.analysis, .externalCode = one.externalCode, .unitTaken = true});
    }
    return samples;
}

QString FormatSampleTime(DateTime time)
{
    return DateToDisplayString(time != time.Day(), time);
}

QString JoinFilled(const QStringList &texts, const QString &between)
{
    QStringList filled = texts;
    filled.removeAll(QString());
    return filled.join(between);
}

QString MedicationText(const std::vector<LabMedication> &medication)
{
    QStringList lines;
    for (const LabMedication &one : medication) {
        lines << JoinFilled({one.medication, one.dosage});
        if (!one.startDate.IsEmpty())
            lines.last() += QCoreApplication::translate("LabMedication", " from ") + DateToDisplayString(false, one.startDate);
        if (!one.endDate.IsEmpty())
            lines.last() += QCoreApplication::translate("LabMedication", " to ") + DateToDisplayString(false, one.endDate);
    }
    return lines.join("\r\n");
}

QString CopyToText(const std::vector<LabCopyTo> &receivers)
{
    QStringList texts;
    for (const LabCopyTo &to : receivers)
        texts << LabAddress{to.addressID, JoinFilled({to.name, to.receiver}), to.address1, to.address2, to.zipCode, to.city}.Lines();
    return texts.join("\r\n\r\n");
}
