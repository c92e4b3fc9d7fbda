#include "modules/economy/cashregister/articlepanel.h"
#include "controls/fields/choicebox.h"
#include "controls/intoview.h"
#include "controls/layout.h"
#include "controls/lists/selectfound.h"
#include "controls/previewslide.h"
#include "controls/richtext/richview.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/dialogs/itemdialogs.h"
#include "modules/economy/session/ecsession.h"

namespace {
enum ArticleColumn { acShortName, acCode, acName, acFee };
enum ItemColumn { icName, icFee };
constexpr int nameWidth = 50, feeWidth = 40;       // grows with the prices; a wider one would be out of sight on a small screen

struct StoredWidth {
    const char *name;
    bool ofItems;
    int column;
};
// The names take the width that is left.
constexpr StoredWidth storedWidths[] = {{"ItemListFeeColWidth", true, icFee}, {"ArticleListShortNameColWidth", false, acShortName},
                                        {"ArticleListArticleCodeColWidth", false, acCode}, {"ArticleListFeeColWidth", false, acFee}};

template<class W> W *Named(const char *name)
{
    auto *const widget = new W;
    widget->setObjectName(name);
    return widget;
}

QList<Column<EcArticle>> ArticleColumns()
{
    return {{"ShortName", EcArticlePanel::tr("ID"), 50, &EcArticle::shortName},
            {"EcArticleCode", EcArticlePanel::tr("Article no"), 55, &EcArticle::ecArticleCode},
            Column<EcArticle>("Name", EcArticlePanel::tr("Article"), nameWidth, &EcArticle::listName).AutoWidth(),
            {"Fee", EcArticlePanel::tr("Fee"), feeWidth, &EcArticle::fee}};
}

bool IsEnter(const QKeyEvent *event)
{
    return event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
}

void SelectSomeRow(TZVTreeList *list)
{
    if (list->GetSelectedRow() < 0)
        list->SelectFirstRow();
}
}

// A digit begins a search for the code, anything else one for the name.
bool EcArticlePanel::Search::Type(const QKeyEvent *event)
{
    const QString text = event->text();
    const bool back = event->key() == Qt::Key_Backspace || text == ",";
    if (event->modifiers() & (Qt::ControlModifier | Qt::AltModifier) || (!back && (text.isEmpty() || !text[0].isPrint() || QString("*+-/").contains(text))))
        return false;
    QString &typed = !code.isEmpty() || (!back && name.isEmpty() && text[0].isDigit()) ? code : name;
    if (back)
        typed.chop(1);
    else
        typed += text;
    return true;
}

bool EcArticlePanel::Search::Accepts(const QString &rowName, const std::optional<QString> &rowCode) const
{
    return (code.isEmpty() || !rowCode || rowCode->trimmed().startsWith(code, Qt::CaseInsensitive)) && rowName.contains(name.trimmed(), Qt::CaseInsensitive);
}

void EcArticlePanel::Search::Show() const
{
    label->setText(IsSet() ? tr("Search: ") + (code.isEmpty() ? name : code) : QString());
}

