#include "modules/economy/cashregister/catalogue.h"
#include "core/base/msgdialogs.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"

namespace {
struct PriceRow {
    int ecArticleID = 0, ecItemID = 0, ecItemTypeID = 0;
    Amount fee, compensation;
    QString extFilterValue;
    std::optional<int> compLevel;
    bool replaceFee = false, ackumulate = false, netCompensation = false;

    static constexpr auto Fields()
    {
        using P = PriceRow;
        return std::tuple{Field{"EcArticleID", &P::ecArticleID}, Field{"EcItemID", &P::ecItemID}, Field{"EcItemTypeID", &P::ecItemTypeID},
                          Field{"Fee", &P::fee}, Field{"Compensation", &P::compensation}, Field{"ExtFilterValue", &P::extFilterValue},
                          Field{"CompLevel", &P::compLevel}, Field{"ReplaceFee", &P::replaceFee}, Field{"Ackumulate", &P::ackumulate},
                          Field{"NetCompensation", &P::netCompensation}};
    }
};

void AddArticleFees(const PriceRow &price, EcArticle &article)
{
    article.fee = price.replaceFee ? price.fee : article.fee + price.fee;
    article.compensation += price.compensation;
}
}

bool EcCatalogue::Load(int ecModuleID, int ecCashRegID)
{
    EcCatalogue read;       // when the connection is lost in between, the articles would stand there without their fees
    read.ecModuleID_ = ecModuleID;
    read.ecCashRegID_ = ecCashRegID;
    const bool complete = read.Read();
    if (complete)
        *this = std::move(read);
    return complete;
}

bool EcCatalogue::Read()
{
    const Recordset module = Ask(&IEcClient::GetEcModule, ecModuleID_);
    moduleItemTypeID_ = module.Int("EcItemTypeID");
    statusItemTypeID = module.Int("StatusEcItemTypeID");
    steps = LoadItemTypes(ecModuleID_, itemTypes);
    if (steps.isEmpty())
        return false;
    ReadArticles();
    if (std::ranges::all_of(articles_, [](const EcArticle &article) { return article.itemIDs.isEmpty(); }))
        return TellTableEmpty("EcArticleItem"), false;
    categories = ecCashRegID_ ? Ask(&IEcClient::GetCashRegisterCategories, ecCashRegID_) : Ask(&IEcClient::GetArticleCategories, ecModuleID_);
    itemCodes = Ask(&IEcClient::GetItemCodes, ecModuleID_);
    LoadStructureArticles();
    paymentTypes = Ask(&IEcClient::GetPaymentTypes, ecModuleID_, true);
    paymentTypes.SetSort("SortOrder");
    if (paymentTypes.IsEmpty())
        return TellTableEmpty("ADOEcPaymentType"), false;
    return true;
}

void EcCatalogue::ReadArticles()
{
    moduleItems = Ask(&IEcClient::GetItems, ecModuleID_);
    items = FromRows<EcItem>(moduleItems);
    for (int place = 0; const EcItem &item : items)
        itemPlaces_[item.ecItemID] = place++;

    articles_ = FromRows<EcArticle>(Ask(&IEcClient::GetArticles, ecModuleID_));
    for (int place = 0; const EcArticle &article : articles_)
        articlePlaces_[article.ecArticleID] = place++;
    QHash<int, int> lastType;
    for (const PriceRow &price : FromRows<PriceRow>(Ask(&IEcClient::GetArticleItemPrices, ecModuleID_))) {
        if (!articlePlaces_.contains(price.ecArticleID))
            continue;
        EcArticle &article = articles_[articlePlaces_[price.ecArticleID]];
        article.itemIDs << price.ecItemID;
        lastType[price.ecArticleID] = price.ecItemTypeID;
        AddArticleFees(price, article);
        if (price.ecItemTypeID == moduleItemTypeID_) {
            article.extFilterValue = price.extFilterValue;
            article.compLevel = price.compLevel;
            article.ackumulate = price.ackumulate;
            article.netCompensation = price.netCompensation;
        }
    }
    for (EcArticle &article : articles_)
        article.listName = lastType.value(article.ecArticleID) == steps.last().ecItemTypeID ? article.name : article.name.trimmed() + " ..";
    LoadCategoryLinks();
}

