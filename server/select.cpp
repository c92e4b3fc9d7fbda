#include "server/select.h"

namespace {
// Calls "at" for each character outside of texts and brackets, until "at" answers true.
template<class F> void OverTop(QStringView text, F at)
{
    int depth = 0;
    bool quoted = false;
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c == '\'')
            quoted = !quoted;
        else if (quoted)
            continue;
        else if (c == '(')
            ++depth;
        else if (c == ')')
            --depth;
        else if (depth == 0 && at(i))
            return;
    }
}

[[noreturn]] void Wrong(const QString &what, QStringView where)
{
    throw std::logic_error(QString("%1 in a statement: %2").arg(what, where).toStdString());
}

struct Source {
    QString alias;
    const TableInfo *table;
};

// The tables of a statement, those of its outermost part first.
QList<Source> ReadSources(const QString &text, const Schema &schema)
{
    static const QRegularExpression source(
        R"(\b(?:FROM|JOIN)\s+(\w+)(?:\s+(?:AS\s+)?(?!(?:WHERE|LEFT|INNER|CROSS|JOIN|ON|ORDER|GROUP|HAVING|LIMIT|UNION|EXCEPT|AS)\b)(\w+))?)",
        QRegularExpression::CaseInsensitiveOption);
    QList<Source> sources;
    for (auto found = source.globalMatch(text); found.hasNext();) {
        const auto match = found.next();
        if (const TableInfo *table = schema.Find(match.captured(1)))
            sources << Source{match.captured(match.hasCaptured(2) ? 2 : 1), table};
    }
    return sources;
}

ColumnType TypeNamed(QStringView name, QStringView where)
{
    static const QHash<QString, ColumnType> types = {
        {"int", ColumnType::Int}, {"bool", ColumnType::Bool}, {"real", ColumnType::Real}, {"money", ColumnType::Money},
        {"time", ColumnType::Time}, {"day", ColumnType::Day}, {"text", ColumnType::Text}, {"memo", ColumnType::Memo},
        {"blob", ColumnType::Blob}, {"guid", ColumnType::Guid}};
    const auto found = types.find(name.toString().toLower());
    if (found == types.end())
        Wrong("Unknown type", where);
    return *found;
}

FieldType FieldTypeOf(ColumnType type)
{
    switch (type) {
    case ColumnType::Int: return FieldType::Integer;
    case ColumnType::Bool: return FieldType::Boolean;
    case ColumnType::Real: return FieldType::Double;
    case ColumnType::Money: return FieldType::Currency;
    case ColumnType::Time:
    case ColumnType::Day: return FieldType::DateTime;
    case ColumnType::Text: return FieldType::String;
    case ColumnType::Memo: return FieldType::Memo;
    case ColumnType::Blob: return FieldType::Blob;
    case ColumnType::Guid: return FieldType::Guid;
    }
    return FieldType::String;
}
}

FieldDef FieldOf(const TableColumn &column)
{
    return {FieldName(column), FieldTypeOf(column.type), column.size};
}

int CountParameters(const QString &sql)
{
    int count = 0;
    bool quoted = false;
    for (const QChar c : sql) {
        if (c == '\'')
            quoted = !quoted;
        else if (c == '?' && !quoted)
            ++count;
    }
    return count;
}

Select ReadSelect(const QString &text, const Schema &schema)
{
    static const QRegularExpression begin(R"(^\s*SELECT\s+(?:DISTINCT\s+)?)", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression named(R"(^(.*\S)\s+AS\s+(\w+)(?::([a-z]+)(\d*))?$)",
                                          QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression plain(R"(^(?:(\w+)\.)?(\w+|\*)$)");
    const int start = int(begin.match(text).capturedLength());
    if (!start)
        Wrong("No SELECT", text);
    int end = int(text.size());
    QList<int> commas;
    const QStringView list = QStringView(text).mid(start);
    OverTop(list, [&](int i) {
        if (list[i] == ',')
            commas << start + i;
        else if (list[i].isSpace() && list.mid(i + 1, 4).compare(u"FROM", Qt::CaseInsensitive) == 0 && !list.mid(i + 5, 1).isEmpty() && list[i + 5].isSpace())
            end = start + i;
        return end < text.size();
    });
    const QList<Source> sources = ReadSources(text.mid(end), schema);

    Select select;
    QStringList items;
    const auto add = [&](FieldDef field, ColumnType type, const QString &sql) {
        select.fields << std::move(field);
        select.types << type;
        items << sql;
    };
    commas << end;
    for (int from = start; const int comma : commas) {
        const QString item = text.mid(from, comma - from).trimmed();
        from = comma + 1;
        const auto as = named.match(item);
        if (as.hasCaptured(3)) {
            const ColumnType type = TypeNamed(as.capturedView(3), item);
            const TableColumn computed{nullptr, type, type == ColumnType::Guid ? 38 : as.captured(4).toInt()};
            FieldDef field = FieldOf(computed);
            field.name = as.captured(2);
            if (field.name.endsWith('_'))
                field.name.chop(1);
            add(field, type, as.captured(1) + " AS " + as.captured(2));
            continue;
        }
        const QString column = as.hasMatch() ? as.captured(1) : item;
        const auto parts = plain.match(column);
        bool found = false;
        for (const Source &source : sources) {
            if (found || (parts.hasCaptured(1) && parts.capturedView(1).compare(source.alias, Qt::CaseInsensitive) != 0))
                continue;
            if (parts.capturedView(2) == u'*') {
                for (const TableColumn &c : source.table->columns)
                    if (!QLatin1StringView(c.name).endsWith(QLatin1StringView("Fold")))
                        add(FieldOf(c), c.type, source.alias + '.' + c.name);
                found = true;
            } else if (const TableColumn *c = source.table->Find(parts.captured(2))) {
                FieldDef field = FieldOf(*c);
                if (as.hasMatch())
                    field.name = as.captured(2);
                add(field, c->type, item);
                found = true;
            }
        }
        if (!found)
            Wrong("Unknown column, or a computed one without its type", item);
    }
    select.sql = text.left(start) + items.join(", ") + text.mid(end);
    return select;
}
