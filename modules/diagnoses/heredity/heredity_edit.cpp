#include "modules/diagnoses/heredity/heredity_edit.h"
#include "core/facade/adminterm.h"

TfrmHeredityEdit::TfrmHeredityEdit(QWidget *parent) : RecordEdit(parent, tr("New heredity"), tr("Edit heredity"))
{
    using namespace ui;
    using H = Heredity;
    helpContext = 26002;
    TreeList = SourceList("TreeList");
    TZVTreeList *const GridView = RecordList("GridView", {Column<H>("Name", tr("Name"), 100, &H::name).AutoWidth()});
    QPushButton *const btnRemove = button("btnRemove", tr("&Remove"));
    on(GridView->SubTreeList, &TZVCustomcxTreeList::RowDblClick, btnRemove, &QPushButton::click);
    SetPickForm(column(group(tr("Hered&ity:"), TreeList)),
                group(tr("Chosen heredit&y:"), GridView), btnRemove,
                column(group(tr("Occurence: "), bind("cbFather", tr("&Father"), &H::father), bind("cbMother", tr("&Mother"), &H::mother),
                             row(bind("cbOther", tr("O&ther"), &H::other), bind("editOther", {}, &H::otherText)),
                             bind("cbSiblings", tr("Si&blings"), &H::sibling)),
                       bind("cbRisk", tr("Ris&k"), &H::isRisk), bind("memComment", tr("C&omment:"), &H::comment)),
                [this](const TZVTreeListRow &term) {
                    record.condition = TermID(term.GetData());
                    record.name = term.GetText(0);
                });
}

void TfrmHeredityEdit::FillChoices()
{
    constexpr int heredityTerms = 37;
    for (Recordset terms = Ask(&IAdminTerm::GetTermsOfGroup, heredityTerms); !terms.Eof(); terms.Next())
        if (terms.Bool("Active"))
            TreeList->AddRow(0, false, terms.Text("TermName"))->SetData(terms.Int("TermID"));
    TreeList->SelectFirstRow();
}

// A risk is one that no relative has.
void TfrmHeredityEdit::StoreInputs()
{
    const Heredity before = record;
    bind.Read(record);
    if (record.isRisk && !before.isRisk)
        record.mother = record.father = record.sibling = record.other = false;
    else if (record.mother || record.father || record.sibling || record.other)
        record.isRisk = false;
    Store();
    if (std::tie(record.other, record.isRisk) != std::tie(before.other, before.isRisk))
        bind.Show(record);
}

// Not before: a tick can be taken away by mistake.
bool TfrmHeredityEdit::MayBeSaved()
{
    if (!record.other && !record.otherText.isEmpty()) {
        record.otherText.clear();
        Store();
    }
    return true;
}

void TfrmHeredityEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    bind.FieldOf(&Heredity::otherText)->setEnabled(record.other);
}

#include "moc_heredity_edit.cpp"
