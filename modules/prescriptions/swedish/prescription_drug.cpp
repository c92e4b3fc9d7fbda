#include "modules/prescriptions/swedish/prescription_drug.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "core/base/clinicforms.h"
#include "frames/rowfilters.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/swedish/prescription_checks.h"
#include "modules/prescriptions/swedish/prescription_interaction.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

using namespace ui;

namespace {
enum PackageColumn { ColNumber, ColBenefit, ColSize, ColDesc, ColRecommended, ColShowPackageNote };
constexpr int infoImage = 23;           // of Common_Images16

bool OccursIn(const QString &code, const QString &codes) { return !code.isEmpty() && codes.contains(code); }
bool HasBenefitPrice(const sil::DrugArticle &article) { return article.lfnPriceAupExclMoms || article.lfnPriceAupPrescription; }

void ShowImage(QLabel *image, PrescriptionImage picture, const QString &hint)
{
    image->setPixmap(ImageModule2().Prescription_EditImages16.Get(picture).pixmap(20));
    image->setToolTip(hint);
    image->show();
}
}

TZVPrescriptionDrug::TZVPrescriptionDrug(const LineSetup &setup, const DrugLineServices &services, const sil::Drug &silDrug, const QString &nplID)
    : TZVPrescriptionBase(setup, "cbPrescForm"), silDrug(silDrug), services_(services), nplID_(nplID), Label7(title({})),
      ImagePrescriptionRequired(StatusImage("ImagePrescriptionRequired")), ImageNarcotica(StatusImage("ImageNarcotica")),
      sbInter(new ClassMark("sbInter", ClassMark::Interaction)), sbPregnant(new ClassMark("sbPregnant", ClassMark::Pregnancy)),
      sbBreastFeed(new ClassMark("sbBreastFeed", ClassMark::Lactation)), TreeListArticle(new TZVTreeList),
      cbCalculatePeriod(MakeField<QCheckBox>("cbCalculatePeriod", tr("Calculate treatment period using DDD"))),
      CalendarDispense(MakeField<TZVDropDownMonthCalendar>("CalendarDispense"))
{
    SpinEditRepeat->setWhatsThis(tr("Dispenses interval between 1 and 99."));
    Label7->setObjectName("Label7");
    Label7->setWordWrap(true);
    Label7->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    edtAmountStr->setObjectName("edtAntStr");
    cbCalculatePeriod->setToolTip(tr("DDD, Defined Daily Dose by WHO Collaborating Centre for Drug Statistics Methodology"));
    MakePackageList();
    SetPage(tr("Prescription"),
            column(row(Label7, ImagePrescriptionRequired, ImageNarcotica),
                   row(sbInter, sbPregnant, sbBreastFeed, sbWarning, sbAttention),        // at the left, where no narrow window hides them
                   line(tr("Short dosage:"), dosage->edtDosage, dosage->cbNecessary),
                   line(tr("Dosage:"), dosage->memDosage),
                   line(tr("Treatment period:"), CalendarFrom, CalendarTo)),
            column(TreeListArticle,
                   cbCalculatePeriod,
                   line(tr("Dispenses:"), SpinEditRepeat, line(tr("Interval:"), SpinEditRepeatInter, cmbInterval)),
                   line(tr("Dispense before:"), CalendarDispense, line(tr("Valid to:"), CalendarValidTo)),
                   line(tr("Strength:"), edtStrengthStr, line(tr("Amount:"), edtAmountStr)),
                   row(cbExchange, cbStartPackage)));
    for (QWidget *const absent : IsSpecial() ? QWidgetList{cbStartPackage} : QWidgetList{edtStrengthStr, edtAmountStr})
        absent->hide();

    Watch({CalendarDispense});
    const auto limitInterval = [this] { SetPeriodMaxValue(cmbInterval, SpinEditRepeatInter); };
    on(cmbInterval, &QComboBox::currentIndexChanged, this, limitInterval);
    on(SpinEditRepeatInter, &QSpinBox::valueChanged, this, limitInterval);
    on(cbCalculatePeriod, &QCheckBox::toggled, this, &TZVPrescriptionDrug::CalculatePeriod);
    on(SpinEditRepeat, &QSpinBox::valueChanged, this, &TZVPrescriptionDrug::FollowPackages);
    on(CalendarFrom, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] {
        if (!CalendarFrom->IsDateEmpty() && HasCalculatedEnd())
            CalculatePeriod();
    });
    on(sbInter, &QAbstractButton::clicked, this, [this] { emit ShowInteractions(); });
    on(sbPregnant, &QAbstractButton::clicked, this, [this] { emit ShowFass("pregnancy"); });
    on(sbBreastFeed, &QAbstractButton::clicked, this, [this] { emit ShowFass("breastfeeding"); });
}

