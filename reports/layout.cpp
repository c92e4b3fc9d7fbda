#include "reports/layout.h"
#include "core/base/convert.h"
#include "core/base/expression.h"

namespace {
std::vector<int> AllRows(const TppDBPipeline &pipeline)
{
    std::vector<int> rows(pipeline.RowCount());
    std::iota(rows.begin(), rows.end(), 0);
    return rows;
}

// Whether it is seen can only be told when all pages are measured.
bool AsksForPages(const TppComponent &component)
{
    static const QRegularExpression pages("\\bPAGES\\s*\\(", QRegularExpression::CaseInsensitiveOption);
    return !component.formulas.isEmpty() && component.formulas.value("Visible").contains(pages);
}

constexpr double belowHeads = 1.5 * unitsPerMillimeter;
constexpr double firstLines = 20 * unitsPerMillimeter;      // of what is spread over pages
}

ReportLayout::ReportLayout(TppReport &report)
    : report_(report), size_(report.PaperSize()), margins_(report.PageMargins()), selection_(report.Selection ? report.Selection() : QString())
{
}

void ReportLayout::Measure()
{
    std::optional<RowSet> rows;
    if (TppDBPipeline *main = report_.PipelineOf(&report_))
        rows = RowSet{main, AllRows(*main)};
    Print(report_, -1, std::move(rows), margins_.left());
    ClosePage();
    measured_ = true;
}

int ReportLayout::LastPageNumber() const
{
    const auto next = NextPaper();
    return !measured_ ? 0 : (next == papers_.end() ? PageCount() : *next) - *std::prev(next);
}

// Scopes

int ReportLayout::AddScope(const Scope &scope)
{
    scopes_.push_back(scope);
    return int(scopes_.size()) - 1;
}

int ReportLayout::WholeScope(const Flow &flow)
{
    return AddScope({flow.parent, flow.rowSet, flow.current, 0, flow.rowSet < 0 ? -1 : int(rowSets_[flow.rowSet].rows.size()) - 1});
}

void ReportLayout::Enter(int scope)
{
    if (scope == entered_)
        return;
    if (scope >= 0) {
        const Scope &s = scopes_[scope];
        Enter(s.parent);
        if (s.rowSet >= 0 && s.to >= 0)
            rowSets_[s.rowSet].pipeline->MoveTo(rowSets_[s.rowSet].rows[s.current]);
    }
    entered_ = scope;
}

const ReportLayout::Scope *ReportLayout::RowScope() const
{
    for (int scope = entered_; scope >= 0; scope = scopes_[scope].parent)
        if (scopes_[scope].rowSet >= 0)
            return &scopes_[scope];
    return nullptr;
}

int ReportLayout::Count() const
{
    const Scope *scope = RowScope();
    return scope ? scope->to - scope->from + 1 : 0;
}

double ReportLayout::Sum(const QString &formula, const TppComponent *component, bool carried)
{
    const Scope *scope = RowScope();
    if (!scope || scope->to < 0)
        return 0;
    RowSet &set = rowSets_[scope->rowSet];
    std::vector<double> &sums = set.sums[formula];
    if (sums.empty()) {
        const auto back = qScopeGuard([&, row = set.pipeline->Row()] { set.pipeline->MoveTo(row); });
        std::vector<double> all{0};
        for (const int one : set.rows) {
            set.pipeline->MoveTo(one);
            all.push_back(WithoutDust(all.back() + VarToDouble(report_.Evaluate(formula, component)), all.back()));
        }
        sums = std::move(all);
    }
    const int end = carried && scope->printed ? *scope->printed : scope->to + 1;
    return WithoutDust(sums[end] - sums[scope->from], sums[end]);
}

// The first pass

