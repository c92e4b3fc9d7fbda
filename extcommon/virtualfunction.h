#pragma once
#include "extcommon/hubserver.h"
#include "extcommon/zrkinscom.h"

// What the programs in the texts of a template work with.
struct TemplateContext {
    ZRKInsCom::TXMLFUNCTIONSType functions;
    IZRKServer &hub;
    bool mini = false;                                  // for a mini view
    QHash<QString, QString> &variables;                 // by their names in small letters; the values are guarded
    std::function<void(const QStringList &calls)> debug = {};
};

// Runs the programs of a text: "/*ZRK_ALERT(Hello)*/". Each makes place for its output, a comment "{*...*}" for nothing. False when one
// has ended the whole run.
bool RunPrograms(QString &text, const TemplateContext &context);

// One call of a program, with the calls in its arguments after it.
struct TZVVirtualFunctionItem {
    QString text, name, args, result;
    bool isTrue = false, exit = false;
    int parent = -1, level = 0, last = 0;               // the call it stands in, and how deep; the last one within its own arguments
};

// One program: calls in a row, "NAME(a|b|OTHER(c))", with IF, ELSEIF and ENDIF between them.
class TZVVirtualFunction {
public:
    TZVVirtualFunction(const QString &text, const TemplateContext &context);

    bool Execute(QString &output);                      // false after ZRK_EXIT
    QStringList Calls() const;                          // indented, for support

    // For the commands
    const TemplateContext &context;
    QString Raw(const TZVVirtualFunctionItem &item, int field) const;       // as it can be handed on
    QString Plain(const TZVVirtualFunctionItem &item, int field) const;
    QList<const TZVVirtualFunctionItem *> Children(const TZVVirtualFunctionItem &item) const;

private:
    void AddCall(int parent, const QString &call);
    int FindName(int from, const char *name) const;
    void FindSegment(int &start, int &end, bool &inCondition, bool isFirst) const;
    bool RunSegment(int start, int end);
    bool EvaluateChildren(int index);
    bool RunNode(int index);
    bool RepeatLoop(int index);
    bool Evaluate(int index);
    void ExecuteCommand(TZVVirtualFunctionItem &item);
    bool CallFunction(TZVVirtualFunctionItem &item);

    const QString text_;
    std::vector<TZVVirtualFunctionItem> items_;
    bool exit_ = false;
};

// The commands of the language by name, "_ALERT"; each answers whether it is true.
using TemplateCommand = bool (*)(const TZVVirtualFunction &program, TZVVirtualFunctionItem &item);
TemplateCommand FindCommand(const QString &name);
