#pragma once

// A drop-down list, which takes nothing that was not typed. Letters find an entry; when none begins so, the choice from before the search
// comes back and is marked. A box that takes own words keeps them. Tab takes the entry of the open list and goes on.
class ChoiceBox : public QComboBox {
    Q_OBJECT

public:
    explicit ChoiceBox(QWidget *parent = nullptr);
    bool Search(const QKeyEvent &key);                  // false: the key is none of a search
    void showPopup() override;
    void hidePopup() override;

signals:
    void Picked();                                      // from the open list. activated comes with each letter and arrow key as well

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    int Find(const QString &beginning, int from) const;
    int Marked() const;
    void Take(int index);
    void GoOnTo(QPoint place);
    QString search_;
    QElapsedTimer searched_;
    int before_ = -1, found_ = -1;                      // the search
    QString textBefore_;
    bool isWalking_ = false;
};
