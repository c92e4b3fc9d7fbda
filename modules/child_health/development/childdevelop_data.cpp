#include "modules/child_health/development/childdevelop_data.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/facade/childdevelopment.h"
#include "modules/child_health/development/childdevelop_edit.h"
#include "modules/child_health/development/childdevelop_settings.h"
#include "modules/child_health/development/childdevelop_table.h"
#include "modules/record/ownrecords.h"

namespace {
// Category, answer and comment of each item.
void BuildExaminationTable(const ChildExamination &examination, RichWriter writer, bool struckOut)
{
    const AgeStep *const step = FindAgeStep(examination.examType);
    if (!step)
        return;
    const QList<ExaminationItem> items = ItemsOfRows(*step, examination.Document());
    const RichTable table = writer.AddTable(int(items.size()), 3);
    const LaidOutOnce once(table.Table()->document());
    table.SetSpacing(3, 0);
    table.SetBorder(1, Look().hairline);
    table.SetWidths(QTextLength::PercentageLength, {27, 38, 35});
    for (int row = 0; row < items.size(); ++row) {
        const ExaminationItem &item = items[row];
        const int style = struckOut ? rtStrikeOut : item.remark ? rtHighLight : rtText;
        if (!item.place) {
            if (const int rows = int(std::ranges::count(items, item.category, &ExaminationItem::category)); rows > 1)
                table.Merge(row, 0, rows, 1);
            table.Cell(row, 0).AddText(GetCategoryCaption(item.category), style);
        }
        table.Cell(row, 1).AddText(item.Text(), style);
        table.Cell(row, 2).AddText(item.comment, style);
    }
}
}

TZVChildDevelopData::TZVChildDevelopData(QObject *container)
    : RecordModule(container, module, {.name = "ChildDevelop",
                                       .records = RecordsOf(&IChildDevelopment::NewChildDevelopment, &IChildDevelopment::GetChildDevelopments,
                                                            &IChildDevelopment::GetChildDevelopmentVersion, &IChildDevelopment::SignChildDevelopment,
                                                            &IChildDevelopment::SaveChildDevelopment),
                                       .icon = "childdevelop", .caption = tr("Child development"), .newHint = tr("Child development"),
                                       .overview = tr("Child development"), .overviewHint = tr("Child development overview"),
                                       .overviewFrame = Make<TfrmChildDevelopTable>, .editFrame = Make<TfrmChildDevelopEdit>,
                                       .viewFrame = Make<TfrmChildDevelopView>, .miniFrame = Make<TfrmChildDevelopMini>,
                                       .settingsFrame = Make<TZVChildDevelopSettingsFrame>})
{
}

void TZVChildDevelopData::Preview(const ChildExamination &examination, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Undersökning") + ':', GetExamTypeName(examination.examType));
    preview.AddTextRow(tr("Kommentar") + ':', examination.comment);
    BuildExaminationTable(examination, preview.RichView1->Writer(), false);
}

void TZVChildDevelopData::FillItemPreview(TfrmDataRowPreViewRich &preview, const ChildExamination &examination, const QString &category,
                                          const ExaminationItem &item)
{
    const WaitCursor wait;
    const RecordRows record = GetRow(examination.id, examination.version);      // the head of the version that the item is from
    preview.BeginUpdate();
    preview.SetImage(GetImage());
    preview.SetCaption(Info().caption);
    preview.LoadDataRowInfo(record);
    if (!item.name.isEmpty())
        preview.AddTextRow(tr("Undersökning") + ':', GetExamTypeName(examination.examType));
    preview.AddTextRow(tr("Kategori") + ':', category);
    if (!item.value.isEmpty())
        preview.AddTextRow(tr("Värde") + ':', item.value + ' ' + item.name);
    AddUnlessEmpty(preview, tr("Kommentar") + ':', item.comment);
    preview.EndUpdate();
}

void TZVChildDevelopData::Entry(const ChildExamination &examination, IDataRow &entry)
{
    TRichView view;
    view.Writer().AddText(GetExamTypeName(examination.examType), examination.deleted ? rtStrikeOut : rtTitle);
    if (!examination.comment.isEmpty())
        view.Writer().AddText(QString(examination.comment).replace("\r\n", " "), examination.deleted ? rtStrikeOut : rtText);
    entry.AddRichText(Info().caption, false, view);
    view.Clear();
    BuildExaminationTable(examination, view.Writer(), examination.deleted);
    entry.AddRichText({}, true, view);
}

void TZVChildDevelopData::PrintItems(Recordset examinations, const QString &reportItem)
{
    Recordset printed(QList<FieldDef>{{"Date", FieldType::String, 10}, {"ExamCategory", FieldType::String, 50}, {"ItemName", FieldType::String, 100},
                                      {"ItemValue", FieldType::String, 100}, {"ItemComment", FieldType::Memo}, {"RemarkItem", FieldType::Boolean},
                                      {"ExamType", FieldType::String, 100}, {"Comment", FieldType::Memo}});
    TZVReportManager::AddJournalFieldDefs(printed);
    TZVReportManager manager(GetParty(), reportItem);
    for (examinations.First(); !examinations.Eof(); examinations.Next()) {
        const auto examination = FromRow<ChildExamination>(examinations);
        for (const ExaminationItem &item : ReadItems(examination.Document())) {
            printed.Append();
            printed.Set("Date", DateOnPaper(false, examination.dataDate.Day()));
            printed.Set("ExamCategory", GetCategoryCaption(item.category));
            printed.Set("ItemName", item.name);
            printed.Set("ItemValue", item.value);
            printed.Set("ItemComment", item.comment);
            printed.Set("RemarkItem", item.remark);
            printed.Set("ExamType", GetExamTypeName(examination.examType));
            printed.Set("Comment", examination.comment);
            printed.Post();
            manager.FillJournalFields(printed, examinations);
        }
    }
    printed.First();
    manager.AddMainDataSet(Info().dataSet, printed);
    manager.Execute();
}

#include "moc_childdevelop_data.cpp"
