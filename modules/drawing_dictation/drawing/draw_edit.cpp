#include "modules/drawing_dictation/drawing/draw_edit.h"
#include "controls/imagefile.h"
#include "controls/secondclick.h"
#include "core/base/savefile.h"
#include "core/facade/draw.h"
#include "modules/drawing_dictation/drawing/drawtools.h"

TfrmDrawEdit::TfrmDrawEdit(QWidget *parent) : RecordEdit(parent, tr("New Draw"), tr("Edit Draw")), tools_(new DrawToolPanel)
{
    using namespace ui;
    helpContext = 17002;
    QPushButton *const btnAdd = button("btnAdd", tr("Add"));
    auto *const comment = MakeField<QPlainTextEdit>("cxMemoDrawComment");
    comment->setFixedHeight(2 * comment->fontMetrics().lineSpacing() + 12);
    comment->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    FrameSelectImage = new TFrameDrawSelectImage(btnAdd);
    cxPageContainer->setObjectName("cxPageContainer");
    cxPageContainer->setDocumentMode(true);
    cxPageContainer->addTab(page(bind("cxTextDrawName", tr("Name:"), &Drawing::name), bind(comment, tr("Comment:"), &Drawing::comment), FrameSelectImage,
                                 row(btnAdd, stretch())), tr("Drawing"));
    SetForm(cxPageContainer);
    ZVSlidePanel->SetPanelState(spFixed);
    ShowSlidePanel(column(tools_));
    ZVSlidePanel->SetOpenWidth(tools_->minimumSizeHint().width() + 32);        // the images need the room

    ToolBar()->addSeparator();
    AddTool("btnAddImage", tr("Add"), "add", [this] { AddImage(); })->setToolTip(tr("Open new image"));
    AddTool("btnCloseImage", tr("Remove"), "remove", [this] { CloseImage(); })->setToolTip(tr("Close selected image"));
    AddTool("btnSaveAs", tr("Save As"), "export", [this] { SaveAs(); });
    ToolBar()->addSeparator();
    AddTool("btnMagnify", tr("&Magnifier"), "zoomin", [this] {
        const auto usual = TZVDrawSettings::Load();
        Canvas()->ShowMagnifier(usual.magnifyZoom, usual.magnifySize);
    });
    AddTool("btnTemplates", tr("&Templates"), "template", [this] { EditTemplates(); });
    AddTool("btnProperties", tr("&Properties"), "tools", [this] { Canvas()->ShowProperties(); });
    on(btnAdd, &QPushButton::clicked, this, [this] { OpenImages(FrameSelectImage->GetChoice()); });
    on(cxPageContainer, &QTabWidget::currentChanged, this, &TfrmDrawEdit::PageChanged);
}

void TfrmDrawEdit::InitFrame()
{
    RecordEdit::InitFrame();
    opened_ = record;
    if (IsNew())
        bind.FieldOf<QLineEdit>(&Drawing::name)->selectAll();
}

void TfrmDrawEdit::FillChoices()
{
    Tool("btnTemplates")->setVisible(FrameData()->adminLevel != 0);
    tools_->LoadSettings();
    FrameSelectImage->Load(GetParty()->GetCaseBookID());
    PageChanged();
}

void TfrmDrawEdit::SaveUserSettings(TRegItem *settings)
{
    tools_->SaveSettings(TZVCustomSettings(settings));
}

TFrameDrawImage *TfrmDrawEdit::Canvas() const
{
    return qobject_cast<TFrameDrawImage *>(cxPageContainer->currentWidget());
}

QList<TFrameDrawImage *> TfrmDrawEdit::Canvases() const
{
    QList<TFrameDrawImage *> canvases;
    for (int tab = 1; tab < cxPageContainer->count(); ++tab)
        canvases << static_cast<TFrameDrawImage *>(cxPageContainer->widget(tab));
    return canvases;
}

QList<int> TfrmDrawEdit::UsedImageIDs() const
{
    QList<int> ids = unopened_;
    for (const TFrameDrawImage *const canvas : Canvases())
        ids << canvas->imageID;
    return ids;
}

