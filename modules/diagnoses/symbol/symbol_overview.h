#pragma once
#include "modules/diagnoses/symbol/symbol_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmSymbolOverView : public RecordOverview<TZVSymbolData> {
    Q_OBJECT

public:
    explicit TfrmSymbolOverView(QWidget *parent);

protected:
    void ShowRows(const RecordRows &rows) override;

private:
    ImageList ImLSymbol{32};
    QHash<DataRowID, int> places_;                      // of the pictures in it
};

class TfrmSymbolView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmSymbolView(QWidget *parent) : RecordView(parent, tr("View Symbol")) { helpContext = 11004; }
};

class TfrmSymbolMini : public RecordMini<TZVSymbolData, PictureMini> {
    Q_OBJECT

public:
    explicit TfrmSymbolMini(QWidget *parent) : RecordMini(parent, tr("Symbols")) {}
    QString GetCaption() const override { return tr("symbol"); }

protected:
    QList<MiniPicture> Load(int limit) override;
};
