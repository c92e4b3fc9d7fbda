#pragma once
#include "core/base/guarded.h"
#include "frames/slideframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/controls/monthplanner.h"
#include "modules/planner/controls/onedayplanner.h"
#include "modules/planner/planner_data.h"

class TZVDropDownMonthCalendar;
class TZVPreViewSlide;

// The appointment book: days, weeks or months of the chosen users and rooms.
class TfrmplannerOverView : public OfModule<TZVplannerData, TZVSlideFrame>, public IPlannerFrame {
    Q_OBJECT

public:
    explicit TfrmplannerOverView(QWidget *parent = nullptr);
    ~TfrmplannerOverView() override;

    TSPDayPlanner *const DayPlanner;
    TSPMonthPlanner *const MonthPlanner;
    TZVOneVerticalDayPlanner *const OneDayPlanner;      // the preview of a month's day
    TZVPreViewSlide *ZVPreViewSlide1;

    TSPBasePlanner *CurrentPlanner() const;
    TSPPlanItem *CurrentItem() const { return ItemPlanner()->SelectedCount() == 1 ? ItemPlanner()->SelectedItem() : nullptr; }       // none of several

    void InitFrame() override;
    QString GetViewName() const override { return "Planner_Overview"; }
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    QMenu *GetPopupMenu(QWidget *sender) override;
    void Refresh() override;
    void TogglePreView() override;
    void UpdateAllDataRows() override;
    void DataRowUpdated(TModuleID sender, DataRowID) override { RowsChanged(sender); }
    void DataRowDeleted(TModuleID sender, DataRowID) override { RowsChanged(sender); }
    void DataRowNew(TModuleID sender) override { RowsChanged(sender); }
    void PrivateUpdate(int code) override;
    void UpdateRichView(TModuleID) override { UpdatePreview(); }
    void WorkForChanged() override { UpdateButtons(); }

    // overview_commands.cpp
    Selected GetSelectedAppointment() override;
    void FocusPlanItem(TSPPlanItem *item) override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    std::optional<bool> CanCopy() override;
    std::optional<bool> CanCut() override { return CanCopy(); }
    std::optional<bool> CanPaste() override;
    void ClipboardCopy() override { ToClipboard("ClipBoardCopy"); }
    void ClipboardCut() { ToClipboard("ClipBoardCut"); }
    void ClipboardPaste() override;

    // overview_days.cpp
    void Print() override;

private:
    static constexpr int templatesChanged = -2, settingsChanged = -3;       // private updates

    // overview_form.cpp
    QAction *AddAction(QMenu *menu, const QString &name, const QString &caption, const QKeySequence &key, std::function<void()> execute);
    void BuildTools();
    void BuildMenu();
    QWidget *BuildNavigation();
    void BuildSlidePanel();
    void ConnectPlanners();
    void UpdateButtons();
    void ShowViewChoices();

    bool ShowsMonth() const { return view_.plannerType == ptMonth || view_.plannerType == ptFreeSlots; }
    TSPBasePlanner *ItemPlanner() const;                // where the selected item is
    void ApplySettings();
    void ApplyView();
    void SetViewType(PlannerType type);
    void SetViewDayCount(int count);
    void SetViewTimeScale(int scale);
    void MarkUserView();
    void SetViewName(const QString &name);
    void ChooseStoredView();
    void SaveView();
    void ResourcesChanged();
    void ShowDate(DateTime date);
    void SetCalendar(DateTime date);
    void MovePeriod(int way);
    void MoveDay(int way);
    bool DayPlannerWheel(QWheelEvent *event);
    void RowsChanged(TModuleID sender);
    void ReloadTemplates();
    void SelectionChanged(TSPBasePlanner *planner);
    void SelectByID(const QString &id);
    void UpdatePreview();
    void ShowPreview();

    // overview_commands.cpp
    void NewAppointment();
    void OpenAppointment(TModuleClass kind);
    void DeleteAppointment();
    void ToggleArrived();
    void CancelAppointment();
    void PrintCard();
    void HandOver(bool marksArrived, void (TZVplannerData::*open)(const QString &id, int version));
    void ShowInNewView();
    void PlannerDblClick(TSPBasePlanner *planner);
    bool DayPlannerKeyDown(QKeyEvent *event);
    bool DayPlannerDragOver(TSPBasePlanner *from, QPoint at) const;
    void PlannerItemHint(const TSPPlanItem *item, QString &text) const;
    void MonthPlannerItemHint(const TSPPlanItem *item, QString &text) const;
    void UpdateMovedItem(TSPPlanItem *item);
    bool PlannerHasFocus() const { return focusWidget() == CurrentPlanner(); }
    const TSPPlannerResource *SelectedColumn() const;   // where the selected cells of the day planner begin
    DateTime SelectedStart() const;
    const TSPPlannerResource *PasteColumn() const;
    void ToClipboard(const QString &type);
    bool PrepareAppointmentPaste(const Exchange &document, bool own) const;
    TZVdaModule *GroupModule() const;

    // overview_days.cpp
    void OverrideTemplate();
    void RemoveTemplateOverride();
    void ChangeTemplates(const std::function<void()> &change);
    void PrintPlanners();

    TZVPlannerSource *source_ = nullptr;
    DateTime today_ = Today();
    TzvStoredPlannerView view_;                         // what is shown
    QString selectedKey_, selectedTitle_;               // of the appointment that is selected again after a reload
    QPointer<TSPPlanItem> selected_;
    QPointer<TSPBasePlanner> selectedIn_;
    std::optional<QString> previewed_;
    int wheelRest_ = 0;

    QStackedWidget *const pnlPlanner, *const previews_;
    TfrmPreViewRich *const rich_;
    QWidget *const richPage_;
    QPointer<QWidget> groupPage_;
    QMenu *const PlannerPopup;
    TZVDropDownMonthCalendar *const ZVDropDownMonthCalendar1;
    QComboBox *const ZVComboBox1, *const cxteTimeScale;
    QSpinBox *const cxteDayCount;
    QButtonGroup *const RadioGroup1;
    TFrmZvResourceSelect *const resourceSelect_;
    QTimer PreViewTimer;
};

// Takes the slots that the range touches out of a day's blocks.
void ClearTemplateRange(TzvTemplatePeriod &day, DateTime start, DateTime end);
