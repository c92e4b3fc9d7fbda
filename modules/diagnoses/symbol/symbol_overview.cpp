#include "modules/diagnoses/symbol/symbol_overview.h"
#include "core/facade/symbol.h"

TfrmSymbolOverView::TfrmSymbolOverView(QWidget *parent) : RecordOverview(parent, tr("Symbols"))
{
    helpContext = 11001;
    SetColumns({DateColumn(tr("Date"), 85),
                Column<Symbol>("Image", tr("Symbol"), 48, &Symbol::id, [](const Symbol &) { return QString(); }).Images(&ImLSymbol, [this](const Symbol &symbol) { return places_.value(symbol.id, -1); }),
                {"Name", tr("Name"), 180, &Symbol::name},
                InitColumn(30),
                SignColumn(32),
                Column<Symbol>("Comment", tr("Comment"), 200, &Symbol::comment).AutoWidth()});
    TreeList->SetOptions(0);
    TreeList->SubTreeList->SetRowHeight(37);
    Rows->group = [this](const Symbol &symbol) { return IsOwn(symbol) ? QString() : doubleRegistered; };
}

void TfrmSymbolOverView::ShowRows(const RecordRows &rows)
{
    std::vector<Symbol> symbols = FromRows<Symbol>(rows);
    ImLSymbol = ImageList(32);
    places_.clear();
    for (const Symbol &symbol : symbols)
        places_[symbol.id] = ImLSymbol.Add(QPixmap::fromImage(symbol.Picture()));
    Rows->Load(std::move(symbols));
}

QList<MiniPicture> TfrmSymbolMini::Load(int limit)
{
    QList<MiniPicture> pictures;
    for (const Symbol &symbol : FromRows<Symbol>(Module().OfPatient(&ISymbol::GetPatientSymbols, limit)))
        pictures << MiniPicture{symbol.name, symbol.Picture()};
    return pictures;
}

#include "moc_symbol_overview.cpp"
