#pragma once
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/session/selecteditem.h"

struct EcItem : TSelectedItem {
    QString tag;
    double taxPercentage = 0;
    bool active = false;

    static constexpr auto Fields()
    {
        return std::tuple_cat(TSelectedItem::Fields(),
                              std::tuple{Field{"EcItemTag", &EcItem::tag}, Field{"TaxPercentage", &EcItem::taxPercentage}, Field{"Active", &EcItem::active}});
    }
};

struct EcArticle {
    int ecArticleID = 0;
    QString name, shortName, ecArticleCode, account;
    double taxPercentage = 0;
    int payingPart = ppPatient;

    // From its items
    QList<int> itemIDs;
    QString listName;                   // two dots tell that items are still to be chosen
    Amount fee, compensation;
    QString extFilterValue;
    std::optional<int> compLevel;       // none: nothing is claimed for it
    bool ackumulate = false, netCompensation = false;

    static constexpr auto Fields()
    {
        using A = EcArticle;
        return std::tuple{Field{"EcArticleID", &A::ecArticleID}, Field{"Name", &A::name}, Field{"ShortName", &A::shortName},
                          Field{"EcArticleCode", &A::ecArticleCode}, Field{"Account", &A::account},
                          Field{"TaxPercentage", &A::taxPercentage}, Field{"PayingPart", &A::payingPart}};
    }
};

// Several articles that are taken together, each with its own payer.
struct EcStructureArticle {
    struct Line {
        int ecArticleID, payingPart;
    };
    int ecStructureArticleID = 0;
    QString name;
    QList<Line> lines;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"EcStructureArticleID", &EcStructureArticle::ecStructureArticleID}, Field{"Name", &EcStructureArticle::name}};
    }
};

// What a cash register sells. What its functions point to stands until the articles are read again.
class EcCatalogue {
public:
    TEcItemTypeNameArr steps;           // of the item choice
    Recordset itemTypes, moduleItems, itemCodes, categories, paymentTypes;
    std::vector<EcItem> items;
    int statusItemTypeID = 0;

    // Without a register: all of the module. What was read before stays when it is false, after a message, or throws.
    bool Load(int ecModuleID, int ecCashRegID);
    bool LoadAgain() { return Load(ecModuleID_, ecCashRegID_); }

    const EcArticle *Article(int ecArticleID) const;
    const EcItem *Item(int ecItemID) const;
    std::vector<const EcArticle *> Articles(int category) const;        // 0: all that the register offers
    std::vector<EcStructureArticle> StructureArticles(int category) const;
    const EcArticle *ArticleWithFunction(int primaryFunction) const;
    const EcArticle *ArticleOfItems(const TArrSelectedItem &chosen) const;      // that has these and no others
    int StepNumber(int ecItemTypeID) const;             // from 1; 0 for a type that is no step

private:
    bool Read();
    void ReadArticles();
    void LoadCategoryLinks();
    void LoadStructureArticles();

    int ecModuleID_ = 0, ecCashRegID_ = 0, moduleItemTypeID_ = 0;
    std::vector<EcArticle> articles_;
    std::vector<EcStructureArticle> structures_;
    QHash<int, int> articlePlaces_, itemPlaces_;
    QHash<int, QList<int>> articlesOfCategory_, structuresOfCategory_;
};
