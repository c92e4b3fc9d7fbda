#include "core/base/ansi.h"
#include "core/base/codepage.h"
#include "core/base/error.h"
#include "core/base/text.h"
#include <iconv.h>

namespace {
using CodePage = std::array<char16_t, 256>;

CodePage ReadCodePage(const QByteArray &name)
{
    const iconv_t converter = iconv_open("UTF-16LE", name.constData());
    if (converter == iconv_t(-1))
        throw ConvertError(QString("The code page '%1' is not known").arg(QString::fromLatin1(name)));
    CodePage page;
    for (int i = 0; i < 256; ++i) {
        char byte = char(i), *from = &byte, *to = reinterpret_cast<char *>(&page[i]);
        size_t fromSize = 1, toSize = sizeof page[i];
        if (iconv(converter, &from, &fromSize, &to, &toSize) == size_t(-1))
            page[i] = char16_t(i);      // bytes without a character stand for themselves
    }
    iconv_close(converter);
    return page;
}

CodePage &Current()
{
    static CodePage page = ReadCodePage(AnsiCodePageOf(QLocale::system().language()));
    return page;
}
}

QByteArray AnsiCodePageOf(QLocale::Language language)
{
    switch (language) {
    case QLocale::Latvian: case QLocale::Lithuanian: case QLocale::Estonian: return "WINDOWS-1257";
    default: return "WINDOWS-1252";
    }
}

void SetAnsiCodePage(const QByteArray &name)
{
    Current() = ReadCodePage(name);
}

static QByteArray Encode(const QString &text, const CodePage &page)
{
    QByteArray bytes;
    bytes.reserve(text.size());
    for (QChar c : text) {
        const auto found = c.unicode() < 128 ? page.begin() + c.unicode() : std::find(page.begin(), page.end(), c.unicode());
        if (found == page.end())
            throw ConvertError(QString("The character '%1' is not in the code page of this workstation").arg(c));
        bytes += char(found - page.begin());
    }
    return bytes;
}

static QString Decode(const QByteArray &bytes, const CodePage &page)
{
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [&](char byte) { return QChar(page[uchar(byte)]); });
    return text;
}

QByteArray ToAnsi(const QString &text) { return Encode(text, Current()); }
QByteArray ToAnsi(const QString &text, const QByteArray &codePage) { return Encode(text, ReadCodePage(codePage)); }
QByteArray NamesToAnsi(const QString &text)
{
    QString known;
    for (const QChar c : text.normalized(QString::NormalizationForm_C))
        known += c.isLetter() && std::ranges::find(Current(), c.unicode()) == Current().end() ? WithoutAccents(c) : QString(c);
    return ToAnsi(known);
}
QString FromAnsi(const QByteArray &bytes) { return Decode(bytes, Current()); }
QString FromAnsi(const QByteArray &bytes, const QByteArray &codePage) { return Decode(bytes, ReadCodePage(codePage)); }
