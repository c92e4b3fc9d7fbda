#include "controls/rowmodel.h"
#include "core/base/dates.h"

QString ShownText(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<DateTime>()) {
        const DateTime moment = value.value<DateTime>();
        return DateToDisplayString(!moment.IsEmpty() && moment != moment.Day(), moment);
    }
    switch (value.typeId()) {
    case QMetaType::QDate: return DateToDisplayString(false, DateTime(value.toDate()));
    case QMetaType::Bool: return value.toBool() ? QCoreApplication::translate("ShownText", "Yes") : QCoreApplication::translate("ShownText", "No");
    case QMetaType::Double: {
        QLocale locale;
        locale.setNumberOptions(QLocale::OmitGroupSeparator);
        return locale.toString(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    }
    default: return value.toString();
    }
}

std::vector<int> OrderOfTexts(const std::vector<QString> &texts)
{
    QCollator collator;
    collator.setNumericMode(true);
    std::vector<std::pair<QCollatorSortKey, int>> keys;
    keys.reserve(texts.size());
    for (const QString &text : texts)
        keys.emplace_back(collator.sortKey(text), int(keys.size()));
    std::stable_sort(keys.begin(), keys.end(), [](const auto &a, const auto &b) { return a.first.compare(b.first) < 0; });
    std::vector<int> order;
    order.reserve(keys.size());
    for (const auto &[key, place] : keys)
        order.push_back(place);
    return order;
}
