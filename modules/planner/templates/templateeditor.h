#pragma once
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"

class NameList;
class TFrmZvResourceSelect;
class TSPDayPlanner;
class TSPMonthPlanner;
class TZVDropDownMonthCalendar;
class TzvPlannerResource;
class TzvUnitsCache;

// The template cycles of one user or room at a time. They live in a source of their own until they are saved, so that no planner
// shows what is only tried out.
class TframeTemplateEditor : public QWidget {
    Q_OBJECT

public:
    explicit TframeTemplateEditor(QWidget *parent = nullptr);

    TZVPlannerSource *const Source;
    NameList *const ListView1;
    TSPDayPlanner *const WeekPlanner;
    QMenu *const PlannerPopup;

    void Init(const TzvUnitsCache *units);
    void SaveTemplates();
    void SetTimeScale(TSPTimeScale scale);
    TzvTemplatePeriod *GetFocusedCycle() const;
    void PasteCycle(const TzvTemplatePeriod *cycle);
    bool HasOverlappingSlots() const;

signals:
    void OnChange();
    void OnChangesHandled();            // saved or dropped, after the question
    void OnTemplatesSaved();

private:
    // Shows values and changes cycles without the fields' handlers taking that for the user's doing.
    [[nodiscard]] QScopedValueRollback<bool> Updating() { return QScopedValueRollback(updating_, true); }
    void Edit(const std::function<void()> &change);     // what the user does to the current cycle
    void Modified();

    // Resources and cycles
    QWidget *MakeCyclePanel();
    void UnitChanged();
    void SelectResource(const TzvPlannerResource *resource);
    void SettleChanges();
    void SaveResourceTemplates();
    TSPPlannerResource Column() const;
    void FillCycleList(const TzvTemplatePeriod *select = nullptr);
    TzvTemplatePeriod *CycleAt(int index) const;
    void SelectCycle();
    void ShowCycle();
    void NewCycle();
    void DeleteCycle();
    void MoveCycle(int step);
    void SetStartDate();

    // Slots (templateeditor_slots.cpp)
    QWidget *MakeTemplatePage();
    void LoadSlotCodes();
    void SelectionChanged();
    void ShowSlot();
    void EditSlot(const std::function<void(TSPPlanItem &slot)> &change);
    void SetType(TSPPlanItem &slot) const;
    void CreateSlot();
    void StepSlot(int direction);
    void DeleteSlot();
    std::optional<std::pair<DateTime, DateTime>> SelectedSpan() const;      // of cells on one day

    // Preview
    QWidget *MakePreviewPage();
    void MakeTimeScaleMenu();
    void RefreshViews();
    void ShowMonth(QDate month);

    const TzvUnitsCache *units_ = nullptr;
    const TzvPlannerResource *resource_ = nullptr;
    QPointer<TzvTemplatePeriod> cycle_;
    QPointer<TSPPlanItem> slot_;
    bool updating_ = false, modified_ = false;

    TFrmZvResourceSelect *const selector_;
    QTabWidget *const PageControl1;
    TSPMonthPlanner *const monthPlanner_;
    TSPDayPlanner *const dayPlanner_;
    QGroupBox *GroupBox1;
    QWidget *pnlPeriodProp, *pnlSlotProperties;
    QPushButton *btnPerDelete, *BBtnMoveUp, *BBtnMoveDown, *btnSlotCreate;
    TZVDropDownMonthCalendar *CalPeriodStartDate, *CalPeriodEndDate;
    QSpinBox *cxEditPerLength, *cxSpinEdit1, *SpinEditSlotDuration, *SpinEditSlotCount;
    QTimeEdit *cxteStarttime;
    QComboBox *cxColorComboBox1, *ComboBox1;
    QList<QAction *> scales_;
};
