#include "modules/drawing_dictation/drawing/drawcanvas.h"
#include "controls/imagefile.h"
#include "core/base/guarded.h"

namespace {
constexpr int thumbnailSize = 90, keyStep = 3, smallestShape = 10;

QImage Layer(const QRect &area, qreal scale)
{
    QImage layer(area.size() * scale, QImage::Format_ARGB32_Premultiplied);
    layer.setDevicePixelRatio(scale);
    layer.fill(Qt::transparent);
    return layer;
}
}

TFrameDrawImage::TFrameDrawImage(const Recordset &image, std::shared_ptr<TDrawGraphicSettings> settings, bool viewOnly)
    : imageID(image.Int("ImageID")), imageType(image.Int("ImageType")), imageName(image.Text("Name")), Image(new QWidget(this)), PopupItem(new QMenu(this)),
      settings_(std::move(settings)), viewOnly_(viewOnly), tracker_(viewOnly)
{
    try {
        background_ = ReadImageFile(image.Bytes("Image")).image.convertToFormat(QImage::Format_RGB32);
    } catch (const Error &) {
    }
    if (background_.isNull())
        throw Error(tr("could not load image"));
    if (imageType >= acupunctureImage && !image.Text("ImageData").isEmpty())
        points_ = ReadAcupuncturePoints(image.Text("ImageData"));

    Image->setObjectName("Image");
    Image->setFixedSize(background_.size());
    Image->setMouseTracking(true);
    Image->setFocusPolicy(Qt::StrongFocus);
    Image->setAttribute(Qt::WA_OpaquePaintEvent);
    Image->setAttribute(Qt::WA_InputMethodEnabled, !viewOnly);
    setWidget(Image);                   // from now on its events come to eventFilter
    setFocusProxy(Image);
    setAlignment(Qt::AlignCenter);
    setFrameShape(QFrame::NoFrame);
    setBackgroundRole(QPalette::Window);
    MakeMenu();
    caret_.setInterval(500);
    on(&caret_, &QTimer::timeout, this, [this] {
        caretOn_ = !caretOn_;
        if (const TDrawText *const text = TypedText())
            Image->update(text->Caret().toAlignedRect());
        else
            caret_.stop();
    });
}

TFrameDrawImage::~TFrameDrawImage()
{
    Image->removeEventFilter(this);
}

void TFrameDrawImage::MakeMenu()
{
    const auto add = [this](const char *name, const QString &caption, std::function<void()> execute) {
        QAction *const action = PopupItem->addAction(caption);
        action->setObjectName(name);
        action->setEnabled(!viewOnly_);
        on(action, &QAction::triggered, this, [=, this] {
            if (current_)
                execute();
        });
        return action;
    };
    add("mnuSendToBack", tr("Send to back"), [this] { MoveCurrentTo(0); });
    add("mnuMoveBackWards", tr("Move back"), [this] { MoveCurrentTo(CurrentIndex() - 1); });
    add("mnuMoveForward", tr("Move forward"), [this] { MoveCurrentTo(CurrentIndex() + 1); });
    add("mnuSendToFront", tr("Send to front"), [this] { MoveCurrentTo(int(items_.size()) - 1); });
    PopupItem->addSeparator();
    QAction *const undo = add("mnuUndo", tr("Undo"), [this] { Undo(); });
    add("mnuDeleteItem", tr("Delete"), [this] { RemoveCurrent(), emit Change(); });
    PopupItem->addSeparator();
    QAction *const properties = add("mnuProperties", tr("Properties"), [this] { ShowProperties(); });
    on(PopupItem, &QMenu::aboutToShow, this, [=, this] {
        undo->setEnabled(bool(undo_));
        properties->setEnabled(dynamic_cast<TDrawGraphicEx *>(current_));
    });
}

// Reading and storing

