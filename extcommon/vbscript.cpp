#include "extcommon/vbscript.h"
#include "extcommon/scriptcallback.h"
#include "extcommon/vbreader.h"

namespace {
class ErrObject : public VBObject {
public:
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        if (member == "clear")
            return text_.clear(), QVariant();
        if (member == "raise")
            throw Error(arguments.size() > 2 ? VBText(arguments[2]) : QString("Error"));
        if (member == "caught")
            return text_ = arguments.value(0).toString(), QVariant();
        return member == "description" ? QVariant(text_) : QVariant(text_.isEmpty() ? 0 : 1);
    }

private:
    QString text_;
};

class RowsObject : public VBObject {
public:
    explicit RowsObject(const Recordset &rows) : rows_(rows)
    {
        if (rows_.IsOpen())
            rows_.First();
    }
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        if (member == "eof")
            return !rows_.IsOpen() || rows_.Eof();
        if (member == "recordcount")
            return rows_.IsOpen() ? rows_.RecordCount() : 0;
        if (member == "movefirst")
            return rows_.First(), QVariant();
        if (member == "movenext")
            return rows_.Next(), QVariant();
        if ((member == "fields" || member.isEmpty()) && arguments.size() == 1) {
            const bool isNumber = arguments[0].typeId() == QMetaType::Int;
            const QString name = isNumber ? QString() : VBText(arguments[0]);
            const QVariant value = isNumber ? rows_.Value(arguments[0].toInt()) : rows_.Value(name);
            return value.isValid() ? value : vbNull;
        }
        throw Error("Recordset." + member);
    }

private:
    Recordset rows_;
};

class CallbackObject : public VBObject {
public:
    explicit CallbackObject(TScriptCalback &callback) : callback_(callback) {}
    QVariant Get(const QString &member, const QVariantList &arguments) override
    {
        const QVariant answer = callback_.Call(member, arguments);
        return VBIs<Recordset>(answer) ? QVariant::fromValue(VBObjectPtr(std::make_shared<RowsObject>(answer.value<Recordset>()))) : answer;
    }

private:
    TScriptCalback &callback_;
};
}

// A field of a row is its value already: "rows.Fields("Name").Value".
QVariant VBMember(const QVariant &object, const QString &member, const QVariantList &arguments)
{
    if (VBIs<VBArray>(object) && member.isEmpty()) {
        const auto array = object.value<VBArray>();
        return array.items.value(array.Place(arguments));
    }
    if (const auto known = object.value<VBObjectPtr>())
        return known->Get(member, arguments);
    if (member == "value" && !VBIs<VBObjectPtr>(object))
        return object;
    throw Error("Object required: '" + member + "'");
}

VBCell VBFrame::Find(const QString &name) const
{
    const VBCell own = variables_.value(name);
    return own ? own : common_.value(name);
}

void VBFrame::Declare(const QString &name, const QVariant &value)
{
    (procedure_ ? variables_ : common_)[name] = std::make_shared<QVariant>(value);
}

QVariant &VBFrame::Variable(const QString &name)
{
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
        throw Error("Type mismatch: '" + name + "'");
    }
}

QVariant VBFrame::Get(const QString &name, const std::optional<QList<VBArgument>> &arguments)
{
    const VBCell variable = Find(name);
    // Within a function its bare name is the result; with parentheses it calls itself.
    const auto procedure = program_.procedures.find(name);
    if (procedure != program_.procedures.end() && (arguments || !variable)) {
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
    if (const VBObjectPtr object = objects_.value(name))
        return arguments ? object->Get({}, values) : QVariant::fromValue(object);
    if (const VBFunction *const function = FindVBFunction(name)) {
        if (values.size() < function->least || values.size() > function->most)
            throw Error("Wrong number of arguments: '" + name + "'");
        return function->run(values);
    }
    if (TScriptCalback::methods.contains(name, Qt::CaseInsensitive))
        return objects_["sccalback"]->Get(name, values);
    if (arguments)
        throw Error("Type mismatch: '" + name + "'");
    return {};
}

QVariant VBFrame::Call(const VBProcedure &procedure, const QList<VBCell> &arguments)
{
    if (depth_ > 500)
        throw Error("Out of stack space");
    if (arguments.size() != procedure.parameters.size())
        throw Error("Wrong number of arguments: '" + procedure.name + "'");
    VBFrame frame(program_, common_, objects_, &procedure, depth_ + 1);
    frame.Declare(procedure.name);
    for (qsizetype i = 0; i < arguments.size(); ++i)
        frame.variables_[procedure.parameters[i].name] = procedure.parameters[i].byValue ? std::make_shared<QVariant>(*arguments[i]) : arguments[i];
    procedure.body(frame);
    return *frame.Find(procedure.name);
}

VBFlow VBFrame::Run(const std::vector<VBStatement> &statements)
{
    for (const VBStatement &statement : statements)
        try {
            if (const VBFlow flow = statement(*this); flow != VBFlow::Next)
                return flow;
        } catch (const std::exception &error) {
            if (!resumesNext)
                throw;
            objects_["err"]->Get("caught", {QString::fromUtf8(error.what())});
        }
    return VBFlow::Next;
}

QVariant RunVBScript(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    const VBProgram program = ReadVBScript(code);
    const QHash<QString, VBObjectPtr> objects{{"sccalback", std::make_shared<CallbackObject>(callback)}, {"err", std::make_shared<ErrObject>()}};
    QHash<QString, VBCell> common;
    VBFrame frame(program, common, objects);
    program.main(frame);
    const auto found = program.procedures.find(procedure.toLower());
    if (found == program.procedures.end())
        throw Error("There is no procedure " + procedure);
    QList<VBCell> arguments;
    for (const QString &parameter : parameters)
        arguments << std::make_shared<QVariant>(parameter);
    return frame.Call(*found, arguments);
}
