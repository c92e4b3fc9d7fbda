#pragma once
#include "framework/settingsframe.h"
#include "modules/cases_groups/cases/case_plan.h"

// The templates of the casebook types. Each change is stored at once.
class TZVCaseSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVCaseSettingsFrame(QWidget *parent);
    void LoadSettings() override;
    void SaveSettings() override {}
    void CancelSettings() override {}

private:
    struct Template : CaseStep {
        int id = 0, version = 0;
    };
    CaseBookID CaseBook() const;
    void LoadTemplates();
    void ListTemplates(int focusID);
    void LoadTemplate();
    void Store(Template head, const CasePlanLists::Change &change);

    QComboBox *cmbCaseBook_ = nullptr;          // none of these for who is no administrator
    CaseStepList *tlTemplates_ = nullptr;
    CasePlanLists *lists_ = nullptr;
    std::vector<Template> templates_;
};
