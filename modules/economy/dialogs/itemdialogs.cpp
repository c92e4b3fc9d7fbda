#include "modules/economy/dialogs/itemdialogs.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/storedtext.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
QLineEdit *MaskedEdit(const char *name, const char *mask, Wide width)
{
    auto *const edit = MakeField<QLineEdit>(name, {}, width);
    SetMask(edit, mask);
    return edit;
}

// What is left of an expense above the threshold. The first Enter shows it, the second takes it.
class ReimbursementForm : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(ReimbursementForm)

public:
    ReimbursementForm(const char *name, const QString &caption, const Item &expense, QLineEdit *edit, Amount threshold, std::function<Amount()> gross)
        : TZVStoredPosForm(nullptr, name), threshold_(threshold), gross_(std::move(gross))
    {
        setWindowTitle(caption);
        helpContext = HelpContext(113052);
        auto *const deducted = MakeField<QLabel>("LabelThreshold"), *const result = MakeField<QLabel>("LabelReimbursement");
        deducted->setText(FixedText(-threshold));
        result->setFont(TextFont(TextStyle::Bold));
        setLayout(column(expense, line(tr("Threshhold amount:"), deducted), line(tr("Reimbursement:"), result), stretch(),
                         ButtonRow({.onOK = [edit] { return !edit->text().isEmpty(); }})));
        for (QPushButton *const button : findChildren<QPushButton *>())
            button->setAutoDefault(false);
        OKButton()->setDefault(false);
        const auto show = [this, result] { result->setText(FixedText(Reimbursement())); };
        show();
        on(edit, &QLineEdit::textChanged, this, show);
        on(edit, &QLineEdit::returnPressed, this, [this] {
            OKButton()->setDefault(true);
            OKButton()->setFocus();
        }, Qt::QueuedConnection);
    }

    Amount Reimbursement() const { return std::max(gross_() - threshold_, Amount()); }

private:
    const Amount threshold_;
    const std::function<Amount()> gross_;
};

class TFormSubSelectItem : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TFormSubSelectItem)

public:
    TFormSubSelectItem(const QString &itemName, bool several, const Recordset &items)
        : TZVStoredPosForm(nullptr, "FormSubSelectItem"), grid_(new DataGrid("cxGrid1", {{"EcItemName", itemName, 0}, {"Fee", tr("Fee"), 100}}))
    {
        setWindowTitle(itemName);
        helpContext = HelpContext(113055);
        const Item hint(tr("Select with space"));
        setLayout(column(grid_, hint, ButtonRow({.onOK = [this] { return !Chosen().empty(); }})));
        hint.widget->setVisible(several);
        grid_->SubTreeList->setProperty("blankTicks", several);
        if (several)
            grid_->SetOptions(tgoChecked);
        else
            grid_->OnChoose(this, [this] { accept(); });
        grid_->Show(items);
        resize(420, 340);
    }

    std::vector<TSelectedItem> Chosen() const
    {
        std::vector<TZVTreeListRow *> rows = grid_->GetCheckedRows();
        if (rows.empty() && grid_->GetFocusedRow())
            rows = {grid_->GetFocusedRow()};
        std::ranges::sort(rows, {}, &TZVTreeListRow::GetData);      // the fee must not depend on how the list is sorted
        std::vector<TSelectedItem> items;
        for (const TZVTreeListRow *row : rows)
            items.push_back(FromRow<TSelectedItem>(grid_->At(row)));
        return items;
    }

private:
    DataGrid *const grid_;
};
}

TFormSelectArticleItems::TFormSelectArticleItems(QWidget *owner) : TZVStoredPosForm(owner, "FormSelectArticleItems"), ClientPanel(areas())
{
    helpContext = HelpContext(113001);
    QVBoxLayout *const all = column(ClientPanel, row(new QLabel(tr("Select: Return")), new QLabel(tr("Back: Backspace"))), ButtonRow({.okName = nullptr}));
    all->setStretch(0, 1);
    setLayout(all);
    for (QPushButton *const button : findChildren<QPushButton *>())
        button->setAutoDefault(false);          // Enter belongs to the list
    resize(420, 460);
}

