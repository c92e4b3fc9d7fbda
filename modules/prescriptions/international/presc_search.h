#pragma once
#include "controls/lists/rowmodel.h"
#include "modules/prescriptions/international/presc_record.h"

class TRegItem;
class TZVPreViewSlide;
class TemplatePicker;
class TfrmPreViewRich;

// Finds what to prescribe: an article of a drug register, or drug templates.
class TZVPrescSearch : public QTabWidget {
    Q_OBJECT

public:
    TZVPrescSearch();

    bool ShowsTemplates() const { return currentIndex() == 1; }
    bool CanPrescribe() const;
    void Prescribe();                   // what is chosen on the page in front
    void FocusFirstField();
    void ReloadTemplates();

    void LoadPreviewSettings(TRegItem *node);
    void SavePreviewSettings(TRegItem *node) const;
    void SaveSettings() const;

signals:
    void OnDrugSelected(const PrescArticle &article);
    void OnTemplateSelected(int itemID);
    void OnInfoJump(const QString &address, const QString &caption);
    void SelectionChanged();

private:
    QWidget *MakeSearchPage();
    QWidget *MakeTemplatePage();
    int RegisterID() const { return cbRegister->currentData().toInt(); }
    void cbRegisterChange();
    void Search();
    void FocusMoved();
    void ShowSearchPreview();
    void ShowTemplatePreview();

    QComboBox *cbRegister;
    QLineEdit *SearchText;
    QPushButton *btnSameAtc;
    TZVTreeList *cxTreeList;
    std::unique_ptr<RowModel<PrescArticle>> found_;
    TemplatePicker *templates_;
    TfrmPreViewRich *RichViewSearch, *RichViewTemplate;
    TZVPreViewSlide *PreViewSlide, *PreViewSlideTemplate;
    QTimer TimerNodeChange;
};
