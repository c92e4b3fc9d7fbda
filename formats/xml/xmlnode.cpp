#include "formats/xml/xmltree.h"
#include "formats/xml/xmltype.h"
#include "core/base/error.h"

namespace {
QString tr(const char *text)
{
    return QCoreApplication::translate("XML", text);
}

Error OutOfBounds(int index)
{
    return Error(tr("List index out of bounds (%d)").replace("%d", QString::number(index)));
}

// The one text or CDATA section of an element, nullptr when it is empty.
XMLItem *SingleText(const XMLItem *element)
{
    XMLItem *text = element->first;
    if (text && (text->next || (text->kind != XMLItem::Text && text->kind != XMLItem::CData)))
        throw Error(tr("Element does not contain a single text node"));
    return text;
}

std::pair<QString, QString> *FindAttribute(const XMLItem *element, const QString &name)
{
    if (element->attributes)
        for (auto &attribute : *element->attributes)
            if (attribute.first == name)
                return &attribute;
    return nullptr;
}

XMLItem *FindChild(const XMLItem *element, const QString &name)
{
    for (XMLItem *child = element->first; child; child = child->next)
        if (child->IsNamed(name))
            return child;
    return nullptr;
}
}

const std::vector<XMLItem *> &XMLItem::Children(const QString &name)
{
    if (!index)
        index = std::make_unique<Index>();
    for (const auto &[known, children] : *index)
        if (known == name)
            return children;
    std::vector<XMLItem *> children;
    for (XMLItem *child = first; child; child = child->next)
        if (name.isEmpty() || child->IsNamed(name))
            children.push_back(child);
    return index->emplace_back(name, std::move(children)).second;
}

void XMLItem::Insert(XMLItem *item, XMLItem *before)
{
    item->parent = this;
    item->next = before;
    item->previous = before ? before->previous : last;
    (item->previous ? item->previous->next : first) = item;
    (before ? before->previous : last) = item;
    if (!index)
        return;
    if (before)
        return index.reset();
    for (auto &[name, children] : *index)
        if (name.isEmpty() || item->IsNamed(name))
            children.push_back(item);
}

void XMLItem::Remove(XMLItem *item)
{
    (item->previous ? item->previous->next : first) = item->next;
    (item->next ? item->next->previous : last) = item->previous;
    item->parent = item->previous = item->next = nullptr;
    index.reset();
}

XMLItem *XMLTree::New(XMLItem::Kind kind, const QString &value)
{
    XMLItem &item = items.emplace_back();
    item.kind = kind;
    item.value = value;
    return &item;
}

XMLItem *XMLTree::Copy(const XMLItem *from, bool deep)
{
    const auto one = [this](const XMLItem *item) {
        XMLItem *copy = New(item->kind, item->value);
        if (item->attributes)
            copy->attributes = std::make_unique<QList<std::pair<QString, QString>>>(*item->attributes);
        return copy;
    };
    XMLItem *const result = one(from);
    XMLItem *copy = result;
    for (const XMLItem *at = from; deep;) {         // no recursion: outside texts can be nested as deep as they are long
        if (at->first) {
            at = at->first;
        } else {
            while (at != from && !at->next) {
                at = at->parent;
                copy = copy->parent;
            }
            if (at == from)
                break;
            at = at->next;
            copy = copy->parent;
        }
        XMLItem *const child = one(at);
        copy->Insert(child, nullptr);
        copy = child;
    }
    return result;
}

TXMLDocument::TXMLDocument() : tree_(std::make_shared<XMLTree>()) {}

TXMLNode TXMLDocument::DocumentElement() const
{
    for (XMLItem *item = tree_->top.first; item; item = item->next)
        if (item->kind == XMLItem::Element)
            return TXMLNode(tree_, item);
    return TXMLNode();
}

TXMLNode TXMLDocument::CreateDocumentElement(const QString &name) const
{
    Q_ASSERT(!DocumentElement());
    if (tree_->version.isEmpty())
        tree_->version = "1.0";
    XMLItem *item = tree_->New(XMLItem::Element, name);
    tree_->top.Insert(item, nullptr);
    return TXMLNode(tree_, item);
}

QString TXMLDocument::Encoding() const
{
    return tree_->encoding;
}

void TXMLDocument::SetEncoding(const QString &name) const
{
    if (tree_->version.isEmpty())
        tree_->version = "1.0";
    tree_->encoding = name;
}

QString TXMLNode::NodeName() const
{
    switch (item_->kind) {
    case XMLItem::Element: return item_->value;
    case XMLItem::Text: return "#text";
    case XMLItem::CData: return "#cdata-section";
    case XMLItem::Comment: return "#comment";
    case XMLItem::Instruction: return item_->value.section(' ', 0, 0);
    case XMLItem::Document: break;
    }
    return "#document";
}

