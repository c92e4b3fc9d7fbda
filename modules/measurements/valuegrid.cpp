#include "modules/measurements/valuegrid.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/base/guarded.h"

namespace {
class ValueCell : public QStyledItemDelegate {
public:
    explicit ValueCell(ValueGrid *grid) : QStyledItemDelegate(grid), grid_(*grid) {}

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QRect cell = option.rect;
        const bool isCurrent = index == grid_.currentIndex();
        const QColor ground = grid_.Table().rows[index.row()].isHeading ? Look().heading
                              : isCurrent || option.state & QStyle::State_Selected ? (grid_.hasFocus() ? Look().selection : Look().idleSelection) : Look().base;
        painter->save();
        painter->fillRect(cell, ground);
        if (const ValueTable::Value *const value = grid_.Table().At(index.row(), index.column()))
            PaintValue(*painter, CellInSight(grid_.viewport(), cell), *value, index.data().toString());      // its marks are seen with it
        if (isCurrent && grid_.hasFocus()) {
            painter->setPen(Look().accent);
            painter->setBrush(Qt::NoBrush);
            painter->drawRect(cell.adjusted(0, 0, -1, -1));
        }
        painter->restore();
    }

private:
    void PaintValue(QPainter &painter, const QRect &cell, const ValueTable::Value &value, const QString &text) const
    {
        QRect room = cell.adjusted(3, 0, -3, 0);
        if (value.hasMore) {
            Icon("clip").paint(&painter, QRect(cell.right() - 16, cell.center().y() - 7, 16, 16));
            room.setRight(cell.right() - 16);
        }
        if (value.coversOthers) {
            painter.setPen(value.coversMarked ? Look().base : Look().quiet);
            painter.setBrush(value.coversMarked ? Look().warning : Look().base);
            for (const int step : {0, 2})
                painter.drawRect(room.left() + step, cell.center().y() - 5 + step, 6, 8);
            room.setLeft(room.left() + 12);
        }
        if (value.hasComment) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(Look().warning);
            const QPoint corner = cell.topRight() + QPoint(1, 0);
            painter.drawPolygon(QPolygon({corner, corner - QPoint(6, 0), corner + QPoint(0, 6)}));
        }
        painter.setPen(value.isMarked ? Look().warning : value.ofOtherCaseBook ? Look().quiet : Look().text);
        PaintCellText(&painter, grid_.viewport(), room, Qt::AlignLeft, text);
    }

    const ValueGrid &grid_;
};
}

void ValueTable::Put(Value value)
{
    const std::pair cell{value.row, int(columns.size()) - 1};
    value.coversOthers = cells_.contains(cell);
    cells_[cell] = std::move(value);
}

const ValueTable::Value *ValueTable::At(int row, int column) const
{
    const auto found = cells_.find({row, column});
    return found == cells_.end() ? nullptr : &*found;
}

class ValueGrid::Model : public QAbstractTableModel {
public:
    explicit Model(ValueGrid *grid) : QAbstractTableModel(grid), grid_(*grid), table_(grid->table_) {}
    using QAbstractTableModel::beginResetModel, QAbstractTableModel::endResetModel;

    int rowCount(const QModelIndex &) const override { return int(table_.rows.size()); }
    int columnCount(const QModelIndex &) const override { return int(table_.columns.size()); }
    QVariant data(const QModelIndex &index, int role) const override
    {
        const ValueTable::Value *const value = table_.At(index.row(), index.column());
        if (value && role == Qt::DisplayRole)
            return ((value->isMarked ? "*" : "") + value->text + ' ' + value->unit).simplified();
        return value && role == Qt::ToolTipRole && grid_.HintOf ? HintText(grid_.HintOf(*value)) : QVariant();
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal) {
            const DateTime date = table_.columns[section];
            const bool withTime = table_.showsTime && date.ToQTime() >= QTime(0, 1);
            return role == Qt::DisplayRole ? DateToDisplayString(false, date) + (withTime ? '\n' + TimeToShortString(date) : QString()) : QVariant();
        }
        const ValueTable::Row &row = table_.rows[section];
        switch (role) {
        case Qt::DisplayRole: return row.Title();
        case Qt::ToolTipRole: return HintText(row.hint.isEmpty() ? row.Title() : row.hint);
        case Qt::FontRole: return Apply({.bold = row.isHeading}, grid_.font());
        default: return {};
        }
    }

