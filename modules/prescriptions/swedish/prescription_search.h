#pragma once
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/swedish/sil.h"

class PrescribingChecks;
class TemplatePicker;
class TRegItem;

// A drug as one maker sells it, and perhaps one of its packages.
struct ChosenDrug {
    QString drugID, nplID, nplPackID;
};

// Where the prescriber finds a drug: in SIL, or among the templates.
class TZVPrescriptionSearch : public QTabWidget, public DrugSearch {
    Q_OBJECT

public:
    TZVPrescriptionSearch(const SilClient &sil, PrescribingChecks &checks);

    ChosenDrug GetSelected() const;                     // on the page in front; empty for none
    bool CanPrescribe() const;
    void Prescribe() override;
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
    QWidget *MakeTemplatePage();
    QString FocusedDrugID() const override { return GetSelected().drugID; }
    bool ShowsTemplates() const { return currentIndex() == 1; }
    void Search(const QString &interchangeDrugID) override;
    QList<sil::Drug> InterchangeableWith(const QString &drugID) const;
    void FillByDistributedDrugs(const QList<sil::Drug> &drugs);
    void FillByArticles(const QList<sil::Drug> &drugs, const QList<sil::DrugArticle> &articles);
    void cxTreeListExpanding(TZVTreeListRow *row) override;
    void btnSameAtcDrugClick() override;
    void FocusMoved() override;
    void PreviewDrug();
    void PreviewTemplate();

    const SilClient sil_;
    PrescribingChecks &checks_;
    TemplatePicker *templates_;
    TfrmPreViewRich *RichViewTemplate;
    TZVPreViewSlide *PreViewSlideTemplate;
    QTimer TimerNodeChange;
    QHash<QString, bool> recommended_;                  // of the templates' drugs
};
