#pragma once

// Names that are changed in place, by F2 or a second click. Enter ends that and goes no further: it would close the dialog.
class NameList : public QListWidget {
public:
    explicit NameList(const QString &accessibleName)
    {
        setObjectName("ListView1");
        setAccessibleName(accessibleName);
        setEditTriggers(EditKeyPressed | SelectedClicked);
    }
    QListWidgetItem *AddName(const QString &name)
    {
        auto *const item = new QListWidgetItem(name);
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        addItem(item);
        return item;
    }
    void CommitName()
    {
        if (QWidget *const editor = indexWidget(currentIndex()))
            commitData(editor);
    }

private:
    void keyPressEvent(QKeyEvent *event) override
    {
        // The frame copies what the name stands for; the bare name must not take its place on the clipboard.
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter && !event->matches(QKeySequence::Copy))
            QListWidget::keyPressEvent(event);
    }
};