void ReportLayout::Print(const TppComponent &owner, int parent, std::optional<RowSet> rows, double x)
{
    Flow flow{{}, parent, -1, 0, x};
    for (TppBand *band : owner.Parts<TppBand>())
        flow.bands[band->kind] << band;
    if (rows) {
        flow.rowSet = int(rowSets_.size());
        flow.to = int(rows->rows.size()) - 1;
        rowSets_.push_back(std::move(*rows));
    }
    flows_ << &flow;
    double height = 0;
    for (TppBand *band : flow.bands[TppBand::bkHeader] + flow.bands[TppBand::bkFooter] + flow.bands[TppBand::bkDetail].mid(0, 1))
        height += pages_.empty() ? 0 : HeightOf(*band, WholeScope(flow));
    if (pages_.empty() || (y_ + height > bottom_ && !AtTop()))
        NewPage();
    else
        PlaceHeadings(flow);
    for (TppBand *band : flow.bands[TppBand::bkTitle])
        PrintBand(*band, WholeScope(flow), x);
    PrintRows(flow);
    for (TppBand *band : flow.bands[TppBand::bkSummary])
        PrintBand(*band, WholeScope(flow), x);
    if (unbroken_)      // within a header or footer: it has no page of its own
        for (TppBand *band : flow.bands[TppBand::bkFooter])
            PrintBand(*band, WholeScope(flow), x);
    flows_.removeLast();
}

// For each row, and behind the last one, the outermost group that begins anew: where its value or that of a group around it changes.
std::vector<int> ReportLayout::ReadGroups(const Flow &flow, const QStringList &levels)
{
    RowSet &set = rowSets_[flow.rowSet];
    std::vector<int> changed(set.rows.size() + 1, 0);
    if (levels.isEmpty())
        return changed;
    const TppBand *const band = (flow.bands[TppBand::bkGroupHeader] + flow.bands[TppBand::bkGroupFooter]).first();
    QStringList before;
    Enter(WholeScope(flow));
    for (size_t i = 0; i < set.rows.size(); ++i) {
        set.pipeline->MoveTo(set.rows[i]);
        QStringList values;
        for (const QString &formula : levels)
            values << (formula.isEmpty() ? formula : VarToText(report_.Evaluate(formula, band)));
        while (i && changed[i] < levels.size() && values[changed[i]] == before[changed[i]])
            ++changed[i];
        before = values;
    }
    entered_ = -1;
    return changed;
}

double ReportLayout::HeightOf(const GroupBands &bands)
{
    return std::accumulate(bands.begin(), bands.end(), 0.0,
                           [this](double sum, const auto &band) { return sum + HeightOf(*band.second.band, band.second.scope); });
}

// Whether the current row begins on this page, with the group headers before it and the footers behind it.
bool ReportLayout::HasRoom(const Flow &flow, int scope, const GroupBands &opening, const GroupBands &closing)
{
    const QList<TppBand *> details = flow.bands[TppBand::bkDetail];
    if (!opening.empty()) {         // the heading of a group does not stand alone at the foot of a page
        const double heading = HeightOf(opening), row = details.isEmpty() ? 0 : HeightOf(*details.first(), scope);
        const bool hasRows = !details.isEmpty() && !details.first()->Parts<TppSubReport>().isEmpty();    // nobody knows yet how high
        if (opening.back().second.band->keepTogether) {
            const double most = (bottom_ - top_) / 2;
            const Scope group = scopes_[opening.back().second.scope];
            double all = heading;
            for (int i = group.from; i <= group.to && all <= most; ++i)
                for (TppBand *band : details)
                    all += HeightOf(*band, AddScope({flow.parent, flow.rowSet, i, group.from, i}));
            if (all <= most)
                return y_ + all <= bottom_;
        }
        return y_ + heading + (top_ + heading + row <= bottom_ ? row + hasRows * firstLines : firstLines) <= bottom_;
    }
    // Nor do sums, or the line for a signature, on a page of their own: the last row goes with them.
    double end = HeightOf(closing), row = 0;
    if (flow.current + 1 == int(rowSets_[flow.rowSet].rows.size()))
        for (TppBand *band : flow.bands[TppBand::bkSummary])
            end += HeightOf(*band, WholeScope(flow));
    if (end <= 0)
        return true;
    for (TppBand *band : details)
        row += HeightOf(*band, scope);
    const double heads = headed_ ? HeadsHeight(*headed_, scope) : 0;
    return y_ + row - heads + end <= bottom_ || top_ + row + end > bottom_;
}

