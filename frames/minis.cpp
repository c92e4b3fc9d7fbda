#include "frames/minis.h"
#include "controls/layout.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"
#include "controls/richtext/richview.h"
#include "controls/style.h"
#include "core/base/guarded.h"

namespace {
constexpr int lineHeight = 16;

void Fill(TZVMiniStringGrid &grid, const MiniGroup &group, int rowCount)
{
    grid.SetColCount(int(group.widths.size()));
    grid.setObjectName("grdData");
    grid.SetImages(group.images);
    for (int column = 0; column < group.widths.size(); ++column)
        *grid.GetColumn(column) = {group.alignments.value(column), group.widths[column]};
    const int filled = std::min(int(group.rows.size()), rowCount);
    grid.SetRowCount(filled);
    for (int row = 0; row < filled; ++row)
        for (int column = 0; column < group.rows[row].size(); ++column)
            grid.SetText(column, row, QString(group.rows[row][column]).remove('\r').replace('\n', ' '));
    for (const auto &[place, look] : group.cells)
        if (TZVCell *const cell = grid.GetCell(place.second, place.first)) {
            cell->GetFont() = look.font;
            cell->SetImageIndex(look.image);
            cell->SetColor(look.color);
            cell->SetAcross(look.across);
        }
}
}

void MiniGroup::SetFont(const ListFont &font)
{
    for (int column = 0; column < widths.size(); ++column)
        Cell(column).font = font;
}

MiniBase::MiniBase(QWidget *parent, const QString &caption) : TZVMiniFrame(parent)
{
    setWindowTitle(caption);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
}

void MiniBase::Notify(int message, TModuleID sender, int value)
{
    TZVMiniFrame::Notify(message, sender, value);
    reloader_.Notify(message, sender);
}

// An empty panel would say that the patient has no allergy, or takes no drug. It is read again when the server answers.
void MiniBase::ShowNow()
{
    delete notRead_;
    shownFor_ = size();
    try {
        Show();
    } catch (...) {
        notRead_ = new QLabel(tr("This could not be read."), this);
        notRead_->setForegroundRole(QPalette::Link);
        notRead_->setBackgroundRole(QPalette::Base);
        notRead_->setAutoFillBackground(true);
        notRead_->setAlignment(Qt::AlignTop);
        notRead_->setContentsMargins(8, 0, 0, 0);
        notRead_->resize(3000, 3000);           // whatever room there will be
        notRead_->show();
        throw;
    }
}

// Another height has room for other rows.
void MiniBase::resizeEvent(QResizeEvent *event)
{
    TZVMiniFrame::resizeEvent(event);
    if (shownFor_.isValid() && height() / lineHeight != shownFor_.height() / lineHeight)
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
    setLayout(ui::areas(caption, Grid));
    caption->setVisible(!group.caption.isEmpty());
    setFixedHeight((rowCount + !group.caption.isEmpty()) * lineHeight);
    if (!group.moreText.isEmpty())
        Grid->SetMoreText(group.moreText);
    Fill(*Grid, group, rowCount + 1);          // one row more than fits, so that the grid shows "more..."
    Grid->setVisible(rowCount > 0);
}

