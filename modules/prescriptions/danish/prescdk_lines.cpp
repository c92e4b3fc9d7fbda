#include "modules/prescriptions/danish/prescdk_lines.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/imagelists.h"
#include "controls/lists/treelist.h"
#include "core/session/framedata.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/danish/prescdk_search.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/record/cautions.h"

using namespace ui;

namespace {
enum PackageColumn { ColNumber, ColSize, ColDesc, ColPrice, ColPricePerDDD };
enum LargeImage { liPregnancy, liLactation, liInteraction, liTraffic };
constexpr int longestIndication = 100, dosdispenseYears = 2;

QIcon Large(LargeImage image) { return ImageModule2().Prescription_EditImages22.Get(image); }
}

Recordset PrescDkPrintRows()
{
    using enum FieldType;
    return Recordset(QList<FieldDef>{
        {"Name", String, 150}, {"Strength", String, 52}, {"Form", String, 200}, {"FormCode", String, 10}, {"Dosage", Memo},
        {"DosageCode", String, 20}, {"Indication", Memo}, {"IndicationCode", String, 20}, {"AmountTreatment", Memo}, {"Iteration", Integer},
        {"IterationInterval", String, 20}, {"Substitute", Integer}, {"Benefit", Boolean}, {"Dosdispense", Boolean}, {"PrintStatus", String, 1},
        {"PrescriptionType", Integer}, {"ArticleNo", String, 10}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"FormPage", Integer}});
}

void PadPrintRows(Recordset &rows, int count)
{
    for (int i = 0; i < count; ++i) {
        rows.Append();
        rows.Set("PrescriptionType", 0);
        rows.Post();
    }
}

TZVPrescriptionDkBase::TZVPrescriptionDkBase(PrescLineOrigin origin, QDate startDate, const char *onFormName)
    : FormLine(origin, startDate, onFormName, "cbxExchange"), rbnContinuous(MakeField<QRadioButton>("rbnContinuous", tr("Continuous"))),
      rbnTemporary(MakeField<QRadioButton>("rbnTemporary", tr("Temporary"))), cbxDosdispense(MakeField<QCheckBox>("cbxDosdispense", tr("Dosdispense"))),
      cbxBenefit(MakeField<QCheckBox>("cbxBenefit", tr("Benefit")))
{
    SpinEditRepeat->setWhatsThis(tr("Max 99 dispenses."));
    CalendarFrom->SetDate(startDate);
    rbnContinuous->setChecked(true);
    Watch({rbnTemporary, cbxDosdispense, cbxBenefit});
}

void TZVPrescriptionDkBase::ShowStored(const StoredLine &stored)
{
    FormLine::ShowStored(stored);
    const bool isOfForm = stored.line.sortOrder;
    if (isOfForm)
        cbxBenefit->setChecked(stored.row.Bool("Benefit"));
    if (const Recordset &entry = isOfForm ? stored.listed : stored.row; entry.IsOpen() && entry.Int("PrescStatus") == 1)
        rbnTemporary->setChecked(true);
    if (isOfForm) {
        cbxDosdispense->setChecked(stored.row.Bool("Dosdispense"));
    } else if (Origin == loEntry) {             // it is not shown, and a save must neither clear it nor set an end
        const QSignalBlocker quiet(cbxDosdispense);
        cbxDosdispense->setChecked(stored.row.Bool("Dosdispense"));
    }
    if (Origin == loFormLine)
        HideEntryFields();
    if (Origin == loCopiedCurrent) {            // a renewal is its form: without one, a save would store nothing and say nothing
        cbPrescForm->hide();
        cbExternal->hide();
    }
}

void TZVPrescriptionDkBase::HideEntryFields()
{
    HidePeriod();
    rbnContinuous->hide();
    rbnTemporary->hide();
}

FormLine::Faults TZVPrescriptionDkBase::IterationFaults() const
{
    return OnForm() && Dispensings() < 1 ? Faults{{tr("Iteration not specified."), SpinEditRepeat}} : Faults();
}

