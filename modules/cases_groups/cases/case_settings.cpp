#include "modules/cases_groups/cases/case_settings.h"
#include "core/facade/levels.h"
#include "core/session/ask.h"
#include "modules/cases_groups/cases/case_dialogs.h"
#include "modules/cases_groups/formparts.h"

TZVCaseSettingsFrame::TZVCaseSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent)
{
    using namespace ui;
    setWindowTitle(tr("Case"));
    helpContext = 124004;
    if (FrameData()->adminLevel == adNone) {
        auto *const refusal = MakeField<QLabel>("Label1");
        refusal->setText(tr("You are not authorized to create case templates \n\nPlease contact local administrator to access this settings"));
        setLayout(column(refusal, stretch()));
        return;
    }

    cmbCaseBook_ = MakeField<QComboBox>("cmbCaseBook", {}, Wide::LongChoice);
    tlTemplates_ = new CaseStepList("tlTemplates", "Template", CaseStepList::Templates, tr("&New..."), tr("E&dit..."));
    lists_ = new CasePlanLists(this, new CaseStepList("tlOccasion", "Occasion", CaseStepList::TemplateSteps, tr("N&ew..."), tr("Ed&it...")),
                               new CaseStepList("tlActivity", "Activity", CaseStepList::TemplateSteps, tr("Ne&w..."), tr("Edi&t...")));
    setLayout(column(line(tr("Casebook:"), cmbCaseBook_), line(tr("Template name:"), tlTemplates_), line(tr("Template occasion(s):"), lists_->tlOccasion),
                     line(tr("Template activity(ies):"), lists_->tlActivity)));

    lists_->editOccasion = [this](CaseStep &step) { return TfrmOccasionTemplate(this).Edit(step); };
    lists_->editActivity = [this](CaseStep &step) { return TfrmActivityTemplate(this, CaseBook()).Edit(step); };
    lists_->onChange = [this](const CasePlanLists::Change &change) {
        if (const int place = tlTemplates_->Current(); place >= 0)
            Store(templates_[place], change);
    };
    on(cmbCaseBook_, &QComboBox::activated, this, [this] { LoadTemplates(); });
    on(tlTemplates_, &CaseStepList::FocusChanged, this, &TZVCaseSettingsFrame::LoadTemplate);
    on(tlTemplates_, &CaseStepList::New, this, [this] {
        if (Template head; TfrmTemplates(this).Edit(head)) {
            Store(head, {Occasions()});
            LoadTemplate();
        }
    });
    on(tlTemplates_, &CaseStepList::Edit, this, [this](int place) {
        if (Template head = templates_[place]; TfrmTemplates(this).Edit(head))
            Store(head, {lists_->Plan()});
    });
    on(tlTemplates_, &CaseStepList::Delete, this, [this](int place) {
        const auto reload = qScopeGuard([this] { guarded(this, [this] { LoadTemplates(); }); });
        Ask(&IOccasionTemplate::DeleteTemplate, templates_[place].id, templates_[place].version);
    });
}

void TZVCaseSettingsFrame::LoadSettings()
{
    if (!IsLoaded() && cmbCaseBook_) {
        FillChoice(cmbCaseBook_, Ask(&IOccasionTemplate::GetTemplateJournalTypes, FrameData()->unitID, FrameData()->user.userID), "Name", "JournalTypeID");
        cmbCaseBook_->setCurrentIndex(cmbCaseBook_->findData(TZVModuleParamCommand(parameters).GetParamText().toInt()));
        LoadTemplates();
    }
    TZVSettingsFrame::LoadSettings();
}

CaseBookID TZVCaseSettingsFrame::CaseBook() const
{
    return CaseBookID(ChosenNumber(cmbCaseBook_));
}

void TZVCaseSettingsFrame::LoadTemplates()
{
    const auto showPlan = qScopeGuard([this] { guarded(this, [this] { LoadTemplate(); }); });
    ListTemplates(0);
}

void TZVCaseSettingsFrame::ListTemplates(int focusID)
{
    // Emptied first: after a failure the templates of one casebook must not stand under the name of another.
    templates_.clear();
    tlTemplates_->Show(templates_, -1);
    tlTemplates_->SetCanAdd(bool(CaseBook()));
    if (!CaseBook())
        return;
    int focus = -1;
    for (Recordset row = Ask(&IOccasionTemplate::GetTemplates, CaseBook()); !row.Eof(); row.Next()) {
        templates_.push_back({{.name = row.Text("Name"), .comment = row.Text("Description")}, row.Int("OccasionTemplateID"), row.Int("RowVersion")});
        focus = templates_.back().id == focusID ? int(templates_.size()) - 1 : focus;
    }
    tlTemplates_->Show(templates_, focus);
}

void TZVCaseSettingsFrame::LoadTemplate()
{
    lists_->SetPlan({});
    lists_->tlOccasion->SetCanAdd(false);
    const int place = tlTemplates_->Current();
    if (place < 0)
        return;
    // A template that cannot be read is left, or the next change would store it without its plan.
    auto leave = qScopeGuard([this] { tlTemplates_->Show(templates_, -1); });
    const auto [occasions, activities] = Ask(&IOccasionTemplate::GetTemplate, templates_[place].id);
    leave.dismiss();
    lists_->SetPlan(ReadPlans(occasions, activities).value({}));
    lists_->tlOccasion->SetCanAdd(true);
}

void TZVCaseSettingsFrame::Store(Template head, const CasePlanLists::Change &change)
{
    try {
        if (change.deletedActivity >= 0) {
            Ask(&IOccasionTemplate::DeleteActivityTemplate, head.id, head.version, change.deletedOccasion, change.deletedActivity);
        } else if (change.deletedOccasion >= 0) {
            Ask(&IOccasionTemplate::DeleteOccasionTemplate, head.id, head.version, change.deletedOccasion);
        } else {
            auto [row, occasions, activities] = Ask(&IOccasionTemplate::GetNewTemplate);
            row.Append();
            row.Set("OccasionTemplateID", head.id);
            row.Set("JournalTypeID", CaseBook());
            row.Set("Name", head.name);
            row.Set("Description", head.comment);
            row.Set("RowVersion", head.version);
            row.Post();
            WritePlan(change.plan, occasions, activities);
            head.id = Ask(&IOccasionTemplate::SaveTemplate, row, occasions, activities);
        }
    } catch (const FacadeError &error) {
        if (error.IsRowChanged())
            LoadTemplates();
        throw;
    }
    ListTemplates(head.id);
}

#include "moc_case_settings.cpp"
