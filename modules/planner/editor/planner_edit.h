#pragma once
#include "frames/slideframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/editor/appointments.h"
#include "modules/planner/planner_data.h"

class TfrmEditApointment;
class TfrmVersionInfo;
class TPlannerPatientOverViewFrame;
class TSPDayPlanner;

// Books an appointment, or changes one or a whole series: the details at the left, the week of a participant or the appointments of a
// patient at the right.
class TfrmplannerEdit : public OfModule<TZVplannerData, TZVSlideFrame> {
    Q_OBJECT

public:
    explicit TfrmplannerEdit(QWidget *parent);
    ~TfrmplannerEdit() override;

    void InitFrame() override;
    bool Save() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void DataChanged() override;
    void TogglePreView() override;
    void NewLinks() override;
    QMenu *GetPopupMenu(QWidget *) override { return PlannerPopup; }
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

private:
    void MakeTimeScaleActions();
    void SetTimeScale(int scale);
    QString Open();                                 // answers what the user must be warned of
    void Warn(const QString &warning);
    void FitToTemplate();
    QString DueWarning(const Exchange &document) const;
    bool PasteCommandLinks(const TZVDataRowLinkList &copied);
    void ReleaseTime();
    bool ConfirmPlace();                            // on the waiting list or among the read cards, where the request came from there
    void Announce();
    void UpdateButtons();

    void PlaceItems();
    void ShowCurrentWeek();
    void MarkCurrent();
    void ShowResourceWeek(const TzvPlannerResource *resource);
    void ShowPatientAppointments(PatientID patient);
    void PlannerClick();
    void MoveToCells(QPoint first, QPoint last);
    void ItemUpdated(TSPPlanItem *item);
    void ItemHint(const TSPPlanItem *item, QString &text) const;

    TzvAppointments Appointments;
    TZVPlannerSource EditSource;
    TfrmEditApointment *const Details;
    TSPDayPlanner *const WeekPlanner;
    TPlannerPatientOverViewFrame *const PatientAppointments;
    QStackedWidget *const pnlRightPlanner;
    TfrmVersionInfo *const VersionInfo;
    QMenu *const PlannerPopup;
    QList<QAction *> scales_;
    QSet<QString> ownIDs_;                          // of the appointments, their links and the reservation
    QString reservationID_, requestIdent_;
    int requestModuleID_ = 0;
    bool cellPressed_ = false;                      // in the week; not its head or hours
    QDeadlineTimer notSeen_;                        // the click that closes the calendar, or scrolls the week by a typed time, points at nothing there
};
