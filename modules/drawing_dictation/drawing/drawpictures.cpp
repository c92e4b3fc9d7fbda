#include "modules/drawing_dictation/drawing/drawpictures.h"
#include "controls/imagefile.h"
#include "core/base/msgdialogs.h"
#include "formats/xml/drawimagedata.h"

using DrawItemXML::TXMLGraphic;

namespace {
constexpr QPointF markSize(20, 20);             // from the first to the last pixel of an electrode or an ultrasound mark
constexpr int needleSize = 56, farthestPoint = 1000;

const QImage &Mark(const QString &name)
{
    static QHash<QString, QImage> marks;
    QImage &mark = marks[name];
    if (mark.isNull())
        mark = KeyedBitmap(ResourceBitmap(name));
    return mark;
}

QPointF TipOffset(int direction)
{
    constexpr double half = needleSize / 2;
    constexpr QPointF offsets[] = {{0, half}, {half, 0}, {needleSize, half}, {half, needleSize}};
    return offsets[direction & 3];
}

QFont NeedleFont(int pixels)
{
    QFont font("Arial");
    font.setPixelSize(pixels);
    font.setBold(true);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}
}

// Symbols

TDrawSymbol::TDrawSymbol(QPointF point, const TDrawGraphicSettings &settings)
    : TDrawGraphicEx(dtSymbol, point, settings), symbolID(settings.symbolID), rotate(settings.symbolRotate)
{
    LoadPicture();
}

TDrawSymbol::TDrawSymbol(const Item &item, int symbol) : TDrawGraphicEx(dtSymbol, item), symbolID(symbol)
{
    const auto stored = item.Graphic().Symbol();
    value = stored.Value();
    bw_ = stored.BW();
    rotate = stored.Rotate();
    transparent_ = stored.Transparent();
    LoadPicture();
}

void TDrawSymbol::LoadPicture()
{
    const std::optional<DrawSymbolRow> symbol = FindDrawSymbol(symbolID);
    if (!symbol) {
        MessageDlgDefault(DrawTypes::tr("Error finding Symbol with SymbolID = %1").arg(symbolID), mtWarning, mbOK);
        return;
    }
    bitmap_ = {};
    bw_ = symbol->IsBW();
    transparent_ = symbol->IsTransparent();
    try {
        bitmap_ = Turned(ReadImageFile(symbol->picture).image, rotate);
        endPoint = startPoint + QPointF(bitmap_.width() - 1, bitmap_.height() - 1);
        path = Outline(Rectangle, startPoint, endPoint);
    } catch (const Error &error) {
        MessageDlgDefault("LoadSymbol2\r\n" + error.Text(), mtError, mbOK);
    }
}

void TDrawSymbol::Paint(QPainter &painter) const
{
    painter.drawImage(startPoint, !transparent_ ? bitmap_ : bw_ ? KeyedBitmap(bitmap_, color) : KeyedBitmap(bitmap_));
}

void TDrawSymbol::StoreSettings(TDrawGraphicSettings &settings) const
{
    if (bw_)
        TDrawGraphic::StoreSettings(settings);
    settings.symbolRotate = rotate;
    settings.symbolID = symbolID;
}

DrawItemRow TDrawSymbol::SaveToXML() const
{
    DrawItemRow row = TDrawGraphicEx::SaveToXML();
    row.symbolID = symbolID;
    return row;
}

void TDrawSymbol::WriteKind(const TXMLGraphic &graphic) const
{
    const auto stored = graphic.Symbol();
    stored.SetValue(value);
    stored.SetBW(bw_);
    stored.SetTransparent(transparent_);
    stored.SetRotate(rotate);
}

// Ultrasound

TDrawUltra::TDrawUltra(QPointF point, const TDrawGraphicSettings &settings) : TDrawGraphicEx(dtUltra, point, settings)
{
    const auto usual = TZVDrawSettings::Load();
    static_cast<UltraValues &>(*this) = {usual.ultraFrequency, usual.ultraPulsetype, usual.ultraMinutes};
    path = Outline(Rectangle, startPoint, endPoint = startPoint + markSize);
}

TDrawUltra::TDrawUltra(const Item &item) : TDrawGraphicEx(dtUltra, item)
{
    const auto stored = item.Graphic().Ultra();
    static_cast<UltraValues &>(*this) = {stored.Frequency(), stored.Pulse(), stored.Minutes()};
    path = Outline(Rectangle, startPoint, endPoint = startPoint + markSize);
}

void TDrawUltra::Paint(QPainter &painter) const
{
    painter.drawImage(startPoint, Mark("DRAWULTRA"));
}

void TDrawUltra::WriteKind(const TXMLGraphic &graphic) const
{
    const auto stored = graphic.Ultra();
    stored.SetFrequency(qint8(frequency));
    stored.SetPulse(qint8(pulse));
    stored.SetMinutes(qint8(minutes));
}

QString TDrawUltra::Details() const
{
    return DrawTypes::tr("%1, %2, %3 min").arg(NameOf(DrawTypes::UltraFrequencyNames(), frequency),
                                               NameOf(DrawTypes::UltraPulseTypeNames(), pulse)).arg(minutes);
}

