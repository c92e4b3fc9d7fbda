#include "modules/prescriptions/aids/aid_lines.h"
#include "controls/fields/monthcalendar.h"
#include "controls/style.h"

using namespace ui;
using A = TZVArticle;

TZVAid::TZVAid(const TZVArticle &given, PaperFormType paper, bool isFree)
    : article(given), paper(paper), hadValidPeriod_(given.validPeriod.isValid())
{
    bind.OnChanged(this, [this] {
        bind.Read(article);
        emit SummaryChanged();
        emit Modified();
    });
    QFormLayout *const fields = MakeForm({});
    const auto add = [=](const Item &item) { AddRow(fields, item); };
    const auto addText = [&](const char *name, const QString &caption, QString A::*member, int size) {
        add(bind(name, caption, member, size > 10 ? Wide::Name : Wide::Code));
        SetFieldSize(bind.FieldOf(member), size);
    };
    const auto number = [&](const char *name, const QString &caption, int A::*member, int least, int most) {
        auto *const spin = MakeField<QSpinBox>(name, {}, Wide::Number);
        spin->setRange(least, most);
        return bind(spin, caption, member);
    };

    if (isFree) {
        addText("edtArticle", tr("Name:"), &A::name, 100);
        addText("edtCharacteristic", tr("Characteristic:"), &A::characteristic, 100);
        addText("edtArticleNo", tr("Article no:"), &A::articleNo, 10);
    } else {
        auto *const label = MakeField<QLabel>("lblArticle");
        label->setFont(TextFont(TextStyle::Bold));
        label->setText(article.name + ' ' + article.size);
        add(line(tr("Name:"), label));
        if (!IsSpirit())
            add(bind("lblCharateristic", tr("Characteristic:"), &A::characteristic));
        add(bind("lblArticleNo", tr("Article no:"), &A::articleNo));
        add(bind("lblDescription", tr("Description:"), &A::package));
    }
    auto *const lblPackage = MakeField<QLabel>("lblPackage");
    lblPackage->setText(article.size.isEmpty() ? QString() : tr("X") + ' ' + article.size);
    add(row(number("SpinEditQuantity", tr("Quantity:"), &A::quantity, 1, 99), lblPackage));
    if (IsSpirit()) {
        article.dispenses = 1;
        add(bind("memDosage", tr("Dosage:"), &A::dd));
        if (paper == pfAidAlcX) {       // the special form has them in words
            addText("edtAntStr", tr("Amount:"), &A::quantityText, 50);
            addText("edtStrengthStr", tr("Strength:"), &A::strengthText, 50);
        }
        add(bind("CalendarDispense", tr("Dispense before:"), &A::dispenseBefore));
        add(bind("CalendarValidTo", tr("Valid to:"), &A::validPeriod));
        for (const auto date : {&A::dispenseBefore, &A::validPeriod})
            bind.FieldOf<TZVDropDownMonthCalendar>(date)->GetCalendar()->SetWeekNumbers(true);
        add(bind("cbExchange", tr("Not interchangeable"), &A::substitute));
    } else {
        if (paper == pfAid)
            add(bind("edtConsumption", tr("Consumption / 24 h:"), &A::dd, Wide::Name));
        add(row(number("SpinEditRepeat", tr("Dispenses:"), &A::dispenses, 1, 99), new QLabel(tr("times"))));     // to be refused: 12 would become 1
    }
    auto *const unit = paper == pfProvision ? MakeField<QComboBox>("cmbInterval", {}, Wide::Code) : nullptr;
    if (unit)
        add(row(number("SpinEditRepeatInter", tr("Interval:"), &A::interval, 0, 366), unit));
    add(bind("cbBenefit", tr("With benefit"), &A::benefit));
    setLayout(areas(page(group(unit ? tr("Provisions") : tr("Article"), fields), bind("memComment", tr("Comment:"), &A::comment))));
    setFocusProxy(isFree ? bind.FieldOf(&A::name) : IsSpirit() ? bind.FieldOf(&A::dd) : bind.FieldOf(&A::quantity));
    bind.Show(article);
    if (unit)
        FollowInterval(unit);
}

