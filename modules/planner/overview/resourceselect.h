#pragma once
#include "framework/storedposform.h"
#include "modules/planner/data/unitscache.h"

// Picks users and rooms from the units that have a book. The owner fills the units and what each has to offer.
class TFrmZvResourceSelect : public QWidget {
    Q_OBJECT

public:
    explicit TFrmZvResourceSelect(QWidget *parent = nullptr, Qt::Orientation lists = Qt::Horizontal);

    bool oneUnitOnly = false;           // the first choice locks the unit
    bool multiSelect = true;
    bool selectOnClick = false;
    UnitID selectedUnitID{-1};
    std::function<void(QComboBox *combo)> OnFillUnits;                  // data: the number of the unit
    std::function<void(TFrmZvResourceSelect *select)> OnUnitSelected;   // calls ClearAvailable and AddAvailableResource

    void SetShowChecks(bool show);      // boxes in place of the second list
    void SetShowUnits(bool show);
    void Start();                       // when options and handlers are set

    void ClearAvailable();
    void AddAvailableResource(const TzvPlannerResource *resource, bool clearFirst = false);
    void SelectResource(const TzvPlannerResource *resource);            // these three signal nothing
    void UnselectResource(const TzvPlannerResource *resource);
    void ClearAll();
    bool IsSelected(const TzvPlannerResource *resource) const { return selected_.contains(resource); }
    const QList<const TzvPlannerResource *> &SelectedResources() const { return selected_; }

signals:
    void OnResourceSelected(const TzvPlannerResource *resource);
    void OnResourceUnselected(const TzvPlannerResource *resource);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void UnitChosen();
    void Choose(const TzvPlannerResource *resource, bool chosen);
    void SelectHighlighted();
    void UnselectHighlighted();
    void ShowChoices();
    void UpdateButtons();

    QComboBox *const cmbUnits;
    QListWidget *const cxLstAvailResources, *const lstSelectedResources;
    QPushButton *const btnSelect, *const btnUnselect, *const btnUnselectAll;
    QWidget *const pnlUnits, *const pnlSelected;
    QList<const TzvPlannerResource *> available_, selected_;
    bool showChecks_ = false, boxClicked_ = false;
};

// "Appointment participants"
class TfrmSelectResources : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSelectResources(QWidget *owner);

    TFrmZvResourceSelect *const Frame;      // started when the dialog shows
    void SetOKEnabled(bool enabled) { OKButton()->setEnabled(enabled); }

private:
    void showEvent(QShowEvent *event) override;
};
