#pragma once
#include "controls/imagefile.h"
#include "modules/record/recordmodule.h"

// A picture on the patient's casebook that tells at a glance what to think of: an interpreter, a wheelchair.
struct Symbol : DataRow {
    QString name, comment;
    QByteArray image;                                   // a BMP file

    static constexpr auto Fields() { return std::tuple{Field{"Name", &Symbol::name}, Field{"Image", &Symbol::image}, Field{"Comment", &Symbol::comment}}; }
    QImage Picture() const { return PictureOf(image); }
};

class TZVSymbolData : public RecordModule<Symbol> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miSymbol, mfMini | mfSettings | mfCaseBook};
    explicit TZVSymbolData(QObject *container);

protected:
    void Preview(const Symbol &symbol, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Symbol &symbol, IDataRow &entry) override;
};
