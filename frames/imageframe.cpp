#include "frames/imageframe.h"
#include "controls/cursors.h"
#include "controls/layout.h"
#include "controls/outside.h"
#include "controls/style.h"
#include "core/base/text.h"
#include "core/session/framedata.h"
#include "framework/storedposform.h"

namespace {
constexpr HelpContext sizeHelp(8013);
constexpr int fromFileQuality = 95, ownQuality = 98, arrowStep = 15;

bool AskAbout(QWidget *owner, const char *name, const QString &caption, QLayout *fields)
{
    TZVStoredPosForm dialog(owner, name);
    dialog.setWindowTitle(caption);
    dialog.setLayout(ui::column(fields, dialog.ButtonRow({.helpName = nullptr})));
    return dialog.ShowModal() == mrOk;
}

std::optional<ImageFile> Read(const std::function<ImageFile()> &read)
{
    try {
        const WaitCursor wait;
        return read();
    } catch (const Error &error) {
        MessageDlgDefault(TZVImgFrame::tr("Error reading image: ") + error.Text(), mtError, mbOK);
        return {};
    }
}
}

TZVImgFrame::TZVImgFrame(QWidget *parent)
    : QWidget(parent), cmbImgType(ui::MakeField<QComboBox>("cmbImgType", {}, ui::Wide::LongChoice)), edtAttaName(ui::MakeField<QLineEdit>("edtAttaName")),
      cxSpinResolution(ui::MakeField<QSpinBox>("cxSpinResolution")), cbResolution(ui::MakeField<QComboBox>("cbResolution", {}, ui::Wide::Date)),
      lblResolution(new QLabel(tr("&DPI"))), lblZoom(new QLabel), lblPages(new QLabel), lblNoScanner(new QLabel), pnlLabSource(new QWidget),
      canvas_(new QWidget), ScrollBox1(new QScrollArea)
{
    using namespace ui;
    const auto tool = [this](const char *name, const QString &caption, const char *icon, const std::function<void()> &execute) {
        QAction *const button = action(name, caption, icon);
        on(button, &QAction::triggered, this, execute);
        return button;
    };
    btnScan = tool("btnScan", {}, "scan", [this] { StandaloneViewer ? void(window()->close()) : AcquireImage(); });
    btnSource = tool("btnSource", tr("&Source"), "choice", [this] { ChooseSource(); });
    btnCrop = tool("btnCrop", tr("Crop (X)"), "crop", [this] { CropClick(); });
    btnCrop->setCheckable(true);
    editTools_ = {tool("btnRotateLeft", tr("Rotate left"), "rotateleft", [this] { Rotate(270); }),
                  tool("btnRotateRight", tr("Rotate right"), "rotateright", [this] { Rotate(90); }),
                  tool("btnFlip", tr("Flip image"), "flip", [this] { Flip(); }), btnCrop};
    viewTools_ = {tool("btn100", tr("Full size (Z)"), "actualsize", [this] { SetZoom(1), ScrollBy(canvas_->pos()); }),
                  tool("btnHeight", tr("Fit (F)"), "pageheight", [this] { Fit(); }),
                  tool("btnZin", tr("Zoom in (+)"), "zoomin", [this] { SetZoom(std::min(100.0, zoom_ + 0.1)); }),
                  tool("btnZout", tr("Zoom out (-)"), "zoomout", [this] { SetZoom(std::max(std::min(0.1, zoom_), zoom_ - 0.1)); })};
    btnPrevious = tool("btnPrevious", tr("Previous page (Backspace)"), "previous", [this] { ShowPage(page_ - 1); });
    btnNext = tool("btnNext", tr("Next page (Enter)"), "next", [this] { ShowPage(page_ + 1); });
    lblResolution->setMargin(4);
    cxSpinResolution->setRange(50, 2400);
    cxSpinResolution->setSingleStep(50);
    lblZoom->setObjectName("lblZoom");
    lblZoom->setMargin(4);
    lblPages->setObjectName("lblPages");
    lblPages->setMargin(4);
    lblNoScanner->setMargin(8);
    bar_ = toolBar({btnScan, btnSource});
    resolutionCaption_ = bar_->addWidget(lblResolution);
    resolutionSpin_ = bar_->addWidget(cxSpinResolution);
    resolutionList_ = bar_->addWidget(cbResolution);
    for (QAction *const button : editTools_ + viewTools_ + QList{btnPrevious, btnNext}) {
        ui::AddTool(bar_, button);
        static_cast<QToolButton *>(bar_->widgetForAction(button))->setToolButtonStyle(Qt::ToolButtonIconOnly);
    }
    for (QLabel *const label : {lblZoom, lblPages})
        bar_->addWidget(label);

    cmbImgType->addItems({tr("Scanning, document"), tr("Picture, from Twain UI"), tr("Picture, from file")});
    pnlLabSource->setObjectName("pnlLabSource");
    pnlLabSource->setLayout(column(row(line(tr("Type:"), cmbImgType), line(tr("&Name:"), edtAttaName))));
    canvas_->setObjectName("ImagePanel");
    canvas_->installEventFilter(this);
    canvas_->resize(0, 0);
    ScrollBox1->setObjectName("ScrollBox1");
    ScrollBox1->setFrameShape(QFrame::NoFrame);
    ScrollBox1->setBackgroundRole(QPalette::Mid);
    ScrollBox1->setWidget(canvas_);
    ScrollBox1->installEventFilter(this);
    setLayout(areas(pnlLabSource, bar_, lblNoScanner, ScrollBox1));
    pnlLabSource->hide();
    setFocusProxy(ScrollBox1);
    on(cmbImgType, &QComboBox::activated, this, [this](int index) { SetImageMode(TZVImageMode(index)); });
    on(edtAttaName, &QLineEdit::textEdited, this, &TZVImgFrame::MarkChanged);
    on(cxSpinResolution, &QSpinBox::valueChanged, this, [this](int dotsPerInch) {
        Resolution = dotsPerInch;
        emit ResolutionChanged();
    });
    on(cbResolution, &QComboBox::currentIndexChanged, this, [this] {
        Resolution = cbResolution->currentText().toInt();
        emit ResolutionChanged();
    });

    ScrollBox1->setContextMenuPolicy(Qt::CustomContextMenu);
    on(ScrollBox1, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        QMenu menu;
        const std::pair<QString, QAction *> entries[] = {
            {tr("Fit"), viewTools_[1]}, {tr("100%"), viewTools_[0]}, {tr("Zoom in"), viewTools_[2]}, {tr("Zoom out"), viewTools_[3]},
            {tr("Rotate left"), editTools_[0]}, {tr("Rotate right"), editTools_[1]}, {tr("Flip"), editTools_[2]}, {tr("Crop"), btnCrop}};
        for (const auto &[caption, button] : entries)
            menu.addAction(caption, button, &QAction::trigger)->setEnabled(button == btnCrop ? CropSelectionActive() : button->isEnabled());
        QAction *const clear = menu.addAction(tr("Clear crop"));
        clear->setEnabled(CropSelectionActive());
        if (menu.exec(ScrollBox1->mapToGlobal(at)) == clear)
            ClearCrop();
    });
    SetImageMode(imStoredImage);
}

