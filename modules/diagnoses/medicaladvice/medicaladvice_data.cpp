#include "modules/diagnoses/medicaladvice/medicaladvice_data.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/medicaladvice.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_edit.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_overview.h"
#include "modules/record/ownrecords.h"

TZVMedicalAdviceData::TZVMedicalAdviceData(QObject *container)
    : RecordModule(container, module, {.name = "MedicalAdvice",
                                       .records = RecordsOf(&IMedicalAdvice::NewMedicalAdvice, &IMedicalAdvice::GetMedicalAdvices,
                                                            &IMedicalAdvice::GetMedicalAdviceVersion, &IMedicalAdvice::SignMedicalAdvice,
                                                            &IMedicalAdvice::SaveMedicalAdvice),
                                       .icon = "advice",
                                       .caption = tr("Medical advice"), .newHint = tr("New medical advice"),
                                       .overview = tr("Medical advice"), .overviewHint = tr("Medical advice"),
                                       .overviewFrame = Make<TfrmMedicalAdviceOverView>, .editFrame = Make<TfrmMedicalAdviceEdit>,
                                       .viewFrame = Make<TfrmMedicalAdviceView>,
                                       .miniFrame = Make<TfrmMedicalAdviceMini>})
{
}

QString Join(const std::vector<AdviceTerm> &terms, const char *separator)
{
    QStringList texts;
    for (const AdviceTerm &term : terms)
        texts << term.text;
    return texts.join(separator);
}

// The records on the server have their receivers and their means below them

RecordRows TZVMedicalAdviceData::WithAllTerms(const Recordset &rows) const
{
    return {rows, {OfPatient(&IMedicalAdvice::GetPatientGivenTo), OfPatient(&IMedicalAdvice::GetPatientGivenBy)}};
}

RecordRows TZVMedicalAdviceData::GetRows()
{
    return WithAllTerms(OfPatient(&IMedicalAdvice::GetMedicalAdvices));
}

std::vector<MedicalAdvice> TZVMedicalAdviceData::ReadLatest(int limit) const
{
    return Read(WithAllTerms(OfPatient(&IMedicalAdvice::GetLatestMedicalAdvices, limit)));
}

std::vector<MedicalAdvice> TZVMedicalAdviceData::ReadUnnamed(const RecordRows &rows)
{
    std::vector<MedicalAdvice> advices = FromRows<MedicalAdvice>(rows);
    const auto terms = [](Recordset below, const char *id, const char *text) {
        std::map<DataRowID, std::vector<AdviceTerm>> all;
        for (below.First(); !below.Eof(); below.Next())
            all[below.Get<DataRowID>("DataRowID")].push_back({below.Get<TermID>(id), below.Text(text)});
        return all;
    };
    auto givenTo = terms(rows.children[0], "GivenTo", "GivenToText"), givenBy = terms(rows.children[1], "GivenBy", "GivenByText");
    for (MedicalAdvice &advice : advices) {
        advice.givenTo = givenTo[advice.id];
        advice.givenBy = givenBy[advice.id];
    }
    return advices;
}

std::vector<MedicalAdvice> TZVMedicalAdviceData::Read(const RecordRows &rows) const
{
    std::vector<MedicalAdvice> advices = ReadUnnamed(rows);
    if (advices.empty())
        return advices;
    std::map<DataRowID, QString> names;
    // "My work" shows advice too, and has no patient of its own.
    for (Recordset issues = Ask(&IMedicalAdvice::GetPatientHealthIssues, advices[0].patientID, GetParty()->GetCaseBookID()); !issues.Eof(); issues.Next())
        names[issues.Get<DataRowID>("DataRowID")] = issues.Text("Name");
    for (MedicalAdvice &advice : advices)
        advice.healthIssueName = names[advice.healthIssue];
    return advices;
}

void TZVMedicalAdviceData::Preview(const MedicalAdvice &advice, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Given to:"), Join(advice.givenTo, ","));
    preview.AddTextRow(tr("By means of:"), Join(advice.givenBy, ","));
    preview.AddTextRow(tr("Regarding healthissue:"), advice.healthIssueName);
    preview.AddTextRow(tr("Comment:"), advice.comment);
}

void TZVMedicalAdviceData::Entry(const MedicalAdvice &advice, IDataRow &entry)
{
    entry.AddText(tr("Medical advice"), false, tr("Regarding healthissue:") + ' ' + advice.healthIssueName);
    entry.AddText(" ", true, tr("Given to:") + "  " + Join(advice.givenTo, ","));
    entry.AddText(" ", true, tr("By means of:") + "  " + Join(advice.givenBy, ","));
    entry.AddText(" ", true, tr("Comment:") + "  " + advice.comment);
}

Recordset TZVMedicalAdviceData::PrintFields(const RecordRows &records) const
{
    using M = MedicalAdvice;
    return PrintTable<M>(Read(records), {{"Comment", FieldType::Memo, 0, [](const M &m) { return m.comment; }},
                                         {"HealthIssueName", FieldType::String, 50, [](const M &m) { return m.healthIssueName; }},
                                         {"GivenTo", FieldType::String, 100, [](const M &m) { return Join(m.givenTo, ", "); }},
                                         {"GivenBy", FieldType::String, 100, [](const M &m) { return Join(m.givenBy, ", "); }}});
}

#include "moc_medicaladvice_data.cpp"
