#pragma once
#include "modules/measurements/statuscheck/status_data.h"
#include "modules/record/recordedit.h"

class ChoiceBox;

// The grid shows the rows below the record, and each edited cell is written there at once.
class TfrmStatusEdit1 : public RecordEdit<TZVStatusData> {
    Q_OBJECT

public:
    explicit TfrmStatusEdit1(QWidget *parent);
    void InitFrame() override;

protected:
    void Prepare(RecordRows &opened) override;
    void ShowRecord() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    struct Rule {
        QString standard, remark;       // names of values
    };
    Recordset LoadTemplate(TermID form);
    void ChooseTemplate();
    void SetDefaultValues();
    void CellEdited(TZVTreeListRow &row, int column, const QString &before);
    void StoreItem(const TZVTreeListRow &row);

    ChoiceBox *const cmbTemplateList;
    TZVTreeList *const StatusGrid;
    QAction *const btnDefault;
    std::map<TermID, Rule> rules_;
};