void ReportLayout::PrintRows(Flow &flow)
{
    const QList<TppBand *> details = flow.bands[TppBand::bkDetail], headers = flow.bands[TppBand::bkGroupHeader], footers = flow.bands[TppBand::bkGroupFooter];
    if (flow.rowSet < 0) {
        for (TppBand *band : details)
            PrintBand(*band, WholeScope(flow), flow.x);
        return;
    }
    QStringList levels;             // what the rows are grouped by, the outermost group first
    for (const TppBand *band : headers + footers)
        if (!levels.contains(band->groupBy.text))
            levels << band->groupBy.text;
    const std::vector<int> changed = ReadGroups(flow, levels);
    const int count = int(changed.size()) - 1;
    std::vector<int> begin(levels.size(), 0);
    const auto ofLevel = [&](const QList<TppBand *> &bands, int level) {
        QList<TppBand *> found;
        std::ranges::copy_if(bands, std::back_inserter(found), [&](const TppBand *band) { return band->groupBy.text == levels[level]; });
        return found;
    };

    for (int i = 0; i < count; ++i) {
        flow.current = i;
        std::erase_if(flow.groups, [&](const auto &group) { return group.first >= changed[i]; });
        GroupBands opening, closing;
        for (int level = changed[i]; level < levels.size(); ++level) {
            begin[level] = i;
            int end = i + 1;
            while (end < count && changed[end] > level)
                ++end;
            for (TppBand *band : ofLevel(headers, level)) {
                opening.emplace_back(level, BandAt{band, AddScope({flow.parent, flow.rowSet, i, i, end - 1})});
                if (band->resetPageNo)
                    NewPaper(flow, i, end - 1);
            }
        }
        for (int level = int(levels.size()) - 1; level >= changed[i + 1]; --level)
            for (TppBand *band : ofLevel(footers, level))
                closing.emplace_back(level, BandAt{band, AddScope({flow.parent, flow.rowSet, i, begin[level], i})});
        if (std::ranges::any_of(details, &TppBand::resetPageNo))
            NewPaper(flow, i, i);
        const int scope = AddScope({flow.parent, flow.rowSet, i, levels.isEmpty() ? 0 : begin.back(), i});
        if (!AtTop() && !HasRoom(flow, scope, opening, closing))
            NewPage();
        for (const auto &[level, at] : opening) {
            const size_t page = pages_.size();
            const double y = y_;
            PrintBand(*at.band, at.scope, flow.x);
            headed_ = nullptr;
            belowHeading_ = true;
            const bool small = pages_.size() <= page + 1 && y_ - (pages_.size() == page ? y : top_) < (bottom_ - top_) / 2;
            if (at.band->reprint && small)
                flow.groups.emplace_back(level, at);
        }
        for (TppBand *band : details)
            PrintBand(*band, scope, flow.x);
        flow.printed = i + 1;
        if (flow.footer >= 0)
            scopes_[flow.footer].printed = flow.printed;
        for (const auto &[level, at] : closing) {
            std::erase_if(flow.groups, [&](const auto &group) { return group.first > level; });
            PrintBand(*at.band, at.scope, flow.x);
        }
    }
    flow.groups.clear();
}

bool ReportLayout::IsPrinted(TppBand &band, int scope)
{
    if (!band.formulas.isEmpty()) {
        Enter(scope);
        report_.ApplyFormulas(band);
    }
    return band.visible || (!measured_ && AsksForPages(band));
}

// One of several rows below a heading: on a further page nobody would know which of them goes on. A letter, form or invoice is none, and
// neither is a row whose template says itself what is printed again.
bool ReportLayout::IsListed(const TppBand &band)
{
    const Flow &flow = *flows_.back();
    if (unbroken_ || band.kind != TppBand::bkDetail || flow.rowSet < 0 || SectionsOf(band).empty())
        return false;
    const Section &section = SectionsOf(band).front();
    const Scope *const heading = flow.groups.empty() ? nullptr : &scopes_[flow.groups.back().second.scope];
    const bool hasOthers = heading ? heading->to > heading->from : rowSets_[flow.rowSet].rows.size() > 1;
    return section.hasHeads
           || (hasOthers && !band.newPage && !band.resetPageNo && std::ranges::none_of(section.parts, &TppComponent::reprintOnOverFlow));
}