private:
    const ValueGrid &grid_;
    const ValueTable &table_;
};

ValueGrid::ValueGrid(int nameWidth) : model_(new Model(this))
{
    setObjectName("StrGrid");
    setModel(model_);
    setItemDelegate(new ValueCell(this));
    setFrameShape(QFrame::NoFrame);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setCornerButtonEnabled(false);
    verticalHeader()->setFixedWidth(nameWidth);
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setMinimumSectionSize(0);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 4);
    horizontalHeader()->setDefaultAlignment(Qt::AlignCenter);
    horizontalHeader()->setDefaultSectionSize(fontMetrics().horizontalAdvance(DateToDisplayString(false, Today())) + 20);
    for (QHeaderView *const header : {verticalHeader(), horizontalHeader()})
        header->setHighlightSections(false);
    on(verticalHeader(), &QHeaderView::sectionPressed, this, [this](int row) { setCurrentIndex(model_->index(row, std::max(currentIndex().column(), 0))); });
    on(horizontalHeader(), &QHeaderView::sectionPressed, this,
       [this](int column) { setCurrentIndex(model_->index(std::max(currentIndex().row(), 0), column)); });
    on(this, &QTableView::doubleClicked, this, &ValueGrid::CellOpened);
}

void ValueGrid::Show(ValueTable table)
{
    int row = currentIndex().row();
    const ValueTable::Value chosen = Current() ? *Current() : ValueTable::Value();
    // Who looks at other days than that of the current cell stays there when a colleague has written something.
    const bool isElsewhere = isVisible() && currentIndex().isValid() && !viewport()->rect().intersects(visualRect(currentIndex()));
    const QPoint place(horizontalScrollBar()->value(), verticalScrollBar()->value());
    model_->beginResetModel();
    table_ = std::move(table);
    model_->endResetModel();
    horizontalHeader()->setFixedHeight(fontMetrics().lineSpacing() * (table_.showsTime ? 2 : 1) + 6);
    const int edges = 2 * style()->pixelMetric(QStyle::PM_HeaderMargin);
    for (int row = 0; row < int(table_.rows.size()); ++row) {       // the side, IgG or IgM, and the unit stand at the end of a name
        const int height = fontMetrics().boundingRect({0, 0, verticalHeader()->width() - edges, 0}, Qt::TextWordWrap, table_.rows[row].Title()).height();
        setRowHeight(row, height > fontMetrics().lineSpacing() ? height + edges : verticalHeader()->defaultSectionSize());
    }
    for (int column = 0; column < int(table_.columns.size()); ++column)         // 80 of one unit, or of urine, are not 80 of another
        for (int row = 0; row < int(table_.rows.size()); ++row)
            if (const ValueTable::Value *const value = table_.At(row, column); value && !value->unit.isEmpty())
                setColumnWidth(column, std::max(columnWidth(column), fontMetrics().horizontalAdvance(model_->index(row, column).data().toString()) + 24));
    const int last = int(table_.columns.size()) - 1;
    int column = last;
    while (column >= 0 && !(table_.At(row, column) && table_.At(row, column)->record == chosen.record))
        --column;
    const bool isNoneChosen = row >= 0 && !chosen.record;
    if (isNoneChosen || (chosen.version && (column < 0 || table_.At(row, column)->version != chosen.version))) {
        column = column < 0 ? last : column;
        row = std::min(row, int(table_.rows.size()) - 1);
        while (row > 0 && !table_.rows[row].isHeading)          // where there is nothing to sign
            --row;
    }
    setCurrentIndex(column >= 0 ? model_->index(row, column) : model_->index(1, last));
    const auto scroll = [=, this] {
        if (!isElsewhere)
            return scrollTo(currentIndex());
        horizontalScrollBar()->setValue(place.x());
        verticalScrollBar()->setValue(place.y());
    };
    QMetaObject::invokeMethod(this, scroll, Qt::QueuedConnection);          // a new frame has no width yet
    emit CellSelected();
}

void ValueGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    emit CellSelected();
}

void ValueGrid::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit CellOpened();
    else
        QTableView::keyPressEvent(event);
}

#include "moc_valuegrid.cpp"
