#include "modules/prescriptions/danish/prescdk_search.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "core/base/amount.h"
#include "core/facade/prescriptions/atccode.h"
#include "core/session/ask.h"
#include "frames/web/webview.h"
#include "framework/storedposform.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/danish/prescdk_common.h"
#include "modules/prescriptions/medication.h"

using namespace ui;

namespace {
enum FoundColumn { ColName, ColRecommended, ColStrength, ColForm, ColSubstance, colPrice, ColInterchangeable };
constexpr int dosdispenseImage = 0;

struct Found {
    qvr::Drug drug;
    QString articleNo;

    bool HasAlternatives() const { return drug.Substitution && articleNo.isEmpty(); }
};

Found FoundIn(const TZVTreeListRow *row)
{
    return row ? std::any_cast<Found>(row->GetObject()) : Found();
}

void ShowDrug(TZVTreeListRow &row, const qvr::Drug &drug)
{
    row.GetCell(ColName)->SetText(drug.TradeName);
    row.GetCell(ColStrength)->SetText(StrengthText(drug.StrengthText, drug.StrengthUnit, StrengthOf(drug.StrengthNumeric)));
    row.GetCell(ColForm)->SetText(drug.FormText);
}

void ShowArticle(TZVTreeListRow &row, const qvr::Drug &drug, const qvr::Article &article, FoundColumn sizeColumn)
{
    row.SetObject(Found{drug, QString::number(article.ArticleNo)});
    row.GetCell(sizeColumn)->SetText(article.PackageSizeText);
    row.GetCell(colPrice)->SetText(NumberText(Amount(StrengthOf(article.PriceTotal))));
}
}

TZVPrescriptionDkSearch::TZVPrescriptionDkSearch(const DrugDatabase &database)
    : DrugServiceSearch({}, "PreViewSlide", 1, TZVPrescriptionDkSettings::Load().showArticles, ColSubstance), database_(database)
{
    for (QWidget *const tool : QWidgetList{btnSameAtc, btnInterCh})
        tool->setHidden(IsLimitedMode());
    btnAtc->setHidden(Ask(&IATCCode::GetATCCodes, 0).IsEmpty());
    cxTreeList->AddColumn(tr("Name"), 140).SetAutoWidth(true);
    cxTreeList->AddColumn({}, 26).SetImages(&ImageModule2().PrescriptionDk_OverviewImages);
    cxTreeList->AddColumn(tr("Strength"), 90);
    cxTreeList->AddColumn(tr("Form"), 110).SetAutoWidth(true);
    cxTreeList->AddColumn(tr("Manufacturer"), 110);
    cxTreeList->AddColumn(tr("Price"), 72).SetAlignment(1);
    cxTreeList->AddColumn({}, 26);
    FocusMoved();
}

QString TZVPrescriptionDkSearch::FocusedDrugID() const
{
    return FoundIn(cxTreeList->GetFocusedRow()).drug.QVRDrugId;
}

bool TZVPrescriptionDkSearch::HasAlternatives() const
{
    return FoundIn(cxTreeList->GetFocusedRow()).HasAlternatives();
}

QString TZVPrescriptionDkSearch::FocusedAtcCode() const
{
    return FoundIn(cxTreeList->GetFocusedRow()).drug.AtcCode;
}

void TZVPrescriptionDkSearch::PrescribeDrug()
{
    const Found found = FoundIn(cxTreeList->GetFocusedRow());
    emit DrugChosen(found.drug.QVRDrugId, found.articleNo);
}

void TZVPrescriptionDkSearch::FindDrugs(FindBy by, const QString &key)
{
    switch (by) {
    case byName: return ShowDrugs(database_->getDrugsByTradeName(key));
    case byNameWithPackages: return ShowArticles(key);
    case byAtcCode: return ShowDrugs(database_->getDrugsByAtcCode(key));
    case byAlternative:
        if (!miForm->isChecked())       // the database has no groups of forms
            ShowDrugs(miSubstance->isChecked() ? database_->getDrugsGenericBySubstance(key) : database_->getDrugsGenericByStrength(key));
    }
}

void TZVPrescriptionDkSearch::ShowDrugs(const QList<qvr::Drug> &drugs)
{
    const UpdateLock lock(cxTreeList);
    for (const qvr::Drug &drug : drugs) {
        TZVTreeListRow &row = *cxTreeList->AddRow();
        row.SetObject(Found{drug});
        row.SetHasChildren(true);
        ShowDrug(row, drug);
        row.GetCell(ColSubstance)->SetText(drug.CompanyName);
        row.GetCell(ColRecommended)->SetImageIndex(drug.DosDispensable ? dosdispenseImage : piNone);
        row.GetCell(ColInterchangeable)->SetImageIndex(drug.Substitution ? piInterchangeable : piNone);
    }
}

