#pragma once

// An order by several columns that the user composes: a double click or Enter turns one, Delete removes it, dragging or Ctrl with an
// arrow key moves it.
class TZVSortList : public QListWidget {
    Q_OBJECT

public:
    struct Key {
        QString field;
        bool descending = false;
    };

    explicit TZVSortList(QWidget *parent = nullptr);

    QList<Key> Keys() const;
    QString GetSortText() const;                // as a recordset takes it
    QString GetSettingsText() const;
    void SetSettingsText(const QString &text);

    void AddColumn(const QString &caption, const QString &field);       // each field once
    void ToggleDirection(int index);
    void MoveUp(int index) { Move(index, index - 1); }
    void MoveDown(int index) { Move(index, index + 1); }

signals:
    void onSortChange();

private:
    void keyPressEvent(QKeyEvent *event) override;
    void Add(const QString &caption, const QString &field, bool descending);
    void Move(int from, int to);
};
