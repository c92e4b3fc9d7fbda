#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/medicationmodule.h"
#include "modules/record/recordoverview.h"

// How a prescription reads in a preview, in its view and in the casebook.

namespace {
QString DateAndName(DateTime date, UserDataID user)
{
    return QString("%1 %2 %3").arg(ShownText(date.ToQDate()), MedicationModule::tr("by"), FrameData()->GetUser(user).name);
}

QString DateOwnerAndDosage(const Recordset &row)
{
    return QString("%1 %2 %3").arg(ShownText(row.Date("DataDate").ToQDate()), InitialsOf(row.Get<UserDataID>("OwnedBy")), KnownOfRow<PrescEntry>(row).dosage);
}

QString ViewDispenses(int dispensings, int interval, const QString &unit)
{
    const QString text = QString::number(dispensings);
    return interval <= 0 ? text : QString("%1, %2 %3 %4").arg(text, MedicationModule::tr("interval"), QString::number(interval), unit);
}

QString PrescriptionSummaryText(const PrescDrug &drug)
{
    QStringList parts{drug.name.trimmed(), drug.dosage.trimmed(), drug.indication.trimmed()};
    parts.removeAll(QString());
    return parts.join(", ");
}

QString UseText(const PrescDrug &drug)
{
    return drug.indication.isEmpty() ? drug.dosage : drug.dosage + "\r\n" + drug.indication;
}

void AddDrugRows(TfrmDataRowPreViewRich &preview, const PrescDrug &drug)
{
    preview.AddTextRow(MedicationModule::tr("Form"), drug.form);
    preview.AddTextRow(MedicationModule::tr("Strength"), drug.strength);
    preview.AddTextRow(MedicationModule::tr("ATC code"), drug.atcCode);
}
}

QString MedicationModule::PeriodText(const PrescEntry &entry, bool tellsExternal)
{
    QString text = KindOf(entry);
    if (entry.startDate.isValid())
        text += ' ' + tr("from") + ' ' + ShownText(entry.startDate);
    if (entry.endDate.isValid())
        text += ' ' + tr("to") + ' ' + ShownText(entry.endDate);
    return tellsExternal && entry.external ? text + ' ' + tr("External prescription") : text;
}

QList<std::pair<QString, QString>> MedicationModule::Endings(const PrescEntry &entry)
{
    QList<std::pair<QString, QString>> endings;
    if (!entry.doseChangedDate.IsEmpty())
        endings.emplace_back(tr("Dosage changed"), DateAndName(entry.doseChangedDate, entry.doseChangedBy));
    if (entry.IsDiscontinued())
        endings.emplace_back(tr("Discontinued"), DateAndName(entry.canceledDate, entry.canceledBy));
    return endings;
}

void MedicationModule::WriteRecord(const RecordRows &record, TfrmDataRowPreViewRich &preview, bool inView)
{
    preview.SetImage(Icon(IsForm(record) ? "prescriptionform" : "prescription"));
    preview.SetCaption(IsForm(record) ? formCaption : entryCaption);
    if (IsForm(record))
        return WriteForm(record, preview, inView);
    const auto entry = KnownOfRow<PrescEntry>(record);
    preview.AddTextRow(inView ? tr("Prescription") : entryCaption, PrescriptionSummaryText(entry) + "\r\n" + PeriodText(entry, inView));
    for (const auto &[caption, text] : Endings(entry))
        preview.AddTextRow(caption, text);
    WriteDrug(record, preview);
    AddUnlessEmpty(preview, tr("Comment"), entry.comment);
    if (inView)
        WriteHistory(entry, preview);
}

void MedicationModule::WriteDrug(const RecordRows &record, TfrmDataRowPreViewRich &preview) const
{
    AddDrugRows(preview, KnownOfRow<PrescEntry>(record));
}

