#include "controls/lists/minigrids.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"

namespace {
constexpr int gap = 4;

// The cells are painted: without this a screen reader would find an empty panel.
class SpokenGrid : public QAccessibleWidget {
public:
    explicit SpokenGrid(TZVCustomColorGrid *grid) : QAccessibleWidget(grid, QAccessible::StaticText), grid_(grid) {}
    QString text(QAccessible::Text kind) const override
    {
        if (kind != QAccessible::Name)
            return QAccessibleWidget::text(kind);
        QStringList lines;
        for (int row = 0; row < grid_->GetRowCount(); ++row) {
            QString line;
            for (int column = 0; column < grid_->GetColCount(); ++column)
                line += grid_->GetCell(column, row)->GetText() + ' ';
            lines << line.simplified();
        }
        lines.removeAll(QString());
        return lines.join('\n');
    }

private:
    TZVCustomColorGrid *const grid_;    // the interface goes with it
};

QAccessibleInterface *Speak(const QString &, QObject *object)
{
    auto *const grid = qobject_cast<TZVCustomColorGrid *>(object);
    return grid ? new SpokenGrid(grid) : nullptr;
}
}

void TZVCell::SetText(const QString &text)
{
    text_ = text;
    grid_->update();
}

void TZVCell::SetImageIndex(int index)
{
    image_ = index;
    grid_->update();
}

void TZVCell::SetColor(const QColor &color)
{
    color_ = color;
    grid_->update();
}

void TZVCell::SetAcross(bool on)
{
    across_ = on;
    grid_->update();
}

ListFont &TZVCell::GetFont()
{
    grid_->update();
    return font_;
}

TZVCustomColorGrid::TZVCustomColorGrid(QWidget *parent) : QWidget(parent)
{
    static const bool isSpoken = (QAccessible::installFactory(Speak), true);
    Q_UNUSED(isSpoken);
    setFont(TextFont(TextStyle::Small));
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    SetColCount(1);
    SetRowCount(1);
}

void TZVCustomColorGrid::SetRowCount(int count)
{
    const int before = GetRowCount();
    rows_.resize(std::max(1, count));
    for (int i = before; i < GetRowCount(); ++i) {
        rows_[i].resize(columns_.size());
        for (TZVCell &cell : rows_[i])
            cell.grid_ = this;
    }
    update();
}

void TZVCustomColorGrid::SetColCount(int count)
{
    columns_.resize(std::max(1, count));
    for (auto &row : rows_) {
        row.resize(columns_.size());
        for (TZVCell &cell : row)
            cell.grid_ = this;
    }
    update();
}

TZVCell *TZVCustomColorGrid::GetCell(int column, int row)
{
    return column >= 0 && column < GetColCount() && row >= 0 && row < GetRowCount() ? &rows_[row][column] : nullptr;
}

TZVCol *TZVCustomColorGrid::GetColumn(int index)
{
    return index >= 0 && index < GetColCount() ? &columns_[index] : nullptr;
}

void TZVCustomColorGrid::SetColWidth(int column, int width)
{
    if (TZVCol *own = GetColumn(column))
        own->width = width;
    update();
}

void TZVCustomColorGrid::SetColWidths(std::initializer_list<int> widths)
{
    SetColCount(int(widths.size()));
    for (int column = 0; int width : widths)
        SetColWidth(column++, width);
}

void TZVCustomColorGrid::SetImages(const ImageList *images)
{
    images_ = images;
    update();
}

// A column is as wide as it was given, or as its texts. Where that is too much, dates and numbers stay whole and the others share the rest.
QRect TZVCustomColorGrid::Place(int column, int row) const
{
    QList<int> widths, needs, sharing;
    for (int i = 0; i < GetColCount(); ++i) {
        const int given = columns_[i].width * fontMetrics().averageCharWidth() / 6;
        int need = OnDrawCell ? given : 0;
        bool isNumber = true;
        for (int k = 0; k < GetRowCount() && k * rowHeight < height(); ++k) {
            const TZVCell &cell = rows_[k][i];
            if (cell.across_)
                continue;
            const int text = cell.text_.isEmpty() ? 0 : QFontMetrics(Apply(cell.font_, font())).horizontalAdvance(cell.text_.left(200)) + 2 * gap;
            need = std::max({need, text + (cell.image_ >= 0 ? rowHeight + gap : 0), cell.color_.isValid() ? given : 0});
            isNumber &= cell.text_.isEmpty() || (cell.text_.size() <= 16 && cell.text_.back().isDigit());
        }
        widths << std::max(given, need);
        needs << need;
        if (!isNumber)
            sharing << i;
    }
    const int room = width() - 2 * pad + gap;
    if (std::accumulate(widths.begin(), widths.end(), 0) > room) {
        widths = needs;
        int spare = room;
        for (int i = 0; i < GetColCount(); ++i)
            spare -= sharing.contains(i) ? 0 : needs[i];
        std::ranges::sort(sharing, {}, [&](int i) { return needs[i]; });
        for (qsizetype left = sharing.size(); const int i : sharing)
            spare -= widths[i] = std::min<int>(needs[i], std::max(0, spare) / left--);
    }
    // No column goes on beyond the edge: half of a patient's name, cut without a sign, is another name.
    const int left = std::accumulate(widths.begin(), widths.begin() + column, 0), rest = std::max(0, room - left);
    return {pad + left, row * rowHeight, column + 1 == GetColCount() ? rest : std::min(rest, widths[column]), rowHeight};
}