std::unique_ptr<TDrawGraphic> TFrameDrawImage::Read(const DrawItemRow &row) const
{
    const TDrawGraphic::Item item = DrawItemFromText(row.itemXML);
    std::unique_ptr<TDrawGraphicEx> graphic;
    switch (item.ItemType()) {
    case dtFreePen: case dtRectangle: case dtEllipse: case dtLine: case dtArrow: return std::make_unique<TDrawPen>(item);
    case dtFreeArea: case dtAreaRectangle: case dtAreaEllipse: graphic = std::make_unique<TDrawArea>(item); break;
    case dtText: graphic = std::make_unique<TDrawText>(item); break;
    case dtSymbol: graphic = std::make_unique<TDrawSymbol>(item, row.symbolID); break;
    case dtNeedle: graphic = std::make_unique<TDrawNeedle>(item, settings_->largeNeedles, points_); break;
    case dtTens: graphic = std::make_unique<TDrawTens>(item); break;
    case dtUltra: graphic = std::make_unique<TDrawUltra>(item); break;
    default: return std::make_unique<UnreadGraphic>(row);
    }
    graphic->comment = row.comment;
    return graphic;
}

std::unique_ptr<TDrawGraphic> TFrameDrawImage::Create(QPointF point) const
{
    switch (settings_->tool) {
    case dtFreePen: case dtRectangle: case dtEllipse: case dtLine: case dtArrow: return std::make_unique<TDrawPen>(point, *settings_);
    case dtFreeArea: case dtAreaRectangle: case dtAreaEllipse: return std::make_unique<TDrawArea>(point, *settings_);
    case dtText: return std::make_unique<TDrawText>(point, *settings_);
    case dtSymbol: return std::make_unique<TDrawSymbol>(point, *settings_);
    case dtNeedle: return std::make_unique<TDrawNeedle>(point, *settings_, points_);
    case dtTens: return std::make_unique<TDrawTens>(point, *settings_);
    case dtUltra: return std::make_unique<TDrawUltra>(point, *settings_);
    default: return nullptr;
    }
}

QString TFrameDrawImage::LoadItems(Recordset items)
{
    QString failure;
    const bool described = items.HasField(u"DisplayStr");
    for (items.First(); !items.Eof(); items.Next()) {
        if (items.Int("ImageID") != imageID)
            continue;
        const DrawItemRow row{items.Text("ItemXML"), described ? items.Text("DisplayStr") : QString(), described ? items.Text("Comment") : QString(),
                              items.Int("SymbolID")};
        try {
            items_.push_back(Read(row));
        } catch (const Error &error) {
            items_.push_back(std::make_unique<UnreadGraphic>(row));
            if (failure.isEmpty())
                failure = error.Text();
        }
    }
    Image->update();
    return failure;
}

void TFrameDrawImage::SaveItems(Recordset &items) const
{
    for (int order = 0; const auto &graphic : items_) {
        const DrawItemRow row = graphic->SaveToXML();
        items.Append();
        items.Set("ImageID", imageID);
        items.Set("SortOrder", order++);
        items.Set("ItemXML", row.itemXML);
        if (row.symbolID > 0)
            items.Set("SymbolID", row.symbolID);
        if (items.HasField(u"DisplayStr")) {        // a template has neither
            items.Set("DisplayStr", row.displayStr);
            items.Set("Comment", row.comment);
        }
        items.Post();
    }
}