void ReportLayout::PrintBand(TppBand &band, int scope, double x)
{
    if (!IsPrinted(band, scope))
        return;
    // A row of a list that has rows below it: who signed it does not go to the next page alone.
    const std::vector<Section> &sections = SectionsOf(band);
    const double together = sections.size() > 1 && sections.front().hasHeads ? HeightOf(band, scope) : 0;
    if (!AtTop() && (band.newPage || (together > 0 && !belowHeading_ && y_ + together > bottom_ && top_ + together <= bottom_)))
        NewPage();
    x += band.left * report_.UnitScale();
    const auto ended = qScopeGuard([&, before = undecided_] {
        undecided_ = before;
        if (!unbroken_)
            flows_.back()->row.reset();
    });
    if (AsksForPages(band))
        undecided_ << BandAt{&band, scope};
    const bool isListed = IsListed(band);
    for (const Section &section : sections) {
        const bool names = isListed && &section == &sections.front();
        if (!section.subReport) {
            Place(section, scope, x, names);
            continue;
        }
        // What stands beside the subreport is printed first; the rows begin at their own height.
        Enter(scope);
        const Arranged arranged = Arrange(section);
        Place(section, scope, x, names);
        const size_t page = pages_.size();
        const double beside = y_;
        y_ = std::max(top_, beside - arranged.height + arranged.subReportTop);
        PrintSubReport(*section.subReport, scope, x);
        if (pages_.size() == page)
            y_ = std::max(y_, beside);
    }
}

void ReportLayout::PrintSubReport(TppSubReport &subReport, int scope, double x)
{
    Enter(scope);
    report_.ApplyFormulas(subReport);
    if (!subReport.visible)
        return;
    std::optional<RowSet> rows;
    if (!subReport.dataPipeline.isEmpty()) {
        TppDBPipeline *pipeline = report_.PipelineOf(&subReport);
        if (!pipeline)
            return;
        rows = RowSet{pipeline, pipeline->IsLinked() ? pipeline->LinkedRows() : AllRows(*pipeline)};
        if (rows->rows.empty())
            return;
    }
    if (subReport.newPage && !AtTop())
        NewPage();
    Print(subReport, scope, std::move(rows), x + subReport.left * report_.UnitScale());
}

ReportLayout::Placed &ReportLayout::Put(const Section &section, int scope, double x, double height)
{
    pages_.back().push_back({&section, scope, x, y_, undecided_});
    y_ += height;
    belowHeading_ = false;
    return pages_.back().back();
}

void ReportLayout::PutHeads(const Section &section, int scope, double x)
{
    if (section.hasHeads && std::exchange(headed_, &section) != &section)
        Put(section, scope, x, HeadsHeight(section, scope)).shows = Placed::psHeads;
}

void ReportLayout::Place(const Section &section, int scope, double x, bool names)
{
    double height = section.height;
    if (section.grows) {
        Enter(scope);
        height = Arrange(section).height;
    }
    const auto room = [&] { return bottom_ + 1 - y_ - (headed_ == &section ? 0 : HeadsHeight(section, scope)); };
    const auto put = [&](double needed) {
        PutHeads(section, scope, x);
        Placed &placed = Put(section, scope, x, needed);
        if (names)
            flows_.back()->row = placed;
        return &placed;
    };
    if (height > room() && !AtTop() && !(belowHeading_ && section.grows) && top_ + HeadsHeight(section, scope) + height <= bottom_ + 1)
        NewPage();
    if (height <= room() || height <= 0) {
        put(height);
        return;
    }
    // Longer than a page: a long note begins where we are and goes on between two of its lines. Its caption does not stand alone at the foot.
    if (room() < firstLines && !AtTop() && !belowHeading_)
        NewPage();
    Enter(scope);
    const Page drawn = DrawSection(section);
    for (Page::Break from; from.rest < height;) {
        const double limit = from.rest + room();
        Page::Break to = limit >= height ? Page::Break{1e9, height} : drawn.BreakAbove(limit);
        if (to.rest < std::min(height, from.rest + 5 * unitsPerPoint)) {
            if (!AtTop()) {
                NewPage();
                continue;
            }
            if (room() < 5 * unitsPerPoint)
                throw Error(TppReport::tr("The header and the footer leave no room on the page."));
            to = {limit, limit};        // a line higher than the page
        }
        put(to.rest - from.rest)->piece = std::pair(from, to);
        from = to;
        if (from.rest < height)
            NewPage();
    }
}

