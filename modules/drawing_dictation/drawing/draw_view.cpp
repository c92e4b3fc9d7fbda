#include "modules/drawing_dictation/drawing/draw_view.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/draw.h"
#include "frames/rowcommand.h"
#include "modules/drawing_dictation/drawing/drawcanvas.h"
#include "modules/record/privacy.h"

TfrmDrawView::TfrmDrawView(QWidget *parent)
    : OfModule(parent, tr("View Draw"), new QStackedWidget), cxTLDraw(new TZVTreeList),
      cxCheckLargeNeedles(ui::MakeField<QCheckBox>("cxCheckLargeNeedles", tr("View with large needles"))), pages_(static_cast<QStackedWidget *>(workSpace)),
      settings_(std::make_shared<TDrawGraphicSettings>())
{
    using namespace ui;
    helpContext = 17004;
    cxTLDraw->setObjectName("cxTLDraw");
    cxTLDraw->AddColumn({}, 100).SetAutoWidth(true);
    cxTLDraw->SetOptions(tgoKeepOpen);
    cxTLDraw->SubTreeList->setHeaderHidden(true);
    pages_->addWidget(page(PreView));
    ZVSlidePanel->SetCaption(tr("Drawing and images"));
    ZVSlidePanel->SetPanelState(spFixed);
    ShowSlidePanel(column(cxTLDraw, cxCheckLargeNeedles));

    ToolBar()->addSeparator();
    AddTool("btnMagnify", tr("Magnifier"), "zoomin", [this] {
        const auto usual = TZVDrawSettings::Load();
        Canvas()->ShowMagnifier(usual.magnifyZoom, usual.magnifySize);
    });
    AddTool("btnProperties", tr("Properties"), "tools", [this] { Canvas()->ShowProperties(); })->setToolTip(tr("properties"));

    PreView->OnJump = [this](TRichView *, int row, const QString &) { cxTLDraw->SetSelectedRow(row); };
    frmNotatInfo1->SetOnVersionChange([this] {
        ShowVersion(frmNotatInfo1->GetVersion());
        cxTLDraw->SetSelectedRow(0);
    });
    on(cxTLDraw->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmDrawView::ShowPage);
    on(cxCheckLargeNeedles, &QCheckBox::toggled, this, [this](bool large) {
        settings_->largeNeedles = large;
        for (TFrameDrawImage *const canvas : pages_->findChildren<TFrameDrawImage *>())
            canvas->ResizeNeedles();
    });
    ShowPage();
}

void TfrmDrawView::InitFrame()
{
    cxCheckLargeNeedles->setChecked(TZVDrawSettings::Load().useLargeNeedles);
    RecordView::InitFrame();
}

TFrameDrawImage *TfrmDrawView::Canvas() const
{
    return qobject_cast<TFrameDrawImage *>(pages_->currentWidget());
}

void TfrmDrawView::ShowVersion(int version)
{
    const RecordRows drawing = Module().GetRow(dataRowID, version);
    Module().CheckPatient(drawing);
    const bool isShown = !drawing_.IsEmpty() && drawing_.Int("Version") == drawing.Int("Version");
    drawing_ = drawing;
    frmNotatInfo1->LoadFromRecordset(drawing_);
    Module().FillSummary(*PreView, drawing_, [this](RichWriter writer) { AddThumbnails(writer); });
    UpdateButtons();
    if (isShown)                        // whoever looks at an image goes on
        return;
    cxTLDraw->Clear();
    while (pages_->count() > 1)
        delete pages_->widget(1);
    cxTLDraw->AddRow(0, true, drawing_.Text("Name"));
    for (Recordset images = drawing_.children[TZVDrawData::Images]; !images.Eof(); images.Next()) {
        AddImagePage(images.Int("ImageID"));
        cxTLDraw->AddRow(1, false, images.Text("ImageName"));
    }
    cxTLDraw->FullExpand();
    cxTLDraw->SetSelectedRow(0);
    ShowPage();
}

