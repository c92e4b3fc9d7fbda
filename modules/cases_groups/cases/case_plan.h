#pragma once
#include "modules/cases_groups/cases/case_data.h"

class TZVTreeList;

// Lines of a plan beside the buttons that change them. Its owner keeps the lines.
class CaseStepList : public QWidget {
    Q_OBJECT

public:
    enum Kind { Templates, TemplateSteps, CaseSteps };      // the first cannot be moved; the last show status, deviation and comment
    // "Occasion" names the buttons: btnNewOccasion, btnOccasionUp.
    CaseStepList(const char *listName, const QByteArray &what, Kind kind, const QString &newCaption, const QString &editCaption);

    template<class Step> void Show(const std::vector<Step> &steps, int focus) { ShowSteps({steps.begin(), steps.end()}, focus); }
    int Current() const;                        // -1 for none
    void SetCanAdd(bool on) { btnNew_->setEnabled(on); }

signals:
    void New();
    void Edit(int place);
    void Delete(int place);
    void Move(int from, int to);
    void FocusChanged();                        // by the user

private:
    void ShowSteps(const std::vector<CaseStep> &steps, int focus);
    void UpdateButtons();

    TZVTreeList *const list_;
    QPushButton *btnNew_, *btnEdit_, *btnDelete_, *btnUp_, *btnDown_;
    bool showing_ = false;
};

// The occasions of a plan and the activities of the chosen one, as the case editor and the page of templates change them.
class CasePlanLists : public QObject {
    Q_OBJECT

public:
    CasePlanLists(QWidget *owner, CaseStepList *occasions, CaseStepList *activities);

    CaseStepList *const tlOccasion, *const tlActivity;
    std::function<bool(CaseStep &step)> editOccasion, editActivity;         // their dialogs
    // Told what the plan is about to become. When it throws, the plan stays as it was.
    struct Change {
        const Occasions &plan;
        int deletedOccasion = -1, deletedActivity = -1;     // an activity with its occasion
    };
    std::function<void(const Change &change)> onChange;

    const Occasions &Plan() const { return plan_; }
    void SetPlan(const Occasions &plan, int occasion = -1, int activity = -1);

private:
    void Take(const Change &change, int occasion, int activity = -1);
    void ShowActivities(int focus);

    Occasions plan_;
};