void TZVImgFrame::SetImageMode(TZVImageMode mode)
{
    mode_ = mode;
    const bool scans = mode == imScanDocument || mode == imTwainPicture;
    if (scans && sources_.isEmpty() && !search_)
        search_ = FindScanSources(this, [this](const QList<ScanSource> &found) {
            sources_ = found;
            std::ranges::stable_partition(sources_, [](const ScanSource &source) { return source.name == lastSource_; });
            SetImageMode(mode_);
        });
    const bool looks = search_ && search_->state() != QProcess::NotRunning;
    lblNoScanner->setText(looks ? tr("Looking for scanners...") : tr("No scanner was found."));
    lblNoScanner->setVisible(scans && sources_.isEmpty());
    btnScan->setText(std::array{tr("Sc&an"), tr("A&quire"), tr("&Open..."), tr("Close")}[mode]);
    btnScan->setIcon(Icon(scans ? "scan" : mode == imFilePicture ? "folderopen" : "close"));
    btnScan->setToolTip(!scans ? QString()
                        : !sources_.isEmpty() ? tr("Selected source: %s").replace("%s", sources_[source_].caption)
                        : looks ? lblNoScanner->text() : tr("No twainsource installed."));
    btnScan->setVisible(mode != imStoredImage || StandaloneViewer);
    btnScan->setEnabled(!scans || !sources_.isEmpty());
    btnSource->setVisible(scans);
    btnSource->setEnabled(sources_.size() > 1);
    const bool listed = cbResolution->count() > 1;
    resolutionCaption_->setVisible(mode == imScanDocument);
    resolutionSpin_->setVisible(mode == imScanDocument && !listed);
    resolutionList_->setVisible(mode == imScanDocument && listed);
    lblResolution->setBuddy(listed ? static_cast<QWidget *>(cbResolution) : cxSpinResolution);
    const QSignalBlocker quiet(cxSpinResolution);
    cxSpinResolution->setValue(qRound(Resolution));
    if (mode != imStoredImage)
        cmbImgType->setCurrentIndex(mode);
    if (StandaloneViewer)
        HideCrop();
    UpdateControls();
}

