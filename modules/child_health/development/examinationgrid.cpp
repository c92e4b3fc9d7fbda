#include "modules/child_health/development/examinationgrid.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"
#include "modules/record/recordoverview.h"

namespace {
constexpr int lastStepOfTwoRows = 4;

class CellPainter : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyleOptionViewItem cell = option;
        initStyleOption(&cell, index);
        const QRect box = cell.rect;
        const bool isCurrent = cell.state & QStyle::State_Selected, toSign = index.data(ExaminationGrid::ToSignRole).toBool();
        const QVariant colour = index.data(Qt::ForegroundRole);
        painter->save();
        if (isCurrent)
            painter->fillRect(box, cell.state & QStyle::State_HasFocus ? Look().selection : Look().idleSelection);
        else
            painter->fillRect(box, toSign ? QBrush(Look().dueFill) : cell.backgroundBrush);
        if (toSign)
            painter->fillRect(box.left(), box.top(), 3, box.height(), Look().dueLine);
        cell.icon.paint(painter, QRect(box.center() - QPoint(7, 7), QSize(16, 16)));
        const QRect line(box.left() + 4, box.top(), box.width() - 6, std::min(box.height(), cell.fontMetrics.height() + 4));
        painter->setFont(cell.font);
        painter->setPen(colour.isValid() ? colour.value<QBrush>().color() : Look().text);
        PaintCellText(painter, static_cast<const QAbstractItemView *>(cell.widget)->viewport(), line, Qt::AlignLeft, cell.text);
        if (cell.state & QStyle::State_HasFocus) {
            painter->setPen(Look().accent);
            painter->drawRect(box.adjusted(0, 0, -1, -1));
        }
        if (index.data(ExaminationGrid::HasCommentRole).toBool()) {
            const QPoint corner = box.topRight() + QPoint(1, 0);
            painter->setPen(Qt::NoPen);
            painter->setBrush(Look().warning);
            painter->drawPolygon(QPolygon({corner, corner - QPoint(7, 0), corner + QPoint(0, 7)}));
        }
        painter->restore();
    }
};
}

ExaminationGrid::ExaminationGrid() : QTableWidget(0, columnCount)
{
    setObjectName("StrGrid");
    setFrameShape(NoFrame);
    setItemDelegate(new CellPainter(this));
    setEditTriggers(NoEditTriggers);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(1);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 4);
    QHeaderView *const head = horizontalHeader();
    head->setSectionsClickable(false);
    head->setHighlightSections(false);
    head->setTextElideMode(Qt::ElideRight);
    head->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    for (int column = 0; column < columnCount; ++column) {
        setHorizontalHeaderItem(column, new QTableWidgetItem(GetCategoryTitle(column)));
        const bool hasSides = column == dcAudio || column == dcVision;
        if (column >= dcThickMovement && column <= dcSenceDevelopment)
            head->setSectionResizeMode(column, QHeaderView::Stretch);
        else
            setColumnWidth(column, 16 + fontMetrics().horizontalAdvance(column == dateColumn ? "0000-00-00" : hasSides ? "*X Vänster" : "Språk"));
    }
    on(this, &QTableWidget::doubleClicked, this, [this] { emit Open(); });
}

QString ExaminationGrid::GetCategoryTitle(int column)
{
    return column == dateColumn ? tr("Datum") : column == initColumn ? tr("Init") : column == signColumn ? tr("Sign") : GetCategoryCaption(column);
}

void ExaminationGrid::Fill(const QList<Block> &blocks, DataRowID saved, bool goesOn)
{
    const std::optional<Cell> before = Current() ? std::optional(*Current()) : std::nullopt;
    const int column = currentColumn();
    goesOn |= cells_.empty();
    cells_.clear();
    clearSpans();
    setRowCount(0);
    for (const Block &block : blocks)
        AddBlock(block);
    horizontalHeader()->setVisible(rowCount());

    auto chosen = std::ranges::find_if(cells_, [&](const auto &one) {
        const auto &[place, cell] = one;
        return saved ? cell.examination.id == saved
                     : before && cell.examination.id == before->examination.id && place.second == column && cell.item.place == before->item.place;
    });
    if (goesOn && chosen == cells_.end())
        chosen = cells_.find({1, dcThickMovement});
    setCurrentIndex(chosen == cells_.end() ? QModelIndex() : model()->index(chosen->first.first, chosen->first.second));
}

