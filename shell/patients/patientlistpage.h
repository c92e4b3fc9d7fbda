#pragma once
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "framework/customsettings.h"
#include "framework/usersettings.h"
#include "shell/patients/getpatientframe.h"

class TfrmPreViewRich;
class TZVPreViewSlide;

// A page with a list, and below it the preview of the patient in the focused row. The module's settings keep what was chosen last.
class PatientListPage : public TZVGetPatientFrame {
    Q_OBJECT

public:
    bool IsSelectionValid() const override { return bool(GetPatientIDs().value(0)); }
    void Activate() override;
    void EnterPage() override { TreeList->SubTreeList->setFocus(); }
    void Deactivate() override;
    void ShowPreview() override;

protected:
    PatientListPage(QWidget *parent, TModuleID module);
    void Leave();                       // in the destructor of each page
    void SetForm(const ui::Item &search, const QString &listCaption);

    virtual PatientID Focused() const = 0;              // -1: nobody
    virtual void Restore(const TZVCustomSettings &settings) = 0;        // when the page is first shown
    virtual void Store(const TZVCustomSettings &settings) const = 0;
    void TakeFocused();

    TZVTreeList *const TreeList;

private:
    void WriteSettings(TRegItem *node) const;
    void UpdatePreview();

    const TModuleID module_;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QTimer TimerNodeChange;
    ShownSettings settings_;
};