void TZVPrescriptionDkBase::WriteTaking(Recordset &entry) const
{
    entry.Set("Dosdispense", IsDosdispense());
    entry.Set("PrescStatus", int(rbnTemporary->isChecked()));
}

void TZVPrescriptionDkBase::WriteOnForm(Recordset &line) const
{
    line.Set("Dosdispense", IsDosdispense());
    line.Set("Substitute", IsOn(cbExchange) ? notInterchangeable : 0);
    line.Set("Benefit", IsOn(cbxBenefit));
    line.Set("Narcotic", IsNarcotic());
}

void TZVPrescriptionDkBase::StartPrintRow(Recordset &rows) const
{
    FormLine::StartPrintRow(rows);
    rows.Set("Iteration", Iteration());
    rows.Set("Substitute", IsOn(cbExchange) ? notInterchangeable : 0);
    rows.Set("Benefit", IsOn(cbxBenefit));
    rows.Set("Dosdispense", IsDosdispense());
    rows.Set("PrescriptionType", 0);
    WriteUse(rows);
}

// A drug of the database

TZVPrescriptionDkDrug::TZVPrescriptionDkDrug(PrescLineOrigin origin, QDate startDate, const DkLineServices &services, const qvr::Drug &listed)
    : TZVPrescriptionDkBase(origin, startDate, "cbPrescForm"), services_(services), listed_(listed), cmbDosage(new PatternBox("cmbDosage")),
      cmbIndication(new PatternBox("cmbIndication")), TreeListArticle(new TZVTreeList), Label7(title({})),
      imgPregnant(MarkButton("imgPregnant", Large(liPregnancy), tr("Pregnant"))),
      imgBreastFeed(MarkButton("imgBreastFeed", Large(liLactation), tr("Breast-feeding"))),
      imgInter(MarkButton("imgInter", Large(liInteraction), tr("Known interactions")))
{
    Label7->setObjectName("Label7");
    Label7->setTextFormat(Qt::PlainText);
    Label7->setWordWrap(true);
    Label7->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    QLabel *const required = StatusImage("ImagePrescriptionRequired"), *const imgTraffic = StatusImage("imgTraffic");
    required->setPixmap(ImageModule2().Prescription_EditImages16.Get(piPrescriptionRequired).pixmap(20));
    required->setToolTip(tr("Prescription required"));
    imgTraffic->setPixmap(Large(liTraffic).pixmap(22));
    imgTraffic->setToolTip(tr("Traffic warning"));
    auto *const lblConsumed = new QLabel(tr("Consumed:"));
    lblConsumed->setEnabled(false);
    SetFieldSize(cmbIndication, longestIndication);
    new DosageLine(cmbDosage->lineEdit());
    TreeListArticle->setObjectName("TreeListArticle");
    TreeListArticle->SubTreeList->SetSortByHeader(false);
    TreeListArticle->AddColumn(tr("Quantity"), 62).SetAlignment(1).SetInput(CellInput::Masked("\\d{1,3}"));
    TreeListArticle->AddColumn(tr("Size"), 80);
    TreeListArticle->AddColumn(tr("Package description"), 80).SetAutoWidth(true);
    TreeListArticle->AddColumn(tr("Price"), 66).SetAlignment(1);
    TreeListArticle->AddColumn(tr("Price per DDD"), 96).SetAlignment(1);
    SetPage(tr("Prescription"),
            column(row(Label7, required),
                   row(sbWarning, sbAttention, imgPregnant, imgBreastFeed, imgInter, imgTraffic),      // at the left, where no narrow window hides them
                   line(tr("Dosage:"), cmbDosage),
                   line(tr("Indication:"), cmbIndication),
                   line(tr("Treatement period:"), CalendarFrom, CalendarTo, lblConsumed),
                   row(rbnContinuous, rbnTemporary)),
            column(TreeListArticle,
                   line(tr("Dispenses:"), SpinEditRepeat, line(tr("Interval:"), SpinEditRepeatInter, cmbInterval)),
                   row(cbxDosdispense, cbExchange),
                   cbxBenefit));
    required->setHidden(listed.PrescNotNeeded);
    imgTraffic->setVisible(listed.WarningTraffic);
    lblConsumed->setHidden(Origin == loFormLine);

    drug = {.name = listed.TradeName, .strengthUnit = listed.StrengthUnit, .strength = listed.StrengthText, .form = listed.FormText,
            .formCode = listed.FormTextShort, .atcCode = listed.AtcCode, .drugID = listed.QVRDrugId, .strengthNum = StrengthOf(listed.StrengthNumeric)};
    cmbDosage->Offer(services.database->getDosagePattern(drug.drugID));
    cmbIndication->Offer(services.database->getIndicationPattern(drug.drugID));
    if (Origin != loEntry)
        for (const qvr::Article &article : services.database->PackagesOf(drug.drugID))
            AddArticleNode(QString::number(article.ArticleNo), article);

    Watch({cmbDosage, cmbIndication});
    const auto limitInterval = [this] {
        if (Ready)                      // what is loaded is never cut
            SetPeriodMaxValue(cmbInterval, SpinEditRepeatInter);
    };
    on(cmbInterval, &QComboBox::currentIndexChanged, this, limitInterval);
    on(SpinEditRepeatInter, &QSpinBox::valueChanged, this, limitInterval);
    on(cbxDosdispense, &QCheckBox::toggled, this, &TZVPrescriptionDkDrug::cbxDosdispenseClick);
    on(TreeListArticle, &TZVTreeList::Modified, this, [this] { RaiseModified(); });
    on(TreeListArticle, &TZVTreeList::CellEdited, this, [this] {
        SetRecepieStatus();
        emit SummaryChanged();
        RaiseModified();
    });
    on(imgInter, &QAbstractButton::clicked, this, [this] { emit ShowInteractions(); });
    on(imgPregnant, &QAbstractButton::clicked, this, [this] { emit ShowFass("pregnancy"); });
    on(imgBreastFeed, &QAbstractButton::clicked, this, [this] { emit ShowFass("breastfeeding"); });
}

