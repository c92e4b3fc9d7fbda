#pragma once

struct XMLItem;
struct XMLTree;
class TXMLNodeList;
class TXMLNode;

// One XML document. Handles are light and may be copied; the document lives as long as any handle to it or to one of its nodes.
class TXMLDocument {
public:
    TXMLDocument();                                             // empty: no declaration, no element
    explicit TXMLDocument(std::shared_ptr<XMLTree> tree) : tree_(std::move(tree)) {}

    TXMLNode DocumentElement() const;                           // no node while the document is empty
    TXMLNode CreateDocumentElement(const QString &name) const;  // with the declaration, version 1.0; the document must be empty
    QString Encoding() const;
    void SetEncoding(const QString &name) const;
    QString XML() const;                                        // with its declaration
    QByteArray Bytes() const;                                   // in the encoding that the declaration names, else UTF-8
    void SaveToFile(const QString &fileName) const;             // whole or not at all

private:
    std::shared_ptr<XMLTree> tree_;
};

// All three fail with the parser's reason, the line and its first characters.
TXMLDocument LoadXMLText(const QString &text);                  // whatever encoding the text names
TXMLDocument LoadXMLBytes(const QByteArray &bytes);
TXMLDocument LoadXMLFile(const QString &fileName);
// They refuse such a text: Qt's reader compares each attribute of an element with all others of it, so that a million would take hours.
bool HasEndlessTag(QStringView text);

// An element; among all child nodes also a text ("#text"), comment or instruction. The types of formats/ derive from it.
class TXMLNode {
public:
    TXMLNode() = default;                                       // no node
    TXMLNode(std::shared_ptr<XMLTree> tree, XMLItem *item) : tree_(std::move(tree)), item_(item) {}
    explicit operator bool() const { return item_; }
    bool operator==(const TXMLNode &other) const { return item_ == other.item_; }
    template<class Type> Type As() const { return Type(tree_, item_); }

    QString NodeName() const;
    bool IsElement() const;
    QString NodeText() const;                                   // fails unless the content is one text or nothing
    void SetNodeText(const QString &text) const;
    bool HasAttribute(const QString &name) const;
    QString Attribute(const QString &name) const;               // added when absent, as children are
    void SetAttribute(const QString &name, const QString &text) const;

    // A child is an element whose name, with or without its prefix, is the given one; the first counts.
    bool HasChild(const QString &name) const;
    TXMLNode Child(const QString &name) const;                  // created as the last child when absent
    TXMLNodeList ChildNodes() const;
    TXMLDocument OwnerDocument() const { return TXMLDocument(tree_); }
    TXMLNode CloneNode(bool deep) const;                        // stands nowhere until it is appended
    QString XML() const;                                        // without declaration

    bool ReadOnly() const;                                      // a mark for callers; it stops nobody here
    void SetReadOnly(bool on) const;

    template<class Visitor> static void Members(Visitor &) {}

private:
    std::shared_ptr<XMLTree> tree_;
    XMLItem *item_ = nullptr;
    friend class TXMLNodeList;
    friend class TXMLItems;
};

template<class List> class XMLIterator {
public:
    XMLIterator(const List &list, int index) : list_(list), index_(index) {}
    auto operator*() const { return list_.Items(index_); }
    XMLIterator &operator++() { ++index_; return *this; }
    bool operator!=(const XMLIterator &other) const { return index_ != other.index_; }

private:
    const List &list_;
    int index_;
};

// All child nodes of an element, texts and comments included.
class TXMLNodeList {
public:
    explicit TXMLNodeList(const TXMLNode &host) : host_(host) {}
    int Count() const;
    TXMLNode Items(int index) const;
    TXMLNode Append(const TXMLNode &node) const;                // moves it here; from another document comes a copy, which is returned
    auto begin() const { return XMLIterator(*this, 0); }
    auto end() const { return XMLIterator(*this, Count()); }

private:
    TXMLNode host_;
};

// The children of one name. They need not stand together, and new ones come after all other children.
class TXMLItems {
public:
    TXMLItems(const TXMLNode &host, const QString &name) : host_(host), name_(name) {}
    int Count() const;
    TXMLNode Node(int index) const;
    TXMLNode Append() const;
    TXMLNode InsertAt(int index) const;                         // counts all child nodes of the host; -1 appends
    void Delete(int index) const;
    int Remove(const TXMLNode &item) const;                     // the item's former index, -1 when it is none of these
    void Clear() const;

private:
    TXMLNode host_;
    QString name_;
};

template<class Item> class TXMLList : public TXMLItems {
public:
    using TXMLItems::TXMLItems;
    Item Items(int index) const { return Node(index).template As<Item>(); }
    Item Add() const { return Append().template As<Item>(); }
    Item Insert(int index) const { return InsertAt(index).template As<Item>(); }
    auto begin() const { return XMLIterator(*this, 0); }
    auto end() const { return XMLIterator(*this, Count()); }
};
