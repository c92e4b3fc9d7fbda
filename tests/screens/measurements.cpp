#include "modules/measurements/nutrition/nutrition_overview.h"
#include "modules/measurements/statuscheck/status_data.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
void TickAll(QWidget &frame)
{
    const auto *const templates = frame.findChild<QListWidget *>();
    for (int i = 0; i < templates->count(); ++i)
        templates->item(i)->setCheckState(Qt::Checked);
    Trigger(frame, "btnUpdate");
}

QString GraphCommand()
{
    QString points;
    for (int week = 0; const char *const value : {"5", "6", "8", "7", "6", "6"})
        points += QString("<GraphItem><XAxis>%1</XAxis><YAxis>%2</YAxis></GraphItem>").arg(45380 + 7 * week++).arg(value);
    TZVParamList params;
    params.SetValue("GroupId", "1");
    params.SetValue("RowId", "1");
    params.SetValue("XMLData", "<GraphData><Serie><Title>Glukos</Title>" + points + "</Serie></GraphData>");
    return OpenFrameText(miTimeSerie, mcCustom1, vsView, DataRowID(-1), params.GetText());
}

const QSize size(1024, 600);
const Screen checks("status-overview", FrameOf<TZVStatusData>(516, "miStatus;mcOverView;-1:"), size);
const Screen check("status-edit", FrameOf<TZVStatusData>(516, "miStatus;mcEdit;vsEdit:1603:"), size);
const Screen table("status-table", FrameOf<TZVStatusData>(516, "miStatus;mcCustom1;vsCustom1:-1:", TickAll), size);
const Screen series("timeseries", FrameOf<TZVTimeSerieData>(603, "miTimeSerie;mcOverView;-1:", TickAll), size);
const Screen graph("timeseries-graph", [] { return FrameOf<TZVTimeSerieData>(603, GraphCommand(), [](QWidget &frame) { Type(frame, "cmbMarks", "Value"); })(); }, size);
const Screen periods("nutrition-overview", FrameOf<TZVNutritionData>(513, "miNutrition;mcOverView;-1:"), size);
const Screen period("nutrition-new",
                    FrameOf<TZVNutritionData>(513, "miNutrition;mcNew;vsNew:-1:", [](QWidget &frame) { Trigger(frame, "NormalDiet"); }),
                    {1024, 700});
const Screen colours("nutrition-settings", InCaseBook([](OpenCaseBook &) {
    auto *const page = new TZVNutritionSettingsFrame(nullptr);
    page->LoadSettings();
    return page;
}));
}
