#pragma once
#include "controls/lists/rowmodel.h"
#include "modules/economy/cashregister/itemchoice.h"
#include "modules/economy/settings/ecsettings.h"

class EcUnitChooser;
class TFormSelectArticleItems;
class TRichView;
class TZVPreViewSlide;

// How the user wants the register to work; the module's settings are folded in.
struct EcRegisterOptions : TZVEconomySettings {
    bool filterItemList = false;
};

// The lists from which the cashier takes what is to be paid: articles, favourites, combined articles, and the items step by step.
class EcArticlePanel : public QTabWidget {
    Q_OBJECT

public:
    EcArticlePanel(EcCatalogue &catalogue, TThisEcSession &session, const IXMLEcModuleCommonSettings &settings, const EcRegisterOptions &options,
                   const EcUnitChooser *units);

    // What the register does with a choice
    enum Added { Refused = -1, NeedsItems, Done };
    std::function<Added(const EcArticle &article, bool keepChoice)> OnAddArticle;
    std::function<bool(const EcStructureArticle &combined)> OnAddStructure;
    std::function<void(bool fromItemChoice)> OnRegister;
    std::function<void()> OnBegin;                      // before an item is chosen: the first one of a payment has the fee of this moment
    std::function<bool()> OnCheckResponsible;           // may items be chosen
    std::function<void()> OnEscape;

    EcItemChoice choice;
    bool selectMultiple = false;                        // articles are collected, and not paid one by one

    // The register gives these their places.
    QComboBox *const ComboBoxEcCategory;
    QWidget *const PanelItemList;
    QMenu *const MenuArticleLists;
    void LendItemList();                                // to its dialog, where the register has no place for it

    void FillArticleLists();                            // once the catalogue is read
    void ApplyEcUnit();
    void ShowCatalogue() { ApplyCategory(true); }       // when it was read again
    void ApplyLayout();
    void LoadSizes(const TZVCustomSettings &node);
    void SaveSizes(const TZVCustomSettings &node) const;
    void RestoreDefaultSizes();
    void TogglePreview();
    void FocusArticleList();

    Added AddCurrentArticle(bool collect);
    bool AddCurrentStructure();
    std::function<void()> Collector(const QWidget *control);        // adds the current row of that list; none when it lists no articles
    void AskForItems(int ecArticleID);                  // the article's own items are chosen, and further steps remain
    void ShowItemSelection();
    void StepBack();
    void ResetSelectionAndSearch();
    void ResetItemSelection();

    bool IsPreliminaryClaim() const { return CheckBoxPrelClaim->isChecked(); }
    QString NameSearch() const { return search_.name; }
    void SetNameSearch(const QString &name);            // the next typed character begins anew
    void ClearNameSearchIfMarked();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Search {
        QString name, code;
        QLabel *label;
        bool IsSet() const { return !name.isEmpty() || !code.isEmpty(); }
        bool Type(const QKeyEvent *event);
        bool Accepts(const QString &rowName, const std::optional<QString> &rowCode) const;
        void Show() const;
    };

    // articlepanel.cpp
    QWidget *ArticlePage();
    QWidget *StructurePage();
    int UsualWidth(int onScreen) const;
    void KeepDraggedWidths();
    void ApplyCategory(bool again = false);
    void RefreshArticleFilter();
    void RefreshStructureFilter();
    bool Offers(const EcArticle &article) const;
    Added Take(const RowModel<EcArticle> &from, bool collect, bool pay);
    bool CommonKey(QKeyEvent *event, TZVTreeList *list, TZVPreViewSlide *preview);
    void ArticleKey(QKeyEvent *event);
    void StructureKey(QKeyEvent *event);
    static void ShowRows(TRichView *view, const QList<QStringList> &rows, const QList<int> &headings = {});     // the last column holds amounts
    void ShowArticlePreview();
    void ShowStructurePreview();

    // itemsteps.cpp
    void MakeItemList();
    int ShowItemStep();
    void ChooseItem();
    void FinishChoice();
    void AddComposedArticle();
    void ShowSelectedItems();

    // favorites.cpp
    void MakeFavorites();
    void RefreshFavorites();
    void DropFavorite(int ecArticleID, const EcArticle *target);
    void DeleteFavorite();
    void StoreFavorites();
    void AlignFavoriteColumns();

    EcCatalogue &catalogue_;
    TThisEcSession &session_;
    const IXMLEcModuleCommonSettings &settings_;
    const EcRegisterOptions &options_;
    const EcUnitChooser *const units_;

    TZVTreeList *const cxGridArticle, *const cxGridFavorite, *const cxGridStructureArticle, *const cxGridFilter;
    RowModel<EcArticle> articles_, favorites_;
    RowModel<EcStructureArticle> structures_;
    RowModel<EcItem> items_;
    TRichView *const RichViewPreviewArticle, *const RichViewPreviewStructArticle, *const RichViewSelectedItem;
    TZVPreViewSlide *const ZVPreViewSlideArticle, *const ZVPreViewSlideStructArticle, *const ZVPreViewSlideFavoriteArticles;
    QLabel *const itemListHeader_;
    TFormSelectArticleItems *const selectItemsForm_;
    QCheckBox *const CheckBoxPrelClaim;
    Search search_, structSearch_;
    QList<int> favoriteIDs_;
    int category_ = -1, fixedArticleID_ = 0, draggedID_ = 0, favoriteHeight_ = 0;
    bool clearNameSearchOnType_ = false, fromFavorites_ = false;
};
