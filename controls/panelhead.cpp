#include "controls/panelhead.h"
#include "controls/paint.h"
#include "controls/style.h"

namespace {
constexpr int margin = 12, between = 12, gap = 6, picture = 16;

QFont FontOf(int column)
{
    return TextFont(column ? TextStyle::Normal : TextStyle::Bold);
}
}

void TZVPanelColumn::SetCaption(const QString &caption)
{
    caption_ = caption;
    head_->update();
}

void TZVPanelColumn::SetImage(const QIcon &image)
{
    image_ = image;
    head_->update();
}

void TZVPanelColumn::SetColor(const QColor &color)
{
    color_ = color;
    head_->update();
}

int TZVPanelColumn::GetWidth() const
{
    for (int i = 0; i < int(head_->columns_.size()); ++i)
        if (head_->columns_[i].get() == this)
            return head_->Place(i).width();
    return 0;
}

TZVPanelHead::TZVPanelHead(QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void TZVPanelHead::SetCols(int count)
{
    columns_.clear();
    for (int i = 0; i < count; ++i)
        columns_.emplace_back(new TZVPanelColumn(this));
    update();
}

TZVPanelColumn *TZVPanelHead::GetColumn(int index) const
{
    return index >= 0 && index < int(columns_.size()) ? columns_[index].get() : nullptr;
}

void TZVPanelHead::SetImage(const QIcon &image)
{
    image_ = image;
    update();
}

QSize TZVPanelHead::sizeHint() const
{
    return {200, 34};
}

QRect TZVPanelHead::Place(int column) const
{
    int left = margin + (image_.isNull() ? 0 : picture + gap);
    for (int i = 0;; ++i) {
        const TZVPanelColumn &own = *columns_[i];
        const int wanted = (own.image_.isNull() ? 0 : picture + gap) + QFontMetrics(FontOf(i)).horizontalAdvance(own.caption_) + 2;
        // The last caption ends at the right edge; the others leave some room for it.
        const int most = std::max(0, width() - margin - left);
        const int width = i + 1 == int(columns_.size()) ? most : std::min(wanted, most);
        if (i == column)
            return {left, 0, width, height()};
        if (!own.caption_.isEmpty() || !own.image_.isNull())
            left += width + between;
    }
}

void TZVPanelHead::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    image_.paint(&painter, margin, (height() - picture) / 2, picture, picture);
    for (int i = 0; i < int(columns_.size()); ++i) {
        const TZVPanelColumn &column = *columns_[i];
        QRect place = Place(i);
        if (!column.image_.isNull()) {
            column.image_.paint(&painter, place.x(), (height() - picture) / 2, picture, picture);
            place.setLeft(place.left() + picture + gap);
        }
        painter.setFont(FontOf(i));
        painter.setPen(column.color_.isValid() ? column.color_ : i ? Look().quiet : Look().text);
        painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(column.caption_, Qt::ElideRight, place.width()));
    }
}

bool TZVPanelHead::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    QString hint;
    for (int i = 0; i < int(columns_.size()); ++i)
        if (const QRect place = Place(i); place.contains(help->pos()) && QFontMetrics(FontOf(i)).horizontalAdvance(columns_[i]->caption_) > place.width())
            hint = columns_[i]->caption_;
    QToolTip::showText(help->globalPos(), HintText(hint), this);
    return true;
}
