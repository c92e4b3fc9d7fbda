#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/diagnose.h"
#include "modules/diagnoses/diagnosis/diagnosis_edit.h"
#include "modules/diagnoses/diagnosis/diagnosis_overview.h"
#include "modules/diagnoses/diagnosis/diagnosis_print.h"
#include "modules/record/ownrecords.h"

TZVDiagnoseData::TZVDiagnoseData(QObject *container)
    : RecordModule(container, module, {.name = "Diagnose",
                                       .records = RecordsOf(&IDiagnose::NewDiagnosis, &IDiagnose::GetDiagnoses, &IDiagnose::GetDiagnosisVersion,
                                                            &IDiagnose::SignDiagnosis, &IDiagnose::SaveDiagnosis),
                                       .icon = "diagnosis", .dataSet = "Diagnoses",
                                       .caption = tr("Diagnosis"), .newHint = tr("New diagnosis"), .overview = tr("Diagnoses"),
                                       .overviewHint = tr("Diagnoses overview"),
                                       .overviewFrame = Make<TfrmDiagnoseOverView>, .editFrame = Make<TfrmDiagnoseNew>, .viewFrame = Make<TfrmDiagnoseView>,
                                       .miniFrame = Make<TfrmDiagnoseMini>, .settingsFrame = Make<TZVDiagnoseSettingsFrame>})
{
}

void TZVDiagnoseData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1;" + tr("Contact diagnoses"), "2;" + tr("Chronic diagnoses"), "3;" + tr("Combined")};
}