void TFrameDrawImage::SaveThumbnail(Recordset &images) const
{
    const QSize size = background_.size().scaled(thumbnailSize, thumbnailSize, Qt::KeepAspectRatio).expandedTo({1, 1});
    QImage thumbnail(thumbnailSize, thumbnailSize, QImage::Format_RGB32);
    thumbnail.fill(Qt::white);
    QPainter painter(&thumbnail);
    painter.drawImage((thumbnailSize - size.width()) / 2, (thumbnailSize - size.height()) / 2,
                      Composition().scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    painter.setPen(QColor(0xD3D3D3));
    painter.drawRect(0, 0, thumbnailSize - 1, thumbnailSize - 1);
    painter.end();
    QByteArray bytes;
    try {
        bytes = WriteImageFile({.image = thumbnail, .format = ImageFile::Jpeg, .quality = 100});
    } catch (const Error &error) {
        throw Error(tr("Unknown imageformat [") + error.Text() + ']');
    }
    images.Append();
    images.Set("ImageID", imageID);
    images.Set("ThumbNail", QVariant(bytes));
    images.Post();
}

// Painting

void TFrameDrawImage::PaintItems(QPainter &painter, const QRect &area, int from, int to) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = from; i < to; ++i)
        if (items_[i]->Extent().intersects(area))
            items_[i]->Paint(painter);
}

QImage TFrameDrawImage::Composition() const
{
    QImage composition = background_;
    QPainter painter(&composition);
    PaintItems(painter, background_.rect(), 0, int(items_.size()));
    painter.end();
    return composition;
}

void TFrameDrawImage::Paint(const QRect &area)
{
    const int count = int(items_.size());
    QPainter painter(Image);
    if (mouseIsDown_ && current_) {
        const int index = CurrentIndex();
        if (!layers_.area.contains(area)) {
            const QRect shown = Image->visibleRegion().boundingRect() | area;
            layers_ = {shown, Layer(shown, devicePixelRatio()), Layer(shown, devicePixelRatio())};
            QPainter below(&layers_.below), above(&layers_.above);
            below.translate(-shown.topLeft());
            above.translate(-shown.topLeft());
            below.drawImage(shown, background_, shown);
            PaintItems(below, shown, 0, index);
            PaintItems(above, shown, index + 1, count);
        }
        painter.drawImage(layers_.area.topLeft(), layers_.below);
        PaintItems(painter, area, index, index + 1);
        painter.drawImage(layers_.area.topLeft(), layers_.above);
    } else {
        painter.drawImage(area, background_, area);
        PaintItems(painter, area, 0, count);
    }
    if (current_ && !newItem_)
        tracker_.Paint(painter, *current_);
    if (const TDrawText *const text = TypedText(); text && caretOn_ && Image->hasFocus())
        painter.fillRect(text->Caret(), Qt::black);
}

// The current object

void TFrameDrawImage::SetCurrent(TDrawGraphic *graphic)
{
    if (current_)
        current_->Deselect();
    current_ = graphic;
    undo_.reset();
    layers_ = {};
    if (graphic)
        graphic->selected = true;
    Image->update();
    emit SelectionState(dynamic_cast<TDrawGraphicEx *>(graphic));
}

void TFrameDrawImage::AddGraphic(std::unique_ptr<TDrawGraphic> graphic)
{
    items_.push_back(std::move(graphic));
    SetCurrent(items_.back().get());
}

void TFrameDrawImage::DeselectAll()
{
    MouseUp();
    SetCurrent(nullptr);
}

void TFrameDrawImage::CurrentChanged()
{
    layers_ = {};
    Image->update();
    emit Change();
}

TDrawGraphic *TFrameDrawImage::GraphicAt(QPointF point) const
{
    for (auto graphic = items_.rbegin(); graphic != items_.rend(); ++graphic)
        if ((*graphic)->HitTest(point))
            return graphic->get();
    return nullptr;
}

TDrawText *TFrameDrawImage::TypedText() const
{
    auto *const text = dynamic_cast<TDrawText *>(current_);
    return text && text->editing ? text : nullptr;
}

int TFrameDrawImage::CurrentIndex() const
{
    return int(std::ranges::find(items_, current_, &std::unique_ptr<TDrawGraphic>::get) - items_.begin());
}

void TFrameDrawImage::MoveCurrentTo(int index)
{
    const int from = CurrentIndex();
    if (index == from || index < 0 || index >= int(items_.size()))
        return;
    auto graphic = std::move(items_[from]);
    items_.erase(items_.begin() + from);
    items_.insert(items_.begin() + index, std::move(graphic));
    CurrentChanged();
}

