#include "modules/patients/picture_page.h"
#include "controls/imagefile.h"
#include "controls/scanner.h"
#include "controls/style.h"
#include "core/base/error.h"
#include "framework/modulesettings.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"

namespace {
constexpr QSize photoSize(180, 240);
constexpr int largest = 1000;

QImage WithGamma(QImage picture, int percent)
{
    uchar lighter[256];
    for (int i = 0; i < 256; ++i)
        lighter[i] = uchar(std::lround(255 * std::pow(i / 255.0, 100.0 / percent)));
    for (int y = 0; y < picture.height(); ++y)
        for (auto *pixel = reinterpret_cast<QRgb *>(picture.scanLine(y)), *end = pixel + picture.width(); pixel < end; ++pixel)
            *pixel = qRgb(lighter[qRed(*pixel)], lighter[qGreen(*pixel)], lighter[qBlue(*pixel)]);
    return picture;
}

QImage WithSaturation(QImage picture, int percent)
{
    for (int y = 0; y < picture.height(); ++y)
        for (auto *pixel = reinterpret_cast<QRgb *>(picture.scanLine(y)), *end = pixel + picture.width(); pixel < end; ++pixel) {
            const double grey = 0.3086 * qRed(*pixel) + 0.6094 * qGreen(*pixel) + 0.082 * qBlue(*pixel);
            const auto richer = [&](int colour) { return std::clamp(int(std::lround(grey + (colour - grey) * percent / 100)), 0, 255); };
            *pixel = qRgb(richer(qRed(*pixel)), richer(qGreen(*pixel)), richer(qBlue(*pixel)));
        }
    return picture;
}
}

// The picture behind the frame that cuts out the photo. The mouse and the arrow keys move it.
class PictureCanvas : public QWidget {
public:
    explicit PictureCanvas(QSize clip) : clip_(clip)
    {
        setFocusPolicy(Qt::StrongFocus);
        setCursor(Qt::OpenHandCursor);
        setMinimumSize(clip + QSize(80, 40));
    }

    void SetPicture(const QImage &picture)              // its centre stays where it is
    {
        picture_ = picture;
        update();
    }
    void Centre()
    {
        centre_ = {};
        update();
    }
    void Move(QPoint by)
    {
        centre_ += by;
        update();
    }
    QImage Clipped() const
    {
        QImage photo(clip_, QImage::Format_RGB32);
        photo.fill(Qt::white);
        QPainter(&photo).drawImage(Place(QRect(QPoint(), clip_)), picture_);
        return photo;
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Look().tabGround);
        painter.drawImage(Place(rect()), picture_);
        QRect frame(QPoint(), clip_);
        frame.moveCenter(rect().center());
        painter.setPen(QPen(Look().base, 1));
        painter.drawRect(frame.adjusted(-1, -1, 0, 0));
        painter.setPen(QPen(Look().accent, 1, Qt::DashLine));
        painter.drawRect(frame.adjusted(-1, -1, 0, 0));
    }
    void mousePressEvent(QMouseEvent *event) override { from_ = event->pos(); }
    void mouseMoveEvent(QMouseEvent *event) override { Move(event->pos() - std::exchange(from_, event->pos())); }

private:
    QPoint Place(const QRect &room) const { return room.center() + centre_ - picture_.rect().center(); }
    const QSize clip_;
    QImage picture_;
    QPoint centre_, from_;                              // of the picture, from that of the frame
};

