#pragma once
#include "formats/xml/xmltype.h"

// Walks through every child that a document's types describe: first it fills them, then it reads each through its typed
// operation and writes back what it read.
class AllChildren {
public:
    int values = 0;
    QStringList wrong;

    template<class Type> void Fill(const Type &node, int depth = 0)
    {
        Filler visitor{*this, node, depth};
        Type::Members(visitor);
    }
    template<class Type> void Rewrite(const Type &node)
    {
        Rewriter visitor{*this, node};
        Type::Members(visitor);
    }

private:
    template<class Value> static Value Sample(const char *name)
    {
        if constexpr (std::is_same_v<Value, QString>)
            return QString("%1 < å & ,5").arg(name);
        else if constexpr (std::is_same_v<Value, bool>)
            return true;
        else
            return Value(-12.5);
    }
    template<class Value> void Compare(const char *name, const Value &value)
    {
        ++values;
        if (value != Sample<Value>(name))
            wrong << name;
    }

    template<class Type> struct Filler {
        AllChildren &all;
        Type node;
        int depth;

        template<class C, class V, class S> void Value(const char *name, V (C::*)() const, S set) { (node.*set)(Sample<V>(name)); }
        template<class C, class V, class S> void Attribute(const char *name, V (C::*)() const, S set) { (node.*set)(Sample<V>(name)); }
        template<class C, class V> void ValueList(const char *name, TXMLValueList<V> (C::*list)() const) { (node.*list)().Add(Sample<V>(name)); }
        template<class C, class T> void Element(const char *, T (C::*get)() const) { all.Fill((node.*get)(), depth + 1); }
        template<class C, class T> void List(const char *, TXMLList<T> (C::*list)() const)
        {
            if (depth < 9)          // folders hold folders
                all.Fill((node.*list)().Add(), depth + 1);
        }
    };
    template<class Type> struct Rewriter {
        AllChildren &all;
        Type node;

        template<class C, class V, class S> void Value(const char *name, V (C::*get)() const, S set)
        {
            const V value = (node.*get)();
            all.Compare(name, value);
            (node.*set)(value);
        }
        template<class C, class V, class S> void Attribute(const char *name, V (C::*get)() const, S set) { Value(name, get, set); }
        template<class C, class V> void ValueList(const char *name, TXMLValueList<V> (C::*get)() const)
        {
            const auto list = (node.*get)();
            const V value = list.Items(0);
            all.Compare(name, value);
            int place = 0;
            while (node.ChildNodes().Items(place) != list.Node(0))
                ++place;
            list.Delete(0);
            list.Insert(place, value);
        }
        template<class C, class T> void Element(const char *, T (C::*get)() const) { all.Rewrite((node.*get)()); }
        template<class C, class T> void List(const char *, TXMLList<T> (C::*list)() const)
        {
            for (const T &item : (node.*list)())
                all.Rewrite(item);
        }
    };
};