void TZVPrescriptionDkSearch::ShowArticles(const QString &tradeName)
{
    const QList<qvr::Drug> drugs = database_->getDrugsByTradeName(tradeName);
    const QList<qvr::Article> articles = drugs.isEmpty() ? QList<qvr::Article>() : database_->getArticlesByTradeName(tradeName);
    const UpdateLock lock(cxTreeList);
    for (const qvr::Article &article : articles)
        if (const auto drug = std::ranges::find(drugs, article.QVRDrugId, &qvr::Drug::QVRDrugId); drug != drugs.end()) {
            TZVTreeListRow &row = *cxTreeList->AddRow();
            ShowDrug(row, *drug);
            ShowArticle(row, *drug, article, ColSubstance);
        }
}

void TZVPrescriptionDkSearch::cxTreeListExpanding(TZVTreeListRow *row)
{
    const qvr::Drug drug = FoundIn(row).drug;
    for (const qvr::Article &article : database_->PackagesOf(drug.QVRDrugId)) {
        TZVTreeListRow &package = *row->AddChild(drug.TradeName);
        ShowArticle(package, drug, article, ColStrength);
        package.GetCell(ColForm)->SetText(article.PackageText);
        package.GetCell(ColInterchangeable)->SetImageIndex(drug.Substitution ? piInterchangeable : piNone);
    }
}

void TZVPrescriptionDkSearch::ShowPreview()
{
    const qvr::Drug drug = FoundIn(cxTreeList->GetFocusedRow()).drug;
    const ImageList *const small = &ImageModule2().Prescription_EditImages16, *const large = &ImageModule2().Prescription_EditImages22;
    RichViewSearch->BeginUpdate();
    RichViewSearch->AddTextRow(tr("Interaction status:"), drug.Interaction ? tr("Known interactions") : tr("No interaction"));
    RichViewSearch->AddTextRow(tr("ATC code:"), drug.AtcCode);
    RichWriter warnings = RichViewSearch->AddTableRow(tr("Warnings:"));
    bool hasAny = false;
    for (const auto &[applies, images, index] : {std::tuple{drug.Narcotic, small, 1}, {drug.WarningTraffic, small, 2}, {drug.WarningPregnancy, large, 0},
                                                 {drug.WarningLactation, large, 1}})
        if (applies) {
            warnings.AddPicture(CopyImageToPicture(*images, index));
            hasAny = true;
        }
    if (!hasAny)
        warnings.AddText(tr("No warnings"));
    RichViewSearch->EndUpdate();
}

// Interactions

TZVPrescriptionDkInteraction::TZVPrescriptionDkInteraction(const DrugDatabase &database, std::function<TZVInteractionList()> drugList)
    : InteractionPage(std::move(drugList)), database_(database)
{
    SetSortOrder(TZVPrescriptionDkSettings::Load().interactionSort);
}

bool TZVPrescriptionDkInteraction::CheckLineInteractions(const QString &drugID) const
{
    return !database_->getInteractionsByDrugIdAgainstList(drugID, DrugList().DrugIDs()).isEmpty();
}

void TZVPrescriptionDkInteraction::Check(const QString &drugID, bool againstList)
{
    if (!againstList && drugID == checkedAgainstAll_)
        return;
    checkedAgainstAll_.clear();
    const std::optional<qvr::Drug> drug = database_->getDrugByDrugId(drugID);
    if (!drug)
        return ShowInteractions({}, {}, {});
    QStringList atcLines;
    Recordset codes = Ask(&IATCCode::GetATCCodes, 0);
    const QString code = QString(drug->AtcCode).remove(' ');
    for (const QString &wanted : {code, code.left(3)}) {
        if (!codes.Locate("AtcCode", wanted))
            break;
        atcLines << wanted + "  " + codes.Text("Description").trimmed();
    }
    auto found = againstList ? database_->getInteractionsByDrugIdAgainstList(drugID, DrugList().DrugIDs())
                             : database_->getInteractionsByDrugIdAgainstAll(drugID, "-");
    if (!againstList && found.isEmpty())
        for (const QChar severity : QString(TZVPrescriptionDkSettings::Load().showABInteraction ? "DCBA" : "DC"))
            found << database_->getInteractionsByDrugIdAgainstAll(drugID, severity);
    ShowInteractions(drug->TradeName, atcLines, Describe(drugID, found));
    checkedAgainstAll_ = againstList ? QString() : drugID;
}

