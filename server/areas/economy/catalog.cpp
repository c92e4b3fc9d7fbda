#include "server/areas/economy/economy.h"

namespace economy {
namespace {
QString Setting(const QString &document, QStringView element)
{
    QXmlStreamReader xml(document);
    if (xml.readNextStartElement())
        for (; xml.readNextStartElement(); xml.skipCurrentElement())
            if (xml.name() == element)
                return xml.readElementText().trimmed();
    return {};
}

void NeedMayCompose(Call &call, int module)
{
    const QString settings = call.store.Value("SELECT Settings FROM EcModule WHERE EcModuleID = ?", {module}).toString();
    const QString everybody = Setting(settings, u"AddingArtDuringRegistration");
    if (everybody.compare("true", Qt::CaseInsensitive) != 0 && everybody.toInt() == 0)
        call.NeedAdminLevel(TAdminLevel(Setting(settings, u"AdminLevelForConfigureMode").toInt()));
}

int ModuleOf(Store &store, int article)
{
    const QVariant module = store.Value("SELECT EcModuleID FROM EcArticle WHERE EcArticleID = ?", {article});
    if (!module.isValid())
        throw ServerError(erNoRecordAffected, "EcArticle");
    return module.toInt();
}

// Cashiers type codes in upper or lower case, so two codes must differ in more than that.
void NeedFreeCode(Store &store, int module, int article, const QString &code)
{
    if (code.isEmpty())
        return;
    for (Recordset others = store.Read("SELECT EcArticleCode FROM EcArticle WHERE EcModuleID = ? AND EcArticleID <> ?", {module, article});
         !others.Eof(); others.Next())
        if (Store::Fold(others.Text(0)) == code)
            throw ServerError(erArticleExists);
}
}

int SaveArticle(Call &call, const Recordset &article, const Recordset &items)
{
    Store &store = call.store;
    const SentRow row = Only(article, erMultipleEcArticles);
    int id = row.Int("EcArticleID");
    const bool isNew = id <= 0;
    const int module = isNew ? row.Int("EcModuleID") : ModuleOf(store, id);
    NeedMayCompose(call, module);
    NeedFreeCode(store, module, id, Store::Fold(row["EcArticleCode"].toString()));
    SqlColumns ours{{"EcModuleID", module}};
    if (isNew) {
        id = store.NextID("EcArticleID");
        ours.emplace_back("Active", true);
    }
    ours.emplace_back("EcArticleID", id);
    store.Put("EcArticle", row.Columns(store, "EcArticle", sent::article, ours));
    if (isNew || !Touched(items).isEmpty()) {
        store.Run("DELETE FROM EcArticleItem WHERE EcArticleID = ?", {id});
        for (const SentRow &item : Present(items))
            store.Put("EcArticleItem", item.Columns(store, "EcArticleItem", sent::articleItem, {{"EcArticleID", id}}));
    }
    return id;
}

void AddToCategory(Call &call, int article, int category, int sortOrder)
{
    NeedMayCompose(call, ModuleOf(call.store, article));
    call.store.Put("EcArticleCategory", {{"EcCategoryID", category}, {"EcArticleID", article}, {"SortOrder", sortOrder}});
}

void SavePayingParty(Call &call, const Recordset &party)
{
    Store &store = call.store;
    for (const SentRow &row : Touched(party))
        if (row.State() == RowState::Deleted)
            store.Run("DELETE FROM PatientPayingParty WHERE PatientID = ?", {row.Int("PatientID")});
    for (const SentRow &row : Touched(party))
        if (row.State() != RowState::Deleted)
            store.Put("PatientPayingParty", row.Columns(store, "PatientPayingParty", "PatientID, AddressID, RelativeID"));
}
}
