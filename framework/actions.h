#pragma once
#include "core/base/moduleid.h"

// The name of an action tells where it belongs: "act", two hexadecimal digits, name. Bit n - 1 of the number is element n here, but
// acFrameSet means that neither acPatient nor acUser is set.
enum ActionElement { acShortCut = 1, acButton, acPatient, acUser, acFrameSet, acComponent, acPnlBotom, acSendTo };

QSet<ActionElement> GetActionScope(const QString &actionName);      // empty for a name without "act"
bool ActionMatchesScope(const QString &actionName, int bit);
int PartyKindToActionFlag(int element);                             // the bit of an element; 0x80 for acFrameSet

// An action of a module. Category, tag and image index are properties of it, as of every action.
class TZVAction : public QAction {
    Q_OBJECT

public:
    TZVAction(TModuleID module, const QString &name, QObject *parent);
    TModuleID GetModuleID() const { return module_; }

private:
    const TModuleID module_;
};

// The shortcuts that the user has chosen. Several entries may have the same name; the last one holds.
class TZVShortCutList {
public:
    struct Entry {
        QString name, caption, category;
        QKeySequence shortCut;
        bool enabled = false;
        QIcon image;
    };

    void Clear() { entries_.clear(); }
    void Add(const QAction &action);
    int Count() const { return int(entries_.size()); }
    Entry &GetEntry(int index) { return entries_[index]; }
    const QList<Entry> &Entries() const { return entries_; }

private:
    QList<Entry> entries_;
};
