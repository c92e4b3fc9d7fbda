#include "modules/journal/journal_mini.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/facade/journal.h"
#include "core/session/party.h"

namespace {
constexpr int left = 35, right = 40, top = 32, bottom = 30, ages = 30, barWidth = 4;

int Round(double value) { return int(std::lrint(value)); }

// Counted from the beginning of the year.
int PeriodOf(DateTime date, int periodsPerYear)
{
    return (date.ToQDate().month() - 1) * periodsPerYear / 12;
}
}

TZVJournalGraph::TZVJournalGraph(QWidget *parent) : QWidget(parent), captionBirth(tr("Age"))
{
    setFont(TextFont(TextStyle::Small));
    setMouseTracking(true);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
}

int TZVJournalGraph::Span() const
{
    return Today().ToQDate().year() + 1 - startYear;
}

int TZVJournalGraph::PeriodsPerYear() const
{
    constexpr int periods[] = {0, 1, 2, 4, 12};
    if (scale != scAuto)
        return periods[scale];
    for (const int count : {12, 4, 2})
        if (!Span() || double(width() - left - right) / (Span() * count) > 2)
            return count;
    return 1;
}

double TZVJournalGraph::Step() const
{
    const int count = Span() * periods_;
    return double(width() - left - right) / (count ? count : 12);
}

void TZVJournalGraph::SetDates(const QList<DateTime> &dates)
{
    dates_ = dates;
    std::sort(dates_.begin(), dates_.end());
    periods_ = 0;
    MakeBars();
}

void TZVJournalGraph::MakeBars()
{
    if (const int periods = PeriodsPerYear(); periods != std::exchange(periods_, periods)) {
        bars_.clear();
        first_ = last_ = -1;
        for (const DateTime date : dates_) {
            const auto period = [&](DateTime d) { return std::pair(d.ToQDate().year(), PeriodOf(d, periods)); };
            if (bars_.empty() || period(bars_.back().date) != period(date))
                bars_.push_back({.date = date});
            ++bars_.back().value;
        }
    }
    highest_ = 0;
    for (const Bar &bar : bars_)
        highest_ = std::max(highest_, bar.value);
    for (Bar &bar : bars_) {
        // The bars of months stand at 1 to 12, those of all other periods begin at 0.
        const int place = (bar.date.ToQDate().year() - startYear) * periods_ + PeriodOf(bar.date, periods_) + (periods_ == 12);
        const int tall = Round(double(height() - bottom - top) * bar.value / highest_);
        bar.place = QRect(Round(Step() * place) + left, height() - bottom - tall, barWidth, tall);
    }
    update();
}

void TZVJournalGraph::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    MakeBars();
}

void TZVJournalGraph::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    PaintYears(painter);
    if (yearOfBirth)
        PaintAges(painter);
    if (highest_)
        PaintValues(painter);
    for (const Bar &bar : bars_)
        painter.fillRect(bar.place, palette().color(bar.selected ? QPalette::Link : QPalette::Dark));
}

void TZVJournalGraph::PaintYears(QPainter &painter) const
{
    const int line = height() - bottom, span = Span();
    const double step = Step(), year = step * periods_;
    const bool isShort = span + 1 < 10;
    painter.setPen(palette().color(QPalette::Text));
    painter.drawLine(left, line, width() - right, line);
    const auto write = [&](int x, const QString &text) { painter.drawText(x, height() - 20 + painter.fontMetrics().ascent(), text); };
    for (int tick = 0; tick <= span * periods_; ++tick) {
        const int x = Round(tick * step + left), number = startYear + tick / periods_;
        const QString text = QString::number(number);
        if (tick % periods_) {
            painter.drawLine(x, line, x, line + 3);
            continue;
        }
        const bool isTen = number % 10 == 0, isFive = number % 5 == 0;
        painter.drawLine(x, line - isTen, x, line + (isTen ? 10 : isFive ? 7 : 5));
        if (isShort ? year > 15 || (year > 5 && (tick == 0 || tick == span * periods_)) : isFive && !isTen && 5 * year > 30)
            write(Round(tick * step + 29), text.right(2));
        else if (!isShort && isTen && 10 * year > 20)
            write(Round(tick * step + 23), text);
    }
}

void TZVJournalGraph::PaintAges(QPainter &painter) const
{
    const int span = std::max(1, Span());
    const double year = double(width() - left - right) / span;
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawLine(left, ages, width() - right, ages);
    int age = std::max(0, startYear - yearOfBirth);
    for (int offset = std::max(0, yearOfBirth - startYear); offset <= span; offset += 10, age += 10) {
        const int x = Round(offset * year + left), half = Round((offset + 5) * year + left);
        painter.drawLine(x, ages, x, ages - 10);
        if (half <= width() - right)
            painter.drawLine(half, ages, half, ages - 5);
        painter.drawText(Round(offset * year + 30), 20 - painter.fontMetrics().descent(), QString::number(age));
    }
    painter.drawText(QRect(width() - 35, ages - 10, 35, 20), Qt::AlignVCenter | Qt::AlignLeft, captionBirth);
}

