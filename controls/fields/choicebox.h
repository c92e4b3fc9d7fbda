#pragma once

// A drop-down list, which takes nothing that was not typed. Letters find an entry; when none begins so, the choice from before the search
// comes back and is marked. A box that takes own words keeps them. Tab takes the entry of the open list and goes on.
class ChoiceBox : public QComboBox {
    Q_OBJECT

public:
    explicit ChoiceBox(QWidget *parent = nullptr);
    static ChoiceBox *Of(QComboBox *made)               // by ui::MakeField
    {
        Q_ASSERT(qobject_cast<ChoiceBox *>(made));
        return static_cast<ChoiceBox *>(made);
    }
    bool Search(const QKeyEvent &key);                  // false: the key is none of a search
    void Settle() { Tell(false); }                      // the user goes on
    void showPopup() override;
    void hidePopup() override;

signals:
    void Taken();                                       // an entry of the open list, by Enter or a click: they lead nowhere by themselves
    // What activated and currentIndexChanged tell, once the user goes on by Enter, Tab, a click or a shortcut. Those two come with each entry
    // that letters and arrow keys pass, and are for listeners that only show something. Listeners that store, ask or write into other fields take these.
    void Picked();
    void Settled();                                     // another entry than before
    void NotFound();                                    // the user has typed what is no entry

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    using Entry = std::pair<int, QString>;
    Entry Current() const { return {currentIndex(), itemText(currentIndex())}; }
    int Find(const QString &beginning, int from) const;
    int Marked() const;                                 // in the open list
    void Take(int index);
    void GoOnTo(const QMouseEvent &press);
    void Begin();
    void Tell(bool isFromList);
    QString search_;
    QElapsedTimer searched_;
    int before_ = -1, found_ = -1;                      // the search
    QString textBefore_;
    std::optional<Entry> chosen_;                       // when the user began, until he goes on
    bool isWalking_ = false;
};