bool TXMLNode::IsElement() const
{
    return item_->kind == XMLItem::Element;
}

QString TXMLNode::NodeText() const
{
    if (item_->kind != XMLItem::Element)
        return item_->value;
    const XMLItem *text = SingleText(item_);
    return text ? text->value : QString("");
}

void TXMLNode::SetNodeText(const QString &text) const
{
    if (item_->kind != XMLItem::Element)
        item_->value = text;
    else if (XMLItem *old = SingleText(item_))
        old->value = text;
    else
        item_->Insert(tree_->New(XMLItem::Text, text), nullptr);
}

bool TXMLNode::HasAttribute(const QString &name) const
{
    return FindAttribute(item_, name);
}

QString TXMLNode::Attribute(const QString &name) const
{
    if (const auto *attribute = FindAttribute(item_, name))
        return attribute->second;
    SetAttribute(name, "");
    return "";
}

void TXMLNode::SetAttribute(const QString &name, const QString &text) const
{
    if (auto *attribute = FindAttribute(item_, name)) {
        attribute->second = text;
        return;
    }
    if (!item_->attributes)
        item_->attributes = std::make_unique<QList<std::pair<QString, QString>>>();
    item_->attributes->append({name, text});
}

bool TXMLNode::HasChild(const QString &name) const
{
    return FindChild(item_, name);
}

TXMLNode TXMLNode::Child(const QString &name) const
{
    XMLItem *child = FindChild(item_, name);
    if (!child) {
        child = tree_->New(XMLItem::Element, name);
        item_->Insert(child, nullptr);
    }
    return TXMLNode(tree_, child);
}

TXMLNodeList TXMLNode::ChildNodes() const
{
    return TXMLNodeList(*this);
}

TXMLNode TXMLNode::CloneNode(bool deep) const
{
    return TXMLNode(tree_, tree_->Copy(item_, deep));
}

QString TXMLNode::XML() const
{
    return WriteXML(item_);
}

bool TXMLNode::ReadOnly() const
{
    return item_->readOnly;
}

void TXMLNode::SetReadOnly(bool on) const
{
    item_->readOnly = on;
}

int TXMLNodeList::Count() const
{
    return int(host_.item_->Children({}).size());
}

TXMLNode TXMLNodeList::Items(int index) const
{
    const auto &children = host_.item_->Children({});
    if (index < 0 || size_t(index) >= children.size())
        throw OutOfBounds(index);
    return TXMLNode(host_.tree_, children[size_t(index)]);
}

TXMLNode TXMLNodeList::Append(const TXMLNode &node) const
{
    for (const XMLItem *above = host_.item_; above; above = above->parent)
        if (above == node.item_)
            throw Error(tr("An element cannot stand inside itself"));
    XMLItem *item = node.item_;
    if (item->parent)
        item->parent->Remove(item);
    if (node.tree_ != host_.tree_)
        item = host_.tree_->Copy(item, true);
    host_.item_->Insert(item, nullptr);
    return TXMLNode(host_.tree_, item);
}

int TXMLItems::Count() const
{
    return int(host_.item_->Children(name_).size());
}

TXMLNode TXMLItems::Node(int index) const
{
    const auto &children = host_.item_->Children(name_);
    if (index < 0 || size_t(index) >= children.size())
        throw OutOfBounds(index);
    return TXMLNode(host_.tree_, children[size_t(index)]);
}

TXMLNode TXMLItems::Append() const
{
    return InsertAt(-1);
}

TXMLNode TXMLItems::InsertAt(int index) const
{
    XMLItem *before = nullptr;
    if (index != -1) {
        const auto &all = host_.item_->Children({});
        if (index < -1 || size_t(index) > all.size())
            throw OutOfBounds(index);
        before = size_t(index) < all.size() ? all[size_t(index)] : nullptr;
    }
    XMLItem *item = host_.tree_->New(XMLItem::Element, name_);
    host_.item_->Insert(item, before);
    return TXMLNode(host_.tree_, item);
}

void TXMLItems::Delete(int index) const
{
    host_.item_->Remove(Node(index).item_);
}

int TXMLItems::Remove(const TXMLNode &item) const
{
    const auto &children = host_.item_->Children(name_);
    const auto found = std::find(children.begin(), children.end(), item.item_);
    if (found == children.end())
        return -1;
    const int index = int(found - children.begin());
    host_.item_->Remove(item.item_);
    return index;
}

void TXMLItems::Clear() const
{
    for (XMLItem *item : std::vector<XMLItem *>(host_.item_->Children(name_)))
        host_.item_->Remove(item);
}

TXMLNode FindXMLRoot(const TXMLDocument &document, const QString &name)
{
    const TXMLNode root = document.DocumentElement();
    if (!root)
        return document.CreateDocumentElement(name);
    if (root.NodeName().section(':', -1) != name)
        throw Error(tr("Interface not supported"));
    return root;
}
