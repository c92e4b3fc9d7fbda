#include "extcommon/scriptcontrol.h"
#include "core/base/convert.h"
#include "extcommon/scriptcallback.h"
#include "extcommon/vbscript.h"
#include "framework/errors.h"
#include <QtQml/QJSEngine>
#include <thread>

namespace {
// Outside objects have their members in any case and no others, and recordsets walk from row to row.
constexpr char prelude[] = R"((function(zrk, names) {
    function same(one, other) { return one.toLowerCase() === other.toLowerCase(); }
    function outside(members, call) {
        return new Proxy(call || {}, {get: function(target, name) {
            if (typeof name !== 'string')
                return undefined;
            for (var key in members)
                if (same(key, name))
                    return members[key];
            throw new ReferenceError(name + ' is not defined');
        }});
    }
    function text(value) { return value === undefined || value === null ? '' : String(value); }
    function rows(fields, data) {
        var at = 0;
        function row() {
            if (at >= data.length)
                throw new Error('No current row');
            return data[at];
        }
        function field(key) {
            var number = typeof key === 'number' ? key : fields.findIndex(function(name) { return same(name, String(key)); });
            if (!(number in fields))
                throw new Error('No such field');
            function value() { return row()[number]; }
            return outside({Name: fields[number], get Value() { return value(); }, valueOf: value, toString: function() { return text(value()); }});
        }
        return outside({get EOF() { return at >= data.length; }, get BOF() { return data.length === 0; }, get RecordCount() { return data.length; },
                        MoveFirst: function() { at = 0; }, MoveNext: function() { row(); ++at; }, Close: function() { data = null; },
                        Fields: outside({Count: fields.length, Item: field}, field)}, field);
    }
    var methods = {};
    names.forEach(function(name) {
        methods[name] = function() {
            var answer = zrk.Call(name, Array.prototype.map.call(arguments, text));
            return Array.isArray(answer) ? rows(answer[0], answer.slice(1)) : answer;
        };
        this[name] = methods[name];
    }, this);
    this.SCCalback = outside(methods);
    this.zrkRun = function(name, parameters) {
        try {
            if (typeof this[name] !== 'function')
                throw new ReferenceError(name + ' is not defined');
            return [].concat(this[name].apply(this, parameters)).map(text);
        } catch (error) {
            return error instanceof Error ? error : new Error();
        }
    };
}))";

class ScriptObject : public QObject {
    Q_OBJECT

public:
    ScriptObject(QJSEngine &engine, TScriptCalback &callback) : engine_(engine), callback_(callback) {}

    Q_INVOKABLE QVariant Call(const QString &method, const QVariantList &arguments)
    {
        try {
            const QVariant answer = callback_.Call(method, arguments);
            if (answer.metaType() != QMetaType::fromType<Recordset>())
                return answer;
            Recordset data = answer.value<Recordset>();
            if (!data.IsOpen())
                return QVariantList{QVariant(QVariantList())};
            QVariantList names, rows;                   // the names stand first
            for (const FieldDef &field : data.Fields())
                names << field.name;
            rows << QVariant(names);
            for (data.First(); !data.Eof(); data.Next()) {
                QVariantList row;
                for (int i = 0; i < names.size(); ++i) {
                    const QVariant value = data.Value(i);
                    row << (!value.isValid() ? QVariant::fromValue(nullptr) : IsDateTime(value) ? VarToText(value) : value);
                }
                rows << QVariant(row);
            }
            return rows;
        } catch (const std::exception &error) {
            engine_.throwError(QString::fromUtf8(error.what()));
            return {};
        }
    }

private:
    QJSEngine &engine_;
    TScriptCalback &callback_;
};

// The line is the innermost one of the script itself, not one of the prelude.
[[noreturn]] void Fail(const QJSValue &error)
{
    static const QRegularExpression place("script:(\\d+)"), name("^(\\w+) is not defined|^(?:Property|Cannot read property|Cannot call method) '(\\w+)'");
    const auto at = place.match(error.property("stack").toString()), unknown = name.match(error.property("message").toString());
    const int line = at.hasMatch() ? at.captured(1).toInt() : error.errorType() == QJSValue::SyntaxError ? error.property("lineNumber").toInt() : 0;
    if (error.errorType() == QJSValue::SyntaxError || unknown.hasMatch())
        throw ScriptError(unknown.hasMatch() ? ScriptError::Unknown : ScriptError::Unreadable, unknown.captured(1) + unknown.captured(2), line);
    ScriptError failure(ScriptError::Failed);
    failure.line = line;
    throw failure;
}

QStringList RunJScript(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    QJSEngine engine;
    ScriptObject object(engine, callback);
    QJSEngine::setObjectOwnership(&object, QJSEngine::CppOwnership);
    engine.evaluate(prelude).callWithInstance(engine.globalObject(), {engine.newQObject(&object), engine.toScriptValue(TScriptCalback::methods)});
    QSemaphore ended;
    const std::jthread watch([&] {      // the engine gives nobody else a turn
        while (!ended.tryAcquire(1, 50))
            if (callback.clock.IsUp())
                engine.setInterrupted(true);
    });
    const QSemaphoreReleaser end(ended);
    QJSValue answer = engine.evaluate(code, "script");
    if (!answer.isError())
        answer = engine.globalObject().property("zrkRun").callWithInstance(engine.globalObject(), {procedure, engine.toScriptValue(parameters)});
    if (engine.isInterrupted())
        throw ScriptError(ScriptError::TimeIsUp);
    if (!answer.isArray())
        Fail(answer);
    return answer.toVariant().toStringList();
}

QStringList RunVB(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    const QVariant answer = RunVBScript(code, procedure, parameters, callback);
    QStringList texts;
    for (const QVariant &value : VBIs<VBArray>(answer) ? answer.value<VBArray>().items : QVariantList{answer})
        texts << VBCompute("&", value, {}).toString();
    return texts;
}
}

void TZVScriptControl::SetCode(const QString &code)
{
    code_ = code;
    const QString mark = "SCRIPT LANGUAGE=";
    language_ = code.contains(mark) ? code.section(mark, 1).section('>', 0, 0) : QString();
}

bool TZVScriptControl::Run(const QString &procedure, const QStringList &parameters, QStringList &results)
{
    results.clear();
    if (language_.isEmpty())
        return false;
    TScriptCalback callback(hub_);
    try {
        const QString language = language_.toLower();
        if (language == "vbscript" || language == "vbs")
            results = RunVB(code_, procedure, parameters, callback);
        else if (language == "jscript" || language == "javascript")
            results = RunJScript(code_, procedure, parameters, callback);
        else
            throw ScriptError(ScriptError::Unknown, language_);
    } catch (const std::exception &error) {
        callback.succeeded = false;
        const auto *const known = dynamic_cast<const ScriptError *>(&error);
        TZVError::WriteLog("Error=a script of an external module failed\nLanguage=" + language_ + "\nProcedure=" + procedure + '\n'
                           + (known ? known->ForLog() : QString()));
    }
    hasReadValues_ = callback.hasReadValues;
    return callback.succeeded;
}

#include "scriptcontrol.moc"