void ReportLayout::NewPage()
{
    if (unbroken_)
        return;
    if (pages_.size() >= 20000)
        throw Error(TppReport::tr("The report has too many pages."));
    ClosePage();
    pages_.emplace_back();
    y_ = margins_.top();
    bottom_ = size_.height() - margins_.bottom();
    const QList<BandAt> around = std::exchange(undecided_, {});
    headed_ = nullptr;
    for (Flow *flow : QList(flows_)) {      // a subreport in a header adds its own for a while
        PlaceHeadings(*flow);
        if (flow == flows_.first() && !selection_.isEmpty()) {
            pages_.back().push_back({nullptr, -1, margins_.left(), y_, {}, Placed::psSelection});
            y_ += DrawSelection().size.height();
        }
        WithoutBreak([&] {
            for (const auto &[level, at] : flow->groups)
                PrintBand(*at.band, at.scope, flow->x);
        });
        if (!flow->groups.empty())
            headed_ = nullptr;
        if (const std::optional<Placed> &row = flow->row) {
            undecided_ = row->undecided;
            PutHeads(*row->section, row->scope, row->x);
            Enter(row->scope);
            Put(*row->section, row->scope, row->x, DrawNames(*row->section).size.height()).shows = Placed::psNames;
            undecided_.clear();
        }
    }
    undecided_ = around;
    top_ = y_;
}

void ReportLayout::ClosePage()
{
    const auto [first, end] = std::exchange(closing_, {});
    for (size_t i = first; i < end; ++i)
        pages_.back()[i].y -= bottom_ - y_;
}

void ReportLayout::NewPaper(Flow &flow, int from, int to)
{
    if (unbroken_)
        return;
    flow.from = from;
    flow.to = to;
    const bool begun = AtTop();
    if (const int before = int(pages_.size()) - begun; before != papers_.back())
        papers_.push_back(before);
    if (!begun)
        return NewPage();
    for (const int scope : {flow.header, flow.footer}) {
        scopes_[scope].from = from;
        scopes_[scope].to = to;
    }
}

void ReportLayout::WithoutBreak(const std::function<void()> &print)
{
    const QScopedValueRollback unbroken(unbroken_, true);
    const QScopedValueRollback top(top_, 0.0), bottom(bottom_, 1e9);
    print();
}

void ReportLayout::PlaceHeadings(Flow &flow)
{
    const auto print = [&](TppBand::BandKind kind) {
        const int scope = AddScope({flow.parent, flow.rowSet, flow.current, flow.from, flow.to, flow.printed});
        WithoutBreak([&] {
            for (TppBand *band : flow.bands[kind])
                PrintBand(*band, scope, flow.x);
        });
        return scope;
    };
    flow.header = print(TppBand::bkHeader);
    if (unbroken_)
        return;
    // The footer is printed at the top and then moved to the foot: only then is its height known.
    const double below = std::exchange(y_, 0);
    const size_t first = pages_.back().size();
    flow.footer = print(TppBand::bkFooter);
    bottom_ -= std::exchange(y_, below);
    for (size_t i = first; i < pages_.back().size(); ++i)
        pages_.back()[i].y += bottom_;
    if (const QList<TppBand *> &footers = flow.bands[TppBand::bkFooter]; !footers.isEmpty() && footers.first()->closing)
        closing_ = {first, pages_.back().size()};
}

double ReportLayout::HeightOf(TppBand &band, int scope)
{
    double height = 0;
    if (IsPrinted(band, scope))
        for (const Section &section : SectionsOf(band)) {
            if (section.grows)
                Enter(scope);
            height += (section.grows ? Arrange(section).height : section.height) + HeadsHeight(section, scope);
        }
    return height;
}