EcArticlePanel::EcArticlePanel(EcCatalogue &catalogue, TThisEcSession &session, const IXMLEcModuleCommonSettings &settings,
                               const EcRegisterOptions &options, const EcUnitChooser *units)
    : choice(catalogue, session), ComboBoxEcCategory(ui::MakeField<QComboBox>("ComboBoxEcCategory")),
      PanelItemList(Named<QWidget>("PanelItemList")),
      MenuArticleLists(new QMenu(tr("Article list"), this)), catalogue_(catalogue), session_(session), settings_(settings), options_(options),
      units_(units), cxGridArticle(Named<TZVTreeList>("cxGridArticle")), cxGridFavorite(Named<TZVTreeList>("cxGridFavorite")),
      cxGridStructureArticle(Named<TZVTreeList>("cxGridStructureArticle")), cxGridFilter(Named<TZVTreeList>("cxGridFilter")),
      articles_(cxGridArticle, ArticleColumns(), &EcArticle::ecArticleID), favorites_(cxGridFavorite, ArticleColumns(), &EcArticle::ecArticleID),
      structures_(cxGridStructureArticle, {Column<EcStructureArticle>("Name", tr("Name"), 100, &EcStructureArticle::name).AutoWidth()},
                  &EcStructureArticle::ecStructureArticleID),
      items_(cxGridFilter, {Column<EcItem>("Name", tr("Menu item"), nameWidth, &EcItem::ecItemName).AutoWidth(),
                            {"Fee", tr("Fee"), feeWidth, &EcItem::fee}}, &EcItem::ecItemID),
      RichViewPreviewArticle(Named<TRichView>("RichViewPreviewArticle")), RichViewPreviewStructArticle(Named<TRichView>("RichViewPreviewStructArticle")),
      RichViewSelectedItem(Named<TRichView>("RichViewSelectedItem")), ZVPreViewSlideArticle(new TZVPreViewSlide(RichViewPreviewArticle)),
      ZVPreViewSlideStructArticle(new TZVPreViewSlide(RichViewPreviewStructArticle)), ZVPreViewSlideFavoriteArticles(new TZVPreViewSlide(cxGridFavorite)),
      itemListHeader_(new QLabel(tr("Item list for:"))), selectItemsForm_(new TFormSelectArticleItems(this)),
      CheckBoxPrelClaim(ui::MakeField<QCheckBox>("CheckBoxPrelClaim", tr("Preliminary claim"))),
      search_{.label = ui::MakeField<QLabel>("LabelSearch")}, structSearch_{.label = ui::MakeField<QLabel>("LabelSearchStrArt")}
{
    setObjectName("PageControlArticleType");
    addTab(ArticlePage(), tr("&Articles (*)"));
    addTab(StructurePage(), tr("Combine&d articles"));
    MakeFavorites();
    MakeItemList();
    KeepDraggedWidths();
    on(this, &QTabWidget::currentChanged, this, [this](int page) {
        cxGridFilter->setEnabled(page == 0);
        ShowItemStep();
    });
    on(ComboBoxEcCategory, &QComboBox::activated, this, [this] { ApplyCategory(); });
    on(ChoiceBox::Of(ComboBoxEcCategory), &ChoiceBox::Picked, this, [this] { FocusArticleList(); });
    ComboBoxEcCategory->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);       // the fees need the room
    ComboBoxEcCategory->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    ComboBoxEcCategory->installEventFilter(this);
}

QWidget *EcArticlePanel::ArticlePage()
{
    auto *const page = new QWidget;
    QLayout *const top = ui::row(search_.label, ui::stretch(), CheckBoxPrelClaim);
    top->setContentsMargins(8, 2, 8, 2);
    page->setLayout(ui::areas(ZVPreViewSlideFavoriteArticles, top, cxGridArticle, ZVPreViewSlideArticle));
    ZVPreViewSlideArticle->setObjectName("ZVPreViewSlideArticle");
    ZVPreViewSlideArticle->PreViewButton->setToolTip(tr("Show article items"));
    on(ZVPreViewSlideArticle, &TZVPreViewSlide::ChangeState, this, &EcArticlePanel::ShowArticlePreview);
    on(cxGridArticle->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &EcArticlePanel::ShowArticlePreview);
    on(cxGridArticle->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, &EcArticlePanel::ArticleKey);
    on(cxGridArticle->SubTreeList, &TZVCustomcxTreeList::DblClick, this, [this] {
        if (!options_.configureMode)
            Take(articles_, false, true);
    });
    return page;
}

QWidget *EcArticlePanel::StructurePage()
{
    auto *const page = new QWidget;
    QLayout *const top = ui::row(structSearch_.label, ui::stretch());
    top->setContentsMargins(8, 2, 8, 2);
    page->setLayout(ui::areas(top, cxGridStructureArticle, ZVPreViewSlideStructArticle));
    ZVPreViewSlideStructArticle->setObjectName("ZVPreViewSlideStructArticle");
    const TZVCustomcxTreeList *const grid = cxGridStructureArticle->SubTreeList;
    on(ZVPreViewSlideStructArticle, &TZVPreViewSlide::ChangeState, this, &EcArticlePanel::ShowStructurePreview);
    on(grid, &TZVCustomcxTreeList::FocusedNodeChanged, this, &EcArticlePanel::ShowStructurePreview);
    on(grid, &TZVCustomcxTreeList::KeyDown, this, &EcArticlePanel::StructureKey);
    on(grid, &TZVCustomcxTreeList::DblClick, this, [this] {
        if (!options_.configureMode)
            AddCurrentStructure();
    });
    on(grid, &TZVCustomcxTreeList::Enter, this, [this] {
        if (!structSearch_.IsSet())
            return;
        structSearch_.name = structSearch_.code = QString();
        RefreshStructureFilter();
    });
    return page;
}

