#include "modules/national_billing/bills/dkarticle_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/termeditors.h"
#include "core/session/together.h"
#include "modules/national_billing/bills/checkedgrid.h"
#include "modules/national_billing/bills/economydk_utils.h"

namespace {
enum { hcEditArticle = 125002, hcNewArticle };
const char articlesModule[] = "Module|Articles";

std::optional<Amount> AmountIn(const QLineEdit *field)
{
    return ReadAmount(field->text());
}

void ShowAmount(QLineEdit *field, std::optional<Amount> amount)
{
    field->setText(amount ? AmountEditText(*amount) : QString());
}
}

TfrmEconomyDkEditArticle::TfrmEconomyDkEditArticle(QWidget *parent)
    : EditFrame(parent, {tr("New Article (DK)"), tr("Edit Article (DK)"), tr("View Article (DK)")}, {"ArticleNr", articlesModule}),
      edtArticleNr(ui::MakeField<QLineEdit>("edtArticleNr", {}, ui::Wide::Code)), edtReimbursementBase(AmountField("edtReimbursementBase")),
      edtReimbursementFactor(AmountField("edtReimbursementFactor")), edtPatientFee(AmountField("edtPatientFee")),
      edtTaxPercentage(AmountField("edtTaxPercentage")),
      cbxInconvenienceCode(ui::MakeField<QComboBox>("cbxInconvenienceCode", {}, ui::Wide::LongChoice)),
      cbxSpeciality(ui::MakeField<QComboBox>("cbxSpeciality", {}, ui::Wide::LongChoice)),
      cbxArticleGroup(ui::MakeField<QComboBox>("cbxArticleGroup", {}, ui::Wide::LongChoice)),
      chkMainArticle(ui::MakeField<QCheckBox>("chkMainArticle", tr("&MainArticle"))), chkLocal(ui::MakeField<QCheckBox>("chkLocal", tr("Local"))),
      sgArticleCodes(new CheckedGrid)
{
    ui::SetMask(edtArticleNr, "\\d{0,5}");
    chkLocal->setEnabled(false);
    sgArticleCodes->setObjectName("sgArticleCodes");
    sgArticleCodes->AddColumn(tr("Code"), 80).SetInput(CellInput::OfLength(6));
    sgArticleCodes->AddColumn(tr("Text"), 258).SetAutoWidth(true).SetInput(CellInput::OfLength(31));
    sgArticleCodes->OnValidate = [this](int row, int column, const QString &text) { return ValidateCode(row, column, text); };
    sgArticleCodes->OnDeleteRow = [this](int row) { DeleteCode(row); };
    sgArticleCodes->SubTreeList->installEventFilter(this);
    on(sgArticleCodes->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() == Qt::Key_Insert)
            InsertCode();
    });
    SetForm(ui::page(
        ui::line(tr("&ArticleNr"), edtArticleNr),
        ui::line(tr("&InconvenienceCode"), cbxInconvenienceCode),
        ui::line(tr("S&peciality"), cbxSpeciality),
        ui::line(tr("Article&Group"), cbxArticleGroup),
        ui::row(chkMainArticle, chkLocal),
        ui::group(tr("Reimbursement"), ui::line(tr("&Base"), edtReimbursementBase), ui::line(tr("Fact&or"), edtReimbursementFactor, new QLabel("%"))),
        ui::group(tr("PatientFee"), ui::line(tr("Patie&ntFee"), edtPatientFee), ui::line(tr("Ta&xPercentage"), edtTaxPercentage, new QLabel("%"))),
        ui::group(tr("ArticleCodes"), sgArticleCodes)));

    for (const auto &[amount, percent] : {std::pair(edtReimbursementBase, edtReimbursementFactor), std::pair(edtPatientFee, edtTaxPercentage)}) {
        for (const auto &[field, most] : {std::pair(amount, 100000), std::pair(percent, 100)}) {
            ui::SetMask(field, QString("(?!-)") + amountMask, [most = Amount(most)](const QString &text) { return !(ReadAmount(text) > most); });
            field->setProperty("minimum", 0);
            field->setProperty("maximum", most);
        }
        on(amount, &QLineEdit::editingFinished, this, [amount, percent] {
            if (amount->text().isEmpty() || percent->text().isEmpty())
                percent->setText(amount->text().isEmpty() ? "" : "0");
        });
    }
    auto *const changes = new ui::Changes;
    changes->setParent(this);
    for (QWidget *const field : std::initializer_list<QWidget *>{edtArticleNr, cbxInconvenienceCode, cbxSpeciality, cbxArticleGroup, chkMainArticle,
                                                                 edtReimbursementBase, edtReimbursementFactor, edtPatientFee, edtTaxPercentage})
        changes->Watch(field);
    on(changes, &ui::Changes::Changed, this, [this] { DataChanged(); });
    on(sgArticleCodes, &TZVTreeList::Modified, this, [this] { DataChanged(); });
    on(edtArticleNr, &QLineEdit::textEdited, this, &TfrmEconomyDkEditArticle::ApplyKind);
    on(ChoiceBox::Of(cbxInconvenienceCode), &ChoiceBox::Settled, this, &TfrmEconomyDkEditArticle::ApplyKind);
}