void TZVJournalGraph::PaintValues(QPainter &painter) const
{
    const int foot = height() - top;
    const auto mark = [&](int y, int value) { painter.drawText(QRect(0, y - 10, 28, 20), Qt::AlignVCenter | Qt::AlignRight, QString::number(value)); };
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawLine(33, top, 33, foot);
    painter.drawLine(30, top, 33, top);
    painter.drawLine(30, foot, 33, foot);
    mark(foot, 0);
    mark(top, highest_);
    if (const int half = Round(highest_ / 2.0); half >= 2) {
        const int y = foot - Round(double(height() - 2 * top) * half / highest_);
        mark(y, half);
        painter.setPen(palette().color(QPalette::Midlight));
        painter.drawLine(30, y, width() - right, y);
    }
}

int TZVJournalGraph::BarAt(QPoint place) const
{
    const auto bar = std::find_if(bars_.begin(), bars_.end(), [&](const Bar &b) { return b.place.contains(place); });
    return bar == bars_.end() ? -1 : int(bar - bars_.begin());
}

void TZVJournalGraph::mouseMoveEvent(QMouseEvent *event)
{
    const int bar = BarAt(event->pos());
    setCursor(bar < 0 ? Qt::ArrowCursor : Qt::PointingHandCursor);
    setToolTip(bar < 0 ? QString() : QString::number(bars_[bar].value));
}

void TZVJournalGraph::mouseReleaseEvent(QMouseEvent *event)
{
    if (const int bar = BarAt(event->pos()); bar >= 0) {
        Select(bar);
        update();
        emit ItemClick(bar);
    }
}

// With one end of a range selected, the next click sets the other one; a click inside takes the shorter side away.
void TZVJournalGraph::Select(int bar)
{
    const bool on = bars_[bar].selected = !bars_[bar].selected;
    if (!multiSelect) {
        for (int i = 0; i < int(bars_.size()); ++i)
            bars_[i].selected = i == bar;
        return;
    }
    const int middle = last_ > 0 && first_ >= 0 && last_ > first_ ? Round(last_ - (last_ - first_) / 2.0) : 0;
    if (last_ < 0 && first_ >= 0 && bar < first_) {
        last_ = std::exchange(first_, bar);
    } else if (on && (first_ < 0 || bar < first_)) {
        first_ = bar;
    } else if (on && bar > (last_ < 0 ? first_ : last_)) {
        last_ = bar;
    } else if (!on && first_ >= 0 && bar <= middle) {
        first_ = bar + 1;
        if (first_ > last_)
            first_ = -1;
    } else if (!on && last_ > 0 && bar > middle) {
        last_ = bar - 1;
        if (last_ < first_)
            last_ = -1;
    }
    if (first_ >= 0 && last_ >= 0)
        for (int i = 0; i < int(bars_.size()); ++i)
            bars_[i].selected = first_ <= i && i <= last_;
    if (std::ranges::none_of(bars_, &Bar::selected))
        first_ = last_ = -1;
}

TfrmJournalMini::TfrmJournalMini(QWidget *parent) : MiniBase(parent, tr("Number of entries")), JournalGraph(new TZVJournalGraph)
{
    SetMessageFlags(hfDropQueue | hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    JournalGraph->setObjectName("JournalGraph");
    JournalGraph->scale = scAuto;
    setLayout(ui::areas(JournalGraph));
}

void TfrmJournalMini::Show()
{
    const TZVFrameData &session = *GetParty()->GetFrameData();
    const TZVPatient &patient = GetParty()->GetPatient();
    QList<DateTime> dates;
    int year = Today().ToQDate().year();
    for (Recordset rows = CoJournal::CreateRemote(session.host)->GetEntryDates(session.ticket, patient.patientID,
                                                                               GetParty()->GetCaseBookID()); !rows.Eof(); rows.Next())
        if (const DateTime date = rows.Date("DataDate"); !date.IsEmpty()) {
            dates << date;
            year = std::min(year, date.ToQDate().year());
        }
    JournalGraph->yearOfBirth = patient.birthDate.IsEmpty() ? 0 : patient.birthDate.ToQDate().year();
    JournalGraph->startYear = year;
    JournalGraph->SetDates(dates);
}

#include "moc_journal_mini.cpp"
