#include "frames/contactlist.h"
#include "controls/layout.h"

TZvFrameContacts::TZvFrameContacts(QWidget *parent)
: QWidget(parent), cxTLContacts(new TZVTreeList), cbxRemember(new QCheckBox(tr("Set as default contact type")))
{
    cxTLContacts->setObjectName("cxTLContacts");
    cbxRemember->setObjectName("cbxRemember");
    cxTLContacts->AddColumn(tr("Contact type"), 130).SetAutoWidth(true);
    cxTLContacts->AddColumn(tr("Descr"), 130).SetAutoWidth(true).SetSingleLine(true);
    cxTLContacts->SubTreeList->SetSortByHeader(false);
    cxTLContacts->SubTreeList->SetIncSearch(0);
    QLayout *const all = ui::column(cxTLContacts, cbxRemember);
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    setFocusProxy(cxTLContacts);
}

void TZvFrameContacts::FillList(TermID stored, const QString &name)
{
    const UpdateLock lock(cxTLContacts);
    cxTLContacts->Clear();
    const auto heading = [this](const QString &caption) {
        TZVTreeListRow *const row = cxTLContacts->AddRow(0, true, caption);
        row->SetRowKind(rkGroup);
        return row;
    };
    const auto add = [this](TZVTreeListRow *row) {
        row->GetCell(0)->SetText(types_.Text("TermName"));
        row->GetCell(1)->SetText(types_.Text("Description"));
        row->SetData(types_.Int("TermID"));
    };
    if (stored && !types_.Locate("TermID", stored))
        cxTLContacts->AddRow(0, false, name)->SetData(stored.value);
    TZVTreeListRow *favourites = nullptr;
    for (types_.First(); !types_.Eof(); types_.Next())
        if (types_.Bool("Favorite")) {
            favourites = favourites ? favourites : heading(tr("Favorites"));
            add(favourites->AddChild());
        }
    TZVTreeListRow *const all = favourites ? heading(tr("All")) : nullptr;
    for (types_.First(); !types_.Eof(); types_.Next())
        add(all ? all->AddChild() : cxTLContacts->AddRow());
}

TermID TZvFrameContacts::GetSelectedTermID() const
{
    const TZVTreeListRow *const row = cxTLContacts->GetFocusedRow();
    return row ? TermID(std::max(0, row->GetData())) : TermID();
}

QString TZvFrameContacts::GetSelectedName() const
{
    return GetSelectedTermID() ? cxTLContacts->GetFocusedRow()->GetText(0) : QString();
}

bool TZvFrameContacts::SelectTerm(TermID id)
{
    for (TZVTreeListRow *row = cxTLContacts->GetRow(0); row && id; row = row->GetNext())
        if (row->GetData() == id.value)
            return cxTLContacts->SetSelectedRow(row->GetIndex()), true;
    cxTLContacts->SubTreeList->selectionModel()->clear();
    return false;
}

#include "moc_contactlist.cpp"