void TfrmDrawEdit::PageChanged()
{
    TFrameDrawImage *const canvas = Canvas();
    tools_->SetCanvas(canvas);
    for (const char *const name : {"btnCloseImage", "btnSaveAs", "btnMagnify", "btnTemplates"})
        Tool(name)->setEnabled(canvas);
    Tool("btnProperties")->setEnabled(false);
}

void TfrmDrawEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    if (cxPageContainer->count() == 1)
        for (const char *const name : {"btnSave", "btnSign"})
            Tool(name)->setEnabled(false);
}

// Images

void TfrmDrawEdit::Prepare(RecordRows &opened)
{
    if (std::exchange(isShown_, true))          // after a save: the tabs show what was stored
        return;
    waitsForTemplateName_ = IsNew();
    // Until it is open an image counts as one that cannot be: whatever ends the loading, no save takes it away.
    for (Recordset images = opened.children[TZVDrawData::Images]; !images.Eof(); images.Next())
        unopened_ << images.Int("ImageID");
    for (const int id : QList(unopened_))
        if (OpenImage(id, opened.children[TZVDrawData::Items]))
            unopened_.removeOne(id);
    ImagesOpened();
}

bool TfrmDrawEdit::OpenImage(int imageID, const Recordset &items)
{
    const auto tell = [](const QString &reason) { MessageDlgDefault(tr("ERROR: %1").arg(reason), mtError, mbOK); };
    const Recordset image = Ask(&IDraw::GetImage, imageID);
    TFrameDrawImage *canvas = nullptr;
    try {
        const WaitCursor wait;
        canvas = new TFrameDrawImage(image, tools_->settings, false);
    } catch (const Error &error) {
        tell(error.Text());
        return false;
    }
    const QString failure = items.IsOpen() ? canvas->LoadItems(items) : QString();
    cxPageContainer->addTab(canvas, QString(canvas->imageName).replace('&', "&&"));
    tools_->Connect(canvas);
    on(canvas, &TFrameDrawImage::Change, this, [this] { DataChanged(); });
    on(canvas, &TFrameDrawImage::SelectionState, Tool("btnProperties"), &QAction::setEnabled);
    if (!failure.isEmpty())
        tell(failure);
    return true;
}

void TfrmDrawEdit::OpenImages(const TFrameDrawSelectImage::Choice &choice)
{
    const Recordset items = choice.templateID ? Ask(&IDraw::GetTemplate, choice.templateID)[2] : Recordset();
    bool opened = false;
    for (const int id : choice.imageIDs)
        if (!UsedImageIDs().contains(id) && OpenImage(id, items)) {
            opened = true;
            DataChanged();
        }
    if (opened && choice.templateID && std::exchange(waitsForTemplateName_, false) && IsNew()) {
        if (record.name == opened_.name)            // what the user has typed stays
            record.name = choice.templateName;
        if (record.comment == opened_.comment)
            record.comment = choice.templateComment;
        Store();
        ShowRecord();
    }
    ImagesOpened();
}

void TfrmDrawEdit::ImagesOpened()
{
    FrameSelectImage->RefreshImages(UsedImageIDs());
    cxPageContainer->setCurrentIndex(cxPageContainer->count() - 1);
    tools_->SetTool(dtSelect);
    (Canvas() ? Canvas() : bind.FieldOf(&Drawing::name))->setFocus(Qt::TabFocusReason);
}

void TfrmDrawEdit::AddImage()
{
    TfGetImageDialog dialog(window(), GetParty()->GetCaseBookID(), UsedImageIDs());
    if (dialog.ShowModal() == mrOk)
        OpenImages(dialog.FrameSelectImageForm->GetChoice());
    else if (Canvases().isEmpty())
        CloseFrame();
}