void TZVPrescriptionDrug::MakePackageList()
{
    CellInput note(CellInput::Memo);
    note.readOnly = true;
    TreeListArticle->setObjectName("TreeListArticle");
    TreeListArticle->SubTreeList->SetSortByHeader(false);
    TreeListArticle->AddColumn(tr("Quantity"), 70).SetAlignment(1).SetInput(CellInput::Masked("\\d{1,3}"));
    TreeListArticle->AddColumn(tr("Benefit"), 70).SetImages(&ImageModule2().Common_Images16).SetInput(CellInput::OneOf({tr("No"), tr("Yes")}));
    TreeListArticle->AddColumn(tr("Size"), 90);
    TreeListArticle->AddColumn(tr("Package description"), 160).SetAutoWidth(true);
    TreeListArticle->AddColumn({}, 26).SetImages(&ImageModule2().Prescription_EditImages16);
    TreeListArticle->AddColumn({}, 120).SetGlyph(Icon("info")).SetAutoWidth(true).SetSingleLine(true).SetInput(note).SetVisible(false);
    TreeListArticle->OnCanEdit = [this](const TZVTreeListRow *row, int column, CellInput &) {
        return column == ColBenefit ? HasBenefitPrice(articles_[row->GetData()]) : column == ColNumber || !row->GetText(column).isEmpty();
    };
    on(TreeListArticle, &TZVTreeList::Modified, this, [this] { RaiseModified(); });
    on(TreeListArticle, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row, int column) {
        if (column == ColBenefit && !row->GetText(column).isEmpty())
            row->GetCell(column)->SetImageIndex(-1);
        FollowPackages();
        SetRecepieStatus();
        emit SummaryChanged();
        RaiseModified();
    });
}

// Filling

void TZVPrescriptionDrug::ReadSil()
{
    const WaitCursor wait;
    const SilDB2 &sil = *services_.sil;
    drug.drugID = silDrug.drugId;
    drug.nplID = nplID_;
    for (const sil::Atc &atc : sil.getAtcsByDrugId(drug.drugID))
        atcCodes_ << atc.atcCode;
    drug.atcCode = atcCodes_.value(0);
    Label7->setText(DisplayName());
    const sil::Dosage words = sil.getDrugFormByDrugFormCode(silDrug.drugFormCode).value_or(sil::DrugForm()).dosages.value(0);
    dosage->SetWords(words.dosageUnit, words.dosageUnitPlural, services_.dosageCodes);

    const bool isEdited = Origin == loEntry || Origin == loFormLine;
    if (silDrug.prescriptionCode == "1" && (IsSpecial() || !isEdited))
        ShowImage(ImagePrescriptionRequired, piPrescriptionRequired,
                  IsSpecial() && Origin != loNew ? tr("Prescription required") : sil.getPrescriptionByCode("1").value_or(sil::Prescription()).textSv);
    if (const QString &code = silDrug.controlClassCode; IsSpecial() && (code == "1" || OccursIn(code, "4,5")))
        ShowImage(ImageNarcotica, code == "1" ? piAddictive : piNarcotic,
                  Origin != loNew ? tr("Addictive drug") : sil.getControlClassByCode(code).value_or(sil::ControlClass()).textSv);

    if (Origin != loEntry && !nplID_.isEmpty())
        for (const sil::DrugArticle &article : sil.getDrugArticlesByNplId(nplID_, Origin != loFormLine, GetRegionID()))
            AddArticleRow(article);
}

