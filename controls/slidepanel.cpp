#include "controls/slidepanel.h"
#include "controls/paint.h"
#include "controls/popup.h"
#include "controls/style.h"

namespace {
constexpr int stripWidth = 24, headHeight = 24;

// The pin of the open panel, or the arrow on its strip.
class SlideButton : public QAbstractButton {
public:
    SlideButton(Way way, bool pin, QWidget *parent) : QAbstractButton(parent), way_(way), pin_(pin)
    {
        setFixedSize(stripWidth, headHeight);
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (underMouse() || hasFocus())
            PaintBox(&painter, rect().adjusted(2, 2, -2, -2), underMouse() ? Look().idleSelection : QColor(), hasFocus() ? Look().accent : QColor(), 3, 1.5);
        if (pin_ && !isChecked())
            Icon("pin").paint(&painter, rect().adjusted(4, 4, -4, -4));
        else
            PaintChevron(&painter, rect(), way_, Look().text);
    }

private:
    const Way way_;
    const bool pin_;
};

// A splitter must be told the new width. It would also take a panel that lies over it for one of its parts.
void SetWidthInSplitter(QWidget *panel, int width)
{
    auto *const splitter = qobject_cast<QSplitter *>(panel->parentWidget());
    if (!splitter || splitter->count() < 2)
        return;
    QList<int> sizes = splitter->sizes();
    if (sizes == QList<int>(sizes.size(), 0))
        return;                 // the splitter is not shown yet, and will ask for the wanted sizes itself
    const int own = splitter->indexOf(panel), neighbour = own ? own - 1 : 1;
    sizes[neighbour] += sizes[own] - width;
    sizes[own] = width;
    splitter->setSizes(sizes);
}

QWidget *HostOver(const QWidget *panel)
{
    QWidget *host = panel->parentWidget();
    while (qobject_cast<QSplitter *>(host))
        host = host->parentWidget();
    return host;
}
}

TZVSlidePanel::TZVSlidePanel(Qt::Edge side, QWidget *parent)
    : QWidget(parent), SlideScrollBox(new QScrollArea), side_(side), inner_(new QWidget(this)), caption_(new QLabel)
{
    const bool right = side == Qt::RightEdge;
    pin_ = new SlideButton(right ? Way::Right : Way::Left, true, inner_);
    pin_->setCheckable(true);
    pin_->setChecked(true);
    pin_->setObjectName("btnPin");
    strip_ = new SlideButton(right ? Way::Left : Way::Right, false, this);
    strip_->setObjectName("btnOpen");
    for (QWidget *const button : {pin_, strip_}) {
        button->setToolTip(tr("Keep open"));
        button->setAccessibleName(tr("Keep open"));
    }
    strip_->hide();
    caption_->setFont(TextFont(TextStyle::Bold));
    caption_->setTextFormat(Qt::PlainText);
    SlideScrollBox->setObjectName("SlideScrollBox");
    SlideScrollBox->setFrameShape(QFrame::NoFrame);
    SlideScrollBox->setWidgetResizable(true);
    SlideScrollBox->setFocusPolicy(Qt::NoFocus);
    SlideScrollBox->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    SlideScrollBox->viewport()->setBackgroundRole(QPalette::Window);
    head_ = new QWidget;
    auto *head = new QHBoxLayout(head_);
    head->setContentsMargins(8, 0, 0, 0);
    head->addWidget(caption_, 1);
    head->addWidget(pin_);
    auto *box = new QVBoxLayout(inner_);
    box->setContentsMargins(1, 0, 0, 0);
    box->setSpacing(0);
    box->addWidget(head_);
    box->addWidget(SlideScrollBox);
    inner_->setAutoFillBackground(true);
    inner_->installEventFilter(this);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    setMinimumWidth(LeastWidth());

    for (QAbstractButton *button : {pin_, strip_})
        connect(button, &QAbstractButton::clicked, this, [this] {
            SetPanelState(state_ == spFixed ? spSlide : spFixed);
            emit ButtonClick();
        });
    for (QTimer *timer : {&opening_, &closing_})
        timer->setSingleShot(true);
    SetTimer(500, 350);
    connect(&opening_, &QTimer::timeout, this, [this] { Open(true); });
    connect(&closing_, &QTimer::timeout, this, [this] { InUse() ? closing_.start() : Close(); });
}

TZVSlidePanel::~TZVSlidePanel()
{
    delete inner_;              // the open panel may stand beside this one
}

void TZVSlidePanel::SetContents(QLayout *contents)
{
    auto *widget = new QWidget;
    widget->setLayout(contents);
    SlideScrollBox->setWidget(widget);
}

