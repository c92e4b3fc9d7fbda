#include "modules/prescriptions/swedish/prescription_search.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/swedish/prescription_checks.h"
#include "modules/prescriptions/swedish/prescription_drug.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

using namespace ui;

namespace {
enum DrugColumn { ColName, ColStrength, ColForm, ColSubstance, ColRecommended, ColInterchangeable, colPrice };
enum TemplateColumn { ColTmplAtcCode = 5, ColTmplRecommended };

struct FoundRow {
    ChosenDrug drug;
    bool hasAlternatives = false;
};

FoundRow FoundIn(const TZVTreeListRow *row)
{
    return row ? std::any_cast<FoundRow>(row->GetObject()) : FoundRow();
}

template<class D> void ShowDrug(TZVTreeListRow &row, const D &drug)
{
    const QString number = drug.strengthNumeric ? ShownText(StrengthOf(drug.strengthNumeric)) + ' ' : QString();
    row.GetCell(ColName)->SetText(drug.tradeName);
    row.GetCell(ColStrength)->SetText(drug.strengthText.isEmpty() ? number + drug.strengthNumericUnit : drug.strengthText);
    row.GetCell(ColForm)->SetText(drug.drugFormTextSv);
}

void ShowArticle(TZVTreeListRow &row, const sil::DrugArticle &article, DrugColumn sizeColumn)
{
    row.SetObject(FoundRow{{article.drugId, article.nplId, article.nplPackId}});
    row.GetCell(sizeColumn)->SetText(PackSizeText(article) + article.packSizeNumericUnit);
    row.GetCell(colPrice)->SetText(ShownText(StrengthOf(article.lfnPriceAupPrescription ? article.lfnPriceAupPrescription : article.nplPriceAupPrescription)));
    row.GetCell(ColRecommended)->SetImageIndex(article.isAntiRecommended ? piAdvisedAgainst : article.isRecommended ? piRecommended : piNone);
}
}

TZVPrescriptionSearch::TZVPrescriptionSearch(const SilClient &sil, PrescribingChecks &checks)
    : DrugServiceSearch(tr("Search in SIL"), "PreViewSlideSearch", 3, TZVPrescriptionSettings::Load().showArticles, ColSubstance), sil_(sil),
      checks_(checks)
{
    cxTreeList->AddColumn(tr("Name"), 140).SetAutoWidth(true);
    cxTreeList->AddColumn(tr("Strength"), 100);
    cxTreeList->AddColumn(tr("Form"), 110).SetAutoWidth(true);
    cxTreeList->AddColumn(tr("Manufacturer"), 120);
    cxTreeList->AddColumn({}, 26);
    cxTreeList->AddColumn({}, 26);
    cxTreeList->AddColumn(tr("Price"), 66).SetAlignment(1);
    AddTemplates();
    if (TZVPrescriptionSettings::Load().selectedSearchTab)
        setCurrentIndex(1);
    FocusMoved();
}

void TZVPrescriptionSearch::AddTemplates()
{
    const auto settings = TZVPrescriptionSettings::Load();
    AddTemplatePage(new TemplatePicker(SwedishTemplates(), settings.selectedTemplateList, settings.showTemplateGroups));
    templates->cxTreeListTemplate->AddColumn({}, 26).SetImages(&ImageModule2().Prescription_EditImages16);
    templates->OnLoad = [this](Recordset items) {
        QStringList ids;
        for (items.First(); !items.Eof(); items.Next())
            if (!items.Bool("Folder") && !items.Text("DrugID").isEmpty())
                ids << items.Text("DrugID");
        recommended_.clear();
        for (const sil::DistributedDrug &drug : sil_->getDistributedDrugsByDrugIdList(ids.isEmpty() ? QStringList{""} : ids, true, GetRegionID()))
            recommended_[drug.drugId] = recommended_.value(drug.drugId, drug.hasRecommendedArticle);
    };
    templates->OnFillRow = [this](TZVTreeListRow &row, const Recordset &item) {
        row.GetCell(ColTmplAtcCode)->SetText(item.Text("AtcCode"));
        row.GetCell(ColTmplRecommended)->SetImageIndex(recommended_.value(item.Text("DrugID")) ? piRecommended : piNone);
    };
}

ChosenDrug TZVPrescriptionSearch::GetSelected() const
{
    if (!ShowsTemplates())
        return FoundIn(cxTreeList->GetFocusedRow()).drug;
    const Recordset item = templates->FocusedTemplate();
    return item.IsOpen() ? ChosenDrug{item.Text("DrugID"), item.Text("NplID")} : ChosenDrug();
}

bool TZVPrescriptionSearch::HasAlternatives() const
{
    return FoundIn(cxTreeList->GetFocusedRow()).hasAlternatives;
}

QString TZVPrescriptionSearch::FocusedAtcCode() const
{
    const QList<sil::Atc> atcs = sil_->getAtcsByDrugId(FocusedDrugID());
    return atcs.isEmpty() ? QString() : atcs[0].atcCode;
}

// Searching

