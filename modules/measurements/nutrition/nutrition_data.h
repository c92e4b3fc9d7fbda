#pragma once
#include "modules/record/recordmodule.h"

// What a child was fed from one day to another.
struct Nutrition : DataRow {
    DateTime from, to;
    QString occasion, otherText, comment;
    bool breastMilk = false, substitute = false, normalDiet = false, specialDiet = false, vitamines = false, other = false;

    static constexpr auto Fields()
    {
        using N = Nutrition;
        return std::tuple{Field{"FromDate", &N::from}, Field{"ToDate", &N::to}, Field{"Occasion", &N::occasion}, Field{"BreastMilk", &N::breastMilk},
                          Field{"MothersMilkSubstitute", &N::substitute}, Field{"NormalDiet", &N::normalDiet}, Field{"SpecialDiet", &N::specialDiet},
                          Field{"ADVitamines", &N::vitamines}, Field{"Other", &N::other}, Field{"OtherText", &N::otherText}, Field{"Comment", &N::comment}};
    }
};

struct NutritionKind {
    const char *field;
    QString caption;
    bool Nutrition::*given;
};

class TZVNutritionData : public RecordModule<Nutrition> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miNutrition, mfMini | mfSettings | mfCaseBook};
    explicit TZVNutritionData(QObject *container);

    static QList<NutritionKind> Kinds();                        // as the rows of the chart stand
    static QList<std::pair<QString, QString>> Occasions();      // code and text
    static QString OccasionText(const Nutrition &period);

    std::vector<Nutrition> GetPatientNutrition() const;
    DateTime BirthDate() const { return FrameData()->LoadPerson(GetParty()->GetPatient().patientID).birthDate; }
    QSize GetMiniSize(const QString &) const override { return {660, 210}; }      // the chart, with the head and edges of its panel

protected:
    void Preview(const Nutrition &period, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Nutrition &period, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
};
