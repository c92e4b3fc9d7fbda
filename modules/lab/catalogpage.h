#pragma once
#include "controls/lists/rowmodel.h"
#include "modules/lab/lab_catalog.h"

class TZVHyperLinkLabel;
class TZVPreViewSlide;

// Where analyses are picked from a catalogue: found by name, category and specimen, or taken from the groups.
class LabCatalogPage : public QWidget {
    Q_OBJECT

public:
    LabCatalogPage(const LabCatalog &catalog, bool withInformation);        // a strip that tells about the current analysis or group
    void ShowCatalog();                                 // after it has been read anew
    bool CanAdd() const;
    void Add();                                         // what is chosen, as Enter and a double click do

signals:
    void Picked(const TAnaCataRec &analysis);
    void ChoiceChanged();                               // CanAdd may be another
    void OpenCommand(const QString &text);              // the laboratory's page about an analysis

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Found {
        int place;
        QString analysis, specimen;
    };
    bool IsOnGroups() const { return pgcAnaCat->currentIndex() == 1; }
    void FilterAnalysis();
    void ClearMarks();
    void AddInformation();
    void ShowInformation();

    const LabCatalog &catalog_;
    QTabWidget *const pgcAnaCat = new QTabWidget;
    QLineEdit *const edtFind;
    QComboBox *const cmbSelCategory, *const cmbSelSpeci;
    TZVTreeList *const dbgAnalysis, *const twAnaGroups;
    RowModel<Found> found_;
    TZVPreViewSlide *strip_ = nullptr;
    QLabel *lblCode, *lblCost, *lblDescription;
    TZVHyperLinkLabel *HyperLbl;
    QTimer Timer1;
};