// TENS

TDrawTens::TDrawTens(QPointF point, const TDrawGraphicSettings &settings) : TDrawGraphicEx(dtTens, point, settings), second_(point + QPointF(30, 30))
{
    const auto usual = TZVDrawSettings::Load();
    static_cast<TensValues &>(*this) = {usual.tensFrequency, usual.tensPulse, usual.tensIntensity, usual.tensMode, usual.tensMinutes};
    Place();
}

TDrawTens::TDrawTens(const Item &item) : TDrawGraphicEx(dtTens, item)
{
    const auto stored = item.Graphic().Tens();
    static_cast<TensValues &>(*this) = {stored.Frequency(), stored.Pulse(), stored.Intensity(), stored.Mode(), stored.Minutes()};
    const auto place = [](const QString &text) { return std::clamp(XMLValue<double>(text), -32768.0, 32767.0); };        // as all other points
    second_ = {place(stored.X2()), place(stored.Y2())};
    Place();
}

void TDrawTens::Place()
{
    path = Outline(Ellipse, startPoint, endPoint = startPoint + markSize);
    path2_ = Outline(Ellipse, second_, second_ + markSize);
}

void TDrawTens::Paint(QPainter &painter) const
{
    QPen wire(QColor(0x8B, 0, 0), 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    wire.setDashPattern({0.01, 1.39});
    const QPointF centre(10.5, 10.5);
    painter.strokePath(Outline(Line, startPoint + centre, second_ + centre), wire);
    painter.drawImage(startPoint, Mark("DRAWTENS"));
    painter.drawImage(second_, Mark("DRAWTENS2"));
}

void TDrawTens::Grab(QPointF point)
{
    secondGrabbed_ = path2_.contains(point);
}

QRectF TDrawTens::Extent() const
{
    return (path.boundingRect() | path2_.boundingRect()).adjusted(-5, -5, 5, 5);
}

void TDrawTens::ApplyPath(const QPainterPath &outline, double)
{
    (secondGrabbed_ ? second_ : startPoint) = outline.boundingRect().topLeft();
    Place();
}

void TDrawTens::WriteKind(const TXMLGraphic &graphic) const
{
    const auto stored = graphic.Tens();
    stored.SetFrequency(frequency);
    stored.SetPulse(pulse);
    stored.SetIntensity(intensity);
    stored.SetMode(mode);
    stored.SetMinutes(minutes);
    stored.SetX2(XMLText(float(second_.x())));
    stored.SetY2(XMLText(float(second_.y())));
}

QString TDrawTens::Details() const
{
    return DrawTypes::tr("%1 Hz, %2 µs, %3 mA, %4, %5 min").arg(frequency).arg(pulse).arg(intensity).arg(NameOf(DrawTypes::TensModeNames(), mode)).arg(minutes);
}

// Needles

AcupuncturePoints ReadAcupuncturePoints(const QString &imageData)
{
    AcupuncturePoints points;
    for (const auto &needle : ImageDataFromText(imageData).Acupuncture().AsList())
        points.append({needle.Meridian(), needle.Point(), QPointF(needle.X(), needle.Y())});
    return points;
}

TDrawNeedle::TDrawNeedle(QPointF tip, const TDrawGraphicSettings &settings, const AcupuncturePoints &points)
    : TDrawGraphicEx(dtNeedle, tip, settings), points_(points), direction_(settings.needleArrowDirection), free_(settings.freeNeedle),
      large_(settings.largeNeedles)
{
    const auto usual = TZVDrawSettings::Load();
    static_cast<NeedleValues &>(*this) = {usual.acuCun / 10.0, 0, usual.acuStimuli, usual.acuMinutes, usual.acuCount, usual.acuHertzLow, usual.acuHertzHigh,
                                          usual.acuMilliAmpere, usual.acuHertzCombine};
    MoveTip(tip);
    FindNearestPoint(tip);
}

TDrawNeedle::TDrawNeedle(const Item &item, bool large, const AcupuncturePoints &points) : TDrawGraphicEx(dtNeedle, item), points_(points), large_(large)
{
    const auto stored = item.Graphic().Needle();
    // The depth is stored in single precision, where 0.1 has further digits.
    static_cast<NeedleValues &>(*this) = {std::round(XMLValue<double>(stored.Cun()) * 1e4) / 1e4, stored.Placement(), stored.Stimuli(), stored.Minutes(),
                                          stored.ManualCount(), stored.HertzLow(), stored.HertzHigh(), stored.MilliAmpere(), stored.CombineHertz()};
    meridian = stored.Meridian();
    point = stored.Point();
    direction_ = stored.ArrowDirection();
    free_ = point == 0;
    PositionAtPoint();
}

QPointF TDrawNeedle::Tip() const
{
    return free_ || large_ ? startPoint + TipOffset(direction_) : startPoint;
}

void TDrawNeedle::MoveTip(QPointF tip)
{
    startPoint += tip - Tip();
    endPoint = startPoint + QPointF(needleSize, needleSize);
    path = large_ ? Outline(Rectangle, startPoint + QPointF(10, 10), endPoint - QPointF(10, 10)) : Outline(Ellipse, tip - QPointF(5, 5), tip + QPointF(5, 5));
}

void TDrawNeedle::SetFree(bool free)
{
    if (free == free_)
        return;
    const QPointF tip = Tip();
    free_ = free;
    MoveTip(tip);
    FindNearestPoint(tip);
    PositionAtPoint();
}

void TDrawNeedle::SetArrowDirection(int direction)
{
    const QPointF tip = Tip();
    direction_ = direction;
    MoveTip(tip);
}

void TDrawNeedle::SetLarge(bool large)
{
    const QPointF tip = Tip();
    large_ = large;
    MoveTip(tip);
}

void TDrawNeedle::TieTo(const QString &name, int number)
{
    free_ = false;
    meridian = name;
    point = number;
    PositionAtPoint();
}

void TDrawNeedle::FindNearestPoint(QPointF tip)
{
    meridian = "Free";
    point = 0;
    int best = farthestPoint;
    for (const AcupuncturePoint &known : free_ ? AcupuncturePoints() : points_)
        if (const double distance = std::round(QLineF(tip, known.place).length()); distance < best) {
            best = int(distance);
            meridian = known.meridian;
            point = known.point;
        }
}

void TDrawNeedle::PositionAtPoint()
{
    const QPointF tip = Tip();
    free_ |= point == 0;                // far from every point: it is free from now on, as it will be when it is read again
    const auto known = std::ranges::find_if(std::as_const(points_), [this](const AcupuncturePoint &p) { return p.point == point && p.meridian == meridian; });
    MoveTip(free_ || known == points_.cend() ? tip : known->place);
}

void TDrawNeedle::ApplyPath(const QPainterPath &outline, double)
{
    MoveTip(Tip() + outline.boundingRect().center() - path.boundingRect().center());
}

QString TDrawNeedle::Label() const
{
    return point ? meridian + ' ' + QString::number(point) : DrawTypes::tr("Free");
}

QImage TDrawNeedle::Labelled(QRgb fill, QRgb ink, const QString &sign) const
{
    static const QImage bitmap = ResourceBitmap("DRAWNEEDLE");
    QImage picture = KeyedBitmap(Turned(bitmap, direction_ & 3), fill);
    QPainter painter(&picture);
    painter.setFont(NeedleFont(10));
    painter.setPen(QColor(ink));
    painter.drawText(QRect(10, 10, 36, 36), Qt::AlignCenter | Qt::TextDontClip, sign.isEmpty() ? Label() : Label() + '\n' + sign);
    return picture;
}

QCursor TDrawNeedle::MakeCursor() const
{
    const QPoint tip = TipOffset(direction_).toPoint();
    return QCursor(QPixmap::fromImage(Labelled(0xFF000000, 0xFFFAEBD7, {})), std::min(tip.x(), needleSize - 1), std::min(tip.y(), needleSize - 1));
}

QImage TDrawNeedle::Glyph(int direction)
{
    QImage glyph = KeyedBitmap(ResourceBitmap("DRAWNEEDLE"));
    QPainter(&glyph).drawImage(15, 15, Mark("DRAWNEEDLE2"));
    return Turned(glyph, direction);
}

void TDrawNeedle::Paint(QPainter &painter) const
{
    const QRgb fill = stimuli == nsManual ? 0xFF00FFFF : stimuli == nsElectric ? 0xFFFF0000 : 0xFFFFFF00;
    const QString sign = QStringList{"", "<", ">", "<>"}.value(placement);
    if (large_)
        return painter.drawImage(startPoint, Labelled(fill, 0xFF020202, sign));
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawEllipse(Tip(), 7, 7);
    painter.setBrush(QColor(fill));
    painter.drawEllipse(Tip(), 5, 5);
    painter.setPen(Qt::black);
    painter.setFont(NeedleFont(8));
    painter.drawText(path.boundingRect(), Qt::AlignCenter | Qt::TextDontClip, sign);
}

void TDrawNeedle::StoreSettings(TDrawGraphicSettings &settings) const
{
    TDrawGraphic::StoreSettings(settings);
    settings.needleArrowDirection = direction_;
    settings.freeNeedle = free_;
}

void TDrawNeedle::WriteKind(const TXMLGraphic &graphic) const
{
    const auto stored = graphic.Needle();
    stored.SetMeridian(point ? meridian : "Free");
    stored.SetPoint(point);
    stored.SetCun(XMLText(float(cun)));
    stored.SetPlacement(placement);
    stored.SetStimuli(stimuli);
    stored.SetManualCount(manualCount);
    stored.SetHertzLow(hertzLow);
    stored.SetHertzHigh(hertzHigh);
    stored.SetCombineHertz(combineHertz);
    stored.SetMilliAmpere(milliAmpere);
    stored.SetArrowDirection(direction_);
    stored.SetMinutes(minutes);
}

QString TDrawNeedle::Details() const
{
    return DrawTypes::tr("%1, %2, %3 min.").arg(Label(), NameOf(DrawTypes::AcuStimuliNames(), stimuli), QString::number(minutes));
}
