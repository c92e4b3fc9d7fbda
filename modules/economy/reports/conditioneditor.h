#pragma once
#include "modules/economy/reports/reportdefinition.h"
#include "modules/economy/reports/reportpickers.h"

// Edits one condition of a report at a time.
class TFrameCondition : public QWidget {
    Q_OBJECT

public:
    TFrameCondition(const Recordset &itemTypes, const Recordset &articles, const Recordset &items);

    void LoadCondition(const IXMLConditionType &condition);     // stores the one on show first; with none the editor is disabled
    void StoreCondition();

private:
    struct ItemCondition {
        QComboBox *choice;
        QPushButton *add;
        EcIdList *list;
    };
    QLayout *ItemRow(int number);
    void ShowIds(EcIdList *list, const QList<int> &ids);
    void AddFrom(EcAddForm &&picker, EcIdList *list);
    void DeleteItem(int number);
    void UpdateButtons();

    Recordset itemTypes_, articles_, items_;
    IXMLConditionType shown_;
    EcIdList *const ListBoxArticle, *const ListBoxPaymentType;
    std::array<ItemCondition, 3> conditions_;
    std::array<QCheckBox *, 5> include_;
};

// The output type of each cell of a report.
class TFrameReportDefOutput : public QWidget {
    Q_OBJECT

public:
    TFrameReportDefOutput(const IXMLEcReport &report, Recordset items);

    void LoadOutput();
    bool StoreOutput();                 // false after a message, with the cell that lacks its item in focus

private:
    void ShowItem();

    const IXMLEcReport report_;
    QTableWidget *const grid_;
    QComboBox *const ComboBoxEcItem;
    QList<IXMLConditionType> rows_, columns_;
};
