#include "server/links.h"

namespace {
QString Letter(LinkKind kind)
{
    return QChar(char(kind));
}

QString KeyText(const LinkOwner &owner)
{
    return owner.key.Value().toString().toUpper();
}

int Number(const Recordset &links, int row, QStringView name)
{
    const int field = links.FindField(name);
    const int number = field < 0 ? 0 : links.ValueAt(row, field).toInt();
    return number == -1 ? 0 : number;
}
}

Recordset ReadLinks(Store &store, const LinkOwner &owner, const char *keyField)
{
    const bool isGuid = owner.key.Value().typeId() == QMetaType::QString;
    const QString key = !keyField ? QString() : QString(isGuid ? "l.OwnerKey AS %1:guid, " : "CAST(l.OwnerKey AS INTEGER) AS %1:int, ").arg(keyField);
    return store.Read("SELECT " + key + "l.JournalTypeID, l.DataRowID, r.ModuleID FROM DataRowLink l LEFT JOIN DataRow r ON r.DataRowID = l.DataRowID "
                      "WHERE l.OwnerKind = ? AND l.OwnerKey = ? AND l.OwnerVersion = ? ORDER BY l.LinkNo", {Letter(owner.kind), KeyText(owner), owner.version});
}

void ReplaceLinks(Store &store, const LinkOwner &owner, const Recordset &links)
{
    DeleteLinks(store, owner);
    int count = 0;
    for (int row = 0; row < links.RowCount(); ++row) {
        if (links.State(row) == RowState::Deleted)
            continue;
        const int record = Number(links, row, u"DataRowID"), named = Number(links, row, u"JournalTypeID");
        // A link opens the record in the casebook where the record stands, also when it was copied in another one.
        const QVariant casebook = record ? store.Value("SELECT JournalTypeID FROM DataRow WHERE DataRowID = ?", {record}) : QVariant(named);
        if (!casebook.isValid())
            throw ServerError(erWrongLinkedDataRow);
        if ((named || !record) && !store.Value("SELECT 1 FROM JournalType WHERE JournalTypeID = ?", {named}).isValid())
            throw ServerError(erWrongLinkedCaseBook);
        store.Insert("DataRowLink", {{"OwnerKind", Letter(owner.kind)}, {"OwnerKey", KeyText(owner)}, {"OwnerVersion", owner.version},
                                     {"LinkNo", ++count}, {"JournalTypeID", casebook.toInt()}, {"DataRowID", record}});
    }
}

void DeleteLinks(Store &store, const LinkOwner &owner)
{
    store.Run("DELETE FROM DataRowLink WHERE OwnerKind = ? AND OwnerKey = ? AND OwnerVersion = ?", {Letter(owner.kind), KeyText(owner), owner.version});
}

QString LinkCount(LinkKind kind, const char *keyColumn, const char *versionColumn)
{
    return QString("(SELECT COUNT(*) FROM DataRowLink counted WHERE counted.OwnerKind = '%1' AND counted.OwnerKey = CAST(%2 AS TEXT) "
                   "AND counted.OwnerVersion = %3)").arg(Letter(kind), keyColumn, versionColumn);
}
