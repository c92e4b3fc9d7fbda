#pragma once
#include "frames/reloader.h"
#include "frames/slideframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

class TPlannerPatientOverViewFrame;

// "Appointments" in a casebook.
class TfrmplannerPatientOverview : public OfModule<TZVplannerData, TZVSlideFrame> {
    Q_OBJECT

public:
    explicit TfrmplannerPatientOverview(QWidget *parent);

    TPlannerPatientOverViewFrame *const List;

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Refresh() override;
    void Print() override;
    QString GetViewName() const override { return "Pat_Ov"; }
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void Notify(int message, TModuleID sender, int value) override { reloader_.Notify(message, sender); }
    void UpdateRichView(TModuleID sender) override;
    void WorkForChanged() override { UpdateToolBar(); }
    void TogglePreView() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void ClipboardCopy() override;
    void FillTransferData(const Exchange &document) override;

private:
    void UpdateToolBar();
    void OpenView();
    void PrintCard();
    void Edit();
    void Cancel();

    QRadioButton *const rdoDateASC, *const rdoDateDESC;
    QCheckBox *const chkCurrentUnit;
    Reloader reloader_{this, Events(), [this] { Refresh(); }};
};
