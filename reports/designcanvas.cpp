#include "reports/designcanvas.h"
#include "controls/style.h"
#include "core/base/guarded.h"

namespace {
constexpr int captionHeight = 20, handle = 7;

// What a component would show, without anybody's data: the names of fields and formulas stand for their values.
void DrawSample(const TppComponent &component, Page &page, const QRectF &box)
{
    const auto *data = dynamic_cast<const DataSource *>(&component);
    const auto *text = qobject_cast<const TppTextual *>(&component);
    const auto *variable = qobject_cast<const TppVariable *>(&component);
    const auto *captioned = qobject_cast<const TppCaptioned *>(&component);
    QString sample;
    if (captioned && !captioned->formula.text.isEmpty())
        sample = captioned->formula.text;
    else if (data && !qobject_cast<const TmyCustomCheckBox *>(&component))
        sample = data->dataPipeline.isEmpty() ? data->dataField : data->dataPipeline + '.' + data->dataField;
    else if (variable)
        sample = variable->formula.text;
    else if (const auto *subReport = qobject_cast<const TppSubReport *>(&component))
        sample = subReport->GetUserName() + (subReport->dataPipeline.isEmpty() ? QString() : ": " + subReport->dataPipeline);
    else if (const auto *unknown = qobject_cast<const TppUnknown *>(&component))
        sample = unknown->object.className;
    else if (const auto *image = qobject_cast<const TppImage *>(&component); image && image->GetPicture().isEmpty())
        sample = image->GetUserName();
    else if (!text)
        return component.Draw(page, box);
    else
        sample = component.formulas.value("Caption", component.formulas.value("Lines", text->GetText()));
    if (captioned && !captioned->caption.isEmpty())
        sample = captioned->caption + ": " + sample;
    if (text && !text->transparent && text->color != Qt::white)
        page.Fill(box, text->color);
    const auto *plain = qobject_cast<const TppCustomText *>(&component);
    const Qt::Alignment alignment = !text || text->textAlignment == TppTextual::taLeft
        ? Qt::AlignLeft : text->textAlignment == TppTextual::taRight ? Qt::AlignRight : Qt::AlignHCenter;
    TextBlock(sample, text ? text->Font() : PageFont({}, 9), box.width(), !plain || plain->wordWrap).Draw(page, box, alignment, text ? text->fontColor : QColor(Qt::darkGray));
}

QString BandCaption(const TppBand &band)
{
    static constexpr const char *captions[] = {QT_TRANSLATE_NOOP("DesignCanvas", "Title"), QT_TRANSLATE_NOOP("DesignCanvas", "Header"),
                                               QT_TRANSLATE_NOOP("DesignCanvas", "Group header"),
                                               QT_TRANSLATE_NOOP("DesignCanvas", "Detail"),
                                               QT_TRANSLATE_NOOP("DesignCanvas", "Group footer"),
                                               QT_TRANSLATE_NOOP("DesignCanvas", "Footer"),
                                               QT_TRANSLATE_NOOP("DesignCanvas", "Summary")};
    return DesignCanvas::tr(captions[band.kind]) + (band.groupBy.text.isEmpty() ? QString() : ": " + band.groupBy.text) + " - " + band.GetUserName();
}
}

DesignCanvas::DesignCanvas(TppReport &report) : report_(report), owner_(&report)
{
    setObjectName("canvas");
    setFocusPolicy(Qt::StrongFocus);
    setContextMenuPolicy(Qt::CustomContextMenu);
    Rearrange();
}

double DesignCanvas::Pixels() const { return logicalDpiX() / unitsPerInch; }
double DesignCanvas::Step() const { return report_.units == TppReport::utMillimeters ? 1 : 4; }

void DesignCanvas::SetOwner(TppComponent *owner)
{
    owner_ = owner;
    Rearrange();
    Select({owner});
}

void DesignCanvas::Rearrange()
{
    strips_.clear();
    double y = 0;
    QList<TppBand *> bands = owner_->Parts<TppBand>();
    std::ranges::stable_sort(bands, {}, [](const TppBand *band) {      // as they stand on paper
        constexpr int places[] = {1, 0, 2, 3, 4, 6, 5};
        return places[band->kind];
    });
    for (TppBand *band : bands) {
        double height = band->height * report_.UnitScale();
        for (const TppComponent *part : band->Parts<TppComponent>())
            height = std::max(height, part->Box().bottom());
        height = std::max(height * Pixels(), 8.0);
        strips_.push_back({band, y, y + captionHeight, y + captionHeight + height});
        y = strips_.back().bottom;
    }
    const QMarginsF margins = report_.PageMargins();
    setFixedSize(qCeil((report_.PaperSize().width() - margins.left() - margins.right()) * Pixels()), qCeil(y) + captionHeight);
    update();
}

void DesignCanvas::Select(const QList<TppComponent *> &components)
{
    selection_ = components;
    update();
    emit SelectionChanged();
}

