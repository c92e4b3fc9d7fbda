#include "frames/inkframe.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/session/framedata.h"
#include "formats/xml/drawdoc.h"

namespace {
constexpr char inkMark[] = "ZRK ink 1\n";
constexpr float pixelsPerWidth = 2;
constexpr double eraserReach = 4;

void Prepare(QDataStream &stream)
{
    stream.setVersion(QDataStream::Qt_6_4);
    stream.setFloatingPointPrecision(QDataStream::SinglePrecision);
}

double Distance(QPointF point, const QLineF &line)
{
    const QPointF way = line.p2() - line.p1();
    const double square = QPointF::dotProduct(way, way);
    return QLineF(point, line.pointAt(square ? std::clamp(QPointF::dotProduct(point - line.p1(), way) / square, 0.0, 1.0) : 0)).length();
}

// The part of a line that lies inside.
std::optional<QLineF> Clip(const QLineF &line, const QRectF &box)
{
    double from = 0, to = 1;
    const std::pair<double, double> edges[] = {{-line.dx(), line.x1() - box.left()}, {line.dx(), box.right() - line.x1()},
                                               {-line.dy(), line.y1() - box.top()}, {line.dy(), box.bottom() - line.y1()}};
    for (const auto &[outwards, room] : edges)
        if (outwards < 0)
            from = std::max(from, room / outwards);
        else if (outwards > 0)
            to = std::min(to, room / outwards);
        else if (room < 0)
            return {};
    return from <= to ? std::optional(QLineF(line.pointAt(from), line.pointAt(to))) : std::nullopt;
}

// A menu in which the right button opens the menu of a layer. In a QMenu it would untick the layer.
class LayerList : public QMenu {
public:
    using QMenu::QMenu;

protected:
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (event->button() != Qt::RightButton)
            return QMenu::mouseReleaseEvent(event);
        if (actionAt(event->position().toPoint()))
            findChild<QMenu *>()->popup(event->globalPosition().toPoint());
    }
};
}

void OfferPenColors(QComboBox *list, const QColor &chosen)
{
    const auto add = [list](const QString &name, const QColor &color) {
        QPixmap sample(16, 16);
        sample.fill(color);
        list->addItem(sample, name, color);
    };
    using Ink = TFrameInk;
    const std::pair<QString, QColor> colors[] = {
        {Ink::tr("Black"), Qt::black}, {Ink::tr("Maroon"), Qt::darkRed}, {Ink::tr("Green"), Qt::darkGreen}, {Ink::tr("Olive"), Qt::darkYellow},
        {Ink::tr("Navy"), Qt::darkBlue}, {Ink::tr("Purple"), Qt::darkMagenta}, {Ink::tr("Teal"), Qt::darkCyan}, {Ink::tr("Gray"), Qt::darkGray},
        {Ink::tr("Silver"), Qt::lightGray}, {Ink::tr("Red"), Qt::red}, {Ink::tr("Lime"), Qt::green}, {Ink::tr("Yellow"), Qt::yellow},
        {Ink::tr("Blue"), Qt::blue}, {Ink::tr("Fuchsia"), Qt::magenta}, {Ink::tr("Aqua"), Qt::cyan}, {Ink::tr("White"), Qt::white}};
    list->clear();
    for (const auto &[name, color] : colors)
        add(name, color);
    if (list->findData(chosen) < 0)
        add(chosen.name(), chosen);
    list->setCurrentIndex(list->findData(chosen));
}

TFrameInk::TFrameInk(const TZVInkSettings &settings, bool editable, QWidget *parent)
    : QToolBar(parent), settings_(settings), editable_(editable), cxColorSelect(ui::MakeField<QComboBox>("cxColorSelect", {}, ui::Wide::Date)),
      cxSpinWidth(ui::MakeField<QSpinBox>("cxSpinWidth")), cxPopupLayers(new QToolButton), CheckListLayers(new LayerList(this))
{
    setIconSize({16, 16});
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    auto *const tools = new QActionGroup(this);
    QAction *const pen = ui::action("BitBtnInk", tr("Ink pen"), "edit");
    BitBtnMask = ui::action("BitBtnMask", tr("Ink marker"), "emphasize");
    BitBtnDelete = ui::action("BitBtnDelete", tr("Ink eraser"), "eraser");
    for (QAction *const tool : {pen, BitBtnMask, BitBtnDelete}) {
        tool->setCheckable(true);
        ui::AddTool(this, tools->addAction(tool));
    }
    pen->setChecked(true);
    OfferPenColors(cxColorSelect, settings.inkColor);
    cxColorSelect->setToolTip(tr("Pen color"));
    cxSpinWidth->setToolTip(tr("Pen width"));
    cxSpinWidth->setRange(1, std::max(10, settings.inkWidth));
    cxSpinWidth->setValue(settings.inkWidth);
    addWidget(cxColorSelect);
    addWidget(cxSpinWidth);
    for (QAction *const tool : actions())
        tool->setVisible(editable);

    cxPopupLayers->setObjectName("cxPopupLayers");
    cxPopupLayers->setMenu(CheckListLayers);
    cxPopupLayers->setPopupMode(QToolButton::InstantPopup);
    layerList_ = addWidget(cxPopupLayers);
    CheckListLayers->setObjectName("CheckListLayers");
    on(CheckListLayers, &QMenu::triggered, this, [this](const QAction *layer) {
        if (layer->isCheckable())
            cxPopupLayers->setText(layer->text());
    });
    // A stored layer is part of the record, and is neither locked nor deleted here: both only show a question.
    auto *const layerMenu = new QMenu(CheckListLayers);
    for (const auto &[name, caption, question] : {std::tuple("mnuLock", tr("Lock"), tr("Lock layer?")),
                                                  {"mnuDeleteLayer", tr("Delete"), tr("Delete layer?")}}) {
        QAction *const entry = layerMenu->addAction(caption);
        entry->setObjectName(name);
        on(entry, &QAction::triggered, this, [this, text = question] {
            CheckListLayers->close();
            MessageDlgDefault(text, mtInformation, mbOK);
        });
    }
    if (editable) {
        const QString date = DateTimeToXMLDate(Now());
        AddLayer({date, FrameData()->GetUnit(FrameData()->unitID).name, FrameData()->user.initial}, date + ' ' + tr("[New]"));
    }
}