QLineEdit *TfrmEconomyDkEditArticle::AmountField(const char *name)
{
    return static_cast<QLineEdit *>(ui::MakeField(name, {}, QMetaType::fromType<Amount>()));
}

void TfrmEconomyDkEditArticle::InitFrame()
{
    EditFrame::InitFrame();
    helpContext = IsNew() ? hcNewArticle : hcEditArticle;
    if (!rows.isEmpty())
        (IsNew() ? edtArticleNr : edtPatientFee->isEnabled() ? edtPatientFee : static_cast<QWidget *>(sgArticleCodes))->setFocus();
}

void TfrmEconomyDkEditArticle::FillChoices()
{
    FillInconvenienceCodeCombo(cbxInconvenienceCode);
    FillSpecialityCombo(cbxSpeciality, false);
    FillArticleGroupCombo(cbxArticleGroup);
}

Recordsets TfrmEconomyDkEditArticle::NewRows()
{
    const TZVParamList params = Command().params;
    Recordset article = Ask(&IEDkClient::NewArticles);
    article.Append();
    ToRow(DkArticle{.specialityType = params.GetValue("SpecialityType"), .specialityNr = params.GetValue("SpecialityNr"), .local = BoolToJN(true)}, article);
    return {article, Ask(&IEDkClient::NewArticleCodes)};
}

Recordsets TfrmEconomyDkEditArticle::LoadRows()
{
    const DkArticleKey article = ParseArticleKeyText(ArticleKeyOfParams(Command().GetParamText()));
    return {TEconomyDk::GetArticle(article), TEconomyDk::GetArticleCode(article)};
}

void TfrmEconomyDkEditArticle::ShowRows()
{
    auto article = FromRow<DkArticle>(rows[0]);
    const QString speciality = SpecialityText(article.specialityType, article.specialityNr);
    edtArticleNr->setText(IsNew() ? QString() : QString::number(article.nr));
    // What the registers no longer offer is still shown, and stays.
    for (const auto &[combo, code] : {std::pair(cbxInconvenienceCode, article.inconvenienceCode), {cbxSpeciality, speciality},
                                      {cbxArticleGroup, article.group}})
        if (!SelectCode(combo, code) && !IsNew()) {
            const QSignalBlocker quiet(combo);
            combo->addItem(code, code);
            combo->setCurrentIndex(combo->count() - 1);
        }
    chkMainArticle->setChecked(IsJ(article.mainArticle));
    chkLocal->setChecked(IsJ(article.local));
    if (IsNew())
        article.reimbursementBase = article.patientFee = Amount();
    ShowAmounts(article);
    for (const DkArticleCode &code : FromRows<DkArticleCode>(rows[1]))
        sgArticleCodes->AddRow(0, false, code.code)->GetCell(ccText)->SetText(code.text);
    sgArticleCodes->AddRow();
    sgArticleCodes->GoTo(0, ccCode);
    ApplyKind();
}

void TfrmEconomyDkEditArticle::ShowAmounts(const DkArticle &article)
{
    ShowAmount(edtReimbursementBase, article.reimbursementBase);
    ShowAmount(edtReimbursementFactor, article.reimbursementBase ? std::optional(Amount(article.reimbursementFactor)) : std::nullopt);
    ShowAmount(edtPatientFee, article.patientFee);
    ShowAmount(edtTaxPercentage, article.patientFee ? std::optional(Amount(article.taxPercentage)) : std::nullopt);
}

TfrmEconomyDkEditArticle::Kind TfrmEconomyDkEditArticle::GetKind() const
{
    if (!chkLocal->isChecked())
        return rows[0].IsNull("PatientFee") ? akPayers : akPayersWithFee;
    const int nr = edtArticleNr->text().toInt();
    if (nr >= 4000 && nr <= 4999)
        return akReimbursed;
    return (nr >= 10000 && nr <= 49999) || (nr >= 51000 && nr <= 99999) ? akPrivate : akForbidden;
}