TFormFreePass::TFormFreePass(const QString &caption, const QString &options, DateTime visit)
    : TZVStoredPosForm(nullptr, "FormFreePass"), EditNumber(MakeField<QLineEdit>("EditNumber", {}, Wide::LongChoice)),
      CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")), CalendarTo(MakeField<TZVDropDownMonthCalendar>("CalendarTo")),
      EditRemainingFee(new AmountEdit("EditRemainingFee")), EditLimit(new AmountEdit("EditLimit")), EditAckumulated(new AmountEdit("EditAckumulated")),
      CheckBoxIssueNew(MakeField<QCheckBox>("CheckBoxIssueNew", tr("&Issue new"))), visit_(visit)
{
    setWindowTitle(caption);
    helpContext = HelpContext(113021);
    useStoredSize = false;
    SetFieldSize(EditNumber, 50);
    CalendarFrom->SetDate(visit);
    setLayout(column(line(tr("&Number/Text:"), EditNumber), line(tr("Valid &from:"), CalendarFrom), line(tr("Valid &to:"), CalendarTo),
                     line(tr("Limit:"), EditLimit), line(tr("&Ackumulated:"), EditAckumulated), line(tr("&Remaining fee:"), EditRemainingFee),
                     CheckBoxIssueNew, stretch(), ButtonRow({.onOK = [this] { return Check(); }})));
    Setup(options);
    on(CalendarFrom, &TZVDropDownMonthCalendar::PopUpClose, this, [this] { OKButton()->setFocus(); }, Qt::QueuedConnection);
    on(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now == EditAckumulated)
            OKButton()->setDefault(false);
    });
    on(EditAckumulated, &QLineEdit::textChanged, this, [this] {
        EditRemainingFee->SetValue(std::max(EditLimit->Value() - EditAckumulated->Value(), Amount()));      // who has paid too much gets no cash
        OKButton()->setDefault(true);
    });
}

void TFormFreePass::Setup(const QString &options)
{
    const auto letter = [&](const QString &key, QChar usual) {
        const qsizetype at = options.indexOf(key, 0, Qt::CaseInsensitive);
        return at < 0 || at + key.size() >= options.size() ? usual : options[at + key.size()];
    };
    numberMode_ = letter("NumberMode|", 'N');
    toDateMode_ = letter("ToDateMode|", 'V');
    const std::optional<double> limit = ReadStoredNumber(ExtractTaggedText(options, "<F>", "</F>"));
    EditNumber->setVisible(numberMode_ != 'N');
    EditRemainingFee->setVisible(limit || letter("ShowFee|", 'N') != 'N');
    EditLimit->setVisible(limit.has_value());
    EditAckumulated->setVisible(limit.has_value());
    EditLimit->setEnabled(false);
    if (limit)
        EditLimit->SetValue(Amount(*limit));
}

bool TFormFreePass::Check()
{
    const auto refuse = [](QWidget *field, const QString &caption, const QString &why) {
        MessageDlgCaption(caption, why, mtInformation, mbOK, {}, mbOK);
        Refuse(field);
        return false;
    };
    if (CalendarFrom->IsDateEmpty()) {
        Refuse(CalendarFrom);
        return false;
    }
    if (!IsLimitReached())      // there is no pass yet
        return true;
    if (numberMode_ == 'M' && EditNumber->text().trimmed().isEmpty())
        return refuse(EditNumber, tr("Number/Code"), tr("Number/code is mandatory!"));
    if (toDateMode_ == 'M' && CalendarTo->IsDateEmpty())
        return refuse(CalendarTo, tr("Valid to"), tr("Must select valid to date."));
    // The visit would be free without one, and nobody would see a mistyped year again.
    const QString notThen = tr("It must be valid on the day of the visit, %1.").arg(DateToDisplayString(false, visit_));
    if (CalendarFrom->GetDate() > visit_)
        return refuse(CalendarFrom, tr("Valid from"), notThen);
    if (!CalendarTo->IsDateEmpty() && CalendarTo->GetDate() < visit_)
        return refuse(CalendarTo, tr("Valid to"), notThen);
    return true;
}

TFormFreeFeeAndText::TFormFreeFeeAndText(const QString &itemName, Amount fee)
    : TZVStoredPosForm(nullptr, "FormFreeFeeAndText"), EditText(MakeField<QLineEdit>("EditText")), EditAmount(new AmountEdit("EditAmount", true))
{
    setWindowTitle(itemName.isEmpty() ? tr("Free fee and text") : itemName);
    helpContext = HelpContext(113020);
    SetFieldSize(EditText, 50);
    EditText->setText(itemName);
    EditAmount->SetValue(fee);
    setLayout(column(line(tr("Description / Text:"), EditText), line(tr("Amount:"), EditAmount), stretch(), ButtonRow()));
    resize(460, 0);
}

TFormDeduction::TFormDeduction(const QString &caption) : TZVStoredPosForm(nullptr, "FormDeduction"), EditDeduction(new AmountEdit("EditDeduction"))
{
    setWindowTitle(caption.isEmpty() ? tr("Deduction") : caption);
    helpContext = HelpContext(113018);
    setLayout(column(line(tr("Deduction:"), EditDeduction), stretch(), ButtonRow()));
}