void TFrameDrawImage::RemoveCurrent()
{
    const int index = CurrentIndex();
    SetCurrent(nullptr);
    items_.erase(items_.begin() + index);
}

void TFrameDrawImage::Undo()
{
    if (!undo_)
        return;
    std::unique_ptr<TDrawGraphic> &place = items_[CurrentIndex()];
    place = std::move(undo_);
    current_ = place.get();
    ResizeNeedles();
    current_->StoreSettings(*settings_);
    emit Select();
    CurrentChanged();
}

void TFrameDrawImage::ResizeNeedles()
{
    for (const auto &graphic : items_)
        if (auto *const needle = dynamic_cast<TDrawNeedle *>(graphic.get()))
            needle->SetLarge(settings_->largeNeedles);
    Image->update();
}

void TFrameDrawImage::ShowProperties()
{
    if (auto *const graphic = dynamic_cast<TDrawGraphicEx *>(current_); graphic && graphic->ShowProperties(window(), viewOnly_))
        CurrentChanged();
}

// Mouse and keys

void TFrameDrawImage::ToolChanged()
{
    toolNeedle_.reset();
    if (settings_->tool == dtNeedle && imageType == acupunctureImage) {
        toolNeedle_.emplace(Image->mapFromGlobal(QCursor::pos()), *settings_, points_);
        Image->setCursor(toolNeedle_->MakeCursor());
    } else {
        Image->setCursor(settings_->tool == dtSymbol ? settings_->symbolCursor : CursorOf(GetGraphicTypeCursor(settings_->tool)));
    }
}

bool TFrameDrawImage::eventFilter(QObject *object, QEvent *event)
{
    bool handled = false;
    if (object == Image)
        guarded(this, [&] { handled = Handle(*event); });
    return handled || QScrollArea::eventFilter(object, event);
}

bool TFrameDrawImage::Handle(QEvent &event)
{
    switch (event.type()) {
    case QEvent::Paint: Paint(static_cast<QPaintEvent &>(event).rect()); break;
    case QEvent::MouseButtonPress: case QEvent::MouseButtonDblClick: MouseDown(static_cast<QMouseEvent &>(event)); break;
    case QEvent::MouseMove: MouseMove(static_cast<QMouseEvent &>(event).position().toPoint()); break;
    case QEvent::MouseButtonRelease: MouseUp(); break;
    case QEvent::ContextMenu: ShowMenu(static_cast<QContextMenuEvent &>(event)); break;
    case QEvent::ShortcutOverride: case QEvent::KeyPress: {
        const auto &key = static_cast<QKeyEvent &>(event);
        if (!TakesKey(key))
            return false;
        if (event.type() == QEvent::KeyPress)
            KeyDown(key.key(), key.text(), key.modifiers() & Qt::ControlModifier);
        break;
    }
    case QEvent::InputMethod:           // dead keys and composed letters
        if (TypedText())
            KeyDown(0, static_cast<QInputMethodEvent &>(event).commitString(), false);
        break;
    default: return false;
    }
    event.accept();
    return true;
}

void TFrameDrawImage::MouseDown(const QMouseEvent &event)
{
    const QPointF point = event.position().toPoint();
    const bool left = event.button() == Qt::LeftButton;
    MouseUp();                          // of a gesture whose end went to a message box, or to another button
    Image->setFocus(Qt::MouseFocusReason);
    const bool isUseless = settings_->tool == dtNeedle && (imageType != acupunctureImage || (points_.isEmpty() && !settings_->freeNeedle));
    if (settings_->tool != dtSelect && (event.button() == Qt::RightButton || isUseless))
        emit SelectToolWanted();
    if (settings_->tool != dtSelect) {
        if (std::unique_ptr<TDrawGraphic> graphic = left ? Create(point) : nullptr) {
            mouseIsDown_ = newItem_ = true;
            AddGraphic(std::move(graphic));
        }
        return;
    }
    if (!current_ || tracker_.HitTest(*current_, point) == TDrawTracker::Nothing) {
        SetCurrent(GraphicAt(point));
        if (current_ && !viewOnly_) {
            undo_ = current_->Clone();
            current_->StoreSettings(*settings_);
            emit Select();
        }
    }
    if (!current_ || !left || viewOnly_)
        return;
    current_->selected = true;
    if (auto *const text = dynamic_cast<TDrawText *>(current_); text && event.type() == QEvent::MouseButtonDblClick)
        text->editing = true;
    tracker_.BeginTrack(*current_, point, event.modifiers() & Qt::ControlModifier);
    pressedAt_ = point;
    mouseIsDown_ = true;
    Image->update();
}

