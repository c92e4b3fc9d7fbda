#include "modules/measurements/timeseries/timeserie_graph.h"
#include "controls/cursors.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "formats/xml/graphdata.h"
#include "shell/printing/reportmanager.h"
#include <QChartView>
#include <QDateTimeAxis>
#include <QLineSeries>
#include <QValueAxis>

struct GraphValue {
    DateTime date;
    double value;

    bool HasTime() const { return date.ToQTime() >= QTime(0, 1); }
    QPointF Point() const           // without a time in the middle of its day
    {
        const QDateTime moment(date.ToQDate(), HasTime() ? date.ToQTime() : QTime(12, 0));         // in the hour that the clocks leave out there is none
        return {double((moment.isValid() ? moment : date.ToQDate().startOfDay()).toMSecsSinceEpoch()), value};
    }
};

// x is a moment in milliseconds. The middle button drags a frame to zoom to, the left one moves what is zoomed.
class TimeChart : public QChartView {
public:
    enum Marks { None, Value, Date };

    TimeChart()
    {
        setObjectName("Chart1");
        setRenderHint(QPainter::Antialiasing);
        setFocusPolicy(Qt::StrongFocus);
        setFrameShape(NoFrame);
        chart()->legend()->hide();
        chart()->setBackgroundRoundness(0);
        chart()->layout()->setContentsMargins(0, 0, 0, 0);
        chart()->setLocalizeNumbers(true);
        chart()->setTitleFont(Apply({.bold = true}, font()));
        chart()->addSeries(Series1);
        chart()->addAxis(bottom_, Qt::AlignBottom);
        chart()->addAxis(left_, Qt::AlignLeft);
        Series1->attachAxis(bottom_);
        Series1->attachAxis(left_);
        Series1->setPen(QPen(QColor(0, 0, 128), 1.5));
        bottom_->setTruncateLabels(false);
        left_->setTickInterval(1);
        left_->setTickType(QValueAxis::TicksDynamic);       // at round values: a label that is rounded would stand beside its value
    }

    void Show(const QString &title, std::vector<GraphValue> values, int count)      // of those that there are
    {
        title_ = title;
        count_ = count;
        std::ranges::stable_sort(values, {}, [](const GraphValue &one) { return one.Point().x(); });
        values_ = std::move(values);
        withTime_ = std::ranges::any_of(values_, &GraphValue::HasTime);
        QList<QPointF> points;
        for (const GraphValue &one : values_)
            points << one.Point();
        Series1->replace(points);
        bottom_->setVisible(!points.isEmpty());
        left_->setVisible(!points.isEmpty());
        // Room around the outer points, also when there is only one or the line is flat.
        const QRectF bounds = QPolygonF(points).boundingRect();
        const double dx = bounds.width() ? bounds.width() / 25 : 86400000, dy = bounds.height() ? bounds.height() / 15 : std::max(std::abs(bounds.y()) / 10, 0.1);
        all_ = bounds.adjusted(-dx, -dy, dx, dy);
        bottom_->setTickCount(5);
        if (!withTime_ && !points.isEmpty())
            AlignWithDays();
        SetView(all_);
    }
    void SetMarks(int marks)
    {
        marks_ = Marks(marks);
        viewport()->update();
    }
    void UndoZoom() { SetView(all_); }
    void ZoomPercent(int percent)
    {
        QRectF zoomed({}, view_.size() * 100 / percent);
        zoomed.moveCenter(view_.center());
        SetView(zoomed);
    }
    void WriteAnew()                    // in the forms that hold now
    {
        chart()->setLocale(FormsLocale());
        SetView(view_);
    }
    void Scroll(double right, double up) { SetView(view_.translated(right * view_.width(), up * view_.height())); }

protected:
    void drawForeground(QPainter *painter, const QRectF &) override
    {
        painter->setPen(Series1->pen().color());
        painter->setBrush(Series1->pen().color());
        painter->setFont(font());
        for (const GraphValue &one : values_) {
            const QPointF point = one.Point();
            if (!view_.contains(point))
                continue;
            const QPointF at = chart()->mapToPosition(point, Series1);
            painter->drawEllipse(at, 2.5, 2.5);
            if (marks_ != None)
                painter->drawText(QRectF(at.x() - 100, at.y() - 34, 200, 30), Qt::AlignHCenter | Qt::AlignBottom,
                                  marks_ == Value ? QString::number(point.y(), 'g', 15).replace('.', FormsLocale().decimalPoint())
                                                  : QDateTime(one.date.ToQDate(), one.date.ToQTime()).toString(DateFormat(one.HasTime())));
        }
    }
    void paintEvent(QPaintEvent *event) override
    {
        QChartView::paintEvent(event);
        if (hasFocus())
            QPainter(viewport()).fillRect(0, 0, width(), 3, Look().accent);
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        pressed_ = event->pos();
        if (event->button() == Qt::MiddleButton) {
            band_->setGeometry({pressed_, QSize()});
            band_->show();
        }
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (band_->isVisible()) {
            band_->setGeometry(QRect(pressed_, event->pos()).normalized());
        } else if (event->buttons() & Qt::LeftButton) {
            const QPoint moved = event->pos() - std::exchange(pressed_, event->pos());
            Scroll(-moved.x() / chart()->plotArea().width(), moved.y() / chart()->plotArea().height());
        }
    }
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (!band_->isVisible())
            return;
        band_->hide();
        if (event->pos().x() < pressed_.x())
            UndoZoom();
        else if (band_->width() > 8 && band_->height() > 8)
            SetView(QRectF(chart()->mapToValue(pressed_, Series1), chart()->mapToValue(event->pos(), Series1)).normalized() & all_);
    }

