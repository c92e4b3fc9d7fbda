#include "modules/prescriptions/dosagecode.h"

namespace {
bool IsFraction(QChar c) { return c >= u'¼' && c <= u'¾'; }
bool IsNumber(QChar c) { return (c >= '0' && c <= '9') || IsFraction(c); }

QString Mask(QString text)
{
    std::ranges::replace_if(text, IsNumber, QChar('#'));
    return text;
}

// The matching "]", or -1.
qsizetype EndOfGroup(const QString &text, qsizetype begin)
{
    for (qsizetype i = begin, depth = 0; i < text.size(); ++i)
        if (depth += (text[i] == '[') - (text[i] == ']'); !depth)
            return i;
    return -1;
}

// The whole number counts, not its first digit: "½" and "0,5" are doses to take.
bool BeginsAboveZero(QStringView text)
{
    const auto first = std::ranges::find_if(text, [](QChar c) { return c != '0' && c != ',' && c != '.'; });
    return first != text.end() && IsNumber(*first);
}

bool IsSeveral(const QString &word)
{
    return std::ranges::all_of(word, IsNumber) && word.left(std::ranges::find_if(word, IsFraction) - word.begin()).toDouble() > 1;
}
}

TZVDosCode::TZVDosCode(const QString &singular, const QString &plural, const QString &code, const QString &shortDosage, const QString &maskText)
    : singular_(singular), plural_(plural), code_(code), shortDosage_(shortDosage.trimmed()), maskText_(maskText)
{
}

TZVDosCode TZVDosCode::CreateWithDataSet(const QString &singular, const QString &plural, const QString &code, const Recordset &dosageCodes)
{
    TZVDosCode made(singular, plural, code, {}, {});
    made.dosageCodes_ = dosageCodes;
    return made;
}

QString TZVDosCode::GetDosageText() const
{
    if (singular_.isEmpty() || plural_.isEmpty())
        return tr("Preparation form missing...");
    if (!dosageCodes_.IsOpen())
        return Mask(code_) == Mask(shortDosage_) ? Expand(maskText_) : QString();
    Recordset codes = dosageCodes_;
    for (codes.First(); !codes.Eof(); codes.Next())
        if (Mask(codes.Text("ShortDosage").trimmed()) == Mask(code_))
            return Expand(codes.Text("MaskText"));
    return {};
}

QString TZVDosCode::Expand(const QString &maskText) const
{
    QString filled = maskText;
    for (const QChar c : code_)
        if (const qsizetype place = filled.indexOf('#'); place >= 0 && IsNumber(c))
            filled[place] = c;

    QString kept;
    for (qsizetype i = 0; i < maskText.size(); ++i) {
        const qsizetype end = maskText[i] == '[' ? EndOfGroup(maskText, i) : -1;
        if (end < 0) {
            kept += filled[i];
            continue;
        }
        if (const qsizetype number = maskText.indexOf('#', i); number < 0 || number > end)
            kept += filled.mid(i, end - i + 1);
        else if (BeginsAboveZero(QStringView(filled).mid(number)))
            kept += filled.mid(i + 1, end - i - 1);
        i = end;
    }

    QString text;
    bool several = false;
    for (const QString &word : kept.split(' ')) {
        several |= IsSeveral(word);
        text += (word != "<form>" ? word : std::exchange(several, false) ? plural_ : singular_) + ' ';
    }
    return text.trimmed().isEmpty() ? QString() : text;         // "0+0+0" is no dose
}
