#pragma once
#include "extcommon/vbvalues.h"

class TScriptCalback;

// Runs a procedure of a VBScript: procedures, variables, arrays, conditions, loops and the usual functions. It has no classes and makes
// no objects of its own. Throws ScriptError for what it cannot read or do.
QVariant RunVBScript(const QString &code, const QString &procedure, const QStringList &parameters, TScriptCalback &callback);
