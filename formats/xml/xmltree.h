#pragma once
#include "formats/xml/xmlnode.h"

// What the handles stand on; only formats/xml itself includes this.
struct XMLItem {
    enum Kind : quint8 { Document, Element, Text, CData, Comment, Instruction };
    using Index = std::vector<std::pair<QString, std::vector<XMLItem *>>>;

    Kind kind = Element;
    bool readOnly = false;
    QString value;                                              // an element's name, else the text
    std::unique_ptr<QList<std::pair<QString, QString>>> attributes;
    std::unique_ptr<Index> index;                               // children by name, so that walking by number needs no search each time
    XMLItem *parent = nullptr, *first = nullptr, *last = nullptr, *previous = nullptr, *next = nullptr;

    bool IsNamed(QStringView name) const
    {
        return kind == Element && value.endsWith(name)
            && (value.size() == name.size() || value.at(value.size() - name.size() - 1) == ':');
    }
    const std::vector<XMLItem *> &Children(const QString &name);        // an empty name stands for all
    void Insert(XMLItem *item, XMLItem *before);                        // nullptr: as the last
    void Remove(XMLItem *item);
};

struct XMLTree {
    // Items are given back with the document only: a handle to a removed one must stay safe.
    std::deque<XMLItem> items;
    XMLItem top{.kind = XMLItem::Document};
    QString version, encoding, standalone;

    XMLItem *New(XMLItem::Kind kind, const QString &value);
    XMLItem *Copy(const XMLItem *from, bool deep);
};

QString WriteXML(const XMLItem *item);