// Without an image there is nothing to save, but a name or comment that was typed is still asked for before it is lost.
void TfrmDrawEdit::CloseImage()
{
    const bool isDrawnOn = !Canvas()->Items().empty();
    if (isDrawnOn && MessageDlgHelp(tr("Do you want to remove the image with all that is drawn on it?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const std::unique_ptr<TFrameDrawImage> canvas(Canvas());
    const int tab = cxPageContainer->currentIndex();
    cxPageContainer->setCurrentIndex(tab - 1);
    cxPageContainer->removeTab(tab);
    SecondClickGuard::CommandDone();        // or a double click would take the image before it, too
    if (Canvases().isEmpty() && !isDrawnOn && record.name == opened_.name && record.comment == opened_.comment)
        DataSaved();
    else
        DataChanged();
    FrameSelectImage->RefreshImages(UsedImageIDs());
}

// Saving

bool TfrmDrawEdit::Save()
{
    return !Canvases().isEmpty() && RecordEdit::Save();
}

void TfrmDrawEdit::WriteCanvases(Recordset &images, Recordset &items) const
{
    const WaitCursor wait;
    for (const TFrameDrawImage *const canvas : Canvases()) {
        canvas->SaveThumbnail(images);
        canvas->SaveItems(items);
    }
}

// Into copies: a save that fails can be repeated.
DataRowID TfrmDrawEdit::StoreRows()
{
    RecordRows changed(rows, {rows.children[TZVDrawData::Images].Clone(), rows.children[TZVDrawData::Items].Clone()});
    for (Recordset &below : changed.children)
        for (int number = below.RecordCount(); number > 0; --number)
            if (below.MoveTo(number); !unopened_.contains(below.Int("ImageID")))
                below.Delete();
    WriteCanvases(changed.children[TZVDrawData::Images], changed.children[TZVDrawData::Items]);
    return Module().SaveRows(changed);
}

void TfrmDrawEdit::SaveAs()
{
    const QStringList filters{tr("Bitmap") + " (*.bmp)", "JPEG (*.jpg *.jpeg)", "GIF (*.gif)", "PNG (*.png)", "TIFF (*.tiff)"};
    QFileDialog dialog(window());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setNameFilters(filters);
    dialog.selectNameFilter(filters[1]);
    dialog.setDefaultSuffix("jpg");
    dialog.selectFile(QString(Canvas()->imageName).replace('/', '-') + ".jpg");         // or a name with a point would have its end for one
    on(&dialog, &QFileDialog::filterSelected, &dialog, [&dialog](const QString &filter) { dialog.setDefaultSuffix(filter.section("*.", 1, 1).chopped(1)); });
    if (dialog.exec() == QDialog::Accepted)
        SaveImageAs(dialog.selectedFiles().first());
}

void TfrmDrawEdit::SaveImageAs(const QString &fileName)
{
    static const QHash<QString, ImageFile::Format> formats{{"bmp", ImageFile::Bmp}, {"jpg", ImageFile::Jpeg}, {"jpeg", ImageFile::Jpeg},
                                                           {"gif", ImageFile::Gif}, {"png", ImageFile::Png}, {"tiff", ImageFile::Tiff}};
    const QString extension = QFileInfo(fileName).suffix().toLower();
    try {
        if (!formats.contains(extension))
            throw Error(extension);
        const WaitCursor wait;
        SaveFile(fileName, WriteImageFile({.image = Canvas()->Composition(), .format = formats[extension], .quality = 100}));
    } catch (const Error &error) {
        MessageDlgDefault(tr("Unknown imageformat [") + error.Text() + ']', mtError, mbOK);
    }
}

// Templates

void TfrmDrawEdit::EditTemplates()
{
    TDrawTemplateEdit(window(), GetParty()->GetCaseBookID(), [this](const QString &name, const QString &comment) { AddTemplate(name, comment); }).ShowModal();
    FrameSelectImage->LoadTemplates();
}

void TfrmDrawEdit::AddTemplate(const QString &name, const QString &comment)
{
    auto [head, images, items] = Ask(&IDraw::NewTemplate);
    head.Append();
    head.Set("JournalTypeID", GetParty()->GetCaseBookID());
    head.Set("Name", name);
    SetFieldAsString(head, "Comment", comment, true);
    head.Post();
    WriteCanvases(images, items);
    Ask(&IDraw::SaveTemplate, head, images, items);
}

#include "moc_draw_edit.cpp"
