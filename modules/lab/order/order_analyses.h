#pragma once
#include "modules/lab/lab_catalog.h"
#include "modules/lab/lab_pages.h"

// The analyses of an order, with where they are taken and what they cost. One may stand there twice.
class LabOrderedPage : public QWidget {
    Q_OBJECT

public:
    explicit LabOrderedPage(const LabCatalog &catalog);
    const std::vector<OrderedAnalysis> &Analyses() const { return analyses_; }
    void Show(const std::vector<OrderedAnalysis> &analyses);
    void AddAnalysis(const TAnaCataRec &offered);
    void RemoveAnalysis();                              // the current one

signals:
    void Modified();
    void Gone(const QString &analysis);                 // the last one of that name

private:
    void AddRow(const OrderedAnalysis &analysis);
    void UpdateLocationCode(const TZVTreeListRow *row);
    void ShowCosts();

    const LabCatalog &catalog_;
    TZVTreeList *const cxTlOrderItem = FramedList("cxTlOrderItem");
    QLabel *const lblItemCost, *const lblTotal;
    std::vector<OrderedAnalysis> analyses_;
};

// What the laboratory wants to know for them.
class LabAddInfoPage : public QWidget {
    Q_OBJECT

public:
    explicit LabAddInfoPage(const LabCatalog &catalog);
    const std::vector<TZVAddInfoType> &Rows() const { return rows_; }
    void Show(const std::vector<TZVAddInfoType> &stored);
    // Stored rows do not tell which analyses asked for them, nor what there was to choose from: the catalogue does.
    void TieToCatalog(const std::vector<OrderedAnalysis> &selected);
    void AddInfoTypesForAnalysis(const TAnaCataRec &analysis);
    void RemoveAnalysisFromAddInfo(const QString &analysis);        // a row goes with its last analysis
    bool CheckDates();

signals:
    void Modified();
    void RowsChanged();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void ShowRows();
    void ShowAddInfoDetails();
    void TakeValue(TZVTreeListRow *row);

    const LabCatalog &catalog_;
    TZVTreeList *const StrGrAddInfo = FramedList("StrGrAddInfo");
    QLabel *const lblInfoName, *const lblInfoCode, *const lblInfoUnit, *const lblInfoRange;
    std::vector<TZVAddInfoType> rows_;
};