// An image that cannot be opened has an empty page: rows, pages and thumbnails keep the same numbers.
void TfrmDrawView::AddImagePage(int imageID)
{
    const Recordset image = Ask(&IDraw::GetImage, imageID);
    TFrameDrawImage *canvas = nullptr;
    QString failure;
    try {
        canvas = new TFrameDrawImage(image, settings_, true);
    } catch (const Error &error) {
        failure = error.Text();
    }
    pages_->addWidget(canvas ? canvas : new QWidget);
    if (canvas) {
        on(canvas, &TFrameDrawImage::SelectionState, Tool("btnProperties"), &QAction::setEnabled);
        failure = canvas->LoadItems(drawing_.children[TZVDrawData::Items]);
    }
    if (!failure.isEmpty())
        MessageDlgDefault(tr("Error loading image") + ": " + failure, mtError, mbOK);
}

// Each image under its name, and beside it what lies on it.
void TfrmDrawView::AddThumbnails(RichWriter writer) const
{
    Recordset images = drawing_.children[TZVDrawData::Images];
    if (images.IsEmpty())
        return;
    const RichTable table = writer.AddTable(2 * images.RecordCount(), 2);
    table.SetBorder(1, Look().grid);
    table.SetWidths(QTextLength::FixedLength, {96, 0});
    for (int row = 0; !images.Eof(); images.Next(), row += 2) {
        table.Merge(row, 0, 1, 2);
        table.Cell(row, 0).AddText(images.Text("ImageName"), rtLink, rpText, images.RecNo());
        table.Cell(row + 1, 0).AddPicture(ThumbnailOf(images), -1, images.RecNo());
        const QList<DrawItemText> texts = SortedByKind(ItemTexts(drawing_.children[TZVDrawData::Items], images.Int("ImageID")));
        if (texts.isEmpty())
            continue;
        const RichTable objects = table.Cell(row + 1, 1).AddTable(int(texts.size()), 2);        // a long text stays beside its kind
        objects.SetWidths(QTextLength::FixedLength, {80, 0});
        for (int line = 0; line < texts.size(); ++line) {
            objects.Cell(line, 0).AddText(texts[line].kind);
            objects.Cell(line, 1).AddText(texts[line].details);
        }
    }
}

void TfrmDrawView::ShowPage()
{
    pages_->setCurrentIndex(std::max(0, cxTLDraw->GetSelectedRow()));
    TFrameDrawImage *const canvas = Canvas();
    if (canvas)
        canvas->DeselectAll();
    Tool("btnMagnify")->setEnabled(canvas);
    Tool("btnProperties")->setEnabled(false);
    cxCheckLargeNeedles->setEnabled(canvas && canvas->imageType == acupunctureImage);
}

void TfrmDrawView::Print()
{
    constexpr FieldType memo = FieldType::Memo;
    Recordset pictures({{"ImageName", FieldType::String, 100}, {"Image", FieldType::Blob}, {"DrawItem", memo}, {"Needles", memo}, {"Painareas", memo},
                        {"Symbols", memo}, {"Tens", memo}, {"Ultrasound", memo}, {"Comments", memo}});
    for (Recordset images = drawing_.children.value(TZVDrawData::Images); !images.IsEmpty() && !images.Eof(); images.Next()) {
        const WaitCursor wait;
        const auto *const canvas = qobject_cast<TFrameDrawImage *>(pages_->widget(images.RecNo()));
        const QList<DrawItemText> texts = SortedByKind(ItemTexts(drawing_.children[TZVDrawData::Items], images.Int("ImageID")));
        const auto lines = [&](std::optional<DrawTool> kind) {
            QStringList lines;
            for (const DrawItemText &text : texts)
                if (!kind || text.kind == DrawTypes::KindName(*kind))
                    lines << (kind ? text.details : text.Line());
            return lines.join("\r\n");
        };
        QStringList comments;
        for (const DrawItemText &text : texts)
            if (!text.comment.isEmpty())
                comments << text.LineWithComment();
        pictures.AddRow({images.Text("ImageName"), canvas ? WriteImageFile({.image = canvas->Composition()}) : QByteArray(), lines({}), lines(dtNeedle),
                         lines(dtFreeArea), lines(dtSymbol), lines(dtTens), lines(dtUltra), comments.join("\r\n")});
    }
    if (pictures.IsEmpty())
        pictures.AddRow(QVariantList(pictures.FieldCount()));
    TZVReportManager manager(GetParty(), "Draw_Card2");
    const Recordset head = DrawingHeaderInfo(manager, Module().GetRow(dataRowID, frmNotatInfo1->GetVersion()));     // it may have been changed since
    manager.AddMainDataSet("Image_Info", pictures);
    manager.AddXDataset("Header_Info", head);
    manager.Execute();
}

#include "moc_draw_view.cpp"