void TZVImgFrame::ShowLabSource()
{
    pnlLabSource->show();
}

void TZVImgFrame::HideCrop()
{
    btnCrop->setVisible(false);
}

void TZVImgFrame::SetupInk(TViewState state, const TZVInkSettings &settings)
{
    if (!settings.inkEnabled || ink_)
        return;
    ink_ = new TFrameInk(settings, state == vsEdit || state == vsNew);
    static_cast<QBoxLayout *>(layout())->insertWidget(layout()->indexOf(ScrollBox1), ink_);
    if (state == vsView)
        HideCrop();
    if (state == vsNew)
        ink_->HideLayerList();
    on(ink_, &TFrameInk::Changed, this, &TZVImgFrame::MarkChanged);
    on(ink_, &TFrameInk::Redraw, this, [this] { canvas_->update(); });
}

void TZVImgFrame::SetInkXML(const QString &text)
{
    if (text.isEmpty()) {
        if (ink_) {
            ink_->HideLayerList();
            ink_->setVisible(ink_->IsEditable());
        }
    } else if (!ink_ || !ink_->LoadDrawDoc(text)) {
        delete std::exchange(ink_, nullptr);
        unshownInk_ = text;
        MessageDlgDefault(tr("Image contains ink. To view it Ink has to be enabled.\r\nEditing image is not allowed until Ink is viewable."), mtInformation, mbOK);
    }
    UpdateControls();
}

QString TZVImgFrame::GetInkXML() const
{
    return ink_ ? ink_->BuildDrawDoc(zoom_, -canvas_->pos()) : unshownInk_;
}

void TZVImgFrame::LoadImage(const QByteArray &bytes)
{
    const std::optional<ImageFile> file = Read([&] { return ReadImageFile(bytes); });
    ImageFile held = file.value_or(ImageFile());
    held.quality = mode_ == imFilePicture ? fromFileQuality : ownQuality;
    Hold(held, mode_ == imStoredImage || !file || file->pages > 1 ? bytes : QByteArray());
}

void TZVImgFrame::Hold(const ImageFile &file, const QByteArray &bytes)
{
    file_ = file;
    bytes_ = bytes;
    page_ = 0;
    turned_.clear();
    ShowImage();
}

std::optional<ImageFile> TZVImgFrame::GetPage(int page) const
{
    return page == page_ ? file_ : turned_.contains(page) ? turned_[page] : Read([&] { return ReadImageFile(bytes_, page); });
}

