#include "modules/diagnoses/warning/warning_edit.h"
#include "frames/atcpicker.h"

TfrmWarningEdit::TfrmWarningEdit(QWidget *parent) : RecordEdit(parent, tr("New warning"), tr("Edit warning"))
{
    using namespace ui;
    helpContext = 3002;
    auto *const btnNewATC = button("btnNewATC", tr("&ATC code..."));
    btnRemoveATC = button("btnRemoveATC", tr("&Delete ATC"));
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
    on(btnNewATC, &QPushButton::clicked, this, &TfrmWarningEdit::ChooseATC);
    on(btnRemoveATC, &QPushButton::clicked, this, [this] { SetATC({}, {}); });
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

void TfrmWarningEdit::ChooseATC()
{
    TfrmATC dialog(this);
    dialog.SetServerName(FrameData()->host);
    dialog.SetSession(FrameData()->ticket);
    if (dialog.ShowModal() == mrOk)
        SetATC(dialog.GetATCCode(), dialog.GetATCCodeDesc());
}

void TfrmWarningEdit::SetATC(const QString &code, const QString &description)
{
    record.atcCode = code;
    record.atcCodeDesc = description;
    Store();
    ShowRecord();
}

bool TfrmWarningEdit::MayBeSaved()
{
    if (!record.text.trimmed().isEmpty() || !record.atcCode.trimmed().isEmpty())
        return true;
    return Refuse(&Warning::text, tr("Text or ATCCode required fields"));
}

#include "moc_warning_edit.cpp"
