#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "frames/outputs.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_data.h"
#include "modules/record/printedrows.h"
#include "modules/record/sending.h"

// How orders and results read: in a preview, in the casebook, on paper.

namespace {
QString NameOf(UserDataID user)
{
    return FrameData()->GetUser(user).name;
}

QString Headline(const LabRecord &record)
{
    const QString lab = record.lab ? JoinFilled({record.lab->name, record.lab->address1}, " ") : QString();
    return record.IsUrgent() ? lab + " - " + TZVLabData::tr("Urgent") : lab;
}

void AddLine(IDataRow &entry, const QString &text)
{
    if (!text.isEmpty())
        entry.AddText({}, true, text);
}

QList<PrintField<LabOrder>> OrderPrintFields()
{
    using O = LabOrder;
    return {{"ReferredById", FieldType::Integer, 0, [](const O &o) { return o.referredBy.value; }},
            {"ReplyToId", FieldType::Integer, 0, [](const O &o) { return o.replyTo.value; }},
            {"ReferredBy", FieldType::String, 50, [](const O &o) { return NameOf(o.referredBy); }},
            {"ReplyTo", FieldType::String, 50, [](const O &o) { return NameOf(o.replyTo); }},
            {"ReferralComment", FieldType::Memo, 0, [](const O &o) { return o.referralComment; }},
            {"Comment", FieldType::Memo, 0, [](const O &o) { return o.comment; }},
            {"RequestedSampleTime", FieldType::DateTime, 0,
             [](const O &o) { return o.requestedSampleTime.IsEmpty() ? QVariant() : QVariant::fromValue(o.requestedSampleTime); }},
            {"RequestedSampleTimeText", FieldType::String, 30, [](const O &o) { return DateOnPaper(o.requestedSampleTime != o.requestedSampleTime.Day(), o.requestedSampleTime); }}};
}
}

void TZVLabData::WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview)
{
    preview.SetImage(Icon("labresult"));
    if (IsResult(record))
        LoadResultPreview(LabResult::Read(record), preview);
    else
        LoadOrderPreview(LabOrder::Read(record), preview);
}

void TZVLabData::LoadOrderPreview(const LabOrder &order, TfrmDataRowPreViewRich &preview, bool isView)
{
    preview.SetCaption(tr("Lab order"));
    if (order.lab)
        preview.AddTextRow(tr("To:"), isView ? order.lab->Lines() : order.lab->Text());
    if (const Sent sent = GetSent(order.id, order.version); sent.state >= Sent::formerVersion)
        preview.AddTextRow(tr("Sent:"), StateText(sent, tr("This order has been sent")) + " (" + DateTimeToShortString(sent.time) + ')');
    preview.AddTextRow(tr("Order Id:"), QString::number(order.id.value));
    preview.AddTextRow(tr("Priority:"), order.IsUrgent() ? tr("Urgent") : tr("Routine"));
    AddUnlessEmpty(preview, tr("Requested sample time"), FormatSampleTime(order.requestedSampleTime));
    QStringList lines;
    for (const OrderedAnalysis &one : order.analyses)
        lines << JoinFilled({JoinFilled({one.analysis, one.specimen, one.location}), FormatSampleTime(one.sampleTime)},
                            one.sampleTime == one.sampleTime.Day() ? ", " : " ");
    preview.AddTextRow(tr("Analysis:"), lines.join("\r\n"));
    AddUnlessEmpty(preview, tr("Referral comment:"), order.referralComment);
    AddUnlessEmpty(preview, tr("Anamnesis:"), order.anamnesis);
    lines.clear();
    for (const TZVAddInfoType &info : order.info)
        if (isView && !info.name.isEmpty())
            lines << JoinFilled({info.Title(order.info), info.DisplayValue()}, ": ");
    AddUnlessEmpty(preview, tr("Add. Info:"), lines.join("\r\n"));
    AddUnlessEmpty(preview, tr("Medication:"), MedicationText(order.medication));
    preview.AddTextRow(tr("Referred by:"), NameOf(order.referredBy));
    preview.AddTextRow(tr("Reply to:"), NameOf(order.replyTo));
    AddUnlessEmpty(preview, tr("Copy to:"), CopyToText(order.copyTo));
    AddUnlessEmpty(preview, tr("Comment:"), order.comment);
}

