#include "core/base/recordvalue.h"

namespace recordset {
namespace {
enum class Operator { Equal, NotEqual, Less, LessOrEqual, Greater, GreaterOrEqual, Like };

bool Fits(Operator op, std::weak_ordering order)
{
    switch (op) {
    case Operator::NotEqual:
        return order != 0;
    case Operator::Less:
        return order < 0;
    case Operator::LessOrEqual:
        return order <= 0;
    case Operator::Greater:
        return order > 0;
    case Operator::GreaterOrEqual:
        return order >= 0;
    default:
        return order == 0;
    }
}

// Reads a filter text into one function; fields and values are looked up and converted once, not for each row.
class FilterReader {
public:
    FilterReader(const QString &text, const Recordset &fields) : text_(text), rest_(text_), fields_(fields) {}

    Test Read()
    {
        Test test = Or();
        if (!Rest().isEmpty())
            Fail();
        return test;
    }

private:
    [[noreturn]] void Fail() const { throw RecordsetError(QString("The filter '%1' cannot be read").arg(text_)); }

    QStringView Rest() { return rest_ = rest_.trimmed(); }

    bool Take(QStringView mark)
    {
        const bool word = mark[0].isLetter();
        if (!Rest().startsWith(mark, Qt::CaseInsensitive) || (word && mark.size() < rest_.size() && IsName(rest_[mark.size()])))
            return false;
        rest_ = rest_.mid(mark.size());
        return true;
    }

    static bool IsName(QChar c) { return c.isLetterOrNumber() || c == '_'; }

    Test Or()
    {
        Test test = And();
        while (Take(u"OR"))
            test = [one = std::move(test), other = And()](const QVariantList &row) { return one(row) || other(row); };
        return test;
    }

    Test And()
    {
        Test test = Primary();
        while (Take(u"AND"))
            test = [one = std::move(test), other = Primary()](const QVariantList &row) { return one(row) && other(row); };
        return test;
    }

    Test Primary()
    {
        if (!Take(u"("))
            return Comparison();
        Test test = Or();
        if (!Take(u")"))
            Fail();
        return test;
    }

    int FieldNumber()
    {
        qsizetype size = 0;
        if (Take(u"[")) {
            size = rest_.indexOf(']');
            if (size < 0)
                Fail();
            const int field = fields_.Field(rest_.left(size).trimmed());
            rest_ = rest_.mid(size + 1);
            return field;
        }
        while (size < Rest().size() && IsName(rest_[size]))
            ++size;
        if (size == 0)
            Fail();
        const int field = fields_.Field(rest_.left(size));
        rest_ = rest_.mid(size);
        return field;
    }

    Operator ReadOperator()
    {
        static constexpr std::pair<QStringView, Operator> operators[] = {
            {u"<>", Operator::NotEqual}, {u"<=", Operator::LessOrEqual}, {u">=", Operator::GreaterOrEqual}, {u"=", Operator::Equal},
            {u"<", Operator::Less}, {u">", Operator::Greater}, {u"LIKE", Operator::Like}};
        for (const auto &[mark, op] : operators)
            if (Take(mark))
                return op;
        Fail();
    }

    // Nothing for null.
    std::optional<QString> ReadValue()
    {
        const QChar quote = Rest().isEmpty() ? QChar() : rest_[0];
        QString value;
        if (quote == '\'' || quote == '#') {
            for (qsizetype i = 1; i < rest_.size(); ++i) {
                if (rest_[i] == quote) {
                    if (i + 1 == rest_.size() || rest_[i + 1] != quote) {
                        rest_ = rest_.mid(i + 1);
                        return value;
                    }
                    ++i;
                }
                value += rest_[i];
            }
            Fail();
        }
        // Values without quotes: numbers, True, False, null, and dates with or without a time.
        static const QRegularExpression bare(R"(^[^\s()']+(\s+\d{1,2}[:.]\d\d([:.]\d\d)?(\s*[AP]\.?M\.?)?(?![^\s()]))?)", QRegularExpression::CaseInsensitiveOption);
        const QRegularExpressionMatch match = bare.match(rest_);
        if (!match.hasMatch())
            Fail();
        value = match.captured();
        rest_ = rest_.mid(value.size());
        return value.compare("null", Qt::CaseInsensitive) == 0 ? std::nullopt : std::optional(value);
    }

