#include "controls/richtext/richpreview.h"
#include "frames/patientstyles.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescription_pages.h"
#include "modules/record/recordoverview.h"

// How a prescription reads in a preview, in its view and in the casebook.

namespace {
QString DateAndName(DateTime date, UserDataID user)
{
    return QString("%1 %2 %3").arg(ShownText(date.ToQDate()), TZVPrescriptionData::tr("by"), FrameData()->GetUser(user).name);
}

QString DateOwnerAndDosage(const Recordset &row)
{
    return QString("%1 %2 %3").arg(ShownText(row.Date("DataDate").ToQDate()), InitialsOf(row.Get<UserDataID>("OwnedBy")), row.Text("Dosage"));
}

QString ViewDispenses(int dispensings, int interval, const QString &unit)
{
    const QString text = QString::number(dispensings);
    return interval <= 0 ? text : QString("%1, %2 %3 %4").arg(text, TZVPrescriptionData::tr("interval"), QString::number(interval), unit);
}

void AddDrugRows(TfrmDataRowPreViewRich &preview, const PrescDrug &drug)
{
    preview.AddTextRow(TZVPrescriptionData::tr("Form"), drug.form);
    preview.AddTextRow(TZVPrescriptionData::tr("Strength"), drug.strength);
    preview.AddTextRow(TZVPrescriptionData::tr("ATC code"), drug.atcCode);
}
}

QString TZVPrescriptionData::PeriodText(const PrescEntry &entry, bool tellsExternal)
{
    QString text = entry.whenNecessary ? tr("When necessary") : entry.endDate.isValid() ? tr("Temporary - time limited") : tr("Continuous");
    text += ' ' + tr("from") + ' ' + ShownText(entry.startDate);
    if (entry.endDate.isValid())
        text += ' ' + tr("to") + ' ' + ShownText(entry.endDate);
    return tellsExternal && entry.external ? text + ' ' + tr("External prescription") : text;
}

void TZVPrescriptionData::WriteRecord(const RecordRows &record, TfrmDataRowPreViewRich &preview, bool inView)
{
    preview.SetImage(Icon(IsForm(record) ? "prescriptionform" : "prescription"));
    preview.SetCaption(IsForm(record) ? tr("Prescription form") : tr("Prescription"));
    if (IsForm(record))
        return WriteForm(record, preview, inView);
    const auto entry = FromRow<PrescEntry>(record);
    preview.AddTextRow(tr("Prescription"), entry.name + ", " + entry.dosage + "\r\n" + PeriodText(entry, inView));
    if (entry.doseChangedRow)
        preview.AddTextRow(tr("Dosage changed"), DateAndName(entry.doseChangedDate, entry.doseChangedBy));
    if (entry.IsDiscontinued())
        preview.AddTextRow(tr("Discontinued"), DateAndName(entry.canceledDate, entry.canceledBy));
    AddDrugRows(preview, entry);
    AddUnlessEmpty(preview, tr("Comment"), entry.comment);
    if (inView)
        WriteHistory(entry, preview);
}

void TZVPrescriptionData::WriteHistory(const PrescEntry &entry, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow({}, {});
    QStringList dosages, forms;
    Recordset history = OfPatient(&IPrescSV::GetDosageHistory, entry.id);
    for (int id = entry.id.value; dosages.size() < history.RecordCount() && history.Locate("DoseChangedDataRowID", id); id = history.Int("DataRowID"))
        dosages << DateOwnerAndDosage(history);
    AddUnlessEmpty(preview, tr("Dosage history"), dosages.join("\r\n"));
    for (Recordset lines = OfPatient(&IPrescSV::GetFormsOfPrescription, entry.origin); !lines.Eof(); lines.Next())
        forms << DateOwnerAndDosage(lines)
              << tr("Dispenses:") + ' ' + ViewDispenses(lines.Int("Iteration"), lines.Int("IterationInterval"), lines.Text("IterationIntervalPeriod"));
    AddUnlessEmpty(preview, tr("Prescription forms"), forms.join("\r\n"));
}

