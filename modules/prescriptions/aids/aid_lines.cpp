#include "modules/prescriptions/aids/aid_lines.h"
#include "controls/fields/monthcalendar.h"
#include "controls/style.h"

using namespace ui;
using A = TZVArticle;

TZVAidBase::TZVAidBase(const TZVArticle &article, PaperFormType paper) : article(article), paper(paper)
{
    bind.OnChanged(this, [this] {
        bind.Read(this->article);
        emit SummaryChanged();
        emit Modified();
    });
}

Item TZVAidBase::NameField(bool isFree)
{
    if (isFree)
        return Value("lblArticle", "edtArticle", tr("Name:"), &A::name, true, 100);
    auto *const label = MakeField<QLabel>("lblArticle");
    label->setFont(TextFont(TextStyle::Bold));
    label->setText(article.name + ' ' + article.size);
    return line(tr("Name:"), label);
}

// Typed for a free article, only shown for one of a register.
Item TZVAidBase::Value(const char *label, const char *edit, const QString &caption, QString TZVArticle::*member, bool isFree, int size)
{
    const Item field = bind(isFree ? edit : label, caption, member, isFree ? size > 10 ? Wide::Name : Wide::Code : Wide::Usual);
    SetFieldSize(bind.FieldOf(member), size);
    return field;
}

Item TZVAidBase::Spin(const char *name, const QString &caption, int TZVArticle::*member, int least, int most)
{
    auto *const spin = MakeField<QSpinBox>(name, {}, Wide::Number);
    spin->setRange(least, most);
    return bind(spin, caption, member);
}

Item TZVAidBase::QuantityField()
{
    auto *const lblPackage = MakeField<QLabel>("lblPackage");
    lblPackage->setText(article.size.isEmpty() ? QString() : tr("X") + ' ' + article.size);
    return row(Spin("SpinEditQuantity", tr("Quantity:"), &A::quantity, 1, 99), lblPackage);
}

void TZVAidBase::SetForm(const QString &heading, const QList<Item> &items, QWidget *first)
{
    QFormLayout *const fields = MakeForm({});
    for (const Item &item : items)
        AddRow(fields, item);
    AddRow(fields, bind("cbBenefit", tr("With benefit"), &A::benefit));
    setLayout(areas(page(group(heading, fields), bind("memComment", tr("Comment:"), &A::comment))));
    setFocusProxy(first);
    bind.Show(article);
}

QStringList TZVAidBase::Faults(OutputType, QDate) const
{
    return article.name.trimmed().isEmpty() ? QStringList(tr("Name missing")) : QStringList();
}

bool TZVAidBase::Validate(OutputType output, QDate start) const
{
    const QStringList faults = Faults(output, start);
    for (const QString &fault : faults)
        MessageDlgDefault(fault, mtWarning, mbOK);
    return faults.isEmpty();
}

Recordset TZVAidBase::PrintRows()
{
    using enum FieldType;
    return Recordset(QList<FieldDef>{
        {"Name", String, 100}, {"ArticleNo", String, 10}, {"Size", String, 100}, {"GroupCode", String, 7}, {"DD", Memo}, {"Quantity", String, 10},
        {"Dispenses", String, 10}, {"Interval", String, 30}, {"Benefit", Boolean}, {"Comment", Memo}, {"Characteristic", String, 100},
        {"StrengthText", String, 50}, {"QuantityText", String, 50}, {"Substitute", Boolean}, {"ValidPeriod", DateTime},
        {"DispenseBefore", DateTime}, {"PrintStatus", String, 1}, {"PrescriptionType", Integer}});
}

void TZVAidBase::StorePrintRow(Recordset &rows) const
{
    const A &a = article;
    const QString unit = PeriodUnitText(a.intervalPeriod, a.interval);
    const auto day = [](QDate date) { return date.isValid() ? QVariant::fromValue(DateTime(date)) : QVariant(); };
    rows.AddRow({a.name, a.articleNo, a.size, a.groupCode, a.dd, QString::number(a.quantity), NumberToWord(a.dispenses),
                 a.dispenses > 1 && a.interval > 0 && !unit.isEmpty() ? QString("%1 %2").arg(a.interval).arg(unit) : QString(""), a.benefit, a.comment,
                 a.characteristic, a.strengthText, a.quantityText, a.substitute, day(a.validPeriod), day(a.dispenseBefore), {}, int(paper)});
    rows.Last();
}

TZVAid::TZVAid(const TZVArticle &given, bool isFree) : TZVAidBase(given, pfAid)
{
    QList<Item> items{NameField(isFree), Value("lblCharateristic", "edtCharacteristic", tr("Characteristic:"), &A::characteristic, isFree, 100),
                      Value("lblArticleNo", "edtArticleNo", tr("Article no:"), &A::articleNo, isFree, 10)};
    if (!isFree)
        items << bind("lblDescription", tr("Description:"), &A::package);
    items << QuantityField() << bind("edtConsumption", tr("Consumption / 24 h:"), &A::dd, Wide::Name)
          << row(Spin("SpinEditRepeat", tr("Dispenses:"), &A::dispenses, 1, 99), new QLabel(tr("times")));     // to be refused: 12 would become 1
    SetForm(tr("Article"), items, isFree ? bind.FieldOf(&A::name) : bind.FieldOf(&A::quantity));
}

