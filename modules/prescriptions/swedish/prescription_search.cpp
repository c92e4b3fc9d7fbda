#include "modules/prescriptions/swedish/prescription_search.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/swedish/prescription_checks.h"
#include "modules/prescriptions/swedish/prescription_drug.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "modules/prescriptions/templatepicker.h"

using namespace ui;

namespace {
enum DrugColumn { ColName, ColStrength, ColForm, ColSubstance, ColRecommended, ColInterchangeable, colPrice };
enum TemplateColumn { ColTmplAtcCode = 5, ColTmplRecommended };
constexpr int shortestSearch = 3, wholeAtcCode = 7;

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

TZVPrescriptionSearch::TZVPrescriptionSearch(const SilClient &sil, PrescribingChecks &checks) : sil_(sil), checks_(checks)
{
    setObjectName("PageControl1");
    setDocumentMode(true);
    addTab(MakeSearchPage(shortestSearch, "PreViewSlideSearch"), tr("Search in SIL"));
    cbSearchArticle->setChecked(TZVPrescriptionSettings::Load().showArticles);
    cxTreeList->AddColumn(tr("Name"), 140).SetAutoWidth(true);
    cxTreeList->AddColumn(tr("Strength"), 100);
    cxTreeList->AddColumn(tr("Form"), 110).SetAutoWidth(true);
    cxTreeList->AddColumn(tr("Manufacturer"), 120);
    cxTreeList->AddColumn({}, 26);
    cxTreeList->AddColumn({}, 26);
    cxTreeList->AddColumn(tr("Price"), 66).SetAlignment(1);
    addTab(MakeTemplatePage(), tr("Drug templates"));
    TimerNodeChange.setSingleShot(true);
    TimerNodeChange.setInterval(500);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] { ShowsTemplates() ? PreviewTemplate() : PreviewDrug(); });
    on(this, &QTabWidget::currentChanged, this, [this] {
        FocusMoved();
        if (ShowsTemplates() && !templates_->IsLoaded())
            templates_->LoadTemplates();
    });
    if (TZVPrescriptionSettings::Load().selectedSearchTab == 1)
        setCurrentIndex(1);
    FocusMoved();
}

QWidget *TZVPrescriptionSearch::MakeTemplatePage()
{
    const auto settings = TZVPrescriptionSettings::Load();
    templates_ = new TemplatePicker(SwedishTemplates(), settings.selectedTemplateList, settings.showTemplateGroups);
    templates_->cxTreeListTemplate->AddColumn(tr("ATC Code"), 76);
    templates_->cxTreeListTemplate->AddColumn({}, 26).SetImages(&ImageModule2().Prescription_EditImages16);
    templates_->OnLoad = [this](Recordset items) {
        QStringList ids;
        for (items.First(); !items.Eof(); items.Next())
            if (!items.Bool("Folder") && !items.Text("DrugID").isEmpty())
                ids << items.Text("DrugID");
        recommended_.clear();
        for (const sil::DistributedDrug &drug : sil_->getDistributedDrugsByDrugIdList(ids.isEmpty() ? QStringList{""} : ids, true, GetRegionID()))
            recommended_[drug.drugId] = recommended_.value(drug.drugId, drug.hasRecommendedArticle);
    };
    templates_->OnFillRow = [this](TZVTreeListRow &row, const Recordset &item) {
        row.GetCell(ColTmplAtcCode)->SetText(item.Text("AtcCode"));
        row.GetCell(ColTmplRecommended)->SetImageIndex(recommended_.value(item.Text("DrugID")) ? piRecommended : piNone);
    };
    on(templates_, &TemplatePicker::FocusMoved, this, &TZVPrescriptionSearch::FocusMoved);
    on(templates_, &TemplatePicker::Chosen, this, &TZVPrescriptionSearch::Prescribe);
    RichViewTemplate = new TfrmPreViewRich;
    PreViewSlideTemplate = MakeStrip("PreViewSlideTemplate", RichViewTemplate);
    auto *const tsTemplate = new QWidget;
    tsTemplate->setLayout(areas(templates_, PreViewSlideTemplate));
    return tsTemplate;
}

// For the form

ChosenDrug TZVPrescriptionSearch::GetSelected() const
{
    if (!ShowsTemplates())
        return FoundIn(cxTreeList->GetFocusedRow()).drug;
    const Recordset item = templates_->FocusedTemplate();
    return item.IsOpen() ? ChosenDrug{item.Text("DrugID"), item.Text("NplID")} : ChosenDrug();
}

bool TZVPrescriptionSearch::CanPrescribe() const
{
    return ShowsTemplates() ? templates_->FocusedTemplate().IsOpen() : cxTreeList->GetFocusedRow() != nullptr;
}

void TZVPrescriptionSearch::Prescribe()
{
    if (ShowsTemplates()) {
        for (const int itemID : templates_->TakeChosen())
            emit TemplateChosen(itemID);
    } else if (const ChosenDrug drug = GetSelected(); !drug.drugID.isEmpty()) {
        emit DrugChosen(drug);
    }
}