private:
    static QString DateFormat(bool withTime) { return RegionalFormats().shortDate + (withTime ? ' ' + RegionalFormats().shortTime : QString()); }

    // A date below the line stands at the beginning of that day, or a value beside it would be read as the day before's. It is an hour
    // later, for the clocks that are put back on the way.
    void AlignWithDays()
    {
        const auto dayAt = [](double x) { return QDateTime::fromMSecsSinceEpoch(qint64(x)).date(); };
        const QDate first = dayAt(all_.left());
        const int days = int(first.daysTo(dayAt(all_.right()))) + 1;
        int steps = 4;
        const auto covered = [days](int steps) { return (days + steps - 1) / steps * steps; };
        for (const int other : {5, 6})
            if (covered(other) < covered(steps))
                steps = other;
        bottom_->setTickCount(steps + 1);
        all_.setLeft(double(first.startOfDay().addSecs(3600).toMSecsSinceEpoch()));
        all_.setWidth(covered(steps) * 86400000.0);
    }

    void SetView(QRectF view)
    {
        if (view.width() < 1000 || view.height() < all_.height() / 1e6)
            return;
        view.moveTo(std::max(all_.left(), std::min(view.left(), all_.right() - view.width())),
                    std::max(all_.top(), std::min(view.top(), all_.bottom() - view.height())));
        view_ = view;
        bottom_->setFormat(DateFormat(withTime_ || view != all_));          // in a part of it the dates stand anywhere in their day
        bottom_->setRange(QDateTime::fromMSecsSinceEpoch(qint64(view.left())), QDateTime::fromMSecsSinceEpoch(qint64(view.right())));
        const double decade = std::pow(10, std::floor(std::log10(view.height() / 2))), steps = view.height() / decade;
        const double step = decade * (steps < 5 ? 0.5 : steps < 10 ? 1 : 2);
        left_->setTickInterval(std::max(step, left_->tickInterval()));      // meanwhile: a small step over a wide range would make millions of ticks
        left_->setRange(view.top(), view.bottom());
        left_->setTickInterval(step);
        // On paper nobody sees that there is more.
        const auto shown = std::ranges::count_if(values_, [&](const GraphValue &one) { return view.contains(one.Point()); });
        chart()->setTitle(((shown < count_ ? TfrmTSGraph1::tr("%1 of %2 values").arg(shown).arg(count_) + " - " : QString()) + title_).toHtmlEscaped());
        left_->setLabelFormat(QString("%.") + QString::number(std::max(0, int(std::ceil(-std::log10(left_->tickInterval()))))) + 'f');
        chart()->layout()->activate();
        viewport()->setCursor(view.width() < all_.width() ? CursorOf(crDrawHand) : Qt::ArrowCursor);
        viewport()->update();
    }

    QLineSeries *const Series1 = new QLineSeries;
    QDateTimeAxis *const bottom_ = new QDateTimeAxis;
    QValueAxis *const left_ = new QValueAxis;
    QRubberBand *const band_ = new QRubberBand(QRubberBand::Rectangle, viewport());
    std::vector<GraphValue> values_;
    QString title_;
    int count_ = 0;
    QRectF all_, view_;
    QPoint pressed_;
    Marks marks_ = None;
    bool withTime_ = false;
};

