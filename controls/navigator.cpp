#include "controls/navigator.h"
#include "controls/lists/rowmodel.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"

void TZVNavigatorItem::Execute(QPointer<QAction> action)
{
    if (!action || !action->isEnabled())
        return;
    // Several items can share an action, whose tag then tells what to open. Afterwards the action gets its own tag back, for callers that set none.
    const QVariant before = action->property("tag");
    const bool own = value_ != -1;
    if (own)
        action->setProperty("tag", value_);
    action->trigger();                  // may rebuild the navigator and delete this item
    if (action && own)
        action->setProperty("tag", before);
}

bool TZVNavigatorItem::BelongsTo(int module, const QString &command) const
{
    const QVariant own = main_ ? main_->property("command") : QVariant();
    return key_ < 0 && (module_ == module || linked_.contains(module)) && (!own.isValid() || own == command);
}

TZVCustomTreeNavigator::TZVCustomTreeNavigator(QWidget *parent) : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setFrameShape(NoFrame);
    setIndentation(16);
    setUniformRowHeights(true);
    setExpandsOnDoubleClick(false);
    setTextElideMode(Qt::ElideRight);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
}

TZVNavigatorItem *TZVCustomTreeNavigator::Add(TZVNavigatorItem *parent, int module, QAction *newAction, int value, QAction *mainAction, const QString &caption)
{
    QString text = caption;
    if (text.isEmpty() && mainAction)
        text = mainAction->text().remove('&').remove("...");
    auto *item = new TZVNavigatorItem(text);
    item->module_ = module;
    item->value_ = value;
    item->main_ = mainAction;
    item->new_ = newAction;
    if (mainAction) {
        item->setIcon(0, mainAction->icon());
        connect(mainAction, &QAction::enabledChanged, viewport(), qOverload<>(&QWidget::update), Qt::UniqueConnection);
    }
    parent->addChild(item);
    return item;
}

TZVNavigatorItem *TZVCustomTreeNavigator::AddModuleItem(int group, int module, QAction *newAction, int value, QAction *mainAction, const QString &caption)
{
    TZVNavigatorItem *parent = FindNode(group);
    return parent ? Add(parent, module, newAction, value, mainAction, caption) : nullptr;
}

TZVNavigatorItem *TZVCustomTreeNavigator::AddModuleChildItem(TZVNavigatorItem *parent, int module, QAction *newAction, int value,
                                                             QAction *mainAction, const QString &caption)
{
    if (module == parent->module_)
        return Add(parent, module, newAction, value, mainAction, caption);
    MessageDlgDefault(tr("Error Can´t add child to item with different moduleid:") + QString(" %1 %2").arg(parent->module_).arg(module), mtError, mbOK);
    return nullptr;
}

TZVNavigatorItem *TZVCustomTreeNavigator::AddChildGroup(TZVNavigatorItem *node, const QString &caption, int key)
{
    if (FindNode(key))
        return nullptr;
    auto *group = new TZVNavigatorItem(caption);
    group->key_ = key;
    node ? node->addChild(group) : addTopLevelItem(group);
    group->setExpanded(true);
    return group;
}

TZVNavigatorItem *TZVCustomTreeNavigator::FindNode(int key, int value) const
{
    for (QTreeWidgetItemIterator it(const_cast<TZVCustomTreeNavigator *>(this)); *it; ++it) {
        auto *group = static_cast<TZVNavigatorItem *>(*it);
        if (group->key_ != key || key < 0)
            continue;
        if (value == -1)
            return group;
        std::function<TZVNavigatorItem *(QTreeWidgetItem *)> below = [&](QTreeWidgetItem *node) -> TZVNavigatorItem * {
            for (int i = 0; i < node->childCount(); ++i) {
                auto *item = static_cast<TZVNavigatorItem *>(node->child(i));
                if (item->key_ < 0 && item->value_ == value)
                    return item;
                if (TZVNavigatorItem *found = below(item))
                    return found;
            }
            return nullptr;
        };
        return below(group);
    }
    return nullptr;
}

void TZVCustomTreeNavigator::SortItems()
{
    for (QTreeWidgetItemIterator it(this); *it; ++it) {
        QTreeWidgetItem *node = *it;
        if (node->childCount() < 2)
            continue;
        std::vector<QString> captions;
        QSet<QTreeWidgetItem *> open;           // a row that is taken out of the tree forgets whether it was open
        for (QTreeWidgetItemIterator inner(node); *inner; ++inner)
            if ((*inner)->isExpanded())
                open << *inner;
        for (int i = 0; i < node->childCount(); ++i)
            captions.push_back(node->child(i)->text(0));
        QTreeWidgetItem *current = currentItem();
        const QList<QTreeWidgetItem *> children = node->takeChildren();
        for (int place : OrderOfTexts(captions))
            node->addChild(children[place]);
        for (QTreeWidgetItem *item : open)
            item->setExpanded(true);
        setCurrentItem(current);
    }
}

TZVNavigatorItem *TZVCustomTreeNavigator::GetSelected() const
{
    return static_cast<TZVNavigatorItem *>(currentItem());
}

void TZVCustomTreeNavigator::ShowActiveModule(int module, const QString &command)
{
    active_ = module;
    activeCommand_ = command;
    viewport()->update();
}

void TZVCustomTreeNavigator::SetFontSize(int points)
{
    QFont changed = font();
    changed.setPointSize(points);
    setFont(changed);
}

void TZVCustomTreeNavigator::SetTextColor(const QColor &color)
{
    textColor_ = color;
    viewport()->update();
}

