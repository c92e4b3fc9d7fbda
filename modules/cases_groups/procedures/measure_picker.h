#pragma once
#include "controls/lists/treelist.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

struct MeasureChoice {
    QString code, name;                         // without a name nothing is chosen
    int listID = 0;
};

// Finds a procedure in the registers of a casebook, by code and name or folder by folder.
class TfrMeasure : public QWidget {
    Q_OBJECT

public:
    TfrMeasure(CaseBookID caseBook, const MeasureChoice &preset);
    QPushButton *const btnSeek;

    MeasureChoice Choice() const;               // on the page in front; the preset one as long as there is none
    bool IsSeeking() const;                     // Enter belongs to the search

signals:
    void Changed();                             // one of these two
    void Chosen();                              // by a double click

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void LoadFolders();
    void AddItems(TZVTreeListRow *folder, int parent);
    void Seek();
    void ShowFound(const QList<MeasureChoice> &found);
    const TZVTreeListRow *FocusedRow() const;
    MeasureChoice Focused() const;              // none for a folder
    void UpdateSelection();

    QComboBox *const cbMeasureLists;
    QTabWidget *const pgcMeasure;
    QLineEdit *const edtMSeek;
    QCheckBox *const cbFulltextSearch;
    TZVTreeList *const cxgMeasure, *const cxtlMeasureFolder;
    QPlainTextEdit *const memMeasureFullName;
    const MeasureChoice preset_;
    QTimer Timer1;
    Recordset items_;
    QHash<int, QList<int>> below_;              // the rows of items_ in each folder
};

// After OK it has the chosen procedure, or the former one when only the comment was changed.
class TZVGroupMeasure : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVGroupMeasure(QWidget *owner, CaseBookID caseBook, const MeasureChoice &former, const QString &comment);
    MeasureChoice Chosen() const { return frMeasure1->Choice(); }
    QString Comment() const;

private:
    void UpdateButtons();

    TfrMeasure *const frMeasure1;
    QPlainTextEdit *const memComment;
    const MeasureChoice former_;
    const QString formerComment_;
};
