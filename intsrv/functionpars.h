#pragma once

// Works out the functions of a template, whose data tags are filled already: "<~FUNCNAME_MARK.Holm, Per Erik|21>".
class TFunctionPars {
public:
    static QString Parse(QString text);
    static QString NameMark(const QString &text, const QString &mark);     // the given name has a "*" before it: "Holm, Per *Erik"
};
