#include "extcommon/virtualfunction.h"
#include "core/base/error.h"
#include "core/base/expression.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"
#include "core/base/text.h"
#include "extcommon/scriptcontrol.h"

namespace {
bool IsMarker(const QString &name)
{
    return name == "IF" || name == "ELSEIF" || name == "ENDIF";
}

// Up to the parenthesis that closes the first one; -1 when none does.
qsizetype EndOfCall(const QString &text)
{
    int depth = 0;
    for (qsizetype i = text.indexOf('('); i >= 0 && i < text.size(); ++i) {
        depth += text[i] == '(' ? 1 : text[i] == ')' ? -1 : 0;
        if (depth == 0)
            return i;
    }
    return -1;
}

void ReplaceFirst(QString &text, const QString &part, const QString &by)
{
    if (const qsizetype at = text.indexOf(part); at >= 0)
        text.replace(at, part.size(), by);
}
}

bool RunPrograms(QString &text, const TemplateContext &context)
{
    if (!text.contains("/*"))
        return true;
    QString result = text;
    TZVStringPars comments;
    comments.StartMark = "{*";
    comments.EndMark = "*}";
    comments.OnTag = [](const QString &, const QString &, QString &) { return true; };
    comments.Parse(result);
    TZVStringPars programs;
    programs.StartMark = "/*";
    programs.EndMark = "*/";
    programs.OnTag = [&](const QString &block, const QString &, QString &output) {
        QString program;
        for (const QString &line : block.split('\n'))
            program += line.trimmed();
        TZVVirtualFunction function(program, context);
        const bool goesOn = function.Execute(output);
        if (context.debug)
            context.debug(function.Calls());
        return goesOn;
    };
    const bool goesOn = programs.Parse(result);
    text = goesOn ? result : QString();
    return goesOn;
}

TZVVirtualFunction::TZVVirtualFunction(const QString &text, const TemplateContext &context) : context(context), text_(text)
{
    if (text.count('(') != text.count(')'))
        return;
    QString rest = text;
    for (qsizetype end = EndOfCall(rest); end >= 0; end = EndOfCall(rest)) {
        AddCall(-1, rest.left(end + 1));
        rest.remove(0, end + 1);
    }
}

void TZVVirtualFunction::AddCall(int parent, const QString &call)
{
    QString text = call;
    while (text.startsWith(' '))            // it stays in the output
        text.remove(0, 1);
    const int index = int(items_.size());
    const qsizetype open = text.indexOf('(');
    const int level = parent < 0 ? 0 : items_[size_t(parent)].level + 1;
    if (level > 100)                        // what an ini file or the registry brings in may be anything
        throw Error(QCoreApplication::translate("ExtCommon", "The calls are nested too deeply."));
    items_.push_back({.text = text, .name = text.left(open).trimmed(), .args = text.mid(open + 1).chopped(1), .parent = parent, .level = level});
    const QString args = items_.back().args;
    int depth = 0;
    qsizetype start = 0;
    for (qsizetype i = 0; i < args.size(); ++i)
        if (args[i] == '|' && depth == 0) {
            start = i + 1;
        } else if (args[i] == '(') {
            ++depth;
        } else if (args[i] == ')' && --depth == 0) {
            AddCall(index, args.mid(start, i + 1 - start).trimmed());
            start = i + 1;
        }
    items_[size_t(index)].last = int(items_.size()) - 1;
}

QStringList TZVVirtualFunction::Calls() const
{
    QStringList lines;
    for (const TZVVirtualFunctionItem &item : items_)
        lines << QString(item.level * 2, ' ') + PlainValue(item.text);
    return lines;
}

QString TZVVirtualFunction::Raw(const TZVVirtualFunctionItem &item, int field) const { return GetToken(item.args, field, '|'); }
QString TZVVirtualFunction::Plain(const TZVVirtualFunctionItem &item, int field) const { return PlainValue(Raw(item, field)); }

