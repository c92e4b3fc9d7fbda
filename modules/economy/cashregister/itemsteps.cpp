// The choice of an article by its items, one type after the other.
#include "controls/layout.h"
#include "controls/richtext/richview.h"
#include "modules/economy/cashregister/articlepanel.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/dialogs/itemdialogs.h"

void EcArticlePanel::MakeItemList()
{
    itemListHeader_->setMargin(6);
    itemListHeader_->setWordWrap(true);
    RichViewSelectedItem->setFocusPolicy(Qt::NoFocus);
    RichViewSelectedItem->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichViewSelectedItem->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichViewSelectedItem->Document().setDocumentMargin(2);
    PanelItemList->setLayout(ui::areas(itemListHeader_, cxGridFilter, RichViewSelectedItem));
    PanelItemList->installEventFilter(this);
    LendItemList();
    TZVCustomcxTreeList *const grid = cxGridFilter->SubTreeList;
    grid->SetIncSearch(0);
    on(grid, &TZVCustomcxTreeList::DblClick, this, &EcArticlePanel::ChooseItem);
    on(grid, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *event) {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
            event->accept();
            if (!event->isAutoRepeat())
                ChooseItem();
        } else if (event->key() == Qt::Key_Backspace || event->text() == ",") {
            event->accept();
            StepBack();
        } else if (settings_.ShowItemList()) {
            CommonKey(event, cxGridFilter, nullptr);
        }
    });
}

void EcArticlePanel::LendItemList()
{
    selectItemsForm_->ClientPanel->addWidget(PanelItemList);
}

// Answers how many items the step offers.
int EcArticlePanel::ShowItemStep()
{
    const int step = choice.NextStep();
    std::vector<EcItem> offered;
    if (step < catalogue_.steps.size() && currentIndex() == 0) {
        // An article that leaves this step open can have any of its items.
        const EcArticle *const current = fixedArticleID_ ? catalogue_.Article(fixedArticleID_) : articles_.Current();
        const bool any = !options_.filterItemList || (current && (fixedArticleID_ || !current->itemIDs.isEmpty()) && current->itemIDs.size() <= step);
        QSet<int> possible;
        if (!any)
            for (const EcArticle &article : articles_.Records())
                for (const int id : article.itemIDs)
                    possible.insert(id);
        const TEcItemTypeNameInfo &type = catalogue_.steps[step];
        for (const EcItem &item : catalogue_.items)
            if (item.ecItemTypeID == type.ecItemTypeID && (any ? item.active : possible.contains(item.ecItemID)))
                offered.push_back(item);
        cxGridFilter->GetColumn(0)->SetCaption(type.name);
        selectItemsForm_->setWindowTitle(tr("Select") + ' ' + type.name);
    }
    items_.Load(std::move(offered));
    cxGridFilter->SelectFirstRow();
    ShowSelectedItems();
    return int(items_.Records().size());
}

void EcArticlePanel::ShowSelectedItems()
{
    QList<QStringList> rows;
    QStringList fees, lines;
    for (const TSelectedItem &item : std::as_const(choice.items)) {
        QStringList names{GetSelectedItemDisplayName(item)};
        Amount fee = item.fee;
        for (const TSelectedItem &sub : std::as_const(choice.subItems))
            if (sub.parentEcItemID == item.ecItemID) {
                names << GetSelectedItemDisplayName(sub);
                fee += sub.fee;
            }
        fees << MoneyText(fee);
        rows.append({names.mid(names.size() > 1).join(", "), fees.last()});
        if (!settings_.ShowItemList())
            rows.last().prepend(item.ecItemTypeName);
        lines << rows.last();
    }
    const auto below = [this](const QStringList &texts) {
        RichViewSelectedItem->Clear();
        RichViewSelectedItem->Writer().AddText(texts.join('\n'), rtText, rpRightAlign);
    };
    RichViewSelectedItem->setWordWrapMode(QTextOption::WordWrap);
    below(fees);
    RichViewSelectedItem->setMinimumWidth(RichViewSelectedItem->Document().SizeFor(0).width());
    const int width = std::max(PanelItemList->width(), RichViewSelectedItem->minimumWidth());
    ShowRows(RichViewSelectedItem, rows);
    if (RichViewSelectedItem->Document().SizeFor(width).width() > width) {      // each fee goes below its item, or it would be cut
        RichViewSelectedItem->setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        below(lines);
    }
    RichViewSelectedItem->setVisible(!rows.isEmpty());
    RichViewSelectedItem->setFixedHeight(RichViewSelectedItem->HeightFor(width));
}

