#pragma once
#include "frames/slideframe.h"
#include "framework/ofmodule.h"

class TRichView;
class TZVPatientPropertyData;

// What all modules know of the patient beside his records, on one page. System administrators choose the order for everybody.
class TfrmPatientPropertyOverView : public OfModule<TZVPatientPropertyData, TZVSlideFrame> {
    Q_OBJECT

public:
    explicit TfrmPatientPropertyOverView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    void Print() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void UpdateAllDataRows() override { Refresh(); }
    void UpdateRichView(TModuleID sender) override;

private:
    QStringList GetModuleOrder() const;                 // module names
    void BuildPreview(const QStringList &order);
    void SaveSortOrder();
    void MoveModule(int by);
    void UpdateSortButtons();
    void Jump(int tag, const QString &jumpText);

    TRichView *const RichView1;
    QListWidget *const lstSortedModules;
    QPushButton *const btnMoveUp, *const btnMoveDown, *const btnReload, *const btnSaveSortList;
    bool sortChanged_ = false;                          // since the page was written
};