QStringList TZVAid::Faults(OutputType output, QDate start) const
{
    QStringList faults = TZVAidBase::Faults(output, start);
    if (article.dispenses > 4)
        faults << tr("Max 4 dispenses.");
    return faults;
}

TZVProvision::TZVProvision(const TZVArticle &given, bool isFree) : TZVAidBase(given, pfProvision)
{
    QList<Item> items{NameField(isFree), Value("lblCharateristic", "edtCharacteristic", tr("Characteristic:"), &A::characteristic, isFree, 100),
                      Value("lblArticleNo", "edtArticleNo", tr("Article no:"), &A::articleNo, isFree, 10)};
    if (!isFree)
        items << bind("lblDescription", tr("Description:"), &A::package);
    items << QuantityField() << row(Spin("SpinEditRepeat", tr("Dispenses:"), &A::dispenses, 1, 99), new QLabel(tr("times")));
    const Item intervalField = Spin("SpinEditRepeatInter", tr("Interval:"), &A::interval, 0, 366);
    auto *const unit = MakeField<QComboBox>("cmbInterval", {}, Wide::Code);
    items << row(intervalField, unit);
    SetForm(tr("Provisions"), items, isFree ? bind.FieldOf(&A::name) : bind.FieldOf(&A::quantity));

    auto *const dispenses = bind.FieldOf<QSpinBox>(&A::dispenses), *const interval = bind.FieldOf<QSpinBox>(&A::interval);
    const auto enable = [=] {
        interval->setEnabled(dispenses->value() > 1);
        unit->setEnabled(dispenses->value() > 1);
    };
    const auto takeUnit = [=, this] {
        article.intervalPeriod = PeriodUnitLetter(unit->currentData().toInt());
        emit Modified();
    };
    FillPeriodUnitCombo(unit, article.interval);
    unit->setCurrentIndex(unit->findData(PeriodUnitOf(article.intervalPeriod)));
    enable();
    on(dispenses, &QSpinBox::valueChanged, this, enable);
    on(interval, &QSpinBox::valueChanged, this, [=](int count) {
        FillPeriodUnitCombo(unit, count);
        SetPeriodMaxValue(unit, interval);
        takeUnit();
    });
    on(unit, &QComboBox::currentIndexChanged, this, [=] {
        SetPeriodMaxValue(unit, interval);
        takeUnit();
    });
}

QStringList TZVProvision::Faults(OutputType output, QDate start) const
{
    QStringList faults = TZVAidBase::Faults(output, start);
    if (!CheckDispenseWithinYear(article.dispenses, article.interval, PeriodUnitOf(article.intervalPeriod), start))
        faults << tr("Dispense-interval exceeds one year.");
    return faults;
}

TZVAidAlcohol::TZVAidAlcohol(const TZVArticle &given, const SilClient &sil) : TZVAidBase(given, pfAidAlc), hadValidPeriod_(given.validPeriod.isValid())
{
    article.dispenses = 1;
    if (sil && sil->getNoneDrugArticleComplementsByArticleNoList({article.articleNo}, false).value(0).controlCode == "09")
        paper = pfAidAlcX;
    QList<Item> items{NameField(false), bind("lblArticleNo", tr("Article no:"), &A::articleNo), bind("lblDescription", tr("Description:"), &A::package),
                      QuantityField(), bind("memDosage", tr("Dosage:"), &A::dd)};
    if (paper == pfAidAlcX)             // the special form has them in words
        items << Value("", "edtAntStr", tr("Amount:"), &A::quantityText, true, 50)
              << Value("", "edtStrengthStr", tr("Strength:"), &A::strengthText, true, 50);
    items << bind("CalendarDispense", tr("Dispense before:"), &A::dispenseBefore) << bind("CalendarValidTo", tr("Valid to:"), &A::validPeriod)
          << bind("cbExchange", tr("Not interchangeable"), &A::substitute);
    for (const auto date : {&A::dispenseBefore, &A::validPeriod})
        bind.FieldOf<TZVDropDownMonthCalendar>(date)->GetCalendar()->SetWeekNumbers(true);
    SetForm(tr("Article"), items, bind.FieldOf(&A::dd));
}

QStringList TZVAidAlcohol::Faults(OutputType output, QDate start) const
{
    const auto isOutside = [&](QDate day) { return day < start || day > start.addYears(1); };
    QStringList faults;
    if (article.validPeriod.isValid() ? isOutside(article.validPeriod) : hadValidPeriod_)
        faults << tr("Valid period is incorrect.");
    if (article.dispenseBefore.isValid() && isOutside(article.dispenseBefore))
        faults << tr("Dispense before interval is incorrect.");
    if (output == outElectronic && article.dd.isEmpty())
        faults << tr("Instruction for use misssing.");
    if (output == outElectronic && article.dd.size() > 254)
        faults << tr("The length of Instruction for use can not exeed 254 characters.");
    if (output == outPrinter && paper == pfAidAlcX && article.quantityText.isEmpty())
        faults << tr("Amount not specified.");
    if (output == outPrinter && paper == pfAidAlcX && article.strengthText.isEmpty())
        faults << tr("Strength not specified.");
    return faults;
}

void TZVAidAlcohol::StorePrintRow(Recordset &rows) const
{
    TZVAidBase::StorePrintRow(rows);
    rows.Set("Size", QString("%1x%2").arg(article.quantity).arg(article.size));
    rows.Post();
}

#include "moc_aid_lines.cpp"