const std::vector<ReportLayout::Section> &ReportLayout::SectionsOf(const TppBand &band)
{
    const auto found = sections_.find(&band);
    if (found != sections_.end())
        return found->second;
    QList<TppComponent *> parts;
    QList<TppSubReport *> subReports;
    for (TppComponent *part : band.Parts<TppComponent>())
        if (auto *subReport = qobject_cast<TppSubReport *>(part))
            subReports << subReport;
        else if (!qobject_cast<TppBand *>(part))
            parts << part;
    std::ranges::stable_sort(subReports, {}, &TppComponent::top);
    subReports << nullptr;
    std::vector<Section> sections;
    double top = 0;
    for (TppSubReport *subReport : subReports) {
        Section section{.subReport = subReport, .top = top};
        const double end = subReport ? subReport->Box().bottom() : std::numeric_limits<double>::max();
        for (TppComponent *part : QList(parts)) {
            const QRectF box = part->Box();
            if (box.top() >= end - 1e-6 && box.top() > (subReport ? subReport->Box().top() : 0))      // a sum is not exact
                continue;
            section.parts << part;
            section.grows |= part->Grows();
            if (const auto *column = qobject_cast<TppColumn *>(part))
                section.hasHeads |= !column->caption.isEmpty() || column->formulas.contains("Caption");
            section.height = std::max(section.height, box.bottom() - top);
            parts.removeOne(part);
        }
        section.height = std::max(section.height, (subReport ? subReport->Box().top() : band.height * report_.UnitScale()) - top);
        top = subReport ? end : top;
        section.byTop.resize(section.parts.size());
        std::iota(section.byTop.begin(), section.byTop.end(), 0);
        std::ranges::stable_sort(section.byTop, {}, [&](int i) { return section.parts[i]->top; });
        if (subReport || section.height > 0)
            sections.push_back(std::move(section));
    }
    return sections_[&band] = std::move(sections);
}

// Where the parts stand when the texts have grown: what was below one of them moves down with its end, and up into the place of a line that
// has nothing to say.
ReportLayout::Arranged ReportLayout::Arrange(const Section &section)
{
    Arranged arranged;
    arranged.boxes.resize(section.parts.size());
    std::vector<std::pair<double, double>> grown, gone;     // where the end of a part was, and how far it has moved, or how high it was
    const auto down = [&](double top) {
        double by = 0;
        for (const auto &[end, moved] : grown)
            if (end <= top + 1)
                by = std::max(by, moved);
        return by;
    };
    const auto shift = [&](double top) {
        double by = down(top);
        for (const auto &[end, height] : gone)
            if (end <= top + 1)
                by -= height;
        return by;
    };
    const auto standsAlone = [&](const TppComponent &part) {
        const QRectF own = part.Box();
        return std::ranges::none_of(section.parts, [&](const TppComponent *other) {
            return other != &part && !other->Follows() && other->Box().top() < own.bottom() - 1 && other->Box().bottom() > own.top() + 1;
        });
    };
    double end = 0;
    for (const int i : section.byTop) {
        TppComponent &part = *section.parts[i];
        if (part.Grows())
            report_.ApplyFormulas(part);
        const QRectF drawn = part.Box().translated(0, -section.top);
        QRectF &box = arranged.boxes[i] = drawn.translated(0, part.shiftWithParent ? shift(drawn.top()) : 0);
        if (part.Vanishes() && !AsksForPages(part) && standsAlone(part)) {
            gone.emplace_back(drawn.bottom(), drawn.height());
            box.setHeight(0);
        } else if (part.Grows()) {
            if (part.visible || AsksForPages(part))
                box.setHeight(std::max(box.height(), part.NeededHeight(box.width())));
            grown.emplace_back(drawn.bottom(), (part.shiftWithParent ? down(drawn.top()) : 0) + box.height() - drawn.height());
        }
        end = std::max(end, drawn.bottom());
    }
    for (size_t i = 0; i < arranged.boxes.size(); ++i) {
        if (const TppComponent &part = *section.parts[i]; part.Follows()) {
            const double top = part.Box().top() - section.top, bottom = part.Box().bottom() - section.top;
            arranged.boxes[i].setHeight(bottom - top + shift(bottom) - shift(top));
        }
        arranged.height = std::max(arranged.height, arranged.boxes[i].bottom());
    }
    arranged.height += std::max(0.0, section.height - end);     // the space that the template leaves below
    if (section.subReport) {
        const double top = section.subReport->Box().top() - section.top;
        arranged.subReportTop = top + shift(top);
        arranged.height = std::max(arranged.height, arranged.subReportTop);
    }
    return arranged;
}

double ReportLayout::HeadsHeight(const Section &section, int scope)
{
    if (!section.hasHeads)
        return 0;
    Enter(scope);
    double height = 0;
    for (TppComponent *part : section.parts)
        if (auto *column = qobject_cast<TppColumn *>(part)) {
            report_.ApplyFormulas(*column);
            height = std::max(height, column->Head().Height());
        }
    return height + belowHeads;
}

// The second pass

