#include "modules/planner/waiting/sortlist.h"
#include "controls/style.h"
#include "core/base/guarded.h"

namespace {
enum { fieldRole = Qt::UserRole, descendingRole };

void SetDescending(QListWidgetItem *item, bool descending)
{
    item->setData(descendingRole, descending);
    item->setIcon(Icon(descending ? "moveup" : "movedown"));
    item->setToolTip(descending ? TZVSortList::tr("Descending") : TZVSortList::tr("Ascending"));
}
}

TZVSortList::TZVSortList(QWidget *parent) : QListWidget(parent)
{
    setDragDropMode(InternalMove);
    on(this, &QListWidget::itemDoubleClicked, this, [this](QListWidgetItem *item) { ToggleDirection(row(item)); });
    on(model(), &QAbstractItemModel::rowsMoved, this, [this] { emit onSortChange(); });
}

QList<TZVSortList::Key> TZVSortList::Keys() const
{
    QList<Key> keys;
    for (int i = 0; i < count(); ++i)
        keys << Key{item(i)->data(fieldRole).toString(), item(i)->data(descendingRole).toBool()};
    return keys;
}

QString TZVSortList::GetSortText() const
{
    QStringList parts;
    for (const Key &key : Keys())
        parts << key.field + (key.descending ? " DESC" : " ASC");
    return parts.join(',');
}

QString TZVSortList::GetSettingsText() const
{
    QStringList parts;
    for (int i = 0; const Key &key : Keys())
        parts << key.field + '=' + item(i++)->text() + (key.descending ? ",1" : ",0");
    return parts.join(';');
}

void TZVSortList::SetSettingsText(const QString &text)
{
    clear();
    for (const QString &part : text.split(';')) {
        if (part.isEmpty())
            break;
        const QString column = part.section(',', 0, 0);
        Add(column.section('=', 1), column.section('=', 0, 0), part.section(',', -1).toInt());
    }
    emit onSortChange();
}

void TZVSortList::Add(const QString &caption, const QString &field, bool descending)
{
    auto *const added = new QListWidgetItem(caption, this);
    added->setData(fieldRole, field);
    SetDescending(added, descending);
}

void TZVSortList::AddColumn(const QString &caption, const QString &field)
{
    if (std::ranges::any_of(Keys(), [&](const Key &key) { return key.field == field; }))
        return;
    Add(caption, field, false);
    emit onSortChange();
}

void TZVSortList::ToggleDirection(int index)
{
    SetDescending(item(index), !item(index)->data(descendingRole).toBool());
    emit onSortChange();
}

void TZVSortList::Move(int from, int to)
{
    if (to < 0 || to >= count())
        return;
    insertItem(to, takeItem(from));
    setCurrentRow(to);
    emit onSortChange();
}

void TZVSortList::keyPressEvent(QKeyEvent *event)
{
    const int index = currentRow(), key = index < 0 ? 0 : event->key();
    const bool control = event->modifiers() & Qt::ControlModifier;
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        ToggleDirection(index);
    } else if (control && key == Qt::Key_Up) {
        MoveUp(index);
    } else if (control && key == Qt::Key_Down) {
        MoveDown(index);
    } else if (key == Qt::Key_Delete) {
        delete takeItem(index);
        emit onSortChange();
    } else {
        QListWidget::keyPressEvent(event);
    }
}

#include "moc_sortlist.cpp"