TZVTreeListRow *TZVPrescriptionDrug::AddArticleRow(const sil::DrugArticle &article)
{
    TZVTreeListRow *const row = TreeListArticle->AddRow();
    row->SetData(articles_.size());
    articles_ << article;
    row->GetCell(ColSize)->SetText(PackSizeText(article) + article.packSizeNumericUnit);
    row->GetCell(ColDesc)->SetText(article.packageText);
    row->GetCell(ColRecommended)->SetImageIndex(article.isAntiRecommended ? piAdvisedAgainst : article.isRecommended ? piRecommended : piNone);
    if (!article.packageNoteLfn.isEmpty()) {            // the benefit is restricted: the prescriber has to say whether it applies
        row->GetCell(ColShowPackageNote)->SetText(article.packageNoteLfn);
        row->GetCell(ColBenefit)->SetImageIndex(infoImage);
        TreeListArticle->GetColumn(ColShowPackageNote)->SetVisible(true);
    } else if (HasBenefitPrice(article)) {
        row->GetCell(ColBenefit)->SetText(tr("Yes"));
    }
    TreeListArticle->setFixedHeight(30 + 20 * std::clamp<int>(articles_.size(), 2, 8));
    return row;
}

void TZVPrescriptionDrug::FillNew(const QString &preselectedNplPackID, const std::optional<TZVPrescTemplate> &from)
{
    drug = {.name = silDrug.tradeName, .strengthUnit = silDrug.strengthNumericUnit, .strength = silDrug.strengthText,
            .form = silDrug.drugFormTextSv, .formCode = silDrug.drugFormCode, .strengthNum = StrengthOf(silDrug.strengthNumeric)};
    ReadSil();
    CalendarFrom->SetDate(startDate);
    if (from)
        ShowTemplate(*from);
    for (const TemplateArticle &chosen : from ? from->articles : QList<TemplateArticle>{{preselectedNplPackID, 1}})
        for (int i = 0; i < articles_.size(); ++i)
            if (chosen.quantity && !chosen.nplPackID.isEmpty() && articles_[i].nplPackId == chosen.nplPackID) {
                TreeListArticle->GetCell(ColNumber, i)->SetText(QString::number(*chosen.quantity));
                TreeListArticle->SetSelectedRow(i);
            }
    SetRecepieStatus();
}

void TZVPrescriptionDrug::LoadStoredDrug(const StoredLine &stored)
{
    ShowStored(stored);
    ReadSil();
    if (Origin == loCopiedCurrent)
        cbPrescForm->hide();
    cbCalculatePeriod->setHidden(CalendarTo->isHidden());       // the end of a hidden period would be printed
    if (Origin == loFormLine)
        CalendarDispense->SetDate(stored.line.dispenseBefore);
    for (const PrescPackage &package : stored.packages)
        ShowStoredPackage(package);
    SetRecepieStatus();
}

void TZVPrescriptionDrug::ShowStoredPackage(const PrescPackage &package)
{
    const QString articleNo = package.articleNo.trimmed();
    const auto listed = std::ranges::find_if(articles_, [&](const sil::DrugArticle &article) {
        return article.articleNo == articleNo && (!articleNo.isEmpty() || article.nplPackId == package.nplPackID);
    });
    // A drug that has left the market stays on the form that has it, but is not prescribed anew.
    if (listed == articles_.end() && Origin != loFormLine)
        return;
    TZVTreeListRow *const row = listed != articles_.end()
        ? TreeListArticle->GetRow(listed - articles_.begin())
        : AddArticleRow({.articleNo = package.articleNo, .nplPackId = package.nplPackID, .packSizeNumericUnit = package.package});
    row->GetCell(ColNumber)->SetText(QString::number(package.quantity));
    row->GetCell(ColBenefit)->SetText(package.benefit ? tr("Yes") : tr("No"));
    row->GetCell(ColBenefit)->SetImageIndex(-1);
}