void EcCatalogue::LoadCategoryLinks()
{
    QList<int> registers{ecCashRegID_};
    if (ecCashRegID_) {
        for (Recordset rows = Ask(&IEcClient::GetArticlesNotExcluded, ecCashRegID_); !rows.Eof(); rows.Next())
            articlesOfCategory_[0] << rows.Int("EcArticleID");
    } else {
        for (const EcArticle &article : articles_)
            articlesOfCategory_[0] << article.ecArticleID;
        registers.clear();
        for (Recordset rows = Ask(&IEcClient::GetCashRegisters, ecModuleID_); !rows.Eof(); rows.Next())
            registers << rows.Int("EcCashRegID");
    }
    for (const int cashReg : registers) {
        QHash<int, QList<int>> links;
        for (Recordset rows = Ask(&IEcClient::GetCashRegisterArticleCategories, cashReg); !rows.Eof(); rows.Next())
            links[rows.Int("EcCategoryID")] << rows.Int("EcArticleID");
        articlesOfCategory_.insert(links);
    }
}

void EcCatalogue::LoadStructureArticles()
{
    structures_ = FromRows<EcStructureArticle>(Ask(&IEcClient::GetStructureArticles, ecModuleID_));
    QHash<int, QList<EcStructureArticle::Line>> lines;
    bool complete = true;
    for (Recordset rows = Ask(&IEcClient::GetStructureArticleLines, ecModuleID_); !rows.Eof(); rows.Next()) {
        lines[rows.Int("EcStructureArticleID")].append({rows.Int("EcArticleID"), rows.Int("PayingPart")});
        complete &= Article(rows.Int("EcArticleID")) != nullptr;
    }
    if (!complete)
        MessageDlgDefault(QObject::tr("Error. Article not found"), mtError, mbOK);
    for (EcStructureArticle &structure : structures_)
        structure.lines = lines.value(structure.ecStructureArticleID);
    for (Recordset rows = Ask(&IEcClient::GetStructureArticleCategories, ecModuleID_); !rows.Eof(); rows.Next())
        structuresOfCategory_[rows.Int("EcCategoryID")] << rows.Int("EcStructureArticleID");
}

const EcArticle *EcCatalogue::Article(int ecArticleID) const
{
    const int place = articlePlaces_.value(ecArticleID, -1);
    return place < 0 ? nullptr : &articles_[place];
}

const EcItem *EcCatalogue::Item(int ecItemID) const
{
    const int place = itemPlaces_.value(ecItemID, -1);
    return place < 0 ? nullptr : &items[place];
}

std::vector<const EcArticle *> EcCatalogue::Articles(int category) const
{
    std::vector<const EcArticle *> found;
    for (const int id : articlesOfCategory_.value(category))
        if (const EcArticle *const article = Article(id))
            found.push_back(article);
    return found;
}

std::vector<EcStructureArticle> EcCatalogue::StructureArticles(int category) const
{
    std::vector<EcStructureArticle> found = structures_;
    const QList<int> ids = structuresOfCategory_.value(category);
    std::erase_if(found, [&](const EcStructureArticle &one) { return category && !ids.contains(one.ecStructureArticleID); });
    return found;
}

const EcArticle *EcCatalogue::ArticleWithFunction(int primaryFunction) const
{
    for (const bool inUse : {true, false})          // a former item keeps its function
        for (const EcArticle &article : articles_)
            for (const int id : article.itemIDs)
                if (const EcItem *const item = Item(id); item && item->primaryFunction == primaryFunction && item->active == inUse)
                    return &article;
    return nullptr;
}

const EcArticle *EcCatalogue::ArticleOfItems(const TArrSelectedItem &chosen) const
{
    const auto article = std::ranges::find_if(articles_, [&](const EcArticle &one) {
        return one.itemIDs.size() == chosen.size() && std::ranges::all_of(chosen, [&](const TSelectedItem &item) { return one.itemIDs.contains(item.ecItemID); });
    });
    return article == articles_.end() ? nullptr : &*article;
}

int EcCatalogue::StepNumber(int ecItemTypeID) const
{
    const auto step = std::ranges::find(steps, ecItemTypeID, &TEcItemTypeNameInfo::ecItemTypeID);
    return step == steps.end() ? 0 : int(step - steps.begin()) + 1;
}