void TZVLabData::LoadResultPreview(const LabResult &result, TfrmDataRowPreViewRich &preview)
{
    if (result.lab)
        preview.AddTextRow(tr("From:"), result.lab->Text());
    if (result.IsUrgent())
        preview.AddTextRow(tr("Priority:"), tr("Urgent"));
    if (!result.status.isEmpty())
        preview.AddTextRow(tr("Status:"), CoEdifactCodes::TextOf(result.status));
    for (const TSampleResultRec &sample : result.samples) {
        preview.AddTextRow(tr("Sample:"), sample.Text());
        AddUnlessEmpty(preview, tr("Group Comment:"), sample.groupComment);
        if (!sample.analyses.empty())
            BuildAnalysisTable(sample.analyses, preview.AddTableRow(tr("Analysis:")), false);
    }
    AddUnlessEmpty(preview, tr("Obs. Comment:"), result.observersComment);
    AddUnlessEmpty(preview, tr("Anamnesis:"), result.anamnesis);
    AddUnlessEmpty(preview, tr("Medication:"), MedicationText(result.medication));
    preview.AddTextRow(tr("Referred by:"), NameOf(result.referredBy));
    AddUnlessEmpty(preview, tr("Comment:"), result.comment);
}

void TZVLabData::BuildAnalysisTable(const std::vector<TAnaResultRec> &analyses, RichWriter writer, bool deleted)
{
    const auto remarks = [](const TAnaResultRec &one) {
        QStringList lines{one.StatusRemark(), one.resultText.isEmpty() ? QString() : tr("See attached text."),
                          one.resultImage.isEmpty() ? QString() : tr("See attached image."), one.analysisComment};
        lines.removeAll(QString());
        return lines;
    };
    int rows = 0;
    for (const TAnaResultRec &one : analyses)
        rows += 1 + int(remarks(one).size());
    const RichTable table = writer.AddTable(rows, 3);
    const LaidOutOnce once(table.Table()->document());
    table.SetWidths(QTextLength::PercentageLength, {40, 35, 25});
    table.SetSpacing(3, 0);
    table.SetBorder(1, Look().grid);
    int row = 0;
    for (const TAnaResultRec &one : analyses) {
        const int style = deleted ? rtStrikeOut : one.IsPathological() ? rtHighLight : rtText;
        const QString cells[] = {one.IsPathological() ? '*' + one.analysis : one.analysis, JoinFilled({one.result, one.unit}, " "),
                                 one.range.isEmpty() ? QString() : '(' + one.range + ')'};
        for (int column = 0; column < 3; ++column) {
            table.Cell(row, column).AddText(cells[column], style);
            table.SetVerticalAlignment(row, column, QTextCharFormat::AlignMiddle);
        }
        for (const QString &remark : remarks(one)) {
            table.Merge(++row, 0, 1, 3);
            table.Cell(row, 0).AddText(remark, style);
        }
        ++row;
    }
}

void TZVLabData::WriteEntry(const RecordRows &record, IDataRow &entry)
{
    if (IsResult(record))
        ResultRowPreview(LabResult::Read(record), entry);
    else
        OrderRowPreview(LabOrder::Read(record), entry);
}

void TZVLabData::OrderRowPreview(const LabOrder &order, IDataRow &entry)
{
    entry.AddText(tr("Lab order"), false, Headline(order));
    if (!order.requestedSampleTime.IsEmpty())
        AddLine(entry, tr("Requested sample time") + ' ' + FormatSampleTime(order.requestedSampleTime));
    QStringList lines;
    for (const OrderedAnalysis &one : order.analyses)
        lines << "  " + JoinFilled({one.analysis, UntoldSample(one.analysis, one.specimen, one.location, {})});
    AddLine(entry, lines.join("\r\n"));
    AddLine(entry, order.comment);
}

void TZVLabData::ResultRowPreview(const LabResult &result, IDataRow &entry)
{
    entry.AddText(tr("Lab result"), false, Headline(result));
    AddLine(entry, CoEdifactCodes::TextOf(result.status));
    AddLine(entry, result.observersComment);
    TRichView view;
    for (const TSampleResultRec &sample : result.samples) {
        AddLine(entry, tr("Sample") + ' ' + sample.Text());
        AddLine(entry, sample.groupComment);
        if (sample.analyses.empty())
            continue;
        view.Clear();
        BuildAnalysisTable(sample.analyses, view.Writer(), result.deleted);
        entry.AddRichText({}, true, view);
        for (const TAnaResultRec &one : sample.analyses)        // a copy on paper has no record to open
            if (!one.resultText.isEmpty()) {
                view.Clear();
                view.Writer().AddText(one.resultText, result.deleted ? rtStrikeOut : rtMonoSpace);
                entry.AddRichText(one.analysis, true, view);
            }
    }
    AddLine(entry, result.comment);
}