// An allergy may have come to light since the drug was last prescribed, and of several copies only the last shows its marks.
bool TZVPrescriptionDrug::MayBePrescribed() const
{
    // A renewal goes on with a drug of the list; any other copy adds one to it.
    const bool isChecked = Origin != loCopiedCurrent && TZVPrescriptionSettings::Load().checkCurrentPrescriptions;
    return services_.checks->MayPrescribe(drug.drugID, DisplayName(), isChecked ? services_.interaction->DrugList() : TZVInteractionList());
}

void TZVPrescriptionDrug::AfterLoad()
{
    if (Origin != loEntry && Origin != loFormLine)
        cbCalculatePeriod->setChecked(!cbCalculatePeriod->isHidden() && TZVPrescriptionSettings::Load().calculateDDD);
}

void TZVPrescriptionDrug::FocusFirstField()
{
    dosage->edtDosage->setFocus(Qt::TabFocusReason);
}

// Marks

bool TZVPrescriptionDrug::HasInteraction() const
{
    return !sbInter->isHidden();
}

void TZVPrescriptionDrug::CheckInteractions()
{
    const QString worst = services_.interaction->GetInteractionSummary(drug.drugID);
    worst.isEmpty() ? sbInter->hide() : sbInter->DrawClassGlyph(worst);
}

void TZVPrescriptionDrug::ShowCautions(PatientCautions &cautions)
{
    TZVPrescriptionBase::ShowCautions(cautions);
    cautions.IsPregnant() ? sbPregnant->DrawClassGlyph(silDrug.pregnancyCategory) : sbPregnant->hide();
    cautions.IsBreastFeeding() ? sbBreastFeed->DrawClassGlyph(silDrug.lactationGroup) : sbBreastFeed->hide();
}

// Packages

std::vector<PrescPackage> TZVPrescriptionDrug::Packages(int) const
{
    std::vector<PrescPackage> chosen;
    for (const TZVTreeListRow *row = TreeListArticle->GetRow(0); row; row = row->GetNext())
        if (const int quantity = row->GetText(ColNumber).toInt(); quantity > 0)
            chosen.push_back({.articleNo = articles_[row->GetData()].articleNo, .nplPackID = articles_[row->GetData()].nplPackId,
                              .package = row->GetText(ColSize), .quantity = quantity, .benefit = row->GetText(ColBenefit) == tr("Yes")});
    return chosen;
}

Amount TZVPrescriptionDrug::GetLineCost() const
{
    Amount cost;
    for (const TZVTreeListRow *row = TreeListArticle->GetRow(0); row && Origin != loFormLine; row = row->GetNext()) {
        const sil::DrugArticle &article = articles_[row->GetData()];
        const float price = article.lfnPriceAupPrescription > 0 ? article.lfnPriceAupPrescription : article.nplPriceAupPrescription;
        cost += Amount(StrengthOf(price)) * row->GetText(ColNumber).toInt();
    }
    return cost;
}

// Of all dispensings: with the first alone the drug would leave the medication list while it is still taken.
void TZVPrescriptionDrug::CalculatePeriod()
{
    double days = 0;
    for (const TZVTreeListRow *row = TreeListArticle->GetRow(0); row; row = row->GetNext())
        days += row->GetText(ColNumber).toInt() * StrengthOf(articles_[row->GetData()].dddPerPackage);
    days *= Dispensings();
    if (!cbCalculatePeriod->isChecked() || days <= 0) {
        if (HasCalculatedEnd())
            CalendarTo->SetDate(cbCalculatePeriod->isChecked() ? QDate() : formerEnd_);        // with the next package it is worked out anew
        calculatedEnd_ = {};
        return;
    }
    if (CalendarFrom->IsDateEmpty())
        CalendarFrom->SetDate(startDate);
    if (!HasCalculatedEnd())
        formerEnd_ = DateOf(CalendarTo);
    CalendarTo->SetDate(CalendarFrom->GetDate().AddDays(int(std::min(days, 1e6))));
    calculatedEnd_ = CalendarTo->GetDate();
}

