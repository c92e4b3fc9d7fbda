#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "controls/typedfield.h"
#include "modules/prescriptions/swedish/prescription_edit.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

bool TfrmPrescriptionEdit::Save()
{
    if (missingDrug_) {         // saving would delete the lines that are not here
        SayDrugNotFound(*missingDrug_);
        return false;
    }
    if (lines_.isEmpty() || !ValidateLines())
        return false;
    const bool hasForm = !LinesOnForm().isEmpty();
    const bool prints = hasForm && Output() == outPrinter
                        && (IsNew() || MessageDlgDefault(tr("Would you like to print modified prescriptions ?"), mtConfirmation, mbYes | mbNo) == mrYes);
    const bool sends = hasForm && Output() == outElectronic && IsToBeSent();
    isReceiverChosen_ = false;
    if ((prints && !PrintForm()) || (sends && !Send()))
        return false;

    EditFrameBase::Save();
    {
        // The lists learn of it also when only a part was stored, or the sending fails.
        const auto announce = qScopeGuard([this] {
            if (!IsNew())
                PostDataRowUpdated(dataRowID);
            else if (storedForm_ || std::ranges::any_of(lines_, [](const Line *line) { return line->Origin != loCopiedCurrent && line->MedicationEntryID; }))
                PostDataRowNew();
        });
        IsNew() ? StoreNew() : StoreChanged();
        if (sends)
            SendPrescriptionMessage(IsNew() ? storedForm_ : dataRowID);
    }
    DataSaved();
    return true;
}

void TfrmPrescriptionEdit::Sign()
{
    if (std::ranges::all_of(lines_, &Line::Commit))
        SignAndClose([this] { Module().SignRow(dataRowID, frmNotatInfo1->GetVersion()); });
}

void TfrmPrescriptionEdit::Print()
{
    if (Output() == outPrinter)
        SaveAndClose();
}

// Each line is in front while its faults are told.
bool TfrmPrescriptionEdit::ValidateLines()
{
    const int focused = TreeListDrugArt->GetSelectedRow();
    if (!std::ranges::all_of(lines_, &Line::Commit))
        return false;
    for (int i = 0; i < lines_.size(); ++i) {
        FocusLine(i);
        if (!TypedField::Check(lines_[i]) || !lines_[i]->Validate())
            return false;
    }
    FocusLine(focused);
    return true;
}

bool TfrmPrescriptionEdit::IsToBeSent()
{
    return sentState_ == snNever
           || MessageDlgDefault(sentState_ == snThisVersion ? tr("Would you like to send modified prescriptions ?")
                                                            : tr("Previous version has been sent.") + "\r\n" + tr("Do you wish to resend this version ?"),
                                mtConfirmation, mbYes | mbNo) == mrYes;
}

// Paper and message

Recordset TfrmPrescriptionEdit::PrintRows() const
{
    Recordset rows = PrescPrintRows();
    for (const Line *const line : LinesOnForm())
        line->AddPrintRow(rows);
    rows.First();
    return rows;
}

bool TfrmPrescriptionEdit::PrintForm()
{
    TZVFormPrescPrint dialog(this, GetModuleID());
    dialog.party = GetParty();
    dialog.lines = PrintRows();
    dialog.header = PrescPrintHeader(EditInfo->text(), labelLanguage_);
    dialog.alwaysShow = cbShowPSettings->isChecked();
    return dialog.Execute();
}

bool TfrmPrescriptionEdit::Send()
{
    SendRequest request{.comment = EditInfo->text(), .deliveryLocation = deliveryLocation_};
    for (const Line *const line : LinesOnForm())
        request.names << line->DisplayName();
    request.check = [this](AddressID receiver, int fee) { return CheckReceiver(receiver, fee); };
    request.printReminder = [this] { return PrintReminder(GetParty(), "Prescription_Reminder", PrintRows()); };
    const std::optional<SendChoice> choice = TZVPrescSvSend::Execute(this, *GetParty(), request);
    fee_ = choice ? choice->fee : 0;
    if (!choice)
        return false;
    receiver_ = choice->receiver;
    deliveryLocation_ = choice->deliveryLocation;
    isReceiverChosen_ = true;
    EditInfo->setText(choice->comment);
    return true;
}