void TZVSlidePanel::SetOpenWidth(int width)
{
    width_ = width;
    updateGeometry();
    if (state_ == spFixed)
        SetWidthInSplitter(this, width);
}

void TZVSlidePanel::SetCaption(const QString &caption)
{
    caption_->setText(caption);
}

void TZVSlidePanel::SetBare(bool on)
{
    bare_ = on;
    head_->setVisible(!on);
    setMinimumWidth(LeastWidth());
    SlideScrollBox->viewport()->setAutoFillBackground(!on);
}

void TZVSlidePanel::SetTimer(int open, int close)
{
    opening_.setInterval(open);
    closing_.setInterval(close);
}

QSize TZVSlidePanel::sizeHint() const
{
    return {state_ == spFixed ? width_ : stripWidth, 100};
}

void TZVSlidePanel::SetPanelState(TPanelState state)
{
    if (state == state_)
        return;
    state_ = state;
    pin_->setChecked(state == spFixed);
    if (state == spSlide)
        return Close();
    Open(false);
}

void TZVSlidePanel::Open(bool over)
{
    const bool was = open_;
    open_ = true;
    opening_.stop();
    closing_.stop();
    if (over && HostOver(this)) {
        inner_->setParent(HostOver(this));
    } else {
        const int width = width_;
        inner_->setParent(this);
        strip_->hide();
        setMinimumWidth(LeastWidth());
        setMaximumWidth(QWIDGETSIZE_MAX);
        width_ = width;
        updateGeometry();
        SetWidthInSplitter(this, width);
    }
    Place();
    inner_->show();
    inner_->raise();
    if (over)
        closing_.start();
    if (!was)
        emit SlideOut();
}

void TZVSlidePanel::Close()
{
    opening_.stop();
    closing_.stop();
    if (!open_)
        return;
    open_ = false;
    if (inner_->isAncestorOf(QApplication::focusWidget()))
        strip_->setFocus();
    inner_->hide();
    inner_->setParent(this);
    strip_->show();
    setFixedWidth(stripWidth);
    updateGeometry();
    SetWidthInSplitter(this, stripWidth);
    emit SlideIn();
}

void TZVSlidePanel::Place()
{
    if (inner_->parentWidget() == this) {
        inner_->setGeometry(rect());
        return;
    }
    const QWidget *const host = inner_->parentWidget();
    const QPoint place = mapTo(host, QPoint());
    const int over = std::min(width_, host->width());
    inner_->setGeometry(side_ == Qt::RightEdge ? place.x() + width() - over : place.x(), place.y(), over, height());
}

// Whether the panel must stay open although the mouse has left it: the user types there, or has opened a drop-down list.
bool TZVSlidePanel::InUse() const
{
    const QPoint mouse = QCursor::pos();
    return QApplication::activePopupWidget() || IsInside(inner_, QApplication::focusWidget())
        || QRect(inner_->mapToGlobal(QPoint()), inner_->size()).contains(mouse);
}

void TZVSlidePanel::enterEvent(QEnterEvent *)
{
    if (!open_)
        opening_.start();
}

void TZVSlidePanel::leaveEvent(QEvent *)
{
    opening_.stop();
}

void TZVSlidePanel::resizeEvent(QResizeEvent *)
{
    if (state_ == spFixed && qobject_cast<QSplitter *>(parentWidget()))
        width_ = width();       // as the user has dragged it
    Place();
}

bool TZVSlidePanel::eventFilter(QObject *object, QEvent *event)
{
    if (object == inner_ && event->type() == QEvent::Leave && state_ == spSlide && open_)
        closing_.start();
    if (object == inner_ && event->type() == QEvent::Paint) {
        QPainter painter(inner_);
        if (bare_)
            PaintGround(&painter, inner_, inner_->rect());
        else
            painter.fillRect(inner_->rect(), Look().window);
        painter.fillRect(QRect(side_ == Qt::RightEdge ? 0 : inner_->width() - 1, 0, 1, inner_->height()), Look().hairline);
    }
    return false;
}

void TZVSlidePanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (bare_)
        PaintGround(&painter, this, rect());
    else
        painter.fillRect(rect(), Look().window);
    painter.fillRect(QRect(side_ == Qt::RightEdge ? 0 : width() - 1, 0, 1, height()), Look().hairline);
    if (!open_)
        (testAttribute(Qt::WA_SetWindowIcon) ? windowIcon() : Icon("filter")).paint(&painter, QRect((width() - 16) / 2, headHeight + 4, 16, 16));
}
