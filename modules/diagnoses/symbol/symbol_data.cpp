#include "modules/diagnoses/symbol/symbol_data.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "modules/diagnoses/symbol/symbol_edit.h"
#include "modules/diagnoses/symbol/symbol_overview.h"

TZVSymbolData::TZVSymbolData(QObject *container)
    : RecordModule(container, module, {.name = "Symbol", .classID = "{7C81BDF2-747D-4543-94D3-FEBB6DEAD0E4}", .icon = "symbol", .dataSet = "Symbols",
                                       .caption = tr("Symbol"), .newHint = tr("New symbol"), .overview = tr("Symbols"), .overviewHint = tr("Symbols overview"),
                                       .overviewFrame = Make<TfrmSymbolOverView>, .editFrame = Make<TfrmSymbolEdit>, .viewFrame = Make<TfrmSymbolView>,
                                       .miniFrame = Make<TfrmSymbolMini>, .newFrame = Make<TfrmSymbolNew>})
{
}

void TZVSymbolData::Preview(const Symbol &symbol, TfrmDataRowPreViewRich &preview)
{
    preview.AddGraphicRow(tr("Symbol:"), symbol.Picture());
    AddUnlessEmpty(preview, tr("Name:"), symbol.name);
    AddUnlessEmpty(preview, tr("Comment:"), symbol.comment);
}

// What is read may be years old: a deleted symbol must not pass for one that holds.
void TZVSymbolData::Entry(const Symbol &symbol, IDataRow &entry)
{
    QImage picture = symbol.Picture();
    if (symbol.deleted && !picture.isNull()) {
        picture = picture.convertToFormat(QImage::Format_RGB32);
        QPainter painter(&picture);
        painter.setPen(QPen(Look().warning, 3));
        painter.drawLine(0, 0, picture.width(), picture.height());
        painter.drawLine(0, picture.height(), picture.width(), 0);
    }
    TRichView view;
    view.Writer().AddPicture(picture);
    entry.AddRichText(tr("Symbol"), false, view);
    if (!symbol.name.trimmed().isEmpty())
        entry.AddText({}, true, symbol.name);
    if (!symbol.comment.isEmpty())
        entry.AddText({}, true, symbol.comment);
}

#include "moc_symbol_data.cpp"
