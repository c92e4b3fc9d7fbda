#pragma once
#include "formats/xml/xmlnode.h"
#include "formats/xml/xmlvalue.h"

// An element type is described once, a line for each child; reading, writing, schema and tests come from that:
//
//     #define ANALYSIS(M)                     \
//         M(Text, Analysis)                   \
//         M(Integer, Count)                   \
//         M(Element, Unit, TXMLUnit)          \
//         M(List, Comment, TXMLComment)
//     XML_TYPE(TXMLAnalysis, TXMLNode, ANALYSIS)
//
// gives Analysis() and SetAnalysis(), Count() and SetCount(), Unit() and a Comment() with Add and Items. Reading creates what is
// absent; HasChild asks. A type that extends another names it in place of TXMLNode. An element that is itself a list has the
// line M(Items, name, type), or M(TextItems, name) for plain texts; its type has Count, Add and the other list operations.
//
// Kinds: Text, Integer, Small (16 bits), Byte (8 bits), Boolean, Double, Single; the same with Attribute behind it, such as
// M(TextAttribute, Type); Element and List with a type; TextList and IntegerList, whose items are plain values.
// An element's own text beside its attributes is NodeText().
#define XML_TYPE(Type, Base, MEMBERS)                                                               \
    class Type : public Base {                                                                      \
    public:                                                                                         \
        using Base::Base;                                                                           \
        MEMBERS(XML_MEMBER_)                                                                        \
        template<class Visitor> static void Members(Visitor &visit)                                 \
        {                                                                                           \
            using Self = Type;                                                                      \
            Base::Members(visit);                                                                   \
            MEMBERS(XML_VISIT_)                                                                     \
        }                                                                                           \
        static QString TypeName() { return QStringLiteral(#Type); }                                 \
    };                                                                                              \
    using Type##List = TXMLList<Type>;

#define XML_MEMBER_(Kind, ...) XML_##Kind(__VA_ARGS__)
#define XML_VISIT_(Kind, ...) XML_VISIT_##Kind(__VA_ARGS__)

#define XML_LEAF(Value, Name)                                                                       \
    Value Name() const { return XMLValue<Value>(TXMLNode::Child(QStringLiteral(#Name)).NodeText()); } \
    void Set##Name(const Value &value) const { TXMLNode::Child(QStringLiteral(#Name)).SetNodeText(XMLText(value)); }
#define XML_Text(Name) XML_LEAF(QString, Name)
#define XML_Integer(Name) XML_LEAF(int, Name)
#define XML_Small(Name) XML_LEAF(qint16, Name)
#define XML_Byte(Name) XML_LEAF(qint8, Name)
#define XML_Boolean(Name) XML_LEAF(bool, Name)
#define XML_Double(Name) XML_LEAF(double, Name)
#define XML_Single(Name) XML_LEAF(float, Name)

#define XML_ATTRIBUTE(Value, Name)                                                                  \
    Value Name() const { return XMLValue<Value>(TXMLNode::Attribute(QStringLiteral(#Name))); }      \
    void Set##Name(const Value &value) const { TXMLNode::SetAttribute(QStringLiteral(#Name), XMLText(value)); }
#define XML_TextAttribute(Name) XML_ATTRIBUTE(QString, Name)
#define XML_IntegerAttribute(Name) XML_ATTRIBUTE(int, Name)
#define XML_SmallAttribute(Name) XML_ATTRIBUTE(qint16, Name)
#define XML_ByteAttribute(Name) XML_ATTRIBUTE(qint8, Name)
#define XML_BooleanAttribute(Name) XML_ATTRIBUTE(bool, Name)
#define XML_DoubleAttribute(Name) XML_ATTRIBUTE(double, Name)
#define XML_SingleAttribute(Name) XML_ATTRIBUTE(float, Name)

#define XML_Element(Name, Type) \
    Type Name() const { return TXMLNode::Child(QStringLiteral(#Name)).template As<Type>(); }
#define XML_List(Name, Type) \
    TXMLList<Type> Name() const { return TXMLList<Type>(*this, QStringLiteral(#Name)); }
#define XML_TextList(Name) \
    TXMLString_List Name() const { return TXMLString_List(*this, QStringLiteral(#Name)); }
#define XML_IntegerList(Name) \
    TXMLIntList Name() const { return TXMLIntList(*this, QStringLiteral(#Name)); }

#define XML_Items(Name, Type)                                                                       \
    TXMLList<Type> AsList() const { return TXMLList<Type>(*this, QStringLiteral(#Name)); }          \
    int Count() const { return AsList().Count(); }                                                  \
    Type Items(int index) const { return AsList().Items(index); }                                   \
    Type Name(int index) const { return AsList().Items(index); }                                    \
    Type Add() const { return AsList().Add(); }                                                     \
    Type Insert(int index) const { return AsList().Insert(index); }                                 \
    void Delete(int index) const { AsList().Delete(index); }                                        \
    int Remove(const TXMLNode &item) const { return AsList().Remove(item); }                        \
    void Clear() const { AsList().Clear(); }

#define XML_TextItems(Name)                                                                         \
    TXMLString_List AsList() const { return TXMLString_List(*this, QStringLiteral(#Name)); }        \
    int Count() const { return AsList().Count(); }                                                  \
    QString Name(int index) const { return AsList().Items(index); }                                 \
    void Add(const QString &text) const { AsList().Add(text); }                                     \
    void Insert(int index, const QString &text) const { AsList().Insert(index, text); }             \
    void Delete(int index) const { AsList().Delete(index); }                                        \
    int Remove(const TXMLNode &item) const { return AsList().Remove(item); }                        \
    void Clear() const { AsList().Clear(); }

// What Members() tells a visitor of each child.
#define XML_VISIT_LEAF(Name) visit.Value(#Name, &Self::Name, &Self::Set##Name);
#define XML_VISIT_Text(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Integer(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Small(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Byte(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Boolean(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Double(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_Single(Name) XML_VISIT_LEAF(Name)
#define XML_VISIT_ATTRIBUTE(Name) visit.Attribute(#Name, &Self::Name, &Self::Set##Name);
#define XML_VISIT_TextAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_IntegerAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_SmallAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_ByteAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_BooleanAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_DoubleAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_SingleAttribute(Name) XML_VISIT_ATTRIBUTE(Name)
#define XML_VISIT_Element(Name, Type) visit.Element(#Name, &Self::Name);
#define XML_VISIT_List(Name, Type) visit.List(#Name, &Self::Name);
#define XML_VISIT_TextList(Name) visit.ValueList(#Name, &Self::Name);
#define XML_VISIT_IntegerList(Name) visit.ValueList(#Name, &Self::Name);
#define XML_VISIT_Items(Name, Type) visit.List(#Name, &Self::AsList);
#define XML_VISIT_TextItems(Name) visit.ValueList(#Name, &Self::AsList);

// The children of one name whose whole content is a value.
template<class Value> class TXMLValueList : public TXMLItems {
public:
    using TXMLItems::TXMLItems;
    Value Items(int index) const
    {
        const QString text = Node(index).NodeText();
        if (text.isEmpty())
            RefuseEmptyXML(std::is_same_v<Value, int> ? "Integer" : "OleStr");
        return XMLValue<Value>(text);
    }
    void Add(const Value &value) const { Append().SetNodeText(XMLText(value)); }
    void Insert(int index, const Value &value) const { InsertAt(index).SetNodeText(XMLText(value)); }
    auto begin() const { return XMLIterator(*this, 0); }
    auto end() const { return XMLIterator(*this, Count()); }
};
using TXMLString_List = TXMLValueList<QString>;
using TXMLIntList = TXMLValueList<int>;

// A new document with an empty root.
template<class Root> Root NewXMLRoot(const QString &name)
{
    return TXMLDocument().CreateDocumentElement(name).As<Root>();
}

// The root of a loaded document; an empty document gets one. Fails when the root has another name.
TXMLNode FindXMLRoot(const TXMLDocument &document, const QString &name);
template<class Root> Root GetXMLRoot(const TXMLDocument &document, const QString &name)
{
    return FindXMLRoot(document, name).As<Root>();
}
