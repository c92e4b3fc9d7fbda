#pragma once

class TfrmPreViewRich;
class TZVPreViewSlide;
class TZVTreeList;
class TZVTreeListRow;

TZVPreViewSlide *MakePreviewStrip(const char *name, TfrmPreViewRich *preview, int percent, std::function<void()> stateChanged);
void AskForAtcCode(QLineEdit *searchText);

// The fields of a search in a drug service, for a widget that places them, gives the list its columns and asks the service.
class DrugSearch {
    Q_DECLARE_TR_FUNCTIONS(DrugSearch)

public:
    virtual void Prescribe() = 0;

protected:
    ~DrugSearch() = default;
    QWidget *MakeSearchPage(int shortestSearch, const char *stripName);
    TZVPreViewSlide *MakeStrip(const char *name, TfrmPreViewRich *preview) { return MakePreviewStrip(name, preview, 35, [this] { FocusMoved(); }); }

    virtual QString FocusedDrugID() const = 0;
    virtual void Search(const QString &interchangeDrugID) = 0;          // without one: for the text
    virtual void btnSameAtcDrugClick() = 0;
    virtual void cxTreeListExpanding(TZVTreeListRow *row) = 0;
    virtual void FocusMoved() = 0;

    QLineEdit *SearchTextDrug;
    QCheckBox *cbSearchArticle;
    QPushButton *btnSameAtcDrug;
    QToolButton *btnInterCh;
    QAction *miSubstance, *miForm;
    TZVTreeList *cxTreeList;
    TfrmPreViewRich *RichViewSearch;
    TZVPreViewSlide *PreViewSlideSearch;
};