void EcArticlePanel::AskForItems(int ecArticleID)
{
    fixedArticleID_ = ecArticleID;
    RefreshArticleFilter();
    ShowItemStep();
    cxGridFilter->SubTreeList->setFocus();
}

void EcArticlePanel::ShowItemSelection()
{
    if (settings_.ShowItemList() || selectItemsForm_->isVisible())
        return;
    setCurrentIndex(0);
    ShowItemStep();
    cxGridFilter->SubTreeList->setFocus();
    if (selectItemsForm_->ShowModal() == mrCancel)
        ResetSelectionAndSearch();
}

void EcArticlePanel::StepBack()
{
    if (choice.items.isEmpty())
        return;
    if (choice.items.size() == 1)
        return OnEscape();
    choice.RemoveLast();
    RefreshArticleFilter();
    ShowItemStep();
}

void EcArticlePanel::ChooseItem()
{
    if (!items_.Current())
        return;
    const int chosen = items_.Current()->ecItemID;
    OnBegin();
    if (!items_.Select(chosen) || !OnCheckResponsible())
        return;
    int offered = 1;
    while (offered == 1) {
        if (!choice.AddSelectedItem(*items_.Current(), units_->CurrentEcUnit().compUnitPrice)) {
            if (choice.items.isEmpty())
                OnEscape();
            return;
        }
        RefreshArticleFilter();
        cxGridArticle->SelectFirstRow();
        if (articles_.Records().empty() && !fromFavorites_ && !settings_.AddingArtDuringRegistration() && !options_.configureMode)
            return StepBack();
        offered = ShowItemStep();
    }
    if (!offered)
        FinishChoice();
}

void EcArticlePanel::FinishChoice()
{
    const size_t left = articles_.Records().size();
    if (!fromFavorites_ && left == 0)
        return AddComposedArticle();
    if (!fromFavorites_ && options_.configureMode)
        return;
    if (selectItemsForm_->isVisible())
        selectItemsForm_->done(mrOk);
    const EcArticle *const article = fromFavorites_ ? favorites_.Current() : left == 1 ? &articles_.Records().front() : nullptr;
    if (!article)
        return cxGridArticle->SubTreeList->setFocus();
    const Added added = OnAddArticle(EcArticle(*article), true);
    if (added == Done && !selectMultiple)
        OnRegister(true);
    else if (added == Done)
        ResetSelectionAndSearch();
    else if (added == Refused)
        settings_.ShowItemList() ? StepBack() : ResetSelectionAndSearch();
}

void EcArticlePanel::AddComposedArticle()
{
    if (catalogue_.ArticleOfItems(choice.items))        // it exists, but not in this list
        return StepBack();
    const int id = choice.ComposeArticleFromItems(options_.saveArtWithOutQ, units_->CurrentEcUnit().ecCategoryID);
    if (!catalogue_.Article(id))
        return OnEscape();
    if (!options_.configureMode && selectItemsForm_->isVisible())
        selectItemsForm_->done(mrOk);
    const Added added = OnAddArticle(EcArticle(*catalogue_.Article(id)), options_.configureMode);
    if (options_.configureMode || added == Refused)
        StepBack();
    else if (added == Done)
        OnRegister(true);
}
