#include "extcommon/vbreader.h"
#include "core/base/dates.h"
#include <span>

namespace {
struct Token {
    enum Kind { End, Line, Colon, Name, Value, Sign } kind = End;
    QString text;                                       // names in small letters
    QVariant value;
    int line = 0;
};

[[noreturn]] void Fail(int line, const QString &text) { throw ScriptError(ScriptError::Unreadable, text, line); }

QVariant ReadDate(const QString &text, int line)
{
    for (const char *const format : {"M/d/yyyy", "yyyy-MM-dd"})     // the first wherever the script runs
        if (const QDate date = QDate::fromString(text, format); date.isValid())
            return QVariant::fromValue(DateTime(date));
    if (QTime time; text.contains(':') && TryParseTime(text, time))
        return QVariant::fromValue(DateTime(time.msecsSinceStartOfDay() / 86400000.0));
    if (QTime time; TryParseTime(text.section(' ', 1), time))
        if (const QDate day = QDate::fromString(text.section(' ', 0, 0), "M/d/yyyy"); day.isValid())
            return QVariant::fromValue(DateTime(day, time));
    DateTime date;
    if (!TryParseDateTime(text, date))
        Fail(line, '#' + text + '#');
    return QVariant::fromValue(date);
}

std::vector<Token> Split(const QString &code)
{
    static const QRegularExpression parts(
        R"((?<skip>[ \t\r]+|_[ \t]*\r?\n|'[^\n]*|\bRem\b[^\n]*|<!--[^\n]*|-->)|(?<line>\n)|(?<colon>:)|(?<text>"(?:[^"\n]|"")*")|(?<date>#[^#\n]+#)|(?<hex>&H[0-9A-F]+&?))"
        R"(|(?<number>(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?)|(?<name>[\p{L}_][\p{L}\p{N}_]*)|(?<sign><>|><|<=|=<|>=|=>|[-+*/\\^&=<>().,]))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    std::vector<Token> tokens;
    int line = 1;
    if (!code.isValidUtf16())           // once, and not the whole script again for each word
        Fail(line, "no text");
    for (qsizetype at = 0; at < code.size();) {
        const auto match = parts.match(code, at, QRegularExpression::NormalMatch,
                                       QRegularExpression::AnchorAtOffsetMatchOption | QRegularExpression::DontCheckSubjectStringMatchOption);
        if (!match.hasMatch())
            Fail(line, code.mid(at, 1));
        const QString text = match.captured();
        const auto is = [&](const char *name) { return match.capturedLength(QLatin1String(name)) > 0; };
        if (is("line") || is("colon"))
            tokens.push_back({is("line") ? Token::Line : Token::Colon, text, {}, line});
        else if (is("text"))
            tokens.push_back({Token::Value, text, text.mid(1, text.size() - 2).replace("\"\"", "\""), line});
        else if (is("date"))
            tokens.push_back({Token::Value, text, ReadDate(text.mid(1, text.size() - 2).trimmed(), line), line});
        else if (is("hex"))
            tokens.push_back({Token::Value, text, int(QString(text).remove('&').mid(1).toUInt(nullptr, 16)), line});
        else if (is("number"))
            tokens.push_back({Token::Value, text, text.contains(QRegularExpression("[.Ee]"))
                              || text.toLongLong() > std::numeric_limits<int>::max() ? QVariant(text.toDouble()) : QVariant(text.toInt()),
                              line});
        else if (is("name"))
            tokens.push_back({Token::Name, text.toLower(), {}, line});
        else if (is("sign"))
            tokens.push_back({Token::Sign, text == "=<" ? "<=" : text == "=>" ? ">=" : text == "><" ? "<>" : text, {}, line});
        line += int(text.count('\n'));
        at += text.size();
    }
    tokens.push_back({Token::Line, {}, {}, line});
    tokens.push_back({Token::End, {}, {}, line});
    return tokens;
}

class Reader {
public:
    explicit Reader(const QString &code) : tokens_(Split(code)) {}

    VBProgram Read()
    {
        program_.main = Body({});
        if (Now().kind != Token::End)
            Fail();
        return std::move(program_);
    }

private:
    const Token &Now() const { return tokens_[at_]; }
    [[noreturn]] void Fail() const { ::Fail(Now().line, Now().text.trimmed()); }
    bool IsWord(const char *word) const { return Now().kind == Token::Name && Now().text == QLatin1String(word); }
    bool Take(const char *text)
    {
        const bool found = (Now().kind == Token::Name || Now().kind == Token::Sign) && Now().text == QLatin1String(text);
        at_ += found;
        return found;
    }
    void Need(const char *text)
    {
        if (!Take(text))
            Fail();
    }
    QString NeedName()
    {
        if (Now().kind != Token::Name)
            Fail();
        return tokens_[at_++].text;
    }
    bool IsEnd() const { return Now().kind <= Token::Colon; }

    // What stands inside something else is read, run and freed by recursion: a script must not exhaust the stack.
    void NeedRoom(int depth) const
    {
        if (depth > 100)
            ::Fail(Now().line, "nested too deeply");
    }
    [[nodiscard]] auto Deeper()
    {
        NeedRoom(++depth_);
        return qScopeGuard([this] { --depth_; });
    }

    // Expressions, the loosest signs first

    VBExpression Expression(size_t level = 0)
    {
        static const std::vector<QStringList> levels{{"imp"}, {"eqv"}, {"xor"}, {"or"}, {"and"}, {"not"}, {"=", "<>", "<", ">", "<=", ">=", "is"}, {"&"},
                                                     {"+", "-"}, {"mod"}, {"\\"}, {"*", "/"}, {"sign"}, {"^"}};
        if (level == levels.size())
            return Postfix();
        if (levels[level][0] == "not") {
            if (!Take("not"))
                return Expression(level + 1);
            const auto deeper = Deeper();
            return [inner = Expression(level)](VBFrame &frame) -> QVariant {
                const QVariant value = VBPlain(inner(frame));
                return VBIsNull(value) ? value : value.typeId() == QMetaType::Bool ? QVariant(!value.toBool()) : QVariant(~VBInteger(value));
            };
        }
        if (levels[level][0] == "sign") {
            if (Take("-")) {
                const auto deeper = Deeper();
                return [inner = Expression(level)](VBFrame &frame) { return VBCompute("-", 0, inner(frame)); };
            }
            Take("+");
            return Expression(level + 1);
        }
        VBExpression first = Expression(level + 1);
        std::vector<std::pair<QString, VBExpression>> others;       // side by side: a text can be joined from thousands of parts
        while ((Now().kind == Token::Name || Now().kind == Token::Sign) && levels[level].contains(Now().text)) {
            const QString sign = tokens_[at_++].text;
            const auto deeper = Deeper();
            others.emplace_back(sign, Expression(sign == "^" ? level - 1 : level + 1));
        }
        if (others.empty())
            return first;
        return [first = std::move(first), others = std::move(others)](VBFrame &frame) {
            QVariant value = first(frame);
            for (const auto &[sign, other] : others)
                value = VBCompute(sign, value, other(frame));
            return value;
        };
    }

    QList<VBArgument> Arguments()       // up to the end of the statement or the parenthesis
    {
        QList<VBArgument> arguments;
        while (!IsEnd() && !(Now().kind == Token::Sign && Now().text == ")") && !IsWord("else")) {
            const size_t begin = at_;
            const VBExpression value = Now().text == "," ? [](VBFrame &) { return QVariant(); } : Expression();
            arguments << VBArgument{value, at_ == begin + 1 && tokens_[begin].kind == Token::Name ? tokens_[begin].text : QString()};
            if (!Take(","))
                break;
        }
        return arguments;
    }
    std::optional<QList<VBArgument>> Parentheses()
    {
        if (!Take("("))
            return {};
        const QList<VBArgument> arguments = Arguments();
        Need(")");
        return arguments;
    }

    static QVariantList Values(const std::optional<QList<VBArgument>> &arguments, VBFrame &frame)
    {
        QVariantList values;
        if (arguments)
            for (const VBArgument &argument : *arguments)
                values << argument.value(frame);
        return values;
    }

    VBExpression Postfix()
    {
        const auto deeper = Deeper();
        VBExpression value;
        if (Now().kind == Token::Value) {
            value = [constant = tokens_[at_++].value](VBFrame &) { return constant; };
        } else if (Take("(")) {
            value = Expression();
            Need(")");
        } else if (Now().text == ".") {
            value = [](VBFrame &frame) { return frame.with.isEmpty() ? QVariant() : frame.with.last(); };
        } else {
            if (IsWord("new"))
                Fail();
            const QString name = NeedName();
            const auto arguments = Parentheses();
            value = [=](VBFrame &frame) { return frame.Get(name, arguments); };
        }
        for (int members = 0;; ++members) {
            NeedRoom(depth_ + members);
            const QString member = Take(".") ? NeedName() : QString();
            const auto arguments = Parentheses();
            if (member.isEmpty() && !arguments)
                return value;
            value = [=](VBFrame &frame) { return VBMember(value(frame), member, Values(arguments, frame)); };
        }
    }

    // Statements

    // Of a procedure or of the script. Its variables and constants are there from its beginning, wherever they stand.
    VBStatement Body(const QStringList &ends)
    {
        const QScopedValueRollback outer(declarations_, {});
        const VBStatement block = Block(ends);
        return [block, declarations = declarations_](VBFrame &frame) { return frame.Run(declarations), block(frame); };
    }

    VBStatement Block(const QStringList &ends, bool isOneLine = false)
    {
        const auto deeper = Deeper();
        VBLines statements;
        for (;;) {
            while (Now().kind == Token::Colon || (Now().kind == Token::Line && !isOneLine))
                ++at_;
            if (Now().kind == Token::End || Now().kind == Token::Line || (Now().kind == Token::Name && ends.contains(Now().text)))
                return [statements = std::move(statements)](VBFrame &frame) { return frame.Run(statements); };
            const int line = Now().line;
            if (VBStatement statement = Statement())
                statements.emplace_back(line, std::move(statement));
            if (!IsEnd() && !(isOneLine && Now().kind == Token::Name && ends.contains(Now().text)))
                Fail();
        }
    }

    VBStatement Statement()
    {
        if (Take("option"))
            return Need("explicit"), program_.isExplicit = true, nullptr;
        if (IsWord("class"))
            Fail();
        if (Take("public") || Take("private"))
            return IsWord("sub") || IsWord("function") || IsWord("const") ? Statement() : Several(&Reader::Dim);
        if (Take("dim"))
            return Several(&Reader::Dim);
        if (Take("erase"))
            return Erase();
        if (Take("redim"))
            return ReDim();
        if (Take("const"))
            return Several(&Reader::Const);
        if (IsWord("sub") || IsWord("function"))
            return Procedure(tokens_[at_++].text), nullptr;
        if (Take("if"))
            return If();
        if (Take("select"))
            return Select();
        if (Take("for"))
            return Take("each") ? ForEach() : For();
        if (Take("do"))
            return Do();
        if (Take("while"))
            return While();
        if (Take("with"))
            return With();
        if (Take("exit")) {
            const VBFlow flow = Take("for") ? VBFlow::ExitFor : Take("do") ? VBFlow::ExitDo : VBFlow::ExitProcedure;
            if (flow == VBFlow::ExitProcedure && !Take("sub"))
                Need("function");
            return [flow](VBFrame &) { return flow; };
        }
        if (Take("on")) {
            Need("error");
            const bool resumes = Take("resume");
            Need(resumes ? "next" : "goto");
            if (!resumes) {
                if (Now().text != "0")
                    Fail();
                ++at_;
            }
            return [resumes](VBFrame &frame) { return frame.OnError(resumes), VBFlow::Next; };
        }
        if (Take("call"))
            return [value = Postfix()](VBFrame &frame) { return value(frame), VBFlow::Next; };
        return AssignmentOrCall(Take("set"));
    }

    // "Send(a)" as a statement is "Send (a)": the parentheses make a value of the variable.
    bool IsOneInParentheses(size_t from) const
    {
        return at_ == from + 3 && tokens_[from].text == "(" && tokens_[from + 1].kind == Token::Name;
    }

    // "a = 1", "a(2) = 1", "Send a, b", "object.Send (a), b"
    VBStatement AssignmentOrCall(bool takesObject)
    {
        const size_t begin = at_;
        const QString name = Now().kind == Token::Name ? Now().text : QString();
        const VBExpression whole = Postfix();
        if ((IsEnd() || IsWord("else")) && at_ == begin + 1)        // a bare name is a call here, also within the function itself
            return [name](VBFrame &frame) { return frame.Get(name, QList<VBArgument>()), VBFlow::Next; };
        if ((IsEnd() || IsWord("else")) && !IsOneInParentheses(begin + 1))
            return [whole](VBFrame &frame) { return whole(frame), VBFlow::Next; };
        if (Now().text == "=") {
            const size_t end = at_;
            at_ = begin + 1;
            const auto indexes = Parentheses();
            if (name.isEmpty() || at_ != end)
                Fail();
            Need("=");
            return [=, value = Expression()](VBFrame &frame) {
                const QVariant result = takesObject ? value(frame) : VBPlain(value(frame));
                const QVariantList places = Values(indexes, frame);
                frame.Assign(name, indexes ? &places : nullptr, result);
                return VBFlow::Next;
            };
        }
        // The name ends where the arguments begin.
        at_ = begin;
        QString object, member;
        VBExpression owner;
        if (Now().text == ".") {
            owner = [](VBFrame &frame) { return frame.with.isEmpty() ? QVariant() : frame.with.last(); };
        } else {
            object = NeedName();
            owner = [object](VBFrame &frame) { return frame.Get(object, {}); };
        }
        while (Take(".")) {
            if (!member.isEmpty())
                owner = [owner, member](VBFrame &frame) { return VBMember(owner(frame), member, {}); };
            member = NeedName();
        }
        const QList<VBArgument> arguments = Arguments();
        return [=](VBFrame &frame) {
            if (member.isEmpty())
                frame.Get(object, arguments);
            else
                VBMember(owner(frame), member, Values(arguments, frame));
            return VBFlow::Next;
        };
    }

    // "Dim a, b(2)", "Const a = 1, b = 2". They are made before the first statement runs, so their values cannot come from variables.
    VBStatement Several(VBStatement (Reader::*one)(const QString &name))
    {
        do {
            const int line = Now().line;
            const QString name = NeedName();
            const size_t begin = at_;
            declarations_.emplace_back(line, (this->*one)(name));
            for (const Token &token : std::span(tokens_).subspan(begin, at_ - begin))
                if (token.kind == Token::Name && !constants_.contains(token.text) && !FindVBFunction(token.text))
                    ::Fail(token.line, token.text);
        } while (Take(","));
        return nullptr;
    }

    VBStatement Dim(const QString &name)
    {
        return [name, bounds = Parentheses()](VBFrame &frame) {
            frame.Declare(name, bounds ? NewArray(Values(bounds, frame), {.isFixed = !bounds->isEmpty()}) : QVariant());
            return VBFlow::Next;
        };
    }

    static QVariant NewArray(const QVariantList &bounds, VBArray array = {}, bool preserve = false)
    {
        QList<int> numbers;
        for (const QVariant &bound : bounds)
            numbers << VBInteger(bound);
        if (!numbers.isEmpty())
            array.Resize(numbers, preserve);
        return QVariant::fromValue(array);
    }

    VBStatement ReDim()
    {
        const bool preserve = Take("preserve");
        std::vector<std::pair<QString, std::optional<QList<VBArgument>>>> arrays;
        do {
            const QString name = NeedName();
            arrays.emplace_back(name, Parentheses());
        } while (Take(","));
        return [=](VBFrame &frame) {
            for (const auto &[name, bounds] : arrays) {
                const QVariantList values = Values(bounds, frame);
                QVariant &variable = frame.Variable(name, true);
                variable = NewArray(values, variable.value<VBArray>(), preserve);
            }
            return VBFlow::Next;
        };
    }

    VBStatement Erase()
    {
        return [name = NeedName()](VBFrame &frame) {
            QVariant &variable = frame.Variable(name);
            if (!VBIs<VBArray>(variable))
                throw ScriptError(ScriptError::TypeMismatch, name);
            VBArray array = variable.value<VBArray>();
            array.items.fill({});
            variable = QVariant::fromValue(array.isFixed ? array : VBArray());
            return VBFlow::Next;
        };
    }

    VBStatement Const(const QString &name)
    {
        Need("=");
        constants_ << name;
        return [name, value = Expression()](VBFrame &frame) { return frame.Declare(name, value(frame)), VBFlow::Next; };
    }

    void Procedure(const QString &kind)
    {
        VBProcedure procedure{NeedName()};
        if (Take("("))
            while (!Take(")")) {
                const bool byValue = Take("byval");
                Take("byref");
                procedure.parameters << VBProcedure::Parameter{NeedName(), byValue};
                if (Take("("))
                    Need(")");
                Take(",");
            }
        procedure.body = Body({"end"});
        Need("end");
        Need(qPrintable(kind));
        program_.procedures[procedure.name] = std::move(procedure);
    }

    VBStatement If()
    {
        std::vector<std::tuple<int, VBExpression, VBStatement>> branches;
        const int line = Now().line;
        VBStatement otherwise;
        const VBExpression condition = Expression();
        Need("then");
        if (Now().kind != Token::Line) {
            branches.emplace_back(line, condition, Block({"else", "end"}, true));
            if (Take("else"))
                otherwise = Block({"end"}, true);
            if (Take("end"))
                Need("if");
        } else {
            branches.emplace_back(line, condition, Block({"elseif", "else", "end"}));
            while (Take("elseif")) {
                const int nextLine = Now().line;
                const VBExpression next = Expression();
                Need("then");
                branches.emplace_back(nextLine, next, Block({"elseif", "else", "end"}));
            }
            if (Take("else"))
                otherwise = Block({"end"});
            Need("end");
            Need("if");
        }
        return [=](VBFrame &frame) {
            for (const auto &[line, test, block] : branches)
                if (frame.Holds(line, test))
                    return block(frame);
            return otherwise ? otherwise(frame) : VBFlow::Next;
        };
    }

    VBStatement Select()
    {
        Need("case");
        const VBExpression subject = Expression();
        std::vector<std::pair<QList<VBArgument>, VBStatement>> cases;       // no values: Else
        Block({"case", "end"});
        while (Take("case")) {
            const QList<VBArgument> values = Take("else") ? QList<VBArgument>() : Arguments();
            cases.emplace_back(values, Block({"case", "end"}));
        }
        Need("end");
        Need("select");
        return [=](VBFrame &frame) {
            const QVariant value = subject(frame);
            for (const auto &[values, block] : cases)
                if (values.isEmpty() || std::ranges::any_of(values, [&](const VBArgument &one) { return VBTruth(VBCompute("=", value, one.value(frame))); }))
                    return block(frame);
            return VBFlow::Next;
        };
    }

    VBStatement For()
    {
        const QString name = NeedName();
        Need("=");
        const VBExpression first = Expression();
        Need("to");
        const VBExpression last = Expression();
        const VBExpression step = Take("step") ? Expression() : [](VBFrame &) { return QVariant(1); };
        const VBStatement block = Block({"next"});
        Need("next");
        return [=](VBFrame &frame) {
            const QVariant end = last(frame), by = step(frame);
            const double direction = VBNumber(by);
            for (frame.Variable(name) = VBPlain(first(frame)); direction < 0 ? VBNumber(frame.Variable(name)) >= VBNumber(end)
                 : VBNumber(frame.Variable(name)) <= VBNumber(end);
                 frame.Variable(name) = VBCompute("+", frame.Variable(name), by))
                if (const VBFlow flow = block(frame); flow != VBFlow::Next)
                    return flow == VBFlow::ExitFor ? VBFlow::Next : flow;
            return VBFlow::Next;
        };
    }

    VBStatement ForEach()
    {
        const QString name = NeedName();
        Need("in");
        const VBExpression list = Expression();
        const VBStatement block = Block({"next"});
        Need("next");
        return [=](VBFrame &frame) {
            const QVariant all = list(frame);
            if (!VBIs<VBArray>(all) && !all.value<VBObjectPtr>())
                throw ScriptError(ScriptError::NoCollection);
            for (const QVariant &item : VBIs<VBArray>(all) ? all.value<VBArray>().items : all.value<VBObjectPtr>()->Items()) {
                frame.Variable(name) = item;
                if (const VBFlow flow = block(frame); flow != VBFlow::Next)
                    return flow == VBFlow::ExitFor ? VBFlow::Next : flow;
            }
            return VBFlow::Next;
        };
    }

    // "While a" or "Until a", before or after the block; none: for ever
    VBExpression Condition()
    {
        if (Take("while"))
            return Expression();
        if (Take("until"))
            return [inner = Expression()](VBFrame &frame) { return QVariant(!VBTruth(inner(frame))); };
        return nullptr;
    }

    static VBStatement Loop(const VBExpression &before, const VBStatement &block, const VBExpression &after)
    {
        return [=](VBFrame &frame) {
            while (!before || VBTruth(before(frame))) {
                if (const VBFlow flow = block(frame); flow != VBFlow::Next)
                    return flow == VBFlow::ExitDo ? VBFlow::Next : flow;
                if (after && !VBTruth(after(frame)))
                    break;
            }
            return VBFlow::Next;
        };
    }

    VBStatement Do()
    {
        const VBExpression before = Condition();
        const VBStatement block = Block({"loop"});
        Need("loop");
        return Loop(before, block, Condition());
    }

    VBStatement While()
    {
        const VBExpression before = Expression();
        const VBStatement block = Block({"wend"});
        Need("wend");
        return Loop(before, block, nullptr);
    }

    VBStatement With()
    {
        const VBExpression object = Expression();
        const VBStatement block = Block({"end"});
        Need("end");
        Need("with");
        return [=](VBFrame &frame) {
            frame.with << object(frame);
            const auto done = qScopeGuard([&] { frame.with.removeLast(); });
            return block(frame);
        };
    }

    const std::vector<Token> tokens_;
    size_t at_ = 0;
    int depth_ = 0;
    VBLines declarations_;
    QSet<QString> constants_;
    VBProgram program_;
};
}

VBProgram ReadVBScript(const QString &code)
{
    return Reader(code).Read();
}