QList<TZVInteractionItem> TZVPrescriptionDkInteraction::Describe(const QString &drugID, const QList<qvr::DrugInteraction> &interactions) const
{
    if (interactions.isEmpty())
        return {};
    QList<int> ids;
    QStringList otherIDs;
    for (const qvr::DrugInteraction &interaction : interactions) {
        ids << interaction.InteractionId;
        otherIDs << interaction.DrugIds;
    }
    otherIDs.removeAll(drugID);
    QHash<int, QString> texts;
    for (const qvr::ShortInteraction &described : database_->getShortInteractionsByInteractionIdList(ids))
        for (const qvr::InteractionSection &section : described.Sections)
            texts[described.InteractionId] += section.Sectiontitle + "\r\n" + section.SectionText + "\r\n";
    const QList<qvr::Drug> others = database_->getDrugsByDrugIdList(otherIDs);

    QList<TZVInteractionItem> items;
    for (const qvr::DrugInteraction &interaction : interactions) {
        TZVInteractionItem item{interaction.SevClassification, interaction.DocClassification, {}, {}, texts.value(interaction.InteractionId)};
        for (const QString &id : interaction.DrugIds)
            if (const auto other = std::ranges::find(others, id, &qvr::Drug::QVRDrugId); id != drugID && other != others.end()) {
                item.name = other->TradeName;
                item.form = other->FormText;
            }
        items << item;
    }
    return items;
}

// Product texts

// The text comes from outside, so it runs and fetches nothing.
TZVPrescriptionDkFass::TZVPrescriptionDkFass(const DrugDatabase &database)
    : database_(database), lblTradeName(title({})), lblFacts(MakeField<QLabel>("lblFacts")), lblCodes(MakeField<QLabel>("lblCodes")), WebBrowser1(new WebView)
{
    lblTradeName->setObjectName("lblTradeName");
    lblTradeName->setTextFormat(Qt::PlainText);
    WebBrowser1->setObjectName("WebBrowser1");
    auto *const PanelHead = new QWidget;
    PanelHead->setLayout(column(lblTradeName, row(lblFacts, lblCodes)));
    PanelHead->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    setLayout(areas(PanelHead, WebBrowser1));
    setFocusProxy(WebBrowser1);
}

int TZVPrescriptionDkFass::Choose(const QList<qvr::FassText> &texts)
{
    TZVStoredPosForm dialog(this, "ZVFormFassItemDk");
    dialog.setWindowTitle(tr("FASS description items"));
    dialog.helpContext = HelpContext(27012);
    auto *const ListBox1 = new QListWidget;
    ListBox1->setObjectName("ListBox1");
    for (const qvr::FassText &text : texts)
        ListBox1->addItem(text.TradeName + ", " + text.CompanyName);
    dialog.setLayout(column(above(tr("Select FASS description item:"), ListBox1),
                            dialog.ButtonRow({.onOK = [=] { return !ListBox1->selectedItems().isEmpty(); }, .okCaption = tr("Select"),
                                              .okName = "Button1", .cancelName = nullptr, .helpName = nullptr})));
    return dialog.ShowModal() == mrOk ? ListBox1->currentRow() : -1;
}

bool TZVPrescriptionDkFass::Load(const QString &drugID, const QString &anchor)
{
    const QList<qvr::FassText> texts = database_->getFassTextsByDrugId(drugID);
    const int chosen = texts.size() > 1 ? Choose(texts) : 0;
    if (chosen < 0)
        return false;
    qvr::FassText text = texts.value(chosen);
    if (std::exchange(shown_, {drugID, text.FassTextId}) == QStringList{drugID, text.FassTextId} && anchor.isEmpty())
        return true;
    lblTradeName->setText(texts.isEmpty() ? tr("No items found in FASS.") : text.TradeName.replace("<br>", ", "));
    lblFacts->setText(text.CompanyName + '\n' + text.FormText.replace("<BR>", ", ") + '\n' + text.Characteristic);
    lblCodes->setText('\n' + (text.IsPrescriptionRequired ? tr("Prescription required") : QString()) + '\n' + text.AtcCode);
    WebBrowser1->ShowHtml(text.Text, anchor);
    return true;
}

#include "moc_prescdk_search.cpp"
