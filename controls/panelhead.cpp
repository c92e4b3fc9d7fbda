#include "controls/panelhead.h"
#include "controls/paint.h"
#include "controls/style.h"

namespace {
constexpr int margin = 12, gap = 6;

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

void TZVPanelColumn::SetImage(const ImageList *images, int index)
{
    images_ = images;
    image_ = index;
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

void TZVPanelHead::SetImages(const ImageList *images)
{
    images_ = images;
    update();
}

void TZVPanelHead::SetImageIndex(int index)
{
    image_ = index;
    update();
}

void TZVPanelHead::SetSpace(int between, int indent)
{
    between_ = between;
    indent_ = indent;
    update();
}

QSize TZVPanelHead::sizeHint() const
{
    return {200, std::max(34, images_ && image_ >= 0 ? images_->Size() + 8 : 0)};
}

QRect TZVPanelHead::Place(int column) const
{
    int left = margin + indent_ + (images_ && image_ >= 0 ? images_->Size() + gap : 0);
    for (int i = 0;; ++i) {
        const TZVPanelColumn &own = *columns_[i];
        const int picture = own.images_ && own.image_ >= 0 ? own.images_->Size() + gap : 0;
        const int wanted = picture + QFontMetrics(FontOf(i)).horizontalAdvance(own.caption_) + 2;
        // The last one ends at the right edge; the others leave it some room.
        const int most = std::max(0, width() - margin - left);
        const int width = i + 1 == int(columns_.size()) ? most : std::min(wanted, most);
        if (i == column)
            return {left, 0, width, height()};
        left += width + between_;
    }
}

void TZVPanelHead::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (images_ && image_ >= 0)
        images_->Draw(&painter, {margin, (height() - images_->Size()) / 2}, image_);
    for (int i = 0; i < int(columns_.size()); ++i) {
        const TZVPanelColumn &column = *columns_[i];
        QRect place = Place(i);
        if (column.images_ && column.image_ >= 0) {
            column.images_->Draw(&painter, {place.x(), (height() - column.images_->Size()) / 2}, column.image_);
            place.setLeft(place.left() + column.images_->Size() + gap);
        }
        painter.setFont(FontOf(i));
        painter.setPen(i ? Look().quiet : Look().text);
        painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, painter.fontMetrics().elidedText(column.caption_, Qt::ElideRight, place.width()));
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
