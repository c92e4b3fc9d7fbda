#pragma once
#include "extcommon/virtualfunction.h"

// What a run leaves to later ones for the same patient.
struct RunMemory {
    QHash<QString, QString> variables;                  // of the command language
    QString iniFile;                                    // the last one that a template has named
};

// What all runs of this process have in common.
struct SharedRunData {
    QHash<QString, RunMemory> byPatient;
    std::function<void(const QStringList &calls)> debug;
};

// One run of a template, or one look at its mini view. All that it works with is its own: while it waits for a box or a program, others
// begin and end, for other patients.
class TemplateRun {
public:
    TemplateRun(const QString &text, bool mini, std::unique_ptr<IZRKServer> hub, SharedRunData &shared);

    // The program whose end the run waits for before it finishes; none when it is done. What is answered belongs to the caller.
    QProcess *Execute();
    void RunFinalize() { RunSection("FINALIZE"); }
    QString GetMiniModuleString();

private:
    QString ProcessText(const QString &text);
    void RunSection(const QString &name);
    void ReadInput();
    QProcess *Start();

    const std::unique_ptr<IZRKServer> hub_;
    SharedRunData &shared_;
    const ZRKInsCom::TXMLZRKINSCOMDOCType root_;
    const QString patient_;
    RunMemory memory_;
    const TemplateContext context_;
    bool stop_ = false;                                 // the template has ended the run
};