void ExaminationGrid::AddBlock(const Block &block)
{
    const ChildExamination &examination = block.examination;
    int rows = examination.examType <= lastStepOfTwoRows ? 2 : 3;
    for (const ExaminationItem &item : block.items)
        rows = std::max(rows, item.place + 1);
    const int head = rowCount(), first = head + 1;
    setRowCount(first + rows);
    for (int row = head; row < rowCount(); ++row)
        for (int column = 0; column < columnCount; ++column) {
            setItem(row, column, new QTableWidgetItem);
            item(row, column)->setFlags(Qt::NoItemFlags);
        }
    setSpan(head, 0, 1, columnCount);
    item(head, 0)->setText(GetExamTypeName(examination.examType));
    item(head, 0)->setFont(TextFont(TextStyle::Bold));
    item(head, 0)->setBackground(Look().heading);
    setSpan(first, dateColumn, rows, 1);
    item(first, dateColumn)->setText(ShownText(examination.dataDate.ToQDate()));
    item(first, dateColumn)->setBackground(Look().preview);

    for (ExaminationItem one : block.items) {
        if (!one.category)
            continue;
        if (one.category >= dcLanguage && one.value.isEmpty())      // "Höger" alone would look like an answer
            one.name.clear();
        QTableWidgetItem *const shown = AddCell(first + one.place, one.category, one.Text(), {examination, one});
        if (one.remark || !block.isInCaseBook)
            shown->setForeground(one.remark ? Look().warning : Look().quiet);
        shown->setData(HasCommentRole, !one.comment.isEmpty());
        const QString hint = one.value + ' ' + one.name + (one.comment.isEmpty() ? QString() : "\n\n" + one.comment);
        if (!hint.trimmed().isEmpty())
            shown->setToolTip(HintText(QString(hint).remove('\r')));
    }
    QTableWidgetItem *const initials = AddCell(first, initColumn, InitialsOf(examination.ownedBy), {examination});
    if (!block.isInCaseBook)
        initials->setForeground(Look().quiet);
    QTableWidgetItem *const sign = AddCell(first, signColumn, {}, {examination});
    sign->setIcon(block.sign);
    sign->setData(ToSignRole, block.sign.isNull() && block.isInCaseBook);
}

QTableWidgetItem *ExaminationGrid::AddCell(int row, int column, const QString &text, const Cell &cell)
{
    cells_[{row, column}] = cell;
    QTableWidgetItem *const shown = item(row, column);
    shown->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
    shown->setText(text);
    return shown;
}

const ExaminationGrid::Cell *ExaminationGrid::CellAt(const QModelIndex &index) const
{
    const auto cell = cells_.find({index.row(), index.column()});
    return cell == cells_.end() ? nullptr : &cell->second;
}

// The arrows pass over empty cells.
QModelIndex ExaminationGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    const QModelIndex current = currentIndex();
    const int down = (action == MoveDown) - (action == MoveUp), right = (action == MoveRight) - (action == MoveLeft);
    if (!down && !right) {
        const QModelIndex target = Current() ? QTableWidget::moveCursor(action, modifiers) : current;
        return CellAt(target) ? target : current;
    }
    if (!Current())
        return cells_.empty() ? current : model()->index(cells_.begin()->first.first, cells_.begin()->first.second);
    for (QModelIndex next = current; (next = next.sibling(next.row() + down, next.column() + right)).isValid();)
        if (CellAt(next))
            return next;
    const QModelIndex first = model()->index(1, dcThickMovement);
    return action == MoveUp && CellAt(first) ? first : current;
}

void ExaminationGrid::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit Open();
    else
        QTableWidget::keyPressEvent(event);
}

// A click beside the items leaves no examination selected: Sign and Delete would take another one than the user pointed at.
void ExaminationGrid::mousePressEvent(QMouseEvent *event)
{
    if (CellAt(indexAt(event->pos())))
        QTableWidget::mousePressEvent(event);
    else
        selectionModel()->clear();
}

#include "moc_examinationgrid.cpp"
