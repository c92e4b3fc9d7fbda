#pragma once
#include "core/base/amount.h"
#include "core/base/recordset.h"

enum EcItemFunction {
    ifNone = 0, ifFreePass, ifFreeFeeAndText, ifDeduction, ifFreeOfCharge, ifKilometres, ifTravel,
    ifPaymentTypeNoReceipt = 98, ifPaymentType = 99, ifCalculatedFee = 101, ifEditableFee = 102,
};

// An item that was chosen for an article. Its fee is what it adds to those before it: one that replaces them holds the difference.
struct TSelectedItem {
    int ecItemID = 0;
    QString ecItemName, ecItemTypeName;
    int ecItemTypeID = 0;
    Amount fee;
    bool replaceFee = false;
    Amount compensation;
    int primaryFunction = 0;
    QString primFuncPara, extraText;
    int secondaryFunction = 0;
    QString secFuncPara, secExtraText;
    int parentEcItemID = 0;             // of a sub-item
    int subEcItemTypeID = 0;
    Amount feeTotal, compensationTotal; // up to and with this item and its sub-items
    Recordset freePass;                 // the patient's, as it was entered for this item; stored when the line is registered
    double units = 0;

    static constexpr auto Fields()      // of GetItems
    {
        using I = TSelectedItem;
        return std::tuple{
            Field{"EcItemID", &I::ecItemID}, Field{"EcItemName", &I::ecItemName}, Field{"EcItemTypeName", &I::ecItemTypeName},
            Field{"EcItemTypeID", &I::ecItemTypeID}, Field{"Fee", &I::fee}, Field{"ReplaceFee", &I::replaceFee},
            Field{"Compensation", &I::compensation}, Field{"PrimaryFunction", &I::primaryFunction}, Field{"PrimFuncPara", &I::primFuncPara},
            Field{"SecondaryFunction", &I::secondaryFunction}, Field{"SecFuncPara", &I::secFuncPara},
            Field{"SubEcItemTypeID", &I::subEcItemTypeID}, Field{"Units", &I::units}};
    }
};
using TArrSelectedItem = QList<TSelectedItem>;

QString GetSelectedItemDisplayName(const TSelectedItem &item);
