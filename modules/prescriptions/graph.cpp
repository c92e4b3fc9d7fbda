#include "modules/prescriptions/graph.h"
#include "controls/layout.h"
#include "controls/lists/celltext.h"
#include "controls/lists/rowmodel.h"
#include "framework/customsettings.h"
#include "core/session/framedata.h"

namespace {
constexpr int rowHeight = 18, barHeight = 10, namesWidth = 130, headHeight = 36;
constexpr int RowTop(int row) { return row * rowHeight + 8; }
}

MedicationChart::MedicationChart(const GraphRules &rules) : rules_(rules)
{
    setObjectName("ZVScrollBox");
    setFrameShape(NoFrame);
    horizontalScrollBar()->setSingleStep(rowHeight);
    verticalScrollBar()->setSingleStep(rowHeight);
}

QString MedicationChart::Hint(const PrescEntry &entry) const
{
    const QString text = QString("%1, %2\n%3, %4 %5 ").arg(entry.name, entry.form + ", " + StrengthText(entry.strength, entry.strengthUnit, entry.strengthNum),
                                                          DosageInList(entry.shortDosage, entry.dosage, entry.whenNecessary), rules_.from,
                                                          entry.startDate.isValid() ? ShownText(entry.startDate) : tr("not stated"));
    for (const auto &[word, day] : {std::pair(tr("discontinued"), entry.canceledDate.ToQDate()),
                                    {tr("dosage changed"), entry.doseChangedDate.ToQDate()}, {tr("to"), entry.endDate}})
        if (day.isValid())
            return text + word + ' ' + ShownText(day);
    return text;
}

void MedicationChart::Draw(std::vector<PrescEntry> entries, const GraphSettings &settings)
{
    const QDate today = Today().ToQDate();
    const auto startOf = [&](const PrescEntry &entry) {
        return entry.startDate.isValid() ? entry.startDate : entry.dataDate.IsEmpty() ? today : entry.dataDate.ToQDate();
    };
    std::ranges::stable_sort(entries, [](const PrescEntry &a, const PrescEntry &b) { return QString::localeAwareCompare(a.name, b.name) < 0; });
    zoom_ = std::clamp(settings.zoom + 1, 1, 3);
    names_.clear();
    bars_.clear();
    QDate earliest = today, latest;
    for (const PrescEntry &entry : entries) {
        if (!names_.contains(entry.name))
            names_ << entry.name;
        earliest = std::min(earliest, startOf(entry));
        latest = std::max(latest, entry.endDate.isValid() ? std::min(entry.endDate, today) : today);
    }
    const QDate horizon = std::max(latest, earliest).addDays(rules_.daysAhead);
    origin_ = QDate(earliest.year(), earliest.month(), 1);
    axisEnd_ = QDate(horizon.year(), horizon.month(), horizon.daysInMonth());

    for (const PrescEntry &entry : entries) {
        const QDate stopped = entry.IsOver() ? (entry.IsDiscontinued() ? entry.canceledDate : entry.doseChangedDate).ToQDate() : QDate();
        const bool isCurrent = !stopped.isValid() && (!entry.endDate.isValid() || today.addDays(rules_.endsTodayIsOver) <= entry.endDate);
        const bool goesOn = !entry.endDate.isValid() || entry.endDate > horizon;
        const QDate start = startOf(entry), end = stopped.isValid() ? stopped : goesOn ? horizon : entry.endDate;
        if (end < start)
            continue;
        const int kind = (isCurrent ? 0 : 3) + (entry.whenNecessary ? 1 : entry.endDate.isValid() ? 2 : 0);
        QRect place(X(start), RowTop(int(names_.indexOf(entry.name))) + 1, X(end) - X(start) + 3, barHeight);
        // A depot tablet and a tablet when necessary can have one name, and who sees one bar takes them for one drug.
        const auto isHidden = [&](const Bar &bar) {
            return isCurrent && bar.isCurrent && bar.place.adjusted(0, 0, -3, 0).intersects(place.adjusted(0, 0, -3, 0));
        };
        for (qsizetype row = names_.indexOf(entry.name); std::ranges::any_of(bars_, isHidden); place.translate(0, rowHeight))
            if (names_.value(++row) != entry.name)
                names_.insert(row, entry.name);
        bars_.push_back({place, settings.*GraphSettings::Colors()[kind], isCurrent && goesOn, isCurrent, Hint(entry)});
    }
    SetRanges();
    horizontalScrollBar()->setValue(horizontalScrollBar()->maximum());
    viewport()->update();
}

