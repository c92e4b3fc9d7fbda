#include "modules/economy/cashregister/itemchoice.h"
#include "core/base/storedtext.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/itemdialogs.h"
#include "modules/economy/session/articlearray.h"
#include "modules/economy/session/ecsession.h"

namespace {
constexpr int lastInCategory = 99999;

Amount AmountOf(const TSelectedItem &item, const QString &tag)
{
    return Amount(ReadStoredNumber(ExtractTaggedText(item.primFuncPara, "<" + tag + ">", "</" + tag + ">")).value_or(0));
}

void SetFee(TSelectedItem &item, Amount fee, Amount before)
{
    item.fee = item.replaceFee ? fee - before : fee;
}
}

bool EcItemChoice::Has(int ecItemID) const
{
    return std::ranges::find(items, ecItemID, &TSelectedItem::ecItemID) != items.end();
}

int EcItemChoice::NextStep() const
{
    return items.isEmpty() ? 0 : catalogue_.StepNumber(items.last().ecItemTypeID);
}

Amount EcItemChoice::FeeTotal() const
{
    Amount total;
    for (const TSelectedItem &item : items + subItems)
        total += item.fee;
    return total;
}

void EcItemChoice::RemoveLast()
{
    const int id = items.takeLast().ecItemID;
    subItems.removeIf([id](const TSelectedItem &sub) { return sub.parentEcItemID == id; });
}

bool EcItemChoice::AddSelectedItem(TSelectedItem item, Amount compUnitPrice)
{
    const Amount before = FeeTotal();
    item.compensation += compUnitPrice * item.units;
    if (items.size() >= catalogue_.steps.size() || !ApplyItemFunction(item, before))
        return false;
    item.fee = RoundMoney(item.fee);            // what can be paid, or the cash would not agree
    item.compensation = RoundMoney(item.compensation);
    item.feeTotal = before + item.fee;
    item.compensationTotal = item.compensation + (items.isEmpty() ? Amount() : items.last().compensationTotal);
    items << item;
    if (item.subEcItemTypeID > 0 && !ChooseSubItems()) {
        RemoveLast();
        return false;
    }
    items.last().feeTotal = FeeTotal();
    return true;
}

bool EcItemChoice::ApplyItemFunction(TSelectedItem &item, Amount before)
{
    switch (std::max(item.primaryFunction, 0)) {
    case ifNone:
        SetFee(item, item.fee, before);
        break;
    case ifFreePass:
        return EditFreePass(item, before);
    case ifFreeFeeAndText:
        return EditFreeFeeAndText(item, item.fee, before);
    case ifDeduction: {
        TFormDeduction dialog(item.ecItemName);
        if (dialog.ShowModal() != mrOk)
            return false;
        item.fee = -dialog.EditDeduction->Value();
        break;
    }
    case ifFreeOfCharge:
        item.fee = -before;
        break;
    case ifKilometres:
        return EditKmReimbursement(item);
    case ifTravel: {
        Amount reimbursement;
        if (!ShowTravelReimbursementDialog(item.ecItemName, AmountOf(item, "T"), reimbursement))
            return false;
        item.fee = -reimbursement;
        break;
    }
    }
    return true;
}

bool EcItemChoice::ChooseSubItems()
{
    const TSelectedItem main = items.last();
    const qsizetype count = subItems.size();
    Recordset type = catalogue_.itemTypes;
    const int mode = type.Locate("EcItemTypeID", main.subEcItemTypeID) ? type.Int("Type") : 0;
    if (!SelectSubItems(main.subEcItemTypeID, main.ecItemID, main.ecItemName, mode, items, subItems, catalogue_.itemTypes, catalogue_.moduleItems))
        return false;
    if (subItems.size() == count || subItems.last().primaryFunction != ifFreeFeeAndText)
        return true;
    const Amount before = FeeTotal() - subItems.last().fee;
    return EditFreeFeeAndText(subItems.last(), catalogue_.Item(subItems.last().ecItemID)->fee, before);
}