bool EcArticlePanel::eventFilter(QObject *object, QEvent *event)
{
    if (object == ComboBoxEcCategory && event->type() == QEvent::FocusIn && ComboBoxEcCategory->count() > 1) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason == Qt::TabFocusReason || reason == Qt::ShortcutFocusReason)
            QTimer::singleShot(0, ComboBoxEcCategory, &QComboBox::showPopup);
    }
    if (object == PanelItemList && event->type() == QEvent::Resize)
        ShowSelectedItems();
    return QTabWidget::eventFilter(object, event);
}

void EcArticlePanel::FillArticleLists()
{
    const auto add = [this](const QString &name, const QString &shown, int category) {
        const int index = ComboBoxEcCategory->count(), number = index + 1;
        ComboBoxEcCategory->addItem(QString("%1.%2 Ctrl+%1").arg(QString::number(number), shown), category);
        if (number > 9)
            return;
        QAction *const action = MenuArticleLists->addAction(QString(name).replace('&', "&&"));
        action->setObjectName(QString("ActionArtList%1").arg(number));
        action->setShortcut(QKeySequence(QString("Ctrl+%1").arg(number)));
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        on(action, &QAction::triggered, this, [this, index] {
            if (ComboBoxEcCategory->currentIndex() == index)
                return;
            ComboBoxEcCategory->setCurrentIndex(index);
            ApplyCategory();
            FocusArticleList();
        });
    };
    add(tr("All"), tr("All"), 0);
    for (Recordset rows = catalogue_.categories; !rows.Eof(); rows.Next()) {
        const QString name = rows.Text("Name").trimmed();
        if (const int id = rows.Int("EcCategoryID"); rows.Bool("Active") || id == units_->CurrentEcUnit().ecCategoryID)
            add(name, rows.Bool("Active") ? name : '[' + name + ']', id);
    }
    TZVVarArray stored;
    TZVEconomySettings::Node(session_.ecModuleID).ReadStrings("FavoriteArticleList", stored);
    for (const QVariant &id : stored)
        if (catalogue_.Article(id.toInt()) && !favoriteIDs_.contains(id.toInt()))
            favoriteIDs_ << id.toInt();
}

void EcArticlePanel::ApplyEcUnit()
{
    if (const int index = ComboBoxEcCategory->findData(units_->CurrentEcUnit().ecCategoryID); index >= 0)
        ComboBoxEcCategory->setCurrentIndex(index);
    ApplyCategory(true);
}

void EcArticlePanel::ApplyCategory(bool again)
{
    const int category = ComboBoxEcCategory->currentData().toInt();
    const bool changed = std::exchange(category_, category) != category;
    if (changed) {
        search_.name = search_.code = structSearch_.name = structSearch_.code = QString();
        fixedArticleID_ = 0;
        ResetItemSelection();
    }
    if (changed || again) {
        RefreshArticleFilter();
        RefreshStructureFilter();
        ShowItemStep();
    }
}

void EcArticlePanel::ApplyLayout()
{
    cxGridArticle->GetColumn(acShortName)->SetVisible(settings_.ShowSearcCodeInArticleList());
    cxGridArticle->GetColumn(acCode)->SetVisible(settings_.ShowArticleCodeInArticleList());
    cxGridArticle->GetColumn(acFee)->SetVisible(settings_.ShowFeeInArticleList());
    cxGridArticle->SubTreeList->SetIncSearch(options_.enableIncSearch ? int(acName) : -1);
    AlignFavoriteColumns();
    itemListHeader_->setVisible(settings_.ShowItemList());
    setTabVisible(1, !session_.claimEditMode);
    CheckBoxPrelClaim->setVisible(IsSwePrivate(settings_) && !session_.claimEditMode);
    if (options_.preliminaryClaimAsDefault && !session_.claimEditMode)
        CheckBoxPrelClaim->setChecked(true);
    ShowItemStep();
}

