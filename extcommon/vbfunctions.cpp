#include "core/base/ansi.h"
#include "core/base/msgdialogs.h"
#include "core/base/numbertext.h"
#include "extcommon/vbvalues.h"

namespace {
using Arguments = const QVariantList &;
constexpr int any = 1000;

constexpr int longest = 1'000'000;      // of a text that is made of one sign

[[noreturn]] void Refuse() { throw ScriptError(ScriptError::InvalidCall); }
int Count(Arguments a, int index, int standard) { return VBArgumentIn(a, index, standard, std::numeric_limits<int>::min()); }
Qt::CaseSensitivity Case(Arguments a, int index) { return VBArgumentIn(a, index, 0, 0, 1) ? Qt::CaseInsensitive : Qt::CaseSensitive; }
QString FirstSign(const QVariant &text) { return VBText(text).isEmpty() ? (Refuse(), QString()) : VBText(text).left(1); }
QString Chr(Arguments a, int index) { return FromAnsi(QByteArray(1, char(VBArgumentIn(a, index, 0, 0, 255)))); }
VBArray Array(const QVariant &value) { return VBIs<VBArray>(value) ? value.value<VBArray>() : throw ScriptError(ScriptError::TypeMismatch); }
double Finite(double number) { return std::isfinite(number) ? number : (Refuse(), 0); }

int Within(const QVariant &value, int least, int most)
{
    const int number = VBInteger(value);
    return number < least || number > most ? throw ScriptError(ScriptError::Overflow) : number;
}

bool Is(const std::function<void()> &conversion)
{
    try {
        conversion();
        return true;
    } catch (const std::exception &) {
        return false;
    }
}

std::pair<QString, int> TypeOf(const QVariant &value)
{
    static const QHash<int, std::pair<QString, int>> types{
        {QMetaType::UnknownType, {"Empty", 0}}, {QMetaType::Nullptr, {"Null", 1}}, {QMetaType::Int, {"Long", 3}}, {QMetaType::Double, {"Double", 5}},
        {QMetaType::fromType<DateTime>().id(), {"Date", 7}}, {QMetaType::QString, {"String", 8}}, {QMetaType::Bool, {"Boolean", 11}},
        {QMetaType::fromType<VBArray>().id(), {"Variant()", 8204}}};
    return types.value(value.typeId(), {"Object", 9});
}

// At most that many parts, the last of them with the rest; -1: all.
QStringList Parts(const QString &text, const QString &between, int most, Qt::CaseSensitivity how)
{
    QStringList parts;
    qsizetype from = 0;
    for (qsizetype to; !between.isEmpty() && parts.size() + 1 != most && (to = text.indexOf(between, from, how)) >= 0; from = to + between.size())
        parts << text.mid(from, to - from);
    return parts << text.mid(from);
}

QVariant Split(Arguments a)
{
    const int most = VBArgumentIn(a, 2, -1, -1);
    const QStringList parts = VBText(a[0]).isEmpty() || !most ? QStringList() : Parts(VBText(a[0]), a.size() > 1 ? VBText(a[1]) : " ", most, Case(a, 3));
    return QVariant::fromValue(VBArray::Of(QVariantList(parts.begin(), parts.end())));
}

QVariant Replace(Arguments a)
{
    const int most = VBArgumentIn(a, 4, -1, -1, std::numeric_limits<int>::max() - 1);
    return Parts(VBText(a[0]).mid(VBArgumentIn(a, 3, 1, 1) - 1), VBText(a[1]), most < 0 ? -1 : most + 1, Case(a, 5)).join(VBText(a[2]));
}

QVariant Filter(Arguments a)
{
    QVariantList kept;
    for (const QVariant &item : Array(a[0]).items)
        if (VBText(item).contains(VBText(a[1]), Case(a, 3)) == (a.size() < 3 || VBTruth(a[2])))
            kept << VBText(item);
    return QVariant::fromValue(VBArray::Of(kept));
}

// Behind the decimals: a zero before the decimal sign, parentheses for a minus, groups of digits. Each is true, false or -2, as usual.
QVariant FormatNumber(Arguments a)
{
    const auto wanted = [&](int index, bool usual) { return Count(a, index, -2) == -2 ? usual : Count(a, index, -2) != 0; };
    const int decimals = VBArgumentIn(a, 1, -1, -1, 255) < 0 ? 2 : Count(a, 1, 2);
    QString text = PlainNumber(std::abs(VBNumber(a[0])), decimals);
    if (wanted(4, true))
        text = Grouped(text);
    const bool isNegative = VBNumber(a[0]) < 0 && text.contains(QRegularExpression("[1-9]"));
    if (!wanted(2, true) && text.startsWith('0') && text.size() > 1)
        text.remove(0, 1);
    return !isNegative ? text : wanted(3, false) ? '(' + text + ')' : '-' + text;
}

QVariant MsgBox(Arguments a)
{
    constexpr TMsgDlgButtons buttons[] = {mbOK, mbOK | mbCancel, mbAbort | mbRetry, mbYes | mbNo | mbCancel, mbYes | mbNo, mbRetry | mbCancel};
    const int wanted = Count(a, 1, 0) & 7;
    return int(MessageDlgCaption(a.size() > 2 ? VBText(a[2]) : QString(), VBText(a[0]), mtInformation, buttons[wanted > 5 ? 0 : wanted], HelpContext(),
                                 wanted < 2 ? mbOK : wanted == 3 || wanted == 4 ? mbYes : mbRetry));
}

QVariant InputBox(Arguments a)
{
    return QInputDialog::getText(nullptr, a.size() > 1 ? VBText(a[1]) : QString(), VBText(a[0]), QLineEdit::Normal, a.size() > 2 ? VBText(a[2]) : QString());
}

double RoundHalfEven(double number, int digits)
{
    const double scale = std::pow(10.0, digits);
    return std::nearbyint(number * scale) / scale;
}

VBFunctions MakeFunctions()
{
    VBFunctions all;
    const auto add = [&](const char *name, int least, int most, auto run) { all[name] = {least, most, run}; };
    const auto constant = [&](const char *name, const QVariant &value) { all[name] = {0, 0, [value](Arguments) { return value; }}; };

    constant("true", true);
    constant("false", false);
    constant("empty", QVariant());
    constant("null", vbNull);
    constant("nothing", QVariant::fromValue(VBObjectPtr()));
    for (const auto &[name, text] : {std::pair("vbcr", "\r"), {"vblf", "\n"}, {"vbcrlf", "\r\n"}, {"vbnewline", "\r\n"}, {"vbtab", "\t"}, {"vbnullstring", ""}})
        constant(name, QString(text));
    for (const auto &[name, number] : {std::pair("vbbinarycompare", 0), {"vbtextcompare", 1}, {"vbokonly", 0}, {"vbokcancel", 1},
                                       {"vbyesnocancel", 3}, {"vbyesno", 4},
                                       {"vbok", 1}, {"vbcancel", 2}, {"vbyes", 6}, {"vbno", 7}, {"vbcritical", 16}, {"vbquestion", 32},
                                       {"vbexclamation", 48}, {"vbinformation", 64},
                                       {"vbsunday", 1}, {"vbmonday", 2}, {"vbtuesday", 3}, {"vbwednesday", 4}, {"vbthursday", 5},
                                       {"vbfriday", 6}, {"vbsaturday", 7},
                                       {"vbusesystem", 0}, {"vbusesystemdayofweek", 0}, {"vbfirstjan1", 1}, {"vbfirstfourdays", 2}, {"vbfirstfullweek", 3},
                                       {"vbgeneraldate", 0}, {"vblongdate", 1}, {"vbshortdate", 2}, {"vblongtime", 3}, {"vbshorttime", 4},
                                       {"vbtrue", -1}, {"vbfalse", 0}, {"vbusedefault", -2}, {"vbobjecterror", -2147221504},
                                       {"vbempty", 0}, {"vbnull", 1}, {"vbinteger", 2}, {"vblong", 3}, {"vbsingle", 4}, {"vbdouble", 5},
                                       {"vbcurrency", 6}, {"vbdate", 7},
                                       {"vbstring", 8}, {"vbobject", 9}, {"vbboolean", 11}, {"vbvariant", 12}, {"vbarray", 8192}})
        constant(name, number);

    // Texts
    add("len", 1, 1, [](Arguments a) { return int(VBText(a[0]).size()); });
    add("left", 2, 2, [](Arguments a) { return VBText(a[0]).left(VBArgumentIn(a, 1, 0, 0)); });
    add("right", 2, 2, [](Arguments a) { return VBText(a[0]).right(VBArgumentIn(a, 1, 0, 0)); });
    add("mid", 2, 3, [](Arguments a) { return VBText(a[0]).mid(VBArgumentIn(a, 1, 0, 1) - 1, a.size() > 2 ? VBArgumentIn(a, 2, 0, 0) : -1); });
    add("trim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression("^ +| +$")); });
    add("ltrim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression("^ +")); });
    add("rtrim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression(" +$")); });
    add("ucase", 1, 1, [](Arguments a) { return VBText(a[0]).toUpper(); });
    add("lcase", 1, 1, [](Arguments a) { return VBText(a[0]).toLower(); });
    add("space", 1, 1, [](Arguments a) { return QString(VBArgumentIn(a, 0, 0, 0, longest), ' '); });
    add("string", 2, 2, [](Arguments a) {
        return (a[1].typeId() == QMetaType::QString ? FirstSign(a[1]) : Chr(a, 1)).repeated(VBArgumentIn(a, 0, 0, 0, longest));
    });
    add("strreverse", 1, 1, [](Arguments a) {
        QString text = VBText(a[0]);
        std::ranges::reverse(text);
        return text;
    });
    add("strcomp", 2, 3, [](Arguments a) {
        const int order = VBText(a[0]).compare(VBText(a[1]), Case(a, 2));
        return order < 0 ? -1 : int(order > 0);
    });
    add("instr", 2, 4, [](Arguments a) {                // the first place may be left out
        const int skip = a.size() > 2;
        const QString text = VBText(a[skip]);
        return text.isEmpty() ? 0 : int(text.indexOf(VBText(a[skip + 1]), skip ? VBArgumentIn(a, 0, 0, 1) - 1 : 0, Case(a, skip + 2))) + 1;
    });
    add("instrrev", 2, 4, [](Arguments a) {
        const QString text = VBText(a[0]);
        const int end = Count(a, 2, -1) == -1 ? int(text.size()) : VBArgumentIn(a, 2, 0, 1);
        return end > text.size() ? 0 : std::min(end, int(text.left(end).lastIndexOf(VBText(a[1]), Case(a, 3))) + 1);
    });
    add("replace", 3, 6, Replace);
    add("split", 1, 4, Split);
    add("filter", 2, 4, Filter);
    add("join", 1, 2, [](Arguments a) {
        QStringList parts;
        for (const QVariant &part : Array(a[0]).items)
            parts << VBText(part);
        return parts.join(a.size() > 1 ? VBText(a[1]) : " ");
    });
    add("asc", 1, 1, [](Arguments a) { return int(uchar(ToAnsi(FirstSign(a[0]))[0])); });
    add("ascw", 1, 1, [](Arguments a) { return int(FirstSign(a[0])[0].unicode()); });
    add("chr", 1, 1, [](Arguments a) { return Chr(a, 0); });
    add("chrw", 1, 1, [](Arguments a) { return QString(QChar(char16_t(VBArgumentIn(a, 0, 0, -32768, 65535)))); });
    add("hex", 1, 1, [](Arguments a) { return QString::number(uint(VBInteger(a[0])), 16).toUpper(); });

    // Numbers
    add("abs", 1, 1, [](Arguments a) { return VBCompute("*", a[0], VBNumber(a[0]) < 0 ? -1 : 1); });
    add("sgn", 1, 1, [](Arguments a) { return VBNumber(a[0]) < 0 ? -1 : int(VBNumber(a[0]) > 0); });
    add("int", 1, 1, [](Arguments a) { return VBCompute("+", std::floor(VBNumber(a[0])), 0); });
    add("fix", 1, 1, [](Arguments a) { return VBCompute("+", std::trunc(VBNumber(a[0])), 0); });
    add("round", 1, 2, [](Arguments a) { return RoundHalfEven(VBNumber(a[0]), VBArgumentIn(a, 1, 0, 0, 22)); });
    add("sqr", 1, 1, [](Arguments a) { return Finite(std::sqrt(VBNumber(a[0]))); });
    add("exp", 1, 1, [](Arguments a) { return Finite(std::exp(VBNumber(a[0]))); });
    add("log", 1, 1, [](Arguments a) { return Finite(std::log(VBNumber(a[0]))); });
    add("rnd", 0, 1, [](Arguments) { return QRandomGenerator::global()->generateDouble(); });
    add("randomize", 0, 1, [](Arguments) { return QVariant(); });
    add("formatnumber", 1, 5, FormatNumber);
    add("cdbl", 1, 1, [](Arguments a) { return VBNumber(a[0]); });
    add("clng", 1, 1, [](Arguments a) { return VBInteger(a[0]); });
    add("cstr", 1, 1, [](Arguments a) { return VBText(a[0]); });
    add("cbool", 1, 1, [](Arguments a) { return VBTruth(a[0]); });
    add("cint", 1, 1, [](Arguments a) { return Within(a[0], -32768, 32767); });
    add("cbyte", 1, 1, [](Arguments a) { return Within(a[0], 0, 255); });
    for (const char *const name : {"csng", "ccur"})
        add(name, 1, 1, all["cdbl"].run);

    // What a value is
    add("isnumeric", 1, 1, [](Arguments a) { return Is([&] { VBNumber(a[0]); }) && !VBIs<DateTime>(a[0]); });
    add("isdate", 1, 1, [](Arguments a) { return VBIs<DateTime>(a[0]) || (a[0].typeId() == QMetaType::QString && Is([&] { FindVBFunction("cdate")->run(a); })); });
    add("isempty", 1, 1, [](Arguments a) { return !a[0].isValid(); });
    add("isnull", 1, 1, [](Arguments a) { return VBIsNull(a[0]); });
    add("isarray", 1, 1, [](Arguments a) { return VBIs<VBArray>(a[0]); });
    add("isobject", 1, 1, [](Arguments a) { return VBIs<VBObjectPtr>(a[0]); });
    add("typename", 1, 1, [](Arguments a) { return TypeOf(a[0]).first; });
    add("vartype", 1, 1, [](Arguments a) { return TypeOf(a[0]).second; });
    add("array", 0, any, [](Arguments a) { return QVariant::fromValue(VBArray::Of(a)); });
    add("lbound", 1, 2, [](Arguments a) { return Array(a[0]), 0; });
    add("ubound", 1, 2, [](Arguments a) {
        const QList<int> bounds = Array(a[0]).bounds;
        const int dimension = Count(a, 1, 1);
        if (dimension < 1 || dimension > bounds.size())
            throw ScriptError(ScriptError::OutOfRange);
        return bounds[dimension - 1];
    });

    AddVBDateFunctions(all);
    add("msgbox", 1, 5, MsgBox);
    add("inputbox", 1, 7, InputBox);
    for (const char *const name : {"len", "left", "right", "mid", "trim", "ltrim", "rtrim", "ucase", "lcase", "instr", "strcomp", "hex",
                                   "abs", "int", "fix", "round"})
        all[name].passesNull = true;
    all["isobject"].takesObjects = all["typename"].takesObjects = true;
    all["msgbox"].waits = all["inputbox"].waits = true;
    return all;
}
}

int VBArgumentIn(const QVariantList &arguments, int index, int standard, int least, int most)
{
    const int given = arguments.size() > index && arguments[index].isValid() ? VBInteger(arguments[index]) : standard;
    return given < least || given > most ? (Refuse(), 0) : given;
}

const VBFunction *FindVBFunction(const QString &name)
{
    static const VBFunctions all = MakeFunctions();
    const auto found = all.find(name);
    return found == all.end() ? nullptr : &*found;
}
