#include "modules/economy/accounting/paymentdata.h"
#include "core/base/convert.h"
#include "core/session/framedata.h"
#include "modules/economy/session/economyfunctions.h"

namespace {
using Reader = std::function<QVariant(int row)>;

Reader Stored(const Recordset &rows, const QString &name)
{
    const int field = rows.Field(name);
    if (rows.Fields()[field].type == FieldType::Currency)
        return [&rows, field](int row) { return QVariant::fromValue(Amount(rows.ValueAt(row, field).toDouble())); };
    if (name.contains("TypeID"))                // printouts compare them with 0
        return [&rows, field](int row) { return rows.ValueAt(row, field).toInt(); };
    return [&rows, field](int row) { return rows.ValueAt(row, field); };
}

Reader LookedUp(const Recordset &rows, const char *key, std::function<QString(int id)> name)
{
    return [id = Stored(rows, key), name](int row) { return name(id(row).toInt()); };
}

Reader Claim(const Recordset &rows)
{
    return [fee = Stored(rows, "SubFee"), reimbursement = Stored(rows, "SubComp")](int row) {
        return QVariant::fromValue(reimbursement(row).value<Amount>() - fee(row).value<Amount>());
    };
}

Reader Status(const Recordset &payments)
{
    const auto tr = [](const char *text) { return QCoreApplication::translate("TFrameSessionList", text); };
    const std::pair<Reader, QString> states[] = {
        {Stored(payments, "CancellationTypeID_Canceled"), tr(QT_TRANSLATE_NOOP("TFrameSessionList", "Cancelling"))},
        {Stored(payments, "CancellationTypeID_CanceledBy"), tr(QT_TRANSLATE_NOOP("TFrameSessionList", "Cancelled"))},
        {Stored(payments, "RefundTypeID_Refunded"), tr(QT_TRANSLATE_NOOP("TFrameSessionList", "Refunding"))},
        {Stored(payments, "RefundTypeID_RefundedBy"), tr(QT_TRANSLATE_NOOP("TFrameSessionList", "Refunded"))}};
    return [states](int row) {
        const auto found = std::ranges::find_if(states, [row](const auto &state) { return state.first(row).toInt() > 0; });
        return found == std::end(states) ? QString("") : found->second;
    };
}
}

PaymentData::PaymentData(const Recordset &payments, const Recordset &articles, Recordset paymentTypes)
    : Payments(payments), Articles(articles), articlesOf_(payments.RowCount())
{
    for (paymentTypes.First(); !paymentTypes.Eof(); paymentTypes.Next())
        paymentItems_[paymentTypes.Int("EcPaymentTypeID")] = paymentTypes.Text("Name");
    QHash<int, int> places;
    const Reader paymentID = Stored(Payments, "TrMainID"), paidBy = Stored(Articles, "TrMainID");
    for (int row = 0; row < Payments.RowCount(); ++row)
        places[paymentID(row).toInt()] = row;
    for (int row = 0; row < Articles.RowCount(); ++row)
        if (const int payment = paymentOf_.emplace_back(places.value(paidBy(row).toInt(), -1)); payment >= 0)
            articlesOf_[payment].push_back(row);
}

Reader PaymentData::OfPayment(const QString &field) const
{
    if (field == "PaymentItem")
        return LookedUp(Payments, "EcPaymentTypeID", [this](int id) { return paymentItems_.value(id); });
    if (field == "PaymentTypeName")
        return LookedUp(Payments, "EcPaymentType", PaymentKindName);
    return field == "CanceledRefundStatus" ? Status(Payments) : field == "Claim" ? Claim(Payments) : Stored(Payments, field);
}

Reader PaymentData::OfArticle(const QString &field) const
{
    if (field == "CreatedByName" || field == "OwnedByName")
        return LookedUp(Articles, field == "OwnedByName" ? "OwnedBy" : "CreatedBy", [](int id) { return GetUserName(UserDataID(id)); });
    if (field == "UnitName")
        return LookedUp(Articles, "UnitID", [](int id) { return id > 0 ? FrameData()->GetUnit(UnitID(id)).name : QString(); });
    if (field == "Claim")
        return Claim(Articles);
    if (Articles.HasField(field))
        return Stored(Articles, field);
    static const QHash<QString, QString> renamed{{"Cashier", "CreatedByName"}, {"CashierInitial", "Initial"},
                                                 {"CanceledRefundedStatus", "CanceledRefundStatus"}};
    return [this, read = OfPayment(renamed.value(field, field))](int row) { return paymentOf_[row] < 0 ? QVariant() : read(paymentOf_[row]); };
}

std::vector<int> PaymentData::ArticlesOf(const std::vector<int> &payments) const
{
    std::vector<int> articles;
    for (const int payment : payments)
        std::ranges::copy(articlesOf_[payment], std::back_inserter(articles));
    return articles;
}

std::vector<int> PaymentData::Rows(bool articles, const QList<int> &ecArticleIDs) const
{
    const Reader article = Stored(Articles, "EcArticleID");
    const auto passes = [&](int row) { return ecArticleIDs.contains(article(row).toInt()); };
    std::vector<int> rows;
    for (int row = 0; row < (articles ? Articles : Payments).RowCount(); ++row)
        if (ecArticleIDs.isEmpty() || (articles ? passes(row) : std::ranges::any_of(articlesOf_[row], passes)))
            rows.push_back(row);
    return rows;
}

Recordset PaymentData::PrintRows(bool articles, const std::vector<int> &rows) const
{
    Recordset printed((articles ? Articles : Payments).Fields());
    printed.AddField({"Claim", FieldType::Currency});
    for (const char *name : {"PaymentItem", "PaymentTypeName", articles ? "CanceledRefundedStatus" : "CanceledRefundStatus"})
        printed.AddField({name, FieldType::String, 50});
    if (articles) {
        for (const char *name : {"CreatedByName", "OwnedByName", "UnitName", "Cashier", "CashierInitial"})
            printed.AddField({name, FieldType::String, 50});
        for (const FieldDef &field : Payments.Fields())
            if (!printed.HasField(field.name))
                printed.AddField(field);
    }
    std::vector<Reader> readers;
    for (const FieldDef &field : printed.Fields())
        readers.push_back(articles ? OfArticle(field.name) : OfPayment(field.name));
    for (const int row : rows) {
        QVariantList values;
        for (const Reader &read : readers)
            if (QVariant &value = values.emplace_back(read(row)); value.metaType() == QMetaType::fromType<Amount>())
                value = VarToDouble(value);
        printed.AddRow(values);
    }
    return printed;
}
