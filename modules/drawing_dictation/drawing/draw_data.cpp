#include "modules/drawing_dictation/drawing/draw_data.h"
#include "controls/imagefile.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/rowvalues.h"
#include "core/facade/draw.h"
#include "modules/drawing_dictation/drawing/draw_edit.h"
#include "modules/drawing_dictation/drawing/draw_overview.h"
#include "modules/drawing_dictation/drawing/draw_settings.h"
#include "modules/drawing_dictation/drawing/draw_view.h"
#include "modules/record/ownrecords.h"
#include "modules/record/printedrows.h"

namespace {
// The names above the pictures, an image in each column.
void AddThumbnails(RichWriter writer, Recordset images)
{
    if (images.IsEmpty())
        return;
    const RichTable table = writer.AddTable(2, images.RecordCount());
    QTextTableFormat format = table.Table()->format();
    format.setWidth(QTextLength());
    table.Table()->setFormat(format);
    table.SetSpacing(2, 0);
    table.SetBorder(1, Look().hairline);
    images.SetSort("ImageID");
    for (images.First(); !images.Eof(); images.Next()) {
        QImage thumbnail = ThumbnailOf(images);
        if (images.Bool("Deleted")) {
            QPainter painter(&thumbnail);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(Qt::red, 3));
            painter.drawLine(0, 0, thumbnail.width(), thumbnail.height());
            painter.drawLine(0, thumbnail.height(), thumbnail.width(), 0);
        }
        const int column = images.RecNo() - 1;
        table.Cell(0, column).AddText(images.Text("ImageName"));
        table.Cell(1, column).AddPicture(thumbnail);
    }
}
}

QImage ThumbnailOf(const Recordset &image)
{
    QImage thumbnail = PictureOf(image.Bytes("ThumbNail"));
    if (thumbnail.isNull()) {
        thumbnail = QImage(90, 90, QImage::Format_RGB32);
        thumbnail.fill(Qt::white);
    }
    return thumbnail.convertToFormat(QImage::Format_RGB32);
}

Recordset DrawingHeaderInfo(const TZVReportManager &manager, const Recordset &drawings)
{
    return PrintedRows(manager, PrintTable<Drawing>(FromRows<Drawing>(drawings), {
        {"DrawingName", FieldType::String, 100, [](const Drawing &d) { return d.name; }},
        {"DrawingComment", FieldType::Memo, 0, [](const Drawing &d) { return d.comment; }},
        {"DrawingDate", FieldType::DateTime, 0, [](const Drawing &d) { return QVariant::fromValue(d.dataDate); }}}), drawings);
}

TZVDrawData::TZVDrawData(QObject *container)
    : RecordModule(container, module, {.name = "Draw",
                                       .records = RecordsOf(&IDraw::NewDrawing, &IDraw::GetDrawings, &IDraw::GetDrawingVersion, &IDraw::SignDrawing,
                                                            &IDraw::SaveDrawing),
                                       .icon = "draw", .caption = tr("Draw"), .newHint = tr("Draw"), .overview = tr("Draw"),
                                       .overviewHint = tr("Draw"),
                                       .overviewFrame = Make<TfrmDrawOverView>, .editFrame = Make<TfrmDrawEdit>, .viewFrame = Make<TfrmDrawView>,
                                       .miniFrame = Make<TfrmDrawMini>, .settingsFrame = Make<TZVDrawSettingsFrame>})
{
}

QWidget *TZVDrawData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    if (command.GetFrameKind() != mcPreView)
        return RecordModule::CreateFrame(parent, command, target);
    auto preview = std::make_unique<TfrmDataRowPreViewRich>(parent);
    FillDataRowPreview(*preview, command.param.GetDataRowID());
    return preview.release();
}

RecordRows TZVDrawData::NewRow()
{
    RecordRows rows = RecordModule::NewRow();
    rows.Set("Name", tr("New drawing"));
    rows.Post();
    return rows;
}

void TZVDrawData::Preview(const Drawing &record, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Name:"), record.name);
    preview.AddTextRow(tr("Comment:"), record.comment);
}

void TZVDrawData::FillSummary(TfrmDataRowPreViewRich &preview, const Recordset &drawing, const std::function<void(RichWriter)> &thumbnails)
{
    preview.BeginUpdate();
    preview.SetImage(Icon(Info().icon));
    preview.SetCaption(Info().caption);
    preview.LoadDataRowInfo(drawing);
    Preview(FromRow<Drawing>(drawing), preview);
    thumbnails(preview.AddTableRow(tr("Thumbnails:")));
    preview.EndUpdate();
}

void TZVDrawData::FillDataRowPreview(TfrmDataRowPreViewRich &preview, DataRowID id)
{
    const WaitCursor wait;
    const Recordset images = Ask(&IDraw::GetDrawingPreview, id);
    FillSummary(preview, images, [&](RichWriter writer) { AddThumbnails(writer, images); });
}

void TZVDrawData::GetDataRowPreview(IDataRow &row)
{
    const WaitCursor wait;
    const Recordset images = Ask(&IDraw::GetDrawingPreview, row.GetDataRowID());
    row.AddText(Info().caption, false, images.Text("Name"));
    if (!images.IsNull("Comment"))
        row.AddText({}, true, images.Text("Comment"));
    TRichView view;
    AddThumbnails(view.Writer(), images);
    row.AddRichText(tr("Images"), true, view);
}

void TZVDrawData::PrintAllDrawings()
{
    QList<DataRowID> ids;
    for (const Drawing &drawing : Read(GetRows()))
        ids << drawing.id;
    PrintDrawings(ids);
}

void TZVDrawData::PrintDrawings(const QList<DataRowID> &ids)
{
    Recordset drawings(Ask(&IDraw::NewDrawing)[0].Fields());
    // In DrawItemLines each comment stands with its object.
    Recordset pictures({{"ImageName", FieldType::String, 100}, {"Thumbnail", FieldType::Blob}, {"DrawItems", FieldType::Memo},
                        {"DrawItemComments", FieldType::Memo}, {"DrawItemLines", FieldType::Memo}, {"DataRowID", FieldType::Integer}});
    for (const WaitCursor wait; const DataRowID id : ids) {
        const RecordRows drawing = GetRow(id);
        drawings.AddRow(ValuesOfRow(drawing));
        for (Recordset images = drawing.children[Images]; !images.Eof(); images.Next()) {
            QStringList items, comments, lines;
            for (const DrawItemText &text : ItemTexts(drawing.children[Items], images.Int("ImageID"))) {
                items << text.Line();
                comments << text.comment;
                lines << text.LineWithComment();
            }
            pictures.AddRow({images.Text("ImageName"), images.Bytes("ThumbNail"), items.join("\r\n"), comments.join("\r\n"), lines.join("\r\n"), id.value});
        }
    }
    TZVReportManager manager(GetParty(), "Draw_Card1");
    Recordset heads = DrawingHeaderInfo(manager, drawings);
    for (Recordset *const rows : {&heads, &pictures})
        if (rows->IsEmpty())
            rows->AddRow(QVariantList(rows->FieldCount()));
    manager.AddMainDataSet("Header_Info", heads);
    manager.AddRelaDataset("Image_Info", pictures);
    manager.SetMasterFields("DataRowId");
    manager.Execute();
}

#include "moc_draw_data.cpp"
