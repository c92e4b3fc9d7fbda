#include "framework/overviewstore.h"
#include "core/base/text.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/usersettings.h"

namespace {
constexpr const char *kindNames[] = {"ovNone", "ovPatAdmin", "ovJournal", "ovMyWork", "ovCommon", "ovPatAdminCommon", "ovMyWorkCommon"};
const QString commonBranch = "dbCommonOverView";
constexpr char assignments[][14] = {"JournalTypeOV", "MyWorkTypeOV"};

// The path of the user's own definitions in the settings of the session, or of the common ones in their branch.
QString DefinitionsPath(TOverviewKind kind)
{
    constexpr const char *own[] = {"dbUser\\PatAdminOverView", "dbUser\\JournalOverView", "dbUser\\MyWorkOverView"};
    return kind < ovCommon ? own[kind - ovPatAdmin] : "OVDef";
}

template<class F> void WithDefinitions(TOverviewKind kind, F &&use, bool change = false)
{
    if (kind == ovNone)
        return;
    if (kind < ovCommon)
        return change ? ChangeUserSettings(use) : use(*FrameData()->settings);
    const std::unique_ptr<TRegItem> common = LoadDbSettings(commonBranch);
    use(*common);
    if (change)
        SaveDbSettings(*common);
}

QString NodeName(int number)
{
    return QString("\\OverView[%1]").arg(number);
}

QList<OverviewEntry> Definitions(TRegItem &root, TOverviewKind kind)
{
    QList<OverviewEntry> entries;
    TRegItem *list = root.FindItem(DefinitionsPath(kind));
    for (int i = 0; list && i < list->Count(); ++i) {
        const TRegItem *item = list->GetChild(i);
        const TZVCustomSettings values(list->GetChild(i));
        const QString type = values.ReadString("Type", {});
        const bool ofMyWork = StrToOverviewKind(type) == ovMyWorkCommon;
        if (item->Name().contains("OverView[") && (kind < ovCommon || ofMyWork == (kind == ovMyWorkCommon)))
            entries << OverviewEntry{GetIndexFromItemName(item->Name()), values.ReadString("Name", {}), type};
    }
    return entries;
}

QString AssignmentPath(CaseBookID type)
{
    return QString("JournalTypeOV\\JournalType[%1]").arg(type.value);
}

QString AssignmentPath(UnitID unit)
{
    return QString("MyWorkTypeOV\\UnitID[%1]").arg(unit.value);
}

QList<OverviewEntry> Assigned(TRegItem &common, const QString &path, TOverviewKind kind)
{
    QList<OverviewEntry> entries;
    const QList<OverviewEntry> definitions = Definitions(common, kind);
    const TRegItem *item = common.FindItem(path);
    for (const QString &text : (item ? item->GetValueAsString() : QString()).split(';', Qt::SkipEmptyParts)) {
        const auto found = std::ranges::find(definitions, text.toInt(), &OverviewEntry::number);
        entries << (found == definitions.end() ? OverviewEntry{text.toInt()} : *found);
    }
    return entries;
}

void Assign(TRegItem &common, const QString &path, const QString &list)
{
    if (!list.isEmpty())
        TZVCustomSettings(&common).WriteString(path, list);
    else if (common.FindItem(path))
        common.DeleteItem(path);
}

// A number that no layout has, and that is assigned nowhere: a place that was given a deleted layout must not show a new one.
int NextNumber(TRegItem &root, TOverviewKind kind)
{
    const TZVCustomSettings definitions(&root, DefinitionsPath(kind));
    int last = definitions.ReadInteger("LastNumber", 0);
    for (int i = 0; i < definitions.GetNode()->Count(); ++i)
        last = qMax(last, GetIndexFromItemName(definitions.GetNode()->GetChild(i)->Name()));
    for (const char *name : assignments) {
        TRegItem *lists = kind < ovCommon ? nullptr : root.FindItem(name);
        for (int i = 0; lists && i < lists->Count(); ++i)
            for (const QString &number : lists->GetChild(i)->GetValueAsString().split(';'))
                last = qMax(last, number.toInt());
    }
    definitions.WriteInteger("LastNumber", last + 1);
    return last + 1;
}
}

TOverviewKind StrToOverviewKind(const QString &text)
{
    const auto *found = std::ranges::find_if(kindNames, [&](const char *name) { return text.compare(QLatin1String(name), Qt::CaseInsensitive) == 0; });
    return found == std::end(kindNames) ? ovNone : TOverviewKind(found - kindNames);
}

