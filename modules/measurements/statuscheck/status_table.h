#pragma once
#include "modules/measurements/overtime.h"
#include "modules/measurements/statuscheck/status_data.h"

// How each item has developed: a row for each item of the ticked templates, a column for each day or each check.
class TfrmStatusTable : public OfModule<TZVStatusData, OverTimeFrame> {
    Q_OBJECT

public:
    explicit TfrmStatusTable(QWidget *parent);

    void Print() override;
    QString GetViewName() const override { return "Table"; }

protected:
    void FillTemplateList(const QList<int> &prechosen) override;
    ValueTable BuildTable() override;
    void UpdateToolBar() override;
    QWidget *MakePreview(const ValueTable::Value &value) override;

private:
    void CheckDates(QWidget *left, const QString &message);

    QComboBox *const cmbView;
    std::vector<StatusValue> values_;
    bool isTelling_ = false;
};

class TZVStatusSettingsFrame : public OverTimeSettingsFrame {
    Q_OBJECT

public:
    explicit TZVStatusSettingsFrame(QWidget *parent);

protected:
    Recordset GetCaseBooks() override;
    void AddTemplates(CaseBookID caseBook, const QList<int> &prechosen) override;
};