void TFrameInk::AddLayer(TZVInkLayer layer, const QString &caption)
{
    layer.shown = CheckListLayers->addAction(QString(caption).replace("&", "&&"));
    layer.shown->setCheckable(true);
    layer.shown->setChecked(true);
    on(layer.shown, &QAction::toggled, this, [this] { emit Redraw(); });
    layers_ << layer;
    cxPopupLayers->setText(layers_.first().shown->text());
}

bool TFrameInk::LoadDrawDoc(const QString &text)
{
    QList<Stroke> strokes;
    QList<TZVInkLayer> layers;
    int next = 0;
    try {
        const auto drawing = GetDrawDoc(LoadXMLText(text));
        const QByteArray ink = QByteArray::fromBase64(drawing.Ink().toLatin1());
        if (!ink.startsWith(inkMark))
            return false;
        QDataStream stream(ink.mid(qstrlen(inkMark)));
        Prepare(stream);
        for (stream >> next; !stream.atEnd();) {
            Stroke &stroke = strokes.emplace_back();
            QRgb color;
            int count = 0;
            stream >> stroke.id >> color >> stroke.width >> stroke.isMarker >> count;
            stroke.color = color;
            for (QPointF point; count > 0 && (stream >> point).status() == QDataStream::Ok; --count) {
                if (!(std::abs(point.x()) < 1e6 && std::abs(point.y()) < 1e6))
                    return false;
                stroke.points << point;
            }
            if (stream.status() != QDataStream::Ok || stroke.points.size() < 2 || stroke.id >= next || !(stroke.width > 0 && stroke.width < 1000))
                return false;
        }
        for (const auto entry : drawing.DrawReg()) {
            layers << TZVInkLayer{entry.Date(), entry.Unit(), entry.User()};
            for (const QString &id : entry.StrokeIDs().split(',', Qt::SkipEmptyParts))
                layers.last().strokeIDs << id.toInt();
        }
        rotation_ = drawing.HasChild("Rotate") ? drawing.Rotate() % 360 : 0;
        flipped_ = drawing.HasChild("Flip") && drawing.Flip();
    } catch (const Error &) {
        return false;
    }
    strokes_ = strokes;
    nextID_ = next;
    for (const TZVInkLayer &layer : layers)
        AddLayer(layer, layer.date + ' ' + layer.user + ' ' + layer.unit);
    layerList_->setVisible(!layers_.isEmpty());
    emit Redraw();
    return true;
}

QString TFrameInk::BuildDrawDoc(double zoom, QPoint scrolled) const
{
    if (strokes_.isEmpty())
        return {};
    QByteArray ink;
    QDataStream stream(&ink, QIODevice::WriteOnly);
    Prepare(stream);
    stream << nextID_;
    QSet<int> present;
    for (const Stroke &stroke : strokes_) {
        stream << stroke.id << stroke.color.rgb() << stroke.width << stroke.isMarker << int(stroke.points.size());
        for (const QPointF point : stroke.points)
            stream << point;
        present << stroke.id;
    }
    const auto drawing = NewDrawDoc();
    drawing.OwnerDocument().SetEncoding("UTF-8");
    drawing.SetScale(float(zoom));
    drawing.SetRotate(rotation_);
    drawing.SetFlip(flipped_);
    drawing.SetScrollX(scrolled.x());
    drawing.SetScrollY(scrolled.y());
    drawing.SetInk(QString::fromLatin1((inkMark + ink).toBase64()));
    for (const TZVInkLayer &layer : layers_) {
        QStringList ids;
        for (const int id : layer.strokeIDs)
            if (present.contains(id))
                ids << QString::number(id);
        if (ids.isEmpty())
            continue;
        const auto entry = drawing.DrawReg().Add();
        entry.SetDate(layer.date);
        entry.SetUnit(layer.unit);
        entry.SetUser(layer.user);
        entry.SetStrokeIDs(ids.join(','));
    }
    return drawing.OwnerDocument().XML();
}

