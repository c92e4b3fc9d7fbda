#pragma once
#include "core/session/settings.h"

// The first three are the user's own, the others are common.
enum TOverviewKind { ovNone, ovPatAdmin, ovJournal, ovMyWork, ovCommon, ovPatAdminCommon, ovMyWorkCommon };
TOverviewKind StrToOverviewKind(const QString &text);       // in any case
QString OverviewKindToStr(TOverviewKind kind);

// Named panel layouts. Their numbers stand in commands, macros and assignments, so a number is never given to another layout.
struct TOverViewRec {
    QString Name, Define;
};
struct OverviewEntry {
    int number = 0;
    QString name;                   // may be empty: of an assigned layout that is gone
    QString type;
    bool operator==(const OverviewEntry &) const = default;
};

QList<OverviewEntry> FillOverviewList(TOverviewKind kind);
TOverViewRec ReadOverviewDefinition(TOverviewKind kind, int number, TRegItem *common = nullptr);
// A number of -1 adds a layout; its new number is the answer. An empty name leaves that of an existing one.
int SaveUserOverview(TOverviewKind kind, const QString &name, int number, const QString &define, const QString &type);
void RenameUserOverview(TOverviewKind kind, int number, const QString &name);
void ClearUserOverviews(TOverviewKind kind, int number);    // deletes one, and its assignments

// Where common layouts are offered. The common branch is "dbCommonOverView"; without one it is read anew.
struct JournalTypeOverviews {
    QList<OverviewEntry> overviews;
    QString runList;                // what opens by itself
};
JournalTypeOverviews LoadJournalTypeOverviews(CaseBookID type, TRegItem *common = nullptr);
QList<OverviewEntry> LoadMyWorkOverviews(UnitID unit, TRegItem *common = nullptr);
// These change the branch that is given; the caller saves it. An empty list ends the assignment.
void SaveJournalTypeOverview(CaseBookID type, const QString &list, TRegItem &common);
void SaveMyWorkOverview(UnitID unit, const QString &list, TRegItem &common);
