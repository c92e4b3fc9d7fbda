#pragma once
#include "frames/slideframe.h"
#include "modules/economy/session/ecsession.h"

class TZVDropDownMonthCalendar;
class TZVTreeList;

// The closed sessions of an economy module's registers, or all that happened in their sessions.
class TfrmEconomySessionHistoryView : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmEconomySessionHistoryView(QWidget *parent = nullptr);
    void InitFrame() override;

private:
    void Fill();
    void FillEvents();
    void ViewSession();

    TThisEcSession session_;
    Recordset ADOCashRegList;
    TZVTreeList *const TreeList;
    TZVDropDownMonthCalendar *const CalendarFrom;
    QRadioButton *const RadioButtonEvents;
};
