#include "formats/registers/zrkdata.h"

namespace {
// Writes the schema of register files from the types that read and write them. Children may come in any order and number, and
// values are plain texts: what this client itself writes, empty values and decimal commas included, must pass.
class Schema {
public:
    QByteArray text;

    template<class Type> void Register(const char *name)
    {
        text += QByteArray("<xs:element name=\"") + name + "\" type=\"" + Define<Type>() + "\"/>\n";
    }

private:
    struct Children {
        Schema &schema;
        QByteArray text;

        void Add(const char *name, const QByteArray &type) { text += QByteArray("<xs:element name=\"") + name + "\" type=\"" + type + "\"/>\n"; }
        template<class Getter, class Setter> void Value(const char *name, Getter, Setter) { Add(name, "xs:string"); }
        template<class Getter> void ValueList(const char *name, Getter) { Add(name, "xs:string"); }
        template<class Owner, class Type> void Element(const char *name, Type (Owner::*)() const) { Add(name, schema.Define<Type>()); }
        template<class Owner, class Type> void List(const char *name, TXMLList<Type> (Owner::*)() const) { Add(name, schema.Define<Type>()); }
    };

    template<class Type> QByteArray Define()
    {
        const QByteArray name = Type::TypeName().toLatin1();
        if (!defined_.contains(name)) {
            defined_.insert(name);
            Children children{*this, {}};
            Type::Members(children);
            text += "<xs:complexType name=\"" + name + "\"><xs:choice minOccurs=\"0\" maxOccurs=\"unbounded\">\n" + children.text
                + "</xs:choice></xs:complexType>\n";
        }
        return name;
    }

    QSet<QByteArray> defined_;
};

struct Registers {
    Schema &schema;
    template<class Owner, class Type> void List(const char *name, TXMLList<Type> (Owner::*)() const) { schema.Register<Type>(name); }
};
}

// main FILE
int main(int, char **argv)
{
    Schema schema;
    schema.text = "<xs:schema xmlns:xs=\"http://www.w3.org/2001/XMLSchema\">\n"
        "<xs:element name=\"ZRKData\"><xs:complexType><xs:choice minOccurs=\"0\" maxOccurs=\"unbounded\"><xs:element name=\"Data\"><xs:complexType>\n"
        "<xs:sequence><xs:any processContents=\"lax\" minOccurs=\"0\" maxOccurs=\"unbounded\"/></xs:sequence>\n"
        "</xs:complexType></xs:element></xs:choice></xs:complexType></xs:element>\n";
    Registers registers{schema};
    ZRKData::TXMLData::Members(registers);
    schema.text += "</xs:schema>\n";
    QFile file(QFile::decodeName(argv[1]));
    return file.open(QIODevice::WriteOnly) && file.write(schema.text) == schema.text.size() ? 0 : 1;
}
