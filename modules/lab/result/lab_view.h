#pragma once
#include "frames/slideframe.h"
#include "modules/lab/lab_data.h"

class TViewResult;
class TZVTreeList;
class TfrmNotatInfo;

// An order with all its results, or a result that answers none. One of them is shown at a time.
class TfrmLabView : public OfModule<TZVLabData, TZVSlideFrame> {
    Q_OBJECT

public:
    explicit TfrmLabView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    void Notify(int message, TModuleID sender, int value) override;
    void UpdateRichView(TModuleID sender) override;
    void WorkForChanged() override { UpdateToolBar(); }
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    QString GetViewName() const override { return "LabView"; }

private:
    struct Entry {
        RecordRows rows;                                // of a result only the head
        std::unique_ptr<QWidget> shown;
        TViewResult *result = nullptr;                  // the same, unless it is the order

        DataRowID ID() const { return rows.Get<DataRowID>("DataRowID"); }
    };

    void Load();
    DataRowID OrderOf(DataRowID id);
    void ShowEntry(int place, DataRowID id, bool isOrder, int version = -1);
    void ApplyFocused();
    void UpdateToolBar();
    const Entry *Focused() const;
    DataRowID FocusedID() const { return Focused() ? Focused()->ID() : DataRowID(); }

    void Sign();
    void Edit(const QString &parameters);
    void NewResult(const QString &parameters);
    void Link();
    void RemoveFromWatch();

    TZVTreeList *const cxTLViews;
    TfrmNotatInfo *const frmNotatInfo1;
    QVBoxLayout *const shown_;
    std::vector<Entry> entries_;                        // as in the list
};
