#include "shell/overviews/overviewpanel.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "framework/miniframe.h"

namespace {
constexpr int iconSize = 32, margin = 8;
}

TZVPanel::TZVPanel(QWidget *area, const OverviewPanel &panel) : QWidget(area), panel(panel), note_(new QLabel)
{
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setMinimumSize(40, 40);
    setGeometry(panel.place);
    note_->setTextFormat(Qt::PlainText);
    note_->setWordWrap(true);
    note_->setForegroundRole(QPalette::PlaceholderText);
    note_->setAlignment(Qt::AlignTop);
    note_->setAttribute(Qt::WA_TransparentForMouseEvents);
    note_->setContentsMargins(margin, 4, margin, 4);
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(1, headHeight + 4, 1, 2);
    box->setSizeConstraint(QLayout::SetNoConstraint);
    box->addWidget(note_);
}

TZVPanel::~TZVPanel()
{
    delete icon_;
}

OverviewPanel TZVPanel::GetPanel() const
{
    OverviewPanel now = panel;
    now.place = geometry();
    return now;
}

void TZVPanel::SetText(const QString &text)
{
    text_ = text;
    setAccessibleName(text);
    update();
}

void TZVPanel::SetNote(const QString &text)
{
    note_->setText(text);
}

void TZVPanel::SetMissing(const QString &why)
{
    isQuiet_ = true;
    SetText(why);
}

void TZVPanel::SetImage(const QIcon &image)
{
    image_ = image;
    SetIconVisible(iconVisible_);
}

void TZVPanel::SetIconVisible(bool on)
{
    iconVisible_ = on;
    delete icon_;
    if (on && !image_.isNull()) {
        icon_ = new QLabel(parentWidget());
        icon_->setPixmap(image_.pixmap(QSize(iconSize, iconSize), devicePixelRatio()));
        icon_->setCursor(Qt::PointingHandCursor);
        icon_->installEventFilter(this);
        icon_->adjustSize();
        icon_->move(pos() - QPoint(iconOffset - 2, iconOffset - 2));
        icon_->setVisible(isVisibleTo(parentWidget()));
    }
    update();
}

void TZVPanel::SetBorder(bool on)
{
    border_ = on;
    update();
}

void TZVPanel::SetMiniModule(TZVMiniFrame *mini)
{
    mini_ = mini;
    note_->hide();
    layout()->addWidget(mini);
    SetText(mini->windowTitle());
    on(mini, &QWidget::windowTitleChanged, this, &TZVPanel::SetText);
}

TZVMiniFrame *TZVPanel::GetMiniModule() const { return mini_; }

PanelNeed TZVPanel::GetNeed() const
{
    const int needed = mini_ ? mini_->NeededHeight() : -1;
    const QMargins around = layout()->contentsMargins();
    return {needed < 0 ? needed : needed + around.top() + around.bottom(), mini_ && mini_->Warns()};
}

void TZVPanel::Activate()
{
    if (mini_)
        guarded(mini_, [this] { mini_->Activate(); });
}

void TZVPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const ColourScheme &look = Look();
    const QRect head(0, 0, width(), headHeight);
    painter.fillRect(head, hot_ ? look.heading.darker(106) : look.heading);
    if (border_) {
        PaintBox(&painter, rect(), {}, look.hairline, 0);
        painter.fillRect(0, headHeight, width(), 1, look.hairline);
    }
    if (hasFocus())
        PaintBox(&painter, head.adjusted(0, 0, 0, 1), {}, look.accent, 0);
    painter.setPen(isQuiet_ ? look.quiet : look.text);
    painter.setFont(TextFont(isQuiet_ ? TextStyle::Normal : TextStyle::Bold));
    const QRect place = head.adjusted(icon_ ? iconSize - margin : margin, 0, -margin, 0);
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, painter.fontMetrics().elidedText(text_, Qt::ElideRight, place.width()));
}

void TZVPanel::moveEvent(QMoveEvent *event)
{
    QWidget::moveEvent(event);
    if (icon_)
        icon_->move(pos() - QPoint(iconOffset - 2, iconOffset - 2));
}

void TZVPanel::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (icon_) {
        icon_->show();
        icon_->raise();
    }
}

void TZVPanel::SetHot(bool on)
{
    if (std::exchange(hot_, on) == on)
        return;
    setCursor(on ? Qt::PointingHandCursor : Qt::ArrowCursor);
    update();
}

void TZVPanel::mouseMoveEvent(QMouseEvent *event)
{
    SetHot(event->pos().y() < headHeight);
}

void TZVPanel::leaveEvent(QEvent *)
{
    SetHot(false);
}

void TZVPanel::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && QRect(0, 0, width(), headHeight).contains(event->pos()))
        Activate();
}

// What the small view does not need itself. The head has opened it with the first click.
void TZVPanel::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && event->pos().y() >= headHeight)
        Activate();
}

void TZVPanel::keyPressEvent(QKeyEvent *event)
{
    if (mini_ && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Space))
        Activate();
    else
        QWidget::keyPressEvent(event);
}

void TZVPanel::focusInEvent(QFocusEvent *event)
{
    QWidget::focusInEvent(event);
    update();
}

void TZVPanel::focusOutEvent(QFocusEvent *event)
{
    QWidget::focusOutEvent(event);
    update();
}

bool TZVPanel::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress)
        setFocus();
    else if (event->type() == QEvent::MouseButtonRelease && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
        Activate();
    else
        return false;
    return true;                // what lies behind it has nothing to do with the click
}

#include "moc_overviewpanel.cpp"
