#pragma once
#include "controls/lists/treelist.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

class TZVDropDownMonthCalendar;

// "Linked documents": puts documents below one, or takes them away from it. Each change is stored at once.
class TZVDocLinc : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVDocLinc(QWidget *owner, DataRowID parent, const QString &parentCaption);

    // What can be chosen: documents stand below the group that was added last.
    void AddGroup(const QString &caption);
    void AddDocument(DataRowID id, const QString &date, const QString &name, const QString &address);

private:
    DataRowID Chosen() const;
    void LoadLinked();
    void Add();
    void Remove();

    const DataRowID parent_;
    QListWidget *const lbxLincDoc;
    TZVTreeList *const cxTLAllDoc;
    QPushButton *const btnAdd, *const btnRemove;
};

// "Select document template". Answers are not offered: they begin from their question.
class TDocChoose : public TZVStoredPosForm {
    Q_OBJECT

public:
    TDocChoose(QWidget *owner, CaseBookID caseBook, int group = 0);     // with that group open

    QCheckBox *const cbxLinc;           // "Link new document to:" and its document are the caller's to set up and to read
    QLabel *const lblDocName;
    int TemplateID = 0, GroupID = 0;    // after OK

private:
    TZVTreeList *const cxTLDoc;
    QPlainTextEdit *const memDescr;
};

// In the print dialog of the list: which documents, in which order.
class TfrDocPrOptions : public QWidget {
    Q_OBJECT

public:
    explicit TfrDocPrOptions(Recordset &documents);     // filters and sorts them; they outlive it
};