void TZVCustomTreeNavigator::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return QTreeWidget::keyPressEvent(event);
    if (TZVNavigatorItem *item = GetSelected())
        Open(*item);
}

void TZVCustomTreeNavigator::mouseReleaseEvent(QMouseEvent *event)
{
    QTreeWidget::mouseReleaseEvent(event);
    auto *item = static_cast<TZVNavigatorItem *>(itemAt(event->pos()));
    if (!item || event->button() != Qt::LeftButton)
        return;
    if (item->IsClosed())
        Open(*item);                    // not before: a hint ends with each press and release
    else if (item->childCount() && event->pos().x() >= visualItemRect(item).left() && !item->HasMainAction())
        item->setExpanded(!item->isExpanded());
}

void TZVCustomTreeNavigator::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (auto *item = static_cast<TZVNavigatorItem *>(itemAt(event->pos())); item && event->button() == Qt::LeftButton)
        Open(*item);
}

void TZVCustomTreeNavigator::Open(TZVNavigatorItem &item)
{
    if (item.IsClosed())
        QToolTip::showText(viewport()->mapToGlobal(visualItemRect(&item).bottomLeft()), HintText(item.GetMainAction()->toolTip()), viewport());
    else
        item.ExecuteMainAction();
}

void TZVCustomTreeNavigator::contextMenuEvent(QContextMenuEvent *event)
{
    QTreeWidgetItem *item = event->reason() == QContextMenuEvent::Keyboard ? currentItem() : itemAt(event->pos());
    if (!item)
        return;
    setCurrentItem(item);
    emit ContextPopup(static_cast<TZVNavigatorItem *>(item), event->reason() == QContextMenuEvent::Keyboard
                      ? viewport()->mapToGlobal(visualItemRect(item).bottomLeft()) : event->globalPos());
}

void TZVCustomTreeNavigator::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    PaintGround(&painter, viewport(), event->rect());
    painter.end();
    QTreeWidget::paintEvent(event);
}

void TZVCustomTreeNavigator::drawRow(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const auto *item = static_cast<const TZVNavigatorItem *>(itemFromIndex(index));
    const ColourScheme &look = Look();
    const QColor color = textColor_.isValid() ? textColor_ : TitleColor(this);
    const bool active = active_ && item->BelongsTo(active_, activeCommand_), current = item == currentItem();
    const QColor textColor = item->IsClosed() ? look.quiet : color;
    const QRect row = option.rect;
    if (active)
        painter->fillRect(row, look.base);
    else if (current && hasFocus())
        painter->fillRect(row, QColor(color.red(), color.green(), color.blue(), 24));
    if (current && hasFocus()) {
        painter->setPen(look.accent);
        painter->drawRect(row.adjusted(0, 0, -1, -1));
    }
    int x = visualItemRect(item).left();
    if (item->childCount())
        PaintChevron(painter, QRect(x - 16, row.y(), 16, row.height()), item->isExpanded() ? Way::Down : Way::Right, color);
    if (!item->icon(0).isNull()) {
        item->icon(0).paint(painter, QRect(x, row.y() + (row.height() - 16) / 2, 16, 16));
        x += 21;
    }
    QFont font = this->font();
    font.setBold((active && item->GetModuleID() == active_) || item->GetKey() >= 0);
    const QRect text(x, row.y(), row.right() - x - 4, row.height());
    // What has room must not be cut for turning bold.
    if (const int wide = QFontMetrics(font).horizontalAdvance(item->GetCaption());
        wide > text.width() && fontMetrics().horizontalAdvance(item->GetCaption()) <= text.width())
        font.setLetterSpacing(QFont::AbsoluteSpacing, (text.width() - wide - 1.0) / item->GetCaption().size());
    painter->setFont(font);
    painter->setPen(textColor);
    painter->drawText(text, Qt::AlignLeft | Qt::AlignVCenter, painter->fontMetrics().elidedText(item->GetCaption(), Qt::ElideRight, text.width()));
}

bool TZVCustomTreeNavigator::viewportEvent(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QTreeWidget::viewportEvent(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const auto *item = static_cast<TZVNavigatorItem *>(itemAt(help->pos()));
    const bool cut = item && visualItemRect(item).left() + 25 + fontMetrics().horizontalAdvance(item->text(0)) > viewport()->width();
    const QString hint = item && item->IsClosed() ? item->GetMainAction()->toolTip() : cut ? item->text(0) : QString();
    QToolTip::showText(help->globalPos(), hint.isEmpty() ? hint : HintText(hint), viewport());
    return true;
}

void DeleteNavigatorItems(TZVCustomTreeNavigator *navigator, int module, int key)
{
    QList<QTreeWidgetItem *> doomed;
    for (QTreeWidgetItemIterator it(navigator); *it; ++it) {
        auto *item = static_cast<TZVNavigatorItem *>(*it);
        if (item->GetKey() >= 0 || item->GetModuleID() != module)
            continue;
        auto *group = static_cast<TZVNavigatorItem *>(item->parent());
        const bool below = doomed.contains(group);          // this group is deleted with its parent
        while (group && group->GetKey() < 0)
            group = static_cast<TZVNavigatorItem *>(group->parent());
        if (!below && (key == -1 || (group && group->GetKey() == key)))
            doomed << item;
    }
    for (QTreeWidgetItem *item : doomed) {
        for (QTreeWidgetItem *current = navigator->currentItem(); current; current = current->parent())
            if (current == item) {
                navigator->setCurrentItem(nullptr);
                break;
            }
        delete item;
    }
}