// The newest months stay in view when the frame gets its size.
void MedicationChart::SetRanges()
{
    const QSize room = viewport()->size() - QSize(namesWidth, headHeight);
    QScrollBar *const across = horizontalScrollBar(), *const down = verticalScrollBar();
    const bool atEnd = across->value() == across->maximum();
    across->setRange(0, names_.isEmpty() ? 0 : std::max(0, X(axisEnd_) + 4 - room.width()));
    down->setRange(0, std::max(0, RowTop(int(names_.size())) - room.height()));
    across->setPageStep(room.width());
    down->setPageStep(room.height());
    if (atEnd)
        across->setValue(across->maximum());
    viewport()->setCursor(across->maximum() || down->maximum() ? Qt::OpenHandCursor : Qt::ArrowCursor);
}

QPoint MedicationChart::Offset() const
{
    return {namesWidth - horizontalScrollBar()->value(), headHeight - verticalScrollBar()->value()};
}

void MedicationChart::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    const QRect all = viewport()->rect();
    painter.fillRect(all, Look().base);
    if (names_.isEmpty())
        return;
    const QPoint offset = Offset();
    const QPen dotted(Look().hairline, 1, Qt::DotLine);

    painter.setClipRect(all.adjusted(namesWidth, 0, 0, 0));
    painter.setFont(TextFont(TextStyle::Small));
    const QDate firstShown = origin_.addDays(horizontalScrollBar()->value() / zoom_ - 62);
    for (QDate month = std::max(origin_, QDate(firstShown.year(), firstShown.month(), 1)); month <= axisEnd_.addDays(1); month = month.addMonths(1)) {
        const int x = X(month) + offset.x(), width = zoom_ * month.daysInMonth() - 4;
        if (x > all.right() + 40)
            break;
        painter.setPen(dotted);
        painter.drawLine(x, 22, x, all.bottom());
        if (month > axisEnd_)
            break;
        painter.setPen(Look().text);
        const QString name = QLocale().standaloneMonthName(month.month(), zoom_ == 1 ? QLocale::ShortFormat : QLocale::LongFormat);
        painter.drawText(QRect(x + 3, 16, width + 1, 17), Qt::AlignVCenter, painter.fontMetrics().elidedText(name, Qt::ElideRight, width + 1));
        if (month.month() % 6 == 1)
            painter.drawText(QRect(std::max(x - 20, X(origin_) + offset.x()), 1, 40, 16), Qt::AlignCenter, QString::number(month.year()));
    }

    painter.setClipRect(all.adjusted(0, headHeight, 0, 0));
    painter.setFont(TextFont(TextStyle::Bold));
    for (int row = 0; row < names_.size(); ++row) {
        const int middle = RowTop(row) + 6 + offset.y();
        painter.setPen(dotted);
        painter.drawLine(namesWidth - 14, middle, all.right(), middle);
        painter.setPen(Look().text);
        PaintCellText(&painter, viewport(), QRect(5, middle - rowHeight / 2, 110, rowHeight), Qt::AlignLeft, names_[row]);
    }
    painter.setPen(Look().edge);
    painter.drawLine(namesWidth - 3, headHeight, namesWidth - 3, all.bottom());

    painter.setClipRect(all.adjusted(namesWidth, headHeight, 0, 0));
    painter.setPen(Look().text);
    for (const Bar &bar : bars_) {
        const QRect place = bar.place.translated(offset);
        const int neck = bar.arrow ? std::max(place.left(), place.right() - barHeight / 2) : place.right();
        painter.setBrush(bar.color);
        painter.drawPolygon(QPolygon{place.topLeft(), {neck, place.top()}, {place.right(), place.center().y()}, {neck, place.bottom()}, place.bottomLeft()});
    }
    const int today = X(Today().ToQDate().addDays(1)) + offset.x();
    painter.setPen(Look().warning);
    painter.drawLine(today, headHeight, today, all.bottom());
    painter.setClipping(false);
    painter.setPen(Look().edge);
    painter.drawLine(0, headHeight - 2, all.right(), headHeight - 2);
}

