#pragma once
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/economyframe.h"

// The summations of one type that have been made.
class TfrmEcPeriodSummationOverView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcPeriodSummationOverView(QWidget *parent = nullptr);

    bool MatchesCommand(const TZVModuleParamCommand &) override { return false; }
    QMenu *GetPopupMenu(QWidget *) override { return PopupMenu1; }

private:
    bool Begin() override;
    void Load() override;
    void NewSummation();
    void ViewSummation();

    DataGrid *const list_;
    TZVDropDownMonthCalendar *const ZVDropDownMonthCalendarFrom;
    QMenu *const PopupMenu1;
    Recordset cashRegisters_, usersCashRegisters_;
    int type_ = 0;
    QString typeName_;
};

// The closed sessions that no summation of a type has taken yet, and the button that takes them.
class TfrmEcPeriodSummationNew : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcPeriodSummationNew(QWidget *parent = nullptr);

private:
    bool Begin() override;
    void Load() override;
    void ConfirmSummation();

    TZVTreeList *const list_;
    TZVDropDownMonthCalendar *const ZVDropDownMonthCalendarToDate;
    QCheckBox *const CheckBoxCreateFile;
    QLabel *const LabelSettings, *const LabelSummationCreated;
    int type_ = 0, summation_ = 0;
    QString typeName_;
};