void TFrameDrawImage::MouseMove(QPointF point)
{
    if (!mouseIsDown_ || !current_)
        return HoverAt(point);
    if (pressedAt_ == point)            // a click a little beside a handle does not yet pull it there
        return;
    pressedAt_.reset();
    point = {std::clamp<double>(point.x(), 0, Image->width() - 1), std::clamp<double>(point.y(), 0, Image->height() - 1)};
    const QRectF before = current_->Extent();
    if (!newItem_)
        tracker_.Drag(*current_, point);
    else if (current_->itemType <= dtAreaEllipse)
        current_->MoveLastPoint(point);
    if (auto *const needle = dynamic_cast<TDrawNeedle *>(current_); needle && !newItem_) {
        needle->FindNearestPoint(needle->Tip());
        emit NeedleAt(*needle);
    }
    // A turned frame reaches further than its shape, and a text leaves a ghost behind.
    if (current_->rotation || current_->itemType == dtText)
        Image->update();
    else
        Image->update((before | current_->Extent()).toAlignedRect());
}

void TFrameDrawImage::MouseUp()
{
    if (!std::exchange(mouseIsDown_, false))
        return;
    const bool isNew = std::exchange(newItem_, false);
    pressedAt_.reset();
    tracker_.EndTrack();
    if (!current_)
        return;
    const QRectF bounds = current_->path.boundingRect();
    if (isNew && current_->itemType <= dtAreaEllipse && bounds.width() < smallestShape && bounds.height() < smallestShape)
        return RemoveCurrent();
    if (const auto *const text = dynamic_cast<TDrawText *>(current_); text && text->text.isEmpty()) {
        RemoveCurrent();
    } else if (auto *const needle = dynamic_cast<TDrawNeedle *>(current_)) {
        needle->PositionAtPoint();
        emit NeedleAt(*needle);
    }
    if (TypedText())
        caret_.start();
    CurrentChanged();
}

void TFrameDrawImage::HoverAt(QPointF point)
{
    if (toolNeedle_) {
        const QString before = toolNeedle_->Label();
        toolNeedle_->FindNearestPoint(point);
        if (toolNeedle_->Label() != before)
            Image->setCursor(toolNeedle_->MakeCursor());
        if (!Selected<TDrawNeedle>())           // "Update" would move it to the last point on the way to the button
            emit NeedleAt(*toolNeedle_);
    } else if (settings_->tool == dtSelect) {
        const int handle = current_ ? tracker_.HitTest(*current_, point) : TDrawTracker::Nothing;
        Image->setCursor(tracker_.CursorFor(handle == TDrawTracker::Nothing && GraphicAt(point) ? TDrawTracker::Body : handle));
    }
}

// Tab and the commands of the window stay what they are.
bool TFrameDrawImage::TakesKey(const QKeyEvent &key) const
{
    if (!current_ || viewOnly_ || key.modifiers() & Qt::AltModifier)
        return false;
    const bool isArrow = key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down;
    const bool isCommand = key.modifiers() & Qt::ControlModifier || key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab
                           || (key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_Menu);
    return isArrow || !isCommand;
}

