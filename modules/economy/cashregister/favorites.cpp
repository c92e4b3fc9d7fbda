// The articles that a user keeps above the list, in an order of his own.
#include "controls/previewslide.h"
#include "core/base/msgdialogs.h"
#include "modules/economy/cashregister/articlepanel.h"
#include "modules/economy/session/ecsession.h"

void EcArticlePanel::MakeFavorites()
{
    ZVPreViewSlideFavoriteArticles->setObjectName("ZVPreViewSlideFavoriteArticles");
    ZVPreViewSlideFavoriteArticles->setWindowTitle(tr("Favorites"));
    ZVPreViewSlideFavoriteArticles->PreViewButton->setToolTip(tr("Show favorites"));
    ZVPreViewSlideFavoriteArticles->PreViewButton->setAccessibleName(tr("Show favorites"));
    TZVCustomcxTreeList *const grid = cxGridFavorite->SubTreeList;
    grid->setHeaderHidden(true);
    grid->SetDragMode(true, true);
    cxGridArticle->SubTreeList->SetDragMode(true, false);
    on(cxGridArticle->SubTreeList->header(), &QHeaderView::sectionResized, this, &EcArticlePanel::AlignFavoriteColumns);

    for (const auto &[list, rows] : {std::pair(cxGridArticle, &articles_), std::pair(cxGridFavorite, &favorites_)})
        on(list->SubTreeList, &TZVCustomcxTreeList::StartDrag, this, [this, rows](bool &allow) {
            draggedID_ = rows->Current() ? rows->Current()->ecArticleID : 0;
            allow = draggedID_;
        });
    on(grid, &TZVCustomcxTreeList::DragOver, this, [this](QDropEvent *event, TZVTreeListRow *target, bool &accept) {
        accept = event->source() == cxGridArticle->SubTreeList || event->source() == cxGridFavorite->SubTreeList;
        if (accept && target)
            cxGridFavorite->SetSelectedRow(target->GetIndex());
    });
    on(grid, &TZVCustomcxTreeList::DragDrop, this, [this](QDropEvent *, TZVTreeListRow *target) {
        if (draggedID_)
            DropFavorite(std::exchange(draggedID_, 0), favorites_.Get(target));
    });
    on(grid, &TZVCustomcxTreeList::DblClick, this, [this] { Take(favorites_, false, true); });
    on(grid, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *event) {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (CommonKey(event, cxGridFavorite, nullptr))
            return;
        if (enter || event->key() == Qt::Key_Insert) {
            event->accept();
            Take(favorites_, !enter, enter);
        } else if (event->key() == Qt::Key_Delete) {
            event->accept();
            DeleteFavorite();
        }
    });
}

void EcArticlePanel::RefreshFavorites()
{
    std::vector<EcArticle> listed;
    for (const int id : std::as_const(favoriteIDs_))
        if (const EcArticle *const article = catalogue_.Article(id); article && Offers(*article))
            listed.push_back(*article);
    favorites_.Load(std::move(listed));
    if (!favorites_.Current())
        cxGridFavorite->SelectFirstRow();
}

// Without a target it comes last.
void EcArticlePanel::DropFavorite(int ecArticleID, const EcArticle *target)
{
    const qsizetype place = target ? favoriteIDs_.indexOf(target->ecArticleID) : favoriteIDs_.size();
    favoriteIDs_.removeOne(ecArticleID);
    favoriteIDs_.insert(std::min(place, favoriteIDs_.size()), ecArticleID);
    StoreFavorites();
    favorites_.Select(ecArticleID);
}

void EcArticlePanel::DeleteFavorite()
{
    if (!favorites_.Current())
        return;
    const int id = favorites_.Current()->ecArticleID;
    if (MessageDlgCaption(tr("Delete from favorite articles"), tr("Do you want to delete selected article from favorites?"), mtConfirmation,
                          mbOK | mbCancel, {}, mbOK) != mrOk)
        return;
    favoriteIDs_.removeOne(id);
    StoreFavorites();
    FocusArticleList();
}

// At once: the register may be open in another casebook too, which would otherwise write its older list when it is closed.
void EcArticlePanel::StoreFavorites()
{
    TZVEconomySettings::Node(session_.ecModuleID).WriteStrings("FavoriteArticleList", TZVVarArray(favoriteIDs_.begin(), favoriteIDs_.end()));
    RefreshFavorites();
}

void EcArticlePanel::AlignFavoriteColumns()
{
    for (int i = 0; i < cxGridArticle->GetColCount(); ++i) {
        const TZVTreeListColumn &column = *cxGridArticle->GetColumn(i);
        cxGridFavorite->GetColumn(i)->SetVisible(column.GetVisible());
        if (column.GetVisible() && favorites_.Columns()[i].name != "Name")      // that one takes the rest in both
            cxGridFavorite->GetColumn(i)->SetWidth(UsualWidth(column.GetWidth()));
    }
    cxGridFavorite->FitColumns();
}
