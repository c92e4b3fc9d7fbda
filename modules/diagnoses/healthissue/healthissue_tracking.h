#pragma once
#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "modules/record/recordoverview.h"

// The health issues that the unit keeps track of, whoever's they are. School health follows one school year and school, or one class there.
class TfrmHealthIssueTrackingOverView : public RecordOverview<TZVHealthIssuesData, TrackedHealthIssue> {
    Q_OBJECT

public:
    explicit TfrmHealthIssueTrackingOverView(QWidget *parent);
    void InitFrame() override;
    void Print() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void Fill() override;
    RecordRows LoadRows() override;
    bool IsInCaseBook(const DataRow &) const override { return true; }      // "My work" has none of its own
    void UpdateButtons() override;
    void View() override;

private:
    void LoadClasses();
    void LoadHealthIssues();
    void OpenCaseBook();

    bool isSchool_ = false;
    QComboBox *cboSchoolYear, *cboSchool, *cboClass, *cmbRegister, *cmbHealthIssue;
    QGroupBox *schools_, *issues_;
    QWidget *rdoClass;
    QLabel *lblCount;
};
