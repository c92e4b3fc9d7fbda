#pragma once
#include "core/base/record.h"
#include "frames/listof.h"
#include "framework/ofmodule.h"
#include "modules/school_health/classes/classadmin_data.h"

struct PupilPeriod {
    int said = 0;                       // 0: imported
    DateTime start, end;
    QString className, grade, school, district;

    static constexpr auto Fields()
    {
        using P = PupilPeriod;
        return std::tuple{Field{"SAID", &P::said}, Field{"StartDate", &P::start}, Field{"EndDate", &P::end}, Field{"Class", &P::className},
                          Field{"Grade", &P::grade}, Field{"School", &P::school}, Field{"District", &P::district}};
    }
};

// The classes that the patient is in, will be in and has been in.
class TfrmPupilOverview : public OfModule<TZVClassAdminData, ListOf<PupilPeriod>> {
    Q_OBJECT

public:
    explicit TfrmPupilOverview(QWidget *parent);
    void Print() override { Module().PrintClassList("ClassAdmin_List2"); }

private:
    static QList<Column<PupilPeriod>> Columns();
    std::vector<PupilPeriod> Load() override;
    void Preview(const PupilPeriod &period) override { TZVClassAdminData::PreviewSchoolAttendance(*PreView, period.said); }
    void Open(const PupilPeriod &period) override { OpenFrame(mcView, vsView, DataRowID(period.said)); }
    void UpdateButtons() override;
    void SendCaseBook(const PupilPeriod &period);

    QRadioButton *const rdoDescending;
};
