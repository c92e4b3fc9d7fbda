#pragma once
#include "framework/macrocommand.h"
#include "framework/storedposform.h"

// Of a step of a macro: the module, and "OverView" or "New". Both are empty for what opens no module.
void ParseMacroCaption(const QString &command, QString &moduleCaption, QString &kindCaption);

// Chooses one of the commands that modules offer.
class TfrmMacroCommand : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmMacroCommand(QWidget *owner = nullptr);
    void SetFilterKind(int kind) { kind_ = kind; }                      // of the container in which the command will run
    void SetCommandSource(CaseBookID caseBook) { caseBook_ = caseBook; }

    QString GetSelectedCommand() const;
    QString GetSelectedCaption() const;         // "OverView" or "New"
    QString GetSelectedModule() const;

protected:
    void showEvent(QShowEvent *event) override;

private:
    void Fill();

    QTreeWidget *const tree_;
    int kind_ = 1;
    CaseBookID caseBook_;
};

// Edits a new macro of the user and stores it.
class TfrmMacroEdit : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmMacroEdit(QWidget *owner, const QString &name, bool startMacro, const QString &command, int kind, CaseBookID caseBook);

private:
    void ShowSteps(int selected);
    void UpdateButtons();
    void AddStep();
    void Move(int by);
    bool Store();

    const int kind_;
    const CaseBookID caseBook_;
    TZVMacroListCommand macro_;
    QLineEdit *const edtMacroName_;
    QCheckBox *const chkSetStartup_, *const chkHalt_;
    QListWidget *const lstSteps_;
    QPushButton *btnDelete_, *btnUp_, *btnDown_;
};

// Shows the running macro, from which the user can go on at another step.
class TfrmMacroRunView : public QWidget {
    Q_OBJECT

public:
    explicit TfrmMacroRunView(QWidget *parent = nullptr);

    void SetMacro(const QString &name, const QString &id, const QStringList &steps, int current);
    void Clear() { SetMacro({}, {}, {}, 0); }
    QString GetMacroCaption() const;            // runs it from the selected step; empty without a macro
    bool WantsContinue() const { return continue_; }        // how the view was closed
    bool WantsUnload() const { return unload_; }

signals:
    void Closed();

private:
    void Close(bool goOn, bool unload);

    QLabel *const lblName_;
    QListWidget *const lstSteps_;
    QString name_, id_;
    QStringList steps_;
    bool continue_ = false, unload_ = false;
};
