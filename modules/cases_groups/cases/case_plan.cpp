#include "modules/cases_groups/cases/case_plan.h"
#include "controls/imagelists.h"
#include "controls/secondclick.h"
#include "controls/style.h"
#include "modules/cases_groups/formparts.h"

CaseStepList::CaseStepList(const char *listName, const QByteArray &what, Kind kind, const QString &newCaption, const QString &editCaption)
    : list_(MakePlainList(listName, kind == CaseSteps ? tr("Name") : QString()))
{
    if (kind == CaseSteps) {
        list_->SetImages(&ZVImageModule().Case_ActionIcon16);
        list_->AddColumn(tr("Deviation"), 60);
        list_->AddColumn(tr("Status"), 50);
        list_->AddColumn(tr("Comment"), 120).SetAutoWidth(true).SetSingleLine(true);
        list_->SubTreeList->SetIncSearch(0);
    }
    btnNew_ = MakeButton("btnNew" + what, newCaption, this, [this] { emit New(); });
    btnEdit_ = MakeButton("btnEdit" + what, editCaption, this, [this] { emit Edit(Current()); });
    btnDelete_ = MakeButton("btnDelete" + what, tr("Delete"), this, [this] {
        emit Delete(Current());
        SecondClickGuard::CommandDone();
    });
    const auto mover = [&](const char *where, const QString &hint, const char *icon, int by) {
        QPushButton *const button = MakeButton("btn" + what + where, {}, this, [this, by] { emit Move(Current(), Current() + by); });
        button->setIcon(Icon(icon));
        button->setToolTip(hint);
        button->setAccessibleName(hint);
        return button;
    };
    btnUp_ = mover("Up", tr("Move up"), "moveup", -1);
    btnDown_ = mover("Down", tr("Move down"), "movedown", 1);
    list_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    list_->setMinimumHeight(3 * fontMetrics().height());
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    QLayout *const all = ui::column(list_, ui::row(btnNew_, btnEdit_, btnDelete_, ui::stretch(), btnUp_, btnDown_));
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    setFocusProxy(list_);
    btnUp_->setVisible(kind != Templates);
    btnDown_->setVisible(kind != Templates);
    on(list_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (showing_)
            return;
        UpdateButtons();
        emit FocusChanged();
    });
    UpdateButtons();
}

int CaseStepList::Current() const
{
    return list_->GetSelectedRow();
}

void CaseStepList::ShowSteps(const std::vector<CaseStep> &steps, int focus)
{
    {
        const QScopedValueRollback showing(showing_, true);
        const UpdateLock lock(list_);
        list_->Clear();
        for (const CaseStep &step : steps) {
            TZVTreeListRow *const row = list_->AddRow(0, false, step.name);
            if (list_->GetColCount() == 1)
                continue;
            row->GetCell(1)->SetImageIndex(TZVCaseData::DeviationImage(step));
            row->GetCell(2)->SetImageIndex(TZVCaseData::StatusImage(step.status));
            row->GetCell(3)->SetText(step.comment);
        }
        list_->SetSelectedRow(focus);
    }
    UpdateButtons();
}

void CaseStepList::UpdateButtons()
{
    const int current = Current();
    btnEdit_->setEnabled(current >= 0);
    btnDelete_->setEnabled(current >= 0);
    btnUp_->setEnabled(current > 0);
    btnDown_->setEnabled(current >= 0 && current + 1 < list_->GetRowCount());
}

CasePlanLists::CasePlanLists(QWidget *owner, CaseStepList *occasions, CaseStepList *activities) : QObject(owner), tlOccasion(occasions), tlActivity(activities)
{
    on(tlOccasion, &CaseStepList::FocusChanged, this, [this] { ShowActivities(-1); });
    on(tlOccasion, &CaseStepList::New, this, [this] {
        if (Occasions plan = plan_; editOccasion(plan.emplace_back()))
            Take({plan}, int(plan.size()) - 1);
    });
    on(tlOccasion, &CaseStepList::Edit, this, [this](int place) {
        if (Occasions plan = plan_; editOccasion(plan[place]))
            Take({plan}, place);
    });
    on(tlOccasion, &CaseStepList::Delete, this, [this](int place) {
        Occasions plan = plan_;
        plan.erase(plan.begin() + place);
        Take({plan, place}, -1);        // nothing is asked, so a second click must not find another one selected
    });
    on(tlOccasion, &CaseStepList::Move, this, [this](int from, int to) {
        Occasions plan = plan_;
        std::swap(plan[from], plan[to]);
        Take({plan}, to, tlActivity->Current());
    });

    // The work answers the activity to focus, or nothing when the user has cancelled.
    const auto change = [this](const std::function<std::optional<int>(std::vector<TActivity> &)> &work, int deleted = -1) {
        const int occasion = tlOccasion->Current();
        Occasions plan = plan_;
        if (const std::optional<int> focus = work(plan[occasion].activities))
            Take({plan, deleted < 0 ? -1 : occasion, deleted}, occasion, *focus);
    };
    on(tlActivity, &CaseStepList::New, this, [=, this] {
        change([&](auto &all) { return editActivity(all.emplace_back()) ? std::optional(int(all.size()) - 1) : std::nullopt; });
        tlActivity->setFocus();
    });
    on(tlActivity, &CaseStepList::Edit, this, [=, this](int place) {
        change([&](auto &all) { return editActivity(all[place]) ? std::optional(place) : std::nullopt; });
        tlActivity->setFocus();
    });
    on(tlActivity, &CaseStepList::Delete, this, [=, this](int place) {
        change([&](auto &all) {
            all.erase(all.begin() + place);
            return place == 0 ? -1 : std::min(place, int(all.size()) - 1);
        }, place);
        tlActivity->setFocus();
    });
    on(tlActivity, &CaseStepList::Move, this, [=](int from, int to) {
        change([&](auto &all) { return std::swap(all[from], all[to]), to; });
    });
    SetPlan({});
}

void CasePlanLists::SetPlan(const Occasions &plan, int occasion, int activity)
{
    plan_ = plan;
    tlOccasion->Show(plan_, occasion);
    ShowActivities(activity);
}

void CasePlanLists::Take(const Change &change, int occasion, int activity)
{
    onChange(change);
    SetPlan(change.plan, occasion, activity);
}

void CasePlanLists::ShowActivities(int focus)
{
    const int occasion = tlOccasion->Current();
    tlActivity->Show(occasion < 0 ? std::vector<TActivity>() : plan_[occasion].activities, focus);
    tlActivity->SetCanAdd(occasion >= 0);
}

#include "moc_case_plan.cpp"
