#include "modules/prescriptions/swedish/prescription_templates.h"
#include "core/base/text.h"
#include "core/facade/prescriptions/prescsv.h"
#include "formats/xml/prescsvarticledata.h"
#include "shell/settings/registerexport.h"
#include "shell/settings/registerimport.h"

namespace {
// The stored document and the register file name an article's children alike.
template<class List> QList<TemplateArticle> ReadArticles(const List &list)
{
    QList<TemplateArticle> articles;
    for (const auto article : list.AsList()) {
        const bool counted = article.HasChild("Quantity") && !article.Child("Quantity").NodeText().isEmpty();
        articles << TemplateArticle{article.NplPackID(), counted ? std::optional(article.Quantity()) : std::nullopt, article.Package(),
                                    article.ArticleNo()};
    }
    return articles;
}

template<class List> void WriteArticles(const QList<TemplateArticle> &articles, const List &list)
{
    for (const TemplateArticle &from : articles) {
        const auto article = list.Add();
        if (!from.nplPackID.isEmpty())
            article.SetNplPackID(from.nplPackID);
        if (from.quantity)
            article.SetQuantity(*from.quantity);
        if (!from.package.isEmpty())
            article.SetPackage(from.package);
        if (!from.articleNo.isEmpty())
            article.SetArticleNo(from.articleNo);
    }
}

QList<TemplateArticle> StoredArticles(const Recordset &item)
{
    const QString text = item.Text("Article");
    return text.isEmpty() ? QList<TemplateArticle>() : ReadArticles(GetPrescSvArticleData(LoadXMLText(text)));
}

void StoreArticles(const QList<TemplateArticle> &articles, Recordset &item)
{
    const auto document = NewPrescSvArticleData();
    WriteArticles(articles, document);
    SetFieldAsVariant(item, "Article", document.OwnerDocument().XML(), articles.isEmpty());
}

// In the order of the register file's schema, which has the articles and the description after them.
constexpr const char *plainFields[] = {"NplID", "DrugID", "DrugName", "Strength", "Form", "Dosage", "ShortDosage", "WhenNecessary", "AtcCode",
                                       "StartPackage", "Substitute", "Iteration", "IterationInterval", "IterationIntervalPeriod",
                                       "StrengthText", "QuantityText"};

FieldType TypeOf(const Recordset &item, const QString &field) { return item.Fields()[item.Field(field)].type; }

void ExportItems(Recordset items, int parent, const ZRKData::TXMLPrSvTemplateItemList &to)
{
    for (items.First(); !items.Eof(); items.Next()) {
        if (items.Int("ParentItemID") != parent)
            continue;
        const auto item = to.Add();
        item.SetName(items.Text("Name"));
        item.SetFolder(items.Bool("Folder"));
        for (const char *const field : plainFields) {
            const bool isTick = TypeOf(items, field) == FieldType::Boolean;
            if (isTick ? items.Bool(field) : !items.Text(field).isEmpty())
                item.Child(field).SetNodeText(isTick ? XMLText(true) : items.Text(field));
        }
        if (const QList<TemplateArticle> articles = StoredArticles(items); !articles.isEmpty())
            WriteArticles(articles, item.PrSvArticleData());
        if (!items.IsNull("Description"))
            item.SetDescription(items.Text("Description"));
        if (items.Bool("Folder"))
            ExportItems(items, items.Int("ItemID"), item.PrSvTemplateItem());
    }
}

void ImportItems(const ZRKData::TXMLPrSvTemplateItemList &from, int listID, int parent, int depth = 0)
{
    constexpr int deepest = 64;         // a file from outside can nest its groups until the stack ends
    const TemplateServer server = SwedishTemplates();
    for (const auto item : from) {
        if (depth > deepest)
            throw Error(QCoreApplication::translate("PrescriptionTemplates", "The groups of the template list are nested too deeply."));
        Recordset row = server.NewItem(listID, parent);
        row.Set("Name", item.Name());
        row.Set("Folder", item.HasChild("Folder") && item.Folder());
        for (const char *const field : plainFields) {
            const QString text = item.Child(field).NodeText();
            if (text.isEmpty())
                continue;
            if (TypeOf(row, field) == FieldType::Boolean)
                row.Set(field, XMLValue<bool>(text));
            else if (TypeOf(row, field) == FieldType::Integer)
                row.Set(field, XMLValue<int>(text));
            else
                row.Set(field, NormalizeLineBreaks(text));
        }
        StoreArticles(ReadArticles(item.PrSvArticleData()), row);
        SetFieldAsString(row, "Description", item.Description(), true);
        row.Post();
        ImportItems(item.PrSvTemplateItem(), listID, server.saveItem(row), depth + 1);
    }
}

int ListNamed(const QString &name, UserID owner)
{
    for (const TemplateList &list : FromRows<TemplateList>(SwedishTemplates().lists(owner)))
        if (list.name == name && list.userID == owner)
            return list.listID;
    return 0;
}
}

