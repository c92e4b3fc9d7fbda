#pragma once
#include "frames/listframe.h"
#include "framework/ofmodule.h"
#include "modules/school_health/absence/absence_data.h"

// Who is away from a school on a day, class by class. A class is read when it is first opened.
class TfrmPupilAbsenceOverView : public OfModule<TZVAbsenceData, ListFrame> {
    Q_OBJECT

public:
    explicit TfrmPupilAbsenceOverView(QWidget *parent);

    void InitFrame() override;
    void SaveUserSettings(TRegItem *settings) override;
    void Print() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;

private:
    int GetSelectedAbsenceID() const;           // -1 on a class
    QList<int> TickedAbsences() const;
    void LoadClasses();
    void Fill() override;
    void LoadClassRows();
    void LoadAbsences(TZVTreeListRow *schoolClass);
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { Open(mcView, vsView); }
    RowKey KeyOf(const TZVTreeListRow &row) const override
    {
        return row.GetRowKind() == rkGroup ? RowKey(QString("class %1").arg(row.GetTag())) : RowKey(row.GetData()).At(versions_.value(row.GetData()));
    }
    void Open(TModuleClass kind, TViewState state);
    void Delete();
    void PrintList();

    QHash<int, int> versions_;                  // of the absences that are shown
    QComboBox *const cboSchool, *const cboClass;
    TZVDropDownMonthCalendar *const cboDatumFom;
    QRadioButton *const btnBirthdate;
    SchoolClassID toOpen_;                      // by the next filling, in place of the first class
};
