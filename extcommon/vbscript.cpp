#include "extcommon/vbscript.h"
#include "extcommon/scriptcallback.h"
#include "extcommon/vbreader.h"

namespace {
using enum ScriptError::Number;

template<class T, class... Arguments> QVariant NewObject(const Arguments &...arguments)
{
    return QVariant::fromValue(VBObjectPtr(std::make_shared<T>(arguments...)));
}

[[noreturn]] void Unknown(const QString &name) { throw ScriptError(ScriptError::Unknown, name); }

class ErrObject : public VBObject {
public:
    explicit ErrObject(std::optional<ScriptError> &caught) : caught_(caught) {}
    std::optional<QVariant> Value() override { return caught_ ? caught_->number : 0; }
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        if (member == "number")
            return *Value();
        if (member == "description")
            return caught_ ? caught_->Text() : QString();
        if (member == "clear")
            return caught_.reset(), QVariant();
        if (member != "raise")
            Unknown("Err." + member);
        const int number = VBInteger(arguments.value(0));
        if (arguments.size() > 2 && number)
            throw ScriptError(number, VBText(arguments[2]), {});
        throw ScriptError(number ? ScriptError::Number(number) : InvalidCall);
    }

private:
    std::optional<ScriptError> &caught_;
};

using Rows = std::shared_ptr<Recordset>;                // closed when it holds none

Recordset &Open(const Rows &rows) { return rows->IsOpen() ? *rows : throw ScriptError(Closed); }

// It follows its rows: after MoveNext it has the next value.
class FieldObject : public VBObject {
public:
    FieldObject(const Rows &rows, int number) : rows_(rows), number_(number) {}
    std::optional<QVariant> Value() override
    {
        if (Open(rows_).Eof() || rows_->IsEmpty())
            throw ScriptError(NoCurrentRow);
        const QVariant value = rows_->Value(number_);
        return value.isValid() ? value : vbNull;
    }
    QVariant Get(const QString &member, const QVariantList &) override
    {
        return member == "value" ? *Value() : member == "name" ? Open(rows_).Fields()[number_].name : (Unknown("Field." + member), QVariant());
    }

private:
    const Rows rows_;
    const int number_;
};

class FieldsObject : public VBObject {
public:
    explicit FieldsObject(const Rows &rows) : rows_(rows) {}
    QVariantList Items() override
    {
        QVariantList fields;
        for (int i = 0; i < Open(rows_).Fields().size(); ++i)
            fields << NewObject<FieldObject>(rows_, i);
        return fields;
    }
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        const int count = int(Open(rows_).Fields().size());
        if (member == "count")
            return count;
        if (member != "item" && !member.isEmpty())
            Unknown("Fields." + member);
        if (arguments.size() != 1)
            throw ScriptError(WrongArguments, "Fields");
        const QVariant key = VBPlain(arguments[0]);
        const int number = key.typeId() != QMetaType::QString ? VBInteger(key) : rows_->HasField(key.toString()) ? rows_->Field(key.toString()) : -1;
        return number >= 0 && number < count ? NewObject<FieldObject>(rows_, number) : throw ScriptError(NoSuchField);
    }

private:
    const Rows rows_;
};

class RowsObject : public VBObject {
public:
    explicit RowsObject(const Recordset &rows) : rows_(std::make_shared<Recordset>(rows.IsOpen() ? rows : Recordset(QList<FieldDef>())))
    {
        rows_->First();
    }
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        Recordset &rows = Open(rows_);
        if (member == "eof")
            return rows.Eof();
        if (member == "bof")
            return rows.IsEmpty();      // a script only walks forward
        if (member == "recordcount")
            return rows.RecordCount();
        if (member == "movefirst")
            return rows.First(), QVariant();
        if (member == "movenext")
            return rows.Eof() ? throw ScriptError(NoCurrentRow) : rows.Next(), QVariant();
        if (member == "close")
            return rows = Recordset(), QVariant();
        if (member != "fields" && !member.isEmpty())
            Unknown("Recordset." + member);
        return arguments.isEmpty() ? NewObject<FieldsObject>(rows_) : FieldsObject(rows_).Get({}, arguments);
    }

private:
    const Rows rows_;
};

class CallbackObject : public VBObject {
public:
    explicit CallbackObject(TScriptCalback &callback) : callback_(callback) {}
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        QVariantList texts;
        for (const QVariant &argument : arguments)
            texts << VBCompute("&", argument, {});
        const QVariant answer = callback_.Call(member, texts);
        return VBIs<Recordset>(answer) ? NewObject<RowsObject>(answer.value<Recordset>()) : answer;
    }

private:
    TScriptCalback &callback_;
};

// A name that was never assigned is empty. One of the language's own that is not built here must not pass for that.
bool IsOfTheLanguage(const QString &name)
{
    return name.startsWith("vb") || name.startsWith("scriptengine") || name == "getlocale" || name == "me";
}
}

QVariant VBMember(const QVariant &object, const QString &member, const QVariantList &arguments)
{
    if (VBIs<VBArray>(object) && member.isEmpty()) {
        const auto array = object.value<VBArray>();
        return array.items.value(array.Place(arguments));
    }
    if (const auto known = object.value<VBObjectPtr>())
        return known->Get(member, arguments);
    throw ScriptError(member.isEmpty() ? TypeMismatch : ObjectRequired, member);
}

VBCell VBFrame::Find(const QString &name) const
{
    const VBCell own = variables_.value(name);
    return own ? own : run_.common.value(name);
}

