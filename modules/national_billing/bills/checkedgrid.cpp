#include "modules/national_billing/bills/checkedgrid.h"
#include "core/base/error.h"
#include "core/base/msgdialogs.h"

CheckedGrid::CheckedGrid()
{
    SubTreeList->SetSortByHeader(false);
    on(this, &TZVTreeList::CellEdited, this, &CheckedGrid::Validate);
    on(SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete || GetReadOnly() || !GetFocusedRow())
            return;
        key->accept();
        OnDeleteRow(GetSelectedRow());
    });
    // An editor that has the focus is asked before its delegate, which keeps Enter to itself.
    on(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now && now != SubTreeList && SubTreeList->isAncestorOf(now)) {
            enter_ = false;
            now->installEventFilter(this);
        }
    });
}

bool CheckedGrid::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress)
        enter_ = QList<int>{Qt::Key_Return, Qt::Key_Enter}.contains(static_cast<QKeyEvent *>(event)->key());
    return TZVTreeList::eventFilter(object, event);
}

bool CheckedGrid::Commit()
{
    refused_ = false;
    CommitCell();
    return !refused_;
}

void CheckedGrid::GoTo(int row, int column)
{
    CancelCell();
    SetSelectedRow(row);
    SubTreeList->selectionModel()->setCurrentIndex(SubTreeList->currentIndex().siblingAtColumn(column), QItemSelectionModel::NoUpdate);
    SubTreeList->viewport()->update();
}

void CheckedGrid::Validate(TZVTreeListRow *row, int column, const QString &before)
{
    const int index = row->GetIndex();
    const QString typed = row->GetText(column);
    next_ = {};
    refused_ = true;
    try {
        refused_ = !OnValidate(index, column, typed);
    } catch (const Error &error) {
        MessageDlgDefault(error.Text(), mtError, mbOK);
    }
    if (refused_) {
        GetCell(column, index)->SetText(before);
        if (!next_)
            next_ = [=, this] { Reopen(index, column, typed); };
    }
    if (next_)
        QMetaObject::invokeMethod(this, [this, next = std::exchange(next_, {})] {
            if (isVisible() && !QApplication::activeModalWidget())      // else the user has gone on to something else
                guarded(this, next);
        }, Qt::QueuedConnection);
}

void CheckedGrid::Reopen(int row, int column, const QString &typed)
{
    CancelCell();
    if (!EditCell(GetRow(row), column))
        return;
    QWidget *const editor = SubTreeList->indexWidget(SubTreeList->currentIndex());
    const auto *const combo = qobject_cast<QComboBox *>(editor);
    if (QLineEdit *const edit = combo ? combo->lineEdit() : qobject_cast<QLineEdit *>(editor)) {
        edit->setText(typed);
        edit->selectAll();
    }
}

#include "moc_checkedgrid.cpp"
