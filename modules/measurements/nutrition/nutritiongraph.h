#pragma once
#include "modules/measurements/nutrition/nutrition_data.h"

struct TZVNutritionSettings {
    QColor GraphBkgCol = Qt::white, GraphTAndLCol = Qt::black, InterEditCol = Qt::black, InterFocCol{0xA6, 0xCA, 0xF0}, InterNonEditCol{0x80, 0x80, 0x80};

    static TZVNutritionSettings Load();
    static constexpr auto Fields()
    {
        using S = TZVNutritionSettings;
        return std::tuple{Field{"GraphBkgCol", &S::GraphBkgCol}, Field{"GraphTAndLCol", &S::GraphTAndLCol}, Field{"InterEditCol", &S::InterEditCol},
                          Field{"InterFocCol", &S::InterFocCol}, Field{"InterNonEditCol", &S::InterNonEditCol}};
    }
};

// A period on the chart. The scale is that of the child's age: months at first, then half years, then years up to six.
struct TNutritionInterval {
    Nutrition period;
    bool editable = false, focused = false;

    struct Age {
        int years, months, days;
    };
    static Age DecodeAge(DateTime date, DateTime birth);
    static int AgeToX(Age age);
    static int DateToX(DateTime date, DateTime birth) { return AgeToX(DecodeAge(date, birth)); }
    static int DatesToWidth(DateTime to, DateTime from, DateTime birth);
};

// A row for each kind of nutrition, with a bar for each period in which it was given.
class TNutritionGraph : public QWidget {
    Q_OBJECT

public:
    TNutritionGraph();

    void SetBirthDate(DateTime birth) { birth_ = birth; }
    void ClearIntervals();
    void AddInterval(const TNutritionInterval &interval);
    void LoadIntervals(const std::vector<Nutrition> &periods, bool editable, DataRowID focused = {});
    void SetColors(const TZVNutritionSettings &colors);
    QSize sizeHint() const override { return {650, 175}; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    DateTime birth_;
    std::vector<TNutritionInterval> intervals_;
    TZVNutritionSettings colors_ = TZVNutritionSettings::Load();
};
