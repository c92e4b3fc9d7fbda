#include "modules/prescriptions/swedish/prescription_free.h"
#include "controls/fields/monthcalendar.h"
#include "modules/prescriptions/dosagefields.h"

using namespace ui;

TZVPrescriptionFree::TZVPrescriptionFree(const LineSetup &setup)
    : TZVPrescriptionBase(setup, "cbForm"), edtName(DrugField("edtName", &PrescDrug::name, 150, Wide::Page)), edtQuantity(MakeField<QLineEdit>("edtQuantity")), SpinEditQuantity(MakeField<QSpinBox>("SpinEditQuantity")),
      cmbBenefit(MakeField<QComboBox>("cmbBenefit", {}, Wide::Code)), cbSpecialDrug(MakeField<QCheckBox>("cbSpecialDrug", tr("Special drug")))
{
    SpinEditRepeat->setWhatsThis(tr("Max 99 dispenses."));
    dosage->repeatsWhenNecessary = false;
    SpinEditQuantity->setRange(1, 99);
    SetFieldSize(edtQuantity, 100);
    cmbInterval->setMinimumWidth(76);           // "months" beside the dispenses, also on a narrow page
    cmbBenefit->addItem(tr("Yes"), true);
    cmbBenefit->addItem(tr("No"), false);
    SetPage(tr("Prescription") + (LineType == ltExtempore ? tr(": Extempore drug") : LineType == ltLicence ? tr(": Licence drug") : QString()),
            column(line(tr("Name:"), edtName),
                   line(tr("Form:"), DrugField("edtForm", &PrescDrug::form, 200)),
                   line(tr("Strength:"), DrugField("edtStrength", &PrescDrug::strength, 52, Wide::Choice),
                        line(tr("Atc code:"), DrugField("edtAtc", &PrescDrug::atcCode, 23, Wide::Code))),
                   row(sbWarning, sbAttention),
                   line(tr("Shortdosage:"), dosage->edtDosage, dosage->cbNecessary),
                   line(tr("Dosage:"), dosage->memDosage),
                   line(tr("Treatement period:"), CalendarFrom, CalendarTo)),
            column(line(tr("Quantity:"), SpinEditQuantity, edtQuantity),
                   line(tr("Dispenses:"), SpinEditRepeat, new QLabel(tr("times")), line(tr("Interval:"), SpinEditRepeatInter, cmbInterval)),
                   line(tr("Valid to:"), CalendarValidTo, line(tr("Benefit:"), cmbBenefit)),
                   row(cbExchange, cbSpecialDrug),
                   cbStartPackage,
                   line(tr("Strength text:"), edtStrengthStr),
                   line(tr("Amount text:"), edtAmountStr)));

    on(cbSpecialDrug, &QCheckBox::toggled, this, &TZVPrescriptionFree::cbSpecialDrugClick);
    Watch({edtQuantity, SpinEditQuantity, cmbBenefit, cbSpecialDrug});
    cbSpecialDrugClick();
}

void TZVPrescriptionFree::cbSpecialDrugClick()
{
    edtStrengthStr->setVisible(IsSpecial());
    edtAmountStr->setVisible(IsSpecial());
    cbStartPackage->setVisible(!IsSpecial());
}

QString TZVPrescriptionFree::ArticleNo() const
{
    return LineType == ltExtempore ? extemporeArticle : LineType == ltLicence ? licenceArticle : QString();
}

void TZVPrescriptionFree::TickSpecial()
{
    cbSpecialDrug->setChecked(!edtStrengthStr->text().isEmpty() || !edtAmountStr->text().isEmpty());
}

void TZVPrescriptionFree::FillNew(const TZVPrescTemplate &from)
{
    ShowTemplate(from);
    ShowDrug({.name = from.drugName, .strength = from.strength, .form = from.form, .atcCode = from.atcCode});
    TickSpecial();
    const TemplateArticle first = from.articles.value(0);
    SpinEditQuantity->setValue(first.quantity.value_or(1));
    SetFieldValue(edtQuantity, first.package);
}

void TZVPrescriptionFree::LoadStored(const StoredLine &stored)
{
    ShowStored(stored);
    TickSpecial();
    for (const PrescPackage &package : stored.packages) {
        SetFieldValue(SpinEditQuantity, package.quantity);
        SetFieldValue(edtQuantity, package.package);
        cmbBenefit->setCurrentIndex(cmbBenefit->findData(package.benefit));
    }
}

TZVPrescriptionBase::Faults TZVPrescriptionFree::FindFaults() const
{
    Faults faults;
    if (drug.name.trimmed().isEmpty())
        faults << Fault{tr("Name required."), edtName};
    faults << PeriodFaults();
    if (!OnForm())
        return faults;
    faults << ValidityFaults();
    if (IsSpecial() && edtStrengthStr->text().isEmpty())
        faults << Fault{tr("Strength text not specified."), edtStrengthStr};
    if (IsSpecial() && edtAmountStr->text().isEmpty())
        faults << Fault{tr("Amount text not specified."), edtAmountStr};
    return LineType == ltFree ? faults : faults + InstructionFaults();
}

std::vector<PrescPackage> TZVPrescriptionFree::Packages(int sortOrder) const
{
    return {{.articleNo = LineType == ltFree ? QString::number(sortOrder) : ArticleNo(), .package = edtQuantity->text(),
             .quantity = SpinEditQuantity->value(), .benefit = cmbBenefit->currentData().toBool()}};
}

void TZVPrescriptionFree::PrintAmount(Recordset &row) const
{
    const int count = SpinEditQuantity->value();
    row.Set("AmountTreatment", QString((count > 1 ? QString("%1 X ").arg(count) : QString()) + edtQuantity->text()));
}

TZVPrescTemplate TZVPrescriptionFree::FillTemplate() const
{
    TZVPrescTemplate made = TZVPrescriptionBase::FillTemplate();
    if (!edtQuantity->text().isEmpty() || LineType != ltFree)
        made.articles << TemplateArticle{{}, SpinEditQuantity->value(), edtQuantity->text(), ArticleNo()};
    return made;
}

#include "moc_prescription_free.cpp"
