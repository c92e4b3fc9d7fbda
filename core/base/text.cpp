#include "core/base/text.h"
#include "core/base/error.h"

QString GetToken(const QString &text, int n, QChar separator, const QString &standard)
{
    const QString field = n < 1 ? QString() : text.section(separator, n - 1, n - 1);
    return field.isEmpty() ? standard : field;
}

QString DeleteToken(const QString &text, int n, QChar separator)
{
    QStringList fields = text.split(separator);
    if (n < 1 || n > fields.size())
        return text;
    fields.removeAt(n - 1);
    return fields.join(separator);
}

int CountTokens(const QString &text, QChar separator)
{
    return text.isEmpty() ? 0 : int(text.count(separator)) + 1;
}

int GetIndexFromItemName(const QString &name)
{
    static const QRegularExpression index("\\[(\\d+)\\]$");
    const auto match = index.match(name);
    return match.hasMatch() ? match.captured(1).toInt() : -1;
}

QString ReplaceLineBreaks(const QString &text, const QString &replacement)
{
    QString result = text;
    return result.remove('\n').replace('\r', replacement);
}

QString NormalizeLineBreaks(const QString &text)
{
    QString result = text;
    result.replace("\r\n", "\n").replace('\r', '\n');
    if (result.endsWith('\n'))
        result.chop(1);
    return result.replace('\n', "\r\n");
}

QString EscapeXML(const QString &text)
{
    return text.toHtmlEscaped();
}

QString WithoutAccents(const QString &text)
{
    static const QRegularExpression accents("\\p{M}");
    static const QString strokes = "ÆæØøŁłĐđ", plain = "AaOoLlDd";
    QString letters = text.normalized(QString::NormalizationForm_D).remove(accents);
    for (QChar &letter : letters)
        if (const qsizetype place = strokes.indexOf(letter); place >= 0)
            letter = plain[place];
    return letters;
}

int ExtractLeadingNumber(const QString &text)
{
    static const QRegularExpression digits("[0-9]+");
    return digits.match(text).captured().toInt();
}

QString FormatByteSize(qint64 bytes)
{
    static constexpr const char *units[] = {"B", "KB", "MB", "GB"};
    double size = double(bytes);
    int unit = 0;
    for (; size >= 1024 && unit < 3; unit++)
        size /= 1024;
    const QLocale locale;
    const QString one = locale.toString(size, 'f', 1);
    const bool whole = one.endsWith('0');
    return (whole ? locale.toString(size, 'f', 0) : one) + ' ' + units[unit];
}

int CheckDigitMod10(const QString &digits)
{
    int sum = 0, weight = 2;
    for (qsizetype i = digits.size() - 1; i >= 0; i--, weight = 3 - weight) {
        const int product = digits[i].digitValue() * weight;
        sum += product > 9 ? product - 9 : product;
    }
    while (sum > 10)
        sum -= 10;
    return 10 - sum;
}

bool IsGUIDString(const QString &text)
{
    static const QRegularExpression guid("^\\{[0-9A-Fa-f]{8}(-[0-9A-Fa-f]{4}){3}-[0-9A-Fa-f]{12}\\}\\z");
    return guid.match(text).hasMatch();
}

QString CreateUniqueName(const QString &prefix)
{
    QString name = prefix + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    return name.replace('-', '_');
}

QString GetLocaleLanguageAbbrev()
{
    // Qt 6.4 has no function for codes of three letters. These are the languages of the client.
    static const QHash<QLocale::Language, QString> letters{{QLocale::Swedish, "SWE"}, {QLocale::Danish, "DAN"},
        {QLocale::Latvian, "LAV"}, {QLocale::NorwegianBokmal, "NOR"}, {QLocale::Finnish, "FIN"}, {QLocale::German, "DEU"},
        {QLocale::Lithuanian, "LIT"}, {QLocale::Estonian, "EST"}, {QLocale::Russian, "RUS"}};
    return letters.value(QLocale::system().language(), "ENG");
}

QString Base64EncodeAnsi(const QByteArray &bytes)
{
    return QString::fromLatin1(bytes.toBase64());
}

QByteArray Base64DecodeAnsi(const QByteArray &text)
{
    QByteArray letters;
    letters.reserve(text.size());
    for (const char c : text)
        if (c != '\r' && c != '\n' && c != ' ' && c != '\t')
            letters += c;
    const auto result = QByteArray::fromBase64Encoding(letters, QByteArray::AbortOnBase64DecodingErrors);
    if (!result)
        throw ConvertError(QCoreApplication::translate("Text", "The text is not valid Base64."));
    return *result;
}

void Base64DecodeStream(QIODevice &source, QIODevice &target)
{
    constexpr qint64 block = 12288;
    QByteArray rest;
    for (;;) {
        const QByteArray read = source.read(block);
        for (const char c : read)
            if (c != '\r' && c != '\n' && c != ' ' && c != '\t')
                rest += c;
        // Line breaks shift the groups of four letters: what is left over belongs to the next block.
        const qsizetype whole = read.isEmpty() ? rest.size() : rest.size() / 4 * 4;
        const QByteArray bytes = Base64DecodeAnsi(rest.left(whole));
        if (target.write(bytes) != bytes.size())
            throw Error(target.errorString());
        rest.remove(0, whole);
        if (read.isEmpty())
            return;
    }
}
