#include "modules/prescriptions/international/presc_data.h"
#include "controls/richtext/richpreview.h"
#include "core/base/text.h"
#include "formats/messages/zrkmessage.h"
#include "modules/prescriptions/international/presc_dosech.h"
#include "modules/prescriptions/international/presc_edit.h"
#include "modules/prescriptions/international/presc_overview.h"
#include "modules/prescriptions/international/presc_settings.h"
#include "modules/record/sending.h"

int UnitsInPackage(const QString &package)
{
    static const QRegularExpression parts("(\\d{1,4})\\s*[x×*]\\s*(\\d{1,4})(?!\\d|[.,]\\d|\\s*(mg|mcg|mikrog|[µμ]g|IU|IE|E\\b|mmol|[cm]m\\b|%))",
                                          QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = parts.match(package);
    return match.hasMatch() ? match.captured(1).toInt() * match.captured(2).toInt() : ExtractLeadingNumber(package);
}

TZVPrescData::TZVPrescData(QObject *container)
    : MedicationModule(container, module, {.name = "Presc", .icon = "prescription", .dataSet = "Prescriptions", .caption = tr("Prescription"),
                                       .newHint = tr("New prescription"), .overview = tr("Overview"),
                                       .overviewHint = tr("Prescriptions overview"), .overviewMenu = tr("Prescription"),
                                       .overviewFrame = Make<TfrmPrescOverView>, .editFrame = Make<TfrmPrescEdit>,
                                       .viewFrame = Make<TfrmPrescView>, .miniFrame = Make<TfrmPrescMini>,
                                       .settingsFrame = Make<TZVPrescSettingsFrame>},
                       Make<TfrmPrescDoseCh>)
{
    entryCaption = tr("Prescription");
    commentHelp = 16010;
    commentDataSet = "Prescription_Comment";
    overviewMenu->menuAction()->setObjectName("act00Prescription");
    OfferGraph("act07ViewGraphPresc", tr("Prescriptions graphical overview"), Make<TfrmPrescGraphView>, mcOverView, vsNone, "graph");
}

void TZVPrescData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &)
{
    Ask(&IPresc::CancelPrescription, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
}

// Texts

void TZVPrescData::WriteDrug(const RecordRows &record, TfrmDataRowPreViewRich &preview) const
{
    const auto drug = FromRow<PrescInt>(record);
    preview.AddTextRow(tr("Preparation form"), drug.form);
    preview.AddTextRow(tr("Strength"), drug.strength);
    preview.AddTextRow(tr("ATC code"), drug.atc);
    preview.AddTextRow(tr("Diagnose"), drug.diagnoseCode.trimmed() + ' ' + drug.diagnose);
    if (drug.reimbursment > 0)
        preview.AddTextRow(tr("Reimbursment"), QString::number(drug.reimbursment));
}

void TZVPrescData::WriteEntry(const RecordRows &record, IDataRow &entry)
{
    const auto drug = KnownOfRow<PrescEntry>(record);
    QString text = drug.name + ", " + drug.strength;
    if (!drug.form.isEmpty())
        text += ", " + drug.form;
    if (!drug.dosage.isEmpty())
        text += "\r\n" + drug.dosage;
    entry.AddText(tr("Prescription"), false, text + "\r\n" + PeriodText(drug, true));
    for (const auto &[caption, ending] : Endings(drug))
        entry.AddText(caption, true, ending);
    if (!drug.comment.trimmed().isEmpty())
        entry.AddText({}, true, drug.comment);
}

// Paper and pharmacy

Recordset TZVPrescData::PrintFields(const RecordRows &rows) const
{
    using enum FieldType;
    const QStringList copied{"Name", "Strength", "Form", "ShortForm", "Dosage", "ShortDosage", "StartDate", "EndDate", "WhenNecessary", "ATC",
                             "Comment", "CanceledBy", "CanceledDate", "DoseChangedBy", "DoseChangedDate", "ExternalPrescription",
                             "DiagnoseCode", "Diagnose", "Iteration", "Substitute", "Reimbursment"};
    Recordset fields, source = rows;
    CopyFieldDefs(fields, source, copied);
    for (const FieldDef &field : QList<FieldDef>{{"CanceledByName", String, 50}, {"DoseChangedByName", String, 50}, {"Sort", Integer}})
        fields.AddField(field);
    for (source.First(); !source.Eof(); source.Next()) {
        fields.Append();
        CopyFieldValues(fields, source, copied);
        WritePrintedState(fields, KnownOfRow<PrescEntry>(source));
        fields.Post();
    }
    return fields;
}

bool TZVPrescData::SendRow(DataRowID id)
{
    const RecordRows rows = GetRow(id);
    const auto drug = FromRow<PrescInt>(rows);
    if (drug.addressID.value <= 0) {
        MessageDlgDefault(tr("Address missing"), mtWarning, mbOK);
        return false;
    }
    const auto message = NewZRKMessage();
    const auto body = message.Body().ZRKPrescriptionInt();
    const auto addTexts = [&](std::initializer_list<std::pair<const char *, QString>> texts) {
        for (const auto &[element, text] : texts)
            if (!text.isEmpty())
                body.Child(element).SetNodeText(text);
    };
    body.SetOurRef(QString::number(drug.id.value));         // else a correction would be dispensed beside what it corrects
    body.SetOurRefVer(QString::number(drug.version));
    body.SetName(drug.name);
    const Dose seen = OpenDose({drug.dosage, drug.shortDosage, drug.whenNecessary});          // as lists and editor show it
    addTexts({{"Strength", drug.strength}, {"Form", drug.form}, {"ShortForm", drug.shortForm}, {"AtcCode", drug.atc}, {"Dosage", DosageInOneLine(seen.words)},
              {"Package", drug.package}});
    body.SetQuantity(drug.packageNum);
    body.SetSubstitute(drug.substitute);
    body.SetIteration(drug.iteration);
    body.SetReimbursment(drug.reimbursment);
    addTexts({{"DrugID", drug.drugID}, {"PackageID", drug.packageID}});
    if (!drug.diagnoseCode.isEmpty())
        body.Diagnosis().SetCode(drug.diagnoseCode);
    if (!drug.diagnose.isEmpty())
        body.Diagnosis().SetName(drug.diagnose);

    return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoPresc::CreateRemote(FrameData()->host)), rows, message.XML(), drug.addressID,
                                    tr("Prescription form"));
}

#include "moc_presc_data.cpp"