void TZVAid::FollowInterval(QComboBox *unit)
{
    auto *const dispenses = bind.FieldOf<QSpinBox>(&A::dispenses), *const interval = bind.FieldOf<QSpinBox>(&A::interval);
    const auto enable = [=] {
        interval->setEnabled(dispenses->value() > 1);
        unit->setEnabled(dispenses->value() > 1);
    };
    const auto takeUnit = [=, this] {
        SetPeriodMaxValue(unit, interval);
        article.intervalPeriod = PeriodUnitLetter(interval->value() > 0 ? unit->currentData().toInt() : 0);
        emit Modified();
    };
    FillPeriodUnitCombo(unit, article.interval);
    unit->setCurrentIndex(unit->findData(PeriodUnitOf(article.intervalPeriod)));
    enable();
    on(dispenses, &QSpinBox::valueChanged, this, enable);
    on(interval, &QSpinBox::valueChanged, this, [=](int count) {
        FillPeriodUnitCombo(unit, count);
        takeUnit();
    });
    on(unit, &QComboBox::currentIndexChanged, this, takeUnit);
}

bool TZVAid::Validate(OutputType output, QDate start) const
{
    const A &a = article;
    const auto isOutside = [&](QDate day) { return day < start || day > start.addYears(1); };
    const bool isMessage = output == outElectronic, isOnSpecialForm = output == outPrinter && paper == pfAidAlcX;
    bool isValid = true;
    for (const auto &[isFault, text] : {
             std::pair(a.name.trimmed().isEmpty(), tr("Name missing")),
             {paper == pfAid && a.dispenses > 4, tr("Max 4 dispenses.")},
             {paper == pfProvision && !CheckDispenseWithinYear(a.dispenses, a.interval, PeriodUnitOf(a.intervalPeriod), start),
              tr("Dispense-interval exceeds one year.")},
             {IsSpirit() && (a.validPeriod.isValid() ? isOutside(a.validPeriod) : hadValidPeriod_), tr("Valid period is incorrect.")},
             {IsSpirit() && a.dispenseBefore.isValid() && isOutside(a.dispenseBefore), tr("Dispense before interval is incorrect.")},
             {IsSpirit() && isMessage && a.dd.isEmpty(), tr("Instruction for use misssing.")},
             {IsSpirit() && isMessage && a.dd.size() > 254, tr("The length of Instruction for use can not exeed 254 characters.")},
             {isOnSpecialForm && a.quantityText.isEmpty(), tr("Amount not specified.")},
             {isOnSpecialForm && a.strengthText.isEmpty(), tr("Strength not specified.")}})
        if (isFault) {
            MessageDlgDefault(text, mtWarning, mbOK);
            isValid = false;
        }
    return isValid;
}

Recordset TZVAid::PrintRows()
{
    using enum FieldType;
    return Recordset(QList<FieldDef>{
        {"Name", String, 100}, {"ArticleNo", String, 10}, {"Size", String, 100}, {"GroupCode", String, 7}, {"DD", Memo}, {"Quantity", String, 10},
        {"Dispenses", String, 10}, {"Interval", String, 30}, {"Benefit", Boolean}, {"Comment", Memo}, {"Characteristic", String, 100},
        {"StrengthText", String, 50}, {"QuantityText", String, 50}, {"Substitute", Boolean}, {"ValidPeriod", DateTime},
        {"DispenseBefore", DateTime}, {"PrintStatus", String, 1}, {"PrescriptionType", Integer}});
}

void TZVAid::StorePrintRow(Recordset &rows) const
{
    const A &a = article;
    const QString unit = PeriodUnitText(a.intervalPeriod, a.interval), size = IsSpirit() ? QString("%1x%2").arg(a.quantity).arg(a.size) : a.size;
    const auto day = [](QDate date) { return date.isValid() ? QVariant::fromValue(DateTime(date)) : QVariant(); };
    rows.AddRow({a.name, a.articleNo, size, a.groupCode, a.dd, QString::number(a.quantity), NumberToWord(a.dispenses),
                 a.dispenses > 1 && a.interval > 0 && !unit.isEmpty() ? QString("%1 %2").arg(a.interval).arg(unit) : QString(""), a.benefit, a.comment,
                 a.characteristic, a.strengthText, a.quantityText, a.substitute, day(a.validPeriod), day(a.dispenseBefore), {}, int(paper)});
}

#include "moc_aid_lines.cpp"
