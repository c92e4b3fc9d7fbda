#pragma once
#include "modules/prescriptions/swedish/sil.h"

class PrescribingChecks;
class TemplatePicker;
class TfrmPreViewRich;
class TRegItem;
class TZVPreViewSlide;
class TZVTreeList;
class TZVTreeListRow;

// A drug as one maker sells it, and perhaps one of its packages.
struct ChosenDrug {
    QString drugID, nplID, nplPackID;
};

// Where the prescriber finds a drug: in SIL, or among the templates.
class TZVPrescriptionSearch : public QTabWidget {
    Q_OBJECT

public:
    TZVPrescriptionSearch(const SilClient &sil, PrescribingChecks &checks);

    ChosenDrug GetSelected() const;                     // on the page in front; empty for none
    bool CanPrescribe() const;
    void Prescribe();
    void FocusFirstField();
    void ReloadTemplates();
    void LoadLocalSettings(TRegItem *node);
    void SaveLocalSettings(TRegItem *node) const;
    void SaveSearchSettings() const;

signals:
    void DrugChosen(const ChosenDrug &drug);
    void TemplateChosen(int itemID);
    void SelectionChanged();

private:
    QWidget *MakeSearchPage();
    QWidget *MakeTemplatePage();
    TZVPreViewSlide *MakeStrip(const char *name, TfrmPreViewRich *preview);
    bool ShowsTemplates() const { return currentIndex() == 1; }
    void Search(const QString &interchangeDrugID = {});
    QList<sil::Drug> InterchangeableWith(const QString &drugID) const;
    void FillByDistributedDrugs(const QList<sil::Drug> &drugs);
    void FillByArticles(const QList<sil::Drug> &drugs, const QList<sil::DrugArticle> &articles);
    void cxTreeListExpanding(TZVTreeListRow *row);
    void btnAtcDrugClick();
    void btnSameAtcDrugClick();
    void FocusMoved();
    void PreviewDrug();
    void PreviewTemplate();

    const SilClient sil_;
    PrescribingChecks &checks_;
    QLineEdit *SearchTextDrug;
    QCheckBox *cbSearchArticle;
    QPushButton *btnSameAtcDrug;
    QToolButton *btnInterCh;
    QAction *miSubstance, *miForm;
    TZVTreeList *cxTreeList;
    TemplatePicker *templates_;
    TfrmPreViewRich *RichViewSearch, *RichViewTemplate;
    TZVPreViewSlide *PreViewSlideSearch, *PreViewSlideTemplate;
    QTimer TimerNodeChange;
    QHash<QString, bool> recommended_;                  // of the templates' drugs
};