TppBand *DesignCanvas::CurrentBand() const
{
    for (QObject *object = selection_.value(0); object; object = object->parent())
        if (auto *band = qobject_cast<TppBand *>(object); band && band->parent() == owner_)
            return band;
    return strips_.empty() ? nullptr : strips_.front().band;
}

const DesignCanvas::Strip *DesignCanvas::StripOf(const TppComponent *component) const
{
    for (const Strip &strip : strips_)
        if (strip.band == component || strip.band == component->parent())
            return &strip;
    return nullptr;
}

const DesignCanvas::Strip *DesignCanvas::StripAt(double y) const
{
    for (const Strip &strip : strips_)
        if (y >= strip.caption && y < strip.bottom)
            return &strip;
    return nullptr;
}

QRectF DesignCanvas::Rect(const TppComponent *component) const
{
    const Strip *strip = StripOf(component);
    if (!strip)
        return {};
    if (strip->band == component)
        return {0, strip->caption, double(width()), strip->bottom - strip->caption};
    const QRectF box = component->Box();
    return {box.left() * Pixels(), strip->top + box.top() * Pixels(), std::max(12.0, box.width() * Pixels()), std::max(6.0, box.height() * Pixels())};
}

TppComponent *DesignCanvas::ComponentAt(QPointF at) const
{
    const Strip *strip = StripAt(at.y());
    if (!strip)
        return owner_;
    const QList<TppComponent *> parts = strip->band->Parts<TppComponent>();
    for (auto part = parts.rbegin(); part != parts.rend(); ++part)
        if (Rect(*part).adjusted(-2, -2, 2, 2).contains(at))
            return *part;
    return strip->band;
}

void DesignCanvas::PlaceNext(std::function<TppComponent *()> make)
{
    next_ = std::move(make);
    setCursor(next_ ? Qt::CrossCursor : Qt::ArrowCursor);
}

void DesignCanvas::Place(TppComponent *component, TppBand *band, QPointF at)
{
    const auto onGrid = [this](double units) { return std::max(0.0, std::round(units / report_.UnitScale() / Step()) * Step()); };
    component->setParent(band);
    component->left = onGrid(at.x());
    component->top = onGrid(at.y());
    Rearrange();
    Select({component});
    emit Edited();
}

void DesignCanvas::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    for (const Strip &strip : strips_) {
        if (!event->rect().intersects(QRect(0, qFloor(strip.caption), width(), qCeil(strip.bottom - strip.caption))))
            continue;
        const QRectF caption(0, strip.caption, width(), captionHeight);
        painter.fillRect(caption, selection_.contains(strip.band) ? palette().color(QPalette::Highlight) : palette().color(QPalette::Button));
        painter.setPen(palette().color(QPalette::Text));
        painter.setFont(TextFont(TextStyle::Small));
        painter.drawText(caption.adjusted(8, 0, -8, 0), Qt::AlignVCenter, BandCaption(*strip.band));
        for (TppComponent *part : strip.band->Parts<TppComponent>()) {
            const QRectF shown = Rect(part);
            painter.setRenderHint(QPainter::Antialiasing, false);
            painter.setPen(QPen(palette().color(QPalette::Mid), 1, Qt::DotLine));
            painter.setBrush(Qt::NoBrush);
            painter.drawRect(shown);
            Page sample;
            DrawSample(*part, sample, QRectF(QPointF(), shown.size() / Pixels()));
            painter.save();
            painter.translate(shown.topLeft());
            painter.scale(Pixels(), Pixels());
            sample.Paint(painter);
            painter.restore();
        }
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
    for (const TppComponent *component : selection_) {
        if (component == owner_ || qobject_cast<const TppBand *>(component))
            continue;
        const QRectF shown = Rect(component);
        painter.setPen(QPen(palette().color(QPalette::Link), 1));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(shown);
        painter.fillRect(QRectF(shown.right() - handle / 2, shown.bottom() - handle / 2, handle, handle), palette().color(QPalette::Link));
    }
}

