#pragma once
#include "core/session/party.h"
#include "modules/prescriptions/swedish/prescription_send.h"

// A form for a Swedish pharmacy, of drugs or of aids: how it gets there, and what the record tells of that.
template<class Editor> class PharmacyForm : public Editor {
public:
    void Print() override
    {
        if (this->Output() == outPrinter)
            this->SaveAndClose();
    }

protected:
    using Editor::Editor;
    virtual SendRequest LinesToSend() const = 0;        // what the dialog has to know of them

    bool PrintForm() override
    {
        TZVFormPrescPrint dialog(this, this->GetModuleID());
        dialog.party = this->GetParty();
        dialog.lines = this->PrintRows();
        dialog.header = PrescPrintHeader(this->Prescriber(), this->EditInfo->text(), labelLanguage_);
        return this->PrintBy(dialog);
    }
    bool ChooseReceiver() override
    {
        SendRequest request = LinesToSend();
        request.prescriber = this->Prescriber().userDataID;
        request.comment = this->EditInfo->text();
        request.deliveryLocation = deliveryLocation_;
        if (!this->IsNew()) {
            request.receiver = this->stored_.template Get<AddressID>("AddressID");
            request.fee = this->stored_.Int("Fee");
        }
        if (MaySendFor(request.prescriber))
            request.printReminder = [this] {
                return this->MayGiveOut() && PrintReminder(this->GetParty(), this->Prescriber().userDataID, reminder, this->PrintRows());
            };
        const std::optional<SendChoice> choice = TZVPrescSvSend::Execute(this, *this->GetParty(), request);
        if (!choice)
            return false;
        if (choice->receiver != request.receiver || choice->deliveryLocation != deliveryLocation_)
            this->DataChanged();
        fee_ = choice->fee;
        receiver_ = choice->receiver;
        deliveryLocation_ = choice->deliveryLocation;
        this->EditInfo->setText(choice->comment);
        return true;
    }
    void WriteFormHead(Recordset &head) const override
    {
        const int output = this->Output();
        if (this->IsNew() || output == outTelephone)
            head.Set("Done", false);    // the pharmacy that was told by telephone has to hear of a change as well
        if (this->IsNew()) {
            SetFieldAsVariant(head, "Fee", fee_, fee_ <= 0 || output != outElectronic);
            SetFieldAsVariant(head, "AddressID", telephonePharmacy_.value, output != outTelephone || !telephonePharmacy_);
            head.Clear("DeliveryLocation");
        }
        if (this->outputs_->Sends()) {  // else the location is only proposed
            head.Set("AddressID", receiver_);
            SetFieldAsString(head, "DeliveryLocation", deliveryLocation_, true);
        }
    }

    QString reminder = "Prescription_Reminder";         // its printout
    AddressID telephonePharmacy_;
    QString labelLanguage_, deliveryLocation_;

private:
    AddressID receiver_;
    int fee_ = 0;
};