QList<const TZVVirtualFunctionItem *> TZVVirtualFunction::Children(const TZVVirtualFunctionItem &item) const
{
    const int index = int(&item - items_.data());
    QList<const TZVVirtualFunctionItem *> children;
    for (int i = index + 1; i <= item.last; i = items_[size_t(i)].last + 1)
        children << &items_[size_t(i)];
    return children;
}

int TZVVirtualFunction::FindName(int from, const char *name) const
{
    for (size_t i = size_t(from); i < items_.size(); ++i)
        if (items_[i].name == QLatin1String(name))
            return int(i);
    return -1;
}

// Parts of the program run one after the other. Whatever the last call of one answers decides whether what follows an IF is left out
// up to its ENDIF. The parentheses of IF and ELSEIF decide nothing.
bool TZVVirtualFunction::Execute(QString &output)
{
    const int count = int(items_.size());
    int start = -1, end = 0;
    bool last = false, inCondition = false;
    for (bool isFirst = true; start <= end && start != count - 1; isFirst = false) {
        FindSegment(start, end, inCondition, isFirst);
        if (start <= end) {
            last = RunSegment(start, end);
            if (exit_)
                return false;
            if (end == count - 1)
                break;
        }
        if (inCondition && last) {
            inCondition = false;
            if (const int marker = FindName(start, "ENDIF"); marker >= 0)
                end = marker - 1;
        }
    }
    output = text_;
    for (const TZVVirtualFunctionItem &item : items_)
        if (item.parent < 0)
            ReplaceFirst(output, item.text, item.result);
    return true;
}

void TZVVirtualFunction::FindSegment(int &start, int &end, bool &inCondition, bool isFirst) const
{
    const int from = end, count = int(items_.size());
    bool found = false;
    start = from;
    for (int i = from; i < count; ++i) {
        const QString &name = items_[size_t(i)].name;
        if (isFirst && i == 0 && name != "IF") {
            found = true;
        } else if (IsMarker(name) && !found) {
            inCondition = found = true;
            start = i + 1;
        } else if (name != "ENDIF" && i == count - 1) {
            end = i;
            inCondition = false;
        } else if (IsMarker(name)) {
            end = name == "IF" ? i : i - 1;
            if (name == "ENDIF")
                inCondition = false;
            return;
        }
    }
}

bool TZVVirtualFunction::RunSegment(int start, int end)
{
    bool last = false;
    for (int i = start; i <= end && !exit_; ++i)
        if (items_[size_t(i)].parent < 0) {
            EvaluateChildren(i);
            if (!exit_)
                last = RunNode(i);
        }
    return last;
}

bool TZVVirtualFunction::EvaluateChildren(int index)
{
    bool last = false;
    for (int i = index + 1; i <= items_[size_t(index)].last && !exit_; i = items_[size_t(i)].last + 1)
        last = (items_[size_t(i)].last == i || EvaluateChildren(i)) && !exit_ && RunNode(i);
    return last;
}

bool TZVVirtualFunction::RunNode(int index)
{
    const TZVVirtualFunctionItem &item = items_[size_t(index)];
    if (IsMarker(item.name))
        return false;
    return item.name == "ZRK_REPEAT" && item.last > index && items_[size_t(index) + 1].isTrue ? RepeatLoop(index) : Evaluate(index);
}

// The calls inside have run once already, and their values stand in the arguments of those around them: further rounds only repeat
// what they do.
bool TZVVirtualFunction::RepeatLoop(int index)
{
    for (int round = 0; round < 1000 && !exit_; ++round) {
        for (int i = items_[size_t(index)].last; i > index && !exit_; --i)
            Evaluate(i);
        if (!items_[size_t(index) + 1].isTrue)
            break;
    }
    return !exit_ && Evaluate(index);
}

bool TZVVirtualFunction::Evaluate(int index)
{
    TZVVirtualFunctionItem &item = items_[size_t(index)];
    item.exit = false;
    ExecuteCommand(item);
    exit_ = exit_ || item.exit;
    if (item.isTrue && item.parent >= 0)
        ReplaceFirst(items_[size_t(item.parent)].args, item.text, item.result);
    return item.isTrue;
}

