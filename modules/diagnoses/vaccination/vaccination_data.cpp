#include "modules/diagnoses/vaccination/vaccination_data.h"
#include "controls/lists/rowmodel.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/vaccination.h"
#include "framework/modulesettings.h"
#include "modules/diagnoses/vaccination/vaccination_edit.h"
#include "modules/diagnoses/vaccination/vaccination_overview.h"
#include "modules/diagnoses/vaccination/vaccination_settings.h"

TZVVaccinationData::TZVVaccinationData(QObject *container)
    : RecordModule(container, module, {.name = "Vaccination", .classID = "{3206AF82-7033-4199-8553-9D1DC7205E22}", .icon = "vaccination",
                                       .caption = tr("Vaccination"), .newHint = tr("New vaccination"), .overview = tr("Vaccination"),
                                       .overviewHint = tr("Vaccination overview"),
                                       .overviewFrame = Make<TfrmVaccinationOverView>, .editFrame = Make<TfrmVaccinationEdit>,
                                       .viewFrame = Make<TfrmVaccinationView>,
                                       .miniFrame = Make<TfrmVaccinationMini>, .settingsFrame = Make<TZVVaccinationSettingsFrame>})
{
}

RecordRows TZVVaccinationData::NewRow()
{
    return Ask(&IVaccination::NewVaccination);
}

QString Listed(QString lines)
{
    return lines.remove('\r').replace('\n', ", ");
}

QStringList LotNumbers()
{
    return ModuleSettings(miVaccination).ReadString("Batch", {}).split(';', Qt::SkipEmptyParts);
}

void StoreLotNumbers(const QStringList &numbers)
{
    QString all;
    for (const QString &number : numbers)
        if (!number.contains(';'))          // its parts would be offered as two other lots
            all += number + ';';
    ModuleSettings(miVaccination).WriteString("Batch", all);
}

void TZVVaccinationData::Preview(const Vaccination &vaccination, TfrmDataRowPreViewRich &preview)
{
    const Vaccination &v = vaccination;
    preview.AddTextRow(tr("Vaccine:"), v.name);
    AddUnlessEmpty(preview, tr("against:"), v.disease);
    AddUnlessEmpty(preview, tr("Dose no:"), v.Dose());
    QStringList given{v.quantity.isEmpty() || v.administration.isEmpty() || v.notTaken ? v.quantity : v.quantity + ' ' + tr("given"),
                      v.administration, v.location, v.notTaken ? tr("Dose not taken") : QString()};
    given.removeAll({});
    QStringList lines{given.join(' '), v.IsContraindicated() ? tr("Contraindication") : QString()};
    lines.removeAll({});
    AddUnlessEmpty(preview, tr("Administration:"), lines.join("\r\n"));
    if (v.HasSideEffect())
        preview.AddTextRow(tr("Adverse reaction:"), tr("Reported") + ' ' + ShownText(v.sideEffectReported.ToQDate()) + ' ' + v.sideEffectComment);
    AddUnlessEmpty(preview, tr("Comment:"), v.comment);
    AddUnlessEmpty(preview, tr("Lot number:"), v.batchNr);
}

void TZVVaccinationData::Entry(const Vaccination &vaccination, IDataRow &entry)
{
    const Vaccination &v = vaccination;
    QString text = v.name;
    if (!v.disease.isEmpty())
        text += ' ' + tr("against") + ' ' + Listed(v.disease);
    if (!v.quantity.isEmpty())
        text += ", " + v.quantity + (v.notTaken ? QString() : ' ' + tr("given"));
    for (const QString &how : {v.administration, v.location})
        if (!how.isEmpty())
            text += ' ' + how;
    if (v.iteration)
        text += ", " + tr("Dose no") + ' ' + v.Dose();
    QStringList lines{text, v.notTaken ? tr("Dose not taken") : QString(), v.IsContraindicated() ? tr("Contraindication") : QString()};
    if (v.HasSideEffect())
        lines << tr("Adverse reaction") + ". " + tr("Reported") + ' ' + ShownText(v.sideEffectReported.ToQDate()) + ' ' + v.sideEffectComment;
    lines << v.comment;
    lines.removeAll({});
    entry.AddText(tr("Vaccination"), false, lines.join("\r\n"));
}

Recordset TZVVaccinationData::PrintFields(const RecordRows &records) const
{
    using V = Vaccination;
    const auto text = [](const char *name, auto value) { return PrintField<V>{name, FieldType::String, 50, [value](const V &v) { return std::invoke(value, v); }}; };
    const auto memo = [](const char *name, auto value) { return PrintField<V>{name, FieldType::Memo, 0, [value](const V &v) { return std::invoke(value, v); }}; };
    return PrintTable<V>(Read(records), {text("Vaccine", &V::name), memo("against", &V::disease), text("Quantity", &V::quantity), text("Dose no", &V::Dose),
                                         text("Administration", &V::administration), text("Location", &V::location), text("Manufacturer", &V::manufacturer),
                                         text("Lot number", &V::batchNr), text("Contraindication", &V::counterIndication), memo("Comment", &V::comment),
                                         text("NotTaken", [](const V &v) { return QString(v.notTaken ? "True" : "False"); }),
                                         text("Adverse reaction date", [](const V &v) { return ShownText(v.sideEffectReported.ToQDate()); }),
                                         memo("Adverse reaction comment", &V::sideEffectComment)});
}

#include "moc_vaccination_data.cpp"
