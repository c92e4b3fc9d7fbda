#include "controls/previewslide.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/session/settings.h"

namespace {
constexpr int title = 20, least = 10;
}

TZVPreViewButton::TZVPreViewButton(TZVPreViewSlide *slide) : QAbstractButton(slide), slide_(slide)
{
    setFocusPolicy(Qt::TabFocus);
    setFixedSize(24, title);
    setAttribute(Qt::WA_Hover);
    connect(this, &QAbstractButton::clicked, this, [this] { SetMiniMized(!miniMized_); });
}

void TZVPreViewButton::SetMiniMized(bool on)
{
    miniMized_ = on;
    slide_->Fit();
    emit slide_->ChangeState();
}

void TZVPreViewButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (underMouse() || hasFocus())
        PaintBox(&painter, rect().adjusted(2, 1, -2, -1), underMouse() ? Look().idleSelection : QColor(), hasFocus() ? Look().accent : QColor(), 3, 1.5);
    PaintChevron(&painter, rect(), miniMized_ ? Way::Up : Way::Down, Look().text);
}

TZVPreViewSlide::TZVPreViewSlide(QWidget *contents, QWidget *parent) : QWidget(parent), PreViewButton(new TZVPreViewButton(this)), contents_(contents)
{
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(0, title, 0, 0);
    box->addWidget(contents);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    PreViewButton->setAccessibleName(tr("Preview"));
    contents->setAccessibleName(tr("Preview"));
    Fit();
}

void TZVPreViewSlide::SetAutoHeight(int percent, int mostPercent)
{
    percent_ = percent;
    most_ = mostPercent;
    Fit();
}

void TZVPreViewSlide::LoadState(const TRegItem *settings, const QString &name)
{
    if (const TRegItem *const item = settings->FindItem(name); item && !item->GetValueAsString().isEmpty())
        PreViewButton->SetMiniMized(SettingToBool(item->Value(), true));
}

void TZVPreViewSlide::SaveState(TRegItem *settings, const QString &name) const
{
    settings->GetItem(name)->SetValue(PreViewButton->GetMiniMized() ? "-1" : "0");
}

void TZVPreViewSlide::Fit()
{
    const bool open = !PreViewButton->GetMiniMized();
    contents_->setVisible(open);
    const int whole = parentWidget() ? parentWidget()->height() : 0;
    const int most = std::max(title + least, whole * most_ / 100);
    setFixedHeight(open ? std::clamp(dragged_ ? dragged_ : whole * percent_ / 100, title + least, most) : title);
    PreViewButton->move(width() - PreViewButton->width(), 0);
    update();
}

bool TZVPreViewSlide::event(QEvent *event)
{
    if (event->type() == QEvent::ParentChange) {
        if (watched_)
            watched_->removeEventFilter(this);
        watched_ = parentWidget();
        if (watched_)
            watched_->installEventFilter(this);
        Fit();
    } else if (event->type() == QEvent::Resize) {
        PreViewButton->move(width() - PreViewButton->width(), 0);
    }
    return QWidget::event(event);
}

bool TZVPreViewSlide::eventFilter(QObject *object, QEvent *event)
{
    if (object == watched_ && event->type() == QEvent::Resize)
        Fit();
    return false;
}

void TZVPreViewSlide::mousePressEvent(QMouseEvent *event)
{
    grip_ = event->button() == Qt::LeftButton && event->pos().y() < title && !PreViewButton->GetMiniMized() ? event->pos().y() : -1;
}

void TZVPreViewSlide::mouseMoveEvent(QMouseEvent *event)
{
    if (grip_ < 0 || !(event->buttons() & Qt::LeftButton))
        return;
    dragged_ = std::max(title + least, height() + grip_ - event->pos().y());
    Fit();
    dragged_ = height();
}

void TZVPreViewSlide::paintEvent(QPaintEvent *)
{
    const ColourScheme &look = Look();
    QPainter painter(this);
    painter.fillRect(rect(), look.preview);
    const QRect head(0, 0, width(), title);
    painter.fillRect(head, look.heading);
    painter.fillRect(QRect(0, 0, width(), 1), look.hairline);
    painter.fillRect(QRect(0, title - 1, width(), 1), look.hairline);
    painter.setFont(TextFont(TextStyle::Bold));
    painter.setPen(look.quiet);
    painter.drawText(head.adjusted(8, 0, -32, 0), Qt::AlignLeft | Qt::AlignVCenter, windowTitle().isEmpty() ? tr("Preview") : windowTitle());
}
