#include "reports/pipeline.h"

QString MakeValidComponentName(const QString &text)
{
    static const QRegularExpression other("[^0-9A-Za-z]");
    return QString(text).replace(other, "_");
}

TppDBPipeline::TppDBPipeline(const QString &name, const QString &userName, const Recordset &rows)
    : name(MakeValidComponentName(name)), userName(MakeValidComponentName(userName)), source_(&rows)
{
    Open();
}

bool TppDBPipeline::Is(const QString &wanted) const
{
    return wanted.compare(name, Qt::CaseInsensitive) == 0 || wanted.compare(userName, Qt::CaseInsensitive) == 0;
}

void TppDBPipeline::Open()
{
    rows_ = source_->Clone();
    rows_.RecordCount();            // filtered now, in the forms in which the filter was written
    numbers_.clear();
    index_.reset();
}

void TppDBPipeline::MoveTo(int row)
{
    if (Row() != row)
        rows_.MoveTo(row + 1);
}

QStringList TppDBPipeline::FieldNames() const
{
    QStringList names;
    if (rows_.IsOpen())
        for (const FieldDef &field : rows_.Fields())
            names << aliases.key(field.name, field.name);
    return names;
}

int TppDBPipeline::FieldNumber(const QString &field) const
{
    const auto found = numbers_.constFind(field);
    if (found != numbers_.cend())
        return *found;
    int number = rows_.IsOpen() ? rows_.FindField(field) : -1;
    if (number < 0)
        for (auto alias = aliases.cbegin(); alias != aliases.cend(); ++alias)
            if (alias.key().compare(field, Qt::CaseInsensitive) == 0)
                number = rows_.FindField(*alias);
    return numbers_[field] = number;
}

std::optional<QVariant> TppDBPipeline::Value(const QString &field) const
{
    const int number = FieldNumber(field);
    if (number < 0)
        return std::nullopt;
    const QVariant value = rows_.Value(number);
    const FieldType type = rows_.Fields()[number].type;
    if (!value.isValid() && (type == FieldType::String || type == FieldType::Memo))
        return QString();       // formulas compare a text that nobody wrote with ''
    return value;
}

void TppDBPipeline::LinkTo(const TppDBPipeline *master, const QString &fields)
{
    master_ = master;
    links_ = fields.split(';', Qt::SkipEmptyParts);
    index_.reset();
}

QString TppDBPipeline::Key(const QStringList &fields) const
{
    QString key;
    for (const QString &field : fields)
        if (const int number = FieldNumber(field.trimmed()); number >= 0)
            key += rows_.Text(number) + QChar(0x1F);
        else
            throw RecordsetError(QString("\"%1\" has no field \"%2\"").arg(userName, field));
    return key;
}

std::vector<int> TppDBPipeline::LinkedRows()
{
    if (!index_) {
        index_.emplace();
        const int row = Row();
        for (int i = 0; i < RowCount(); ++i) {
            MoveTo(i);
            (*index_)[Key(links_)].push_back(i);
        }
        MoveTo(row);
    }
    return index_->value(master_->Key(links_));
}
