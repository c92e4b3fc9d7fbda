#include "reports/viewer.h"
#include "controls/layout.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/guarded.h"

constexpr int around = 12;              // pixels of ground around the page

TppViewer::TppViewer(QWidget *parent) : QAbstractScrollArea(parent)
{
    setObjectName("viewer");
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setCursor(Qt::OpenHandCursor);
    for (QScrollBar *bar : {horizontalScrollBar(), verticalScrollBar()})
        bar->setSingleStep(40);
}

void TppViewer::SetReport(TppProducer *report)
{
    report_ = report;
    pageCount_ = report ? report->PageCount() : 0;
    pageNo_ = 0;
    GotoPage(1);
}

void TppViewer::GotoPage(int page)
{
    if (page < 1 || page > pageCount_ || page == pageNo_)
        return;
    page_ = report_->RemarkedPage(page);
    report_->currentPage = pageNo_ = page;
    verticalScrollBar()->setValue(0);
    Fit();
}

QSizeF TppViewer::PixelSize() const
{
    return page_.size * (zoom_ * logicalDpiX() / unitsPerInch);
}

void TppViewer::Fit()
{
    const QSizeF whole = page_.size * (logicalDpiX() / unitsPerInch);
    if (whole.isEmpty())
        return;
    const QSize room = maximumViewportSize() - QSize(2 * around, 2 * around);
    const double wide = double(room.width() - verticalScrollBar()->sizeHint().width()) / whole.width();
    zoom_ = setting_ == zsPercentage ? percent_ / 100.0
            : setting_ == zs100Percent ? 1 : setting_ == zsPageWidth ? wide : std::min(room.width() / whole.width(), room.height() / whole.height());
    zoom_ = std::max(zoom_, 0.01);
    percent_ = GetCalculatedZoom();
    const QSize shown = PixelSize().toSize() + QSize(2 * around, 2 * around);
    horizontalScrollBar()->setRange(0, shown.width() - viewport()->width());
    horizontalScrollBar()->setPageStep(viewport()->width());
    verticalScrollBar()->setRange(0, shown.height() - viewport()->height());
    verticalScrollBar()->setPageStep(viewport()->height());
    viewport()->update();
    emit Changed();
}

void TppViewer::SetZoomSetting(TppZoomSettingType setting)
{
    setting_ = setting;
    Fit();
}

void TppViewer::Zoom(int percent)
{
    percent_ = percent;
    SetZoomSetting(zsPercentage);
}

void TppViewer::ZoomIn() { Zoom(std::min(250, percent_ + 10)); }
void TppViewer::ZoomOut() { Zoom(std::max(25, percent_ - 10)); }

bool TppViewer::KeyDown(int key, Qt::KeyboardModifiers modifiers)
{
    const bool control = (modifiers & ~Qt::KeypadModifier) == Qt::ControlModifier;
    const auto scroll = [](QScrollBar *bar, int steps) { bar->setValue(bar->value() + steps * bar->singleStep()); };
    switch (key) {
    case Qt::Key_Plus: ZoomIn(); break;
    case Qt::Key_Minus: ZoomOut(); break;
    case Qt::Key_Return:
    case Qt::Key_Enter: control ? LastPage() : NextPage(); break;
    case Qt::Key_Backspace: control ? FirstPage() : PriorPage(); break;
    case Qt::Key_Down: scroll(verticalScrollBar(), 1); break;
    case Qt::Key_Up: scroll(verticalScrollBar(), -1); break;
    case Qt::Key_Right: scroll(horizontalScrollBar(), 1); break;
    case Qt::Key_Left: scroll(horizontalScrollBar(), -1); break;
    case Qt::Key_B: SetZoomSetting(zsPageWidth); break;
    case Qt::Key_S: SetZoomSetting(zs100Percent); break;
    case Qt::Key_H: SetZoomSetting(zsWholePage); break;
    default: return false;
    }
    return true;
}

void TppViewer::keyPressEvent(QKeyEvent *event)
{
    event->ignore();
    guarded(this, [&] { event->setAccepted(KeyDown(event->key(), event->modifiers())); });
}

