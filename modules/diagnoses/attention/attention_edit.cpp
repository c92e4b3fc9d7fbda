#include "modules/diagnoses/attention/attention_edit.h"

TfrmAttentionEdit::TfrmAttentionEdit(QWidget *parent) : AtcEdit(parent, tr("New attention"), tr("Edit attention"))
{
    using namespace ui;
    helpContext = 9002;
    cmbType = MakeField<QComboBox>("cmbType", {}, Wide::LongChoice);
    cmbType->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    SetForm(page(
        bind(cmbType, tr("Ty&pe:"), &Attention::category),
        bind("edtText", tr("&Text:"), &Attention::text, ui::Wide::Page),
        row(bind("lblATC", tr("ATC code:"), &Attention::atcCode, Wide::Code), bind("lblATCDesc", {}, &Attention::atcCodeDesc), btnNewATC, btnRemoveATC),
        bind("memText", tr("C&omment:"), &Attention::comment)));
    setTabOrder(bind.FieldOf(&Attention::text), bind.FieldOf(&Attention::comment));     // at a button between them the comment would be lost
}

void TfrmAttentionEdit::InitFrame()
{
    RecordEdit::InitFrame();
    bind.FieldOf(&Attention::text)->setFocus();
}

void TfrmAttentionEdit::FillChoices()
{
    const TAttentionType types(GetParty()->GetPatient().sex);
    for (int i = 0; i < types.Count(); ++i)
        cmbType->addItem(types.GetName(i), types.GetCode(i));
}

// The patient's sex may have been corrected since: the stored type stays one of the choices.
void TfrmAttentionEdit::Prepare(RecordRows &opened)
{
    if (IsNew())
        opened.Set("Category", cmbType->itemData(0));
    else if (const QString type = opened.Text("Category"); cmbType->findData(type) < 0)
        cmbType->addItem(TAttentionType::GetCaption(type), type);
}

// Not before: the arrow keys pass other types on their way.
bool TfrmAttentionEdit::MayBeSaved()
{
    if (record.category != "A")
        SetATC({}, {});                 // a drug code says what the patient is hypersensitive to
    return AtcEdit::MayBeSaved();
}

void TfrmAttentionEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    for (QPushButton *const button : {btnNewATC, btnRemoveATC})
        button->setEnabled(record.category == "A");
    for (const auto code : {&Attention::atcCode, &Attention::atcCodeDesc})
        bind.FieldOf<QLabel>(code)->setText(record.category == "A" ? record.*code : QString());
}

#include "moc_attention_edit.cpp"
