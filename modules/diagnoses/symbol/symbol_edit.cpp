#include "modules/diagnoses/symbol/symbol_edit.h"
#include "core/facade/symbol.h"

TfrmSymbolNew::TfrmSymbolNew(QWidget *parent) : RecordEdit(parent, tr("New symbol"), tr("Edit symbol"))
{
    using namespace ui;
    helpContext = 11003;
    cxSymbollistGrid = SourceList("cxSymbollistGrid");
    mSymbollistDescr = MakeField<QPlainTextEdit>("mSymbollistDescr");
    mSymbollistDescr->setReadOnly(true);
    mSymbollistDescr->setFocusPolicy(Qt::ClickFocus);
    mSymbollistDescr->setFixedHeight(62);
    mSymbollistDescr->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    TZVTreeList *const cxChoosenSymbolGrid = RecordList("cxChoosenSymbolGrid", {Column<Symbol>("Name", tr("Name"), 100, &Symbol::name).AutoWidth()});
    SetPickForm(column(group(tr("S&ymbols:"), cxSymbollistGrid), group(tr("Description:"), mSymbollistDescr)),
                group(tr("&Selected symbols:"), cxChoosenSymbolGrid), button("btnRemove", tr("&Delete")),
                column(bind("edtChoosenName", tr("&Name:"), &Symbol::name),
                       bind(MakeField<QPlainTextEdit>("mChoosenComment"), tr("C&omment:"), &Symbol::comment)),
                [this](const TZVTreeListRow &row) {
                    const Offered &symbol = offered_[row.GetIndex()];
                    record.name = symbol.name;
                    record.image = symbol.image;
                });
    cxChoosenSymbolGrid->setMinimumHeight(4 * 40 + 4);
    for (TZVTreeList *const list : {cxSymbollistGrid, cxChoosenSymbolGrid}) {
        list->SetImages(&pictures_);
        list->SubTreeList->SetRowHeight(40);
    }
}

void TfrmSymbolNew::FillChoices()
{
    for (Recordset symbols = Ask(&ISymbol::GetSymbolList, GetParty()->GetCaseBookID()); !symbols.Eof(); symbols.Next()) {
        const Offered &symbol = offered_.emplace_back(symbols.Text("Name").trimmed(), symbols.Text("Description"), symbols.Bytes("Image"));
        TZVTreeListCell &cell = *cxSymbollistGrid->AddRow(0, false, symbol.name)->GetCell(0);
        cell.SetImageIndex(pictures_.Add(QPixmap::fromImage(PictureOf(symbol.image))));
    }
    cxSymbollistGrid->SelectFirstRow();
}

void TfrmSymbolNew::ShowInList(TZVTreeListRow &row) const
{
    RecordEdit::ShowInList(row);
    const auto symbol = std::ranges::find(offered_, rows.Bytes("Image"), &Offered::image);
    row.GetCell(0)->SetImageIndex(symbol == offered_.end() ? -1 : int(symbol - offered_.begin()));
}

void TfrmSymbolNew::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    const TZVTreeListRow *const symbol = cxSymbollistGrid->GetFocusedRow();
    mSymbollistDescr->setPlainText(symbol ? offered_[symbol->GetIndex()].description : QString());
}

TfrmSymbolEdit::TfrmSymbolEdit(QWidget *parent) : RecordEdit(parent, tr("New symbol"), tr("Edit symbol")), dbimSymbol(new QLabel)
{
    using namespace ui;
    helpContext = 11002;
    dbimSymbol->setObjectName("dbimSymbol");
    QPlainTextEdit *const dbmComment = MakeField<QPlainTextEdit>("dbmComment");
    SetForm(page(line(tr("Symbol:"), dbimSymbol), bind("dbedtName", tr("&Name:"), &Symbol::name, Wide::Name),
                 bind(dbmComment, tr("C&omment:"), &Symbol::comment)));
    on(qApp, &QApplication::focusChanged, this, [dbmComment](QWidget *before, QWidget *now) {
        if (now == dbmComment && before && before->window() == now->window())
            dbmComment->moveCursor(QTextCursor::End);               // what is new stands last
    });
}

void TfrmSymbolEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    dbimSymbol->setPixmap(QPixmap::fromImage(record.Picture()));
}

#include "moc_symbol_edit.cpp"