// SetWidth counts in the usual font, and the screen in that of the list.
int EcArticlePanel::UsualWidth(int onScreen) const
{
    return qCeil(onScreen * 6.0 / cxGridArticle->SubTreeList->fontMetrics().averageCharWidth());
}

// Only a width that the user drags is his: the others follow the size of the window.
void EcArticlePanel::KeepDraggedWidths()
{
    for (const StoredWidth &stored : storedWidths) {
        TZVTreeList *const list = stored.ofItems ? cxGridFilter : cxGridArticle;
        QHeaderView *const header = list->SubTreeList->header();
        on(header, &QHeaderView::sectionResized, this, [=, this](int column, int, int width) {
            if (column != stored.column || !header->underMouse() || !(QApplication::mouseButtons() & Qt::LeftButton))
                return;
            const QSignalBlocker quiet(header);
            list->GetColumn(column)->SetWidth(UsualWidth(width));
            TZVEconomySettings::Node(session_.ecModuleID).WriteInteger(stored.name, UsualWidth(width));
        });
    }
}

void EcArticlePanel::LoadSizes(const TZVCustomSettings &node)
{
    for (const StoredWidth &stored : storedWidths)
        if (const int width = node.ReadInteger(stored.name, -1); width >= 0)
            (stored.ofItems ? cxGridFilter : cxGridArticle)->GetColumn(stored.column)->SetWidth(std::clamp(width, 20, 1000));
    favoriteHeight_ = node.ReadInteger("FavoriteSlideHeight", 30);
    ZVPreViewSlideFavoriteArticles->SetAutoHeight(favoriteHeight_, 80);
    ZVPreViewSlideFavoriteArticles->PreViewButton->SetMiniMized(!node.ReadBool("FavoriteArtSlideExpanded", false) || favoriteIDs_.isEmpty());
}

void EcArticlePanel::SaveSizes(const TZVCustomSettings &node) const
{
    const bool expanded = !ZVPreViewSlideFavoriteArticles->PreViewButton->GetMiniMized();
    const double share = double(ZVPreViewSlideFavoriteArticles->height()) / std::max(widget(0)->height(), 1);
    node.WriteInteger("FavoriteSlideHeight", expanded ? qRound(share * 100) : favoriteHeight_);
    node.WriteBool("FavoriteArtSlideExpanded", expanded);
}

void EcArticlePanel::RestoreDefaultSizes()
{
    cxGridFilter->GetColumn(icFee)->SetWidth(feeWidth);
    TZVEconomySettings::Node(session_.ecModuleID).WriteInteger("ItemListFeeColWidth", -1);
}

void EcArticlePanel::TogglePreview()
{
    ZVPreViewSlideArticle->PreViewButton->SetMiniMized(!ZVPreViewSlideArticle->PreViewButton->GetMiniMized());
}

void EcArticlePanel::FocusArticleList()
{
    const bool favorites = !favorites_.Records().empty() && !ZVPreViewSlideFavoriteArticles->PreViewButton->GetMiniMized();
    TZVTreeList *const list = currentIndex() ? cxGridStructureArticle : favorites ? cxGridFavorite : cxGridArticle;
    list->SubTreeList->setFocus();
    ScrollTo(list);             // Enter takes what is selected there
}

bool EcArticlePanel::Offers(const EcArticle &article) const
{
    return (!fixedArticleID_ || article.ecArticleID == fixedArticleID_) && units_->OffersArticle(article.extFilterValue, article.compLevel.value_or(0));
}

