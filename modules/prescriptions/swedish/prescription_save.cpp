#include "modules/prescriptions/swedish/prescription_edit.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

void TfrmPrescriptionEdit::Print()
{
    if (Output() == outPrinter)
        SaveAndClose();
}

Recordset TfrmPrescriptionEdit::PrintRows() const
{
    Recordset rows = PrescPrintRows();
    for (const FormLine *const line : LinesOnForm())
        line->AddPrintRow(rows);
    rows.First();
    return rows;
}

bool TfrmPrescriptionEdit::PrintForm()
{
    TZVFormPrescPrint dialog(this, GetModuleID());
    dialog.party = GetParty();
    dialog.lines = PrintRows();
    dialog.header = PrescPrintHeader(Prescriber(), EditInfo->text(), labelLanguage_);
    return PrintBy(dialog);
}

bool TfrmPrescriptionEdit::ChooseReceiver()
{
    SendRequest request{.comment = EditInfo->text(), .deliveryLocation = deliveryLocation_,
                        .receiver = IsNew() ? AddressID() : stored_.Get<AddressID>("AddressID")};
    for (const FormLine *const line : LinesOnForm())
        request.names << line->DisplayName();
    if (!IsNew())
        request.fee = stored_.Int("Fee");
    request.hasSpecialForm = std::ranges::any_of(LinesOnForm(), [](FormLine *line) { return dynamic_cast<TZVPrescriptionDrugX *>(line); });
    request.printReminder = [this] { return MayGiveOut() && PrintReminder(GetParty(), Prescriber().userDataID, "Prescription_Reminder", PrintRows()); };
    const std::optional<SendChoice> choice = TZVPrescSvSend::Execute(this, *GetParty(), request);
    fee_ = choice ? choice->fee : 0;
    if (!choice)
        return false;
    if (choice->receiver != request.receiver || choice->deliveryLocation != deliveryLocation_)
        DataChanged();
    receiver_ = choice->receiver;
    deliveryLocation_ = choice->deliveryLocation;
    EditInfo->setText(choice->comment);
    return true;
}

void TfrmPrescriptionEdit::WriteFormHead(Recordset &head) const
{
    if (IsNew() || Output() == outTelephone)
        head.Set("Done", false);        // the pharmacy that was told by telephone has to hear of a change as well
    if (IsNew()) {
        SetFieldAsVariant(head, "Fee", fee_, fee_ <= 0 || Output() != outElectronic);
        SetFieldAsVariant(head, "AddressID", telephonePharmacy_.value, Output() != outTelephone || !telephonePharmacy_);
        head.Clear("DeliveryLocation");
    }
    if (outputs_->Sends()) {            // else the location is only proposed
        head.Set("AddressID", receiver_);
        SetFieldAsString(head, "DeliveryLocation", deliveryLocation_, true);
    }
}

void TfrmPrescriptionEdit::StoredNew()
{
    auto settings = TZVPrescriptionSettings::Load();
    settings.lastPrescriptionPatID = GetParty()->GetPatient().patientID;
    settings.Save();
}

bool TfrmPrescriptionEdit::SendForm(DataRowID form)
{
    return SendPrescriptionMessage(form);
}