// A click selects; a drag moves, at the lower right corner it changes the size, at the lower edge of a band its height.
void DesignCanvas::mousePressEvent(QMouseEvent *event)
{
    guarded(this, [&] {
        const QPointF at = event->position();
        if (next_ && event->button() == Qt::LeftButton) {
            const auto make = std::exchange(next_, {});
            setCursor(Qt::ArrowCursor);
            if (const Strip *strip = StripAt(at.y()))
                Place(make(), strip->band, QPointF(at.x(), std::max(0.0, at.y() - strip->top)) / Pixels());
            return;
        }
        from_ = at;
        moved_ = false;
        const bool more = event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
        for (const Strip &strip : strips_)
            if (event->button() == Qt::LeftButton && std::abs(at.y() - strip.bottom) <= 3 && !more) {
                Select({strip.band});
                drag_ = BandHeight;
                before_ = {QRectF(0, 0, 0, (strip.bottom - strip.top) / Pixels() / report_.UnitScale())};
                return;
            }
        TppComponent *hit = ComponentAt(at);
        const bool isPart = hit != owner_ && !qobject_cast<TppBand *>(hit);
        if (more && isPart) {
            QList<TppComponent *> parts = selection_;
            parts.removeIf([&](TppComponent *one) { return one == owner_ || qobject_cast<TppBand *>(one); });
            if (!parts.removeOne(hit))
                parts << hit;
            Select(parts);
        } else if (!selection_.contains(hit)) {
            Select({hit});
        }
        if (event->button() != Qt::LeftButton || !isPart || !selection_.contains(hit))
            return;
        const QPointF corner = Rect(hit).bottomRight();
        drag_ = std::abs(corner.x() - at.x()) <= handle && std::abs(corner.y() - at.y()) <= handle ? Resizing : Moving;
        Snap();
    });
}

void DesignCanvas::Snap()
{
    before_.clear();
    for (const TppComponent *component : std::as_const(selection_)) {
        const QSizeF size = component->Size() / report_.UnitScale();
        before_ << QRectF(component->left, component->top, size.width(), size.height());
    }
}

void DesignCanvas::MoveBy(QPointF pixels)
{
    const QPointF by = pixels / Pixels() / report_.UnitScale();
    for (int i = 0; i < selection_.size(); ++i) {
        selection_[i]->left = std::max(0.0, std::round((before_[i].left() + by.x()) / Step()) * Step());
        selection_[i]->top = std::max(0.0, std::round((before_[i].top() + by.y()) / Step()) * Step());
    }
}

void DesignCanvas::ResizeBy(QPointF pixels)
{
    const QPointF by = pixels / Pixels() / report_.UnitScale();
    for (int i = 0; i < selection_.size(); ++i) {
        if (by.x() != 0)
            selection_[i]->width = std::max(Step(), std::round((before_[i].width() + by.x()) / Step()) * Step());
        if (by.y() != 0)
            selection_[i]->height = std::max(Step(), std::round((before_[i].height() + by.y()) / Step()) * Step());
    }
}

void DesignCanvas::mouseMoveEvent(QMouseEvent *event)
{
    const QPointF by = event->position() - from_;
    if (drag_ == Nothing || (!moved_ && by.manhattanLength() < 4))
        return;
    moved_ = true;
    if (drag_ == BandHeight)
        selection_.first()->height = std::max(0.0, std::round((before_.first().height() + by.y() / Pixels() / report_.UnitScale()) / Step()) * Step());
    else
        drag_ == Moving ? MoveBy(by) : ResizeBy(by);
    update();
}

void DesignCanvas::mouseReleaseEvent(QMouseEvent *event)
{
    const auto drag = std::exchange(drag_, Nothing);
    if (drag == Nothing || !moved_)
        return;
    guarded(this, [&] {
        // Dropped on another band, the components belong to it.
        const Strip *target = StripAt(event->position().y()), *source = StripOf(selection_.first());
        if (drag == Moving && target && source && target != source) {
            const double shift = (target->top - source->top) / Pixels() / report_.UnitScale();
            for (int i = 0; i < selection_.size(); ++i) {
                selection_[i]->setParent(target->band);
                const double top = before_[i].top() + (event->position().y() - from_.y()) / Pixels() / report_.UnitScale() - shift;
                selection_[i]->top = std::max(0.0, std::round(top / Step()) * Step());
            }
        }
        Rearrange();
        emit Edited();
    });
}

void DesignCanvas::keyPressEvent(QKeyEvent *event)
{
    const double step = Step() * report_.UnitScale() * Pixels();
    const QHash<int, QPointF> arrows{{Qt::Key_Left, {-step, 0}}, {Qt::Key_Right, {step, 0}}, {Qt::Key_Up, {0, -step}}, {Qt::Key_Down, {0, step}}};
    if (!arrows.contains(event->key()) || selection_.isEmpty() || selection_.first() == owner_ || qobject_cast<TppBand *>(selection_.first()))
        return QWidget::keyPressEvent(event);
    guarded(this, [&] {
        Snap();
        event->modifiers() & Qt::ShiftModifier ? ResizeBy(arrows[event->key()]) : MoveBy(arrows[event->key()]);
        Rearrange();
        emit Edited();
    });
}

// Through the bands and their components first, then to the next control.
bool DesignCanvas::focusNextPrevChild(bool next)
{
    QList<TppComponent *> all;
    for (const Strip &strip : strips_)
        all += QList<TppComponent *>{strip.band} + strip.band->Parts<TppComponent>();
    const qsizetype place = all.indexOf(selection_.value(0)) + (next ? 1 : -1);
    if (!hasFocus() || place < 0 || place >= all.size())
        return QWidget::focusNextPrevChild(next);
    Select({all[place]});
    return true;
}
