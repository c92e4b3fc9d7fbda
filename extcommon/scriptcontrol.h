#pragma once
#include "extcommon/hubserver.h"

// Runs a procedure of a script that stands in a template.
class TZVScriptControl {
public:
    explicit TZVScriptControl(IZRKServer &hub) : hub_(hub) {}

    void SetCode(const QString &code);                  // names its language: "SCRIPT LANGUAGE=JScript>"
    // True when the script has called Succeeded and nothing failed.
    bool Run(const QString &procedure, const QStringList &parameters, QStringList &results);
    bool HasReadValues() const { return hasReadValues_; }       // of a patient, or of a report

private:
    IZRKServer &hub_;
    QString code_, language_;
    bool hasReadValues_ = false;
};
