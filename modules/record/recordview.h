#pragma once
#include "frames/slideframe.h"
#include "modules/record/recordmodule.h"

class TfrmNotatInfo;

// Shows one record, version by version. A module gives the caption:
//     class TfrmWarningView : public RecordView {
//         Q_OBJECT
//     public:
//         explicit TfrmWarningView(QWidget *parent) : RecordView(parent, tr("View warning")) {}
//     };
class RecordView : public TZVSlideFrame {
    Q_OBJECT

public:
    RecordView(QWidget *parent, const QString &caption, QWidget *ownWorkSpace = nullptr);       // where it then places the preview itself

    void InitFrame() override;
    void Refresh() override;
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void WorkForChanged() override { UpdateButtons(); }
    void UpdateRichView(TModuleID sender) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowSigned(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void DataRowDeleted(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }

protected:
    RecordModuleBase &Module() const { return *static_cast<RecordModuleBase *>(GetDataModule()); }
    virtual void ShowVersion(int version);              // -1: the newest
    virtual void UpdateButtons();
    virtual QString EditParameter() const { return {}; }                // of a module that must be told which editor it is

    TfrmDataRowPreViewRich *const PreView;
    QWidget *const workSpace;
    TfrmNotatInfo *const frmNotatInfo1;

private:
    void Sign();
    void Edit();
};