TFramePatPictureEdit::TFramePatPictureEdit(QSize clip)
    : canvas_(new PictureCanvas(clip)), sldZoom(new QSlider(Qt::Horizontal)), seGamma(ui::MakeField<QSpinBox>("seGamma")),
      seSaturation(ui::MakeField<QSpinBox>("seSaturation")), lblZoom(new QLabel), lblSize(new QLabel)
{
    using namespace ui;
    sldZoom->setObjectName("sldZoom");
    lblSize->setObjectName("lblSize");
    sldZoom->setRange(10, 200);
    sldZoom->setValue(100);
    lblZoom->setText("100%");
    for (QSpinBox *const edit : {seGamma, seSaturation}) {
        edit->setRange(50, 200);
        edit->setSingleStep(5);
        edit->setValue(100);
        on(edit, &QSpinBox::valueChanged, this, &TFramePatPictureEdit::Render);
    }
    QPushButton *const btnRotate = button("btnRotate", tr("Rotate"));
    auto *const turns = new QMenu(btnRotate);
    on(turns->addAction(tr("Rotate 90")), &QAction::triggered, this, [this] { Turn(1); });
    on(turns->addAction(tr("Rotate 180")), &QAction::triggered, this, [this] { Turn(2); });
    on(turns->addAction(tr("Flip")), &QAction::triggered, this, [this] {
        mirrored_ = !mirrored_;
        Render();
    });
    btnRotate->setMenu(turns);
    on(sldZoom, &QSlider::valueChanged, this, [this](int percent) {
        lblZoom->setText(QString("%1%").arg(percent));
        Render();
    });
    setFocusProxy(canvas_);
    setLayout(column(line(tr("Zoom:"), sldZoom, lblZoom), row(line(tr("Gamma:"), seGamma), line(tr("Saturation:"), seSaturation),
                                                              btnRotate), canvas_, lblSize));
    layout()->setContentsMargins(0, 0, 0, 0);
}

void TFramePatPictureEdit::LoadImage(const QImage &picture)
{
    const double scale = std::min(1.0, largest / double(std::max(picture.width(), picture.height())));
    const QSize size = (QSizeF(picture.size()) * scale).toSize();           // rounded
    source_ = QImage(size, QImage::Format_RGB32);
    source_.fill(Qt::white);                            // behind what is transparent
    QPainter(&source_).drawImage(0, 0, scale < 1 ? picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : picture);
    lblSize->setText(tr("%1x%2 pixels %3 dpi").arg(source_.width()).arg(source_.height()).arg(std::lround(picture.dotsPerMeterX() * 0.0254)));
    quarterTurns_ = 0;
    mirrored_ = false;
    canvas_->Centre();
    const QSignalBlocker once[] = {QSignalBlocker(sldZoom), QSignalBlocker(seGamma), QSignalBlocker(seSaturation)};
    sldZoom->setValue(100);
    seGamma->setValue(100);                             // the picture before has its own already
    seSaturation->setValue(100);
    lblZoom->setText("100%");
    Render();
}

QImage TFramePatPictureEdit::GetClippedBitmap() const
{
    return canvas_->Clipped();
}

bool TFramePatPictureEdit::HandleKey(int key)
{
    constexpr int step = 2;
    switch (key) {
    case Qt::Key_Left: canvas_->Move({-step, 0}); break;
    case Qt::Key_Right: canvas_->Move({step, 0}); break;
    case Qt::Key_Up: canvas_->Move({0, -step}); break;
    case Qt::Key_Down: canvas_->Move({0, step}); break;
    case Qt::Key_Plus: sldZoom->setValue(sldZoom->value() + step); break;
    case Qt::Key_Minus: sldZoom->setValue(sldZoom->value() - step); break;
    default: return false;
    }
    return true;
}

void TFramePatPictureEdit::Turn(int quarters)
{
    quarterTurns_ = (quarterTurns_ + (mirrored_ ? 4 - quarters : quarters)) % 4;
    Render();
}