bool EcItemChoice::EditFreeFeeAndText(TSelectedItem &item, Amount proposed, Amount before)
{
    TFormFreeFeeAndText dialog(item.ecItemName, proposed);
    if (dialog.ShowModal() != mrOk)
        return false;
    item.extraText = dialog.EditText->text();
    SetFee(item, RoundMoney(dialog.EditAmount->Value()), before);       // also of a sub-item
    return true;
}

bool EcItemChoice::EditKmReimbursement(TSelectedItem &item)
{
    Amount reimbursement;
    int kilometres = 0;
    if (!ShowKmReimbursementDialog(item.ecItemName, AmountOf(item, "T"), AmountOf(item, "A"), reimbursement, kilometres))
        return false;
    if (ExtractTaggedText(item.primFuncPara, "<S>", "</S>") == "1")
        item.fee = -reimbursement;
    else
        item.compensation = reimbursement;
    item.extraText = QString::number(kilometres);
    return true;
}

bool EcItemChoice::EditFreePass(TSelectedItem &item, Amount before)
{
    const QString tag = ExtractTaggedText(item.primFuncPara, "<I>", "</I>");
    const auto tagged = std::ranges::find(catalogue_.items, tag, &EcItem::tag);
    const int passItem = tag.isEmpty() || tagged == catalogue_.items.end() ? item.ecItemID : tagged->ecItemID;
    TFormFreePass dialog(item.ecItemName.trimmed(), item.primFuncPara, session_.GetVisitDate().Day());
    const Recordset existing = session_.payment.patientID ? FindFreePass(passItem) : Recordset();
    dialog.fee = before;
    dialog.EditRemainingFee->SetValue(existing.IsOpen() ? item.fee : std::max(item.fee, dialog.EditLimit->Value()));
    if (existing.IsOpen()) {
        dialog.EditNumber->setText(existing.Text("Data"));
        if (!existing.IsNull("ValidFrom"))
            dialog.CalendarFrom->SetDate(existing.Date("ValidFrom"));
        dialog.CalendarTo->SetDate(existing.Date("ValidTo"));
    }
    if (dialog.ShowModal() != mrOk)
        return false;
    if (!dialog.IsLimitReached()) {
        item.fee = {};          // he pays the visit, and has no pass yet
        return true;
    }
    const QDate to = dialog.CalendarTo->GetDate().ToQDate();        // none gives 0 for year, month and day
    item.extraText = "N:" + dialog.EditNumber->text().trimmed() + QString("TY:%1TM:%2TD:%3").arg(to.year()).arg(to.month()).arg(to.day());
    SetFee(item, dialog.EditRemainingFee->Value(), before);
    return !session_.payment.patientID || TakeFreePass(dialog, item, passItem, existing);
}

// The newest one that holds on the day of the visit. What was entered for another line of the payment is not stored yet.
Recordset EcItemChoice::FindFreePass(int ecItemID) const
{
    const DateTime day = session_.GetVisitDate().Day();     // "My work" keeps the date of yesterday when it is left open overnight
    const auto holds = [&](const Recordset &pass) {
        return pass.Int("EcItemID") == ecItemID && pass.Date("ValidFrom").Day() <= day && (pass.IsNull("ValidTo") || pass.Date("ValidTo") >= day);
    };
    Recordset newest;
    for (Recordset rows = Ask(&IEcClient::GetRebateStatus, session_.ecModuleID, session_.payment.patientID); !rows.Eof(); rows.Next())
        if (holds(rows))
            newest = rows;
    if (const TArticleArray *const payment = newPayment())
        for (const TTrArticle &line : payment->articles)
            for (const TSelectedItem &item : line.mainItems)
                if (item.freePass.IsOpen() && holds(item.freePass))
                    newest = item.freePass;
    return newest;
}

