#pragma once
#include "modules/lab/lab_data.h"
#include "modules/record/recordoverview.h"

// A result, or one of its samples.
struct ListedLabResult : DataRow {
    DataRowID orderID;
    int groupID = 0;
    QString addressName, priority, status, comment, observersComment, specimen, location, groupComment, lid;
    UserDataID referredBy;
    bool pathological = false;          // one of its values
    DateTime sampleTime, reportedTime;
    DateTime date;                      // these three as the chosen view shows them
    QString title, remark;

    static constexpr auto Fields()
    {
        using R = ListedLabResult;
        return std::tuple{Field{"OrderDataRowID", &R::orderID}, Field{"GroupID", &R::groupID}, Field{"AddressName", &R::addressName},
                          Field{"Priority", &R::priority}, Field{"Status", &R::status}, Field{"Comment", &R::comment},
                          Field{"ObserversComment", &R::observersComment}, Field{"Specimen", &R::specimen}, Field{"Location", &R::location},
                          Field{"GroupComment", &R::groupComment}, Field{"LID", &R::lid}, Field{"ReferredBy", &R::referredBy},
                          Field{"SampleTime", &R::sampleTime}, Field{"ReportedTime", &R::reportedTime},
                          Field{"PathologicalResult", &R::pathological}};
    }
};

class TfrmLabResultOverView : public RecordOverview<TZVLabData, ListedLabResult> {
    Q_OBJECT

public:
    explicit TfrmLabResultOverView(QWidget *parent);
    void InitFrame() override;
    void Print() override;

private:
    RecordRows LoadRows() override { return LoadSorted(BySample() ? "Moment %1, Place %1" : "DataDate %1"); }
    RecordRows LoadSorted(const QString &fields);
    void Fill() override;
    void Look(const ListedLabResult &result, TZVTreeListRow &row) override;
    void UpdateButtons() override;
    void Sign() override;
    void Delete() override;

    bool BySample() const { return rdoSample->isChecked(); }
    bool HasTickedAnalyses() const { return BySample() && TreeList->GetCheckedCount(); }
    void LoadAnalyses(TZVTreeListRow &sample);
    void Link();
    void Unlink();
    void TimeSerie();
    void PrintList();

    QRadioButton *const rdoResult, *const rdoSample;
};