TemplateServer SwedishTemplates()
{
    return TemplateServer::Of(&IPrescSV::GetTemplateListItems);
}

std::optional<TZVPrescTemplate> TZVPrescTemplate::Load(int itemID)
{
    const Recordset item = Ask(&IPrescSV::GetTemplateItem, itemID);
    auto loaded = ReadTemplate<TZVPrescTemplate>(item);
    if (loaded)
        loaded->articles = StoredArticles(item);
    return loaded;
}

void TZVPrescTemplate::WriteTo(Recordset &item) const
{
    ToRow(*this, item);
    StoreArticles(articles, item);
}

void ExportTemplateList(const TemplateList &list, const ZRKData::TXMLRegPrSvTemplate &to)
{
    to.SetName(list.name);
    ExportItems(SwedishTemplates().items(QString(",%1,").arg(list.listID)), 0, to.PrSvTemplateItem());
}

void ImportTemplateList(const ZRKData::TXMLRegPrSvTemplate &from, UserID owner)
{
    const WaitCursor wait;
    const TemplateServer server = SwedishTemplates();
    const int replaced = ListNamed(from.Name(), owner), listID = server.AddList(from.Name(), owner);
    const auto remove = [&](int id) { server.deleteList(id, server.list(id).Int("RowVersion")); };
    try {
        ImportItems(from.PrSvTemplateItem(), listID, 0);
    } catch (...) {
        remove(listID);                 // half a list would stand beside the whole one, under the same name
        throw;
    }
    if (replaced)
        remove(replaced);
}

TZVFormManageTemplate::TZVFormManageTemplate(QWidget *owner, const std::optional<TZVPrescTemplate> &toStore)
    : ManageTemplatesDialog(owner, "ZVFormManageTemplate", SwedishTemplates(), Offered::Of(toStore))
{
    helpContext = HelpContext(1015);
    exportList = [](const TemplateList &list) {
        const auto document = NewZRKData();
        ExportTemplateList(list, document.Data().RegPrSvTemplate().Add());
        SaveRegisterDocument(document, list.name);
    };
    importLists = [this](UserID owner) { Import(owner); };
}

void TZVFormManageTemplate::Import(UserID owner)
{
    bool isBegun = false;
    TZVRegImport dialog(this);
    dialog.SetResourceFolder(QCoreApplication::applicationDirPath() + '/');
    dialog.SetRegisters({TZVRegisterImport::RegisterKind("RegPrSvTemplate")});
    dialog.onGetCaption = [owner](const TXMLNode &element, int) {
        const QString name = element.As<ZRKData::TXMLRegPrSvTemplate>().Name();
        return tr("Prescription templates: ") + name + (ListNamed(name, owner) ? tr(" (Overwrite)") : QString());
    };
    dialog.onImport = [&](const TXMLNode &element, int) {
        isBegun = true;
        ImportTemplateList(element.As<ZRKData::TXMLRegPrSvTemplate>(), owner);
    };
    dialog.ShowModal();
    if (isBegun)
        Changed();
}

#include "moc_prescription_templates.cpp"