bool TZVLabData::PrintLabOrder(const RecordRows &rows, bool direct)
{
    using O = LabOrder;
    const O order = O::Read(rows);
    const LabAddress lab = order.lab.value_or(LabAddress());
    // Whoever hurts himself with the sample is treated for what stands there. The comments are for colleagues: only printouts of a clinic's own have them.
    QStringList infections, bloodComments;
    for (Recordset blood = Ask(&ILab::GetPatientAttentions, order.patientID, order.caseBookID, "B"); !blood.Eof(); blood.Next()) {
        infections << blood.Text("Text");
        if (const QString comment = blood.Text("Comment"); !comment.isEmpty())
            bloodComments << (blood.RecordCount() > 1 ? infections.last() + ": " + comment : comment);
    }
    const Recordset pregnancy = Ask(&ILab::GetPatientAttentions, order.patientID, order.caseBookID, "P");      // the message says it, too
    if (!IsStillPregnant(order, pregnancy))
        return false;
    const auto is = [](const QVariant &value) { return [value](const O &) { return value; }; };
    const QList<PrintField<O>> ofCard{
        {"Anamnesis", FieldType::Memo, 0, is(order.anamnesis)},
        {"Priority", FieldType::String, 20, is(CoExamCodes::PriorityCodes().GetNameOfValue(order.priority.trimmed()))},
        {"AddressId", FieldType::Integer, 0, is(lab.addressID.value)},
        {"AddressName", FieldType::String, 50, is(lab.name)},
        {"Address1", FieldType::String, 50, is(lab.address1)},
        {"Address2", FieldType::String, 50, is(lab.address2)},
        {"ZipCode", FieldType::String, 10, is(lab.zipCode)},
        {"City", FieldType::String, 50, is(lab.city)},
        {"Pregnant", FieldType::Boolean, 0, is(!pregnancy.IsEmpty())},
        {"ContBlood", FieldType::Boolean, 0, is(!infections.isEmpty())},
        {"ContBloodText", FieldType::Memo, 0, is(infections.join("\r\n"))},
        {"ContBloodComment", FieldType::Memo, 0, is(bloodComments.join("\r\n"))},
        {"OrderId", FieldType::String, 30, is(order.id ? QString::number(order.id.value) : QString())}};
    TZVReportManager manager(GetParty(), "Lab_OrderCard1");
    manager.unitID = order.unitID;                      // the answer goes there, whoever prints it again
    const Recordset printed = PrintedRows(manager, PrintTable<O>({order}, OrderPrintFields() + ofCard), rows);
    manager.AddMainDataSet("Lab_order", printed);
    manager.AddXDataset("Lab_item", rows.children[lcOrdered]);
    manager.AddXDataset("Lab_medication", rows.children[lcMedication]);
    manager.AddXDataset("Lab_copy_to", rows.children[lcCopyTo]);
    Recordset answers = rows.children[lcInfo];
    std::optional<ClinicForms> forms(std::in_place);
    for (answers.First(); !answers.Eof(); answers.Next()) {
        const auto answer = FromRow<TZVAddInfoType>(answers);
        answers.Set("Name", answer.Title(order.info));
        if (answer.GetKind() != TZVAddInfoType::YesNo)          // the printout has its own words for that
            answers.Set("Value", answer.DisplayValue());
        answers.Post();
    }
    forms.reset();
    manager.AddXDataset("Lab_additional_info", answers);
    manager.SetPatientID(order.patientID);              // "My work" has none
    manager.SetAddressID(lab.addressID);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(true);
    return manager.Execute();
}

bool TZVLabData::PrintOrderList(const RecordRows &orders)
{
    Recordset row = orders;
    const auto column = [&row](const char *name) { return [&row, name](const LabOrder &o) { return row.Locate("DataRowID", o.id), row.Value(name); }; };
    const QList<PrintField<LabOrder>> ofList{{"AddressName", FieldType::String, 50, column("AddressName")},
                                             {"Priority", FieldType::String, 1, [](const LabOrder &o) { return o.priority; }},
                                             {"ResultCount", FieldType::Integer, 0, column("ResultCount")}};
    TZVReportManager manager(GetParty(), "LabOrder_List1");
    const Recordset printed = PrintedRows(manager, PrintTable<LabOrder>(FromRows<LabOrder>(orders), OrderPrintFields() + ofList), orders);
    manager.AddMainDataSet("LabOrder", printed);
    return manager.Execute();
}