QString TfrmPrescriptionEdit::CheckReceiver(AddressID receiver, int fee) const
{
    const TZVParty &party = *GetParty();
    const UnitID unit = FrameData()->unitID;
    const bool isSpecial = std::ranges::count(LinesOnForm(), ltDrugX, &Line::LineType);
    const bool isCentral = IsInPharmacyList(Ask(&IPrescSV::GetSendSettings, party.workFor.userID, unit).Text("CentralPharmacyList"), receiver);
    return CheckSending({party.GetPatient().patientID, unit, party.workFor.userDataID, receiver, fee, isCentral || isSpecial, isSpecial});
}

// Storing

void TfrmPrescriptionEdit::WriteRowHead(Recordset &row) const
{
    if (row.IsEmpty()) {
        row.Append();
        Module().WriteHead(row);
    } else if (!IsNew() && frmNotatInfo1->GetChanged()) {
        row.Set("OwnedBy", frmNotatInfo1->GetLiableID());
        row.Set("DataDate", frmNotatInfo1->GetDataDate());
        row.Set("UseTime", frmNotatInfo1->GetUseTime());
    }
    SetFieldAsVariant(row, "SignedBy", GetParty()->workFor.userDataID.value, !IsSigning());
}

void TfrmPrescriptionEdit::StoreNew()
{
    const WaitCursor wait;
    for (Line *const line : lines_) {
        if (line->Origin == loCopiedCurrent)
            continue;
        Recordset entry = line->MedicationEntryID ? Ask(&IPrescSV::GetPrescription, line->MedicationEntryID) : Ask(&IPrescSV::NewPrescription);
        WriteRowHead(entry);
        line->WriteMedicationEntry(entry);
        line->MedicationEntryID = Ask(&IPrescSV::SavePrescription, entry);
    }
    if (!LinesOnForm().isEmpty()) {
        auto [head, lines, packages] = storedForm_ ? Ask(&IPrescSV::GetPrescriptionForm, storedForm_) : Ask(&IPrescSV::NewPrescriptionForm);
        WriteRowHead(head);
        head.Set("Done", false);
        head.Set("DeliveryType", OutputTypeToDeliveryType(Output()));
        // An earlier attempt may have gone another way.
        SetFieldAsVariant(head, "Fee", fee_, fee_ <= 0 || Output() != outElectronic);
        SetFieldAsVariant(head, "AddressID", telephonePharmacy_.value, Output() != outTelephone || !telephonePharmacy_);
        head.Clear("DeliveryLocation");
        storedForm_ = StoreForm(head, lines, packages);
    } else if (storedForm_) {
        Module().DeleteRow(storedForm_);
        PostDataRowDeleted(std::exchange(storedForm_, {}));
    }
    while (!entriesOfDeletedLines_.isEmpty()) {
        Module().DeleteRow(entriesOfDeletedLines_.last());
        PostDataRowDeleted(entriesOfDeletedLines_.takeLast());
    }
    auto settings = TZVPrescriptionSettings::Load();
    settings.lastPrescriptionPatID = GetParty()->GetPatient().patientID;
    settings.Save();
}

// On the version that was opened: the server refuses it when somebody else has stored a newer one.
void TfrmPrescriptionEdit::StoreChanged()
{
    Recordset head = stored_.Clone();
    WriteRowHead(head);
    if (Module().IsForm(stored_)) {
        StoreForm(head, stored_.children[0].Clone(), stored_.children[1].Clone());
    } else {
        lines_[0]->WriteMedicationEntry(head);
        Ask(&IPrescSV::SavePrescription, head);
    }
    stored_ = Module().GetRow(dataRowID);
    frmNotatInfo1->LoadFromRecordset(stored_);
}

DataRowID TfrmPrescriptionEdit::StoreForm(Recordset &head, Recordset lines, Recordset packages)
{
    SetFieldAsString(head, "PrescribersComment", EditInfo->text(), true);
    if (isReceiverChosen_) {
        head.Set("AddressID", receiver_);
        SetFieldAsString(head, "DeliveryLocation", deliveryLocation_, true);
    }
    head.Post();
    DeleteAllRecords(lines);
    DeleteAllRecords(packages);
    for (const Line *const line : LinesOnForm())
        line->WritePrescriptionLine(lines, packages);
    return Ask(&IPrescSV::SavePrescriptionForm, head, lines, packages);
}
