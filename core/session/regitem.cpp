#include "core/session/settings.h"

namespace {
// The value in the type in which it will be read again: stored settings are texts and numbers.
QVariant Stored(const QVariant &value)
{
    return value.typeId() == QMetaType::Bool ? QVariant(int(value.toBool())) : value;
}

bool IsSame(const QVariant &one, const QVariant &other)
{
    return one.isValid() == other.isValid() && one.toByteArray() == other.toByteArray();
}

TSettingDataType TypeOf(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Int: case QMetaType::UInt: case QMetaType::LongLong: case QMetaType::ULongLong: return sdInteger;
    case QMetaType::QByteArray: return sdBinary;
    default: return sdString;
    }
}

// XML has no place for most control characters.
bool FitsXML(const QString &text)
{
    return std::none_of(text.begin(), text.end(), [](QChar c) {
        return (c < ' ' && c != '\t' && c != '\r' && c != '\n') || c.unicode() >= 0xFFFE;
    });
}
}

TRegItem *TRegItem::Child(QStringView name) const
{
    for (const auto &child : children_)
        if (name.compare(child->name_, Qt::CaseInsensitive) == 0)
            return child.get();
    return nullptr;
}

TRegItem *TRegItem::FindItem(const QString &path)
{
    TRegItem *item = this;
    for (const QStringView part : QStringView(path).split('\\', Qt::SkipEmptyParts))
        if (!(item = item->Child(part)))
            return nullptr;
    return item;
}

TRegItem *TRegItem::GetItem(const QString &path, bool &create)
{
    if (TRegItem *found = FindItem(path)) {
        create = false;
        return found;
    }
    if (!create)
        return nullptr;
    TRegItem *item = this;
    for (QString part : path.split('\\', Qt::SkipEmptyParts)) {
        if (part.endsWith("[]")) {
            part.chop(1);
            int next = 0;
            for (const auto &child : item->children_)
                if (child->name_.startsWith(part, Qt::CaseInsensitive))
                    next = std::max(next, QStringView(child->name_).mid(part.size()).chopped(1).toInt() + 1);
            part += QString::number(next) + ']';
        }
        TRegItem *const child = item->Child(part);
        item = child ? child : item->Attach(std::make_unique<TRegItem>(part));
    }
    return item;
}

TRegItem *TRegItem::GetItem(const QString &path)
{
    bool create = true;
    return GetItem(path, create);
}

TRegItem *TRegItem::Attach(std::unique_ptr<TRegItem> branch)
{
    branch->parent_ = this;
    children_.push_back(std::move(branch));
    return children_.back().get();
}

void TRegItem::DeleteItem(const QString &path)
{
    TRegItem *const item = FindItem(path);
    if (!item || item == this)
        return;
    TRegItem &parent = *item->parent_;
    parent.deleted_ << item->name_;
    parent.Changed();
    std::erase_if(parent.children_, [&](const auto &child) { return child.get() == item; });
}

void TRegItem::Changed()
{
    timeStamp_ = Now();
    changed_ = true;
    for (TRegItem *item = this; item; item = item->parent_)
        item->modified_ = true;
}

void TRegItem::SetValue(const QVariant &value)
{
    const QVariant stored = Stored(value);
    if (IsSame(value_, stored))
        return;
    if (type_ == sdKey)
        type_ = TypeOf(stored);
    value_ = stored;
    Changed();
}

void TRegItem::SetDataType(TSettingDataType type)
{
    if (type_ == type)
        return;
    type_ = type;
    Changed();
}

QString TRegItem::GetValueAsString() const
{
    return type_ == sdString || type_ == sdInteger ? value_.toString() : QString();
}

std::unique_ptr<TRegItem> TRegItem::CloneItem(const QString &path) const
{
    const TRegItem *const item = FindItem(path);
    if (!item)
        return std::make_unique<TRegItem>(path.section('\\', -1, -1, QString::SectionSkipEmpty));
    auto copy = std::make_unique<TRegItem>(item->name_, item->type_);
    copy->value_ = item->value_;
    copy->timeStamp_ = item->timeStamp_;
    copy->changed_ = item->changed_;
    copy->deleted_ = item->deleted_;
    for (const auto &child : item->children_)
        copy->Attach(child->CloneItem());
    return copy;
}

bool TRegItem::ReadValueList(const QString &path, TZVVarArray &values) const
{
    values.clear();
    const TRegItem *const item = FindItem(path);
    if (!item || item->type_ != sdString)
        return false;
    const QString text = item->value_.toString();
    if (!text.isEmpty())
        for (const QString &part : text.split(';'))
            values << part;
    return true;
}

QList<int> TRegItem::ReadValueList(const QString &path, const QString &standard) const
{
    const TRegItem *const item = FindItem(path);
    const QString text = item && item->type_ != sdKey ? item->GetValueAsString() : standard;
    QList<int> numbers;
    for (const QString &part : text.split(';', Qt::SkipEmptyParts))
        numbers << part.trimmed().toInt();
    return numbers;
}

