#include "reports/component.h"

namespace {
QList<int> Widths(const char *digits)
{
    QList<int> widths;
    for (; *digits; ++digits)
        widths << *digits - '0';
    return widths;
}

// Each character has three wide elements of nine; a narrow gap follows it.
QList<int> Code39(const QString &text)
{
    static constexpr char characters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%*";
    static constexpr const char *patterns[] = {
        "111331311", "311311113", "113311113", "313311111", "111331113", "311331111", "113331111", "111311313", "311311311", "113311311", "311113113",
        "113113113", "313113111", "111133113", "311133111", "113133111", "111113313", "311113311", "113113311", "111133311", "311111133", "113111133",
        "313111131", "111131133", "311131131", "113131131", "111111333", "311111331", "113111331", "111131331", "331111113", "133111113", "333111111",
        "131131113", "331131111", "133131111", "131111313", "331111311", "133111311", "131313111", "131311131", "131113131", "111313131", "131131311"};
    QList<int> bars;
    for (const QChar c : '*' + text.toUpper() + '*') {
        const char *found = c.unicode() < 128 && c.unicode() ? std::strchr(characters, c.toLatin1()) : nullptr;
        if (!found)
            return {};
        if (!bars.isEmpty())
            bars << 1;
        bars += Widths(patterns[found - characters]);
    }
    return text.contains('*') ? QList<int>() : bars;
}

// Character set B: everything that a keyboard without accents writes.
QList<int> Code128(const QString &text)
{
    static constexpr const char *patterns[] = {
        "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212", "221213", "221312", "231212", "112232", "122132", "122231",
        "113222", "123122", "123221", "223211", "221132", "221231", "213212", "223112", "312131", "311222", "321122", "321221", "312212", "322112", "322211",
        "212123", "212321", "232121", "111323", "131123", "131321", "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331", "132131",
        "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131", "311123", "311321", "331121", "312113", "312311", "332111",
        "314111", "221411", "431111", "111224", "111422", "121124", "121421", "141122", "141221", "112214", "112412", "122114", "122411", "142112", "142211",
        "241211", "221114", "413111", "241112", "134111", "111242", "121142", "121241", "114212", "124112", "124211", "411212", "421112", "421211", "212141",
        "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311", "113141", "114131", "311141", "411131"};
    int check = 104;            // begins with set B
    QList<int> bars = Widths("211214");
    for (int i = 0; i < text.size(); ++i) {
        const int value = text[i].unicode() - 32;
        if (value < 0 || value > 94)
            return {};
        bars += Widths(patterns[value]);
        check += value * (i + 1);
    }
    return text.isEmpty() ? QList<int>() : bars + Widths(patterns[check % 103]) + Widths("2331112");
}

QList<int> EAN13(const QString &text)
{
    static const QRegularExpression digits("^\\d{12,13}$");
    if (!digits.match(text).hasMatch())
        return {};
    static constexpr const char *left[] = {"3211", "2221", "2122", "1411", "1132", "1231", "1114", "1312", "1213", "3112"};
    static constexpr const char *parities[] = {"LLLLLL", "LLGLGG", "LLGGLG", "LLGGGL", "LGLLGG", "LGGLLG", "LGGGLL", "LGLGLG", "LGLGGL", "LGGLGL"};
    QList<int> code;
    int sum = 0;
    for (int i = 0; i < 12; ++i) {
        code << text[i].digitValue();
        sum += code[i] * (i % 2 ? 3 : 1);
    }
    code << (10 - sum % 10) % 10;
    if (text.size() == 13 && text[12].digitValue() != code[12])
        return {};
    QList<int> bars = Widths("111");
    for (int i = 1; i <= 12; ++i) {
        QList<int> digit = Widths(left[code[i]]);
        if (i <= 6 && parities[code[0]][i - 1] == 'G')
            std::ranges::reverse(digit);
        if (i == 7)
            bars += Widths("11111");
        bars += digit;
    }
    return bars + Widths("111");
}
}

QList<int> BarCodeBars(TppCustomBarCode::Code code, const QString &text)
{
    return code == TppCustomBarCode::bcCode39 ? Code39(text) : code == TppCustomBarCode::bcCode128 ? Code128(text) : EAN13(text);
}
