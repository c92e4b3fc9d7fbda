#include "modules/prescriptions/swedish/prescription_free.h"
#include "controls/fields/monthcalendar.h"
#include "modules/prescriptions/dosagefields.h"

using namespace ui;

TZVPrescriptionFree::TZVPrescriptionFree(const LineSetup &setup)
    : TZVPrescriptionBase(setup, "cbForm"), edtName(MakeField<QLineEdit>("edtName", {}, Wide::Page)), edtForm(MakeField<QLineEdit>("edtForm")),
      edtStrength(MakeField<QLineEdit>("edtStrength", {}, Wide::Choice)), edtAtc(MakeField<QLineEdit>("edtAtc", {}, Wide::Code)),
      edtQuantity(MakeField<QLineEdit>("edtQuantity")), SpinEditQuantity(MakeField<QSpinBox>("SpinEditQuantity")),
      cmbBenefit(MakeField<QComboBox>("cmbBenefit", {}, Wide::Code)), cbSpecialDrug(MakeField<QCheckBox>("cbSpecialDrug", tr("Special drug")))
{
    SpinEditRepeat->setWhatsThis(tr("Max 99 dispenses."));
    dosage->repeatsWhenNecessary = false;
    SpinEditQuantity->setRange(1, 99);
    SetFieldSize(edtQuantity, 100);
    cmbBenefit->addItem(tr("Yes"), true);
    cmbBenefit->addItem(tr("No"), false);
    SetPage(tr("Prescription") + (LineType == ltExtempore ? tr(": Extempore drug") : LineType == ltLicence ? tr(": Licence drug") : QString()),
            column(line(tr("Name:"), edtName),
                   line(tr("Form:"), edtForm, line(tr("Strength:"), edtStrength)),
                   line(tr("Atc code:"), edtAtc, line(tr("Shortdosage:"), dosage->edtDosage)),
                   line(tr("Dosage:"), dosage->memDosage),
                   line(tr("Treatement period:"), CalendarFrom, CalendarTo),
                   row(dosage->cbNecessary, cbExternal)),
            column(line(tr("Quantity:"), SpinEditQuantity, edtQuantity),
                   line(tr("Dispenses:"), SpinEditRepeat, new QLabel(tr("times")), line(tr("Interval:"), SpinEditRepeatInter, cmbInterval)),
                   line(tr("Valid to:"), CalendarValidTo, line(tr("Benefit:"), cmbBenefit)),
                   row(cbExchange, cbSpecialDrug, cbStartPackage),
                   line(tr("Strength text:"), edtStrengthStr),
                   line(tr("Amount text:"), edtAmountStr)));

    for (const auto &[edit, value, size] : {std::tuple{edtName, &drug.name, 150}, {edtForm, &drug.form, 200}, {edtStrength, &drug.strength, 52},
                                            {edtAtc, &drug.atcCode, 23}}) {
        SetFieldSize(edit, size);
        on(edit, &QLineEdit::textChanged, this, [value](const QString &text) { *value = text; });
    }
    on(edtName, &QLineEdit::textChanged, this, [this] { emit SummaryChanged(); });
    on(cbSpecialDrug, &QCheckBox::toggled, this, &TZVPrescriptionFree::cbSpecialDrugClick);
    Watch({edtName, edtForm, edtStrength, edtAtc, edtQuantity, SpinEditQuantity, cmbBenefit, cbSpecialDrug});
    cbSpecialDrugClick();
}

void TZVPrescriptionFree::cbSpecialDrugClick()
{
    edtStrengthStr->setVisible(IsSpecial());
    edtAmountStr->setVisible(IsSpecial());
    cbStartPackage->setVisible(!IsSpecial());
    if (IsSpecial())
        cbStartPackage->setChecked(false);
}

QString TZVPrescriptionFree::ArticleNo() const
{
    return LineType == ltExtempore ? extemporeArticle : LineType == ltLicence ? licenceArticle : QString();
}

void TZVPrescriptionFree::ShowDrug(PrescDrug shown)
{
    SetFieldValue(edtName, shown.name);
    SetFieldValue(edtForm, shown.form);
    SetFieldValue(edtStrength, shown.strength);
    SetFieldValue(edtAtc, shown.atcCode);
    cbSpecialDrug->setChecked(!edtStrengthStr->text().isEmpty() || !edtAmountStr->text().isEmpty());
}

void TZVPrescriptionFree::FillNew(const TZVPrescTemplate &from)
{
    ShowTemplate(from);
    ShowDrug({.name = from.drugName, .strength = from.strength, .form = from.form, .atcCode = from.atcCode});
    const TemplateArticle first = from.articles.value(0);
    SpinEditQuantity->setValue(first.quantity.value_or(1));
    SetFieldValue(edtQuantity, first.package);
}

void TZVPrescriptionFree::LoadStored(const StoredLine &stored)
{
    ShowStored(stored);
    ShowDrug(stored.drug);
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