void TZVVirtualFunction::ExecuteCommand(TZVVirtualFunctionItem &item)
{
    const bool isBuiltIn = item.name.startsWith("ZRK_") || item.name.startsWith('_');
    const QString name = isBuiltIn ? item.name.mid(item.name.indexOf('_')) : QString();
    try {
        if (const TemplateCommand command = isBuiltIn ? FindCommand(name) : nullptr) {
            item.isTrue = command(*this, item);
        } else if (isBuiltIn) {
            item.result = "[FUNCTION MISSING]";
            item.isTrue = false;
        } else {
            item.isTrue = CallFunction(item);
        }
    } catch (const std::exception &) {
        item.result = "Err:" + name;
        item.isTrue = false;
    }
}

namespace {
using Arguments = QList<std::pair<QString, QString>>;       // "@Name@" and what is said for it

Arguments ReadArguments(const TZVVirtualFunction &program, const TZVVirtualFunctionItem &item, const ZRKInsCom::TXMLFUNCTIONType &function)
{
    Arguments arguments;
    int number = 0;
    for (const auto &argument : function.ARGUMENTS().AsList()) {
        const QString value = program.Plain(item, ++number), type = argument.Datatype().toLower();
        bool fits = type == "string" || type == "variant";
        if (type == "integer")
            value.toInt(&fits);
        else if (type == "double")
            QLocale().toDouble(value, &fits);
        else if (type == "boolean")
            fits = QStringList{"true", "false", "0", "1", "-1"}.contains(value.toLower());
        if (fits)
            arguments << std::pair('@' + argument.Name() + '@', program.Raw(item, number));
        else
            MessageDlgDefault(QCoreApplication::translate("ExtCommon", "Vrong data type in access of function:") + item.name + "; " + value
                              + " : " + type, mtInformation, mbOK);
    }
    return arguments;
}

// A value is only what it says: its signs are none of the pattern's, and its quotes end no text of the formula.
QString Substitute(QString text, const Arguments &arguments, bool isPattern)
{
    for (const auto &[name, value] : arguments)
        text.replace(name, ReplaceGuarded(value, [=](const QString &sign) {
            return isPattern ? QRegularExpression::escape(sign) : sign == "\"" || sign == "'" ? GuardValue(sign) : sign;
        }));
    return text;
}
}

bool TZVVirtualFunction::CallFunction(TZVVirtualFunctionItem &item)
{
    for (const auto &function : context.functions.AsList()) {
        if (function.NAME().compare(item.name, Qt::CaseInsensitive) != 0)
            continue;
        // What comes of a value is a value; what the template says itself may be a path or another command.
        bool isValue = item.args != PlainValue(item.args);
        if (const QString pattern = function.REGULAREXPRESSION(); !pattern.isEmpty()) {
            const Arguments arguments = ReadArguments(*this, item, function);
            TZVRegExpEval rule;
            rule.SetInputText(Plain(item, 1));
            rule.SetRegExpr(Substitute(pattern, arguments, true));
            rule.SetFormula(Substitute(function.EXPRESSION(), arguments, false));
            QString text;
            if (!rule.EvaluateString(text))
                return false;
            text = PlainValue(text);
            item.result = isValue ? GuardValue(text) : text;
            return true;
        }
        if (!function.HasChild("SC_CODE"))
            return false;
        TZVScriptControl script(context.hub);
        script.SetCode(function.Child("SC_CODE").NodeText());
        QStringList parameters;
        if (!item.args.isEmpty())
            parameters = item.args.split('|');
        std::ranges::transform(parameters, parameters.begin(), PlainValue);
        QStringList results;
        const bool succeeded = script.Run(item.name, parameters, results);
        if (isValue || script.HasReadValues())
            std::ranges::transform(results, results.begin(), GuardValue);
        item.result = results.join('|');
        return succeeded;
    }
    item.result = IsMarker(item.name) ? QString() : "[FUNCTION MISSING]";
    return IsMarker(item.name);
}
