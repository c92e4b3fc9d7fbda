#pragma once
#include "modules/diagnoses/symbol/symbol_data.h"
#include "modules/record/recordedit.h"

// Left the symbols that the casebook offers, right those that were picked.
class TfrmSymbolNew : public RecordEdit<TZVSymbolData> {
    Q_OBJECT

public:
    explicit TfrmSymbolNew(QWidget *parent);

protected:
    void FillChoices() override;
    void ShowInList(TZVTreeListRow &row) const override;
    void UpdateButtons() override;

private:
    struct Offered {
        QString name, description;
        QByteArray image;
    };
    std::vector<Offered> offered_;
    ImageList pictures_{32};                            // in the same order
    TZVTreeList *cxSymbollistGrid;
    QPlainTextEdit *mSymbollistDescr;
};

class TfrmSymbolEdit : public RecordEdit<TZVSymbolData> {
    Q_OBJECT

public:
    explicit TfrmSymbolEdit(QWidget *parent);

protected:
    void ShowRecord() override;

private:
    QLabel *dbimSymbol;
};