QSet<int> TFrameInk::HiddenStrokes() const
{
    QSet<int> hidden;
    for (const TZVInkLayer &layer : layers_)
        if (!layer.shown->isChecked())
            hidden |= QSet<int>(layer.strokeIDs.begin(), layer.strokeIDs.end());
    return hidden;
}

void TFrameInk::Draw(QPainter &painter, const QRectF &part) const
{
    const auto draw = [&](const Stroke &stroke) {
        if (!stroke.points.boundingRect().adjusted(-stroke.width, -stroke.width, stroke.width, stroke.width).intersects(part))
            return;
        painter.setCompositionMode(stroke.isMarker ? QPainter::CompositionMode_Multiply : QPainter::CompositionMode_SourceOver);
        painter.setPen(QPen(stroke.color, stroke.width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        if (stroke.points.size() == 2 && stroke.points[0] == stroke.points[1])
            painter.drawPoint(stroke.points[0]);
        else
            painter.drawPolyline(stroke.points);
    };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QSet<int> hidden = HiddenStrokes();
    for (const Stroke &stroke : strokes_)
        if (!hidden.contains(stroke.id))
            draw(stroke);
    if (drawn_ && !BitBtnDelete->isChecked())
        draw(*drawn_);
    painter.restore();
}

void TFrameInk::PenDown(QPointF at)
{
    if (!editable_)                     // new ink would become part of a colleague's layer
        return;
    const bool marks = BitBtnMask->isChecked();
    drawn_ = Stroke{0, marks ? settings_.maskColor : cxColorSelect->currentData().value<QColor>(),
                    pixelsPerWidth * (marks ? settings_.maskWidth : cxSpinWidth->value()), marks, {at}};
    PenMove(at);
}

void TFrameInk::PenMove(QPointF at)
{
    if (!drawn_)
        return;
    if (BitBtnDelete->isChecked())
        Erase({drawn_->points.last(), at});
    drawn_->points << at;
    emit Redraw();
}

void TFrameInk::PenUp()
{
    std::optional<Stroke> stroke = std::exchange(drawn_, std::nullopt);
    if (!stroke || BitBtnDelete->isChecked())
        return;
    stroke->id = nextID_++;
    strokes_ << *stroke;
    layers_.first().strokeIDs << stroke->id;
    layers_.first().shown->setChecked(true);
    emit Changed();
}

void TFrameInk::CancelStroke()
{
    drawn_.reset();
    emit Redraw();
}

void TFrameInk::Erase(const QLineF &way)
{
    const QSet<int> hidden = HiddenStrokes();
    QSet<int> touched;
    for (const Stroke &stroke : strokes_)
        for (int i = 1; i < stroke.points.size() && !hidden.contains(stroke.id); ++i)
            if (const QLineF part(stroke.points[i - 1], stroke.points[i]);
                Distance(way.p2(), part) <= eraserReach + stroke.width / 2 || part.intersects(way) == QLineF::BoundedIntersection)
                touched << stroke.id;
    if (strokes_.removeIf([&](const Stroke &stroke) { return touched.contains(stroke.id); }))
        emit Changed();
}

void TFrameInk::DeleteAllStrokes()
{
    strokes_.clear();
    rotation_ = 0;
    flipped_ = false;
}

void TFrameInk::Transform(const QTransform &transform)
{
    for (Stroke &stroke : strokes_)
        stroke.points = transform.map(stroke.points);
}

void TFrameInk::RotateInk(int angle, QSize image)
{
    rotation_ = (rotation_ + angle) % 360;
    Transform(QImage::trueMatrix(QTransform().rotate(angle), image.width(), image.height()));
}

void TFrameInk::ToggleFlip(QSize image)
{
    flipped_ = !flipped_;
    Transform(QTransform(1, 0, 0, -1, 0, image.height()));
}

void TFrameInk::CropInk(const QRect &kept)
{
    QList<Stroke> pieces;
    for (const Stroke &stroke : strokes_)
        for (int i = 1; i < stroke.points.size(); ++i)
            if (const auto inside = Clip({stroke.points[i - 1], stroke.points[i]}, kept)) {
                if (pieces.isEmpty() || pieces.last().id != stroke.id || pieces.last().points.last() != inside->p1())
                    pieces << Stroke{stroke.id, stroke.color, stroke.width, stroke.isMarker, {inside->p1()}};
                pieces.last().points << inside->p2();
            }
    strokes_ = pieces;
    Transform(QTransform::fromTranslate(-kept.left(), -kept.top()));
}

#include "moc_inkframe.cpp"
