#pragma once
#include "controls/lists/treelist.h"

// A list whose cells are checked when they are left: what is refused stays open with what was typed, and holds up a save.
// Its rows are plain texts, which the owner writes.
class CheckedGrid : public TZVTreeList {
    Q_OBJECT

public:
    CheckedGrid();

    // The cell has the new text. False, or an Error that is then shown, refuses it.
    std::function<bool(int row, int column, const QString &text)> OnValidate;
    std::function<void(int row)> OnDeleteRow;           // the Delete key

    bool Commit();                                      // the open cell; false when it was refused
    void GoTo(int row, int column);
    // For OnValidate: what follows once the cell has closed, in place of opening it again where it is refused.
    void Afterwards(std::function<void()> next) { next_ = std::move(next); }
    bool EndedWithEnter() const { return enter_; }

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void Validate(TZVTreeListRow *row, int column, const QString &before);
    void Reopen(int row, int column, const QString &typed);

    std::function<void()> next_;
    bool refused_ = false, enter_ = false;
};
