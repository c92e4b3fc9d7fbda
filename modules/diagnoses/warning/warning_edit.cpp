#include "modules/diagnoses/warning/warning_edit.h"

TfrmWarningEdit::TfrmWarningEdit(QWidget *parent) : AtcEdit(parent, tr("New warning"), tr("Edit warning"))
{
    using namespace ui;
    helpContext = 3002;
    lblCanceledBy = MakeField<QLabel>("lblCanceledBy");
    SetForm(page(
        bind("edtText", tr("&Text:"), &Warning::text, ui::Wide::Page),
        row(bind("lblATC", tr("ATC code:"), &Warning::atcCode, Wide::Code), bind("lblATCDisc", {}, &Warning::atcCodeDesc), btnNewATC, btnRemoveATC),
        bind("memComment", tr("C&omment:"), &Warning::comment),
        line(tr("Discontinued by:"), lblCanceledBy),
        bind("lblCanceledDate", tr("Date:"), &Warning::canceledDate),
        NewRecords(tr("New &warnings:"), {{"Text", tr("Text"), 165, &Warning::text},
                                          {"ATCCode", tr("ATC-code"), 56, &Warning::atcCode},
                                          Column<Warning>("ATCCodeDesc", tr("ATC description"), 200, &Warning::atcCodeDesc).AutoWidth()},
                   "btnNewWarning", "btnDeleteWarning")));
    setTabOrder(bind.FieldOf(&Warning::text), bind.FieldOf(&Warning::comment));         // at a button between them the comment would be lost
}

void TfrmWarningEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    lblCanceledBy->setText(record.IsDiscontinued() ? FrameData()->GetUser(record.canceledBy).name : QString());
    lblCanceledBy->setVisible(record.IsDiscontinued());
    bind.FieldOf(&Warning::canceledDate)->setVisible(record.IsDiscontinued());
}

void TfrmWarningEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    btnRemoveATC->setEnabled(!record.atcCode.trimmed().isEmpty());
}

#include "moc_warning_edit.cpp"