QRect TZVCustomColorGrid::PlaceAcross(int row) const
{
    return {pad + acrossIndent, row * rowHeight, width() - 2 * pad - acrossIndent + gap, rowHeight};
}

bool TZVCustomColorGrid::IsEmpty() const
{
    for (const auto &row : rows_)
        for (const TZVCell &cell : row)
            if (!cell.text_.isEmpty() || cell.image_ >= 0)
                return false;
    return true;
}

void TZVCustomColorGrid::paintEvent(QPaintEvent *)
{
    const ColourScheme &look = Look();
    QPainter painter(this);
    painter.setLayoutDirection(Qt::LayoutDirectionAuto);
    const int more = MoreRow();
    QList<QRect> places;
    for (int column = 0; column < GetColCount(); ++column)
        places << Place(column, 0);
    for (int row = 0; row < GetRowCount() && row * rowHeight < height(); ++row) {
        if (row == more) {
            painter.setFont(font());
            painter.setPen(look.accent);
            painter.drawText(QRect(pad, row * rowHeight, width(), rowHeight), Qt::AlignLeft | Qt::AlignVCenter, moreText_);
            break;
        }
        for (int column = 0; column < GetColCount(); ++column) {
            const TZVCell &cell = rows_[row][column];
            const QRect place = cell.across_ ? PlaceAcross(row) : places[column].translated(0, row * rowHeight);
            if (DefaultDrawing) {
                if (cell.color_.isValid())
                    painter.fillRect(place, cell.color_);
                QRect text = place.adjusted(0, 0, -gap, 0);
                if (images_ && cell.image_ >= 0) {
                    const int size = std::min(images_->Size(), rowHeight);
                    images_->Get(cell.image_).paint(&painter, QRect(text.x(), place.y() + (rowHeight - size) / 2, size, size));
                    text.setLeft(text.left() + size + gap);
                }
                const int alignment = columns_[column].alignment;
                painter.setFont(Apply(cell.font_, font()));
                painter.setPen(cell.font_.color.isValid() ? cell.font_.color : look.text);
                PaintCellText(&painter, this, text, alignment == 1 ? Qt::AlignRight : alignment == 2 ? Qt::AlignHCenter : Qt::AlignLeft, cell.text_);
            }
            if (OnDrawCell) {
                painter.save();
                guarded(this, [&] { OnDrawCell(painter, column, row, place); });
                painter.restore();
            }
        }
    }
}

bool TZVCustomColorGrid::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const int row = help->pos().y() / rowHeight;
    QString hint;
    for (int column = 0; row != MoreRow() && column < GetColCount(); ++column)
        if (const TZVCell *cell = GetCell(column, row); cell && !cell->across_ && Place(column, row).contains(help->pos())
            && fontMetrics().horizontalAdvance(cell->text_) > Place(column, row).width() - gap)
            hint = cell->text_;
    QToolTip::showText(help->globalPos(), HintText(hint), this);
    return true;
}

TZVCustomMiniColorGrid::TZVCustomMiniColorGrid(QWidget *parent) : TZVCustomColorGrid(parent)
{
    moreText_ = tr("more...");
}

void TZVCustomMiniColorGrid::ClearCells()
{
    const int rows = GetRowCount();
    SetRowCount(1);
    for (int column = 0; column < GetColCount(); ++column) {
        TZVCell &cell = *GetCell(column, 0);
        cell.SetText({});
        cell.SetImageIndex(-1);
        cell.SetColor({});
        cell.GetFont() = {};
    }
    SetRowCount(rows);
}

void TZVCustomMiniColorGrid::SetMoreText(const QString &text)
{
    moreText_ = text;
    update();
}

int TZVCustomMiniColorGrid::MoreRow() const
{
    // Clearing keeps the rows, so a reload that finds nothing leaves many empty ones. Then there is no "more".
    const int visible = std::max(1, GetVisibleRowCount());          // in a small window the only one lacks a pixel or two
    return GetRowCount() > visible && !IsEmpty() ? visible - 1 : -1;
}

void TZVMiniStringGrid::SetText(int column, int row, const QString &text)
{
    if (TZVCell *cell = GetCell(column, row))
        cell->SetText(text);
}

QString TZVMiniStringGrid::GetText(int column, int row)
{
    const TZVCell *cell = GetCell(column, row);
    return cell ? cell->GetText() : QString();
}
