#pragma once
#include "modules/economy/cashregister/catalogue.h"

class TArticleArray;
class TFormFreePass;
class TThisEcSession;

// The items that have been chosen for the next line, and what their functions make of the fee.
class EcItemChoice {
    Q_DECLARE_TR_FUNCTIONS(EcItemChoice)

public:
    EcItemChoice(EcCatalogue &catalogue, TThisEcSession &session) : catalogue_(catalogue), session_(session) {}

    TArrSelectedItem items, subItems;
    std::function<const TArticleArray *()> newPayment;      // none while there is none; must be set

    // False when the user cancels what the item asks for, or when there is no step left for it; the choice is then as it was.
    bool AddSelectedItem(TSelectedItem item, Amount compUnitPrice);
    void RemoveLast();
    void Clear() { items.clear(), subItems.clear(); }

    bool Has(int ecItemID) const;
    int NextStep() const;               // from 0; the number of steps when all are done
    Amount FeeTotal() const;

    // Stores a new article of the chosen items and reads the catalogue again. Its id; 0 when the user cancels.
    int ComposeArticleFromItems(bool withoutQuestion, int category);

private:
    bool ApplyItemFunction(TSelectedItem &item, Amount before);
    bool ChooseSubItems();
    bool EditFreeFeeAndText(TSelectedItem &item, Amount proposed, Amount before);
    bool EditFreePass(TSelectedItem &item, Amount before);
    Recordset FindFreePass(int ecItemID) const;
    bool TakeFreePass(const TFormFreePass &dialog, TSelectedItem &item, int ecItemID, Recordset existing);
    bool EditKmReimbursement(TSelectedItem &item);

    EcCatalogue &catalogue_;
    TThisEcSession &session_;
};