TZVDynamicMiniModuleGrid::TZVDynamicMiniModuleGrid()
{
    setLayout(ui::areas());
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

GridMini::GridMini(QWidget *parent, const QString &caption) : MiniBase(parent, caption), groups_(new TZVDynamicMiniModuleGrid)
{
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->setSizeConstraint(QLayout::SetNoConstraint);
    box->addWidget(groups_, 0, Qt::AlignTop);
}

void GridMini::ScrollAll()
{
    scroll_ = new QScrollArea;
    scroll_->setFrameShape(QFrame::NoFrame);
    scroll_->setFocusPolicy(Qt::NoFocus);
    scroll_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll_->setWidgetResizable(true);
    auto *const all = new QWidget;
    auto *const box = new QVBoxLayout(all);
    box->setContentsMargins(0, 0, 0, 0);
    box->addWidget(groups_, 0, Qt::AlignTop);
    scroll_->setWidget(all);
    all->setBackgroundRole(QPalette::Base);
    scroll_->verticalScrollBar()->setSingleStep(lineHeight);
    layout()->addWidget(scroll_);
    more_ = new QLabel(tr("more..."), this);
    more_->setTextFormat(Qt::RichText);
    more_->setFont(TextFont(TextStyle::Small));
    more_->setForegroundRole(QPalette::Link);
    more_->setBackgroundRole(QPalette::Base);
    more_->setAutoFillBackground(true);
    more_->setAlignment(Qt::AlignTop);
    more_->setContentsMargins(8, 0, 0, 0);
    more_->setAttribute(Qt::WA_TransparentForMouseEvents);
    on(scroll_->verticalScrollBar(), &QScrollBar::valueChanged, this, [this] { CoverHalfTexts(); });
}

// Half of a dosage is another dosage, and what one may have is told after what one may not.
void GridMini::CoverHalfTexts()
{
    const int top = scroll_->verticalScrollBar()->value(), bottom = top + height();
    more_->setVisible(needed_ > bottom);
    if (more_->isHidden())
        return;
    int seen = 0;
    for (const int end : ends_)
        if (end <= bottom - lineHeight)
            seen = end - top;
    const int width = this->width() - style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    QString words;
    int next = (top + seen) / lineHeight;
    if (seen <= 0) {                            // longer than the panel: "more..." alone would warn nobody
        seen = std::max(0, height() / lineHeight - 1) * lineHeight;
        const int line = (top + seen) / lineHeight;
        next = *std::ranges::upper_bound(ends_, line * lineHeight) / lineHeight;
        words = lines_.mid(line, next - line).join(' ').simplified();
    }
    QStringList kinds;                          // of which nothing is seen
    for (int line = 0; const MiniGroup &group : read_) {
        if (line >= next && !group.caption.isEmpty())
            kinds << group.caption;
        line += int(group.rows.size()) + !group.caption.isEmpty();
    }
    const QFontMetrics metrics = more_->fontMetrics();
    const int room = width - 2 * TZVMiniStringGrid::pad - metrics.horizontalAdvance(' ' + tr("more..."));
    if (!words.isEmpty())                       // they leave room for the names of the others
        kinds.prepend(CutText(words, metrics, std::max(room / 2, room - metrics.horizontalAdvance(", " + kinds.join(", ")))));
    const QString told = CutText(kinds.join(", "), metrics, room);
    more_->setText((told.isEmpty() ? told : QString("<font color='%1'>%2</font> ").arg(Look().text.name(), told.toHtmlEscaped())) + tr("more..."));
    more_->setGeometry(0, seen, width, height() - seen);
}

void GridMini::resizeEvent(QResizeEvent *event)
{
    const int lines = height() / lineHeight;
    if (!scroll_ && (!shownFor_.isValid() || (needed_ < 0 && lines > shownFor_.height() / lineHeight)))
        return MiniBase::resizeEvent(event);            // room for rows that have not been read
    TZVMiniFrame::resizeEvent(event);
    if (scroll_)
        CoverHalfTexts();
    else if (lines != event->oldSize().height() / lineHeight)
        Arrange();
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

void GridMini::Show()
{
    const int limit = std::max(height() / lineHeight, 10) + 1;          // a short list knows what it needs, however low the panel is now
    read_ = Load(limit);
    FlushMessageQueue();                // the waiting messages are about rows that have just been read
    read_.removeIf([](const MiniGroup &group) { return group.rows.isEmpty(); });
    lines_.clear();
    ends_.clear();
    for (const MiniGroup &group : read_) {
        const int last = int(group.widths.size()) - 1;
        if (!group.caption.isEmpty())
            lines_ << QString();
        for (qsizetype row = 0; row < group.rows.size(); ++row) {
            const QString text = group.rows[row].value(last), code = group.rows[row].value(last - 1);
            const auto next = group.cells.find({int(row) + 1, last});
            const bool ends = next == group.cells.end() || !next->second.across;
            lines_ << (ends && text.isEmpty() ? code : text);
            if (ends)
                ends_ << int(lines_.size()) * lineHeight;
        }
    }
    const int all = int(lines_.size());
    needed_ = scroll_ || all < limit ? all * lineHeight : -1;           // more have not been read
    updateGeometry();                           // the overview shares its height anew
    Arrange();
    if (scroll_)
        CoverHalfTexts();
}

void GridMini::Arrange()
{
    groups_->Clear();
    QList<MiniGroup> groups = read_;
    int lines = (scroll_ ? needed_ : height()) / lineHeight;            // rounded up, the groups would cover each other
    // Groups without room for a row are left out, since a caption alone would mean that there are no rows. The group above then shows "more...".
    const auto least = [](int sum, const MiniGroup &group) { return sum + group.least + !group.caption.isEmpty(); };
    while (groups.size() > 1 && std::accumulate(groups.begin(), groups.end(), 0, least) > lines) {
        groups.removeLast();
        groups.last().rows.resize(groups.last().rows.size() + 2);
    }
    if (groups.size() == 1 && least(0, groups[0]) > lines)
        groups[0].caption.clear();
    if (groups.size() == 1 && groups[0].caption.isEmpty()) {
        auto *const grid = new TZVMiniStringGrid;
        grid->setFixedHeight(scroll_ ? lines * lineHeight : height());
        Fill(*grid, groups[0], std::max(1, grid->GetVisibleRowCount()) + 1);
        return groups_->AddItem(grid);
    }
    std::vector<int> counts;
    for (const MiniGroup &group : groups) {
        counts.push_back(int(group.rows.size()));
        lines -= !group.caption.isEmpty();
    }
    const std::vector<int> shares = Share(lines, counts);
    for (qsizetype i = 0; i < groups.size(); ++i)
        groups_->AddItem(new TZVGridItem(groups[i], shares[i]));
}

TextMini::TextMini(QWidget *parent, const QString &caption) : MiniBase(parent, caption), RichView1(new TRichView)
{
    RichView1->setFrameShape(QFrame::NoFrame);
    RichView1->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichView1->setAttribute(Qt::WA_TransparentForMouseEvents);          // clicks reach the panel
    RichView1->setFocusPolicy(Qt::NoFocus);
    auto *const box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->setSizeConstraint(QLayout::SetNoConstraint);
    box->addWidget(RichView1);
}

void TextMini::Show()
{
    struct Line {
        QStringList words;
        bool isHeading;
    };
    QList<Line> lines;
    int all = 0;
    for (const MiniText &text : Load()) {
        if (!text.heading.isEmpty())
            lines << Line{{text.heading}, true};
        for (const QString &line : text.text.split('\n'))
            if (const QString words = line.simplified(); !words.isEmpty())
                lines << Line{words.split(' '), false};
    }
    FlushMessageQueue();
    for (const Line &line : lines)
        all += int(line.words.size());
    auto fits = [&](int words) {
        RichView1->Clear();
        const RichWriter writer = RichView1->Writer();
        int left = words;
        for (const Line &line : lines) {
            if (left <= 0)
                break;
            RichWriter(writer).AddText(line.words.mid(0, left).join(' '), line.isHeading ? rtTitle10Bold : rtText);
            left -= int(line.words.size());
        }
        if (words < all)
            RichWriter(writer).AddText(tr("more..."));
        return RichView1->HeightFor(width()) <= height();
    };
    if (fits(all))
        return;
    int most = 0;
    for (int above = all; above - most > 1;) {
        const int middle = (most + above) / 2;
        (fits(middle) ? most : above) = middle;
    }
    fits(most);
}

void PictureMini::resizeEvent(QResizeEvent *event)
{
    MiniBase::resizeEvent(event);
    if (shownFor_.isValid() && size() != shownFor_)
        ShowSoon();
}

void PictureMini::Show()
{
    constexpr int width = 73, height = 70, picture = 32;
    const int columns = (this->width() - 5) / width, rows = (this->height() - 10) / height, room = columns * rows;
    if (room <= 0)
        return;
    const QList<MiniPicture> pictures = Load(room + 1);
    FlushMessageQueue();
    qDeleteAll(findChildren<QLabel *>());
    auto add = [this](const QRect &place, const QString &text) {
        auto *const label = new QLabel(this);
        label->setTextFormat(Qt::PlainText);
        label->setFont(TextFont(TextStyle::Small));
        label->setGeometry(place);
        label->setText(label->fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
        label->setToolTip(HintText(text));
        label->show();
        return label;
    };
    for (int i = 0; i < std::min(room, int(pictures.size())); ++i) {
        const QPoint place(i % columns * width, i / columns * height);
        add({place + QPoint(20, 10), QSize(picture, picture)},
            {})->setPixmap(QPixmap::fromImage(pictures[i].picture).scaled(picture, picture, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        add({place + QPoint(0, 46), QSize(width - 3, 16)}, pictures[i].name.trimmed())->setAlignment(Qt::AlignHCenter);
    }
    if (pictures.size() > room)
        add({2, this->height() - 16, width, 16}, tr("more..."));
}

#include "moc_minis.cpp"
