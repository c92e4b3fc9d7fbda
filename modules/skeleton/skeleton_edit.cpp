#include "modules/skeleton/skeleton_edit.h"
#include "core/base/msgdialogs.h"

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
    MessageDlgDefault(tr("Please enter a name."), mtInformation, mbOK);
    ui::Refuse(findChild<QWidget *>("edtName"));
    return false;
}

#include "moc_skeleton_edit.cpp"