void TZVPrescriptionDkDrug::AddArticleNode(const QString &articleNo, const qvr::Article &article, bool isListed)
{
    const Amount price(StrengthOf(article.PriceTotal));
    TZVTreeListRow &row = *TreeListArticle->AddRow();
    articles_ << std::pair(articleNo, price);
    row.GetCell(ColSize)->SetText(article.PackageSizeText);
    row.GetCell(ColDesc)->SetText(article.PackageText);
    if (isListed) {
        row.GetCell(ColPrice)->SetText(NumberText(price));
        row.GetCell(ColPricePerDDD)->SetText(NumberText(Amount(StrengthOf(article.PriceDDD))));
    }
    TreeListArticle->setFixedHeight(30 + 20 * std::clamp<int>(articles_.size(), 2, 8));
}

void TZVPrescriptionDkDrug::NewFromDrug(const QString &preselectArticleNo)
{
    for (int i = 0; i < articles_.size(); ++i)
        if (articles_[i].first == preselectArticleNo) {
            TreeListArticle->GetCell(ColNumber, i)->SetText("1");
            TreeListArticle->SetSelectedRow(i);
            break;
        }
}

void TZVPrescriptionDkDrug::LoadFromRecord(const StoredLine &stored)
{
    ShowStored(stored);
    drug.atcCode = listed_.AtcCode;
    cmbDosage->Show(drug.dosage);
    cmbIndication->Show(drug.indication);
    for (const PrescPackage &package : stored.packages) {
        const QString articleNo = package.articleNo.trimmed();
        const int place = int(std::ranges::find(articles_, articleNo, &std::pair<QString, Amount>::first) - articles_.begin());
        if (place == articles_.size())          // the database no longer lists it
            AddArticleNode(articleNo, {.PackageSizeText = package.package}, false);
        TreeListArticle->GetCell(ColNumber, place)->SetText(QString::number(package.quantity));
    }
}

void TZVPrescriptionDkDrug::AfterLoad()
{
    Label7->setText(DisplayName());
    SetRecepieStatus();
    if (const int interval = SpinEditRepeatInter->value()) {
        SetPeriodMaxValue(cmbInterval, SpinEditRepeatInter);
        SetFieldValue(SpinEditRepeatInter, interval);
    }
}

