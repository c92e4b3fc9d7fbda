#include "modules/economy/session/articlearray.h"
#include "core/base/guarded.h"
#include "core/facade/answerlost.h"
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

Amount TArticleArray::Sum(Amount TTrArticle::*amount, int payingPart) const
{
    Amount sum;
    for (const TTrArticle &line : articles)
        if (line.payingPart == payingPart)
            sum += line.*amount;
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

void TArticleArray::SaveArticles(bool print, int payingPart, AddressID company)
{
    addressID = company;
    std::vector<const TTrArticle *> added;
    for (const TTrArticle &line : articles)
        if (line.payingPart == payingPart && !line.stored)
            added.push_back(&line);
    try {
        StoreArticles(payingPart, company);
    } catch (const AnswerLost &) {
        if (!AreStored(payingPart, company))
            throw;
    }
    ShowAsStored(payingPart);
    if (print)
        for (const TTrArticle *const line : added)
            guarded(nullptr, [line] { line->PrintSingleArticle(); });       // it is stored, whatever the printer does
}

// All or none: who gives the rest up after an error would leave the company with half of them.
void TArticleArray::StoreArticles(int payingPart, AddressID company)
{
    const WaitCursor wait;
    QList<IEcClient::LineToPay> unsaved;
    for (TTrArticle &line : articles) {
        if (line.payingPart != payingPart)
            continue;
        unsaved << line.Unsaved(patientID, company);
        if (line.stored && line.addressID != company) {
            Recordset &row = unsaved.last().line[0] = Ask(&IEcClient::GetTrArticle, line.trArticleID);
            SetFieldAsVariant(row, "AddressID", company.value, !company);
            row.Post();
        }
    }
    Ask(&IEcClient::SaveTrArticles, unsaved);
}

// While the server is silent nobody knows: tried again, they are refused then.
bool TArticleArray::AreStored(int payingPart, AddressID company) const
{
    try {
        return std::ranges::all_of(articles, [&](const TTrArticle &line) {
            if (line.payingPart != payingPart)
                return true;
            const Recordset row = Ask(&IEcClient::GetTrArticle, line.trArticleID);
            return !row.IsEmpty() && row.Get<AddressID>("AddressID") == company;
        });
    } catch (const FacadeError &) {
        return false;
    }
}

void TArticleArray::ShowAsStored(int payingPart)
{
    QMap<int, ClaimSavedHandler> agreements;
    for (TTrArticle &line : articles) {
        if (line.payingPart != payingPart)
            continue;
        line.MarkStored(patientID, addressID);
        if (line.ecContractID > 0 && line.ackumulate && !line.trArticleClaimID && line.OnClaimSaved)
            agreements[line.ecContractID] = line.OnClaimSaved;
    }
    guarded(nullptr, [&] {
        for (const auto &[contract, show] : agreements.asKeyValueRange())
            show(Ask(&IEcClient::GetEcContract, contract));
    });
}
