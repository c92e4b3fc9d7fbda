#pragma once
#include "core/base/recordset.h"

// Payments and their lines as the server lists them, with what is looked up and worked out for each. Rows are counted from 0.
class PaymentData {
public:
    PaymentData(const Recordset &payments, const Recordset &articles, Recordset paymentTypes);
    Q_DISABLE_COPY_MOVE(PaymentData)

    const Recordset Payments, Articles;

    // Money comes as Amount. A line also has the fields of its payment.
    std::function<QVariant(int row)> OfPayment(const QString &field) const;
    std::function<QVariant(int row)> OfArticle(const QString &field) const;

    int PaymentOf(int article) const { return paymentOf_[article]; }        // -1 when it is not listed
    std::vector<int> ArticlesOf(const std::vector<int> &payments) const;
    // Those with one of the articles; all, when none is named.
    std::vector<int> Rows(bool articles, const QList<int> &ecArticleIDs) const;
    Recordset PrintRows(bool articles, const std::vector<int> &rows) const;         // with every field

private:
    QHash<int, QString> paymentItems_;
    std::vector<int> paymentOf_;
    std::vector<std::vector<int>> articlesOf_;
};