void TRegItem::WriteValueList(const QString &path, const TZVVarArray &values)
{
    QStringList texts;
    for (const QVariant &value : values)
        texts << Stored(value).toString();
    TRegItem *const item = GetItem(path);
    item->SetDataType(sdString);
    item->SetValue(texts.join(';'));
}

void TRegItem::ApplyChangesTo(TRegItem &other) const
{
    for (const QString &name : deleted_)
        other.DeleteItem(name);
    if (changed_) {
        other.SetDataType(type_);
        other.SetValue(value_);
    }
    for (const auto &child : children_)
        if (child->HasChanges())
            child->ApplyChangesTo(*other.GetItem(child->name_));
}

bool TRegItem::HasChanges() const
{
    return changed_ || std::any_of(children_.begin(), children_.end(), [](const auto &child) { return child->HasChanges(); });
}

bool TRegItem::HasValue() const
{
    return value_.isValid() || std::ranges::any_of(children_, [](const auto &child) { return child->HasValue(); });
}

void TRegItem::ChangesAreStored()
{
    modified_ = changed_ = false;
    deleted_.clear();
    for (const auto &child : children_)
        child->ChangesAreStored();
}

void TRegItem::TakeValues(const TRegItem &stored)
{
    // Removes items that were deleted elsewhere. Items without a value were never stored, and stay: an open dialog may hold a pointer to them.
    std::erase_if(children_, [&](const auto &own) { return own->HasValue() && !own->HasChanges() && !stored.Child(own->name_); });
    if (!changed_) {
        type_ = stored.type_;
        value_ = stored.value_;
    }
    for (const auto &child : stored.children_)
        if (deleted_.contains(child->name_, Qt::CaseInsensitive))
            continue;                   // the deletion holds, also when the item was written elsewhere since
        else if (TRegItem *const own = Child(child->name_))
            own->TakeValues(*child);
        else
            Attach(child->CloneItem());
}

QByteArray TRegItem::SaveXML() const
{
    QByteArray xml;
    QXmlStreamWriter writer(&xml);
    writer.writeStartDocument();
    const auto write = [&](const auto &self, const TRegItem &item) -> void {
        writer.writeStartElement("item");
        writer.writeAttribute("name", item.name_);
        writer.writeAttribute("type", QString::number(item.type_));
        if (item.value_.isValid()) {
            const bool isText = item.type_ != sdBinary && FitsXML(item.value_.toString());
            const QByteArray bytes = item.type_ == sdBinary ? item.value_.toByteArray() : item.value_.toString().toUtf8();
            writer.writeAttribute(isText ? "value" : "base64", isText ? item.value_.toString() : QString::fromLatin1(bytes.toBase64()));
        }
        for (const auto &child : item.children_)
            self(self, *child);
        writer.writeEndElement();
    };
    write(write, *this);
    writer.writeEndDocument();
    if (writer.hasError())
        throw SettingsError(QCoreApplication::translate("Settings", "The settings \"%1\" cannot be stored.").arg(name_));
    return xml;
}

std::unique_ptr<TRegItem> TRegItem::LoadXML(const QByteArray &xml)
{
    QXmlStreamReader reader(xml);
    std::unique_ptr<TRegItem> root;
    TRegItem *item = nullptr;
    constexpr int maxDepth = 100;       // branches are copied, written and freed by recursion
    int depth = 0;
    while (!reader.atEnd()) {
        const auto token = reader.readNext();
        if (token == QXmlStreamReader::DTD)
            reader.raiseError("DTD");
        if (token == QXmlStreamReader::EndElement) {
            item = item->parent_;
            --depth;
        }
        if (token != QXmlStreamReader::StartElement)
            continue;
        const QXmlStreamAttributes attributes = reader.attributes();
        const int type = attributes.value("type").toInt();
        if (reader.name() != u"item" || type < sdString || type > sdKey) {
            reader.raiseError("item");
            break;
        }
        if (++depth > maxDepth) {
            reader.raiseError(QCoreApplication::translate("Settings", "They are nested too deeply."));
            break;
        }
        auto next = std::make_unique<TRegItem>(attributes.value("name").toString(), TSettingDataType(type));
        const QString value = attributes.value("value").toString();
        const QByteArray bytes = QByteArray::fromBase64(attributes.value("base64").toLatin1());
        if (attributes.hasAttribute("base64"))
            next->value_ = type == sdBinary ? QVariant(bytes) : QVariant(QString::fromUtf8(bytes));
        else if (attributes.hasAttribute("value"))
            next->value_ = type == sdInteger ? QVariant(value.toLongLong()) : QVariant(value);
        if (item)
            item = item->Attach(std::move(next));
        else
            item = (root = std::move(next)).get();
    }
    if (reader.hasError() || !root)
        throw SettingsError(QCoreApplication::translate("Settings", "The stored settings are damaged: %1").arg(reader.errorString()));
    return root;
}

bool SettingToBool(const QVariant &value, bool standard)
{
    const QString text = value.toString();
    if (text.compare("true", Qt::CaseInsensitive) == 0)
        return true;
    if (text.compare("false", Qt::CaseInsensitive) == 0)
        return false;
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    return isNumber ? number != 0 : standard;
}
