#include "modules/record/recordmini.h"
#include "core/base/guarded.h"

namespace {
constexpr int lineHeight = 16;

void Fill(TZVMiniStringGrid &grid, const MiniGroup &group, int rowCount)
{
    grid.SetColCount(int(group.widths.size()));
    for (int column = 0; column < group.widths.size(); ++column)
        grid.SetColWidth(column, group.widths[column]);
    const int filled = std::min(int(group.rows.size()), rowCount);
    grid.SetRowCount(filled);
    for (int row = 0; row < filled; ++row)
        for (int column = 0; column < group.rows[row].size(); ++column)
            grid.SetText(column, row, group.rows[row][column].simplified());
}
}

RecordMiniBase::RecordMiniBase(QWidget *parent, const QString &caption) : TZVMiniFrame(parent)
{
    setWindowTitle(caption);
    SetAllowsNew(true);
}

void RecordMiniBase::Notify(int message, TModuleID sender, int value)
{
    TZVMiniFrame::Notify(message, sender, value);
    if (message == amDataRowUpdated || message == amDataRowNew || message == amDataRowDeleted || message == amDataRowsChanged)
        ShowSoon();
}

void RecordMiniBase::ShowSoon()
{
    if (!std::exchange(isDue_, true))
        QMetaObject::invokeMethod(this, [this] {
            isDue_ = false;
            guarded(this, [this] { Show(); });
        }, Qt::QueuedConnection);
}

// Another height has room for other rows.
void RecordMiniBase::resizeEvent(QResizeEvent *event)
{
    TZVMiniFrame::resizeEvent(event);
    if (GetParty() && event->size().height() / lineHeight != event->oldSize().height() / lineHeight)
        ShowSoon();
}

TZVGridItem::TZVGridItem(const MiniGroup &group, int rowCount) : Grid(new TZVMiniStringGrid)
{
    auto *const caption = new QLabel(group.caption);
    caption->setTextFormat(Qt::PlainText);
    QFont font = Grid->font();
    font.setBold(true);
    caption->setFont(font);
    caption->setContentsMargins(8, 0, 0, 0);
    caption->setFixedHeight(lineHeight);
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->setSpacing(0);
    box->addWidget(caption);
    box->addWidget(Grid);
    setFixedHeight((rowCount + 1) * lineHeight);
    Grid->SetMoreText({});
    Fill(*Grid, group, rowCount);
    Grid->setVisible(rowCount > 0);
}

TZVDynamicMiniModuleGrid::TZVDynamicMiniModuleGrid()
{
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->setSpacing(0);
}

void TZVDynamicMiniModuleGrid::Clear()
{
    while (QLayoutItem *const item = layout()->takeAt(0)) {
        delete item->widget();
        delete item;
    }
}

void TZVDynamicMiniModuleGrid::AddItem(QWidget *item)
{
    layout()->addWidget(item);
}

RecordMini::RecordMini(QWidget *parent, const QString &caption) : RecordMiniBase(parent, caption), groups_(new TZVDynamicMiniModuleGrid)
{
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->addWidget(groups_, 0, Qt::AlignTop);
}

std::vector<int> ShareLines(int lines, const std::vector<int> &rows)
{
    std::vector<int> shares(rows.size());
    for (bool gave = true; gave && lines > 0;) {
        gave = false;
        for (size_t i = 0; i < rows.size() && lines > 0; ++i)
            if (shares[i] < rows[i]) {
                ++shares[i];
                --lines;
                gave = true;
            }
    }
    return shares;
}

void RecordMini::Show()
{
    QList<MiniGroup> groups = Load(height() / lineHeight + 1);
    FlushMessageQueue();                // what it tells has been read
    groups.removeIf([](const MiniGroup &group) { return group.rows.isEmpty(); });
    groups_->Clear();
    if (groups.size() == 1 && groups[0].caption.isEmpty()) {
        auto *const grid = new TZVMiniStringGrid;
        grid->setFixedHeight(height());
        Fill(*grid, groups[0], grid->GetVisibleRowCount() + 1);         // one more than fits says that there are more
        return groups_->AddItem(grid);
    }
    std::vector<int> counts;
    for (const MiniGroup &group : groups)
        counts.push_back(int(group.rows.size()));
    const std::vector<int> shares = ShareLines(int(std::nearbyint(height() / double(lineHeight))) - int(groups.size()), counts);
    for (qsizetype i = 0; i < groups.size(); ++i)
        groups_->AddItem(new TZVGridItem(groups[i], shares[i]));
}

#include "moc_recordmini.cpp"
