#include "reports/layout.h"
#include "core/base/convert.h"

namespace {
std::vector<int> AllRows(const TppDBPipeline &pipeline)
{
    std::vector<int> rows(pipeline.RowCount());
    std::iota(rows.begin(), rows.end(), 0);
    return rows;
}
}

ReportLayout::ReportLayout(TppReport &report) : report_(report), size_(report.PaperSize()), margins_(report.PageMargins()) {}

void ReportLayout::Measure()
{
    std::optional<RowSet> rows;
    if (TppDBPipeline *main = report_.PipelineOf(&report_))
        rows = RowSet{main, AllRows(*main)};
    Print(report_, -1, std::move(rows), margins_.left());
    measured_ = true;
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

double ReportLayout::Sum(const QString &formula, const TppComponent *component)
{
    const Scope *scope = RowScope();
    if (!scope || scope->to < 0)
        return 0;
    RowSet &set = rowSets_[scope->rowSet];
    std::vector<double> &sums = set.sums[formula];
    if (sums.empty()) {
        const int row = set.pipeline->Row();
        std::vector<double> all{0};
        for (const int one : set.rows) {
            set.pipeline->MoveTo(one);
            all.push_back(all.back() + VarToDouble(report_.Evaluate(formula, component)));
        }
        set.pipeline->MoveTo(row);
        sums = std::move(all);
    }
    return sums[scope->to + 1] - sums[scope->from];
}

// The first pass

void ReportLayout::Print(const TppComponent &owner, int parent, std::optional<RowSet> rows, double x)
{
    Flow flow{{}, parent, -1, 0, x};
    for (TppBand *band : owner.Parts<TppBand>())
        flow.bands[band->kind] << band;
    if (rows) {
        flow.rowSet = int(rowSets_.size());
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
    flows_.removeLast();
}

void ReportLayout::PrintRows(Flow &flow)
{
    const QList<TppBand *> details = flow.bands[TppBand::bkDetail], headers = flow.bands[TppBand::bkGroupHeader], footers = flow.bands[TppBand::bkGroupFooter];
    if (flow.rowSet < 0) {
        for (TppBand *band : details)
            PrintBand(*band, WholeScope(flow), flow.x);
        return;
    }
    RowSet &set = rowSets_[flow.rowSet];
    const int count = int(set.rows.size());

    // The outermost group has the first formula. A group ends where its value or that of a group around it changes.
    QStringList levels;
    for (const TppBand *band : headers + footers)
        if (!levels.contains(band->groupBy.text))
            levels << band->groupBy.text;
    std::vector<int> changed(count + 1, 0);     // the outermost level that begins anew with each row
    if (!levels.isEmpty()) {
        QStringList before;
        Enter(WholeScope(flow));
        for (int i = 0; i < count; ++i) {
            set.pipeline->MoveTo(set.rows[i]);
            QStringList values;
            for (const QString &formula : levels)
                values << VarToText(report_.Evaluate(formula, (headers + footers).first()));
            if (i)
                for (changed[i] = 0; changed[i] < levels.size() && values[changed[i]] == before[changed[i]];)
                    ++changed[i];
            before = values;
        }
        entered_ = -1;
    }
    std::vector<int> begin(levels.size(), 0);
    const auto ofLevel = [&](const QList<TppBand *> &bands, int level) {
        QList<TppBand *> found;
        std::ranges::copy_if(bands, std::back_inserter(found), [&](const TppBand *band) { return band->groupBy.text == levels[level]; });
        return found;
    };

    for (int i = 0; i < count; ++i) {
        flow.current = i;
        std::vector<std::pair<TppBand *, int>> opening;
        for (int level = changed[i]; level < levels.size(); ++level) {
            begin[level] = i;
            int end = i + 1;
            while (end < count && changed[end] > level)
                ++end;
            for (TppBand *band : ofLevel(headers, level))
                opening.emplace_back(band, AddScope({flow.parent, flow.rowSet, i, i, end - 1}));
        }
        const int scope = AddScope({flow.parent, flow.rowSet, i, levels.isEmpty() ? 0 : begin.back(), i});
        if (!opening.empty()) {     // the heading of a group does not stand alone at the foot of a page
            double height = 0;
            for (const auto &[band, group] : opening)
                height += HeightOf(*band, group);
            if (!details.isEmpty())
                height += HeightOf(*details.first(), scope);
            if (y_ + height > bottom_ && !AtTop() && top_ + height <= bottom_)
                NewPage();
        }
        for (const auto &[band, group] : opening)
            PrintBand(*band, group, flow.x);
        for (TppBand *band : details)
            PrintBand(*band, scope, flow.x);
        for (int level = int(levels.size()) - 1; level >= 0 && (i + 1 == count || changed[i + 1] <= level); --level)
            for (TppBand *band : ofLevel(footers, level))
                PrintBand(*band, AddScope({flow.parent, flow.rowSet, i, begin[level], i}), flow.x);
    }
}

bool ReportLayout::IsPrinted(TppBand &band, int scope)
{
    if (!band.formulas.isEmpty()) {
        Enter(scope);
        report_.ApplyFormulas(band);
    }
    return band.visible;
}

void ReportLayout::PrintBand(TppBand &band, int scope, double x)
{
    if (!IsPrinted(band, scope))
        return;
    if (band.newPage && !AtTop())
        NewPage();
    x += band.left * report_.UnitScale();
    for (const Section &section : SectionsOf(band)) {
        if (!section.subReport) {
            Place(section, scope, x);
            continue;
        }
        // What stands beside the subreport is printed first; the rows begin at their own height.
        Enter(scope);
        const Arranged arranged = Arrange(section);
        Place(section, scope, x);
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

void ReportLayout::Put(const Section &section, int scope, double x, double height)
{
    pages_.back().push_back({&section, scope, x, y_});
    y_ += height;
}

void ReportLayout::Place(const Section &section, int scope, double x)
{
    double height = section.height;
    if (section.grows) {
        Enter(scope);
        height = Arrange(section).height;
    }
    if (y_ + height <= bottom_ + 1)
        return Put(section, scope, x, height);
    if (top_ + height <= bottom_ + 1) {
        NewPage();
        return Put(section, scope, x, height);
    }
    // Longer than a page: a long note begins where we are and goes on between two of its lines.
    Enter(scope);
    const Page drawn = DrawSection(section);
    for (double from = 0; from < height;) {
        double to = std::min(height, from + bottom_ - y_);
        if (to < height)
            to = drawn.CutAbove(from, to);
        if (to <= from) {
            if (!AtTop()) {
                NewPage();
                continue;
            }
            to = std::min(height, from + std::max(bottom_ - y_, unitsPerPoint * 20));       // a line higher than the page
        }
        Put(section, scope, x, to - from);
        pages_.back().back().piece = std::pair(from, to);
        from = to;
        if (from < height)
            NewPage();
    }
}

void ReportLayout::NewPage()
{
    if (pages_.size() >= 20000)
        throw Error(TppReport::tr("The report has too many pages."));
    pages_.emplace_back();
    y_ = margins_.top();
    bottom_ = size_.height() - margins_.bottom();
    for (const Flow *flow : flows_)
        PlaceHeadings(*flow);
    top_ = y_;
}

void ReportLayout::PlaceHeadings(const Flow &flow)
{
    const int scope = WholeScope(flow);
    const auto place = [&](const QList<TppBand *> &bands) {
        for (TppBand *band : bands)
            if (IsPrinted(*band, scope))
                for (const Section &section : SectionsOf(*band)) {
                    Enter(scope);
                    Put(section, scope, flow.x + band->left * report_.UnitScale(), Arrange(section).height);
                }
    };
    place(flow.bands[TppBand::bkHeader]);
    double height = 0;
    for (TppBand *band : flow.bands[TppBand::bkFooter])
        height += HeightOf(*band, scope);
    const double below = y_;
    y_ = bottom_ -= height;
    place(flow.bands[TppBand::bkFooter]);
    y_ = below;
}

double ReportLayout::HeightOf(TppBand &band, int scope)
{
    double height = 0;
    if (IsPrinted(band, scope))
        for (const Section &section : SectionsOf(band)) {
            if (section.grows)
                Enter(scope);
            height += section.grows ? Arrange(section).height : section.height;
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
            if (box.top() >= end && box.top() > (subReport ? subReport->Box().top() : 0))
                continue;
            section.parts << part;
            section.grows |= part->Grows();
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

// Where the parts stand when the texts have grown: what was below one of them moves down with its end.
ReportLayout::Arranged ReportLayout::Arrange(const Section &section)
{
    Arranged arranged;
    arranged.boxes.resize(section.parts.size());
    std::vector<std::pair<double, double>> grown;       // where the end of a growing part was, and how far it has moved
    const auto shift = [&](double top) {
        double by = 0;
        for (const auto &[end, moved] : grown)
            if (end <= top + 1)
                by = std::max(by, moved);
        return by;
    };
    double end = 0;
    for (const int i : section.byTop) {
        TppComponent &part = *section.parts[i];
        if (part.Grows())
            report_.ApplyFormulas(part);
        QRectF &box = arranged.boxes[i] = part.Box().translated(0, -section.top);
        const double before = box.bottom();
        if (part.shiftWithParent)
            box.translate(0, shift(box.top()));
        if (part.Grows()) {
            if (part.visible)
                box.setHeight(std::max(box.height(), part.NeededHeight(box.width())));
            grown.emplace_back(before, box.bottom() - before);
        }
        end = std::max(end, before);
        arranged.height = std::max(arranged.height, box.bottom());
    }
    arranged.height += std::max(0.0, section.height - end);     // the space that the template leaves below
    if (section.subReport) {
        const double top = section.subReport->Box().top() - section.top;
        arranged.subReportTop = top + shift(top);
        arranged.height = std::max(arranged.height, arranged.subReportTop);
    }
    return arranged;
}

// The second pass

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
        Enter(placed.scope);
        const Page part = DrawSection(*placed.section);
        if (!placed.piece) {
            page.Add(part, {placed.x, placed.y});
            continue;
        }
        page.AddSlice(part, placed.piece->first, placed.piece->second, {placed.x, placed.y});
        if (placed.piece->first > 0)
            page.Add(DrawSection(*placed.section, true), {placed.x, placed.y});
    }
    drawing_ = 0;
    return page;
}
