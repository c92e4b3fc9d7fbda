#include "extcommon/scriptcontrol.h"
#include "core/base/convert.h"
#include "extcommon/scriptcallback.h"
#include "extcommon/vbscript.h"
#include "framework/errors.h"
#include <QtQml/QJSEngine>

namespace {
// Outside objects have their members in any case, and recordsets walk from row to row.
constexpr char prelude[] = R"((function(zrk, names) {
    function anyCase(members) {
        return new Proxy(members, {get: function(target, name) {
            for (var key in target)
                if (key.toLowerCase() === String(name).toLowerCase())
                    return target[key];
        }});
    }
    function rows(data) {
        var at = 0;
        return anyCase({get EOF() { return at >= data.length; }, get RecordCount() { return data.length; },
                        MoveFirst: function() { at = 0; }, MoveNext: function() { ++at; },
                        Fields: function(name) { return anyCase({Value: anyCase(data[at])[name]}); }});
    }
    var methods = {};
    names.forEach(function(name) {
        methods[name] = function() {
            var answer = zrk.Call(name, Array.prototype.slice.call(arguments));
            return Array.isArray(answer) ? rows(answer) : answer;
        };
        this[name] = methods[name];
    }, this);
    this.SCCalback = anyCase(methods);
    this.zrkRun = function(name, parameters) {
        try {
            return [this[name].apply(this, parameters)];
        } catch (error) {
            return String(error);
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
            QVariantList rows;
            Recordset data = answer.value<Recordset>();
            for (data.First(); data.IsOpen() && !data.Eof(); data.Next()) {
                QVariantMap row;
                for (const FieldDef &field : data.Fields()) {
                    const QVariant value = data.Value(field.name);
                    row[field.name] = IsDateTime(value) ? VarToText(value) : value;
                }
                rows << row;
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

QString TextOf(const QJSValue &value)
{
    return value.isUndefined() || value.isNull() ? QString() : value.toString();
}

QStringList RunJScript(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    QJSEngine engine;
    ScriptObject object(engine, callback);
    QJSEngine::setObjectOwnership(&object, QJSEngine::CppOwnership);
    engine.evaluate(prelude).callWithInstance(engine.globalObject(), {engine.newQObject(&object), engine.toScriptValue(TScriptCalback::methods)});
    if (const QJSValue error = engine.evaluate(code); error.isError())
        throw Error(error.toString());
    const QJSValue answer = engine.globalObject().property("zrkRun").callWithInstance(engine.globalObject(), {procedure, engine.toScriptValue(parameters)});
    if (!answer.isArray())
        throw Error(answer.toString());
    const QJSValue value = answer.property(0);
    if (!value.isArray())
        return {TextOf(value)};
    QStringList texts;
    for (int i = 0; i < value.property("length").toInt(); ++i)
        texts << TextOf(value.property(quint32(i)));
    return texts;
}

QStringList RunVB(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback)
{
    const QVariant answer = RunVBScript(code, procedure, parameters, callback);
    QStringList texts;
    for (const QVariant &value : VBIs<VBArray>(answer) ? answer.value<VBArray>().items : QVariantList{answer})
        texts << (VBIsNull(value) ? QString() : VBText(value));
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
            throw Error("no such language");
    } catch (const std::exception &) {
        callback.succeeded = false;
        TZVError::WriteLog("Error=a script of an external module failed\nLanguage=" + language_ + '\n');      // its message can hold values
    }
    hasReadValues_ = callback.hasReadValues;
    return callback.succeeded;
}

#include "scriptcontrol.moc"