bool TfrmEconomyDkEditArticle::IsFree() const
{
    const QString inconvenience = SelectedCode(cbxInconvenienceCode);
    return chkLocal->isChecked() && inconvenience.size() >= 3 && inconvenience[1] == '1';
}

// Amounts that number and code do not allow are grey, and are left out when the article is stored: the next figure may allow them again.
void TfrmEconomyDkEditArticle::ApplyKind()
{
    const Kind kind = GetKind();
    if (IsNew() && kind == akPrivate) {
        SelectCode(cbxInconvenienceCode, "000");
        SelectCode(cbxArticleGroup, "P");
    }
    const bool isNew = IsNew(), isReimbursed = kind == akReimbursed, isOwn = isReimbursed || kind == akPrivate;
    edtArticleNr->setEnabled(isNew);
    cbxInconvenienceCode->setEnabled(isNew && isReimbursed);
    cbxSpeciality->setEnabled(isNew && isOwn);
    cbxArticleGroup->setEnabled(isReimbursed);
    chkMainArticle->setEnabled(isOwn);
    sgArticleCodes->setEnabled(kind != akForbidden);
    for (QLineEdit *const field : {edtPatientFee, edtTaxPercentage})
        field->setEnabled(!IsFree() && (isOwn || !rows[0].IsNull("PatientFee")));
    for (QLineEdit *const field : {edtReimbursementBase, edtReimbursementFactor})
        field->setEnabled(isReimbursed);
}

// The codes

// Tab comes in at their beginning, and Shift+Tab at their end.
bool TfrmEconomyDkEditArticle::eventFilter(QObject *object, QEvent *event)
{
    if (object == sgArticleCodes->SubTreeList && event->type() == QEvent::FocusIn) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason == Qt::TabFocusReason)
            sgArticleCodes->GoTo(0, ccCode);
        else if (reason == Qt::BacktabFocusReason)
            sgArticleCodes->GoTo(sgArticleCodes->GetRowCount() - 1, ccText);
    }
    return EditFrame::eventFilter(object, event);
}

QString TfrmEconomyDkEditArticle::CodeText(int row, int column) const
{
    return sgArticleCodes->GetRow(row)->GetText(column).trimmed();
}

bool TfrmEconomyDkEditArticle::IsCodeTaken(int row) const
{
    for (int other = 0; other < sgArticleCodes->GetRowCount(); ++other)
        if (other != row && !CodeText(other, ccCode).compare(CodeText(row, ccCode), Qt::CaseInsensitive))
            return true;
    return false;
}

bool TfrmEconomyDkEditArticle::ValidateCode(int row, int column, const QString &text)
{
    if (column == ccCode) {
        if (text.trimmed().isEmpty())
            throw Error(tr("Empty ArticleCode is not allowed!"));
        if (IsCodeTaken(row))
            throw Error(tr("All ArticleCodes for the same article must be unique!"));
        sgArticleCodes->GetCell(ccCode, row)->SetText(text.trimmed());
        if (row == sgArticleCodes->GetRowCount() - 1)
            sgArticleCodes->AddRow();
    }
    if (sgArticleCodes->EndedWithEnter())
        sgArticleCodes->Afterwards([=, this] {
            column == ccCode ? sgArticleCodes->GoTo(row, ccText) : sgArticleCodes->GoTo(std::min(row + 1, sgArticleCodes->GetRowCount() - 1), ccCode);
        });
    return true;
}

