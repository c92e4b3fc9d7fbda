#pragma once
#include "framework/storedposform.h"
#include "modules/measurements/statuscheck/status_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

// The checks by date, or under the values that one item had in them.
class TfrmStatusOverView : public RecordOverview<TZVStatusData> {
    Q_OBJECT

public:
    explicit TfrmStatusOverView(QWidget *parent);

    void InitFrame() override;
    void Print() override;

protected:
    void Fill() override;
    void UpdateButtons() override;

private:
    void FillItemFilter();
    std::vector<StatusCheck> Grouped();

    QCheckBox *const chkItemFilter, *const chkShowNoValue;
    QComboBox *const cmbTemplates;
    TZVTreeList *const tlItemFilter;
    bool isGrouped_ = false;            // "Update" has asked for it
};

class TfrmStatusView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmStatusView(QWidget *parent) : RecordView(parent, tr("View status check")) { helpContext = 20001; }
    void Print() override;
};

// The newest check of one template.
class TfrmStatusMini1 : public RecordMini<TZVStatusData> {
    Q_OBJECT

public:
    explicit TfrmStatusMini1(QWidget *parent) : RecordMini(parent, tr("Status check")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TfrmStatusCheck_MiniDia : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmStatusCheck_MiniDia(QWidget *owner);
    StatusMiniParams Chosen() const;

private:
    QComboBox *const cmbCaseBook, *const cmbTemplate;
};
