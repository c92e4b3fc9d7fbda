#pragma once
#include "extcommon/vbvalues.h"

// A script that was read: what it says has become functions to call.
class VBFrame;
using VBCell = std::shared_ptr<QVariant>;               // a variable; whoever gets it by reference shares it
using VBExpression = std::function<QVariant(VBFrame &frame)>;
enum class VBFlow { Next, ExitFor, ExitDo, ExitProcedure };
using VBStatement = std::function<VBFlow(VBFrame &frame)>;
using VBLines = std::vector<std::pair<int, VBStatement>>;       // with their numbers

struct VBProcedure {
    struct Parameter {
        QString name;
        bool byValue = false;
    };
    QString name;
    QList<Parameter> parameters;
    VBStatement body;
};

// An argument; one that is a variable can be changed by the procedure that gets it.
struct VBArgument {
    VBExpression value;
    QString variable;
};

struct VBProgram {
    QHash<QString, VBProcedure> procedures;
    VBStatement main;                                   // what stands outside of them
    bool isExplicit = false;                            // variables must be declared
};

// What all procedures of one run share.
struct VBRun {
    const VBProgram &program;
    ScriptClock &clock;
    VBObjectPtr callback, err;
    QHash<QString, VBCell> common;
    std::optional<ScriptError> caught;                  // what Err tells of
};

// The variables of a procedure that runs, and how names find what they mean.
class VBFrame {
public:
    explicit VBFrame(VBRun &run, const VBProcedure *procedure = nullptr, int depth = 0) : run_(run), procedure_(procedure), depth_(depth) {}

    void Declare(const QString &name, const QVariant &value = {});
    QVariant &Variable(const QString &name, bool declares = false);     // made when it is missing
    void Assign(const QString &name, const QVariantList *places, const QVariant &value);        // to a place in an array, or none
    QVariant Get(const QString &name, const std::optional<QList<VBArgument>> &arguments);       // none: no parentheses
    QVariant Call(const VBProcedure &procedure, const QList<VBCell> &arguments);
    VBFlow Run(const VBLines &lines);
    bool Holds(int line, const VBExpression &condition);
    void OnError(bool resumesNext);

    QList<QVariant> with;                               // the objects that a "." in front means

private:
    VBCell Find(const QString &name) const;
    QVariant CallFunction(const QString &name, const VBFunction &function, QVariantList values);
    void Catch(int line);                               // the error that is thrown; passes it on unless the script goes on after errors

    VBRun &run_;
    const VBProcedure *const procedure_;
    const int depth_;
    QHash<QString, VBCell> variables_;
    bool resumesNext_ = false;
};

QVariant VBMember(const QVariant &object, const QString &member, const QVariantList &arguments);
VBProgram ReadVBScript(const QString &code);            // throws ScriptError