    Test Comparison()
    {
        const int field = FieldNumber();
        const Operator op = ReadOperator();
        const std::optional<QString> text = ReadValue();
        const FieldDef &def = fields_.Fields()[field];
        if (!text) {
            if (op != Operator::Equal && op != Operator::NotEqual)
                Fail();
            return [=](const QVariantList &row) { return row[field].isValid() == (op == Operator::NotEqual); };
        }
        if (op == Operator::Like)
            return Like(field, def.type, *text);
        switch (def.type) {
        case FieldType::Integer:
        case FieldType::SmallInt:
            return Compare<int>(field, op, Converted({def.name, FieldType::Double}, *text));
        case FieldType::Double:
        case FieldType::Currency:
            return Compare<double>(field, op, Converted(def, *text));
        case FieldType::Boolean: {
            // A Boolean without a value counts as False here too, or such a row would be in neither half of a list.
            const bool wanted = To<bool>(FieldType::Boolean, def, *text);
            return [=](const QVariantList &row) { return Fits(op, (row[field].isValid() && As<bool>(row[field])) <=> wanted); };
        }
        case FieldType::DateTime:
            return Compare<DateTime>(field, op, Converted(def, *text));
        case FieldType::Blob:
            Fail();
        default:
            return [=, wanted = *text](const QVariantList &row) {
                return row[field].isValid() ? Fits(op, As<QString>(row[field]).compare(wanted, Qt::CaseInsensitive) <=> 0) : op == Operator::NotEqual;
            };
        }
    }

    // A missing value differs from every value, and is neither less nor greater.
    template<class T> static Test Compare(int field, Operator op, const QVariant &value)
    {
        using Wanted = std::conditional_t<std::is_same_v<T, int>, double, T>;
        if (!value.isValid())
            return [=](const QVariantList &row) { return row[field].isValid() == (op == Operator::NotEqual); };
        return [=, wanted = As<Wanted>(value)](const QVariantList &row) {
            if (!row[field].isValid())
                return op == Operator::NotEqual;
            const Wanted stored(As<T>(row[field]));
            return Fits(op, stored < wanted ? std::weak_ordering::less : stored > wanted ? std::weak_ordering::greater : std::weak_ordering::equivalent);
        };
    }

    static Test Like(int field, FieldType type, QString text)
    {
        const bool open = text.startsWith('%');
        if (open)
            text.remove(0, 1);
        const bool more = text.endsWith('%');
        if (more)
            text.chop(1);
        return [=](const QVariantList &row) {
            const QString value = row[field].isValid() ? ToText(type, row[field]) : QString();
            if (open)
                return more ? value.contains(text, Qt::CaseInsensitive) : value.endsWith(text, Qt::CaseInsensitive);
            return more ? value.startsWith(text, Qt::CaseInsensitive) : value.compare(text, Qt::CaseInsensitive) == 0;
        };
    }

    const QString text_;
    QStringView rest_;
    const Recordset &fields_;
};
}

Test ReadFilter(const QString &text, const Recordset &fields)
{
    return text.trimmed().isEmpty() ? Test() : FilterReader(text, fields).Read();
}

std::vector<SortKey> ReadSort(const QString &text, const Recordset &fields)
{
    static const QRegularExpression form(R"(^\s*(?:\[([^]]+)\]|(\w+))\s*(ASC|DESC)?\s*$)",
                                         QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    std::vector<SortKey> keys;
    for (const QString &part : text.split(',')) {
        if (part.trimmed().isEmpty())
            continue;
        const QRegularExpressionMatch match = form.match(part);
        if (!match.hasMatch())
            throw RecordsetError(QString("The sort text '%1' cannot be read").arg(text));
        keys.push_back({fields.Field(match.captured(1) + match.captured(2)), match.captured(3).compare("DESC", Qt::CaseInsensitive) == 0});
    }
    return keys;
}

std::vector<int> Sorted(const std::vector<SortKey> &keys, const QList<FieldDef> &fields, const std::vector<const QVariantList *> &rows)
{
    struct Column {
        bool descending;
        std::vector<double> numbers;        // for a text: 1 or 0, whether there is one
        std::vector<QCollatorSortKey> texts;
    };
    QCollator collator;
    std::vector<Column> columns;
    for (const SortKey &key : keys) {
        Column &column = columns.emplace_back(Column{key.descending, {}, {}});
        const FieldType type = fields[key.field].type;
        const bool isText = type == FieldType::String || type == FieldType::Memo || type == FieldType::Guid;
        column.numbers.reserve(rows.size());
        column.texts.reserve(isText ? rows.size() : 0);
        for (const QVariantList *row : rows) {
            const QVariant &value = (*row)[key.field];
            column.numbers.push_back(!value.isValid() ? -std::numeric_limits<double>::infinity() : isText ? 0 : To<double>(FieldType::Double, fields[key.field], value));
            if (isText)
                column.texts.push_back(collator.sortKey(value.isValid() ? As<QString>(value).toCaseFolded() : QString()));
        }
    }
    std::vector<int> order(rows.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int one, int other) {
        for (const Column &column : columns) {
            const double difference = column.numbers[one] - column.numbers[other];
            if (column.numbers[one] != column.numbers[other])
                return (difference < 0) != column.descending;
            if (column.texts.empty())
                continue;
            if (const int compared = column.texts[one].compare(column.texts[other]))
                return (compared < 0) != column.descending;
        }
        return false;
    });
    return order;
}
}

QString FilterValue(const QString &text)
{
    return '\'' + QString(text).replace('\'', "''") + '\'';
}