void EcArticlePanel::RefreshArticleFilter()
{
    QString EcArticle::*const code = settings_.ShowSearcCodeInArticleList()     ? &EcArticle::shortName
                                     : settings_.ShowArticleCodeInArticleList() ? &EcArticle::ecArticleCode : nullptr;
    const auto hasChosenItems = [this](const EcArticle &article) {
        const auto first = choice.items.cbegin();
        return std::all_of(first, first + std::min(choice.items.size(), article.itemIDs.size()),
                           [&](const TSelectedItem &item) { return article.itemIDs.contains(item.ecItemID); });
    };
    std::vector<EcArticle> listed;
    for (const EcArticle *article : catalogue_.Articles(category_))
        if (search_.Accepts(article->listName, code ? std::optional(article->*code) : std::nullopt) && hasChosenItems(*article) && Offers(*article))
            listed.push_back(*article);
    // Enter takes the current row: when that has gone, it is the best match and not some neighbour.
    const int current = articles_.Current() ? articles_.Current()->ecArticleID : 0;
    articles_.Load(std::move(listed));
    if (!articles_.Current() || articles_.Current()->ecArticleID != current)
        cxGridArticle->SelectFirstRow();
    search_.Show();
    ShowArticlePreview();
    RefreshFavorites();
}

void EcArticlePanel::RefreshStructureFilter()
{
    std::vector<EcStructureArticle> listed = catalogue_.StructureArticles(category_);
    std::erase_if(listed, [this](const EcStructureArticle &one) { return !structSearch_.Accepts(one.name, QString::number(one.ecStructureArticleID)); });
    structures_.Load(std::move(listed));
    SelectSomeRow(cxGridStructureArticle);
    structSearch_.Show();
    ShowStructurePreview();
}

void EcArticlePanel::ResetItemSelection()
{
    choice.Clear();
    fromFavorites_ = false;
    selectMultiple = settings_.SelectMultipleArticlesDefault() && !session_.claimEditMode;
}

void EcArticlePanel::ResetSelectionAndSearch()
{
    search_.name = search_.code = structSearch_.name = structSearch_.code = QString();
    fixedArticleID_ = 0;
    clearNameSearchOnType_ = false;
    ResetItemSelection();
    ApplyCategory(true);
}

void EcArticlePanel::SetNameSearch(const QString &name)
{
    search_.name = name;
    clearNameSearchOnType_ = !name.isEmpty();
    RefreshArticleFilter();
    ShowItemStep();
}

void EcArticlePanel::ClearNameSearchIfMarked()
{
    if (clearNameSearchOnType_ && !search_.name.isEmpty())
        ResetSelectionAndSearch();
}

EcArticlePanel::Added EcArticlePanel::Take(const RowModel<EcArticle> &from, bool collect, bool pay)
{
    if (!from.Current())
        return Refused;
    // A claim has no list of collected lines: its one article is saved at once.
    if (session_.claimEditMode)
        collect = false, pay = true;
    selectMultiple |= collect;
    const bool collecting = selectMultiple;
    if (choice.items.isEmpty())
        fromFavorites_ = &from == &favorites_;
    const Added added = OnAddArticle(EcArticle(*from.Current()), false);
    if (added == Done && pay && !collecting)
        OnRegister(false);
    else if (added == NeedsItems)
        ShowItemSelection();
    return added;
}

EcArticlePanel::Added EcArticlePanel::AddCurrentArticle(bool collect)
{
    return Take(articles_, collect, false);
}

bool EcArticlePanel::AddCurrentStructure()
{
    return structures_.Current() && OnAddStructure(EcStructureArticle(*structures_.Current()));
}

std::function<void()> EcArticlePanel::Collector(const QWidget *control)
{
    if (cxGridArticle->isAncestorOf(control))
        return [this] { AddCurrentArticle(true); };
    if (cxGridStructureArticle->isAncestorOf(control))
        return [this] { AddCurrentStructure(); };
    return {};
}