void VBFrame::Declare(const QString &name, const QVariant &value)
{
    (procedure_ ? variables_ : run_.common)[name] = std::make_shared<QVariant>(value);
}

QVariant &VBFrame::Variable(const QString &name, bool declares)
{
    if (!Find(name) && run_.program.isExplicit && !declares)
        throw ScriptError(Undefined, name);
    if (!Find(name))
        Declare(name);
    return *Find(name);
}

void VBFrame::Assign(const QString &name, const QVariantList *places, const QVariant &value)
{
    QVariant &variable = Variable(name);
    if (!places) {
        variable = value;
    } else if (VBIs<VBArray>(variable)) {
        auto &array = *static_cast<VBArray *>(variable.data());
        array.items[array.Place(*places)] = value;
    } else {
        throw ScriptError(TypeMismatch, name);
    }
}

QVariant VBFrame::Get(const QString &name, const std::optional<QList<VBArgument>> &arguments)
{
    const VBCell variable = Find(name);
    // Within a function its bare name is the result; with parentheses it calls itself.
    const auto procedure = run_.program.procedures.find(name);
    if (procedure != run_.program.procedures.end() && (arguments || !variable)) {
        QList<VBCell> cells;
        for (const VBArgument &argument : arguments.value_or(QList<VBArgument>())) {
            const VBCell shared = argument.variable.isEmpty() ? nullptr : Find(argument.variable);
            cells << (shared ? shared : std::make_shared<QVariant>(argument.value(*this)));
        }
        return Call(*procedure, cells);
    }
    QVariantList values;
    for (const VBArgument &argument : arguments.value_or(QList<VBArgument>()))
        values << argument.value(*this);
    if (variable)
        return arguments ? VBMember(*variable, {}, values) : *variable;
    if (const VBObjectPtr object = name == "err" ? run_.err : name == "sccalback" ? run_.callback : nullptr)
        return arguments ? object->Get({}, values) : QVariant::fromValue(object);
    if (const VBFunction *const function = FindVBFunction(name))
        return CallFunction(name, *function, values);
    if (TScriptCalback::methods.contains(name, Qt::CaseInsensitive))
        return run_.callback->Get(name, values);
    if (arguments || IsOfTheLanguage(name))
        Unknown(name);
    return run_.program.isExplicit ? throw ScriptError(Undefined, name) : QVariant();
}

QVariant VBFrame::CallFunction(const QString &name, const VBFunction &function, QVariantList values)
{
    if (values.size() < function.least || values.size() > function.most)
        throw ScriptError(WrongArguments, name);
    if (!function.takesObjects)
        std::ranges::transform(values, values.begin(), VBPlain);
    if (function.passesNull && std::ranges::any_of(values, VBIsNull))
        return vbNull;
    if (function.waits) {
        const auto waiting = run_.clock.Wait();
        return function.run(values);
    }
    try {
        return function.run(values);
    } catch (const ScriptError &error) {
        throw ScriptError(ScriptError::Number(error.number), name);
    } catch (const ConvertError &) {
        throw ScriptError(TypeMismatch, name);
    }
}

QVariant VBFrame::Call(const VBProcedure &procedure, const QList<VBCell> &arguments)
{
    if (depth_ > 500)
        throw ScriptError(OutOfStack);
    if (arguments.size() != procedure.parameters.size())
        throw ScriptError(WrongArguments, procedure.name);
    VBFrame frame(run_, &procedure, depth_ + 1);
    frame.Declare(procedure.name);
    for (qsizetype i = 0; i < arguments.size(); ++i)
        frame.variables_[procedure.parameters[i].name] = procedure.parameters[i].byValue ? std::make_shared<QVariant>(*arguments[i]) : arguments[i];
    procedure.body(frame);
    return *frame.Find(procedure.name);
}

VBFlow VBFrame::Run(const VBLines &lines)
{
    if (run_.clock.IsUp())
        throw ScriptError(ScriptError::TimeIsUp);
    for (const auto &[line, statement] : lines)
        try {
            if (const VBFlow flow = statement(*this); flow != VBFlow::Next)
                return flow;
        } catch (const std::exception &) {
            Catch(line);
        }
    return VBFlow::Next;
}

// After a condition that fails, the next statement is the first of its branch.
bool VBFrame::Holds(int line, const VBExpression &condition)
{
    try {
        return VBTruth(condition(*this));
    } catch (const std::exception &) {
        Catch(line);
        return true;
    }
}

void VBFrame::OnError(bool resumesNext)
{
    resumesNext_ = resumesNext;
    run_.caught.reset();
}

void VBFrame::Catch(int line)
{
    std::optional<ScriptError> error;
    try {
        throw;
    } catch (const ScriptError &known) {
        error = known;
    } catch (const ConvertError &) {
        error = ScriptError(TypeMismatch);
    } catch (const std::exception &other) {
        error = ScriptError(Failed, QString::fromUtf8(other.what()), {});
    }
    if (!error->line)
        error->line = line;
    if (!resumesNext_ || error->isFinal)
        throw *error;
    run_.caught = error;
}

QVariant RunVBScript(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    const VBProgram program = ReadVBScript(code);
    VBRun run{program, callback.clock, std::make_shared<CallbackObject>(callback)};
    run.err = std::make_shared<ErrObject>(run.caught);
    VBFrame frame(run);
    program.main(frame);
    const auto found = program.procedures.find(procedure.toLower());
    if (found == program.procedures.end())
        Unknown(procedure);
    QList<VBCell> arguments;
    for (const QString &parameter : parameters)
        arguments << std::make_shared<QVariant>(parameter);
    return VBPlain(frame.Call(*found, arguments));
}