void TZVPrescriptionDkDrug::FocusFirstField()
{
    cmbDosage->setFocus(Qt::TabFocusReason);
    if (!Packages(0).empty())
        TreeListArticle->EditCell(TreeListArticle->GetFocusedRow(), ColNumber);
}

void TZVPrescriptionDkDrug::CheckInteractions()
{
    hasInteraction_ = services_.interaction->CheckLineInteractions(drug.drugID);
    imgInter->setVisible(listed_.Interaction);
}

void TZVPrescriptionDkDrug::ShowCautions(PatientCautions &cautions)
{
    FormLine::ShowCautions(cautions);
    imgPregnant->setVisible(cautions.IsPregnant());
    imgBreastFeed->setVisible(cautions.IsBreastFeeding());
}

// What a stored record says stays open to change, whatever the database allows today.
void TZVPrescriptionDkDrug::SetRecepieStatus()
{
    if (Origin == loEntry || Origin == loFormLine)
        return;
    const bool hasPackage = !Packages(0).empty();
    cbExchange->setEnabled(hasPackage && listed_.Substitution);
    cbxDosdispense->setEnabled(hasPackage && listed_.DosDispensable);
    cbxBenefit->setEnabled(hasPackage && listed_.BenefitClause);
    EnableDispensing(hasPackage && !IsDosdispense());
}

void TZVPrescriptionDkDrug::cbxDosdispenseClick()
{
    const bool isAllowed = Origin == loFormLine || listed_.DosDispensable;
    const bool isTyped = !CalendarTo->IsDateEmpty() && DateOf(CalendarTo) != Listed.endDate;
    if (isAllowed && IsDosdispense() && !isTyped && !CalendarFrom->IsDateEmpty()) {
        formerEnd_ = DateOf(CalendarTo);
        CalendarTo->SetDate(dosdispenseEnd_ = DateOf(CalendarFrom).addYears(dosdispenseYears));
    } else if (!IsDosdispense() && dosdispenseEnd_.isValid() && DateOf(CalendarTo) == dosdispenseEnd_) {
        CalendarTo->SetDate(formerEnd_);        // nobody has typed that end
    }
    EnableDispensing(!IsDosdispense());
}

std::vector<PrescPackage> TZVPrescriptionDkDrug::Packages(int) const
{
    std::vector<PrescPackage> chosen;
    for (const TZVTreeListRow *row = TreeListArticle->GetRow(0); row; row = row->GetNext())
        if (const int quantity = row->GetText(ColNumber).toInt(); quantity > 0)
            chosen.push_back({.articleNo = articles_[row->GetIndex()].first, .package = row->GetText(ColSize), .quantity = quantity});
    return chosen;
}

Amount TZVPrescriptionDkDrug::GetLineCost() const
{
    Amount cost;
    for (const TZVTreeListRow *row = TreeListArticle->GetRow(0); row && Origin != loFormLine; row = row->GetNext())
        cost += articles_[row->GetIndex()].second * row->GetText(ColNumber).toInt();
    return cost;
}

FormLine::Faults TZVPrescriptionDkDrug::FindFaults() const
{
    Faults faults = PeriodFaults();
    if (OnForm() && Packages(0).empty())
        faults << Fault{tr("No package selected."), TreeListArticle->SubTreeList};
    faults << IterationFaults();
    if (!OnForm() || outputType != outElectronic)
        return faults;
    if (cmbDosage->currentText().trimmed().isEmpty())
        faults << Fault{tr("Instruction for use misssing."), cmbDosage};
    for (const auto &[caption, box] : {std::pair(tr("Dosage"), cmbDosage), {tr("Indication"), cmbIndication}})
        if (const QString found = FindForbiddenChars(box->currentText()); !found.isEmpty())
            faults << Fault{tr("%1 includes not allowed character (%2).").arg(caption, found), box};
    if (IsDosdispense() && (CalendarTo->IsDateEmpty() || DateOf(CalendarTo) > DateOf(CalendarFrom).addYears(dosdispenseYears)))
        faults << Fault{tr("If dosdispensed the treatment period can be maximum 2 years."), CalendarTo};
    return faults;
}

