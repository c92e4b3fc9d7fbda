#pragma once
#include "framework/macrostore.h"
#include "framework/storedposform.h"

class TfrmMain;

// Chooses one of the macros that are offered at a place: the user's own first, then those of all users.
class TfrmSelectMacro : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmSelectMacro(QWidget *owner, const MacroPlace &place);
    QString GetSelectedMacroCommand() const;

private:
    const int kind_;
    const TMactoListCommand store_;
    QListWidget *const lstMacroList;
    QList<TCommandIDRec> macros_;                       // of the lines
};

// Stores a command text as a new macro of the user. mrRetry: he wants to go on in the macro editor.
class TfrmMacroSimpleCreate : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmMacroSimpleCreate(QWidget *owner, const MacroPlace &place, const QString &placeName, const QString &command, bool isStartMacro);
    QString GetMacroName() const { return edtMacroName->text(); }
    bool GetStartup() const { return chkSetStartup->isChecked(); }

private:
    QLineEdit *const edtMacroName;
    QCheckBox *const chkSetStartup;
};

// What is open in the shown container can be stored as a macro, and opened again by it.
class MacroActions : public QObject {
    Q_OBJECT

public:
    explicit MacroActions(TfrmMain &main) : main_(main) {}

    void ChooseMacro();
    void CreateMacro(bool isStartMacro);
    void StoreCommonRunList();                          // for all casebooks of the type

private:
    MacroPlace Place() const;

    TfrmMain &main_;
};