void MedicationModule::WriteHistory(const PrescEntry &entry, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow({}, {});
    QStringList dosages, forms;
    Recordset history = GetDosageHistory(entry.id);
    for (int id = entry.id.value; dosages.size() < history.RecordCount() && history.Locate("DoseChangedDataRowID", id); id = history.Int("DataRowID"))
        dosages << DateOwnerAndDosage(history);
    AddUnlessEmpty(preview, tr("Dosage history"), dosages.join("\r\n"));
    for (Recordset lines = GetFormsOfPrescription(entry.origin); !lines.Eof(); lines.Next())
        forms << DateOwnerAndDosage(lines)
              << tr("Dispenses:") + ' ' + ViewDispenses(lines.Int("Iteration"), lines.Int("IterationInterval"), lines.Text("IterationIntervalPeriod"));
    AddUnlessEmpty(preview, tr("Prescription forms"), forms.join("\r\n"));
}

void MedicationModule::WriteForm(const RecordRows &form, TfrmDataRowPreViewRich &preview, bool inView)
{
    const auto packages = KnownOfRows<PrescPackage>(form.children[1]);
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(form.children[0])) {
        preview.AddTextRow(inView ? tr("Prescription form") : formCaption, PrescriptionSummaryText(line));
        AddDrugRows(preview, line);
        preview.AddTextRow(tr("Package"), PackageTexts(packages, line, 1).join(inView ? "\r\n" : ", "));
        WriteDispensing(line, preview, inView);
        AddUnlessEmpty(preview, tr("Comment"), line.comment);
        preview.AddTextRow({}, {});
    }
}

void MedicationModule::WriteDispensing(const PrescFormLine &line, TfrmDataRowPreViewRich &preview, bool inView)
{
    AddUnlessEmpty(preview, tr("Strength text"), line.strengthText);
    AddUnlessEmpty(preview, tr("Quantity"), line.quantityText);
    preview.AddTextRow(tr("Dispenses:"), DispensingText(line, inView));
    preview.AddTextRow(tr("Not interchangeable"), line.substitute ? tr("Yes") : tr("No"));
}

QString MedicationModule::DispensingText(const PrescFormLine &line, bool inView)
{
    const int interval = line.iterationInterval;
    return inView ? ViewDispenses(line.iteration, interval, PeriodUnitText(line.iterationIntervalPeriod, interval))
                  : DispensesText(line.iteration, interval, line.iterationIntervalPeriod);
}

void MedicationModule::WriteEntry(const RecordRows &record, IDataRow &row)
{
    if (IsForm(record))
        return WriteFormEntry(record, row);
    const auto entry = KnownOfRow<PrescEntry>(record);
    const bool isItself = entry.id == row.GetDataRowID();       // else the row that tells of its end was asked for
    row.AddText(tr("Prescription"), false, entry.name + ' ' + entry.form + ' ' + entry.strength);
    row.AddText(!isItself ? tr("Discontinued") : entry.origin == entry.id ? tr("Start medication") : tr("Dosage changed"), true,
                UseText(entry) + "\r\n" + PeriodText(entry, true));
    if (entry.doseChangedRow)
        row.AddText({}, true, tr("Dosage changed") + ": " + DateAndName(entry.doseChangedDate, entry.doseChangedBy));
    if (entry.IsDiscontinued() && isItself)
        row.AddText({}, true, tr("Discontinued") + ": " + DateAndName(entry.canceledDate, entry.canceledBy));
    if (!entry.comment.isEmpty())
        row.AddText({}, true, entry.comment);
}

void MedicationModule::WriteFormEntry(const RecordRows &form, IDataRow &row)
{
    const auto addUnlessEmpty = [&](const QString &caption, const QString &text) {
        if (!text.isEmpty())
            row.AddText(caption, true, text);
    };
    const auto packages = KnownOfRows<PrescPackage>(form.children[1]);
    bool isFirst = true;
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(form.children[0])) {
        if (!isFirst)
            row.AddText({}, true, {});
        const auto [heading, strength] = CaseBookTexts(line, packages);
        row.AddText(isFirst ? tr("Prescription form") : QString(), !isFirst, heading);
        row.AddText(line.formRenew ? tr("Form renewal") : QString(), true, UseText(line));
        addUnlessEmpty(tr("Strength text"), strength);
        addUnlessEmpty(tr("Quantity"), line.quantityText);
        row.AddText({}, true, tr("Dispenses:") + ' ' + DispensingText(line, false) + (line.substitute ? ", " + tr("Not interchangeable") : QString()));
        addUnlessEmpty({}, line.comment);
        isFirst = false;
    }
}
