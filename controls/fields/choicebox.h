#pragma once

// A drop-down list, which takes nothing that was not typed. Letters write a word into the box, and the rest of the entry that begins so stands
// marked behind it. A word that begins none stays until it is one: nothing goes on with the choice from before (see TypedField).
// A box that takes own words keeps them. Tab takes the entry of the open list and goes on.
class ChoiceBox : public QComboBox {
    Q_OBJECT

public:
    explicit ChoiceBox(QWidget *parent = nullptr);
    static ChoiceBox *Of(QComboBox *made)               // by ui::MakeField
    {
        Q_ASSERT(qobject_cast<ChoiceBox *>(made));
        return static_cast<ChoiceBox *>(made);
    }
    QStringList marks;                                  // what a cell shows in place of each entry; who types it means the entry
    bool Search(const QKeyEvent &key);                  // false: the key is none of a search
    void Settle();                                      // the user goes on
    bool IsUnknown() const;                             // the word that stands there is no entry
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
    virtual int Proposed() const;                       // marked when the list opens. Only Enter or a click takes it: the others may only have looked
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    using Entry = std::pair<int, QString>;
    Entry Current() const { return {currentIndex(), itemText(currentIndex())}; }
    int Marked() const;                                 // in the open list
    void Take(int index);
    void GoOnTo(const QMouseEvent &press);
    void Begin();
    void Tell(bool isFromList);
    QString Typed() const;                              // the word without what is marked
    void Write(const QString &word, int found);
    void PlaceWord();
    int Before() const;
    void GiveUpWord();                                  // back to what was chosen before
    void DropWord();                                    // another entry has taken its place
    void EndWord();                                     // unless it is none
    QLineEdit *word_ = nullptr;                         // while letters are typed, and until they are an entry
    QString typed_;                                     // in the user's capitals; the box shows those of the entry
    std::optional<Entry> chosen_;                       // when the user began, until he goes on
    bool isWalking_ = false;
};