TfrmTSGraph1::TfrmTSGraph1(QWidget *parent)
    : TZVSlideFrame(parent), Chart1(new TimeChart), ZVDFrom(ui::MakeField<TZVDropDownMonthCalendar>("ZVDFrom")),
      ZVDTo(ui::MakeField<TZVDropDownMonthCalendar>("ZVDTo")),
      cmbMarks(ui::MakeField<ChoiceBox>("cmbMarks", {}, ui::Wide::Code))
{
    using namespace ui;
    helpContext = 120007;
    setWindowTitle(tr("Time serie graph"));
    SetCanPrint(true);
    SetCanRefresh(true);
    cmbMarks->addItems({tr("None"), tr("Value"), tr("Date")});
    cmbMarks->setToolTip(tr("M"));
    QList<ui::Tool> tools{action("btnAvbryt", tr("Close"), "close"), action("btnRefresh", tr("&Update"), "refresh"), nullptr};
    for (const auto &[caption, field] : {std::pair<QString, QWidget *>{tr("&From"), ZVDFrom}, {tr("&To"), ZVDTo}, {tr("&Marks"), cmbMarks}}) {
        auto *const label = new QLabel(caption);
        label->setBuddy(field);
        label->setContentsMargins(8, 0, 4, 0);
        tools << label << field;
    }
    tools << nullptr;
    for (const auto &[name, hint, icon, step] : {std::tuple{"btnZ1", tr("Zoom in (+)"), "zoomin", 5}, {"btnZ2", tr("Zoom out (-)"), "zoomout", -5},
                                                 {"btnZReset", tr("Reset (R)"), "actualsize", 0}}) {
        QAction *const zoom = action(name, hint, icon);
        zoom->setPriority(QAction::LowPriority);
        on(zoom, &QAction::triggered, this, [this, by = step] { Zoom(by); });
        tools << zoom;
    }
    SetWorkSpace(toolBar(tools), Chart1);
    setFocusProxy(Chart1);
    Chart1->setAccessibleName(windowTitle());
    Chart1->installEventFilter(this);
    on(Tool("btnAvbryt"), &QAction::triggered, this, &TZVFrame::CloseFrame);
    on(Tool("btnRefresh"), &QAction::triggered, this, [this] {
        DrawGraph();
        Chart1->setFocus();
    });
    on(cmbMarks, &QComboBox::currentIndexChanged, this, [this](int marks) { Chart1->SetMarks(marks); });
    on(cmbMarks, &ChoiceBox::Picked, this, [this] { Chart1->setFocus(); });
}

