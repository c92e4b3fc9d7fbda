#pragma once
#include "extcommon/vbvalues.h"

// A script that was read: what it says has become functions to call.
class VBFrame;
using VBCell = std::shared_ptr<QVariant>;               // a variable; whoever gets it by reference shares it
using VBExpression = std::function<QVariant(VBFrame &frame)>;
enum class VBFlow { Next, ExitFor, ExitDo, ExitProcedure };
using VBStatement = std::function<VBFlow(VBFrame &frame)>;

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
};

// The variables of a procedure that runs, and how names find what they mean.
class VBFrame {
public:
    VBFrame(const VBProgram &program, QHash<QString, VBCell> &common, const QHash<QString, VBObjectPtr> &objects, const VBProcedure *procedure = nullptr, int depth = 0)
        : program_(program), common_(common), objects_(objects), procedure_(procedure), depth_(depth) {}

    void Declare(const QString &name, const QVariant &value = {});
    QVariant &Variable(const QString &name);            // made when it is missing
    void Assign(const QString &name, const QVariantList *places, const QVariant &value);        // to a place in an array, or none
    QVariant Get(const QString &name, const std::optional<QList<VBArgument>> &arguments);       // none: no parentheses
    QVariant Call(const VBProcedure &procedure, const QList<VBCell> &arguments);
    VBFlow Run(const std::vector<VBStatement> &statements);

    bool resumesNext = false;                           // after an error
    QList<QVariant> with;                               // the objects that a "." in front means

private:
    VBCell Find(const QString &name) const;

    const VBProgram &program_;
    QHash<QString, VBCell> &common_;
    const QHash<QString, VBObjectPtr> &objects_;        // known in every procedure
    const VBProcedure *const procedure_;
    const int depth_;
    QHash<QString, VBCell> variables_;
};

QVariant VBMember(const QVariant &object, const QString &member, const QVariantList &arguments);
VBProgram ReadVBScript(const QString &code);            // throws Error with the number of the line
