#include "core/base/templateslots.h"

QList<PlacedBlock> PlaceTemplateBlocks(const QList<TemplateCycle> &cycles, DateTime first, DateTime last)
{
    const auto number = [](DateTime date) { return int(date.Day().Value()); };
    QList<int> order(cycles.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int index) { return cycles[index].sortOrder; });

    QList<PlacedBlock> placed;
    QList<std::pair<int, int>> covered;
    for (const int index : order) {
        const TemplateCycle &cycle = cycles[index];
        const int begin = number(cycle.from), days = std::max(cycle.days, 1);
        const int from = std::max(number(first), begin), to = std::min(number(last), number(cycle.to));
        if (cycle.from.IsEmpty() || from > to)
            continue;
        for (int i = 0; i < cycle.blocks.size(); ++i) {
            const TemplateBlock &block = cycle.blocks[i];
            if (block.day < 0 || block.day >= days || block.length < 1 || block.count < 1)
                continue;
            for (int day = from + ((begin + block.day - from) % days + days) % days; day <= to; day += days)
                if (std::ranges::none_of(covered, [&](const auto &range) { return range.first <= day && day <= range.second; })) {
                    const DateTime start = DateTime(double(day)).AddMinutes(block.start);
                    placed << PlacedBlock{index, i, start, start.AddMinutes(block.length * block.count)};
                }
        }
        covered.emplace_back(from, to);
    }
    std::ranges::stable_sort(placed, {}, &PlacedBlock::start);
    return placed;
}