void TfrmTSGraph1::InitFrame()
{
    TZVSlideFrame::InitFrame();
    // A macro that is made of the open frames must not show this patient's values in the casebook of the next.
    commandText = OpenFrameText(GetModuleID(), mcOverView);
    const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
    if (params.GetValue("GroupId").trimmed().isEmpty() || params.GetValue("RowId").trimmed().isEmpty()) {
        MessageDlgDefault(tr("Error in XML"), mtError, mbOK);
        return CloseFrame();
    }
    document_ = params.GetValue("XMLData");
    isPrivate_ = params.GetValue("Private") == "1";
    ZVDFrom->SetAllowEmpty(false);
    ZVDTo->SetAllowEmpty(false);
    ZVDFrom->SetDate(Today().AddMonths(-1200));
    ZVDTo->SetDate(Today().AddMonths(120));
    if (DrawGraph())
        Chart1->setFocus();
}

bool TfrmTSGraph1::DrawGraph()
{
    if (document_.isEmpty())
        return false;
    const GraphData::TXMLSerie serie = GetGraphData(LoadXMLText(document_)).Serie().Items(0);
    std::vector<GraphValue> values;
    for (const GraphData::TXMLGraphItem item : serie.GraphItem())
        if (const DateTime date(item.XAxis()); date >= ZVDFrom->GetDate() && date.Day() <= ZVDTo->GetDate())
            values.push_back({date, item.YAxis()});
    Chart1->Show(serie.Title(), values, serie.GraphItem().Count());
    zoomLevel_ = 0;
    if (!values.empty() && std::exchange(isFirstDraw_, false)) {
        const auto [first, last] = std::ranges::minmax(values, {}, &GraphValue::date);
        ZVDFrom->SetDate(first.date.Day());
        ZVDTo->SetDate(last.date.Day());
    }
    return !values.empty();
}

void TfrmTSGraph1::Zoom(int step)
{
    zoomLevel_ = step ? std::clamp(zoomLevel_ + step, 0, 100) : 0;
    if (step <= 0)
        Chart1->UndoZoom();
    Chart1->ZoomPercent(100 + zoomLevel_);
    Chart1->setFocus();
}

bool TfrmTSGraph1::eventFilter(QObject *watched, QEvent *event)
{
    const auto *const key = watched == Chart1 && event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (!key || key->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return TZVSlideFrame::eventFilter(watched, event);
    switch (key->key()) {
    case Qt::Key_Plus: Zoom(5); break;
    case Qt::Key_Minus: Zoom(-5); break;
    case Qt::Key_R:
    case Qt::Key_Space: Zoom(0); break;
    case Qt::Key_M: cmbMarks->setCurrentIndex((cmbMarks->currentIndex() + 1) % 3); break;
    case Qt::Key_Left: Chart1->Scroll(-1.0 / 80, 0); break;
    case Qt::Key_Right: Chart1->Scroll(1.0 / 80, 0); break;
    case Qt::Key_Up: Chart1->Scroll(0, 1.0 / 80); break;
    case Qt::Key_Down: Chart1->Scroll(0, -1.0 / 80); break;
    default: return false;
    }
    return true;
}

void TfrmTSGraph1::Print()
{
    QImage picture(Chart1->viewport()->size().scaled(3000, 3000, Qt::KeepAspectRatio), QImage::Format_RGB32);
    picture.fill(Qt::white);
    {
        const ClinicForms forms;        // who gets the paper does not know the language of this desk
        Chart1->WriteAnew();
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        Chart1->render(&painter, picture.rect(), Chart1->viewport()->rect());
    }
    Chart1->WriteAnew();
    QBuffer png;
    picture.save(&png, "PNG");
    Recordset printed(QList<FieldDef>{{"Name", FieldType::String, 50}, {"Graph", FieldType::Blob}, {"Private", FieldType::Boolean}});
    printed.AddRow({QString(), png.data(), isPrivate_});
    printed.First();
    TZVReportManager manager(GetParty(), "TimeSerie_Graph1");
    manager.AddMainDataSet("Graph", printed);
    manager.Execute();
}

#include "moc_timeserie_graph.cpp"
