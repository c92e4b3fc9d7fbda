#pragma once
#include "extcommon/hubserver.h"
#include "extcommon/scripterror.h"

// What a script can ask for: the methods of the object "SCCalback". Scripts write the names in any case.
class TScriptCalback {
    Q_DECLARE_TR_FUNCTIONS(TScriptCalback)

public:
    explicit TScriptCalback(IZRKServer &hub) : hub_(hub) {}

    static const QStringList methods;
    // A text, a number, a Recordset or nothing; throws for an unknown method.
    QVariant Call(const QString &method, const QVariantList &arguments);

    bool succeeded = false, hasReadValues = false;
    ScriptClock clock;

private:
    bool IsConnected();

    IZRKServer &hub_;
};
