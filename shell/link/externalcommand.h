#pragma once

class TZVParty;

// The command language of outside programs: "[JOURNAL;7;I;4711;N][OPEN;109;OV;]". Values that a template has put in may still be guarded.
class ExternalCommand {
    Q_DECLARE_TR_FUNCTIONS(ExternalCommand)

public:
    // The party in front is the one that commands without a casebook mean. Patients are registered when the whole command has been read,
    // unless the client is busy.
    ExternalCommand(const TZVParty &party, bool busy);

    // Answers 0 and gives the steps for the main window; or 1 when the command is invalid, which the user is then told.
    int Parse(const QString &command, QString &steps);

private:
    bool Run(const QString &block);             // false: invalid, and the text tells the user what
    void Add(const QString &step);

    int containerKind_;                         // of the casebook that is meant
    const bool busy_;
    QString text_, casebook_;
    QStringList patients_;                      // to be registered
    bool isValid_ = false, silent_ = false;
};
