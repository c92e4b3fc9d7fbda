#include "modules/prescriptions/dosechange.h"
#include "controls/layout.h"
#include "frames/drugnews.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/dosagefields.h"

DoseChangeFrame::DoseChangeFrame(QWidget *parent, int help)
    : OfModule(parent, tr("Change dosage")), lblName(ui::MakeField<QLabel>("lblName")),
      memComment(ui::MakeField<QPlainTextEdit>("memComment"))
{
    helpContext = help;
}

void DoseChangeFrame::InitFrame()
{
    former = Module().GetRow(dataRowID);
    if (former.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(former);
    AddTool(ttSign, [this] { SignAndClose({}); });
    EditFrameBase::InitFrame();
    const Busy busy(this);
    dosage_ = ShowDrug();
    ui::SetFieldValue(memComment, former.Text("Comment"));
    UpdateButtons();
    dosage_->setFocus(Qt::TabFocusReason);           // selected, so that the new one replaces it
}

void DoseChangeFrame::UpdateButtons()
{
    if (GetParty())
        GetParty()->UpdateNoteToolBar(ToolBar(), nullptr, GetModuleID(), viewState, HasUnsavedChanges());
}

bool DoseChangeFrame::Save()
{
    EditFrameBase::Save();
    DosageLine::EndTyping(this);
    Recordset entry(former.Fields());
    entry.Append();
    if (!WriteDosage(entry))
        return false;
    if (WithoutNeed(entry.Text("Dosage")).isEmpty())
        return ui::Refuse(dosage_, tr("Instruction for use misssing."));
    if (!MayStartLater(entry.Date("StartDate").ToQDate(), former.Date("StartDate").ToQDate()))
        return false;
    Module().WriteHead(entry);
    if (IsSigning())
        entry.Set("SignedBy", GetParty()->workFor.userDataID);
    entry.Set("Comment", ui::FieldText(memComment));
    entry.Post();
    PostDataRowNew(Module().SaveDoseChange(entry, dataRowID, former.Int("Version")));
    PostDataRowUpdated(dataRowID);
    DataSaved();
    DrugNews told;
    told.AddChanged(dataRowID, KnownOfRow<PrescEntry>(former).DisplayName());
    told.Show();
    return true;
}

#include "moc_dosechange.cpp"