// True when the key is used up.
bool EcArticlePanel::CommonKey(QKeyEvent *event, TZVTreeList *list, TZVPreViewSlide *preview)
{
    const int key = event->key();
    if (IsEnter(event) && event->isAutoRepeat()) {
        // A key held down would take payment after payment.
    } else if (key == Qt::Key_Asterisk) {
        if (list == cxGridFavorite)
            cxGridArticle->SubTreeList->setFocus();
        else if (list != cxGridFilter && settings_.ShowItemList() && cxGridFilter->isEnabled())
            cxGridFilter->SubTreeList->setFocus();
        else
            FocusArticleList();
    } else if (preview && event->modifiers() & Qt::KeypadModifier && (key == Qt::Key_Plus || key == Qt::Key_Minus)) {
        preview->PreViewButton->SetMiniMized(key == Qt::Key_Minus);
    } else {
        return false;
    }
    event->accept();
    return true;
}

void EcArticlePanel::ArticleKey(QKeyEvent *event)
{
    if (CommonKey(event, cxGridArticle, ZVPreViewSlideArticle) || options_.configureMode)
        return;
    if (IsEnter(event) || event->key() == Qt::Key_Insert) {
        event->accept();
        Take(articles_, !IsEnter(event), IsEnter(event));
        return;
    }
    Search typed = search_;
    if (clearNameSearchOnType_)
        typed.name.clear();
    if (!typed.Type(event))
        return;
    if (options_.enableIncSearch) {             // the list looks for the name by itself
        if (clearNameSearchOnType_)
            SetNameSearch({});
        return;
    }
    event->accept();
    clearNameSearchOnType_ = false;
    search_ = typed;
    RefreshArticleFilter();
    if (!search_.code.isEmpty())
        SelectFound(*cxGridArticle, search_.code, {settings_.ShowSearcCodeInArticleList() ? acShortName : acCode});
    else if (!search_.name.isEmpty())
        SelectFound(*cxGridArticle, search_.name, {acName});
    ShowItemStep();
}

void EcArticlePanel::StructureKey(QKeyEvent *event)
{
    if (CommonKey(event, cxGridStructureArticle, ZVPreViewSlideStructArticle) || options_.configureMode)
        return;
    if (IsEnter(event) || event->key() == Qt::Key_Insert) {
        event->accept();
        if (AddCurrentStructure() && IsEnter(event))
            OnRegister(false);
    } else if (structSearch_.Type(event)) {
        event->accept();
        RefreshStructureFilter();
        if (!structSearch_.name.isEmpty())
            SelectFound(*cxGridStructureArticle, structSearch_.name);
    }
}

void EcArticlePanel::ShowRows(TRichView *view, const QList<QStringList> &rows, const QList<int> &headings)
{
    view->Clear();
    if (rows.isEmpty())
        return;
    const int columns = int(rows.first().size());
    const RichTable table = view->Writer().AddTable(int(rows.size()), columns);
    for (int row = 0; row < rows.size(); ++row)
        for (int column = 0; column < columns; ++column)
            table.Cell(row, column).AddText(rows[row][column], headings.contains(row) ? rtTitle10Bold : rtText, column == columns - 1 ? rpRightAlign : rpDefault);
}

void EcArticlePanel::ShowArticlePreview()
{
    QList<QStringList> rows;
    if (const EcArticle *const article = articles_.Current(); article && !ZVPreViewSlideArticle->PreViewButton->GetMiniMized())
        for (const int id : article->itemIDs)
            if (const EcItem *const item = catalogue_.Item(id))
                rows.append({item->ecItemTypeName, item->ecItemName, MoneyText(item->fee)});
    ShowRows(RichViewPreviewArticle, rows);
}

void EcArticlePanel::ShowStructurePreview()
{
    QList<QStringList> rows;
    QList<int> headings;
    if (const EcStructureArticle *const combined = structures_.Current(); combined && !ZVPreViewSlideStructArticle->PreViewButton->GetMiniMized())
        for (const EcStructureArticle::Line &line : combined->lines) {
            const EcArticle article = catalogue_.Article(line.ecArticleID) ? *catalogue_.Article(line.ecArticleID) : EcArticle();
            headings << int(rows.size());
            rows.append({QString::number(article.ecArticleID), article.name, {}});
            for (const int id : article.itemIDs)
                if (const EcItem *const item = catalogue_.Item(id))
                    rows.append({{}, item->ecItemName, MoneyText(item->fee)});
        }
    ShowRows(RichViewPreviewStructArticle, rows, headings);
}

#include "moc_articlepanel.cpp"