bool EcItemChoice::TakeFreePass(const TFormFreePass &dialog, TSelectedItem &item, int ecItemID, Recordset rows)
{
    const QString name = item.ecItemName.trimmed(), number = dialog.EditNumber->text();
    const DateTime from = dialog.CalendarFrom->GetDate(), to = dialog.CalendarTo->GetDate();
    bool issueNew = !rows.IsOpen();
    if (!issueNew) {
        const QString old = rows.Text("Data");
        if (old == number && rows.Date("ValidFrom") == from && rows.Date("ValidTo") == to) {
            if (rows.HasChanges())
                item.freePass = rows;       // the line it was entered for may be taken back
            return true;
        }
        if (old.trimmed() != number.trimmed()) {
            const TModalResult answer = MessageDlgCaption(name, tr("Do you want to issue a new %1?\r\nChoose Yes for new, No to alter existing %2.").arg(name, old),
                                                          mtConfirmation, mbYes | mbNo | mbCancel, {}, mbYes);
            if (answer == mrCancel)
                return false;
            issueNew = answer == mrYes;
        }
    }
    if (issueNew) {
        rows = Ask(&IEcClient::GetRebateStatus, session_.ecModuleID, PatientID());
        rows.Append();
        rows.Set("EcModuleID", session_.ecModuleID);
        SetFieldAsVariant(rows, "EcCashRegID", session_.ecCashRegID, !session_.ecCashRegID);
        rows.Set("Created", Today());
        rows.Set("CreatedBy", FrameData()->user.userDataID);
        rows.Set("PatientID", session_.payment.patientID);
        rows.Set("FuncID", int(ifFreePass));
        rows.Set("EcItemID", ecItemID);
        rows.Set("New", dialog.CheckBoxIssueNew->isChecked());
    }
    rows.Set("Data", number);
    rows.Set("ValidFrom", from);
    rows.Set("ValidTo", to);
    rows.Post();
    item.freePass = rows;
    return true;
}

int EcItemChoice::ComposeArticleFromItems(bool withoutQuestion, int category)
{
    TFormNewEcArticle::Article article;
    Recordset shown(QList<FieldDef>{{"EcItemTypeName", FieldType::String, 50}, {"EcItemName", FieldType::String, 50}, {"Fee", FieldType::Currency}});
    auto [head, links] = Ask(&IEcClient::NewArticle);
    for (const TSelectedItem &chosen : items) {
        const EcItem *const item = catalogue_.Item(chosen.ecItemID);
        if (!item) {
            MessageDlgDefault(tr("Fel i ecitem.."), mtWarning, mbOK);
            continue;
        }
        article.name += item->ecItemName.left(std::max<qsizetype>(14 - items.size(), 3)) + ' ';
        article.taxPercentage = item->taxPercentage;
        shown.AddRow({item->ecItemTypeName, item->ecItemName, item->fee});
        const int sortOrder = links.RecordCount() + 1;
        links.Append();
        links.Set("EcItemID", item->ecItemID);
        links.Set("SortOrder", sortOrder);
        links.Post();
    }

    TFormNewEcArticle dialog(shown, article.taxPercentage);
    head.Append();
    int id = 0;
    while (!id) {
        if (!withoutQuestion) {
            if (dialog.ShowModal() != mrOk)
                return 0;
            article = dialog.Result();
        }
        head.Set("Name", article.name.left(50));
        head.Set("ShortName", article.shortName);
        head.Set("EcArticleCode", article.ecArticleCode);
        head.Set("EcModuleID", session_.ecModuleID);
        head.Set("TaxPercentage", article.taxPercentage);
        head.Set("Account", article.account);
        head.Post();
        try {
            id = Ask(&IEcClient::SaveArticle, head, links);
        } catch (const FacadeError &error) {
            if (withoutQuestion || error.Number() != erArticleExists)
                throw;
            MessageDlgDefault(error.Text(), mtError, mbOK);     // the dialog comes back with what was typed
        }
    }
    // The article exists now, and must be listed whatever else fails.
    guarded(nullptr, [&] {
        if (article.addToCategory && category > 0)
            Ask(&IEcClient::AddArticleToCategory, id, category, lastInCategory);
        if (article.ecArticleCode.isEmpty()) {
            auto [stored, storedLinks] = Ask(&IEcClient::GetArticle, id);
            stored.Set("EcArticleCode", QString::number(id));
            stored.Post();
            Ask(&IEcClient::SaveArticle, stored, storedLinks);
        }
    });
    catalogue_.LoadAgain();
    return id;
}
