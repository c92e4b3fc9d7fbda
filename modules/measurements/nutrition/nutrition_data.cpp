#include "modules/measurements/nutrition/nutrition_data.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/facade/nutrition.h"
#include "modules/measurements/nutrition/nutrition_edit.h"
#include "modules/measurements/nutrition/nutrition_overview.h"

namespace {
QString GivenKinds(const Nutrition &period)
{
    QStringList given;
    for (const NutritionKind &kind : TZVNutritionData::Kinds())
        if (period.*kind.given)
            given << kind.caption;
    return given.join(", ");
}
}

TZVNutritionData::TZVNutritionData(QObject *container)
    : RecordModule(container, module, {.name = "Nutrition", .classID = "{13C34F45-385A-40A1-9A14-F1762C2499D4}", .icon = "nutrition",
                                       .caption = tr("Nutrition"),
                                       .newHint = tr("New Nutrition"), .overview = tr("Nutrition"), .overviewHint = tr("Nutrition overview"),
                                       .overviewFrame = Make<TfrmNutritionOverView>, .editFrame = Make<TfrmNutritionEdit>, .viewFrame = Make<TfrmNutritionView>,
                                       .miniFrame = Make<TfrmNutritionMini>, .settingsFrame = Make<TZVNutritionSettingsFrame>})
{
}

QList<NutritionKind> TZVNutritionData::Kinds()
{
    using N = Nutrition;
    return {{"BreastMilk", tr("Breast milk"), &N::breastMilk}, {"MothersMilkSubstitute", tr("Mother´s milk substitute"), &N::substitute},
            {"NormalDiet", tr("Normal diet"), &N::normalDiet}, {"SpecialDiet", tr("Special diet"), &N::specialDiet},
            {"ADVitamines", tr("D-vitamines"), &N::vitamines}, {"Other", tr("Other"), &N::other}};
}

QList<std::pair<QString, QString>> TZVNutritionData::Occasions()
{
    return {{"1W", tr("1 week")}, {"2M", tr("2 month")}, {"4M", tr("4 month")}, {"6M", tr("6 month")}, {"9M", tr("9 month")}, {"12M", tr("12 month")}};
}

QString TZVNutritionData::OccasionText(const Nutrition &period)
{
    for (const auto &[code, text] : Occasions())
        if (code == period.occasion)
            return text;
    return {};
}

std::vector<Nutrition> TZVNutritionData::GetPatientNutrition() const
{
    return Read(OfPatient(&INutrition::GetPatientNutrition));
}

void TZVNutritionData::Preview(const Nutrition &period, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("From:"), DateToDisplayString(false, period.from));
    preview.AddTextRow(tr("To:"), DateToDisplayString(false, period.to));
    preview.AddTextRow(tr("Occasion:"), OccasionText(period));
    preview.AddTextRow(tr("Nutrition:"), GivenKinds(period));
    AddUnlessEmpty(preview, tr("Other:"), period.otherText);
    AddUnlessEmpty(preview, tr("Comment:"), period.comment);
}

void TZVNutritionData::Entry(const Nutrition &period, IDataRow &entry)
{
    entry.AddText(tr("Nutrition"), false, DateToDisplayString(false, period.from) + " - " + DateToDisplayString(false, period.to) + ' ' + GivenKinds(period));
    for (const auto &[caption, text] : {std::pair{tr("Occasion"), OccasionText(period)}, {tr("Other"), period.otherText}, {tr("Comment"), period.comment}})
        if (!text.isEmpty())
            entry.AddText(caption, true, text);
}

Recordset TZVNutritionData::PrintFields(const RecordRows &records) const
{
    using N = const Nutrition &;
    QList<PrintField<Nutrition>> fields{{"FromDate", FieldType::DateTime, 0, [](N n) { return QVariant::fromValue(n.from); }},
                                        {"ToDate", FieldType::DateTime, 0, [](N n) { return QVariant::fromValue(n.to); }},
                                        {"Occasion", FieldType::String, 50, OccasionText}, {"Kinds", FieldType::Memo, 0, GivenKinds},
                                        {"OtherText", FieldType::String, 100, &Nutrition::otherText}, {"Comment", FieldType::Memo, 0, &Nutrition::comment}};
    for (const NutritionKind &kind : Kinds())
        fields.append({kind.field, FieldType::Boolean, 0, kind.given});
    return PrintTable(Read(records), fields);
}

#include "moc_nutrition_data.cpp"