void MedicationChart::resizeEvent(QResizeEvent *)
{
    SetRanges();
}

void MedicationChart::mousePressEvent(QMouseEvent *event)
{
    dragged_ = event->pos();
}

void MedicationChart::mouseMoveEvent(QMouseEvent *event)
{
    if (!(event->buttons() & Qt::LeftButton))
        return;
    const QPoint by = std::exchange(dragged_, event->pos()) - event->pos();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + by.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + by.y());
}

bool MedicationChart::viewportEvent(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto *const help = static_cast<QHelpEvent *>(event);
    const QPoint at = help->pos() - Offset();
    QStringList hints;      // bars of one drug may lie over each other
    if (help->x() < namesWidth)
        hints << names_.value((at.y() - 5) / rowHeight);
    for (const Bar &bar : bars_)
        if (help->x() >= namesWidth && bar.place.contains(at))
            hints << bar.hint;
    const QString text = help->y() < headHeight ? QString() : hints.join("\n\n");
    QToolTip::showText(help->globalPos(), text.isEmpty() ? text : Qt::convertFromPlainText(text), viewport());
    return true;
}

MedicationGraph::MedicationGraph(QWidget *parent, const QString &caption, int help, const GraphRules &rules)
    : OfModule(parent), chart_(new MedicationChart(rules))
{
    using namespace ui;
    setWindowTitle(caption);
    helpContext = help;
    SetCanRefresh(true);
    SetWorkSpace(toolBar({action("btnClose", tr("Close"), "close"), nullptr}), chart_);
    setFocusProxy(chart_);
    if (rules.hasSettingsButton)
        AddSettingsTool();
    for (int i = 0; i < 3; ++i)
        zooms_->addButton(MakeField<QRadioButton>(std::array{"rdoX1", "rdoX2", "rdoX3"}[i], QString("x %1").arg(i + 1)), i);
    zooms_->button(0)->setChecked(true);
    ShowSlidePanel(column(group(tr("Zoom"), zooms_->button(0), zooms_->button(1), zooms_->button(2)), stretch()));
    on(Tool("btnClose"), &QAction::triggered, this, &MedicationGraph::CloseFrame);
    on(zooms_, &QButtonGroup::idClicked, this, [this](int zoom) {
        settings_.zoom = zoom;
        Refresh();
    });
}

void MedicationGraph::InitFrame()
{
    TZVSlideFrame::InitFrame();
    Refresh();
}

void MedicationGraph::Refresh()
{
    const WaitCursor wait;
    chart_->Draw({}, settings_);        // what cannot be read is not shown as it was
    ReadAndTell([this] { chart_->Draw(KnownOfRows<PrescEntry>(Module().GetRows()), settings_); });
}

void MedicationGraph::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    reloader_.Notify(message, sender);
}

void MedicationGraph::PrivateUpdate(int value)
{
    if (value == puPatientInfo)
        return;
    LoadUserSettings(FrameData()->settings->GetItem(ModuleSettingsPath(GetModuleID())));
    Refresh();
}

void MedicationGraph::LoadUserSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadUserSettings(settings);
    settings_ = TZVCustomSettings(settings).Read<GraphSettings>();
    zooms_->button(std::clamp(settings_.zoom, 0, 2))->setChecked(true);
}

bool MedicationGraph::MatchesCommand(const TZVModuleParamCommand &command)
{
    return command.GetParamText() == "Graph" || TZVSlideFrame::MatchesCommand(command);
}

#include "moc_graph.cpp"
