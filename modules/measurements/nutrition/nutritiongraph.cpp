#include "modules/measurements/nutrition/nutritiongraph.h"
#include "framework/modulesettings.h"

namespace {
constexpr int birthX = 130, yearsX = 520, endX = 640, step = 30, rowHeight = 20, firstRowY = 50;
}

TZVNutritionSettings TZVNutritionSettings::Load()
{
    return ModuleSettings(miNutrition).Read<TZVNutritionSettings>();
}

// By mean lengths of years and months, not by the calendar: a year after birth may be 11 months and 31 days.
TNutritionInterval::Age TNutritionInterval::DecodeAge(DateTime date, DateTime birth)
{
    const auto [earlier, later] = std::minmax(date, birth);
    const double days = later.Value() - earlier.Value();
    const int years = int(days / 365.25), months = int(days / 30.4375) - 12 * years;
    return {years, months, int(std::abs(later.Value() - earlier.Day().AddMonths(12 * years + months).Value()))};
}

int TNutritionInterval::AgeToX(Age age)
{
    const auto [years, months, days] = age;
    if (years >= 2)
        return yearsX + step * (years - 2) + int(2.5 * months + days * step / 365.0);
    if (years == 1)
        return birthX + 11 * step + int(5 * months + days * step / 183.0);
    return birthX + (months < 10 ? step * months + days : 10 * step + int(15 * (months - 10) + days * step / 61.0));
}

int TNutritionInterval::DatesToWidth(DateTime to, DateTime from, DateTime birth)
{
    return std::max(std::min(DateToX(to, birth), endX) - DateToX(from, birth) + 1, 1);
}

TNutritionGraph::TNutritionGraph()
{
    setObjectName("GraphPanel");
    setAccessibleName(tr("Nutrition Graph"));
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void TNutritionGraph::ClearIntervals()
{
    intervals_.clear();
    update();
}

void TNutritionGraph::AddInterval(const TNutritionInterval &interval)
{
    intervals_.push_back(interval);
    update();
}

void TNutritionGraph::LoadIntervals(const std::vector<Nutrition> &periods, bool editable, DataRowID focused)
{
    ClearIntervals();
    for (const Nutrition &period : periods)
        AddInterval({period, editable, period.id == focused});
}

void TNutritionGraph::SetColors(const TZVNutritionSettings &colors)
{
    colors_ = colors;
    update();
}

void TNutritionGraph::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setClipRect(QRect({}, sizeHint()));
    painter.fillRect(rect(), colors_.GraphBkgCol);
    QFont small = font();
    small.setPixelSize(11);                 // the grid does not grow with the user's font
    const auto text = [&](int x, int y, const QString &words) {
        QFont fitting = small;                  // a long one ends before the first month
        fitting.setLetterSpacing(QFont::AbsoluteSpacing, std::min(0.0, (birthX - 9.0 - QFontMetrics(small).horizontalAdvance(words)) / words.size()));
        painter.setFont(fitting);
        painter.setPen(colors_.GraphTAndLCol);
        painter.drawText(QRect(x, y, birthX, 15), Qt::AlignTop, words);
    };
    QColor faint = colors_.GraphTAndLCol;
    faint.setAlpha(70);
    const auto line = [&](const QColor &color, int width, const QPolygon &points) {
        painter.setPen(QPen(color, width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter.drawPolyline(points);
    };
    line(colors_.GraphTAndLCol, 2, {{1, 1}, {649, 1}, {649, 174}, {1, 174}, {1, 1}});
    line(colors_.GraphTAndLCol, 1, {{birthX, 0}, {birthX, 20}, {endX, 20}, {endX, 0}});
    line(colors_.GraphTAndLCol, 2, {{yearsX, 0}, {yearsX, 20}});
    line(colors_.GraphTAndLCol, 2, {{yearsX, 40}, {yearsX, 174}});
    line(colors_.GraphTAndLCol, 1, {{0, 45}, {endX, 45}});
    text(birthX + 5, 5, tr("Month"));
    text(yearsX + 5, 5, tr("Year"));
    text(5, 25, tr("Nutrition"));
    for (int x = birthX; const int label : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 18, 2, 3, 4, 5, 6}) {
        text(x - 2, 25, QString::number(label));
        line(faint, 1, {{x, 40}, {x, 165}});
        x += step;
    }
    for (int y = firstRowY; const NutritionKind &kind : TZVNutritionData::Kinds()) {
        text(5, y, kind.given == &Nutrition::other ? tr("Other...") : kind.caption);
        line(faint, 1, {{0, y + 15}, {endX, y + 15}});
        painter.setPen(colors_.GraphTAndLCol);
        for (const bool focused : {false, true})
            for (const auto &[period, editable, isFocused] : intervals_)
                if (period.*kind.given && isFocused == focused && !birth_.IsEmpty()) {
                    painter.setBrush(focused ? colors_.InterFocCol : editable ? colors_.InterEditCol : colors_.InterNonEditCol);
                    painter.drawRect(TNutritionInterval::DateToX(period.from, birth_), y + 3,
                                     TNutritionInterval::DatesToWidth(period.to, period.from, birth_) - 1, 5);
                }
        y += rowHeight;
    }
}

#include "moc_nutritiongraph.cpp"