void TfrmEconomyDkEditArticle::DeleteCode(int row)
{
    const bool isLast = row == sgArticleCodes->GetRowCount() - 1;
    if ((isLast && CodeText(row, ccText).isEmpty())
        || MessageDlgDefault(tr("Delete row with code '%s'?").replace("%s", CodeText(row, ccCode)), mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    isLast ? sgArticleCodes->GetCell(ccText, row)->SetText("") : sgArticleCodes->DeleteRow(row);
    sgArticleCodes->GoTo(row, ccCode);
    DataChanged();
}

// An empty row above the current one.
void TfrmEconomyDkEditArticle::InsertCode()
{
    const int place = sgArticleCodes->GetSelectedRow();
    if (place < 0 || CodeText(place, ccCode).isEmpty())
        return;
    sgArticleCodes->AddRow();
    for (int row = sgArticleCodes->GetRowCount() - 1; row >= place; --row)
        for (const int column : {ccCode, ccText})
            sgArticleCodes->GetCell(column, row)->SetText(row > place ? sgArticleCodes->GetRow(row - 1)->GetText(column) : QString());
    sgArticleCodes->GoTo(place, ccCode);
}

// Saving

bool TfrmEconomyDkEditArticle::Save()
{
    return sgArticleCodes->Commit() && EditFrame::Save();
}

bool TfrmEconomyDkEditArticle::MayBeSaved()
{
    if (edtArticleNr->text().isEmpty())
        return ui::Refuse(edtArticleNr, tr("A valid numeric ArticleNr must be specified!"));
    if (GetKind() == akForbidden)
        return ui::Refuse(edtArticleNr, tr("Valid ArticleNr for local articles are 4000-4999, 10000-49999 and >= 51000!"));
    if (SelectedCode(cbxInconvenienceCode).isEmpty())
        return ui::Refuse(cbxInconvenienceCode, tr("A valid InconvenienceCode must be specified!"));
    if (SelectedSpecialityType(cbxSpeciality).isEmpty() || SelectedSpecialityNr(cbxSpeciality).isEmpty())
        return ui::Refuse(cbxSpeciality, tr("A valid SpecialityType and SpecialityNr must be specified!"));
    if (SelectedCode(cbxArticleGroup).isEmpty())
        return ui::Refuse(cbxArticleGroup, tr("A valid ArticleGroup must be specified!"));
    return CheckCodes();
}

bool TfrmEconomyDkEditArticle::CheckCodes()
{
    const auto refuse = [this](int row, int column, const QString &why) {
        sgArticleCodes->GoTo(row, column);
        return ui::Refuse(sgArticleCodes, why);
    };
    bool hasOne = false;
    for (int row = 0; row < sgArticleCodes->GetRowCount(); ++row) {
        const bool hasCode = !CodeText(row, ccCode).isEmpty(), hasText = !CodeText(row, ccText).isEmpty();
        if (hasCode && !hasText)
            return refuse(row, ccText, tr("A valid ArticleText must be specified!"));
        if (hasText && !hasCode)
            return refuse(row, ccCode, tr("A valid ArticleCode must be specified!"));
        if (hasCode && IsCodeTaken(row))
            return refuse(row, ccCode, tr("All ArticleCodes for the same article must be unique!"));
        hasOne |= hasCode;
    }
    return hasOne || refuse(0, ccCode, tr("A article must have at least one ArticleCode!"));
}

void TfrmEconomyDkEditArticle::WriteRows(Recordsets &copies)
{
    auto article = FromRow<DkArticle>(copies[0]);
    if (IsNew()) {
        article.nr = edtArticleNr->text().toInt();
        article.inconvenienceCode = SelectedCode(cbxInconvenienceCode);
        article.specialityType = SelectedSpecialityType(cbxSpeciality);
        article.specialityNr = SelectedSpecialityNr(cbxSpeciality);
    }
    article.group = SelectedCode(cbxArticleGroup);
    article.mainArticle = BoolToJN(chkMainArticle->isChecked());
    article.reimbursementBase = IsNew() && GetKind() != akReimbursed ? std::nullopt : AmountIn(edtReimbursementBase);
    article.reimbursementFactor = article.reimbursementBase ? AmountIn(edtReimbursementFactor).value_or(Amount()).ToDouble() : 0;
    article.patientFee = IsFree() ? Amount() : AmountIn(edtPatientFee);
    article.taxPercentage = article.patientFee && !IsFree() ? AmountIn(edtTaxPercentage).value_or(Amount()).ToDouble() : 0;
    ToRow(article, copies[0]);

    DeleteAllRecords(copies[1]);
    for (int row = 0; row < sgArticleCodes->GetRowCount(); ++row)
        if (!CodeText(row, ccCode).isEmpty()) {
            copies[1].Append();
            ToRow(DkArticleCode{article.nr, article.inconvenienceCode, article.specialityType, article.specialityNr, CodeText(row, ccCode),
                                CodeText(row, ccText)},
                  copies[1]);
            copies[1].Post();
        }
}

std::optional<RowKey> TfrmEconomyDkEditArticle::StoreRows(const Recordsets &copies)
{
    Together together;
    if (GetKind() != akPayers)
        Ask(&IEDkClient::SaveArticles, copies[0]);
    Ask(&IEDkClient::SaveArticleCodes, copies[1]);
    together.Commit();
    const auto article = FromRow<DkArticle>(copies[0]);
    ShowAmounts(article);               // the next Save would store what was left out
    rowCommand.parameters = QString(articlesModule) + ':' + ArticleKeyText(article.Key());
    return RowKey(article.nr);
}

void TfrmEconomyDkEditArticle::Announce(bool isNew)
{
    PostArticleChange(Events(), 1, isNew ? "New" : "Update");
    ApplyKind();
}

#include "moc_dkarticle_edit.cpp"