void TZVPrescriptionDkDrug::WriteUse(Recordset &row) const
{
    cmbDosage->Write(row, "Dosage");
    cmbIndication->Write(row, "Indication");
}

void TZVPrescriptionDkDrug::AddPrintRow(Recordset &rows) const
{
    for (const PrescPackage &package : Packages(0)) {
        StartPrintRow(rows);
        rows.Set("ArticleNo", package.articleNo);
        rows.Set("AmountTreatment", package.quantity > 1 ? QString("%1 x %2").arg(package.package, QString::number(package.quantity)) : package.package);
        rows.Set("StartDate", From());
        rows.Set("EndDate", To());
        rows.Post();
        if (IsNarcotic())               // nothing else may stand on its page
            PadPrintRows(rows, 2);
    }
}

// Free text

TZVPrescriptionDkFree::TZVPrescriptionDkFree(PrescLineOrigin origin, QDate startDate)
    : TZVPrescriptionDkBase(origin, startDate, "cbForm"), edtName(DrugField("edtName", &PrescDrug::name, 150, Wide::Page)),
      edtDosage(MakeField<QLineEdit>("edtDosage", {}, Wide::Page)), edtIndication(MakeField<QLineEdit>("edtIndication", {}, Wide::Page)),
      edtQuantity(MakeField<QLineEdit>("edtQuantity", {}, Wide::Page))
{
    SetPage(tr("Prescription"),
            column(line(tr("Name:"), edtName),
                   line(tr("Form:"), DrugField("edtForm", &PrescDrug::form, 200)),
                   line(tr("Strength:"), DrugField("edtStrength", &PrescDrug::strength, 52, Wide::Choice),
                        line(tr("Atc code:"), DrugField("edtAtc", &PrescDrug::atcCode, 23, Wide::Code))),
                   row(sbWarning, sbAttention),
                   line(tr("Dosage:"), edtDosage),
                   line(tr("Indication:"), edtIndication),
                   line(tr("Treatement period:"), CalendarFrom, CalendarTo),
                   row(rbnContinuous, rbnTemporary)),
            column(above(tr("Quantity / Treatment period:"), edtQuantity),
                   line(tr("Dispenses:"), SpinEditRepeat, line(tr("Interval:"), SpinEditRepeatInter, cmbInterval)),
                   row(cbxDosdispense, cbExchange),
                   cbxBenefit));
    SetFieldSize(edtIndication, longestIndication);
    SetFieldSize(edtQuantity, 200);
    new DosageLine(edtDosage);
    Watch({edtDosage, edtIndication, edtQuantity});
}

void TZVPrescriptionDkFree::LoadFreeFromRecord(const StoredLine &stored)
{
    ShowStored(stored);
    SetFieldValue(edtDosage, stored.drug.dosage);
    SetFieldValue(edtIndication, stored.drug.indication);
    if (!stored.packages.empty())
        SetFieldValue(edtQuantity, stored.packages[0].package);
    if (Origin == loCopiedCurrent)
        HidePeriod();
}

FormLine::Faults TZVPrescriptionDkFree::FindFaults() const
{
    return (drug.name.trimmed().isEmpty() ? Faults{{tr("Name required."), edtName}} : Faults()) + PeriodFaults() + IterationFaults();
}

void TZVPrescriptionDkFree::WriteUse(Recordset &row) const
{
    row.Set("Dosage", edtDosage->text().trimmed());
    row.Set("Indication", edtIndication->text());
}

std::vector<PrescPackage> TZVPrescriptionDkFree::Packages(int sortOrder) const
{
    return {{.articleNo = QString::number(sortOrder), .package = edtQuantity->text()}};
}

void TZVPrescriptionDkFree::AddPrintRow(Recordset &rows) const
{
    StartPrintRow(rows);
    rows.Set("AmountTreatment", edtQuantity->text());
    rows.Post();
}

#include "moc_prescdk_lines.cpp"