Page ReportLayout::DrawSelection() const
{
    Page page;
    const double width = size_.width() - margins_.left() - margins_.right();
    const TextBlock text(selection_, PageFont({}, 9, true), width, true);
    text.Draw(page, {0, 0, width, text.Height()}, Qt::AlignLeft, Qt::black);
    page.size = {width, text.Height() + belowHeads};
    return page;
}

Page ReportLayout::DrawHeads(const Section &section, int scope)
{
    const double height = HeadsHeight(section, scope) - belowHeads;
    Page page;
    QRectF all;
    for (const TppComponent *part : section.parts)
        if (const auto *column = qobject_cast<const TppColumn *>(part); column && (column->visible || column->formulas.contains("Visible"))) {
            column->DrawHead(page, height);
            all |= column->Box();
        }
    page.Fill({all.left(), height + belowHeads / 4, all.width(), unitsPerPoint / 2}, Qt::black);
    return page;
}

// The first line of a row that goes on, and what the template wants again. Long texts are left out, and what stands at the right: nobody may
// add up an amount twice.
Page ReportLayout::DrawNames(const Section &section)
{
    Page page;
    double &height = page.size.rheight() = 0;
    const double most = (size_.height() - margins_.top() - margins_.bottom()) / 8;
    const auto draw = [&](TppComponent &part, double top) {
        report_.ApplyFormulas(part);
        const double needed = part.Grows() ? part.NeededHeight(part.Box().width()) : part.Size().height();
        if (!part.visible || part.Vanishes() || needed > most)
            return;
        part.Draw(page, {part.Box().left(), top, part.Box().width(), needed});
        height = std::max(height, top + needed);
    };
    const auto isFirst = [&](const TppComponent *part) {
        const auto *const text = qobject_cast<const TppTextual *>(part);
        return text && text->textAlignment != TppTextual::taRight && text->Box().top() < 10 * unitsPerPoint;
    };
    for (TppComponent *part : section.parts)
        if (isFirst(part))
            draw(*part, 0);
    for (TppComponent *part : section.parts)
        if (part->reprintOnOverFlow && !isFirst(part))
            draw(*part, height);
    if (page.items.empty())
        return page;
    const TextBlock dots(QString(QChar(0x2026)), PageFont({}, 9, true), 0, false);
    dots.Draw(page, {section.parts.first()->Box().left(), height, dots.Width(), dots.lineHeight}, Qt::AlignLeft, Qt::black);
    height += dots.lineHeight;
    return page;
}

Page ReportLayout::DrawSection(const Section &section, bool onlyRepeated)
{
    for (TppComponent *part : section.parts)
        if (!part->Grows())
            report_.ApplyFormulas(*part);
    const Arranged arranged = Arrange(section);
    Page page;
    for (size_t i = 0; i < arranged.boxes.size(); ++i)
        if (section.parts[i]->visible && (section.parts[i]->reprintOnOverFlow || !onlyRepeated))
            section.parts[i]->Draw(page, arranged.boxes[i]);
    return page;
}

Page ReportLayout::Draw(int number)
{
    drawing_ = number;
    Page page;
    page.size = size_;
    for (const Placed &placed : pages_.at(number - 1)) {
        if (!std::ranges::all_of(placed.undecided, [&](const BandAt &at) { return IsPrinted(*at.band, at.scope); }))
            continue;
        Enter(placed.scope);
        const Page part = placed.shows == Placed::psSelection ? DrawSelection() : placed.shows == Placed::psHeads ? DrawHeads(*placed.section, placed.scope)
                          : placed.shows == Placed::psNames ? DrawNames(*placed.section) : DrawSection(*placed.section);
        if (!placed.piece) {
            page.Add(part, {placed.x, placed.y});
            continue;
        }
        page.AddSlice(part, placed.piece->first, placed.piece->second, {placed.x, placed.y});
        if (placed.piece->first.rest > 0 && !placed.section->hasHeads)
            page.Add(DrawSection(*placed.section, true), {placed.x, placed.y});
    }
    const QRectF paper = QRectF({}, size_).adjusted(-1, -1, 1, 1);
    for (const auto &item : page.items)
        if (const auto *text = std::get_if<PageText>(&item); text && !text->text.trimmed().isEmpty())
            if (!paper.contains(text->at) || !paper.contains(text->at + QPointF(text->width, 0)))
                page.NoteCut(TppReport::tr("Outside the paper"), text->text);
    drawing_ = 0;
    return page;
}