void TZVPrescriptionSearch::FocusFirstField()
{
    ShowsTemplates() ? templates_->setFocus() : SearchTextDrug->setFocus(Qt::TabFocusReason);
}

void TZVPrescriptionSearch::ReloadTemplates()
{
    templates_->ReloadTemplates();
}

void TZVPrescriptionSearch::LoadLocalSettings(TRegItem *node)
{
    for (TZVPreViewSlide *const strip : {PreViewSlideSearch, PreViewSlideTemplate})
        strip->LoadState(node, "SearchPreview");
}

void TZVPrescriptionSearch::SaveLocalSettings(TRegItem *node) const
{
    PreViewSlideSearch->SaveState(node, "SearchPreview");
}

void TZVPrescriptionSearch::SaveSearchSettings() const
{
    auto settings = TZVPrescriptionSettings::Load();
    settings.showTemplateGroups = templates_->ShowsGroups();
    if (templates_->ChosenList() >= 0)
        settings.selectedTemplateList = templates_->ChosenList();
    settings.Save();
}

// Searching

void TZVPrescriptionSearch::Search(const QString &interchangeDrugID)
{
    const QString text = SearchTextDrug->text();
    if (text.size() < shortestSearch && interchangeDrugID.isEmpty())
        return;
    const auto whateverWasFound = qScopeGuard([this] { FocusMoved(); });
    {
        const WaitCursor wait;
        const UpdateLock lock(cxTreeList);
        cxTreeList->Clear();
        cxTreeList->GetColumn(ColSubstance)->SetCaption(tr("Manufacturer"));
        static const QRegularExpression atcCode("^.[0-9][0-9]");
        const int region = GetRegionID();
        if (!interchangeDrugID.isEmpty()) {
            FillByDistributedDrugs(InterchangeableWith(interchangeDrugID));
        } else if (text.contains(atcCode)) {
            cbSearchArticle->setChecked(false);
            FillByDistributedDrugs(sil_->getDrugsByAtcCode(text.size() < wholeAtcCode ? text + '%' : text, true, region));
        } else if (const auto drugs = sil_->getDrugsByDistributedDrugTradeName(text + '%', true, region); cbSearchArticle->isChecked()) {
            cxTreeList->GetColumn(ColSubstance)->SetCaption(tr("Size"));
            FillByArticles(drugs, sil_->getDrugArticlesByDistributedDrugTradeName(text + '%', true, region));
        } else {
            FillByDistributedDrugs(drugs);
        }
        cxTreeList->SortBy(ColName);
    }
    cxTreeList->SetSelectedRow(0);
    if (cxTreeList->GetRowCount())
        cxTreeList->setFocus();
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
    if (row->GetChildCount())
        return;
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

void TZVPrescriptionSearch::btnSameAtcDrugClick()
{
    const QString drugID = GetSelected().drugID;
    if (const auto atcs = drugID.isEmpty() ? QList<sil::Atc>() : sil_->getAtcsByDrugId(drugID); !atcs.isEmpty()) {
        SearchTextDrug->setText(atcs[0].atcCode);
        Search({});
    }
}

// Previews

void TZVPrescriptionSearch::FocusMoved()
{
    btnSameAtcDrug->setEnabled(cxTreeList->GetRowCount());
    btnInterCh->setEnabled(FoundIn(cxTreeList->GetFocusedRow()).hasAlternatives);
    (ShowsTemplates() ? RichViewTemplate : RichViewSearch)->ClearRows();        // what it says of one drug must not stand below another
    TimerNodeChange.stop();
    if (!(ShowsTemplates() ? PreViewSlideTemplate : PreViewSlideSearch)->PreViewButton->GetMiniMized())
        TimerNodeChange.start();
    emit SelectionChanged();
}

void TZVPrescriptionSearch::PreviewDrug()
{
    const QString drugID = GetSelected().drugID;
    const auto drug = drugID.isEmpty() ? std::nullopt : sil_->getDrugByDrugId(drugID, true, GetRegionID());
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

void TZVPrescriptionSearch::PreviewTemplate()
{
    const Recordset row = templates_->FocusedTemplate();
    if (!row.IsOpen())
        return;
    const auto item = FromRow<TemplateItem>(row);
    QString dispenses = row.Text("Iteration");
    if (const int interval = row.Int("IterationInterval"); interval > 0)
        dispenses += QString(", %1 %2 %3").arg(tr("interval")).arg(interval).arg(PeriodUnitText(row.Text("IterationIntervalPeriod"), interval));
    RichViewTemplate->BeginUpdate();
    RichViewTemplate->AddTextRow(tr("Name:"), item.name);
    RichViewTemplate->AddTextRow(tr("Drug:"), item.drugName + ' ' + item.strength + ' ' + item.form);
    RichViewTemplate->AddTextRow(tr("Dosage:"), DosageInOneLine(item.dosage));
    RichViewTemplate->AddTextRow(tr("Dispenses:"), dispenses);
    RichViewTemplate->EndUpdate();
}

#include "moc_prescription_search.cpp"