void TZVPrescriptionSearch::FindDrugs(FindBy by, const QString &key)
{
    const WaitCursor wait;
    const UpdateLock lock(cxTreeList);
    const int region = GetRegionID();
    if (by == byAlternative)
        return FillByDistributedDrugs(InterchangeableWith(key));
    if (by == byAtcCode)
        return FillByDistributedDrugs(sil_->getDrugsByAtcCode(key, true, region));
    const QList<sil::Drug> drugs = sil_->getDrugsByDistributedDrugTradeName(key, true, region);
    by == byName ? FillByDistributedDrugs(drugs) : FillByArticles(drugs, sil_->getDrugArticlesByDistributedDrugTradeName(key, true, region));
}

QList<sil::Drug> TZVPrescriptionSearch::InterchangeableWith(const QString &drugID) const
{
    const auto drug = sil_->getDrugByDrugId(drugID, false, -1);
    if (!drug)
        return {};
    return miSubstance->isChecked() ? sil_->getDrugsBySubstanceGroupId(drug->substanceGroupId, true, GetRegionID())
           : miForm->isChecked()    ? sil_->getDrugsByPharmaceuticalFormGroupId(drug->pharmaceuticalFormGroupId, true, GetRegionID())
                                    : sil_->getDrugsByStrengthGroupId(drug->strengthGroupId, true, GetRegionID());
}

void TZVPrescriptionSearch::FillByDistributedDrugs(const QList<sil::Drug> &drugs)
{
    QStringList ids;
    for (const sil::Drug &drug : drugs)
        ids << drug.drugId;
    if (ids.isEmpty())
        return;
    for (const sil::DistributedDrug &product : sil_->getDistributedDrugsByDrugIdList(ids, true, GetRegionID())) {
        TZVTreeListRow &row = *cxTreeList->AddRow();
        row.SetObject(FoundRow{{product.drugId, product.nplId}, product.interchangeableFlag == "Y"});
        row.SetHasChildren(true);
        ShowDrug(row, product);
        row.GetCell(ColSubstance)->SetText(product.marketingAuthHolder);
        row.GetCell(ColRecommended)->SetImageIndex(product.hasRecommendedArticle ? piRecommended : piNone);
        row.GetCell(ColInterchangeable)->SetImageIndex(product.interchangeableFlag == "Y" ? piInterchangeable : piNone);
    }
}

void TZVPrescriptionSearch::FillByArticles(const QList<sil::Drug> &drugs, const QList<sil::DrugArticle> &articles)
{
    for (const sil::DrugArticle &article : articles) {
        TZVTreeListRow &row = *cxTreeList->AddRow();
        ShowArticle(row, article, ColSubstance);
        if (const auto drug = std::ranges::find(drugs, article.drugId, &sil::Drug::drugId); drug != drugs.end())
            ShowDrug(row, *drug);
    }
}

void TZVPrescriptionSearch::cxTreeListExpanding(TZVTreeListRow *row)
{
    const WaitCursor wait;
    const ChosenDrug drug = FoundIn(row).drug;
    const auto products = sil_->getDistributedDrugsByDrugId(drug.drugID, true, GetRegionID());
    for (const sil::DrugArticle &article : sil_->getDrugArticlesByNplId(drug.nplID, true, GetRegionID())) {
        TZVTreeListRow &package = *row->AddChild(article.distributedTradeName);
        ShowArticle(package, article, ColStrength);
        package.GetCell(ColForm)->SetText(article.packageText);
        for (const sil::DistributedDrug &product : products)
            if (product.nplId == article.nplId && product.interchangeableFlag == "Y")
                package.GetCell(ColInterchangeable)->SetImageIndex(piInterchangeable);
    }
}

void TZVPrescriptionSearch::ShowPreview()
{
    const QString drugID = FocusedDrugID();
    const auto drug = sil_->getDrugByDrugId(drugID, true, GetRegionID());
    if (!drug)
        return;
    QString atcCodes;
    for (const sil::Atc &atc : sil_->getAtcsByDrugId(drugID))
        atcCodes += atc.atcCode + ' ';
    const QString lactation = checks_.GetLactationText(drug->lactationGroup), pregnancy = checks_.GetPregnancyText(drug->pregnancyCategory);
    const QStringList statuses{tr("Information not available"), tr("No interaction"), tr("Known interactions")};
    const QString &control = drug->controlClassCode;

    RichViewSearch->BeginUpdate();
    RichWriter status = RichViewSearch->AddTableRow(tr("Interaction status:"));
    status.AddText(statuses.value(drug->interactionStatus + 1) + "  ");
    if (const int picture = control == "1" || control == "3" ? piAddictive : control == "4" || control == "5" ? piNarcotic : piNone; picture >= 0)
        status.AddPicture(CopyImageToPicture(ImageModule2().Prescription_EditImages16, picture));
    RichViewSearch->AddTextRow(tr("ATC code:"), atcCodes);
    RichViewSearch->AddTextRow(tr("Lactation group:"), lactation);
    RichViewSearch->AddTextRow(tr("Pregnancy category:"), pregnancy);
    RichViewSearch->EndUpdate();
}

#include "moc_prescription_search.cpp"