bool ShowKmReimbursementDialog(const QString &caption, Amount threshold, Amount perKilometre, Amount &reimbursement, int &kilometres)
{
    QLineEdit *const edit = MaskedEdit("EditKm", "[0-9]{0,4}", Wide::Number);
    auto *const product = MakeField<QLabel>("LabelGross");
    product->setWordWrap(false);
    const auto gross = [=] { return perKilometre * edit->text().toInt(); };
    const auto show = [=] { product->setText("* " + FixedText(perKilometre) + " = " + (edit->text().isEmpty() ? "0" : FixedText(gross()))); };
    show();
    on(edit, &QLineEdit::textChanged, product, show);
    ReimbursementForm dialog("FormKMRiembursement", caption.isEmpty() ? ReimbursementForm::tr("Riembursement per kilometer") : caption,
                             line(ReimbursementForm::tr("Kilometers * amount:"), edit, product), edit, threshold, gross);
    dialog.resize(400, 0);
    if (dialog.ShowModal() != mrOk)
        return false;
    reimbursement = dialog.Reimbursement();
    kilometres = edit->text().toInt();
    return true;
}

bool ShowTravelReimbursementDialog(const QString &caption, Amount threshold, Amount &reimbursement)
{
    auto *const edit = new AmountEdit("EditAmount");
    ReimbursementForm dialog("FormTravelReimbursement", caption.isEmpty() ? ReimbursementForm::tr("Travel expense riembursement") : caption,
                             line(ReimbursementForm::tr("Amount:"), edit), edit, threshold, [edit] { return edit->Value(); });
    if (dialog.ShowModal() != mrOk)
        return false;
    reimbursement = dialog.Reimbursement();
    return true;
}

bool SelectSubItems(int subEcItemTypeID, int ecItemID, const QString &ecItemName, int mode, TArrSelectedItem &mainItems, TArrSelectedItem &subItems,
                    Recordset itemTypes, Recordset items)
{
    items.SetFilter(QString("EcItemTypeID = %1 and active = true").arg(subEcItemTypeID));
    items.SetFiltered(true);
    TFormSubSelectItem dialog(ecItemName, mode == 2, items);
    if (dialog.ShowModal() != mrOk || (mode != 1 && mode != 2))
        return false;
    Amount fees, compensation;
    for (TSelectedItem item : dialog.Chosen()) {
        if (itemTypes.Locate("EcItemTypeID", item.ecItemTypeID))
            item.ecItemTypeName = itemTypes.Text("Name");
        item.parentEcItemID = ecItemID;
        item.units = 0;                         // only main items are reimbursed by the unit
        if (item.replaceFee)
            item.fee -= fees;
        fees += item.fee;
        compensation += item.compensation;
        subItems << item;
    }
    mainItems.last().feeTotal += fees;
    mainItems.last().compensationTotal += compensation;
    return true;
}

TFormNewEcArticle::TFormNewEcArticle(const Recordset &items, double taxPercentage)
    : TZVStoredPosForm(nullptr, "FormNewEcArticle"), EditName(MakeField<QLineEdit>("EditName")),
      EditShortName(MaskedEdit("EditShortName", "[\\p{L}0-9]{0,10}", Wide::Date)), EditTax(MaskedEdit("EditTax", "[0-9]{0,2}([.,][0-9]{0,2})?", Wide::Number)),
      EditArticleCode(MakeField<QLineEdit>("EditArticleCode", {}, Wide::Choice)), EditAccount(MaskedEdit("EditAccount", "[\\p{L}0-9]{0,10}", Wide::Date)),
      CheckBoxAddToCategory(MakeField<QCheckBox>("CheckBoxAddToCategory", tr("Add to current category")))
{
    setWindowTitle(tr("Save new article"));
    helpContext = HelpContext(113026);
    SetFieldSize(EditName, 50);
    SetFieldSize(EditArticleCode, 15);
    EditTax->setText(QLocale().toString(taxPercentage));
    auto *const grid = new DataGrid("cxGrid1", {{"EcItemTypeName", tr("item type"), 130}, {"EcItemName", tr("item name"), 0}, {"Fee", tr("Fee"), 100}});
    grid->Show(items);
    const auto check = [this] { return !Result().name.isEmpty() || Refuse(EditName, tr("Article name must be entered before saving"), mtInformation); };
    setLayout(column(line(tr("Article name:"), EditName), line(tr("Search code:"), EditShortName), line(tr("VAT rate:"), EditTax, new QLabel("%")),
                     line(tr("Article no:"), EditArticleCode), line(tr("Account:"), EditAccount), CheckBoxAddToCategory, grid, ButtonRow({.onOK = check})));
    resize(480, 420);
}

TFormNewEcArticle::Article TFormNewEcArticle::Result() const
{
    return {EditName->text().trimmed(), EditShortName->text(), EditArticleCode->text().trimmed(), EditAccount->text(),
            EditTax->text().replace(',', '.').toDouble(), CheckBoxAddToCategory->isChecked()};
}

#include "moc_itemdialogs.cpp"
