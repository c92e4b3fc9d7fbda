#include "core/base/templatefile.h"
#include "core/base/resources.h"

namespace {
bool IsName(QChar c)
{
    return c.isLetterOrNumber() || c == '_' || c == '.';
}

class TemplateReader {
public:
    TemplateReader(const QByteArray &text, int depth = 0) : depth_(depth)
    {
        QStringDecoder utf8(QStringDecoder::Utf8);
        text_ = utf8(text);
        if (utf8.hasError())
            Fail();
    }

    TemplateObject ReadRoot()
    {
        SkipSeparators();
        if (!TakeWord(u"object"))
            Fail();
        TemplateObject root = ReadObject();
        SkipSeparators();
        if (at_ < text_.size())
            Fail();
        return root;
    }

    // Statements up to "end", or up to the end of an included file.
    void ReadBody(TemplateObject &object, bool included)
    {
        for (SkipSeparators(); !(included && at_ == text_.size()); SkipSeparators()) {
            if (!included && TakeWord(u"end"))
                return;
            if (TakeWord(u"object")) {
                object.objects.push_back(ReadObject());
            } else if (TakeWord(u"include")) {
                Include(Text(), object);
            } else {
                const QString name = Name();
                Skip();
                if (Take(u":="))
                    object.properties << std::pair(name, QVariant::fromValue(TemplateFormula{Formula()}));
                else if (Take(u"="))
                    object.properties << std::pair(name, Value());
                else
                    Fail();
            }
            Skip();
            if (at_ < text_.size() && text_[at_] != '\n' && text_[at_] != ';')
                Fail();
        }
    }

private:
    [[noreturn]] void Fail() const
    {
        throw TemplateError(QCoreApplication::translate("Template", "This is no template that can be read (line %1).").arg(text_.left(at_).count('\n') + 1));
    }

    void Skip()
    {
        while (at_ < text_.size() && text_[at_].isSpace() && text_[at_] != '\n')
            ++at_;
    }
    void SkipSeparators()
    {
        while (at_ < text_.size() && (text_[at_].isSpace() || text_[at_] == ';'))
            ++at_;
    }
    QStringView Rest() const { return QStringView(text_).mid(at_); }
    bool Take(QStringView mark)
    {
        if (!Rest().startsWith(mark))
            return false;
        at_ += mark.size();
        return true;
    }
    bool TakeWord(QStringView word)
    {
        const QStringView rest = Rest();
        return rest.startsWith(word) && (rest.size() == word.size() || !IsName(rest[word.size()])) && Take(word);
    }

    QString Name()
    {
        Skip();
        const qsizetype begin = at_;
        while (at_ < text_.size() && IsName(text_[at_]))
            ++at_;
        if (begin == at_ || text_[begin].isDigit() || text_[begin] == '.')
            Fail();
        return text_.mid(begin, at_ - begin);
    }

    TemplateObject ReadObject()
    {
        if (++depth_ > 50)
            Fail();
        TemplateObject object;
        object.name = Name();
        Skip();
        if (!Take(u":"))
            Fail();
        object.className = Name();
        ReadBody(object, false);
        --depth_;
        return object;
    }

