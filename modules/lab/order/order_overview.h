#pragma once
#include "framework/storedposform.h"
#include "modules/lab/lab_data.h"
#include "modules/record/recordoverview.h"

struct ListedLabOrder : DataRow {
    QString addressName, priority, comment;
    int resultCount = 0;

    static constexpr auto Fields()
    {
        using O = ListedLabOrder;
        return std::tuple{Field{"AddressName", &O::addressName}, Field{"Priority", &O::priority}, Field{"Comment", &O::comment},
                          Field{"ResultCount", &O::resultCount}};
    }
};

class TfrmLabOrderOverView : public RecordOverview<TZVLabData, ListedLabOrder> {
    Q_OBJECT

public:
    explicit TfrmLabOrderOverView(QWidget *parent);
    void Print() override;
};

// Asks which of the patient's orders a result answers.
class TZVOrderLinc : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVOrderLinc(QWidget *owner, TZVLabData &lab);
    DataRowID SelectedOrderID{-1};                      // after OK with a row

private:
    void UpdatePreview();

    TZVLabData &lab_;
    TZVTreeList *const TreeList = new TZVTreeList;
    TfrmDataRowPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    RowModel<ListedLabOrder> orders_;
};