void TppViewer::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), palette().color(QPalette::Window).darker(112));
    if (hasFocus())
        painter.fillRect(0, 0, viewport()->width(), 2, Look().accent);
    if (!pageNo_)
        return;
    const QSizeF shown = PixelSize();
    const double left = std::max<double>(around, (viewport()->width() - shown.width()) / 2) - horizontalScrollBar()->value();
    painter.translate(left, around - verticalScrollBar()->value());
    PaintBox(&painter, QRectF(QPointF(), shown).adjusted(-1, -1, 1, 1), Qt::white, palette().color(QPalette::Mid), 0);
    painter.setClipRect(QRectF(QPointF(), shown));
    painter.scale(shown.width() / page_.size.width(), shown.height() / page_.size.height());
    page_.Paint(painter);
}

void TppViewer::resizeEvent(QResizeEvent *)
{
    dragStart_ = {};
    Fit();
}

void TppViewer::wheelEvent(QWheelEvent *event)
{
    verticalScrollBar()->setValue(verticalScrollBar()->value() - qRound(event->angleDelta().y() / 7.0));
    event->accept();
}

void TppViewer::mousePressEvent(QMouseEvent *event)
{
    dragStart_ = event->pos();
}

// The further the mouse is from where it was pressed, the faster the page moves.
void TppViewer::mouseMoveEvent(QMouseEvent *event)
{
    if (!(event->buttons() & Qt::LeftButton))
        return;
    const QPoint by = dragStart_ - event->pos();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + by.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + by.y());
}

QToolBar *MakeViewerBar(TppViewer *viewer, const QString &pageHeightHint, const QString &pageWidthHint)
{
    const auto tool = [viewer](const char *name, const char *icon, const QString &hint, auto handler) {
        QAction *action = ui::action(name, {}, icon);
        action->setToolTip(hint);
        on(action, &QAction::triggered, viewer, [=] { (viewer->*handler)(); });
        return action;
    };
    const auto fit = [viewer](const char *name, const char *icon, const QString &hint, TppViewer::TppZoomSettingType setting) {
        QAction *action = ui::action(name, {}, icon);
        action->setToolTip(hint);
        on(action, &QAction::triggered, viewer, [=] { viewer->SetZoomSetting(setting); });
        return action;
    };
    const auto shown = [](const char *name, const char *widest) {
        auto *edit = new QLineEdit;
        edit->setObjectName(name);
        edit->setReadOnly(true);
        edit->setFocusPolicy(Qt::NoFocus);
        edit->setFixedWidth(edit->fontMetrics().horizontalAdvance(widest) + 16);
        return edit;
    };
    QLineEdit *edtPercent = shown("edtPercent", " 250 %"), *edtPageNo = shown("edtPageNo", " 00000");
    // Despite their names the first zooms in and the second out, as their hints say.
    QAction *first = tool("tbnFirst", "first", TppViewer::tr("First page (Ctrl - Backspace)"), &TppViewer::FirstPage);
    QAction *previous = tool("tbnPrevious", "previous", TppViewer::tr("Previous page (Backspace)"), &TppViewer::PriorPage);
    QAction *next = tool("tbnNext", "next", TppViewer::tr("Next page (Enter)"), &TppViewer::NextPage);
    QAction *last = tool("tbnLast", "last", TppViewer::tr("Last page (Ctrl - Enter)"), &TppViewer::LastPage);
    QToolBar *bar = ui::toolBar({tool("tbnZoomOut", "zoomin", TppViewer::tr("Zoom in (Num +)"), &TppViewer::ZoomIn),
                                 tool("tbnZoomIn", "zoomout", TppViewer::tr("Zoom out (Num -)"), &TppViewer::ZoomOut),
                                 fit("tbnPage", "pageheight", pageHeightHint, TppViewer::zsWholePage),
                                 fit("tbnWidth", "pagewidth", pageWidthHint, TppViewer::zsPageWidth),
                                 fit("tbn100", "actualsize", TppViewer::tr("100 % (S)"), TppViewer::zs100Percent), edtPercent, nullptr,
                                 first, previous, edtPageNo, next, last});
    const auto show = [=] {
        edtPercent->setText(viewer->GetCalculatedZoom() < 1 ? QString() : QString(" %1 %").arg(viewer->GetCalculatedZoom()));
        edtPageNo->setText(viewer->GetPageNo() ? QString(" %1").arg(viewer->GetPageNo()) : QString());
        for (QAction *action : {first, previous})
            action->setEnabled(viewer->GetPageNo() > 1);
        for (QAction *action : {next, last})
            action->setEnabled(viewer->GetPageNo() < viewer->GetPageCount());
    };
    on(viewer, &TppViewer::Changed, bar, show);
    show();
    return bar;
}
