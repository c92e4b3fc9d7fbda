#include "framework/settingsdialog.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "framework/module.h"

namespace {
enum { PageRole = Qt::UserRole, SubPageRole };

void AddItems(QTreeWidgetItem *parent, const TRegItem &item)
{
    const QVariant value = item.Value();
    const QString text = value.typeId() == QMetaType::QByteArray ? TfrmSettings::tr("%n byte(s)", nullptr, int(value.toByteArray().size())) : value.toString();
    auto *node = new QTreeWidgetItem(parent, {item.Name(), text});
    for (int i = 0; i < item.Count(); ++i)
        AddItems(node, *item.GetChild(i));
}
}

TfrmSettings::TfrmSettings(QWidget *owner)
    : TZVStoredPosForm(owner, "frmSettings"), tree_(new QTreeWidget), lblTitle_(ui::title({})), stack_(new QStackedWidget)
{
    setWindowTitle(tr("Settings"));
    tree_->setObjectName("treeSettings");
    tree_->setHeaderHidden(true);
    auto *split = new QSplitter;
    auto *right = new QWidget;
    lblTitle_->setIndent(style()->pixelMetric(QStyle::PM_LayoutLeftMargin));       // as the text of the page below
    right->setLayout(ui::areas(lblTitle_, stack_));
    split->addWidget(tree_);
    split->addWidget(right);
    split->setStretchFactor(1, 1);
    split->setSizes({230, 650});
    split->setChildrenCollapsible(false);
    const auto help = [this] {
        if (TZVSettingsFrame *page = CurrentPage())
            page->ShowHelp();
    };
    setLayout(ui::column(split, ButtonRow({.onHelp = help, .helpCaption = tr("&Help")})));
    resize(1000, 640);

    on(tree_, &QTreeWidget::currentItemChanged, this, &TfrmSettings::ShowCurrent);
    TypedField::KeepRow(tree_, stack_);
}

void TfrmSettings::AddPage(TZVSettingsFrame *page)
{
    Insert(programPages_++, page);
}

void TfrmSettings::AddModulePage(TZVSettingsFrame *page)
{
    Insert(int(pages_.size()), page);
}

void TfrmSettings::AddModulePages(QList<TZVdaModule *> modules, const QString &parameters)
{
    std::ranges::stable_sort(modules, QCollator(), [](const TZVdaModule *module) { return module->GetCaption(); });
    TZVModuleParamCommand param;
    if (!parameters.isEmpty())
        param.SetParamText(parameters);
    for (TZVdaModule *module : modules) {
        if (!(module->GetModuleFlags() & mfSettings) || module->GetModuleID() == miNone)
            continue;
        guarded(module, [&] {           // when a module fails, the others still get their pages
            QWidget *frame = module->CreateModuleFrame(this, TZVOpenModuleCommand(module->GetModuleID(), mcSettings, param));
            auto *page = qobject_cast<TZVSettingsFrame *>(frame);
            if (!page) {
                delete frame;
                return;
            }
            if (page->windowTitle().isEmpty())
                page->setWindowTitle(module->GetCaption());
            AddModulePage(page);
        });
    }
}

void TfrmSettings::Insert(int index, TZVSettingsFrame *page)
{
    pages_.insert(index, page);
    stack_->addWidget(page);
    const auto makeItem = [&](const QString &caption, int subPage) {
        auto *item = new QTreeWidgetItem({caption});
        item->setData(0, PageRole, QVariant::fromValue<QObject *>(page));
        item->setData(0, SubPageRole, subPage);
        return item;
    };
    QTreeWidgetItem *item = makeItem(page->windowTitle(), 0);
    item->setIcon(0, page->GetImage());
    tree_->insertTopLevelItem(index, item);
    for (int i = 0; page->subPages > 1 && i < page->subPages; ++i)
        item->addChild(makeItem(page->GetPageCaption(i), i));
}

TZVSettingsFrame *TfrmSettings::CurrentPage() const
{
    const QTreeWidgetItem *item = tree_->currentItem();
    return item ? qobject_cast<TZVSettingsFrame *>(item->data(0, PageRole).value<QObject *>()) : nullptr;
}

void TfrmSettings::ShowCurrent()
{
    TZVSettingsFrame *page = CurrentPage();
    if (!page)
        return;
    const QTreeWidgetItem *item = tree_->currentItem();
    lblTitle_->setText(item->text(0));
    stack_->setCurrentWidget(page);
    page->LoadSettings();
    page->ShowPage(item->data(0, SubPageRole).toInt());
}

void TfrmSettings::Select(TZVSettingsFrame *page)
{
    const int index = int(pages_.indexOf(page));
    QTreeWidgetItem *item = tree_->topLevelItem(qMax(0, index));
    if (CurrentPage() != page || !page)
        tree_->setCurrentItem(item);
}

void TfrmSettings::setVisible(bool visible)
{
    if (visible && !isVisible()) {
        const auto start = std::ranges::find_if(pages_, [this](const TZVSettingsFrame *page) { return startModule_ != miNone && page->GetModuleID() == startModule_; });
        tree_->expandAll();
        const QAbstractItemView &view = *tree_;
        tree_->setMinimumWidth(std::min(view.sizeHintForColumn(0) + 24, 300));          // a wide page would leave the tree no room
        Select(start == pages_.end() ? pages_.value(0) : *start);
        for (const char *const name : {"btnOK", "btnCancel", "btnHelp"})       // moved behind the pages in the tab order
            setTabOrder(previousInFocusChain(), findChild<QWidget *>(name, Qt::FindDirectChildrenOnly));
    }
    TZVStoredPosForm::setVisible(visible);
}

void TfrmSettings::accept()
{
    guarded(this, [this] {
        for (TZVSettingsFrame *page : pages_) {
            if (page->ValidateSettings())
                continue;
            Select(page);
            const QTreeWidgetItem *const item = tree_->topLevelItem(int(pages_.indexOf(page)));
            for (QWidget *const field : page->findChildren<QWidget *>())
                for (int i = 0; i < item->childCount() && field->property("fault").toBool() && !field->isVisible(); ++i) {
                    tree_->setCurrentItem(item->child(i));      // what is refused may stand on another sub-page
                    field->setFocus();
                }
            return;
        }
        for (TZVSettingsFrame *page : pages_)
            page->SaveSettings();
        TZVStoredPosForm::accept();
    });
}

void TfrmSettings::reject()
{
    for (TZVSettingsFrame *page : pages_)
        guarded(page, [page] { page->CancelSettings(); });
    QDialog::reject();
}

void DebugViewSettings(const TUserRec &user, const TRegItem &item)
{
    TZVStoredPosForm form(nullptr, "frmViewSettings");
    form.setWindowTitle(QString("%1 - %2: %3").arg(user.host, QString::number(user.userID.value), user.ticket.IsEmpty() ? "empty" : "set"));
    auto *tree = new QTreeWidget;
    tree->setObjectName("treeSettings");
    tree->setHeaderLabels({TfrmSettings::tr("Name"), TfrmSettings::tr("Value")});
    AddItems(tree->invisibleRootItem(), item);
    tree->expandToDepth(0);
    tree->resizeColumnToContents(0);
    form.setLayout(ui::column(tree));
    form.ShowModal();
}