QString OverviewKindToStr(TOverviewKind kind)
{
    return kindNames[kind >= ovNone && kind <= ovMyWorkCommon ? kind : ovNone];
}

QList<OverviewEntry> FillOverviewList(TOverviewKind kind)
{
    QList<OverviewEntry> entries;
    WithDefinitions(kind, [&](TRegItem &root) { entries = Definitions(root, kind); });
    return entries;
}

TOverViewRec ReadOverviewDefinition(TOverviewKind kind, int number, TRegItem *common)
{
    TOverViewRec record;
    const auto read = [&](TRegItem &root) {
        TRegItem *item = root.FindItem(DefinitionsPath(kind) + NodeName(number));
        if (item && item->FindItem("OVDefine"))
            record = {TZVCustomSettings(item).ReadString("Name", {}), TZVCustomSettings(item).ReadString("OVDefine", {})};
    };
    if (common)
        read(*common);
    else
        WithDefinitions(kind, read);
    return record;
}

int SaveUserOverview(TOverviewKind kind, const QString &name, int number, const QString &define, const QString &type)
{
    WithDefinitions(kind, [&](TRegItem &root) {
        const bool isNew = number == -1;
        if (isNew)
            number = NextNumber(root, kind);
        const TZVCustomSettings item(&root, DefinitionsPath(kind) + NodeName(number));
        item.WriteString("OVDefine", define);
        if (isNew || item.GetNode()->FindItem("Type"))
            item.WriteString("Type", type);
        if (isNew || !name.isEmpty())
            item.WriteString("Name", name);
    }, true);
    return number;
}

void RenameUserOverview(TOverviewKind kind, int number, const QString &name)
{
    WithDefinitions(kind, [&](TRegItem &root) {
        if (TRegItem *const item = root.FindItem(DefinitionsPath(kind) + NodeName(number)))         // or it was deleted at another desk
            TZVCustomSettings(item).WriteString("Name", name);
    }, true);
}

void ClearUserOverviews(TOverviewKind kind, int number)
{
    WithDefinitions(kind, [&](TRegItem &root) {
        NextNumber(root, kind);                 // so that the number is never given again
        if (const QString path = DefinitionsPath(kind) + NodeName(number); root.FindItem(path))
            root.DeleteItem(path);
        for (const char *name : assignments) {
            TRegItem *lists = kind < ovCommon ? nullptr : root.FindItem(name);
            for (int i = lists ? lists->Count() - 1 : -1; i >= 0; --i) {
                QStringList numbers = lists->GetChild(i)->GetValueAsString().split(';', Qt::SkipEmptyParts);
                if (numbers.removeAll(QString::number(number)) > 0)
                    Assign(*lists, lists->GetChild(i)->Name(), numbers.join(';'));
            }
        }
    }, true);
}

JournalTypeOverviews LoadJournalTypeOverviews(CaseBookID type, TRegItem *common)
{
    const std::unique_ptr<TRegItem> fresh = common ? nullptr : LoadDbSettings(commonBranch);
    TRegItem &root = common ? *common : *fresh;
    const TZVCustomSettings run(root.FindItem(QString("RunList\\RunList[%1]").arg(type.value)));
    const bool old = run.GetNode() && run.GetNode()->FindItem("JourType");
    return {Assigned(root, AssignmentPath(type), ovCommon), old ? QString() : run.ReadString("Run", {})};
}

QList<OverviewEntry> LoadMyWorkOverviews(UnitID unit, TRegItem *common)
{
    const std::unique_ptr<TRegItem> fresh = common ? nullptr : LoadDbSettings(commonBranch);
    return Assigned(common ? *common : *fresh, AssignmentPath(unit), ovMyWorkCommon);
}

void SaveJournalTypeOverview(CaseBookID type, const QString &list, TRegItem &common)
{
    Assign(common, AssignmentPath(type), list);
    const QString run = QString("RunList\\RunList[%1]").arg(type.value);
    if (common.FindItem(run) && (!list.isEmpty() || common.FindItem(run + "\\JourType")))
        common.DeleteItem(run);                 // an assignment takes the place of a run list
}

void SaveMyWorkOverview(UnitID unit, const QString &list, TRegItem &common)
{
    Assign(common, AssignmentPath(unit), list);
}
