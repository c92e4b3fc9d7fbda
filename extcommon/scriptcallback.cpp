#include "extcommon/scriptcallback.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"

const QStringList TScriptCalback::methods{"Parse", "Failed", "Succeeded", "DebugWrite", "ZRKExecute", "ExecuteQuery"};

bool TScriptCalback::IsConnected()
{
    if (hub_.ZRKConnected())
        return true;
    MessageDlgDefault(tr("ZRK Not Connected!"), mtInformation, mbOK);
    return false;
}

QVariant TScriptCalback::Call(const QString &method, const QVariantList &arguments)
{
    const auto waiting = clock.Wait();
    const auto text = [&](int index) { return arguments.value(index).toString(); };
    switch (methods.indexOf(QRegularExpression(QRegularExpression::escape(method), QRegularExpression::CaseInsensitiveOption))) {
    case 0:
        hasReadValues = true;
        return IsConnected() ? PlainValue(hub_.Parse(text(0))) : QString();
    case 1:
    case 2:
        succeeded = method.compare("Succeeded", Qt::CaseInsensitive) == 0;
        return {};
    case 3:
        return {};
    case 4:
        return IsConnected() ? hub_.Execute(text(0)) : -1;
    case 5:
        hasReadValues = true;
        return IsConnected() ? QVariant::fromValue(hub_.ExecuteQuery(text(0), text(1), text(2))) : QVariant();
    default:
        throw ScriptError(ScriptError::Unknown, "SCCalback." + method);
    }
}
