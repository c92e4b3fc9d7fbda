#pragma once
#include "core/session/settings.h"

// A stored macro: its id, and whether it stands in the user's own list or in that of all users.
struct TCommandIDRec {
    QString id;
    bool user = false;
};

struct TCommandInfoRec : TCommandIDRec {
    QString name;
    QString command;                // steps joined by "#"
};

// Where macros are offered: in "My work" for a unit, in casebooks for their type.
struct MacroPlace {
    MacroPlace(UnitID unit) : kind(1), node(QString("UT[%1]").arg(unit.value)) {}
    MacroPlace(CaseBookID type) : kind(type == patientAdministration ? 3 : 2), node(QString("CT[%1]").arg(type.value)) {}

    int kind;                       // of the container; each kind has macros of its own
    QString node;
};

// The stored macros. Changes are seen here at once and stored by Save.
class TMactoListCommand {
public:
    enum Lists { Common = 1, User = 2, Both = 3 };
    explicit TMactoListCommand(Lists lists = Both, bool load = true);

    QString GetDefaultMacro(bool user, const MacroPlace &place) const;              // an id, or empty
    QString FindMacroByName(bool user, int kind, const QString &id) const;          // despite its name: the name for an id
    TCommandInfoRec GetMacro(bool user, int kind, const QString &id) const;         // without id when there is none
    bool NameExists(bool user, int kind, const QString &name) const;                // in any case
    QStringList GetAttached(bool user, const MacroPlace &place) const;              // ids, also of macros that are gone
    QString GetMacroCommandCaption(bool user, int kind, const QString &id) const;   // the text that runs it; empty when there is none

    TCommandInfoRec AddMacro(bool user, const QString &name, const QString &command, const QString &id, int kind);
    void Attach(bool user, const MacroPlace &place, const QString &id);             // once
    void Detach(bool user, const MacroPlace &place, const QString &id);             // from the last place: the macro is deleted
    void SetDefaultMacro(bool user, const MacroPlace &place, const QString &id);    // empty: none
    void Save();

private:
    std::unique_ptr<TRegItem> lists_[2];        // common, user
};

// Stores a new macro of the user and offers it at the place. False: he has one of that name already, and is told so.
bool AddUserMacro(const MacroPlace &place, const QString &name, const QString &command, bool isStartMacro);

// What runs by itself at the place: the user's own choice goes before that of all. Empty when there is none, or the user wants none.
QString GetStartMacro(const MacroPlace &place);

// What opens by itself with every casebook of the type.
void SaveCommonRunList(CaseBookID type, const QString &text);