    void Include(const QString &name, TemplateObject &object)
    {
        static const QRegularExpression plain("^\\w+$");        // a template from outside must not read other files
        QFile file(plain.match(name).hasMatch() ? ResourceFile("reports/parts/" + name + ".inc") : QString());
        if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly) || depth_ > 40)
            throw TemplateError(QCoreApplication::translate("Template", "The part \"%1\" of the template is missing.").arg(name));
        TemplateReader(file.readAll(), depth_ + 10).ReadBody(object, true);
    }

    QString Formula()
    {
        Skip();
        const qsizetype begin = at_;
        QChar quote;
        for (; at_ < text_.size() && text_[at_] != '\n' && (!quote.isNull() || text_[at_] != ';'); ++at_)
            if (text_[at_] == quote)
                quote = {};
            else if (quote.isNull() && (text_[at_] == '\'' || text_[at_] == '"'))
                quote = text_[at_];
        return text_.mid(begin, at_ - begin).trimmed();
    }

    QString Text()
    {
        Skip();
        QString text;
        const qsizetype begin = at_;
        while (at_ < text_.size()) {
            if (Take(u"'")) {
                while (true) {
                    if (at_ == text_.size() || text_[at_] == '\n')
                        Fail();
                    if (text_[at_] == '\'' && (++at_ == text_.size() || text_[at_] != '\''))
                        break;
                    text += text_[at_++];
                }
            } else if (Take(u"#")) {
                text += QChar(int(Number()));
            } else {
                break;
            }
        }
        if (begin == at_)
            Fail();
        return text;
    }

    double Number()
    {
        const qsizetype begin = at_;
        while (at_ < text_.size() && (text_[at_].isDigit() || text_[at_] == '-' || text_[at_] == '.'))
            ++at_;
        bool valid = false;
        const double number = text_.mid(begin, at_ - begin).toDouble(&valid);
        if (!valid)
            Fail();
        return number;
    }

    QVariant Value()
    {
        Skip();
        if (at_ == text_.size())
            Fail();
        const QChar c = text_[at_];
        if (c == '\'' || c == '#')
            return Text();
        if (c.isDigit() || c == '-')
            return Number();
        if (Take(u"$")) {
            const qsizetype begin = at_;
            while (at_ < text_.size() && IsName(text_[at_]))
                ++at_;
            bool valid = false;
            const uint number = text_.mid(begin, at_ - begin).toUInt(&valid, 16);
            if (!valid)
                Fail();
            return number;
        }
        if (Take(u"{")) {
            const qsizetype end = text_.indexOf('}', at_);
            if (end < 0)
                Fail();
            const QByteArray base64 = text_.mid(at_, end - at_).simplified().remove(' ').toLatin1();
            const auto bytes = QByteArray::fromBase64Encoding(base64, QByteArray::AbortOnBase64DecodingErrors);
            if (!bytes)
                Fail();
            at_ = end + 1;
            return *bytes;
        }
        if (Take(u"[")) {
            QVariantList values;
            for (SkipSeparators(); !Take(u"]"); SkipSeparators()) {
                if (!values.isEmpty() && !Take(u","))
                    Fail();
                SkipSeparators();
                if (Rest().startsWith(u"["))
                    Fail();
                values << Value();
            }
            return values;
        }
        if (TakeWord(u"True"))
            return true;
        if (TakeWord(u"False"))
            return false;
        return QVariant::fromValue(TemplateWord{Name()});
    }

    QString text_;
    qsizetype at_ = 0;
    int depth_;
};

QString TextValue(const QString &text)
{
    QString result;
    bool open = false;
    const auto quote = [&](bool on) {
        if (open != on)
            result += '\'';
        open = on;
    };
    for (const QChar c : text) {
        quote(c >= ' ');
        result += c < ' ' ? '#' + QString::number(c.unicode()) : c == '\'' ? QString("''") : QString(c);
    }
    quote(false);
    return result.isEmpty() ? "''" : result;
}

QString ValueText(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Double:
        return QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest);
    case QMetaType::UInt:
        return QString("$%1").arg(value.toUInt(), 8, 16, QChar('0')).toUpper();
    case QMetaType::Bool:
        return value.toBool() ? "True" : "False";
    case QMetaType::QString:
        return TextValue(value.toString());
    case QMetaType::QByteArray:
        return '{' + QString::fromLatin1(value.toByteArray().toBase64()) + '}';
    case QMetaType::QVariantList: {
        QStringList texts;
        for (const QVariant &one : value.toList())
            texts << ValueText(one);
        return '[' + texts.join(", ") + ']';
    }
    default:
        return value.value<TemplateWord>().text;
    }
}

// Signs that would end the formula too early become blanks. A text without closing quote reaches to the end of the line.
QString FormulaText(const TemplateFormula &formula)
{
    QString text = formula.text.trimmed().replace('\n', ' ');
    QChar quote;
    for (QChar &c : text)
        if (c == quote)
            quote = {};
        else if (quote.isNull() && (c == '\'' || c == '"'))
            quote = c;
        else if (quote.isNull() && c == ';')
            c = ' ';
    return quote.isNull() ? text : text + '\n';
}

void Write(const TemplateObject &object, const QString &indent, QString &text)
{
    QStringList properties;
    for (const auto &[name, value] : object.properties)
        if (value.metaType() == QMetaType::fromType<TemplateFormula>())
            properties << name + " := " + FormulaText(value.value<TemplateFormula>());
        else
            properties << name + " = " + ValueText(value);
    const QString head = indent + "object " + object.name + ": " + object.className, all = properties.join("; ");
    if (object.objects.empty()) {
        text += head + (all.isEmpty() ? QString() : "; " + all) + "; end\n";
        return;
    }
    text += head + '\n' + (all.isEmpty() ? QString() : indent + "  " + all + '\n');
    for (const TemplateObject &child : object.objects)
        Write(child, indent + "  ", text);
    text += indent + "end\n";
}
}

QVariant TemplateObject::Value(QStringView property) const
{
    const auto found = std::find_if(properties.rbegin(), properties.rend(), [&](const auto &one) { return one.first == property; });
    return found == properties.rend() ? QVariant() : found->second;
}

TemplateObject ReadTemplate(const QByteArray &text)
{
    return TemplateReader(text).ReadRoot();
}

QByteArray WriteTemplate(const TemplateObject &object)
{
    QString text;
    Write(object, {}, text);
    return text.toUtf8();
}