void TZVImgFrame::ShowPage(int page)
{
    const std::optional<ImageFile> file = GetPage(page);
    if (!file)
        return;
    file_ = *file;
    page_ = page;
    reduced_ = {};
    crop_ = Crop::Idle;
    followsSize_ ? ShowImage() : SetZoom(zoom_);
    ScrollBy(canvas_->pos());
}

void TZVImgFrame::AcquireImage()
{
    if (ink_ && ink_->HasStrokes() && MessageDlgHelp(tr("Changing image deletes all drawn ink"), mtInformation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    if (mode_ == imScanDocument || mode_ == imTwainPicture)
        if (const std::optional<ImageFile> scan = ScanImage())
            Take(*scan);
    while (mode_ == imFilePicture) {
        const QString name = QFileDialog::getOpenFileName(this, {}, InitialDir, tr("Images") + " (*.bmp *.gif *.jpg *.jpeg *.png *.tif *.tiff)");
        if (name.isEmpty())
            return;
        InitialDir = QFileInfo(name).path();
        emit FolderChosen();
        QByteArray bytes;
        const std::optional<ImageFile> file = Read([&] { return ReadImageFile(bytes = LoadPicture(name)); });
        if (!file || Take(*file, bytes))
            return;
    }
}

void TZVImgFrame::ChooseSource()
{
    auto *const list = ui::MakeField<QComboBox>("cmbSource", {}, ui::Wide::Name);
    for (const ScanSource &source : sources_)
        list->addItem(source.caption);
    list->setCurrentIndex(source_);
    int chosen = source_;
    on(list, &QComboBox::currentIndexChanged, list, [&chosen](int index) { chosen = index; });
    if (!AskAbout(this, "ScanSource", tr("Select source"), ui::form(ui::line(tr("&Source"), list))))
        return;
    source_ = chosen;
    lastSource_ = sources_[source_].name;
    guarded(this, [this] { FillResolutions(); });       // a scanner that is busy now stays chosen
    SetImageMode(mode_);
}

void TZVImgFrame::FillResolutions()
{
    const QSignalBlocker quiet(cbResolution);
    cbResolution->clear();
    if (mode_ != imScanDocument)
        return;
    const WaitCursor wait;
    const QList<int> offered = AskOutside(tr("Waiting for the scanner..."), std::bind(ScanResolutions, sources_[source_]));
    if (offered.size() < 2)
        return;
    for (const int dots : offered)
        cbResolution->addItem(QString::number(dots));
    // The resolution must be one that the scanner offers: it is stored in the file, and decides the size on paper.
    Resolution = std::ranges::min(offered, {}, [this](int dots) { return std::abs(dots - Resolution); });
    cbResolution->setCurrentIndex(int(offered.indexOf(int(Resolution))));
}

std::optional<ImageFile> TZVImgFrame::ScanImage()
{
    ScanOptions options{.colour = mode_ == imTwainPicture, .resolution = qRound(Resolution)};
    if (mode_ == imTwainPicture) {
        Bind<ScanOptions> bind;
        QLayout *const fields = ui::form(bind("spnResolution", tr("&DPI"), &ScanOptions::resolution), bind("chkColour", tr("&Color"), &ScanOptions::colour));
        bind.FieldOf<QSpinBox>(&ScanOptions::resolution)->setRange(cxSpinResolution->minimum(), cxSpinResolution->maximum());
        bind.Show(options);
        bind.OnChanged(this, [&] { bind.Read(options); });
        if (!AskAbout(this, "ScanOptions", sources_.value(source_).caption, fields))
            return {};
    }
    ImageFile file{.image = Scan(sources_.value(source_), options, this), .format = ImageFile::Jpeg, .quality = ownQuality};
    if (file.image.isNull())
        return {};
    if (mode_ == imScanDocument)
        file = {.image = file.image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither).convertToFormat(QImage::Format_Grayscale8),
                .format = ImageFile::Tiff, .compression = ImageFile::Group4, .blackAndWhite = true};
    return file;
}

// Puts the new image in the place of the former one and its ink. When the user declines, both stay.
bool TZVImgFrame::Take(ImageFile file, const QByteArray &read)
{
    QByteArray bytes = read;
    if (file.pages <= 1) {              // a file with several pages is kept as it is: written anew it would lose all but one
        const WaitCursor wait;
        bytes = WriteImageFile(file);
    }
    if (!CheckImageSize(bytes.size()))
        return false;
    unshownInk_.clear();
    if (ink_)
        ink_->DeleteAllStrokes();
    Hold(file, bytes);
    MarkChanged();
    emit SizeChanged();
    return true;
}

bool TZVImgFrame::CheckImageSize(qint64 size) const
{
    const auto sizes = [size](QString text, qint64 limit) {
        for (const qint64 bytes : {size, limit})
            text.replace(text.indexOf("%s"), 2, FormatByteSize(bytes));
        return text;
    };
    if (MaxSize && MaxSize < size) {
        MessageDlgHelp(sizes(tr("Selected image exceeding maxsize:\r\nSelection size: %s\r\nMaxsize: %s\r\nClick Help for more information."), MaxSize),
                       mtError, mbOK, sizeHelp, mbOK);
        return false;
    }
    return !RecommendedSize || RecommendedSize >= size
        || MessageDlgHelp(sizes(tr("Selected image exceeding recommended size:\r\nSelection size: %s\r\nRecommended size: %s\r\n"
                                   "Click Help for more information.\r\nContinue loading image?"), RecommendedSize),
                          mtWarning, mbOK | mbCancel, sizeHelp, mbOK) == mrOk;
}

QByteArray TZVImgFrame::SaveImageToStream() const
{
    if (bytes_.isEmpty())
        bytes_ = WriteImageFile(file_);
    return bytes_;
}

QString TZVImgFrame::GetImageInfoText() const
{
    return QStringList{tr("Image dimensions:"), QString::asprintf(qUtf8Printable(tr("%dx%d pixels")), file_.image.width(), file_.image.height()),
                       tr("Estimated filesize: "), FormatByteSize(SaveImageToStream().size()), tr("Reco. maxsize: "),
                       FormatByteSize(RecommendedSize)}.join("\r\n");
}

const Recordset &TZVImgFrame::GetPrintDataSet()
{
    printed_ = Recordset(QList<FieldDef>{{"AttaName", FieldType::String, 20}, {"Attachment", FieldType::Blob}});
    for (int page = 0; page < file_.pages; ++page) {
        const std::optional<ImageFile> file = GetPage(page);
        if (!file)                      // the error was shown; the other images can be printed
            continue;
        ImageFile paper{.image = file->image, .format = file->blackAndWhite ? ImageFile::Png : ImageFile::Bmp};     // a fax can be long
        if (!page && ink_ && ink_->HasStrokes() && !paper.image.isNull()) {
            paper.image.convertTo(QImage::Format_RGB32);
            QPainter painter(&paper.image);
            ink_->Draw(painter, paper.image.rect());
        }
        printed_.AddRow({edtAttaName->text(), WriteImageFile(paper)});
    }
    printed_.First();
    return printed_;
}

void TZVImgFrame::MarkChanged()
{
    modified_ = true;
    emit Modified();
}

void TZVImgFrame::ImageEdited()
{
    if (file_.pages > 1)
        turned_[page_] = file_;
    else
        bytes_.clear();
    reduced_ = {};
    ClearCrop();
    followsSize_ ? ShowImage() : SetZoom(zoom_);
    MarkChanged();
}

void TZVImgFrame::Rotate(int angle)
{
    const QImage turned = file_.image.transformed(QTransform().rotate(angle));
    if (turned.isNull())
        return void(MessageDlgDefault(tr("Error rotating image: ") + tr("There is not enough memory."), mtError, mbOK));
    if (Ink())
        ink_->RotateInk(angle, file_.image.size());
    file_.image = turned;
    ImageEdited();
}

void TZVImgFrame::Flip()
{
    if (Ink())
        ink_->ToggleFlip(file_.image.size());
    file_.image.mirror();
    ImageEdited();
}

void TZVImgFrame::CropClick()
{
    if (!CropSelectionActive())
        crop_ = crop_ == Crop::Idle ? Crop::Armed : Crop::Idle;
    else if (MessageDlgDefault(tr("Do you want to crop this image?"), mtInformation, mbYes | mbNo) == mrYes)
        ApplyCrop();
    else
        ClearCrop();
    UpdateControls();
}

void TZVImgFrame::ApplyCrop()
{
    if (!CropSelectionActive())
        return;
    if (ink_)
        ink_->CropInk(selection_);
    file_.image = file_.image.copy(selection_);
    ImageEdited();
    emit SizeChanged();
}

void TZVImgFrame::ClearCrop()
{
    crop_ = Crop::Idle;
    UpdateControls();
}

void TZVImgFrame::ShowImage()
{
    reduced_ = {};
    crop_ = Crop::Idle;
    SetZoom(std::min(1.0, FittingZoom()));
    followsSize_ = true;
}

double TZVImgFrame::FittingZoom() const
{
    const QSizeF room = ScrollBox1->maximumViewportSize().expandedTo({1, 1}), image = file_.image.size().expandedTo({1, 1});
    return std::min(room.width() / image.width(), room.height() / image.height());
}

void TZVImgFrame::Fit()
{
    SetZoom(FittingZoom());
}

void TZVImgFrame::SetZoom(double zoom)
{
    zoom_ = zoom;
    followsSize_ = false;
    canvas_->resize(file_.image.size() * zoom);
    UpdateControls();
}

void TZVImgFrame::UpdateControls()
{
    const bool present = !file_.image.isNull();
    for (QAction *const tool : viewTools_)
        tool->setEnabled(present);
    // While ink is hidden the image is not changed, since the ink would then point at the wrong place. Files with several pages are never changed,
    // but only turned on the screen: written anew they would lose all pages but one.
    for (QAction *const tool : editTools_)
        tool->setEnabled(present && unshownInk_.isEmpty() && (file_.pages <= 1 || !btnCrop->isVisible()));
    for (QAction *const tool : {btnPrevious, btnNext})
        tool->setVisible(file_.pages > 1);
    btnPrevious->setEnabled(page_ > 0);
    btnNext->setEnabled(page_ + 1 < file_.pages);
    lblPages->setText(file_.pages > 1 ? tr("Page %1 of %2").arg(page_ + 1).arg(file_.pages) : QString());
    if (ink_)
        ink_->setEnabled(!page_);
    btnCrop->setChecked(crop_ != Crop::Idle);
    lblZoom->setText(present ? QString("%1 %").arg(qRound(zoom_ * 100)) : QString());
    const QSize room = ScrollBox1->maximumViewportSize();
    const bool pans = !Draws() && (canvas_->width() > room.width() || canvas_->height() > room.height());
    canvas_->setCursor(crop_ == Crop::Armed || crop_ == Crop::Selecting ? CursorOf(crInkCrop) : pans ? CursorOf(crDrawHand) : QCursor());
    canvas_->update();
}

void TZVImgFrame::Paint(const QRect &part)
{
    if (file_.image.isNull())
        return;
    QPainter painter(canvas_);
    painter.fillRect(part, Qt::white);
    const QRectF inImage = QTransform::fromScale(1 / zoom_, 1 / zoom_).mapRect(QRectF(part));
    if (const QSize dots = canvas_->size() * devicePixelRatioF(); dots.width() < file_.image.width()) {
        if (reduced_.size() != dots)
            reduced_ = file_.image.scaled(dots, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        painter.drawImage(canvas_->rect(), reduced_);
        painter.scale(zoom_, zoom_);
    } else {
        const QRect needed = inImage.toAlignedRect() & file_.image.rect();
        painter.scale(zoom_, zoom_);
        painter.drawImage(needed.topLeft(), file_.image.copy(needed));
    }
    if (Ink())
        ink_->Draw(painter, inImage);
    if (crop_ < Crop::Selecting)
        return;
    QPainterPath outside;
    outside.addRect(file_.image.rect());
    outside.addRect(selection_);
    painter.fillPath(outside, QColor(0, 0, 0, 120));
    painter.setPen(QPen(Qt::white, 0, Qt::DashLine));
    painter.drawRect(QRectF(selection_));
}

void TZVImgFrame::ScrollBy(QPoint pixels)
{
    ScrollBox1->horizontalScrollBar()->setValue(ScrollBox1->horizontalScrollBar()->value() + pixels.x());
    ScrollBox1->verticalScrollBar()->setValue(ScrollBox1->verticalScrollBar()->value() + pixels.y());
}

void TZVImgFrame::Mouse(const QMouseEvent &event)
{
    const QPointF at = event.position() / zoom_;
    const QPoint pixel(int(at.x()), int(at.y()));
    if (event.type() == QEvent::MouseMove) {
        if (crop_ == Crop::Selecting) {
            selection_ = QRectF(corner_, pixel).normalized().toRect() & file_.image.rect();
            canvas_->update();
        } else if (Draws()) {
            ink_->PenMove(at);
        } else if (crop_ == Crop::Idle && event.buttons() & Qt::LeftButton) {
            ScrollBy(grabbed_ - event.pos());
        }
    } else if (event.button() != Qt::LeftButton) {
        if (Ink())
            ink_->CancelStroke();
    } else if (event.type() == QEvent::MouseButtonRelease) {
        if (crop_ == Crop::Selecting) {
            crop_ = selection_.isEmpty() ? Crop::Idle : Crop::Waiting;
            UpdateControls();
            if (CropSelectionActive())
                MarkChanged();
        } else if (CropSelectionActive()) {
            CropClick();
        } else if (Ink()) {
            ink_->PenUp();
        }
    } else if (crop_ == Crop::Armed) {
        crop_ = Crop::Selecting;
        corner_ = pixel;
        selection_ = {};
    } else if (crop_ == Crop::Idle) {
        grabbed_ = event.pos();
        if (Ink())
            ink_->PenDown(at);
    }
}

bool TZVImgFrame::eventFilter(QObject *object, QEvent *event)
{
    if (object == ScrollBox1 && event->type() == QEvent::Resize) {
        if (followsSize_)
            SetZoom(std::min(1.0, FittingZoom())), followsSize_ = true;
        UpdateControls();
    } else if (object == ScrollBox1 && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        const QPoint way((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
        ScrollBy(way * arrowStep);
        return !way.isNull();
    } else if (object == canvas_ && event->type() == QEvent::Paint) {
        Paint(static_cast<QPaintEvent *>(event)->rect());
        return true;
    } else if (object == canvas_ && event->type() >= QEvent::MouseButtonPress && event->type() <= QEvent::MouseMove) {
        Mouse(*static_cast<QMouseEvent *>(event));
        return true;
    }
    return false;
}

void TZVImgFrame::keyPressEvent(QKeyEvent *event)
{
    QAction *const enter = CropSelectionActive() ? btnCrop : btnNext;
    const QHash<int, QAction *> tools{{Qt::Key_Z, viewTools_[0]}, {Qt::Key_F, viewTools_[1]}, {Qt::Key_Plus, viewTools_[2]}, {Qt::Key_Minus, viewTools_[3]},
                                      {Qt::Key_X, btnCrop}, {Qt::Key_Return, enter}, {Qt::Key_Enter, enter},
                                      {Qt::Key_Backspace, btnPrevious}};
    QAction *const tool = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier) ? nullptr : tools.value(event->key());
    if (tool && tool->isEnabled() && tool->isVisible())
        tool->trigger();
    else
        event->ignore();
}

#include "moc_imageframe.cpp"