void TFrameDrawImage::KeyDown(int key, const QString &typed, bool ctrl)
{
    if (mouseIsDown_)
        return;
    const auto *const needle = dynamic_cast<TDrawNeedle *>(current_);
    const QPoint step(keyStep * ((key == Qt::Key_Right) - (key == Qt::Key_Left)), keyStep * ((key == Qt::Key_Down) - (key == Qt::Key_Up)));
    if (TDrawText *const text = TypedText()) {
        text->HandleKey(key, typed);
        caretOn_ = true;
        caret_.start();
    } else if (key == Qt::Key_Delete) {
        RemoveCurrent();
    } else if (!step.isNull() && (!needle || needle->IsFree())) {
        TDrawTracker::KeyStep(*current_, step, ctrl, Image->size());
    } else {
        return;
    }
    CurrentChanged();
}

void TFrameDrawImage::ShowMenu(const QContextMenuEvent &event)
{
    if (current_)
        PopupItem->popup(event.reason() == QContextMenuEvent::Mouse ? event.globalPos()
                         : Image->mapToGlobal(current_->TrackedPath().boundingRect().center().toPoint()));
}

// The magnifier

void TFrameDrawImage::ShowMagnifier(int zoom, int size)
{
    CloseMagnifier();
    magnifier_ = new TZVDrawMagnifier(Image, Composition(), zoom, size);
    magnifier_->move(viewport()->mapToGlobal(viewport()->rect().center()) - magnifier_->rect().center());
    magnifier_->show();
    magnifier_->activateWindow();       // Esc closes it, and not the editor
}

void TFrameDrawImage::CloseMagnifier()
{
    delete magnifier_;
}

// It would go on showing this patient over the next casebook.
void TFrameDrawImage::hideEvent(QHideEvent *event)
{
    CloseMagnifier();
    QScrollArea::hideEvent(event);
}

TZVDrawMagnifier::TZVDrawMagnifier(QWidget *image, QImage source, int zoom, int size)
    : QDialog(image, Qt::Tool), source_(std::move(source)), zoom_(zoom > 0 ? zoom : 2)
{
    setWindowTitle(tr("Magnify"));
    setFixedSize(QSize(size, size).expandedTo({16, 16}));
    setCursor(CursorOf(crDrawMove));
    const auto offer = [this](const char *name, const QString &caption, const DrawNames &entries, std::function<void(int)> choose) {
        QMenu *const menu = menu_->addMenu(caption);
        menu->setObjectName(name);
        for (const TZVNameArray &entry : entries) {
            QAction *const action = menu->addAction(entry.name);
            action->setObjectName(name + QString::number(entry.value));
            on(action, &QAction::triggered, this, [=, this] { choose(entry.value), update(); });
        }
    };
    offer("mnuZoom", tr("Zoom"), DrawTypes::MagnifyZoomNames(), [this](int chosen) { zoom_ = chosen; });
    offer("mnuSize", tr("Size"), DrawTypes::MagnifySizeNames(), [this](int chosen) {
        const int shift = (chosen - width()) / 2;
        const QPoint corner = pos() - QPoint(shift, shift);
        setFixedSize(chosen, chosen);
        move(corner);
    });
}

QRectF TZVDrawMagnifier::ShownPart() const
{
    QRectF part({}, QSizeF(size()) / zoom_);
    part.moveCenter(parentWidget()->mapFromGlobal(mapToGlobal(QRectF(rect()).center())));
    return part;
}

void TZVDrawMagnifier::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(zoom_, zoom_);
    painter.drawImage(-ShownPart().topLeft(), source_);
}

// Without a window manager it has no title to be moved by.
void TZVDrawMagnifier::mousePressEvent(QMouseEvent *event)
{
    held_ = event->globalPosition().toPoint() - pos();
}

void TZVDrawMagnifier::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() & Qt::LeftButton)
        move(event->globalPosition().toPoint() - held_);
}

#include "moc_drawcanvas.cpp"
