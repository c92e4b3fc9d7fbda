#pragma once
#include "core/session/terms.h"

// How a cell is edited.
struct CellInput {
    enum Kind { ReadOnly, Text, Mask, MultipleValues, SingleValue, Number, Date, Time, Memo, Tick, Amount };

    Kind kind = Text;
    QString mask;                                       // a regular expression, of Mask
    QStringList values;                                 // to choose from
    QStringList marks;                                  // of SingleValue: what the cell holds for each value, where not the value itself
    int maxLength = 32767;                              // 0: no limit either
    bool freeText = false;                              // of SingleValue: another value can be typed
    bool readOnly = false;                              // of Memo: it opens to be read

    CellInput(Kind k = Text) : kind(k) {}
    CellInput(const TzvTerm &term) : kind(Kind(term.inputType)), mask(term.regExp), values(term.GetValueStrings()) {}
    static CellInput OfLength(int maxLength);
    static CellInput Masked(const QString &mask);
    static CellInput OneOf(const QStringList &values, bool freeText = false);
};

// What the cell of a Tick holds. That of an Amount is read by ReadAmount, that of a Date by TryParseDate: it keeps a text that is no date.
QString TickText(bool on);
inline bool IsTickText(const QString &text) { return text == TickText(true); }

// Takes what is being typed in a cell of the tables and lists there. A tool button or a shortcut leaves the focus in the cell.
void CommitOpenCells(QWidget *within);
// Set on the editor of a cell that closes because another window comes to the front.
inline constexpr char leftWithWindow[] = "leftWithWindow";

// Edits the cells of a table in place, each in the way that its term asks for. The cell holds a text; several values are parted by ";".
// A stored value that is no longer offered stays until the user changes it. The handler is also asked when an editable cell is painted
// that is empty or holds a TickText.
//
//     auto *editor = new TZVTermEditor(table);
//     editor->SetOnGetValues([this](const QModelIndex &cell) -> CellInput { return FrameData()->GetTerm(TermOf(cell.row())); });
class TZVTermEditor : public QStyledItemDelegate {
    Q_OBJECT
public:
    explicit TZVTermEditor(QAbstractItemView *table);
    void SetOnGetValues(std::function<CellInput(const QModelIndex &cell)> handler) { onGetValues_ = std::move(handler); }

signals:
    void Change(const QModelIndex &cell);               // the first time in an edit that the text differs from the one before

protected:
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void destroyEditor(QWidget *editor, const QModelIndex &index) const override;
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option, const QModelIndex &index) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool IsTick(const QModelIndex &cell) const;
    auto KeepEditors();
    bool End(QWidget *editor, EndEditHint hint);
    void Notify(QWidget *editor, const QPersistentModelIndex &cell);
    QAbstractItemView *const table_;
    std::function<CellInput(const QModelIndex &cell)> onGetValues_;
    int events_ = 0;                                    // of the open editors: those that are being handled now
    bool isEnding_ = false;
    mutable QList<QPointer<QWidget>> left_;             // editors that were closed by such an event, to be deleted after it
};