// An end that was typed for this prescription stays: whoever takes an antibiotic for a week has some left.
void TZVPrescriptionDrug::FollowPackages()
{
    if (CalendarTo->IsDateEmpty() || HasCalculatedEnd() || DateOf(CalendarTo) == Listed.endDate)
        CalculatePeriod();
}

bool TZVPrescriptionDrug::HasCalculatedEnd() const
{
    return !CalendarTo->IsDateEmpty() && CalendarTo->GetDate() == calculatedEnd_;
}

void TZVPrescriptionDrug::SetRecepieStatus()
{
    if (Origin == loEntry || Origin == loFormLine)
        return;
    const bool hasPackage = !Packages(0).empty();
    EnableDispensing(hasPackage);
    EnableWithCaption(CalendarDispense, hasPackage);
}

QDate TZVPrescriptionDrug::DispenseBefore() const
{
    return CalendarDispense->IsDateEmpty() ? QDate() : CalendarDispense->GetDate().ToQDate();
}

// Checking and writing

TZVPrescriptionBase::Faults TZVPrescriptionDrug::FindFaults() const
{
    Faults faults = PeriodFaults();
    if (OnForm() && Packages(0).empty())
        faults << Fault{tr("No package selected."), TreeListArticle->SubTreeList};
    return OnForm() ? faults + FormFaults() : faults;
}

TZVPrescriptionBase::Faults TZVPrescriptionDrug::DispensingFaults() const
{
    Faults faults = ValidityFaults();
    if (const QDate before = DispenseBefore(); before.isValid() && (before < startDate || before > startDate.addYears(1)))
        faults << Fault{tr("Dispense before interval is incorrect."), CalendarDispense};
    if (IntervalUnit() && !CheckDispenseWithinYear(Dispensings(), SpinEditRepeatInter->value(), IntervalUnit(), startDate))
        faults << Fault{tr("Dispense-interval exceeds one year."), SpinEditRepeatInter};
    return faults;
}

TZVPrescriptionBase::Faults TZVPrescriptionDrug::FormFaults() const
{
    if (!IsSpecial())
        return DispensingFaults() + InstructionFaults();
    Faults faults;
    const bool needsWords = outputType == outPrinter && OccursIn(silDrug.drugClassificationCode, "1,2,3,4,12,13");
    if (needsWords && edtAmountStr->text().isEmpty())
        faults << Fault{tr("Amount not specified."), edtAmountStr};
    if (needsWords && edtStrengthStr->text().isEmpty())
        faults << Fault{tr("Strength not specified."), edtStrengthStr};
    faults << InstructionFaults();
    if (Dispensings() > 1 && (silDrug.drugClassificationCode == "9" || OccursIn(silDrug.controlClassCode, "1,2")))
        faults << Fault{tr("Max one iteration allowed."), SpinEditRepeat};
    return faults + DispensingFaults();
}

void TZVPrescriptionDrug::PrintAmount(Recordset &row) const
{
    QStringList amounts, numbers;
    for (const PrescPackage &package : Packages(0)) {
        amounts << QString("%1x%2").arg(package.quantity).arg(package.package);
        numbers << package.articleNo;           // another maker's can read the same
    }
    row.Set("ArticleNo", numbers.join(", "));
    const QString end = To().isValid() ? DateOnPaper(false, To()) : QString();
    row.Set("AmountTreatment", amounts.isEmpty() ? end : amounts.join(", "));
    if (!amounts.isEmpty() && !end.isEmpty())
        row.Set("Dosage", QString(dosage->Value().words + "\r\n" + tr("Treatment period:") + ' ' + end));
}

TZVPrescTemplate TZVPrescriptionDrug::FillTemplate() const
{
    TZVPrescTemplate made = TZVPrescriptionBase::FillTemplate();
    for (const PrescPackage &package : Packages(0))
        made.articles << TemplateArticle{package.nplPackID, package.quantity, package.package};
    return made;
}

#include "moc_prescription_drug.cpp"