void TFramePatPictureEdit::Render()
{
    QImage shown = source_;
    if (sldZoom->value() != 100)
        shown = shown.scaled((QSizeF(shown.size()) * sldZoom->value() / 100).toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if (seGamma->value() != 100)
        shown = WithGamma(shown, seGamma->value());
    if (seSaturation->value() != 100)
        shown = WithSaturation(shown, seSaturation->value());
    if (quarterTurns_)
        shown = shown.transformed(QTransform().rotate(90 * quarterTurns_));
    canvas_->SetPicture(mirrored_ ? shown.mirrored(true, false) : shown);
}

TAttrib_Picture::TAttrib_Picture(QWidget *parent)
    : TZVEditPropertyFrame(parent, tr("Picture"), 104005), imgPicture(new QLabel), editor_(new TFramePatPictureEdit(photoSize)),
      btnAcquire(ui::button("btnAcquire", tr("&Acquire..."))),
      btnDelete(ui::button("btnDelete", tr("&Delete"))), btnEdit(ui::button("btnEdit", tr("&Edit"))), btnApply(ui::button("btnApply", tr("<< Apply")))
{
    using namespace ui;
    imgPicture->setFixedSize(photoSize);
    imgPicture->setAutoFillBackground(true);
    imgPicture->setBackgroundRole(QPalette::Window);
    auto *const sides = new QHBoxLayout;
    sides->addLayout(column(imgPicture, row(btnEdit, btnApply), stretch()));
    sides->addWidget(editor_, 1);
    setLayout(areas(page(group(tr("Picture"), row(btnAcquire, btnDelete), sides))));
    editor_->hide();
    for (QWidget *const part : findChildren<QWidget *>())
        if (part->window() == window())                 // a menu keeps its arrows
            part->installEventFilter(this);
    auto *const sources = new QMenu(btnAcquire);
    btnAcquire->setMenu(sources);
    on(sources->addAction(tr("Load from file")), &QAction::triggered, this, &TAttrib_Picture::LoadFromFile);
    on(sources, &QMenu::aboutToShow, this, &TAttrib_Picture::FillSources, Qt::SingleShotConnection);
    on(btnEdit, &QPushButton::clicked, this, [this] { EditPicture(photo_); });
    on(btnApply, &QPushButton::clicked, this, [this] {
        Apply();
        btnEdit->setFocus();
    });
    on(btnDelete, &QPushButton::clicked, this, [this] {
        Changed();
        photo_ = {};
        editor_->hide();
        UpdateButtons();
    });
}

bool TAttrib_Picture::eventFilter(QObject *object, QEvent *event)
{
    return (event->type() == QEvent::KeyPress && editor_->isVisible() && editor_->HandleKey(static_cast<QKeyEvent *>(event)->key()))
        || TZVEditPropertyFrame::eventFilter(object, event);
}

void TAttrib_Picture::Load()
{
    photo_ = PictureOf(Ask(&IEditPatient::GetPatientPhoto, GetPatientID()).Bytes("Photo"));
    editor_->hide();
    UpdateButtons();
}

void TAttrib_Picture::Write(IEditPatient::Changes &changes)
{
    if (!editor_->isHidden())
        Apply();                                        // what the user sees in the frame is what he wants to keep
    QBuffer jpeg;
    jpeg.open(QIODevice::WriteOnly);
    if (!photo_.isNull())
        photo_.save(&jpeg, "JPEG", 90);
    changes.photo = jpeg.data();
}

void TAttrib_Picture::Announce()
{
    Module().PostPatientUpdate(puPicture);
}

void TAttrib_Picture::FillSources()
{
    FindScanSources(this, [this](const QList<ScanSource> &found) {
        for (const ScanSource &source : found)
            on(btnAcquire->menu()->addAction(source.caption), &QAction::triggered, this, [this, source] {
                if (const QImage picture = Scan(source, {}, this); !picture.isNull() && Changed())
                    EditPicture(picture);
            });
    });
}

void TAttrib_Picture::LoadFromFile()
{
    const TZVCustomSettings settings = ModuleSettings(miPatAttributes);
    QFileDialog dialog(this, tr("Load from file"), settings.ReadString("DialogPath", {}), tr("Pictures") + " (*.bmp *.gif *.jpg *.jpeg *.png *.tif *.tiff)");
    dialog.setFileMode(QFileDialog::ExistingFile);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString name = dialog.selectedFiles().value(0);
    settings.WriteString("DialogPath", QFileInfo(name).absolutePath());
    const QImage picture = ReadImageFile(LoadPicture(name)).image;
    if (Changed())
        EditPicture(picture);
}

void TAttrib_Picture::EditPicture(const QImage &picture)
{
    editor_->LoadImage(picture);
    editor_->show();
    UpdateButtons();
    editor_->setFocus();
}

void TAttrib_Picture::Apply()
{
    photo_ = editor_->GetClippedBitmap();
    Changed();
    editor_->hide();
    UpdateButtons();
}

void TAttrib_Picture::UpdateButtons()
{
    const bool editing = !editor_->isHidden();
    imgPicture->setPixmap(photo_.isNull() ? QPixmap() : QPixmap::fromImage(photo_.scaled(photoSize, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    btnDelete->setEnabled(editing || !photo_.isNull());
    btnEdit->setEnabled(!editing && !photo_.isNull());
    btnApply->setEnabled(editing);
}

#include "moc_picture_page.cpp"
