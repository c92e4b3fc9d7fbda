#include "modules/economy/session/articlearray.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"

TTrArticle &TArticleArray::AddArticle(TTrArticle line)
{
    line.articleIndex = ++lastArticleIndex;
    line.OnClaimSaved = OnClaimSaved;
    return articles.emplace_back(std::move(line));
}

TTrArticle &TArticleArray::AddStoredArticle(int trArticleID, int payingPart)
{
    TTrArticle &line = AddArticle(TTrArticle::CreateStored(trArticleID, payingPart));
    line.patientInfo.clear();
    return line;
}

void TArticleArray::DeleteArticle(int articleIndex)
{
    articles.remove_if([&](const TTrArticle &line) { return line.articleIndex == articleIndex; });
}

TTrArticle *TArticleArray::FindArticle(int trArticleID)
{
    const auto line = std::ranges::find(articles, trArticleID, &TTrArticle::trArticleID);
    return line == articles.end() ? nullptr : &*line;
}

bool TArticleArray::HasPayingPart(int payingPart) const
{
    return std::ranges::find(articles, payingPart, &TTrArticle::payingPart) != articles.end();
}

Amount TArticleArray::GetFeeSum(int payingPart) const
{
    Amount sum;
    for (const TTrArticle &line : articles)
        if (line.payingPart == payingPart)
            sum += line.fee;
    return sum;
}

bool TArticleArray::DeterminePaymentType(Recordset paymentTypes)
{
    std::set<int> types;
    receiptRequired = false;
    for (const TTrArticle &line : articles) {
        int type = -1;
        bool needsReceipt = true;
        for (const TSelectedItem &item : line.mainItems) {
            if (item.secondaryFunction != ifPaymentTypeNoReceipt && item.secondaryFunction != ifPaymentType)
                continue;
            if (const QString tag = item.secFuncPara.trimmed(); !tag.isEmpty() && paymentTypes.Locate("Tag", tag))
                type = paymentTypes.Int("EcPaymentTypeID");
            needsReceipt &= item.secondaryFunction != ifPaymentTypeNoReceipt;
        }
        types.insert(type);
        receiptRequired |= needsReceipt;
    }
    paymentTypeID = types.empty() ? -1 : types.size() == 1 ? *types.begin() : 0;
    return paymentTypeID > 0;
}

void TArticleArray::SaveArticles(bool print, int payingPart, AddressID address, bool addressOnly)
{
    if (address)
        addressID = address;
    for (TTrArticle &line : articles)
        if (line.payingPart == payingPart)
            line.Save(print, patientID, addressID, addressOnly);
}

void TArticleArray::StoreFreePasses(int payingPart) const
{
    for (const TTrArticle &line : articles)
        for (TSelectedItem item : line.mainItems)
            if (line.payingPart == payingPart && item.freePass.HasChanges()) {
                Ask(&IEcClient::SaveRebateStatus, item.freePass);
                item.freePass.AcceptChanges();          // further lines may have the same one
            }
}
