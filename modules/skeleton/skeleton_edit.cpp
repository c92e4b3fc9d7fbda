#include "modules/skeleton/skeleton_edit.h"

TfrmXXXXEdit::TfrmXXXXEdit(QWidget *parent) : RecordEdit(parent, tr("New xxyxx"), tr("Edit xxyxx"))
{
    using namespace ui;
    SetForm(page(
        bind("edtName", tr("&Name:"), &XXXX::name),
        bind("chkActive", tr("&Active"), &XXXX::active)));
}

bool TfrmXXXXEdit::MayBeSaved()
{
    if (!record.name.trimmed().isEmpty())
        return true;
    return Refuse(&XXXX::name, tr("Please enter a name."), mtInformation);
}

#include "moc_skeleton_edit.cpp"
