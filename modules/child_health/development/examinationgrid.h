#pragma once
#include "modules/child_health/development/childdevelop_data.h"

// A block of rows for each examination, with its items in the columns of their categories. Only cells that hold something are selected.
class ExaminationGrid : public QTableWidget {
    Q_OBJECT

public:
    enum { dateColumn = 0, initColumn = dcRU + 1, signColumn, columnCount };
    enum { HasCommentRole = Qt::UserRole + 1, ToSignRole };

    struct Block {
        ChildExamination examination;
        QList<ExaminationItem> items;
        bool isInCaseBook = true;
        QIcon sign;                     // none: unsigned
    };
    struct Cell {
        ChildExamination examination;
        ExaminationItem item;           // none in the last two columns
    };

    ExaminationGrid();
    // Selects what was saved, else the same cell as before. When it has gone, the first one is selected if the user himself goes on.
    void Fill(const QList<Block> &blocks, DataRowID saved, bool goesOn);
    const Cell *Current() const { return CellAt(currentIndex()); }
    static QString GetCategoryTitle(int column);

signals:
    void Open();                        // Enter or a double click

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyboardSearch(const QString &) override {}

private:
    void AddBlock(const Block &block);
    QTableWidgetItem *AddCell(int row, int column, const QString &text, const Cell &cell);
    const Cell *CellAt(const QModelIndex &index) const;

    std::map<std::pair<int, int>, Cell> cells_;         // by row and column
};
