#pragma once
#include "modules/prescriptions/templatepicker.h"

class TfrmPreViewRich;
class TRegItem;
class TZVPreViewSlide;

// Where the prescriber finds a drug: in a register or a drug service and, in most countries, among the templates. A country places the
// fields, gives the list its columns and asks its source.
class DrugSearch : public QTabWidget {
    Q_OBJECT

public:
    bool CanPrescribe() const;
    void Prescribe();                                   // what is chosen on the page in front
    void FocusFirstField();
    void ReloadTemplates() { templates->ReloadTemplates(); }
    void LoadLocalSettings(TRegItem *node);
    void SaveLocalSettings(TRegItem *node) const;
    template<class S> void SaveTemplateChoice(S &settings) const
    {
        settings.showTemplateGroups = templates->ShowsGroups();
        if (templates->ChosenList() >= 0)
            settings.selectedTemplateList = templates->ChosenList();
    }

signals:
    void TemplateChosen(int itemID);
    void SelectionChanged();

protected:
    struct Names {
        const char *text, *search, *atc, *sameAtc, *strip;
    };
    DrugSearch(const Names &names, const QString &sameAtcCaption, int shortestSearch);

    // In the constructor
    void AddSearchPage(const QString &caption, QLayout *fields);
    void AddTemplatePage(TemplatePicker *picker);       // whose sixth column is the ATC code

    bool ShowsTemplates() const { return currentIndex() == 1; }
    static bool IsAtcCode(const QString &text);
    void Search();                                      // for the text
    void Fill(const std::function<void()> &find);

    virtual void Find(const QString &text) = 0;         // and list it
    virtual void PrescribeDrug() = 0;                   // the focused one
    virtual QString FocusedAtcCode() const = 0;
    virtual void ShowPreview() = 0;                     // of the focused drug
    virtual QWidget *FirstField() const;
    virtual void FocusMoved();

    QLineEdit *const SearchText;
    QPushButton *const btnSearch, *const btnAtc, *const btnSameAtc;
    TZVTreeList *const cxTreeList;
    TfrmPreViewRich *const RichViewSearch;
    TemplatePicker *templates = nullptr;

private:
    TZVPreViewSlide *MakeStrip(const char *name, TfrmPreViewRich *preview);
    void ShowTemplatePreview();

    const int shortestSearch_;
    TZVPreViewSlide *const PreViewSlideSearch;
    TfrmPreViewRich *RichViewTemplate = nullptr;
    TZVPreViewSlide *PreViewSlideTemplate = nullptr;
    QTimer TimerNodeChange;
};

// A search in a national drug service. Below each drug stand its packages, and many can be exchanged for others.
class DrugServiceSearch : public DrugSearch {
    Q_OBJECT

public:
    virtual QString FocusedDrugID() const = 0;

protected:
    enum FindBy { byName, byNameWithPackages, byAtcCode, byAlternative };
    DrugServiceSearch(const QString &caption, const char *stripName, int shortestSearch, bool showsArticles, int makerColumn);

    virtual void FindDrugs(FindBy by, const QString &key) = 0;          // the key ends with "%" where more may follow; an alternative: to that drug
    virtual bool HasAlternatives() const = 0;           // the focused one
    virtual void cxTreeListExpanding(TZVTreeListRow *row) = 0;
    void FocusMoved() override;

    QAction *miSubstance, *miForm;
    QToolButton *const btnInterCh;

private:
    void Find(const QString &text) override;
    void FindAndSort(FindBy by, const QString &key);

    QCheckBox *const cbSearchArticle;
    const int makerColumn_;                             // of the list: in its place the packages have their size
};