void TZVDiagnoseData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &)
{
    Ask(&IDiagnose::DiscontinueDiagnosis, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
}

std::vector<Diagnosis> TZVDiagnoseData::Read(const RecordRows &rows) const
{
    std::map<DataRowID, std::vector<Complement>> complements;
    if (!rows.children.isEmpty())
        for (Recordset below = rows.children.first(); !below.Eof(); below.Next())
            complements[below.Get<DataRowID>("DataRowID")].push_back({below.Text("Code").trimmed(), below.Text("Name").trimmed()});
    std::vector<Diagnosis> diagnoses = FromRows<Diagnosis>(rows);
    for (Diagnosis &diagnosis : diagnoses)
        if (const auto own = complements.find(diagnosis.id); own != complements.end())
            diagnosis.complements = own->second;
    return diagnoses;
}

QString TZVDiagnoseData::ListName(int listID) const
{
    const Recordset list = Ask(&IDiagnose::GetDiagnoseList, listID);
    return list.Text("Name").trimmed();
}

// How a diagnosis is shown

QString TZVDiagnoseData::KindText(const Diagnosis &diagnosis)
{
    if (diagnosis.isChronic)
        return diagnosis.chronicYear.trimmed().isEmpty() ? QString() : tr("Since") + ' ' + diagnosis.chronicYear.trimmed();
    return diagnosis.isMain ? tr("Main diagnosis") : diagnosis.isSecondary ? tr("Secondary diagnosis") : QString();
}

void TZVDiagnoseData::Preview(const Diagnosis &diagnosis, TfrmDataRowPreViewRich &preview)
{
    const QString year = diagnosis.chronicYear.trimmed();
    preview.AddTextRow(tr("Code:"), diagnosis.code.trimmed());
    preview.AddTextRow(tr("Diagnosis:"), diagnosis.name.trimmed());
    if (diagnosis.isChronic)
        preview.AddTextRow({}, tr("Chronic") + ' ' + (year.isEmpty() ? year : tr("since") + ' ' + year));
    else
        AddUnlessEmpty(preview, {}, KindText(diagnosis));
    QStringList complements;
    for (const Complement &complement : diagnosis.complements)
        complements << complement.code + ' ' + complement.name;
    AddUnlessEmpty(preview, tr("Complement:"), complements.join("\r\n"));
    if (diagnosis.IsDiscontinued())
        preview.AddTextRow(tr("Discontinued:"), DiscontinuedText(diagnosis));
    AddUnlessEmpty(preview, tr("Comment:"), diagnosis.comment);
    preview.AddTextRow(tr("Register:"), ListName(diagnosis.listID));
}

void TZVDiagnoseData::Entry(const Diagnosis &diagnosis, IDataRow &entry)
{
    entry.AddText(tr("Diagnosis"), false, (diagnosis.code.trimmed() + ' ' + diagnosis.name).trimmed());
    const QString kind = KindText(diagnosis);
    if (diagnosis.isChronic)
        entry.AddText({}, true, (tr("Chronic") + ' ' + kind).trimmed());
    else if (!kind.isEmpty())
        entry.AddText({}, true, kind);
    QString caption = tr("Complement");
    for (const Complement &complement : diagnosis.complements)
        entry.AddText(std::exchange(caption, {}), true, complement.code + ' ' + complement.name);
    if (diagnosis.IsDiscontinued())
        entry.AddText(tr("Discontinued"), true, DiscontinuedText(diagnosis));
    if (!diagnosis.comment.isEmpty())
        entry.AddText({}, true, diagnosis.comment);
}

// Printing

Recordset TZVDiagnoseData::PrintFields(const RecordRows &records) const
{
    const auto since = [](const Diagnosis &d) { return d.chronicYear.trimmed().isEmpty() ? QString() : tr("since") + ' ' + d.chronicYear.trimmed(); };
    const auto canceledBy = [](const Diagnosis &d) {
        const TZVPerson &person = FrameData()->GetUser(d.canceledBy);
        return person.title.trimmed().isEmpty() ? person.name : person.name + ", " + person.title.trimmed();
    };
    return PrintTable<Diagnosis>(Read(records), {
        {"Code", FieldType::String, 10, [](const Diagnosis &d) { return d.code; }},
        {"Name", FieldType::String, 500, [](const Diagnosis &d) { return d.name; }},
        {"Comment", FieldType::Memo, 0, [](const Diagnosis &d) { return d.comment; }},
        {"ChronicYear", FieldType::String, 4, [](const Diagnosis &d) { return d.chronicYear; }},
        {"Type1", FieldType::String, 50, [=](const Diagnosis &d) { return d.isChronic ? (tr("Chronic") + ' ' + since(d)).trimmed() : KindText(d); }},
        {"Type2", FieldType::String, 50, [=](const Diagnosis &d) { return d.isChronic ? since(d) : KindText(d); }},
        {"Chronicdia", FieldType::Boolean, 0, [](const Diagnosis &d) { return d.isChronic; }},
        {"MainDia", FieldType::Boolean, 0, [](const Diagnosis &d) { return d.isMain; }},
        {"SecDia", FieldType::Boolean, 0, [](const Diagnosis &d) { return d.isSecondary; }},
        {"Sort", FieldType::Integer, 0, [](const Diagnosis &d) { return !d.isChronic ? 3 : d.IsDiscontinued() ? 2 : 1; }},
        {"CanceledByName", FieldType::String, 50, canceledBy},
        {"CanceledDate", FieldType::DateTime, 0,
         [](const Diagnosis &d) { return d.canceledDate.IsEmpty() ? QVariant() : QVariant::fromValue(d.canceledDate); }},
        {"Canceledby", FieldType::Integer, 0, [](const Diagnosis &d) { return d.canceledBy.value; }}});
}

void TZVDiagnoseData::AddPrintData(TZVReportManager &manager, const RecordRows &records)
{
    manager.AddRelaDataset("Complements", records.children.first());
    manager.SetMasterFields("DataRowID");
}

std::unique_ptr<QWidget> TZVDiagnoseData::PrintOptions(Recordset &printed)
{
    return std::make_unique<TfrDiaPrOptions>(printed);
}

#include "moc_diagnosis_data.cpp"