void TZVPrescriptionData::WriteForm(const RecordRows &form, TfrmDataRowPreViewRich &preview, bool inView)
{
    const auto packages = FromRows<PrescPackage>(form.children[1]);
    for (const PrescFormLine &line : FromRows<PrescFormLine>(form.children[0])) {
        preview.AddTextRow(tr("Prescription form"), line.name + ", " + line.dosage);
        AddDrugRows(preview, line);
        preview.AddTextRow(tr("Package"), PackageTexts(packages, line, 1).join(inView ? "\r\n" : ", "));
        AddUnlessEmpty(preview, tr("Strength text"), line.strengthText);
        AddUnlessEmpty(preview, tr("Quantity"), line.quantityText);
        const int interval = line.iterationInterval;
        preview.AddTextRow(tr("Dispenses:"), inView ? ViewDispenses(line.iteration, interval, PeriodUnitText(line.iterationIntervalPeriod, interval))
                                                    : DispensesText(line.iteration, interval, line.iterationIntervalPeriod));
        preview.AddTextRow(tr("Not interchangeable"), line.substitute ? tr("Yes") : tr("No"));
        AddUnlessEmpty(preview, tr("Comment"), line.comment);
        preview.AddTextRow({}, {});
    }
}

void TZVPrescriptionData::WriteEntry(const RecordRows &record, IDataRow &row)
{
    if (IsForm(record))
        return WriteFormEntry(record, row);
    const auto entry = FromRow<PrescEntry>(record);
    const bool isItself = entry.id == row.GetDataRowID();       // else the row that tells of its end was asked for
    row.AddText(tr("Prescription"), false, entry.name + ' ' + entry.form + ' ' + entry.strength);
    row.AddText(!isItself ? tr("Discontinued") : entry.origin == entry.id ? tr("Start medication") : tr("Dosage changed"), true,
                entry.dosage + "\r\n" + PeriodText(entry, true));
    if (entry.doseChangedRow)
        row.AddText({}, true, tr("Dosage changed") + ": " + DateAndName(entry.doseChangedDate, entry.doseChangedBy));
    if (entry.IsDiscontinued() && isItself)
        row.AddText({}, true, tr("Discontinued") + ": " + DateAndName(entry.canceledDate, entry.canceledBy));
    if (!entry.comment.isEmpty())
        row.AddText({}, true, entry.comment);
}

void TZVPrescriptionData::WriteFormEntry(const RecordRows &form, IDataRow &row)
{
    const auto addUnlessEmpty = [&](const QString &caption, const QString &text) {
        if (!text.isEmpty())
            row.AddText(caption, true, text);
    };
    const auto packages = FromRows<PrescPackage>(form.children[1]);
    bool isFirst = true;
    for (const PrescFormLine &line : FromRows<PrescFormLine>(form.children[0])) {
        if (!isFirst)
            row.AddText({}, true, {});
        const QString texts = PackageTexts(packages, line, 2).join(' ');
        row.AddText(isFirst ? tr("Prescription form") : QString(), !isFirst, line.name + ' ' + line.strength + (texts.isEmpty() ? "" : ", " + texts));
        row.AddText(line.formRenew ? tr("Form renewal") : QString(), true, line.dosage);
        addUnlessEmpty(tr("Strength text"), line.strengthText);
        addUnlessEmpty(tr("Quantity"), line.quantityText);
        row.AddText({}, true, tr("Dispenses:") + ' ' + DispensesText(line.iteration, line.iterationInterval, line.iterationIntervalPeriod)
                                  + (line.substitute ? ", " + tr("Not interchangeable") : QString()));
        addUnlessEmpty({}, line.comment);
        isFirst = false;
    }
}

void TZVPrescriptionData::WritePatientPreview(TRichView &view)
{
    const Recordset row = Ask(&IPrescSV::GetPatientAttributes, GetParty()->GetPatient().patientID);
    if (row.IsEmpty())
        return;
    const auto info = FromRow<PrescPatientInfo>(row);
    RichWriter text = view.Writer();
    text.AddText(tr("Prescription info (SV)"), ptHeading, ppHeading);
    if (info.apoDos) {
        text.AddPicture(Icon("prescription").pixmap(16).toImage(), ppLine);
        text.AddText("  " + tr("APODOS"), ptText, -1);
    }
    if (!info.deliveryLocation.isEmpty())
        text.AddText(tr("Delivery location: ") + info.deliveryLocation, ptText, ppLine);
    if (!info.information.isEmpty())
        text.AddText(tr("Information: ") + info.information, ptText, ppLine);
    if (!info.language.trimmed().isEmpty())
        text.AddText(tr("Language: ") + LanguageCodes().GetNameOfValue(info.language), ptText, ppLine);
    if (info.pharmacyID.value > 0) {
        text.AddText(tr("Local pharmacy:"), ptText, ppLine);
        for (const QString &line : PharmacyLines(info.pharmacyID))
            text.AddText("  " + line, ptText, ppLine);
    }
}
